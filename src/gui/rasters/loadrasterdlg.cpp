/*
 * Lets the user edit one raster through a form, keeping a working copy apart from the job's list
 * until Apply() writes it back. Take() is the way in: it copies a raster into the members and from
 * there into the fields, and Fields().Store() brings typed values back into the members. Choosing
 * a file and picking points on the map change the members and reload the fields, so they store
 * first what was typed. Turns are merely summed up in orientation_; the pixels are turned in
 * Apply(), which then takes its own result as the new starting point.
 */
#include "gui/rasters/loadrasterdlg.h"

#include "core/exchange/rasters/rasterfile.h"
#include "core/rasters/rasterpicture.h"
#include "gui/rasters/rasterlist.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/geometry/vectors.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/dialogs/filedialog.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/busy.h"
#include "qvimage/data/editing.h"

#include <QCheckBox>
#include <QLineEdit>
#include <QPushButton>
#include <QThreadPool>
#include <QToolButton>

#include <array>
#include <cmath>
#include <new>

using namespace Qt::StringLiterals;

namespace {

constexpr int longestName = 259; // that a job file holds
constexpr double leastScale = 0.001;
constexpr double leastResolution = 1;
constexpr double mostResolution = 10000;

struct Turning
{
    const char* name;
    QString tip;
    qv::Orientation by;
};

// LayOutOrientation() puts the buttons into its row by index, so it needs exactly these five.
// Turns are clockwise and the mirroring follows them, which is why a left turn is 3 quarter turns
// and mirroring left to right is a half turn followed by a top-to-bottom flip.
std::vector<Turning> Turnings()
{
    return {{"turnLeft", u"Obróć o 90° w lewo"_s, {3, false}},
            {"turnRight", u"Obróć o 90° w prawo"_s, {1, false}},
            {"turnHalf", u"Obróć o 180°"_s, {2, false}},
            {"mirrorTopBottom", u"Odbij w pionie"_s, {0, true}},
            {"mirrorLeftRight", u"Odbij w poziomie"_s, {2, true}}};
}

const std::vector<QvFileType>& OpenedTypes()
{
    static const std::vector<QvFileType> types = {
        {u"Wszystkie pliki rastrowe"_s, u"bmp *.pqr *.gif *.jpg *.jpeg *.pcx *.png *.rlc *.sld *.tif *.tiff"_s},
        {u"Wpasowane rastry PLANORIS Orvex (PQR)"_s, u"pqr"_s},
        {u"Mapa bitowa (BMP)"_s, u"bmp"_s},
        {u"Graphics Interchange Format (GIF)"_s, u"gif"_s},
        {u"JPG (JPG)"_s, u"jpg *.jpeg"_s},
        {u"PC Paintbrush (PCX)"_s, u"pcx"_s},
        {u"Portable Network Graphics (PNG)"_s, u"png"_s},
        {u"Plik RLC"_s, u"rlc"_s},
        {u"Plik SLD"_s, u"sld"_s},
        {u"Plik TIFF"_s, u"tif *.tiff"_s},
    };
    return types;
}

// The next saving would wait for it.
void PackAhead(std::shared_ptr<const qv::RasterPicture> picture)
{
    // The task owns a share of the picture, so the picture outlives the dialog if the packing
    // takes longer. An exception must not leave the task, because nothing on a pool thread would
    // catch it.
    QThreadPool::globalInstance()->start([picture = std::move(picture)] {
        try {
            (void)picture->GetPacked();
        } catch (const std::bad_alloc&) { // the saving tells it
        }
    });
}

} // namespace

