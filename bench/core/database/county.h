// A generated county: rows of parcels that share their boundary points, each with a house, a fence and an address.
#pragma once

#include "core/database/gdatabase.h"
#include "core/operationhost.h"
#include "core/register/coderegister.h"
#include "qvcommon/files/paths.h"

#include <cmath>
#include <stdexcept>

// The constructor only loads the register and creates the database on it; the objects reach the
// database when the caller hands the result of MakeObjects to it. Those objects point to codes and
// fields of this register and use texts of this database, so they belong to this county alone.
class County
{
public:
    // The parcels form a square and the root is cut to a whole number, so there may be fewer than
    // asked for: 200'000 gives a side of 447 and 447 * 447 = 199'809 parcels.
    explicit County(int parcelCount)
        : side(static_cast<int>(std::sqrt(parcelCount))), codes(LoadRegister()), database(*codes)
    {
    }

    // Five objects for each parcel, and the corners of houses and fences.
    std::vector<MapObject> MakeObjects()
    {
        // A vertex names its point by number, counted over points alone in the order they are put
        // here. The order of the addPoint calls is therefore part of the data. The count is not
        // set back, so call this once for each county.
        std::vector<MapObject> objects;
        const auto addPoint = [&](const char* code, double x, double y) {
            objects.push_back(Make(code, {x, y}));
            return VERTSTC{points_++, {}};
        };
        // The boundary stones must come before all other points, because stone() works out their
        // numbers from row and column. A side of 447 needs 448 * 448 of them, one more each way
        // than there are parcels.
        for (int row = 0; row <= side; ++row)
            for (int column = 0; column <= side; ++column)
                addPoint("GEPPGD", row * Depth, column * Width);
        // With a side of 447, row 2 and column 3 give 2 * 448 + 3 = 899.
        const auto stone = [this](int row, int column) {
            return VERTSTC{static_cast<std::uint32_t>(row * (side + 1) + column), {}};
        };
        for (int row = 0; row < side; ++row) {
            for (int column = 0; column < side; ++column) {
                const double x = row * Depth, y = column * Width;
                objects.push_back(Make("GESDZI"));
                // The ring is closed by repeating its first stone. Neighbouring parcels name the
                // same stones, so moving one stone concerns up to four parcels.
                objects.back().EditParts().visible = {stone(row, column), stone(row + 1, column),
                                                      stone(row + 1, column + 1), stone(row, column + 1),
                                                      stone(row, column)};
                std::vector<VERTSTC> house;
                // The house is a rectangle of 12 by 10 that lies wholly within its parcel of 40 by
                // 25. FindByPosition in the database benchmarks looks for the first corner, at 8
                // and 5.
                for (const auto& [dx, dy] : {std::pair(8, 5), {20, 5}, {20, 15}, {8, 15}})
                    house.push_back(addPoint("PKTZAL", x + dx, y + dy));
                house.push_back(house.front());
                objects.push_back(Make("GESBUD"));
                objects.back().EditParts().visible = house;
                // The last vertex of the fence is a stone of the parcel and not a point of its
                // own, so the fence adds only two points.
                const std::vector<VERTSTC> fence = {addPoint("PKTZAL", x + 1, y + 1), addPoint("PKTZAL", x + 1, y + 20),
                                                    stone(row, column + 1)};
                objects.push_back(Make("BOLOGT"));
                objects.back().EditParts().visible = fence;
                // The number returned is not needed, but the address still takes one, so the next
                // house starts after it.
                addPoint("GEPADR", x + 4, y + 10);
            }
        }
        return objects;
    }

    // Row and column both stay below the side, so the stone is always the lowest corner of some
    // parcel. With a side of 447, seed 7919 gives row 320 and column 1131 % 447 = 237, thus x
    // 12'800 and y 5'925. The side must not be zero.
    CQvPoint2 AnyStone(unsigned seed) const
    {
        return {seed % static_cast<unsigned>(side) * Depth, seed / 7 % static_cast<unsigned>(side) * Width};
    }

    static constexpr double Depth = 40, Width = 25;
    int side;
    std::unique_ptr<CGCodeRegister> codes;
    CGDatabase database;

private:
    static std::unique_ptr<CGCodeRegister> LoadRegister()
    {
        qv::SilentHost host;
        auto loaded = CGCodeRegister::Load(qv::DataFolder() / "System_cfg/Demo/QvOrvex.ini", {}, host);
        if (loaded.IsError())
            throw std::runtime_error(loaded.error.GetMessageExt());
        // A member of a local variable is not moved on return by itself, and a unique_ptr cannot
        // be copied, so the move is needed.
        return std::move(loaded.value);
    }

    MapObject Make(const char* codeName, const CQvPoint2& position = {})
    {
        const CODESTC& code = *codes->GetCodeByName(codeName);
        MapObject object(code, position);
        // Plain vertex points leave before the counter advances, so they carry no attributes and
        // use up no identifier.
        if (code.type == CodeType::Vertex)
            return object;
        ++made_;
        std::vector<ATTRVALSTC>& values = object.EditParts().attributes;
        constexpr std::size_t ValuesOfObject = 12;
        values.reserve(ValuesOfObject);
        for (const FIELDDEFSTC& field : code.table->fields) {
            if (values.size() == ValuesOfObject)
                break;
            // Skipped fields do not count towards the twelve values.
            if (field.name == "_code" || field.name == "_status" || field.name == "_X" || field.name == "_Y")
                continue;
            // Identifiers are unique, numbers repeat after 5000 objects, and any other field has
            // at most a hundred different texts. Object 5003 gets the number 3 and texts ending in
            // 3.
            const std::string text = field.name == "_identifier" ? IdentifierOf(made_)
                                     : field.name == "_number"   ? std::to_string(made_ % 5000)
                                                                 : field.name + std::to_string(made_ % 100);
            values.push_back({&field, database.Texts().Add(text), {}, 0});
        }
        return object;
    }

public:
    // Pads with zeros to 32 characters: 42 becomes thirty zeros and 42. A 32-bit number has at
    // most ten digits, so the subtraction cannot go below zero.
    static std::string IdentifierOf(std::uint32_t number)
    {
        const std::string digits = std::to_string(number);
        return std::string(32 - digits.size(), '0') + digits;
    }

private:
    // Number of the next point, starting at 0, as the vertices use it.
    std::uint32_t points_ = 0;
    // Raised before it is used, so the first object with attributes has identifier 1.
    std::uint32_t made_ = 0;
};
