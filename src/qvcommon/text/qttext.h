// The only crossing between texts of the program (code page 1250) and Qt's strings.
#pragma once

#include <QString>

#include <string>
#include <string_view>

QString ToQt(std::string_view text);
// Characters that the page lacks become "?"; entry fields refuse them beforehand with IsInCodePage.
std::string FromQt(const QString& text);
bool IsInCodePage(const QString& text);
