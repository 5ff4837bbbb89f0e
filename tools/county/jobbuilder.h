// Collects the records of a job in the form in which the database loads them.
#pragma once

#include "core/database/gdatabase.h"
#include "core/register/coderegister.h"

#include <array>
#include <initializer_list>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

class JobBuilder
{
public:
    using PointIndex = std::uint32_t;
    using Values = std::initializer_list<std::pair<std::string_view, std::string_view>>;
    struct MapScale
    {
        std::string_view name;
        double ground; // metres for a millimetre of paper
    };
    static constexpr MapScale LargeScales[] = {{"NMW250", 0.25}, {"NMW500", 0.5}, {"NMW1000", 1}};
    static constexpr MapScale SmallScales[] = {{"NMW2000", 2}, {"NMW5000", 5}, {"NMW10000", 10}};

    // A mistake in the names below is one of this program: they throw std::invalid_argument.
    JobBuilder(const CGCodeRegister& codes, qv::TextPool& texts) : codes_(codes), texts_(texts) {}

    // Places are rounded to the centimetre.
    OBJHANDLE Add(std::string_view code, Values values, const CQvPoint2& place = {});
    PointIndex AddPoint(std::string_view code, const CQvPoint2& place, Values values)
    {
        return Add(code, values, place).Index();
    }
    PointIndex AddCorner(const CQvPoint2& place) { return AddPoint("PKTZAL", place, {}); }
    OBJHANDLE AddLine(std::string_view code, std::span<const PointIndex> points, Values values = {});
    // The outline goes back to its first point by itself.
    OBJHANDLE AddArea(std::string_view code, std::span<const PointIndex> outline, Values values = {});

    // Of a list field only the value is given; its description comes from the register.
    void Set(OBJHANDLE object, std::string_view field, std::string_view value, std::uint32_t occurrence = 0);
    void SetNil(OBJHANDLE object, std::string_view field, NILREASON reason);
    void Relate(std::string_view relation, OBJHANDLE first, OBJHANDLE second);
    // Moves a label of the object to a place of its own in the given scales, `below` millimetres of paper under it.
    void PlaceLabel(OBJHANDLE object, std::string_view attribute, const CQvPoint2& place, double below,
                    std::span<const MapScale> scales = LargeScales);

    // For what another label says already.
    void HideLabel(OBJHANDLE object, std::string_view attribute);
    // Turns the symbol of a point, in all scales.
    void TurnSymbol(OBJHANDLE point, double azimuth);

    MapObject& Edit(OBJHANDLE object) { return objects_[static_cast<std::size_t>(object.Kind())][object.Index()]; }
    const CQvPoint2& PlaceOf(PointIndex point) { return Edit(OBJHANDLE(ObjectKind::Point, point)).position; }
    std::size_t Count() const; // without plain vertex points

    // Takes over all records of another one, which knew nothing of those here.
    void Append(JobBuilder&& other);
    std::vector<MapObject> TakeObjects();

private:
    void AddIdentifiers(); // the centre knows every object by one

    const CGCodeRegister& codes_;
    qv::TextPool& texts_;
    std::array<std::vector<MapObject>, 5> objects_; // by kind
    std::size_t plainPoints_ = 0;
};
