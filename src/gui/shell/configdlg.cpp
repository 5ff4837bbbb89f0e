/*
 * Lets the user edit the settings of a job and of the program on four tabs and puts them in force
 * only after every check has passed. The tabs work on two copies: settings_ ends up in the
 * document, edited_ in the caller's ProgramSettings. Apply expects the bound fields to have been
 * read back into these copies. A job without a coordinate system also gets combo boxes for code
 * set, office and system, where the office decides the systems offered and the system decides the
 * scales. Apply checks, loads a register if needed, changes the document and lastly hands back the
 * program's settings.
 */
#include "gui/shell/configdlg.h"

#include "core/register/offices.h"
#include "gui/shell/dialoghost.h"
#include "gui/shell/selectcodesetdlg.h"
#include "gui/shell/ucslists.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/controls/qvcombobox.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/messagebox.h"
#include "qvcontrols/kit/cursors.h"

#include <QCheckBox>
#include <QFontDialog>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>

#include <array>

using namespace Qt::StringLiterals;
using qv::ChangeColouring;

namespace {

// Map texts have their height from the map, so only the kind of letters is shown and chosen.
QString FontText(const QFont& font)
{
    // Any weight above Normal counts as bold, so a Medium or DemiBold font is shown as
    // "Pogrubiony" too.
    const bool bold = font.weight() > QFont::Normal;
    const QString style =
        font.italic() ? (bold ? u"Kursywa pogrubiona"_s : u"Kursywa"_s) : (bold ? u"Pogrubiony"_s : u"Normalny"_s);
    return u"%1, %2"_s.arg(font.family(), style);
}

} // namespace

// settings_ and edited_ start as copies, so nothing outside the dialog changes before Apply.
// isNew_ is taken once and holds for the dialog's whole life: codeSet_, office_ and system_ are
// created only when it is true, which is why the first focus depends on it.
CConfigDlg::CConfigDlg(CTesseraDoc& document, ProgramSettings& program, QWidget* parent)
    : CGDialog(WindowNumber::Configuration, "configuration", u"Konfiguracja"_s, parent), document_(document),
      program_(program), isNew_(!document.HasCoordinateSystem()), settings_(document.GetSettings()), edited_(program)
{
    qv::Form form(this);
    form.Text(u"Systematyka i topologia obiektów zgodna z PLANORIS Vedra"_s);
    auto* pages = Make<QTabWidget>("pages");
    pages->addTab(MakeJobPage(), u"&Robota"_s);
    pages->addTab(MakeMapPage(), u"&Mapa"_s);
    pages->addTab(MakeColourPage(), u"&Kolory"_s);
    pages->addTab(MakeCoordinatePage(), u"&Współrzędne"_s);
    form.Row(pages);
    form.Buttons({MakeOk(), MakeCancel()});
    (isNew_ ? codeSet_ : scale_)->setFocus();
}

QWidget* CConfigDlg::MakeJobPage()
{
    auto* page = Make<QWidget>("jobPage");
    qv::Form form(page);
    if (isNew_)
        AddFoundation(form);
    else
        ShowFoundation(form);
    // Has to exist before OfficeChosen runs below: choosing a system there leads to SystemChosen,
    // which fills scale_ without testing for null.
    scale_ = Make<CQvComboBox>("scale");
    form.Row(u"&Skala mapy:"_s, scale_);
    // activated comes only from the user, not from refilling the list, so wantedScale_ keeps the
    // user's own choice while SystemChosen swaps the scales.
    connect(scale_, &QComboBox::activated, this, [this] { wantedScale_ = scale_->currentData().toInt(); });
    if (isNew_)
        OfficeChosen();
    else
        qv::FillMapScaleCombo(*scale_, document_.Database().GetJob().ucs, document_.Database().GetJob().mapScale);

    qv::Form saving = form.Group(u"Zapis roboty"_s);
    AddAutoSave(saving);
    saving.Row(Fields().Check(Make<QCheckBox>("backup", u"Utwórz kopię zapasową przy każdym zap&isie"_s),
                              settings_.createBackup));
    auto* updates = Make<QCheckBox>("updates", u"Automatycznie sprawdzaj &dostępność aktualizacji"_s);
    // Cleared before it is bound, so that the box does not stand ticked while it is disabled for
    // want of an address.
    edited_.checkForUpdate = edited_.checkForUpdate && edited_.canCheckForUpdate;
    form.Row(Fields().Check(updates, edited_.checkForUpdate));
    updates->setEnabled(edited_.canCheckForUpdate);
    return page;
}

