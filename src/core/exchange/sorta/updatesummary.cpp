/*
 * Tells what importing an update file would do to the open job, without changing the job. The file
 * must have the right extension, be readable, parse as a header, name a service address and be
 * marked as an update; failing one of these gives an empty result. After that its objects are
 * matched to the job by identifier and counted as added or changed, and its list of deleted
 * identifiers is counted on its own.
 */
#include "core/exchange/sorta/updatesummary.h"

#include "core/exchange/sorta/header.h"
#include "core/exchange/sorta/objectreader.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/polish.h"

#include <unordered_set>

namespace {

// Of an object's lines; empty when it has none.
std::string_view ValueOf(std::string_view lines, std::string_view field)
{
    // The line break in front and the equals sign behind keep the name from matching inside a
    // value or as part of a longer name.
    const std::string start = "\nC," + std::string(field) + "=";
    const std::size_t found = lines.find(start);
    if (found == lines.npos)
        return {};
    const std::string_view rest = lines.substr(found + start.size());
    return rest.substr(0, rest.find_first_of("\r\n"));
}

bool HasVersion(const MapObject& object, std::string_view lines)
{
    // A version value missing from the file counts as a difference, so such an object is reported
    // as changed.
    for (const std::string_view field : {SystemField::Counter, SystemField::VersionNumber})
        if (const std::string_view value = ValueOf(lines, field); value.empty() || value != object.ValueOf(field))
            return false;
    return true;
}

} // namespace

std::optional<qv::UpdateSummary> qv::SummarizeUpdate(const CGDatabase& database, const std::filesystem::path& file)
{
    std::string text;
    if (!EqualNoCase(TextFromPath(file.extension()), ".pqv") || ReadWholeFile(file, text).IsError())
        return {};
    const Result<SortaHeader> header = ParseSortaHeader(text);
    if (header.IsError() || header.value.Value(SortaKey::ServiceAddress).empty() ||
        header.value.Number(SortaKey::IsUpdate, 0) == 0)
        return {};
    JobData sent;
    TakeCentreData(sent, header.value);
    UpdateSummary summary{.date = sent.lastExport.ToText()};
    for (const ObjectLines& object : SplitObjects(header.value.objects, header.value.objectsLine)) {
        const std::string_view identifier = ValueOf(object.text, SystemField::Identifier);
        const MapObject* known = identifier.empty() ? nullptr : database.FindByIdentifier(identifier);
        if (!known)
            ++summary.added;
        else if (!HasVersion(*known, object.text))
            ++summary.changed;
    }
    // The set makes an identifier that is listed twice count once.
    const std::unordered_set<std::string_view> deleted(header.value.deleted.begin(), header.value.deleted.end());
    for (const std::string_view identifier : deleted)
        if (const MapObject* object = database.FindByIdentifier(identifier)) {
            ++summary.deleted;
            if (object->active && object->flags.HasAny(AnyChange))
                summary.deletedWork.push_back(object->code->name + " " + database.GetObjectName(*object));
        }
    return summary;
}
