#include "core/exchange/importoriginals.h"

#include "core/database/exportmarks.h"
#include "core/exchange/fileerrors.h"
#include "qvcommon/text/codepage.h"

#include <unordered_set>

// The live object is there nevertheless.
static void Lose(qv::ImportRun& run, qv::ImportVertices& vertices, const qv::ImportedObject& original,
                 const CQvError& error)
{
    run.log.Add(CQvError(error.GetMessage() + " Wersję pierwotną odrzucono."_pl, {}, error.GetCode()), original.line);
    ++run.report.lostOriginals;
    run.isComplete = false;
    vertices.EraseMade();
}

CQvError qv::StoreOriginals(ImportRun& run, ImportVertices& vertices, const ImportedTies& ties)
{
    const auto isWanted = [&run](const ImportedObject& original) {
        const std::string_view identifier = original.object.ValueOf(SystemField::Identifier);
        if (run.database.FindByIdentifier(identifier, true) || !run.database.FindByIdentifier(identifier))
            return false;
        // What an older version was made from says nothing of the newer one that the job kept, nor does it of one that
        // the centre has accepted since.
        const NamedObject* live = run.names.Find(identifier);
        return !live || !live->IsAsBefore() ||
               (live->taken == Taken::Ours &&
                run.database.GetLiveObject(live->handle)->flags.HasAny(AnyChange | AnyExportedChange));
    };
    const auto store = [&](ImportedObject& original) {
        if (!isWanted(original))
            return;
        ties.AddRelations(original.object, original.relations);
        if (const OBJHANDLE handle = run.database.AddOriginalVersion(std::move(original.object)))
            run.names.Set(original.name, {handle});
    };
    // Lines find their points by name. Neighbours stand on one plain point where a common vertex was: the first one
    // that is stored makes that the former place of the moved vertex, where the others would not find it any more.
    std::vector<ImportedObject*> lines;
    // Some files hold the original version of a point twice, and lines stand on either. Where the second one lies
    // elsewhere, they get a plain point of its place.
    std::unordered_set<std::string_view> elsewhere;
    const auto standOn = [&](const ImportedObject& second) {
        const MapObject* first = run.database.FindByIdentifier(second.object.ValueOf(SystemField::Identifier), true);
        if (first && first->position == second.object.position)
            run.names.Set(second.name, {first->handle});
        else if (first)
            elsewhere.insert(second.name);
    };
    for (std::size_t i = 0; i < run.former.versions.size(); ++i) {
        if (!run.GoesOn(i, run.former.versions.size()))
            return StoppedByUser();
        ImportedObject& original = run.former.versions[i];
        if (!isWanted(original)) {
            standOn(original);
            continue;
        }
        for (std::vector<ImportedVertex>* list : {&original.visible, &original.primary})
            for (ImportedVertex& vertex : *list)
                if (elsewhere.contains(vertex.point))
                    vertex.point = {};
        if (const CQvError error = vertices.Resolve(original); error.IsError())
            Lose(run, vertices, original, error);
        else if (original.object.Kind() < ObjectKind::Line)
            store(original);
        else
            lines.push_back(&original);
    }
    // They can go back, and neighbours with them: the file does not tell which vertices were moved.
    std::vector<OBJHANDLE> withOriginals;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!run.GoesOn(i, lines.size()))
            return StoppedByUser();
        const std::string identifier(lines[i]->object.ValueOf(SystemField::Identifier));
        store(*lines[i]);
        if (const MapObject* live = run.database.FindByIdentifier(identifier))
            withOriginals.push_back(live->handle);
    }
    run.database.LinkMovedVertices(withOriginals);
    return {};
}
