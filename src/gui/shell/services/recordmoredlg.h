// "Więcej...": the attribute values of one object, beside a list of objects whose current one it follows. The program
// has at most one such window.
#pragma once

#include "core/database/gdatabase.h"
#include "gui/shell/gdialog.h"
#include "gui/shell/services/kindicons.h"
#include "gui/shell/tesseradoc.h"

#include <QPointer>

class QLineEdit;

class CRecordMoreDlg : public CGDialog
{
    Q_OBJECT

public:
    // Opens the window when there is none. `opener` is the dialog with the list; the window closes with it.
    static void Show(CTesseraDoc& document, OBJHANDLE object, QWidget* opener);
    // For an open window only. No object, or one that is gone, empties it.
    static void Follow(OBJHANDLE object);

private:
    class ValueList;

    CRecordMoreDlg(CTesseraDoc& document, QWidget* opener);
    void SetObject(OBJHANDLE object);
    void ShowObject();

    static QPointer<CRecordMoreDlg> open_;
    CTesseraDoc& document_;
    OBJHANDLE object_;
    QLineEdit* code_;
    ValueList* values_;
    const qv::KindIcons icons_;
};