// What an opened job brought along is proposed.
void CConfigDlg::AddFoundation(qv::Form& form)
{
    codeSet_ = Make<CQvComboBox>("codeSet");
    qv::FillCodeSetCombo(*codeSet_);
    const auto& registerFile = document_.Register().GetRegisterFile();
    const QString current = ToQt(qv::GetCodeSetName(registerFile, document_.GetPath()));
    // The job may stand on a code set that the list does not have. It is added, so that it can be
    // selected and LoadRegister can recognise it as the current one.
    if (!registerFile.empty() && codeSet_->findText(current) < 0)
        codeSet_->addItem(current);
    // Without a register file nothing is selected; the text is then empty and ChooseFoundation
    // asks for the field.
    codeSet_->setCurrentIndex(registerFile.empty() ? -1 : codeSet_->findText(current));
    form.Row(u"&Zestaw kodów:"_s, codeSet_);

    office_ = Make<CQvComboBox>("office");
    qv::FillOfficeCombo(*office_);
    const std::string& named = document_.Register().GetOfficeName();
    const int office = document_.Register().GetOffice();
    // Office 0 stands for no listed office. If the job still names one, that name replaces the
    // text of the first entry, and 0 becomes a valid choice.
    const bool isUnlisted = office == 0 && !named.empty();
    if (isUnlisted)
        office_->setItemText(0, ToQt(named));
    office_->setCurrentIndex(std::max(0, office_->findData(office)));
    // Decides whether office 0 is refused. With three entries and no name in the job it is true,
    // and the user must pick one; with a single entry, or a name from the job, 0 is accepted.
    needsOffice_ = !isUnlisted && office_->count() > 1;
    form.Row(u"&Praca dla ODGiK:"_s, office_);

    system_ = Make<CQvComboBox>("system");
    form.Row(u"&Układ współrzędnych:"_s, system_);
    // Connected only after the first selections were made. A signal from those would reach
    // SystemChosen or OfficeChosen while scale_ is still null; MakeJobPage calls OfficeChosen
    // itself once scale_ is there.
    connect(system_, &QComboBox::currentIndexChanged, this, &CConfigDlg::SystemChosen);
    connect(office_, &QComboBox::currentIndexChanged, this, &CConfigDlg::OfficeChosen);
}

// Creates labels only, so codeSet_, office_ and system_ stay null for such a job. Code that uses
// them must be reached only when isNew_ is true.
void CConfigDlg::ShowFoundation(qv::Form& form)
{
    const CGCodeRegister& codes = document_.Register();
    const std::string codeSet = qv::GetCodeSetName(codes.GetRegisterFile(), document_.GetPath());
    form.Row(u"Zestaw kodów:"_s, Make<QLabel>("codeSetText", ToQt(codeSet)));
    form.Row(u"Praca dla ODGiK:"_s, Make<QLabel>("officeText", ToQt(codes.GetOfficeName())));
    form.Row(u"Układ współrzędnych:"_s, Make<QLabel>("systemText", ToQt(document_.Database().GetJob().ucs.GetName())));
}

// Offers the systems of the chosen office. While an office is still required the list stays empty,
// so no system can be picked before it. A single system is selected at once, which brings in its
// scales through SystemChosen.
void CConfigDlg::OfficeChosen()
{
    const int office = office_->currentData().toInt();
    system_->clear();
    if (office == 0 && needsOffice_)
        return;
    qv::FillUcsCombo(*system_, office);
    if (system_->count() == 1)
        system_->setCurrentIndex(0);
}

