// The record of an object: its attributes, vertices and relations, to see, enter and change. Every window opens it
// here.
//
//     qv::OpenRecord(place, {.mode = qv::RecordMode::Edit, .object = handle, .opener = this});
//     qv::OpenRecord(place, {.mode = qv::RecordMode::Complete, .prepared = point, .opener = this,
//                            .closed = [this](bool isStored) { ... }});
#pragma once

#include "core/editing/objectedit.h"
#include "gui/editing/record/recordmodes.h"
#include "gui/shell/workplace.h"

#include <QDialog>
#include <QPointer>

#include <functional>
#include <memory>
#include <vector>

class CRecordDlg;

namespace qv {

class PointSeries;

struct RecordRequest
{
    RecordMode mode = RecordMode::View;
    OBJHANDLE object = {};       // View, Edit, Remove, Erase: of the job
    MapObject prepared = {};     // Complete, Enter: at least with its code; View: an object that is not in the job
    std::vector<int> codes = {}; // Enter: the user may change to these, by number; empty: to all
    bool offersAuto = false;     // for points: "Auto" goes on without showing the record

    QWidget* opener = nullptr; // the record goes with it, and hides it while the map is used

    // Complete: takes the finished object in place of the job; after an error the record stays open with it. Without
    // this function the object is added to the job.
    std::function<CQvError(const MapObject& object, bool isAuto)> store = {};
    OBJHANDLE replaced = {}; // goes when the finished object comes, so it is no duplicate of it
    // Complete, Enter, Edit: after each object that went into the job.
    std::function<void(OBJHANDLE object)> stored = {};
    // Edit: after that, with the object as the user found it.
    std::function<void(const MapObject& before)> changed = {};
    // Complete: the next point begins with what was typed here.
    std::shared_ptr<PointSeries> series = {};
    // Once, at the end, unless the opener goes first. False: the user gave up, or the job was closed.
    std::function<void(bool isDone)> closed = {};
};

// The record closes itself. `running` is kept until then.
void OpenRecord(Workplace& place, RecordRequest request, RunningToken running = {});

// The one record beside a list, whose selected object it shows or edits.
class RecordBeside
{
public:
    // To look at, in place of a record that edits.
    void Show(Workplace& place, OBJHANDLE object, QWidget* list);
    // The first of the selected objects, in place of a record that only shows. Work on another one of them goes on;
    // for any other the user is asked whether it may go.
    void Edit(Workplace& place, const std::vector<OBJHANDLE>& selected, QWidget* list,
              std::function<void(const MapObject& before)> changed);
    // After another selection. One that only shows closes when there are several; where something was typed, the object
    // stays.
    void Follow(const std::vector<OBJHANDLE>& selected);
    // False: the user wants to keep what he typed.
    bool Close();

private:
    CRecordDlg* Opened() const;

    QPointer<QDialog> record_;
    bool edits_ = false;
};

// "Według kodu...", "Zmień obiekt...", "Usuń obiekt...", "Kasuj obiekt..." and "O obiekcie...".
void RegisterRecord(Workplace& place);

} // namespace qv
