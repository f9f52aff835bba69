// `Projection_transformation::create`: choosing the datum shift, and remembering the choice.

#include "core/common/ascii.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/default_transformations.h"
#include "core/geometry/references/foreign_spellings.h"
#include "core/geometry/references/geographic_transformation_impl.h"
#include "core/geometry/references/object_cache_table.h"
#include "core/geometry/references/spatial_reference_impl.h"
#include "core/geometry/references/stated_shifts.h"
#include "core/pe_rs/facade/datum_shifts.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/objects/datums.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/strings.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Datum_shift = std::shared_ptr<Composite_geographic_transformation>;

struct Proj_transform_key {
    std::shared_ptr<Spatial_reference> input;
    std::shared_ptr<Spatial_reference> output;
    Envelope_2D area;
    int known_shifts = Stated_shifts::get_count();

    std::int64_t get_hash_code() const {
        return input->get_hash_code() + 53 * output->get_hash_code();
    }

    // Callers read the references of the result, so those must have their ids and tolerances too.
    bool equals(const Proj_transform_key& other) const {
        const auto same = [](const Spatial_reference& a, const Spatial_reference& b) {
            return a.equals(b) && a.get_ID() == b.get_ID() &&
                   a.get_vertical_ID() == b.get_vertical_ID();
        };
        return same(*input, *other.input) && same(*output, *other.output) &&
               area.equals(other.area) && known_shifts == other.known_shifts;
    }
};

struct Projection_cache {
    std::mutex mutex;
    Object_cache_table<Proj_transform_key, std::shared_ptr<Projection_transformation>> table{10};
};

// In degrees from Greenwich; `xmin` lies east of `xmax` when it crosses the antimeridian.
Envelope_2D area_on_the_globe(const Spatial_reference_impl& reference, Envelope_2D area) {
    if (!area.is_empty() && reference.get_value().get_projcs()) {
        area = Operator_project::local()
                   ->execute(std::make_shared<Envelope>(area), reference.get_SR_to_GCS_transform(),
                             nullptr)
                   ->get_envelope_2D();
    }
    if (area.is_empty())
        return area;
    area.scale(1 / reference.get_value().get_one_degree_GCS_unit());
    area.move(reference.get_value().get_prime_meridian(), 0);
    const bool all_around = !(area.get_width() < 360);
    return {all_around ? -180 : std::remainder(area.xmin, 360), std::clamp(area.ymin, -90.0, 90.0),
            all_around ? 180 : std::remainder(area.xmax, 360), std::clamp(area.ymax, -90.0, 90.0)};
}

Datum_shift joined(const Datum_shift& first, const Datum_shift& second) {
    const Datum_shift both = Composite_geographic_transformation::create();
    for (const Datum_shift& part : {first, second}) {
        for (int i = 0; i < part->count(); ++i)
            both->add(part->get_geog_tran(i));
    }
    return both;
}

// Of all steps; empty without any.
std::string grid_files_of(const Datum_shift& shift) {
    std::string files;
    for (int i = 0; i < shift->count(); ++i) {
        const auto step = shift->get_geog_tran(i);
        files += static_cast<const Geographic_transformation_impl&>(*step).get_grid_files();
    }
    return files;
}

bool has_grid(const Datum_shift& shift) {
    return !grid_files_of(shift).empty();
}

// How to get from one datum to another.
struct Ways {
    // Each serves where its grids have nodes, or the area that it is meant for.
    std::vector<Datum_shift> through_grids;
    Datum_shift everywhere; // null when no way does without a grid

    Ways inverted() const {
        Ways back;
        for (const Datum_shift& way : through_grids)
            back.through_grids.push_back(way->get_inverse());
        back.everywhere = everywhere ? everywhere->get_inverse() : nullptr;
        return back;
    }

    // Of those that need the same files the ones at hand stay.
    void add_grids(const std::vector<Datum_shift>& others) {
        if (through_grids.empty()) {
            through_grids = others;
            return;
        }
        for (const Datum_shift& way : others) {
            const std::string files = grid_files_of(way);
            if (!files.empty() &&
                std::ranges::find(through_grids, files, grid_files_of) == through_grids.end())
                // What is meant for a region serves all of it, so the grids come before.
                through_grids.insert(std::ranges::find_if_not(through_grids, has_grid), way);
        }
    }

