// Whole stages of a survey, from the windows of the surveyor to the desk of an official and back, while both change the
// same objects: nothing is lost, and nothing comes or is asked twice.
#include "../shell/shellfixture.h"
#include "centrejob.h"
#include "core/attributes/attributes.h"
#include "core/centre/centrepackage.h"
#include "core/editing/objectdivision.h"
#include "core/editing/objectedit.h"
#include "core/editing/removal.h"
#include "core/editing/versionmerge.h"
#include "gui/centre/centreclient.h"
#include "gui/centre/centreexchange.h"
#include "gui/program/tesseraapp.h"
#include "qvcommon/text/codepage.h"
#include "standincentre.h"

#include <QApplication>
#include <QDialog>
#include <QTest>
#include <QTimer>

using namespace Qt::StringLiterals;

namespace {

// Plays both sides in one process: the program of the surveyor works on Robota.pqf, the office
// keeps its map in GK.1, and the two meet only through the local centre and the exported package.
class Stages : public testing::Test
{
protected:
    Stages() : folder(temporary.path().toStdString()), centre(temporary.path()), office(folder / "GK.1")
    {
        // Offers to show a list or a log are declined, since they would open more windows;
        // everything else is agreed to. The texts go into told, which Run empties before each
        // command.
        qv::Program().answerBoxes = [this](const QString& text, const QvBoxOptions&) {
            told.push_back(text.toStdString());
            const bool isOffer = text.contains(u"Czy wyświetlić listę"_s) || text.contains(u"Czy pokazać plik logu"_s);
            return isOffer ? QvButton::No : QvButton::Yes;
        };
        centre.told = [this](const std::string& line) { sent.push_back(line); };
        // Listening comes before the job is issued, because the address with its port is written
        // into the issued job.
        EXPECT_TRUE(centre.Listen());
        std::filesystem::copy(qv::DataFolder() / "System_cfg/Demo", folder);
        OpenIssuedJob();
        // The usual twenty seconds between two questions are too long for a test.
        delete program.findChild<qv::CentreExchange*>();
        const std::chrono::milliseconds soon(10);
        // Takes the place of the exchange deleted above, so that one alone reacts to the commands.
        // Its client may contact any address, and both waits are 10 ms.
        new qv::CentreExchange(program, std::make_unique<qv::CentreClient>([](const QUrl&) { return true; }),
                               {soon, soon});
        // Stands in for the window in which the surveyor compares two versions. Each call is
        // counted; for the disputed object all attributes are taken from his own version, for
        // others the merge is left as proposed.
        program.SetVersionChooser([this](qv::VersionMerge& merge, std::size_t) {
            ++merges;
            const bool keepsOwn = merge.GetCurrent().ValueOf("_identifier") == disputed;
            for (std::size_t i = 0; keepsOwn && i < merge.GetAttributes().size(); ++i)
                merge.TakeAttribute(i, qv::Version::Current);
            // He may think for hours, and his work is safe meanwhile.
            hasCopy = std::filesystem::exists(folder / "Robota.az$");
            return true;
        });
    }
    // The handler captures this fixture but is kept by an object that outlives it, so it has to be
    // taken out before the members go.
    ~Stages() override { qv::Program().answerBoxes = {}; }

    // The demo job goes to the office as a template, is issued as a map, and comes back as the job
    // of the surveyor. Both sides thus start from the same objects, and a later difference is one
    // that a test has made.
    void OpenIssuedJob()
    {
        qv::SilentHost host;
        ASSERT_FALSE(program.Document().OpenJob(qv::DataFolder() / "Roboty/Demo.pqf").IsError());
        ASSERT_FALSE(qv::SaveJobFile(program.Database(), folder / "wzor.pqv", {}, host).IsError());
        ASSERT_FALSE(office.Issue(folder / "wzor.pqv", centre.Address().toStdString(), "GK.1").IsError());
        std::filesystem::copy_file(folder / "GK.1/mapa.pqv", folder / "wydane.pqv");
        ASSERT_FALSE(program.Document().OpenJob(folder / "wydane.pqv").IsError());
        ASSERT_FALSE(qv::SaveJobFile(program.Database(), folder / "Robota.pqf", {}, host).IsError());
        ASSERT_FALSE(program.Document().OpenJob(folder / "Robota.pqf").IsError());
    }

