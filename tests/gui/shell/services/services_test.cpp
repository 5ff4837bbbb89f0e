/*
 * Checks how objects are listed and pictured, and how reports are written, opened and removed. The
 * list tests change the database after filling a list and read the cells again, since rows follow
 * the objects as they are now. The report tests catch what would be opened on the desktop, or
 * change the job between starting an entry and saving it, to see which file each window writes to.
 */
#include "../../../core/exchange/jobfixture.h"
#include "../ownjob.h"
#include "../shellfixture.h"
#include "gui/shell/services/methodreport.h"
#include "gui/shell/services/objectlist.h"
#include "gui/shell/services/report.h"
#include "qvcommon/files/textfile.h"
#include "qvcommon/report/reportfolder.h"
#include "qvcommon/text/codepage.h"
#include "qvcontrols/test/windows.h"

#include <QDesktopServices>
#include <QStandardPaths>

using namespace Qt::StringLiterals;
using testing::AllOf;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

namespace {

using Columns = ObjectList::Columns;

class ObjectLists : public JobTest
{
protected:
    // The height has three decimals on purpose: 101.456 must come out as 101.46 in the list.
    OBJHANDLE AddPoint(const CQvPoint2& place, std::string_view number)
    {
        MapObject point(*codes->GetCodeByName("GEPPGD"), place);
        Set(point, "_number", number);
        Set(point, "_H", "101.456");
        return database.AddObject(point);
    }

    // The number of texts follows the list's options: five with heights, four by default, two with
    // names alone.
    static std::vector<std::string> Texts(ObjectList& list, int dataRow)
    {
        std::vector<std::string> texts;
        for (int column = 0; column < list.GetColumnCount(); ++column)
            texts.push_back(list.GetDisplayInfo(dataRow, column).text);
        return texts;
    }

    // These three are initialised in the order written, which matters because the street is built
    // from the handles of the corner and the point.
    const OBJHANDLE corner = AddCorner(5700000.126, 6500000);
    const OBJHANDLE point = AddPoint({5700010, 6500020.5}, "17");
    const OBJHANDLE street = database.AddObject(Shape("GELULI", {corner, point}));
};

} // namespace

TEST_F(ObjectLists, ShowWhatTheObjectsAreNow)
{
    ObjectList list(database, {.columns = Columns::Height});
    // The last row has no object, just a place, and shows its coordinates. The street is the
    // reverse: it has a code, but no single place to show.
    list.SetRows({{corner}, {point}, {street}, {{}, {1, 2}}});
    EXPECT_THAT(Texts(list, 0), ElementsAre("", "", "5700000.13", "6500000.00", ""));
    EXPECT_THAT(Texts(list, 1), ElementsAre("GEPPGD", "17", "5700010.00", "6500020.50", "101.46"));
    EXPECT_THAT(Texts(list, 2), ElementsAre("GELULI", "", "", "", ""));
    EXPECT_THAT(Texts(list, 3), ElementsAre("", "", "1.00", "2.00", ""));

    ASSERT_FALSE(database.MovePoint(point, {5700011, 6500020.5}).IsError());
    // Nobody told the list about the move. Column 2 holds the first coordinate and is looked up at
    // the moment of asking.
    EXPECT_EQ(list.GetDisplayInfo(1, 2).text, "5700011.00");

    ObjectList described(database, {.columns = Columns::Name, .codeDescriptions = true});
    described.SetObjects({point});
    EXPECT_THAT(Texts(described, 0), ElementsAre("GEPPGD - Punkt granicy działki"_pl, "17"));
}

TEST_F(ObjectLists, ErasedObjectsAreNeitherListedNorChosen)
{
    const OBJHANDLE other = AddPoint({5700030, 6500020}, "18");
    const OBJHANDLE gone = AddPoint({5700040, 6500020}, "19");
    ASSERT_FALSE(database.EraseObject(gone).IsError());

    ObjectList list(database, {});
    // The erased object is dropped on filling, so point and other become rows 0 and 1, and the
    // flag selects both. That is why selecting row 1 afterwards means other.
    list.SetObjects({gone, point, other}, true);
    EXPECT_EQ(list.GetRowCount(), 2);
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(point, other));
    list.SetSelected({1});
    EXPECT_THAT(list.GetSelectedObjects(), ElementsAre(other));

    // Erasing after the list is filled is different: the row stays in place with blank cells, and
    // the selection leaves the object out although its row is still selected.
    ASSERT_FALSE(database.EraseObject(other).IsError());
    EXPECT_THAT(list.GetSelectedObjects(), IsEmpty());
    EXPECT_THAT(Texts(list, 1), ElementsAre("", "", "", ""));
}

TEST(KindIcons, EveryKindHasItsOwnPictureInBothStates)
{
    // Lines need flags as well as a type, because they come in three kinds with a picture each.
    struct Kind
    {
        CodeType type;
        CodeFlags flags = {};
    };
    const qv::KindIcons icons;
    // Seven kinds in two states give fourteen pictures. A new one is compared with those gathered
    // before it, so each pair is compared once.
    std::vector<QImage> pictures;
    for (const Kind& kind : {Kind{CodeType::Point}, Kind{CodeType::Line, CodeFlag::PlainVisible},
                             Kind{CodeType::Line, CodeFlag::EdgesVisible},
                             Kind{CodeType::Line, CodeFlag::EdgesVisible | CodeFlag::PlainPrimary},
                             Kind{CodeType::Area}, Kind{CodeType::Info}, Kind{CodeType::Text}})
        for (const bool active : {true, false}) {
            CODESTC code;
            code.type = kind.type;
            code.flags = kind.flags;
            MapObject object(code);
            object.active = active;
            const QImage picture = icons.Get(object).pixmap(16, 16).toImage();
            EXPECT_FALSE(picture.isNull());
            EXPECT_THAT(pictures, testing::Not(testing::Contains(picture)));
            pictures.push_back(picture);
        }
    // An object without a code has no kind to show and gets a null icon.
    EXPECT_TRUE(icons.Get({}).isNull());
}

