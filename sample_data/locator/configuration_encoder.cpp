/*
 * Encodes a Description as a head, which says where each section starts, followed by seven
 * sections. The overloads of add() call each other down the nested values, and a list is written
 * as its count and then its items. Names become positions in the Description's lists, so the order
 * of those lists decides the numbers. Everything is written to one shared buffer, which is emptied
 * after each section. The schema and the grammar gather formats on the way, so the section of
 * formats has to come after both.
 */
#include "sample_data/locator/format/bits.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/names.h"

#include <map>

namespace Sample_data::Locator {

namespace {

// The flags of an alternative and of an element. The first four are common to both.
namespace Grammar_flag {
// The bits from 0x2 to 0x10 are left free here, because common_flags() puts the two separator
// modes there.
constexpr unsigned number = 0x1, separators = 0x20, named_search = 0x40, weight = 0x80;
// From 0x100 on, a bit means one thing for an element and another for an alternative: 0x200 is a
// base symbol in the first and a match score in the second. The two sets must not be mixed.
constexpr unsigned input = 0x100, base_symbol = 0x200, literal = 0x400;
constexpr unsigned property = 0x100, match_score = 0x200, min_score = 0x400, extent_only = 0x800,
                   result = 0x1000;
} // namespace Grammar_flag

unsigned flag_if(bool condition, unsigned flag) {
    return condition ? flag : 0;
}

// A separator mode is at most 3 and so takes two bits. A symbol with `required` before it and
// `none` after it gives 1 + 2 + 24 = 27. A literal has no number, since its text is written
// instead.
unsigned common_flags(const Element& element) {
    return flag_if(element.kind != Element::Kind::literal, Grammar_flag::number) |
           unsigned(element.pre_separator) << 1 | unsigned(element.post_separator) << 3 |
           flag_if(!element.separators.empty(), Grammar_flag::separators) |
           flag_if(!element.named_search.empty(), Grammar_flag::named_search) |
           flag_if(element.weight.has_value(), Grammar_flag::weight);
}

// A Configuration_encoder writes the sections of a configuration. It turns names into numbers, and
// gathers the formats that it meets for their own section.
class Configuration_encoder {
public:
    // Only a reference is kept, so the description must outlive the encoder.
    explicit Configuration_encoder(const Description& description) : description_(description) {}

    std::string encode() {
        // The map is sorted by id, and so are the sections in the result.
        std::map<int, std::string> sections;
        // Takes what has been written and leaves an empty buffer for the next section. After the
        // last one, the buffer is ready for the head.
        const auto finish = [&](int id) { sections[id] = std::exchange(bits_, {}).bytes(); };
        add(description_.properties), finish(1);
        add_inputs(), finish(2);
        add_schema(), finish(3);
        add(description_.synonyms), finish(4);
        add_grammar(), finish(5);
        // Outputs in section 3 and results in section 5 add to the formats. Written any earlier,
        // this section would lack some that are referred to by number.
        add(std::exchange(formats_, {})), finish(6);
        add(description_.tables), finish(7);

        bits_.add_bytes("PLBS");
        bits_.add_u32(1);
        bits_.add_u16(sections.size());
        // An entry takes 9 bytes, one for the id and eight for the offset. The size is taken
        // before the entries are added: 10 bytes so far and 7 entries make a head of 73.
        const std::size_t head_size = bits_.size() + 9 * sections.size();
        std::string body;
        for (const auto& [id, bytes] : sections) {
            bits_.add_u8(std::uint64_t(id));
            // Offsets count from the start of the whole result. The body does not yet hold this
            // section, so its size is where the section begins: after a first section of 5 bytes,
            // the second starts at 78.
            bits_.add_u64(head_size + body.size());
            body += bytes;
        }
        return bits_.bytes() + body;
    }

private:
    // These numbers count from 1, and are 0 for the empty name.
    template <class Named>
    static std::size_t number_of(const std::vector<Named>& items, const std::string& name,
                                 const char* kind) {
        // The first item has number 1, which keeps 0 free to mean that there is none.
        return name.empty() ? 0 : 1 + index_of(items, name, kind);
    }
    void add_symbol_number(const std::string& name) {
        bits_.add_u16(number_of(description_.symbols, name, "symbol"));
    }
    void add_table_number(const std::string& name) {
        bits_.add_u16(number_of(description_.tables, name, "table"));
    }
    void add_format_number(const Format& format) {
        // The format's number is the size of the list after it is added, so the first is 1. Equal
        // formats are not merged.
        formats_.push_back(format);
        bits_.add_u16(formats_.size());
    }

