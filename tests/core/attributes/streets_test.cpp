/*
 * Checks when two addresses count as having the same house number, and how addresses are tied to
 * streets. CheckObjectDuplicates compares the number within street and locality, taking the street
 * from the name or from a relation. Ties are relations between objects, so changing a name or
 * adding a street of the same name leaves them alone. Addresses have to be in the database before
 * a Street that names their handles is made.
 */
#include "../exchange/jobfixture.h"
#include "core/attributes/streets.h"
#include "core/checks/duplicates.h"
#include "core/editing/objectedit.h"
#include "qvcommon/text/codepage.h"
#include "qvcommon/text/numbers.h"

#include <gmock/gmock.h>

namespace {

class Streets : public JobTest
{
protected:
    MapObject Address(const char* number, std::string_view street, std::string_view locality = "Wzorcowo")
    {
        // The counter moves each address one metre on, so no two made here share a position.
        MapObject address(*codes->GetCodeByName("GEPADR"), {5700000, 6500000.0 + ++places_});
        Set(address, "_number", number);
        Set(address, "ULI.n", street);
        Set(address, "MJS.n", locality);
        return address;
    }
    MapObject Street(std::string_view name, std::initializer_list<OBJHANDLE> addresses)
    {
        MapObject street = Shape("GELULI", {AddCorner(5700100, 6500000), AddCorner(5700100, 6500100)});
        Set(street, "ULI.n", name);
        Set(street, "MJS.n", "Wzorcowo");
        for (const OBJHANDLE address : addresses)
            street.EditParts().relations.push_back({codes->GetRelation("Adresy przy ulicy"), address, false});
        return street;
    }

private:
    int places_ = 0;
};

} // namespace

TEST_F(Streets, HaveHouseNumbersOfTheirOwn)
{
    database.AddObject(Address("11", "Polna"));
    database.AddObject(Address("9", "Polna"));
    const OBJHANDLE ninth = database.AddObject(Address("9", "Lipowa"));
    database.AddObject(Address("7", "", "Wzorcowo")); // a village without streets
    // It has no street name of its own, but Lipowa ties it: number 5 is therefore taken there and
    // free in Polna.
    const OBJHANDLE tied = database.AddObject(Address("5", ""));
    database.AddObject(Street("Lipowa", {tied}));
    // An empty locality does not set addresses apart, so 9 in Lipowa stays taken. Number 7 has no
    // street and clashes only with a candidate that has none either.
    const struct
    {
        const char *number, *street, *locality;
        bool isTaken;
    } cases[] = {{"11", "Lipowa", "Wzorcowo", false}, {"9", "Lipowa", "Wzorcowo", true},
                 {"9", "Lipowa", "Zagórze", false},   {"9", "Lipowa", "", true},
                 {"7", "Lipowa", "Wzorcowo", false},  {"7", "", "Wzorcowo", true},
                 {"5", "Lipowa", "Wzorcowo", true},   {"5", "Polna", "Wzorcowo", false}};
    for (const auto& [number, street, locality, isTaken] : cases)
        EXPECT_EQ(CheckObjectDuplicates(database, Address(number, street, locality)).kinds.Has(Duplicate::Number),
                  isTaken)
            << number << street << locality;
    // The message has to lead to the other address, by its coordinate with two decimals.
    const std::string named = CheckObjectDuplicates(database, Address("9", "Lipowa")).error.GetMessage();
    EXPECT_THAT(named, testing::HasSubstr(qv::FormatFixed(database.GetObjectByHandle(ninth)->position.y, 2)));

    // Its number was no double in the other street.
    MapObject moved = *database.GetObjectByHandle(database.AddObject(Address("11", "Lipowa")));
    const MapObject before = moved;
    Set(moved, "ULI.n", "Polna");
    EXPECT_EQ(CheckObjectDuplicates(database, moved, {}, &before).kinds, Duplicate::Number);
}

TEST_F(Streets, AreTiedByHandWhateverTheNamesSay)
{
    const OBJHANDLE house = database.AddObject(Address("1", "Polna")),
                    polna = database.AddObject(Street("Polna", {house}));
    const OBJHANDLE waiting = database.AddObject(Address("2", "Nowa"));
    // Clears the marks left by adding, so that a later change to this address would show.
    database.SetObjectFlags(waiting, AnyChange, {});
    MapObject renamed = *database.GetLiveObject(house);
    Set(renamed, "ULI.n", "Nowa");
    ASSERT_FALSE(qv::StoreChanged(database, renamed).IsError());
    qv::ObjectEdit street(database);
    street.BeginNew(Street("Nowa", {}));
    ASSERT_FALSE(street.Commit().error.IsError());
    // The relation was given to the street alone, yet the house has it too, and after the rename
    // it still leads to Polna.
    ASSERT_EQ(database.GetLiveObject(house)->Parts().relations.size(), 1U);
    EXPECT_EQ(database.GetLiveObject(house)->Parts().relations.front().other, polna);
    EXPECT_FALSE(database.GetLiveObject(waiting)->flags.HasAny(AnyChange));
}
