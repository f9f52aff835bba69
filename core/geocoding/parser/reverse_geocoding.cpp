// This file finds the address of a place.

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/parser/parser.h"
#include "core/geocoding/plugins/geometry_helpers.h"
#include "core/geometry/operators/operator_proximity_2d.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/geometry/relations/relation_operators.h"

#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// A Plugin_parameters_list gives a plug-in arguments that are known beforehand.
class Plugin_parameters_list final : public Value_buffer {
public:
    Plugin_parameters_list(std::initializer_list<Variant> values) : values_(values) {}

    std::size_t size() const override { return values_.size(); }
    void get_value(std::size_t index, Variant& out) override { out = values_[checked_(index)]; }
    const Variant& get_value_ex(std::size_t index) override {
        checked_(index);
        return Variant::null();
    }

private:
    // Returns the index, so that the check can stand inside the subscript.
    std::size_t checked_(std::size_t index) const {
        if (index >= values_.size())
            throw std::out_of_range("Field index is out of range");
        return index;
    }

    std::vector<Variant> values_;
};

// A Reverse_search looks for the address of one point, in one of three ways.
class Reverse_search {
public:
    // Keeps references to the setup and the point, which must outlive the search. Plug-ins get a
    // clone of the point, owned by the Variant.
    Reverse_search(const Parser_setup& setup, const Geometry::Point& point, double radius)
        : setup_(setup), point_(point), radius_(radius),
          point_value_(std::shared_ptr<Geometry::Geometry>(point.clone())) {}

    // Reads no records. The plug-in has only the point and the radius to go by, and `properties`
    // is a scratch set that is dropped afterwards.
    std::shared_ptr<Candidate> ask_plugin_alone(Plugin_method& plugin) const {
        Plugin_parameters_list parameters{point_value_, Variant(radius_)};
        Candidate properties;
        Variant result;
        plugin.calculate(&parameters, &properties, result);
        return result.candidate();
    }

    // The plug-in sees all records near the point before it answers.
    std::shared_ptr<Candidate> run_session(Plugin_method& plugin) const {
        setup_.query_processor->set_reverse_geometry(point_value_.geometry());
        // Lives to the end of the function, so the arguments stay valid for the whole session.
        Plugin_parameters_list parameters{point_value_, Variant(radius_)};
        plugin.start_session(&parameters);
        for_each_nearby_([&](const std::shared_ptr<Candidate>& candidate) {
            // The candidate is handed over twice, as the only argument and as the set of
            // properties. What the plug-in answers for a single record is ignored, since the
            // result comes from finish_session.
            Plugin_parameters_list record{Variant(candidate)};
            Variant unused;
            plugin.calculate(&record, candidate.get(), unused);
        });
        Variant result;
        plugin.finish_session(nullptr, result);
        // An empty result means that no address was found.
        return result.is_empty() ? nullptr : result.candidate();
    }

    // The plug-in, if there is one, makes an address of each record, such as a house of a street.
    std::shared_ptr<Candidate> find_nearest(Plugin_method* plugin, double tolerance) const {
        // The comparison below is strict, so a tolerance of 0 would refuse even a distance of 0.
        // The smallest positive normal number lets it through.
        double best_distance = tolerance + std::numeric_limits<double>::min();
        std::shared_ptr<Candidate> best;
        for_each_nearby_([&](std::shared_ptr<Candidate> candidate) {
            // The plug-in gets the best distance so far as its limit, which shrinks from record to
            // record. Null means that it made no address of this one.
            if (plugin)
                candidate = derive_(*plugin, candidate, best_distance);
            const auto geometry = candidate ? geometry_of_(*candidate) : nullptr;
            const std::optional<Approach> approach = geometry ? approach_(*geometry) : std::nullopt;
            // Written as a negation so that a distance of NaN is refused too. Of two records at
            // the same distance the first one stays.
            if (!approach || !(approach->distance < best_distance))
                return;
            // The answer is a place, so a line or an area is replaced by its nearest point. This
            // is a new object, and the geometry it came from is not altered.
            if (geometry->get_geometry_type() != Geometry::Geometry::GEOMETRY_POINT)
                candidate->set_geometry(std::make_shared<Geometry::Point>(approach->place));
            best_distance = approach->distance;
            best = std::move(candidate);
        });
        return best;
    }

private:
    // Where a geometry comes nearest to the point, and how far away it counts.
    struct Approach {
        Geometry::Point_2D place;
        double distance;
    };

    template <class Visit>
    void for_each_nearby_(Visit visit) const {
        // Stays alive for the whole loop, together with the cursor that it has given out.
        Search_context_impl context;
        context.initialize(setup_.data_manager);
        std::shared_ptr<Record_cursor> cursor;
        // A failure here is an error of the locator, unlike a search that finds no records, which
        // simply visits nothing.
        if (!context.find_reverse(point_, radius_, &cursor))
            throw Reverse_geocoding_not_supported_exception("", Common::Library::geocoding);

        const std::shared_ptr<Virtual_row_impl>& row = setup_.reverse_query_processor;
        // Set up before the first record is bound, so that its lifetime also covers a visitor that
        // throws.
        const Row_unbinder unbinder(*row);
        cursor->reset();
        for (std::shared_ptr<Database_record> record; cursor->next(record);) {
            // A new candidate for each record, because find_nearest may keep the one it is given.
            const auto candidate = std::make_shared<Candidate>();
            candidate->set_record(record);
            candidate->set_virtual_row(row);
            // The row must be bound before the visit, since visitors and plug-ins may read the
            // fields of the candidate through it.
            row->set_data(record, candidate.get());
            visit(candidate);
        }
    }