TEST_F(ObjectLists, FitTheirColumns)
{
    EXPECT_THAT(qv::test::CheckLook(u"objectlist"_s,
                                    [&] {
                                        auto list = std::make_unique<ObjectList>(
                                            database, ObjectList::Options{.columns = Columns::Height, .icons = true});
                                        // Five columns and the icons have to fit into this width.
                                        list->resize(520, 200);
                                        list->SetObjects({corner, point, street}, false);
                                        return list;
                                    }),
                IsEmpty());
}

namespace {

// Stands for a desktop with or without a browser.
class Desktop : public QObject
{
    Q_OBJECT

public:
    // The handler is found by the name of the method, which is why Open has to be invokable. It is
    // registered for the whole process, so the destructor must take it back before the object is
    // gone.
    Desktop() { QDesktopServices::setUrlHandler(u"file"_s, this, "Open"); }
    ~Desktop() override { QDesktopServices::unsetUrlHandler(u"file"_s); }
    Q_INVOKABLE void Open(const QUrl& url) { opened.push_back(url.toLocalFile().toStdString()); }

    std::vector<std::string> opened;
};

} // namespace

TEST(Report, OpensOrTellsWhereTheFileIs)
{
    // Sends the standard folders to test locations instead of the user's own, and stays on for the
    // rest of the process.
    QStandardPaths::setTestModeEnabled(true);
    const qv::test::BoxAnswers boxes;
    Desktop desktop;
    CQvReport report;
    report.PutText("Wykaz");
    // Without further options the report goes to a file that is then handed to the desktop, once.
    EXPECT_TRUE(qv::FinishReport(report));
    ASSERT_EQ(desktop.opened.size(), 1u);
    EXPECT_TRUE(desktop.opened.front().ends_with("raport.html"));
    EXPECT_FALSE(qv::RemoveReport(desktop.opened.front()).IsError());
    // Removing a report takes its folder along, not just the file.
    EXPECT_FALSE(std::filesystem::exists(std::filesystem::path(desktop.opened.front()).parent_path()));
    EXPECT_THAT(boxes.texts, IsEmpty());

    // The folder does not exist, so writing fails. The user is then told the path in a box, and
    // removing a file that was never written is an error too.
    EXPECT_FALSE(qv::FinishReport(report, {qv::ReportOutlet::File, CQvReport::Style::Html, "/nowhere/raport.html"}));
    EXPECT_THAT(boxes.texts, ElementsAre(HasSubstr("/nowhere/raport.html")));
    EXPECT_TRUE(qv::RemoveReport("/nowhere/raport.html").IsError());
}

#include "services_test.moc"

// Both windows begin entries before a job is opened. The first saves before the change of job and
// the second after it, yet the two texts meet in one file, while a window made afterwards is given
// a different one.
TEST(MethodReport, HoldsWhatWindowsSideBySideComputedForTheJob)
{
    const qv::test::OwnSettings settings;
    // Declared before the document and so destroyed after it: the job's folder and the data path
    // outlive the document that uses them.
    const qv::test::OwnJob own;
    qv::test::Script script;
    CTesseraDoc document(script.Questions());
    const QTemporaryDir folder;
    DocumentSettings changed = document.GetSettings();
    changed.jobsFolder = qv::PathFromQt(folder.path());
    document.SetSettings(changed);
    // A failed read is reported with the file's name, and the text comparison goes on with
    // whatever was read.
    const auto content = [](const std::filesystem::path& file) {
        std::string text;
        EXPECT_FALSE(qv::ReadTextFile(file, text).IsError()) << file;
        return text;
    };

    CGMethodCommon fieldBook(document), offsets(document);
    fieldBook.StartReportEntry().PutText("from the field book");
    offsets.StartReportEntry().PutText("by offsets");
    EXPECT_FALSE(offsets.Save().IsError());
    ASSERT_FALSE(document.OpenJob(own.job).IsError()); // windows go a moment later
    EXPECT_FALSE(fieldBook.Save().IsError());
    EXPECT_THAT(content(offsets.GetReportPath()), AllOf(HasSubstr("from the field book"), HasSubstr("by offsets")));
    EXPECT_NE(CGMethodCommon(document).GetReportPath(), fieldBook.GetReportPath());
}

// A window keeps the report path it started with. Saving the job under a name changes the path for
// new windows, but the old one still writes to the nameless file.
TEST(MethodReport, OfAJobWithoutANameStaysWhereItWasBegun)
{
    const qv::test::OwnSettings settings;
    qv::test::Script script;
    CTesseraDoc document(script.Questions());
    const QTemporaryDir folder;
    DocumentSettings changed = document.GetSettings();
    changed.jobsFolder = qv::PathFromQt(folder.path());
    document.SetSettings(changed);
    CGMethodCommon window(document);
    const std::filesystem::path nameless = window.GetReportPath();
    EXPECT_TRUE(nameless.filename().string().starts_with("Raport z metod kartowania -  "));
    // The script hands this path over when saving asks for one, so it may be set long after the
    // document was built.
    script.savePath = changed.jobsFolder / "Nowa.pqf";
    ASSERT_FALSE(document.SaveJob().IsError());
    EXPECT_NE(CGMethodCommon(document).GetReportPath(), nameless);
    window.StartReportEntry().PutText("measured");
    EXPECT_FALSE(window.Save().IsError());
    EXPECT_TRUE(std::filesystem::exists(nameless));
}
