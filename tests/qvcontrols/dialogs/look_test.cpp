/*
 * Builds windows with demanding contents and expects no complaint about their look. The first test
 * proves that the search for cut-off texts does find one, which gives the empty results of the
 * second their meaning. The second hands CheckLook a name and a function that makes the window in
 * the state to be judged. The last test measures the text area of a message box directly.
 */
#include "qvcontrols/dialogs/boxdlg.h"
#include "qvcontrols/progress/progressdlg.h"
#include "qvcontrols/test/windows.h"
#include "stationdlg.h"

#include <QScreen>

#include <gmock/gmock.h>

using testing::IsEmpty;
using namespace Qt::StringLiterals;

TEST(Look, FindsTextsThatAreCutOff)
{
    QWidget window;
    QLabel label(u"Układ współrzędnych"_s, &window);
    label.setObjectName(u"system"_s);
    window.show();
    EXPECT_THAT(qv::test::CutOffTexts(window), IsEmpty());
    // The label passed at its natural width; 20 pixels are too few for its text, so the same
    // search must now report it by its object name.
    label.setFixedWidth(20);
    EXPECT_THAT(qv::test::CutOffTexts(window), testing::ElementsAre("system: "));
}

TEST(Look, NothingIsCutOff)
{
    using qv::test::CheckLook;

    Station station;
    EXPECT_THAT(CheckLook(u"station"_s, [&] { return std::make_unique<StationDlg>(station); }), IsEmpty());

    // Sets up a crowded state: two bars, times, a label and an animation on the lower part.
    const auto progress = [] {
        auto window =
            std::make_unique<CQvProgressDlg>(u"Eksport"_s, CQvProgressDlg::Options{.twoBars = true, .showTimes = true});
        window->show();
        window->SetProgressLabel(u"Zapisywanie działek..."_s);
        window->SetPos(30);
        window->SetAnimation(qv::Motion::Exchange, CQvProgressDlg::Lower);
        return window;
    };
    EXPECT_THAT(CheckLook(u"progress"_s, progress), IsEmpty());

    bool checked = true;
    const QvBoxOptions question{.title = u"Zapis"_s,
                                .buttons = {{QvButton::Yes, u"&Zapisz zmiany"_s}, QvButton::No, QvButton::Cancel},
                                .checked = &checked};
    const auto box = [&](const QString& text, const QString& explanation) {
        // The inner function copies the texts, because box() has returned and its parameters are
        // gone when the window is made.
        return [=] { return std::make_unique<qv::BoxDlg>(text, question, explanation, [] {}); };
    };
    EXPECT_THAT(CheckLook(u"box-short"_s, box(u"Zapisać?"_s, {})), IsEmpty());
    for (const QvIcon icon : {QvIcon::Error, QvIcon::Warning, QvIcon::Information}) {
        const auto notice = [=] { return std::make_unique<qv::BoxDlg>(u"Gotowe."_s, QvBoxOptions{.icon = icon}); };
        // The number of the icon goes into the name, so the three notices stay apart.
        EXPECT_THAT(CheckLook(u"notice-%1"_s.arg(int(icon)), notice), IsEmpty());
    }
    EXPECT_THAT(CheckLook(u"box-long"_s,
                          box(u"Praca „Gmina Żółwin” zawiera zmiany, których nie zapisano. Czy zapisać je teraz, zanim "
                              "zostanie otwarta inna praca?"_s,
                              u"Zmieniono 12 obiektów."_s)),
                IsEmpty());
    EXPECT_THAT(CheckLook(u"box-list"_s, box(u"* Działka 141201_1.0001.12/3 nie ma użytków.\n"_s.repeated(100), {})),
                IsEmpty());
    // 420 letters in a row without a space: wrapping at words alone cannot break this line, and
    // the box must still be narrower than the screen.
    const auto fileName = box(u"Błąd otwarcia pliku:\n'/home/anna/"_s + u"granice"_s.repeated(60) + u".pqf'"_s, {});
    EXPECT_THAT(CheckLook(u"box-file"_s, fileName), IsEmpty());
    EXPECT_LT(fileName()->sizeHint().width(), QGuiApplication::primaryScreen()->availableSize().width());
}

TEST(Look, ABoxForALongFileNameIsNoTallerThanItsText)
{
    const int lineHeight = QWidget().fontMetrics().lineSpacing();
    const auto heightOf = [](const QString& text) {
        // The box is not shown; the height is the one that the text area has once the constructor
        // is done.
        return qv::BoxDlg(text, {}).findChild<QWidget*>(u"text"_s)->height();
    };
    const QString line = u"Nie wczytano tego obiektu, bo zestaw kodów nie zna jego kodu.\n"_s;
    // Eight lines that end in a line break, then 120 letters without a space that need about two
    // more, make 10. Two lines either way are allowed for fonts and margins.
    EXPECT_NEAR(heightOf(line.repeated(8) + u"x"_s.repeated(120)), 10 * lineHeight, 2 * lineHeight);
}
