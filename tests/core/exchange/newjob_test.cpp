// A job takes the new objects of a file all at once. What comes out must be what storing them one after another gives.
#include "core/exchange/importsession.h"
#include "core/exchange/sorta/objectreader.h"
#include "jobfixture.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/format.h"

#include <array>
#include <random>
#include <regex>

namespace {

// Objects that share points, or miss them, that stand in the file twice, and that are related in both directions.
class RandomFile
{
public:
    // The same seed and kind give the same file again, so a failing case can be repeated from the
    // seed that the test prints.
    RandomFile(unsigned seed, qv::SortaKind kind) : random_(seed), isExport_(kind == qv::SortaKind::Pqv) {}

    // Makes one to sixty objects, as Below(60) gives 0 to 59 and the loop runs down through 0.
    std::string Make()
    {
        std::string text;
        for (int i = Below(60); i >= 0; --i) {
            // Of the ten numbers, 0 to 3 make a point, 4 to 8 a line or an area and 9 a GOIDOK.
            // The head must be written before Values() runs, as it sets the name_ that becomes the
            // identifier.
            const int sort = Below(10);
            text += sort < 4 ? Point() : sort < 9 ? LineOrArea() : Head("GOIDOK", 5);
            text += Values() + Relations();
        }
        return text;
    }

private:
    template <typename... Texts>
    const char* OneOf(Texts... texts)
    {
        // A text that is given twice comes twice as often: OneOf("", "", ".000003", ".00001") adds
        // nothing in two cases of four.
        return std::array{texts...}[static_cast<std::size_t>(Below(sizeof...(texts)))];
    }
    int Below(int limit) { return static_cast<int>(random_() % static_cast<unsigned>(limit)); }
    // Most kinds of objects have names of their own: with an object of another kind under its name, no file is read.
    std::string Name(const char* kind) { return qv::Format("%s%i", Below(200) == 0 ? "P" : kind, Below(12)); }
    // Drawn without a look at what the file holds, so a relation may lead to an object that comes
    // later, stands there twice, is missing or is the very one it starts from.
    std::string AnyName() { return Name(OneOf("P", "L", "S", "D")); }

    // The type counts from 1 and picks the letter: 2 gives "L", so a line is called L7, say. With
    // twelve numbers to a letter and up to sixty objects, names repeat often.
    std::string Head(const char* code, int type)
    {
        name_ = Name(std::array{"P", "L", "S", "", "D"}[static_cast<std::size_t>(type - 1)]);
        // Below(7) is not drawn where the file is no export. From the first head on, one seed
        // therefore gives the two kinds different files, not just different flags.
        const int flags = isExport_ ? std::array{0, 0, 0, 1, 8, 32, 64}[static_cast<std::size_t>(Below(7))] : 0;
        return qv::Format("A,%s,%i,%s,,,%i\n", code, type, name_, flags);
    }

    // Few places, some of them a hair's breadth apart.
    std::string Place()
    {
        // Four values each way make sixteen places. The addition goes to the first coordinate
        // alone, so 5700010.000003,6500020 may come up beside 5700010,6500020.
        return qv::Format("%i%s,%i", 5700000 + Below(4) * 10, OneOf("", "", ".000003", ".00001"),
                          6500000 + Below(4) * 10);
    }
    std::string Height() { return OneOf("", "", "", "101.5", "102"); }

    std::string Point()
    {
        const char* code = OneOf("GEPPGD", "GEPPGD", "GEPPGO", "GEPNAR", "USPPRE", "GUPKST", "PKTZAL", "NIEMA1");
        return Head(code, 1) + "B,," + Place() + "," + Height() + "\n";
    }

    std::string LineOrArea()
    {
        const bool isArea = Below(2) == 0;
        std::string text = isArea ? Head(OneOf("GESDZI", "GESDZI", "GESBUD", "GESWER"), 3)
                                  : Head(OneOf("GULWOP", "GULEWN", "BOLJEZ", "GELULI"), 2);
        const std::string first = Place();
        for (int i = Below(9); i >= 0; --i)
            text += "B," + (Below(6) == 0 ? Name("P") : std::string()) + "," + (i == 0 && isArea ? first : Place()) +
                    "," + Height() + "," + std::to_string(Bits()) + "\n";
        if (Below(10) == 0)
            text += "C,FNP=g\n";
        return text;
    }
    int Bits()
    {
        // The repeated 1 comes in four cases of eleven. In an export about one value in eight also
        // gets 0x10000, which turns 0x21 into 0x10021.
        const int bits =
            std::array{1, 1, 1, 1, 0, 0x21, 0x3, 0x5, 0x9, 0x200001, 0x100001}[static_cast<std::size_t>(Below(11))];
        return isExport_ && Below(8) == 0 ? bits | 0x10000 : bits;
    }

