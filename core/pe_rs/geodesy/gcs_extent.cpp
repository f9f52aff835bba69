/*
 * Measures, compares and intersects longitude-latitude boxes that may differ in angular unit and
 * prime meridian. Empty extents are screened out first in their own units; tests of position and
 * overlap then work on a Greenwich_box in radians, where a west edge greater than the east edge
 * means that the box crosses the 180th meridian. An intersection unrolls such boxes into ascending
 * spans, clips them pair by pair, merges what repeats or continues, and converts the one or two
 * pieces back to the first extent's unit and prime meridian.
 */
#include "core/pe_rs/geodesy/gcs_extent.h"

#include "core/pe_rs/geodesy/radii.h"

#include <algorithm>
#include <array>

namespace {

// Definition texts round the degree up to 0.0174532925199433, which puts 180° a hair beyond π. It
// must not come out on the other side.
double reduce_keeping_side(double longitude) {
    return pe_is_pi(longitude) ? std::copysign(PE_PI, longitude) : pe_delta(longitude);
}

// `factor` applies to the longitude only; the prime meridian is in degrees whatever the extent's
// unit.
double greenwich_radians(double lon, double factor, double primem) {
    return reduce_keeping_side(lon * factor + primem * PE_RADIANS_PER_DEGREE);
}

struct Longitude_span {
    // From 170° to -170° the difference is -340°, and a full turn makes it 20°.
    double width() const { return west <= east ? east - west : east - west + PE_TWO_PI; }

    bool holds(double lam) const {
        // Across the 180th meridian one condition is enough: between 170° and -170°, 175° passes
        // the first and -175° the second.
        return west <= east ? west <= lam && lam <= east : lam >= west || lam <= east;
    }

    double west, east;
};

// One or two spans.
struct Longitude_spans {
    // Joins `span` to one that it repeats or continues, or else adds it.
    void merge(Longitude_span span) {
        for (int i = 0; i < count; ++i) {
            Longitude_span& known = spans[i];
            if (pe_eq(span.west, known.west) && pe_eq(span.east, known.east))
                return;
            if (continues(known.east, span.west)) {
                known.east = span.east;
                return;
            }
            if (continues(span.east, known.west)) {
                known.west = span.west;
                return;
            }
        }
        if (count < 2)
            spans[count++] = span;
    }

    static bool continues(double east_end, double west_end) {
        // π and -π are the same meridian, so a span ending at the one goes on in a span starting
        // at the other.
        return pe_eq(east_end, west_end) || (pe_eq(east_end, PE_PI) && pe_eq(west_end, -PE_PI));
    }

    const Longitude_span* begin() const { return spans.data(); }
    // Ends at `count`, so loops don't see an unused second slot.
    const Longitude_span* end() const { return spans.data() + count; }

    std::array<Longitude_span, 2> spans{};
    int count = 0;
};

// A span across the 180th meridian as two ascending ones, a turn apart.
Longitude_spans unrolled(Longitude_span span) {
    if (span.west <= span.east)
        return {{span}, 1};
    // 170° to -170° becomes -190° to -170° and 170° to 190°. Plain comparisons then find an
    // overlap on either side of the 180th meridian.
    return {{{{span.west - PE_TWO_PI, span.east}, {span.west, span.east + PE_TWO_PI}}}, 2};
}

// An extent in radians from Greenwich.
struct Greenwich_box {
    // Shifting to Greenwich can make an ascending extent cross the 180th meridian: 160° to 170°
    // with a prime meridian of 15° becomes 175° to -175°.
    explicit Greenwich_box(const pe_gcs_extent_t& extent)
        : lon{greenwich_radians(extent.llon, extent.factor, extent.primem),
              greenwich_radians(extent.rlon, extent.factor, extent.primem)},
          south(extent.slat * extent.factor), north(extent.nlat * extent.factor) {}

    // Needed besides pe_gcs_extent_is_empty, since edges that differ in their own unit can
    // coincide once reduced, such as 0° and 360°.
    bool is_degenerate() const { return pe_eq(south, north) || pe_eq(lon.west, lon.east); }

    Longitude_span lon;
    double south, north;
};

} // namespace

void pe_gcs_extent_clear(pe_gcs_extent_t* extent) {
    if (extent)
        *extent = {};
}

bool pe_gcs_extent_is_empty(const pe_gcs_extent_t* extent) {
    return !extent || pe_eq(extent->llon, extent->rlon) || pe_eq(extent->slat, extent->nlat);
}

bool pe_gcs_extent_is_world(const pe_gcs_extent_t* extent) {
    if (pe_gcs_extent_is_empty(extent))
        return false;
    const Greenwich_box box(*extent);
    return pe_eq(box.south, -PE_HALF_PI) && pe_eq(box.north, PE_HALF_PI) &&
           pe_eq(box.lon.east - box.lon.west, PE_TWO_PI);
}

