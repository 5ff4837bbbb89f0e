/*
 * Drives the program with random clicks, keys, commands and changes to the job, one action a step.
 * Begin starts a chain of timers in which each Step sets the next one before it acts, so the chain
 * goes on inside the loops of dialogs that an action opens. Act looks at what is open now and
 * passes the step to the method for it, which tells its action and then performs it. Most input is
 * queued for the event loop, with times from one shared clock. Choices come from the seeded
 * generator, so adding, removing or reordering a draw changes what a seed does from there on.
 */
#include "monkey.h"

#include "core/database/geometry.h"
#include "qvcommon/files/paths.h"
#include "qvcontrols/kit/busy.h"

#include <QAbstractItemView>
#include <QApplication>
#include <QClipboard>
#include <QDir>
#include <QFileDialog>
#include <QLineEdit>
#include <QMenu>
#include <QPushButton>
#include <QTest>
#include <QWheelEvent>

#include <algorithm>
#include <cstdio>

using namespace Qt::StringLiterals;

namespace {

// Numbers with either decimal sign, numbers too large, no number at all, markup, format signs and
// excessive length. UseMap takes first characters from here and has to cope with the empty text.
const std::vector<QString> typedTexts = {
    u""_s,          u"0"_s,           u"1"_s,      u"-1"_s,     u"2,5"_s,     u"100"_s,      u"1e308"_s,
    u"nan"_s,       u"abc"_s,         u"Zażółć"_s, u"50/4"_s,   u"%s%n"_s,    u"<b>"_s,      u"5701400,25"_s,
    u"6498500.5"_s, u"99999999999"_s, u"GESDZI"_s, u"EGBBUD"_s, u"2000_18"_s, u"7.173.22"_s, QString(300, u'ą')};

// From a table of another program, a report, or anything.
const std::vector<QString> pastedTexts = {u"1\t5701400.25\t6498500.50\n2\t5701410.25\t6498510.50\n"_s,
                                          u"5701400,25; 6498500,50"_s, u"\n\n\n"_s, QString(5000, u'x'),
                                          u"101\t100\t200\t300\t\t\t\t\t\t\t\t\t\t\t\n"_s};

// Escape and Return are among them, so a key may also close the window it goes to.
const std::vector<Qt::Key> keys = {Qt::Key_Down, Qt::Key_Up,     Qt::Key_Delete, Qt::Key_Space,
                                   Qt::Key_F2,   Qt::Key_Escape, Qt::Key_Return, Qt::Key_Tab};

// Class, object name and up to 30 characters of the text, for widgets that have such a property.
QString NameOf(const QWidget& widget)
{
    QString name = QString::fromLatin1(widget.metaObject()->className()) + u'/' + widget.objectName();
    if (const QVariant text = widget.property("text"); text.isValid())
        name += u" \""_s + text.toString().left(30) + u'"';
    return name;
}

// Click and Drag share it, so time never runs backwards between them.
int eventTime = 0; // milliseconds, as the events tell them

// As the window system would tell it: the event loop hears of it later, so steps lie within each other only where
// dialogs do.
void Click(const QWidget& control, const QPoint& place, Qt::MouseButton button = Qt::LeftButton,
           Qt::KeyboardModifiers keys = {}, int times = 1)
{
    // The event goes to the window, hence both the place within it and the one on the screen. The
    // window must have a handle; Act and UseWindow sort out those without.
    QWindow* window = control.window()->windowHandle();
    const QPoint local = control.mapTo(control.window(), place);
    const QPoint global = control.mapToGlobal(place);
    eventTime += 1000; // no two steps make a double click
    // Starting at 5000, two clicks are told at 6001 to 6004: close enough together for a double
    // click.
    for (int i = 0; i < times; ++i) {
        qt_handleMouseEvent(window, local, global, button, button, QEvent::MouseButtonPress, keys, ++eventTime);
        qt_handleMouseEvent(window, local, global, {}, button, QEvent::MouseButtonRelease, keys, ++eventTime);
    }
}

// The widget only tells which window is meant. Within it the key goes to whatever has the focus.
void Press(const QWidget& window, Qt::Key key, const QString& text = {}, Qt::KeyboardModifiers modifiers = {})
{
    // A window that was never shown has no handle yet.
    QWindow* handle = window.window()->windowHandle();
    if (!handle)
        return;
    qt_handleKeyEvent(handle, QEvent::KeyPress, key, modifiers, text);
    qt_handleKeyEvent(handle, QEvent::KeyRelease, key, modifiers, text);
}

} // namespace

