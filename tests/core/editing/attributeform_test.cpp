/*
 * Checks the attribute form as a list of rows over an object being edited. Open hands the object
 * to the edit and builds the rows from it. Typed text goes through Set into the object, or comes
 * back as an error message that leaves the old value. Rows are looked up by field name or by group
 * and occurrence, because adding and removing repetitions moves them.
 */
#include "../attributes/attributesfixture.h"
#include "core/attributes/attributes.h"
#include "core/editing/attributeform.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

class AttributeFormTest : public AttributesTest
{
protected:
    // The form reads the object through the edit, so the object must be there before Build. A
    // second call starts over with another object.
    void Open(MapObject object, bool isEditable = true)
    {
        edit.BeginNew(std::move(object));
        form.Build(CAttributeConfigInterface(*codes, "none.ini"), isEditable);
    }
    std::vector<std::string> Labels() const
    {
        std::vector<std::string> labels;
        for (std::size_t row = 0; row < form.Rows().size(); ++row)
            labels.push_back(form.LabelOf(row));
        return labels;
    }
    // Finds the first row of the field, which in a repeated group is that of the first repetition.
    // A missing field is reported but does not stop the test, and the result is then the number of
    // rows.
    std::size_t RowOf(std::string_view field) const
    {
        const auto row = std::ranges::find_if(
            form.Rows(), [&](const qv::FormRow& one) { return one.IsValue() && one.field->name == field; });
        EXPECT_NE(row, form.Rows().end()) << field;
        return static_cast<std::size_t>(row - form.Rows().begin());
    }
    // Returns the error text, which is empty when the value was accepted.
    std::string Type(std::string_view field, std::string_view typed)
    {
        return form.Set(RowOf(field), typed).GetMessage();
    }
    std::string Shown(std::string_view field) const { return form.TextOf(RowOf(field)); }

    // The form is built on the edit, so the edit must be declared first.
    qv::ObjectEdit edit{database};
    qv::AttributeForm form{edit};
};

} // namespace

TEST_F(AttributeFormTest, RowsStandInTheOrderOfTheRegisterWithGroupsTogether)
{
    Open(Make("SHED", {{"USE", "a"}}));
    EXPECT_THAT(Labels(), ElementsAre("Number", "X", "Y", "Kind", "Size", "Rounded", "Direction", "Built", "Seen",
                                      "Floors", "Note", "Code of a related object", "Usage (1)", "Use", "Share",
                                      "Usage (koniec)", "Shown", "Town", "Street", "Wood"));
    // What only shows leaves out empty fields.
    Open(Make("SHED", {{"NOTE", "old"}}), false);
    // The empty fields are gone, and so are the head and tail of the empty group.
    EXPECT_THAT(Labels(), ElementsAre("X", "Y", "Note"));
}

TEST_F(AttributeFormTest, ATypedValueIsStoredOrNothingChanges)
{
    Open(Make("HOUSE"));
    struct Case
    {
        const char *field, *typed, *shown;
        // Part of the expected message; an empty hint means that the value must be accepted.
        std::string hint;
    };
    // The cases build on each other, for they edit one object. After a refusal the value of an
    // earlier case must still show: "two" leaves the 2, and 2023-02-29, a day that does not exist,
    // leaves 2023-05-12.
    for (const Case& one : {Case{"FLOORS", "2", "2", ""},
                            {"FLOORS", "two", "2", "całkowitą"_pl},
                            {"SIZE", "0,25", "0.2500", ""},
                            {"SIZE", "x", "0.2500", "zmiennoprzecinkową"_pl},
                            {"KIND", "garage", "02 - Garage", ""},
                            {"KIND", "99", "02 - Garage", "z listy"},
                            {"BUILT", "12.05.2023", "2023-05-12", ""},
                            {"BUILT", "2023-02-29", "2023-05-12", "rrrr-mm-dd"},
                            {"NOTE", "", "", ""},
                            {"NOTE", "a text with more letters than the field can hold", "", "za długi"_pl},
                            {"_X", "100,5", "100.50", ""}}) {
        const std::string message = Type(one.field, one.typed);
        EXPECT_THAT(message, HasSubstr(one.hint)) << one.typed;
        EXPECT_EQ(message.empty(), one.hint.empty()) << one.typed;
        EXPECT_EQ(Shown(one.field), one.shown) << one.typed;
    }
    // The coordinate row writes to the position of the object, not just to the text shown.
    EXPECT_EQ(edit.Object().position.x, 100.5);
}

