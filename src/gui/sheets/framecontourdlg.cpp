#include "gui/sheets/framecontourdlg.h"

#include "gui/shell/documentdrawing.h"
#include "gui/shell/ucslists.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/colorbutton.h"
#include "qvcontrols/dialogs/errordlg.h"

#include <QCheckBox>
#include <QComboBox>
#include <QLineEdit>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

qv::SheetFrameStyle CFrameContourDlg::style;

CFrameContourDlg::CFrameContourDlg(qv::Workplace& place)
    : MapDialog(place, 208, "sheetFrames", u"Wstaw obrys sekcji mapy"_s, nullptr, Command::SheetFrame),
      colour_(style.colour)
{
    qv::Form form(this);
    MakeChoice(form);
    scale_ = Make<QComboBox>("scale");
    qv::FillScaleCombo(*scale_, Database().GetJob().ucs, Database().GetJob().mapScale);
    form.Row(u"S&kala mapy:"_s, scale_);
    showsName_ = Make<QCheckBox>("showsName", u"&Pokaż godło sekcji"_s);
    withoutOutline_ = Make<QCheckBox>("withoutOutline", u"&Bez obrysu sekcji"_s);
    showsName_->setChecked(style.hasName);
    withoutOutline_->setChecked(!style.hasOutline);
    form.Row(showsName_, withoutOutline_);
    form.Row(u"Ko&lor:"_s, Fields().Colour(Make<CQvColorButton>("colour"), colour_));
    form.Buttons({MakeOk(), MakeCancel()});
    connect(scale_, &QComboBox::currentIndexChanged, this, &CFrameContourDlg::ScaleChosen);
    Follow();
}

void CFrameContourDlg::MakeChoice(qv::Form& form)
{
    qv::Form choice = form.Group(u"Metoda wyboru"_s);
    byPlace_ = Make<QRadioButton>("byPlace", u"Wg &współrzędnych"_s);
    byName_ = Make<QRadioButton>("byName", u"Wg &godła"_s);
    whole_ = Make<QRadioButton>("whole", u"&Zakres mapy"_s);
    byWindow_ = Make<QRadioButton>("byWindow", u"Wskazany &obszar"_s);
    byPlace_->setChecked(true);
    x_ = Make<QLineEdit>("x");
    y_ = Make<QLineEdit>("y");
    pick_ = Make<QPushButton>("pick", u"W&skaż>"_s);
    name_ = Make<QLineEdit>("name");
    choice.Row(byPlace_, byName_);
    choice.Row(whole_, byWindow_);
    choice.Row(u"&X [m]:"_s, x_);
    choice.Row(u"&Y [m]:"_s, y_, pick_);
    choice.Row(u"Go&dło:"_s, name_);
    for (QRadioButton* way : {byPlace_, byName_, whole_, byWindow_})
        connect(way, &QRadioButton::toggled, this, &CFrameContourDlg::Follow);
    for (QLineEdit* field : {x_, y_})
        connect(field, &QLineEdit::textEdited, this, &CFrameContourDlg::ShowName);
    connect(pick_, &QPushButton::clicked, this, [this] { Pick(); });
}

void CFrameContourDlg::Follow()
{
    x_->setEnabled(byPlace_->isChecked());
    y_->setEnabled(byPlace_->isChecked());
    pick_->setEnabled(byPlace_->isChecked() || byWindow_->isChecked());
    name_->setEnabled(byName_->isChecked());
}

CQvBaseScale::QvScales CFrameContourDlg::Scale() const
{
    return static_cast<CQvBaseScale::QvScales>(scale_->currentData().toInt());
}

CQvPoint2 CFrameContourDlg::Point() const
{
    const auto number = [](const QLineEdit* field) {
        return qv::ParseReal(FromQt(field->text().replace(u',', u'.'))).value_or(qv::NotSet);
    };
    return {number(x_), number(y_)};
}

void CFrameContourDlg::ShowName()
{
    name_->clear();
    if (!qv::IsSet(Point().x) || !qv::IsSet(Point().y))
        return;
    if (const auto name = Database().GetJob().ucs.MapName(Point(), Scale()); !name.IsError())
        name_->setText(ToQt(name.value));
}

