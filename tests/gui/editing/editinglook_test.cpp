// The windows that change shared boundaries, divide and export: no text is cut off, no letter leads to two controls.
#include "../shell/shellfixture.h"
#include "gui/editing/division/divideobjectdlg.h"
#include "gui/editing/lists/saveselecteddlg.h"
#include "gui/editing/points/addpointsdlg.h"
#include "gui/editing/points/removepointdlg.h"
#include "gui/editing/record/recordvertsadddlg.h"
#include "gui/program/tesseraapp.h"
#include "qvcontrols/test/windows.h"

using namespace Qt::StringLiterals;
using testing::IsEmpty;

// Each window is built through a callable, so CheckLook makes it itself and hands back what it
// finds wrong. The checks are EXPECTs with the window's name attached, so a bad window is reported
// and the next ones are still looked at.
TEST(EditingWindows, LookRight)
{
    const qv::test::OwnSettings settings;
    const qv::test::BoxAnswers boxes;
    CTesseraApp program;
    ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
    const CODESTC& code = *program.Document().Register().GetCodeByName("GESDZI");
    const std::span<const OBJHANDLE> all = program.Database().GetObjectsOfCode(code);
    // The demonstration job must hold at least three parcels, because the range is copied without
    // a check of its length.
    const std::vector<OBJHANDLE> parcels(all.begin(), all.begin() + 3);
    const PartList<VERTSTC> vertices = program.Database().GetLiveObject(parcels[0])->Parts().visible;
    // Two neighbouring corners of the first parcel, so the window for adding points gets a real
    // boundary between them.
    const OBJHANDLE from(ObjectKind::Point, vertices[0].point), to(ObjectKind::Point, vertices[1].point);
    const auto look = [](const QString& name, const auto& open) {
        EXPECT_THAT(qv::test::CheckLook(name, open), IsEmpty()) << name.toStdString();
    };
    look(u"edit-remove"_s, [&] { return std::make_unique<CRemovePointDlg>(program, from, parcels, 2); });
    look(u"edit-add"_s, [&] { return std::make_unique<CAddPointsDlg>(program, from, to, parcels); });
    look(u"edit-export"_s, [&] { return std::make_unique<CSaveSelectedDlg>(program); });
    look(u"edit-divide"_s, [&] { return std::make_unique<CDivideObjectDlg>(program); });
    // An empty vertex list and callbacks that do nothing are enough here, as nothing is recorded
    // while the look is checked.
    look(u"edit-name"_s, [&] {
        return std::make_unique<CRecordVertsAddDlg>(
            program, std::vector<int>{}, [] { return nullptr; }, [](OBJHANDLE) {});
    });
}
