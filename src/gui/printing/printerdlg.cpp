/*
 * Extends Qt's print dialog with a tab for printed text: font, margins and page numbers. The
 * values come from the kept setting and live in `param_`. A newly chosen font goes there at once,
 * while the margins and the check box are read when the dialog is accepted. Then done() writes the
 * whole record back, so a cancelled dialog leaves the setting as it was.
 */
#include "gui/printing/printerdlg.h"

#include "gui/shell/settingssection.h"
#include "qvcommon/files/recordstream.h"
#include "qvcommon/files/settings.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/form.h"
#include "qvcontrols/kit/program.h"

#include <QCheckBox>
#include <QFontDialog>
#include <QLabel>
#include <QPushButton>
#include <QSpinBox>
#include <QTabWidget>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view settingName = "PrinterParam";

// Reads or writes depending on the stream, so that one order of fields serves both directions.
// This order and the widths are the stored format: after a change here, records that were kept
// earlier would be read wrongly.
template <typename Stream, typename Param>
void TransferParam(Stream& stream, Param& param)
{
    constexpr std::size_t faceWidth = 32;
    stream.Text(param.face, faceWidth);
    stream.template Number<std::int32_t>(param.tenthsOfPoint);
    stream.template Number<std::int32_t>(param.topMargin);
    stream.template Number<std::int32_t>(param.leftMargin);
    stream.template Number<std::int32_t>(param.hasPageNumbers);
}

PrinterParam KeptParam()
{
    const auto bytes = qv::Settings().GetBytes(qv::SettingsSection, settingName);
    if (!bytes)
        return {};
    qv::RecordReader reader{qv::ByteReader(*bytes)};
    PrinterParam param;
    TransferParam(reader, param);
    // A record that the reader finds invalid, or one with a font size of zero or less, is dropped
    // as a whole, so that half-read values do not mix with the defaults.
    return reader.IsValid() && param.tenthsOfPoint > 0 ? param : PrinterParam();
}

QSpinBox* MakeMargin(const char* name, int value)
{
    constexpr int widest = 255;
    auto* margin = new QSpinBox;
    margin->setObjectName(QLatin1StringView(name));
    margin->setRange(0, widest);
    margin->setSuffix(u" mm"_s);
    margin->setValue(value);
    return margin;
}

} // namespace

QFont PrinterParam::Font() const
{
    QFont font(ToQt(face));
    font.setStyleHint(QFont::Monospace);
    // Sizes are kept in whole tenths: 105 gives 10.5 points.
    font.setPointSizeF(tenthsOfPoint / 10.);
    return font;
}

// `param_` has to be declared before both margins, since their initialisers read it and members
// are built in the order of declaration.
CPrinterDlg::CPrinterDlg(QPrinter* printer, QWidget* parent)
    : QPrintDialog(printer, qv::ParentFor(parent)), param_(KeptParam()), font_(new QLabel),
      leftMargin_(MakeMargin("leftMargin", param_.leftMargin)), topMargin_(MakeMargin("topMargin", param_.topMargin)),
      pageNumbers_(new QCheckBox(u"Numer &strony w stopce"_s))
{
    pageNumbers_->setChecked(param_.hasPageNumbers);
    QWidget* page = MakePage();
    setOptionTabs({page});
    ShowFont();
    // The page would be overlooked behind a button and behind others.
    for (QPushButton* button : findChildren<QPushButton*>())
        if (button->text().endsWith(u">>"_s))
            button->click();
    // A tab widget that does not hold the page gets -1 from indexOf(), which leaves its current
    // tab alone.
    for (QTabWidget* tabs : findChildren<QTabWidget*>())
        tabs->setCurrentIndex(tabs->indexOf(page));
}

QWidget* CPrinterDlg::MakePage()
{
    auto* page = new QWidget(this);
    page->setWindowTitle(u"Tekst"_s);
    auto* choose = new QPushButton(u"Wy&bierz"_s);
    connect(choose, &QPushButton::clicked, this, &CPrinterDlg::ChooseFont);
    qv::Form form(page);
    qv::Form font = form.Group(u"Czcionka"_s);
    font.Row(u"Bieżąca:"_s, font_, choose);
    qv::Form paper = form.Group(u"Strona"_s);
    paper.Row(u"Lewy &margines:"_s, leftMargin_);
    paper.Row(u"Górny mar&gines:"_s, topMargin_);
    paper.Row(pageNumbers_);
    return page;
}

void CPrinterDlg::ShowFont()
{
    font_->setText(u"%1, %2 punktów"_s.arg(ToQt(param_.face)).arg(param_.tenthsOfPoint / 10.));
}

void CPrinterDlg::ChooseFont()
{
    bool isChosen = false;
    const QFont font = QFontDialog::getFont(&isChosen, param_.Font(), this, {},
                                            QFontDialog::MonospacedFonts | QFontDialog::DontUseNativeDialog);
    // getFont() returns a font even when the user cancels, so the flag decides and not the font.
    if (!isChosen)
        return;
    param_.face = FromQt(font.family());
    param_.tenthsOfPoint = qRound(font.pointSizeF() * 10);
    ShowFont();
}

void CPrinterDlg::done(int result)
{
    if (result == Accepted) {
        param_.leftMargin = leftMargin_->value();
        param_.topMargin = topMargin_->value();
        param_.hasPageNumbers = pageNumbers_->isChecked();
        qv::RecordWriter writer;
        TransferParam(writer, param_);
        const std::string bytes = writer.Take();
        qv::Settings().SetBytes(qv::SettingsSection, settingName, std::as_bytes(std::span(bytes)));
    }
    // Comes last, so that the setting is already stored when the base class closes the dialog and
    // reports the result.
    QPrintDialog::done(result);
}