    CGDatabase& Data() { return program.Database(); }
    // The object must exist, as the result of the search is dereferenced unchecked. Where an
    // object may be gone, the tests call FindByIdentifier themselves.
    const MapObject& Get(const std::string& identifier) { return *Data().FindByIdentifier(identifier); }
    std::string NumberOf(const std::string& identifier) { return std::string(Get(identifier).ValueOf("_number")); }
    // The tests give roles to the first four of these, so the demo job must hold at least four
    // address points.
    std::vector<std::string> Addresses()
    {
        std::vector<std::string> found;
        Data().ForEachObject(OBJSEL::Points, [&](const MapObject& point) {
            if (point.code->name == "GEPADR")
                found.emplace_back(point.ValueOf("_identifier"));
        });
        return found;
    }
    void Move(const std::string& identifier, double metres = 1)
    {
        const MapObject& point = Get(identifier);
        ASSERT_FALSE(Data().MovePoint(point.handle, {point.position.x + metres, point.position.y}).IsError());
    }
    void Number(const std::string& identifier, const char* number)
    {
        // Works on a copy and stores it as a whole, so the change passes through the same path as
        // an edit and is marked for the centre.
        MapObject object = Get(identifier);
        ASSERT_NE(SetAttrValue(Data(), object, "_number", number), SetResult::Refused);
        ASSERT_FALSE(qv::StoreChanged(Data(), std::move(object)).IsError());
    }
    // Across the middle of two opposite sides, on new boundary points. Gives two corners of what was divided.
    std::array<std::string, 2> DivideParcel()
    {
        std::optional<MapObject> parcel;
        Data().ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            if (object.code->name == "GESDZI" && object.Parts().visible.size() == 5)
                parcel = object;
            // False once a parcel is found, which ends the walk at the first that fits.
            return !parcel;
        });
        EXPECT_TRUE(parcel);
        const auto corner = [&](int i) -> const MapObject& {
            return *Data().GetVertexPoint(parcel->Parts().visible[i]);
        };
        // Copied as text, because the identifiers are used long after the division has changed the
        // objects.
        const std::array corners = {std::string(corner(0).ValueOf("_identifier")),
                                    std::string(corner(1).ValueOf("_identifier"))};
        qv::ObjectDivision division(Data(), parcel->handle);
        // Sides 0 and 2 run between vertices 0 and 1 and between 2 and 3. Each is cut at its
        // middle: ends (0, 0) and (10, 4) give (5, 2).
        for (const int side : {0, 2}) {
            const CQvPoint2 a = corner(side).position, b = corner(side + 1).position;
            EXPECT_FALSE(division.AddPoint({(a.x + b.x) / 2, (a.y + b.y) / 2}).IsError());
        }
        EXPECT_FALSE(division.Cut().IsError());
        std::map<double, OBJHANDLE> added; // both parts stand on them
        const auto rings = division.MakeParts([&](const CQvPoint2& place) {
            // The first request for a place adds a point, and the next one for it gets the same
            // handle. Without this each part would have boundary points of its own.
            OBJHANDLE& there = added[place.x];
            if (!there) {
                MapObject point(*Get(corners[0]).code, place);
                static_cast<void>(SetAttrValue(Data(), point, "_number", "500"));
                there = Data().AddObject(std::move(point));
            }
            return there;
        });
        std::vector<MapObject> parts;
        for (const std::vector<VERTSTC>& ring : rings.value()) {
            parts.push_back(qv::MakeDividedPart(Data(), *parcel, ring));
            // The size is read after the part was added, so the parts are numbered 901, 902 and so
            // on.
            static_cast<void>(SetAttrValue(Data(), parts.back(), "_number", "90" + std::to_string(parts.size())));
        }
        EXPECT_FALSE(qv::StoreDivision(Data(), parcel->handle, true, parts).IsError());
        return corners;
    }
    // The new point stands 5 away in x from its model and takes over only the named fields. Its
    // identifier is read back from the stored object, as none is set here.
    std::string Add(const std::string& like)
    {
        MapObject point(*Get(like).code, {Get(like).position.x + 5, Get(like).position.y});
        for (const char* field : {"_number", "MJS.n", "ULI.n"})
            static_cast<void>(SetAttrValue(Data(), point, field, std::string(Get(like).ValueOf(field))));
        const OBJHANDLE added = Data().AddObject(std::move(point));
        return std::string(Data().GetObjectByHandle(added)->ValueOf("_identifier"));
    }

    // Runs the command and waits until the program tells one of these.
    bool Run(Command command, std::initializer_list<const char*> ends)
    {
        // Only what this command tells may end the wait; an old "Mapa aktualna" would end it at
        // once.
        told.clear();
        QTimer accept;
        accept.callOnTimeout([] {
            if (auto* dialog = qobject_cast<QDialog*>(QApplication::activeModalWidget());
                dialog && dialog->objectName() == "exportForCentre"_L1)
                dialog->accept();
        });
        // Started before the command and ticking until Run returns, so the export dialog is
        // accepted whenever it appears, also inside a modal loop.
        accept.start(10);
        program.Commands().Run(command);
        const auto hasEnded = [&] {
            return std::ranges::any_of(told, [&](const std::string& text) {
                return std::ranges::any_of(ends, [&](const char* end) { return text.find(end) != text.npos; });
            });
        };
        const bool isDone = QTest::qWaitFor(hasEnded, 20000);
        // Leaves time for what follows the message, such as another box, before the caller looks
        // at the data.
        QTest::qWait(50);
        return isDone;
    }
    // Either ending will do: changes were read in, or there were none. IsCurrent accepts the
    // second alone.
    bool Update() { return Run(Command::UpdateMap, {"Gotowe! (wczytano", "Mapa aktualna"}); }
    // The centre's news come first, once.
    bool Export()
    {
        // If news arrives, the first run ends with the import and writes no package, so the export
        // is started again. If the export is finished at once, there is no second run.
        const std::initializer_list<const char*> ends = {"Gotowe! (wczytano", "Zakończono eksport"};
        return Run(Command::ExportForCentre, ends) &&
               (Told("Zakończono eksport") || Run(Command::ExportForCentre, {"Zakończono eksport"}));
    }
    bool Told(const char* part) const
    {
        return std::ranges::any_of(told, [=](const std::string& text) { return text.find(part) != text.npos; });
    }
    std::string AllTold() const
    {
        std::string all;
        for (const std::string& text : told)
            all += text + "\n--\n";
        return all;
    }
    // Exports, and takes the package to the centre.
    void HandIn()
    {
        const std::filesystem::path package = folder / "Robota_DoOsr.zip";
        ASSERT_TRUE(Export()) << AllTold();
        ASSERT_FALSE(office.Receive(package).IsError());
        // Removed so that the next export cannot be mistaken for this one.
        std::filesystem::remove(package);
    }
    // Tells what would go out now, without exporting, so the flags of the objects stay as they
    // are.
    std::set<std::string> NextPackage()
    {
        std::set<std::string> objects;
        for (const OBJHANDLE object : qv::CollectChangesForCentre(Data()).value.Joined())
            objects.emplace(Data().GetObjectByHandle(object)->ValueOf("_identifier"));
        return objects;
    }
    void Edit(const std::function<bool(CentreMap&)>& edit) { ASSERT_FALSE(office.Edit(edit).IsError()); }
    bool IsCurrent() { return Update() && Told("Mapa aktualna"); }

    qv::test::OwnSettings settings;
    QTemporaryDir temporary;
    std::filesystem::path folder;
    StandInCentre centre;
    CentreJob office;
    std::vector<std::string> told, sent;
    std::string disputed; // where he keeps his own values
    int merges = 0;
    bool hasCopy = false;
    // Last of the members and so the first to be destroyed, before the centre and the folder that
    // it uses.
    CTesseraApp program;
};

} // namespace

