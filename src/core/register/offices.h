// The documentation centres that jobs are made for. Each uses a few coordinate systems, with its own area in each;
// centre 0 stands for none. They are described in the data file "Biura.ini", so that a county can add its own.
#pragma once

#include "qvcommon/base/result.h"
#include "qvcommon/ucs/qvucs.h"
#include "qvcommon/ucs/qvucstransformation.h"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

struct OfficeUcs
{
    std::string name;
    CQvUcs::Window window;
    QvPoints3 workingArea; // with fewer than 4 corners nothing is refused for its place
};

struct Office
{
    std::string name;
    std::string phrase;   // follows the name of the program: " dla ..."
    std::string locality; // the only one whose addresses are taken; empty: any
    std::vector<OfficeUcs> systems;

    const OfficeUcs* FindUcs(std::string_view ucs) const;
};

// This centre takes submissions through a portal, files every change by its survey job, and has prints say that they
// are trials.
inline constexpr int PortalOffice = 1;

// The installed centres by their index; never empty.
std::span<const Office> GetOffices();
std::vector<Office> ReadOffices(const std::filesystem::path& file);

// Centre 0 for an index that no centre has.
const Office& GetOffice(int index);
// 0 for an unknown name.
int FindOfficeIndex(std::string_view name);

} // namespace qv

// The system when jobs of the centre may use it, with the centre's area as its window.
std::optional<CQvUcs> GetAllowedUcs(std::string_view name, int officeIndex);
// What a new job may choose from.
std::vector<CQvUcs::CNameDescription> GetAllowedUcsNames(int officeIndex);

// Transformations between systems that jobs of the centre may use.
qv::Result<CQvUcsTransformation> GetAllowedUcsTransformation(std::string_view source, std::string_view target,
                                                             int officeIndex);
qv::Result<CQvUcsTransformation> GetAllowedUcsTransformationByName(std::string_view name, int officeIndex);
// Those that begin at the system.
std::vector<CQvUcsTransformation::CNameUcsTransformation> GetAllowedUcsTransformationNames(std::string_view ucs,
                                                                                           int officeIndex);