// The watch gets a function rather than a text, so it reads the action told last, not the one at
// the start.
Monkey::Monkey(CTesseraApp& program, const QString& files, unsigned seed)
    : program_(program), files_(files), random_(seed), silenceWatch_([this] { return action_; })
{
}

// Only sets things up: the caller has to run the event loop afterwards. The job is captured by
// value, since the caller's path may be gone by then.
void Monkey::Begin(int steps, const std::filesystem::path& job)
{
    stepsLeft_ = steps;
    QTimer::singleShot(0, this, [this, job] {
        // Set before Start, so that steps already run inside a dialog that opens there.
        QTimer::singleShot(0, this, &Monkey::Step); // opening the job may ask something
        program_.Start(job);
    });
}

void Monkey::Tell(const QString& action)
{
    action_ = action;
    std::printf("%d %s\n", step_, qPrintable(action));
    // Otherwise the last lines would be lost in the buffer if the program crashed.
    std::fflush(stdout);
}

void Monkey::Step()
{
    // No further timer is set here. With zero steps left, the loop in main ends too.
    if (stepsLeft_ == 0)
        return QCoreApplication::exit();
    --stepsLeft_;
    ++step_;
    // Before the action, which may not return until a later step closes its dialog.
    QTimer::singleShot(Number(10) == 0 ? 30 : 1, this, &Monkey::Step);
    Act();
}

