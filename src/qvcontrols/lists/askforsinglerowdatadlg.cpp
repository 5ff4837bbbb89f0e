/*
 * Fills a list with the given rows, puts the wanted buttons below it and turns the way the dialog
 * was closed into a WayOut. The buttons beside OK and Cancel close it with their own WayOut as the
 * result code. Each way out runs through done, which stores the picked ids while the list still
 * stands; DoModal then translates the code for the caller.
 */
#include "qvcontrols/lists/askforsinglerowdatadlg.h"

#include <QPushButton>

using namespace Qt::StringLiterals;

// Holds the rows itself and hands out their texts cell by cell when the list asks.
class CQvAskForSingleRowDataDlg::RowList : public CQvListCtrlEx
{
public:
    RowList(const std::vector<ListColumn>& columns, std::vector<Row> rows, QWidget* parent)
        : CQvListCtrlEx(parent), rows_(std::move(rows))
    {
        for (const ListColumn& column : columns)
            InsertColumn(column);
        UpdateVirtualSize(int(rows_.size()));
    }
    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        const std::vector<std::string>& texts = rows_[std::size_t(dataRow)].texts;
        // A row may have fewer texts than there are columns; the cells beyond them stay empty.
        return {std::size_t(column) < texts.size() ? texts[std::size_t(column)] : std::string()};
    }
    std::vector<std::string> PickedIds() const
    {
        std::vector<std::string> ids;
        for (const int dataRow : GetSelected())
            ids.push_back(rows_[std::size_t(dataRow)].id);
        return ids;
    }

private:
    std::vector<Row> rows_;
};

CQvAskForSingleRowDataDlg::CQvAskForSingleRowDataDlg(const QString& title, const std::vector<ListColumn>& columns,
                                                     std::vector<Row> rows, const Options& options,
                                                     const std::vector<CSortCol>& sortedBy, QWidget* parent)
    : CQvDialog("askForSingleRowData", title, parent)
{
    qv::Form form(this);
    list_ = Make<RowList>("rows", columns, std::move(rows));
    list_->SetSingleSelection(!options.several);
    list_->SetSortColArr(sortedBy, true);
    form.Row(list_);

    QList<QAbstractButton*> buttons;
    const auto addButton = [&](bool wanted, const char* name, const QString& text, WayOut wayOut) -> QPushButton* {
        if (!wanted)
            return nullptr;
        auto* button = Make<QPushButton>(name, text);
        // Else Enter could press one of these buttons instead of OK.
        button->setAutoDefault(false);
        // Copies wayOut, since the click comes long after addButton has returned.
        connect(button, &QPushButton::clicked, this, [=, this] { done(wayOut); });
        buttons.append(button);
        return button;
    };
    QPushButton* browse = addButton(options.browse, "browse", u"Przeglądaj..."_s, Browse);
    QPushButton* show = addButton(options.show, "show", u"Pokaż"_s, Show);
    addButton(options.create, "new", u"Nowy ob..."_s, New);
    QPushButton* ok = MakeOk();
    buttons.append(ok);
    if (options.cancel)
        buttons.append(MakeCancel());
    form.Buttons(buttons);

    // Copies the button pointers, because it is called after the constructor has ended; show and
    // browse are null when they were not wanted.
    const auto update = [=, this] {
        ok->setEnabled(!list_->IsNoSelection());
        if (show)
            show->setEnabled(!list_->IsNoSelection());
        if (browse)
            browse->setEnabled(list_->IsSingleSelection());
    };
    connect(list_, &CQvListCtrlEx::selectedRowsChanged, this, update);
    connect(list_, &CQvListCtrlEx::cellActivated, this, &QDialog::accept);
    update();
}

CQvAskForSingleRowDataDlg::WayOut CQvAskForSingleRowDataDlg::DoModal()
{
    const int result = exec();
    // The codes of QDialog and WayOut overlap: Accepted is 1, which as a WayOut would read
    // Cancelled, and Rejected is 0, which would read Picked. Browse, New and Show start at 2 and
    // so pass unchanged.
    return result == Accepted ? Picked : result == Rejected ? Cancelled : WayOut(result);
}

// A new object leaves what was picked before as it is.
void CQvAskForSingleRowDataDlg::done(int result)
{
    // accept and reject come through here as well, so picked_ is up to date once exec returns.
    if (result == Rejected)
        picked_.clear();
    else if (result != New)
        picked_ = list_->PickedIds();
    CQvDialog::done(result);
}