CLoadRasterDlg::CLoadRasterDlg(qv::Workplace& place, std::optional<std::size_t> raster)
    : MapDialog(place, WindowNumber::LoadRaster, "raster", u"Parametry rastra"_s), index_(raster),
      descriptionEdit_(Make<QLineEdit>("description")), choose_(Make<QPushButton>("choose", u"&Wybierz..."_s))
{
    // A new raster starts at the scale of the job's map. Take() accepts only a scale above zero,
    // so this one also stays as the fallback for a raster that has none.
    raster_.scale = CQvScale::GetScaleDenom(static_cast<CQvBaseScale::QvScales>(Database().GetJob().mapScale));
    raster_.pixelSizeX = raster_.pixelSizeY = qv::PixelSize(raster_.scale, qv::UsualResolution);
    // The order matters: Take() fills fields that LayOut() makes, and Connect() finds the fields
    // by searching the finished window. Apply and OK then stay disabled until something changes.
    LayOut();
    Take(index_ ? qv::RastersOf(Database())[*index_] : raster_);
    Connect();
    SetChanged(false);
    if (!index_) {
        choose_->setAutoDefault(true);
        choose_->setFocus(); // the file comes first, and brings its description along
    }
}

// --- Look

void CLoadRasterDlg::LayOut()
{
    qv::Form form(this);
    descriptionEdit_->setMinimumWidth(fontMetrics().averageCharWidth() * 60);
    form.Row(u"O&pis pliku rastrowego:"_s, Fields().Text(descriptionEdit_, description_, {.maxLength = longestName}),
             choose_);
    QList<qv::Form> parts = form.Columns(2);
    LayOutPlace(parts[0]);
    LayOutOrientation(parts[1]);
    LayOutColours(parts[1]);
    qv::Form frame = form.Group(u"Wielkość"_s);
    scaleEdit_ = Make<QLineEdit>("scale");
    resolutionXEdit_ = Make<QLineEdit>("resolutionX");
    resolutionYEdit_ = Make<QLineEdit>("resolutionY");
    extent_ = Make<QLineEdit>("extent");
    const qv::RealRules resolution{.decimals = 1, .min = leastResolution, .max = mostResolution};
    frame.Row(u"&Skala 1 : "_s, Fields().Real(scaleEdit_, scale_, {.min = leastScale, .dropsZeros = true}));
    frame.Row(u"Rozdz&ielczość (X x Y) [dpi]:"_s, Fields().Real(resolutionXEdit_, resolutionX_, resolution),
              Fields().Real(resolutionYEdit_, resolutionY_, resolution));
    extent_->setReadOnly(true);
    frame.Row(u"Wynikowy zakres rysunku (szerokość x wysokość) [m]:"_s, extent_);

    apply_ = Make<QPushButton>("apply", u"&Zastosuj"_s);
    ok_ = MakeOk();
    form.Buttons({apply_, ok_, MakeCancel()});
}

void CLoadRasterDlg::LayOutPlace(qv::Form& form)
{
    qv::Form frame = form.Group(u"Punkt wstawienia [m]:"_s);
    auto* x = Make<QLineEdit>("x");
    frame.Row(u"&X:"_s, Fields().Real(x, x_, {.decimals = 3}));
    frame.Row(u"&Y:"_s, Fields().Real(Make<QLineEdit>("y"), y_, {.decimals = 3}));
    // The parent of a field that is laid out stands for the whole group, so UpdateControls() can
    // disable the group with one call.
    placeGroup_ = x->parentWidget();
    // Each of these buttons starts a pick that ends by reloading the fields from the members. If
    // the typed values cannot be stored, the pick does not start.
    const auto add = [&](const char* name, const QString& text, qv::MapSteps (CLoadRasterDlg::*pick)()) {
        auto* button = Make<QPushButton>(name, text);
        button->setAutoDefault(false);
        connect(button, &QPushButton::clicked, this, [this, pick] {
            if (Fields().Store()) // what was typed must not be lost
                (this->*pick)();
        });
        frame.Row(button);
    };
    add("pickInsertion", u"Ws&każ>"_s, &CLoadRasterDlg::PickInsertion);
    add("move", u"Prz&esuń>"_s, &CLoadRasterDlg::PickMove);
    add("scaleAndMove", u"Przeska&luj i przesuń>"_s, &CLoadRasterDlg::PickScaleAndMove);
}

