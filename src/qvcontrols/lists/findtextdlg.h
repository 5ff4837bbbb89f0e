// Asks for the text that is to be found in a list.
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"

#include <string>

struct SearchedText
{
    std::string text = {};
    bool matchCase = false;
};

class FindTextDlg : public CQvDialog
{
    Q_OBJECT

public:
    explicit FindTextDlg(SearchedText& searched, QWidget* parent = nullptr);
};