TEST_F(AttributeFormTest, AValueBringsTheOneThatItDependsOn)
{
    Open(Make("PIPE"));
    EXPECT_EQ(Type("MEDIUM", "water"), "");
    EXPECT_THAT(form.OfferedFor(RowOf("STATE")), ElementsAre("1 - hot"));
    // With the medium cleared, the state typed next fits more than one medium, so none may be
    // filled in for it.
    EXPECT_EQ(Type("MEDIUM", ""), "");
    EXPECT_EQ(Type("STATE", "1"), ""); // of water and of steam
    EXPECT_EQ(Shown("MEDIUM"), "");
}

TEST_F(AttributeFormTest, RepetitionsComeAndGoWithTheirReasons)
{
    Open(Make("HOUSE", {{"USE", "a"}}));
    // Looked up on each call, because every added or removed repetition moves the closing row.
    const auto tail = [&] {
        return static_cast<std::size_t>(
            std::ranges::find(form.Rows(), qv::FormRow::Kind::GroupTail, &qv::FormRow::kind) - form.Rows().begin());
    };
    // The repetition must exist, since the search has no other end.
    const auto head = [&](std::uint32_t occurrence) {
        std::size_t row = 0;
        while (form.Rows()[row].kind != qv::FormRow::Kind::GroupHead || form.Rows()[row].occurrence != occurrence)
            ++row;
        return row;
    };
    // AddOccurrence returns the value row of the new repetition, so a reason or a text can be set
    // on it at once.
    const std::size_t second = form.AddOccurrence(tail());
    EXPECT_EQ(form.Rows()[second].occurrence, 1U);
    EXPECT_FALSE(form.SetReason(second, NILREASON::Missing).IsError());
    const std::size_t third = form.AddOccurrence(tail());
    EXPECT_FALSE(form.Set(third, "b").IsError());
    // The closing row carries the number of repetitions, here 3, while the repetitions themselves
    // count from 0.
    EXPECT_EQ(form.Rows()[tail()].occurrence, 3U);

    // The later repetitions move up by one: the reason goes from 1 to 0 and the "b" from 2 to 1.
    // Reasons and values must move together.
    form.RemoveOccurrence(head(0));
    EXPECT_EQ(form.ReasonOf(head(0) + 1), NILREASON::Missing);
    EXPECT_EQ(form.TextOf(head(1) + 1), "b - work");
    form.RemoveOccurrence(head(0));
    form.RemoveOccurrence(head(0));
    EXPECT_EQ(form.Rows()[tail()].occurrence, 1U); // the last one stays, empty
    EXPECT_EQ(form.TextOf(head(0) + 1), "");

    // "<brak>" takes a reason back, too.
    EXPECT_FALSE(form.SetReason(head(0) + 1, NILREASON::Unknown).IsError());
    EXPECT_FALSE(form.SetReason(head(0) + 1, NILREASON::None).IsError());
    EXPECT_EQ(form.ReasonOf(head(0) + 1), NILREASON::None);
}

TEST_F(AttributeFormTest, EachRepetitionOfAGroupHasItsOwnParentValue)
{
    MapObject pipe(Code("PIPE"));
    Set(pipe, "MAKER", "North", 0);
    Set(pipe, "MAKER", "South", 1);
    Open(std::move(pipe));
    // A repetition takes three rows: head, maker and model. The same model is therefore 3 rows
    // further down, and its maker is one row above it.
    const std::size_t first = RowOf("MODEL"), second = first + 3; // after a head and the maker
    EXPECT_THAT(form.OfferedFor(first), ElementsAre("n1 - long"));
    EXPECT_THAT(form.OfferedFor(second), ElementsAre("s1 - short"));
    // A model of the other maker brings its maker along, in its own repetition only. Here "n1"
    // turns South into North, and "s1" below changes the first repetition while the second keeps
    // North.
    EXPECT_EQ(form.Set(second, "n1").GetMessage(), "");
    EXPECT_EQ(form.TextOf(first - 1), "North");
    EXPECT_EQ(form.TextOf(second - 1), "North");
    EXPECT_EQ(form.Set(first, "s1").GetMessage(), "");
    EXPECT_EQ(form.TextOf(first - 1), "South");
    EXPECT_EQ(form.TextOf(second - 1), "North");
}
