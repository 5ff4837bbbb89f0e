/*
 * Checks the string class, whose copies share one buffer until one of them is changed or locked,
 * and the quoting helpers around it. Many tests keep an untouched copy beside the changed string,
 * to show that a change never reaches the other owner. Others pass the string to its own methods,
 * where the source must be read before the buffer is replaced.
 */
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/qvstring.h"

#include <cstring>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

bool ShareBuffer(const CQvString& a, const CQvString& b)
{
    // The casts compare the addresses of the buffers; comparing the strings themselves would
    // compare their texts.
    return static_cast<const char*>(a) == static_cast<const char*>(b);
}

} // namespace

TEST(QvString, CopiesShareUntilOneChanges)
{
    CQvString first = "abc";
    CQvString second = first;
    EXPECT_TRUE(ShareBuffer(first, second));
    second.SetAt(0, 'x');
    EXPECT_EQ(first, "abc");
    EXPECT_EQ(second, "xbc");

    // A locked buffer belongs to one string alone: copying from it or assigning to it duplicates
    // the text, and sharing returns after the unlock.
    first.LockBuffer();
    EXPECT_FALSE(ShareBuffer(first, CQvString(first)));
    first = second;
    EXPECT_FALSE(ShareBuffer(first, second));
    first.UnlockBuffer();
    EXPECT_TRUE(ShareBuffer(first, CQvString(first)));
}

TEST(QvString, ChangesReadFromTheTextThatTheyChange)
{
    CQvString text = "ab";
    const CQvString copy = text;
    text += static_cast<const char*>(text);
    // The text is "abab" by now, and inserting it into itself after the first letter gives a +
    // abab + bab.
    text.Insert(1, text);
    EXPECT_EQ(text, "aababbab");
    text.Replace(text, "z");
    EXPECT_EQ(text, "z");
    text = copy;
    // The source lies inside the string's own buffer, which is also shared with copy at this
    // moment.
    text = static_cast<const char*>(text) + 1;
    EXPECT_EQ(text, "b");
    EXPECT_EQ(copy, "ab");
}

TEST(QvString, PlacesOutsideTheTextAreClamped)
{
    const CQvString text = "abcdef";
    EXPECT_EQ(text.Mid(3, 100), "def");
    EXPECT_EQ(text.Mid(10, 2), "");
    // A negative start moves to 0 without shortening the count, so two characters still come back.
    EXPECT_EQ(text.Mid(-2, 2), "ab");
    EXPECT_EQ(text.Left(-1), "");
    EXPECT_EQ(text.Right(2), "ef");
    EXPECT_EQ(text.Right(100), "abcdef");
    EXPECT_EQ(text.Find('a', 9), -1);
    EXPECT_EQ(text.Find("", 0), 0);
    // An empty text is found at a valid start, but 7 lies beyond the length of 6.
    EXPECT_EQ(text.Find("", 7), -1);
    EXPECT_EQ(CQvString('x', -3), "");
    CQvString changed = text;
    // Delete returns the length before the removal, 6 and then 4, whereas Insert returns the new
    // length.
    EXPECT_EQ(changed.Delete(4, 100), 6);
    EXPECT_EQ(changed.Delete(-1, 1), 4);
    EXPECT_EQ(changed.Insert(100, "!"), 4);
    EXPECT_EQ(changed, "bcd!");
    // Writing is not clamped: index 4 is just past the last character and throws.
    EXPECT_THROW(changed.SetAt(4, 'x'), std::out_of_range);
}

