/*
 * Follows values from a stored locator back to the records that have them, and checks how lists of
 * candidates are thinned out. The fixture writes twelve records to a temporary folder, loads them
 * and starts a context. Its tests push values taken from the dictionaries, prepare the context and
 * read the records of each combination as short place codes, so an expected string shows both what
 * is found and in which order. These tests run with lazy dictionaries and without. The tests of
 * the candidate lists need no data.
 */
#include "core/geocoding/search/search_context_array.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/polyline.h"
#include "sample_data/locator/locator_writer.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>
#include <numeric>
#include <random>

namespace Vorl_runtimecore::Geocoding {

namespace {

// Each street crosses each town, and the record of the two lies at (street, town).
class Stored_records : public testing::TestWithParam<bool> {
protected:
    // These numbers serve as field ids. Street and town must also stay 0 and 1, because the score
    // test uses them as indexes into an array of two.
    enum Column : std::uint32_t { street, town, note, shape };

    Stored_records() {
        namespace Locator = Sample_data::Locator;
        Locator::Description description;
        description.fields = {
            {.name = "Street", .word_separators = " -"},
            {.name = "Town",
             .standard_forms = [](const std::string& name) { return std::vector{"OLD " + name}; }},
            {.name = "Note", .storage = Locator::Field::Storage::text}};
        description.links = {{"Street"}, {"Town", "Street"}};
        for (std::size_t x = 0; x < streets.size(); ++x) {
            for (std::size_t y = 0; y < towns.size(); ++y)
                description.records.push_back({{streets[x], towns[y], "né " + towns[y]},
                                               Locator::point(double(x), double(y))});
        }
        parameters.memory_manager = std::make_shared<Memory_manager_impl>();
        parameters.path = folder.write(
            "data.lox",
            Locator::encode_data(description, {.block_size = 8, .shapes_per_block = 1}));
        // The spelling STREET differs from the stored name Street, so loading depends on names
        // being compared without regard to case.
        parameters.field_indexes = {
            {"STREET", street}, {"Town", town}, {"Note", note}, {"Shape", shape}};
        parameters.word_separators = {L" -"};
        parameters.lazy_dictionaries = GetParam();
        data->initialize(parameters);
        context.initialize(data);
        context.start();
    }

    std::shared_ptr<Dictionary> dictionary_of(Column column) const {
        std::size_t index = 0;
        // The loop has no end of its own, so the column must have a dictionary. The tests ask only
        // for street and town.
        while (data->get_dictionary(index)->get_field_id() != column)
            ++index;
        return data->get_dictionary(index);
    }

    std::shared_ptr<Search_browser> values(Column column, std::wstring_view text) {
        Exact_search_strategy exact;
        std::shared_ptr<Match_browser> matches;
        // The empty browser is what an unknown text such as "leeds" gives, so the field can still
        // be pushed, with no values.
        Match_result_item longest{0, std::make_shared<Search_browser_vector>()};
        if (dictionary_of(column)->match(text, {}, false, exact, false, matches))
            matches->next(&longest);
        return longest.browser;
    }

    static std::string places_of(Record_cursor& cursor) {
        std::vector<std::string> places;
        for (std::shared_ptr<Database_record> record; cursor.next(record);) {
            std::shared_ptr<Geometry::Geometry> geometry;
            EXPECT_TRUE(record->get_geometry(geometry));
            const auto [x, y] = geometry->get_envelope_2D().get_center();
            places.push_back(std::to_string(std::lround(x)) + std::to_string(std::lround(y)) + ' ');
        }
        // The order within one cursor does not matter to the tests, so it is sorted away. The
        // order of the combinations is kept, since `found_by` joins their strings as they come.
        std::sort(places.begin(), places.end());
        return std::accumulate(places.begin(), places.end(), std::string());
    }

    static std::string found_by(Search_context& search,
                                const std::shared_ptr<Geometry::Envelope>& extent = nullptr) {
        std::string places;
        while (search.finilize_intermediate_result())
            places += places_of(*search.get_result(extent));
        return places;
    }

