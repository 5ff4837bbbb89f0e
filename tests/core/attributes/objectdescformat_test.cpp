/*
 * Runs description templates against objects and compares the text or the error they give.
 * FormatObject reads the names in a template from the object itself or from objects related to it,
 * for the occurrence passed to it. CheckDescFormatForCode and CheckDescFormatForTable test a
 * template without an object; the check for a code refuses an unknown field, which FormatObject
 * turns into an empty text.
 */
#include "attributesfixture.h"
#include "core/attributes/objectdescformat.h"

namespace {

constexpr int wrongField = 105;

struct Case
{
    const char* format;
    const char* text;
};

} // namespace

TEST_F(AttributesTest, TemplatesReadTheObject)
{
    MapObject house = Make("HOUSE", {{"_number", "12"}, {"KIND", "01"}, {"OWN", "SHED"}});
    for (const auto& [occurrence, value] : {std::pair(0, "1.5"), {2, "2"}})
        Set(house, "SHARE", value, static_cast<std::uint32_t>(occurrence));
    // SHARE has a gap at 1 and USE one at 0: the sum is 1.5 + 2 = 3.5, "_first" finds nothing and
    // "_firstnotnull" goes on to "b".
    Set(house, "USE", "b", 1);

    for (const auto& [format, text] : std::initializer_list<Case>{
             {"_number", "12"},
             {"KIND", "01"},
             {"KIND.n", "01"},
             {"kind.d", "Budynek"},
             {"_number.d", ""}, // only values from lists have descriptions
             {"_dictcode.KIND", "bud"},
             {"_code.d", "House"},
             {"_status.d", "current"},
             {"_X '/' _Y", "1/2"},
             {"_SUM.SHARE", "3.5"},
             {"_first.USE '|' _firstnotnull.USE '|' _firstnotnull.USE.d", "|b|work"},
             {"_firstnotnull.NOTE", ""},
             {"_attrcode.OWN", "Shed"},
             {"_attrcode.KIND", ""},
             {"_seglen#.1#", "7.3"},
             {"_fltrstdt '|' _ismapewid", "1|0"},
             {"_name", "12 Budynek"}, // whose own template asks for the name, too
             {"UNKNOWN", ""},
         }) {
        // 7.25 is the segment length, and "_seglen#.1#" rounds the half up to 7.3.
        const auto made = FormatObject(database, house, CQvDescriptionFormat(format), 0, 7.25);
        EXPECT_EQ(made.value, text) << format;
        EXPECT_FALSE(made.IsError()) << format;
    }
}

TEST_F(AttributesTest, NamesEndWhereFilesCutThem)
{
    EXPECT_EQ(FormatObjectName(database, Make("MARK", {{"_number", std::string(70, '7')}})), std::string(63, '7'));
}

TEST_F(AttributesTest, TemplatesReadRepeatedFields)
{
    MapObject house = Make("HOUSE", {{"_number", "12"}});
    Set(house, "USE", "a", 0);
    Set(house, "USE", "b", 1);
    // USE is filled at 0 and 1, so asking for 2 goes past the end and must be told apart from an
    // empty value by its error code.
    for (const char* format : {"USE", "USE.n", "_dictcode.USE"}) {
        EXPECT_FALSE(FormatObject(database, house, CQvDescriptionFormat(format), 1).IsError()) << format;
        EXPECT_EQ(FormatObject(database, house, CQvDescriptionFormat(format), 2).error.GetCode(),
                  CQvDescriptionFormat::CodeNoOccurrence)
            << format;
    }
    // The blank between two names prints nothing: "w" and "work" join to "wwork".
    EXPECT_EQ(FormatObject(database, house, CQvDescriptionFormat("_dictcode.USE USE.d"), 1).value, "wwork");
}

TEST_F(AttributesTest, TemplatesReadRelatedObjects)
{
    const OBJHANDLE removed = Add(Make("HOUSE", {{"_number", "1"}}));
    const OBJHANDLE shed = Add(Make("SHED", {{"_number", "2"}, {"KIND", "02"}}, {3, 4}));
    const OBJHANDLE house = Add(Make("HOUSE", {{"_number", "3"}}, {5, 6}));
    MapObject object = Make("HOUSE");
    for (const OBJHANDLE part : {removed, shed, house})
        Relate(object, "Part of", part);
    // The relation to the removed house stays in object, as the first of three. Templates have to
    // pass over it, so "_rel" reaches the shed with number 2. "_relA" with HOUSE accepts the shed
    // as well, while "_relKA" goes on to the house with number 3.
    ASSERT_FALSE(database.RemoveObject(removed).IsError());

    for (const auto& [format, text] : std::initializer_list<Case>{
             {"_rel.[Part_of]._number", "2"},
             {"_rel.[Part_of].KIND.d", "Garage"},
             {"_rel.[Plain]._number", ""},
             {"_rel.[part_of]._number", ""},
             {"_relA.'Part of'.HOUSE._number", "2"},
             {"_relKA.'Part of'.house._number", "3"},
             {"_relA.'Part of'.SHED._code.n '/' _relA.'Part of'.SHED._code.d", "SHED/Shed"},
             {"_relA.'Part of'.SHED._numericcode", "202"},
             {"_objcount.'Part of'.HOUSE", "1"},
             {"_objcount.'Plain'.HOUSE", "0"},
             {"_relA.'Part of", ""}, // broken names must not be read past their end
             {"_rel.[Part_of", ""},
             {"_rel.[", ""},
         })
        EXPECT_EQ(FormatObject(database, object, CQvDescriptionFormat(format)).value, text) << format;
}

TEST_F(AttributesTest, FittingsKnowHowWellTheirConduitWasSurveyed)
{
    const CQvDescriptionFormat format("_PWsmallprec.'Part of'");
    // Code and method decide together: B1 gives 0 on a GULKOP but 1 on a GULEJN.
    for (const auto& [code, method, text] :
         {std::tuple("GULKOP", "B1", "0"), {"GULKOP", "A2", "1"}, {"GULEJN", "B1", "1"}, {"HOUSE", "", "0"}}) {
        MapObject related = Make(code);
        if (*method)
            Set(related, "MPD", method);
        MapObject fitting = Make("GULKOP");
        Relate(fitting, "Part of", Add(std::move(related)));
        EXPECT_EQ(FormatObject(database, fitting, format).value, text) << code << method;
    }
}

TEST_F(AttributesTest, TemplatesAreCheckedWithoutAnObject)
{
    const auto check = [&](const char* format) {
        return CheckDescFormatForCode(*codes, Code("HOUSE"), CQvDescriptionFormat(format)).GetCode();
    };
    // Names behind a relation are not tested against the code, and the case of "_SegLen" does not
    // matter.
    EXPECT_EQ(check("KIND.d _SegLen _relA.'Part of'.X.Y"), 0);
    EXPECT_EQ(check("KIND.x"), wrongField);
    EXPECT_EQ(check("WOOD"), wrongField);
    // WOOD is refused for the code HOUSE but passes for its table.
    EXPECT_FALSE(CheckDescFormatForTable(*codes, *Code("HOUSE").table, CQvDescriptionFormat("WOOD")).IsError());
}
