// Exchange files, written and read again. What comes back must give the same file once more.
#include "core/attributes/attributes.h"
#include "core/editing/vertexlists.h"
#include "jobfixture.h"
#include "qvcommon/files/crc32.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <fstream>
#include <numbers>

namespace {

// Carriage returns go, so that the tests can search for '\n' alone. A failed reading marks the
// test as failed but does not end it.
std::string Content(const std::filesystem::path& path)
{
    std::string content;
    EXPECT_FALSE(qv::ReadWholeFile(path, content).IsError()) << path;
    std::erase(content, '\r');
    return content;
}

// Without the lines that tell the time of writing, and the sum over them.
std::string WithoutDates(const std::string& content)
{
    std::string text;
    for (std::size_t start = 0; start < content.size();) {
        // A last line without a line break ends at the size of the text. The start then becomes
        // size + 1, which ends the loop, and the line still gets its '\n' in the result.
        const std::size_t end = std::min(content.find('\n', start), content.size());
        const std::string line = content.substr(start, end - start);
        if (!line.starts_with(";DATA") && !line.starts_with("; Crc32Sum"))
            text += line + '\n';
        start = end + 1;
    }
    return text;
}

// The tests build a job in the inherited database, or import text into it, and look at the files
// and objects that result. Save writes a job into the folder and hands back its text, Open reads
// such a file into a job of its own, and Import merges records into the database of the fixture.
// What an import leaves there is still present at the next one, unless a transaction in the test
// takes it back.
class SortaTest : public JobTest
{
protected:
    // Placements and primitives hold pooled texts, so a literal has to go through the pool of the
    // job that will own the object.
    qv::PooledText Text(std::string_view text) const { return database.Texts().Add(text); }

    // Any result but Refused passes here. The occurrence counts from 0 and selects one value of a
    // field that can be repeated.
    void Value(MapObject& object, const char* field, std::string_view value, std::uint32_t occurrence = 0) const
    {
        EXPECT_NE(SetAttrValue(database, object, field, value, occurrence), SetResult::Refused) << field;
    }

    OBJHANDLE AddObject(const char* code, const CQvPoint2& position,
                        std::initializer_list<std::pair<const char*, const char*>> values = {})
    {
        // The name must be a code of the register, since the result of the lookup is dereferenced
        // at once.
        MapObject object(*codes->GetCodeByName(code), position);
        for (const auto& [field, value] : values)
            Value(object, field, value);
        return database.AddObject(object);
    }

    // The parcel stands on one point with a code and values and on two plain corners.
    // CountObjects(OBJSEL::All) therefore gives 2 after this call, the parcel and the stone; tests
    // below rely on that number.
    OBJHANDLE AddParcel()
    {
        const OBJHANDLE stone =
            AddObject("GEPPGD", {5700000.12, 6500000.34}, {{"_number", "12"}, {"_H", "101.5"}, {"BLP", "1"}});
        // The ring is closed by naming the stone again as the last corner.
        MapObject parcel = Shape("GESDZI", {stone, AddCorner(5700050, 6500000), AddCorner(5700050, 6500040.5), stone});
        Value(parcel, "_number", "17/3");
        // Quotes, a comma and an equals sign are what separates fields and values in the files, so
        // this text shows whether they are escaped properly.
        Value(parcel, "KRG.d", "Opis, z \"cudzysłowem\" = i przecinkiem"_pl);
        // The number goes into occurrence 1 and not 0, so that a repeated field whose first place
        // holds no number is written and read too.
        Value(parcel, "NKW", "WZ1W/00012345/6", 1);
        EXPECT_EQ(SetNilReason(database, parcel, "NKW", NILREASON::Withheld, 0), SetResult::Stored);
        // The first placement has each of its numbers set. The second one leaves the angle out and
        // has the flag Shown, which sends it into the file as a comment line.
        parcel.EditParts().descriptionPlacements = {
            {Text("NMW500"), {}, Text("_number"), 2, 5, 1.5, {5700020, 6500010}, quarter, {7, 8}},
            {Text("NMW500"), {}, Text("0.0"), 0, 1, 1, {5700021, 6500011}, qv::NotSet, {}, DESCPLACESTC::Flag::Shown}};
        return database.AddObject(qv::Normalized(database, parcel));
    }

    // Something of everything that the centre's files can hold.
    void FillJob()
    {
        // The parcel is added first and changed last, because its relation needs the handle of the
        // deed.
        const OBJHANDLE parcel = AddParcel();
        const OBJHANDLE deed = AddObject("GOIDOK", {});
        MapObject note(*codes->GetCodeByName("BOTNAZ"), {5700010, 6500010});
        note.EditParts().ownPrimitives = std::make_shared<CPrimObjContainer>(EveryPrimitive());
        note.EditParts().symbolPlacements = {
            {Text("NMW500"), SYMBPLACESTC::Kind::Moved, 2, {5700001, 6500002}, {0.5, quarter, 1.5, 2.5, 3.5}, 1, 9}};
        database.AddObject(note);
        // As if downloaded and then changed, so that it has an original version.
        database.SetObjectFlags(parcel, ObjectFlag::Entered | ObjectFlag::Changed, {});
        // The change is made on a copy. The stored version stays untouched until the commit and
        // can be kept as the original.
        MapObject changed = *database.GetLiveObject(parcel);
        changed.EditParts().relations = {{codes->GetRelation("Dokumenty obiektów"_pl), deed, false}};
        // NoticesAChangeInASealedFile and HalfAFileIsNoSuccess look for this number in the saved
        // text and replace it with one of the same length.
        Value(changed, "_number", "17/4");
        EXPECT_FALSE(database.CommitObjectChange(changed).IsError());
    }

    // No two values of one primitive are equal, so that exchanged fields show.
    CPrimObjContainer EveryPrimitive() const
    {
        CPrimObjContainer own;
        // Appends an element to the given list and fills what the kinds have in common, which
        // becomes the records M and Y. The reference that comes back is good until the same list
        // grows again, so the caller finishes one element before adding the next.
        const auto add = [this](auto& list, PrimitiveKind kind) -> auto&
        {
            auto& element = list.emplace_back();
            element.kind = kind;
            element.scaleName = Text("NMW1000");
            element.layer = Text("Napisy");
            element.colour = qv::Colour{0xFFFFFFFE};
            element.lineType = Text("KRESKA");
            element.width = 0.35;
            element.style = 2.5;
            element.style2 = 7;
            return element;
        };
        add(own.points, PrimitiveKind::Point).position = {1, 2, 3};
        CPrimObjText& text = add(own.texts, PrimitiveKind::Text);
        text.text = Text("Żółty \"dom\", duży"_pl);
        // Angles are kept in radians and written in grads: a quarter turn, pi / 2, appears in the
        // record as 100.
        std::tie(text.x, text.y, text.angle, text.height) = std::tuple(1, 2, quarter, 1.8);
        // The three kept numbers do not stay together in the record: 3 follows the coordinates,
        // while 4 and 5 stand at its end, behind the text style.
        text.kept = {3, 4, 5};
        text.justification = 6;
        text.textStyle = Text("STYL");
        // Both kinds share one list and one record, R. The circle gets no angles and its record
        // ends in two empty fields; the arc ends in 100,200.
        for (const PrimitiveKind kind : {PrimitiveKind::Circle, PrimitiveKind::Arc}) {
            CPrimObjArc& arc = add(own.arcs, kind);
            std::tie(arc.centre, arc.radius) = std::tuple(CPrimObjVertex{1, 2, 3}, 4.5);
            if (kind == PrimitiveKind::Arc)
                std::tie(arc.startAngle, arc.endAngle) = std::tuple(quarter, 2 * quarter);
        }
        CPrimObjBlock& block = add(own.blocks, PrimitiveKind::Block);
        block.block = Text("ZNAK");
        // The field kept1 is written between the position and the angle, kept2 behind the scales,
        // which gives S,ZNAK,1,2,3,100,4,5,6.
        std::tie(block.x, block.y, block.kept1, block.angle) = std::tuple(1, 2, 3, quarter);
        std::tie(block.scaleX, block.scaleY, block.kept2) = std::tuple(4, 5, 6);
        // The order in memory is not that of the file. The numbers {quarter, 1, 2, 3, 4} are
        // written as 2,3,4,100,1, in front of the style.
        block.attributes = {{Text("NR"), Text("a, b"), Text("STYL"), {quarter, 1, 2, 3, 4}, 5}};
        CPrimObjHatch& hatch = add(own.hatches, PrimitiveKind::Hatch);
        hatch.pattern = Text("LINIE");
        hatch.kept = {1, 2, quarter, 4};
        // One outline vertex is left at its defaults and one has values, so that zeros are seen to
        // be written out and not dropped.
        hatch.outline = {{}, {{1, 1, 0}}};
        // The second vertex has nothing but a position. Its unset fields are cut from the end of
        // the record, so that it reads O,4,5,6 and not O,4,5,6,,,.
        add(own.polylines, PrimitiveKind::BulgedPolyline).vertices = {{{1, 2, 3}, 4, 5, 0.5},
                                                                      {{4, 5, 6}, qv::NotSet, qv::NotSet, qv::NotSet}};
        CPrimObjSpline& spline = add(own.splines, PrimitiveKind::Spline);
        std::tie(spline.kept1, spline.kept2) = std::tuple(3, 0.5);
        spline.controls = {{1, 2, 3}, {4, 5, 6}};
        return own;
    }

