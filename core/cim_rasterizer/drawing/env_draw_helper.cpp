// The envelopes that are found by drawing.

#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/geometry/model/multi_path.h"

namespace Vorl_runtimecore::Cim_rasterizer {

namespace {

// This back end draws nothing, and collects the boxes of what it is given. Its pixels are points.
class Env_draw_helper final : public Symbol_draw_helper {
public:
    const Envelope_2D& get_envelope() const { return envelope_; }

    void draw_solid_fill(const Multi_path& path, Color_RGBA) override {
        add_(path.get_envelope_2D());
    }

    void draw_stroke(const Multi_path& path, double width, Cap_type cap, Join_type join,
                     Color_RGBA) override {
        if (width > 0)
            add_(path.get_envelope_2D(), get_stroke_reach(width, cap, join));
    }

    // What is clipped to an area covers that area.
    void push_clip_path(const Multi_path& path) override {
        add_(path.get_envelope_2D());
        ++clip_depth_;
    }
    void pop_clip_path() override { --clip_depth_; }
    bool supports_fill_textures() const override { return true; }
    void draw_textured_fill(const Multi_path& path, const std::shared_ptr<Marker>&,
                            double) override {
        add_(path.get_envelope_2D());
    }

    void draw_text(const std::string&, const Font_info&, const Text_info&,
                   const Placement&) override {}
    void draw_image(const std::shared_ptr<Image>&, const Placement&) override {}

    using Symbol_draw_helper::draw_marker;
    void draw_marker(const std::shared_ptr<Marker>& marker, Point_2D point,
                     const Transformation_2D& transformation) override {
        if (!marker || clip_depth_ > 0)
            return;
        if (marker->get_marker_type() == Marker_type::vector && marker->envelope_.is_empty())
            return Symbol_draw_helper::draw_marker(marker, point, transformation);
        if (Envelope_2D box = marker->get_envelope(); !box.is_empty()) {
            transformation.transform(box);
            box.move(point.x, point.y);
            add_(box);
        }
    }

private:
    void add_(Envelope_2D box, double margin = 0) {
        if (clip_depth_ > 0 || box.is_empty())
            return;
        to_world_transfo().transform(box);
        box.inflate(margin, margin);
        box.normalize();
        envelope_.merge(box);
    }

    Envelope_2D envelope_;
    int clip_depth_ = 0;
};

} // namespace

Envelope_2D Symbol::get_graphic_envelope(const Geometry_ptr& geometry) {
    Env_draw_helper helper;
    helper.draw(shared_from_this(), geometry);
    return helper.get_envelope();
}

// Strokes keep their width in a marker that is resized, so no scaled box of its graphics would do.
Envelope_2D Vector_marker::get_envelope() const {
    if (!envelope_.is_empty())
        return envelope_;
    Env_draw_helper helper;
    const std::shared_ptr<Marker> borrowed(std::shared_ptr<void>(),
                                           const_cast<Vector_marker*>(this));
    helper.draw_marker(borrowed);
    return helper.get_envelope();
}

} // namespace Vorl_runtimecore::Cim_rasterizer
