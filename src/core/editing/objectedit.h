// One object being edited: a working copy that windows show and change, and the one way back into the job.
//
//     qv::ObjectEdit edit(database);
//     edit.Begin(handle); // or BeginNew(object)
//     edit.Change(EditedPart::Values, [&](MapObject& object) { SetAttrChecked(database, object, "_number", "12"); });
//     if (const auto findings = edit.Check(); findings.empty()) ... edit.Commit() ...
//
// Nothing reaches the job before Commit but the vertex points that the edit needs; those that nothing stands on at its
// end go again. Windows that show the copy listen to it; they need not know each other.
#pragma once

#include "core/checks/objectanalysis.h"
#include "core/database/gdatabase.h"
#include "qvcommon/base/result.h"

#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <vector>

namespace qv {

enum class EditedPart : std::uint8_t
{
    Values = 0x1, // also nil reasons of fields, and the position of a point
    Vertices = 0x2,
    Relations = 0x4,
    Placements = 0x8, // of labels and symbols
    Object = 0x80,    // another object, or the same one read again
};
QV_FLAG_OPERATORS(EditedPart)
using EditedParts = Flags<EditedPart>;

// Why an edited copy should not be stored, in the words for the user.
struct EditFinding
{
    enum class Of : std::uint8_t
    {
        Duplicates, // a warning: others have the same number or stand in the same place
        Definition, // a warning or an error
        Rights
    };

    Of of = Of::Definition;
    CQvError error;
    // The vertex at fault, those of the primary geometry first, or the relation.
    std::optional<std::size_t> position = {};

    bool IsWarning() const { return of == Of::Duplicates || !error.IsError(); }
};

class ObjectEdit
{
public:
    using Listener = std::function<void(EditedParts parts)>;
    // Ends what it stands for when nobody keeps it any more.
    using Subscription = std::shared_ptr<const void>;
    // Carried out in one transaction with the storing, after it; an error takes everything back.
    struct Companion
    {
        std::function<CQvError(CGDatabase& database)> run;
        OBJHANDLE replaced = {}; // goes together with the saving, so it is no duplicate of the edited one
    };

    explicit ObjectEdit(CGDatabase& database);
    ~ObjectEdit();
    ObjectEdit(const ObjectEdit&) = delete;
    ObjectEdit& operator=(const ObjectEdit&) = delete;

    // Each ends the edit before it. False: there is no such live object.
    bool Begin(OBJHANDLE stored);
    void BeginNew(MapObject object);
    // Gives up what was not committed. Must come before the database goes.
    void End();

    CGDatabase& Database() const { return database_; }
    const MapObject& Object() const { return copy_; }
    const MapObject& AtStart() const { return start_; } // the same when the copy was made
    bool IsOpen() const { return copy_.code != nullptr; }
    bool IsNew() const { return IsOpen() && !copy_.handle; }
    // The copy says something else than at the beginning, or than what was last committed.
    bool IsModified() const;
    // What the user typed, also after it was committed. One of these is the value that the field has now.
    void KeepTyped(const ATTRVALSTC& value) { typed_.push_back(value); }
    bool IsTyped(std::string_view field) const;
    // The stored object says something else than when the copy was made. Reload with Begin, or overwrite.
    bool IsOutdated() const;

    // `change` gets the working copy; the listeners hear of the parts that it touched. Vertex points that it adds to
    // the job belong to the edit.
    void Change(EditedParts parts, const std::function<void(MapObject& copy)>& change);
    [[nodiscard]] Subscription Listen(Listener listener);

    // One that stands there already is used again. None: refused, see AddMode.
    OBJHANDLE AddPoint(const CQvPoint2& position, AddMode mode = {}, const CODESTC* user = nullptr);
    void AddCompanion(Companion companion);

    // Vertex points that went with another object or edit come back in their places. To be done before a check.
    void RestorePoints();
    // What the user should hear before the copy is stored: warnings, then at most one error, which ends the check.
    std::vector<EditFinding> Check() const;

    enum class Outdated
    {
        Refuse,
        Overwrite
    };
    // Gives the stored object, of which the copy is one again. After an error the edit goes on.
    Result<OBJHANDLE> Commit(Outdated outdated = Outdated::Refuse);

private:
    void Take(MapObject object);
    void Tell(EditedParts parts);
    bool IsReplaced(OBJHANDLE object) const;
    CQvError Store();
    void KeepOthersWork();
    bool IsLost(const VERTSTC& vertex) const;
    void ReplaceLostPoints();
    void SettlePoints();
    void CollectPoints(const std::function<void()>& edit);

    CGDatabase& database_;
    MapObject start_; // as the copy was made
    MapObject copy_;
    EditedParts touched_;
    std::vector<ATTRVALSTC> typed_;
    std::vector<OBJHANDLE> points_; // made by this edit
    std::vector<Companion> companions_;
    std::shared_ptr<std::map<int, Listener>> listeners_ = std::make_shared<std::map<int, Listener>>();
    int lastListener_ = 0;
};

// In all that an edit may change; labels, symbols and what the program computes aside.
bool SayTheSame(const MapObject& a, const MapObject& b);
// An error when the definition is not as its code wants it, or when the copy may not take the place of its object.
CQvError FindEditFault(const CGDatabase& database, const MapObject& edited);
// An error that the edit brings along. What was faulty before may stay so until somebody mends it.
CQvError FindNewFault(const CGDatabase& database, const MapObject& edited);
// A whole edit for a copy of a stored object that was changed without asking anybody.
CQvError StoreChanged(CGDatabase& database, MapObject changed);

} // namespace qv
