/*
 * Checks how CQvError puts results together: merged warnings gather into one bulleted text and
 * stay a warning, while a merged error takes the place of what was there.
 */
#include "qvcommon/base/qverror.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

TEST(QvError, WarningsGatherInAList)
{
    CQvError result;
    result.Merge(CQvError::Warning("A", "because", 7));
    EXPECT_EQ(result.GetMessage(), "A");
    result.Merge(CQvError::Warning("B"));
    result.Merge(CQvError::Warning("C"));
    // A default CQvError adds no bullet, and the 7 of the first warning survives the later ones,
    // which bring no code.
    result.Merge(CQvError());
    EXPECT_EQ(result.GetMessage(), "* A\n* B\n* C");
    EXPECT_EQ(result.GetCode(), 7);
    EXPECT_TRUE(result.IsWarning());
    EXPECT_THAT(result.GetMessageArray(), ElementsAre("A", "B", "C"));
}

TEST(QvError, AFailureReplacesWhatWasThere)
{
    CQvError result = CQvError::Warning("A");
    result.Merge(CQvError("broken").SetErrFileAndLine());
    EXPECT_TRUE(result.IsError());
    EXPECT_EQ(result.GetMessage(), "broken");
    // The line is matched as a run of digits, so moving this test within the file does not break
    // it.
    EXPECT_THAT(result.GetStack(), testing::MatchesRegex("File:'base/qverror_test.cpp' line:[0-9]+\\.\n"));
}

TEST(QvError, ExplanationTakesEveryOtherMessageOnce)
{
    CQvError result = CQvError::Warning("A");
    const CQvError other("B", "details");
    result.AddError2Explanation(other);
    result.AddError2Explanation(other);
    EXPECT_EQ(result.GetExplanation(), "B\ndetails");
    EXPECT_TRUE(result.IsError());
}

TEST(QvError, AsksToContinueOnce)
{
    CQvError result("A");
    result.AddContinueMessage();
    result.AddContinueMessage();
    // The escape stands for one byte, so the expected text does not hinge on the encoding of this
    // source file.
    EXPECT_EQ(result.GetMessage(), "A\nKontynuowa\xE6?");
}
