#pragma once

#include "core/common/date_time.h"
#include "core/dromik/styles/recognition_types.h"
#include "core/geodatabase/base/value_type.h"
#include "core/geometry/model/point_2d.h"

#include <map>
#include <memory>
#include <span>
#include <string>
#include <unordered_map>
#include <vector>

namespace Vorl_runtimecore::Geometry {
class Polyline;
}

namespace Vorl_runtimecore::Dromik {

class Measured_line;

// Recognition_data is all that directions may ask about one leg of a route. Each kind of question
// goes to an evaluator, which is found by its key. The evaluators belong to an Evaluators_manager
// and serve leg after leg, always under the same indexes; the data serves one leg.
class Recognition_data {
public:
    using Road_class = Dromik::Road_class;
    using Source_type = Dromik::Source_type;

    // An Evaluator_base answers one kind of question about a leg. Records are the steps of its
    // path, adjacents the edges at the junction where a record ends, and stops are counted as in
    // the settings. What an evaluator cannot answer throws std::runtime_error.
    class Evaluator_base {
    public:
        using Shape = std::shared_ptr<Geometry::Polyline>;
        using Points = std::span<const Geometry::Point_2D>;
        using Numbers = std::vector<std::int32_t>;
        using Texts = std::vector<std::string>;

        static constexpr std::int32_t s_invalid_record_index = -1;

        Evaluator_base(std::string name, Geodatabase::Value_type value_type)
            : name_(std::move(name)), value_type_(value_type) {}
        Evaluator_base(const Evaluator_base&) = delete;
        Evaluator_base& operator=(const Evaluator_base&) = delete;
        virtual ~Evaluator_base() = default;

        const std::string& get_name() const { return name_; }
        Geodatabase::Value_type get_value_type() const { return value_type_; }

        // These ask the questions below and return the answer: `at_edge<double>(3)`.
        template <class T>
        T at_edge(int record, T value = {}) const {
            get_edge_info(record, value);
            return value;
        }
        template <class T>
        T at_adjacent(int record, int adjacent, T value = {}) const {
            get_adjacent_info(record, adjacent, value);
            return value;
        }
        template <class T>
        T at_from_junction(int record, T value = {}) const {
            get_from_junction_info(record, value);
            return value;
        }
        template <class T>
        T at_to_junction(int record, T value = {}) const {
            get_to_junction_info(record, value);
            return value;
        }
        template <class T>
        T at_turn(int record, T value = {}) const {
            get_turn_info(record, value);
            return value;
        }
        template <class T>
        T at_stop(int stop, T value = {}) const {
            get_stop_info(stop, value);
            return value;
        }

        // An edge's text where it is kept for the whole leg, which spares a copy; otherwise null.
        virtual const std::string* find_edge_text(int /*record*/) const { return nullptr; }
        const std::string& get_kept_edge_text(int record) const { // or throws
            const std::string* text = find_edge_text(record);
            if (!text)
                refuse_();
            return *text;
        }

        virtual void get_table_info(std::int32_t&) const { refuse_(); }
        virtual bool get_fact(int /*from_record*/, int /*to_record*/) const { refuse_(); }

        virtual void get_edge_info(int, std::int32_t&) const { refuse_(); }
        virtual void get_edge_info(int, std::int64_t&) const { refuse_(); }
        virtual void get_edge_info(int, double&) const { refuse_(); }
        virtual void get_edge_info(int, bool&) const { refuse_(); }
        virtual void get_edge_info(int, std::string&) const { refuse_(); }
        virtual void get_edge_info(int, Common::Date_time&) const { refuse_(); }
        virtual void get_edge_info(int, Numbers&) const { refuse_(); }
        virtual void get_edge_info(int, Texts&) const { refuse_(); }
        virtual void get_edge_info(int, Shape&) const { refuse_(); }
        virtual void get_edge_info(int, Points&) const { refuse_(); }
        virtual void get_edge_info(int, Measured_line&) const { refuse_(); }

        virtual void get_adjacent_info(int, int, std::int32_t&) const { refuse_(); }
        virtual void get_adjacent_info(int, int, std::int64_t&) const { refuse_(); }
        virtual void get_adjacent_info(int, int, double&) const { refuse_(); }
        virtual void get_adjacent_info(int, int, bool&) const { refuse_(); }
        virtual void get_adjacent_info(int, int, std::string&) const { refuse_(); }
        virtual void get_adjacent_info(int, int, Numbers&) const { refuse_(); }
        virtual void get_adjacent_info(int, int, Shape&) const { refuse_(); }

