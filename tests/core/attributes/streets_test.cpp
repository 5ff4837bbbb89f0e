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
        MapObject address(*codes->GetCodeByName("GEPADR"), {5700000, 6500000.0 + ++places_});
        Set(address, "_number", number);
        Set(address, "ULI.n", street);
        Set(address, "MJS.n", locality);
        return address;
    }
    MapObject Street(std::string_view name, std::initializer_list<OBJHANDLE> addresses,
                     std::string_view locality = "Wzorcowo", double north = 5700100)
    {
        MapObject street = Shape("GELULI", {AddCorner(north, 6500000), AddCorner(north, 6500100)});
        Set(street, "ULI.n", name);
        Set(street, "MJS.n", locality);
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
    const OBJHANDLE tied = database.AddObject(Address("5", ""));
    database.AddObject(Street("Lipowa", {tied}));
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
    const std::string named = CheckObjectDuplicates(database, Address("9", "Lipowa")).error.GetMessage();
    EXPECT_THAT(named, testing::HasSubstr(qv::FormatFixed(database.GetObjectByHandle(ninth)->position.y, 2)));

    // Its number was no double in the other street.
    MapObject moved = *database.GetObjectByHandle(database.AddObject(Address("11", "Lipowa")));
    const MapObject before = moved;
    Set(moved, "ULI.n", "Polna");
    EXPECT_EQ(CheckObjectDuplicates(database, moved, {}, &before).kinds, Duplicate::Number);
}

TEST_F(Streets, TellOfAddressesThatNameAnotherOne)
{
    const OBJHANDLE first = database.AddObject(Address("1", "Polna")),
                    second = database.AddObject(Address("2", "Polna")),
                    variant = database.AddObject(Address("3", "ul. Polna"));
    const MapObject polna = Street("Polna", {first, variant}), lipowa = Street("Lipowa", {first, second});
    using testing::ElementsAre;
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, polna, {}), ElementsAre(variant)) << "a new one";
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, polna, polna), ElementsAre()) << "told before";
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, lipowa, polna), ElementsAre(first, second)) << "renamed";
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, lipowa, Street("Lipowa", {first})), ElementsAre(second))
        << "tied to it now";
    ASSERT_FALSE(database.EraseObject(first).IsError());
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, lipowa, polna), ElementsAre(second));
}

TEST_F(Streets, TellOfUntiedAddressesThatKeepTheFormerName)
{
    const OBJHANDLE untied = database.AddObject(Address("1", "Polna"));
    database.AddObject(Address("1", "Polna", "Zagórze"_pl));
    database.AddObject(Address("2", "Lipowa"));
    const OBJHANDLE street = database.AddObject(Street("Polna", {}));
    const MapObject before = *database.GetLiveObject(street);
    MapObject renamed = before;
    Set(renamed, "ULI.n", "Nowa");
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, renamed, before), testing::IsEmpty()) << "Polna is still there";
    ASSERT_FALSE(database.CommitObjectChange(renamed).IsError());
    EXPECT_THAT(qv::FindAddressesNamingOthers(database, renamed, before), testing::ElementsAre(untied));
}

TEST_F(Streets, TakeTheAddressesThatNameThem)
{
    const OBJHANDLE house = database.AddObject(Address("1", "Polna")),
                    polna = database.AddObject(Street("Polna", {house})),
                    lipowa = database.AddObject(Street("Lipowa", {})),
                    namesake = database.AddObject(Street("Lipowa", {}, "Zagórze"_pl));
    database.AddObject(Street("Nowa", {}, "Wzorcowo", 5700200));
    const OBJHANDLE nearest = database.AddObject(Street("Nowa", {}, "Wzorcowo", 5700020));
    database.AddObject(Street("Nowa", {}, "Zagórze"_pl, 5700010));
    const auto tiedTo = [&] { return database.GetLiveObject(house)->Parts().relations.front().other; };
    const struct
    {
        std::string_view street, locality;
        OBJHANDLE chosen, expected; // chosen: by hand, in the same edit
    } cases[] = {
        {"Lipowa", "Wzorcowo", {}, lipowa},     {"Lipowa", "Zagórze"_pl, {}, namesake},
        {"Lipowa", "Wzorcowo", {}, lipowa},     {"Lipowa", "Wzorcowo", namesake, lipowa},
        {"Lipowa", "Wzorcowo", polna, polna}, // nobody knows which of both he means
        {"Lipowa", "Wzorcowo", lipowa, lipowa}, {"Leśna"_pl, "Wzorcowo", {}, lipowa}, // it will be renamed next
        {"Nowa", "Wzorcowo", {}, nearest}};
    for (const auto& [street, locality, chosen, expected] : cases) {
        MapObject address = *database.GetLiveObject(house);
        Set(address, "ULI.n", street);
        Set(address, "MJS.n", locality);
        if (chosen)
            address.EditParts().relations.front().other = chosen;
        ASSERT_FALSE(qv::StoreChanged(database, address).IsError());
        EXPECT_EQ(tiedTo(), expected) << street << " " << locality;
        EXPECT_EQ(database.GetLiveObject(expected)->Parts().relations.size(), 1U);
    }
    EXPECT_TRUE(database.GetLiveObject(polna)->Parts().relations.empty());
}

