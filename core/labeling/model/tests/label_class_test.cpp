/*
 * Checks how a label class is read from JSON, derives its priority, limits its scale range and is
 * copied. A stub symbol stands in for a real one and keeps the JSON it was given, so the tests can
 * see exactly which value reached it. Most tests carry one object through several steps, so the
 * order of the lines within them matters.
 */
#include "core/labeling/model/label_class.h"

#include "core/common/exception.h"
#include "core/common/json_parser.h"
#include "core/labeling/model/label_symbol_interface.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Labeling {
namespace {

// Keeps the JSON that it reads as its font name, and is valid unless that is an empty object.
class Recording_symbol final : public Label_symbol_interface {
public:
    std::shared_ptr<Label_symbol_interface> clone() const override {
        return std::make_shared<Recording_symbol>(*this);
    }
    bool equal(const std::shared_ptr<const Label_symbol_interface>& other) const override {
        // Goes through the interface, so no cast is needed, but `other` must not be null.
        return other->get_font_name() == json_;
    }
    void init_from_JSON(Common::JSON_parser& json) override { json_ = json.children_as_string(); }
    // A symbol that has read nothing holds an empty string, not "{}", and so is valid too; the
    // copying test relies on that.
    bool is_valid() const override { return json_ != "{}"; }
    std::string get_font_name() const override { return json_; }

    float get_text_size() const override { return 0; }
    Cim_rasterizer::Text_info::Horizontal_alignment get_horizontal_alignment() const override {
        return {};
    }
    float get_line_spacing() const override { return 0; }
    float get_descender() const override { return 0; }
    float get_text_outline_width() const override { return 0; }
    Cim_rasterizer::Color_RGBA get_text_color_RGBA() const override { return {}; }
    Geometry::Envelope_2D measure_text(std::string_view) const override { return {}; }
    std::shared_ptr<const Grapheme_metrics> calc_grapheme_metrics(std::string_view) const override {
        return nullptr;
    }

private:
    std::string json_;
};

std::shared_ptr<Label_class> class_from(std::string_view json) {
    // A new symbol for each call keeps one class's JSON from showing up in the next.
    return Label_class::create(json, std::make_shared<Recording_symbol>());
}

std::pair<double, double> scales_of(const Label_class& label_class) {
    // The maximum scale comes first and is the smaller number, as in set_scale_range.
    return {label_class.get_maxscale(), label_class.get_minscale()};
}

// The input mixes good values with ones of the wrong type under the same key. The later null,
// array and object must leave the earlier minScale, symbol and labelExpression as they were, and
// the keys nested in "other" and "symbol" must not be taken for the class's own.
TEST(Label_class, ReadsItsKeysAndSkipsOtherValuesWhole) {
    const auto read = class_from(R"({"fieldInfos": [{}], "where": "POP > 5", "minScale": 1e5,
        "labelPlacement": "vorlServerLinePlacementAboveAlong", "other": {"where": "0"},
        "maxScale": 500, "minScale": null, "symbol": {"minScale": 1}, "symbol": [{}],
        "useCodedValues": true, "labelExpression": "[POP] * 2", "labelExpression": {"a": 1}})");
    ASSERT_TRUE(read);
    // The expression gives 4 * 2, while the same 4 fails the condition POP > 5.
    EXPECT_EQ(read->evaluate_text_expression({{"POP", 4}}), "8");
    EXPECT_FALSE(read->get_where_clause_evaluator().eval({{"POP", 4}}));
    EXPECT_EQ(read->get_where_clause(), "POP > 5");
    EXPECT_EQ(read->get_placement_position(), Label_position::line_above_along);
    EXPECT_EQ(scales_of(*read), std::pair(500.0, 1e5));
    EXPECT_EQ(read->get_label_symbol()->get_font_name(), R"({"minScale": 1})");
    EXPECT_TRUE(read->use_coded_values());

    // Reading again into the same object must not let the old values of these three keys show
    // through. A null leaves no condition, the string "true" is not the boolean, and an unknown
    // placement falls back to the default.
    read->from_JSON(R"({"where": null, "useCodedValues": "true", "labelPlacement": "?"})", nullptr);
    EXPECT_TRUE(read->is_where_clause_empty());
    EXPECT_FALSE(read->use_coded_values());
    EXPECT_EQ(read->get_placement_position(), Label_position::point_above_right);
}

