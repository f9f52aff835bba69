#pragma once

// An example:
//
//     #include "core/geometry/projecting/operator_project.h"
//     const auto from = Spatial_reference::create(Spatial_reference::WGS_1984);
//     const auto to = Spatial_reference::create(2056);
//     const auto way = Projection_transformation::create(from, to); // with a datum shift, if any
//     Point_2D bern{7.4386, 46.9511};
//     Operator_project::local()->transform(way, &bern, 1, &bern);

#include "core/geometry/references/precision_descriptor.h"
#include "core/geometry/references/unit.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

struct pe_object_t;

namespace Vorl_runtimecore::Geometry {

class Projection_transformation;

// Lengths in metres.
struct Spheroid_data {
    double semi_major_axis;
    double e_squared;
    double semi_minor_axis;
    double flattening;
};

// Says in which coordinate system a geometry lies and how precise its coordinates are. Immutable,
// held by shared pointers and usable from any thread. Making one for a system that is or was
// recently in use is cheap.
class Spatial_reference {
public:
    // A local system knows its unit, but not where on Earth it lies.
    enum Type : int { local = 0, geographic = 1, projected = 2 };

    // A well-known id (WKID); any other value is as good as those named here.
    enum Code : int { WGS_1984 = 4326, WGS_1984_web_mercator = 3857 };

    // How military grid references letter their squares, and in which zone 180° lies. `automatic`
    // goes by the datum.
    enum class Mgrs_conversion_mode : int {
        automatic = 0,
        new_style = 256,
        old_style = 512,
        new_with_180_in_zone_01 = 4352,
        old_with_180_in_zone_01 = 4608,
    };

    // What the letter after a UTM zone is: the latitude band, or the hemisphere.
    enum class Utm_conversion_mode_flags : int { no_mode = 0, north_south_indicators = 1 };

    // Which point stands for a GARS cell.
    enum class Global_area_conversion_mode_flags : int { lower_left = 0, center = 1 };

    // All of these throw the invalid-argument error for a system that is unknown, unreadable or has
    // impossible parameters. A `vertical_wkid` below 1 stands for none.
    static std::shared_ptr<Spatial_reference> create(int wkid, int vertical_wkid = 0);

    // For an id that came with a text. Of that only a shift of the datum counts, and only where no
    // other is known.
    static std::shared_ptr<Spatial_reference> create_with_text(int wkid, std::string_view text);

    // From well-known text, which may name a vertical system too, or of a local system.
    static std::shared_ptr<Spatial_reference> create(std::string_view text);
    static std::shared_ptr<Spatial_reference> create(const char* text);

    // From the projection engine's objects, which stay with the caller; `vertical` may be null.
    static std::shared_ptr<Spatial_reference> create(const pe_object_t* horizontal,
                                                     const pe_object_t* vertical);

    // A null unit stands for metres.
    static std::shared_ptr<Spatial_reference> create_local(std::shared_ptr<Unit> unit = nullptr);
    static std::shared_ptr<Spatial_reference>
    create_local(std::shared_ptr<Unit> unit,
                 const Spatial_reference_precision_descriptor& descriptor);

    // The same system with another grid and other tolerances, taken unchecked.
    static std::shared_ptr<Spatial_reference>
    create_with_new_precision(const std::shared_ptr<Spatial_reference>& reference,
                              const Spatial_reference_precision_descriptor& descriptor);

    static bool is_valid_horizontal_wkid(int wkid);
    static bool is_valid_vertical_wkid(int wkid);
    static bool is_valid_spatial_reference_wkt(const char* text);

    // Whether well-known text describes a system without a place on Earth, as some programs write
    // it for data without a reference.
    static bool is_local_text(std::string_view text);

    // The folder with the grids of datum transformations and with "gtdefaults.json". Set it before
    // the first transformation is made.
    static void set_pedata_folder(const char* folder);
    static std::string get_pedata_folder();

    virtual ~Spatial_reference() = default;

    virtual Type get_coordinate_system_type() const = 0;

    // The id asked for, and the newest and the older one of a system that was renumbered. 0 when
    // there is none.
    virtual int get_ID() const = 0;
    virtual int get_latest_ID() const = 0;
    virtual int get_old_ID() const = 0;
    virtual int get_vertical_ID() const = 0;
    virtual int get_latest_vertical_ID() const = 0;
    virtual int get_old_vertical_ID() const = 0;
    virtual bool has_vertical_coordinate_system() const = 0;

    // Well-known text; empty for a local system. `verbosity` asks for AUTHORITY on no object (-1),
    // the outermost (0) or all (1); any other throws the invalid-argument error.
    std::string get_text() const { return get_text_extended(-1); }
    virtual std::string get_text_extended(int verbosity) const = 0;

    // The vertical unit is null without a vertical system.
    virtual const std::shared_ptr<Unit>& get_unit() const = 0;
    virtual const std::shared_ptr<Unit>& get_vertical_unit() const = 0;

    // The distance within which two values of the attribute count as equal, in its own unit.
    virtual double get_tolerance(Semantics semantics) const = 0;

