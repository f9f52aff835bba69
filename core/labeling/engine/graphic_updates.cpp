/*
 * Gathers what a placement pass does to the labels and sends the layer only the outcome. Hiding
 * changes nothing but flags until `tell_layer` runs, which first shows the placed labels and then
 * takes away those hidden ones that have not become visible again. The labels are held by bare
 * pointers, so they must stay alive until the lists are cleared.
 */
#include "core/labeling/engine/graphic_updates.h"

#include <utility>

namespace Vorl_runtimecore::Labeling {

Graphic_updates::~Graphic_updates() {
    // Once `tell_layer` has finished, both lists are empty and nothing happens here.
    for (Label_2D* label : placed_)
        label->pending_commit = false;
    for (Label_2D* label : hidden_)
        label->visible = label->need_review = true;
}

void Graphic_updates::hide(Label_2D& label) {
    // Clearing `pending_commit` also withdraws a placing from earlier in the same pass: the label
    // stays in `placed_`, but `tell_layer` passes over it.
    label.pending_commit = label.holds_place = false;
    if (std::exchange(label.visible, false))
        hidden_.push_back(&label);
}

void Graphic_updates::dismiss(Label_2D& label) {
    hide(label);
    label.need_review = false;
}

void Graphic_updates::tell_layer(bool is_done) {
    for (Label_2D* label : placed_) {
        if (label->pending_commit && (is_done || !is_line(*label->position))) {
            show_(*label);
            label->need_review = false;
        }
        label->pending_commit = false;
    }
    placed_.clear();
    for (const Label_2D* label : hidden_) {
        if (label->visible || label->graphic_id == -1)
            continue;
        // The scales keep the layer from showing it of its own accord. Placing it resets them.
        layer_.set_graphic_label_minscale(label->graphic_id, 1);
        layer_.set_graphic_label_maxscale(label->graphic_id, 2);
        layer_.set_graphic_label_visibility(label->graphic_id, false);
    }
    hidden_.clear();
}

void Graphic_updates::show_(Label_2D& label) {
    const Label_family& family = *label.family;
    const Render_position& position = label.render_position;
    const unsigned dirty = std::exchange(label.dirty_flags, 0);
    const bool was_visible = std::exchange(label.visible, true);

    // A curved graphic is built on the graphemes of its text, and cannot take others.
    const bool is_outdated = (dirty & Label_2D::dirty_alignment) ||
                             ((dirty & Label_2D::dirty_text) && position.align_to_map);
    if (is_outdated && label.graphic_id != -1)
        layer_.remove_graphic_label(std::exchange(label.graphic_id, -1));
    // Reached also when the outdated graphic has just been removed. The new one takes the text and
    // the whole position at once, so the dirty flags need not be gone through.
    if (label.graphic_id == -1) {
        label.graphic_id = layer_.add_graphic_label(family.text(), family.label_class, position);
        return;
    }
    update_graphic_(label, dirty);
    if (!was_visible)
        layer_.set_graphic_label_visibility(label.graphic_id, true);
}

void Graphic_updates::update_graphic_(const Label_2D& label, unsigned dirty) {
    const int id = label.graphic_id;
    const Render_position& position = label.render_position;
    if (dirty & Label_2D::dirty_anchor)
        layer_.set_graphic_label_position(id, position.feature_anchor);
    if (dirty & Label_2D::dirty_offset)
        layer_.set_graphic_label_offset(id, position.offset);
    if (dirty & Label_2D::dirty_text)
        layer_.set_graphic_label_text(id, label.family->text());
    if (dirty & Label_2D::dirty_angle)
        layer_.set_graphic_label_angle(id, position.get_angle_deg());
    // Sent without asking for a flag, since `tell_layer` overwrites both scales when it hides a
    // label and marks nothing as dirty.
    layer_.set_graphic_label_minscale(id, position.minscale);
    layer_.set_graphic_label_maxscale(id, position.maxscale);
    if (dirty & Label_2D::dirty_opacity)
        layer_.set_graphic_label_opacity(id, position.opacity);
    if (dirty & Label_2D::dirty_graphemes)
        layer_.set_graphic_label_graphemes(id, position.grapheme_positions);
}

} // namespace Vorl_runtimecore::Labeling