    // The ending of the name chooses the format. The source is not const, because saving for the
    // centre stores the time of submission in the job. An older file of the same name in the
    // folder is replaced.
    std::string Save(CGDatabase& source, const std::string& name, const qv::SaveOptions& options = {})
    {
        const CQvError error = qv::SaveJobFile(source, folder / name, options, host);
        EXPECT_FALSE(error.IsError()) << error.GetMessageExt();
        return Content(folder / name);
    }

    // Plain files name no register: the user points to it.
    qv::OpenedJob Open(const std::string& name)
    {
        // The answer is the same whatever the file wishes for: the register and the office of this
        // fixture.
        const auto choose = [this](const qv::CodeSetWish&) {
            return qv::CodeSetWish{codes->GetRegisterFile(), office};
        };
        return qv::OpenJobFile(folder / name, {}, choose, host);
    }

    // A file of these objects, imported into the job.
    qv::Result<qv::ReadingReport> Import(std::string_view objects, const char* name = "import.stq")
    {
        // The head has no checksum, a later format version than the files that Save writes, and
        // the system's name in small letters; the reader has to accept all that. The name of the
        // file matters, as records such as V and M are imported below under a name ending in .pqv.
        const std::string text =
            "[OPCJE]\nWersjaFormatu=1.05\nSystem=planoris v_r\nUkład=2000_18\n[OBIEKTY]\n"_pl + std::string(objects);
        EXPECT_FALSE(qv::WriteWholeFile(folder / name, text).IsError());
        // The import runs with the patient host, so that neither a question nor the number of
        // progress reports stops it.
        return qv::ImportFile(database, folder / name, patient);
    }

    // Expects exactly one object of the code and returns the live one from the database. With
    // several objects the test is marked as failed and goes on with the first.
    const MapObject& Only(const char* code) const
    {
        const auto handles = database.GetObjectsOfCode(*codes->GetCodeByName(code));
        // An empty object stands in when nothing was found, so that the checks that follow fail in
        // the ordinary way instead of reading through an empty list.
        static const MapObject none;
        EXPECT_EQ(handles.size(), 1U) << code;
        return handles.empty() ? none : *database.GetLiveObject(handles.front());
    }

    static constexpr double quarter = std::numbers::pi / 2; // 100 grads
    // This many reports are not used up by the imports here. A test that wants a stop lowers
    // reportsLeft and raises it again; the log also lives as long as the fixture and collects the
    // messages of several imports.
    ImpatientHost patient{1'000'000};
};

} // namespace

TEST_F(SortaTest, OpensAsTheJobThatWasWritten)
{
    // The job is written, read into another database and written again. Comparing the two texts
    // covers whatever the format holds, without listing the fields; what neither writer nor reader
    // knows would go unnoticed here.
    FillJob();
    for (const char* name : {"job.stq", "job.pqv"}) {
        const std::string first = Save(database, name);
        const qv::OpenedJob job = Open(name);
        ASSERT_TRUE(job.complete) << name << job.error.GetMessageExt() << first;
        // The second file takes the place of the first under the same name, so a name that found
        // its way into the text could not make a difference.
        EXPECT_EQ(WithoutDates(Save(*job.database, name)), WithoutDates(first));
    }
}

// Reader and writer share their lists of fields, so only the text itself can show what others will read.
TEST_F(SortaTest, RecordsHaveTheirFieldsInOrder)
{
    FillJob();
    const std::string text = Save(database, "job.pqv");
    // The search starts at the symbol placement of the note and ends at the empty line behind the
    // object. The primitives follow in the order of the container's lists, not in that of their
    // kind numbers: points, texts, circle and arc, blocks, hatches, polylines, splines.
    const std::size_t note = text.find("\nV,") + 1;
    EXPECT_EQ(text.substr(note, text.find("\n\n", note) - note), R"(V,4,2,5700001,6500002,0.5,100,1.5,2.5,3.5,1,9
Y,NMW500
M,1,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
O,1,2,3
M,8,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
P,"Żółty ""dom"", duży",1,2,3,100,6,1.8,STYL,4,5
M,7,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
R,1,2,3,4.5,,
M,6,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
R,1,2,3,4.5,100,200
M,2,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
S,ZNAK,1,2,3,100,4,5,6
N,NR,"a, b",2,3,4,100,1,STYL,5
M,9,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
T,1,2,100,4,LINIE
O,0,0,0,0,0,0
O,1,1,0,0,0,0
M,5,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
O,1,2,3,4,5,0.5
O,4,5,6
M,12,Napisy,16777215,KRESKA,0.35,2.5,7
Y,NMW1000
U,3,0.5
O,1,2,3
O,4,5,6)"_pl);
    // The number of a placement follows its key: "_number" with 2 gives _number.2, while 0 adds
    // nothing to "0.0". The unset angle becomes an empty field. A shown placement has a semicolon
    // before both of its records, so that readers who know nothing of it take them for comments.
    for (const char* record : {"D,_number.2,\"\",5700020,6500010,100,5,1.5,7,8,0\nY,NMW500,\n",
                               ";D,0.0,\"\",5700021,6500011,,1,1,,,1\n;Y,NMW500,\n"})
        EXPECT_NE(text.find(record), std::string::npos) << record;
}

TEST_F(SortaTest, PlainFilesHoldOnlyWhatOthersKnow)
{
    FillJob();
    const std::string text = Save(database, "job.stq");
    // Between the first section and the first object stands the whole list of options, so
    // comparing this piece exactly also shows an option that should not be there.
    const std::size_t options = text.find("\n["), objects = text.find("\nA,");
    EXPECT_EQ(text.substr(options, objects - options),
              "\n[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nSkala=500\nUkład=2000_18\nRekord=A,B,C,D,E\n"
              "\n[OBIEKTY]"_pl);
    // Each round steps behind a line break and looks at the first character of the next line.
    // Objects, their plain records, empty lines and comments pass; a bare V, M or a further
    // section would fail. The increment in the condition also ends the loop at the last line
    // break.
    for (std::size_t at = objects; (at = text.find('\n', at)) != text.npos && ++at < text.size();)
        EXPECT_NE(std::string_view("ABCDE\n;").find(text[at]), std::string_view::npos) << text.substr(at, 20);
}