    virtual const Spatial_reference_precision_descriptor& get_precision_descriptor() const = 0;
    void query_precision_descriptor(Spatial_reference_precision_descriptor& descriptor) const {
        descriptor = get_precision_descriptor();
    }
    static void query_precision_descriptor(const Spatial_reference& reference,
                                           Spatial_reference_precision_descriptor& descriptor) {
        reference.query_precision_descriptor(descriptor);
    }

    // The same systems and the same precision, whichever ids or texts they were made from.
    virtual bool equals(const Spatial_reference& other) const = 0;

    // The same system of that kind, or none in both.
    virtual bool equal_horizontal(const Spatial_reference& other) const = 0;
    virtual bool equal_vertical(const Spatial_reference& other) const = 0;
    virtual std::int64_t get_hash_code() const = 0;

    // The geographic system underneath; of a geographic one, itself. For a local system these four
    // throw the invalid-call error.
    virtual std::shared_ptr<Spatial_reference> get_GCS() const = 0;
    std::shared_ptr<Projection_transformation> get_SR_to_GCS_transform() const;
    std::shared_ptr<Projection_transformation> get_GCS_to_SR_transform() const;
    virtual void query_spheroid_data(Spheroid_data& data) const = 0;

    // Whether the world is a rectangle that repeats to the east and west, and that rectangle.
    // Asking for it when there is none throws the invalid-argument error.
    virtual bool is_pannable() const = 0;
    virtual Envelope_2D get_pannable_extent() const = 0;

    // A box around all valid coordinates. For a local system this and the next throw the
    // invalid-argument error.
    virtual Envelope_2D get_full_world_extent() const = 0;

    // Radians, clockwise from grid north to true north; NaN outside the projection's world.
    double convergence_angle(Point_2D point) const;

    // Clones of the engine's objects, or null; the caller frees them with `pe_object_del`.
    virtual pe_object_t* get_pe_coordsys_copy() const = 0;
    virtual pe_object_t* get_pe_vertcs_copy() const = 0;

    // Points in this system's coordinates as texts that name them in `get_GCS`, and back; for the
    // forms and for `digits` see core/pe_rs/notations/notations.h. A list is converted whole or not
    // at all. These throw the invalid-call error for a local system, the invalid-argument error for
    // a point beyond the projection's horizon, and Notation_conversion_exception for a point that
    // the notation cannot write or a text that it cannot read.
    using Points = std::vector<Point_2D>;
    using Texts = std::vector<std::string>;

    // Negative `digits` are an invalid argument here.
    Texts to_military_grid(Mgrs_conversion_mode mode, int digits, bool rounding, bool add_spaces,
                           const Points& points) const;
    Points from_military_grid(const Texts& texts, Mgrs_conversion_mode mode) const;
    Texts to_united_states_national_grid(int digits, bool rounding, bool add_spaces,
                                         const Points& points) const;
    Points from_united_states_national_grid(const Texts& texts) const;
    Texts to_universal_transverse_mercator(Utm_conversion_mode_flags flags, bool add_spaces,
                                           const Points& points) const;
    Points from_universal_transverse_mercator(Utm_conversion_mode_flags flags,
                                              const Texts& texts) const;
    Texts to_world_geographic_reference(const Points& points, int digits, bool rounding) const;
    Points from_world_geographic_reference(const Texts& texts) const;
    Texts to_global_area(const Points& points) const;
    Points from_global_area(const Texts& texts, Global_area_conversion_mode_flags flags) const;
    Texts to_degree_minute_second(const Points& points, int digits) const;
    Texts to_degree_decimal_minute(const Points& points, int digits) const;
    Texts to_decimal_degree(const Points& points, int digits) const;

    // Each reads all three forms, with the degree signs, primes and typographic quotes of UTF-8.
    // Malformed UTF-8 is an invalid argument.
    Points from_degree_minute_second(const Texts& texts) const;
    Points from_degree_decimal_minute(const Texts& texts) const {
        return from_degree_minute_second(texts);
    }
    Points from_decimal_degree(const Texts& texts) const {
        return from_degree_minute_second(texts);
    }

    // Geohashes. Points and boxes are in the coordinates of `get_GCS`. A hash that is malformed or
    // has more than 20 characters throws the invalid-argument error.

    // `length` from 0 to 25.
    std::string to_geohash(Point_2D point, int length) const;
    Envelope_2D from_geohash_to_GCS_envelope(std::string_view geohash) const;

    // The smallest cell that holds the box; "" is the whole world.
    std::string calculate_containing_geohash(const Envelope_2D& box) const;

    // One, two or four cells of one size, as small as can be, that together hold the box. Throws
    // the invalid-argument error for a box outside the world and for `reserved` other than 0.
    std::vector<std::string> calculate_covering_geohashes(const Envelope_2D& box,
                                                          int reserved = 0) const;

    // "N" and "S" stand for what lies beyond the poles; they and "" have no neighbours. Of `dx` and
    // `dy` only the signs count.
    std::vector<std::string> calculate_geohash_neighbours(std::string_view geohash) const;
    std::string calculate_geohash_neighbour(std::string_view geohash, int dx, int dy) const;

private:
    friend class Spatial_reference_impl; // the only implementation

    Spatial_reference() = default;
};

} // namespace Vorl_runtimecore::Geometry
