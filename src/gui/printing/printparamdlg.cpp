/*
 * Lets the user choose which part of the map is printed, saved as PNG or copied to the clipboard,
 * and in which scale. Choosing a scale, a part or a window ends in Refresh, which stores the
 * choice, enables the controls and works out the size on paper, the outline on the map and the
 * line about the page. Start checks the typed fields, builds a sheet from the same controls and
 * hands it to Run, which goes on to Print for the printer and the preview. The page and the
 * buttons' state are shared by the whole program; the window is kept with the job.
 */
#include "gui/printing/printparamdlg.h"

#include "gui/picks/singlewindow.h"
#include "gui/shell/ucslists.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/printing/printjob.h"

#include <QApplication>
#include <QCheckBox>
#include <QClipboard>
#include <QLabel>
#include <QLineEdit>
#include <QPageSetupDialog>
#include <QPrinter>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

namespace {

// The constructor uses these values as indexes into its array of buttons, so both must keep the
// same order.
enum class Part : std::uint8_t
{
    Window,
    Screen,
    Everything
};

// As the user left it, until the program ends.
struct Choice
{
    bool fitsPage = false;
    Part part = Part::Window;
    bool blackAndWhite = true;
    // The margins of 5 mm leave 200 x 287 mm of the A4 sheet for the map.
    QPageLayout page{QPageSize(QPageSize::A4), QPageLayout::Portrait, QMarginsF(5, 5, 5, 5), QPageLayout::Millimeter};
};
// Page setup, the dialog and the print callback all read and write this one object, so a page
// chosen in one of them holds for the others too.
Choice choice;

// Kept with the job through OfJob: the constructor of the dialog starts from it, and the handler
// of finished writes the window back.
struct PrintedArea
{
    CQvRect window;
};

constexpr double millimetresInCentimetre = 10;

// In the order of corners_. They become the accessible names of the fields, and Start puts those
// names into its messages.
const std::array<const char*, 4> cornerNames = {"X min", "X max", "Y min", "Y max"};

// Gives a reference, so that the same index serves to read a corner and to change it. The order is
// that of corners_, and the index must be below 4, as nothing checks it here.
double& Corner(CQvRect& window, std::size_t field)
{
    double* const corners[] = {&window.minX, &window.maxX, &window.minY, &window.maxY};
    return *corners[field];
}

// The first corner is repeated at the end to close the line. X from 0 to 10 and Y from 0 to 20
// give (0, 0), (10, 0), (10, 20), (0, 20), (0, 0).
QvPoints2 OutlineOf(const CQvRect& window)
{
    return {{window.minX, window.minY},
            {window.maxX, window.minY},
            {window.maxX, window.maxY},
            {window.minX, window.maxY},
            {window.minX, window.minY}};
}

QString NameOf(const QPageLayout& page)
{
    const bool isUpright = page.orientation() == QPageLayout::Portrait;
    return page.pageSize().name() + (isUpright ? u" pionowo"_s : u" poziomo"_s);
}

// A sheet of an own size may be typed wider than high. It is turned then, like any other that lies flat: else the
// preview would turn it upright for "Pozioma".
QPageLayout WithTurnApart(QPageLayout page)
{
    // The size of a QPageSize knows nothing of the orientation, so a width above the height means
    // that the size itself lies flat.
    const QSizeF size = page.pageSize().size(QPageSize::Millimeter);
    if (size.width() <= size.height())
        return page;
    const bool wasUpright = page.orientation() == QPageLayout::Portrait;
    // The sheet stays the same, only the turn moves into the orientation: 300 x 200 mm as Portrait
    // becomes 200 x 300 mm as Landscape, and 300 x 200 mm as Landscape becomes 200 x 300 mm as
    // Portrait.
    page.setPageSize(QPageSize(size.transposed(), QPageSize::Millimeter));
    page.setOrientation(wasUpright ? QPageLayout::Landscape : QPageLayout::Portrait);
    return page;
}

void SetUp(qv::Workplace& place)
{
    // This printer only carries the page into the dialog and back; nothing is printed on it. When
    // the dialog is cancelled, the shared page stays as it was.
    QPrinter printer(QPrinter::HighResolution);
    printer.setPageLayout(choice.page);
    QPageSetupDialog dialog(&printer, &place.Frame());
    dialog.setWindowTitle(u"Ustawienia wydruku"_s);
    if (dialog.exec() == QDialog::Accepted)
        choice.page = WithTurnApart(printer.pageLayout());
}

} // namespace

