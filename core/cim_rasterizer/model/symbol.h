#pragma once

#include "core/cim_rasterizer/model/marker.h"
#include "core/cim_rasterizer/model/pattern.h"
#include "core/cim_rasterizer/model/property_set.h"
#include "core/cim_rasterizer/model/text_info.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// This describes how a line is painted.
class Stroke {
public:
    Stroke() = default;
    Stroke(double width, Color_RGBA color, Cap_type cap, Join_type join);
    Stroke(double width, std::shared_ptr<Pattern> pattern, Cap_type cap, Join_type join);

    // A stroke that repeats a marker, whose envelope is one period along the line.
    explicit Stroke(std::shared_ptr<Marker> marker) : marker_(std::move(marker)) {}

    // Copies are deep.
    Stroke(const Stroke& other);
    Stroke& operator=(const Stroke&) = delete;
    std::unique_ptr<Stroke> clone() const { return std::make_unique<Stroke>(*this); }

    Color_RGBA get_color() const { return color_; }
    void set_color(Color_RGBA color);

    // A solid pattern also sets the colour.
    void set_pattern(std::shared_ptr<Pattern> pattern);

    // The pattern that was set, or else a solid one of the colour. Never null.
    const std::shared_ptr<Pattern>& pattern() const;

    double width_ = 0; // points
    Cap_type cap_ = Cap_type::round;
    Join_type join_ = Join_type::round;
    double miter_limit_ = 10;
    std::int32_t alignment_ = 2;
    std::int32_t line_style_3D_ = 0;
    bool pattern_follows_stroke_ = true;
    std::shared_ptr<Marker> marker_;

private:
    Color_RGBA color_;
    std::shared_ptr<Pattern> pattern_;
    mutable std::shared_ptr<Pattern> default_pattern_;
};

// This is the chain of geometric effects that both a symbol and a layer have. A bad index throws
// std::out_of_range, but appends where an effect is inserted. Null entries are passed over.
class Effect_chain {
public:
    using Effects = std::vector<std::shared_ptr<Geometric_effect>>;

    void add_effect(std::shared_ptr<Geometric_effect> effect);
    void insert_effect(std::size_t index, std::shared_ptr<Geometric_effect> effect);
    std::size_t get_effect_count() const { return effects_.size(); }
    const std::shared_ptr<Geometric_effect>& get_effect(std::size_t index) const;
    const Effects& get_effects() const { return effects_; }
    void remove_effect(std::size_t index);
    void remove_effects() { effects_.clear(); }

    // Runs each effect on the results of the one before; null if there are none. What lies outside
    // a `window` that is not empty may be missing or simplified.
    std::shared_ptr<Geometry_cursor> execute_effects(const Geometry_ptr& geometry,
                                                     double units_per_point,
                                                     const Envelope_2D& window = {}) const;

protected:
    virtual ~Effect_chain() = default;

    // Whether nothing is measured along the results, so that their unseen parts may change length.
    virtual bool paints_results_() const { return false; }

    void append_effects_to_(Effect_chain& target) const;

private:
    Effects effects_;
};

enum class Symbol_layer_type : std::int32_t { fill, stroke, marker, text, group };

class Boxed_layer;

// This is one coat of a symbol.
class Symbol_layer : public Effect_chain {
public:
    Symbol_layer() = default;
    Symbol_layer(const Symbol_layer&) = delete;
    Symbol_layer& operator=(const Symbol_layer&) = delete;
    ~Symbol_layer() override = default;

    virtual std::unique_ptr<Symbol_layer> create_instance() const = 0;
    std::unique_ptr<Symbol_layer> clone() const;

    // Copies deeply. Throws std::invalid_argument for a target of another type.
    virtual void copy_to(Symbol_layer& target) const;

    virtual Symbol_layer_type get_symbol_layer_type() const = 0;

    // Null for fills and strokes.
    Boxed_layer* as_boxed();
    const Boxed_layer* as_boxed() const;