void CLoadRasterDlg::LayOutOrientation(qv::Form& form)
{
    qv::Form frame = form.Group(u"Zmiana orientacji:"_s);
    QList<QToolButton*> buttons;
    for (const Turning& turning : Turnings()) {
        auto* button = Make<QToolButton>(turning.name);
        button->setIcon(qv::OrientationPicture(turning.by, *this));
        button->setToolTip(turning.tip);
        button->setAccessibleName(turning.tip);
        // The orientation is captured by value, because the list from Turnings() is gone once the
        // loop ends.
        connect(button, &QToolButton::clicked, this, [this, by = turning.by] { Turn(by); });
        buttons.append(button);
    }
    orientationView_ = Make<QToolButton>("orientation");
    orientationView_->setAccessibleName(u"Orientacja po zmianie"_s);
    orientationView_->setAutoRaise(true);
    orientationView_->setFocusPolicy(Qt::NoFocus);
    orientationView_->setIconSize(QSize(2, 2) * fontMetrics().height());
    frame.Row(buttons[0], buttons[1], buttons[2], buttons[3], buttons[4], orientationView_);
    orientationGroup_ = orientationView_->parentWidget();
}

void CLoadRasterDlg::LayOutColours(qv::Form& form)
{
    qv::Form frame = form.Group(u"Kolory"_s);
    transparentBox_ = Make<QCheckBox>("transparent", u"Ras&ter przezroczysty"_s);
    transparentButton_ = Make<CQvColorButton>("transparentColour");
    pickColour_ = Make<QPushButton>("pickColour", u"Wsk&aż>"_s);
    pickColour_->setAutoDefault(false);
    frame.Row(Fields().Check(transparentBox_, isTransparent_));
    frame.Row(u"K&olor przezroczysty:"_s, Fields().Colour(transparentButton_, transparent_), pickColour_);

    qv::Form two = form.Group(u"Raster dwubarwny:"_s);
    auto* negative = Make<QCheckBox>("negative", u"&Negatyw"_s);
    two.Row(Fields().Check(negative, isNegative_));
    two.Row(u"Pie&rwszy kolor:"_s, Fields().Colour(Make<CQvColorButton>("firstColour"), first_));
    two.Row(u"&Drugi kolor:"_s, Fields().Colour(Make<CQvColorButton>("secondColour"), second_));
    twoColours_ = negative->parentWidget();
}

void CLoadRasterDlg::Connect()
{
    connect(choose_, &QPushButton::clicked, this, &CLoadRasterDlg::Choose);
    connect(apply_, &QPushButton::clicked, this, [this] {
        if (!Fields().Store())
            return;
        if (const CQvError error = Apply(); error.IsError())
            DisplayError(error);
    });
    // Unlike the picks for the place, this one does not reload the fields, so nothing has to be
    // stored before it.
    connect(pickColour_, &QPushButton::clicked, this, [this] { PickColour(); });
    connect(transparentBox_, &QCheckBox::toggled, this, &CLoadRasterDlg::UpdateControls);
    // textEdited comes from typing alone, not from setText(), so filling the fields by program
    // does not count as a change by the user.
    for (QLineEdit* edit : findChildren<QLineEdit*>())
        connect(edit, &QLineEdit::textEdited, this, [this] { SetChanged(); });
    // textChanged also comes when the program sets the text, so the extent follows both typing and
    // loading.
    for (QLineEdit* edit : {scaleEdit_, resolutionXEdit_, resolutionYEdit_})
        connect(edit, &QLineEdit::textChanged, this, &CLoadRasterDlg::UpdateExtent);
    // clicked, unlike toggled, is not sent when the program sets the box, so loading a raster does
    // not enable Apply.
    for (QCheckBox* box : findChildren<QCheckBox*>())
        connect(box, &QCheckBox::clicked, this, [this] { SetChanged(); });
    for (CQvColorButton* button : findChildren<CQvColorButton*>())
        connect(button, &CQvColorButton::colourChosen, this, [this] { SetChanged(); });
}

