#pragma once

#include "sample_data/locator/configuration.h"

#include <functional>

namespace Sample_data::Locator {

inline constexpr const char* c_wgs_84 =
    R"(GEOGCS["GCS_WGS_1984",DATUM["D_WGS_1984",SPHEROID["WGS_1984",6378137.0,298.257223563]],)"
    R"(PRIMEM["Greenwich",0.0],UNIT["Degree",0.0174532925199433],AUTHORITY["EPSG",4326]])";

// A Field is a column of the reference data. The writer adds the last one, "Shape", itself.
struct Field {
    enum class Storage {
        dictionary, // each value once, in a tree that can be searched
        text,
        uint32,
        uint64,
        computed, // not stored: its text is the property of this name that `score` sets
    };
    enum class Digits : std::uint8_t { as_text, leading_zeros_optional, numeric_prefix_only };

    std::string name;
    Storage storage = Storage::dictionary;

    // What this symbol reads is compared with the field by the `call` in `score`, or for equality.
    std::string symbol = {};
    std::optional<Value> score = {};

    // The rest is for dictionaries. The symbol of an indexed one is read by searching it.
    bool indexed = true;
    Digits digits = Digits::as_text;
    std::string word_separators = {}; // if there are any, values are also found word by word

    // Returns other spellings by which a value is to be found.
    std::function<std::vector<std::string>(const std::string&)> standard_forms = {};

    std::string input = {}; // is switched off if the field is empty throughout
    bool mapped = true;
};

struct Vertex {
    double x = 0;
    double y = 0;
    double z = 0;
    double m = 0;
};
using Path = std::vector<Vertex>;

// A Shape of one vertex is a point, and one of none is null.
using Shape = std::vector<Path>;

inline Shape point(double x, double y) {
    return {Path{Vertex{x, y}}};
}

struct Record {
    std::vector<std::string> values; // one for each field that is not computed
    Shape shape = {};
};

struct Geometry_format {
    enum class Kind : std::uint8_t { points = 1, lines, areas };

    Kind kind = Kind::points;
    std::string spatial_reference = c_wgs_84; // as well-known text
    double resolution = 1e-7;
    bool has_z = false;
    bool has_m = false;
    double zm_resolution = 1e-3;
};

// A Description is all that a single locator consists of. The least that finds something:
//
//     Description towns{
//         .single_line = Input{"SingleLine"},
//         .single_line_symbol = "Line",
//         .symbols = {{"Line", {{{symbol("Place").searches("all")},
//                                Result{search("all"), {{field("Name")}}}}}},
//                     {"Place", {{{symbol("Name")}}}},
//                     {"Name"}},
//         .fields = {{.name = "Name", .symbol = "Name"}},
//         .links = {{"Name"}},
//         .records = {{{"Penzlin"}, point(13.08, 53.5)}},
//     };
struct Description {
    Properties properties = {};

    std::optional<Input> single_line = {};
    std::string single_line_symbol = {};
    std::vector<Input> inputs = {};
    std::string start_symbol = {}; // reads the `inputs`

    std::vector<Symbol> symbols = {};
    std::vector<Synonyms> synonyms = {};
    std::vector<Table> tables = {};

    // Without fields a locator has no data file.
    std::vector<Field> fields = {};

    // Each of these lists of dictionary fields leads from its values to the records. A search needs
    // one that has all the fields it has read. Several fields make a level-two dictionary.
    std::vector<std::vector<std::string>> links = {};

    Geometry_format geometry = {};
    std::vector<Record> records = {};

    // The writer adds the output "Shape" itself.
    std::vector<Output> outputs = {
        {.name = "Score", .value = component("Score"), .type = Type::number},
        {.name = "Match_addr", .value = component("Match_addr")}};
    std::optional<Value> location = {}; // a `call`, in place of the record's shape
    std::optional<Ranking> ranking = {};
    std::vector<Reverse_geocoding> reverse_geocodings = {};
};

// A Composite is a locator that hands requests to others in its folder.
struct Composite {
    struct Member {
        std::string name;                     // of its files, and in the output "Loc_name"
        std::vector<std::string> inputs = {}; // of the composite, one for each of the member's
    };

    std::vector<Member> members;
    std::optional<Input> single_line = {};
    std::vector<Input> inputs = {};
    std::string spatial_reference = c_wgs_84;
    Properties properties = {{"SortCandidates", "true"}};
};

} // namespace Sample_data::Locator
