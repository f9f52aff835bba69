/*
 * Loads a binary locator configuration into the target object. It first reads a directory of
 * section offsets, then seeks to the sections in a fixed order of its own, whatever their order in
 * the file. The mapping schema must be present, while the other sections may be missing and are
 * then skipped. References by number to items that may not be loaded yet are queued as bindings,
 * which run after the last section.
 */
#include "core/geocoding/configuration/configuration_reader.h"

namespace Vorl_runtimecore::Geocoding {

namespace {

constexpr std::uint32_t configuration_magic = 0x53424C50; // "PLBS"
constexpr std::uint32_t configuration_version = 1;

// A few symbols can generate more texts than any memory holds. Real word lists come to a small
// multiple of the file's size.
std::size_t text_allowance_for(const Input_stream& stream) {
    // A file of 1,048,576 bytes gets 4,194,304 + 16,777,216 = 20,971,520. The clamp keeps a
    // negative size from reducing the fixed share or wrapping the unsigned sum.
    return (std::size_t{4} << 20) + 16 * std::max<std::int64_t>(stream.size(), 0);
}

// The fields have no tags in the file, so the order of the reads is the format. This holds for the
// other readers here too.
std::vector<Character_list_item> read_character_list(Data_reader& in) {
    return in.read_list([&] {
        Character_list_item item;
        item.characters = in.read_wstring();
        item.cost = in.read_f32();
        item.threshold = in.read_f32();
        item.case_sensitive = in.read_flag();
        return item;
    });
}

Penalties_list_item read_penalties(Data_reader& in) {
    Penalties_list_item item;
    // The file stores a penalty in 16 bits, and it is widened to 32 in memory.
    item.penalties = in.read_list([&] { return std::uint32_t{in.read_u16()}; });
    item.threshold = in.read_f32();
    return item;
}

Transition_item read_transition(Data_reader& in) {
    Transition_item item;
    item.source = in.read_wstring();
    item.target = in.read_wstring();
    item.kind =
        in.read_u8() == 1 ? Transition_item::character_class : Transition_item::substitution;
    item.cost = in.read_f32();
    item.threshold = in.read_f32();
    item.extra_flag = in.read_flag();
    item.both_ways = in.read_flag();
    return item;
}

} // namespace

Configuration_reader::Configuration_reader(Input_stream& stream, Vurido_configuration& target)
    : in_(stream), target_(target), text_allowance_(text_allowance_for(stream)) {}

// A section may use what those before it have built.
void Configuration_reader::load(Property_set* caller_properties) {
    // This must come first, since go_to_ finds sections through the directory.
    load_directory_();
    if (go_to_(Section::equivalency_tables))
        in_.read_each([&] { target_.equivalency_tables.push_back(load_equivalency_table_()); });
    if (go_to_(Section::properties))
        target_.properties = load_properties_();
    // The assignment above replaces the whole set, so the caller's properties have to be copied in
    // after it. They are copied even when the file has no properties, and they are in place before
    // the inputs and later sections load.
    if (caller_properties)
        target_.properties.copy(*caller_properties);
    if (go_to_(Section::inputs))
        load_inputs_();
    if (!go_to_(Section::mapping_schema))
        throw_damaged_configuration();
    load_mapping_schema_();
    if (go_to_(Section::formatters))
        in_.read_each([&] { load_formatter_(target_.formatters.emplace_back()); });
    if (go_to_(Section::grammar))
        load_grammar_();
    if (go_to_(Section::aliases))
        in_.read_each([&] { load_synonym_dictionary_(); });

    // A binding looks up its item now, when the sections have been read, so an early section can
    // refer to an item of a later one.
    for (const std::function<void()>& bind : deferred_bindings_)
        bind();
}

void Configuration_reader::load_directory_() {
    in_.seek(0);
    if (in_.read_u32() != configuration_magic || in_.read_u32() != configuration_version)
        throw_unsupported_format("The file is no locator configuration of a known version");
    in_.read_each([&] {
        const Section section{in_.read_u8()};
        // If the directory names a section twice, the later offset wins. A section number that
        // nothing asks for is kept and does no harm to loading.
        directory_[section] = in_.read_u64();
    });
}

bool Configuration_reader::go_to_(Section section) {
    // When the section is missing, the stream stays where it was, so the caller must not read
    // after a false result.
    const auto found = directory_.find(section);
    if (found == directory_.end())
        return false;
    in_.seek(found->second);
    return true;
}

Property_set_impl Configuration_reader::load_properties_() {
    Property_set_impl properties;
    in_.read_each([&] {
        const std::string name = in_.read_string();
        std::vector<Variant> values = in_.read_list([&] { return Variant(in_.read_wstring()); });
        // A single value is stored as a plain text. Two or more become an array, and so does an
        // empty list, which gives an array without items.
        properties.set_property(name, values.size() == 1 ? values[0] : Variant(std::move(values)));
    });
    return properties;
}

void Configuration_reader::load_inputs_() {
    std::size_t item_number = 0;
    std::size_t symbol_number = 0;
    in_.read_each([&] {
        ++item_number;
        const bool single_line = in_.read_u8() == 0;
        Field_impl field;
        field.name = in_.read_string();
        // This number is not used, but its two bytes must be consumed for the alias to be read
        // from the right place.
        in_.read_u16();
        field.alias = in_.read_string();
        const std::size_t own_symbol_number = in_.read_u16();
        field.required = in_.read_flag();
        field.alternate_names = in_.read_list([&] { return in_.read_string(); });
        if (single_line) {
            target_.single_line_field = std::move(field);
            // Should several inputs be single-line, the last one provides both the field and the
            // symbol number. The symbol number of a multiline input is read and dropped.
            symbol_number = own_symbol_number;
        } else {
            // Item numbers start at 1 and count the single-line input too, so they differ from
            // positions in multiline_fields. With a single-line input followed by two others, item
            // 2 maps to index 0 and item 3 to index 1.
            input_indexes_[item_number] = target_.multiline_fields.size();
            target_.multiline_fields.push_back(std::move(field));
        }
    });
    // Zero means that there is no symbol to bind. The number is captured by value because the
    // binding runs long after this method has returned.
    if (symbol_number != 0) {
        deferred_bindings_.push_back([this, symbol_number] {
            target_.single_line_symbol = &numbered_item(target_.symbols, symbol_number);
        });
    }
}

// The three character lists share one layout and follow each other directly, so swapping two of
// these reads would raise no error and would mix up their meaning.
Equivalency_table Configuration_reader::load_equivalency_table_() {
    Equivalency_table table;
    table.name = in_.read_string();
    table.insignificant_list = read_character_list(in_);
    table.double_list = read_character_list(in_);
    table.last_skip_list = read_character_list(in_);
    table.penalties_list = in_.read_list([&] { return read_penalties(in_); });
    table.transitions = in_.read_list([&] { return read_transition(in_); });
    return table;
}

} // namespace Vorl_runtimecore::Geocoding