void CLoadRasterDlg::SetChanged(bool changed)
{
    apply_->setEnabled(changed);
    ok_->setEnabled(changed);
}

void CLoadRasterDlg::UpdateControls()
{
    for (QWidget* control : std::initializer_list<QWidget*>{transparentButton_, pickColour_})
        control->setEnabled(transparentBox_->isChecked());
    // PickColour() reads the job's raster at index_, so a new raster must be applied once before
    // its colour can be picked.
    pickColour_->setEnabled(transparentBox_->isChecked() && index_ && !image_.IsNull()); // where it can be seen
    twoColours_->setVisible(image_.Depth() == 1);
    // Its place and its pixels were computed.
    const bool isFree = !raster_.fitted;
    // For a fitted raster these stay locked, in step with Apply(), which leaves its place alone,
    // and ChangePicture(), which does not turn it.
    for (QWidget* control : std::initializer_list<QWidget*>{choose_, placeGroup_, orientationGroup_, scaleEdit_,
                                                            resolutionXEdit_, resolutionYEdit_, extent_})
        control->setEnabled(isFree);
}

void CLoadRasterDlg::UpdateOrientation()
{
    orientationView_->setIcon(qv::OrientationPicture(orientation_, *this));
}

void CLoadRasterDlg::UpdateExtent()
{
    // The fields show fewer digits than they stand for.
    const auto valueOf = [](const QLineEdit* edit, double value) {
        // Qt marks a field as modified when the user edits it and clears the mark on setText().
        // Typed text that is not a number counts as 0, which makes the extent empty instead of
        // wrong.
        return edit->isModified() ? qv::TypedReal(*edit).value_or(0) : value;
    };
    const double scale = valueOf(scaleEdit_, scale_);
    const double x = valueOf(resolutionXEdit_, resolutionX_);
    const double y = valueOf(resolutionYEdit_, resolutionY_);
    const bool isKnown = !image_.IsNull() && scale > 0 && x > 0 && y > 0;
    // X runs across the rows and Y along them, so the width needs the resolution in Y and the
    // height the one in X. With 2000 columns and pixels of 0.1 m along Y, the width shown is
    // 200.000.
    extent_->setText(isKnown ? u"%1  x  %2"_s.arg(qv::PixelSize(scale, y) * image_.Width(), 0, 'f', 3)
                                   .arg(qv::PixelSize(scale, x) * image_.Height(), 0, 'f', 3)
                             : QString());
}

// Leaves orientation_ alone, so a caller that needs another one must set it first: Choose() sets
// what the file asks for, and Apply() clears it.
void CLoadRasterDlg::Take(const RASTERSTC& raster)
{
    raster_ = raster;
    image_ = raster.picture ? raster.picture->GetImage().value : qv::RasterImage();
    description_ = raster.name;
    x_ = raster.x0;
    y_ = raster.y0;
    // A raster without a usable scale keeps the scale that the dialog had before.
    scale_ = raster.scale > 0 ? raster.scale : scale_;
    resolutionX_ = qv::ResolutionX(raster);
    resolutionY_ = qv::ResolutionY(raster);
    // The negative is a step to carry out, not a property of the raster. After Apply() it is
    // already in the pixels, and a box left ticked would invert them again next time.
    isNegative_ = false;
    // A negative value means that no colour is transparent; transparent_ then keeps its former
    // colour, ready for when the box is ticked.
    isTransparent_ = raster.transparentColor >= 0;
    if (isTransparent_)
        transparent_ = {static_cast<std::uint32_t>(raster.transparentColor)};
    if (image_.Depth() == 1) {
        first_ = image_.Palette()[0];
        second_ = image_.Palette()[1];
    }
    // Loading may already set off some of these updates through signals, but a field whose text
    // stays the same sends none. A new picture with the same scale and resolution would otherwise
    // leave the old extent standing.
    Fields().Load();
    UpdateControls();
    UpdateOrientation();
    UpdateExtent();
}

// --- What the user does

