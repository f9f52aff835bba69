/*
 * Reads the language document and its style on first use, and lends out stages so that solves can
 * reuse them. One mutex guards both. Stages leave the idle list while a solve has them, so no
 * other solve can take them until they are given back.
 */
#include "core/dromik/task/directions_wording.h"

#include "core/dromik/model/dromik_exception.h"
#include "core/dromik/task/directions_stages.h"

namespace Vorl_runtimecore::Dromik {

void throw_empty_directions_content() {
    throw Dromik_exception(Exception_value::invalid_route_settings, "JSON-content is empty.",
                           {{Solve_code::invalid_directions_language}});
}

Directions_wording::Directions_wording(std::string json) : json_(std::move(json)) {
    if (json_.empty())
        throw_empty_directions_content();
    idle_stages_.reserve(8);
}

Directions_wording::~Directions_wording() = default;

std::unique_lock<std::mutex> Directions_wording::load_() const {
    std::unique_lock lock(mutex_);
    // `factory_` is set last and marks a completed load, so after an exception the next call
    // starts over. After success nothing replaces the language or the style, and references to
    // them stay valid once the lock is gone.
    if (!factory_) {
        language_ = Directions_resources::load_from_string(json_);
        if (!language_)
            throw_empty_directions_content();
        style_ = Directions_configuration::create_by_id(language_->style_id);
        factory_.emplace(*style_, *language_);
    }
    return lock;
}

const Directions_resources::Language& Directions_wording::get_language() const {
    const auto lock = load_();
    return *language_;
}

const Directions_configuration::Style& Directions_wording::get_style() const {
    const auto lock = load_();
    return *style_;
}

Shared_generator Directions_wording::create_generator(std::string_view id) const {
    const auto lock = load_();
    return factory_->create(id);
}

std::unique_ptr<Directions_stages>
Directions_wording::take_stages(const Transportation_network_view& view,
                                const Route_settings& settings) const {
    std::unique_lock lock(mutex_);
    const auto idle = std::ranges::find_if(
        idle_stages_, [&](const auto& stages) { return stages->fit(view, settings); });
    if (idle == idle_stages_.end()) {
        // The constructor calls get_style and get_language, which lock the same mutex, so holding
        // it here would deadlock.
        lock.unlock();
        return std::make_unique<Directions_stages>(*this, view, settings);
    }
    std::unique_ptr<Directions_stages> taken = std::move(*idle);
    idle_stages_.erase(idle);
    return taken;
}

void Directions_wording::keep_stages(std::unique_ptr<Directions_stages> stages) const {
    const std::lock_guard lock(mutex_);
    // The capacity reserved by the constructor is the limit, so a push never reallocates.
    if (idle_stages_.size() < idle_stages_.capacity())
        return idle_stages_.push_back(std::move(stages));
    std::ranges::rotate(idle_stages_, idle_stages_.begin() + 1);
    idle_stages_.back().swap(stages); // the oldest, which goes when the lock is free
}

} // namespace Vorl_runtimecore::Dromik
