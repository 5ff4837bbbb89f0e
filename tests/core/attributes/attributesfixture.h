// A database on a small register whose fields have every type, with groups, nil reasons, lists and templates.
#pragma once

#include "../register/smallregister.h"
#include "core/attributes/attributes.h"
#include "core/database/gdatabase.h"
#include "qvcommon/text/codepage.h"

// Each test gets a register and an empty database of its own. Make builds an object that is not
// yet in the database, Set and Relate complete it, and Add hands it over. The look-ups of codes
// and handles are dereferenced directly, so a test must use names that the register below has.
class AttributesTest : public testing::Test
{
public:
    AttributesTest() : codes(LoadRegister()), database(*codes) {}

    const CODESTC& Code(std::string_view name) const { return *codes->GetCodeByName(name); }

    using Values = std::initializer_list<std::pair<std::string_view, std::string_view>>;
    // The object stays outside the database, but its texts are already kept there, so it belongs
    // to this database only. Values are set in the order given.
    MapObject Make(std::string_view code, Values values = {}, const CQvPoint2& place = {1, 2}) const
    {
        MapObject object(Code(code), place);
        for (const auto& [field, value] : values)
            Set(object, field, value);
        return object;
    }

    // As stored, without any test or conversion.
    void Set(MapObject& object, std::string_view field, std::string_view value, std::uint32_t occurrence = 0) const
    {
        // Looked up for the code of the object, so a field that only another group has fails here.
        // The assertion leaves just this method: the test goes on without the value, but counts as
        // failed.
        const FIELDDEFSTC* definition = codes->GetCodeFieldDef(field, object.code);
        ASSERT_NE(definition, nullptr) << field;
        std::string_view description;
        // Runs to the end, so of several entries with the same value the last description counts.
        // A value outside the list is stored with an empty one, which lets tests use values such
        // as 77 for KIND.
        for (const FIELDVALUESTC& allowed : definition->values)
            if (allowed.value == value)
                description = allowed.description;
        SetEntry(object.EditParts().attributes, *definition, database.Texts().Add(value), occurrence,
                 database.Texts().Add(description));
    }

    // Takes the object by value; later changes to the caller's copy do not reach the database, so
    // values and relations have to be set before.
    OBJHANDLE Add(MapObject object) { return database.AddObject(std::move(object)); }
    // For lines and areas: each place becomes a vertex in the database, and the object refers to
    // it by index, in the order given.
    OBJHANDLE AddShape(std::string_view code, std::initializer_list<CQvPoint2> places)
    {
        MapObject object(Code(code));
        for (const CQvPoint2& place : places)
            object.EditParts().visible.push_back({database.AddVertexPoint(place).Index(), {}});
        return database.AddObject(std::move(object));
    }
    // Only for handles of objects that are in the database. The reference is const, so tests
    // change an object before they add it.
    const MapObject& Get(OBJHANDLE handle) const { return *database.GetObjectByHandle(handle); }

