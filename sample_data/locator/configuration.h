#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <utility>
#include <vector>

// The pieces of a locator's configuration as plain values. Texts are UTF-8. Symbols, fields,
// inputs, tables and synonyms refer to each other by name.
namespace Sample_data::Locator {

enum class Type : std::uint8_t {
    text = 0,
    integer = 1,
    boolean = 2,
    date = 3,
    number = 4,
    object_id = 5,
    global_id = 6,
    geometry = 7,
    of_field = 9, // for outputs: the type that the data gives the field
};

// A Property is a setting of a locator or a plug-in. Any count of values but one makes an array.
struct Property {
    Property(std::string name, std::string value) : name(std::move(name)), values{value} {}
    static Property array(std::string name, std::vector<std::string> values);

    std::string name;
    std::vector<std::string> values;
};
using Properties = std::vector<Property>;

// A Value is an expression that a locator evaluates. The functions below make each kind.
struct Value {
    enum class Kind : std::uint8_t { constant, field, call, input, component, search };

    Kind kind = Kind::constant;
    std::string name = {};
    std::string text = {};
    Type type = Type::text;
    bool raw = false;
    std::vector<Value> arguments = {};
    Properties properties = {};
};

Value constant(std::string text, Type type = Type::text);
Value field(std::string name);
Value shape();
Value input();
Value call(std::string plugin, std::vector<Value> arguments, Properties properties = {});

// Stands for a property of the candidate, such as "Score" or "Match_addr".
Value component(std::string name, std::string fallback = {}, Type type = Type::text);

// Stands for the result or the text of an alternative's element. They count from 1.
Value element(int number);

// These stand for the candidates of a named search. Raw ones have their record's own shape.
Value search(std::string name);
Value raw_search(std::string name);

// A Format_entry is one piece of a candidate's text.
struct Format_entry {
    Value value;
    std::string separator = {};              // goes before it, unless it comes first
    std::vector<std::uint16_t> sources = {}; // the way down the source candidates, from 1
    std::string null_text = {};              // counts as empty
};
using Format = std::vector<Format_entry>;

// A Separator says what must stand between an element and its neighbour.
enum class Separator : std::uint8_t { unset, required, optional, none };

// An Element is one step of an alternative: `symbol("Street").weighs(2).after(Separator::none)`.
struct Element {
    enum class Kind { symbol, literal, input };

    Kind kind = Kind::symbol;
    std::string text = {};
    std::optional<float> weight = {};
    std::string named_search = {};
    std::string separators = {};
    std::string base_symbol = {};
    Separator pre_separator = Separator::unset;
    Separator post_separator = Separator::unset;

    Element weighs(float value) const { return with(&Element::weight, value); }
    Element searches(std::string name) const { return with(&Element::named_search, name); }
    Element separated_by(std::string text) const { return with(&Element::separators, text); }
    Element stands_for(std::string name) const { return with(&Element::base_symbol, name); }
    Element before(Separator mode) const { return with(&Element::pre_separator, mode); }
    Element after(Separator mode) const { return with(&Element::post_separator, mode); }
    Element as_word() const { return before(Separator::required).after(Separator::required); }

private:
    template <class Member, class Argument>
    Element with(Member Element::*member, const Argument& value) const {
        Element copy = *this;
        copy.*member = value;
        return copy;
    }
};

Element symbol(std::string name);
Element literal(std::string text);
Element pattern(const std::string& expression);

// Goes on in another of the locator's inputs, once the present one is used up.
Element switch_to(std::string input);

// A Result is what a reading through an alternative yields.
struct Result {
    Value value;
    Format format = {};
    std::string address_type = {};
};

struct Alternative {
    // As a `min_score`, this stands for the locator's "MinimumMatchScore".
    static constexpr float c_match_score = -1;

    std::vector<Element> elements = {};
    std::optional<Result> result = {};
    float min_score = 0; // the alternative is skipped once a candidate has this percentage
    std::string enabling_property = {};
    bool extent_only = false;
};

struct Symbol {
    std::string name;
    std::vector<Alternative> alternatives = {};
    std::string synonyms = {};
    std::string base_symbol = {};
    bool is_category = false;
    bool is_optimized = false;
    std::string table = {}; // for an optimized symbol
};

// Synonyms are groups of texts that mean the same. The first of a group is the one that the data
// uses. A text in square brackets names a symbol, and stands for all that it generates.
struct Synonyms {
    std::string name;
    std::vector<std::vector<std::string>> groups;
    bool whole_words = true;
    std::string table = {};
};

// A Table says which spellings may stand for each other. An item takes part at spelling
// sensitivities up to its threshold. Searches use the tables "default" and "scoring".
struct Table {
    struct Characters {
        std::string characters;
        float cost = 1;
        float threshold = 100;
        bool case_sensitive = false;
    };
    struct Penalties {
        std::vector<std::uint16_t> errors; // allowed, by the count of characters matched
        float threshold = 100;
    };
    struct Transition {
        std::string source;
        std::string target;
        float cost = 1;
        bool is_class = false; // each character stands for each; otherwise text for text
        bool both_ways = false;
        float threshold = 100;
    };

    std::string name;
    std::vector<Characters> insignificant = {};
    std::vector<Characters> doubled = {};
    std::vector<Characters> last_skipped = {};
    std::vector<Penalties> penalties = {};
    std::vector<Transition> transitions = {};
};

struct Input {
    std::string name;
    std::string alias = {};
    bool required = false;
    std::vector<std::string> alternate_names = {};
};

// An Output is a field of the candidates. Its value is a `field`, a `component`, or the format, if
// that is not empty.
struct Output {
    std::string name;
    Value value = {};
    Format format = {};
    Type type = Type::text;
    std::uint16_t length = 0;
    std::string alias = {}; // the name, if empty
    std::string enabling_property = {};
    bool forward = true;
    bool reverse = true;
};

struct Ranking {
    std::string field;
    bool ascending = true;
    std::vector<std::pair<std::string, std::string>> ranks = {}; // by the field's values
};

struct Reverse_geocoding {
    std::string name; // "Address" or "Intersection"
    std::vector<Output> outputs;
    std::string plugin = {};
    Properties properties = {};
    bool searches_data = true;
};

} // namespace Sample_data::Locator
