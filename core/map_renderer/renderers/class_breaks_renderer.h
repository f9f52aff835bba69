#pragma once

#include "core/map_renderer/renderers/kept_classes.h"
#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Map_renderer {

// This is one range of a class breaks renderer. Its copies share the symbol.
struct Class_break_info {
    double min_value = Geometry::quiet_nan; // excluded if another ends there; NaN: where one ends
    double max_value = Geometry::quiet_nan; // included
    Symbol_ptr symbol{};                    // null draws nothing
    std::string label{};
    std::string description{};
};

// A class breaks renderer sorts graphics and rows into ranges of one numeric field. A value that
// misses the end of a range by a ten-millionth of the narrowest one still lies in it.
class Class_breaks_renderer final : public Renderer {
    struct Private_key {};

public:
    // What is done to a value first. Where that would divide by 0 or has no logarithm, it stays.
    // What lacks the number to divide by fits no range.
    enum class Normalization_type : std::int32_t {
        none = 0,
        by_field = 1,
        by_log = 2,
        by_percent_of_total = 3,
    };

    static std::shared_ptr<Class_breaks_renderer> create() {
        return std::make_shared<Class_breaks_renderer>(Private_key{});
    }
    explicit Class_breaks_renderer(Private_key) : Renderer(Renderer_type::class_breaks) {}

    Renderer_ptr clone() const override;
    std::string to_JSON() const override;

    const std::string& attribute_field() const { return attribute_field_; }
    void set_attribute_field(std::string name) { attribute_field_ = std::move(name); }

    Normalization_type normalization_type() const { return normalization_type_; }
    void set_normalization_type(Normalization_type type) { normalization_type_ = type; }
    const std::string& normalization_field() const { return normalization_field_; }
    void set_normalization_field(std::string name) { normalization_field_ = std::move(name); }
    double normalization_total() const { return normalization_total_; }
    void set_normalization_total(double total) { normalization_total_ = total; }

    // Where the first range begins, this value included; NaN if it is not set.
    double min_value() const { return min_value_; }
    void set_min_value(double value);

    // For what fits no range. The setter shares the symbol; null removes it.
    const Symbol_ptr& default_symbol() const { return default_symbol_.symbol; }
    void set_default_symbol(Symbol_ptr symbol) { default_symbol_.symbol = std::move(symbol); }
    const std::string& default_label() const { return default_label_; }
    void set_default_label(std::string label) { default_label_ = std::move(label); }

    // These two are only kept and written back.
    void set_classification_method(std::string name) { classification_method_ = std::move(name); }
    const Symbol_ptr& background_fill_symbol() const { return background_fill_symbol_.symbol; }
    void set_background_fill_symbol(Symbol_ptr symbol) {
        background_fill_symbol_.symbol = std::move(symbol);
    }

    // Ordered by their maximum, those without one last. Of several with the same, the first stays.
    const std::vector<Class_break_info>& query_class_break_infos() const { return breaks_; }
    void set_class_break_infos(std::vector<Class_break_info> infos);

    Symbol_ptr get_symbol(const Graphic_base_ptr& graphic) const override;
    const Symbol_ptr& get_symbol(const Geodatabase::Cursor& cursor,
                                 const Field_names& fields) const override;

    bool uses_attributes(const Values::Attribute_map&) const override { return true; }
    void query_required_fields(std::vector<std::string>& names) const override;
    void get_symbols_(std::vector<Symbol_ptr>& symbols) const override;

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    void update_tolerance_();
    double normalized_(double value, double divisor) const;
    const Symbol_ptr& symbol_for_(double value) const;
    const Symbol_ptr& symbol_for_(std::optional<double> value, std::optional<double> divisor) const;

    std::string attribute_field_;
    std::string classification_method_;
    Normalization_type normalization_type_ = Normalization_type::none;
    std::string normalization_field_;
    double normalization_total_ = Geometry::quiet_nan;
    Owned_symbol<Symbol> default_symbol_;
    std::string default_label_;
    Owned_symbol<Symbol> background_fill_symbol_;
    double min_value_ = Geometry::quiet_nan;
    std::vector<Class_break_info> breaks_;
    Kept_classes kept_; // of the last JSON
    double tolerance_ = 1e-7;
};

} // namespace Vorl_runtimecore::Map_renderer