    // Unlike the numbers above, an index counts from 0 and has no value for "none". Where a field
    // may be missing, a flag or another kind of number has to say so.
    void add_field_index(const std::string& name) {
        bits_.add_u16(index_of(description_.fields, name, "field"));
    }

    // Lets the template for lists write plain numbers too, such as the sources of a format entry.
    void add(std::uint16_t number) { bits_.add_u16(number); }

    void add(const std::string& text) {
        // The length is in bytes, not characters, and its 16 bits can tell no more than 65535.
        bits_.add_u16(text.size());
        bits_.add_bytes(text);
    }

    // The overload for the item's type does the rest, so lists within lists, such as formats, need
    // no code of their own.
    template <class Item>
    void add(const std::vector<Item>& items) {
        bits_.add_u16(items.size());
        for (const Item& item : items)
            add(item);
    }

    void add(const std::pair<std::string, std::string>& texts) {
        add(texts.first);
        add(texts.second);
    }

    void add(const Property& property) {
        add(property.name);
        add(property.values);
    }

    void add(const Value& value) {
        // The kind is written as its place in the enumeration, so reordering Value::Kind would
        // change the encoding.
        bits_.add_u8(std::uint8_t(value.kind));
        switch (value.kind) {
        // A component is its name followed by what a constant has, hence the fall through to the
        // type and the fallback text.
        case Value::Kind::component:
            add(value.name);
            [[fallthrough]];
        case Value::Kind::constant:
            bits_.add_u8(std::uint8_t(value.type));
            return add(value.text);
        case Value::Kind::field:
            // The value made by shape() has no name and gives 0, while the first field gives 1.
            return bits_.add_u16(number_of(description_.fields, value.name, "field"));
        case Value::Kind::call:
            // The byte for the kind is followed by the one with which add_method() says that a
            // method is present.
            return add_method(value);
        case Value::Kind::input:
            return;
        case Value::Kind::search:
            add(value.name);
            return bits_.add_u8(value.raw);
        }
    }

    // Writes a flag and, if there is a value, a call. This serves both for optional methods and
    // for calls nested in values.
    void add_method(const std::optional<Value>& value) {
        bits_.add_u8(value.has_value());
        if (!value)
            return;
        // Only a call can be written as a method, so another value becomes the single argument of
        // a "NoOp".
        const Value method = value->kind == Value::Kind::call ? *value : call("NoOp", {*value});
        add(method.name);
        // Properties go before arguments, the reverse of their order in call().
        add(method.properties);
        add(method.arguments);
    }

    void add(const Format_entry& entry) {
        add(entry.separator);
        add(entry.null_text);
        add(entry.sources);
        add(entry.value);
    }

    // The single-line input comes last, so that the others are numbered by their places.
    void add_inputs() {
        // The single-line input is counted as well: three inputs and a single line make 4.
        bits_.add_u16(description_.inputs.size() + description_.single_line.has_value());
        for (const Input& input : description_.inputs) {
            // This byte is 1 for an ordinary input and 0 for the single line.
            bits_.add_u8(1);
            add_input(input, "");
        }
        if (description_.single_line) {
            bits_.add_u8(0);
            add_input(*description_.single_line, description_.single_line_symbol);
        }
    }