// A sheet keeps its place, so the first one of the new scale in it is meant.
void CFrameContourDlg::ScaleChosen()
{
    if (qv::IsSet(Point().x) && qv::IsSet(Point().y)) {
        ShowName();
        return;
    }
    const CQvUcs& ucs = Database().GetJob().ucs;
    const CQvRect before = qv::GetSheetExtent(ucs, FromQt(name_->text()));
    if (before.IsEmpty())
        return;
    if (const auto name = ucs.MapName(CQvPoint2{before.maxX - 1, before.minY + 1}, Scale()); !name.IsError())
        name_->setText(ToQt(name.value));
}

qv::MapSteps CFrameContourDlg::Pick()
{
    const qv::Suspended hidden(*this);
    const qv::MapAsker map = Map();
    std::optional<CQvPoint2> place;
    if (byWindow_->isChecked()) {
        if (const auto window = co_await map.PickWindow(u"Wskaż okno:"_s)) {
            window_ = *window;
            place = CQvPoint2{window_.maxX, window_.minY};
        }
    } else if (const auto picked = co_await map.PickPlace({.prompt = u"Wskaż punkt:"_s})) {
        place = picked->place;
    }
    if (!place)
        co_return;
    x_->setText(ToQt(qv::FormatFixed(place->x, 2)));
    y_->setText(ToQt(qv::FormatFixed(place->y, 2)));
    ShowName();
}

qv::Result<std::vector<std::string>> CFrameContourDlg::Sheets()
{
    constexpr std::size_t usual = 2000, most = 100'000;
    const CQvUcs& ucs = Database().GetJob().ucs;
    if (byPlace_->isChecked()) {
        if (!qv::IsSet(Point().x) || !qv::IsSet(Point().y)) {
            qv::LeadTo(qv::IsSet(Point().x) ? y_ : x_);
            return CQvError("Nie uzupełniono danych!"_pl);
        }
        const auto name = ucs.MapName(Point(), Scale());
        if (!name.IsError())
            return std::vector{name.value};
        qv::LeadTo(x_);
        return CQvError("Punkt poza układem współrzędnych!"_pl);
    }
    if (byName_->isChecked()) {
        const std::string name = FromQt(name_->text().trimmed());
        if (!name.empty() && ucs.MapNameCtrl(name, Scale()) && !qv::GetSheetExtent(ucs, name).IsEmpty())
            return std::vector{name};
        qv::LeadTo(name_);
        return CQvError(name.empty() ? "Nie uzupełniono danych!"_pl : "Błędne godło sekcji mapy!"_pl);
    }
    const CQvRect window = byWindow_->isChecked() ? window_ : Database().GetWholeExtent();
    if (window.IsEmpty()) {
        qv::LeadTo(pick_);
        return CQvError(byWindow_->isChecked() ? "Nie wskazano oknem obszaru!"_pl : "Na mapie nie ma obiektów."_pl);
    }
    if (auto sheets = qv::ListSheets(ucs, window, Scale(), usual))
        return std::move(*sheets);
    auto many = qv::ListSheets(ucs, window, Scale(), most);
    if (!many)
        return CQvError("Obszar obejmuje zbyt wiele sekcji w tej skali."_pl);
    if (!QvAskYesNo(u"Obszar obejmuje %1 sekcji. Czy narysować je wszystkie?"_s.arg(many->size()), QvButton::No))
        return CQvError::Cancelled();
    return std::move(*many);
}

CQvError CFrameContourDlg::Apply()
{
    const qv::Result<std::vector<std::string>> sheets = Sheets();
    if (sheets.IsError())
        return sheets.error;
    style = {colour_, !withoutOutline_->isChecked(), showsName_->isChecked()};
    std::vector<JobDrawing::Element> elements;
    CQvRect shown;
    for (const std::string& sheet : sheets.value) {
        for (JobDrawing::Element& element : MakeSheetFrame(Database().GetJob().ucs, sheet, Scale(), style))
            elements.push_back(std::move(element));
        shown.Include(qv::GetSheetExtent(Database().GetJob().ucs, sheet));
    }
    if (elements.empty())
        return CQvError("W tym miejscu układ nie ma sekcji mapy."_pl);
    qv::RemoveLayerFromDrawing(Document(), qv::SheetFrameLayer);
    qv::AddToDrawing(Document(), qv::SheetFrameLayer, std::move(elements));
    const double margin = (shown.maxX - shown.minX) / 20;
    Place().View().ZoomToRect({shown.minX - margin, shown.minY - margin, shown.maxX + margin, shown.maxY + margin});
    return {};
}
