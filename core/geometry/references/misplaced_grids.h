#pragma once

namespace Vorl_runtimecore::Geometry {

// Logs, once for each, the grid files below the data folder that no built-in transformation looks
// for, and where it would look.
void report_misplaced_grids();

} // namespace Vorl_runtimecore::Geometry