// The order follows what can take input: an open popup comes before a modal window, and that
// before all else. Special kinds are asked for before general ones, as a menu is a popup too and a
// file dialog may be modal. Further down each chance is drawn only if those above it failed, so
// moving one changes how often the rest come up.
void Monkey::Act()
{
    if (auto* menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
        return UseMenu(*menu);
    if (QWidget* popup = QApplication::activePopupWidget())
        return UseWindow(*popup);
    QWidget* modal = QApplication::activeModalWidget();
    if (auto* files = qobject_cast<QFileDialog*>(modal))
        return UseFileDialog(*files);
    if (modal)
        return UseWindow(*modal);
    // While the program works, most steps pass idly; now and then Escape tries to interrupt it.
    if (qv::Busy::Active()) {
        if (Chance(2))
            Press(program_.Frame(), Qt::Key_Escape);
        return;
    }
    // A command that waits for a point mostly gets one. Random clicks would seldom hit anything it
    // can use.
    const qv::VIEW_COMMAND* asked = program_.View().Commands().Top();
    if (asked && qv::Includes(qv::ViewModes::Picks, asked->mode) && Chance(70))
        return AnswerPick();
    QWidgetList windows = QApplication::topLevelWidgets();
    // The frame has its own actions below, and Click needs a window handle.
    windows.removeIf([this](const QWidget* window) {
        return !window->isVisible() || !window->windowHandle() || window == &program_.Frame() ||
               window->windowType() == Qt::ToolTip;
    });
    // Qt promises no order for this list. Sorted by name, the same seed can pick the same window
    // again.
    std::ranges::sort(windows, {}, [](const QWidget* window) { return window->objectName(); });
    if (!windows.isEmpty() && Chance(60))
        return UseWindow(*Any(windows));
    if (Chance(4))
        return ChangeJobBehindTheWindows();
    if (Chance(1))
        return ImportBehindTheWindows();
    if (Chance(5))
        return PressShortcut();
    if (Chance(2))
        return ChangeSize(program_.Frame());
    if (Chance(50))
        return UseMap();
    RunCommand();
}

// Rows without a command are passed over, and Exit is mostly declined, since it ends this run of
// the program. Such a step does nothing.
void Monkey::RunCommand()
{
    const auto rows = CommandRows();
    const CommandRow& row = rows[std::size_t(Number(int(rows.size())))];
    if (row.command == Command::None || (row.command == Command::Exit && Chance(90)))
        return;
    // Asks for fresh states first, as `isEnabled` below decides whether a user could run the
    // command at all.
    program_.Commands().UpdateStates();
    if (!program_.Commands().GetAction(row.command)->isEnabled())
        return;
    Tell(u"command "_s + row.text.toString());
    program_.Commands().Run(row.command);
}

// Picks the entry and presses Return, as a user at the keyboard would. If that opens a submenu, it
// is the active popup and the next step goes on there.
void Monkey::UseMenu(QMenu& menu)
{
    QList<QAction*> actions = menu.actions();
    actions.removeIf([](const QAction* action) { return !action->isEnabled() || action->isSeparator(); });
    if (actions.isEmpty() || Chance(20)) {
        menu.close();
        return;
    }
    QAction* action = Any(actions);
    Tell(u"menu "_s + action->text());
    menu.setActiveAction(action);
    Press(menu, Qt::Key_Return);
}

// Only here are names of files chosen, so that nothing outside of the folder is ever touched.
void Monkey::UseFileDialog(QFileDialog& dialog)
{
    const QStringList there = QDir(files_).entryList(QDir::Files);
    const bool saves = dialog.acceptMode() == QFileDialog::AcceptSave;
    if (there.isEmpty() || Chance(15)) {
        Tell(u"no file"_s);
        return dialog.reject();
    }
    // Just five names for saving, zapis0 to zapis4, so files are soon saved over one another.
    const QString name = saves && Chance(70) ? u"zapis%1"_s.arg(Number(5)) : there[Number(int(there.size()))];
    Tell((saves ? u"save "_s : u"open "_s) + name);
    dialog.setDirectory(files_);
    if (dialog.fileMode() != QFileDialog::Directory)
        dialog.selectFile(name);
    // QFileDialog makes `accept` protected, while in QDialog it is public. The call is virtual and
    // still reaches the file dialog's own version.
    static_cast<QDialog&>(dialog).accept();
}

// Beside using a control it may resize the window, close it or end the whole session.
void Monkey::UseWindow(QWidget& window)
{
    if (Chance(1))
        return ChangeSize(window);
    if (Number(1000) == 0)
        return EndSession();
    if (Chance(6)) {
        Tell(u"close "_s + NameOf(window));
        window.close();
        return;
    }
    QList<QWidget*> controls = window.findChildren<QWidget*>();
    // Children include those of other windows that belong to this one, so the window is compared.
    // Widgets that take no focus, such as plain labels, drop out.
    controls.removeIf([&](const QWidget* control) {
        return !control->isVisible() || !control->isEnabled() || control->window() != &window ||
               control->focusPolicy() == Qt::NoFocus;
    });
    // With nothing to use, closing is the way on; otherwise a modal window like this would take up
    // all the remaining steps.
    if (controls.isEmpty() || !window.windowHandle()) {
        window.close();
        return;
    }
    // Chance alone would seldom get past a window that asks for much.
    const auto accepts = [](const QWidget* control) {
        const auto* button = qobject_cast<const QPushButton*>(control);
        return button && button->isDefault();
    };
    const auto found = std::ranges::find_if(controls, accepts);
    UseControl(found != controls.end() && Chance(8) ? **found : *Any(controls));
}

void Monkey::UseControl(QWidget& control)
{
    Tell(NameOf(*control.window()) + u": "_s + NameOf(control));
    // Text goes in once the field has the focus, which an earlier click may have given it. With
    // everything selected the new text replaces the old, and the empty one clears the field. Tab
    // or Return then ends the editing.
    if (auto* field = qobject_cast<QLineEdit*>(&control); field && field->hasFocus() && !field->isReadOnly()) {
        field->selectAll();
        field->insert(Any(typedTexts)); // as from the clipboard: letter by letter takes too long
        return Press(control, Chance(10) ? Qt::Key_Return : Qt::Key_Tab);
    }
    if (control.hasFocus() && Chance(40))
        return Press(control, Any(keys));
    if (Chance(4))
        return Drag(control);
    if (Chance(3))
        return Turn(control);
    if (Chance(3))
        return Paste(control);
    // The entries of a list lie in its viewport, so a random place there may hit any of them.
    // Other controls are clicked in the middle.
    const auto* list = qobject_cast<QAbstractItemView*>(&control);
    const QWidget& place = list ? *list->viewport() : control;
    const QPoint where = list ? QPoint(Number(place.width()), Number(place.height())) : place.rect().center();
    Click(place, where, Chance(5) ? Qt::RightButton : Qt::LeftButton,
          list && Chance(20) ? Qt::ControlModifier : Qt::NoModifier, list && Chance(15) ? 2 : 1);
}

// One number from 0 to 99 picks the action, so the bounds are running totals: below 50 a click,
// from 50 to 57 a drag, and so on. It is told with the place, so a log shows which branch ran.
void Monkey::UseMap()
{
    CTesseraView& view = program_.View();
    const QPoint place = QPoint(Number(view.width()), Number(view.height()));
    const int choice = Number(100);
    Tell(u"map %1 at %2,%3"_s.arg(choice).arg(place.x()).arg(place.y()));
    if (choice < 50)
        Click(view, place);
    else if (choice < 58)
        Drag(view);
    else if (choice < 65)
        Turn(view);
    else if (choice < 70) { // a typed point
        const QString text = Any(typedTexts).left(1);
        // For letters, digits and common signs the code of a key is the capital's character code:
        // "abc" gives "a" with Key_A. The empty text becomes the key 0 without any text.
        Press(view, text.isEmpty() ? Qt::Key_0 : Qt::Key(text[0].toUpper().unicode()), text);
    } else if (choice < 78)
        Click(view, place, Qt::RightButton);
    else if (choice < 84)
        Click(view, place, Qt::LeftButton, {}, 2);
    else if (choice < 90)
        Press(view, Qt::Key_Escape);
    else if (choice < 93)
        Press(view, Qt::Key_Return);
    else if (choice < 96)
        Press(view, Qt::Key_Space);
    else if (const MapObject* object = AnyObject()) { // somewhere else, near enough to hit something
        // A single point has an extent without size; 5 on each side still make a window of 10 by
        // 10.
        const CQvRect extent = program_.Database().GetExtent(*object);
        view.ZoomToRect({extent.minX - 5, extent.minY - 5, extent.maxX + 5, extent.maxY + 5});
    }
}

// Corners of the map, and places between two: there most commands have something to do.
std::optional<CQvPoint2> Monkey::AnyPlace()
{
    const MapObject* object = AnyObject();
    const QvPoints3 line = object ? GetObjectPolyline(program_.Database(), *object) : QvPoints3();
    if (line.empty())
        return std::nullopt;
    const std::size_t corner = std::size_t(Number(int(line.size())));
    // The last corner is paired with the first, and a lone point with itself. Of four corners,
    // number 3 goes with number 0.
    const CQvPoint2 from = line[corner], to = line[(corner + 1) % line.size()];
    return Chance(60) ? from : CQvPoint2((from.x + to.x) / 2, (from.y + to.y) / 2);
}

// Falls back to the map when the job offers no place. Otherwise it types into the window for
// points if that is open, sometimes switches between typing and clicking, or clicks the place on
// the map.
void Monkey::AnswerPick()
{
    CTesseraView& view = program_.View();
    const std::optional<CQvPoint2> place = AnyPlace();
    if (!place)
        return UseMap();
    // The dialog may exist but be hidden, so finding it is not enough.
    if (const auto* window = program_.Frame().findChild<QDialog*>(u"typePoint"_s); window && window->isVisible())
        return TypePoint(*window, *place);
    if (Chance(15)) {
        Tell(u"points are typed or clicked"_s);
        return program_.Commands().Run(Chance(60) ? Command::EnterXY : Command::PickXY);
    }
    // A place outside the view has to be brought in before it can be clicked. Half the width of
    // the new view is 5 to 104.
    if (const CQvRect window = view.GetWindow(); Chance(20) || !window.Contains(*place)) {
        const double reach = 5 + Number(100);
        view.ZoomToRect({place->x - reach, place->y - reach, place->x + reach, place->y + reach});
    }
    Tell(u"answer %1 %2"_s.arg(place->x, 0, 'f', 2).arg(place->y, 0, 'f', 2));
    // Converted after zooming, as the place on the screen depends on the view.
    Click(view, view.MapToScreen(*place));
}

// Relies on the names "x", "y" and "ok" in that window. The values go in with a point as decimal
// sign and two decimals.
void Monkey::TypePoint(const QWidget& window, const CQvPoint2& place)
{
    Tell(u"type %1 %2"_s.arg(place.x, 0, 'f', 2).arg(place.y, 0, 'f', 2));
    for (const auto& [name, value] : {std::pair(u"x"_s, place.x), std::pair(u"y"_s, place.y)})
        window.findChild<QLineEdit*>(name)->setText(QString::number(value, 'f', 2));
    Click(*window.findChild<QPushButton*>(u"ok"_s), {5, 5});
}

void Monkey::Drag(const QWidget& control)
{
    QWindow* window = control.window()->windowHandle();
    const auto tell = [&](QPoint place, Qt::MouseButtons held, Qt::MouseButton button, QEvent::Type type) {
        qt_handleMouseEvent(window, control.mapTo(control.window(), place), control.mapToGlobal(place), held, button,
                            type, {}, ++eventTime);
    };
    // Sideways up to 100 beyond either edge, so a drag can leave the control; its height is kept.
    const auto anywhere = [&] { return QPoint(Number(control.width() + 200) - 100, Number(control.height())); };
    eventTime += 1000;
    const Qt::MouseButton button = Chance(80) ? Qt::LeftButton : Qt::MiddleButton;
    QPoint place(Number(control.width()), Number(control.height()));
    Tell(u"drag in "_s + NameOf(control));
    tell(place, button, button, QEvent::MouseButtonPress);
    // One to five moves. `place` keeps the last of them, and the button is released there.
    for (int i = Number(5); i >= 0; --i)
        tell(place = anywhere(), button, Qt::NoButton, QEvent::MouseMove);
    // Cancels while the button is still held, so the release finds no drag under way.
    if (Chance(10))
        Press(control, Qt::Key_Escape);
    tell(place, {}, button, QEvent::MouseButtonRelease);
}

void Monkey::Turn(const QWidget& control)
{
    const QPoint place(Number(control.width()), Number(control.height()));
    const int notches = Chance(10) ? 40 : 1; // a free wheel
    // 120 is one notch of a wheel in Qt, so a free wheel turns by 4800 at once.
    const QPoint turn(0, (Chance(50) ? 120 : -120) * notches);
    Tell(u"wheel %1 in "_s.arg(turn.y()) + NameOf(control));
    // Posted to the widget itself, not to its window. Qt owns the event from here on and deletes
    // it, so it must be made with `new`.
    QCoreApplication::postEvent(const_cast<QWidget*>(&control),
                                new QWheelEvent(place, control.mapToGlobal(place), {}, turn, {},
                                                Chance(15) ? Qt::ControlModifier : Qt::NoModifier, Qt::NoScrollPhase,
                                                false));
}

void Monkey::Paste(const QWidget& control)
{
    const QString text = Chance(50) ? Any(pastedTexts) : Any(typedTexts);
    Tell(u"paste into "_s + NameOf(control));
    QApplication::clipboard()->setText(text);
    // Ctrl+V reaches whatever has the focus in the window, which need not be `control`.
    Press(control, Qt::Key_V, {}, Qt::ControlModifier);
}

void Monkey::PressShortcut()
{
    std::vector<QKeySequence> shortcuts;
    for (const CommandRow& row : CommandRows())
        if (!row.shortcut.isEmpty() && row.command != Command::Exit)
            shortcuts.emplace_back(row.shortcut.toString());
    // Of a shortcut with several strokes only the first is pressed.
    const QKeyCombination keys = Any(shortcuts)[0];
    Tell(u"shortcut "_s + QKeySequence(keys).toString());
    // Unlike Press, this delivers the key before it returns, so a dialog that it opens runs within
    // this step.
    QTest::keyClick(&program_.Frame(), keys.key(), keys.keyboardModifiers());
}

// Down to nothing in either direction; Qt holds the window to its own limits.
void Monkey::ChangeSize(QWidget& window)
{
    const QSize size(Number(2500), Number(1500));
    Tell(u"%1 x %2 for "_s.arg(size.width()).arg(size.height()) + NameOf(window));
    window.resize(size);
}

// Draws a number and counts down to it while visiting: with 3 objects and a draw of 2, the third
// is taken. After that the count is negative and matches no more. Callers have to check for null,
// and should use the pointer before the job changes.
const MapObject* Monkey::AnyObject()
{
    const CGDatabase& database = program_.Database();
    const MapObject* found = nullptr;
    int before = Number(int(database.CountObjects(OBJSEL::All)));
    database.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        if (before-- == 0)
            found = &object;
    });
    return found;
}