TEST_F(Stages, OneIsAcceptedAndTheNextIsCorrected)
{
    ASSERT_TRUE(IsCurrent()) << AllTold();
    const std::vector<std::string> addresses = Addresses();
    const std::string &moved = addresses[0], &numbered = addresses[1], &deleted = addresses[2];
    disputed = addresses[3];
    // Kept as a number and not as a reference, since the object is replaced in the updates to
    // come.
    const double north = Get(moved).position.x;

    Move(moved);
    const std::string added = Add(moved);
    Number(disputed, "9");
    // The surveyor has changed moved and disputed as well; numbered and deleted are touched by the
    // centre alone. The edits are chained with && so that a failed one is passed on.
    Edit([&](CentreMap& map) {
        return map.SetValue(moved, "_number", "77") && map.SetValue(numbered, "_number", "78") &&
               map.SetValue(disputed, "_number", "79") && map.Delete(deleted);
    });
    HandIn();
    // The office edited four objects, but the surveyor was asked only twice.
    EXPECT_EQ(merges, 2);
    EXPECT_TRUE(hasCopy);
    // His move and the number given by the centre are both kept in the same object.
    EXPECT_EQ(Get(moved).position.x, north + 1);
    EXPECT_EQ(NumberOf(moved), "77");
    EXPECT_EQ(NumberOf(numbered), "78");
    EXPECT_FALSE(Data().FindByIdentifier(deleted));
    ASSERT_TRUE(Run(Command::UpdateMap, {"złożona do weryfikacji"})) << AllTold();
    ASSERT_FALSE(office.Accept().IsError());
    ASSERT_TRUE(Update()) << AllTold();
    // Cleared after the accepted map has been taken in, so the next look must cause no traffic at
    // all. Anything here would mean that his own accepted work came back to him as news.
    sent.clear();
    EXPECT_TRUE(IsCurrent()) << AllTold();
    EXPECT_THAT(sent, testing::IsEmpty()); // also what he has made
    EXPECT_EQ(Data().CountChangedObjects(), 0U);

    Move(moved);
    Number(added, "5");
    Number(disputed, "10");
    HandIn();
    ASSERT_FALSE(office.Reject("Brak szkicu nr 4").IsError());
    Edit([&](CentreMap& map) {
        return map.SetValue(moved, "_number", "80") && map.SetValue(disputed, "_number", "81");
    });
    ASSERT_TRUE(Update()) << AllTold();
    EXPECT_TRUE(Told("Brak szkicu nr 4"));
    // A correction made after the rejection, so the second package must carry 6 and not the 5
    // handed in before.
    Number(added, "6");
    HandIn();
    ASSERT_FALSE(office.Accept().IsError());
    ASSERT_TRUE(Update()) << AllTold();
    EXPECT_TRUE(IsCurrent()) << AllTold();
    // Two moves of 1, one in each stage. The second survived a rejection and a merge with new
    // numbers from the centre.
    EXPECT_EQ(Get(moved).position.x, north + 2);
    EXPECT_EQ(NumberOf(moved), "80");
    EXPECT_EQ(NumberOf(added), "6");
    // His own 10 stands against the 81 of the centre, because disputed names this object.
    EXPECT_EQ(NumberOf(disputed), "10");
    // One more than after the first stage: correcting a rejected stage does not repeat the
    // questions already answered.
    EXPECT_EQ(merges, 3);
    EXPECT_EQ(Data().CountChangedObjects(), 0U);
}