    // A single shift that takes the first way that serves a point; null without any. It shows the
    // steps of the first grid, or else of what serves everywhere, as those of a region would
    // mislead elsewhere.
    Datum_shift combined() && {
        using Composite = Composite_geographic_transformation_impl;
        const bool shows_first = through_grids.empty() || !everywhere || has_grid(through_grids[0]);
        const Datum_shift shown = shows_first ? nullptr : joined(everywhere, Composite::create());
        Datum_shift result = std::move(everywhere);
        for (auto way = through_grids.rbegin(); way != through_grids.rend(); ++way) {
            static_cast<Composite&>(**way).set_otherwise(result);
            result = *way;
        }
        if (shows_first)
            return result;
        static_cast<Composite&>(*shown).set_refined(result);
        return shown;
    }
};

// Whether there are places that both may serve.
bool may_meet(const Datum_shift& a, const Datum_shift& b) {
    for (int i = 0; i < a->count(); ++i) {
        for (int j = 0; j < b->count(); ++j) {
            const auto first = a->get_geog_tran(i), second = b->get_geog_tran(j);
            if (!static_cast<const Geographic_transformation_impl&>(*first).may_meet(
                    static_cast<const Geographic_transformation_impl&>(*second)))
                return false;
        }
    }
    return true;
}

Ways joined(const Ways& first, const Ways& second) {
    Ways all;
    const auto add = [&](const Datum_shift& a, const Datum_shift& b) {
        if (a && b && may_meet(a, b))
            all.through_grids.push_back(joined(a, b));
    };
    for (const Datum_shift& grid : first.through_grids) {
        for (const Datum_shift& other : second.through_grids)
            add(grid, other);
        add(grid, second.everywhere);
    }
    for (const Datum_shift& grid : second.through_grids)
        add(first.everywhere, grid);
    if (first.everywhere && second.everywhere)
        all.everywhere = joined(first.everywhere, second.everywhere);
    return all;
}

std::string title_of(const PE::PeObject& object) {
    char name[PE_NAME_MAX];
    return object.getName(name);
}

Datum_shift position_vector_shift(const char* name, const PE::PeGeogcs& from,
                                  const PE::PeGeogcs& to, const pe_to_wgs84_t& values) {
    constexpr int slots[] = {PE_SLOT_X_AXIS_TRANSLATION, PE_SLOT_Y_AXIS_TRANSLATION,
                             PE_SLOT_Z_AXIS_TRANSLATION, PE_SLOT_X_AXIS_ROTATION,
                             PE_SLOT_Y_AXIS_ROTATION,    PE_SLOT_Z_AXIS_ROTATION,
                             PE_SLOT_SCALE_DIFFERENCE};
    Engine_ptr<PE::PeMethod> method(PE::PeMethod::fromArgs("Position_Vector"));
    PE::PeParameter* parameters[PE_PARM_MAX] = {};
    method->getDefaults(parameters);
    for (std::size_t i = 0; i < values.size(); ++i)
        parameters[slots[i]]->setValue(values[i]);
    Engine_ptr<PE::PeGeogtran> geogtran(
        PE::PeGeogtran::fromArgs(name, clone_engine_object(from).release(),
                                 clone_engine_object(to).release(), method.release(), parameters));
    const Datum_shift shift = Composite_geographic_transformation::create();
    shift->add(std::make_shared<Geographic_transformation_impl>(std::move(geogtran), false));
    return shift;
}

const Spatial_reference_impl& wgs84() {
    static const auto& reference =
        *new std::shared_ptr<Spatial_reference>(Spatial_reference::create(4326));
    return Spatial_reference_impl::of(*reference);
}

const PE::PeGeogcs& geographic_system(const Spatial_reference_impl& reference) {
    return reference.get_GCS_impl().get_value().get_geogcs();
}