// Runs whenever the selected system changes, also when OfficeChosen clears the list. Without an
// allowed system the scales are emptied, and ApplyToJob would then keep the job's old scale.
void CConfigDlg::SystemChosen()
{
    const auto ucs = GetAllowedUcs(FromQt(system_->currentText()), office_->currentData().toInt());
    if (!ucs) {
        scale_->clear();
        return;
    }
    // If the user picked 500 and this system lacks it, the first scale is shown, but wantedScale_
    // remains 500 and is selected again under a system that has it.
    qv::FillScaleCombo(*scale_, *ucs, wantedScale_);
    // The system may not have it; the next one may.
    if (scale_->currentIndex() < 0)
        scale_->setCurrentIndex(0);
}

void CConfigDlg::AddAutoSave(qv::Form& form)
{
    autoSave_ = Make<QCheckBox>("autoSave", u"&Automatyczne zapisywanie co:"_s);
    minutes_ = Make<QLineEdit>("autoSaveMinutes");
    minutes_->setAccessibleName(u"Minuty"_s);
    minutes_->setFixedWidth(fontMetrics().averageCharWidth() * 8);
    // The box and the text share one number, in which 0 means off. The first function shows it,
    // the second returns the step that stores it. Text that is no number becomes 0, which
    // CheckAutoSave refuses while the box is ticked.
    Fields().Add(
        minutes_,
        [this] {
            autoSave_->setChecked(settings_.autoSaveMinutes > 0);
            minutes_->setText(settings_.autoSaveMinutes > 0 ? QString::number(settings_.autoSaveMinutes) : QString());
        },
        [this]() -> qv::Binder::Reading {
            return {{}, [this] { settings_.autoSaveMinutes = autoSave_->isChecked() ? minutes_->text().toInt() : 0; }};
        });
    form.Row(autoSave_, minutes_, Make<QLabel>("autoSaveUnit", u"min."_s));

    // Relies on the binding above having filled the field already. With 15 stored, unticking and
    // ticking the box brings back 15; with 0 stored it brings the default of 10.
    if (settings_.autoSaveMinutes > 0)
        lastMinutes_ = minutes_->text();
    // textEdited reports only typing, so the setText calls in the handler below do not come back
    // here. Empty, zero and negative input leaves the remembered minutes alone.
    connect(minutes_, &QLineEdit::textEdited, this, [this](const QString& text) {
        if (text.toInt() <= 0)
            return;
        autoSave_->setChecked(true);
        lastMinutes_ = text;
    });
    connect(autoSave_, &QCheckBox::clicked, this, [this](bool on) {
        minutes_->setText(on ? lastMinutes_ : QString());
        if (on)
            qv::LeadTo(minutes_);
    });
}

// Tests the stored number, not the text, so the fields must have been read into settings_ before.
// With the box ticked, 1 and 120 pass while 0 and 121 are refused; unticked, the number does not
// matter.
CQvError CConfigDlg::CheckAutoSave()
{
    if (!autoSave_->isChecked() || (settings_.autoSaveMinutes >= 1 && settings_.autoSaveMinutes <= 120))
        return {};
    qv::LeadTo(minutes_);
    return CQvError("Nieprawidłowa wartość danej w polu 'Automatyczne zapisywanie co: ... min.' (od 1 do 120)."_pl);
}

QWidget* CConfigDlg::MakeMapPage()
{
    auto* page = Make<QWidget>("mapPage");
    qv::Form form(page);
    const auto check = [this](qv::Form& place, const char* name, const QString& text, bool& value) {
        place.Row(Fields().Check(Make<QCheckBox>(name, text), value));
    };
    QList<qv::Form> columns = form.Columns(2);
    qv::Form shown = columns[0].Group(u"Wyświetlaj:"_s);
    check(shown, "lineWidths", u"&grubości linii"_s, settings_.showLineWidths);
    check(shown, "points", u"&Punkty XY"_s, settings_.showPointCoordinates);
    check(shown, "invisibleEdges", u"krawędzie &niewidocznych powierzchni"_s, settings_.showInvisibleEdges);
    qv::Form transparent = columns[1].Group(u"Przezroczyste (F6):"_s);
    check(transparent, "transparentObjects", u"&obiekty"_s, settings_.showTransparentObjects);
    check(transparent, "transparentLabels", u"op&isy"_s, settings_.showTransparentLabels);
    AddPointNames(form);
    AddFont(form);
    form.Row(u"Wi&elkość kwadratu wyboru:"_s,
             Fields().Choice(Make<CQvComboBox>("pickSquare"), edited_.view.largePickSquare,
                             {{u"9 x 9 (mały)"_s, false}, {u"15 x 15 (duży)"_s, true}}));
    return page;
}