TEST_F(SortaTest, VerticesCarryTheirBits)
{
    MapObject fence(*codes->GetCodeByName("BOLOGT"));
    // Each corner gets a plain point of its own at another X, so that its record can be told from
    // the others in the text.
    const auto corner = [this](double x, VertexFlags flags) { return VERTSTC{AddCorner(x, 6500000).Index(), flags}; };
    fence.EditParts().visible = {corner(5700000, VertexFlag::FirstEdge),
                                 corner(5700001, VertexFlag::FirstEdge | VertexFlag::ArcStart),
                                 corner(5700002, VertexFlag::SecondEdge | VertexFlag::Gap)};
    fence.EditParts().primary = {corner(5700003, VertexFlag::OuterContour), corner(5700004, VertexFlag::Hole)};
    database.AddObject(fence);
    // The primary outline is written before the visible one, although it was set later. Its
    // numbers are 17 * 65536 + 1 for the outer contour and 33 * 65536 + 1 for the hole. The
    // visible corners share 131072 and add 3, 37 and 24, according to their edge, arc and gap
    // flags.
    EXPECT_NE(Save(database, "job.pqv")
                  .find("B,,5700003,6500000,,1114113\nB,,5700004,6500000,,2162689\n"
                        "B,,5700000,6500000,,131075\nB,,5700001,6500000,,131109\nB,,5700002,6500000,,131096\n"),
              std::string::npos);
}

TEST_F(SortaTest, ReadsWhatOnlyOthersWrite)
{
    // These records are shorter, longer or stranger than those that Save writes: empty fields, a W
    // record behind a label, a negative angle, symbol kind 0, an unknown record F and an unknown
    // primitive kind 13. None of them may cost the object.
    ASSERT_FALSE(
        Import("A,BOTNAZ,4,N,,,\nB,N,5700000,6500000\n"
               "D,0.1,\"\",,\nD,0.0.3,\"a, \"\"b\"\"\",5700001,6500001,,21\nW,5700001,6500011\nW,0,0\nY,NMW500,\n"
               "V,4,2,,,,-100,,,,0,0\nV,0,1\nF,unknown\n"
               "M,2,L,0,,0,0,0\nN,NR,\"x\",1,2,3,STYL,5\nY,NMW500\nM,13,L\nY,NMW1000\n",
               "import.pqv")
            .IsError());
    const PartsView parts = Only("BOTNAZ").Parts();
    ASSERT_EQ(parts.descriptionPlacements.size(), 2U) << patient.log;
    EXPECT_EQ(parts.descriptionPlacements.front().key.View(), "0.1");
    const DESCPLACESTC& label = parts.descriptionPlacements.back();
    // In "0.0.3" the last part is the number and the rest the key. The key "0.1" above has just
    // two parts and must stay whole.
    EXPECT_EQ(std::tuple(label.key.View(), label.number, label.alignment), std::tuple("0.0", 3, 4));
    // The angle field was empty, so the direction comes from the first W record: from
    // 5700001,6500001 to 5700001,6500011 only Y grows, which is a quarter turn.
    EXPECT_NEAR(label.angle, quarter, 1e-12);
    ASSERT_EQ(parts.symbolPlacements.size(), 1U);
    // The file says -100 grads, which is brought into the full circle: 300 grads, or three
    // quarters of a turn. The placement of kind 0 is not in the list.
    EXPECT_NEAR(parts.symbolPlacements.front().parameters[1], 3 * quarter, 1e-12);
    ASSERT_EQ(parts.ownPrimitives->blocks.size(), 1U);
    // This N record has three numbers before the style, where Save writes five. The text must be
    // found all the same.
    EXPECT_EQ(parts.ownPrimitives->blocks.front().attributes.front().name.View(), "STYL");

    // The first B record is the position of the point and the second one its auxiliary position,
    // together with the name of the system. The third, in a system that nobody knows, must not
    // overwrite the second.
    ASSERT_FALSE(
        Import("A,GEPPGD,1,P,50,\nB,,5700000,6500000\nB,,5700001,6500002,3,,,2000_18\nB,,4,5,6,,,INNY\n").IsError());
    const MapObject& stone = Only("GEPPGD");
    EXPECT_EQ(stone.ValueOf("_aux_X"), "5700001");
    EXPECT_EQ(stone.ValueOf("_aux_coord_syst_ID"), "2000_18");
}

TEST_F(SortaTest, APointComesWithoutASecondPositionThatTheJobCannotHave)
{
    const auto report = Import("A,GEPPGD,1,P,50,\nB,,5700000,6500000\nB,,5700001,6500002,3,,,1965/4\n");
    ASSERT_FALSE(report.IsError()) << report.error.GetMessage();
    EXPECT_EQ(report.value.loaded, 1U);
    EXPECT_EQ(Only("GEPPGD").ValueOf("_aux_X"), "");
    // The point itself counts as loaded. What is missing from it is told in the report, with the
    // name of the system that did not fit.
    ASSERT_EQ(report.value.leftOut.size(), 1U);
    EXPECT_NE(report.value.leftOut.front().find("1965/4"), std::string::npos);
}

TEST_F(SortaTest, TheJobKeepsTheTimeOfItsSubmission)
{
    AddParcel();
    ImpatientHost impatient(1);
    // One report is all that this host allows, so the saving stops before the file is complete,
    // and the job must not claim a submission that did not happen.
    EXPECT_TRUE(qv::SaveJobFile(database, folder / "job.pqv", {.isForCentre = true}, impatient).IsCancelled());
    EXPECT_TRUE(database.GetJob().lastSubmission.IsNull());

    bool isChanged = false;
    // The variable holds what the latest notice said. It is registered after the cancelled
    // attempt, so it hears of the successful saving alone.
    database.AddListener([&isChanged](const ChangeNotice& notice) { isChanged = notice.jobData; });
    const std::string text = Save(database, "job.pqv", {.isForCentre = true});
    ASSERT_FALSE(database.GetJob().lastSubmission.IsNull());
    EXPECT_NE(text.find("DataZłożenia="_pl + database.GetJob().lastSubmission.ToText()), std::string::npos);
    EXPECT_TRUE(isChanged);
}

// Plain files do not tell which object of a relation is the first.
TEST_F(SortaTest, ARelationFindsItsSides)
{
    const std::string parcel = "A,GESDZI,3,D,,\nB,,5700000,6500000,,196609\nB,,5700010,6500000,,196609\n"
                               "B,,5700010,6500010,,196609\n",
                      deed = "A,GOIDOK,5,P,,\n";
    for (const auto& [ofParcel, ofDeed] :
         {std::pair("E,P,Dokumenty obiektów\n"_pl, ""), {"", "E,D,Dokumenty obiektów\n"_pl}}) {
        // The transaction is not committed, so each round ends by taking its import back and the
        // next one starts with an empty job. Otherwise Only would meet the objects of both rounds.
        CGDatabase::Transaction takenBack(database);
        ASSERT_FALSE(Import(parcel + ofParcel + deed + ofDeed).IsError());
        const PartList<OBJRELSTC> relations = Only("GESDZI").Parts().relations;
        ASSERT_EQ(relations.size(), 1U) << ofParcel;
        // Whether the parcel names the deed or the deed names the parcel, the parcel must see the
        // same side of the relation.
        EXPECT_FALSE(relations.front().otherIsFirst);
    }
}