TEST_F(Streets, AndTheirAddressesMoveToTheLocalityThatTheyName)
{
    const auto addLocality = [&](std::string_view name) {
        MapObject area = Shape("GESMSC", {AddCorner(5699000, 6499000), AddCorner(5701000, 6499000),
                                          AddCorner(5701000, 6501000), AddCorner(5699000, 6499000)});
        Set(area, "MJS.n", name);
        return database.AddObject(area);
    };
    const OBJHANDLE here = addLocality("Wzorcowo"), there = addLocality("Borek");
    for (int i = 0; i < 2; ++i)
        addLocality("Nowa");
    MapObject address = Address("1", ""), street = Street("Polna", {});
    address.EditParts().relations = {{codes->GetRelation("Adresy w miejscowości"_pl), here, true}};
    street.EditParts().relations = {{codes->GetRelation("Ulice w miejscowości"_pl), here, true}};
    for (const OBJHANDLE moved : {database.AddObject(address), database.AddObject(street)}) {
        const auto tiedAfter = [&](std::string_view locality) {
            MapObject object = *database.GetLiveObject(moved);
            Set(object, "MJS.n", locality);
            EXPECT_FALSE(qv::StoreChanged(database, object).IsError());
            return database.GetLiveObject(moved)->Parts().relations.front().other;
        };
        EXPECT_EQ(tiedAfter("Borek"), there);
        EXPECT_EQ(tiedAfter("Nowa"), there) << "two namesakes";
        EXPECT_EQ(tiedAfter("Zagórze"_pl), there) << "Borek will be renamed next";
        EXPECT_EQ(tiedAfter("Wzorcowo"), here);
    }
    EXPECT_EQ(database.GetLiveObject(here)->Parts().relations.size(), 2U);
    EXPECT_TRUE(database.GetLiveObject(there)->Parts().relations.empty());
}

// The names come first where a street is divided, and the new line is drawn afterwards.
TEST_F(Streets, TakeTheAddressesThatWaitedForThem)
{
    const OBJHANDLE house = database.AddObject(Address("1", "Nowa")), other = database.AddObject(Address("2", "Polna")),
                    away = database.AddObject(Address("1", "Nowa", "Zagórze"_pl)),
                    untied = database.AddObject(Address("3", "Nowa")),
                    polna = database.AddObject(Street("Polna", {house, other})),
                    far = database.AddObject(Street("Polna", {away}, "Zagórze"_pl));
    const auto tiesOf = [&](OBJHANDLE object) {
        std::vector<OBJHANDLE> ties;
        std::ranges::transform(database.GetLiveObject(object)->Parts().relations, std::back_inserter(ties),
                               &OBJRELSTC::other);
        return ties;
    };
    const OBJHANDLE nowa = database.AddObject(Street("Nowa", {}));
    using testing::ElementsAre;
    EXPECT_THAT(qv::SettleAddresses(database, nowa, {}), ElementsAre());
    EXPECT_THAT(tiesOf(nowa), ElementsAre(house));
    EXPECT_THAT(tiesOf(polna), ElementsAre(other));
    EXPECT_THAT(tiesOf(house), ElementsAre(nowa));
    EXPECT_THAT(tiesOf(away), ElementsAre(far));
    EXPECT_THAT(tiesOf(untied), ElementsAre());

    // The next piece of it takes none from the first.
    const OBJHANDLE next = database.AddObject(Street("Nowa", {}, "Wzorcowo", 5700010));
    EXPECT_THAT(qv::SettleAddresses(database, next, {}), ElementsAre());
    EXPECT_THAT(tiesOf(house), ElementsAre(nowa));
}
