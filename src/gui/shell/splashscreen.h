// The picture that greets the user while the program starts.
#pragma once

namespace qv {

// It goes by itself after five seconds, or with the first click or key. Nothing happens while one is shown.
void ShowSplashScreen();

} // namespace qv
