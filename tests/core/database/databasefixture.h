// A database on a small register: corners, boundary points, parcels, fences and documents.
#pragma once

#include "../register/smallregister.h"
#include "core/database/gdatabase.h"

class DatabaseTest : public testing::Test
{
public:
    DatabaseTest() : codes(LoadRegister()), database(*codes) {}

    // The name must be in the register text below, since the result of the lookup is dereferenced
    // unchecked.
    const CODESTC& Code(std::string_view name) const { return *codes->GetCodeByName(name); }

    OBJHANDLE AddCorner(double x, double y) { return database.AddVertexPoint({x, y}); }

    // Builds an object without storing it. A vertex keeps just the index of its point, so the
    // handles must be those of points, and an area has to name its first point again at the end to
    // be closed.
    MapObject Shape(std::string_view code, std::initializer_list<OBJHANDLE> points) const
    {
        MapObject object(Code(code));
        for (const OBJHANDLE point : points)
            object.EditParts().visible.push_back({point.Index(), {}});
        return object;
    }

    void Set(MapObject& object, std::string_view field, std::string_view value) const
    {
        const FIELDDEFSTC* definition = codes->GetCodeFieldDef(field, object.code);
        // A failed assertion leaves only this method; the caller goes on with the object
        // unchanged.
        ASSERT_NE(definition, nullptr) << field;
        SetEntry(object.EditParts().attributes, *definition, database.Texts().Add(value));
    }

    // As if it had come from the centre: with an identifier, and without marks of a change.
    OBJHANDLE AddDownloaded(MapObject object, std::string_view identifier)
    {
        // Lives until the method returns, so the object is stored while changes are not being
        // tracked.
        const CGDatabase::Untracked fromCentre(database);
        // The group of CORNER defines nothing but _code, so setting an identifier on a plain
        // corner would fail in Set.
        if (!object.IsVertexPoint())
            Set(object, "_identifier", identifier);
        const OBJHANDLE handle = database.AddObject(std::move(object));
        return handle;
    }

    // For handles that surely name a record. Edits are made on a copy of the result, which then
    // goes to CommitObjectChange.
    const MapObject& Get(OBJHANDLE handle) const { return *database.GetObjectByHandle(handle); }

private:
    static std::unique_ptr<CGCodeRegister> LoadRegister()
    {
        // The tests lean on details of this text: stones, parcels and fences have a _number,
        // parcels alone have USE, and in the Deeds relation a deed stands on the first side with a
        // parcel, stone or fence on the second.
        constexpr const char* Text = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Corners,CORNERS,Corners
POLE=_code,1,2,8,0,0,Kod
KOD=100,CORNER,Corner,64,0,,0,0,0
GRUPA=Points,POINTS,Points
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_creation_date,4,7,8,0,0,Created
POLE=_modification_date,5,7,8,0,0,Modified
POLE=_version_number,6,1,8,0,0,Version
POLE=_number,10,1,2,0,0,Number
POLE=BLP,30,1,256,0,0,Accuracy
KOD=101,STONE,Stone,1,0,,255,0,0
KOD=102,BOLT,Bolt,1,0,,255,0,0
GRUPA=Parcels,PARCELS,Parcels
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_creation_date,4,7,8,0,0,Created
POLE=_modification_date,5,7,8,0,0,Modified
POLE=_version_number,6,1,8,0,0,Version
POLE=_number,10,6,2,0,0,Number
POLE=NRI,11,1,2,0,0,Previous
POLE=_area,90,3,264,2,4,Area
POLE=USE,95,1,256,0,0,Use,0,Usage
POLE=_geodesy_area,91,3,8,2,4,Area
KOD=201,PARCEL,Parcel,4,0,,65280,0.25,2060,,100,101
GRUPA=Fences,FENCES,Fences
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_creation_date,4,7,8,0,0,Created
POLE=_modification_date,5,7,8,0,0,Modified
POLE=_version_number,6,1,8,0,0,Version
POLE=_number,10,1,2,0,0,Number
POLE=_length,90,3,8,2,2,Length
POLE=_geodesy_length,91,3,8,2,2,Length
KOD=301,FENCE,Fence,2,0,,0,0.18,2060,,100,101
GRUPA=Documents,DOCUMENTS,Documents
POLE=_code,1,2,8,0,0,Kod
POLE=_identifier,2,1,8,0,0,Id
POLE=_creation_date,4,7,8,0,0,Created
POLE=_modification_date,5,7,8,0,0,Modified
POLE=_version_number,6,1,8,0,0,Version
POLE=_number,10,1,2,0,0,Number
POLE=KRG.n,20,9,0,0,0,Job
POLE=MJS.n,21,9,0,0,0,Locality
KOD=401,DEED,Deed,8,0,,0,0,0
RELACJA=Deeds,Deed,Subject,,9
OBIEKTY1=DEED
OBIEKTY2=PARCEL,STONE,FENCE
)";
        return LoadSmallRegister(Text);
    }

protected:
    // Has to stay above database: members are built in this order, and the database is constructed
    // from *codes.
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
};
