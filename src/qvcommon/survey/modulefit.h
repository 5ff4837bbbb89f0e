// Fits modules that share points onto each other and onto known points, each moved and turned but not bent.
#pragma once

#include "qvcommon/survey/modules.h"

#include <optional>
#include <span>
#include <vector>

namespace qv {

class ModuleFit
{
public:
    // `positions`: of all points; an unset one is looked for.
    ModuleFit(std::vector<Module*> members, std::span<const CQvPoint2> positions);

    // Afterwards the members' points have their places in the common frame, and known lengths.
    // The index of a member that the others leave loose when there is one; then nothing has changed.
    std::optional<std::size_t> Run();

private:
    struct Pose
    {
        CQvPoint2 station{0, 0};
        double azimuth = 0;
    };
    // A point of a member that is known or that another member has, too.
    struct Sight
    {
        std::size_t member;
        std::size_t index;
        std::ptrdiff_t tie; // its place among the unknown points, or -1
        CQvPoint2 place;    // when known
    };

    void FindSights(std::span<const CQvPoint2> positions);
    const ModulePoint& PointOf(const Sight& sight) const { return members_[sight.member]->points[sight.index]; }
    CQvPoint2 PlaceOf(const Sight& sight) const;
    std::optional<std::size_t> FindStart();
    std::optional<std::size_t> Refine();
    template <typename Use>
    void ForEachEquation(Use use) const;
    void Correct(std::span<const double> corrections);
    std::size_t MemberOfUnknown(std::size_t unknown, std::size_t unknownsOfMember) const;
    void Finish();

    std::vector<Module*> members_;
    std::vector<Sight> sights_;
    CQvPoint2 origin_{0, 0}; // the middle of the known points, for short numbers
    std::vector<Pose> poses_;
    QvPoints2 ties_;
};

} // namespace qv