CPrintParamDlg::CPrintParamDlg(qv::Workplace& place)
    : MapDialog(place, WindowNumber::PrintParam, "printMap", u"Parametry wydruku"_s, &place.Frame()),
      view_(&place.View()), chosen_(place.Document().OfJob<PrintedArea>().window)
{
    // The job may have been moved to another coordinate system.
    if (chosen_.IsEmpty() || !chosen_.Overlaps(place.View().GetWholeExtent()))
        chosen_ = place.View().GetWindow();
    MakeControls();
    LayOut();
    (choice.fitsPage ? fit_ : inScale_)->setChecked(true);
    // In the order of Part, whose value picks the button to check.
    const std::array parts = {window_, screen_, everything_};
    parts[std::size_t(choice.part)]->setChecked(true);
    blackAndWhite_->setChecked(choice.blackAndWhite);
    const JobData& job = place.Database().GetJob();
    qv::FillMapScaleCombo(*scale_, job.ucs, job.mapScale);
    // Connected only after the buttons are set. Refresh copies the buttons into the shared choice,
    // so checking the first one with the signals on would store a part before its own button is
    // checked. FillWindow then calls Refresh once for the finished state.
    Connect();
    FillWindow();
}

// The view may be gone before the dialog, and then view_ is null. An outline_ of 0 means that
// there is no mark to remove.
CPrintParamDlg::~CPrintParamDlg()
{
    if (view_ && outline_ != 0)
        view_->RemoveMark(outline_);
}

void CPrintParamDlg::MakeControls()
{
    fit_ = Make<QRadioButton>("fit", u"Dopasuj"_s);
    inScale_ = Make<QRadioButton>("inScale", u"Skala:"_s);
    scale_ = Make<CQvComboBox>("scale");
    window_ = Make<QRadioButton>("window", u"Okno"_s);
    screen_ = Make<QRadioButton>("screen", u"Ekran"_s);
    everything_ = Make<QRadioButton>("everything", u"Wszystko"_s);
    width_ = Make<QLineEdit>("width");
    height_ = Make<QLineEdit>("height");
    for (QLineEdit* size : {width_, height_})
        size->setMinimumWidth(fontMetrics().averageCharWidth() * 9);
    page_ = Make<QLabel>("page");
    pick_ = Make<QPushButton>("pick", u"&Wskaż graficznie>"_s);
    move_ = Make<QPushButton>("move", u"Przes&uń>"_s);
    for (std::size_t i = 0; i < corners_.size(); ++i)
        corners_[i] = Make<QLineEdit>(std::array{"minX", "maxX", "minY", "maxY"}[i]);
    blackAndWhite_ = Make<QCheckBox>("blackAndWhite", u"Wydruk &czarno-biały"_s);
    // The texts, the object names and the values of Output go by the same index: button 2 is
    // "toFile" and starts Output::File. A new output needs its place in all of them.
    const std::array texts = {u"P&odgląd"_s, u"&Drukuj"_s, u"Do &pliku"_s, u"Do &schowka"_s};
    for (std::size_t i = 0; i < outputs_.size(); ++i) {
        outputs_[i] = Make<QPushButton>(std::array{"preview", "print", "toFile", "toClipboard"}[i], texts[i]);
        connect(outputs_[i], &QPushButton::clicked, this, [this, i] { Start(Output(i)); });
    }
    outputs_[std::size_t(Output::Printer)]->setDefault(true);
}

