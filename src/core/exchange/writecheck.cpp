#include "core/exchange/writecheck.h"

#include "core/checks/objectanalysis.h"
#include "core/coretext.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/fileformats.h"
#include "core/operationhost.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <algorithm>

namespace {

using Selection = std::optional<std::span<const OBJHANDLE>>;

// Documents have no definition to break, and removed objects only tell the centre that they are gone.
std::vector<OBJHANDLE> ObjectsToCheck(const CGDatabase& database, const Selection& selection)
{
    std::vector<OBJHANDLE> objects;
    const auto add = [&](const MapObject& object) {
        if (object.active && object.Kind() >= ObjectKind::Point)
            objects.push_back(object.handle);
    };
    if (!selection)
        database.ForEachObject(OBJSEL::All, add);
    else
        for (const OBJHANDLE handle : *selection)
            if (const MapObject* object = database.GetLiveObject(handle))
                add(*object);
    return objects;
}

CQvError Ask(int question, qv::Answer defaultAnswer, qv::OperationHost& host)
{
    const qv::Answer answer = host.Ask(qv::CoreText(question), qv::Choices::OkCancel, defaultAnswer);
    return answer == qv::Answer::Yes ? CQvError() : qv::StoppedByUser();
}

} // namespace

CQvError qv::AskAboutFaults(const CGDatabase& database, Selection selection, OperationHost& host, ObjectSet* known)
{
    host.BeginStep("Analiza obiektów"_pl);
    const auto found = AnalyseObjects(database, ObjectsToCheck(database, selection), ObjectDefinition,
                                      [&](double percent) { return host.Progress(percent); });
    if (!found)
        return StoppedByUser();
    const auto isKnown = [known](const FaultyObject& object) { return known && known->Contains(object.object); };
    if (std::ranges::all_of(*found, isKnown))
        return {};
    const bool hasErrors = std::ranges::any_of(*found, [](const FaultyObject& object) { return !object.isWarning; });
    CQvError refused = Ask(hasErrors ? 1151 : 1339, Answer::Yes, host);
    if (known && !refused.IsError())
        for (const FaultyObject& object : *found)
            known->Insert(object.object);
    return refused;
}

bool qv::HasObjectRelations(const CGDatabase& database, Selection selection)
{
    std::vector<OBJHANDLE> written;
    if (selection)
        written.assign(selection->begin(), selection->end());
    std::ranges::sort(written);
    const auto isWritten = [&](OBJHANDLE handle) {
        return database.GetLiveObject(handle) && (!selection || std::ranges::binary_search(written, handle));
    };
    bool hasRelations = false;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        hasRelations = !object.Parts().relations.empty() && isWritten(object.handle) &&
                       std::ranges::any_of(object.Parts().relations,
                                           [&](const OBJRELSTC& relation) { return isWritten(relation.other); });
        return !hasRelations;
    });
    return hasRelations;
}

CQvError qv::AskAboutRelations(const CGDatabase& database, Selection selection, OperationHost& host)
{
    return HasObjectRelations(database, selection) ? Ask(1313, Answer::Cancel, host) : CQvError();
}

std::string qv::FindLosses(const CGDatabase& database, const std::filesystem::path& file)
{
    if (FindFileFormat(file).holdsWholeJob)
        return {};
    std::size_t edgeLengths = 0;
    database.ForEachObject(OBJSEL::Areas,
                           [&](const MapObject& area) { edgeLengths += area.flags.Has(ObjectFlag::EdgeLengths); });
    std::string losses;
    for (const auto& [name, count] : {std::pair("elementy rysunku"_pl, database.Drawing().Elements().size()),
                                      {"rastry"_pl, database.GetJob().rasters.size()},
                                      {"miary boków działek i budynków"_pl, edgeLengths}})
        if (count > 0)
            losses += Format("\n%s (%i)"_pl, name, count);
    return losses;
}

CQvError qv::AskAboutLosses(const CGDatabase& database, const std::filesystem::path& file, OperationHost& host)
{
    const std::string question = Format("Plik '%s' nie może zawierać całej roboty. Zabraknie w nim:%s\n\n"
                                        "Cała robota zostaje w programie jako niezapisana. Czy zapisać ten plik?"_pl,
                                        TextFromPath(file.filename()), FindLosses(database, file));
    return host.Ask(question, Choices::YesNo, Answer::No) == Answer::Yes ? CQvError() : StoppedByUser();
}
