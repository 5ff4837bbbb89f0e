// Exchange files, written and read again. What comes back must give the same file once more.
#include "core/attributes/attributes.h"
#include "core/database/vertexlists.h"
#include "jobfixture.h"
#include "qvcommon/files/safefile.h"
#include "qvcommon/text/codepage.h"

namespace {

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
        const std::size_t end = std::min(content.find('\n', start), content.size());
        const std::string line = content.substr(start, end - start);
        if (!line.starts_with(";DATA") && !line.starts_with("; Crc32Sum"))
            text += line + '\n';
        start = end + 1;
    }
    return text;
}

class SortaTest : public JobTest
{
protected:
    SortaTest()
    {
        stone = AddObject("GEPPGD", {5700000.12, 6500000.34}, {{"_number", "12"}, {"_H", "101.5"}, {"BLP", "1"}});
        const OBJHANDLE b = AddCorner(5700050, 6500000), c = AddCorner(5700050, 6500040.5);
        MapObject parcel = Shape("GESDZI", {stone, b, c, stone});
        Value(parcel, "_number", "17/3");
        Value(parcel, "KRG.d", "Opis, z \"cudzysłowem\" = i przecinkiem"_pl);
        Value(parcel, "NKW", "WZ1W/00012345/6", 1);
        parcel.EditParts().descriptionPlacements = {
            {Text("NMW500"), {}, Text("_number"), 2, 5, 1.5, {5700020, 6500010}, 0.5},
            {Text("NMW500"), {}, Text("0.0"), 0, 1, 1, {5700021, 6500011}, qv::NotSet, {}, DESCPLACESTC::Flag::Shown}};
        parcelHandle = database.AddObject(qv::Normalized(database, parcel));
        EXPECT_TRUE(parcelHandle);
    }

    qv::PooledText Text(std::string_view text) const { return database.Texts().Add(text); }

    void Value(MapObject& object, const char* field, std::string_view value, std::uint32_t occurrence = 0) const
    {
        EXPECT_NE(SetAttrValue(database, object, field, value, occurrence), SetResult::Refused) << field;
    }

    OBJHANDLE AddObject(const char* code, const CQvPoint2& position,
                        std::initializer_list<std::pair<const char*, const char*>> values = {})
    {
        MapObject object(*codes->GetCodeByName(code), position);
        for (const auto& [field, value] : values)
            Value(object, field, value);
        return database.AddObject(object);
    }

    std::string Save(const CGDatabase& source, const char* name)
    {
        const CQvError error = qv::SaveJobFile(source, folder / name, {}, host);
        EXPECT_FALSE(error.IsError()) << error.GetMessageExt();
        return Content(folder / name);
    }

    // Plain files name no register: the user points to it.
    qv::OpenedJob Open(const char* name)
    {
        const auto choose = [this](const qv::CodeSetWish&) {
            return qv::CodeSetWish{codes->GetRegisterFile(), office};
        };
        return qv::OpenJobFile(folder / name, {}, choose, host);
    }

    OBJHANDLE stone, parcelHandle;
};

} // namespace

TEST_F(SortaTest, OpensAsTheJobThatWasWritten)
{
    for (const char* name : {"job.stq", "job.pqv"}) {
        const std::string first = Save(database, name);
        const qv::OpenedJob job = Open(name);
        ASSERT_TRUE(job.complete) << name << job.error.GetMessageExt() << first;
        EXPECT_EQ(WithoutDates(Save(*job.database, name)), WithoutDates(first));
    }
}
