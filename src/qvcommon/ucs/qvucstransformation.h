// The allowed transformations between coordinate systems: their names, methods and fixed parameters.
#pragma once

#include "qvcommon/base/qvpoint.h"
#include "qvcommon/base/result.h"

#include <array>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace qv {

enum class TransformationType
{
    None = 0,
    Geodetic = 1,          // through latitude and longitude, with the fixed change between the ellipsoids
    PlanarConformal = 2,   // PlanePolynomial::Conformal
    GeocentricShift = 3,   // GeocentricMap::Shift
    Helmert7 = 5,          // GeocentricMap::Helmert7
    ComplexCorrection = 7, // PlanePolynomial::Correction
    Conformal2 = 11,       // PlanePolynomial::Conformal2
};

// A transformation with parameters of its own; the texts are literals.
struct FixedTransformation
{
    std::string_view name;
    std::string_view source;
    std::string_view target;
    TransformationType type;
    std::array<double, 18> parameters; // zeros behind the last one that the type reads
};

// Grouped by source, in the order in which they are offered.
std::span<const FixedTransformation> FixedTransformations();

} // namespace qv

class CQvUcsTransformation
{
public:
    using TransformationType = qv::TransformationType;
    static constexpr std::size_t ParameterCount = 32;

    struct CNameUcsTransformation
    {
        std::string name;
        std::string source;
        std::string target;

        friend bool operator==(const CNameUcsTransformation&, const CNameUcsTransformation&) = default;
    };

    CQvUcsTransformation() = default;
    // Parameters that are left out are not set.
    CQvUcsTransformation(const CNameUcsTransformation& names, TransformationType type,
                         std::span<const double> parameters = {});

    // All allowed transformations, or those from one built-in system.
    static std::vector<CNameUcsTransformation> GetNameUcsTransformationArr();
    static qv::Result<std::vector<CNameUcsTransformation>> GetNameUcsTransformationArr(std::string_view source);

    static qv::Result<CQvUcsTransformation> GetQvUcsTransformation(std::string_view name);
    // Between two systems that have a general transformation and one for a single town, the general one.
    static qv::Result<CQvUcsTransformation> GetQvUcsTransformation(std::string_view source, std::string_view target);

    const std::string& GetName() const { return names_.name; }
    const std::string& GetSrcCoordSystemName() const { return names_.source; }
    const std::string& GetTrgCoordSystemName() const { return names_.target; }
    TransformationType GetType() const { return type_; }
    double GetParam(std::size_t index) const { return index < ParameterCount ? parameters_[index] : 0; }
    std::span<const double, ParameterCount> GetParamArr() const { return parameters_; }

private:
    CNameUcsTransformation names_;
    TransformationType type_ = TransformationType::None;
    std::array<double, ParameterCount> parameters_{};
};
