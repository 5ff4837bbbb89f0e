/*
 * Changes the font and the top margin in the printer dialog, accepts it, and checks that a second
 * dialog and the stored settings give the new values back.
 */
#include "../shell/shellfixture.h"
#include "gui/printing/printerdlg.h"
#include "qvcommon/files/settings.h"

#include <QFontDialog>
#include <QPrinter>
#include <QPushButton>
#include <QSpinBox>
#include <QTimer>

using namespace Qt::StringLiterals;

TEST(PrinterDlg, KeepsFontMarginsAndPageNumbers)
{
    const qv::test::OwnSettings settings;
    QPrinter printer;
    CPrinterDlg first(&printer);
    EXPECT_EQ(first.GetParam().Font().family(), u"Courier New"_s);
    first.show();
    if (const QString shots = qEnvironmentVariable("QV_SHOTS"); !shots.isEmpty())
        first.grab().save(shots + u"/printer.png"_s);
    // Queued before the click below, because the font dialog holds up that click until it is
    // closed.
    QTimer::singleShot(0, [] {
        auto* fonts = qobject_cast<QFontDialog*>(QApplication::activeModalWidget());
        ASSERT_TRUE(fonts);
        fonts->setCurrentFont(QFont(u"DejaVu Sans Mono"_s, 12));
        fonts->accept();
    });
    for (QPushButton* button : first.findChildren<QPushButton*>())
        if (button->text() == u"Wy&bierz"_s)
            button->click();
    first.findChild<QSpinBox*>(u"topMargin"_s)->setValue(300); // more than any
    first.done(QDialog::Accepted);

    // A fresh dialog has to find the values without the first one, with the 300 typed above cut
    // down to 255.
    const PrinterParam param = CPrinterDlg(&printer).GetParam();
    EXPECT_EQ(param.Font().family(), u"DejaVu Sans Mono"_s);
    EXPECT_EQ(param.Font().pointSizeF(), 12);
    EXPECT_EQ(param.topMargin, 255);
    EXPECT_EQ(param.leftMargin, 10);
    EXPECT_TRUE(param.hasPageNumbers);
    // The stored bytes are checked as well, so that a change in their layout is noticed.
    const auto bytes = qv::Settings().GetBytes("Settings", "PrinterParam");
    ASSERT_TRUE(bytes);
    ASSERT_EQ(bytes->size(), 48U);
    EXPECT_EQ(std::to_integer<int>((*bytes)[32]), 120);
    EXPECT_EQ(std::to_integer<int>((*bytes)[36]), 255);
}
