#pragma once

#include "core/common/exception.h"
#include "core/dromik/model/solve_condition.h"

namespace Vorl_runtimecore::Dromik {

// A Dromik_exception says why a solve failed. Its first condition decides its code, from 5001 to
// 5033; without conditions its kind does. `what` is the message given, or else the code's text.
class Dromik_exception : public Common::Exception {
public:
    enum class Exception_value : std::int32_t {
        invalid_route_settings,
        no_solution,
        task_cancelled,
        invalid_network,
        directions_error,
    };

    explicit Dromik_exception(Exception_value kind, Solve_conditions conditions = {})
        : Dromik_exception(kind, std::string(), std::move(conditions)) {}
    Dromik_exception(Exception_value kind, std::string message, Solve_conditions conditions);

    const char* what() const noexcept override;
    std::int32_t code() const noexcept override;

    Exception_value get_kind() const { return kind_; }
    const Solve_conditions& get_conditions() const { return conditions_; }
    void add_condition(const Solve_condition& condition) { conditions_.push_back(condition); }

private:
    Exception_value kind_;
    std::string own_message_;
    Solve_conditions conditions_;
};

using Exception_value = Dromik_exception::Exception_value;

} // namespace Vorl_runtimecore::Dromik
