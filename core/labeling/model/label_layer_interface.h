#pragma once

#include "core/labeling/model/render_position.h"

#include <string>

namespace Vorl_runtimecore::Labeling {

class Label_class;

// This is the layer that shows what the label engine has placed, one graphic for each label. The
// engine calls it on the labelling thread, but for the frame counts.
class Label_layer_interface {
public:
    using Class_ptr = std::shared_ptr<Label_class>;

    virtual ~Label_layer_interface() = default;

    // Returns the id of the new graphic, or -1 if the label cannot be drawn.
    virtual int add_graphic_label(const std::string& text, const Label_class& label_class,
                                  const Render_position& position) = 0;
    virtual void remove_graphic_label(int id) = 0;

    // The values are those of a Render_position.
    virtual void set_graphic_label_position(int id, Geometry::Point_2D anchor) = 0;
    virtual void set_graphic_label_offset(int id, Geometry::Point_2D offset) = 0;
    virtual void set_graphic_label_text(int id, const std::string& text) = 0;
    virtual void set_graphic_label_angle(int id, double degrees) = 0;
    virtual void set_graphic_label_graphemes(int id,
                                             const std::vector<Grapheme_position>& graphemes) = 0;
    virtual void set_graphic_label_visibility(int id, bool visible) = 0;
    virtual void set_graphic_label_opacity(int id, double opacity) = 0;
    virtual void set_graphic_label_minscale(int /*id*/, double /*scale*/) {}
    virtual void set_graphic_label_maxscale(int /*id*/, double /*scale*/) {}

    virtual void before_add_update_label_class(const Class_ptr&) {}
    virtual void after_add_update_label_class(const Class_ptr&) {}
    virtual void before_remove_label_class(const Class_ptr&) {}
    virtual void after_remove_label_class(const Class_ptr&) {}

    // How long changes take to show, in frames of 20 ms.
    virtual std::uint8_t animation_fade_frames() const { return 0; }
    virtual std::uint8_t animation_move_frames() const { return 0; }
    virtual std::uint8_t animation_rotate_frames() const { return 0; }
    virtual void set_animation_fade_frames(std::uint8_t) {}
    virtual void set_animation_move_frames(std::uint8_t) {}
    virtual void set_animation_rotate_frames(std::uint8_t) {}
};

} // namespace Vorl_runtimecore::Labeling
