#pragma once

#include "core/common/exception.h"

namespace Vorl_runtimecore::Geocoding {

// This is the root of the errors particular to geocoding. A copy made from a subclass keeps the
// subclass's code, but has this label.
class Geocode_exception
    : public Common::Coded_exception<Common::Exception, 4000, "Geocode exception"> {
public:
    using Coded_exception::Coded_exception;
};

template <std::int32_t Code, Common::Exception_label Label>
using Coded_geocode_exception = Common::Coded_exception<Geocode_exception, Code, Label>;

using Unsupported_file_format_exception =
    Coded_geocode_exception<4001, "Locator file has unsupported format.">;
using Unsupported_spatial_reference_exception =
    Coded_geocode_exception<4002, "Locator file has unsupported spatial reference.">;
using Unsupported_projection_transformation_exception =
    Coded_geocode_exception<4003, "Geometry can't reproject.">;
using Geocoder_creation_exception = Coded_geocode_exception<4004, "Failed to create geocoder.">;
using Intersections_not_supported_exception =
    Coded_geocode_exception<4005,
                            "Locator does not support intersections geocoding functionality.">;
using Uninitialized_geocode_task_exception =
    Coded_geocode_exception<4006, "Call to uninitialized geocode task.">;
using Invalid_locator_properties_exception =
    Coded_geocode_exception<4007, "One or more of the locator's properties is invalid.">;
using Required_field_missing_exception =
    Coded_geocode_exception<4008, "Input location is missing a required attribute.">;
using Cannot_read_address_exception =
    Coded_geocode_exception<4009, "Cannot read address from input cursor or reset() return false.">;
using Reverse_geocoding_not_supported_exception =
    Coded_geocode_exception<4010, "Locator does not support reverse geocoding functionlity.">;

// Every reader reports a damaged locator file through this.
[[noreturn]] inline void throw_unsupported_format(const char* message = "") {
    throw Unsupported_file_format_exception(message, Common::Library::geocoding);
}

} // namespace Vorl_runtimecore::Geocoding
