#pragma once

namespace Vorl_runtimecore::Geodatabase {

// What creating something does when its name is taken.
enum class Create_option {
    fail_existing = 0,
    replace_existing = 1,
    keep_existing = 2, // if it equals the new one; otherwise it fails
};

} // namespace Vorl_runtimecore::Geodatabase