void CPrintParamDlg::LayOut()
{
    // Radio buttons under one parent exclude each other. Two groups keep the choice of the scale
    // apart from the choice of the part, so that checking "Okno" does not clear "Skala:".
    const auto exclusive = [this](std::initializer_list<QAbstractButton*> buttons) {
        auto* group = new QButtonGroup(this);
        for (QAbstractButton* button : buttons)
            group->addButton(button);
    };
    exclusive({fit_, inScale_});
    exclusive({window_, screen_, everything_});
    qv::Form form(this);
    qv::Form scale = form.Group(u"Skala"_s);
    scale.Row(fit_, inScale_, scale_);
    qv::Form area = form.Group(u"Obszar:"_s);
    area.Row(window_, screen_, everything_);
    area.Row(pick_, move_);
    area.Row(u"X min.:"_s, corners_[0], new QLabel(u"X max.:"_s), corners_[1]);
    area.Row(u"Y min.:"_s, corners_[2], new QLabel(u"Y max.:"_s), corners_[3]);
    form.Row(u"Rozmiar wydruku (szerokość x wysokość):"_s, width_, new QLabel(u"x"_s), height_, new QLabel(u"cm"_s));
    form.Row(page_);
    form.Row(blackAndWhite_);
    // The order on the screen differs from that of Output: preview, clipboard, file, printer, then
    // cancel.
    form.Buttons({outputs_[0], outputs_[3], outputs_[2], outputs_[1], MakeCancel()});
    for (std::size_t i = 0; i < corners_.size(); ++i)
        corners_[i]->setAccessibleName(QString::fromLatin1(cornerNames[i]));
    height_->setAccessibleName(u"Wysokość wydruku"_s);
}

void CPrintParamDlg::Connect()
{
    // A choice emits toggled twice, from the button that goes on and from the one that goes off.
    // Refresh therefore starts from the state of the controls and not from what has changed.
    for (QRadioButton* button : {fit_, inScale_, window_, screen_, everything_})
        connect(button, &QRadioButton::toggled, this, &CPrintParamDlg::Refresh);
    connect(scale_, &QComboBox::currentIndexChanged, this, &CPrintParamDlg::Refresh);
    // Colour changes neither the size nor the outline, so it is stored without a Refresh.
    connect(blackAndWhite_, &QCheckBox::toggled, this, [](bool isOn) { choice.blackAndWhite = isOn; });
    for (std::size_t i = 0; i < corners_.size(); ++i)
        connect(corners_[i], &QLineEdit::editingFinished, this, [this, i] { TakeTyped(i); });
    connect(width_, &QLineEdit::editingFinished, this, &CPrintParamDlg::TakeSize);
    connect(height_, &QLineEdit::editingFinished, this, &CPrintParamDlg::TakeSize);
    connect(pick_, &QPushButton::clicked, this, &CPrintParamDlg::PickWindow);
    connect(move_, &QPushButton::clicked, this, &CPrintParamDlg::MoveWindow);
    // With "Ekran" the printed area is what the view shows, so moving or zooming the map changes
    // the size on paper.
    connect(&Place().View(), &CTesseraView::viewChanged, this, &CPrintParamDlg::Refresh);
    // QDialog emits finished however it is closed, so the window is kept after a cancel too.
    connect(this, &QDialog::finished, this, [this] { Document().OfJob<PrintedArea>().window = chosen_; });
}

void CPrintParamDlg::FillWindow()
{
    constexpr int decimals = 3;
    // Setting the text from code does not emit editingFinished, so this does not lead back into
    // TakeTyped.
    for (std::size_t i = 0; i < corners_.size(); ++i)
        corners_[i]->setText(ToQt(qv::FormatFixed(Corner(chosen_, i), decimals)));
    Refresh();
}

void CPrintParamDlg::TakeTyped(std::size_t field)
{
    // Text that is no number stays in the field and leaves the corner at its last value. Refresh
    // then empties the size on paper, because FindMissing finds that field.
    if (const std::optional<double> typed = qv::TypedReal(*corners_[field]))
        Corner(chosen_, field) = *typed;
    Refresh();
}

// The window keeps its middle and gets the size on paper.
void CPrintParamDlg::TakeSize()
{
    if (FindWrongSize())
        return; // stays in sight until something is printed
    const auto resize = [this](const QLineEdit& edit, const QString& shown, double& from, double& to) {
        // The shown size is rounded to 0.1 cm. Taking it back when the user has only passed
        // through the field would change the window, so text equal to what was shown counts as not
        // typed.
        const std::optional<double> typed = edit.text() == shown ? std::nullopt : qv::TypedReal(edit);
        if (!typed || *typed <= 0)
            return;
        // At 1:500 a millimetre is 0.5 m, so 20 cm typed make 20 * 10 * 0.5 = 100 m. A window of
        // 80 m lacks 20 m, and each side moves out by 10 m.
        const double missing = *typed * millimetresInCentimetre * MetresPerMillimetre() - (to - from);
        from -= missing / 2;
        to += missing / 2;
    };
    // X points north on the map and Y east, so the width on paper comes from Y and the height from
    // X.
    resize(*width_, shownWidth_, chosen_.minY, chosen_.maxY);
    resize(*height_, shownHeight_, chosen_.minX, chosen_.maxX);
    FillWindow();
}

