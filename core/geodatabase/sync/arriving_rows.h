#pragma once

#include "core/geodatabase/base/cursor.h"

namespace Vorl_runtimecore::Geodatabase {

class Database;

// Arriving_rows are those that a delta brings. Whatever owner they have here, the service has them
// still, and so they and their parts do not go with the rows that it has deleted. As there may be
// millions, they lie in a temporary table of the local database, as long as this object lives.
class Arriving_rows {
public:
    explicit Arriving_rows(Database& local);
    Arriving_rows(const Arriving_rows&) = delete;
    ~Arriving_rows();

    void add(Cursor rows);

    // Continues a where clause. The column has global ids.
    static std::string unless_arriving(Database& local, const std::string& column);

private:
    Database& local_;
};

} // namespace Vorl_runtimecore::Geodatabase