Datum_shift stated_shift(const PE::PeGeogcs& system, const pe_to_wgs84_t& values) {
    return position_vector_shift("Stated_To_WGS_1984", system, geographic_system(wgs84()), values);
}

// The shift to WGS 84 that the text of a system states, or null.
Datum_shift stated_shift(const Spatial_reference_impl& reference) {
    const PE::PeGeogcs& system = geographic_system(reference);
    if (const pe_to_wgs84_t* const values = pe_datum_to_wgs84(system.getDatum()->getObj()))
        return stated_shift(system, *values);
    const std::string datum = title_of(*system.getDatum());
    const auto in_name =
        Stated_shifts::may_be_cut(datum) ? std::nullopt : Stated_shifts::read_name(datum);
    return in_name ? stated_shift(system, *in_name) : nullptr;
}

constexpr int greenwich = 8901;

// The built-in system on the same datum that counts in degrees from Greenwich, or null.
std::shared_ptr<Spatial_reference> system_from_greenwich(const Spatial_reference_impl& reference) {
    constexpr int degree = 9102;
    const PE::PeDatum& datum = *geographic_system(reference).getDatum();
    const Engine_ptr<PE::PeCoordsys> usual = in_own_spelling(Engine_ptr<PE::PeCoordsys>(
        PE::PeGeogcs::fromArgs("unnamed", clone_engine_object(datum).release(),
                               PE::PeFactory::primem(greenwich), PE::PeFactory::angunit(degree))));
    return usual->getCode() > 0 ? Spatial_reference::create(usual->getCode()) : nullptr;
}

// The same for a system of somebody's own that counts from another meridian than the built-in ones
// on its datum, or in another unit.
std::shared_ptr<Spatial_reference> usual_system_of_datum(const Spatial_reference_impl& reference) {
    const bool is_built_in = reference.get_GCS_impl().get_latest_ID() > 0;
    return is_built_in ? nullptr : system_from_greenwich(reference);
}

Datum_shift same_datum_shift(const Spatial_reference_impl& from, const Spatial_reference_impl& to) {
    return position_vector_shift("To_Greenwich", geographic_system(from), geographic_system(to),
                                 {});
}

// What has the same latitudes: 4055, under old maps of the web, is a sphere with those of WGS 84.
const Spatial_reference_impl& without_sphere(const Spatial_reference_impl& reference) {
    return reference.get_GCS_impl().get_latest_ID() == 4055 ? wgs84() : reference;
}

// In degrees; empty for a system that no definition knows.
Envelope_2D area_of_use(const Spatial_reference_impl& reference) {
    pe_gcs_extent_t extent;
    const auto& system = reference.get_value().get_engine_object();
    if (!pe_factory_gtlist_cs_extent(&extent, system.getObj()))
        return {};
    return {extent.llon, extent.slat, extent.rlon, extent.nlat};
}

// What the file of defaults names, if there is one; it leaves all other pairs without a shift.
Ways ways_by_file(const Spatial_reference_impl& from, const Spatial_reference_impl& to) {
    if (from.get_latest_ID() <= 0 || to.get_latest_ID() <= 0)
        return {};
    Datum_shift shift = Geog_tran_quick_ID_cache::Lookup(from.get_latest_ID(), to.get_latest_ID());
    if (shift)
        return {{}, shift};
    shift = Geog_tran_defaults::look_up(from.get_latest_ID(), to.get_latest_ID());
    if (!shift)
        shift = Geog_tran_defaults::look_up(from.get_old_ID(), to.get_old_ID());
    if (!shift)
        shift = Composite_geographic_transformation::create();
    Geog_tran_quick_ID_cache::Register(from.get_latest_ID(), to.get_latest_ID(), *shift);
    return {{}, shift};
}

// Some systems state no more than a spheroid. EPSG has datums of these codes for them.
bool has_datum(const Spatial_reference_impl& reference) {
    const PE::PeDatum& datum = *reference.get_GCS_impl().get_value().get_geogcs().getDatum();
    std::string name = title_of(datum);
    for (char& c : name)
        c = Common::Ascii::to_lower(c);
    const bool is_epsgs = datum.getCode() >= 6001 && datum.getCode() <= 6055;
    return !is_epsgs && name.find("unknown") == name.npos && name.find("specified") == name.npos;
}

