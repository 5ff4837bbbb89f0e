/*
 * Checks how the choices a user stores for single fields change the flags that the register gives
 * them. The tests write config.ini in a temporary folder, by hand or through SaveDisplayData, and
 * look at the outcome through Flags and Read.
 */
#include "attributesfixture.h"
#include "core/attributes/attributeconfig.h"
#include "qvcommon/files/textfile.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

class AttributeConfigTest : public AttributesTest
{
protected:
    // Makes a new interface for each call, so a test sees what is in the file now. The field must
    // exist in Houses, as its definition is dereferenced.
    FieldFlags Flags(std::string_view field) const
    {
        const TABLESTC& table = *codes->GetTable("Houses");
        return CAttributeConfigInterface(*codes, file).EffectiveFlags(table, *codes->GetTableFieldDef(field, &table));
    }
    void Write(std::string_view text) const { EXPECT_FALSE(qv::WriteTextFile(file, std::string(text)).IsError()); }
    std::string Read() const
    {
        std::string text;
        EXPECT_FALSE(qv::ReadTextFile(file, text).IsError());
        return text;
    }

    // Must stand before `file`, whose path is built from it.
    QTemporaryDir folder;
    const std::filesystem::path file = std::filesystem::path(folder.path().toStdString()) / "config.ini";
};

} // namespace

TEST_F(AttributeConfigTest, TheUsersChoiceHoldsOverTheRegister)
{
    // 1,0 sets both flags and 0,1 clears both; 4,4 and a word are no valid choice and leave the
    // flags of the register.
    Write("[Atrybuty]\nHouses.NOTE=1,0\nHouses.KIND=0,1\nHouses.SIZE=4,4\nHouses.ROUND=nonsense\n");
    EXPECT_TRUE(Flags("NOTE").Has(FieldFlag::KeptOnClearing | FieldFlag::NotOffered));
    EXPECT_FALSE(Flags("KIND").HasAny(FieldFlag::KeptOnClearing | FieldFlag::NotOffered));
    for (const char* untouched : {"SIZE", "ROUND"})
        EXPECT_EQ(Flags(untouched), codes->GetTableFieldDef(untouched, codes->GetTable("Houses"))->flags);
    // The choice shows only in the effective flags; the definition in the register stays as it
    // was.
    EXPECT_FALSE(codes->GetTableFieldDef("NOTE", codes->GetTable("Houses"))->flags.Has(FieldFlag::NotOffered));
}

TEST_F(AttributeConfigTest, AChoiceIsStoredForEveryFieldOfItsRowAndNothingElseIsTouched)
{
    // HousesNew begins like Houses, so a comparison by the beginning of the name would change the
    // wrong entry.
    Write("[Domki]\nx=1\n[Atrybuty]\nHousesNew.NOTE=1,1\nHouses.NOTE=0,1\n");
    CAttributeConfigInterface config(*codes, file);
    std::vector<AttributeDisplay> rows = config.GetDisplayData("Houses");
    for (AttributeDisplay& row : rows)
        if (row.name == "Note") {
            row.notCleared = AttributeDisplay::Yes;
            row.fields.push_back("SHOWN"); // as if both bore this label
        } else {
            // Differs stands for no choice, so no entry may appear for these rows, as the look for
            // Houses.KIND shows below.
            row.visible = row.notCleared = AttributeDisplay::Differs;
        }
    ASSERT_FALSE(config.SaveDisplayData("Houses", rows).IsError());
    EXPECT_THAT(Read(), HasSubstr("HousesNew.NOTE=1,1"));
    EXPECT_THAT(Read(), HasSubstr("[Domki]"));
    EXPECT_TRUE(Flags("NOTE").Has(FieldFlag::KeptOnClearing));
    EXPECT_TRUE(Flags("SHOWN").Has(FieldFlag::KeptOnClearing));
    EXPECT_THAT(Read(), Not(HasSubstr("Houses.KIND")));

    // Takes back the choices for Houses alone; the entry of HousesNew has to survive this as well.
    ASSERT_FALSE(config.ResetDisplayData("Houses").IsError());
    EXPECT_FALSE(Flags("NOTE").Has(FieldFlag::KeptOnClearing));
    EXPECT_THAT(Read(), HasSubstr("HousesNew.NOTE=1,1"));
}

TEST_F(AttributeConfigTest, WhatCannotBeReadIsNotWrittenOver)
{
    std::filesystem::create_directory(file); // reads as no file would
    CAttributeConfigInterface config(*codes, file);
    // Saving has to give up when the old content cannot be read, or the other sections and entries
    // would be lost.
    EXPECT_TRUE(config.SaveDisplayData("Houses", config.GetDisplayData("Houses")).IsError());
    EXPECT_TRUE(std::filesystem::is_directory(file));
}
