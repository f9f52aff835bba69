#pragma once

#include "core/common/exception.h"
#include "core/geocoding/base/plugin_method.h"

namespace Vorl_runtimecore::Geocoding {

// Makes the method of this name, in any ASCII case; it has yet to be initialized. Throws
// Invalid_locator_properties_exception for an unknown name.
std::shared_ptr<Plugin_method> create_plugin(std::string_view name);

// A method that reads typed coordinates throws this for numbers that are no place. It is an
// Internal_error_exception; the parser drops the reading and goes on.
class Invalid_coordinate_exception : public Common::Internal_error_exception {
public:
    Invalid_coordinate_exception()
        : Common::Internal_error_exception("", Common::Library::geocoding) {}
};

} // namespace Vorl_runtimecore::Geocoding