    // Enters the relation in `object` alone; the other object is neither looked up nor changed,
    // and a test that needs both directions must relate it too.
    void Relate(MapObject& object, std::string_view relation, OBJHANDLE other) const
    {
        object.EditParts().relations.push_back({codes->GetRelation(relation), other, false});
    }

private:
    static std::unique_ptr<CGCodeRegister> LoadRegister()
    {
        // GRUPA opens a group, POLE adds a field, the WART lines after it list its values, and KOD
        // adds a code. Expected texts in the tests hang on single columns: SIZE has unit 2 and 4
        // decimals, so 15000 is shown as 1.5000. STATE lists the value 1 twice, for water and for
        // steam. Before changing a line, look for the tests that use its field; a new field or
        // code disturbs less.
        constexpr const char* Text = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Corners,CORNERS,Corners
POLE=_code,1,2,8,0,0,Kod
KOD=100,CORNER,Corner,64,0,,0,0,0
GRUPA=Houses,HOUSES,2,Houses
POLE=_code,1,2,8,0,0,Kod
WART=HOUSE,A house
WART=SHED,A shed
POLE=_identifier,2,1,8,0,0,Id
POLE=_status,3,2,8,0,0,State
WART=1,current
WART=0,removed
POLE=_number,5,6,0,0,0,Number
POLE=_X,6,3,0,11,2,X,0,,-2000000,10000000
POLE=_Y,7,3,0,11,2,Y,0,,-2000000,10000000
POLE=KIND,10,2,256,0,0,Kind
WART=01,Budynek,bud
WART=02,Garage,gar
WART=,Nothing
WART=10,,x
POLE=SIZE,11,3,256,2,4,Size
POLE=ROUND,12,3,0,2,0,Rounded
POLE=TURN,13,3,0,20,0,Direction
POLE=BUILT,14,5,0,0,0,Built
POLE=SEEN,15,7,0,0,0,Seen
POLE=FLOORS,16,4,0,0,0,Floors,0,,0,60
POLE=NOTE,17,1,0,0,0,Note,0,,,,10
POLE=OWN,18,2,0,0,0,Code of a related object
WART=SHED,A shed
POLE=USE,20,2,256,0,0,Use,0,Usage
WART=a,living,l
WART=b,work,w
POLE=SHARE,21,3,256,0,1,Share,0,Usage
POLE=SHOWN,20,1,0,0,0,Shown,0,,,,20,,NOTE+'!'
POLE=MJS.n,40,9,0,0,0,Town,0,,,,64
POLE=ULI.n,41,9,0,0,0,Street,0,,,,64
NAZWA=_number ' ' KIND.d _name
KOD=201,HOUSE,House,1,0,,255,0,0
KOD=202,SHED,Shed,1,0,,255,0,0
POLE=WOOD,50,1,0,0,0,Wood
GRUPA=Fittings,FITTINGS,Fittings
POLE=_code,1,2,8,0,0,Kod
POLE=_number,5,1,0,0,0,Number
POLE=MPD,10,1,0,0,0,Method
KOD=301,GULKOP,Valve,1,0,,255,0,0
KOD=302,GULEJN,Cable,1,0,,255,0,0
GRUPA=Marks,MARKS,Marks
POLE=_code,1,2,8,0,0,Kod
POLE=_number,5,1,0,0,0,Number
POLE=NRI,6,1,0,0,0,Previous number
POLE=KIND,10,2,256,0,0,Kind
WART=01,Budynek
POLE=NOTE,17,1,0,0,0,Note
POLE=SOURCE,18,1,16,0,0,Source
POLE=KRG.n,64,9,0,0,0,Job,0,,,,64
POLE=KRG.d,65,1,0,0,0,Job description
POLE=KRUSKK,69,1,0,0,0,Survey report
POLE=NKW,70,1,0,0,0,Land register
POLE=_s.Jednostka_ewidencyjna.n,66,9,0,0,0,Unit
POLE=_s.Obręb.n,67,9,0,0,0,Precinct
POLE=_s.Arkusz_ewidencyjny.n,68,9,0,0,0,Sheet
NAZWA=_number
KOD=401,MARK,Mark,1,0,,255,0,0,A
KOD=402,SIGN,Sign,16,0,,255,0,0,A
KOD=403,POLE,Pole,1,0,,255,0,0,B
KOD=404,WIRE,Wire,2,0,,255,0,2060,A,100
KOD=406,PLOT,Plot,4,0,,255,0,2060,A,100
KOD=405,CABLE,Cable,2,0,,255,0,2060,A,301
GRUPA=Pipes,PIPES,Pipes
POLE=_code,1,2,8,0,0,Kod
POLE=FNP,10,1,0,0,0,Function
POLE=WIA,11,2,4,0,0,Several
WART=0,Nie
WART=1,Tak
POLE=LPW,12,4,256,0,0,How many
POLE=SSN,13,3,256,0,0,Diameter
POLE=WPO,14,3,256,0,0,Width
POLE=WPI,15,3,256,0,0,Height
POLE=MEDIUM,16,1,0,0,0,Medium
POLE=STATE,17,2,0,0,0,State of the medium,0,,,,,MEDIUM
WART=1,hot,,water
WART=1,hot,,steam
WART=2,any
POLE=MAKER,20,1,0,0,0,Maker,0,Pieces
POLE=MODEL,21,2,0,0,0,Model,0,Pieces,,,,MAKER
WART=n1,long,,North
WART=s1,short,,South
KOD=501,PIPE,Pipe,2,2,,255,0,2060,A,100
RELACJA=Part of,Part,Whole,,1033
OBIEKTY1=HOUSES,FITTINGS
OBIEKTY2=HOUSES,FITTINGS
RELACJA=Plain,Part,Whole,,9
OBIEKTY1=HOUSES
OBIEKTY2=HOUSES
RELACJA=Single,Part,Whole,,10
OBIEKTY1=HOUSES
OBIEKTY2=HOUSES
)"_pl;
        return LoadSmallRegister(Text);
    }

protected:
    // Stands before `database`, which is built on the register and must be destroyed before it.
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
};