    std::shared_ptr<Candidate> derive_(Plugin_method& plugin,
                                       const std::shared_ptr<Candidate>& candidate,
                                       double distance) const {
        // The distance takes the place that the radius has in the other two ways, and the
        // candidate of the record comes third.
        Plugin_parameters_list parameters{point_value_, Variant(distance), Variant(candidate)};
        Variant result;
        plugin.calculate(&parameters, nullptr, result);
        // Any other type of answer counts as no address, and find_nearest passes over the record.
        return result.type() == Variant::Variant_type::candidate ? result.candidate() : nullptr;
    }

    static std::shared_ptr<Geometry::Geometry> geometry_of_(Candidate& candidate) {
        return candidate.has_geometry() ? candidate.get_geometry() : nullptr;
    }

    std::optional<Approach> approach_(const Geometry::Geometry& geometry) const {
        // An empty geometry has no nearest place, so the record drops out instead of counting as
        // near.
        if (geometry.is_empty())
            return std::nullopt;
        // A point is its own nearest place, and needs no proximity search.
        if (const auto* place = dynamic_cast<const Geometry::Point*>(&geometry))
            return Approach{place->get_xy(), distance_to_(place->get_xy())};

        const Geometry::Proximity_2D_result nearest =
            Geometry::Operator_proximity_2D::local()->get_nearest_coordinate(
                geometry, point_.get_xy(), false, false);
        if (nearest.is_empty())
            return std::nullopt;
        // Only an area can contain the point.
        const bool inside =
            Geometry::Geometry::is_area(geometry.get_geometry_type()) &&
            Geometry::Operator_within::local()->execute(point_, geometry, nullptr, nullptr);
        // Inside an area the distance is 0, though the place is still the nearest coordinate that
        // was found. On geographic coordinates the operator measures in degrees, so the distance
        // is taken again from the coordinate.
        const double distance = inside             ? 0
                                : is_geographic_() ? distance_to_(nearest.get_coordinate())
                                                   : nearest.get_distance();
        return Approach{nearest.get_coordinate(), distance};
    }

    double distance_to_(Geometry::Point_2D place) const {
        const Geometry::Point_2D from = point_.get_xy();
        if (reference_type_() == Geometry::Spatial_reference::projected)
            return Geometry::Point_2D::distance(from, place);
        double distance = approx_geo_dist(from, place);
        // Near the 180th meridian the point is also tried from the other side. With x = -179.5 and
        // a radius of 1, the sum -180.5 passes the edge, so 180.5 is tried as well, and a place at
        // 179.8 is 0.7 degrees away instead of 359.3. The radius is thus taken in the unit of the
        // coordinates.
        if (from.x - radius_ < -180)
            distance = std::min(distance, approx_geo_dist({from.x + 360, from.y}, place));
        if (from.x + radius_ > 180)
            distance = std::min(distance, approx_geo_dist({from.x - 360, from.y}, place));
        return distance;
    }

    bool is_geographic_() const {
        return reference_type_() == Geometry::Spatial_reference::geographic;
    }

    Geometry::Spatial_reference::Type reference_type_() const {
        const auto& reference = setup_.configuration->spatial_reference;
        // Without a reference the coordinates count as local, which is neither projected nor
        // geographic.
        return reference ? reference->get_coordinate_system_type()
                         : Geometry::Spatial_reference::local;
    }

    const Parser_setup& setup_;
    const Geometry::Point& point_;
    double radius_;
    Variant point_value_;
};

} // namespace

std::shared_ptr<Candidate> Parser::find_location(const Geometry::Point& point, double radius,
                                                 double tolerance, const std::string& method_name) {
    const auto& methods = setup_.configuration->mapping_schema.reverse_geocodings;
    const auto found = methods.find(method_name);
    if (found == methods.end())
        throw Reverse_geocoding_not_supported_exception("", Common::Library::geocoding);
    const Mapping_schema::Reverse_geocoding& method = found->second;
    // A method that searches data needs the data manager, and its plug-in is optional. One that
    // does not search needs the plug-in, which is dereferenced below without a further test.
    if (method.search_data ? !setup_.data_manager : !method.plugin)
        throw Invalid_locator_properties_exception("", Common::Library::geocoding);

    const Reverse_search search(setup_, point, radius);
    if (!method.search_data)
        return search.ask_plugin_alone(*method.plugin);
    // Only a method that searches data gets here, so the plug-in may be null and is tested first.
    if (method.plugin && method.plugin->requires_session())
        return search.run_session(*method.plugin);
    // The only way that uses the tolerance; in the other two the plug-in decides what is near
    // enough.
    return search.find_nearest(method.plugin.get(), tolerance);
}

} // namespace Vorl_runtimecore::Geocoding
