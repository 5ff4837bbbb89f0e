/*
 * Lets the user put together a report of object attributes and writes it out. Every field the
 * objects have stands once in offered_, along with its label, sum and legend settings, while
 * chosen_ holds only indices into it, in the order of the columns. Whatever changes chosen_ must
 * call FillChosen afterwards, which rebuilds the visible list and the controls for the current
 * column. Apply copies the chosen fields and writes the report, and SaveCfg and LoadCfg carry the
 * same choice to and from a named section.
 */
#include "gui/editing/lists/reportdlg.h"

#include "core/reports/filehead.h"
#include "gui/shell/dialoghost.h"
#include "gui/shell/services/report.h"
#include "qvcommon/files/qvinifilesection.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/numbers.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/quoting.h"
#include "qvcommon/text/tokenizer.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/open.h"

#include <QButtonGroup>
#include <QCheckBox>
#include <QComboBox>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QPushButton>
#include <QRadioButton>

#include <algorithm>

using namespace Qt::StringLiterals;

namespace {

constexpr int longestLabel = 69;

// As the user left them, until the program ends.
struct Output
{
    bool toFile = false;
    bool isShown = false;
};
// Shared by all dialogs of one run: LayOutOutput reads it and Apply writes it.
Output lastOutput;

// The places in a line of the settings that describes a column.
enum Part : std::uint8_t
{
    // The order is that of the values LineOf writes, which makes Count the 7 parts that ReadColumn
    // demands. A further part raises Count, and lines saved before with 7 parts would then be
    // turned away.
    Key,
    Label,
    Kind,
    Unit,
    Decimals,
    Sum,
    Legend,
    Count
};

std::string LineOf(const CReportFld& column)
{
    // Key and label are quoted because a comma separates the parts. A summed column of kind 2,
    // unit 0 and 3 decimals without a legend ends in ",2,0,3,1,0".
    return qv::Format("%s,%s,%d,%d,%d,%d,%d", QuotStr(column.key), QuotStr(column.label), int(column.kind), column.unit,
                      column.decimals, column.isSummed, column.hasLegend);
}

// Gives the place of the described field; none when the objects have no such field.
std::optional<std::size_t> ReadColumn(std::string_view line, std::vector<CReportFld>& offered)
{
    const std::vector<std::string> parts = ParseStringParams(line);
    if (parts.size() < Count)
        return std::nullopt;
    const auto number = [&](Part part) { return int(qv::LeadingInteger(parts[part])); };
    // Both kind and key must match; the case of the key does not matter.
    const auto column = std::ranges::find_if(offered, [&](const CReportFld& field) {
        return int(field.kind) == number(Kind) && qv::EqualNoCase(field.key, parts[Key]);
    });
    if (column == offered.end())
        return std::nullopt;
    // Writes straight into the offered field, so the saved settings replace what the user had set
    // for it.
    column->label = parts[Label];
    column->unit = number(Unit);
    // Keeps a damaged or hand-edited number in range: 20 becomes 15 and -1 becomes 0.
    column->decimals = std::clamp(number(Decimals), 0, 15);
    column->isSummed = number(Sum) != 0;
    column->hasLegend = number(Legend) != 0;
    return std::size_t(column - offered.begin());
}

} // namespace

CReportDlg::CReportDlg(CTesseraDoc& document, std::vector<OBJHANDLE> objects, QWidget* parent)
    : CGCfgDialog(WindowNumber::Report, "listReport", u"Wykaz"_s, "Wykaz.ini", parent), document_(document),
      objects_(std::move(objects)), offered_(qv::CollectReportFields(document.Database(), objects_))
{
    qv::Form form(this);
    AddConfigurations(form, u"&Szybkie ustawienia:"_s);
    name_ = Make<QLineEdit>("reportName");
    form.Row(u"Na&zwa wykazu:"_s, name_);
    LayOutColumns(form);
    QList<qv::Form> halves = form.Columns(2);
    LayOutTable(halves[0]);
    LayOutOutput(halves[1]);
    form.Buttons({MakeOk(), MakeCancel()});

    // The lists are filled only now that the layout methods have made all controls, and Connect
    // comes last so that filling them sets off none of its handlers.
    for (const CReportFld& field : offered_)
        offeredList_->addItem(ToQt(field.path));
    offeredList_->setCurrentRow(0);
    // Without offered fields the list has no current row, and there is nothing to add.
    add_->setEnabled(!offered_.empty());
    FillChosen(0);
    UpdateControls();
    Connect();
}

