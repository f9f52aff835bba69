#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/definitions/create_option.h"
#include "core/geodatabase/network/index_schema.h"
#include "core/geodatabase/network/least_costs.h"
#include "core/geodatabase/tables/item.h"
#include "core/sqlite_rs/handles/statement.h"

#include <mutex>

namespace Vorl_runtimecore::Geodatabase {

class Database;
class Table;

// A Transportation_network is an open network dataset; see Details::Transportation_network_schema.
// Its topology and attribute values lie in index files beside the geodatabase: those of "Streets"
// in "city.geodatabase" are "city.tn/Streets_*". Solves read it through views of their own.
//
// Any number of threads may use it at once. Its tables belong to a connection of its own, so that
// solves never meet whatever else the opening thread does with the geodatabase; hold `lock_tables`
// for as long as one of these tables or a cursor of one is in use.
class Transportation_network final : public Item {
public:
    using Schema = Memory_mapped_network_index::Schema;
    using File_sections = Memory_mapped_network_index::File_sections;

    Transportation_network(std::shared_ptr<Database> database,
                           Transportation_network_definition definition);
    ~Transportation_network() override;

    Item_type get_item_type() const override { return Item_type::network_dataset; }
    const Transportation_network_definition& get_definition() const { return definition_; }
    const Schema& get_schema() const { return schema_; }
    const File_sections& get_file_sections() const { return file_sections_; }
    Least_costs& get_least_costs() const { return least_costs_; }

    // Of geographic coordinates; 0 for all others.
    double get_radians_per_unit() const { return radians_per_unit_; }

    // The database that it was opened from, for that thread alone. Null once closed.
    std::shared_ptr<Database> get_database() const;
    void close_();

    // One thread may take the lock several times.
    [[nodiscard]] std::unique_lock<std::recursive_mutex> lock_tables() const {
        return std::unique_lock(mutex_);
    }

    // Table_reading is the lock of the tables together with that of their file, which SQLite would
    // otherwise take anew for each query. Writers wait for its end, so it is for short work.
    struct Table_reading {
        std::unique_lock<std::recursive_mutex> lock;
        Sqlite_rs::Statement row; // an unfinished query, which keeps the file's lock
    };
    [[nodiscard]] Table_reading read_tables() const;

    // Tables are opened on first use and kept; a closed network opens no more, and throws
    // Common::Illegal_state_exception. The first is for any table of the geodatabase.
    std::shared_ptr<Table> get_table(const std::string& name) const;
    std::shared_ptr<Table> get_table_for_source(int source_index) const;

    // Between sources and the dataset ids of their tables; -1 when no source has the id.
    std::int64_t get_table_id_for_source(int source_index) const;
    int get_source_index_for_table(std::int64_t table_id) const;

    // `zone` is a value of the time-zone attribute; 0 changes nothing. A local time that occurs
    // twice is the later instant, and one that is skipped is read as daylight time. After 2037 the
    // offset stays that of the year's last second.
    Common::Date_time convert_local_time_to_utc_time(std::int32_t zone,
                                                     Common::Date_time time) const;
    Common::Date_time convert_utc_time_to_local_time(std::int32_t zone,
                                                     Common::Date_time time) const;

    // The base time as a traffic profile scales it at a local time, and the slice of time for which
    // that holds. `day` counts from 1970-01-01. Negative when the profile has no value.
    double get_raw_historical_travel_seconds_at_time_(double base_seconds, std::int32_t profile_id,
                                                      std::int64_t day,
                                                      std::int32_t millisecond_of_day,
                                                      Common::Date_time& slice_start,
                                                      Common::Date_time& slice_end) const;

private:
    void read_time_zone_table_();
    void read_historical_profiles_table_();
    const std::string& get_source_name_(int source_index, const char* operation) const;
    int get_switch_code_(std::int32_t zone, const char* operation) const;

    const Transportation_network_definition definition_;
    Schema schema_;
    File_sections file_sections_;
    double radians_per_unit_ = 0;
    std::vector<int> time_zones_; // switch codes, by the object ids of the zone table

    std::int64_t slice_milliseconds_ = 86'400'000;
    std::int64_t first_slice_ = 0;
    std::int64_t slices_per_profile_ = 0;
    std::int64_t profile_table_rows_ = 0;
    std::vector<float> profile_factors_; // profile after profile; -1 for none
    mutable Least_costs least_costs_;

    mutable std::recursive_mutex mutex_; // guards what follows
    std::shared_ptr<Database> database_;
    std::string database_file_;
    mutable std::shared_ptr<Database> own_database_;
    mutable std::map<std::string, std::shared_ptr<Table>, iless> tables_;
};

namespace Details {

// Transportation_network_schema has the catalog's operations on network datasets.
struct Transportation_network_schema {
    using Definition = Transportation_network_definition;
    using Database_ptr = std::shared_ptr<Database>;

    static std::vector<std::string> list(const Database_ptr& database);
    static bool exists(const Database_ptr& database, const std::string& name);

    // These two throw Item_not_found_exception. A network that is open already is shared.
    static Definition describe(const Database_ptr& database, const std::string& name);
    static std::shared_ptr<Transportation_network> open(const Database_ptr& database,
                                                        const std::string& name);

    // Adds the catalog's item, whatever the option, and opens the network. Its tables and index
    // files must be there already.
    static std::shared_ptr<Transportation_network>
    create(const Database_ptr& database, const Definition& definition,
           Create_option option = Create_option::fail_existing);

    // Networks cannot be changed: these two throw Common::Not_implemented_exception.
    static void update(const Database_ptr& database, const Definition& definition);
    static void delete_item(const Database_ptr& database, const std::string& name);

    static void close(const std::shared_ptr<Transportation_network>& network) { network->close_(); }
};

} // namespace Details
} // namespace Vorl_runtimecore::Geodatabase