TEST_F(SortaTest, ImportsIntoAnEmptyJob)
{
    FillJob();
    // Texts and points keep their order, and so do the relations of an object.
    AddObject("GEPPGD", {5700003, 6500003});
    MapObject parcel = Only("GESDZI");
    std::vector<OBJRELSTC>& relations = parcel.EditParts().relations;
    // A deed added later is put in front of the older one, so the order of the relations differs
    // from the order of the objects. A reader that sorted them by object would give another file.
    relations.insert(relations.begin(), {relations.front().relation, AddObject("GOIDOK", {}), false});
    ASSERT_FALSE(database.CommitObjectChange(parcel).IsError());
    for (const char* name : {"job.stq", "job.pqv"}) {
        const std::string first = Save(database, name);
        CGDatabase empty(*codes);
        // The options at the head of the file come from the job data, so the empty job needs the
        // same data before the two texts can be equal.
        empty.SetJob(database.GetJob());
        const auto report = qv::ImportFile(empty, folder / name, host);
        ASSERT_FALSE(report.IsError()) << report.error.GetMessageExt();
        // Nothing may be left out, and the ordinary host is enough: an intact file of the same
        // system must raise no question.
        EXPECT_EQ(report.value.loaded, report.value.found);
        EXPECT_EQ(WithoutDates(Save(empty, name)), WithoutDates(first));
    }
}

TEST_F(SortaTest, TheDemonstrationJobComesBack)
{
    const qv::OpenedJob demo = qv::OpenJobFile(
        qv::DataFolder() / "Roboty/Demo.pqf", {},
        [this](const qv::CodeSetWish&) {
            return qv::CodeSetWish{codes->GetRegisterFile(), office};
        },
        host);
    ASSERT_TRUE(demo.complete) << demo.error.GetMessageExt();
    for (const char* name : {"demo.stq", "demo.pqv"}) {
        Save(*demo.database, name);
        // Its objects have no identifiers; the first reading gives them some.
        const qv::OpenedJob named = Open(name);
        ASSERT_TRUE(named.complete) << name << named.error.GetMessageExt();
        const std::string first = WithoutDates(Save(*named.database, name));
        const qv::OpenedJob job = Open(name);
        ASSERT_TRUE(job.complete) << name << job.error.GetMessageExt();
        const std::string second = WithoutDates(Save(*job.database, name));
        // The texts are compared inside EXPECT_TRUE, so that a failure does not print two whole
        // jobs.
        EXPECT_TRUE(second == first) << name;
    }
}

TEST_F(SortaTest, NoticesAChangeInASealedFile)
{
    FillJob();
    std::string text = Save(database, "job.pqv");
    // The new text has the same length, so nothing but the checksum can give the change away.
    text.replace(text.find("17/4"), 4, "17/5");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "job.pqv", text).IsError());
    EXPECT_EQ(Open("job.pqv").database, nullptr);
    const std::size_t before = database.CountObjects(OBJSEL::All, true);
    // The host that gives no consent ends the import as cancelled, and the number of objects shows
    // that nothing came in before the question.
    EXPECT_TRUE(qv::ImportFile(database, folder / "job.pqv", host).error.IsCancelled());
    EXPECT_EQ(database.CountObjects(OBJSEL::All, true), before);
    // With the user's consent the objects come in, but not what only the centre may say.
    JobData job = database.GetJob();
    // The addresses are emptied first; if the import brought those of the file, they would be seen
    // in the check below.
    job.addresses.clear();
    database.SetJob(job);
    EXPECT_FALSE(qv::ImportFile(database, folder / "job.pqv", patient).IsError());
    EXPECT_TRUE(database.GetJob().addresses.empty());
}

TEST_F(SortaTest, AnUpdateIsNoJob)
{
    const std::string text = "[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nUkład=2000_18\n"
                             "AktualizacjaRóżnicowa=1\nAdresDoAktualizacji=https://odgik.example\n[OBIEKTY]\n"
                             "A,GEPPGD,1,X,,,\nB,,5700000,6500000\n"_pl;
    // Reads the file again at each call, so the same question can be put before and after it is
    // sealed.
    const auto refusal = [this] { return qv::ImportFile(database, folder / "update.pqv", patient).error; };
    ASSERT_FALSE(qv::WriteWholeFile(folder / "update.pqv", text).IsError());
    EXPECT_TRUE(refusal().GetMessage().ends_with("Brak lub niepoprawna suma kontrolna CRC w pliku aktualizacji."_pl));
    // The same text is written once more, now with its checksum, which ChecksummedFile adds. The
    // first reason for a refusal is gone, and opening it as a job must still fail for the second
    // one.
    qv::ChecksummedFile sealed(folder / "update.pqv");
    ASSERT_FALSE(sealed.Open().IsError());
    sealed.Write(text);
    ASSERT_FALSE(sealed.Commit().IsError());
    EXPECT_TRUE(Open("update.pqv").error.GetMessage().ends_with("Plik aktualizacji można tylko importować."_pl));
    EXPECT_TRUE(refusal().IsError());
    // None of the attempts may leave the point of the update behind.
    EXPECT_EQ(database.CountObjects(OBJSEL::All), 0U);
}

// Lines may stand on either of them.
TEST_F(SortaTest, TheOriginalVersionOfAPointMayComeTwice)
{
    // The point PL.P has its present version at 5700009 and the original 66 at 5700000. The loop
    // adds a second original, 67, with the same identifier, and the original parcel names that one
    // as its corner.
    const std::string head = "[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nUkład=2000_18\n[OBIEKTY]\n"
                             "A,GEPPGD,1,PL.P,,,1\nB,,5700009,6500000\nC,_identifier=PL.P\n"
                             "A,GEPPGD,1,66,,,64\nB,,5700000,6500000\nC,_identifier=PL.P\n"_pl;
    const std::string rest = ",196609\nB,,5700050,6500000,,196609\nB,,5700050,6500040,,196609\n";
    // In the first round 67 lies exactly on 66, in the second a metre away. The corner of the
    // parcel must be found at the place of 67 both times, even if just one of them can be the
    // original of the point.
    for (const std::string place : {"5700000,6500000,", "5700001,6500000,"}) {
        qv::ChecksummedFile sealed(folder / "twice.pqv");
        ASSERT_FALSE(sealed.Open().IsError());
        sealed.Write(head + "A,GEPPGD,1,67,,,64\nB,," + place + "\nC,_identifier=PL.P\n" +
                     "A,GESDZI,3,PL.D,,,1\nB,PL.P,5700009,6500000," + rest + "C,_identifier=PL.D\n" +
                     "A,GESDZI,3,20,,,64\nB,67," + place + rest + "C,_identifier=PL.D\n");
        ASSERT_FALSE(sealed.Commit().IsError());
        const qv::OpenedJob job = Open("twice.pqv");
        ASSERT_TRUE(job.complete) << job.error.GetMessageExt();
        // With true the search gives the original version of the parcel, not the present one whose
        // first corner is at 5700009.
        const MapObject* parcel = job.database->FindByIdentifier("PL.D", true);
        ASSERT_NE(parcel, nullptr);
        const CQvPoint2 corner = job.database->GetVertexPoint(parcel->Parts().visible.front())->position;
        EXPECT_EQ(qv::Format("%i,%i,", static_cast<int>(corner.x), static_cast<int>(corner.y)), place);
    }
}

TEST_F(SortaTest, WhatStandsBehindTheSealIsNotRead)
{
    AddParcel();
    const std::string text = Save(database, "job.pqv");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "job.pqv", text + "A,GEPPGD,1,X,,,\nB,,5700000,6500000\n").IsError());
    const qv::OpenedJob job = Open("job.pqv");
    ASSERT_TRUE(job.complete);
    // The parcel and its stone are there; the point added behind the checksum is not, and the file
    // still counts as complete.
    EXPECT_EQ(job.database->CountObjects(OBJSEL::All), 2U);
}