void CReportDlg::LayOutColumns(qv::Form& form)
{
    QList<qv::Form> parts = form.Columns(3);
    offeredList_ = Make<QListWidget>("offered");
    add_ = Make<QPushButton>("add", u"&Dodaj ->"_s);
    remove_ = Make<QPushButton>("remove", u"<- &Usuń"_s);
    chosenList_ = Make<QListWidget>("chosen");
    label_ = Make<QLineEdit>("label");
    label_->setMaxLength(longestLabel);
    sum_ = Make<QCheckBox>("sum", u"Su&mowanie"_s);
    legend_ = Make<QCheckBox>("valueLegend", u"Legenda dla sło&wników"_s);
    constexpr int lettersInList = 34;
    for (QListWidget* list : {offeredList_, chosenList_})
        list->setMinimumWidth(fontMetrics().averageCharWidth() * lettersInList);
    parts[0].Text(u"&Atrybuty:"_s)->setBuddy(offeredList_);
    parts[0].Row(offeredList_);
    parts[1].Text({});
    parts[1].Row(add_);
    parts[1].Row(remove_);
    parts[2].Text(u"&Kolumny wykazu:"_s)->setBuddy(chosenList_);
    parts[2].Row(chosenList_);
    parts[2].Row(u"&Etykieta:"_s, label_);
    parts[2].Row(sum_, legend_);
}

void CReportDlg::LayOutTable(qv::Form& form)
{
    qv::Form frame = form.Group(u"Układ"_s);
    singleTable_ = Make<QRadioButton>("singleTable", u"&Pojedyncza tabela"_s);
    separator_ = Make<QComboBox>("separator");
    columnLegend_ = Make<QCheckBox>("columnLegend", u"Le&genda nazw atrybutów"_s);
    separateTables_ = Make<QRadioButton>("separateTables", u"&Osobne tabele dla obiektów"_s);
    frame.Row(singleTable_);
    frame.Row(u"&Linia rozdzielająca:"_s, separator_);
    frame.Row(columnLegend_);
    frame.Row(separateTables_);
    // The interval travels as the data of the entry. Options and LoadCfg go by that number, so the
    // texts can change without harm to saved settings.
    for (const auto& [text, interval] : {std::pair(u"Brak"_s, 0), std::pair(u"Co 1 obiekt"_s, 1),
                                         std::pair(u"Co 5 obiektów"_s, 5), std::pair(u"Co 10 obiektów"_s, 10)})
        separator_->addItem(text, interval);
    // Each pair of radio buttons gets a group of its own, so a choice between printer and file
    // cannot undo the choice of the table layout.
    auto* const group = new QButtonGroup(this);
    group->addButton(singleTable_);
    group->addButton(separateTables_);
    singleTable_->setChecked(true);
}

void CReportDlg::LayOutOutput(qv::Form& form)
{
    qv::Form frame = form.Group(u"Wynik"_s);
    toPrinter_ = Make<QRadioButton>("toPrinter", u"&Na drukarkę"_s);
    toFile_ = Make<QRadioButton>("toFile", u"Do pl&iku"_s);
    showFile_ = Make<QCheckBox>("showFile", u"Pokaż po u&tworzeniu"_s);
    for (QWidget* control : std::initializer_list<QWidget*>{toPrinter_, toFile_, showFile_})
        frame.Row(control);
    auto* const group = new QButtonGroup(this);
    group->addButton(toPrinter_);
    group->addButton(toFile_);
    (lastOutput.toFile ? toFile_ : toPrinter_)->setChecked(true);
    showFile_->setChecked(lastOutput.isShown);
}

