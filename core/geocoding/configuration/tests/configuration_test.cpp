/*
 * Builds configuration files in memory, loads them and checks the linked result or the exception.
 * The large sample is a description that the sample writer encodes; the small ones are put
 * together byte by byte, with framed() adding the directory around the sections. The first test
 * follows links between sections, and the others look at cut, minimal and inconsistent files.
 */
#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/configuration/vurido_configuration.h"
#include "sample_data/locator/locator_writer.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geocoding {

namespace {

namespace Sample = Sample_data::Locator;
using namespace std::string_literals;

std::unique_ptr<Vurido_configuration> load(const std::string& bytes,
                                           Property_set* properties = nullptr) {
    // The file ends with this function, so the configuration has to read all it needs in its
    // constructor.
    Plain_file file(std::make_unique<Common::Memory_stream>(
        reinterpret_cast<const std::uint8_t*>(bytes.data()), std::ssize(bytes)));
    return std::make_unique<Vurido_configuration>(file, properties);
}

// The low byte comes first, so 0x400 becomes the bytes 0 and 4.
std::string u16(int value) {
    return {char(value & 255), char(value >> 8)};
}

std::string counted(const std::string& text) {
    return u16(int(text.size())) + text;
}

// A schema of points, with the given outputs and nothing else.
std::string bare_schema(const std::string& outputs = u16(0)) {
    // In order: points, no datasource fields, no field methods, the outputs, no geometry method,
    // no dictionaries, two empty lists of field groups, no ranking and no reverse geocodings.
    return "\1" + u16(0) + u16(0) + outputs + '\0' + u16(0) + u16(0) + u16(0) + '\0' + u16(0);
}

std::string framed(const std::vector<std::pair<char, std::string>>& sections) {
    // The head takes 10 bytes and each directory entry 9: an id and an offset of 8 bytes. With two
    // sections, the first body thus starts at 28. Only 16 bits of an offset are filled, so the
    // bodies must start below 65536.
    std::string head = "PLBS\1\0\0\0"s + u16(int(sections.size())), bodies;
    for (const auto& [id, body] : sections) {
        head += id + u16(int(10 + 9 * sections.size() + bodies.size())) + std::string(6, '\0');
        bodies += body;
    }
    return head + bodies;
}

// A grammar of one symbol, whose one alternative is given.
std::string grammar_with(const std::string& alternative, const std::string& flags = "\0"s) {
    // Section 3 is the schema and 5 the grammar. The default flags need the s suffix, since a
    // plain "\0" would make an empty string and shift the bytes after it.
    return framed(
        {{3, bare_schema()}, {5, u16(1) + u16(1) + flags + counted("S") + u16(1) + alternative}});
}

// The expected weights and states in the first test rely on the order of Root's elements.
Sample::Description rich_description() {
    using namespace Sample;
    return {
        .properties = {{"Mode", "stored"}, Property::array("List", {"a", "b", "c"})},
        .single_line = Input{"Line"},
        .single_line_symbol = "Root",
        .inputs = {{"Street", "Road", true, {"Way"}}, {"City"}},
        .start_symbol = "Root",
        .symbols = {{"Root",
                     {{.elements = {switch_to("City"), symbol("Name").weighs(2),
                                    symbol("Name").after(Separator::none),
                                    symbol("Kind").stands_for("Name"),
                                    literal("x").weighs(7).stands_for("Name"), pattern("[0-9]")},
                       .result = Result{element(1), {{component("X")}}, "Type"},
                       .min_score = 85}}},
                    {.name = "Name", .synonyms = "Words"},
                    {.name = "Kind",
                     .alternatives = {{{literal("Rd")}}},
                     .is_optimized = true,
                     .table = "Default"}},
        .synonyms = {{"Words", {{"Road", "[Kind]"}, {"Lane", "Ln"}}}},
        .tables = {{.name = "Default",
                    .doubled = {{"l", 0.5, 70}},
                    .penalties = {{{0, 1}, 60}},
                    .transitions = {{"ph", "f", 0.25, false, true, 90}}}},
        .fields = {{.name = "Name",
                    .symbol = "Name",
                    .digits = Sample::Field::Digits::numeric_prefix_only}},
        .outputs = {{.name = "Hidden", .value = field("Name"), .enabling_property = "Show"}},
        .ranking = Ranking{"Name", true, {{"a", "1"}}},
        .reverse_geocodings = {{"Address", {{.name = "Text", .format = {{field("Name")}}}}}}};
}

} // namespace

