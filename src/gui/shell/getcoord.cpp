#include "gui/shell/getcoord.h"

#include "qvcontrols/controls/coordinateedit.h"
#include "qvcontrols/dialogs/leading.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/dialogs/placement.h"

#include <QApplication>
#include <QKeyEvent>
#include <QPushButton>

using namespace Qt::StringLiterals;
using qv::ViewMode;

namespace {

const qv::VIEW_COMMAND* TypedPick(const CTesseraView& view)
{
    for (const qv::VIEW_COMMAND& command : view.Commands().Commands())
        if (command.mode == ViewMode::TypedPoint)
            return &command;
    return nullptr;
}

} // namespace

void CGetCoord::Serve(CTesseraDoc& document, CTesseraView& view)
{
    // Later, when it is known whether the pick goes on with a next point.
    connect(
        &view, &CTesseraView::modeChanged, &view, [&] { Update(document, view); }, Qt::QueuedConnection);
}

void CGetCoord::Update(CTesseraDoc& document, CTesseraView& view)
{
    auto* window = view.window()->findChild<CGetCoord*>();
    const bool wanted = TypedPick(view);
    if (window && !wanted)
        window->done(Accepted);
    else if (wanted && !window) {
        window = qv::OpenModeless<CGetCoord>(nullptr, document, view);
        qv::LeaveOthersInSight(*window); // the one that asks for the point, say
        connect(
            window, &QObject::destroyed, &view, [&] { Update(document, view); }, Qt::QueuedConnection);
    }
}

CGetCoord::CGetCoord(CTesseraDoc& document, CTesseraView& view)
    : CGDialog(WindowNumber::GetCoord, "typePoint", u"Podaj współrzędne"_s, view.window()), document_(document),
      view_(view)
{
    // A pick may take another value, a radius say, in place of a point.
    const QString name = TypedPick(view)->name;
    mayLackY_ = !name.isEmpty();
    qv::Form form(this);
    x_ = Make<qv::CoordinateEdit>("x");
    y_ = Make<qv::CoordinateEdit>("y");
    Fields().Real(x_, point_.x, {.empty = qv::NotSet});
    Fields().Real(y_, point_.y, {.empty = qv::NotSet});
    form.Row(name.isEmpty() ? u"&X:"_s : u"&X/%1:"_s.arg(name), x_);
    form.Row(u"&Y:"_s, y_);
    form.Buttons({MakeOk(), MakeCancel()});
    x_->SetAppending(true);
    y_->SetAppending(true);
    x_->SetBeginning(ToQt(document.GetXEntryPrefix().value_or("")));
    y_->SetBeginning(ToQt(document.GetYEntryPrefix().value_or("")));
    connect(this, &QDialog::rejected, &view, [&view] { view.Commands().End(qv::ViewModes::All); });
    view.installEventFilter(this);
}

// Tab and Enter end a number that stands here. Without one they are the map's, like the arrows.
bool CGetCoord::IsMeantForUs(const QKeyEvent& key) const
{
    const bool isText = !key.text().isEmpty() && key.text().front().isPrint() && !key.text().front().isSpace() &&
                        !(key.modifiers() & (Qt::ControlModifier | Qt::AltModifier));
    const bool endsNumber = key.key() == Qt::Key_Tab || key.key() == Qt::Key_Return || key.key() == Qt::Key_Enter;
    return isText || (endsNumber && !(x_->Value().isEmpty() && y_->Value().isEmpty()));
}

// Whoever chose "Podaj XY" once more or moved the map in between has given it the keyboard, and types on.
bool CGetCoord::eventFilter(QObject* receiver, QEvent* event)
{
    if (receiver != &view_ || event->type() != QEvent::KeyPress || !isVisible() ||
        !IsMeantForUs(static_cast<const QKeyEvent&>(*event)))
        return CGDialog::eventFilter(receiver, event);
    activateWindow();
    QApplication::sendEvent(focusWidget() ? focusWidget() : x_, event);
    return true;
}

CQvError CGetCoord::Apply()
{
    if (!qv::IsSet(point_.x))
        return qv::MissingField(x_, "X");
    if (!qv::IsSet(point_.y) && !mayLackY_)
        return qv::MissingField(y_, "Y");
    document_.SetLastX(FromQt(x_->Value()));
    if (qv::IsSet(point_.y))
        document_.SetLastY(FromQt(y_->Value()));
    view_.Commands().End(qv::ViewModes::Navigation); // in the middle of which it was typed
    const int pick = view_.Commands().PicksBegun();
    view_.Commands().Click({point_});
    if (view_.Commands().PicksBegun() != pick || !TypedPick(view_))
        return {};
    qv::LeadTo(x_); // nothing is there; mostly one digit is wrong
    return CQvError::Cancelled();
}