    // An ordinary input passes an empty symbol, which is written as 0. Without an alias, the name
    // is written twice.
    void add_input(const Input& input, const std::string& symbol) {
        add(input.name);
        bits_.add_u16(0);
        add(input.alias.empty() ? input.name : input.alias);
        add_symbol_number(symbol);
        bits_.add_u8(input.required);
        add(input.alternate_names);
    }

    void add_schema() {
        bits_.add_u8(std::uint8_t(description_.geometry.kind));
        add_fields();
        add_outputs(description_.outputs);
        add_method(description_.location);
        add_dictionaries();
        bits_.add_u16(0); // there are no groups of fields, of either kind
        bits_.add_u16(0);
        bits_.add_u8(description_.ranking.has_value());
        // The flag just before tells whether a ranking follows, since index 0 would already mean
        // the first field.
        if (const auto& ranking = description_.ranking) {
            add_field_index(ranking->field);
            bits_.add_u8(ranking->ascending);
            bits_.add_u8(false);
            add(ranking->ranks);
        }
        add(description_.reverse_geocodings);
    }

    void add_fields() {
        std::vector<Field> fields = description_.fields;
        // The shape goes last, so that each other field keeps the position that add_field_index()
        // finds in the description. Without fields, there is no shape either.
        if (!fields.empty())
            fields.push_back({.name = c_shape_name});
        const auto is_computed = [](const Field& field) {
            return field.storage == Field::Storage::computed;
        };

        bits_.add_u16(fields.size());
        for (const Field& field : fields) {
            add(field.name);
            bits_.add_u8(field.mapped);
            add_symbol_number(field.symbol);
            // A computed field is marked here as having no method. Its score follows in the second
            // list, together with its index.
            add_method(is_computed(field) ? std::nullopt : field.score);
        }
        // The second list needs its count in front, so the computed fields are counted before they
        // are written.
        bits_.add_u16(std::size_t(std::ranges::count_if(fields, is_computed)));
        for (const Field& field : fields) {
            if (is_computed(field)) {
                add_field_index(field.name);
                add_method(field.score);
            }
        }
    }

    void add_dictionaries() {
        std::vector<Field> fields = description_.fields;
        // Only this copy is thinned out. The indices below still come from the full list.
        std::erase_if(
            fields, [](const Field& field) { return field.storage != Field::Storage::dictionary; });
        bits_.add_u16(fields.size());
        for (const Field& field : fields) {
            add_field_index(field.name);
            bits_.add_u8(0);
            bits_.add_u8(field.indexed);
            add(field.input);
            add(field.word_separators);
            bits_.add_u8(std::uint8_t(field.digits));
        }
    }

    // The list is taken by value because a shape is added to it. Candidates thus have a shape
    // among their outputs, in the schema and in each kind of reverse geocoding.
    void add_outputs(std::vector<Output> outputs) {
        outputs.push_back(
            {.name = c_shape_name, .value = component(c_shape_name), .type = Type::geometry});
        add(outputs);
    }

    void add(const Output& output) {
        // The order matters, as these values are written: 0, 1 and 2.
        enum Source : std::uint8_t { from_format, from_component, from_field };
        // A format wins over the value, which is then ignored.
        const Source source = !output.format.empty()                    ? from_format
                              : output.value.kind == Value::Kind::field ? from_field
                                                                        : from_component;
        // Only fields and components have a name to refer to. A constant, which is also the
        // default value, or a call is refused with an exception.
        if (source == from_component && output.value.kind != Value::Kind::component)
            throw std::invalid_argument("The output \"" + output.name + "\" needs a format.");

        bits_.add_u8(std::uint8_t(output.type));
        bits_.add_u8(source);
        add(output.name);
        add(output.alias.empty() ? output.name : output.alias);
        add(output.enabling_property);
        bits_.add_u16(0);
        bits_.add_u16(output.length);
        // The flag for reverse comes before the one for forward, unlike in Output.
        bits_.add_u8(output.reverse);
        bits_.add_u8(output.forward);
        // What is written depends on the source: a format's number from 1, a field's index from 0,
        // or a component's name as text.
        if (source == from_format)
            add_format_number(output.format);
        else if (source == from_field)
            add_field_index(output.value.name);
        else
            add(output.value.name);
        if (output.type == Type::geometry) {
            add(description_.geometry.spatial_reference);
            bits_.add_u16(0);
        }
    }