    // The layer that draws the same with one repeating texture, or null. It is made on first use,
    // and does not follow later changes. `position` is the layer's place in its symbol.
    const std::shared_ptr<Symbol_layer>& get_optimized_layer(std::size_t position) const;

    std::string name_;
    std::int32_t index_ = -1;   // by which back ends file what the layer draws
    bool enabled_ = true;       // a layer that is not is kept, but not drawn
    bool color_locked_ = false; // a note for editors

private:
    bool paints_results_() const override { return !as_boxed(); }

    mutable bool optimized_done_ = false;
    mutable std::shared_ptr<Symbol_layer> optimized_layer_;
};

// This is what marker, text and group layers have in common: a box, by which they are placed.
class Boxed_layer {
public:
    std::string identifier_; // by which overrides address the layer
    std::shared_ptr<Text_placement> text_placement_;
    std::shared_ptr<Alignment> alignment_;
    Envelope_2D box_; // in points; if not empty, it stands in for the box of the content

protected:
    ~Boxed_layer() = default;
    void copy_box_to_(Boxed_layer& target) const;
};

// This layer paints the inside of an area.
class Fill_layer final : public Symbol_layer {
public:
    explicit Fill_layer(std::shared_ptr<Pattern> pattern = {}) : pattern_(std::move(pattern)) {}

    std::unique_ptr<Symbol_layer> create_instance() const override;
    void copy_to(Symbol_layer& target) const override;
    Symbol_layer_type get_symbol_layer_type() const override { return Symbol_layer_type::fill; }

    std::shared_ptr<Pattern> pattern_;
};

// This layer paints a line, or the outline of an area.
class Stroke_layer final : public Symbol_layer {
public:
    explicit Stroke_layer(std::shared_ptr<Stroke> stroke = {}) : stroke_(std::move(stroke)) {}

    std::unique_ptr<Symbol_layer> create_instance() const override;
    void copy_to(Symbol_layer& target) const override;
    Symbol_layer_type get_symbol_layer_type() const override { return Symbol_layer_type::stroke; }

    std::shared_ptr<Stroke> stroke_;
};

// This layer draws a marker wherever its placement says, or else on every vertex.
class Marker_layer final : public Symbol_layer, public Boxed_layer {
public:
    explicit Marker_layer(std::shared_ptr<Marker> marker = {}) : marker_(std::move(marker)) {}

    std::unique_ptr<Symbol_layer> create_instance() const override;
    void copy_to(Symbol_layer& target) const override;
    Symbol_layer_type get_symbol_layer_type() const override { return Symbol_layer_type::marker; }

    std::shared_ptr<Marker> marker_;
    std::shared_ptr<Marker_placement> placement_;
};

// This layer draws a text. The setters keep `font_info_` and `text_info_` in step.
class Text_layer final : public Symbol_layer, public Boxed_layer {
public:
    std::unique_ptr<Symbol_layer> create_instance() const override;
    void copy_to(Symbol_layer& target) const override;
    Symbol_layer_type get_symbol_layer_type() const override { return Symbol_layer_type::text; }

    // "Bold", "Italic" and "Bold Italic" set font flags; no name clears one.
    void set_font_style_name(std::string name);

    // Gives the text the colour of the symbol's fill and the outline of its stroke.
    void set_fill_symbol(std::shared_ptr<Symbol> symbol);
    void set_text_direction(Text_direction direction);
    void set_height(double height);

    // Values without a name change nothing.
    void set_text_horizontal_alignment(Text_horizontal_alignment alignment);
    void set_text_vertical_alignment(Text_vertical_alignment alignment);

    std::string text_;
    std::string font_style_name_;
    std::shared_ptr<Symbol> fill_symbol_;
    std::int32_t text_case_ = 0;
    Text_direction text_direction_ = Text_direction::left_to_right;
    double height_ = 10;
    double letter_width_ = 100;
    double line_gap_ = 0;
    double word_spacing_ = 0;
    double letter_spacing_ = 0;
    double x_offset_ = 0;
    double y_offset_ = 0;
    double angle_ = 0; // degrees, clockwise
    Font_info font_info_;
    Text_info text_info_;
};