// Whether a system lies elsewhere than another, for all one knows, while no shift leads between
// them. Surveys on the spheroid of WGS 84 agree to a metre or two, and none is made on a sphere.
bool may_lie_apart(const Spatial_reference_impl& a, const Spatial_reference_impl& b) {
    const auto states_shift = [](const Spatial_reference_impl& reference) {
        return Stated_shifts::is_in_name(title_of(*geographic_system(reference).getDatum()));
    };
    if ((has_datum(a) && has_datum(b)) || states_shift(a) || states_shift(b))
        return true;
    const auto is_on_sphere = [](const Spatial_reference_impl& reference) {
        return geographic_system(reference).getDatum()->getSpheroid()->getFlattening() == 0;
    };
    if (is_on_sphere(a) || is_on_sphere(b))
        return false;
    return !is_close_to_wgs84(geographic_system(a)) || !is_close_to_wgs84(geographic_system(b));
}

class Way_search {
public:
    // With an area, the usual choices count only where nothing else leads.
    explicit Way_search(const Envelope_2D& area)
        : area_(area), by_file_(area.is_empty() && Geog_tran_defaults::has_gt_defaults()) {}

    Ways find(const Spatial_reference_impl& input, const Spatial_reference_impl& output) {
        Ways ways = find_(input, output);
        // Only withdrawn transformations lead from some old datums.
        if (!ways.everywhere && !by_file_ && has_datum(input) && has_datum(output)) {
            flags_ |= PE_GTLIST_WITHDRAWN;
            ways.everywhere = find_(input, output).everywhere;
        }
        if (!ways.everywhere && !by_file_) {
            takes_stated_by_others_ = true;
            ways.everywhere = find_(input, output).everywhere;
        }
        return ways;
    }

private:
    Ways find_(const Spatial_reference_impl& input, const Spatial_reference_impl& output) const {
        const Datum_shift from_input = stated_shift(input), from_output = stated_shift(output);
        Ways ways;
        if (!from_input && !from_output) {
            ways = direct_(input, output, area_);
            if (by_file_ || (ways.everywhere && !has_grids_by_wgs84_(input, output)))
                return ways;
        }
        Ways detour = joined(to_wgs84_(input, from_input, output),
                             to_wgs84_(output, from_output, input).inverted());
        ways.add_grids(detour.through_grids);
        if (!ways.everywhere)
            ways.everywhere = std::move(detour.everywhere);
        return ways;
    }

    // A grid leads from an old datum to a new one. What else counts as a name of that new one, such
    // as its later realizations, may have no other link to it.
    static bool has_grids_by_wgs84_(const Spatial_reference_impl& input,
                                    const Spatial_reference_impl& output) {
        const auto is_wgs84 = [](const Spatial_reference_impl& reference) {
            return reference.get_GCS_impl().equal_horizontal(wgs84());
        };
        return !Spatial_reference::get_pedata_folder().empty() && !is_wgs84(input) &&
               !is_wgs84(output) && !are_new_(input, output);
    }

    static bool are_new_(const Spatial_reference_impl& a, const Spatial_reference_impl& b) {
        return is_close_to_wgs84(geographic_system(a)) && is_close_to_wgs84(geographic_system(b));
    }

