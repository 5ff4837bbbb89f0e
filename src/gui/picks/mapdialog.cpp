#include "gui/picks/mapdialog.h"

#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/lists/qvlistctrlex.h"

#include <QEvent>

#include <algorithm>

using namespace Qt::StringLiterals;

MapDialog::MapDialog(qv::Workplace& place, WindowNumber number, const char* name, const QString& title, QWidget* parent)
    : CGDialog(number, name, title, parent ? parent : &place.Frame()), place_(place)
{
    connect(&place.Document(), &CTesseraDoc::aboutToReplaceJob, this, [this] {
        shown_.reset();
        done(Rejected);
    });
    connect(this, &QDialog::finished, this, [this] { isOver_ = true; });
    place.Frame().installEventFilter(this);
}

bool MapDialog::MayDropWork()
{
    constexpr int minuteOfWork = 3;
    return entered_ < minuteOfWork ||
           QvAskYesNo(u"Dane wprowadzone w oknie „%1” zostaną utracone.\nCzy na pewno z nich zrezygnować?"_s.arg(
                          windowTitle()),
                      QvButton::No);
}

void MapDialog::CountCell(const CellEdit& edit)
{
    if (!edit.text.empty()) // else the user only went on to the next one
        Entered();
}

void MapDialog::reject()
{
    if (MayDropWork())
        CGDialog::reject();
}

bool MapDialog::eventFilter(QObject* receiver, QEvent* event)
{
    if (event->type() != QEvent::Close || receiver != &place_.Frame() || isOver_ || MayDropWork())
        return CGDialog::eventFilter(receiver, event);
    event->ignore();
    return true;
}

// Beside what the user works on, until the window was put somewhere else.
void MapDialog::setVisible(bool visible)
{
    constexpr int margin = 10;
    if (const CTesseraView& map = place_.View(); visible && !testAttribute(Qt::WA_Moved) && map.isVisible())
        move(map.mapToGlobal(QPoint(std::max(0, map.width() - sizeHint().width() - margin), margin)));
    if (visible)
        for (const CQvListCtrlEx* list : findChildren<CQvListCtrlEx*>())
            connect(list, &CQvListCtrlEx::cellEdited, this, &MapDialog::CountCell, Qt::UniqueConnection);
    CGDialog::setVisible(visible);
}

void MapDialog::ShowOnMap(std::span<const OBJHANDLE> objects, bool bringIntoView)
{
    shown_.reset();
    if (objects.empty())
        return;
    shown_.emplace(place_.View(), Database(), objects, Document().GetSettings().markColour);
    if (bringIntoView)
        shown_->BringIntoView();
}

void MapDialog::ShowEdited(const MapObject& object)
{
    shown_.reset();
    shown_.emplace(place_.View(), Database(), object, Document().GetSettings().markColour);
}