bool pe_gcs_extent_eq(const pe_gcs_extent_t* first, const pe_gcs_extent_t* second) {
    if (!first || !second)
        return false;
    // At least one is empty here, so the result is true only if both are, whatever their
    // coordinates. Null pointers have already been refused.
    if (pe_gcs_extent_is_empty(first) || pe_gcs_extent_is_empty(second))
        return pe_gcs_extent_is_empty(first) == pe_gcs_extent_is_empty(second);
    // Fields are compared as given: the same area in another unit or from another prime meridian
    // counts as different.
    return pe_eq(first->llon, second->llon) && pe_eq(first->slat, second->slat) &&
           pe_eq(first->rlon, second->rlon) && pe_eq(first->nlat, second->nlat) &&
           pe_eq(first->primem, second->primem) && pe_eq(first->factor, second->factor);
}

double pe_gcs_extent_area(const pe_gcs_extent_t* extent, double a, double e2) {
    if (pe_gcs_extent_is_empty(extent))
        return 0;
    // The prime meridian is left out because turning a box about the axis doesn't change its area.
    const double width = (extent->rlon - extent->llon) * extent->factor;
    return pe_lune_surface_area(a, e2, extent->slat * extent->factor, extent->nlat * extent->factor,
                                width < 0 ? width + PE_TWO_PI : width);
}

double pe_gcs_extent_area_wgs1984(const pe_gcs_extent_t* extent) {
    return pe_gcs_extent_area(extent, 6378137.0, 0.006694379990141317);
}

pe_extent_relation_t pe_gcs_extent_relation(const pe_gcs_extent_t* extent, double lon, double lat,
                                            double factor, double primem) {
    if (pe_gcs_extent_is_empty(extent))
        return PE_EXTENT_OUTSIDE;
    const Greenwich_box box(*extent);
    const double lam = greenwich_radians(lon, factor, primem), phi = lat * factor;
    // No tolerance here: pe_eq only sorts points that are already in the box into edge, corner and
    // inside. Written as a negation, so NaN coordinates come out as outside.
    if (!(box.lon.holds(lam) && box.south <= phi && phi <= box.north))
        return PE_EXTENT_OUTSIDE;
    const bool on_meridian = pe_eq(lam, box.lon.west) || pe_eq(lam, box.lon.east);
    const bool on_parallel = pe_eq(phi, box.south) || pe_eq(phi, box.north);
    if (on_meridian && on_parallel)
        return PE_EXTENT_ON_CORNER;
    return on_meridian || on_parallel ? PE_EXTENT_ON_EDGE : PE_EXTENT_INSIDE;
}

bool pe_gcs_extent_inside(const pe_gcs_extent_t* extent, double lon, double lat, double factor,
                          double primem) {
    if (pe_gcs_extent_is_empty(extent))
        return false;
    const Greenwich_box box(*extent);
    const double phi = lat * factor;
    // Latitudes may be given in either order here, unlike in pe_gcs_extent_relation: with south
    // 50° and north 40°, a point at 45° is inside.
    return box.lon.holds(greenwich_radians(lon, factor, primem)) &&
           std::min(box.south, box.north) <= phi && phi <= std::max(box.south, box.north);
}

pe_extent_overlap_t pe_gcs_extent_intersect(const pe_gcs_extent_t* first,
                                            const pe_gcs_extent_t* second,
                                            pe_gcs_extent_t* pieces) {
    // `pieces` may be null, else it needs room for two. It is cleared before the inputs are read,
    // so it must not overlap them.
    if (pieces)
        pieces[0] = pieces[1] = {};
    if (pe_gcs_extent_is_empty(first) || pe_gcs_extent_is_empty(second))
        return PE_EXTENTS_DEGENERATE;
    const Greenwich_box one(*first), two(*second);
    if (one.is_degenerate() || two.is_degenerate())
        return PE_EXTENTS_DEGENERATE;
    // Strict comparisons: boxes that share only an edge are disjoint. The same goes for the
    // longitudes below.
    if (!(one.south < two.north && two.south < one.north))
        return PE_EXTENTS_DISJOINT;

    // 100° to -100° against -120° to 120° leaves two pieces, -120° to -100° and 100° to 120°. If
    // both boxes cross the 180th meridian, the same overlap turns up twice, a turn apart, and
    // merge keeps one.
    Longitude_spans common;
    for (const Longitude_span& a : unrolled(one.lon)) {
        for (const Longitude_span& b : unrolled(two.lon)) {
            if (a.west < b.east && b.west < a.east)
                common.merge(
                    {pe_delta(std::max(a.west, b.west)), pe_delta(std::min(a.east, b.east))});
        }
    }
    if (common.count == 0)
        return PE_EXTENTS_DISJOINT;

    const auto own_longitude = [first](double lam) {
        return pe_delta(lam - first->primem * PE_RADIANS_PER_DEGREE) / first->factor;
    };
    double width = 0;
    for (const Longitude_span& span : common) {
        width += span.width();
        if (pieces)
            *pieces++ = {own_longitude(span.west),
                         std::max(one.south, two.south) / first->factor,
                         own_longitude(span.east),
                         std::min(one.north, two.north) / first->factor,
                         first->primem,
                         first->factor};
    }
    // An unchanged total width means that no longitude was cut off, even if the overlap came in
    // two pieces. Tested before the count, so containment wins; a second extent within the first
    // is reported by its pieces.
    if (pe_eq(width, one.lon.width()) && one.south >= two.south && one.north <= two.north)
        return PE_EXTENTS_FIRST_WITHIN;
    return common.count == 2 ? PE_EXTENTS_TWO_PIECES : PE_EXTENTS_ONE_PIECE;
}
