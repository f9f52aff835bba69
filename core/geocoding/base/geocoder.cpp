#include "core/geocoding/base/geocoder.h"

#include "core/geometry/model/geometry.h"

namespace Vorl_runtimecore::Geocoding {

Address_candidate::Address_candidate(const Address_candidate& other)
    : address(other.address), score(other.score),
      location(other.location ? other.location->clone() : nullptr), attributes(other.attributes) {}

Address_candidate& Address_candidate::operator=(Address_candidate other) noexcept {
    address = std::move(other.address);
    score = other.score;
    location = std::move(other.location);
    attributes = std::move(other.attributes);
    return *this;
}

} // namespace Vorl_runtimecore::Geocoding