    std::string Values()
    {
        std::string text;
        // About one object in five goes without, and Known() hides the identifier that the program
        // then makes. Otherwise objects of the same name share their identifier too.
        if (Below(5) > 0)
            text += "C,_identifier=" + name_ + "\n";
        // The day is 1 to 9, so the zero before it keeps two digits. The year must stay below
        // 2021, or Known() would take the date for one made now and hide it.
        if (Below(2) == 0)
            text += qv::Format("C,_modification_date=2020-01-0%i 12:00:00\n", 1 + Below(9));
        if (Below(2) == 0)
            text += qv::Format("C,_number=%i\n", Below(5));
        return text + (Below(8) == 0 ? "C,_status=0\n" : "") + (Below(8) == 0 ? "C,NRI=1\nC,_nowhere=1\n" : "");
    }

    std::string Relations()
    {
        std::string text;
        for (int i = Below(5); i > 0; --i)
            text += "E," + AnyName() + "," +
                    OneOf("Dokumenty obiektów"_pl, "Budynki na działkach"_pl, "Adresy budynków"_pl,
                          "Urządzenia na przewodach"_pl, "Nieznana") +
                    OneOf("", "", ",1", ",2") + "\n";
        return text;
    }

    std::mt19937 random_;
    bool isExport_;
    std::string name_;
};

// The program gives these itself, each time anew.
std::string_view Known(const ATTRVALSTC& entry)
{
    const std::string_view value = entry.value.View();
    // Identifiers from RandomFile have two or three characters, such as P7 or D11, so 32 mean one
    // that was made here. Dates compare as text: "2020-01-09 12:00:00" comes before "2021" and is
    // shown.
    const bool isMadeNow = (entry.field->name == "_identifier" && value.size() == 32) ||
                           (entry.field->name.ends_with("_date") && value > "2021");
    return isMadeNow ? "(new)" : value;
}

std::string Described(const std::vector<OBJRELSTC>& relations)
{
    std::string text;
    for (const OBJRELSTC& entry : relations)
        text += qv::Format(" %s>%u%s", entry.relation->name, entry.other.Value(), entry.otherIsFirst ? "!" : "");
    return text;
}

std::string Described(const CGDatabase& database, const MapObject& object)
{
    const PartsView parts = object.Parts();
    // Fifteen digits tell 5700010.000003 from 5700010, which takes thirteen. The handle is written
    // as well, so an object that lands in another slot of its table counts as a difference.
    std::string text =
        qv::Format("%u %s orig. %u flags %x active %i at %.15lg %.15lg", object.handle.Value(), object.code->name,
                   object.original.Value(), object.flags.ToBits(), object.active, object.position.x, object.position.y);
    // Vertices are shown by the index of their point and not by coordinates, so it matters which
    // points are shared, not just where they lie.
    for (const PartList<VERTSTC> list : {parts.visible, parts.primary}) {
        text += "\n  on";
        for (const VERTSTC& vertex : list)
            text += qv::Format(" %u/%x", vertex.point, vertex.flags.ToBits());
    }
    for (const ATTRVALSTC& entry : parts.attributes)
        text += qv::Format("\n  %s.%u=%s (%s)", entry.field->name, entry.occurrence, Known(entry),
                           entry.description.View());
    text += "\n  tied" + Described(parts.relations);
    return text + "\n  known" + Described(database.GetKnownRelations(object)) + "\n";
}

std::string Described(const CGDatabase& database)
{
    std::string text;
    for (const ObjectKind kind : {ObjectKind::Info, ObjectKind::Point, ObjectKind::Line, ObjectKind::Area})
        for (std::size_t i = 0; i < database.TableSize(kind); ++i)
            text += Described(database, *database.GetObjectByHandle(OBJHANDLE(kind, static_cast<std::uint32_t>(i))));
    return text + qv::Format("%i changed\n", database.CountChangedObjects());
}

qv::ExchangeFormat FormatOf(qv::SortaKind kind)
{
    return kind == qv::SortaKind::Pqv ? qv::PqvFormat : qv::StqFormat;
}

class NewJobTest : public JobTest
{
protected:
    // What is in the job then, and what the user was told.
    std::string Read(const std::string& text, qv::SortaKind kind, bool takesAllAtOnce)
    {
        CGDatabase job(*codes);
        job.SetJob(database.GetJob());
        return Read(text, kind, takesAllAtOnce, job);
    }