    const std::vector<std::string> streets{"HIGH STREET", "KING-JOHN STREET", "MILL", "MILL LANE"};
    const std::vector<std::string> towns{"ALTON", "BURY", "CREWE"};
    Testing::Temporary_folder folder;
    Data_manager_impl::Parameters parameters;
    std::shared_ptr<Data_manager_impl> data = std::make_shared<Data_manager_impl>();
    Search_context_impl context;
};

INSTANTIATE_TEST_SUITE_P(Lazy_or_not, Stored_records, testing::Bool());

TEST_P(Stored_records, are_found_by_values_words_and_standard_forms) {
    const std::tuple<std::wstring, std::wstring, std::string> cases[] = {
        {L"mill lane", L"", "30 31 32 "},
        {L"", L"Bury", "01 11 21 31 "},
        {L"street john", L"old crewe", "12 "},
        {L"mill", L"alton", "20 30 "}, // the whole value comes before the one with that word
        {L"mill", L"leeds", ""},
    };
    for (const auto& [street_text, town_text, places] : cases) {
        context.start();
        if (!street_text.empty())
            context.push_context(values(street, street_text), street);
        if (!town_text.empty())
            context.push_context(values(town, town_text), town);
        // This holds for "leeds" as well: what counts is whether the data links the pushed fields,
        // not whether they have values.
        ASSERT_TRUE(context.prepare_context());
        EXPECT_EQ(found_by(context), places) << street_text << town_text;
    }
    // There is no `start` since the last case, so this comes on top of its street and town. No
    // link of the fixture includes the note, so there is no way to records.
    context.push_context(values(town, L"bury"), note);
    EXPECT_FALSE(context.prepare_context());
}

TEST_P(Stored_records, are_found_by_place_and_give_their_values) {
    std::shared_ptr<Record_cursor> cursor;
    // The point is about 0.14 away from (1, 2) and at least 0.9 from every other record, so
    // exactly one is within 0.3.
    ASSERT_TRUE(context.find_reverse(Geometry::Point(1.1, 1.9), 0.3, &cursor));
    std::shared_ptr<Database_record> record;
    ASSERT_TRUE(cursor->next(record));
    std::wstring text;
    EXPECT_TRUE(record->get_value(street, text) && text == L"KING-JOHN STREET") << text;
    EXPECT_TRUE(record->get_value(note, text) && text == L"né CREWE") << text;
    EXPECT_FALSE(record->get_value(shape, text));
    EXPECT_FALSE(cursor->next(record));

    context.push_context(values(town, L"bury"), town);
    ASSERT_TRUE(context.prepare_context());
    // Bury is the town at y = 1. The extent runs from 0.5 to 2.5 in x, which leaves out the
    // streets at 0 and 3.
    EXPECT_EQ(found_by(context, std::make_shared<Geometry::Envelope>(0.5, 0, 2.5, 3)), "11 21 ");
}

TEST_P(Stored_records, a_score_limit_passes_over_exactly_the_combinations_below_it) {
    std::mt19937 random(2);
    for (int round = 0; round < 100; ++round) {
        // Pushing each value on its own leaves them unsorted.
        context.start();
        std::vector<double> scores[2];
        for (const Column column : {street, town}) {
            for (std::uint32_t id = 0; id < dictionary_of(column)->num_keys(); ++id) {
                // Scores are quarters and limits eighths, so the weighted sums are whole
                // sixteenths and exact in a double. Sums that equal the limit do occur: 0.75 * 0.5
                // + 0.25 * 0.5 is 0.5, and at a limit of 0.5 it has to be kept.
                scores[column].push_back(double(random() % 5) / 4);
                context.push_context(Search_browser_vector::create(std::vector<Search_result_item>{
                                         {id, false, scores[column].back()}}),
                                     column);
            }
        }
        const double limit = double(random() % 9) / 8;
        std::string expected;
        // The street was pushed first and changes fastest, so without a limit the order is 00 10
        // 20 30 01 and so on.
        for (std::size_t y = 0; y < towns.size(); ++y) {
            for (std::size_t x = 0; x < streets.size(); ++x) {
                // The first combination is expected whatever its score, and the limit decides
                // about those after it.
                if (x + y == 0 || 0.75 * scores[street][x] + 0.25 * scores[town][y] >= limit)
                    expected += std::to_string(x) + std::to_string(y) + ' ';
            }
        }
        ASSERT_TRUE(context.prepare_context());
        // One weight per field is enough, however many values were pushed for it, in the order in
        // which the fields first came.
        context.set_context_weights(std::vector{0.75, 0.25});
        context.set_score_limit(limit);
        ASSERT_EQ(found_by(context), expected);
    }
}

TEST_P(Stored_records, a_named_search_keeps_nothing_of_an_earlier_reading) {
    Search_context_array searches(data);
    Search_context& search = *searches.add_or_find_named_search("all", false)->context;
    searches.push_context(values(street, L"high street"), street);
    searches.push_context(values(town, L"alton"), town);
    // The second preparation must not add the values again, or the place would be found more than
    // once.
    ASSERT_TRUE(search.prepare_context() && search.prepare_context());
    search.set_score_limit(0.9);
    EXPECT_EQ(found_by(search), "00 ");

    searches.dispose_intermediate_result();
    // The pushes have outlived the disposal, so this removes just the town, and the street alone
    // then finds its records in all three towns.
    searches.pop_context();
    ASSERT_TRUE(search.prepare_context());
    EXPECT_EQ(found_by(search), "00 01 02 ");
}

TEST_P(Stored_records, the_parameters_choose_what_is_loaded) {
    parameters.exclude_redundant_relations = true;
    Data_manager_impl lean;
    lean.initialize(parameters);
    EXPECT_EQ(lean.num_relationships(), data->num_relationships() - 1);
    EXPECT_EQ(lean.get_field_type(shape), Value_type::geometry);
    EXPECT_THROW(lean.initialize(parameters), std::invalid_argument);

    // The stored data still has the note, and a field without an index makes loading fail. Each
    // test has its own fixture, so the change does not reach the others.
    parameters.field_indexes.erase("Note");
    EXPECT_THROW(Data_manager_impl().initialize(parameters), Invalid_locator_properties_exception);
}

std::shared_ptr<Candidate> candidate_along(std::vector<Geometry::Point_2D> vertices,
                                           std::wstring text, double score) {
    auto candidate = std::make_shared<Candidate>();
    auto line = std::make_shared<Geometry::Polyline>();
    line->start_path(vertices[0]);
    for (std::size_t i = 1; i < vertices.size(); ++i)
        line->line_to(vertices[i]);
    if (vertices.size() == 1)
        candidate->set_geometry(std::make_shared<Geometry::Point>(vertices[0]));
    else
        candidate->set_geometry(line);
    candidate->set_text(std::move(text));
    candidate->set_score(score);
    return candidate;
}

std::vector<double> scores_in(const Parser_results_array& results) {
    std::vector<double> scores;
    for (const auto& candidate : results.candidates())
        scores.push_back(candidate->get_score());
    return scores;
}

TEST(Parser_results, duplicates_go_whatever_their_geometry) {
    Parser_results_array results;
    for (const auto& candidate : {
             candidate_along({{0, 0}, {4, 4}}, L"A", 0.1),
             candidate_along({{2, 0}}, L"B", 1),
             candidate_along({{0, 4}, {4, 0}}, L"A", 0.2),
             candidate_along({{1, 5}}, L"A", 0.3),
             candidate_along({{4, 4}, {0, 0}}, L"A", 0.4),
             candidate_along({{2, 0}}, L"A", 0.5),
             candidate_along({{2, 0}}, L"B", 1),
         })
        results.push_back(candidate, false, false);
    // With true, candidates must share their text as well as their place. The line from (4, 4) to
    // (0, 0) equals the one drawn the other way, and 0.4 stays rather than 0.1. The other diagonal
    // has the same envelope but other vertices, so 0.2 stays too.
    results.remove_duplicates(true);
    EXPECT_EQ(scores_in(results), (std::vector{0.3, 0.5, 1.0, 0.4, 0.2}));
    // Two candidates had a score of 1, and the count has followed the removal of one.
    EXPECT_EQ(results.perfect_count(), 1u);
    // Now the text no longer counts. Of the two left at (2, 0), A with 0.5 stays and B with 1
    // goes, so it is not the score that decides here.
    results.remove_duplicates(false);
    EXPECT_EQ(scores_in(results), (std::vector{0.3, 0.5, 0.2, 0.4}));
}

TEST(Parser_results, the_best_score_turns_worse_candidates_away) {
    Parser_results_array best_only;
    Parser_results_array at_least_best;
    for (const double score : {0.5, 0.7, 0.6, 0.7}) {
        // With the first flag, 0.7 drives out the 0.5 before it. With the second, 0.5 may stay.
        // Both turn 0.6 away and keep the second 0.7, since an equal score is not worse and adding
        // does not look for duplicates.
        best_only.push_back(candidate_along({{0, 0}}, L"", score), true, false);
        at_least_best.push_back(candidate_along({{0, 0}}, L"", score), false, true);
    }
    EXPECT_EQ(scores_in(best_only), (std::vector{0.7, 0.7}));
    EXPECT_EQ(scores_in(at_least_best), (std::vector{0.5, 0.7, 0.7}));
}

} // namespace

} // namespace Vorl_runtimecore::Geocoding
