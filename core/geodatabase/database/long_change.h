#pragma once

#include <functional>

namespace Vorl_runtimecore::Geodatabase {

class Database;

// Makes one change that takes long, and that can be made again. An edit from the thread of a window
// does not wait for it, whichever connection to the file it goes through: `make` is stopped,
// undone, and called again a little later. After the tenth time such edits wait, too.
void make_long_change(Database& database, const std::function<void()>& make);

// The same for a connection that others use, too. `attempt` locks it and calls `try_long_change`.
void make_long_change(const std::function<bool(bool gives_way)>& attempt);

// False if it was stopped. Whatever `make` has taken that for, nothing of it is kept. A change
// within a transaction is part of that, and only stops with it.
bool try_long_change(Database& database, bool gives_way, const std::function<void()>& make);

} // namespace Vorl_runtimecore::Geodatabase
