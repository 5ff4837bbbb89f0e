/*
 * Checks the codes and texts of nil reasons, and default attribute values kept in an ini file. The
 * list is loaded, queried by object code and attribute name, changed in memory, saved and loaded
 * again, so reading and writing must agree on the quoting.
 */
#include "qvcommon/files/safefile.h"
#include "qvcommon/report/qvdefaultattributevalue.h"
#include "qvcommon/text/codepage.h"

#include <QTemporaryDir>

#include <gtest/gtest.h>

namespace {

using Default = CQvDefaultAttributeValue;

TEST(NilReason, HasACodeAndAText)
{
    EXPECT_EQ(CQvNilReason::GetGmlCode(CQvNilReason::Missing), "<missing>");
    EXPECT_EQ(CQvNilReason::GetGmlCode(CQvNilReason::None), "");
    EXPECT_EQ(CQvNilReason::GetText(CQvNilReason::Template, true), "tymczasowy brak danych");
    EXPECT_EQ(CQvNilReason::GetText(CQvNilReason::Withheld), "<zastrzeżony>"_pl);
    EXPECT_EQ(CQvNilReason::GetText(CQvNilReason::None, true), "<brak>");
    EXPECT_EQ(CQvNilReason::GetText(static_cast<CQvNilReason::Reason>(6)), "");
    // The flag asks for the code without angle brackets, the form GetNilReason reads. Its match is
    // case-sensitive, as "Missing" shows.
    for (const CQvNilReason::Reason reason : CQvNilReason::All)
        EXPECT_EQ(CQvNilReason::GetNilReason(CQvNilReason::GetGmlCode(reason, true)), reason);
    EXPECT_EQ(CQvNilReason::GetNilReason("Missing"), CQvNilReason::None);
}

TEST(DefaultAttributeValue, SurvivesItsFile)
{
    QTemporaryDir folder;
    const std::filesystem::path file = folder.filePath("defaults.ini").toStdString();
    // A file that does not exist gives an empty list.
    EXPECT_TRUE(Default::LoadDefaultAttributeValueArr(file).empty());
    ASSERT_FALSE(
        qv::WriteWholeFile(file, "[OBJECT_ATTRIBUTES]\r\n0101.RODZAJ=\"A\",\"<unknown>\"\r\n0101.X=x,y\r\n0101.Z=\r\n")
            .IsError());

    Default::List list = Default::LoadDefaultAttributeValueArr(file);
    // The entry with nothing after its equals sign is not kept, and x,y without quotes stays one
    // value.
    ASSERT_EQ(list.size(), 2u);
    const Default::Values two = {{"A"}, {"", CQvNilReason::Unknown}};
    EXPECT_EQ(Default::GetDefaultAttributeValues(list, "0101", "RODZAJ"), two);
    EXPECT_EQ(Default::GetDefaultAttributeValue(list, "0101", "X").text, "x,y");

    Default::SetDefaultAttributeValue(list, "0102", "NAPIS", "a \"b\", c");
    // An empty text removes the entry: one added and one removed leave two.
    Default::SetDefaultAttributeValue(list, "0101", "X", "");
    ASSERT_FALSE(Default::SaveDefaultAttributeValueArr(file, list).IsError());
    list = Default::LoadDefaultAttributeValueArr(file);
    ASSERT_EQ(list.size(), 2u);
    EXPECT_EQ(Default::GetDefaultAttributeValues(list, "0101", "RODZAJ"), two);
    EXPECT_EQ(Default::GetDefaultAttributeValue(list, "0102", "NAPIS").text, "a \"b\", c");
    EXPECT_EQ(Default::GetDefaultAttributeValue(list, "0101", "X"), Default::CSingleValue());
}

} // namespace
