/*
 * Edits the cadastral unit, precinct and sheet kept in the job, through three linked combo boxes.
 * A box fills its list only when it is dropped down, with values found in the database that fit
 * what the boxes before it hold. Free text is accepted too, and Apply writes the three texts back
 * to the job without marking the document as changed.
 */
#include "gui/sheets/currentsheetdlg.h"

#include "core/attributes/valuecounts.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/polish.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/controls/qvcombobox.h"

#include <QPushButton>

#include <set>

using namespace Qt::StringLiterals;

namespace {

constexpr std::string_view unitField = "_s.Jednostka_ewidencyjna.n", precinctField = "_s.Obręb.n"_pl,
                           sheetField = "_s.Arkusz_ewidencyjny.n";

} // namespace

// Offers what objects of the job have, in the unit and precinct that were chosen before it.
class CCurrentSheetDlg::PlaceCombo : public CQvComboBox
{
public:
    // The boxes in `around` are only pointed to, so they must exist before this one and live as
    // long as it can be dropped down.
    PlaceCombo(CGDatabase& database, std::string_view field,
               std::vector<std::pair<std::string_view, PlaceCombo*>> around, QWidget* parent)
        : CQvComboBox(parent), database_(database), field_(field), around_(std::move(around))
    {
        setEditable(true);
        setCompleter(nullptr); // it would make sheet 10 of a typed 1
        setMinimumWidth(fontMetrics().averageCharWidth() * 40);
    }
    std::string Get() const { return FromQt(currentText()); }

protected:
    void OnDropdown() override
    {
        std::vector<std::string> values;
        std::vector<FieldFilter> filters;
        // Room for one value per box means that emplace_back never reallocates, so a filter that
        // refers to a string in `values` stays valid.
        values.reserve(around_.size());
        // An empty box sets no condition: with a precinct but no unit, sheets are narrowed by the
        // precinct alone.
        for (const auto& [field, combo] : around_)
            if (!combo->Get().empty())
                filters.push_back({field, values.emplace_back(combo->Get())});
        // Sorts the values and drops duplicates, so the current text is listed once even if the
        // database has it too.
        std::set<std::string, qv::LessPolish> known;
        if (!Get().empty())
            known.insert(Get());
        for (const std::string_view value : database_.GetDerived<ValueCounts>().Find(field_, {}, filters))
            if (!value.empty())
                known.emplace(value);
        // Clearing the list and adding the first item both change the edit text, so it is saved
        // here and put back at the end.
        const QString typed = currentText();
        clear();
        for (const std::string& value : known)
            addItem(ToQt(value));
        setCurrentText(typed);
    }

private:
    CGDatabase& database_;
    std::string_view field_;
    std::vector<std::pair<std::string_view, PlaceCombo*>> around_;
};

CCurrentSheetDlg::CCurrentSheetDlg(qv::Workplace& place)
    : CGDialog(WindowNumber::CurrentSheet, "currentSheet", u"Bieżąca systematyka"_s, &place.Frame()), place_(place)
{
    using Around = std::vector<std::pair<std::string_view, PlaceCombo*>>;
    CGDatabase& database = place.Database();
    unit_ = Make<PlaceCombo>("unit", database, unitField, Around());
    precinct_ = Make<PlaceCombo>("precinct", database, precinctField, Around{{unitField, unit_}});
    sheet_ = Make<PlaceCombo>("sheet", database, sheetField, Around{{unitField, unit_}, {precinctField, precinct_}});
    const JobData& job = database.GetJob();
    unit_->setCurrentText(ToQt(job.cadastralUnit));
    precinct_->setCurrentText(ToQt(job.cadastralPrecinct));
    sheet_->setCurrentText(ToQt(job.cadastralSheet));
    qv::Form form(this);
    form.Row(u"Bieżąca &jednostka ew.:"_s, unit_);
    form.Row(u"Bieżący &obręb:"_s, precinct_);
    form.Row(u"Bieżący &arkusz ew.:"_s, sheet_);
    form.Buttons({MakeOk(), MakeCancel()});
}

CQvError CCurrentSheetDlg::Apply()
{
    // Starts from a copy of the job, so its other fields are kept.
    JobData job = place_.Database().GetJob();
    job.cadastralUnit = unit_->Get();
    job.cadastralPrecinct = precinct_->Get();
    job.cadastralSheet = sheet_->Get();
    // It belongs to what is entered next, not to what there is to save.
    const bool wasModified = place_.Document().IsModified();
    place_.Database().SetJob(std::move(job));
    // Must follow SetJob, with the flag read before it; a document that already had unsaved
    // changes stays modified.
    place_.Document().SetDocModified(wasModified);
    return {};
}