// The signals that lead to SetModified come from the user's own actions: textEdited, clicked and
// activated stay silent when code sets a value. With textChanged or toggled, merely showing
// another column or loading settings would count as a change.
void CReportDlg::Connect()
{
    // The button moves on to the next offered field, so repeated clicks add one after another; a
    // double click stays where it is.
    connect(add_, &QPushButton::clicked, this, [this] { AddColumn(true); });
    connect(offeredList_, &QListWidget::itemDoubleClicked, this, [this] { AddColumn(false); });
    connect(remove_, &QPushButton::clicked, this, &CReportDlg::RemoveColumn);
    connect(chosenList_, &QListWidget::itemDoubleClicked, this, &CReportDlg::RemoveColumn);
    connect(chosenList_, &QListWidget::currentRowChanged, this, &CReportDlg::ShowCurrent);
    connect(label_, &QLineEdit::textEdited, this,
            [this](const QString& text) { ChangeCurrent([&](CReportFld& column) { column.label = FromQt(text); }); });
    connect(sum_, &QCheckBox::clicked, this,
            [this](bool isOn) { ChangeCurrent([&](CReportFld& column) { column.isSummed = isOn; }); });
    connect(legend_, &QCheckBox::clicked, this,
            [this](bool isOn) { ChangeCurrent([&](CReportFld& column) { column.hasLegend = isOn; }); });
    const auto changed = [this] { SetModified(); };
    connect(name_, &QLineEdit::textEdited, this, changed);
    connect(separator_, &QComboBox::activated, this, changed);
    connect(columnLegend_, &QCheckBox::clicked, this, changed);
    connect(singleTable_, &QRadioButton::clicked, this, changed);
    connect(separateTables_, &QRadioButton::clicked, this, changed);
    // One button of each pair is enough, as its partner cannot change without it.
    connect(singleTable_, &QRadioButton::toggled, this, &CReportDlg::UpdateControls);
    connect(toFile_, &QRadioButton::toggled, this, &CReportDlg::UpdateControls);
}

void CReportDlg::UpdateControls()
{
    separator_->setEnabled(singleTable_->isChecked());
    columnLegend_->setEnabled(singleTable_->isChecked());
    showFile_->setEnabled(toFile_->isChecked());
}

CReportFld* CReportDlg::Current()
{
    // Without a current row the list gives -1, which becomes a huge unsigned number and fails the
    // test below, just as the empty last row does.
    const auto row = std::size_t(chosenList_->currentRow());
    return row < chosen_.size() ? &offered_[chosen_[row]] : nullptr;
}

// The empty row at the end is the place for further columns.
void CReportDlg::FillChosen(int row)
{
    // Clearing and refilling can move the current row and so call ShowCurrent, which reads
    // chosen_. It must therefore be up to date before this method is called.
    chosenList_->clear();
    for (const std::size_t column : chosen_)
        chosenList_->addItem(ToQt(offered_[column].path));
    chosenList_->addItem(QString());
    // The empty row makes the count at least 1, so the range is valid even with no columns. With 3
    // columns the rows are 0 to 3, and a wish for row 4 ends on the empty row 3.
    chosenList_->setCurrentRow(std::clamp(row, 0, chosenList_->count() - 1));
    // Called directly as well, because the constructor fills the list before the signals are
    // connected.
    ShowCurrent();
}

// Without a column every control here is emptied and disabled. Sums are open to real and integer
// fields only, legends to list fields only.
void CReportDlg::ShowCurrent()
{
    const CReportFld* const column = Current();
    label_->setText(column ? ToQt(column->label) : QString());
    label_->setEnabled(column);
    remove_->setEnabled(column);
    sum_->setEnabled(column && (column->type == FieldType::Real || column->type == FieldType::Integer));
    sum_->setChecked(column && column->isSummed);
    legend_->setEnabled(column && column->type == FieldType::List);
    legend_->setChecked(column && column->hasLegend);
}

// The change lands in the offered field itself. A field chosen twice has one set of settings, so
// both of its columns change.
void CReportDlg::ChangeCurrent(const std::function<void(CReportFld&)>& change)
{
    if (CReportFld* const column = Current()) {
        change(*column);
        SetModified();
    }
}

void CReportDlg::AddColumn(bool goesOn)
{
    const int from = offeredList_->currentRow(), to = chosenList_->currentRow();
    if (from < 0 || to < 0)
        return;
    // The new column goes before the current one; on the empty row that means at the end. Then the
    // current row moves one down, so the next column follows this one.
    chosen_.insert(chosen_.begin() + to, std::size_t(from));
    FillChosen(to + 1);
    if (goesOn && from + 1 < offeredList_->count())
        offeredList_->setCurrentRow(from + 1);
    SetModified();
}

void CReportDlg::RemoveColumn()
{
    if (!Current())
        return;
    const int row = chosenList_->currentRow();
    chosen_.erase(chosen_.begin() + row);
    // The same row now holds the next column, or the empty row if the last column went, so
    // repeated removal works downwards.
    FillChosen(row);
    SetModified();
}