        // A record begins where the one before it ends; the first has no junction there.
        template <class T>
        void get_from_junction_info(int record, T& value) const {
            if (record <= 0)
                refuse_();
            get_to_junction_info(record - 1, value);
        }

        virtual void get_to_junction_info(int, std::int32_t&) const { refuse_(); }
        virtual void get_to_junction_info(int, double&) const { refuse_(); }
        virtual void get_to_junction_info(int, std::string&) const { refuse_(); }
        virtual void get_to_junction_info(int, Numbers&) const { refuse_(); }
        virtual void get_to_junction_info(int, Texts&) const { refuse_(); }

        virtual void get_turn_info(int, double&) const { refuse_(); }
        virtual void get_turn_info(int, Numbers&) const { refuse_(); }
        virtual void get_turn_info(int, Texts&) const { refuse_(); }

        virtual void get_stop_info(int, std::int32_t&) const { refuse_(); }
        virtual void get_stop_info(int, double&) const { refuse_(); }
        virtual void get_stop_info(int, std::string&) const { refuse_(); }
        virtual void get_stop_info(int, Common::Date_time&) const { refuse_(); }

    private:
        [[noreturn]] static void refuse_();

        std::string name_;
        Geodatabase::Value_type value_type_;
    };

    using Evaluator_reference = const Evaluator_base*;
    using Evaluator_references = std::vector<Evaluator_reference>;

    // Every set of evaluators has these, under these indexes: `data[Recognition_data::length]`.
    enum Required_key : std::int32_t {
        records_count,
        stops,
        stop_name,
        stop_type,
        stop_side,
        length,
        time,
        sid,
        oid,
        eid,
        position_difference,
        cumulative_length,
        shape,
        road_class,
        required_key_count,
    };

    static constexpr std::int32_t s_invalid_key_index = -1;

    // How far apart a divided road's carriageways may be, in miles.
    static constexpr double s_widest_road = 0.02;