double CPrintParamDlg::MetresPerMillimetre() const
{
    if (fit_->isChecked())
        return 0;
    const auto scale = static_cast<CQvBaseScale::QvScales>(scale_->currentData().toUInt());
    // The entries of the combo box carry the scale as their data. For 1:500 the result is 500 /
    // 1000 = 0.5 m on the ground for a millimetre on paper.
    return CQvScale::GetScaleDenom(scale) / 1000.0;
}

CQvRect CPrintParamDlg::Area() const
{
    if (window_->isChecked())
        return chosen_;
    if (screen_->isChecked())
        return Place().View().GetWindow();
    constexpr double margin = 2;
    const CQvRect objects = Place().View().GetSource()->GetExtentOfObjects();
    // An empty extent is handed on unchanged, so that Start can tell that there is nothing to
    // print.
    return objects.IsEmpty() ? objects : objects.Enlarged(margin);
}

QLineEdit* CPrintParamDlg::FindMissing() const
{
    // The corners count only for "Okno"; for the other parts their fields are disabled and may
    // hold anything.
    if (window_->isChecked())
        for (QLineEdit* edit : corners_)
            if (!qv::TypedReal(*edit))
                return edit;
    return nullptr;
}

QLineEdit* CPrintParamDlg::FindWrongSize() const
{
    // Only what the user has typed is judged: text that differs from the shown size, is not blank
    // and gives no number above 0. Both "abc" and "0" are wrong, while a blank field asks for no
    // change.
    for (const auto& [edit, shown] : {std::pair(width_, shownWidth_), std::pair(height_, shownHeight_)})
        if (edit->isEnabled() && edit->text() != shown && !edit->text().trimmed().isEmpty() &&
            qv::TypedReal(*edit).value_or(0) <= 0)
            return edit;
    return nullptr;
}

void CPrintParamDlg::Refresh()
{
    if (!Place().View().GetSource())
        return; // the job is being closed, and this window with it
    choice.fitsPage = fit_->isChecked();
    choice.part = window_->isChecked() ? Part::Window : screen_->isChecked() ? Part::Screen : Part::Everything;
    const bool hasWindow = window_->isChecked(), hasScale = inScale_->isChecked();
    for (QWidget* control :
         std::initializer_list<QWidget*>{pick_, move_, corners_[0], corners_[1], corners_[2], corners_[3]})
        control->setEnabled(hasWindow);
    for (QWidget* control : {width_, height_})
        control->setEnabled(hasWindow && hasScale);
    // A file or a picture on the clipboard has no page to be fitted to, so both need a chosen
    // scale.
    for (QWidget* control : std::initializer_list<QWidget*>{scale_, outputs_[std::size_t(Output::File)],
                                                            outputs_[std::size_t(Output::Clipboard)]})
        control->setEnabled(hasScale);

    const CQvRect area = Area();
    const double perCentimetre = MetresPerMillimetre() * millimetresInCentimetre;
    // MetresPerMillimetre gives 0 for "Dopasuj", and the size below is divided by it. With a
    // corner that is no number chosen_ still holds the old value, so no size is shown for it.
    const bool isKnown = perCentimetre > 0 && !area.IsEmpty() && !FindMissing();
    const auto size = [&](double metres) {
        return isKnown ? ToQt(qv::FormatFixed(metres / perCentimetre, 1)) : QString();
    };
    // Remembered as text, so that TakeSize and FindWrongSize can tell an entry of the user from
    // what was written here. At 1:500 a centimetre is 5 m, and 100 m show as 20.0.
    shownWidth_ = size(area.maxY - area.minY);
    shownHeight_ = size(area.maxX - area.minX);
    width_->setText(shownWidth_);
    height_->setText(shownHeight_);
    ShowOutline();
    ShowPage();
}