    std::string Read(const std::string& text, qv::SortaKind kind, bool takesAllAtOnce, CGDatabase& job)
    {
        return Read(text, kind, {.road = qv::ImportRoad::NewJob, .format = FormatOf(kind)}, takesAllAtOnce, job);
    }

    // Into an open job, whose objects came from another file. Also gives what the windows hear.
    std::string Import(const std::string& text, qv::SortaKind kind, const std::string& before, bool takesAllAtOnce,
                       int reports = 1'000'000)
    {
        const bool isExport = kind == qv::SortaKind::Pqv;
        // An odd length of the text sends an export down the colleague's road, an even one down
        // the plain road. The two readings to be compared have the same text and so take the same
        // road.
        const qv::ImportPolicy policy{.road = isExport && text.size() % 2 ? qv::ImportRoad::Colleague
                                                                          : qv::ImportRoad::Plain,
                                      .format = FormatOf(kind),
                                      .addMode = {!isExport, true},
                                      .checksRights = true};
        CGDatabase job(*codes);
        job.SetJob(database.GetJob());
        Read(before, kind, true, job);
        const std::string jobBefore = Described(job);
        std::string heard;
        // Added after the earlier file was read, so that heard holds the notices of this import
        // alone.
        job.AddListener([&heard](const ChangeNotice& notice) {
            heard += qv::Format("heard of %i, %i, %i, %i\n", notice.added.size(), notice.changed.size(),
                                notice.removed.size(), notice.everything);
        });
        std::string told;
        for (const bool isKept : {false, true}) {
            // The first round is thrown away and the second is kept, so the job must also take the
            // file properly after a rollback. The optional lets the transaction end before the job
            // is described.
            std::optional<CGDatabase::Transaction> transaction(std::in_place, job);
            told = Read(text, kind, policy, takesAllAtOnce, job, reports);
            // A stopped reading is not committed in the second round either. After the reset the
            // job must read as before and heard must be empty: it is joined to the job's text, so
            // a single notice makes the two differ.
            if (isKept && !told.starts_with("Przerwanie"))
                transaction->Commit();
            else if (transaction.reset(); Described(job) + heard != jobBefore)
                ADD_FAILURE() << "the job is not as it was";
        }
        return told.starts_with("Przerwanie") ? "stopped" : told + heard;
    }

    std::string Read(const std::string& text, qv::SortaKind kind, const qv::ImportPolicy& policy, bool takesAllAtOnce,
                     CGDatabase& job, int reports = 1'000'000)
    {
        ImpatientHost patient(reports);
        qv::ReadingLog log;
        std::string told;
        {
            // Session and reader end with this block, before the job is described. A return from
            // inside it gives just the message and the log, so failed readings are compared by
            // what the user was told.
            qv::ImportSession session(job, policy, patient, log);
            const qv::FieldNamesOfCodes names(*codes);
            qv::SortaObjectReader reader(job, names, kind, {job.GetScaleName(), job.GetScaleName()});
            std::vector<qv::ObjectLines> objects = qv::SplitObjects(text, 1);
            // Points go ahead of the lines and areas whose vertices may name them. The order
            // within both groups stays, which matters for duplicates: L1, P2, L3, P4 becomes P2,
            // P4, L1, L3.
            std::ranges::stable_partition(objects, &qv::ObjectLines::isPointLike);
            for (const qv::ObjectLines& lines : objects) {
                CQvError error = session.Store(reader.Read(lines));
                // This is the whole difference between the two ways. Without the call, objects
                // wait in the session until Store() or Finish() takes them together.
                if (!error.IsError() && !takesAllAtOnce)
                    error = session.TakeWaiting();
                if (error.IsError())
                    return error.GetMessage() + log.Text();
            }
            const qv::Result<qv::ImportOutcome> outcome = session.Finish(objects.size());
            if (outcome.IsError())
                return outcome.error.GetMessage() + log.Text();
            ++jobs;
            const qv::ReadingReport& report = outcome.value.report;
            told = qv::Format("%i loaded, %i there, %i", report.loaded, report.alreadyThere, outcome.value.isComplete);
            for (const auto& reason : report.refusals)
                told += qv::Format("\n%s %i", reason.first, reason.second);
        }
        static const std::regex identifier("[0-9A-F]{32}"); // made now, each time anew
        return Described(job) + told + std::regex_replace(log.Text(), identifier, "(new)") + patient.log;
    }

