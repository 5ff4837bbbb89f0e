#include "core/exchange/importoriginals.h"

#include "core/database/exportmarks.h"
#include "core/exchange/fileerrors.h"
#include "qvcommon/text/codepage.h"

#include <unordered_set>

namespace {

class OriginalVersions
{
public:
    OriginalVersions(qv::ImportRun& run, qv::ImportVertices& vertices, const qv::ImportedTies& ties)
        : run_(run), vertices_(vertices), ties_(ties)
    {
    }

    CQvError StoreAll();

private:
    bool IsWanted(const qv::ImportedObject& original) const;
    bool FindPoints(qv::ImportedObject& original);
    void Store(qv::ImportedObject& original);
    void StandOnFirst(const qv::ImportedObject& second);

    qv::ImportRun& run_;
    qv::ImportVertices& vertices_;
    const qv::ImportedTies& ties_;
    // Some files hold the original version of a point twice, and lines stand on either. Where the second one lies
    // elsewhere, they get a plain point of its place.
    std::unordered_set<std::string_view> elsewhere_;
};

CQvError OriginalVersions::StoreAll()
{
    // Lines find their points by name. Neighbours stand on one plain point where a common vertex was: the first one
    // that is stored makes that the former place of the moved vertex, where the others would not find it any more.
    std::vector<qv::ImportedObject*> lines;
    for (std::size_t i = 0; i < run_.former.versions.size(); ++i) {
        if (!run_.GoesOn(i, run_.former.versions.size()))
            return qv::StoppedByUser();
        qv::ImportedObject& original = run_.former.versions[i];
        if (!IsWanted(original))
            StandOnFirst(original);
        else if (!FindPoints(original))
            continue;
        else if (original.object.Kind() < ObjectKind::Line)
            Store(original);
        else
            lines.push_back(&original);
    }
    // They can go back, and neighbours with them: the file does not tell which vertices were moved.
    std::vector<OBJHANDLE> withOriginals;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!run_.GoesOn(i, lines.size()))
            return qv::StoppedByUser();
        const std::string identifier(lines[i]->object.ValueOf(SystemField::Identifier));
        Store(*lines[i]);
        if (const MapObject* live = run_.database.FindByIdentifier(identifier))
            withOriginals.push_back(live->handle);
    }
    run_.database.LinkMovedVertices(withOriginals);
    return {};
}

bool OriginalVersions::IsWanted(const qv::ImportedObject& original) const
{
    const std::string_view identifier = original.object.ValueOf(SystemField::Identifier);
    if (run_.database.FindByIdentifier(identifier, true) || !run_.database.FindByIdentifier(identifier))
        return false;
    // What an older version was made from says nothing of the newer one that the job kept, nor does it of one that the
    // centre has accepted since.
    const qv::NamedObject* live = run_.names.Find(identifier);
    return !live || !live->IsAsBefore() ||
           (live->taken == qv::Taken::Ours &&
            run_.database.GetLiveObject(live->handle)->flags.HasAny(AnyChange | qv::AnyExportedChange));
}

// Where it fails, the live object is there nevertheless.
bool OriginalVersions::FindPoints(qv::ImportedObject& original)
{
    for (std::vector<qv::ImportedVertex>* list : {&original.visible, &original.primary})
        for (qv::ImportedVertex& vertex : *list)
            if (elsewhere_.contains(vertex.point))
                vertex.point = {};
    const CQvError error = vertices_.Resolve(original);
    if (!error.IsError())
        return true;
    run_.log.Add(CQvError(error.GetMessage() + " Wersję pierwotną odrzucono."_pl, {}, error.GetCode()), original.line);
    ++run_.report.lostOriginals;
    run_.isComplete = false;
    vertices_.EraseNewPoints();
    return false;
}

void OriginalVersions::Store(qv::ImportedObject& original)
{
    if (!IsWanted(original)) // a line that the file holds twice
        return;
    ties_.AddRelations(original.object, original.relations);
    if (const OBJHANDLE handle = run_.database.AddOriginalVersion(std::move(original.object)))
        run_.names.Set(original.name, {handle});
}

void OriginalVersions::StandOnFirst(const qv::ImportedObject& second)
{
    const MapObject* first = run_.database.FindByIdentifier(second.object.ValueOf(SystemField::Identifier), true);
    if (first && first->position == second.object.position)
        run_.names.Set(second.name, {first->handle});
    else if (first)
        elsewhere_.insert(second.name);
}

} // namespace

CQvError qv::StoreOriginals(ImportRun& run, ImportVertices& vertices, const ImportedTies& ties)
{
    return OriginalVersions(run, vertices, ties).StoreAll();
}
