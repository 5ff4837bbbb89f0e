// A job with shapes written as text, on a register with conduits, devices and parcels.
#pragma once

#include "../register/smallregister.h"
#include "core/checks/objectanalysis.h"
#include "core/register/offices.h"
#include "qvcommon/text/codepage.h"

#include <sstream>

class AnalysisTest : public testing::Test
{
protected:
    AnalysisTest() : codes(LoadRegister()), database(*codes)
    {
        JobData job;
        job.ucs = *GetAllowedUcs("2000_18", 0);
        database.SetJob(job);
    }

    const CODESTC& Code(std::string_view name) const { return *codes->GetCodeByName(name); }

    static CQvPoint2 Place(double north, double east) { return {5'700'000 + north, 6'500'000 + east}; }

    // "0,0> 0,9( 9,9a": each vertex by its place in metres, then its marks: > outer contour, o hole, ( arc, * gap,
    // a first edge, b second edge.
    std::vector<VERTSTC> Vertices(const std::string& text)
    {
        std::vector<VERTSTC> vertices;
        std::istringstream words(text);
        for (std::string word; words >> word;) {
            std::istringstream vertex(word);
            double north = 0, east = 0;
            char comma = 0;
            vertex >> north >> comma >> east;
            VertexFlags flags;
            for (char mark = 0; vertex >> mark;)
                flags |= mark == '>'   ? VertexFlag::OuterContour
                         : mark == 'o' ? VertexFlag::Hole
                         : mark == '(' ? VertexFlag::ArcStart
                         : mark == '*' ? VertexFlag::Gap
                         : mark == 'a' ? VertexFlag::FirstEdge
                                       : VertexFlag::SecondEdge;
            vertices.push_back({database.AddVertexPoint(Place(north, east)).Index(), flags});
        }
        return vertices;
    }

    MapObject Make(const CODESTC& code, const std::string& visible, const std::string& primary = {})
    {
        MapObject object(code);
        object.EditParts().visible = Vertices(visible);
        object.EditParts().primary = Vertices(primary);
        return object;
    }

    void Set(MapObject& object, std::string_view field, std::string_view value) const
    {
        SetEntry(object.EditParts().attributes, *codes->GetCodeFieldDef(field, object.code),
                 database.Texts().Add(value));
    }

    OBJHANDLE AddPoint(std::string_view code, const CQvPoint2& place, std::string_view number = {})
    {
        MapObject point(Code(code), place);
        if (!number.empty())
            Set(point, "_number", number);
        return database.AddObject(std::move(point));
    }

    const MapObject& Get(OBJHANDLE handle) const { return *database.GetObjectByHandle(handle); }

    int Check(const MapObject& object, AnalysisParts parts) const
    {
        return CheckObjectDefinition(database, object, parts).error.GetCode();
    }

private:
    static std::unique_ptr<CGCodeRegister> LoadRegister()
    {
        constexpr const char* Text = R"([TABLICE]
WERSJA=V.9
SYSTEM=PLANORIS V
KATEGORIA=EGiB,Ewidencja
GRUPA=Corners,CORNERS,Corners
POLE=_code,1,2,8,0,0,Kod
KOD=100,CORNER,Corner,64,0,,0,0,0
GRUPA=Punkty graniczne,STONES,Stones
POLE=_code,1,2,8,0,0,Kod
POLE=_number,5,1,0,0,0,Number
NAZWA=_number
KOD=101,GEPPGD,Stone,1,0,,255,0,0
KOD=102,GEPPGO,Stone of the precinct,1,0,,255,0,0
GRUPA=Devices,DEVICES,Devices
POLE=_code,1,2,8,0,0,Kod
POLE=_number,5,1,0,0,0,Number
KOD=111,GSPPRB,Device,1,0,,255,0,0
KOD=112,TREE,Tree,1,0,,255,0,0
GRUPA=Conduits,CONDUITS,Conduits
POLE=_code,1,2,8,0,0,Kod
POLE=_number,5,1,0,0,0,Number
POLE=NRI,6,1,0,0,0,Previous number
POLE=FNP,10,1,0,0,0,Function
KOD=201,CABLE,Cable,2,1,,255,0,2060,,100,111
KOD=202,PIPE,Pipe,2,2,,255,0,2060,,100,111
GRUPA=Parcels,PARCELS,Parcels
POLE=_code,1,2,8,0,0,Kod
POLE=_number,5,1,2,0,0,Number
POLE=NRI,6,1,0,0,0,Previous number
POLE=IDD,7,1,0,0,0,Identifier,1
POLE=_s.Jednostka_ewidencyjna.n,8,1,0,0,0,Unit
POLE=_s.Obręb.n,9,1,0,0,0,Precinct
NAZWA=_number
KOD=301,GESDZI,Parcel,4,0,,255,0,2060,,100,101,102
GRUPA=Documents,DOCUMENTS,Documents
POLE=_code,1,2,8,0,0,Kod
KOD=401,DEED,Deed,8,0,,0,0,0
RELACJA=Deeds,Deed,Subject,,25
OBIEKTY1=DEED
OBIEKTY2=PARCELS
RELACJA=Plans,Deed,Subject,,17
OBIEKTY1=DEED
OBIEKTY2=PARCELS
)"_pl;
        return LoadSmallRegister(Text);
    }

protected:
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;
};
