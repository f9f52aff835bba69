/*
 * Derives what callers ask about one coordinate system, from units and ids to the extent of its
 * map. The constructors read the basics; costlier figures are worked out on first request and kept
 * by the members whose `get` takes a lambda. They build on each other: the projection info leads
 * to the domain, the domain to the vertex spacing and the horizon, these to the pannable extent
 * and the samples, and the samples to mirroring. A new dependency must not close a circle.
 */
#include "core/geometry/references/coordinate_system_value.h"

#include "core/geometry/model/envelope.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/operators/operator_densify.h"
#include "core/geometry/overlay/operator_union.h"
#include "core/pe_rs/facade/cs_transformations.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/facade/geodesy.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Horizon_parts = std::unique_ptr<PE::PeHorizon[], decltype(&PE::PeHorizon::Delete)>;

Envelope_2D box_of_part(const PE::PeHorizon& part) {
    const auto corners = part.getCoord();
    return Envelope_2D::from_corners({corners[0][0], corners[0][1]},
                                     {corners[1][0], corners[1][1]});
}

// Each as a polygon of its own.
std::vector<std::shared_ptr<Polygon>> rings_of_parts(const Horizon_parts& parts) {
    std::vector<std::shared_ptr<Polygon>> rings;
    for (const PE::PeHorizon& part : std::span(parts.get(), parts[0].getNump())) {
        if (part.getKind() != PE_HORIZON_RING)
            continue;
        rings.push_back(std::make_shared<Polygon>());
        // A ring repeats its first point at the end, which a closed path does not need: five
        // points of a square give four vertices.
        rings.back()->add_path(reinterpret_cast<const Point_2D*>(part.getCoord()),
                               part.getSize() - 1, true);
    }
    return rings;
}

Envelope_2D tidy_geographic_box(Envelope_2D box, double degree) {
    // About 1.1e-12 degrees. A limit this close to a pole is set exactly on it, so that rounding
    // does not leave the pole outside.
    const double noise = 180 * degree * 2e-07 / PE_PI * 1e-07;
    if (std::abs(box.ymax - 90 * degree) < noise)
        box.ymax = 90 * degree;
    if (std::abs(box.ymin + 90 * degree) < noise)
        box.ymin = -90 * degree;
    if (box.get_width() > 370 * degree) { // all longitudes
        // A box from -400 to 400 degrees grows to five whole turns, -400 to 1400, while one of
        // exactly 360 stays as it is.
        box.xmin = -400 * degree;
        box.xmax = box.xmin + 5 * 360 * degree;
    }
    return box;
}

std::unique_ptr<Horizon> make_GCS_horizon(const PE_coord_sys_value& value) {
    const Horizon_parts parts(value.get_projcs()->horizonGcsGenerate(), PE::PeHorizon::Delete);
    if (!parts)
        return nullptr;
    // Positive means that the outline surrounds what can be shown, otherwise what is hidden.
    const bool inclusive = parts[0].getInclusive() > 0;
    if (parts[0].getKind() == PE_HORIZON_BOX) {
        const Envelope_2D box =
            tidy_geographic_box(box_of_part(parts[0]), value.get_one_degree_GCS_unit());
        return std::make_unique<Horizon>(std::make_shared<Envelope>(box), inclusive);
    }

    std::shared_ptr<Geometry> outline = std::make_shared<Polygon>();
    const std::vector<std::shared_ptr<Polygon>> rings = rings_of_parts(parts);
    // Hidden regions may overlap without saying so.
    const bool overlap =
        value.get_PCS_info()->isGcsHorizonMultiOverlap() || (!inclusive && rings.size() > 1);
    for (const std::shared_ptr<Polygon>& ring : rings) {
        if (overlap) {
            outline = Operator_union::local()->execute(
                outline, ring, Spatial_reference::create(value.get_geogcs().getObj(), nullptr),
                nullptr);
        } else {
            // `overlap` is the same for the whole loop, so `outline` is still the polygon made
            // above, as the cast requires.
            static_cast<Polygon&>(*outline).add(*ring, false);
        }
    }
    return std::make_unique<Horizon>(std::move(outline), inclusive);
}

// Unlike on the geographic side, the last of several rings is taken, and it always surrounds the
// visible part. The vertex spacing rests on the domain, not on this horizon, which avoids a
// circle.
std::unique_ptr<Horizon> make_PCS_horizon(const PE_coord_sys_value& value) {
    const Horizon_parts parts(value.get_projcs()->horizonPcsGenerate(), PE::PeHorizon::Delete);
    if (!parts)
        return nullptr;
    std::shared_ptr<Geometry> outline;
    if (parts[0].getKind() == PE_HORIZON_BOX)
        outline = std::make_shared<Envelope>(box_of_part(parts[0]));
    else if (const auto rings = rings_of_parts(parts); !rings.empty())
        outline = rings.back();
    else
        return nullptr;

    if (value.get_PCS_info()->isDensificationNeeded()) {
        outline = Operator_densify_by_length::local()->execute(outline, value.get_vertex_spacing(),
                                                               nullptr);
    }
    return std::make_unique<Horizon>(std::move(outline), true);
}

