/*
 * Drives the dialog for the layers of a drawing with real clicks and then reads the document to
 * see what arrived there. The fixture puts three lines into three layers of a new document, and
 * each test opens the dialog on it. Changes gather in the dialog and reach the drawing with "ok",
 * so the tests compare the document before and after that button. The colour dialog is modal, so
 * its answer has to be queued before the button is clicked.
 */
#include "../shell/shellfixture.h"
#include "gui/exchange/dxflayersdlg.h"
#include "gui/shell/documentdrawing.h"
#include "qvcontrols/lists/qvlistctrlex.h"
#include "qvcontrols/test/windows.h"

#include <QApplication>
#include <QCheckBox>
#include <QColorDialog>
#include <QPushButton>
#include <QTest>
#include <QTimer>

using testing::IsEmpty;
using testing::SizeIs;
using namespace Qt::StringLiterals;

namespace {

class DxfLayersTest : public testing::Test
{
protected:
    // The three lines share one shape and differ in layer and colour. "Inna" has colour 0, black,
    // from the start.
    DxfLayersTest()
    {
        CPrimPolyline line{{}, {{0, 0}, {10, 10}}};
        for (const auto& [layer, colour] :
             {std::pair{"DXF_Drogi", 0x0000FFU}, {"DXF_Budynki", 0x00FF00U}, {"Inna", 0U}}) {
            line.colour = {colour};
            qv::AddToDrawing(document, layer, line);
        }
    }

    // Item views take mouse events on their viewport, so the click goes there, to the middle of
    // the cell. Without keys it selects the row alone; with Ctrl it adds the row to the selection.
    static void Click(CDxfLayersDlg& dialog, int row, int column, Qt::KeyboardModifiers keys = {})
    {
        auto& list = *dialog.findChild<CQvListCtrlEx*>(u"layers"_s);
        QTest::mouseClick(list.viewport(), Qt::LeftButton, keys,
                          list.visualRect(list.model()->index(row, column)).center());
    }
    template <typename Control>
    static Control& Find(CDxfLayersDlg& dialog, const char* name)
    {
        return *dialog.findChild<Control*>(QLatin1StringView(name));
    }
    std::size_t CountElements() const { return document.Database().Drawing().Elements().size(); }

    qv::test::OwnSettings settings;
    qv::test::Script script;
    CTesseraDoc document{script.Questions()};
};

} // namespace

TEST_F(DxfLayersTest, NothingChangesBeforeOk)
{
    CDxfLayersDlg dialog(document);
    dialog.show();
    EXPECT_FALSE(Find<QPushButton>(dialog, "ok").isEnabled());
    Click(dialog, 0, 1); // hides the first layer
    EXPECT_FALSE(Find<QCheckBox>(dialog, "visible").isChecked());
    Click(dialog, 1, 0, Qt::ControlModifier);
    auto& visible = Find<QCheckBox>(dialog, "visible");
    // One selected layer is hidden and the other visible, hence the partial state at first. The
    // box is clicked after each look, four times in all, so the last click turns both layers on
    // again.
    for (const Qt::CheckState next : {Qt::PartiallyChecked, Qt::Unchecked, Qt::Checked, Qt::Unchecked}) {
        EXPECT_EQ(visible.checkState(), next);
        visible.click();
    }
    Click(dialog, 0, 1);
    // A plain click drops the first row from the selection, so "remove" takes just the second
    // layer.
    Click(dialog, 1, 0);
    Find<QPushButton>(dialog, "remove").click();
    EXPECT_FALSE(Find<QPushButton>(dialog, "colour").isEnabled());
    // The removed layer's line is still in the document here; it goes with "ok", which leaves 2 of
    // the 3.
    EXPECT_EQ(CountElements(), 3U);

    Find<QPushButton>(dialog, "ok").click();
    EXPECT_EQ(CountElements(), 2U);
    EXPECT_THAT(document.Database().Drawing().Layers(), SizeIs(2));
    EXPECT_FALSE(document.Database().Drawing().Layers()[0]->visible);
}

TEST_F(DxfLayersTest, LayersOfDifferentColoursTakeTheBlackThatIsProposed)
{
    const auto choose = [](bool takesIt) {
        // Runs after choose has returned, inside the colour dialog's event loop, which is why
        // takesIt is captured by value.
        QTimer::singleShot(0, qApp, [takesIt] {
            auto* colours = qobject_cast<QColorDialog*>(QApplication::activeModalWidget());
            EXPECT_EQ(colours->currentColor(), QColor(Qt::black));
            takesIt ? colours->accept() : colours->reject();
        });
    };
    CDxfLayersDlg dialog(document);
    dialog.show();
    Click(dialog, 1, 0, Qt::ControlModifier);
    choose(false);
    Find<QPushButton>(dialog, "colour").click();
    // A rejected colour dialog counts as no change, so there is still nothing to confirm.
    EXPECT_FALSE(Find<QPushButton>(dialog, "ok").isEnabled());
    choose(true);
    Find<QPushButton>(dialog, "colour").click();
    Find<QPushButton>(dialog, "ok").click();
    const JobDrawing& drawing = document.Database().Drawing();
    // Two lines have been recoloured and the one in "Inna" was black already, so the check can
    // cover the whole drawing.
    for (const PRIMHANDLE handle : drawing.Elements())
        EXPECT_EQ(std::get<CPrimPolyline>(*drawing.Find(handle)).colour, qv::Colour{0});
}

TEST_F(DxfLayersTest, LooksRightEverywhere)
{
    EXPECT_THAT(qv::test::CheckLook(u"dxflayers"_s, [this] { return std::make_unique<CDxfLayersDlg>(document); }),
                IsEmpty());
}
