#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Envelope;
class Geometry;
class Point;
class Spatial_reference;
} // namespace Vorl_runtimecore::Geometry

namespace Vorl_runtimecore::Geocoding {

// These settings trade a locator's memory against its speed.
struct Geocoder_settings {
    std::uint64_t memory_limit = 400 << 20; // in bytes, for all caches together
    bool preload_dictionaries = false;      // load them whole instead of on demand
    bool cache_relations = false;
    bool exclude_redundant_relations = false; // skip relationships that others make redundant
};

enum class Value_type : std::uint8_t {
    unknown,
    string,
    integer,
    number,
    date,
    object_id,
    global_id,
    geometry
};

// A Field describes one input or output of a locator.
struct Field {
    bool required = false;
    std::string name;
    std::string alias;
    Value_type type = Value_type::unknown;
    std::int64_t length = 0; // 0 when not given
};

// An Address_candidate is one result of a request. A copy has a location of its own.
struct Address_candidate {
    Address_candidate() = default;
    Address_candidate(const Address_candidate& other);
    Address_candidate(Address_candidate&&) noexcept = default;
    Address_candidate& operator=(Address_candidate other) noexcept;

    std::string address;
    double score = 0;                             // from 0 to 100
    std::shared_ptr<Geometry::Geometry> location; // may be null
    std::unordered_map<std::string, std::string> attributes;
};

// A Geocoder is a local locator: it finds the places of addresses and the addresses of places.
//
// Texts are UTF-8. Both requests replace `results`. `out_fields` names the output fields wanted
// besides the fixed ones, "*" all of them, and may be null. A null `out_spatial_reference` stands
// for the locator's own. Any number of threads may use a locator at once.
class Geocoder {
public:
    // These open the locator that a ".loc" file describes; the second takes the settings from that
    // file. They throw std::invalid_argument for an empty path, File_not_found_exception, and for a
    // damaged locator a Geocode_exception or a standard exception.
    static std::unique_ptr<Geocoder> create(const std::string& path,
                                            const Geocoder_settings& settings);
    static std::unique_ptr<Geocoder> create(const std::string& path);

    virtual ~Geocoder() = default;

    virtual const std::vector<Field>& get_address_fields() const = 0;
    virtual const std::vector<Field>& get_candidate_fields() const = 0;

    // Empty for a locator that knows no intersections.
    virtual const std::vector<Field>& get_intersection_candidate_fields() const = 0;

    // Null for a locator that takes no address in one line.
    virtual const Field* get_single_line_field() const = 0;

    virtual const std::string& get_geocoder_description() const = 0;

    // May be null.
    virtual std::shared_ptr<Geometry::Spatial_reference> get_spatial_reference() const = 0;

    // An `address` whose only key is the single-line field's name or alias is read as one line.
    // Candidates must reach the minimum match score with `matches_only`, and the minimum candidate
    // score without. `search_extent` lies in `out_spatial_reference`, and may be null.
    virtual void
    geocode_address(const std::unordered_map<std::string, std::string>& address, bool matches_only,
                    bool optimistic, const std::vector<std::string>* out_fields,
                    const std::shared_ptr<Geometry::Envelope>& search_extent,
                    const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
                    std::vector<Address_candidate>& results) = 0;

    // `point` lies in `out_spatial_reference`; `distance` is the search radius in metres.
    virtual void
    reverse_geocode(const Geometry::Point& point, double distance, bool intersection,
                    const std::vector<std::string>* out_fields,
                    const std::shared_ptr<Geometry::Spatial_reference>& out_spatial_reference,
                    std::vector<Address_candidate>& results) = 0;
};

} // namespace Vorl_runtimecore::Geocoding