// Its corners are moved by millimetres on both sides meanwhile.
TEST_F(Stages, ADividedParcelIsCorrectedTheNextDay)
{
    ASSERT_TRUE(IsCurrent()) << AllTold();
    // Vertices 0 and 1 of the old parcel, the ends of the first side that was cut. One is moved by
    // the office and the other by the surveyor.
    const auto [ofCentre, ofSurveyor] = DivideParcel();
    const double north = Get(ofCentre).position.x, ownNorth = Get(ofSurveyor).position.x;
    Move(ofSurveyor, 0.005);
    Edit([&](CentreMap& map) { return map.MovePoint(ofCentre, 0.004, 0); });
    HandIn();
    // The move of the centre is already here, because an export takes in the news before it writes
    // the package.
    EXPECT_NEAR(Get(ofCentre).position.x, north + 0.004, 1e-6);
    ASSERT_FALSE(office.Reject("Brak szkicu").IsError());
    Edit([&](CentreMap& map) { return map.SetValue(ofSurveyor, "_number", "778"); });
    ASSERT_TRUE(Update()) << AllTold();

    qv::SilentHost host;
    // Saving and opening again stands for the next day. That a rejected stage is being corrected
    // must survive in the file, or the next package would be taken for a new stage.
    ASSERT_FALSE(qv::SaveJobFile(Data(), folder / "Robota.pqf", {}, host).IsError());
    ASSERT_FALSE(program.Document().OpenJob(folder / "Robota.pqf").IsError());
    EXPECT_TRUE(Data().GetJob().correctsStage);
    Move(ofSurveyor, 0.003);
    HandIn();
    ASSERT_FALSE(office.Accept().IsError());
    ASSERT_TRUE(Update()) << AllTold();
    EXPECT_TRUE(IsCurrent()) << AllTold();
    // Both sides changed the same parcel's corners, but nothing called for a decision by the
    // surveyor.
    EXPECT_EQ(merges, 0);
    EXPECT_EQ(Data().CountChangedObjects(), 0U);
    // 0.005 before the rejection and 0.003 after it: the correction adds to the first move and
    // does not replace it.
    EXPECT_NEAR(Get(ofSurveyor).position.x, ownNorth + 0.008, 1e-6);
    EXPECT_EQ(NumberOf(ofSurveyor), "778");
}