TEST_F(SortaTest, StoppingLeavesNoTrace)
{
    FillJob();
    std::string text = Save(database, "job.pqv");
    const qv::OpenedJob opened = Open("job.pqv");
    ASSERT_TRUE(opened.complete);
    // Newer versions of all objects, and one more.
    for (std::size_t at = 0; (at = text.find("_modification_date=", at + 1)) != text.npos;)
        text.replace(text.find('=', at) + 1, 4, "2099");
    text.insert(text.find("\nA,") + 1, "A,GEPPGD,1,NEW,,,\nB,,5700007,6500007\n\n");
    ASSERT_FALSE(qv::WriteWholeFile(folder / "newer.pqv", text).IsError());
    // Builds the content of a job file in memory without writing it. Comparing it covers the whole
    // job and not just the number of objects.
    const auto content = [&] { return qv::PrepareJobFile(*opened.database, folder / "job.pqf")().value; };
    const qv::FilePieces before = content();
    CQvError stopped = CQvError::Cancelled();
    // The import is stopped at its first report, then at its second, and so on until it gets
    // through. Each round begins by comparing the job with its state before, which checks the stop
    // of the round before it.
    for (int reports = 1; stopped.IsError(); ++reports) {
        EXPECT_TRUE(content() == before) << reports;
        ImpatientHost impatient(reports);
        stopped = qv::ImportFile(*opened.database, folder / "newer.pqv", impatient).error;
        // An error other than a cancellation would keep the loop going for ever, so it ends the
        // test here.
        ASSERT_EQ(stopped.IsError(), stopped.IsCancelled()) << stopped.GetMessageExt();
        // Success is accepted from the third round on; an import that reports less often would
        // leave too few places to stop at.
        EXPECT_TRUE(stopped.IsError() || reports > 2);
    }
    EXPECT_FALSE(content() == before);
}

// Large files are read in portions, the next one while the last one goes into the job.
TEST_F(SortaTest, TakesEveryPortionOfALargeFile)
{
    constexpr std::size_t count = 41'000;
    std::string points;
    // The points lie on a grid 200 wide, so no two share a position: number 401 lies at
    // 5700002,6500001. Points in one place might be taken for the same object and spoil the count.
    for (std::size_t i = 0; i < count; ++i)
        points += qv::Format("A,GEPPGD,1,P%i,,\nB,,%i,%i\n", i, 5700000 + i / 200, 6500000 + i % 200);
    // Two reports let the import begin and then stop it. The portions that went in before must be
    // taken back with the rest.
    patient.reportsLeft = 2;
    EXPECT_TRUE(Import(points).error.IsCancelled());
    EXPECT_EQ(database.CountObjects(OBJSEL::All), 0U);
    patient.reportsLeft = 1'000'000;
    EXPECT_EQ(Import(points).value.loaded, count);
    EXPECT_EQ(database.CountObjects(OBJSEL::All), count);
}

TEST_F(SortaTest, KeepsTheNewerVersion)
{
    const std::string head = "A,GEPPGD,1,P1,,\nB,,5700000,6500000,\nC,_identifier=P1\n";
    const auto version = [&](const char* date, const char* number) {
        return head + "C,_modification_date=" + date + "\nC,_number=" + number + "\n";
    };
    // The three versions come one after another into the same job. The one from April is older
    // than the stored one from May and changes nothing; the one from June replaces it.
    for (const auto& [date, number, expected] :
         {std::tuple("2026-05-01", "1", "1"), {"2026-04-01", "2", "1"}, {"2026-06-01", "3", "3"}}) {
        ASSERT_FALSE(Import(version(date, number)).IsError());
        EXPECT_EQ(Only("GEPPGD").ValueOf("_number"), expected);
    }
}

TEST_F(SortaTest, TheNewerVersionOfTheJobGetsNoOutdatedOriginal)
{
    const auto version = [](const char* flags, const char* date) {
        return std::string("A,GEPPGD,1,P,,,") + flags +
               "\nB,,5700000,6500000\nC,_identifier=P\nC,_modification_date=" + date + "\n";
    };
    constexpr const char *changed = "1", *original = "64";
    // With the job's version from March, the changed one from February loses, and its original
    // from January must not be attached to the winner. With equal dates in February the file's
    // version is taken, and the original comes along.
    for (const bool isNewer : {true, false}) {
        CGDatabase::Transaction takenBack(database);
        ASSERT_FALSE(Import(version("", isNewer ? "2026-03-01" : "2026-02-01"), "job.pqv").IsError());
        ASSERT_FALSE(Import(version(changed, "2026-02-01") + version(original, "2026-01-01"), "import.pqv").IsError());
        EXPECT_EQ(database.FindByIdentifier("P", true) == nullptr, isNewer);
    }
}

TEST_F(SortaTest, ANewerVersionBringsItsOwnDrawing)
{
    // The second round replaces the note of the first. One symbol placement at the end shows that
    // the drawing was exchanged and not added to the old one.
    for (const char* date : {"2026-01-01", "2026-02-01"}) {
        ASSERT_FALSE(Import("A,BOTNAZ,4,N,,,\nB,N,5700000,6500000\nC,_identifier=N\nC,_modification_date=" +
                                std::string(date) + "\nV,8,1\nY,NMW500\nM,1,L\nY,NMW500\nO,1,2,3\n",
                            "import.pqv")
                         .IsError());
        const MapObject& note = Only("BOTNAZ");
        EXPECT_EQ(note.ValueOf("_modification_date"), date);
        EXPECT_TRUE(note.flags.Has(ObjectFlag::Changed));
        ASSERT_TRUE(note.Parts().ownPrimitives) << date;
        EXPECT_EQ(note.Parts().symbolPlacements.size(), 1U);
    }
}

TEST_F(SortaTest, AFileWithoutIdentifiersDoublesNothing)
{
    const std::string stone = "A,GEPPGD,1,P,,\nB,,5700000.1,6500000.2,101.5\nC,_number=7\n",
                      fence = "A,BOLOGT,2,F,,\nB,P,5700000.1,6500000.2,,1\nB,,5700010,6500000,,1\n";
    // The second reading finds both objects in the job by what they hold and loads none. The fence
    // names the point by P, a name that is good within the file alone.
    for (const std::size_t loaded : {2U, 0U}) {
        const auto report = Import(stone + fence);
        ASSERT_FALSE(report.IsError());
        EXPECT_EQ(report.value.loaded, loaded);
    }
    EXPECT_EQ(database.CountObjects(OBJSEL::All), 2U);
    // The same place with another number is another point, since without an identifier nothing
    // says that it is a new version of the old one.
    ASSERT_FALSE(Import("A,GEPPGD,1,P,,\nB,,5700000.1,6500000.2,101.5\nC,_number=8\n").IsError());
    EXPECT_EQ(database.CountObjects(OBJSEL::All), 3U);
}

TEST_F(SortaTest, LinesStandOnTheActiveOneOfTwoPoints)
{
    // Both points have the same coordinates, so the position alone cannot decide. The first is
    // removed, and the line must take the second.
    const OBJHANDLE old = AddObject("GEPPGD", {5700000, 6500000}), next = AddObject("GEPPGD", {5700000, 6500000});
    ASSERT_FALSE(database.RemoveObject(old).IsError());
    ASSERT_FALSE(Import("A,BOLOGT,2,F,,\nB,,5700000,6500000,,1\nB,,5700010,6500000,,1\n").IsError());
    EXPECT_EQ(Only("BOLOGT").Parts().visible.front().point, next.Index());
}

TEST_F(SortaTest, LinesFindTheirPointsWhereverTheyStand)
{
    // The second corner names no point, but lies where one is; the third one gets a plain point.
    ASSERT_FALSE(Import("A,GESDZI,3,D,,\nB,P1,5700000,6500000,,1\nB,,5700010.000002,6500000,,4194310\n"
                        "B,,5700010.000002,6500000,,1\nB,,5700010,6500010,,5\n"
                        "A,GEPPGD,1,P1,,\nB,,5700000,6500000,\nA,GEPPGD,1,P2,,\nB,,5700010,6500000,\n")
                     .IsError());
    // The parcel comes before the points it stands on, so they have to be looked up after the
    // reading. The second corner is 0.000002 away from P2 and still takes it. The B record marked
    // 4194310 gives no corner, so index 1 is the record behind it.
    const PartList<VERTSTC> corners = Only("GESDZI").Parts().visible;
    ASSERT_GE(corners.size(), 3U) << patient.log;
    EXPECT_FALSE(database.GetVertexPoint(corners[0])->IsVertexPoint());
    EXPECT_FALSE(database.GetVertexPoint(corners[1])->IsVertexPoint());
    EXPECT_TRUE(database.GetVertexPoint(corners[2])->IsVertexPoint());
    // The marks of an edge came with a record that is no vertex.
    EXPECT_FALSE(corners[0].flags.Has(VertexFlag::FirstEdge));
    // The mark goes to the corner that follows the record, not to the one before.
    EXPECT_TRUE(corners[1].flags.Has(VertexFlag::FirstEdge));
}

