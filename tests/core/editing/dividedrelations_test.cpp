/*
 * Tests which relations an object keeps when it is made from another, as a part of a divided one
 * or as a copy beside it. A relation stays when the partner can be tied to several such objects
 * and goes when the partner takes just one. ShareRelations decides this for parts, KeepOwnPartners
 * for copies, and NextPoint for the points of a series.
 */
#include "../exchange/jobfixture.h"
#include "core/editing/dividedrelations.h"
#include "core/editing/newobject.h"
#include "qvcommon/text/codepage.h"

#include <gmock/gmock.h>

using DividedRelations = JobTest;

// An address lies at one piece of the street.
TEST_F(DividedRelations, APartKeepsThePartnerThatTakesNoOther)
{
    const auto tie = [&](const char* relation, const char* code) {
        return OBJRELSTC{codes->GetRelation(relation),
                         database.AddObject(MapObject(*codes->GetCodeByName(code), {1, 2}))};
    };
    const OBJRELSTC address = tie("Adresy przy ulicy", "GEPADR"), document = tie("Dokumenty obiektów"_pl, "GOIDOK");
    const MapObject whole = Shape("GELULI", {AddCorner(0, 0), AddCorner(0, 9)});
    MapObject next = whole;
    next.EditParts().relations = {address, document}; // given to the part before
    // Both parts get the full vertex list, so geometry favours neither of them. Index 1 picks the
    // second, which has to leave the address to the first.
    const std::vector<std::vector<VERTSTC>> lists(2, {whole.Parts().visible.begin(), whole.Parts().visible.end()});
    qv::ShareRelations(database, whole, false, lists, 1, next);
    EXPECT_THAT(next.Parts().relations, testing::ElementsAre(document));
}

// The next house of an estate is like the one before it, but has its own parcel and address.
TEST_F(DividedRelations, ACopyBesideItsSourceTakesOnlyWhatNeighboursShare)
{
    const auto add = [&](const char* code) {
        return database.AddObject(MapObject(*codes->GetCodeByName(code), {1, 2}));
    };
    const auto tie = [&](const char* relation, OBJHANDLE other, bool otherIsFirst) {
        return OBJRELSTC{codes->GetRelation(relation), other, otherIsFirst};
    };
    const auto shape = [&](const char* code) {
        return database.AddObject(Shape(code, {AddCorner(0, 0), AddCorner(0, 9), AddCorner(9, 0)}));
    };
    const OBJRELSTC address = tie("Adresy budynków"_pl, add("GEPADR"), false),
                    ownAddress = tie("Adresy budynków"_pl, add("GEPADR"), false),
                    parcel = tie("Budynki na działkach"_pl, shape("GESDZI"), true),
                    document = tie("Dokumenty obiektów"_pl, add("GOIDOK"), false),
                    house = tie("Adresy budynków"_pl, shape("GESBUD"), true),
                    street = tie("Adresy przy ulicy", shape("GELULI"), true),
                    itsAddress = tie("Adresy przy ulicy", address.other, false);
    // The direction of a relation matters. Seen from an address, the street may be copied, since
    // many addresses lie at one street; seen from the street, the address may not, though the
    // relation is the same. What the object had of its own survives even where a copied partner in
    // the same relation is dropped: ownAddress stays, address goes. The order is checked as well,
    // with copied partners first and own ones after them.
    const struct
    {
        const char* code;
        std::vector<OBJRELSTC> own, copied, expected;
    } cases[] = {{"GESBUD", {}, {address, parcel, document}, {document}},
                 {"GESBUD", {ownAddress}, {address, document}, {document, ownAddress}},
                 {"GEPADR", {}, {house, street}, {street}},
                 {"GELULI", {}, {itsAddress}, {}}};
    for (const auto& [code, own, copied, expected] : cases) {
        MapObject object(*codes->GetCodeByName(code));
        object.EditParts().relations = copied;
        qv::KeepOwnPartners(own, object);
        EXPECT_THAT(object.Parts().relations, testing::ElementsAreArray(expected)) << code;
    }
    MapObject measured(*codes->GetCodeByName("GEPADR"));
    measured.EditParts().relations = {house, street};
    EXPECT_THAT(qv::NextPoint(database, *measured.code, measured).Parts().relations, testing::ElementsAre(street))
        << "the next one of a series lies at another house";
}