void CLoadRasterDlg::Choose()
{
    // Both the proposed path and the scale given to the loader come from the members, so the typed
    // values have to be in them first.
    if (!Fields().Store())
        return;
    QvFileQuestion question{.title = u"Wybierz plik rastrowy"_s, .types = OpenedTypes(), .parent = this};
    const auto old = qv::PathFromText(description_);
    // With an error code, exists() answers false instead of throwing, so an unreadable or
    // malformed path leads to the jobs folder.
    std::error_code ignored;
    question.proposed = std::filesystem::exists(old, ignored) ? old : Document().GetSettings().jobsFolder;
    const auto file = QvOpenFile(question);
    if (!file)
        return;
    auto loaded = qv::Beside([&] { return qv::LoadRasterFile(*file, scale_); });
    if (loaded.IsError()) {
        DisplayError(CQvError("Błąd wczytywania pliku rastra!"_pl, loaded.error.GetMessageExt()));
        choose_->setFocus();
        return;
    }
    // What the file says about turning is not applied to the pixels here; it becomes the starting
    // orientation, to which the user's turns are added. index_ stays as it is, so for a raster of
    // the job the new file replaces the old one on Apply().
    orientation_ = {loaded.value.quarterTurns, loaded.value.isMirrored};
    RASTERSTC& raster = loaded.value.raster;
    raster.shown = true;
    Take(raster);
    SetChanged();
    ok_->setFocus();
    // A warning still brings a picture, so it is told after the fields are filled.
    if (loaded.error.IsWarning())
        DisplayError(loaded.error);
    if (loaded.value.isPlaced)
        TellIfOutside();
}

// It lies where its file says, and nobody would look for it there.
void CLoadRasterDlg::TellIfOutside()
{
    const CQvUcs& ucs = Database().GetJob().ucs;
    const CQvRect extent = qv::RasterExtent(raster_, image_);
    const auto isInside = [&ucs](const CQvPoint2& corner) { return !ucs.CheckCoordinates(corner).IsError(); };
    // One corner within the coordinate system is enough to stay silent, and so is a job that has
    // no system set.
    if (!ucs.IsSet() || std::ranges::any_of(std::array<CQvPoint2, 4>{{{extent.minX, extent.minY},
                                                                      {extent.minX, extent.maxY},
                                                                      {extent.maxX, extent.minY},
                                                                      {extent.maxX, extent.maxY}}},
                                            isInside))
        return;
    QvMessageBox(
        u"Raster leży poza układem współrzędnych roboty (%1), więc nie widać go pod mapą. "
        "Według jego pliku lewy dolny róg ma X = %2, Y = %3. To współrzędne w innym układzie lub innej strefie."_s
            .arg(ToQt(ucs.GetName()))
            .arg(raster_.x0, 0, 'f', 2)
            .arg(raster_.y0, 0, 'f', 2),
        {.icon = QvIcon::Warning});
}

void CLoadRasterDlg::Turn(const qv::Orientation& by)
{
    // Only the sum is kept, so turning back and forth costs no pixels: left and then right gives 3
    // + 1 quarter turns, which is 0 again.
    orientation_ = orientation_.Then(by);
    UpdateOrientation();
    SetChanged();
}

qv::MapSteps CLoadRasterDlg::PickInsertion()
{
    const qv::Suspended hidden(*this);
    qv::PlaceAsk ask{.prompt = u"Wskaż punkt wstawienia rastra"_s};
    ask.from = {x_, y_};
    const auto picked = co_await Map().PickPlace(ask);
    // Without a point the members and fields stay as they were, and Apply is not enabled.
    if (!picked)
        co_return;
    x_ = picked->place.x;
    y_ = picked->place.y;
    Fields().Load();
    SetChanged();
}

