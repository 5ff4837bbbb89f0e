/*
 * Keeps one window that shows the code and attribute values of a single object. Show creates or
 * reuses the window and Follow updates it if it is open; both go through SetObject, which stores
 * the handle and calls ShowObject. The document's objectsChanged signal leads to ShowObject too,
 * so the same handle is looked up again after edits and removals.
 */
#include "gui/shell/services/recordmoredlg.h"

#include "core/attributes/objectdetails.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QApplication>
#include <QClipboard>
#include <QContextMenuEvent>
#include <QHeaderView>
#include <QLineEdit>
#include <QMenu>

using namespace Qt::StringLiterals;

class CRecordMoreDlg::ValueList : public CQvListCtrlEx
{
public:
    explicit ValueList(QWidget* parent) : CQvListCtrlEx(parent)
    {
        InsertColumn({.title = u"Atrybut"_s, .width = 150});
        InsertColumn({.title = u"Wartość"_s, .width = 260});
        horizontalHeader()->setStretchLastSection(true);
    }

    void SetRows(std::vector<DetailRow> rows)
    {
        // The rows are replaced before the new size is announced, because GetDisplayInfo reads
        // them by index.
        rows_ = std::move(rows);
        UpdateVirtualSize(static_cast<int>(rows_.size()));
    }
    // The labels stay, so that the next object of the kind does not make the window flicker.
    void ClearValues()
    {
        for (DetailRow& row : rows_)
            row.value.clear();
        Refresh();
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        const DetailRow& row = rows_[static_cast<std::size_t>(dataRow)];
        return {column == 0 ? row.label : row.value};
    }

    QString heading; // of a copy of everything

protected:
    void contextMenuEvent(QContextMenuEvent* event) override
    {
        QMenu menu;
        // CopyValue takes the front of the selection, so the action must be disabled unless one
        // row is selected.
        menu.addAction(u"&Kopiuj"_s, this, &ValueList::CopyValue)->setEnabled(IsSingleSelection());
        // An empty heading marks that no object is shown. The old labels may still be in the rows
        // then, so their number would not tell.
        menu.addAction(u"Kopiuj &wszystko"_s, this, &ValueList::CopyAll)->setEnabled(!heading.isEmpty());
        menu.exec(event->globalPos());
    }

private:
    void CopyValue() const
    {
        QApplication::clipboard()->setText(ToQt(rows_[static_cast<std::size_t>(GetSelected().front())].value));
    }
    void CopyAll() const
    {
        // The heading comes first, then a line for each row with a tab between label and value,
        // which pastes into a spreadsheet as two columns.
        QString text = heading;
        for (const DetailRow& row : rows_)
            text += u'\n' + ToQt(row.label) + u'\t' + ToQt(row.value);
        QApplication::clipboard()->setText(text);
    }

    std::vector<DetailRow> rows_;
};

// The dialog deletes itself on closing, and QPointer then becomes null by itself, so Show and
// Follow can test it without a dangling pointer.
QPointer<CRecordMoreDlg> CRecordMoreDlg::open_;

CRecordMoreDlg::CRecordMoreDlg(CTesseraDoc& document, QWidget* opener)
    : CGDialog(WindowNumber::RecordMore, "recordMore", u"Więcej..."_s, opener), document_(document)
{
    setAttribute(Qt::WA_DeleteOnClose);
    setAttribute(Qt::WA_ShowWithoutActivating); // the keys belong to the list that it explains
    qv::Form form(this);
    code_ = Make<QLineEdit>("code");
    code_->setReadOnly(true);
    form.Row(u"Kod:"_s, code_);
    values_ = Make<ValueList>("values");
    form.Row(values_);
    resize(460, 420);
    // The handle and the shown values belong to the job that is about to go, so the window leaves
    // before the replacement.
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, &QDialog::reject);
    connect(&document, &CTesseraDoc::objectsChanged, this, &CRecordMoreDlg::ShowObject);
}

void CRecordMoreDlg::Show(CTesseraDoc& document, OBJHANDLE object, QWidget* opener)
{
    // An existing window is reused with the document and opener that it was made with.
    if (!open_)
        open_ = new CRecordMoreDlg(document, opener);
    // Filled before it is shown, so a new window does not appear empty first.
    open_->SetObject(object);
    open_->show();
}

void CRecordMoreDlg::Follow(OBJHANDLE object)
{
    if (open_)
        open_->SetObject(object);
}

void CRecordMoreDlg::SetObject(OBJHANDLE object)
{
    object_ = object;
    ShowObject();
}

void CRecordMoreDlg::ShowObject()
{
    const MapObject* object = document_.Database().GetLiveObject(object_);
    // Covers no object, one that has gone and one without a code. Clearing the heading also
    // disables copying everything.
    if (!object || !object->code) {
        setWindowTitle(u"Więcej -"_s);
        code_->clear();
        values_->heading.clear();
        values_->ClearValues();
        return;
    }
    const CODESTC& code = *object->code;
    // The code may have no table; the title then ends after the dash.
    setWindowTitle(u"Więcej - "_s + ToQt(code.table ? code.table->name : std::string()) +
                   (object->flags.Has(ObjectFlag::Original) ? u" (obiekt oryginalny)"_s : QString()));
    setWindowIcon(icons_.Get(*object));
    values_->heading = ToQt(code.name + " - " + code.description);
    code_->setText(values_->heading);
    // A text longer than the field would otherwise be shown from its end.
    code_->setCursorPosition(0);
    values_->SetRows(DescribeObject(document_.Database(), *object));
}