TEST(Configuration, LinksWhatItsSectionsDescribe) {
    Property_set_impl caller;
    caller.set_property("Mode", Variant("caller's"));
    const auto configuration = load(Sample::encode_configuration(rich_description()), &caller);

    EXPECT_EQ(configuration->get_property("Mode").text(), L"caller's");
    EXPECT_EQ(configuration->get_property("List").items().size(), 3u);
    // Neither the stored properties nor the caller's set Show, so the output is off.
    EXPECT_FALSE(configuration->mapping_schema.output_fields.at(0).enabled);
    EXPECT_TRUE(
        configuration->mapping_schema.reverse_geocodings.at("Address").output_fields[0].formatter);
    EXPECT_EQ(configuration->get_dictionaries_search_modes().at(0),
              Vurido_configuration::Search_mode::numeric_prefix_only);
    EXPECT_EQ(configuration->mapping_schema.find_datasource_field("NAME"), 0u);
    EXPECT_EQ(configuration->get_property("Locator.SpatialReference").spatial_reference(),
              configuration->spatial_reference);

    const Equivalency_table& table = *configuration->get_equivalency_table("DEFAULT");
    EXPECT_EQ(table.double_list.at(0).cost, 0.5);
    EXPECT_EQ(table.transitions.at(0).threshold, 90);
    EXPECT_TRUE(table.transitions[0].both_ways);

    const Alternative& root = configuration->start_symbol->alternatives.at(0);
    std::string log;
    root.to_log_string(log);
    // [Kind] is the wrapper made for the fourth element; it has the name although Kind is listed
    // after Root.
    EXPECT_EQ(log, R"($ [Name] [Name] [Kind] "" "" )");
    EXPECT_EQ(root.min_score, 0.85);
    EXPECT_EQ(root.states[0].input_index, 1u);
    const auto weighs = [](double weight) { return ::testing::Field(&State::weight, weight); };
    // The weights 2, 1 and 1 are divided by 4. The literal x keeps its 7, as it stands for a
    // symbol, and the pattern, which stands for none, gets 0.
    EXPECT_THAT(root.states, ::testing::ElementsAre(::testing::_, weighs(0.5), weighs(0.25),
                                                    weighs(0.25), weighs(7), weighs(0)));
    EXPECT_EQ(root.states[2].pre_separator, Separator_mode::required);
    EXPECT_EQ(root.states[2].post_separator, Separator_mode::forbidden);
    EXPECT_EQ(root.states[3].pre_separator, Separator_mode::unset);
    // Rd comes from the entry [Kind], which stands for the texts of that symbol.
    EXPECT_EQ(root.states[1].symbol->synonyms->find(L"rd")->at(0)->text, L"Road");
}

TEST(Configuration, IsRefusedWhereverItIsCutOff) {
    const std::string bytes = Sample::encode_configuration(rich_description());
    // If the whole file were refused, the loop would pass without showing anything.
    ASSERT_NO_THROW(load(bytes));
    for (std::size_t size = 0; size < bytes.size(); ++size)
        ASSERT_THROW(load(bytes.substr(0, size)), Unsupported_file_format_exception) << size;
}

TEST(Configuration, NeedsOnlyItsSchema) {
    // Of two entries for one section the later counts, as the schema "\7" would be refused.
    // Section 9 is ignored.
    EXPECT_FALSE(load(framed({{3, "\7"}, {3, bare_schema()}, {9, "unknown"}}))->requires_data());
    EXPECT_NO_THROW(load(grammar_with(u16(0) + u16(0))));
}

TEST(Configuration, IsRefusedForWhatLeadsNowhere) {
    // The number is a field index for source kind 2 and a formatter number for 0.
    const auto output = [](char source_kind, int number) {
        return bare_schema(u16(1) + '\0' + source_kind + counted("F") + u16(0) + u16(0) + u16(0) +
                           u16(0) + "\1\1" + u16(number));
    };
    const auto with_element = [](const std::string& element) {
        return grammar_with(u16(0) + u16(1) + element);
    };
    // So many calls inside one another must end in an exception, not exhaust the stack.
    std::string nested;
    for (int i = 0; i < 2000; ++i)
        nested += "\2\1" + counted("NoOp") + u16(0) + u16(1);

    // In the grammar cases, 0x101 is an input with a number, 0x400 a literal and 0x1000 an
    // evaluator. The flags "\3" make a symbol both a category and optimized; with "\2", the
    // optimized symbol's only alternative is itself.
    const std::pair<const char*, std::string> cases[] = {
        {"no schema", framed({})},
        {"version", framed({{3, bare_schema()}}).replace(4, 1, "\2")},
        {"shape kind", framed({{3, bare_schema().replace(0, 1, "\4")}})},
        {"field of an output", framed({{3, output(2, 0)}})},
        {"formatter of an output", framed({{3, output(0, 1)}})},
        {"start symbol", framed({{3, bare_schema()}, {5, u16(1) + u16(0)}})},
        {"symbol of an alternative", grammar_with(u16(1) + u16(2))},
        {"optimized category", grammar_with(u16(0) + u16(0), "\3")},
        {"word list in itself", grammar_with(u16(1) + u16(1), "\2")},
        {"input", with_element(u16(0x101) + u16(1))},
        {"empty literal", with_element(u16(0x400) + counted(""))},
        {"kind of value", grammar_with(u16(0x1000) + "\0\6"s + u16(0))},
        {"nesting", grammar_with(u16(0x1000) + '\0' + nested + '\3' + u16(0))},
    };
    for (const auto& [name, bytes] : cases)
        EXPECT_THROW(load(bytes), Unsupported_file_format_exception) << name;

    // The file is well formed here and only the method's name is unknown, hence the other
    // exception.
    const std::string call = "\0\2\1"s + counted("Unheard") + u16(0) + u16(0);
    EXPECT_THROW(load(grammar_with(u16(0x1000) + call + u16(0))),
                 Invalid_locator_properties_exception);
}

} // namespace Vorl_runtimecore::Geocoding
