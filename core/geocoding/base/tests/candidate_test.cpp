/*
 * Tests how candidates compute values, geometries, scores and display texts through a row of
 * virtual fields. A stub record stands in for the database and a stub comparison for a real
 * scoring method. The candidates of a test share one row, which is bound to a candidate only while
 * it is in use, so three of the tests also check that the row is free again afterwards.
 */
#include "core/common/exception.h"
#include "core/geocoding/base/candidate_formatter.h"
#include "core/geometry/model/point.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Answers every field index with the same street and counts how often its geometry is read. Its id
// is not 0, because row_is_bound takes an id of 0 for a free row.
struct Street_record : Database_record {
    explicit Street_record(std::wstring street) : name(std::move(street)) {}
    std::uint64_t get_id() const override { return 7; }
    bool get_value(std::size_t, std::wstring& out) override {
        out = name;
        return true;
    }
    bool get_geometry(std::shared_ptr<Geometry::Geometry>& out) override {
        ++geometry_reads;
        out = std::make_shared<Geometry::Point>(3, 4);
        return true;
    }
    std::wstring name;
    int geometry_reads = 0;
};

// Compares its first two arguments, kind included, so the score is 1 for a match and 0 otherwise.
struct Are_equal : Plugin_method {
    void initialize(Property_set&, const std::vector<Equivalency_table*>*,
                    const std::unordered_map<std::string, std::uint64_t>&) override {}
    void calculate(Value_buffer* parameters, Property_set*, Variant& result) override {
        Variant a, b;
        parameters->get_value(0, a);
        parameters->get_value(1, b);
        result = Variant(a == b);
    }
};

struct Candidates : testing::Test {
    Candidates() {
        Virtual_value_method scorer;
        scorer.set_method(std::make_shared<Are_equal>());
        scorer.add_parameter(std::make_unique<Virtual_value_input>());
        scorer.add_parameter(std::make_unique<Virtual_value_db>(0));
        // The scorer and this field end with the constructor, so the row depends on a clone that
        // needs neither of them.
        row->add_data_field(Real_field("Street", 0, &scorer).clone());
        row->add_data_field(std::make_unique<Virtual_field>("House", nullptr));
        row->set_get_geometry_method(std::make_unique<Get_db_geometry_method>());
    }

    std::shared_ptr<Candidate> on(const std::wstring& street) {
        auto candidate = std::make_shared<Candidate>();
        candidate->set_original_record(std::make_shared<Street_record>(street));
        candidate->set_record(row);
        candidate->set_virtual_row(row);
        return candidate;
    }

    // The marker text shows whether get_property has written its output, which its return value
    // alone does not tell.
    static Variant property(Candidate& candidate, const std::string& name) {
        Variant value("untouched");
        EXPECT_TRUE(candidate.get_property(name, value));
        return value;
    }

    bool row_is_bound() const { return row->get_id() != 0 || row->get_current_properties(); }

    std::shared_ptr<Virtual_row_impl> row = std::make_shared<Virtual_row_impl>();
};

} // namespace

TEST_F(Candidates, read_values_and_properties) {
    const auto candidate = on(L"Main St");
    candidate->set_property("House", Variant(12));
    candidate->set_property("SCORE", Variant("0.5"));
    candidate->get_component_scores()->push_back({"Street", L"Main", 0.87346, 1});

    Variant value;
    candidate->get_value(1, value);
    EXPECT_EQ(value.text(), L"12");
    // The row has fields 0 and 1, so 2 is the first index out of range.
    EXPECT_THROW(candidate->get_value(2, value), std::out_of_range);
    EXPECT_FALSE(row_is_bound());

    // A score is stored as a fraction and read as a percentage, so "0.5" gives 50.
    EXPECT_EQ(property(*candidate, "Score").to_double(), 50);
    // 0.87346 becomes 87.346 and is rounded to two decimals, 87.35.
    EXPECT_EQ(property(*candidate, "COMPONENT_SCORE.street").to_double(), 87.35);
    // A component without a score is still a known property; its answer is an empty variant that
    // replaces the marker.
    EXPECT_TRUE(property(*candidate, "component_score.City").is_empty());
    // The name differs in case from the "House" set above: the call returns true, but the marker
    // stays.
    EXPECT_EQ(property(*candidate, "house").text(), L"untouched");
    EXPECT_FALSE(candidate->get_property("Shape", value));

    EXPECT_EQ(property(*candidate, "y").to_double(), 4);
    EXPECT_NE(candidate->get_geometry(), candidate->get_geometry());
    // Reading "y" and fetching the geometry twice cost a single read of the record, although the
    // two fetches returned separate objects.
    EXPECT_EQ(static_cast<Street_record&>(*candidate->get_original_record()).geometry_reads, 1);
    EXPECT_THROW(Candidate().get_geometry(), Common::Internal_error_exception);
}

TEST_F(Candidates, fields_score_the_input_against_the_record) {
    const auto candidate = on(L"Main St");
    // The fields are asked through the row and not through the candidate, so the row must be given
    // the candidate's data first.
    candidate->set_data();
    // Are_equal cannot lead to -1, so the 1 expected below must have been written by the call.
    double score = -1;
    EXPECT_FALSE(row->get_data_field(1)->score(L"12", {}, score));
    EXPECT_TRUE(row->get_data_field(0)->score(L"Main St", {}, score));
    EXPECT_EQ(score, 1);
    EXPECT_TRUE(row->get_data_field(0)->score(L"Elm St", {}, score));
    EXPECT_EQ(score, 0);
}

TEST_F(Candidates, a_geometry_that_needs_itself_is_an_error) {
    Virtual_value_method method;
    method.set_method(std::make_shared<Are_equal>());
    // The X of a candidate comes from its geometry, and this method is what computes the geometry,
    // so the request comes back to itself.
    method.add_parameter(std::make_unique<Virtual_value_component>("X"));
    row->set_get_geometry_method(std::make_unique<Get_virtual_geometry_method>(&method));
    EXPECT_THROW(on(L"Main St")->get_geometry(), Common::Internal_error_exception);
    EXPECT_FALSE(row_is_bound());
}

TEST_F(Candidates, an_intersection_is_formatted_from_its_streets) {
    const auto crossing = on(L"N/A");
    crossing->add_source_candidate(on(L"Main St"));
    crossing->add_source_candidate(on(L"Elm St"));

    Candidate_formatter built;
    // The crossing's own value "N/A" matches the ignored text "n/a" despite the case, so neither
    // it nor its "?" may appear in the result.
    built.add_entry(std::make_unique<Virtual_value_db>(0), L"?", L"n/a", {});
    // Sources 0 and 1 are the two streets. There is no source 3 or 2, and these entries must add
    // nothing, not even a separator.
    for (const std::uint64_t source : {0, 1, 3, 2})
        built.add_entry(std::make_unique<Virtual_value_db>(0), L" & ", L"", {source});
    // Formatting uses the object that was moved to, so the entries have to survive the move.
    Candidate_formatter formatter(std::move(built));
    formatter.format_candidate(*crossing);
    EXPECT_EQ(crossing->get_text(), L"Main St & Elm St");

    // A geometry has no text form, so formatting throws, and the row must be released on that way
    // out too.
    formatter.add_entry(std::make_unique<Virtual_value_geometry>(), L"", L"", {});
    EXPECT_THROW(formatter.format_candidate(*crossing), std::runtime_error);
    EXPECT_FALSE(row_is_bound());
}

} // namespace Vorl_runtimecore::Geocoding