// What another window or an update from the centre may do at any moment.
void Monkey::ChangeJobBehindTheWindows()
{
    const MapObject* object = AnyObject();
    if (!object)
        return;
    Tell(u"an object goes"_s);
    // Goes straight to the database instead of through a command, while windows and commands may
    // still refer to the object.
    CGDatabase& database = program_.Database();
    (void)(Chance(50) ? database.RemoveObject(object->handle) : database.EraseObject(object->handle));
}

// As an update from the centre does, which nobody here waits for.
void Monkey::ImportBehindTheWindows()
{
    QStringList files = QDir(files_).entryList({u"*.pqv"_s, u"*.stq"_s, u"*.wsd"_s, u"*.eks"_s}, QDir::Files);
    // This step then only saves the file; a later one can import it.
    if (files.isEmpty()) { // the job as it is now is as good as any other
        const std::filesystem::path file = qv::PathFromQt(files_ + u"/wymiana.pqv"_s);
        const auto host = program_.MakeHost(u"Eksport"_s);
        (void)qv::SaveJobFile(program_.Database(), file, {}, *host);
        return;
    }
    const QString file = Any(files);
    Tell(u"import behind the windows: "_s + file);
    (void)program_.Document().Import(qv::PathFromQt(files_ + u'/' + file));
}

// The machine is shut down, whatever stands open. The next program finds what this one kept.
void Monkey::EndSession()
{
    Tell(u"the session ends"_s);
    // The work is secured before the loops end. Exit also leaves the loops of open dialogs, and
    // main starts the next program with the steps that are left and the next seed.
    program_.Document().SecureWork();
    QCoreApplication::exit();
}
