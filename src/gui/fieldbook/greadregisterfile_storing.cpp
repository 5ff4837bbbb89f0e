// The measured points on their way into the job and the day's report.
#include "core/fieldbook/fieldbookreport.h"
#include "gui/fieldbook/greadregisterfile.h"
#include "gui/methods/similarpoints.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/qttext.h"
#include "qvcontrols/dialogs/errordlg.h"
#include "qvcontrols/kit/cursors.h"

#include <QLineEdit>
#include <QPushButton>

#include <algorithm>
#include <iterator>
#include <optional>

using namespace Qt::StringLiterals;

namespace {

CQvError Refused(const qv::Observations& records, const qv::StoredFieldBook& result)
{
    // The first 4 refusals go into the message itself, those from the 5th to the 20th into its
    // details. With 25 refused, the message shows 4 and "...", the details 16 and "...".
    constexpr std::size_t shown = 4, named = 20; // the others when he wants to read on
    std::string text = qv::Format("Zapisano punktów: %i.\nNie zapisano punktów: %i. Pozostały na liście.\n"_pl,
                                  result.stored.size(), result.refused.size());
    std::string points;
    for (std::size_t i = 0; i < std::min(named, result.refused.size()); ++i) {
        // Refusals carry indexes into the records, so the list must not be reordered between
        // storing and this call.
        const REGISTERDATA_STC& record = records[result.refused[i].record];
        (i < shown ? text : points) +=
            qv::Format("\n'%s' '%s': %s", record.code, record.number, result.refused[i].error.GetMessage());
    }
    if (result.refused.size() > shown)
        text += "\n...";
    if (result.refused.size() > named)
        points += "\n...";
    return CQvError(text, points).SetErrFileAndLine();
}

} // namespace

// Runs all checks and questions before the first point is stored, so that leaving at any of them
// keeps the map as it was. After that, refused points do not undo the stored ones: they stay
// selected in the list and are returned as an error.
CQvError CGReadRegisterFile::Apply()
{
    if (file_->text() != fileName_) {
        FileTyped(); // that list was not looked at yet
        return CQvError::Cancelled();
    }
    // Each change of the observations that may affect the results clears this flag through
    // ListChanged.
    if (!isComputed_) {
        compute_->setFocus();
        return CQvError("Nie wykonano obliczeń."_pl).SetErrFileAndLine();
    }
    CGDatabase& database = document_.Database();
    // The list counts as computed even when codes are faulty, since a code has no part in the
    // coordinates.
    if (qv::CodeCheck check = qv::CheckMeasuredCodes(database, records_); check.error.IsError()) {
        // Ready for "Zmień".
        ListChanged(std::vector<int>(check.faulty.begin(), check.faulty.end()), true);
        return check.error.SetErrFileAndLine();
    }
    // Stations and reference points are not counted; only measured points are meant to be stored.
    const auto isOpen = [](const REGISTERDATA_STC& record) {
        return record.kind == RegisterKind::Measured && !qv::HasCoordinates(record);
    };
    const auto open = std::ranges::count_if(records_, isOpen);
    // The question comes up only for a list that was typed into. One that came unchanged from a
    // file goes on without it.
    if (isListTyped_ && open > 0 &&
        !QvAskYesNo(u"Punkty pomiarowe bez współrzędnych (%1) nie zostaną zapisane.\nKontynuować?"_s.arg(open)))
        return CQvError::Cancelled();
    // There are three outcomes: no value means that the user broke off, true stores similar points
    // too, false skips them. The option passed on below has the opposite sense, hence the negation
    // there.
    const std::optional<bool> storesSimilar = qv::AskToStoreSimilar(qv::HasSimilarPoints(database, records_), this);
    if (!storesSimilar)
        return CQvError::Cancelled();

    const CQvWaitCursor wait;
    const qv::StoredFieldBook result = qv::StoreMeasuredPoints(
        database, records_, {.jobNumber = FromQt(jobNumber_->text().trimmed()), .skipSimilar = !*storesSimilar});
    std::vector<std::size_t> reported;
    // The union needs both index lists in ascending order and gives an ascending one, which Report
    // relies on. From {1, 4} and {2, 4} comes {1, 2, 4}, so that a record in both is reported
    // once.
    std::ranges::set_union(result.stored, result.completed, std::back_inserter(reported));
    Report(reported);
    // A failure here is shown, but does not end the method: the points are already in the
    // database.
    DisplayError(methods_.Save(), {.parent = this});
    // With nothing refused, the list can be dropped without a question. Refused points keep the
    // flag as it was; it is never switched on here.
    isListTyped_ &= !result.refused.empty();
    if (!result.shortened.empty())
        QvMessageBox(
            qv::Format("Punktów zapisanych bez numeru lub wysokości: %i.\nIch kod nie ma pola na tę wartość."_pl,
                       result.shortened.size()),
            {.icon = QvIcon::Warning, .parent = this});
    if (result.refused.empty())
        return {};
    std::vector<int> left;
    for (const auto& refusal : result.refused)
        left.push_back(static_cast<int>(refusal.record));
    // The refused records are selected, ready to be changed, and the results stay valid, so that
    // another attempt needs no computing.
    ListChanged(left, true);
    return Refused(records_, result);
}

QString CGReadRegisterFile::WhatWasStored() const
{
    // This goes by the whole list, so points from an earlier storing of the same list count as
    // well.
    const auto stored = std::ranges::count_if(records_, [](const auto& record) { return bool(record.object); });
    const auto completed = std::ranges::count_if(records_, &REGISTERDATA_STC::onlyHeight);
    // A record with onlyHeight that also has an object is in both counts, hence the subtraction.
    // Of 10 records with an object, 3 of them with onlyHeight, 7 are told as stored and 3 as
    // completed.
    return u"Zapisano punktów: %1. "_s.arg(stored - completed) +
           (completed > 0 ? u"Uzupełniono wysokości: %1. "_s.arg(completed) : QString()) +
           u"Raport: %1"_s.arg(qv::PathToQt(methods_.GetReportPath()));
}

// Without the points that an earlier storing has reported.
void CGReadRegisterFile::Report(const std::vector<std::size_t>& stored)
{
    CQvReport& report = methods_.StartReportEntry();
    qv::BeginFieldBookReport(report, format_->Name());
    auto next = stored.begin();
    for (std::size_t i = 0; i < records_.size(); ++i) {
        // The walk keeps one position in the ascending indexes. With {1, 3} it waits at 1 until i
        // is 1, then at 3; an index out of order would stop it for good.
        const bool isStoredNow = next != stored.end() && *next == i;
        // Stations, references and measured points without coordinates go into each report, so
        // that it shows the whole book. Measured points with coordinates are listed only if stored
        // just now, which leaves refused ones out too.
        const bool isStorable = records_[i].kind == RegisterKind::Measured && qv::HasCoordinates(records_[i]);
        if (isStoredNow || !isStorable)
            qv::AddReportRow(report, records_[i], document_.GetSettings().coordinateDecimals);
        next += isStoredNow;
    }
}
