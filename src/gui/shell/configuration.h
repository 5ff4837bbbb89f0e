// Lets the user configure the job and the place, and makes sure that a job has a coordinate system before anybody
// works with it.
#pragma once

namespace qv {

class Workplace;

void RegisterConfiguration(qv::Workplace& place);

void ConfigureNewJob(qv::Workplace& place);
// True when the job has a coordinate system, if need be after the user was asked for it.
bool RequireCoordinateSystem(qv::Workplace& place);

} // namespace qv
