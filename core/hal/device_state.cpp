/*
 * Keeps the last value set of each state and a mark on those still to be sent. Sending clears only
 * the marks, while forgetting what is known leaves the marks alone.
 */
#include "core/hal/device_state.h"

namespace Vorl_runtimecore::HAL {

void Device_state::set(const Render_state::Record& record) {
    const std::size_t type = record.index();
    if (known_[type] && last_values_[type] == record)
        return;
    last_values_[type] = record;
    known_.set(type);
    // Setting A, B and A again before a send leaves A pending.
    pending_.set(type);
}

void Device_state::set_sampler_state(Render_state::Samplimg_state_key key,
                                     Render_state::Sampler_state state) {
    const auto [known, is_new] = known_samplers_.try_emplace(key, state);
    if (is_new || known->second != state)
        pending_samplers_[key] = known->second = state;
}

void Device_state::clear_states() {
    pending_.reset();
    pending_samplers_.clear();
}

void Device_state::clear_current_render_states() {
    known_.reset();
    known_samplers_.clear();
}

} // namespace Vorl_runtimecore::HAL
