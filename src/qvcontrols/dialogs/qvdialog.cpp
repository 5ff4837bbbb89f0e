#include "qvcontrols/dialogs/qvdialog.h"

#include "qvcommon/files/settings.h"
#include "qvcommon/text/gmround.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/modeless.h"
#include "qvcontrols/dialogs/placement.h"
#include "qvcontrols/dialogs/taborder.h"
#include "qvcontrols/kit/busy.h"
#include "qvcontrols/kit/cursors.h"
#include "qvcontrols/kit/program.h"

#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QPointer>
#include <QPushButton>
#include <QScopedValueRollback>
#include <QScreen>
#include <QScrollArea>
#include <QStyle>
#include <QTabWidget>
#include <QTimer>
#include <QVBoxLayout>
#include <QWhatsThis>
#include <QWindow>

#include <algorithm>
#include <array>
#include <span>

namespace {

constexpr std::string_view placementSection = "Okna";
constexpr int pauseBetweenLooks = 10; // milliseconds
const QString scrolledContent = QStringLiteral("scrolledContent");

// A size that suited small letters does not suit large ones.
std::string PlacementName(const QDialog& dialog)
{
    return FromQt(dialog.objectName()) + " " + std::to_string(dialog.fontMetrics().height());
}

// The desktop puts it around a window only after it was shown.
QSize FrameAround(const QDialog& dialog)
{
    constexpr int edges = 8;
    return {edges, dialog.style()->pixelMetric(QStyle::PM_TitleBarHeight, nullptr, &dialog) + edges};
}

// What the screen leaves for the inside of a window.
QSize RoomFor(const QDialog& dialog)
{
    return dialog.screen()->availableSize() - FrameAround(dialog);
}

// Whatever size and place a window chose itself: its buttons are at its lower edge. A place that was kept is that of
// its inside, one that was chosen now that of its frame; taken for each other, the window would go down at each
// opening.
void KeepOnScreen(QDialog& dialog, bool wasKept)
{
    dialog.resize(dialog.size().boundedTo(RoomFor(dialog)));
    if (!dialog.testAttribute(Qt::WA_Moved))
        return;
    const QSize frame = FrameAround(dialog);
    const QPoint inside = wasKept ? QPoint(frame.width() / 2, frame.height() - frame.width() / 2) : QPoint();
    const QRect space = dialog.screen()->availableGeometry().translated(inside);
    const QPoint last = space.bottomRight() - QRect({}, dialog.size() + frame).bottomRight();
    const QPoint now = wasKept ? dialog.geometry().topLeft() : dialog.pos();
    const QPoint place(std::clamp(now.x(), space.left(), std::max(space.left(), last.x())),
                       std::clamp(now.y(), space.top(), std::max(space.top(), last.y())));
    if (place == now)
        return;
    if (wasKept)
        dialog.setGeometry({place, dialog.size()});
    else
        dialog.move(place);
}

// One that grows while it is open, because a file that was chosen brings further settings, would put its buttons below
// the edge.
void BringUp(QDialog& dialog)
{
    const QRect space = dialog.screen()->availableGeometry();
    const int hidden = dialog.frameGeometry().bottom() - space.bottom(), above = dialog.pos().y() - space.top();
    if (hidden > 0 && above > 0)
        dialog.move(dialog.pos() - QPoint(0, std::min(hidden, above)));
}

// A desktop keeps a window above the one that it belongs to, but not above others. While its opener is hidden, as a
// survey method is behind its point, a click on the map would put it behind the main window, out of reach.
const QWidget* WindowBelow(const QWidget& dialog)
{
    const QWidget* below = dialog.parentWidget();
    while (below && !below->window()->isVisible())
        below = below->window()->parentWidget();
    return below ? below->window() : nullptr;
}

// A field checks its value when it loses the keyboard, also when it loses it because the window closes. This one is
// not asked any more.
class QuietField
{
public:
    explicit QuietField(QWidget* field) : parts_{field, field ? field->findChild<QLineEdit*>() : nullptr} { Set(true); }
    ~QuietField() { Set(false); }
    QuietField(const QuietField&) = delete;
    QuietField& operator=(const QuietField&) = delete;

private:
    void Set(bool isQuiet)
    {
        for (const QPointer<QWidget>& part : parts_)
            if (part)
                part->blockSignals(isQuiet);
    }

    std::array<QPointer<QWidget>, 2> parts_;
};

} // namespace

CQvDialog::CQvDialog(const char* name, const QString& title, QWidget* parent) : QDialog(qv::ParentFor(parent))
{
    setObjectName(QLatin1StringView(name));
    setWindowTitle(title);
}