qv::ListReportOptions CReportDlg::Options() const
{
    return {.name = FromQt(name_->text().trimmed()),
            .isSingleTable = singleTable_->isChecked(),
            .separatorInterval = separator_->currentData().toInt(),
            .hasColumnLegend = columnLegend_->isChecked()};
}

CQvError CReportDlg::Apply()
{
    if (chosen_.empty())
        return CQvError("Nie wybrano pól do wykazu!"_pl);
    // Remembered before the target is chosen, so it stays even when the user cancels there.
    lastOutput = {toFile_->isChecked(), showFile_->isChecked()};
    // The printer choice leads to the viewer outlet, not straight to a printer.
    const auto outlet = lastOutput.toFile ? qv::ReportOutlet::File : qv::ReportOutlet::Viewer;
    const auto target = qv::ChooseReportTarget(outlet, document_.GetSettings().jobsFolder / "Wykaz.txt", this);
    if (!target)
        return CQvError::Cancelled();
    const qv::ListReportOptions options = Options();
    std::vector<CReportFld> columns;
    // The report gets copies in the order of the columns, each with its label and settings as they
    // are now.
    for (const std::size_t column : chosen_)
        columns.push_back(offered_[column]);
    // Plain texts would show the title once more above the head.
    const bool hasTitle = target->style == CQvReport::Style::Html;
    CQvReport report(!hasTitle ? "" : options.name.empty() ? "Wykaz" : options.name, target->style);
    {
        // The block ends the host before the report is finished and perhaps opened.
        qv::DialogHost host(u"Wykaz"_s);
        const std::string head = qv::FormatReportHeader(document_.Database(), document_.GetPath());
        if (CQvError stopped =
                qv::WriteListReport(report, document_.Database(), objects_, columns, options, head, host);
            stopped.IsError())
            return stopped;
    }
    // The choice of columns stays for another attempt.
    if (!qv::FinishReport(report, *target))
        return CQvError::Cancelled();
    return lastOutput.toFile && lastOutput.isShown ? qv::OpenLocalFile(target->file) : CQvError();
}

CQvError CReportDlg::SaveCfg(const std::string& name, const std::filesystem::path& file)
{
    const qv::ListReportOptions options = Options();
    CQvIniFileSection section(name, file);
    section.AddLine("ReportName", options.name);
    section.AddLine("TableLayout", std::to_string(options.isSingleTable));
    section.AddLine("ObjSepLine", std::to_string(options.separatorInterval));
    section.AddLine("Legend", std::to_string(options.hasColumnLegend));
    // Numbered from 1 without gaps, because LoadCfg stops at the first number it does not find.
    for (std::size_t i = 0; i < chosen_.size(); ++i)
        section.AddLine("Fld" + std::to_string(i + 1), LineOf(offered_[chosen_[i]]));
    return section.Insert().SetErrFileAndLine();
}

CQvError CReportDlg::LoadCfg(const std::string& name, const std::filesystem::path& file)
{
    CQvIniFileSection section(name, file);
    // Loading comes before any control is touched, so a failure leaves the dialog as it was.
    if (CQvError error = section.Load(); error.IsError())
        return error.SetErrFileAndLine();
    // A missing key gives the fallback, which is empty unless stated; a section without
    // TableLayout thus means a single table.
    const auto value = [&](std::string_view key, std::string missing = {}) {
        const int line = section.FindLine(key);
        return line < 0 ? missing : section.GetValue(line);
    };
    name_->setText(ToQt(value("ReportName")));
    (qv::LeadingInteger(value("TableLayout", "1")) != 0 ? singleTable_ : separateTables_)->setChecked(true);
    // An interval that no entry carries, such as 7, gives -1 from findData and is raised to 0, the
    // entry without lines.
    separator_->setCurrentIndex(std::max(0, separator_->findData(int(qv::LeadingInteger(value("ObjSepLine"))))));
    columnLegend_->setChecked(qv::LeadingInteger(value("Legend")) != 0);
    chosen_.clear();
    // A line that ReadColumn turns away is skipped and the count goes on: if Fld2 names a field
    // these objects lack, Fld1 and Fld3 become neighbours.
    for (int i = 1; section.FindLine("Fld" + std::to_string(i)) >= 0; ++i)
        if (const auto column = ReadColumn(value("Fld" + std::to_string(i)), offered_))
            chosen_.push_back(*column);
    // This row number is that of the empty row, so the next added column goes to the end.
    FillChosen(int(chosen_.size()));
    return {};
}