qv::MapSteps CLoadRasterDlg::PickMove()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    qv::PlaceAsk ask{.prompt = u"Wskaż 1. punkt wektora przesunięcia"_s};
    const auto from = co_await map.PickPlace(ask);
    if (!from)
        co_return;
    ask.prompt = u"Wskaż 2. punkt wektora przesunięcia"_s;
    ask.from = from->place;
    const auto to = co_await map.PickPlace(ask);
    if (!to)
        co_return;
    // Just the difference of the two points counts, so they need not lie on the raster. From (10,
    // 20) to (15, 18) adds 5 to X and takes 2 from Y.
    x_ += to->place.x - from->place.x;
    y_ += to->place.y - from->place.y;
    Fields().Load();
    SetChanged();
}

// Two points of the raster, each followed by the place where it belongs.
qv::MapSteps CLoadRasterDlg::PickScaleAndMove()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    CQvPoint2 base[2];
    CQvPoint2 target[2];
    for (int i = 0; i < 2; ++i) {
        qv::PlaceAsk ask{.prompt = u"Wskaż %1. punkt wektora bazowego"_s.arg(i + 1)};
        if (i == 1)
            ask.from = base[0];
        const auto from = co_await map.PickPlace(ask);
        if (!from)
            co_return;
        base[i] = from->place;
        ask.prompt = u"Wskaż %1. punkt wektora docelowego"_s.arg(i + 1);
        ask.from = i == 1 ? target[0] : base[0];
        const auto to = co_await map.PickPlace(ask);
        if (!to)
            co_return;
        target[i] = to->place;
    }
    const auto length = [](const CQvPoint2(&ends)[2]) {
        return std::hypot(ends[1].x - ends[0].x, ends[1].y - ends[0].y);
    };
    // Two base points in one place divide by zero and give infinity, or NaN if the targets
    // coincide as well; two targets in one place give 0. The test below turns all of these away
    // before anything is changed.
    const double growth = length(target) / length(base);
    if (!std::isfinite(growth) || growth == 0) {
        QvMessageBox(u"Wskazane punkty leżą w tym samym miejscu."_s, {.icon = QvIcon::Warning});
        co_return;
    }
    // The first base point lands exactly on its target, and the insertion point keeps its distance
    // from it, times the growth. With base points 10 m apart, targets 20 m apart, base[0].x = 0,
    // target[0].x = 100 and x_ = 5, growth is 2 and x_ becomes 100 - 2 * (0 - 5) = 110. The raster
    // is not rotated: of the second pair, only the distance to the first counts.
    scale_ *= growth;
    x_ = target[0].x - growth * (base[0].x - x_);
    y_ = target[0].y - growth * (base[0].y - y_);
    Fields().Load();
    SetChanged();
}

qv::MapSteps CLoadRasterDlg::PickColour()
{
    const qv::Suspended hidden(*this);
    // The colour comes from the raster as it is in the job, not from raster_, which may hold
    // changes that are not applied yet. It is copied before the wait, so the code below does not
    // depend on the list staying the same.
    const RASTERSTC shown = qv::RastersOf(Database())[*index_];
    const auto picked = co_await Map().PickPlace({.prompt = u"Wskaż kolor przezroczysty rastra"_s});
    if (!picked)
        co_return;
    const qv::RasterImage image = shown.picture->GetImage().value;
    // X counts rows from the south and Y counts columns. With x0 = 1000 and pixels of 0.5 m, X =
    // 1001.2 gives floor(2.4), row 2. Rounding down matters just outside the edge, where -0.3
    // becomes -1 and is refused, while a plain cast would make it row 0.
    const double row = std::floor((picked->place.x - shown.x0) / shown.pixelSizeX);
    const double column = std::floor((picked->place.y - shown.y0) / shown.pixelSizeY);
    // Checked while the numbers are still doubles, as a value too big for an int must not be cast.
    // Written as a negation, the test refuses NaN too.
    if (!(row >= 0 && row < image.Height() && column >= 0 && column < image.Width())) {
        QvMessageBox(u"Wskazany punkt leży poza rastrem."_s, {.icon = QvIcon::Warning});
        co_return;
    }
    // The colour goes into the button alone; transparent_ gets it with the next Fields().Store().
    transparentButton_->SetButtonColor(
        image.ColourAt(static_cast<int>(column), image.RowFromSouth(static_cast<int>(row))));
    SetChanged();
}