CQvDialog::~CQvDialog()
{
    if (isVisible())
        KeepPlacement();
}

int CQvDialog::exec()
{
    const qv::NormalCursor normalCursor;
    return QDialog::exec();
}

void CQvDialog::setVisible(bool visible)
{
    if (visible && !isVisible()) {
        const bool opens = !testAttribute(Qt::WA_WState_Created);
        // Labels show names and paths from files, which are no pages.
        for (QLabel* label : findChildren<QLabel*>())
            if (label->textFormat() == Qt::AutoText)
                label->setTextFormat(Qt::PlainText);
        if (opens) {
            qv::TabAlongLayout(*this);
            SelectOnEachPage();
        }
        FitIntoScreen();
        KeepButtonsBelow();
        if (!testAttribute(Qt::WA_Resized)) {
            adjustSize();
            if (layout()) // Qt leaves a third of the screen free, also where a window needs it
                resize(size().expandedTo(layout()->totalSizeHint()));
        }
        if (const int title = qv::TitleWidth(*this); width() < title)
            resize(title, height());
        const auto placement = qv::Settings().GetBytes(placementSection, PlacementName(*this));
        const bool wasKept = placement && restoreGeometry(QByteArray(reinterpret_cast<const char*>(placement->data()),
                                                                     qsizetype(placement->size())));
        const QWidget* below = WindowBelow(*this);
        if (opens && opensCentred_ && below)
            setGeometry(QStyle::alignedRect(Qt::LeftToRight, Qt::AlignCenter, size(), below->geometry()));
        KeepOnScreen(*this, wasKept);
        create(); // Qt names the opener then, hidden or not
        windowHandle()->setTransientParent(below ? below->windowHandle() : nullptr);
    } else if (!visible && isVisible()) {
        KeepPlacement();
    }
    QDialog::setVisible(visible);
}

// Qt gives the keyboard to the first field of a page that comes to the front, with the caret beside the value.
void CQvDialog::SelectOnEachPage()
{
    for (const QTabWidget* tabs : findChildren<QTabWidget*>())
        connect(tabs, &QTabWidget::currentChanged, this, [this, tabs] {
            QWidget* field = focusWidget();
            if (field && tabs->currentWidget() && tabs->currentWidget()->isAncestorOf(field) && qv::IsTypedInto(field))
                qv::LeadTo(field);
        });
}

// With large letters on a small screen a dialog would hide its buttons below the edge: then all above them scrolls.
void CQvDialog::FitIntoScreen()
{
    const QSize space = RoomFor(*this);
    if (!layout() || findChild<QScrollArea*>(scrolledContent) ||
        QSize(layout()->minimumSize()).boundedTo(space) == layout()->minimumSize())
        return;
    auto* buttons = layout()->findChild<QHBoxLayout*>(QStringLiteral("buttons"));
    if (buttons)
        layout()->removeItem(buttons);
    auto* content = new QWidget(this); // a child from the start, which keeps the order of the Tab key
    content->setLayout(layout());
    auto* area = new QScrollArea(this);
    area->setObjectName(scrolledContent);
    area->setFrameShape(QFrame::NoFrame);
    area->setFocusPolicy(Qt::NoFocus); // follows the control with the focus
    area->setWidgetResizable(true);
    area->setWidget(content);
    auto* rows = new QVBoxLayout(this);
    const QMargins margins = rows->contentsMargins();
    rows->setContentsMargins({});
    rows->addWidget(area);
    QSize wanted = content->sizeHint();
    if (buttons) {
        rows->addLayout(buttons);
        buttons->setContentsMargins(margins);
        wanted.rheight() += buttons->sizeHint().height();
    }
    rows->activate(); // the least size was that of all controls
    const int scrollBar = style()->pixelMetric(QStyle::PM_ScrollBarExtent);
    resize((wanted + QSize(2, 2) * scrollBar).boundedTo(space));
}

// A window in which nothing else grows would leave them in its middle when it is made higher.
void CQvDialog::KeepButtonsBelow()
{
    auto* buttons = findChild<QHBoxLayout*>(QStringLiteral("buttons"));
    if (!buttons || layout()->expandingDirections().testFlag(Qt::Vertical))
        return;
    buttons->itemAt(0)->spacerItem()->changeSize(0, 0, QSizePolicy::Expanding, QSizePolicy::Expanding);
    buttons->invalidate();
}