TEST(Label_class, IsNotMadeFromJsonThatLacksSomething) {
    const char* whole = R"({"labelExpression": "[A]", "symbol": {"a": 1}})";
    EXPECT_TRUE(class_from(whole));
    EXPECT_FALSE(Label_class::create(whole, nullptr));
    // In turn: no text, no object, no symbol, an invalid symbol, an expression with an open
    // bracket, and no expression. Each gives null, not an exception.
    for (const char* json :
         {"", "[]", R"({"labelExpression": "[A]"})", R"({"labelExpression": "[A]", "symbol": {}})",
          R"({"labelExpression": "[A", "symbol": {"a": 1}})", R"({"symbol": {"a": 1}})"})
        EXPECT_FALSE(class_from(json)) << json;
    // The outer brace is never closed. Broken JSON throws, unlike complete JSON that merely lacks
    // something.
    EXPECT_THROW(class_from(R"({"labelExpression": "[A]", "symbol": {"a": 1})"), Common::Exception);
}

TEST(Label_class, DerivesItsPriorityFromLevelAndPosition) {
    Label_class label_class;
    EXPECT_EQ(label_class.label_priority(), 12);
    label_class.set_placement_position(Label_position::line_center_end);
    EXPECT_EQ(label_class.label_priority(), 15);
    label_class.set_placement_position(Label_position::polygon_always_horizontal);
    EXPECT_EQ(label_class.label_priority(), 18);
    // The position is still the polygon's, so the level alone takes the priority from 18 to 0.
    label_class.set_label_priority_level(Label_class::Priority_level::priority_highest);
    EXPECT_EQ(label_class.label_priority(), 0);
    label_class.set_label_priority(3);
    // A priority set as a number outlives copying, but not the next change of position, which
    // derives a new one: 15, not 3.
    EXPECT_EQ(Label_class(label_class).label_priority(), 3);
    label_class.set_placement_position(Label_position::point_center_right);
    EXPECT_EQ(label_class.label_priority(), 15);
}

TEST(Label_class, ConstrainsItsOwnScaleRangeAnewEachTime) {
    Label_class label_class;
    label_class.constrain_scale_range(5000, 70000);
    EXPECT_EQ(scales_of(label_class), std::pair(5000.0, 70000.0));
    label_class.set_scale_range(1000, 50000);
    // The class's own range is 1000 to 50000, and the narrower limit wins at both ends.
    label_class.constrain_scale_range(5000, 20000);
    EXPECT_EQ(scales_of(label_class), std::pair(5000.0, 20000.0));
    // Had the call before overwritten the class's own range, 5000 and 20000 would remain here. A
    // limit of 0 restricts nothing, and 90000 lies beyond the class's own 50000.
    for (const double min_scale : {0, 90000}) {
        label_class.constrain_scale_range(0, min_scale);
        EXPECT_EQ(scales_of(label_class), std::pair(1000.0, 50000.0));
    }
}

TEST(Label_class, CopiesKeepTheIdAndSettleWhatWasUnset) {
    const auto source = Label_class::create(std::make_shared<Recording_symbol>(), "[A]");
    source->set_placement_position(Label_position::line_below_along);
    source->set_data_source_id(4);
    const auto copy = Label_class::clone(source);
    // Changed after cloning, to show that the copy evaluates an expression of its own.
    source->set_expression("[B]");
    EXPECT_EQ(copy->get_id(), source->get_id());
    EXPECT_EQ(copy->get_data_source_id(), 4);
    EXPECT_NE(copy->get_label_symbol(), source->get_label_symbol());
    EXPECT_EQ(copy->evaluate_text_expression({{"A", "a"}}), "a");
    // Neither of these two was set on the source; the copy holds definite values, here for a label
    // along a line.
    EXPECT_EQ(copy->get_stacking(), Label_class::Stacking::no_stacking);
    EXPECT_EQ(copy->get_remove_duplicates(), Label_class::Remove_duplicates::keep_duplicates);
    EXPECT_EQ(copy->get_where_clause_status(), Where_clause::Parsing_status::empty_expression);

    const Label_class other(nullptr, "[C]", "C = 1");
    EXPECT_NE(other.get_id(), source->get_id());
    *copy = other;
    // Cloning takes over the source's id, but assignment leaves the target its own and replaces
    // the rest that is checked here.
    EXPECT_EQ(copy->get_id(), source->get_id());
    EXPECT_TRUE(is_valid(*copy));
    EXPECT_EQ(copy->get_stacking(), Label_class::Stacking::stack_text);
    EXPECT_FALSE(copy->get_where_clause_evaluator().eval({}));
}

} // namespace
} // namespace Vorl_runtimecore::Labeling
