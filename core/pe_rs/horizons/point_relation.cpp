/*
 * Tells whether a point lies outside a horizon, inside it, or on one of its edges or vertices, in
 * geographic or projected coordinates. The public function checks its arguments, brings a
 * longitude beyond half a turn back into range and generates the horizon if the caller passes
 * none. It then walks the parts, where the first one that does not answer "outside" settles the
 * result, so their order matters. The two figure tests know nothing of copies or holes; the walk
 * adds both.
 */
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/objects/objects.h"

namespace {

// These two answer for the figure itself, whichever side of it is valid.
int relation_to_box(const pe_horizon_t& box, double x, double y) {
    const double *low = box.coord[0], *high = box.coord[1];
    // Written as a negation so that a NaN in any of these comparisons ends up outside.
    if (!(x >= low[0] && x <= high[0] && y >= low[1] && y <= high[1]))
        return PE_HORIZON_OUTSIDE;
    const bool on_side = x == low[0] || x == high[0], on_end = y == low[1] || y == high[1];
    if (on_side && on_end)
        return PE_HORIZON_ON_VERTEX;
    return on_side || on_end ? PE_HORIZON_ON_EDGE : PE_HORIZON_INSIDE;
}

// Counts the crossings of a ray to each side; they disagree exactly on an edge. O'Rourke,
// "Computational geometry in C", 1998, section 7.4.
int relation_to_ring(const pe_horizon_t& ring, double x, double y) {
    bool odd_right = false, odd_left = false;
    for (int i = 0, before = ring.size - 1; i < ring.size; before = i++) {
        const double dx = ring.coord[i][0] - x, dy = ring.coord[i][1] - y;
        if (dx == 0 && dy == 0)
            return PE_HORIZON_ON_VERTEX;
        const double dx0 = ring.coord[before][0] - x, dy0 = ring.coord[before][1] - y;
        // A vertex level with the point counts as neither above nor below, so a ray through it is
        // not counted twice. Level edges and the zero-length step of a closed ring are skipped,
        // and the divisor below cannot be 0.
        const bool above = (dy > 0) != (dy0 > 0), below = (dy < 0) != (dy0 < 0);
        if (above || below) {
            const double crossing = (dx * dy0 - dx0 * dy) / (dy0 - dy);
            odd_right ^= above && crossing > 0;
            odd_left ^= below && crossing < 0;
        }
    }
    if (odd_right != odd_left)
        return PE_HORIZON_ON_EDGE;
    return odd_right ? PE_HORIZON_INSIDE : PE_HORIZON_OUTSIDE;
}

// `turn` is the distance between the copies of a part, or 0 where there are none.
int relation_to_parts(const pe_horizon_t* horizon, double turn, double x, double y) {
    // With holes alone, whatever they leave out is inside; an inclusive part reverses that.
    // Without a box or ring the answer stays outside.
    int elsewhere = PE_HORIZON_OUTSIDE;
    bool has_inclusion = false;
    for (int i = 0; i < horizon->nump; ++i) {
        const pe_horizon_t& part = horizon[i];
        if (part.kind != PE_HORIZON_BOX && part.kind != PE_HORIZON_RING)
            continue;
        has_inclusion |= part.inclusive != 0;
        elsewhere = has_inclusion ? PE_HORIZON_OUTSIDE : PE_HORIZON_INSIDE;

        const auto relate = part.kind == PE_HORIZON_BOX ? relation_to_box : relation_to_ring;
        int relation = relate(part, x, y);
        // The point is moved instead of the part: for a ring from 170 to 190 with a copy to the
        // west, -175 is tried again as 185.
        if (relation == PE_HORIZON_OUTSIDE && turn != 0 && (part.replicate & PE_REPLICATE_WEST))
            relation = relate(part, x + turn, y);
        if (relation == PE_HORIZON_OUTSIDE && turn != 0 && (part.replicate & PE_REPLICATE_EAST))
            relation = relate(part, x - turn, y);
        if (relation == PE_HORIZON_INSIDE && !part.inclusive)
            return PE_HORIZON_OUTSIDE;
        if (relation != PE_HORIZON_OUTSIDE)
            return relation;
    }
    return elsewhere;
}

} // namespace

int pe_point_to_horizon_relation(const pe_object_t* projcs, const pe_horizon_t* horizon, int type,
                                 double x, double y) {
    if (type != PE_HORIZON_GCS && type != PE_HORIZON_PCS)
        return -1;
    if (!std::isfinite(x) || !std::isfinite(y))
        return PE_HORIZON_OUTSIDE;

    double turn = 0;
    if (type == PE_HORIZON_GCS) {
        const double unit = pe_angunit_factor(pe_geogcs_unit(pe_projcs_geogcs(projcs)));
        if (!(unit > 0))
            return PE_HORIZON_OUTSIDE;
        turn = PE_TWO_PI / unit;
        if (std::abs(x * unit) > PE_PI) // the way through radians would move it off a vertex
            x = pe_delta(x * unit) / unit;
    }

    // Frees only a horizon generated here; one passed in stays the caller's.
    pe_horizon_ptr own;
    if (!horizon) {
        own.reset(type == PE_HORIZON_GCS ? pe_horizon_gcs_generate(projcs)
                                         : pe_horizon_pcs_generate(projcs));
        horizon = own.get();
    }
    return horizon ? relation_to_parts(horizon, turn, x, y) : PE_HORIZON_OUTSIDE;
}