    // Of up to two steps.
    Ways direct_(const Spatial_reference_impl& input, const Spatial_reference_impl& output,
                 const Envelope_2D& area) const {
        const Spatial_reference_impl &from = input.get_GCS_impl(), &to = output.get_GCS_impl();
        if (by_file_)
            return ways_by_file(from, to);
        using Composite = Composite_geographic_transformation_impl;
        const auto &source = input.get_value().get_engine_object(),
                   &target = output.get_value().get_engine_object();
        Ways ways{Composite::search_grids(source, target, area), nullptr};
        if (ways.through_grids.empty())
            ways.through_grids = grids_from_greenwich_(input, output, area);
        const auto take_usual = [&] {
            if (!ways.everywhere && from.get_latest_ID() > 0 && to.get_latest_ID() > 0)
                ways.everywhere =
                    Geog_tran_quick_ID_cache::Lookup(from.get_latest_ID(), to.get_latest_ID());
        };
        if (area_.is_empty())
            take_usual();
        if (!ways.everywhere) {
            const std::vector<Datum_shift> found =
                Composite::search(source, target, area, 1, flags_);
            ways.everywhere = found.empty() ? nullptr : found.front();
        }
        take_usual();
        if (!are_new_(input, output)) {
            // The shifts of an old datum differ from country to country, those of PSAD56 by up to
            // 90 m, and some of its grids reach across several.
            if (area_.is_empty())
                std::ranges::move(Composite::search_regions(source, target),
                                  std::back_inserter(ways.through_grids));
        } else if (ways.everywhere) {
            // A position in WGS 84 is one place in all realizations of a new datum, whichever grids
            // are installed. One between two of those serves them alone.
            const bool is_to_wgs84 = from.equal_horizontal(wgs84()) || to.equal_horizontal(wgs84());
            std::erase_if(ways.through_grids,
                          [&](const Datum_shift& way) { return is_to_wgs84 || way->count() > 1; });
        }
        return ways;
    }

    // Old surveys counted from Lisbon or Paris, and the grids of their datums lead from Greenwich:
    // by way of another new datum, that would take a step too many.
    static std::vector<Datum_shift> grids_from_greenwich_(const Spatial_reference_impl& input,
                                                          const Spatial_reference_impl& output,
                                                          const Envelope_2D& area) {
        if (Spatial_reference::get_pedata_folder().empty())
            return {};
        const auto counterpart = [](const Spatial_reference_impl& reference) {
            const bool is_from_there =
                geographic_system(reference).getPrimem()->getCode() == greenwich;
            return is_from_there ? nullptr : system_from_greenwich(reference);
        };
        const auto known_input = counterpart(input), known_output = counterpart(output);
        if (!known_input && !known_output)
            return {};
        const auto& from = known_input ? Spatial_reference_impl::of(*known_input) : input;
        const auto& to = known_output ? Spatial_reference_impl::of(*known_output) : output;
        Ways ways{
            Composite_geographic_transformation_impl::search_grids(
                from.get_value().get_engine_object(), to.get_value().get_engine_object(), area),
            nullptr};
        if (known_input)
            ways = joined({{}, same_datum_shift(input, from)}, ways);
        if (known_output)
            ways = joined(ways, {{}, same_datum_shift(to, output)});
        return ways.through_grids;
    }

    // For places that lie in `other` too.
    Ways to_wgs84_(const Spatial_reference_impl& reference, const Datum_shift& stated,
                   const Spatial_reference_impl& other) const {
        if (stated)
            return {{}, stated};
        if (reference.get_GCS_impl().equal_horizontal(wgs84()))
            return {{}, Composite_geographic_transformation::create()};
        Ways ways = direct_(reference, wgs84(), area_.is_empty() ? area_of_use(other) : area_);
        // The two may touch where no transformation is meant for, and so may a projected system lie
        // outside of the areas of all that its datum has.
        for (const Spatial_reference_impl* whole : {&reference, &reference.get_GCS_impl()})
            if (!ways.everywhere)
                ways.everywhere = direct_(*whole, wgs84(), {}).everywhere;
        const auto usual = ways.everywhere ? nullptr : usual_system_of_datum(reference);
        if (!usual) {
            const PE::PeGeogcs& system = geographic_system(reference);
            const auto by_others = Stated_shifts::find(*system.getDatum());
            if (!ways.everywhere && takes_stated_by_others_ && by_others)
                ways.everywhere = stated_shift(system, *by_others);
            return ways;
        }
        const auto& known = Spatial_reference_impl::of(*usual);
        Ways rest = to_wgs84_(known, nullptr, other);
        if (rest.everywhere && rest.everywhere->count() == 0)
            return rest;
        return joined({{}, same_datum_shift(reference, known)}, rest);
    }