    void add(const Reverse_geocoding& reverse) {
        add(reverse.name);
        bits_.add_u8(reverse.searches_data);
        add_outputs(reverse.outputs);
        // The flag is needed because nothing at all is written for a missing plug-in. Properties
        // without a plug-in are dropped.
        bits_.add_u8(!reverse.plugin.empty());
        if (!reverse.plugin.empty()) {
            add(reverse.plugin);
            add(reverse.properties);
        }
    }

    void add(const Synonyms& synonyms) {
        // Whole words with a table of their own give 3. The table's number follows only if its bit
        // is set.
        bits_.add_u8(flag_if(synonyms.whole_words, 1) | flag_if(!synonyms.table.empty(), 2));
        if (!synonyms.table.empty())
            add_table_number(synonyms.table);
        bits_.add_u16(synonyms.groups.size());
        for (const std::vector<std::string>& group : synonyms.groups) {
            bits_.add_u16(group.size());
            for (const std::string& text : group) {
                // The text "[Street]" is written as 1 and the number of the symbol Street, without
                // its brackets. Any other text is written as 2 and the text itself.
                const bool is_symbol = text.starts_with('[') && text.ends_with(']');
                bits_.add_u8(is_symbol ? 1 : 2);
                if (is_symbol)
                    add_symbol_number(text.substr(1, text.size() - 2));
                else
                    add(text);
            }
        }
    }

    void add_grammar() {
        // Numbered by the place in the same list of symbols that follows.
        add_symbol_number(description_.start_symbol);
        add(description_.symbols);
    }

    void add(const Symbol& symbol) {
        // A table counts only for an optimized symbol and is otherwise left out without notice.
        const bool has_table = symbol.is_optimized && !symbol.table.empty();
        // The bits tell which optional parts follow, so each condition must match the one that
        // writes the part below. A category with synonyms gives 1 + 16 = 17.
        bits_.add_u8(flag_if(symbol.is_category, 1) | flag_if(symbol.is_optimized, 2) |
                     flag_if(has_table, 4) | flag_if(!symbol.base_symbol.empty(), 8) |
                     flag_if(!symbol.synonyms.empty(), 16));
        add(symbol.name);
        if (has_table)
            add_table_number(symbol.table);
        if (!symbol.base_symbol.empty())
            add_symbol_number(symbol.base_symbol);
        if (!symbol.synonyms.empty())
            bits_.add_u16(number_of(description_.synonyms, symbol.synonyms, "synonyms"));
        add(symbol.alternatives);
    }

    // An alternative that is just one symbol has a short form, which holds the element in itself.
    void add(const Alternative& alternative) {
        const std::vector<Element>& elements = alternative.elements;
        // A symbol with a base symbol needs the long form, because the bit for it means a match
        // score in an alternative.
        const bool is_short = elements.size() == 1 && elements[0].kind == Element::Kind::symbol &&
                              elements[0].base_symbol.empty();
        // A short form always has the bit 0x1, and a long one never does, which tells them apart.
        // One symbol with a weight and a minimum score of 50 gives 0x1 + 0x80 + 0x400 = 0x481.
        bits_.add_u16((is_short ? common_flags(elements[0]) : 0) |
                      flag_if(!alternative.enabling_property.empty(), Grammar_flag::property) |
                      flag_if(alternative.min_score == Alternative::c_match_score,
                              Grammar_flag::match_score) |
                      flag_if(alternative.min_score > 0, Grammar_flag::min_score) |
                      flag_if(alternative.extent_only, Grammar_flag::extent_only) |
                      flag_if(alternative.result.has_value(), Grammar_flag::result));
        if (is_short)
            add_common_fields(elements[0]);
        if (!alternative.enabling_property.empty())
            add(alternative.enabling_property);
        // Only a positive score is written out. The locator's own score is told by its flag alone,
        // and 0 sets no flag.
        if (alternative.min_score > 0)
            bits_.add_f32(alternative.min_score);
        if (alternative.result)
            add(*alternative.result);
        // The long form ends with the counted list of elements, which may be empty.
        if (!is_short)
            add(elements);
    }

