/*
 * Puts lines, points and texts into named layers of a document and takes them out again, watching
 * which handles remain and whether the document counts as modified. The fixture builds a new
 * document for each test, so handle numbers start again at zero. A table of angles checks
 * separately how lettering is turned to stay readable.
 */
#include "gui/shell/documentdrawing.h"
#include "gui/shell/mainframe.h"
#include "shellfixture.h"

#include <QSignalSpy>

#include <cmath>
#include <numbers>

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

struct Drawing : testing::Test
{
    std::vector<PRIMHANDLE> Elements() const { return document.Database().Drawing().Elements(); }

    // Built before the document and destroyed after it, so the settings folder is already
    // redirected during the document's whole life.
    qv::test::OwnSettings settings;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
};

} // namespace

TEST_F(Drawing, LayersGoWithoutTouchingOthers)
{
    const CPrimPolyline line{{}, {{0, 0}, {10, 10}}};
    const CPrimPoint point{{}, 2, {5, 5}};

    // Marks leave the modified flag alone, while a sheet frame sets it. The flag is cleared by
    // hand before removal is held to the same rule.
    qv::AddToDrawing(document, qv::MarkLayer, line);
    qv::AddToDrawing(document, qv::MarkLayer, point);
    EXPECT_FALSE(document.IsModified());
    const PRIMHANDLE frame = qv::AddToDrawing(document, qv::SheetFrameLayer, line);
    EXPECT_TRUE(document.IsModified());
    document.SetDocModified(false);

    qv::RemoveLayerFromDrawing(document, qv::MarkLayer);
    EXPECT_THAT(Elements(), ElementsAre(frame));
    EXPECT_FALSE(document.IsModified());
    qv::RemoveLayerFromDrawing(document, qv::SheetFrameLayer);
    EXPECT_THAT(Elements(), IsEmpty());
    EXPECT_TRUE(document.IsModified());
    // The lowest freed place is taken again.
    EXPECT_EQ(qv::AddToDrawing(document, qv::MarkLayer, line), PRIMHANDLE(PRIMHANDLE::Kind::Polyline, 0));
}

TEST_F(Drawing, RefusesWhatNobodyCouldSee)
{
    EXPECT_FALSE(qv::AddToDrawing(document, qv::MarkLayer, CPrimPolyline{{}, {{0, 0}}}));
    EXPECT_FALSE(qv::AddToDrawing(document, qv::MarkLayer, CPrimPoint{}));
    EXPECT_FALSE(qv::AddToDrawing(document, qv::MarkLayer, CPrimText{{}, "", {1, 1}}));
    EXPECT_THAT(Elements(), IsEmpty());
}

TEST(UprightAngle, NobodyReadsUpsideDown)
{
    constexpr double pi = std::numbers::pi;
    // Results run from 0 up to, but not including, pi: -0.5 gains a half turn, 5 pi / 2 loses a
    // full one, and pi itself becomes 0.
    for (const auto& [angle, upright] :
         {std::pair(-pi / 2, pi / 2), {2 * pi, 0.0}, {pi, 0.0}, {1.0, 1.0}, {-0.5, pi - 0.5}, {5 * pi / 2, pi / 2}})
        EXPECT_NEAR(qv::UprightAngle(angle), upright, 1e-12) << angle;
}