    const Envelope_2D area_;
    const bool by_file_;
    int flags_ = PE_GTLIST_NO_GRIDS;
    bool takes_stated_by_others_ = false; // for datums that no transformation leads from
};

// How far off a place may lie after all steps, in metres; a shift that a text states counts as
// exact.
double error_of(const Datum_shift& shift) {
    constexpr double unknown = 999, usual = 50; // what has no figure is from before satellites
    double error = 0;
    for (int i = 0; i < shift->count(); ++i) {
        const int code = shift->get_geog_tran(i)->get_ID();
        const Engine_ptr<PE::PeMetadata> metadata(
            code > 0 ? PE::PeFactory::metadata(PE_TYPE_GEOGTRAN, code) : nullptr);
        if (metadata)
            error += metadata->getAccuracy() == unknown ? usual : metadata->getAccuracy();
    }
    return error;
}

// Whether places may lie far off in every region.
bool are_rough(const Ways& ways) {
    const auto is_rough = [](const Datum_shift& way) {
        constexpr double rough = 25; // metres
        return error_of(way) >= rough;
    };
    return ways.everywhere && is_rough(ways.everywhere) &&
           std::ranges::all_of(ways.through_grids, is_rough);
}

// How far apart two shifts to WGS 84 lead from a system, in metres: the least of samples from all
// of its area, where each region may have a shift of its own.
double least_difference(const Spatial_reference_impl& system, const Datum_shift& first,
                        const Datum_shift& second) {
    using Composite = Composite_geographic_transformation_impl;
    const Envelope_2D area = area_of_use(system);
    const double degree = system.get_value().get_one_degree_GCS_unit();
    const double factor = geographic_system(system).getUnit()->getUnitFactor();
    const double turn = area.xmax < area.xmin ? 360 : 0;
    constexpr int steps = 8;
    std::vector<Point_2D> there;
    for (int i = 0; i < steps * steps; ++i) {
        const double x = area.xmin + (i % steps + 0.5) / steps * (area.xmax + turn - area.xmin);
        const double y = area.ymin + (i / steps + 0.5) / steps * (area.ymax - area.ymin);
        there.push_back({(x - system.get_value().get_prime_meridian()) * degree, y * degree});
    }
    std::vector<Point_2D> other = there;
    for (const auto& [shift, points] : {std::pair(&first, &there), {&second, &other}})
        static_cast<const Composite&>(**shift).transform(points->data(), steps * steps, factor,
                                                         PE::PeDefs::PE_PI180);
    double least = std::numeric_limits<double>::infinity();
    for (std::size_t i = 0; i < there.size(); ++i) {
        constexpr double metres_per_degree = 111'000;
        Point_2D apart = there[i] - other[i];
        apart.x = std::remainder(apart.x, 360) * std::cos(there[i].y * PE::PeDefs::PE_PI180);
        least = std::min(least, apart.length() * metres_per_degree);
    }
    return least;
}

// Files carry the shift that the program which wrote them takes for a datum everywhere. Where there
// are several, that of the region is better, so a file's own isn't used. But it may also be what
// somebody has measured.
void report_unused_shift(const Spatial_reference_impl& system, const Datum_shift& to_wgs84) {
    const PE::PeGeogcs& geogcs = geographic_system(system);
    const auto stated = Stated_shifts::peek(*geogcs.getDatum());
    if (!stated || system.get_latest_ID() <= 0 || area_of_use(system).is_empty())
        return;
    constexpr double notable = 25; // metres
    const double apart = least_difference(system, to_wgs84, stated_shift(geogcs, *stated));
    if (apart >= notable)
        Projection_utils::log_once(
            "A file states a shift for the datum " + title_of(*geogcs.getDatum()) + " that leads " +
            std::to_string(std::lround(apart)) + " m beside the known ones: it is not used.");
}