void CConfigDlg::AddPointNames(qv::Form& form)
{
    auto* names = Make<QCheckBox>("pointNames", u"Wyświetlaj nazwę dl&a obiektów punktowych w miejsce opisów (F7)"_s);
    form.Row(Fields().Check(names, settings_.showPointNames));
    auto* height = Make<QLineEdit>("nameHeight");
    form.Row(u"Wysokość &tekstu nazwy:"_s, Fields().Real(height, settings_.pointNameHeight, {.min = 0.01, .max = 100}));
    // toggled reports changes only, so the first state has to be set by hand.
    height->setEnabled(names->isChecked());
    connect(names, &QCheckBox::toggled, height, &QWidget::setEnabled);
}

// The font is not bound through Fields(): ChooseFont writes it straight into edited_, and it
// reaches the caller with the rest of edited_ at the end of Apply.
void CConfigDlg::AddFont(qv::Form& form)
{
    font_ = Make<QLabel>("font");
    auto* change = Make<QPushButton>("changeFont", u"&Zmień..."_s);
    form.Row(u"Bieżąca czcionka tekstów mapy:"_s, font_, change);
    connect(change, &QPushButton::clicked, this, &CConfigDlg::ChooseFont);
    ShowFont();
}

void CConfigDlg::ShowFont()
{
    font_->setText(FontText(edited_.view.font));
}

void CConfigDlg::ChooseFont()
{
    bool chosen = false;
    const QFont font = QFontDialog::getFont(&chosen, edited_.view.font, this, u"Czcionka tekstów mapy"_s,
                                            QFontDialog::DontUseNativeDialog);
    if (chosen)
        edited_.view.font = font;
    ShowFont();
}

QWidget* CConfigDlg::MakeColourPage()
{
    auto* page = Make<QWidget>("colourPage");
    qv::Form form(page);
    const auto colour = [this](qv::Form& place, const char* name, const QString& label, qv::Colour& value) {
        place.Row(label, Fields().Colour(Make<CQvColorButton>(name), value));
    };
    colour(form, "background", u"Kolor &tła:"_s, edited_.view.background);
    qv::Form marks = form.Group(u"Kolory zaznaczania:"_s);
    colour(marks, "markColour", u"&Podstawowy:"_s, settings_.markColour);
    colour(marks, "auxiliaryColour", u"P&omocniczy:"_s, settings_.auxiliaryMarkColour);
    qv::Form changes = form.Group(u"Kolory zmian"_s);
    AddChangeColours(changes);
    return page;
}