    std::string Opened(const std::string& text)
    {
        // A later call overwrites the file of the one before. The checks are EXPECT, as ASSERT
        // cannot stand in a function that returns a value.
        const std::filesystem::path path = folder / "opened.wsd";
        EXPECT_FALSE(qv::WriteWholeFile(path, text).IsError());
        const qv::OpenedJob opened = Open(path);
        EXPECT_TRUE(opened.database) << opened.error.GetMessage();
        return opened.database ? Described(*opened.database) : std::string();
    }

    int jobs = 0;
};

} // namespace

TEST_F(NewJobTest, TakesAllAtOnceWhatItWouldTakeOneByOne)
{
    for (unsigned seed = 0; seed < 60; ++seed)
        for (const qv::SortaKind kind : {qv::SortaKind::Stq, qv::SortaKind::Pqv}) {
            const std::string text = RandomFile(seed, kind).Make();
            ASSERT_EQ(Read(text, kind, true), Read(text, kind, false)) << seed << "\n" << text;
        }
    // Sixty seeds, two kinds and two ways make 240 readings. Over 150 must get to the end, or the
    // test would largely compare one error with the same error.
    EXPECT_GT(jobs, 150);
}

TEST_F(NewJobTest, AnOpenJobTakesAllAtOnceToo)
{
    int withDuplicates = 0, alreadyThere = 0, stops = 0;
    for (unsigned seed = 0; seed < 40; ++seed)
        for (const qv::SortaKind kind : {qv::SortaKind::Stq, qv::SortaKind::Pqv}) {
            std::string text = RandomFile(seed, kind).Make();
            // Seeds that divide by four start from an empty job. A seed moved by 100 gives other
            // objects, but out of the same few names and places, so the two files meet.
            const std::string before = seed % 4 ? RandomFile(seed + 100, kind).Make() : std::string();
            // The file then holds its own objects twice, and after them those that the job was
            // filled with.
            if (seed % 3 == 0)
                text += text + before;
            const std::string oneByOne = Import(text, kind, before, false);
            withDuplicates += oneByOne.find("powielony") != oneByOne.npos;
            // The blank before the 0 is needed: "3 loaded, 10 there" contains "0 there" but not "
            // 0 there", and so it counts.
            alreadyThere += oneByOne.find(" 0 there") == oneByOne.npos;
            ASSERT_EQ(Import(text, kind, before, true), oneByOne) << seed << "\n" << text;
            // The user stops it at some time.
            for (const int reports : {1, 2, 5, 10})
                stops += Import(text, kind, before, true, reports) == "stopped";
        }
    EXPECT_GT(jobs, 200);
    EXPECT_GT(withDuplicates, 10);
    EXPECT_GT(alreadyThere, 40);
    // Eighty files with four limits are 320 tries, and over 100 of them must be cut short.
    // Import() checks after a stop that the job is as it was.
    EXPECT_GT(stops, 100);
}

// From a vertex on that has a number in place of coordinates, the objects of such a file go one by one.
TEST_F(NewJobTest, ABatchFileMayGoBothWays)
{
    // The codes that RandomFile uses, but for NIEMA1.
    PutSmallRegister({"GEPPGD", "GEPPGO", "GEPNAR", "USPPRE", "GUPKST", "PKTZAL", "GESDZI", "GESBUD", "GESWER",
                      "GULWOP", "GULEWN", "BOLJEZ", "GELULI", "GOIDOK"});
    int files = 0;
    for (unsigned seed = 0; seed < 40; ++seed) {
        CGDatabase job(*codes);
        job.SetJob(database.GetJob());
        Read(RandomFile(seed, qv::SortaKind::Stq).Make(), qv::SortaKind::Stq, true, job);
        const std::filesystem::path path = folder / "job.wsd";
        ASSERT_FALSE(qv::SaveJobFile(job, path, {}, host).IsError());
        std::string text;
        ASSERT_FALSE(qv::ReadWholeFile(path, text).IsError());
        const std::size_t parcel = text.find("\nGESDZI");
        if (parcel == std::string::npos)
            continue;
        ++files;
        // Seven characters on, past the line break and the six letters of the code, stands the
        // separator that the file itself uses.
        const std::string separator(1, text[parcel + 7]);
        const std::string refused = "\nGESDZI\nGEPPGD" + separator + "nowhere";
        // The refused parcel leaves nothing in the job, so just the way of reading changes: what
        // stands before it goes together, what follows goes one by one. The handles must match
        // too, as they are part of the description.
        EXPECT_EQ(Opened(text), Opened(text.substr(0, parcel) + refused + text.substr(parcel))) << text;
    }
    EXPECT_GT(files, 20);
}
