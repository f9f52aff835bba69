/*
 * Opens a transportation network from its index files and the tables beside them, and answers
 * questions about its sources, time zones and historical traffic. The constructor maps the index
 * and reads the zone and profile tables into memory through the caller's database, so later time
 * calculations need no table access. Feature tables are opened on demand through a second database
 * on the same file, which the network owns and guards with a lock. The schema functions at the end
 * connect networks with the catalog and keep one opened network per name until it is closed or its
 * files change.
 */
#include "core/geodatabase/network/transportation_network.h"

#include "core/geodatabase/catalog/catalog_dataset_base.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/database/database_cache.h"
#include "core/geodatabase/network/network_index.h"
#include "core/geodatabase/time_zones/time_zone_names.h"
#include "core/geodatabase/time_zones/time_zone_offsets.h"
#include "core/geodatabase/time_zones/zone_data.h"

#include <cmath>
#include <filesystem>

namespace Vorl_runtimecore::Geodatabase {
namespace {

// For what was read from the geodatabase or its index. Wrong arguments of a caller raise
// Invalid_argument_exception instead.
void require_sound_network(bool condition, const char* operation) {
    if (!condition)
        throw Transportation_network_corrupt_exception(operation, this_library);
}

// The string_view is given its length of 3 because the last of the forbidden characters is a NUL,
// at which a plain literal would end. For "town.geodatabase" and "Town" the result is
// "town.tn/Town", to which the index adds the suffixes of its files.
std::string get_index_base_path(const std::string& database_file, const std::string& name) {
    // The name comes out of the geodatabase, and must not lead out of the folder.
    require_sound_network(name.find_first_of(std::string_view("/\\\0", 3)) == std::string::npos,
                          "Transportation_network::Transportation_network");
    return std::filesystem::path(database_file).replace_extension("tn") / name;
}

struct Zone_offsets {
    std::chrono::seconds standard;
    std::chrono::seconds daylight_saving;
};

Zone_offsets get_zone_offsets(int switch_code, Common::Date_time time) {
    // Times outside the zone data get the offsets of its nearest end: one before 1970 counts as
    // 1970, and a late one as the last second covered. The clamp must come before the conversion
    // to int below.
    const auto instant =
        std::clamp<std::time_t>(time.to_time_t(), 0, Time_zone_data::end_of_data - 1);
    int standard = 0;
    int amount = 0;
    get_offset_for_tz(switch_code, int(instant), standard, amount);
    return {std::chrono::seconds(standard), std::chrono::seconds(amount)};
}

Catalog_dataset_base& get_network_catalog(const std::shared_ptr<Database>& database) {
    if (!database->get_catalog_dataset_())
        throw Common::Illegal_state_exception("The database has no catalog.", this_library);
    return *database->get_catalog_dataset_();
}

} // namespace

// The parameters are moved into the members first, so the body must use the members. A database
// without a file is refused, as there is no folder in which to look for an index.
Transportation_network::Transportation_network(std::shared_ptr<Database> database,
                                               Transportation_network_definition definition)
    : definition_(std::move(definition)), database_(std::move(database)) {
    if (database_->get_file().empty())
        throw Transportation_network_file_open_exception("Network_index::open", this_library);
    // Made absolute because get_table() opens this path later, when the working directory may be
    // another.
    database_file_ = std::filesystem::absolute(database_->get_file());
    Memory_mapped_network_index::Network_index::open(
        get_index_base_path(database_file_, definition_.get_name()), schema_, file_sections_);
    // The code 0 means that no spatial reference is given. `radians_per_unit_` is set only for
    // geographic coordinates, which are angles and not lengths.
    const int code = definition_.get_spatial_reference_code();
    const auto reference = code == 0 ? nullptr : Geometry::Spatial_reference::create(code);
    if (reference &&
        reference->get_coordinate_system_type() == Geometry::Spatial_reference::geographic)
        radians_per_unit_ = reference->get_unit()->get_unit_to_base_factor();
    if (!definition_.get_time_zone_attribute_name().empty()) {
        require_sound_network(
            definition_.find_attribute(definition_.get_time_zone_attribute_name()) >= 0 &&
                !definition_.get_time_zone_table_name().empty(),
            "Transportation_network::Transportation_network");
        read_time_zone_table_();
    }
    if (!definition_.get_traffic_data().profiles_table_name.empty())
        read_historical_profiles_table_();
}

Transportation_network::~Transportation_network() = default;

void Transportation_network::read_time_zone_table_() {
    const auto table = database_->open<Table>(definition_.get_time_zone_table_name());
    // Rows are stored under their ids, which start at 1; entry 0 stays free for elements without a
    // zone. The ids must have no gaps: three rows with the ids 1, 2 and 4 make four entries, and 4
    // is rejected as corrupt.
    time_zones_.resize(table->get_row_count() + 1);
    for (Cursor rows = table->query(); rows.next();) {
        const std::int64_t id = rows.get_id();
        require_sound_network(id >= 1 && id < std::ssize(time_zones_),
                              "Transportation_network::read_time_zone_table_");
        time_zones_[id] = windows_string_to_switch_code(rows["MSTIMEZONE"].as<std::string>());
    }
}

void Transportation_network::read_historical_profiles_table_() {
    constexpr const char* operation = "Transportation_network::read_historical_profiles_table_";
    const auto& traffic = definition_.get_traffic_data();
    const auto table = database_->open<Table>(traffic.profiles_table_name);
    const std::vector<Field_definition>& fields = table->describe().get_fields();
    const auto find_field = [&](auto start, const std::string& name) {
        return std::find_if(start, fields.end(),
                            [&](const auto& field) { return same_name(field.get_name(), name); });
    };
    const auto first = find_field(fields.begin(), traffic.first_time_slice_field_name);
    // The search starts at the first slice's column, so a last column that stands before it is not
    // found. If the first is missing, this search fails too, and the one check below covers both
    // cases.
    const auto last = find_field(first, traffic.last_time_slice_field_name);
    require_sound_network(last != fields.end() && traffic.time_slice_duration > 0, operation);

    slice_milliseconds_ = traffic.time_slice_duration * std::int64_t(60'000);
    // With slices of 60 minutes that start at minute 420, the first slice is number 7 of the day.
    first_slice_ = traffic.first_time_slice_start_time / traffic.time_slice_duration;
    slices_per_profile_ = last - first + 1;
    profile_table_rows_ = table->get_row_count();
    // A factor of -1 marks a slice without a usable value and stays wherever the loop below stores
    // nothing.
    profile_factors_.assign(profile_table_rows_ * slices_per_profile_, -1);

    // Without a column for the base travel time the slices hold relative speeds. Their inverse is
    // the factor for the time: a speed of 0.5 gives 2.
    const bool holds_speeds = traffic.base_travel_time_field_name.empty();
    Cursor rows = table->query();
    std::vector<Bound_row_value> slices;
    while (rows.next()) {
        // Binds the columns on the first row only, since `slices` has its full size afterwards.
        // The bound values are read again for the rows that follow. All columns between the first
        // and the last count as slices, in table order.
        for (auto field = first + std::ssize(slices); field <= last; ++field)
            slices.push_back(rows[field->get_name()]);
        const std::int64_t id = rows.get_id();
        require_sound_network(id >= 1 && id <= profile_table_rows_, operation);
        for (std::int64_t k = 0; k < slices_per_profile_; ++k) {
            const double stored = slices[k].as<double>();
            const double factor = holds_speeds ? 1 / stored : stored;
            // False for NaN and for infinity, so a speed of 0, whose inverse is infinite, leaves
            // the -1 in place. It also keeps the conversion to float in range.
            if (std::abs(factor) <= std::numeric_limits<float>::max())
                profile_factors_[(id - 1) * slices_per_profile_ + k] = float(factor);
        }
    }
}

// Null once the network is closed, by which Transportation_network_schema::open() knows that it
// must make a new one.
std::shared_ptr<Database> Transportation_network::get_database() const {
    const auto lock = lock_tables();
    return database_;
}

// Releases the caller's database but keeps the tables opened so far. get_table() still returns
// those and throws for others.
void Transportation_network::close_() {
    const auto lock = lock_tables();
    database_.reset();
}

// The lock keeps other threads off the tables while the result lives. A SELECT that has been
// stepped but not finished holds a read transaction in SQLite, so the reads in between see one
// state of the file. The members are destroyed in reverse order, which ends the statement before
// the lock is released.
Transportation_network::Table_reading Transportation_network::read_tables() const {
    Table_reading reading{lock_tables(), {}};
    if (own_database_) { // which the first table opens
        reading.row =
            own_database_->get_connection_().connection().cached("select 1 from sqlite_master");
        reading.row.step();
    }
    return reading;
}

// Tables already opened are looked up before the check for a closed network. The first other name
// opens the network's own database, apart from the caller's.
std::shared_ptr<Table> Transportation_network::get_table(const std::string& name) const {
    const auto lock = lock_tables();
    if (const auto kept = tables_.find(name); kept != tables_.end())
        return kept->second;
    if (!database_)
        throw Common::Illegal_state_exception("The network is closed.", this_library);
    if (!own_database_)
        own_database_ = Database_cache::open_unlisted_database(database_file_);
    return tables_.emplace(name, own_database_->open<Table>(name)).first->second;
}

// `operation` is the public method that was called, so that the exception names it and not this
// helper.
const std::string& Transportation_network::get_source_name_(int source_index,
                                                            const char* operation) const {
    if (source_index < 0 || source_index >= definition_.get_source_count())
        throw Common::Invalid_argument_exception(operation, this_library);
    return definition_.get_sources()[source_index].name;
}

std::shared_ptr<Table> Transportation_network::get_table_for_source(int source_index) const {
    return get_table(
        get_source_name_(source_index, "Transportation_network::get_table_for_source"));
}

std::int64_t Transportation_network::get_table_id_for_source(int source_index) const {
    // get_table() takes the same lock again below, so lock_tables() has to allow nesting. Holding
    // it here keeps the description guarded too.
    const auto lock = lock_tables();
    const std::string& name =
        get_source_name_(source_index, "Transportation_network::get_table_id_for_source");
    return get_table(name)->describe().get_dataset_id();
}

// Asks the sources in turn for their table's id, which can open tables on the way. The result is
// -1 if no source has this table.
int Transportation_network::get_source_index_for_table(std::int64_t table_id) const {
    for (int source = 0; source < definition_.get_source_count(); ++source) {
        if (get_table_id_for_source(source) == table_id)
            return source;
    }
    return -1;
}

// Zone 0 needs no table and gives the code 0. Other zones are row ids of the zone table. Without
// such a table the list is empty, and any zone but 0 is refused.
int Transportation_network::get_switch_code_(std::int32_t zone, const char* operation) const {
    if (zone == 0)
        return 0;
    if (zone < 0 || zone >= std::ssize(time_zones_))
        throw Common::Invalid_argument_exception(operation, this_library);
    return time_zones_[zone];
}

Common::Date_time
Transportation_network::convert_local_time_to_utc_time(std::int32_t zone,
                                                       Common::Date_time time) const {
    const int code =
        get_switch_code_(zone, "Transportation_network::convert_local_time_to_utc_time");
    // Daylight saving depends on the UTC instant, which is not known yet. Taking off the standard
    // offset first gives one that is close enough to look it up. Noon in a Berlin July becomes
    // 11:00 and, less the summer hour, 10:00. A local time that occurs twice in autumn is
    // therefore read as standard time.
    time -= get_zone_offsets(code, time).standard;
    return time - get_zone_offsets(code, time).daylight_saving;
}

Common::Date_time
Transportation_network::convert_utc_time_to_local_time(std::int32_t zone,
                                                       Common::Date_time time) const {
    // The instant is already UTC here, so one lookup gives both offsets: 05:59 in July is 07:59 in
    // Berlin.
    const Zone_offsets offsets = get_zone_offsets(
        get_switch_code_(zone, "Transportation_network::convert_utc_time_to_local_time"), time);
    return time + offsets.standard + offsets.daylight_saving;
}

// `day` counts from 1970-01-01, and both it and the time of day are local to the road. The slice
// bounds are set before any return, so a caller can step from slice to slice in all cases. The
// profiles must have been read, which sets the slice length used as divisor.
double Transportation_network::get_raw_historical_travel_seconds_at_time_(
    double base_seconds, std::int32_t profile_id, std::int64_t day, std::int32_t millisecond_of_day,
    Common::Date_time& slice_start, Common::Date_time& slice_end) const {
    // With slices of an hour, 07:59 falls into slice 7 and 08:00 into slice 8: a slice includes
    // its start and not its end.
    const std::int64_t slice = millisecond_of_day / slice_milliseconds_;
    slice_start =
        Common::Date_time::from_unix_milliseconds(day * 86'400'000 + slice * slice_milliseconds_);
    slice_end = slice_start + Common::Date_time::Duration(slice_milliseconds_);
    // Hours outside the profile's columns are charged the base time, whatever the profile id.
    if (slice < first_slice_ || slice >= first_slice_ + slices_per_profile_)
        return base_seconds;
    // A negative result tells the caller that there is no profile value; its size is still the
    // base time. The factor -1 of an unusable slice leads to the same result below.
    if (profile_id < 1 || profile_id > profile_table_rows_)
        return -base_seconds;
    // Profiles lie one behind the other. With two slices from 7 o'clock, profile 1 at 8 is entry 0
    // * 2 + 8 - 7 = 1.
    return base_seconds *
           profile_factors_[(profile_id - 1) * slices_per_profile_ + slice - first_slice_];
}

namespace Details {

std::vector<std::string> Transportation_network_schema::list(const Database_ptr& database) {
    return get_network_catalog(database).list(Item_type::network_dataset);
}

bool Transportation_network_schema::exists(const Database_ptr& database, const std::string& name) {
    return get_network_catalog(database).item_exists({Item_type::network_dataset, name});
}

Transportation_network_definition
Transportation_network_schema::describe(const Database_ptr& database, const std::string& name) {
    Definition definition;
    get_network_catalog(database)
        .get_item_definition({Item_type::network_dataset, name})
        .get_item_definition(definition);
    return definition;
}

std::shared_ptr<Transportation_network>
Transportation_network_schema::open(const Database_ptr& database, const std::string& name) {
    auto& cache = database->get_item_cache_<Transportation_network>(Item_type::network_dataset);
    std::shared_ptr<Transportation_network> network = cache.find(name);
    // A cached network is used again unless it was closed or its index files have changed since
    // they were opened. The new one takes its place in the cache, while holders of the old one
    // keep it through their shared pointers.
    if (!network || !network->get_database() || network->get_file_sections().have_changed()) {
        network = std::make_shared<Transportation_network>(database, describe(database, name));
        cache.add(name, network);
    }
    return network;
}

// Puts the definition into the catalog and builds no index. The index files must already lie
// beside the database, because open() reads them at once.
std::shared_ptr<Transportation_network>
Transportation_network_schema::create(const Database_ptr& database, const Definition& definition,
                                      Create_option) {
    get_network_catalog(database).create_item({Item_type::network_dataset, definition.get_name()},
                                              definition);
    return open(database, definition.get_name());
}

void Transportation_network_schema::update(const Database_ptr&, const Definition&) {
    throw Common::Not_implemented_exception("", this_library);
}

void Transportation_network_schema::delete_item(const Database_ptr&, const std::string&) {
    throw Common::Not_implemented_exception("", this_library);
}

} // namespace Details
} // namespace Vorl_runtimecore::Geodatabase
