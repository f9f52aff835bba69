#pragma once

#include "core/dromik/evaluators/evaluator_observer.h"

// The evaluators that tell the time at the start of each record. For a leg without a clock they
// leave a time as it is.
namespace Vorl_runtimecore::Dromik {

class UTC_arrival_time_evaluator final : public Evaluator_observer {
public:
    explicit UTC_arrival_time_evaluator(const Evaluator_base& time)
        : Evaluator_observer(Recognition_data::s_UTC_ETA_evaluator, Value_type::date), time_(time) {
    }

    void get_edge_info(int record, Date_time& time) const override;

private:
    void reset_() override;

    const Evaluator_base& time_;
    std::vector<Date_time> times_;
};

class Local_arrival_time_evaluator final : public Evaluator_observer {
public:
    explicit Local_arrival_time_evaluator(const Evaluator_base& utc_time)
        : Evaluator_observer(Recognition_data::s_ETA_evaluator, Value_type::date),
          utc_time_(utc_time) {}

    void get_edge_info(int record, Date_time& time) const override;

private:
    void reset_() override;

    const Evaluator_base& utc_time_;
    std::vector<Date_time> times_;
};

// A UTC_shift_evaluator gives the seconds by which the local clock jumps on entering a record.
class UTC_shift_evaluator final : public Evaluator_observer {
public:
    UTC_shift_evaluator(const Evaluator_base& utc_time, const Evaluator_base& local_time)
        : Evaluator_observer(Recognition_data::s_UTC_shift_evaluator, Value_type::date),
          utc_time_(utc_time), local_time_(local_time) {}

    void get_edge_info(int record, std::int32_t& seconds) const override;

private:
    const Evaluator_base& utc_time_;
    const Evaluator_base& local_time_;
};

} // namespace Vorl_runtimecore::Dromik
