// A file that a full disk or a broken transfer cut off: the user is told, and no part of an object passes for the
// whole.
#include "core/attributes/attributes.h"
#include "jobfixture.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/format.h"

#include <gmock/gmock.h>

namespace {

class CutFilesTest : public JobTest
{
protected:
    void FillJob()
    {
        for (int i = 0; i < 3; ++i) {
            MapObject stone(*codes->GetCodeByName("GEPPGD"), {5700000.25 + i, 6500000.5});
            Set(stone, "_number", std::to_string(100 + i));
            Add(stone, qv::Format("PL.P%i", i));
            MapObject parcel =
                Shape("GESDZI", {AddCorner(5700000 + i, 6500000.12), AddCorner(5700050.75, 6500000 + i),
                                 AddCorner(5700050.34, 6500040 + i), AddCorner(5700000 + i, 6500000.12)});
            Set(parcel, "_number", std::to_string(17 + i));
            Add(parcel, qv::Format("PL.D%i", i));
        }
    }

    void Add(MapObject& object, const std::string& identifier)
    {
        Set(object, "_identifier", identifier);
        database.AddObject(object);
    }

    // By their identifiers.
    static std::map<std::string, std::string> ObjectsOf(const CGDatabase& job)
    {
        std::map<std::string, std::string> objects;
        job.ForEachObject(OBJSEL::All, [&](const MapObject& object) {
            std::string text = qv::Format("%.15lg %.15lg", object.position.x, object.position.y);
            for (const VERTSTC& vertex : object.Parts().visible)
                text += qv::Format(" %.15lg/%.15lg", job.GetVertexPoint(vertex)->position.x,
                                   job.GetVertexPoint(vertex)->position.y);
            text.append(" ").append(object.ValueOf("_number"));
            if (const std::string_view identifier = object.ValueOf("_identifier"); !identifier.empty())
                objects.emplace(identifier, text);
        });
        return objects;
    }
};

} // namespace

TEST_F(CutFilesTest, TellThatTheyAreAndGiveWholeObjectsOnly)
{
    FillJob();
    const auto all = ObjectsOf(database);
    ASSERT_EQ(all.size(), 6u);
    for (const char* name : {"job.stq", "job.wsd"}) {
        ASSERT_FALSE(qv::SaveJobFile(database, folder / name, {}, host).IsError());
        std::string text;
        ASSERT_FALSE(qv::ReadWholeFile(folder / name, text).IsError());
        const std::size_t end = text.find_last_not_of("\r\n") + 1;
        for (std::size_t size = text.size(); size > 0; size -= size > end ? size - end : size < 40 ? size : 37) {
            ASSERT_FALSE(qv::WriteWholeFile(folder / name, text.substr(0, size)).IsError());
            CGDatabase job(*codes);
            job.SetJob(database.GetJob());
            class : public qv::SilentHost
            {
                void ShowMessage(const CQvError& message) override { isWarned |= message.IsWarning(); }

            public:
                bool isWarned = false;
            } teller;
            const bool isRefused = qv::ImportFile(job, folder / name, teller).error.IsError();
            EXPECT_EQ(isRefused || teller.isWarned, size < end) << name << " " << size << " of " << end;
            const auto read = ObjectsOf(job);
            EXPECT_TRUE(std::ranges::includes(all, read)) << name << " " << size;
            EXPECT_TRUE(size < end || read.size() == all.size()) << name;
        }
    }
}