void CPrintParamDlg::ShowPage()
{
    const qv::MapSheet sheet = Sheet();
    // An empty area passes as fitting, so no warning appears while there is nothing to print.
    const bool holdsAll = sheet.area.IsEmpty() || qv::FitsOnPage(choice.page, sheet);
    // The line break is added even when there is no note, so the label has two lines either way.
    page_->setText((holdsAll ? u"Strona %1"_s : u"Na stronie %1 zmieści się tylko lewa dolna część obszaru"_s)
                       .arg(NameOf(choice.page)) +
                   u"\n"_s + OtherScaleNote());
}

// Labels made from attributes have a size and a place for each scale of the map, and so have symbols.
QString CPrintParamDlg::OtherScaleNote() const
{
    const int scale = Place().Database().GetJob().mapScale;
    // With "Dopasuj" no scale is chosen that could be compared with that of the job.
    if (!inScale_->isChecked() || scale_->currentData().toInt() == scale)
        return {};
    return u"Opisy są w wielkości dla 1:%1: zmień „Skala mapy” w Plik > Konfiguracja."_s.arg(
        CQvScale::GetScaleDenom(static_cast<CQvBaseScale::QvScales>(scale)));
}

// The user may have chosen another page meanwhile.
void CPrintParamDlg::changeEvent(QEvent* event)
{
    MapDialog::changeEvent(event);
    // The event comes when the window gains the focus and when it loses it; only the gain matters
    // here. Without a source the area of "Wszystko" cannot be asked for.
    if (event->type() == QEvent::ActivationChange && isActiveWindow() && Place().View().GetSource())
        ShowPage();
}

qv::MapSheet CPrintParamDlg::Sheet() const
{
    // Built anew from the controls at each call. The stamp is not set here: Start adds it for
    // paper only.
    return {.area = Area(), .metresPerMillimetre = MetresPerMillimetre(), .blackAndWhite = blackAndWhite_->isChecked()};
}

void CPrintParamDlg::ShowOutline()
{
    // The number is cleared together with the mark, so neither the next Refresh nor the destructor
    // removes it a second time.
    if (outline_ != 0)
        Place().View().RemoveMark(std::exchange(outline_, 0));
    if (!window_->isChecked() || chosen_.IsEmpty())
        return;
    QvPoints3 line;
    for (const CQvPoint2& corner : OutlineOf(chosen_))
        line.emplace_back(corner);
    constexpr double width = -3; // pixels
    outline_ = Place().View().AddMark({qv::StrokeItem{line, {Document().GetSettings().markColour, width}}});
}

qv::MapSteps CPrintParamDlg::PickWindow()
{
    // Lives in the coroutine, so it lasts across the wait until the picking has ended.
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    const std::optional<CQvRect> window = co_await map.PickWindow(u"Wskaż okno"_s);
    // After a cancel or an empty window the old one stays, and FillWindow shows it again.
    if (window && !window->IsEmpty())
        chosen_ = *window;
    FillWindow();
}

qv::MapSteps CPrintParamDlg::MoveWindow()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    const QString prompt = u"Wskaż %1 punkt wektora przesunięcia"_s;
    qv::PlaceAsk ask{.prompt = prompt.arg(u"1."_s)};
    const auto from = co_await map.PickPlace(ask);
    if (!from)
        co_return;
    // The second question starts from the first point and carries the outline, so that the window
    // can be shown at its new place. A cancel at either point leaves the window where it was.
    ask.prompt = prompt.arg(u"2."_s);
    ask.from = from->place;
    ask.shape = OutlineOf(chosen_);
    const auto to = co_await map.PickPlace(ask);
    if (!to)
        co_return;
    const double north = to->place.x - from->place.x, east = to->place.y - from->place.y;
    const CQvRect& old = chosen_;
    // The new rectangle is complete before it is assigned, so old may refer to chosen_ itself.
    // From (100, 200) to (110, 195) the window goes 10 m north and 5 m west.
    chosen_ = {old.minX + north, old.minY + east, old.maxX + north, old.maxY + east};
    FillWindow();
}