// It goes out once, and he works on.
TEST_F(Stages, OneIsAcceptedDaysBeforeTheMapHasIt)
{
    const std::vector<std::string> addresses = Addresses();
    const std::string &numbered = addresses[0], &removed = addresses[1], &next = addresses[2], &ofCentre = addresses[3];
    Number(numbered, "9");
    // The object is only made inactive for now. It disappears from the job when the map of the
    // centre no longer has it.
    ASSERT_FALSE(qv::TakeOut(Data(), Get(removed).handle, qv::Removal::Remove).IsError());
    const std::string added = Add(numbered);
    HandIn();
    // The stage is accepted while the map of the office still shows the old objects, so an update
    // now brings a map without his work.
    ASSERT_FALSE(office.Accept(CentreJob::InMap::Later).IsError());
    ASSERT_TRUE(IsCurrent()) << AllTold();
    // Accepted work is not collected again, although the map does not show it yet.
    EXPECT_THAT(NextPackage(), testing::IsEmpty());

    Number(next, "8");
    // Work of the next stage, one changed and one new object. The same set is compared before and
    // after the office enters the earlier stage.
    const std::set<std::string> later = {next, Add(next)};
    Edit([&](CentreMap& map) { return map.SetValue(ofCentre, "_number", "71"); });
    ASSERT_TRUE(Update()) << AllTold();
    EXPECT_EQ(NumberOf(ofCentre), "71");
    // The older map must not undo what was accepted: his number stays, the removed object stays
    // inactive and the added one stays in the job.
    EXPECT_EQ(NumberOf(numbered), "9");
    EXPECT_FALSE(Get(removed).active);
    EXPECT_TRUE(Data().FindByIdentifier(added));
    EXPECT_EQ(NextPackage(), later);

    // Now the accepted stage goes into the map of the office, and the edit after it is newer than
    // the work of the surveyor.
    ASSERT_FALSE(office.Enter().IsError());
    Edit([&](CentreMap& map) { return map.SetValue(numbered, "_number", "10"); });
    ASSERT_TRUE(Update()) << AllTold();
    // With the stage entered, the centre's value counts again, so 10 replaces his accepted 9
    // without a question.
    EXPECT_EQ(NumberOf(numbered), "10");
    EXPECT_FALSE(Data().FindByIdentifier(removed));
    EXPECT_TRUE(Data().FindByIdentifier(added));
    EXPECT_EQ(NextPackage(), later);
    EXPECT_EQ(merges, 0);
    EXPECT_TRUE(IsCurrent()) << AllTold();
}