void CConfigDlg::AddChangeColours(qv::Form& form)
{
    struct Kind
    {
        const char* name;
        QString text;
        ChangeColouring flag;
        qv::Colour& colour;
    };
    qv::ViewSettings& view = edited_.view;
    // Binds one box to one flag. The five boxes share view.changeColouring, and each sets just its
    // own bit, so they do not overwrite one another. view refers to a member of the dialog and
    // therefore outlives this method, as the stored functions need.
    const auto bind = [this, &view](const char* name, const QString& text, ChangeColouring flag) {
        auto* box = Make<QCheckBox>(name, text);
        Fields().Add(
            box, [=, &view] { box->setChecked(view.changeColouring.Has(flag)); },
            [=, &view]() -> qv::Binder::Reading {
                return {{}, [=, &view, on = box->isChecked()] { view.changeColouring.Set(flag, on); }};
            });
        return box;
    };

    QCheckBox* all = bind("colourChanges", u"Koloruj &zmiany (F4)"_s, ChangeColouring::On);
    form.Row(all);
    std::vector<QCheckBox*> kinds;
    for (const Kind& kind : {Kind{"entered", u"&Nowy"_s, ChangeColouring::Entered, view.entered},
                             Kind{"changed", u"Zmi&eniony"_s, ChangeColouring::Changed, view.changed},
                             Kind{"removed", u"&Usunięty"_s, ChangeColouring::Removed, view.removed},
                             Kind{"original", u"Oryg&inalny"_s, ChangeColouring::Original, view.original}}) {
        kinds.push_back(bind(kind.name, kind.text, kind.flag));
        auto* colour = Make<CQvColorButton>((std::string(kind.name) + "Colour").c_str());
        form.Row(kinds.back(), Fields().Colour(colour, kind.colour));
    }
    // All boxes get the width of the widest one, so that the colour buttons beside them line up.
    const auto widest = std::ranges::max(kinds, {}, [](const QCheckBox* kind) { return kind->sizeHint().width(); });
    for (QCheckBox* kind : kinds)
        kind->setMinimumWidth(widest->sizeHint().width());
    // Whoever ticks a kind wants to see it, and colouring begins with something to colour.
    for (QCheckBox* kind : kinds)
        connect(kind, &QCheckBox::clicked, all, [all, kinds] {
            // Only ever ticks the main box: removing the last kind leaves it as it was. setChecked
            // does not emit clicked, so this handler and the next one cannot set each other off.
            all->setChecked(all->isChecked() || std::ranges::any_of(kinds, &QCheckBox::isChecked));
        });
    // Ticking the main box with no kind chosen ticks all four; if even one is ticked, the choice
    // is left alone. kinds is captured by copy because the local vector is gone by then.
    connect(all, &QCheckBox::clicked, this, [kinds](bool on) {
        if (on && std::ranges::none_of(kinds, &QCheckBox::isChecked))
            for (QCheckBox* kind : kinds)
                kind->setChecked(true);
    });
}

QWidget* CConfigDlg::MakeCoordinatePage()
{
    auto* page = Make<QWidget>("coordinatePage");
    qv::Form form(page);
    qv::Form decimals = form.Group(u"Liczba widocznych miejsc dziesiętnych"_s);
    const auto digits = [&](const char* name, const QString& label, int& value) {
        auto* field = Make<QSpinBox>(name);
        field->setRange(0, 9);
        decimals.Row(label, Fields().Integer(field, value));
    };
    digits("coordinateDecimals", u"dla wsp. &XY:"_s, settings_.coordinateDecimals);
    digits("heightDecimals", u"dla wsp. &H:"_s, settings_.heightDecimals);
    digits("angleDecimals", u"dla ką&tów:"_s, settings_.angleDecimals);

    qv::Form erased = form.Group(u"Liczba kasowanych końcowych cyfr dla współrzędnej"_s);
    // An empty field is stored as -1, which keeps "nothing given" apart from an entered 0.
    const qv::IntegerRules noneWhenEmpty{.min = 0, .max = 20, .empty = -1};
    erased.Row(u"X:"_s, Fields().Integer(Make<QLineEdit>("erasedX"), settings_.erasedDigitsX, noneWhenEmpty));
    erased.Row(u"Y:"_s, Fields().Integer(Make<QLineEdit>("erasedY"), settings_.erasedDigitsY, noneWhenEmpty));

    form.Row(u"&Dokładność porównywania [m]:"_s, Fields().Real(Make<QLineEdit>("precision"), settings_.checkPrecision,
                                                               {.decimals = 3, .min = 0, .max = 100}));
    fullPrecision_ = Make<QCheckBox>("fullPrecision", u"&Pełna precyzja współrzędnych w plikach eksportu"_s);
    form.Row(Fields().Check(fullPrecision_, settings_.fullPrecisionInExports));
    return page;
}

// Asks on every OK while full precision is off, not just when it was switched off now. A refusal
// leads back to the box, and Apply stops before anything has changed.
bool CConfigDlg::AgreesToRounding()
{
    if (settings_.fullPrecisionInExports ||
        QvAskYesNo(u"Wyłączono opcję 'Pełna precyzja współrzędnych w plikach eksportu' co spowoduje\nzaokrąglanie "
                   "współrzędnych punktów w plikach eksportu do wyświetlanej precyzji.\nKontynuować?"_s))
        return true;
    qv::LeadTo(fullPrecision_);
    return false;
}

