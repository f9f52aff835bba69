#pragma once

#include "core/map_renderer/layers/layer_2d.h"
#include "core/map_renderer/layers/render_action_tester.h"
#include "core/map_renderer/symbols/symbol.h"

namespace Vorl_runtimecore::Map_renderer {

// A canvas layer is drawn on the processor, by task threads, into an image that the map then shows.
// It owns no image and paints nothing: when a pass asks, it posts its features as items.
//
// A subclass calls `update` for an area that has changed, and `set_dirty` when all has. Any thread
// may use the settings. A fringe is how far symbols reach beyond their geometries, in points.
class Canvas_layer : public Layer_2D {
public:
    class Render_properties;
    using Pass_ptr = std::shared_ptr<Render_properties>;

    // One feature to draw. A layer with simplified load fills in the first four members, any other
    // all but the symbol and its rotation.
    struct Item {
        class Queue;

        void reset();

        std::shared_ptr<Geometry::Geometry> geometry; // not changed by the drawing
        bool selected = false;
        Symbol_ptr symbol;
        float rotation = 0;         // degrees clockwise
        bool follows_north = false; // a marker that turns with the map, whatever its alignment

        Cim_symbol_list cim_symbols;
        bool highlight_mode = false; // the glow of the selection follows fills too

        // The anchor and box of the pass's piece that the item lies in. An empty box clips nothing.
        Geometry::Point_2D world_anchor{Geometry::quiet_nan, Geometry::quiet_nan};
        Geometry::Envelope_2D clip_envelope;
    };

    // Bits that keep a layer from sharing one image with its neighbours.
    enum Drawable_break { break_none = 0, break_before = 1, break_after = 2, break_both = 3 };

    enum class Antialias_mode { automatic = 0, never = 1, always = 2 };

    Drawable_break drawable_break() const { return drawable_break_; }
    void set_drawable_break(Drawable_break value);

    // Whether it is redrawn while the map moves; true at first. False ends progressive update.
    bool continuous_render() const { return continuous_render_; }
    void set_continuous_render(bool on);

    // Without continuous render, the seconds between its passes while the map moves.
    void set_render_intervals(double while_animating, double while_interacting) {
        tester_.set_intervals(while_animating, while_interacting);
    }

    // Whether it shows before its pass is complete. True begins continuous render.
    bool progressive_update() const { return progressive_update_; }
    void set_progressive_update(bool on);

    void set_render_pixels_per_inch(float value) override;

    // What it is drawn at: its own resolution if it has one, but no more than the screen's.
    float effective_pixels_per_inch() const;
    double render_scale_factor() const { return effective_pixels_per_inch() / pixels_per_inch(); }

    // Whether edges are smoothed. The automatic mode does it up to the `finest_canvas`.
    bool antialias() const;
    Antialias_mode antialias_mode() const { return antialias_mode_; }
    void set_antialias_mode(Antialias_mode mode);

    // The width of the selection's glow in points: the layer's own if positive, else the map's.
    float selection_size() const;
    void set_selection_size(float size);

    // If positive, the scale at which symbols have their sizes; they grow and shrink with the map.
    double reference_scale() const { return reference_scale_; }
    void set_reference_scale(double scale);
    double reference_scale_factor(double scale) const;

    // Whether the layers of its CIM symbols are drawn by their levels, across all features.
    bool use_display_list() const { return use_display_list_; }
    void set_use_display_list(bool on);

    // Which of the two `load_items_for_display_` is called; at first the one without envelopes.
    bool simplified_load() const { return simplified_load_; }

    virtual Geometry::Envelope_2D get_fringe() const { return {0, 0, 0, 0}; }
    virtual bool has_selection() const { return false; }

    // That of its map, or its own while it has none.
    Spatial_reference_ptr reference_of_map() const;

    // Whether it has drawn something that stays upright while the map turns, and so has to be drawn
    // again then.
    bool has_upright_symbols() const { return has_upright_symbols_; }
    void note_upright_symbol() { has_upright_symbols_ = true; }

    // Only one that has an area.
    std::optional<Geometry::Envelope_2D> full_extent() const override;

    // Has that area of the map redrawn, unless the layer does not show.
    void update(const Geometry::Envelope_2D& envelope);

    // With every pulse; never block.
    virtual bool is_drawable_() const { return true; }
    virtual bool awaits_data_() const { return false; }
    virtual void request_data_(const Display_properties_ptr&) {}

    // These run on task threads, several at a time, with the binding locked. They post the items
    // of the pass's pieces, or those that reach into one of the envelopes, in drawing order; and
    // stop early once the pass is canceled.
    virtual void load_items_for_display_(Item::Queue&, const Pass_ptr&) {}
    virtual void load_items_for_display_(Item::Queue&, const Pass_ptr&,
                                         const std::vector<Geometry::Envelope_2D>&) {}

    // A copy of the map's view; null without one.
    Display_properties_ptr get_display_properties_() const;

    // Map units per point of a symbol; 0 without a view.
    double get_fringe_scale_() const;

    // Whether `a`, or its place in copy 0 of a world of that width, meets `b`.
    static bool envelope_intersects_(const Geometry::Envelope_2D& a, const Geometry::Envelope_2D& b,
                                     double world_width);

    // Whether something in `envelope`, with that fringe, may show in the view.
    bool envelope_intersects_display_(const Geometry::Envelope_2D& envelope,
                                      const Geometry::Envelope_2D& fringe) const;

protected:
    explicit Canvas_layer(std::shared_ptr<Spatial_reference_status_callback> callback);

    void set_simplified_load_(bool on) { simplified_load_ = on; }

private:
    friend class Canvas_drawable;

    Geometry::Envelope_2D take_update_envelope_();
    double fringe_scale_of_(const Display_properties& display) const;
    void regroup_();

    std::mutex update_mutex_;
    Geometry::Envelope_2D update_envelope_;
    Render_action_tester tester_;
    std::atomic<double> reference_scale_ = 0;
    std::atomic<float> selection_size_ = 0;
    std::atomic<Antialias_mode> antialias_mode_ = Antialias_mode::automatic;
    std::atomic<Drawable_break> drawable_break_ = break_none;
    std::atomic<bool> continuous_render_ = true;
    std::atomic<bool> progressive_update_ = false;
    std::atomic<bool> simplified_load_ = false;
    std::atomic<bool> use_display_list_ = false;
    std::atomic<bool> has_upright_symbols_ = false;
};

// A layer takes a blank item from this queue, fills it in and posts it, all on one thread.
class Canvas_layer::Item::Queue {
public:
    virtual ~Queue() = default;

    virtual std::shared_ptr<Item> get_next_available_item() = 0;

    // Ignores an item without geometry.
    virtual void post_item(const std::shared_ptr<Item>& item) = 0;
};

using Canvas_layer_ptr = std::shared_ptr<Canvas_layer>;

} // namespace Vorl_runtimecore::Map_renderer
