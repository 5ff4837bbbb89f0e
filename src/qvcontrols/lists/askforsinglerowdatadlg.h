// Shows a table of objects and lets the user pick one, or several on request. The dialog only names the way out that
// the user took; the caller acts and may open it again, with the same objects selected and in the same order.
#pragma once

#include "qvcontrols/dialogs/qvdialog.h"
#include "qvcontrols/lists/qvlistctrlex.h"

class CQvAskForSingleRowDataDlg : public CQvDialog
{
    Q_OBJECT

public:
    struct Row
    {
        std::string id;
        std::vector<std::string> texts; // one for each column
    };
    struct Options
    {
        bool browse = false; // buttons beside the list
        bool show = false;
        bool create = false;
        bool several = false;
        bool cancel = true;
    };
    enum WayOut
    {
        Picked,
        Cancelled,
        Browse,
        New,
        Show
    };

    CQvAskForSingleRowDataDlg(const QString& title, const std::vector<ListColumn>& columns, std::vector<Row> rows,
                              const Options& options, const std::vector<CSortCol>& sortedBy = {{0, 1}},
                              QWidget* parent = nullptr);

    WayOut DoModal();
    // In the order of the list; empty after Cancel.
    const std::vector<std::string>& GetPickedObjectIdArr() const { return picked_; }
    // Empty unless exactly one was picked.
    std::string GetPickedObjectId() const { return picked_.size() == 1 ? picked_.front() : std::string(); }

    void done(int result) override;

private:
    class RowList;

    RowList* list_;
    std::vector<std::string> picked_;
};