Datum_shift choose_shift(const Spatial_reference_impl& input, const Spatial_reference_impl& output,
                         const Envelope_2D& area) {
    // There and back the choice must be the same, also between ways that are equally good.
    const auto rank = [](const Spatial_reference_impl& reference) {
        const Spatial_reference_impl& system = reference.get_GCS_impl();
        return std::pair(system.get_latest_ID(), system.get_hash_code());
    };
    const bool reverse = rank(input) > rank(output);
    // A place on a datum is one place, whichever projected system states it.
    const Spatial_reference_impl &from = without_sphere(input).get_GCS_impl(),
                                 &to = without_sphere(output).get_GCS_impl();
    Ways ways =
        reverse ? Way_search(area).find(to, from).inverted() : Way_search(area).find(from, to);
    const double error = are_rough(ways) ? error_of(ways.everywhere) : 0;
    const Datum_shift shift = std::move(ways).combined();
    if (shift && to.equal_horizontal(wgs84()))
        report_unused_shift(from, shift);
    else if (shift && from.equal_horizontal(wgs84()))
        report_unused_shift(to, shift->get_inverse());
    // Programs call all systems without a datum the same, but name the spheroid instead of the
    // datum. Somebody's own systems may share a name too.
    const auto name_of = [](const Spatial_reference_impl& reference) {
        const PE::PeGeogcs& system = geographic_system(reference);
        const std::string datum = title_of(*system.getDatum());
        const bool is_known = reference.get_GCS_impl().get_latest_ID() > 0;
        return !has_datum(reference) ? datum
               : is_known            ? title_of(system)
                                     : title_of(system) + " (" + datum + ")";
    };
    // Two spellings of one system have the same name, but so may two that state no datum.
    const bool are_two =
        title_of(geographic_system(from)) != title_of(geographic_system(to)) || !has_datum(input);
    if (!shift && are_two && may_lie_apart(input, output))
        Projection_utils::log_once("No datum shift is known between " + name_of(input) + " and " +
                                       name_of(output) + ": places may lie hundreds of metres off.",
                                   from.get_text() + to.get_text());
    if (error > 0)
        Projection_utils::log_once("Only a rough datum shift is known between " + name_of(input) +
                                       " and " + name_of(output) + ": places may lie some " +
                                       std::to_string(std::lround(error)) + " m off.",
                                   from.get_text() + to.get_text());
    return shift;
}

bool needs_no_shift(const Spatial_reference_impl& input, const Spatial_reference_impl& output) {
    if (input.get_coordinate_system_type() == Spatial_reference::local ||
        output.get_coordinate_system_type() == Spatial_reference::local)
        return true;
    const Spatial_reference_impl &from = input.get_GCS_impl(), &to = output.get_GCS_impl();
    return from.equal_horizontal(to) ||
           (from.get_latest_ID() > 0 && from.get_latest_ID() == to.get_latest_ID());
}

} // namespace

std::shared_ptr<Projection_transformation>
Projection_transformation::create(const std::shared_ptr<Spatial_reference>& input,
                                  const std::shared_ptr<Spatial_reference>& output,
                                  Envelope_2D area_of_interest) {
    if (!input || !output)
        throw_invalid_argument_exception("!input_SR || !output_SR");
    const auto &from = Spatial_reference_impl::of(*input),
               &to = Spatial_reference_impl::of(*output);
    if (needs_no_shift(from, to))
        return create_ex(input, output);

    static auto* const cache = new Projection_cache; // threads may outlive static objects
    area_of_interest.normalize();
    const Proj_transform_key key{input, output, area_of_interest};
    {
        const std::lock_guard lock(cache->mutex);
        if (const auto* known = cache->table.get(key))
            return *known;
    }

    const auto chosen = [&]() -> Datum_shift {
        const bool is_projected = from.get_value().get_projcs() || to.get_value().get_projcs();
        if (is_projected && area_of_interest.is_empty())
            return create(from.get_GCS(), to.get_GCS())->get_geographic_transformations();
        return choose_shift(from, to, area_on_the_globe(from, area_of_interest));
    };
    const Datum_shift shift = chosen();
    const auto result = create_ex(input, output, shift && shift->count() > 0 ? shift : nullptr);

    const std::lock_guard lock(cache->mutex);
    if (!cache->table.get(key))
        cache->table.add(key, result);
    return result;
}

} // namespace Vorl_runtimecore::Geometry