void CPrintParamDlg::Start(Output output)
{
    // Missing corners come before a wrong size. The message tells an empty field from one with a
    // bad value, and the focus is led to the field.
    if (QLineEdit* missing = FindMissing() ? FindMissing() : FindWrongSize()) {
        const QString text = missing->text().trimmed().isEmpty() ? u"Nie uzupełniono pola %1."_s
                                                                 : u"Nieprawidłowa wartość danej w polu %1."_s;
        qv::LeadTo(missing);
        QvMessageBox(text.arg(missing->accessibleName()), {.icon = QvIcon::Warning, .parent = this});
        return;
    }
    qv::MapSheet sheet = Sheet();
    // Typed corners may be the wrong way round or equal. X is reported first, and the index 0 or 2
    // leads to the minimum of the axis in question.
    const bool isTurnedRound = sheet.area.minX >= sheet.area.maxX;
    if (window_->isChecked() && (isTurnedRound || sheet.area.minY >= sheet.area.maxY)) {
        qv::LeadTo(corners_[isTurnedRound ? 0 : 2]);
        QvMessageBox(u"%1 min. musi być mniejsze niż %1 max."_s.arg(isTurnedRound ? u"X"_s : u"Y"_s),
                     {.icon = QvIcon::Warning, .parent = this});
        return;
    }
    if (sheet.area.IsEmpty())
        return;
    if (output == Output::Preview || output == Output::Printer)
        sheet.stamp = Database().GetJob().printStamp;
    // The dialog stays open after a preview, a cancel or an error, so the user can change
    // something and try again.
    if (Run(output, sheet) && output != Output::Preview)
        close();
}

bool CPrintParamDlg::Run(Output output, const qv::MapSheet& sheet)
{
    if (output == Output::Preview || output == Output::Printer)
        return Print(sheet, output == Output::Preview);
    std::optional<QvFileAnswer> file;
    if (output == Output::File) {
        file = QvSaveFile({.title = u"Podaj nazwę pliku w formacie PNG"_s,
                           .types = {{u"Pliki w formacie PNG"_s, u"png"_s}},
                           .proposed = Document().GetSettings().jobsFolder,
                           .parent = this});
        if (!file)
            return false;
    }
    const auto host = Place().MakeHost(u"Rysowanie mapy"_s);
    host->BeginStep("Rysowanie mapy");
    CQvError outcome;
    if (file) {
        outcome = qv::SaveMapSheet(file->file, Place().View(), sheet, *host);
    } else {
        const auto [image, error] = qv::DrawMapSheet(Place().View(), sheet, *host);
        // After an error the clipboard keeps what it held before.
        if (!error.IsError())
            QApplication::clipboard()->setImage(image);
        outcome = error;
    }
    DisplayError(outcome, {.parent = this});
    return !outcome.IsError();
}

bool CPrintParamDlg::Print(const qv::MapSheet& sheet, bool isPreview)
{
    // Set by the callback below and still false when that never runs, as after a cancel. The
    // callback refers to local variables, so it must have run before this method returns.
    bool isPrinted = false;
    const auto print = [&](QPrinter& printer) {
        // The user may have changed the page in the print dialog or in the preview; it is taken
        // over for the next time, whether the printing succeeds or not.
        choice.page = printer.pageLayout();
        const auto host = Place().MakeHost(u"Drukowanie mapy"_s);
        host->BeginStep("Drukowanie mapy");
        const CQvError error = qv::PrintMapSheet(printer, Place().View(), sheet, *host);
        isPrinted = !error.IsError();
        return error;
    };
    const qv::PrintOptions options{.prepare = [](QPrinter& printer) { printer.setPageLayout(choice.page); }};
    const QString name = ToQt(Document().GetName());
    if (isPreview)
        qv::PreviewPrint(this, name, print, options);
    else
        qv::Print(this, name, print, options);
    return isPrinted;
}

void qv::RegisterPrinting(Workplace& place)
{
    // The token goes on to the window, which stays open while the map is in use. Page setup is
    // over when SetUp returns and takes none.
    place.Commands().SetHandler(Command::Print, {.run = [&place](RunningToken running) {
                                    OpenSingle<CPrintParamDlg>(place, std::move(running));
                                }});
    place.Commands().SetHandler(Command::PrintSetup, {.run = [&place] { SetUp(place); }});
}
