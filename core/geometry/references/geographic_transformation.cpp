/*
 * Moves longitudes and latitudes from one geodetic datum to another with the PE engine, and finds
 * the ways that lead there. A single step wraps an engine transformation with a direction and
 * perhaps an area; a composite runs its steps in order, changes angular units between them, and
 * passes points that its steps do not cover to a fallback composite. The searches ask the engine
 * for candidate ways, then filter, rank and turn them into composites. The engine's object is
 * shared between a step and its inverses, and for transformations with grids between all
 * composites that use the same code.
 */
#include "core/geometry/references/geographic_transformation_impl.h"

#include "core/geometry/references/misplaced_grids.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/pe_rs/facade/datum_shifts.h"
#include "core/pe_rs/facade/factory.h"

#include <climits>
#include <mutex>
#include <unordered_map>

namespace Vorl_runtimecore::Geometry {
namespace {

// The factors are radians per unit, so the ratio turns one unit into the other: 90 degrees to
// radians is 90 * 0.0174533 / 1 = 1.5708. A ratio of 1 within the tolerance leaves the coordinates
// untouched, which spares them needless rounding.
void change_angular_unit(std::span<Point_2D> points, double from_factor, double to_factor) {
    const double ratio = from_factor / to_factor;
    if (std::abs(ratio - 1) > PE::PeDefs::PE_EPS) {
        for (Point_2D& point : points)
            point *= ratio;
    }
}

double degrees_of_meridian(const PE::PeGeogcs& system) {
    return system.getPrimem()->getLongitude();
}

// `area` may reach beyond 180.
bool covers_around_globe(const Envelope_2D& area, Point_2D point) {
    // A point is given once, but the area may hold its copy a full turn away: for an area from 170
    // to 190 the longitude -175 is found as 185.
    return area.contains(point) || area.contains(point.x + 360, point.y) ||
           area.contains(point.x - 360, point.y);
}

// Of areas that may reach beyond 180.
Envelope_2D common_part(Envelope_2D a, Envelope_2D b) {
    // Moves `b` by whole turns until its centre is nearest to that of `a`, as the intersection
    // knows nothing of the globe. With `a` from 170 to 190 and `b` from -185 to -175 the centres
    // differ by 360, so `b` becomes 175 to 185 and the result is that range in the turn of `a`.
    b.move(360 * std::round((a.get_center().x - b.get_center().x) / 360), 0);
    a.intersect(b);
    return a;
}

} // namespace

class Geographic_transformation_impl::Geogtran_wrapper {
public:
    // The other fields are initialised from `geogtran`, so it has to stay the first one declared,
    // and it must not be null. Negative codes become 0, which stands for no id in all that
    // follows.
    explicit Geogtran_wrapper(Engine_ptr<PE::PeGeogtran> owned)
        : geogtran(std::move(owned)), ID(std::max(geogtran->getCode(), 0)),
          hash(Projection_utils::get_text_hash(*geogtran)),
          unit_factors{geogtran->getGeogcs1()->getUnit()->getUnitFactor(),
                       geogtran->getGeogcs2()->getUnit()->getUnitFactor()},
          meridians{degrees_of_meridian(*geogtran->getGeogcs1()),
                    degrees_of_meridian(*geogtran->getGeogcs2())},
          grid_files(pe_geogtran_grid_files(geogtran->getObj())) {}

    // The old and the latest id.
    std::pair<int, int> get_renumbering() const {
        // Asked for separately, as the lookup goes to the engine's factory and few uses of a shift
        // need it. A non-zero result of the query means that the id stands for itself on both
        // sides.
        return renumbering_.get([this]() -> std::pair<int, int> {
            PE::PeFactoryCodechange old_side, new_side;
            if (ID == 0)
                return {-1, -1};
            if (PE::PeFactoryCodechange::queryChange(PE_TYPE_GEOGTRAN, ID, old_side, new_side) != 0)
                return {ID, ID};
            return {std::max(old_side.getCode(), 0), std::max(new_side.getCode(), 0)};
        });
    }

