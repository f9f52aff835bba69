#pragma once

#include "core/geodatabase/base/spatial_operator.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/projecting/neighbourhood.h"

#include <vector>

namespace Vorl_runtimecore::Geometry {
class Operator;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Sqlite_rs {
class Statement;
}

namespace Vorl_runtimecore::Geodatabase {

// A Spatial_filter is the spatial half of a query, in two stages: it gives the statement's index
// clause the envelopes to look in, and then tests the rows that were found there.
class Spatial_filter {
public:
    using Reference_ptr = std::shared_ptr<Geometry::Spatial_reference>;

    void set_indexed(bool indexed) { indexed_ = indexed; }
    bool is_indexed() const { return indexed_; }
    void set_relation(Spatial_operator op, std::optional<std::string> pattern);
    void set_envelopes(std::vector<Geometry::Envelope> boxes) { envelopes_ = std::move(boxes); }

    // In `reference`, which is the data's. Null switches the test off.
    void set_geometry(std::shared_ptr<Geometry::Geometry> geometry, Reference_ptr reference);

    // The parameters are ":xmin" to ":ymax", or ":envelope"; for a list of envelopes, numbered, and
    // for the `search_copies` of a geometry's envelope with their suffix.
    void bind_envelopes(Sqlite_rs::Statement& statement) const;

    bool tests_rows() const;
    bool passes(const std::shared_ptr<Geometry::Geometry>& row);

private:
    void accelerate_();

    bool indexed_ = false;
    std::optional<Spatial_operator> operator_;
    std::optional<std::string> pattern_;
    std::shared_ptr<Geometry::Operator> relation_;
    Geometry::Neighbourhood neighbourhood_;
    std::shared_ptr<Geometry::Geometry> geometry_; // the neighbourhood's
    Reference_ptr reference_;
    std::vector<Geometry::Envelope> envelopes_;
    std::int64_t rows_tested_ = 0;
};

} // namespace Vorl_runtimecore::Geodatabase
