/*
 * Gives a group of objects one new code. The command lets the user choose objects and passes them
 * to ChangeObjectsCode, which checks that they are of one kind, asks for the code, asks again if
 * values would be lost, and then changes the editable objects one by one. Each object is
 * converted, checked and stored inside a transaction of its own, committed only when storing
 * succeeded.
 */
#include "gui/editing/lists/changeobjectcode.h"

#include "core/editing/codechange.h"
#include "core/editing/objectedit.h"
#include "gui/editing/lists/refusals.h"
#include "gui/editing/selection/selectobjsdlg.h"
#include "gui/picks/mapasker.h"
#include "gui/register/gselectcode.h"
#include "gui/shell/configuration.h"
#include "gui/shell/workplace.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/dialogs/errordlg.h"

using namespace Qt::StringLiterals;

namespace {

CQvError ChangeCode(CGDatabase& database, const MapObject& object, const CODESTC& code)
{
    // Codes are compared by address. An object that already has the code counts as a success and
    // is not stored again.
    if (object.code == &code)
        return {};
    // Must be open before the conversion starts. The returns on failure leave without Commit, so
    // points brought in for a refused object do not stay.
    CGDatabase::Transaction transaction(database); // may bring new vertex points
    qv::Result<MapObject> changed = ChangeObjectCode(
        database, object, code, [&](const MapObject& edited) { return qv::FindEditFault(database, edited); });
    if (changed.IsError())
        return changed.error;
    CQvError outcome = StoreWithNewCode(database, object.handle, std::move(changed.value));
    if (!outcome.IsError())
        transaction.Commit();
    return outcome;
}

const CODESTC* AskForCode(CTesseraDoc& document, ObjectKind kind, const CODESTC* present, QWidget* parent)
{
    // The new code needs the right to insert, while the objects themselves need the right to edit.
    // A null present code means that none is proposed, and a null result that the user cancelled.
    CGSelectCode catalogue(document.Register(),
                           {.kinds = {static_cast<int>(kind)},
                            .rights = CodeRight::Insert,
                            .proposed = present,
                            .title = u"Wybierz nowy kod obiektu"_s},
                           parent);
    return catalogue.exec() == QDialog::Accepted ? catalogue.GetSelectedCode() : nullptr;
}

bool AcceptsLosses(const CGDatabase& database, const std::vector<OBJHANDLE>& objects, const CODESTC& code)
{
    const std::string lost = DescribeLostValues(database, objects, code);
    // Without losses there is no question. Both texts go into one arg call, so a percent sign in
    // the code name is not taken for a place to fill.
    return lost.empty() ||
           QvAskYesNo(u"Kod %1 nie ma miejsca na te wartości, zostaną usunięte:\n%2\nKontynuować?"_s.arg(
               ToQt(code.name), ToQt(lost)));
}

void ChangeChosen(CTesseraDoc& document, const std::vector<OBJHANDLE>& objects)
{
    // A cancelled catalogue is no error and passes silently: it comes back as an empty list.
    if (objects.empty())
        QvMessageBox(u"Nie wybrano żadnych obiektów!"_s, {.icon = QvIcon::Information});
    else if (const CQvError error = ChangeObjectsCode(document, objects).error; error.IsError())
        DisplayError(error);
}

} // namespace

qv::Result<std::vector<OBJHANDLE>> ChangeObjectsCode(CTesseraDoc& document, const std::vector<OBJHANDLE>& objects,
                                                     QWidget* parent)
{
    CGDatabase& database = document.Database();
    std::vector<OBJHANDLE> editable;
    const MapObject* first = nullptr;
    bool sharesCode = true;
    for (const OBJHANDLE handle : objects) {
        // Handles of objects that no longer live are skipped, so they affect neither the kind nor
        // the proposed code.
        const MapObject* object = database.GetLiveObject(handle);
        if (!object)
            continue;
        first = first ? first : object;
        // One object of another kind ends the call before anything was asked or changed.
        if (object->Kind() != first->Kind())
            return CQvError("Nie można zmienić kodu obiektów, gdyż wybrane obiekty są różnego typu."_pl)
                .SetErrFileAndLine();
        // The code is compared for objects without edit rights too. Of three objects with one
        // code, one of them locked, the shared code is proposed but only two are changed.
        sharesCode &= object->code == first->code;
        if (!database.CheckObjectRights(*object, CodeRight::Edit).IsError())
            editable.push_back(handle);
    }
    // With no living object there is no kind to offer codes for, so the catalogue stays closed.
    const CODESTC* code =
        first ? AskForCode(document, first->Kind(), sharesCode ? first->code : nullptr, parent) : nullptr;
    // Losses are looked for in the editable objects alone, as the others keep their values.
    if (!code || !AcceptsLosses(database, editable, *code))
        return std::vector<OBJHANDLE>();
    return qv::ChangeWithProgress(
        u"Zmiana kodu obiektów"_s, database, editable,
        [&](const MapObject& object) { return ChangeCode(database, object, *code); },
        qv::ShowRefusals({QvButton::Ok, QvButton::Cancel}), parent);
}

void qv::RegisterCodeChange(qv::Workplace& place)
{
    // The workplace is held by reference here and in the callback below, so it must outlive both.
    const auto choose = [&place](RunningToken running) {
        SelectObjectsFor(
            place, std::move(running),
            {.limits = {.codeTypes = qv::DrawnObjects},
             .title = u"Wybór obiektów do zmiany kodów"_s,
             .chosen = [&place](const std::vector<OBJHANDLE>& objects) { ChangeChosen(place.Document(), objects); }});
    };
    place.Commands().SetHandler(Command::ChangeCode, {.run = choose, .needs = CommandNeed::CoordinateSystem});
}
