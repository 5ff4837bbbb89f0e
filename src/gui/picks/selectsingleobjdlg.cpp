#include "gui/picks/selectsingleobjdlg.h"

#include "gui/shell/services/objectlist.h"
#include "gui/shell/services/recordmoredlg.h"

#include <QLabel>
#include <QPushButton>

#include <algorithm>
#include <limits>

using namespace Qt::StringLiterals;

namespace {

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

    // Who clicks into a building means the building, not the village around it. How far a line goes tells nothing: of
    // the lines the first is the nearest.
    int Likeliest() const
    {
        const auto size = [&](const Row& row) {
            const MapObject* object = database_.GetLiveObject(row.object);
            if (!object || database_.CheckObjectRights(*object, rights_).IsError())
                return std::numeric_limits<double>::max();
            const CQvRect extent = database_.GetExtent(*object);
            return extent.IsEmpty() ? 0 : (extent.maxX - extent.minX) * (extent.maxY - extent.minY);
        };
        auto likeliest = std::ranges::min_element(GetRows(), {}, size);
        if (likeliest->object.Kind() == ObjectKind::Line)
            likeliest = std::ranges::find_if(GetRows(), [&](const Row& row) {
                return row.object.Kind() == ObjectKind::Line && size(row) < std::numeric_limits<double>::max();
            });
        return static_cast<int>(likeliest - GetRows().begin());
    }

    ListCell GetDisplayInfo(int dataRow, int column) override
    {
        ListCell cell = ObjectList::GetDisplayInfo(dataRow, column);
        const MapObject* object = database_.GetLiveObject(GetRows()[static_cast<std::size_t>(dataRow)].object);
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
    auto* candidates = Make<Candidates>("objects", document.Database(), found, rights);
    list_ = candidates;
    list_->installEventFilter(this);
    form.Row(list_);
    waiting_ = form.Text({});
    waiting_->setObjectName("waiting"_L1);
    waiting_->setTextFormat(Qt::PlainText);
    waiting_->hide();
    more_ = Make<QPushButton>("more", u"&Więcej..."_s);
    show_ = Make<QPushButton>("show", u"&Pokaż >"_s);
    form.Buttons({more_, show_, MakeOk(), MakeCancel()});
    for (QPushButton* button : {more_, show_})
        button->setAutoDefault(false);
    resize(590, 260);                          // both coordinates of points are in sight
    list_->SelectRow(candidates->Likeliest()); // Enter does the obvious
    list_->setFocus();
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

const MapObject* CGSelectSingleObjDlg::Selected() const
{
    const std::vector<OBJHANDLE> selected = list_->GetSelectedObjects();
    return selected.empty() ? nullptr : document_.Database().GetLiveObject(selected.front());
}

void CGSelectSingleObjDlg::SelectionChanged()
{
    const MapObject* object = Selected();
    show_->setEnabled(object);
    more_->setEnabled(object && !object->IsVertexPoint());
    CRecordMoreDlg::Follow(object ? object->handle : OBJHANDLE());
}

void CGSelectSingleObjDlg::ShowOnMap()
{
    const MapObject* object = Selected();
    if (!object || !view_)
        return;
    shown_.emplace(*view_, document_.Database(), std::span(&object->handle, 1), document_.GetSettings().markColour);
    shown_->BringIntoView();
    hide();
    view_->WaitForClick(
        {}, this,
        [this] {
            shown_.reset();
            show();
        },
        true);
}

CQvError CGSelectSingleObjDlg::Apply()
{
    if (list_->GetSelected().empty())
        return CQvError("Nie wybrano obiektu.").SetErrFileAndLine();
    const MapObject* object = Selected();
    if (!object)
        return CQvError("Obiekt skasowany.").SetErrFileAndLine();
    if (CQvError refused = document_.Database().CheckObjectRights(*object, rights_); refused.IsError())
        return refused;
    chosen_(object->handle);
    if (typeOn_)
        typeOn_(typed_);
    return {};
}

bool CGSelectSingleObjDlg::eventFilter(QObject* receiver, QEvent* event)
{
    if (!typeOn_ || event->type() != QEvent::KeyPress || !typed_.Hold(static_cast<const QKeyEvent&>(*event)))
        return CGDialog::eventFilter(receiver, event);
    waiting_->setText(u"Wybierz najpierw obiekt (Enter). Potem zostanie wpisane: "_s + typed_.Text());
    waiting_->setVisible(!typed_.IsEmpty());
    return true;
}