void CQvDialog::KeepPlacement() const
{
    const QByteArray placement = saveGeometry();
    qv::Settings().SetBytes(placementSection, PlacementName(*this), std::as_bytes(std::span(placement)));
}

void CQvDialog::done(int result)
{
    const QScopedValueRollback<QPointer<QWidget>> closing(qv::Program().closing, this);
    QDialog::done(result);
}

void CQvDialog::accept()
{
    if (!fields_.Store())
        return;
    const CQvError outcome = Apply();
    if (outcome.GetCode() != 0)
        DisplayError(outcome, {.parent = this});
    if (!outcome.IsError())
        QDialog::accept();
}

// A record that was opened from here would go together with this window and with what the user typed.
void CQvDialog::reject()
{
    const bool wasVisible = isVisible();
    const auto dialogs = findChildren<QDialog*>(Qt::FindDirectChildrenOnly);
    for (const QPointer<QDialog>& opened : QList<QPointer<QDialog>>(dialogs.begin(), dialogs.end()))
        if (opened && opened->isVisible() && !opened->isModal() && !opened->close())
            return;
    if (wasVisible && !isVisible())
        return; // it went with the record that it waited for
    const QuietField givenUp(focusWidget());
    QDialog::reject();
}

QString CQvDialog::QvSetDlgItemDouble(const char* name, double value, int decimals)
{
    constexpr int fewestDecimals = 2;
    std::string text = qv::FormatFixed(GMRound(value, -decimals), std::max(decimals, fewestDecimals));
    while (text.ends_with('0') && text.size() - text.find('.') > fewestDecimals + 1)
        text.pop_back();
    if (auto* control = findChild<QWidget*>(QLatin1StringView(name)))
        control->setProperty("text", ToQt(text));
    return ToQt(text);
}

QPushButton* CQvDialog::MakeOk(const QString& text)
{
    ok_ = Make<QPushButton>("ok", text);
    ok_->setDefault(true);
    connect(ok_, &QPushButton::clicked, this, &CQvDialog::accept);
    return ok_;
}

QPushButton* CQvDialog::MakeCancel(const QString& text)
{
    auto* button = Make<QPushButton>("cancel", text);
    button->setFocusPolicy(Qt::TabFocus); // a press must not make a field check what is to be given up
    connect(button, &QPushButton::clicked, this, &CQvDialog::reject);
    return button;
}

// Whatever is asked or done, here or in another window, may return into this one: a typed point, say, goes to steps
// that ask the next question before the window in which it was typed has ended its answer.
void CQvDialog::DeleteWhenAnswered()
{
    isLeaving_ = !isVisible();
    if (!isLeaving_) { // help that was closed while a question stood open is wanted once more
        connect(this, &QDialog::finished, this, &CQvDialog::DeleteWhenAnswered,
                Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
    } else if (!qv::IsAtRest()) {
        QTimer::singleShot(pauseBetweenLooks, this, &CQvDialog::DeleteWhenAnswered);
    } else {
        qv::DeleteDialogsOf(*this);
        delete this;
    }
}

bool CQvDialog::event(QEvent* event)
{
    if (event->type() == QEvent::DeferredDelete) {
        hide();
        if (!isLeaving_)
            DeleteWhenAnswered();
        return true;
    }
    if (event->type() == QEvent::EnterWhatsThisMode) {
        QWhatsThis::leaveWhatsThisMode();
        OpenHelp();
        return true;
    }
    if (event->type() == QEvent::Resize && isVisible() && !event->spontaneous())
        BringUp(*this);
    return QDialog::event(event);
}

void CQvDialog::keyPressEvent(QKeyEvent* event)
{
    const bool isEnter = event->key() == Qt::Key_Return || event->key() == Qt::Key_Enter;
    const QPointer<CQvDialog> self(this);
    if (event->key() == Qt::Key_F1)
        OpenHelp();
    else if (isEnter && IsClosedByEnter())
        event->accept(); // it ends what was typed into a field, not the whole window
    else
        QDialog::keyPressEvent(event);
    // What is typed next is the next value.
    if (isEnter && self && focusWidget() && qv::IsTypedInto(focusWidget()))
        qv::LeadTo(focusWidget());
}

// Without an OK, Qt takes the only button that is left.
bool CQvDialog::IsClosedByEnter() const
{
    const auto* cancel = findChild<QPushButton*>(QStringLiteral("cancel"));
    return cancel && cancel->isDefault();
}

void CQvDialog::OpenHelp() const
{
    if (const auto& open = qv::Program().openHelp)
        open(helpPage_);
}
