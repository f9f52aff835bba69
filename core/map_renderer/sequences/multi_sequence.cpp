#include "core/map_renderer/sequences/multi_sequence.h"

#include <algorithm>

namespace Vorl_runtimecore::Map_renderer {

Multi_sequence_ptr Multi_sequence::create(std::size_t capacity) {
    auto result = std::make_shared<Multi_sequence>();
    result->sequences_.reserve(capacity);
    return result;
}

Multi_sequence_ptr Multi_sequence::create(Sequence_ptr sequence) {
    auto result = create();
    result->add(std::move(sequence));
    return result;
}

void Multi_sequence::add(Sequence_ptr sequence) {
    if (sequence)
        sequences_.push_back(std::move(sequence));
}

void Multi_sequence::add(const Multi_sequence& other) {
    for (std::size_t i = 0, count = other.sequences_.size(); i < count; ++i) // it may be this one
        add(other.sequences_[i]);
}

Sequence_ptr Multi_sequence::find(Sequence_type type) const {
    const auto found = std::ranges::find(sequences_, type, &Sequence::type);
    return found == sequences_.end() ? nullptr : *found;
}

void Multi_sequence::for_each(const std::function<void(const Sequence_ptr&)>& function) const {
    for (const Sequence_ptr& sequence : sequences_)
        function(sequence);
}

bool Multi_sequence::has_placeholder_for(const Common::Fixed_128& key) const {
    return std::ranges::any_of(sequences_, [&](const Sequence_ptr& sequence) {
        return sequence->type() == Sequence_type::placeholder &&
               static_cast<const Placeholder_sequence&>(*sequence).key() == key;
    });
}

void Multi_sequence::set_visible(bool visible,
                                 const std::function<bool(const Sequence_ptr&)>& is_meant) {
    for (const Sequence_ptr& sequence : sequences_)
        if (is_meant(sequence))
            sequence->set_visible(visible);
}

void Multi_sequence::set_z_order(int layer_z, int graphic_z, short sub_z) {
    for (const Sequence_ptr& sequence : sequences_) {
        const Sequence_z_order old = sequence->z_order();
        sequence->change_z_order({layer_z, graphic_z == keep_graphic_z ? old.graphic_z : graphic_z,
                                  sub_z == keep_sub_z ? old.sub_z : sub_z});
    }
}

bool Multi_sequence::visible() const {
    return std::ranges::any_of(sequences_, &Sequence::visible);
}

bool Multi_sequence::halo_active() const {
    return std::ranges::any_of(sequences_, &Sequence::halo_active);
}

bool Multi_sequence::scale_dependent() const {
    return std::ranges::any_of(sequences_, &Sequence::scale_dependent);
}

bool Multi_sequence::follows_zoom() const {
    return std::ranges::any_of(sequences_, &Sequence::follows_zoom);
}

void Multi_sequence::add_to_buffer(const std::shared_ptr<Graphic_buffer>& buffer) {
    for (const Sequence_ptr& sequence : sequences_)
        if (sequence->type() != Sequence_type::placeholder)
            sequence->add_to_buffer(buffer);
}

Multi_sequence_ptr Multi_sequence::replace_scale_dependent(Multi_sequence& fresh, bool transfer) {
    const auto replaced = create();
    std::vector<Sequence_ptr> kept;
    for (const Sequence_ptr& sequence : sequences_) {
        if (!sequence->scale_dependent()) {
            kept.push_back(sequence);
        } else if (const Sequence_ptr twin = transfer ? fresh.find(sequence->type()) : nullptr) {
            sequence->transfer_vertices(*twin);
            fresh.remove(twin);
            kept.push_back(sequence);
        } else {
            replaced->add(sequence);
        }
    }
    sequences_ = std::move(kept);
    add(fresh);
    return replaced;
}

} // namespace Vorl_runtimecore::Map_renderer