// The order matters: whatever can be refused comes before ApplyToJob, and the caller's settings
// are replaced last, so that a failure in the document leaves them untouched too.
CQvError CConfigDlg::Apply()
{
    if (CQvError error = CheckAutoSave(); error.IsError())
        return error;
    // Stays empty for a job that has its system; ApplyToJob then finds no register to change and
    // does not look at the other members.
    Foundation foundation;
    if (isNew_) {
        qv::Result<Foundation> chosen = ChooseFoundation();
        if (chosen.IsError())
            return chosen.error;
        foundation = std::move(chosen.value);
    }
    if (!AgreesToRounding())
        return CQvError::Cancelled();
    if (CQvError error = ApplyToJob(std::move(foundation)); error.IsError())
        return error;
    program_ = edited_;
    return {};
}

// Checks the fields in the order in which the form shows them and names the first one missing. The
// register is loaded last, so that nobody waits for it only to hear of an empty field.
qv::Result<CConfigDlg::Foundation> CConfigDlg::ChooseFoundation()
{
    if (codeSet_->currentText().isEmpty())
        return qv::MissingField(codeSet_, "Zestaw kodów"_pl);
    const int office = office_->currentData().toInt();
    if (office == 0 && needsOffice_)
        return qv::MissingField(office_, "Praca dla ODGiK");
    const std::optional<CQvUcs> ucs = GetAllowedUcs(FromQt(system_->currentText()), office);
    if (!ucs)
        return qv::MissingField(system_, "Układ współrzędnych"_pl);

    auto [codeRegister, error] = LoadRegister(office);
    if (error.IsError()) {
        qv::LeadTo(codeSet_);
        return error;
    }
    return Foundation{*ucs, office, std::move(codeRegister)};
}

// Nothing when the job stands on the chosen code set already.
qv::Result<std::unique_ptr<CGCodeRegister>> CConfigDlg::LoadRegister(int officeIndex)
{
    const std::string codeSet = FromQt(codeSet_->currentText());
    const auto& current = document_.Register().GetRegisterFile();
    // An empty pointer without an error means that the register stays; ApplyToJob tells the two
    // cases apart by testing it. A job without a register file gets past this test and loads one.
    if (!current.empty() && codeSet == qv::GetCodeSetName(current, document_.GetPath()))
        return std::unique_ptr<CGCodeRegister>();
    const CQvWaitCursor waitCursor;
    qv::DialogHost host(u"Wczytywanie zestawu kodów"_s);
    return CGCodeRegister::Load(qv::GetCodeSetIniPath(codeSet),
                                {.officeIndex = officeIndex,
                                 .jobFile = document_.GetPath(),
                                 .officeName = document_.Register().GetOfficeName()},
                                host);
}

// The steps that can fail come first, and each of them leaves the job as it was.
CQvError CConfigDlg::ApplyToJob(Foundation foundation)
{
    // Copied before SetSettings replaces them: they are needed for the comparison below and for
    // putting the settings back when the change fails.
    const DocumentSettings before = document_.GetSettings();
    const int oldScale = document_.Database().GetJob().mapScale;
    const int scale = scale_->currentIndex() < 0 ? oldScale : scale_->currentData().toInt();
    // ChangeMapScale is called for these settings as well, even with the same scale. Going from 2
    // to 3 angle decimals at an unchanged scale is enough.
    const bool looksDifferent = scale != oldScale || settings_.pointNameHeight != before.pointNameHeight ||
                                settings_.coordinateDecimals != before.coordinateDecimals ||
                                settings_.heightDecimals != before.heightDecimals ||
                                settings_.angleDecimals != before.angleDecimals;
    document_.SetSettings(settings_);
    CQvError outcome;
    if (foundation.codeRegister)
        outcome = document_.ChangeRegister(std::move(foundation.codeRegister), scale);
    else if (isNew_ || looksDifferent)
        outcome = document_.ChangeMapScale(scale);
    if (outcome.IsError()) {
        document_.SetSettings(before);
        return outcome.SetErrFileAndLine();
    }
    // Only the register was moved out of foundation, so the system and the office are still valid
    // here.
    if (isNew_)
        document_.SetFoundation(foundation.ucs, foundation.officeIndex);
    return {};
}