TEST(QvString, SearchesAndReplaces)
{
    // The comma at index 4 follows a backslash and is passed over, so the one at index 1 is found.
    EXPECT_EQ(CQvString(R"(a,b\,c)").QvReverseFind(','), 1);
    EXPECT_EQ(CQvString(R"(\,\,)").QvReverseFind(','), -1);
    CQvString text = "aaaa";
    // The replaced text is not searched again, otherwise a single "a" would remain.
    EXPECT_EQ(text.Replace("aa", "a"), 2);
    EXPECT_EQ(text, "aa");
    text = "xyyxab \t\r\n";
    text.TrimRight();
    text.TrimLeft("xy");
    EXPECT_EQ(text, "ab");
    text = "Żółw"_pl;
    text.MakeUpper();
    EXPECT_EQ(text, "ŻÓŁW"_pl);
    EXPECT_EQ(text.CompareNoCase("żółw"_pl), 0);
    // The string is both the target and an argument, so its old text must last until the result is
    // complete.
    EXPECT_TRUE(text.Format("%s-%d", text, 5));
    EXPECT_EQ(text, "ŻÓŁW-5"_pl);
}

TEST(QvString, TheBufferTakesWhatOthersWrite)
{
    CQvString text = "ab";
    const CQvString copy = text;
    // GetBuffer must part the string from copy, since writes through the pointer go unnoticed by
    // the class.
    char* buffer = text.GetBuffer(10);
    EXPECT_EQ(text, "ab");
    std::strcpy(buffer, "longer");
    // Until this call the string does not know the new length; it is taken from the terminator
    // that strcpy wrote.
    text.ReleaseBuffer();
    EXPECT_EQ(text, "longer");
    EXPECT_EQ(text.GetLength(), 6);
    text.GetBuffer(20);
    // Appending without a release must continue after the text, not after the 20 reserved
    // characters.
    text += '!';
    EXPECT_EQ(text, "longer!");
    EXPECT_EQ(copy, "ab");
}

TEST(QvString, RemembersWhereTheNextTokenBegins)
{
    CQvString text = "a,b", token;
    EXPECT_TRUE(text.StrTok(',', token, true, true));
    EXPECT_TRUE(text.StrTok(',', token, false, true));
    EXPECT_EQ(token, "b");
    EXPECT_FALSE(text.StrTok(',', token, false, true));
    EXPECT_EQ(token, "");
    text = "c";
    // Assigning a new text resets the position, so the token is found although the third argument
    // does not ask for a restart.
    EXPECT_TRUE(text.StrTokQuot(',', token, false, true));
    EXPECT_EQ(token, "c");
    EXPECT_EQ(CQvString("x; y ;z").GetNumWord(2, ';'), "y");

    CQvStringArray fields = {"first"};
    // The fields are added behind those already in the array, and the result counts them all: 1 +
    // 3 = 4.
    EXPECT_EQ(ParseStringParams("a,,b", fields), 4);
    EXPECT_THAT(fields, ElementsAre("first", "a", "", "b"));
}

TEST(Quoting, NamesForFiles)
{
    // Dots and spaces at the end are replaced as well, and a Windows device name gets an
    // underscore in front even with an extension. com12 is not such a name.
    for (const auto& [text, name] : std::initializer_list<std::pair<const char*, const char*>>{{"a:b?c", "a_b_c"},
                                                                                               {"", "_"},
                                                                                               {"..", "__"},
                                                                                               {"../x", ".._x"},
                                                                                               {"a\nb. ", "a_b__"},
                                                                                               {"Con.txt", "_Con.txt"},
                                                                                               {"com12", "com12"}})
        EXPECT_EQ(Convert2FileName(text), name);
}

TEST(Quoting, ThereAndBack)
{
    EXPECT_EQ(SQLStr("O'Brien"), "'O''Brien'");
    // In SQL nothing equals NULL, so an empty text needs IS NULL instead of a comparison.
    EXPECT_EQ(SQLEqStr(""), " IS NULL");
    for (const char* text : {R"(a"b)", R"("")", R"(a\,\)", "a"}) {
        EXPECT_EQ(UnQuotStr(QuotStr(text)), text);
        EXPECT_EQ(UnEscapeDelimiterStr(EscapeDelimiterStr(text, ','), ','), text);
    }
}
