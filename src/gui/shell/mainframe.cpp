#include "gui/shell/mainframe.h"

using namespace Qt::StringLiterals;

CMainFrame::CMainFrame() { setWindowTitle(u"PLANORIS 7 Orvex"_s); }
