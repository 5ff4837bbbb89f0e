// The main window: menus, toolbars and status bar around the map.
#pragma once

#include <QMainWindow>

class CMainFrame : public QMainWindow
{
    Q_OBJECT

public:
    CMainFrame();
};