    void add(const Result& result) {
        // The address type has the higher bit but is written first.
        bits_.add_u8(flag_if(!result.format.empty(), 1) | flag_if(!result.address_type.empty(), 2));
        if (!result.address_type.empty())
            add(result.address_type);
        if (!result.format.empty())
            add_format_number(result.format);
        add(result.value);
    }

    void add(const Element& element) {
        // A switch to another input has 0x101, as it carries a number too, and a plain literal has
        // 0x400.
        bits_.add_u16(common_flags(element) |
                      flag_if(element.kind == Element::Kind::input, Grammar_flag::input) |
                      flag_if(!element.base_symbol.empty(), Grammar_flag::base_symbol) |
                      flag_if(element.kind == Element::Kind::literal, Grammar_flag::literal));
        add_common_fields(element);
        if (!element.base_symbol.empty())
            add_symbol_number(element.base_symbol);
        if (element.kind == Element::Kind::literal)
            add(element.text);
    }

    // Writes what an element has in either form, so the order has to suit both: number,
    // separators, named search, weight. Each part is present only if common_flags() set its bit.
    void add_common_fields(const Element& element) {
        // The 1 is added here, without number_of(), so that an empty name is looked up like any
        // other and does not become 0. A literal gets no number.
        if (element.kind == Element::Kind::symbol)
            bits_.add_u16(1 + index_of(description_.symbols, element.text, "symbol"));
        else if (element.kind == Element::Kind::input)
            bits_.add_u16(1 + index_of(description_.inputs, element.text, "input"));
        if (!element.separators.empty())
            add(element.separators);
        if (!element.named_search.empty())
            add(element.named_search);
        if (element.weight)
            bits_.add_f32(*element.weight);
    }

    // Five counted lists follow the name. An empty one still writes its count of 0, so no flags
    // are needed.
    void add(const Table& table) {
        add(table.name);
        add(table.insignificant);
        add(table.doubled);
        add(table.last_skipped);
        add(table.penalties);
        add(table.transitions);
    }

    void add(const Table::Characters& item) {
        add(item.characters);
        bits_.add_f32(item.cost);
        bits_.add_f32(item.threshold);
        bits_.add_u8(item.case_sensitive);
    }

    void add(const Table::Penalties& item) {
        // The count of this list is also the number of match lengths that it covers.
        add(item.errors);
        bits_.add_f32(item.threshold);
    }

    void add(const Table::Transition& item) {
        add(item.source);
        add(item.target);
        // This flag stands between the texts and the costs, while the one for both ways comes
        // last.
        bits_.add_u8(item.is_class);
        bits_.add_f32(item.cost);
        bits_.add_f32(item.threshold);
        bits_.add_u8(false);
        bits_.add_u8(item.both_ways);
    }

    const Description& description_;
    // Holds the section being written, and at the end the head.
    Bits bits_;
    // Grows while sections 3 and 5 are written, and is emptied into section 6.
    std::vector<Format> formats_;
};

} // namespace

// Each call has an encoder of its own, so no formats are carried over from one to the next.
std::string encode_configuration(const Description& description) {
    return Configuration_encoder(description).encode();
}

} // namespace Sample_data::Locator
