/*
 * Lists candidate objects and hands the accepted one to the callback in `chosen_`. The selection
 * drives the rest: Selected() looks the object up afresh at each call, SelectionChanged() sets the
 * buttons by it, ShowOnMap() hides the dialog while the object is marked, and Apply() checks
 * existence and rights before it hands over the handle. Pointers to objects are not kept between
 * calls, since an object may be erased while the dialog is open.
 */
#include "gui/picks/selectsingleobjdlg.h"

#include "gui/picks/mapasker.h"
#include "gui/shell/services/objectlist.h"
#include "gui/shell/services/recordmoredlg.h"

#include <QPushButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

// Looks up the object of a row whenever a cell is asked for, so italics follow the present state
// of the database. The columns are settled once, from the whole list: one line among ten points is
// enough to show names instead of positions.
class Candidates : public ObjectList
{
public:
    // Points of one name differ only in their place.
    Candidates(const CGDatabase& database, const std::vector<OBJHANDLE>& found, CodeRights rights, QWidget* parent)
        : ObjectList(
              database,
              {.columns = std::ranges::all_of(found, [](OBJHANDLE one) { return one.Kind() == ObjectKind::Point; })
                              ? Columns::Position
                              : Columns::Name,
               .codeDescriptions = true,
               .icons = true},
              parent),
          database_(database), rights_(rights)
    {
        SetSingleSelection(true);
        SetObjects(found);
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        ListCell cell = ObjectList::GetDisplayInfo(dataRow, column);
        const MapObject* object = database_.GetLiveObject(GetRows()[static_cast<std::size_t>(dataRow)].object);
        // A row whose object was erased meanwhile stays upright; Apply() refuses it with an error
        // of its own.
        cell.italic = object && database_.CheckObjectRights(*object, rights_).IsError();
        return cell;
    }

private:
    const CGDatabase& database_;
    const CodeRights rights_;
};

} // namespace

CGSelectSingleObjDlg::CGSelectSingleObjDlg(CTesseraDoc& document, CTesseraView& view,
                                           const std::vector<OBJHANDLE>& found, CodeRights rights, Chosen chosen,
                                           QWidget* parent)
    : CGDialog(WindowNumber::SelectSingleObj, "selectSingleObject", u"Wybór pojedynczego obiektu"_s, parent),
      document_(document), view_(&view), rights_(rights), chosen_(std::move(chosen))
{
    qv::Form form(this);
    list_ = Make<Candidates>("objects", document.Database(), found, rights);
    form.Row(list_);
    more_ = Make<QPushButton>("more", u"&Więcej..."_s);
    show_ = Make<QPushButton>("show", u"&Pokaż >"_s);
    form.Buttons({more_, show_, MakeOk(), MakeCancel()});
    // Qt makes push buttons in a dialog auto-default, and Enter would press the one that has the
    // focus. These two give that up, so that Enter is left for the choice itself.
    for (QPushButton* button : {more_, show_})
        button->setAutoDefault(false);
    resize(590, 260); // both coordinates of points are in sight
    list_->setFocus();
    // Called by hand because the signal is connected afterwards: without it the buttons would not
    // match the selection at the start.
    SelectionChanged();
    connect(list_, &ObjectList::selectedRowsChanged, this, &CGSelectSingleObjDlg::SelectionChanged);
    connect(list_, &ObjectList::cellActivated, this, &CGSelectSingleObjDlg::accept);
    connect(more_, &QPushButton::clicked, this, [this] {
        if (const MapObject* object = Selected())
            CRecordMoreDlg::Show(document_, object->handle, this);
    });
    connect(show_, &QPushButton::clicked, this, &CGSelectSingleObjDlg::ShowOnMap);
    connect(&document, &CTesseraDoc::aboutToReplaceJob, this, &QDialog::reject);
}

void CGSelectSingleObjDlg::ProposeFirst()
{
    list_->SelectRow(0);
}

const MapObject* CGSelectSingleObjDlg::Selected() const
{
    const std::vector<OBJHANDLE> selected = list_->GetSelectedObjects();
    return selected.empty() ? nullptr : document_.Database().GetLiveObject(selected.front());
}

void CGSelectSingleObjDlg::SelectionChanged()
{
    const MapObject* object = Selected();
    show_->setEnabled(object);
    // A vertex point can be shown on the map, but gets no further details; without an object both
    // buttons are off.
    more_->setEnabled(object && !object->IsVertexPoint());
    CRecordMoreDlg::Follow(object ? object->handle : OBJHANDLE());
}

void CGSelectSingleObjDlg::ShowOnMap()
{
    const MapObject* object = Selected();
    if (!object || !view_)
        return;
    // Also what it was opened from: a window in which a number was typed, say.
    auto hidden = std::make_shared<qv::Suspended>(*this);
    // Replaces the mark of an earlier call, if there is one.
    shown_.emplace(*view_, document_.Database(), std::span(&object->handle, 1), document_.GetSettings().markColour);
    shown_->BringIntoView();
    view_->WaitForClick(
        {}, this,
        [this, hidden = std::move(hidden)]() mutable {
            // The mark goes first, then the windows come back.
            shown_.reset();
            hidden.reset();
        },
        true);
}

CQvError CGSelectSingleObjDlg::Apply()
{
    if (list_->GetSelected().empty())
        return CQvError("Nie wybrano obiektu.").SetErrFileAndLine();
    // A row can outlast its object, so a selected row does not yet mean that there is something to
    // choose. The two cases get different messages.
    const MapObject* object = Selected();
    if (!object)
        return CQvError("Obiekt skasowany.").SetErrFileAndLine();
    if (CQvError refused = document_.Database().CheckObjectRights(*object, rights_); refused.IsError())
        return refused;
    // Reached when all checks have passed: after a returned error the callback has not been
    // called.
    chosen_(object->handle);
    return {};
}