// NaN where the engine fails.
Point_2D unprojected_point(const PE_coord_sys_value& value, Point_2D point) {
    if (PE::PeCSTransformations::projToGeog(value.get_projcs(), 1, as_pairs(&point)) <= 0)
        point.set_NAN();
    return point;
}

} // namespace

// The other members are made from `system_`, which must therefore be declared before them. A
// system without a known code has id 0.
template <class System>
PE_system_value<System>::PE_system_value(Engine_ptr<System> system)
    : system_(std::move(system)), unit_(Unit_factory_impl::create(system_.get())),
      hash_(Projection_utils::get_text_hash(*system_)),
      latest_ID_(std::max(PE::PeFactory::getCode(system_.get()), 0)) {}

template <class System>
int PE_system_value<System>::get_old_ID() const {
    return old_ID_.get([this] {
        PE::PeFactoryCodechange old_side, new_side;
        // `queryChange` returns 0 when it finds a change. Without one the old id equals the
        // latest, also when that is 0.
        const bool renumbered =
            latest_ID_ > 0 && PE::PeFactoryCodechange::queryChange(system_->getType(), latest_ID_,
                                                                   old_side, new_side) == 0;
        return renumbered ? std::max(old_side.getCode(), 0) : latest_ID_;
    });
}

// The members are defined in this source, so another engine type needs its own line here to link.
template class PE_system_value<PE::PeCoordsys>;
template class PE_system_value<PE::PeVertcs>;

PE_coord_sys_value::PE_coord_sys_value(Engine_ptr<PE::PeCoordsys> system)
    : PE_system_value(std::move(system)) {
    const PE::PeCoordsys* object = &get_engine_object();
    projcs_ =
        object->getType() == PE_TYPE_PROJCS ? static_cast<const PE::PeProjcs*>(object) : nullptr;
    geogcs_ = projcs_ ? projcs_->getGeogcs() : static_cast<const PE::PeGeogcs*>(object);
    if (!geogcs_)
        throw_internal_error_exception();
    GCS_unit_factor_ = geogcs_->getUnit()->getUnitFactor();
    prime_meridian_ = geogcs_->getPrimem()->getLongitude();
    // The factor is radians per unit: radians give about 0.01745, and degrees give 1 but for
    // digits lost in text. Setting exactly 1 lets tests such as `scale == 1` succeed between
    // systems in degrees.
    one_degree_ = PE_PI / (GCS_unit_factor_ * 180);
    if (std::abs(one_degree_ - 1) < 1e-10)
        one_degree_ = 1;
}

double PE_coord_sys_value::get_units_per_millimiter() const {
    if (projcs_)
        return 0.001 / get_unit()->get_unit_to_base_factor();
    return units_per_millimetre_.get([this] {
        // Measures a step of one millimetre from longitude and latitude 0 as an angle, which on a
        // radius of 6378137 metres is about 9e-9 degrees. `(2 - flattening) * flattening` is the
        // squared eccentricity.
        const PE::PeSpheroid* spheroid = geogcs_->getDatum()->getSpheroid();
        const double flattening = spheroid->getFlattening();
        PE::PeDouble longitude, latitude;
        PE::PeLineType::geodesic_coordinate(spheroid->getAxis(), (2 - flattening) * flattening, 0,
                                            0, 0.001, PE_HALF_PI, &longitude, &latitude);
        return (Point_2D{longitude.val, latitude.val} / GCS_unit_factor_).length();
    });
}

// Null for a geographic system. Impossible parameters throw only here, on first use, so getters
// that build on this one can throw too.
const PE::PePCSInfo* PE_coord_sys_value::get_PCS_info() const {
    if (!projcs_)
        return nullptr;
    const auto generate = [this] {
        Engine_ptr<PE::PePCSInfo> info(PE::PePCSInfo::generate(projcs_));
        if (!info)
            throw_invalid_argument_exception("the parameters of the projection are impossible");
        return info;
    };
    return PCS_info_.get(generate).get();
}

Envelope_2D PE_coord_sys_value::get_domain_xy() const {
    if (!projcs_)
        return {-400 * one_degree_, -400 * one_degree_, 400 * one_degree_, 400 * one_degree_};
    const PE::PePCSInfo& info = *get_PCS_info();
    Envelope_2D domain;
    domain.set_coords(info.getDomainMinx(), info.getDomainMiny(), info.getDomainMaxx(),
                      info.getDomainMaxy());
    return domain;
}