    static constexpr char s_road_class_evaluator[] = "ROADGROUP";
    static constexpr char s_route_part_evaluator[] = "ROUTE_PART";
    static constexpr char s_from_azimuth_evaluator[] = "FROMAZIMUTH";
    static constexpr char s_to_azimuth_evaluator[] = "TOAZIMUTH";
    static constexpr char s_turn_angle_evaluator[] = "TURNANGLE";
    static constexpr char s_curve_angle_evaluator[] = "CURVE_ANGLE";
    static constexpr char s_way_back_evaluator[] = "WAY_BACK";
    static constexpr char s_own_fork_evaluator[] = "OWN_FORK";
    static constexpr char s_signpost_evaluator[] = "SIGN_ID";
    static constexpr char s_exit_name_evaluator[] = "EXIT_NAME";
    static constexpr char s_branch_evaluator[] = "BRANCH";
    static constexpr char s_destination_evaluator[] = "DESTINATION";
    static constexpr char s_adjacencies_evaluator[] = "ADJACENCIES";
    static constexpr char s_from_valency_evaluator[] = "FROMVALENCY";
    static constexpr char s_to_valency_evaluator[] = "TOVALENCY";
    static constexpr char s_from_junction_evaluator[] = "FROM_JUNCTION";
    static constexpr char s_to_junction_evaluator[] = "TO_JUNCTION";
    static constexpr char s_turns_evaluator[] = "TURNS";
    static constexpr char s_stops_evaluator[] = "STOPS";
    static constexpr char s_begin_stops_position_evaluator[] = "BEGIN_STOPS_POSITION";
    static constexpr char s_end_stops_position_evaluator[] = "END_STOPS_POSITION";
    static constexpr char s_stop_name_evaluator[] = "STOP_NAME";
    static constexpr char s_time_evaluator[] = "TIME";
    static constexpr char s_UTC_ETA_evaluator[] = "UTC_ETA";
    static constexpr char s_ETA_evaluator[] = "ETA";
    static constexpr char s_UTC_shift_evaluator[] = "UTC_SHIFT";
    static constexpr char s_one_way_evaluator[] = "ONEWAY";
    static constexpr char s_records_count_evaluator[] = "RECORDS_COUNT";
    static constexpr char s_stop_duration_evaluator[] = "STOP_DURATION";
    static constexpr char s_stop_side_evaluator[] = "STOP_SIDE";
    static constexpr char s_stop_depart_time_evaluator[] = "STOP_DEPART_TIME";
    static constexpr char s_stop_arrive_time_evaluator[] = "STOP_ARRIVE_TIME";
    static constexpr char s_stop_UTC_depart_time_evaluator[] = "STOP_UTC_DEPART_TIME";
    static constexpr char s_stop_UTC_arrive_time_evaluator[] = "STOP_UTC_ARRIVE_TIME";
    static constexpr char s_stop_wait_time_evaluator[] = "STOP_WAIT_TIME";
    static constexpr char s_stop_violation_time_evaluator[] = "STOP_VIOLATION_TIME";
    static constexpr char s_stop_stay_time_evaluator[] = "STOP_STAY_TIME";
    static constexpr char s_stop_time_window_start[] = "STOP_TIME_WINDOW_START";
    static constexpr char s_stop_time_window_end[] = "STOP_TIME_WINDOW_END";
    static constexpr char s_stop_type_evaluator[] = "STOP_TYPE";
    static constexpr char s_cumulative_length[] = "CUMULATIVE_LENGTH";
    static constexpr char s_intersection_evaluator[] = "Intersection";
    static constexpr char s_length_evaluator[] = "LENGTH";
    static constexpr char s_cross_border_evaluator[] = "CROSSADMINBORDER";
    static constexpr char s_sid_evaluator[] = "SID";
    static constexpr char s_oid_evaluator[] = "OID";
    static constexpr char s_eid_evaluator[] = "EID";
    static constexpr char s_base_name_evaluator[] = "BASE_NAME";
    static constexpr char s_position_difference_evaluator[] = "POSITION_DIFFERENCE";
    static constexpr char s_from_position_evaluator[] = "FROM_POSITION";
    static constexpr char s_to_position_evaluator[] = "TO_POSITION";
    static constexpr char s_restrictions[] = "RESTRICTIONS";
    static constexpr char s_direction_component_evaluator[] = "DIRECTION";
    static constexpr char s_fork_side_evaluator[] = "FORK_SIDE";
    static constexpr char s_level_evaluator[] = "LEVEL";
    static constexpr char s_delta_z_evaluator[] = "DELTA_Z";
    static constexpr char s_shape_evaluator[] = "SHAPE";

    // The references must outlive it. Of two evaluators with one key the later is found.
    Recognition_data(const Evaluator_references& references,
                     const std::vector<std::string>& road_name_keys,
                     const std::vector<std::string>& restriction_names);

    static std::map<std::string, std::int32_t> get_required_keys();
    static Source_type get_source_type(Road_class road_class);

    std::int32_t find_key(std::string_view key) const;    // or `s_invalid_key_index`
    Evaluator_reference find(std::string_view key) const; // or null
    const Evaluator_base& operator[](std::int32_t index) const { return *references_->at(index); }
    const Evaluator_references& get_references() const { return *references_; }

    // The indexes of the road names, the primary one first.
    const std::vector<std::int32_t>& get_road_name_indexes() const { return road_name_indexes_; }

    // One for each restriction in use; 0 where no evaluator has its name.
    const std::vector<std::int32_t>& get_restriction_indexes() const {
        return restriction_indexes_;
    }

    int get_record_count() const;
    bool is_edge(int record) const { return (*this)[eid].at_edge<std::int64_t>(record, -1) >= 0; }
    Road_class get_road_class(int record) const {
        return Road_class((*this)[road_class].at_edge<std::int32_t>(record));
    }

    // The sum of an evaluator's numbers over the records from `first` up to, not including, `end`.
    double sum(std::int32_t index, int first, int end) const;

private:
    const Evaluator_references* references_;
    std::unordered_map<std::string_view, std::int32_t> keys_; // the evaluators' own names
    std::vector<std::int32_t> road_name_indexes_;
    std::vector<std::int32_t> restriction_indexes_;
};

} // namespace Vorl_runtimecore::Dromik
