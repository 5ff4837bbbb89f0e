/*
 * Looks for what would be wrong with or missing from a written file and lets the user decide
 * through the host. An empty error means that writing may go on, StoppedByUser that it must not.
 * Faults and relations are searched and asked about in one call, while FindLosses only counts and
 * AskAboutLosses puts the counts into a question. A selection that is absent stands for the whole
 * job, an empty one for no objects.
 */
#include "core/exchange/writecheck.h"

#include "core/checks/objectanalysis.h"
#include "core/coretext.h"
#include "core/exchange/fileerrors.h"
#include "core/exchange/fileformats.h"
#include "core/operationhost.h"
#include "qvcommon/files/paths.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"
#include "qvcommon/text/polish.h"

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
    // Handles in the selection whose objects are gone are passed over silently.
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
    // Every answer but Yes ends the writing.
    const qv::Answer answer = host.Ask(qv::CoreText(question), qv::Choices::OkCancel, defaultAnswer);
    return answer == qv::Answer::Yes ? CQvError() : qv::StoppedByUser();
}

} // namespace

CQvError qv::AskAboutFaults(const CGDatabase& database, Selection selection, OperationHost& host)
{
    host.BeginStep("Analiza obiektów"_pl);
    const auto found = AnalyseObjects(database, ObjectsToCheck(database, selection), ObjectDefinition,
                                      [&](double percent) { return host.Progress(percent); });
    // No result at all means that the analysis was stopped through the progress callback; an empty
    // list means that it finished and found no faults.
    if (!found)
        return StoppedByUser();
    if (found->empty())
        return {};
    // A single error among many warnings is enough for the question about errors; the other one is
    // for warnings alone.
    const bool hasErrors = std::ranges::any_of(*found, [](const FaultyObject& object) { return !object.isWarning; });
    return Ask(hasErrors ? 1151 : 1339, Answer::Yes, host);
}

bool qv::HasObjectRelations(const CGDatabase& database, Selection selection)
{
    std::vector<OBJHANDLE> written;
    if (selection)
        written.assign(selection->begin(), selection->end());
    // The selection may come in any order, but the binary search below needs a sorted list.
    std::ranges::sort(written);
    // With A and B selected, a relation between them counts; with A alone it does not, because its
    // other end stays out of the file.
    const auto isWritten = [&](OBJHANDLE handle) {
        return database.GetLiveObject(handle) && (!selection || std::ranges::binary_search(written, handle));
    };
    bool hasRelations = false;
    database.WithRemoved().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
        hasRelations = !object.Parts().relations.empty() && isWritten(object.handle) &&
                       std::ranges::any_of(object.Parts().relations,
                                           [&](const OBJRELSTC& relation) { return isWritten(relation.other); });
        // Stopping at the first hit saves time and also keeps the next object from overwriting the
        // result.
        return !hasRelations;
    });
    return hasRelations;
}

CQvError qv::AskAboutRelations(const CGDatabase& database, Selection selection, OperationHost& host)
{
    // Cancel is the default here, unlike with faults, so going on takes a deliberate choice.
    return HasObjectRelations(database, selection) ? Ask(1313, Answer::Cancel, host) : CQvError();
}

qv::FileLosses qv::FindLosses(const CGDatabase& database, const std::filesystem::path& file)
{
    if (FindFileFormat(file).holdsWholeJob)
        return {};
    // Elements on the mark layer are no loss: of 12 elements with 3 on that layer, 9 are counted.
    // An element without a layer counts. The handles come from this same drawing, so Find can be
    // dereferenced.
    const auto isMark = [&drawing = database.Drawing()](PRIMHANDLE element) {
        const PrimitiveLayer* layer =
            std::visit([](const CPrimElement& any) { return any.layer; }, *drawing.Find(element));
        return layer && EqualNoCase(layer->name, MarkLayer);
    };
    const std::vector<PRIMHANDLE> elements = database.Drawing().Elements();
    FileLosses losses{.drawing = elements.size() - std::size_t(std::ranges::count_if(elements, isMark)),
                      .rasters = database.GetJob().rasters.size()};
    // The flag adds 1 or 0, so this is the number of areas that have it, not of edges.
    database.ForEachObject(
        OBJSEL::Areas, [&](const MapObject& area) { losses.edgeLengths += area.flags.Has(ObjectFlag::EdgeLengths); });
    return losses;
}

CQvError qv::AskAboutLosses(const FileLosses& losses, const std::filesystem::path& file, OperationHost& host)
{
    std::string lines;
    // Each kind with a count above zero gets its own line, and the others are not mentioned.
    // Drawing 9, rasters 0 and edge lengths 2 give two lines. IsAny tells beforehand whether there
    // will be any.
    for (const auto& [name, count] : {std::pair("elementy rysunku"_pl, losses.drawing),
                                      {"rastry"_pl, losses.rasters},
                                      {"miary boków działek i budynków"_pl, losses.edgeLengths}})
        if (count > 0)
            lines += Format("\n%s (%i)"_pl, name, count);
    const std::string question = Format("Plik '%s' nie może zawierać całej roboty. Zabraknie w nim:%s\n\n"
                                        "Całą robotę może zawierać tylko plik pqf. Czy zapisać ten plik?"_pl,
                                        TextFromPath(file.filename()), lines);
    // The default is No, so the incomplete file is written only after an explicit Yes.
    return host.Ask(question, Choices::YesNo, Answer::No) == Answer::Yes ? CQvError() : StoppedByUser();
}