double PE_coord_sys_value::get_vertex_spacing() const {
    if (!projcs_)
        return 0;
    const Envelope_2D domain = get_domain_xy();
    // One vertex per 100 km, unless a side of the domain is longer than 10,000 such steps. Then
    // the side is cut into 10,000, which bounds the number of vertices.
    return std::max({100'000 * get_one_meter_PCS_unit(), domain.get_width() / 10'000,
                     domain.get_height() / 10'000});
}

const Envelope_2D& PE_coord_sys_value::get_pannable_extent() const {
    return pannable_extent_.get([this] {
        // Not pi / factor: well-known text rounds the degree, which would put ±180 outside.
        const double half_turn = 180 * one_degree_;
        if (!projcs_)
            return Envelope_2D{-half_turn, -half_turn / 2, half_turn, half_turn / 2};

        // Half a turn from the central meridian lies the edge, so its distance from the false
        // easting is half the world: about 20,037,508 for a Mercator map on a radius of 6378137
        // metres. Rounding may put the point on either edge, hence the absolute value.
        Point_2D edge{get_PCS_info()->getCentralMeridian() + half_turn, 0};
        PE::PeCSTransformations::geogToProj(projcs_, 1, as_pairs(&edge));
        const double false_easting = projcs_->getParameters()[0]->getValue();
        const double half_width = std::abs(edge.x - false_easting);
        const Horizon* horizon = find_PCS_horizon();
        const Envelope_2D limits = horizon ? horizon->get_box() : get_domain_xy();
        return Envelope_2D{false_easting - half_width, limits.ymin, false_easting + half_width,
                           limits.ymax};
    });
}

Point_2D PE_coord_sys_value::get_pole(bool south) const {
    if (!projcs_)
        return {quiet_nan, quiet_nan};
    // Both poles are worked out together, north at index 0, so `south` picks the entry. Where the
    // engine gives a location of 0, the projected point is discarded for NaN.
    return poles_.get([this] {
        std::array<Point_2D, 2> poles{{{0, 90 * one_degree_}, {0, -90 * one_degree_}}};
        PE::PeCSTransformations::geogToProj(projcs_, 2, as_pairs(poles.data()));
        if (get_PCS_info()->getNorthPoleLocation() == 0)
            poles[0].set_NAN();
        if (get_PCS_info()->getSouthPoleLocation() == 0)
            poles[1].set_NAN();
        return poles;
    })[south];
}

const Horizon* PE_coord_sys_value::find_GCS_horizon() const {
    return projcs_ ? GCS_horizon_.get([this] { return make_GCS_horizon(*this); }).get() : nullptr;
}

// Null also where the engine gives no horizon; the extent and the samples then fall back on the
// domain.
const Horizon* PE_coord_sys_value::find_PCS_horizon() const {
    return projcs_ ? PCS_horizon_.get([this] { return make_PCS_horizon(*this); }).get() : nullptr;
}

const std::vector<PE_coord_sys_value::Sample>& PE_coord_sys_value::get_samples() const {
    return samples_.get([this] {
        const Horizon* horizon = find_PCS_horizon();
        const Envelope_2D map = horizon ? horizon->get_box() : get_domain_xy();
        // A sample must lie inside with this margin around it, so that the small steps of
        // `is_mirrored` start clear of the horizon's edge.
        const double margin = std::min(map.get_width(), map.get_height()) / 1000;
        std::vector<Sample> samples;
        // The R2 sequence (Roberts, 2018): even, and off the axes and seams of any map.
        for (int i = 1; i <= 1000 && samples.size() < 15; ++i) {
            // The first try is 75.5% across and 57.0% up the map, the second 51.0% and 14.0%.
            // Rejected tries can leave fewer than 15 samples, even none.
            const Point_2D point{map.xmin + std::fmod(i * 0.7548776662, 1.0) * map.get_width(),
                                 map.ymin + std::fmod(i * 0.5698402910, 1.0) * map.get_height()};
            const auto around =
                Envelope_2D::from_corners(point, point).get_inflated(margin, margin);
            if (horizon && horizon->locate(around) != Horizon::Location::inside)
                continue;
            if (const Point_2D place = unprojected_point(*this, point); !place.is_NAN())
                samples.push_back({point, place});
        }
        return samples;
    });
}

bool PE_coord_sys_value::is_mirrored() const {
    return projcs_ && mirrored_.get([this] {
        const double step = get_domain_xy().get_width() * 1e-6;
        int votes = 0;
        for (const Sample& sample : get_samples()) {
            const auto image_of = [&](Point_2D offset) {
                return unprojected_point(*this, sample.on_map + offset) - sample.on_globe;
            };
            // Steps to the right and up on the map are compared as movements on the globe. The
            // product is positive on a map with north up, and also on one turned by 180 degrees;
            // flipping one axis makes it negative, a vote for mirrored.
            const double turn = image_of({step, 0}).cross_product(image_of({0, step}));
            votes += (turn < 0) - (turn > 0);
        }
        // NaN votes for neither side. A tie, or no samples at all, means not mirrored.
        return votes > 0;
    });
}

} // namespace Vorl_runtimecore::Geometry