// --- What the raster becomes

CQvError CLoadRasterDlg::CheckFields()
{
    // The picture is asked for first, since loading one also fills in the description.
    if (image_.IsNull()) {
        choose_->setFocus();
        return CQvError("Nie wczytano pliku rastra!"_pl);
    }
    if (description_.empty()) {
        qv::LeadTo(descriptionEdit_);
        return CQvError("Nie uzupełniono opisu rastra!"_pl);
    }
    return {};
}

// Runs beside the window through RunBeside(), so it must not touch any widget. It reads the
// members and writes to nothing but the raster that it is given.
void CLoadRasterDlg::ChangePicture(RASTERSTC& raster) const
{
    qv::RasterImage image = image_;
    if (!raster.fitted)
        IMGRotateFlip(image, false, orientation_.isMirrored, orientation_.quarterTurns);
    if (image.Depth() == 1) {
        if (isNegative_)
            IMGDoNegative(image);
        // This comes after the negative, so the palette ends as first_ and second_ in either case.
        if (image.Palette()[0] != first_ || image.Palette()[1] != second_)
            image.SetPalette({first_, second_});
    }
    // A picture that stays as it is stays packed, too.
    if (image.Rows().data() != image_.Rows().data() || image.Palette() != image_.Palette())
        raster.SetImage(std::move(image));
}

void CLoadRasterDlg::ChangePlace(RASTERSTC& raster) const
{
    // Sizes that nobody changed keep the digits that the fields do not show.
    if (scale_ != raster_.scale || resolutionX_ != qv::ResolutionX(raster_))
        raster.pixelSizeX = qv::PixelSize(scale_, resolutionX_);
    // raster_ still holds the values from the last Take(), so each direction is compared and
    // replaced on its own.
    if (scale_ != raster_.scale || resolutionY_ != qv::ResolutionY(raster_))
        raster.pixelSizeY = qv::PixelSize(scale_, resolutionY_);
    // An odd number of quarter turns makes rows of the columns, so pixels of 0.1 by 0.2 m become
    // 0.2 by 0.1 m. The resolutions in the fields belong to the picture before the turn, so the
    // swap must follow the lines that use them.
    if (orientation_.quarterTurns % 2 != 0)
        std::swap(raster.pixelSizeX, raster.pixelSizeY);
    raster.scale = scale_;
    raster.x0 = x_;
    raster.y0 = y_;
    raster.shown = true;
}

// Works on the members, so Fields().Store() must have succeeded before. If a check fails, the job
// is left as it was.
CQvError CLoadRasterDlg::Apply()
{
    if (CQvError error = CheckFields(); error.IsError())
        return error;
    // ChangePlace() compares with raster_, so the changes are gathered in a copy.
    RASTERSTC changed = raster_;
    qv::RunBeside([&] { ChangePicture(changed); });
    if (!changed.fitted)
        ChangePlace(changed);
    changed.name = description_;
    changed.transparentColor = isTransparent_ ? static_cast<std::int32_t>(transparent_.value) : RASTERSTC::Opaque;
    qv::ChangeRasters(Database(), [&](std::vector<RASTERSTC>& rasters) {
        if (!index_) {
            // From here on the dialog belongs to the raster it added: with 3 rasters in the job
            // index_ becomes 3, and another Apply() changes that one instead of adding a second.
            index_ = rasters.size();
            rasters.push_back(changed);
            return;
        }
        RASTERSTC& old = rasters[*index_];
        // The saved state lives in the old raster, so it has to move into the new one before the
        // assignment overwrites it.
        old.SavePreviousState();
        changed.previous = old.previous;
        old = changed;
    });
    PackAhead(changed.picture);
    // The pixels are turned now; a turn left here would be applied again next time. It is cleared
    // before Take(), which draws the orientation.
    orientation_ = {};
    Take(changed);
    SetChanged(false);
    return {};
}
