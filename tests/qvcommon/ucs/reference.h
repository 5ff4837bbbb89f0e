// The same projection computed by PROJ.
#pragma once

#include "qvcommon/text/numbers.h"
#include "qvcommon/ucs/qvucs.h"

#include <proj.h>
#include <string>

// The quasi-stereographic zones of 1965.
inline bool IsBent(const CQvUcs& ucs)
{
    return ucs.GetMapProjectionType() == qv::MapProjectionType::Series && ucs.GetSpheroidName() == qv::Krasowski.name;
}

class Reference
{
public:
    // proj_create returns null when it cannot build the operation, so ask IsValid before calling
    // Forward.
    explicit Reference(const std::string& definition)
        : context_(proj_context_create()), operation_(proj_create(context_, definition.c_str()))
    {
    }
    explicit Reference(const CQvUcs& ucs) : Reference(Definition(ucs)) {}
    ~Reference()
    {
        // The operation goes first, since it was made in the context that is destroyed next.
        proj_destroy(operation_);
        proj_context_destroy(context_);
    }
    // A copy would make two destructors release the same PROJ handles.
    Reference(const Reference&) = delete;
    Reference& operator=(const Reference&) = delete;

    bool IsValid() const { return operation_ != nullptr; }
    PJ* Operation() const { return operation_; }

    CQvPoint2 Forward(qv::GeodeticPoint point) const
    {
        // PROJ takes longitude first and in radians here, while the point holds seconds: 3600
        // seconds become about 0.01745.
        const PJ_COORD result =
            proj_trans(operation_, PJ_FWD,
                       proj_coord(point.longitude * qv::SecondsToRadians, point.latitude * qv::SecondsToRadians, 0, 0));
        // PROJ gives easting in x and northing in y; the points of this code hold northing first.
        return {result.xy.y, result.xy.x};
    }

    static std::string Definition(const CQvUcs& ucs)
    {
        using Definition = qv::UcsDefinition;
        const auto number = [](const char* name, double value) { return name + qv::FormatGeneral(value, 17); };
        const auto parameters = ucs.GetParams();
        const bool bent = IsBent(ucs);
        // The Libyan system counts its false northing southward.
        const double northing = ucs.GetName() == "LUCS04" ? -ucs.GetFalseNorthing() : ucs.GetFalseNorthing();
        // PROJ reads these angles in degrees and the parameters are in seconds, hence 3600: 68400
        // seconds give a +lon_0 of 19.
        return std::string("+proj=") + (bent ? "sterea" : "tmerc") +
               number(" +lat_0=", bent ? parameters[Definition::OriginLatitude] / 3600 : 0) +
               number(" +lon_0=", parameters[Definition::CentralMeridian] / 3600) +
               number(" +k=", parameters[Definition::Scale]) + number(" +x_0=", ucs.GetFalseEasting()) +
               number(" +y_0=", northing) + number(" +a=", ucs.GetSemiMajorAxis()) +
               number(" +rf=", ucs.GetInverseFlattening());
    }

private:
    // Must stay declared before operation_: members are initialised in this order, and the
    // operation is created in this context.
    PJ_CONTEXT* context_;
    PJ* operation_;
};