using Symbol_layers = std::vector<std::shared_ptr<Symbol_layer>>;

// This layer places markers, texts and further groups together. Indexes are as for a symbol.
class Group_layer final : public Symbol_layer, public Boxed_layer {
public:
    std::unique_ptr<Symbol_layer> create_instance() const override;
    void copy_to(Symbol_layer& target) const override;
    Symbol_layer_type get_symbol_layer_type() const override { return Symbol_layer_type::group; }

    // `add_layer` and `insert_layer` ignore null, and throw std::invalid_argument for a fill or a
    // stroke.
    void add_layer(std::shared_ptr<Symbol_layer> layer);
    void insert_layer(std::size_t index, std::shared_ptr<Symbol_layer> layer);

    std::size_t get_layer_count() const { return layers_.size(); }
    const std::shared_ptr<Symbol_layer>& get_layer(std::size_t index) const;
    const Symbol_layers& get_layers() const { return layers_; }
    void remove_layer(std::size_t index);
    void remove_layers() { layers_.clear(); }

    // Also names the children: those of "L2" become "L2.0", "L2.1" and so on.
    void set_identifier(const std::string& identifier);

private:
    Symbol_layers layers_;
};

// This is a layered symbol, with which features, graphics and labels are drawn. Layer 0 is the
// lowest, and null layers are passed over. A bad index throws std::out_of_range, but appends where
// a layer is inserted.
//
// Drawing fills caches in a symbol and its parts without a lock: a thread draws its own clone.
class Symbol final : public Effect_chain, public std::enable_shared_from_this<Symbol> {
public:
    enum class Symbol_type : std::int32_t { unspecified, point, line, polygon, text };

    Symbol() = default;
    Symbol(const Symbol&) = delete;
    Symbol& operator=(const Symbol&) = delete;
    ~Symbol() override = default;

    // A symbol of just that layer.
    static std::shared_ptr<Symbol> create(std::shared_ptr<Symbol_layer> layer);

    // `clone` and `copy_to` copy deeply. The target keeps its effects and layers in front of the
    // copies.
    std::unique_ptr<Symbol> clone() const;
    void copy_to(Symbol& target) const;

    void add_layer(std::shared_ptr<Symbol_layer> layer);
    void insert_layer(std::size_t index, std::shared_ptr<Symbol_layer> layer);
    std::size_t get_layer_count() const { return layers_.size(); }
    const std::shared_ptr<Symbol_layer>& get_layer(std::size_t index) const;
    const Symbol_layers& get_layers() const { return layers_; }
    void remove_layer(std::size_t index);
    void remove_layers() { layers_.clear(); }

    // An estimate, in points, of how far the symbol reaches beyond a geometry; texts don't count.
    // It always holds the origin.
    Envelope_2D get_inflate_envelope() const;

    // What the symbol covers on a geometry that is given in points; texts don't count. Throws
    // std::bad_weak_ptr unless a shared pointer owns the symbol.
    Envelope_2D get_graphic_envelope(const Geometry_ptr& geometry);

    std::string name_;
    Symbol_type symbol_type_ = Symbol_type::unspecified;
    bool is_reference_ = false; // it is written as a reference with its name

private:
    bool paints_results_() const override;

    Symbol_layers layers_;
};

// The colour of the first fill layer: black if that is not solid or the symbol is null, and
// transparent if there is none.
Color_RGBA color_from_fill_symbol(const std::shared_ptr<Symbol>& symbol);

// The colour and width of a stroke, or of the last stroke layer; zero where there is none.
void outline_info_from_stroke(const std::shared_ptr<Stroke>& stroke, Color_RGBA& color,
                              double& width);
void outline_info_from_fill_symbol(const std::shared_ptr<Symbol>& symbol, Color_RGBA& color,
                                   double& width);

// How far a stroke reaches beyond its path.
double get_stroke_reach(double width, Cap_type cap, Join_type join);

} // namespace Vorl_runtimecore::Cim_rasterizer
