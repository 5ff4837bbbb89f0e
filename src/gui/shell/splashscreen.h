// The picture that greets the user while the program starts.
#pragma once

#include <QWidget>

namespace qv {

// Lies in the middle of the window for five seconds, or until the user does something. Nothing happens while one is
// shown.
void ShowSplashScreen(QWidget& window);

} // namespace qv
