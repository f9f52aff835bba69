#pragma once

namespace Testing {

// The process gets SIGKILL at the `step`th time from now that any thread flushes or removes a file;
// never for 0. Every step of a sync that lasts ends in one of these, be it Qt's or SQLite's.
void dieAtStep(int step);

} // namespace Testing
