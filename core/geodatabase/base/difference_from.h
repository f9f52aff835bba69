#pragma once

namespace Vorl_runtimecore::Geodatabase {

// The moment from which a table's changes are counted.
enum class Difference_from {
    default_moment = 0, // the last upload in a local replica, else the last acknowledged one
    last_upload = 1,
    last_acknowledged_upload = 2,
    given_moment = 3, // the caller's; not before the last acknowledged upload
};

} // namespace Vorl_runtimecore::Geodatabase
