#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"

// The evaluators that tell of the two stops of a leg.
namespace Vorl_runtimecore::Dromik {

// Where a stop stands in the whole route.
enum class Stop_role : std::int32_t { first, intermediate, last };

// A Stops_evaluator appends the stops of a record to a list: the leg's first stop lies on its first
// record, and the last on its last.
class Stops_evaluator final : public Evaluator_observer {
public:
    enum class Ends { both, begin, end };

    Stops_evaluator(std::string key, Ends listed)
        : Evaluator_observer(std::move(key), Value_type::null), listed_(listed) {}

    void get_edge_info(int record, Numbers& stops) const override;

private:
    Ends listed_;
};

class Stop_name_evaluator final : public Evaluator_observer {
public:
    Stop_name_evaluator()
        : Evaluator_observer(Recognition_data::s_stop_name_evaluator, Value_type::string) {}

    void get_stop_info(int stop, std::string& name) const override { name = get_stop_(stop).name; }
};

// A Stops_side_evaluator gives a Stop_side_type; a stop on a junction has none.
class Stops_side_evaluator final : public Evaluator_observer {
public:
    Stops_side_evaluator()
        : Evaluator_observer(Recognition_data::s_stop_side_evaluator, Value_type::null) {}

    void get_stop_info(int stop, std::int32_t& side) const override;
};

// A Stop_type_evaluator gives a Stop_role.
class Stop_type_evaluator final : public Evaluator_observer {
public:
    Stop_type_evaluator()
        : Evaluator_observer(Recognition_data::s_stop_type_evaluator, Value_type::null) {}

    void get_stop_info(int stop, std::int32_t& role) const override;
};

// A Stop_time_evaluator gives one of a stop's times, or `missing`.
class Stop_time_evaluator final : public Evaluator_observer {
public:
    Stop_time_evaluator(std::string key, std::optional<Date_time> Stop::*time, Date_time missing)
        : Evaluator_observer(std::move(key), Value_type::date), time_(time), missing_(missing) {}

    void get_stop_info(int stop, Date_time& time) const override {
        time = (get_stop_(stop).*time_).value_or(missing_);
    }

private:
    std::optional<Date_time> Stop::*time_;
    Date_time missing_;
};

// A Stop_wait_time gives the seconds until a stop's time window opens.
class Stop_wait_time final : public Evaluator_observer {
public:
    Stop_wait_time()
        : Evaluator_observer(Recognition_data::s_stop_wait_time_evaluator, Value_type::float64) {}

    void get_stop_info(int stop, double& seconds) const override;
};

// A Stop_stay_time_evaluator gives the seconds that a stop's service takes.
class Stop_stay_time_evaluator final : public Evaluator_observer {
public:
    explicit Stop_stay_time_evaluator(const Evaluator_base& time)
        : Evaluator_observer(Recognition_data::s_stop_stay_time_evaluator, Value_type::float64),
          time_(time) {}

    void get_stop_info(int stop, double& seconds) const override {
        time_.get_stop_info(stop, seconds);
    }

private:
    const Evaluator_base& time_;
};

} // namespace Vorl_runtimecore::Dromik