    bool is_loaded() const {
        return loaded_.get([this] { return geogtran->loadConstants(); });
    }

    const Engine_ptr<PE::PeGeogtran> geogtran;
    const int ID;
    const std::int64_t hash;
    // Index 0 is the first system of the definition and 1 the second, whatever the direction of
    // use. Steps pick from both arrays with their `inverse_` flag.
    const double unit_factors[2];
    const double meridians[2];    // east of Greenwich
    const std::string grid_files; // empty for a method without a grid

private:
    Lazy_value<std::pair<int, int>> renumbering_;
    Lazy_value<bool> loaded_;
};

namespace {

using Shared_geogtran = std::shared_ptr<const Geographic_transformation_impl::Geogtran_wrapper>;

// Grids are large, so all who use one at the same time share it.
Shared_geogtran share_geogtran(const PE::PeGeogtran& geogtran) {
    // The map holds weak pointers, so a grid is released with its last user and only a small
    // expired entry remains. The map itself is never destroyed, so it stays valid for code that
    // still runs while the process ends.
    static std::mutex mutex;
    static auto& known = *new std::unordered_map<
        int, std::weak_ptr<const Geographic_transformation_impl::Geogtran_wrapper>>;
    const auto make = [&] {
        return std::make_shared<const Geographic_transformation_impl::Geogtran_wrapper>(
            clone_engine_object(geogtran));
    };
    const int code = geogtran.getCode();
    // Without a positive code there is no key to share by, and without a grid there is little to
    // save, so these get a copy of their own and never wait for the lock.
    if (code <= 0 || pe_geogtran_grid_files(geogtran.getObj()).empty())
        return make();
    // Held while the copy is made too: otherwise two threads that ask for the same code at once
    // could each make one, and the grid would be loaded twice.
    const std::lock_guard lock(mutex);
    // A new code gets an empty entry here. That one and one whose last user has gone both yield
    // null from `lock()`, so a single test covers them.
    auto& entry = known[code];
    Shared_geogtran shared = entry.lock();
    if (!shared)
        entry = shared = make();
    return shared;
}

} // namespace

// Only the spheroid is judged. The Clarke 1866 axis of 6378206.4 is 69.4 m too long and fails, GRS
// 1980 has the very axis of WGS 84 and passes, and a sphere fails by its zero flattening whatever
// its radius.
bool is_close_to_wgs84(const PE::PeGeogcs& system) {
    constexpr double axis_of_wgs84 = 6378137, tolerance = 5; // metres
    const PE::PeSpheroid& spheroid = *system.getDatum()->getSpheroid();
    return spheroid.getFlattening() != 0 &&
           std::abs(spheroid.getAxis() - axis_of_wgs84) < tolerance;
}

Engine_ptr<PE::PeGeogtran> engine_geogtran(int wkid) {
    return Engine_ptr<PE::PeGeogtran>(
        PE::PeGeogtran::fromObjptr(pe_factory_create_by_type(PE_TYPE_GEOGTRAN, wkid, nullptr)));
}

std::shared_ptr<Geographic_transformation> Geographic_transformation::create(int wkid,
                                                                             bool inverse) {
    if (wkid <= 0)
        throw_invalid_argument_exception("ID <= 0");
    return std::make_shared<Geographic_transformation_impl>(engine_geogtran(wkid), inverse);
}

std::shared_ptr<Geographic_transformation> Geographic_transformation::create(std::string_view text,
                                                                             bool inverse) {
    if (text.empty())
        throw_invalid_argument_exception("text.size() == 0");
    // The engine reads up to a terminating zero, which a string view need not have, hence the
    // copy. Text that yields no object gives a null pointer, and the constructor turns that into
    // the error.
    return std::make_shared<Geographic_transformation_impl>(
        Engine_ptr<PE::PeGeogtran>(PE::PeGeogtran::fromString(std::string(text).c_str())), inverse);
}

Geographic_transformation_impl::Geographic_transformation_impl(Engine_ptr<PE::PeGeogtran> geogtran,
                                                               bool inverse)
    : inverse_(inverse) {
    // Has to come before the wrapper is made, as its initialisers dereference the pointer at once.
    if (!geogtran)
        throw_invalid_argument_exception("!geog_tran");
    wrapper_ = std::make_shared<Geogtran_wrapper>(std::move(geogtran));
}

double Geographic_transformation_impl::get_source_factor() const {
    // The flag serves as index: forward, the source is system 0 and the target 1; inverted, they
    // change places.
    return wrapper_->unit_factors[inverse_];
}

double Geographic_transformation_impl::get_target_factor() const {
    return wrapper_->unit_factors[!inverse_];
}

const std::string& Geographic_transformation_impl::get_grid_files() const {
    return wrapper_->grid_files;
}

bool Geographic_transformation_impl::can_be_loaded() const {
    return wrapper_->is_loaded();
}

Point_2D Geographic_transformation_impl::place_(Point_2D point, int end) const {
    // Radians per unit divided by radians per degree gives degrees per unit, so 100 grads become
    // 90 degrees. The meridian is added only afterwards, as it is in degrees already. `end` must
    // name the system that the point is in at that moment, not the direction of the shift.
    point *= wrapper_->unit_factors[end] / PE::PeDefs::PE_PI180;
    return {point.x + wrapper_->meridians[end], point.y};
}

bool Geographic_transformation_impl::may_cover(Point_2D point) const {
    // A quick test before any shift, while `apply` decides by the coordinates in the first system.
    // For an inverted step those are known only after the shift, so a point just outside must not
    // be turned away here; the margin allows for that.
    constexpr double longest_shift = 0.05; // some 5 km
    return area_.is_empty() || covers_around_globe(area_.get_inflated(longest_shift, longest_shift),
                                                   place_(point, inverse_));
}

bool Geographic_transformation_impl::may_meet(const Geographic_transformation_impl& other) const {
    // An empty area stands for no limit, so it meets every other one.
    return area_.is_empty() || other.area_.is_empty() ||
           !common_part(area_, other.area_).is_empty();
}

void Geographic_transformation_impl::apply(Point_2D* points, int count, char* covered) const {
    const bool has_grid = !wrapper_->grid_files.empty();
    if (has_grid && !wrapper_->is_loaded())
        throw_io_exception("Cannot load the grid of a datum shift: " + wrapper_->grid_files);
    // NaN marks points without a place. If there are no others, or no points at all, nothing is
    // left to shift, and a count of 0 from the engine would be taken for a failure below when the
    // method has no grid. The flags stay as they are.
    if (std::all_of(points, points + count, [](Point_2D point) { return point.is_NAN(); }))
        return;
    // Flags are only ever cleared, never set, so the caller has to start with all of them true.
    // Thus one array can go through several steps, and a point stays covered only if each step
    // covers it.
    const auto mark = [&] {
        if (covered)
            pe_geogtran_clear_uncovered(wrapper_->geogtran->getObj(), count, as_pairs(points),
                                        covered);
        // End 0 is right in both directions, as `mark` runs while the points are in the first
        // system: before a forward shift and after an inverted one.
        for (int i = 0; covered && !area_.is_empty() && i < count; ++i)
            covered[i] = covered[i] && covers_around_globe(area_, place_(points[i], 0));
    };
    // The points of the first datum decide in both directions, so that all find their way back.
    if (!inverse_)
        mark();
    const int shifted = PE::PeGTTransformations::geogToGeog(wrapper_->geogtran.get(), count,
                                                            as_pairs(points), nullptr, inverse_);
    if (inverse_)
        mark();
    // A count of 0 is no error with a grid, as all points may lie outside of it. Without a grid
    // there is no such excuse, and a negative result is a failure in either case.
    if (shifted < 0 || (shifted == 0 && !has_grid))
        throw_invalid_argument_exception("Cannot carry out the datum shift " + get_text());
}

int Geographic_transformation_impl::get_ID() const {
    return wrapper_->ID;
}

int Geographic_transformation_impl::get_latest_ID() const {
    return wrapper_->get_renumbering().second;
}

int Geographic_transformation_impl::get_old_ID() const {
    return wrapper_->get_renumbering().first;
}

std::string Geographic_transformation_impl::get_text() const {
    return Projection_utils::get_WKT(*wrapper_->geogtran, -1);
}

std::int64_t Geographic_transformation_impl::get_hash_code() const {
    return wrapper_->hash;
}

// The cast holds because only the implementation can derive from the base. The direction must
// match first; then the same positive id is enough, and the engine compares the definitions only
// when ids are absent or differ.
bool Geographic_transformation_impl::equals(const Geographic_transformation& other) const {
    const auto& that = static_cast<const Geographic_transformation_impl&>(other);
    return inverse_ == that.inverse_ &&
           ((get_ID() > 0 && get_ID() == that.get_ID()) ||
            wrapper_->geogtran->isEqual(that.wrapper_->geogtran.get()));
}

std::shared_ptr<Composite_geographic_transformation> Composite_geographic_transformation::create() {
    return std::make_shared<Composite_geographic_transformation_impl>();
}

std::shared_ptr<Composite_geographic_transformation>
Composite_geographic_transformation::create(int wkid, bool inverse) {
    const auto composite = create();
    composite->add(Geographic_transformation::create(wkid, inverse));
    return composite;
}

std::shared_ptr<Composite_geographic_transformation>
Composite_geographic_transformation::create(std::string_view text, bool inverse) {
    const auto composite = create();
    composite->add(Geographic_transformation::create(text, inverse));
    return composite;
}

std::vector<std::shared_ptr<Composite_geographic_transformation>>
Composite_geographic_transformation::query_gt_list(const std::shared_ptr<Spatial_reference>& input,
                                                   const std::shared_ptr<Spatial_reference>& output,
                                                   const Envelope_2D& area, std::size_t maximum) {
    if (!input || !output)
        throw_invalid_argument_exception("!input_SR || !output_SR");
    // A datum shift joins geographic systems, so each reference is reduced to its geographic one
    // before the search.
    const auto system_of = [](const Spatial_reference& reference) -> const PE::PeCoordsys& {
        return Spatial_reference_impl::of(reference).get_GCS_impl().get_value().get_engine_object();
    };
    return Composite_geographic_transformation_impl::search(system_of(*input), system_of(*output),
                                                            area, maximum);
}

// Each step holds a clone of the engine's transformation, never a pointer into `way`, so the
// composite outlives the list that `search_ways` deletes. A direction other than 0 means that the
// step is used inverted.
auto Composite_geographic_transformation_impl::create_impl(const PE::PeGTlistExtendedEntry& way)
    -> Pointer {
    if (way.getSteps() == 0)
        return nullptr;
    const Pointer composite = create();
    for (const PE::PeGTlistExtendedGTs& step : std::span(way.getEntries(), way.getSteps())) {
        composite->add(std::make_shared<Geographic_transformation_impl>(
            share_geogtran(*step.getGeogtran()), step.getDirection() != 0));
    }
    return composite;
}

namespace {

// Calls `take` with each way, the best first.
template <class Take>
void search_ways(const PE::PeCoordsys& input, const PE::PeCoordsys& output, const Envelope_2D& area,
                 std::size_t maximum, int flags, Take take) {
    const PE::PeGCSExtent extent(area.xmin, area.ymin, area.xmax, area.ymax);
    // Goes in as the limit and comes back as the number of ways found. A larger `maximum` is cut
    // to INT_MAX, as it could turn negative in the conversion to int.
    PE::PeInteger count{static_cast<int>(std::min<std::size_t>(maximum, INT_MAX))};
    const std::unique_ptr<PE::PeGTlistExtendedEntry[], void (*)(PE::PeGTlistExtendedEntry*)> ways(
        PE::PeGTlistExtended::getGTlist(&input, &output, 2,
                                        flags | PE_GTLIST_USABLE | PE_GTLIST_PARTIAL |
                                            PE_GTLIST_NO_AREA_ORDER,
                                        area.is_empty() ? nullptr : &extent, &count),
        PE::PeGTlistExtendedEntry::Delete);
    for (int i = 0; ways && i < count.val; ++i)
        take(ways[i]);
}

// The default comparison goes by the order of the fields, so the flag outweighs the accuracy:
// {false, 2.0} is better than {true, 0.5}. Changing the order of the fields changes which way
// wins.
struct Grid_way_rank {
    bool takes_wgs84_for_another;
    double accuracy; // metres
    auto operator<=>(const Grid_way_rank&) const = default;
};

// Nothing for a way that isn't as good as its grids. The smaller rank is the better one.
std::optional<Grid_way_rank> rank_of_grids(const PE::PeGTlistExtendedEntry& way) {
    constexpr int wgs84 = 4326;
    Grid_way_rank rank{false, way.getAccuracy()};
    const std::span steps(way.getEntries(), way.getSteps());
    for (const PE::PeGTlistExtendedGTs& step : steps) {
        const PE::PeGeogtran& geogtran = *step.getGeogtran();
        const PE::PeGeogcs* ends[] = {geogtran.getGeogcs1(), geogtran.getGeogcs2()};
        const bool meets_wgs84 = ends[0]->getCode() == wgs84 || ends[1]->getCode() == wgs84;
        const bool has_grid = !pe_geogtran_grid_files(geogtran.getObj()).empty();
        // EPSG repeats the grids between an old datum and a new one for WGS 84, a metre or two off.
        rank.takes_wgs84_for_another |= has_grid && meets_wgs84;
        // The checks below concern the system between two steps, which a single step doesn't have.
        if (steps.size() < 2)
            continue;
        // Picks the end that the two steps share. The first step used forward gives true != false,
        // so its second system; used inverted it gives true != true, so its first. For the second
        // step it is the other way round.
        const PE::PeGeogcs& middle = *ends[(&step == &steps[0]) != (step.getDirection() != 0)];
        if (middle.getCode() == wgs84)
            return std::nullopt;
        // The grid of one old datum says nothing of another that it is reached from by a mean
        // shift. CH1903+ and S-JTSK [JTSK03] are old only in name: satellites measured them.
        constexpr double exact = 0.1; // metres
        // The two codes are those of the systems named above. They are listed because the spheroid
        // test alone would take them for old ones.
        const bool is_new =
            is_close_to_wgs84(middle) || middle.getCode() == 4150 || middle.getCode() == 8351;
        // A step without a grid is let through if the middle system is new or if its own stated
        // accuracy is 0.1 m or better. One with 1 m, or without metadata, rules out the whole way
        // when the middle is an old datum.
        if (!has_grid && !is_new &&
            !(geogtran.getMetadata() && geogtran.getMetadata()->getAccuracy() <= exact))
            return std::nullopt;
    }
    return rank;
}

// The grid files of all steps; empty when one of them cannot be read.
std::string readable_grids_of(const Composite_geographic_transformation& way) {
    // The names are joined in the order of the steps, and the result serves `search_grids` as the
    // key for telling ways apart. It is also empty when no step has a grid.
    std::string files;
    for (int i = 0; i < way.count(); ++i) {
        const auto step =
            std::static_pointer_cast<Geographic_transformation_impl>(way.get_geog_tran(i));
        if (!step->get_grid_files().empty() && !step->can_be_loaded()) {
            Projection_utils::log_once("A grid of datum shifts cannot be read and is not used: " +
                                       step->get_grid_files());
            return {};
        }
        files += step->get_grid_files();
    }
    return files;
}

} // namespace

auto Composite_geographic_transformation_impl::search(const PE::PeCoordsys& input,
                                                      const PE::PeCoordsys& output,
                                                      const Envelope_2D& area, std::size_t maximum,
                                                      int flags) -> std::vector<Pointer> {
    std::vector<Pointer> composites;
    search_ways(input, output, area, maximum, flags,
                [&](const auto& way) { composites.push_back(create_impl(way)); });
    return composites;
}

auto Composite_geographic_transformation_impl::search_grids(const PE::PeCoordsys& input,
                                                            const PE::PeCoordsys& output,
                                                            const Envelope_2D& area)
    -> std::vector<Pointer> {
    struct Way {
        std::string grids;
        Grid_way_rank rank;
        Pointer steps;
    };
    std::vector<Way> ways;
    if (Spatial_reference::get_pedata_folder().empty())
        return {};
    report_misplaced_grids();
    // The maximum of 0 asks for all ways, since many are dropped or merged here and a limit would
    // count them before that.
    search_ways(input, output, area, 0, PE_GTLIST_ONLY_GRIDS, [&](const auto& entry) {
        const std::optional<Grid_way_rank> rank = rank_of_grids(entry);
        if (!rank)
            return;
        Way way{{}, *rank, create_impl(entry)};
        way.grids = readable_grids_of(*way.steps);
        // Ways with the same grids count as one choice, and the better rank keeps the place. On a
        // tie the earlier one stays, so the engine's order decides.
        const auto known = std::ranges::find(ways, way.grids, &Way::grids);
        if (way.grids.empty() || (known != ways.end() && known->rank <= way.rank))
            return;
        if (known != ways.end())
            *known = std::move(way);
        else
            ways.push_back(std::move(way));
    });
    // Sorts by accuracy alone. The WGS 84 flag has done its work by then, as it only settles which
    // of the ways with the same grids is kept.
    std::ranges::stable_sort(ways, {}, [](const Way& way) { return way.rank.accuracy; });
    std::vector<Pointer> composites;
    for (Way& way : ways)
        composites.push_back(std::move(way.steps));
    return composites;
}

namespace {

// What a transformation is meant for, or empty.
Envelope_2D area_of(const PE::PeGeogtran& geogtran) {
    if (!geogtran.getMetadata())
        return {};
    const PE::PeGCSExtent& extent = *geogtran.getMetadata()->getGCSExtent();
    // Neighbours overlap by some 100 m, or the places whose shifts lead across the border from both
    // sides would belong to neither.
    constexpr double margin = 0.001;
    // An area across the antimeridian has its right edge below its left one: 177 to -178 becomes
    // 177 to 182, the form that `covers_around_globe` and `common_part` expect.
    const double turn = extent.getRLon() < extent.getLLon() ? 360 : 0;
    return Envelope_2D(extent.getLLon(), extent.getSLat(), extent.getRLon() + turn,
                       extent.getNLat())
        .get_inflated(margin, margin);
}

// The engine has no flag for this, so the name in the metadata decides, and the match is exact in
// case and spacing. Without metadata the name stays empty and the answer is no.
bool is_meant_for_sea(const PE::PeGeogtran& geogtran) {
    char name[PE_NAME_MAX] = "";
    if (geogtran.getMetadata())
        geogtran.getMetadata()->getName(name);
    return std::string_view(name).find("- offshore") != std::string_view::npos;
}

} // namespace

auto Composite_geographic_transformation_impl::search_regions(const PE::PeCoordsys& input,
                                                              const PE::PeCoordsys& output)
    -> std::vector<Pointer> {
    struct Way {
        Envelope_2D area;
        // Compared from left to right: for the sea or not, accuracy in metres with the surcharge
        // for a detour, size of the area in square degrees, and the negated code.
        std::tuple<bool, double, double, int> rank; // the lowest is the best
        Pointer steps;
    };
    std::vector<Way> ways;
    search_ways(input, output, {}, 0, PE_GTLIST_NO_GRIDS, [&](const auto& entry) {
        Way way{{}, {}, create()};
        bool is_at_sea = false;
        for (const PE::PeGTlistExtendedGTs& step :
             std::span(entry.getEntries(), entry.getSteps())) {
            const Envelope_2D area = area_of(*step.getGeogtran());
            is_at_sea |= is_meant_for_sea(*step.getGeogtran());
            // The first step sets the area and the next one narrows it. Two steps without a common
            // place leave it empty, and the way is dropped below.
            way.area = way.area.is_empty() ? area : common_part(way.area, area);
            way.steps->add(std::make_shared<Geographic_transformation_impl>(
                share_geogtran(*step.getGeogtran()), step.getDirection() != 0, area));
        }
        // Areas are boxes, so those of the sea reach far inland, and Italy's mainland over its
        // islands: of two that are as good the smaller one is meant. What leads straight is the
        // usual choice, unless it is much worse than a detour; the newest comes first.
        constexpr double worth_a_detour = 20; // metres
        const bool is_straight = entry.getSteps() == 1;
        // A straight way of 3 m ranks as 3 and a detour of 1 m as 21, so the straight one wins; at
        // 25 m it would lose. Negating the code puts the higher one first. Detours all have 0
        // there and keep the engine's order.
        way.rank = {is_at_sea, entry.getAccuracy() + (is_straight ? 0 : worth_a_detour),
                    way.area.get_width() * way.area.get_height(),
                    is_straight ? -entry.getEntries()->getGeogtran()->getCode() : 0};
        if (!way.area.is_empty())
            ways.push_back(std::move(way));
    });
    std::ranges::stable_sort(ways, {}, &Way::rank);
    std::vector<Pointer> composites;
    // A way is left out if one better way covers its whole area, as it would never get a point.
    // Comparing with ways that were themselves left out does no harm: whatever contains those
    // contains this one too.
    for (auto way = ways.begin(); way != ways.end(); ++way) {
        if (std::none_of(ways.begin(), way,
                         [&](const Way& better) { return better.area.contains(way->area); }))
            composites.push_back(way->steps);
    }
    return composites;
}

int Composite_geographic_transformation_impl::transform(Point_2D* points, int count,
                                                        double input_factor,
                                                        double output_factor) const {
    if (count < 0)
        throw_invalid_argument_exception();
    // Takes the place of everything here, the fallback included, so it needs a fallback of its own
    // where its grids or areas end.
    if (refined_)
        return static_cast<const Composite_geographic_transformation_impl&>(*refined_).transform(
            points, count, input_factor, output_factor);
    const std::span all(points, count);
    if (!otherwise_) {
        transform_(all, input_factor, output_factor, nullptr);
        return count;
    }

    const auto& other = static_cast<const Composite_geographic_transformation_impl&>(*otherwise_);
    // Skips the steps, and with them the loading of their grids, when no point can be theirs.
    if (!may_cover_(all, input_factor))
        return other.transform(points, count, input_factor, output_factor);

    // The steps work in place and may change even an uncovered point, by a change of unit or by a
    // later step. The fallback needs the coordinates as they came in.
    const std::vector<Point_2D> before(all.begin(), all.end());
    // One char per flag, as `apply` takes a plain array, which a vector of bool cannot give.
    std::vector<char> covered(count, true);
    transform_(all, input_factor, output_factor, covered.data());
    std::vector<Point_2D> others;
    for (int i = 0; i < count; ++i) {
        if (!covered[i])
            others.push_back(before[i]);
    }
    if (others.empty())
        return count;
    other.transform(others.data(), static_cast<int>(others.size()), input_factor, output_factor);
    // Puts the results back in the order in which they were gathered. With flags 1, 0, 1, 0 the
    // points 1 and 3 get others[0] and others[1].
    for (int i = 0, next = 0; i < count; ++i) {
        if (!covered[i])
            all[i] = others[next++];
    }
    return count;
}

bool Composite_geographic_transformation_impl::may_cover_(std::span<const Point_2D> points,
                                                          double factor) const {
    // Without steps all points count as covered, so only their unit changes and the fallback is
    // not asked.
    if (steps_.empty())
        return true;
    const auto& first = static_cast<const Geographic_transformation_impl&>(*steps_.front());
    // Only the first step is asked, as the points are known in its source system alone; where
    // later steps would find them is clear only after the shift.
    const double ratio = factor / first.get_source_factor();
    return std::ranges::any_of(points,
                               [&](Point_2D point) { return first.may_cover(point * ratio); });
}

void Composite_geographic_transformation_impl::transform_(std::span<Point_2D> points,
                                                          double input_factor, double output_factor,
                                                          char* covered) const {
    // Holds the unit that the points are in at each moment. A step may leave another unit than it
    // takes, so the next conversion starts from its target factor; without steps there is a single
    // conversion from input to output.
    double factor = input_factor;
    for (const auto& entry : steps_) {
        const auto& step = static_cast<const Geographic_transformation_impl&>(*entry);
        change_angular_unit(points, factor, step.get_source_factor());
        step.apply(points.data(), static_cast<int>(points.size()), covered);
        factor = step.get_target_factor();
    }
    change_angular_unit(points, factor, output_factor);
}

int Composite_geographic_transformation_impl::checked_(int index) const {
    if (index < 0 || index >= count())
        throw_out_of_range_exception();
    return index;
}

// Has to come first in every method that changes the steps. It refuses locked composites, and
// drops the refined way, which stood for the old steps and would otherwise go on leading all
// points in place of the new ones.
void Composite_geographic_transformation_impl::begin_change_() {
    if (locked_)
        throw_invalid_call_exception();
    refined_ = nullptr;
}

void Composite_geographic_transformation_impl::set_geog_tran(
    int index, std::shared_ptr<Geographic_transformation> step) {
    begin_change_();
    if (!step)
        throw_invalid_argument_exception();
    steps_[checked_(index)] = std::move(step);
}

void Composite_geographic_transformation_impl::add(
    std::shared_ptr<Geographic_transformation> step) {
    begin_change_();
    if (!step)
        throw_invalid_argument_exception();
    steps_.push_back(std::move(step));
}

void Composite_geographic_transformation_impl::remove(int index) {
    begin_change_();
    steps_.erase(steps_.begin() + checked_(index));
}

void Composite_geographic_transformation_impl::clear() {
    begin_change_();
    steps_.clear();
    otherwise_ = nullptr;
}

// Undoing A to B to C means C to B to A, so the steps are inverted and also taken in reverse
// order. The fallback and the refined way are inverted in the same manner, each with what hangs on
// it.
auto Composite_geographic_transformation_impl::get_inverse() const -> Pointer {
    const auto inverse = std::make_shared<Composite_geographic_transformation_impl>();
    for (auto step = steps_.rbegin(); step != steps_.rend(); ++step)
        inverse->add((*step)->get_inverse());
    if (otherwise_)
        inverse->set_otherwise(otherwise_->get_inverse());
    if (refined_)
        inverse->set_refined(refined_->get_inverse());
    return inverse;
}

bool Composite_geographic_transformation_impl::equals(
    const Composite_geographic_transformation& other) const {
    const auto& that = static_cast<const Composite_geographic_transformation_impl&>(other);
    // Two null pointers are equal, and a null one never equals another that is set; the contents
    // are compared only when both exist.
    const auto same = [](const Pointer& a, const Pointer& b) {
        return a && b ? a->equals(*b) : a == b;
    };
    return same(otherwise_, that.otherwise_) && same(refined_, that.refined_) &&
           std::ranges::equal(steps_, that.steps_,
                              [](const auto& a, const auto& b) { return a->equals(*b); });
}

std::int64_t Composite_geographic_transformation_impl::get_hash_code() const {
    // Unsigned, so that overflow wraps around instead of being undefined. The factor makes the
    // order count: hashes 1 and 2 give 37 * 1 + 2 = 39, the reverse gives 75. Directions, fallback
    // and refined way don't enter, so composites with the same hash may still differ in `equals`.
    std::uint64_t hash = 0;
    for (const auto& step : steps_)
        hash = 37 * hash + step->get_hash_code();
    return static_cast<std::int64_t>(hash);
}

} // namespace Vorl_runtimecore::Geometry
