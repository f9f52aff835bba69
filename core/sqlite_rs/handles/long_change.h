#pragma once

#include <stop_token>
#include <string>

namespace Vorl_runtimecore::Sqlite_rs {

// A Long_change marks what its thread writes into a file for so long that nobody's edits should
// fail for it. Whoever needs the file's lock meanwhile waits until the change ends, beside the time
// that he has for others. The thread of a window also asks it to stop.
class Long_change {
public:
    // One whose `stop` has no state goes on.
    Long_change(std::string file, std::stop_source stop);
    Long_change(const Long_change&) = delete;
    Long_change& operator=(const Long_change&) = delete;
    ~Long_change();

    // To be called now and then by who waits for the file. Whether another thread is making such a
    // change there.
    static bool is_in_way(const std::string& file);
};

} // namespace Vorl_runtimecore::Sqlite_rs
