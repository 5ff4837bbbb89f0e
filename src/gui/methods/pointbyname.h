// A point that the user gives by its number. Several may have the same one; then the user says which is meant.
#pragma once

#include "core/selection/areaselection.h"
#include "gui/picks/objectchooser.h"

namespace qv {

class PointByName
{
public:
    explicit PointByName(Workplace& place) : place_(place) {}

    // Of one code when that is given. False without any such point. Otherwise `take` gets it: at once when it is the only one, else once it is chosen.
    bool Find(std::string_view name, std::string_view code, const CGSelectSingleObjDlg::Chosen& take)
    {
        chooser_.Close();
        const std::vector<OBJHANDLE> found = FindPointsByName(place_.Database(), name, code);
        if (found.size() == 1)
            take(found.front());
        else if (!found.empty())
            chooser_.Open(place_, found, {}, take);
        return !found.empty();
    }

private:
    Workplace& place_;
    ObjectChooser chooser_;
};

} // namespace qv
