/*
 * Finds the engine's built-in counterpart of a coordinate system that another program wrote. A
 * code, a name or a scan of the database only proposes a candidate; the overloads of
 * `numbers_agree` then decide, joined by `map_alike` for projected systems found by a scan. A
 * projected system has its geographic one settled first, because the scan picks its candidates by
 * that system's code. The two `in_own_spelling` overloads take a system already read and give back
 * either it or its replacement, while the two functions for unreadable texts work on the raw text
 * and answer null when nothing fits.
 */
#include "core/geometry/references/foreign_spellings.h"

#include "core/common/ascii.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/references/foreign_projections.h"
#include "core/pe_rs/facade/cs_transformations.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/record.h"
#include "core/pe_rs/geodesy/angles.h"
#include "core/pe_rs/objects/datums.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"
#include "core/pe_rs/transformations/gtlist.h"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <vector>

namespace Vorl_runtimecore::Geometry {
namespace {

// Texts round their numbers.
bool numbers_agree(double a, double b) {
    // The tolerance is relative above 1 and absolute below it: an axis of 6378137 may be off by
    // about 0.06, while 0 and 1e-9 agree because of the floor of 1.0. A NaN agrees with nothing.
    return std::abs(a - b) <= 1e-8 * std::max({1.0, std::abs(a), std::abs(b)});
}

// Flattenings have a limit of their own, since the general one would allow them only 1e-8. A
// difference of 4e-8 moves the polar axis of an Earth-sized spheroid by about 0.26 m.
bool numbers_agree(const PE::PeSpheroid& a, const PE::PeSpheroid& b) {
    // A few datums are found on variants of their spheroid, which are within 0.3 m of each other.
    return numbers_agree(a.getAxis(), b.getAxis()) &&
           std::abs(a.getFlattening() - b.getFlattening()) < 4e-8;
}

// EPSG had a few datums on a wrong spheroid at first, and files repeat it.
bool is_former_spheroid(const PE::PeSpheroid& spheroid, const PE::PeDatum& known) {
    constexpr int clarke_1880_ign = 7011, international_1924 = 7022;
    constexpr std::pair<int, int> former_spheroids[] = {
        {6228, clarke_1880_ign},    // Douala
        {6635, international_1924}, // Ouvea, as first defined
        {6645, international_1924}, // New Caledonia
        {6750, international_1924}, // Ouvea
    };
    // The datum's code is tested first, so a spheroid is built only for a datum in the list.
    return std::ranges::any_of(former_spheroids, [&](const auto& former) {
        return former.first == known.getCode() &&
               numbers_agree(spheroid,
                             *Engine_ptr<PE::PeSpheroid>(PE::PeFactory::spheroid(former.second)));
    });
}

// The order of arguments matters: `a` is the system from the text and `b` the built-in one,
// because a former spheroid is excused only on the side of `a`. Datums are compared by their
// spheroids alone, so a caller that needs the same datum must check that itself. The units are
// compared as a ratio, since a degree is only 0.01745 radians and the absolute floor would be too
// lenient for it.
bool numbers_agree(const PE::PeGeogcs& a, const PE::PeGeogcs& b) {
    const PE::PeSpheroid& of_a = *a.getDatum()->getSpheroid();
    return (numbers_agree(of_a, *b.getDatum()->getSpheroid()) ||
            is_former_spheroid(of_a, *b.getDatum())) &&
           numbers_agree(a.getPrimem()->getLongitude(), b.getPrimem()->getLongitude()) &&
           numbers_agree(a.getUnit()->getUnitFactor() / b.getUnit()->getUnitFactor(), 1);
}

// Programs divide projections into kinds differently, so only the parameters of both are compared.
bool numbers_agree(const PE::PeProjcs& a, const PE::PeProjcs& b) {
    // A slot that only one side fills is passed over, so agreement here does not prove that both
    // map alike.
    for (int slot = 0; slot < PE_PARM_MAX; ++slot) {
        const PE::PeParameter *of_a = a.getParameters()[slot], *of_b = b.getParameters()[slot];
        if (!of_a || !of_b)
            continue;
        const bool is_azimuth = slot == PE_SLOT_AZIMUTH || slot == PE_SLOT_XY_PLANE_ROTATION;
        // Azimuths may differ by whole turns. For -30 and 330 this gives -1, and -30 + 360 agrees
        // with 330.
        const double turns =
            is_azimuth ? std::round((of_a->getValue() - of_b->getValue()) / 360) : 0;
        if (!numbers_agree(of_a->getValue() - 360 * turns, of_b->getValue()))
            return false;
    }
    // The arguments stay in the same order, as the geographic comparison depends on it.
    return numbers_agree(*a.getGeogcs(), *b.getGeogcs()) &&
           numbers_agree(a.getUnit()->getUnitFactor(), b.getUnit()->getUnitFactor());
}

// Other programs leave out the parameters, which say what is 0 and whether depths are meant.
bool numbers_agree(const PE::PeVertcs& a, const PE::PeVertcs& b) {
    for (const int slot : {PE_SLOT_VERTICAL_SHIFT, PE_SLOT_DIRECTION}) {
        const PE::PeParameter *of_a = a.getParameters()[slot], *of_b = b.getParameters()[slot];
        if (of_a && of_b && !numbers_agree(of_a->getValue(), of_b->getValue()))
            return false;
    }
    return numbers_agree(a.getUnit()->getUnitFactor(), b.getUnit()->getUnitFactor());
}

template <class Object>
std::string name_of(const Object& object) {
    char name[PE_NAME_MAX];
    return object.getName(name);
}

// Translates a name through the engine's synonyms for the object's type, so that the result can be
// given to `fromName` or compared with the name of a built-in object. The text is copied into the
// string before the local buffer goes.
template <class Object>
std::string own_name_of(const Object& object) {
    char name[PE_NAME_MAX];
    return pe_synonym_lookup_by_syn(object.getType(), name_of(object).c_str(), "*", name, nullptr);
}

// The claim counts only if it is EPSG's, names a built-in object of the same type and the numbers
// agree. A text that claims 32633 but has a central meridian of 9 instead of 15 gets null, and the
// callers go on to other ways.
template <class System>
Engine_ptr<System> by_claimed_code(const System& system) {
    const PE::PeAuthority* claim = system.getAuth();
    if (!claim || !Common::Ascii::equals_ignoring_case(name_of(*claim), "EPSG"))
        return nullptr;
    Engine_ptr<System> known(
        System::fromObjptr(pe_factory_create_by_type(system.getType(), claim->getCode(), nullptr)));
    return known && numbers_agree(system, *known) ? std::move(known) : nullptr;
}

// The cast is unchecked, so `type` must be the engine's type number for `Object`.
template <class Object>
Engine_ptr<Object> by_name(int type, const std::string& name) {
    char own_name[PE_NAME_MAX];
    return Engine_ptr<Object>(static_cast<Object*>(PE::PeFactory::fromName(
        type, pe_synonym_lookup_by_syn(type, name.c_str(), "*", own_name, nullptr))));
}

// The built-in datum of a name, or null. Some programs put "D_" before their names, and some write
// a datum by the name of its geographic system, "ED50".
Engine_ptr<PE::PeDatum> known_datum(const PE::PeDatum& datum) {
    const std::string name = name_of(datum);
    const std::string bare = name.starts_with("D_") ? name.substr(2) : name;
    // For "ED50" this tries "ED50" and "D_ED50" as datums before the loop below tries "ED50" and
    // "GCS_ED50" as geographic systems.
    for (const std::string& spelling : {name, "D_" + bare, bare})
        if (auto known = by_name<PE::PeDatum>(PE_TYPE_DATUM, spelling))
            return known;
    // The datum belongs to `system`, which ends with this loop, so a copy is returned.
    for (const std::string& spelling : {bare, "GCS_" + bare})
        if (const auto system = by_name<PE::PeGeogcs>(PE_TYPE_GEOGCS, spelling))
            return clone_engine_object(*system->getDatum());
    return nullptr;
}

// For a system that some program made up around a known datum. Its own way to WGS 84, unless that
// is none, would be lost.
Engine_ptr<PE::PeGeogcs> known_system_on_same_datum(const PE::PeGeogcs& system) {
    // A shift whose members are all zero counts as none.
    const pe_to_wgs84_t* own_way = pe_datum_to_wgs84(system.getDatum()->getObj());
    const Engine_ptr<PE::PeDatum> datum = known_datum(*system.getDatum());
    if (!datum || (own_way && *own_way != pe_to_wgs84_t{}))
        return nullptr;
    pe_db_record_t record;
    Engine_ptr<PE::PeGeogcs> withdrawn;
    for (int i = 0; i < pe_database_num_loaded(); ++i) {
        const int database = pe_database_id(i);
        for (int row = 0;
             pe_database_index(database, PE_TYPE_GEOGCS, PE_DB_REC_OBJECT, row, &record) == 0;
             ++row) {
            // The index record already holds the datum's code, which saves building every system
            // in the database.
            if (record.data.geogcs.datum != datum->getCode())
                continue;
            Engine_ptr<PE::PeGeogcs> known(PE::PeFactory::geogcs(record.data.geogcs.code));
            if (!known || !numbers_agree(system, *known))
                continue;
            // A system in use ends the search at once. A withdrawn one is only remembered, the
            // last replacing those before it, and is returned if no other turns up.
            if (!(pe_object_status(known->getObj()) & PE_STATUS_DEAD))
                return known;
            withdrawn = std::move(known);
        }
    }
    return withdrawn;
}

// Tries the claimed code, then the name, then any system on the same datum. A find by name must
// also have the datum that the text names, since `numbers_agree` would accept two datums on the
// same spheroid.
Engine_ptr<PE::PeGeogcs> known_geographic_system(const PE::PeGeogcs& system) {
    if (Engine_ptr<PE::PeGeogcs> known = by_claimed_code(system))
        return known;
    auto known = by_name<PE::PeGeogcs>(PE_TYPE_GEOGCS, name_of(system));
    const auto datum = known ? known_datum(*system.getDatum()) : nullptr;
    if (datum && datum->getCode() == known->getDatum()->getCode() && numbers_agree(system, *known))
        return known;
    return known_system_on_same_datum(system);
}

// The code of the definition that a system equals, by whatever name; else 0.
template <class System>
int built_in_code(const System& system) {
    // The code and authority are removed from a copy, so that the answer rests on the definition
    // and not on a code brought along from the text. The caller's object keeps both.
    const Engine_ptr<System> anonymous = clone_engine_object(system);
    pe_object_code_set(anonymous->getObj(), -1, 0, nullptr, nullptr);
    anonymous->setAuth(nullptr);
    // A negative answer becomes 0, so that callers can use the result as a condition.
    return std::max(PE::PeFactory::getCode(anonymous.get()), 0);
}

// Whether both give the same coordinates, to the millimetre, throughout the area of `known`.
bool map_alike(const PE::PeProjcs& system, const PE::PeProjcs& known) {
    pe_gcs_extent_t area;
    if (!pe_factory_gtlist_cs_extent(&area, known.getObj()))
        return false;
    // An area across the 180th meridian has its right edge below its left one: from 170 to -170
    // gives -340 + 360 = 20 degrees.
    const double width = area.rlon - area.llon + (area.rlon < area.llon ? 360 : 0);
    // Converts degrees into the angular unit of the system: the factor is 1 for degrees and
    // 200/180 for grads.
    const double degree = PE_PI / 180 / known.getGeogcs()->getUnit()->getUnitFactor();
    // The millimetre in the system's own unit, about 0.00328 for one in feet.
    const double millimetre = 0.001 / known.getUnit()->getUnitFactor();
    const double meridian = known.getGeogcs()->getPrimem()->getLongitude();
    for (const auto& [x, y] : {std::pair(0.5, 0.5), {0.2, 0.3}, {0.7, 0.1}, {0.9, 0.8}}) {
        // Longitudes are counted from the system's prime meridian and brought back between -180
        // and 180. With Greenwich, a left edge of 170 and a width of 20, the point at 0.9 lies at
        // 188 and becomes -172.
        const double longitude = std::remainder(area.llon + x * width - meridian, 360);
        const double latitude = area.slat + y * (area.nlat - area.slat);
        // The engine writes its results over its input, so each system gets its own copy of the
        // point.
        double one[][2]{{longitude * degree, latitude * degree}},
            other[][2]{{one[0][0], one[0][1]}};
        // Written as a negated "less than", the test also rejects a NaN. Both systems get the same
        // longitude and latitude, so no datum shift enters the comparison.
        if (PE::PeCSTransformations::geogToProj(&system, 1, one) != 1 ||
            PE::PeCSTransformations::geogToProj(&known, 1, other) != 1 ||
            !(std::hypot(one[0][0] - other[0][0], one[0][1] - other[0][1]) < millimetre))
            return false;
    }
    return true;
}

// EPSG has some systems twice, with their axes in another order, which the engine does not know.
bool is_named_for_its_axes(const PE::PeProjcs& known) {
    char buffer[PE_NAME_MAX];
    const std::string own = name_of(known);
    // The axes appear in EPSG's name, as in "ETRS89 / UTM zone 32N (N-E)", so the engine's name is
    // translated to that first.
    const std::string_view name =
        pe_synonym_lookup_by_act(PE_TYPE_PROJCS, own.c_str(), "EPSG", buffer, nullptr);
    // "(N-zE)" needs an ending of its own, since it does not end with "-E)".
    return name.ends_with("-E)") || name.ends_with("-N)") || name.ends_with("-zE)");
}

// Null also when several come into question, as for zones that two countries share. With
// `was_withdrawn`, one that was never withdrawn doesn't count.
Engine_ptr<PE::PeProjcs> known_system_of_same_coordinates(const PE::PeProjcs& system,
                                                          int geographic, bool was_withdrawn) {
    std::vector<Engine_ptr<PE::PeProjcs>> usual, turned, withdrawn;
    pe_db_record_t record;
    for (int i = 0; i < pe_database_num_loaded(); ++i) {
        const int database = pe_database_id(i);
        for (int row = 0;
             pe_database_index(database, PE_TYPE_PROJCS, PE_DB_REC_OBJECT, row, &record) == 0;
             ++row) {
            // Only systems on the given geographic one are built and compared.
            if (record.data.projcs.geogcs != geographic)
                continue;
            Engine_ptr<PE::PeProjcs> known(PE::PeProjcs::fromObjptr(
                pe_factory_create_by_type(PE_TYPE_PROJCS, record.data.projcs.code, nullptr)));
            // The costlier comparison of coordinates comes last, for candidates whose parameters
            // already agree.
            if (!known || !numbers_agree(system, *known) || !map_alike(system, *known))
                continue;
            const bool is_dead = pe_object_status(known->getObj()) & PE_STATUS_DEAD;
            // Withdrawal is asked first, so a withdrawn system named for its axes counts as
            // withdrawn.
            auto& group = is_dead ? withdrawn : is_named_for_its_axes(*known) ? turned : usual;
            group.push_back(std::move(known));
        }
    }
    if (was_withdrawn && withdrawn.empty())
        return nullptr;
    // The first group that isn't empty decides alone. One usual system wins over two withdrawn
    // ones, but two usual ones give null even if there is a single turned one.
    for (auto* group : {&usual, &turned, &withdrawn})
        if (!group->empty())
            return group->size() == 1 ? std::move(group->front()) : nullptr;
    return nullptr;
}

// Rebuilds the projection on another geographic system, which is handed over to the new object.
// The other parts are cloned, so `system` stays intact, and each parameter keeps its slot. The
// result may be null, which the callers check.
Engine_ptr<PE::PeProjcs> on_geographic_system(const PE::PeProjcs& system,
                                              Engine_ptr<PE::PeGeogcs> geographic) {
    PE::PeParameter* parameters[PE_PARM_MAX] = {};
    for (int slot = 0; slot < PE_PARM_MAX; ++slot)
        if (const PE::PeParameter* parameter = system.getParameters()[slot])
            parameters[slot] = parameter->clone();
    return Engine_ptr<PE::PeProjcs>(PE::PeProjcs::fromArgs(
        name_of(system).c_str(), geographic.release(), system.getProjection()->clone(), parameters,
        system.getUnit()->clone()));
}

// For a system of an unfamiliar name on a known geographic one.
Engine_ptr<PE::PeProjcs> known_system_of_same_coordinates(const PE::PeProjcs& system) {
    // EPSG had some grids on the first, but they lie on the second, and files repeat the mistake.
    constexpr std::pair<int, int> misnamed[] = {
        {4312, 3906}, // MGI: Yugoslavia's datum had the name of Austria's
        {4267, 5451}, // NAD27: Guatemala's grids
        {4284, 4179}, // Pulkovo 1942: the zones west of the Soviet Union
        {4268, 4267}, // NAD Michigan: the older grids, before the spheroid was raised
    };
    const int geographic = built_in_code(*system.getGeogcs());
    auto known = known_system_of_same_coordinates(system, geographic, false);
    for (const auto& [stated, meant] : misnamed) {
        // The system is first sought as stated. `geographic` keeps the stated code, so at most one
        // pair applies: a grid on 4268 is tried on 4267 but not moved on to 5451.
        if (known || geographic != stated)
            continue;
        const auto mended =
            on_geographic_system(system, Engine_ptr<PE::PeGeogcs>(PE::PeFactory::geogcs(meant)));
        if (mended)
            known = known_system_of_same_coordinates(*mended, meant, true);
    }
    return known;
}

// Their texts look like any Cassini grid, but their coordinates are southings and westings.
constexpr const char* grids_with_southing_first[] = {
    "Gusterberg Grid (Ferro)", "St. Stephen Grid (Ferro)", "St_Stephen_Grid_Ferro"};

Engine_ptr<PE::PeProjcs> known_projected_system(const PE::PeProjcs& system) {
    for (const char* grid : grids_with_southing_first)
        if (pe_strcmp_ci(name_of(system).c_str(), grid) == 0)
            throw_invalid_argument_exception("a grid with the southing first");
    // A confirmed code settles the matter before any name is looked at.
    if (Engine_ptr<PE::PeProjcs> known = by_claimed_code(system))
        return known;
    const int code = built_in_code(*system.getGeogcs());
    Engine_ptr<PE::PeGeogcs> geographic =
        code ? Engine_ptr<PE::PeGeogcs>(PE::PeGeogcs::fromObjptr(
                   pe_factory_create_by_type(PE_TYPE_GEOGCS, code, nullptr)))
             : known_geographic_system(*system.getGeogcs());
    // Without a built-in geographic system there is nothing to build on, and the caller keeps the
    // system it had.
    if (!geographic)
        return nullptr;
    // The engine takes a name without "GCS_" for the same, but finds no datum shift for it.
    if (code && name_of(*geographic) == name_of(*system.getGeogcs()))
        return known_system_of_same_coordinates(system);
    Engine_ptr<PE::PeProjcs> named(static_cast<PE::PeProjcs*>(
        PE::PeFactory::fromName(PE_TYPE_PROJCS, own_name_of(system).c_str())));
    // The name must also lead to a system on the geographic one found above, not merely to one
    // with the same numbers.
    if (named && numbers_agree(system, *named) && named->getGeogcs()->isEqual(geographic.get()))
        return named;
    // Other programs tell its kinds apart by their axes, which the engine does not read.
    if (name_of(*system.getProjection()) == "Krovak" &&
        !system.getParameters()[PE_SLOT_XY_PLANE_ROTATION])
        throw_invalid_argument_exception(
            "a Krovak projection in this spelling needs its EPSG code");
    // This gives `geographic` away, so it must come after the last use of it.
    Engine_ptr<PE::PeProjcs> own = on_geographic_system(system, std::move(geographic));
    Engine_ptr<PE::PeProjcs> known = own ? known_system_of_same_coordinates(*own) : nullptr;
    // Without a built-in match the rebuilt system is returned, whose geographic part has the
    // engine's name and so its datum shifts.
    return known ? std::move(known) : std::move(own);
}

// Some programs spell out an origin of 0, a scale of 1 or a right angle that others take for
// granted.
bool has_parameter_of_value(const PE::PeProjcs& system, double value) {
    // The value may be in any slot, since the text's parameter names need not be the engine's. A
    // NaN is found in none.
    const auto has_it = [&](const PE::PeParameter* parameter) {
        return parameter && numbers_agree(parameter->getValue(), value);
    };
    return value == 0 || value == 1 || value == 90 ||
           std::any_of(system.getParameters(), system.getParameters() + PE_PARM_MAX, has_it);
}

// Collects the numbers in the order of the text: `PARAMETER["scale_factor",0.9996]` adds 0.9996.
// An entry whose number can't be read stays in the list as NaN, and both callers turn such a text
// away.
std::vector<double> parameter_values(std::string_view text) {
    constexpr std::string_view parameter = "PARAMETER[";
    std::vector<double> values;
    for (auto at = text.find(parameter); at != text.npos; at = text.find(parameter, at + 1)) {
        // Without a comma this is the last character, so the range to read is empty and the NaN
        // stays.
        const std::size_t comma = std::min(text.find(',', at), text.size() - 1);
        std::from_chars(text.data() + comma + 1, text.data() + text.size(),
                        values.emplace_back(std::nan("")));
    }
    return values;
}

// The reverse of `has_parameter_of_value`: here the built-in system's value must occur somewhere
// in the text. A slot that the system leaves empty passes.
bool has_value_of_parameter(const std::vector<double>& values, const PE::PeProjcs& system,
                            int slot) {
    const PE::PeParameter* parameter = system.getParameters()[slot];
    return !parameter || std::ranges::any_of(values, [&](double value) {
        return numbers_agree(value, parameter->getValue());
    });
}

bool has_geographic_system(const PE::PeProjcs& system, const std::string& text) {
    const Engine_ptr<PE::PeGeogcs> geographic(PE::PeGeogcs::fromString(text.c_str()));
    return geographic && numbers_agree(*geographic, *system.getGeogcs());
}

} // namespace

Engine_ptr<PE::PeCoordsys> by_code_of_unreadable_text(const std::string& whole) {
    constexpr std::string_view claim = "AUTHORITY[\"EPSG\",\"";
    const std::string_view text = projected_part(whole);
    // A system's own authority stands at its end, after those of its parts, so the last claim is
    // taken.
    const std::size_t code_at = text.rfind(claim);
    int code = 0;
    if (code_at == text.npos)
        return nullptr;
    // Without digits the code stays 0.
    std::from_chars(text.data() + code_at + claim.size(), text.data() + text.size(), code);
    Engine_ptr<PE::PeProjcs> known(PE::PeFactory::projcs(code));
    const auto values = parameter_values(text);
    // Every number in the text must be known to the system, and the system's false easting and
    // northing must be in the text. A shifted variant that omits its offsets therefore fails.
    const bool is_same =
        known && has_geographic_system(*known, whole) &&
        std::ranges::all_of(values,
                            [&](double value) { return has_parameter_of_value(*known, value); }) &&
        has_value_of_parameter(values, *known, PE_SLOT_FALSE_EASTING) &&
        has_value_of_parameter(values, *known, PE_SLOT_FALSE_NORTHING);
    return is_same ? std::move(known) : nullptr;
}

Engine_ptr<PE::PeCoordsys> by_name_of_unreadable_text(const std::string& whole) {
    const std::string_view text = projected_part(whole);
    const std::size_t start = text.find('"');
    if (start == text.npos)
        return nullptr;
    // The first quoted string is the system's name. Without a closing quote it runs to the end of
    // the text.
    const std::string name(text.substr(start + 1, text.find('"', start + 1) - start - 1));
    char buffer[PE_NAME_MAX];
    Engine_ptr<PE::PeProjcs> known(static_cast<PE::PeProjcs*>(PE::PeFactory::fromName(
        PE_TYPE_PROJCS,
        pe_synonym_lookup_by_syn(PE_TYPE_PROJCS, name.c_str(), "*", buffer, nullptr))));
    const auto values = parameter_values(text);
    // NaN needs a test of its own here, because the search for the false easting would pass over
    // it if another value matched.
    const bool is_same = known && has_geographic_system(*known, whole) &&
                         std::ranges::none_of(values, [](double v) { return std::isnan(v); }) &&
                         has_value_of_parameter(values, *known, PE_SLOT_FALSE_EASTING);
    return is_same ? std::move(known) : nullptr;
}

Engine_ptr<PE::PeCoordsys> in_own_spelling(Engine_ptr<PE::PeCoordsys> system) {
    if (built_in_code(*system))
        return system;
    Engine_ptr<PE::PeCoordsys> known;
    // Whatever isn't geographic is cast to a projected system unchecked, so no other type may be
    // passed in.
    if (system->getType() == PE_TYPE_GEOGCS)
        known = known_geographic_system(static_cast<const PE::PeGeogcs&>(*system));
    else
        known = known_projected_system(static_cast<const PE::PeProjcs&>(*system));
    return known ? std::move(known) : std::move(system);
}

Engine_ptr<PE::PeVertcs> in_own_spelling(Engine_ptr<PE::PeVertcs> system) {
    if (built_in_code(*system))
        return system;
    Engine_ptr<PE::PeVertcs> known = by_claimed_code(*system);
    if (!known)
        known.reset(static_cast<PE::PeVertcs*>(
            PE::PeFactory::fromName(PE_TYPE_VERTCS, own_name_of(*system).c_str())));
    // The datum's name must match even after a find by code, as the numbers say nothing about it.
    // Only the text's name goes through the synonyms; the built-in one is taken as it is.
    const bool is_same = known && numbers_agree(*system, *known) &&
                         pe_strcmp_ci(own_name_of(*system->getHVDatum()).c_str(),
                                      name_of(*known->getHVDatum()).c_str()) == 0;
    return is_same ? std::move(known) : std::move(system);
}

} // namespace Vorl_runtimecore::Geometry
