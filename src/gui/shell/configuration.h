// Lets the user configure the job and the program, and makes sure that a job has a coordinate system before anybody
// works with it.
#pragma once

class CTesseraApp;

namespace qv {

void RegisterConfiguration(CTesseraApp& program);

void ConfigureNewJob(CTesseraApp& program);
// True when the job has a coordinate system, if need be after the user was asked for it.
bool RequireCoordinateSystem(CTesseraApp& program);

} // namespace qv