TEST_F(SortaTest, LeavesOutOnlyWhatIsWrong)
{
    // The flaws differ: a code that the register lacks, a type that does not fit the code, a point
    // without coordinates, a line of some 70,000 characters. A bad object must not take its
    // neighbour along, nor may the long line end the reading.
    const auto report =
        Import("A,GEPPGD,1,P1,,\nB,,5700000,6500000,\nC,_status=2\nE,P2,Relacja o nazwie zbyt " + std::string(40, 'x') +
               "\n"
               "A,GEPPGD,1,P2,,\nB,,5700001,6500000,\nV,4,1\n"
               "A,NIEMA1,1,P3,,\nB,,5700002,6500000,\n"
               "A,GEPPGD,7,P4,,\nB,,5700003,6500000,\n"
               "A,GEPPGD,1,P5,,\n"
               "A,GEPPGD,1,P6,,\nB,,5700004,6500000,\nC,_number=" +
               std::string(70'000, '1') + "\n");
    ASSERT_FALSE(report.IsError());
    EXPECT_EQ(report.value.found, 6U);
    EXPECT_EQ(report.value.loaded, 1U);
    EXPECT_TRUE(Only("GEPPGD").active);
    for (const char* reason : {"Nieprawidłowe dane obiektu."_pl, "'NIEMA1'", "typ '7'", "Błędne współrzędne"_pl,
                               "Za długi wiersz"_pl, "Za długa nazwa relacji"_pl})
        EXPECT_NE(patient.log.find(reason), std::string::npos) << reason;
    // The log lies beside the imported file and takes its name.
    EXPECT_EQ(report.value.log, folder / "import.log");
}

TEST_F(SortaTest, AnObjectLeftOutTakesItsNewPointsAlong)
{
    // The first corner needs a new plain point before the second one turns out to name nothing.
    // When the parcel is left out, that point has to go as well, which is why the count here
    // includes more than the ordinary objects.
    const auto report = Import("A,GESDZI,3,D,,,\nB,,5700000,6500000,,1\nB,NOWHERE,5700010,6500000,,1\n", "import.pqv");
    ASSERT_FALSE(report.IsError());
    EXPECT_NE(patient.log.find("NOWHERE"), std::string::npos) << patient.log;
    EXPECT_EQ(database.CountObjects(OBJSEL::All, true), 0U);
}

TEST_F(SortaTest, AnotherKindOfObjectReplacesTheStoredOneOnlyWhenItIsTaken)
{
    const auto version = [](const char* head, const char* date) {
        return std::string(head) + "C,_identifier=X\nC,_modification_date=" + date + "\n";
    };
    ASSERT_FALSE(
        Import(version("A,BOLOGT,2,X,,\nB,,5700000,6500000,,1\nB,,5700010,6500000,,1\n", "2026-01-01")).IsError());
    // The date is newer, but the point cannot be stored. The line with the same identifier must
    // not have been removed for its sake.
    ASSERT_FALSE(Import(version("A,GEPPGD,1,X,,\nB,,10,20,\n", "2026-02-01")).IsError()); // outside the system
    EXPECT_EQ(Only("BOLOGT").ValueOf("_identifier"), "X");
    ASSERT_FALSE(Import(version("A,GEPPGD,1,X,,\nB,,5700000,6500000,\n", "2026-02-01")).IsError());
    EXPECT_EQ(Only("GEPPGD").ValueOf("_identifier"), "X");
    // The plain corners of the vanished line are not in this count; the point has taken the place
    // of the line.
    EXPECT_EQ(database.CountObjects(OBJSEL::All), 1U);
}

TEST_F(SortaTest, RelationsReachObjectsThatTheJobHasAlready)
{
    const std::string point =
        "A,GEPPGD,1,P,,,\nB,,5700000,6500000,\nC,_identifier=P\nC,_modification_date=2026-01-01\n";
    ASSERT_FALSE(Import(point, "import.pqv").IsError());
    // With the change flags gone the point looks as if it had just come from the centre, and a
    // flag seen later must come from the second import.
    database.SetAllObjectsFlags(AnyChange, {});
    ASSERT_FALSE(Import(point + "A,GOIDOK,5,D,,,\nE,P,Dokumenty obiektów,1\n"_pl, "import.pqv").IsError());
    const MapObject& stone = Only("GEPPGD");
    ASSERT_EQ(stone.Parts().relations.size(), 1U) << patient.log;
    // The E record stands at the document, with a 1 behind the name; the point gets its own side
    // of the same relation.
    EXPECT_FALSE(stone.Parts().relations.front().otherIsFirst);
    // The centre must hear of it, though the point itself stayed as it was.
    EXPECT_TRUE(stone.flags.Has(ObjectFlag::RelationChanged));
    // The point has the same date in both files, so its data stay and no original version is made.
    // The relation alone has changed.
    EXPECT_FALSE(stone.original);
}

TEST_F(SortaTest, RelationsThatComeBackWithANewerVersionAreNoChange)
{
    const std::string point =
        "A,GEPPGD,1,P,,,\nB,,5700000,6500000,\nC,_identifier=P\nC,_modification_date=2026-01-01\n";
    const auto document = [](const char* date) {
        return "A,GOIDOK,5,D,,,\nC,_identifier=D\nC,_modification_date="_pl + std::string(date) +
               "\nE,P,Dokumenty obiektów,1\n"_pl;
    };
    ASSERT_FALSE(Import(point + document("2026-01-01"), "import.pqv").IsError());
    database.SetAllObjectsFlags(AnyChange, {});
    // The document is replaced by a newer version, and its relation goes and comes back in one
    // import. The point has the same partner before and after and must carry no flag.
    ASSERT_FALSE(Import(point + document("2026-02-01"), "import.pqv").IsError());
    ASSERT_EQ(Only("GEPPGD").Parts().relations.size(), 1U) << patient.log;
    EXPECT_FALSE(Only("GEPPGD").flags.HasAny(AnyChange));
}

TEST_F(SortaTest, ANumberThatTheCentreHidesStaysInTheJob)
{
    const auto parcel = [](const char* date, const char* landRegister) {
        return std::string("A,GESDZI,3,D,,\nB,,5700000,6500000,,\nB,,5700010,6500000,,\nB,,5700010,6500010,,\n"
                           "B,,5700000,6500000,,\nC,_identifier=D\nC,_modification_date=") +
               date + "\nC,NKW=" + landRegister + "\n";
    };
    ASSERT_FALSE(Import(parcel("2026-01-01", "WZ1W/00012345/6")).IsError());
    // A field of asterisks says that a number exists but is not shown. The stored one must
    // survive, while the rest of the newer version is taken.
    ASSERT_FALSE(Import(parcel("2026-02-01", "*****")).IsError());
    EXPECT_EQ(Only("GESDZI").ValueOf("NKW"), "WZ1W/00012345/6");
    EXPECT_EQ(Only("GESDZI").ValueOf("_modification_date"), "2026-02-01");
}

// Cut anywhere, a file still has whole objects.
TEST_F(SortaTest, HalfAFileIsNoSuccess)
{
    FillJob();
    Save(database, "job.stq");
    const std::string whole = Content(folder / "job.stq");
    CGDatabase empty(*codes);
    empty.SetJob(database.GetJob());
    std::string edited = whole;
    edited.replace(edited.find("17/4"), 4, "17/5");
    // The edited text has the right length but no longer fits its sum, which a plain file may have
    // after editing by hand; no warning comes of it. In the half file the end is missing
    // altogether, and that is what the closing message must tell, although the import itself
    // succeeds.
    for (const auto& [text, isWhole] :
         {std::pair(whole, true), {edited, true}, {whole.substr(0, whole.size() / 2), false}}) {
        ASSERT_FALSE(qv::WriteWholeFile(folder / "cut.stq", text).IsError());
        ASSERT_FALSE(qv::ImportFile(empty, folder / "cut.stq", patient).error.IsError());
        EXPECT_EQ(patient.closing.GetMessage().find("suma kontrolna") == std::string::npos, isWhole)
            << patient.closing.GetMessage();
        EXPECT_EQ(patient.closing.IsWarning(), !isWhole);
    }
}

TEST_F(SortaTest, AFileOfCommentsIsAnEmptyJob)
{
    ASSERT_FALSE(qv::WriteWholeFile(folder / "notes.stq", "; Nic\n\n").IsError());
    const qv::OpenedJob job = Open("notes.stq");
    EXPECT_TRUE(job.complete);
    EXPECT_FALSE(job.error.IsError()) << job.error.GetMessageExt();
}

TEST_F(SortaTest, TheClosingMessageTellsWhyObjectsAreMissing)
{
    std::string objects = "A,GEPPGD,1,G,,,\nB,,5700000,6500000\n";
    // The three points lie at X 10, 11 and 12, far outside the system. They share one reason, so
    // the message gives it once, with the count in front.
    for (int i = 0; i < 3; ++i)
        objects += "A,GEPPGD,1,P" + std::to_string(i) + ",,,\nB,,1" + std::to_string(i) + ",20\n";
    EXPECT_EQ(Import(objects).value.loaded, 1U);
    const std::string& message = patient.closing.GetMessage();
    EXPECT_TRUE(patient.closing.IsWarning());
    EXPECT_EQ(message.find("Gotowe"), std::string::npos);
    EXPECT_NE(message.find("3 – położone poza"_pl), std::string::npos) << message;
}

TEST_F(SortaTest, TheRegisterFollowsItsJobToAnotherFolder)
{
    const std::filesystem::path here = folder / "here", there = folder / "there";
    std::filesystem::create_directories(here);
    std::filesystem::create_directories(there);
    // The job moves from here to there. The two places differ, so the register has to be taken
    // along whenever it lies beside the job.
    const auto keep = [&](qv::OperationHost& answers) {
        return qv::SaveJobFile(database, there / "job.pqf",
                               {.codeRegister = codes.get(), .currentFile = here / "job.pqf"}, answers);
    };
    EXPECT_FALSE(keep(host).IsError());
    EXPECT_FALSE(std::filesystem::exists(there / "QvOrvex.ini")); // it does not lie beside the job
    std::ofstream(there / "QvOrvex.ini") << "another one";
    EXPECT_TRUE(keep(host).IsCancelled()); // the job would be opened with that one
    std::filesystem::remove(there / "QvOrvex.ini");
    // From now on the register lies beside the job, and the cases below are about copying it.
    ASSERT_FALSE(codes->CopyRegisterFiles(here, true).IsError());
    // This job would find a register beside it after the copy and be opened with that one, so the
    // user has to agree first.
    std::ofstream(there / "other.pqf") << "a job on an installed code set";
    EXPECT_TRUE(keep(host).IsCancelled());
    EXPECT_FALSE(std::filesystem::exists(there / "QvOrvex.ini"));
    std::ofstream(there / "QvOrvex.ini") << "another one";
    EXPECT_TRUE(keep(host).IsCancelled());
    EXPECT_EQ(Content(there / "QvOrvex.ini"), "another one");
    // A job that cannot be saved takes nothing along.
    std::filesystem::remove(there / "job.pqf");
    // A folder with something in it cannot be replaced by a file, which makes the saving fail even
    // after the user has agreed to the copy.
    std::filesystem::create_directories(there / "job.pqf/occupied");
    EXPECT_TRUE(keep(patient).IsError());
    EXPECT_EQ(Content(there / "QvOrvex.ini"), "another one");
    std::filesystem::remove_all(there / "job.pqf");
    EXPECT_FALSE(keep(patient).IsError());
    // The copy has been made, and the open job now uses the register in its new folder, not the
    // one it left.
    EXPECT_EQ(codes->GetRegisterFile(), there / "QvOrvex.ini");
}

TEST_F(SortaTest, NobodyIsAskedAboutTheSameRegisterInAnotherFolder)
{
    const std::filesystem::path here = folder / "here", there = folder / "there";
    for (const auto& place : {here, there})
        std::filesystem::create_directories(place);
    // The register in the target folder has the same content, so a copy changes nothing for the
    // other job there. The ordinary host would turn a question into a cancellation.
    ASSERT_FALSE(codes->CopyRegisterFiles(there, false).IsError());
    std::ofstream(there / "other.pqf") << "a job on this code set";
    // The order matters: the copy made in the second round puts the register beside the job and is
    // not undone.
    for (const bool liesBesideTheJob : {false, true}) {
        if (liesBesideTheJob) {
            ASSERT_FALSE(codes->CopyRegisterFiles(here, true).IsError());
        }
        const CQvError error = qv::SaveJobFile(database, there / "job.pqf",
                                               {.codeRegister = codes.get(), .currentFile = here / "job.pqf"}, host);
        EXPECT_FALSE(error.IsError()) << liesBesideTheJob;
    }
}

TEST_F(SortaTest, RefusesForeignFiles)
{
    const std::string good = "[OPCJE]\nWersjaFormatu=1.00\nSystem=PLANORIS V\nUkład=2000_18\n[OBIEKTY]\n"_pl;
    const auto import = [this](const std::string& text) {
        EXPECT_FALSE(qv::WriteWholeFile(folder / "job.stq", text).IsError());
        return qv::ImportFile(database, folder / "job.stq", host).error;
    };
    // A head without objects and without a checksum is accepted, so the failures below come from
    // the one thing that each pair changes.
    EXPECT_FALSE(import(good).IsError());
    EXPECT_FALSE(import("; nothing\n\n").IsError());
    // The first occurrence of the text is replaced, so each of them must be present in the good
    // head. The last pair puts a scale of 123 in front of the system instead of changing a value.
    for (const auto& [from, to] : {std::pair("1.00", "2.00"),
                                   {"PLANORIS V", "INNY"},
                                   {"2000_18", "2000_21"},
                                   {"[OPCJE]", "[INNE]"},
                                   {"[OBIEKTY]", "[INNE]"},
                                   {"System", "Skala=123\nSystem"}}) {
        std::string changed = good;
        changed.replace(changed.find(from), std::string_view(from).size(), to);
        EXPECT_EQ(import(changed).GetCode(), 125) << to;
    }
}

TEST_F(SortaTest, TextsStayOnTheirLine)
{
    // The number holds line breaks followed by what looks like an object of its own. If they
    // reached the file as they are, the reader would find a second point.
    AddObject("GEPPGD", {5700000, 6500000}, {{"_number", "1\nA,GEPPGD,1,FORGED,,\r\nB,,5700001,6500000"}});
    Save(database, "job.stq");
    const qv::OpenedJob job = Open("job.stq");
    ASSERT_TRUE(job.complete);
    EXPECT_EQ(job.database->CountObjects(OBJSEL::All), 1U);
}

TEST_F(SortaTest, LongValuesStayWhole)
{
    const std::string longest(4000, 'x');
    MapObject parcel = Shape("GESDZI", {AddCorner(5700000, 6500000), AddCorner(5700050, 6500000)});
    Value(parcel, "KRG.d", longest);
    database.AddObject(parcel);
    // The patient host takes the warning in its log and lets the saving go on; the value is then
    // read back in full.
    ASSERT_FALSE(qv::SaveJobFile(database, folder / "job.stq", {}, patient).IsError());
    EXPECT_NE(patient.log.find("starsze programy obetną wiersz"_pl), std::string::npos); // but not this one
    const qv::OpenedJob job = Open("job.stq");
    ASSERT_TRUE(job.complete);
    job.database->ForEachObject(OBJSEL::Areas,
                                [&](const MapObject& read) { EXPECT_EQ(read.ValueOf("KRG.d"), longest); });
}

TEST_F(SortaTest, RefusesWhatItsRecordsCannotHold)
{
    const auto path = folder / "job.pqv";
    ASSERT_FALSE(qv::WriteWholeFile(path, "good").IsError());
    // Spoils one thing in an otherwise good drawing and tries to save it. A refusal counts if the
    // message names the object and the older file is untouched; the note itself is taken back with
    // the transaction.
    const auto refuses = [&](const auto& spoil) {
        CGDatabase::Transaction takenBack(database);
        MapObject note(*codes->GetCodeByName("BOTNAZ"), {5700010, 6500010});
        auto own = std::make_shared<CPrimObjContainer>(EveryPrimitive());
        spoil(*own);
        note.EditParts().ownPrimitives = own;
        EXPECT_TRUE(database.AddObject(note));
        const CQvError error = qv::SaveJobFile(database, path, {}, host);
        return error.GetMessage().find("'BOTNAZ'") != std::string::npos && Content(path) == "good";
    };
    // The layer stands without quotes in the M record, so its comma would begin the next field and
    // shift the rest.
    EXPECT_TRUE(refuses([this](CPrimObjContainer& own) { own.points.front().layer = Text("Mury, płoty"_pl); }));
    // 32,768 is one more than a signed number of 16 bits can hold.
    EXPECT_TRUE(refuses([](CPrimObjContainer& own) { own.points.resize(32'768, own.points.front()); }));
    // The same drawing unspoiled must be saved, so the refusals above were not due to something
    // else in it. This has to come last, because the file no longer says "good" afterwards.
    EXPECT_FALSE(refuses([](CPrimObjContainer&) {}));
}

TEST_F(SortaTest, ASelectionNamesTheRestOfTheJob)
{
    const std::vector chosen{AddParcel()};
    qv::SaveOptions options;
    options.selection = chosen;
    const std::string alone = Save(database, "part.stq", options);
    options.withVertexPoints = true;
    const std::string withPoints = Save(database, "part.stq", options);
    const auto count = [](const std::string& text, std::string_view what) {
        std::size_t found = 0;
        for (std::size_t at = text.find(what); at != text.npos; at = text.find(what, at + 1))
            ++found;
        return found;
    };
    // Alone, the parcel is the one object in the file; with its points the stone joins it. The
    // plain corners get no record A of their own.
    EXPECT_EQ(count(alone, "\nA,"), 1U);
    EXPECT_EQ(count(withPoints, "\nA,"), 2U);
    const std::string rest = alone.substr(alone.find("[IDENTYFIKATORY_OB]\n"));
    EXPECT_EQ(count(rest, "\n"), 6U); // two objects, and what ends the file
    // The second saving replaced the first file, so what is opened here is the one with the
    // points.
    EXPECT_EQ(Open("part.stq").database->CountObjects(OBJSEL::All), 2U);
}

TEST_F(SortaTest, ListsPoints)
{
    AddParcel();
    // One point is inactive and the other has no position; neither may appear in the list. The
    // tabs around the numbers keep 98 and 99 from being found inside a coordinate.
    MapObject removed(*codes->GetCodeByName("GEPPGD"), {5700001, 6500001}), nowhere(*codes->GetCodeByName("GEPPGD"));
    removed.active = false;
    Set(removed, "_number", "98");
    Set(nowhere, "_number", "99");
    ASSERT_TRUE(database.AddObject(std::move(removed)));
    ASSERT_TRUE(database.AddObject(std::move(nowhere)));
    const std::string all = Save(database, "points.txt");
    EXPECT_EQ(all.find("\t98\t"), std::string::npos) << all;
    EXPECT_EQ(all.find("\t99\t"), std::string::npos) << all;
    EXPECT_NE(all.find("\nKod\tNazwa\tX\tY\tH\nGEPPGD\t12\t5700000.12\t6500000.34\t101.5\n"), std::string::npos) << all;
    EXPECT_NE(all.find("Układ współrzędnych: 2000_18\n"_pl), std::string::npos);
    qv::SaveOptions options;
    options.fullPrecision = false;
    // Without code and name the header shrinks to X, Y and H, and the rows must lose the same
    // columns.
    options.pointColumns = {false, false};
    EXPECT_NE(Save(database, "points.txt", options).find("\nX\tY\tH\n5700000.12\t"), std::string::npos);

    const std::vector chosen = {database.AddObject(MapObject(*codes->GetCodeByName("GEPPGD"), {5700007, 6500007}))};
    options.selection = chosen;
    // The chosen point follows the header directly. Were the selection ignored, the stone at
    // 5700000.12 would stand there.
    EXPECT_NE(Save(database, "points.txt", options).find("\nX\tY\tH\n5700007\t"), std::string::npos);
}

TEST_F(SortaTest, CoordinatesHaveTheDecimalsThatWereAskedFor)
{
    database.AddObject(MapObject(*codes->GetCodeByName("GEPPGD"), {5700002.123456, 6500002}));
    qv::SaveOptions options;
    // With full precision the setting of two decimals has no effect and six are written; otherwise
    // it decides. The comma in the searched text marks the end of the number, so "5700002.12,"
    // does not match 5700002.123.
    for (const auto& [fullPrecision, shownDecimals, written] : {std::tuple(true, 2, "5700002.123456,"),
                                                                {false, 3, "5700002.123,"},
                                                                {false, 2, "5700002.12,"},
                                                                {false, 1, "5700002.1,"}}) {
        options.fullPrecision = fullPrecision;
        database.SetSettings({.coordinateDecimals = shownDecimals});
        EXPECT_NE(Save(database, "digits.stq", options).find(written), std::string::npos) << written;
    }
}

TEST_F(SortaTest, TheLogReplacesOnlyLogs)
{
    // A file of that name which is no log belongs to the user. The log moves on to import_2.log,
    // and the second import replaces that one, as it is a log, instead of going on to a third
    // name.
    std::ofstream(folder / "import.log") << "My own notes\n";
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(Import("A,NIEMA1,1,P3,,\n").value.log, folder / "import_2.log");
    EXPECT_EQ(Content(folder / "import.log"), "My own notes\n");
}

TEST_F(SortaTest, ACableOfTheMainNetworkEndsAtDevices)
{
    const std::string poles = "A,GUPESL,1,P1,,\nB,,5700000,6500000,\nA,GUPESL,1,P2,,\nB,,5700010,6500000,\n";
    const auto cable = [](const char* function, const char* end) {
        return "A,GULENN,2,K,,\nB,P1,5700000,6500000,,1\nB,,5700005,6500001,,1\nB," + std::string(end) +
               ",,1\nC,FNP=" + function + "\n";
    };
    // With function r the cable must end at a device: at P2 it is taken, at a plain point it is
    // left out. With p the plain end is enough. The corner in the middle is a plain point each
    // time and does not matter.
    for (const auto& [function, end, count] :
         {std::tuple("r", "P2,5700010,6500000", 1U), {"r", ",5700020,6500000", 0U}, {"p", ",5700020,6500000", 1U}}) {
        CGDatabase::Transaction takenBack(database);
        // The transaction takes back the objects but not the log, which would still hold the
        // messages of the round before.
        patient.log.clear();
        ASSERT_FALSE(Import(poles + cable(function, end)).IsError());
        EXPECT_EQ(database.CountObjects(OBJSEL::Lines), count) << function << end << patient.log;
        EXPECT_EQ(patient.log.find("punktu oparcia") == std::string::npos, count == 1) << patient.log;
    }
}
