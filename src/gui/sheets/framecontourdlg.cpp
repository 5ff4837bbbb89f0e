/*
 * Turns a choice of map sheets into outlines and names on one layer of the job's drawing. Apply
 * takes the names from Sheets, builds the elements of each sheet, swaps them in for the layer's
 * former content and zooms to them. Sheets follows the radio buttons and, for a window, uses the
 * window_ that Pick stored earlier. The static style carries the settings of the last Apply into
 * the next window.
 */
#include "gui/sheets/framecontourdlg.h"

#include "gui/shell/documentdrawing.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/colorbutton.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/busy.h"

#include <QCheckBox>
#include <QPushButton>
#include <QRadioButton>

using namespace Qt::StringLiterals;

qv::SheetFrameStyle CFrameContourDlg::style;

CFrameContourDlg::CFrameContourDlg(qv::Workplace& place)
    : SheetChoiceDlg(place, WindowNumber::FrameContour, "sheetFrames", u"Wstaw obrys sekcji mapy"_s),
      colour_(style.colour)
{
    qv::Form form(this);
    qv::Form choice = MakeChoice(form, u"Metoda wyboru"_s, u"&Zakres mapy"_s);
    byWindow_ = Make<QRadioButton>("byWindow", u"Wskazany &obszar"_s);
    choice.Row(byWindow_);
    connect(byWindow_, &QRadioButton::toggled, this, [this] { Follow(); });
    // Fires toggled and with it Follow, which reads byWindow_, so that button must exist by now.
    byPlace_->setChecked(true);
    MakeScale(form);
    showsName_ = Make<QCheckBox>("showsName", u"&Pokaż godło sekcji"_s);
    withoutOutline_ = Make<QCheckBox>("withoutOutline", u"&Bez obrysu sekcji"_s);
    showsName_->setChecked(style.hasName);
    withoutOutline_->setChecked(!style.hasOutline);
    form.Row(showsName_, withoutOutline_);
    form.Row(u"Ko&lor:"_s, Fields().Colour(Make<CQvColorButton>("colour"), colour_));
    form.Buttons({MakeOk(), MakeCancel()});
    Follow();
}

void CFrameContourDlg::Follow()
{
    // The base enables pick_ for a place alone, so it goes first and the next line widens that.
    SheetChoiceDlg::Follow();
    pick_->setEnabled(byPlace_->isChecked() || byWindow_->isChecked());
}

qv::MapSteps CFrameContourDlg::Pick()
{
    if (!byWindow_->isChecked()) {
        SheetChoiceDlg::Pick();
        co_return;
    }
    const qv::Suspended hidden(*this);
    if (const auto window = co_await Map().PickWindow(u"Wskaż okno:"_s)) {
        // A cancelled pick keeps the former window_. The fields get the north-west corner, as x
        // grows northwards.
        window_ = *window;
        SetPlace({window_.maxX, window_.minY});
    }
}

// Up to 2000 sheets come back without a question. Beyond that a second listing runs with a limit
// of 100,000: 5000 sheets bring the question, 150,000 the error.
qv::Result<std::vector<std::string>> CFrameContourDlg::Sheets()
{
    constexpr std::size_t usual = 2000, most = 100'000;
    const CQvUcs& ucs = Database().GetJob().ucs;
    if (byPlace_->isChecked() || byName_->isChecked()) {
        auto sheet = ChosenSheet();
        if (sheet.IsError())
            return sheet.error;
        return std::vector{std::move(sheet.value)};
    }
    CQvRect window = byWindow_->isChecked() ? window_ : Database().GetObjectsExtent();
    if (window.IsEmpty() && byWindow_->isChecked()) {
        qv::LeadTo(pick_);
        return CQvError("Nie wskazano oknem obszaru!"_pl);
    }
    // Only the whole map gets here with an empty window: a job without objects falls back on the
    // window of its coordinate system.
    if (window.IsEmpty()) {
        const auto [whole, error] = ucs.UcsWindow();
        if (error.IsError())
            return error;
        window = {whole.bottom, whole.left, whole.top, whole.right};
    }
    if (auto sheets = qv::ListSheets(ucs, window, Scale(), usual))
        return std::move(*sheets);
    auto many = qv::ListSheets(ucs, window, Scale(), most);
    if (!many)
        return CQvError("Obszar obejmuje zbyt wiele sekcji w tej skali."_pl);
    if (!QvAskYesNo(u"Liczba sekcji w tym obszarze: %1. Czy narysować je wszystkie?"_s.arg(many->size()), QvButton::No))
        return CQvError::Cancelled();
    return std::move(*many);
}

CQvError CFrameContourDlg::Apply()
{
    const qv::Result<std::vector<std::string>> sheets = Sheets();
    if (sheets.IsError())
        return sheets.error;
    // Stored once Sheets has succeeded, so refused input or a declined question keeps the former
    // style.
    style = {colour_, !withoutOutline_->isChecked(), showsName_->isChecked()};
    std::vector<JobDrawing::Element> elements;
    CQvRect shown;
    const auto scale = Scale();
    // The lambda reads no widgets; scale and style were taken before it. elements and shown are
    // used right after, so RunBeside has to return with the loop done.
    qv::RunBeside([&] {
        for (const std::string& sheet : sheets.value) {
            for (JobDrawing::Element& element : MakeSheetFrame(Database().GetJob().ucs, sheet, scale, style))
                elements.push_back(std::move(element));
            shown.Include(qv::GetSheetExtent(Database().GetJob().ucs, sheet));
        }
    });
    if (elements.empty())
        return CQvError("W tym miejscu układ nie ma sekcji mapy."_pl);
    // Comes after the check for no elements, so a failed attempt leaves the earlier frames in
    // place.
    qv::RemoveLayerFromDrawing(Document(), qv::SheetFrameLayer);
    qv::AddToDrawing(Document(), qv::SheetFrameLayer, std::move(elements));
    // A twentieth of the north-south extent, put on each side: 1000 gives 50.
    const double margin = (shown.maxX - shown.minX) / 20;
    Place().View().ZoomToRect({shown.minX - margin, shown.minY - margin, shown.maxX + margin, shown.maxY + margin});
    return {};
}
