// A point that the user gives by its number. Several may have the same one; then the user says which is meant.
#pragma once

#include "core/selection/numberedpoints.h"
#include "gui/picks/objectchooser.h"
#include "gui/picks/placeofwork.h"

namespace qv {

// A point in a list, whose code, name, X and Y can be typed into four cells side by side.
struct ListedPoint
{
    std::string code, name;
    CQvPoint2 point = {};
    OBJHANDLE object = {}; // that the place was taken from; none when it was typed
    bool isFound = false;  // by what was typed last

    bool HasPlace() const { return IsSet(point.x) && IsSet(point.y); }
    // True when the point has moved on the map since.
    bool FollowMap(const CGDatabase& database)
    {
        const MapObject* taken = database.GetLiveObject(object);
        if (!taken || point == CQvPoint2(taken->position))
            return false;
        point = taken->position;
        return true;
    }
};

class PointByName
{
public:
    // The names are typed into the window.
    PointByName(Workplace& place, QWidget& window) : place_(place), window_(window) {}

    // Also while `take` gets the chosen one.
    bool IsAsking() const { return chooser_.IsOpen(); }

    // Of one code when that is given. False without any such point. Otherwise `take` gets it: at once when it is the
    // only one, else once it is chosen. `last` is the point that the user goes on from.
    bool Find(std::string_view name, std::string_view code, const CQvPoint2& last,
              const CGSelectSingleObjDlg::Chosen& take)
    {
        chooser_.Close();
        const std::vector<OBJHANDLE> found =
            FindPointsByName(place_.Database(), name, code, PlaceOfWork(place_.View(), last));
        if (found.size() == 1)
            take(found.front());
        else if (!found.empty())
            Ask(found, take);
        return !found.empty();
    }

private:
    void Ask(const std::vector<OBJHANDLE>& found, const CGSelectSingleObjDlg::Chosen& take)
    {
        chooser_.Open(place_, window_, found, {}, take);
        chooser_.Window()->ProposeFirst();
    }

    Workplace& place_;
    QWidget& window_;
    ObjectChooser chooser_;
};

} // namespace qv
