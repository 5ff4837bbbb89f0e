// Finds codes by words of their descriptions: "słup ośw" means "Słup oświetleniowy".
#pragma once

#include <QStringList>

#include <string>

namespace qv {

QStringList DescriptionWords(const QString& text);
// Whether each of the words begins one of the description.
bool Describes(const std::string& description, const QStringList& words);

} // namespace qv
