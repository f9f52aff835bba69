// pe_compile_definitions <folder of .tsv files> <output.cpp>
//
// Writes the tables that core/pe_rs/data/tables.h declares, and those of exact values that
// core/pe_rs/objects/ does. Numbers pass through as text, so the C++ compiler is the only one to
// round them.

#include "core/pe_rs/data/tables.h"

#include <cstdio>
#include <fstream>
#include <iostream>
#include <map>
#include <sstream>
#include <stdexcept>
#include <string>
#include <unordered_map>
#include <vector>

namespace {

using Fields = std::vector<std::string>;

// Returns one field more than there are separators, so empty columns keep their place and an empty
// text gives one empty field.
Fields split(const std::string& text, char separator) {
    Fields fields(1);
    for (char c : text) {
        if (c == separator)
            fields.emplace_back();
        else
            fields.back() += c;
    }
    return fields;
}

// A line of a file, by the names of the columns.
using Line = std::map<std::string, std::string>;

// The first line names the columns. A file that cannot be opened and one that is empty fail alike,
// as neither yields that line.
std::vector<Line> read_lines(const std::string& path) {
    std::ifstream file(path);
    std::string text;
    if (!std::getline(file, text))
        throw std::runtime_error("cannot read " + path);
    const Fields columns = split(text, '\t');
    std::vector<Line> lines;
    while (std::getline(file, text)) {
        const Fields fields = split(text, '\t');
        // A missing or surplus tab would shift values into the wrong columns, so it ends the run.
        if (fields.size() != columns.size())
            throw std::runtime_error("wrong number of fields in " + path + ": " + text);
        Line& line = lines.emplace_back();
        for (std::size_t i = 0; i < fields.size(); ++i)
            line[columns[i]] = fields[i];
    }
    return lines;
}

// Where a type's definitions are, and which columns become what.
struct Source {
    // Matches the `type` column of the shared files, and forms the names of the tables of exact
    // values.
    const char* name;
    int type;
    // Null for a type without definitions of its own, which then gets an empty range of them.
    const char* file = nullptr;
    // Names of columns, separated by spaces. Each holds one value, written unquoted into the row.
    const char* parts = "";
    // Columns that may each hold several values, separated by spaces, either plain or as
    // `code=value`.
    const char* numbers = "";
    const char* labels = "";
};

constexpr const char* unit_labels = "display plural abbreviation";

// What is read from text gets the exact values of the definition that it comes close to.
constexpr int types_with_exact_values =
    PE_TYPE_LINUNIT | PE_TYPE_ANGUNIT | PE_TYPE_AREAUNIT | PE_TYPE_SPHEROID;

// The type rows are written in this order. An entry left out would be filled with a null name,
// which the comparisons with the `type` column cannot take.
constexpr Source sources[Pe_data::type_count] = {
    {"geogcs", PE_TYPE_GEOGCS, "geographic", "datum prime_meridian angular_unit"},
    {"projcs", PE_TYPE_PROJCS, "projected", "geographic projection linear_unit", "parameters"},
    {"vertcs", PE_TYPE_VERTCS, "vertical", "datum linear_unit", "vertical_shift direction"},
    {"geoxyzcs", PE_TYPE_GEOXYZCS},
    {"hvcoordsys", PE_TYPE_HVCOORDSYS, "compound", "horizontal vertical"},
    {"datum", PE_TYPE_DATUM, "datums", "spheroid"},
    {"vdatum", PE_TYPE_VDATUM, "vertical-datums"},
    {"geogtran", PE_TYPE_GEOGTRAN, "geographic-transformations", "from to method", "parameters",
     "dataset"},
    {"verttran", PE_TYPE_VERTTRAN, "vertical-transformations", "geographic from to method",
     "parameters", "dataset"},
    {"linunit", PE_TYPE_LINUNIT, "linear-units", "area_unit", "factor", unit_labels},
    {"angunit", PE_TYPE_ANGUNIT, "angular-units", "", "factor", unit_labels},
    {"areaunit", PE_TYPE_AREAUNIT, "area-units", "", "factor", unit_labels},
    {"primem", PE_TYPE_PRIMEM, "prime-meridians", "", "longitude"},
    {"spheroid", PE_TYPE_SPHEROID, "spheroids", "", "semi_major_axis flattening"},
    {"method", PE_TYPE_METHOD},
    {"htmethod", PE_TYPE_HTMETHOD},
    {"vtmethod", PE_TYPE_VTMETHOD},
    {"projection", PE_TYPE_PROJECTION},
    {"parameter", PE_TYPE_PARAMETER},
};

// Unlike `split`, gives no field at all for an empty text, so that a `Source` without columns adds
// nothing.
Fields words(const std::string& text) {
    return text.empty() ? Fields() : split(text, ' ');
}

// Makes a floating literal of a whole number: 6378137 becomes `6378137.`, while 0.5 and 1e-3 stay.
// Without the point a long number might fit no integer type.
std::string real(const std::string& number) {
    return number.find_first_of(".e") == std::string::npos ? number + "." : number;
}

// The comma after the last field is allowed in an initializer, so {a, b} becomes `{a,b,}` and no
// fields become `{}`.
std::string braces(const Fields& fields) {
    std::string text = "{";
    for (const std::string& field : fields)
        text += field + ',';
    return text + '}';
}

// The form in which names are compared and sorted: without filler characters and with ASCII
// capitals made small, independent of the locale.
std::string loose_form(const std::string& name) {
    std::string form;
    for (char c : name) {
        if (!pe_char_is_filler(c))
            form += c >= 'A' && c <= 'Z' ? char(c - 'A' + 'a') : c;
    }
    return form;
}

// The text of an array's rows together with their number. The number is also the position that the
// next row will get, which the indexes and ranges depend on.
struct Table {
    void add(const std::string& row) {
        rows += row + ",\n";
        ++size;
    }
    // A range as its first row and its length: from 5 on in a table of 8 rows it is `{5,3,}`.
    std::string rows_since(unsigned first) const {
        return braces({std::to_string(first), std::to_string(size - first)});
    }

    std::string rows;
    unsigned size = 0;
};

// A hash table written out as an array. A slot holds a position plus one, so that 0 can mean
// empty, and a taken slot sends the entry on to the next free one, around the end if need be. A
// lookup has to start from the same `home_slot` and step the same way.
class Index {
public:
    void add(int type, const std::string& name, unsigned position) {
        // Positions count up from 0 with each entry, so this keeps at least half the slots empty.
        // The search below therefore always ends.
        if (position >= Pe_data::index_size / 2)
            throw std::runtime_error("too many names for the index");
        // Equal names share a home slot; the one added later lands further along, so a search
        // meets them in the order of the files.
        std::uint32_t slot = Pe_data::home_slot(type, name.c_str());
        while (slots_[slot])
            slot = (slot + 1) % Pe_data::index_size;
        slots_[slot] = position + 1;
    }

    void write(std::ostream& out, const char* name) const {
        out << "const Index " << name << " = {";
        for (std::size_t i = 0; i < slots_.size(); ++i)
            out << slots_[i] << (i % 32 ? "," : ",\n");
        out << "};\n";
    }

private:
    std::vector<unsigned> slots_ = std::vector<unsigned>(Pe_data::index_size);
};

// The constructor reads the files and fills the tables, and `write` prints them. Rows refer to
// texts, numbers and labels by position, so nothing may be reordered once it has been added.
class Compiler {
public:
    explicit Compiler(std::string folder) : folder_(std::move(folder)) {
        text("");
        const auto changes = read("code-changes"), deprecations = read("deprecations");
        const auto synonyms = read("synonyms"), metadata = read("metadata"),
                   folders = read("folders");
        for (const Source& source : sources) {
            // The calls in the braces run from left to right, as C++ guarantees for braced lists.
            // Two of them add to `code_pairs_`, and each returns the range of its own rows.
            type_rows_.add(braces({std::to_string(source.type), add_definitions(source),
                                   add_coded(code_pairs_, source, changes, "old new"),
                                   add_coded(code_pairs_, source, deprecations, "code status"),
                                   add_synonyms(source, synonyms),
                                   add_coded(metadata_, source, metadata, "code area accuracy")}));
            for (const Line& line : folders) {
                if (line.at("type") == source.name)
                    catalogue_.add(braces(
                        {std::to_string(source.type), line.at("code"), text(line.at("folder"))}));
            }
        }
        // Starting from 0 also demands that the first code be positive.
        int last = 0;
        for (const Line& line : read("areas")) {
            areas_.add(
                braces({ascending(line.at("code"), last), name(line.at("name")), line.at("south"),
                        line.at("north"), line.at("west"), line.at("east")}));
        }
    }

    void write(std::ostream& out) const {
        // The headers have to come first: a const at namespace scope stays local to its file
        // unless an earlier declaration makes it extern.
        out << "#include \"core/pe_rs/data/tables.h\"\n"
            << "#include \"core/pe_rs/objects/datums.h\"\n"
            << "#include \"core/pe_rs/objects/units.h\"\n"
            << "namespace Pe_data {\n"
            << "const char texts[] =\n"
            << literals_ << ";\n"
            << "const Rows area_rows = " << areas_.rows_since(0) << ";\n"
            << "const Rows catalogue_rows = " << catalogue_.rows_since(0) << ";\n";
        const std::pair<const char*, const Table&> tables[] = {
            {"Text labels", labels_},
            {"std::int32_t number_codes", number_codes_},
            {"double numbers", numbers_},
            {"Definition definitions", definitions_},
            {"Code_pair code_pairs", code_pairs_},
            {"pe_synonym_t synonyms", synonyms_},
            {"Metadata metadata", metadata_},
            {"Area areas", areas_},
            {"Catalogue_entry catalogue", catalogue_},
            {"Type_rows type_rows", type_rows_}};
        for (const auto& [declaration, table] : tables)
            out << "const " << declaration << "[] = {\n" << table.rows << "};\n";
        by_name_.write(out, "definitions_by_name");
        by_synonym_.write(out, "synonyms_by_synonym");
        by_actual_.write(out, "synonyms_by_actual");
        out << "}\n";
        for (const Source& source : sources) {
            // `write_exact_values` needs a file name, so a type may join this mask only if its
            // source has one.
            if (source.type & types_with_exact_values)
                write_exact_values(out, source);
        }
    }

private:
    std::vector<Line> read(const std::string& file) const {
        return read_lines(folder_ + '/' + file + ".tsv");
    }

    // In the order of the names, with the former codes at the end.
    void write_exact_values(std::ostream& out, const Source& source) const {
        // `codes` leads from the loose name to the code and so sorts the rows; `values` leads from
        // the code to the rest of the row, for current and former codes alike.
        std::map<std::string, std::string> codes, values;
        for (const Line& line : read(source.file)) {
            const std::string &code = line.at("code"), &name = line.at("name");
            codes[loose_form(name)] = code;
            values[code] = '"' + name + '"';
            for (const std::string& column : words(source.numbers))
                values[code] += ',' + real(line.at(column));
        }
        const std::string rows = std::string(source.name) + "_rows",
                          table = "pe_" + std::string(source.name) + "_tbl";
        // The row type is taken from the declared table, so the output follows the header if that
        // type changes.
        out << "constexpr decltype(" << table << ")::value_type " << rows << "[] = {\n";
        for (const auto& [name, code] : codes)
            out << braces({code, values[code]}) << ",\n";
        // A former code repeats the values of its successor. `at` throws if the new code has no
        // definition, so a change must lead straight to a current one.
        for (const Line& line : read("code-changes")) {
            if (line.at("type") == source.name)
                out << braces({line.at("old"), values.at(line.at("new"))}) << ",\n";
        }
        // `constinit` has the table ready before any dynamic initialization, so other static
        // objects can already use it.
        out << "};\nconstinit decltype(" << table << ") " << table << " = " << rows << ";\n";
    }

    // Passes the code through if it is greater than `last`, which it then replaces. Being strict,
    // it rejects duplicates as well as disorder.
    static const std::string& ascending(const std::string& code, int& last) {
        if (std::stoi(code) <= last)
            throw std::runtime_error("code " + code + " is out of order");
        last = std::stoi(code);
        return code;
    }

    // The place of a text in the pool, where each stands once.
    std::string text(const std::string& value) {
        // The place is an offset in the compiled bytes, not in the escaped source. A text of two
        // characters at 10 puts the next at 13, its terminator included.
        const auto [place, added] = text_places_.try_emplace(value, texts_size_);
        if (added) {
            texts_size_ += value.size() + 1;
            literals_ += '"';
            for (unsigned char c : value) {
                char escape[8];
                // An octal escape ends after three digits, so a digit that follows in the text is
                // not drawn into it. The unsigned type keeps bytes above 127 within three digits.
                std::snprintf(escape, sizeof escape, "\\%03o", c);
                // The question mark is escaped so that no two of them can begin a trigraph.
                const bool plain = c >= ' ' && c <= '~' && c != '"' && c != '\\' && c != '?';
                literals_ += plain ? std::string(1, char(c)) : escape;
            }
            // Each text is a literal of its own, and the compiler joins neighbours into one array.
            // The explicit zero ends the text inside it.
            literals_ += "\\0\"\n";
        }
        return std::to_string(place->second);
    }

    std::string name(const std::string& value, std::size_t capacity = PE_NAME_MAX) {
        // Equality is too long already, as the terminator needs a place within the capacity.
        if (value.size() >= capacity)
            throw std::runtime_error("name too long: " + value);
        return text(value);
    }

    // Definitions with the same numbers share them.
    std::string add_numbers(const Fields& values) {
        // Sharing goes by the text of the values, so `1` and `1.0` stay apart. A range is never an
        // empty string, which therefore marks a list that is new.
        std::string& rows = number_rows_[braces(values)];
        if (rows.empty()) {
            const unsigned first = numbers_.size;
            for (const std::string& value : values) {
                // `7=0.5` gives the code 7 and the number 0.5, a plain `0.5` the code 0. Both
                // tables grow by one row each time, so one range serves for both.
                const Fields pair = split(value, '=');
                number_codes_.add(pair.size() == 2 ? pair[0] : "0");
                numbers_.add(real(pair.back()));
            }
            rows = numbers_.rows_since(first);
        }
        return rows;
    }

    // Adds the rows of one type and returns their range. Codes must ascend within the type.
    std::string add_definitions(const Source& source) {
        const unsigned first = definitions_.size;
        int last = 0;
        for (const Line& line : source.file ? read(source.file) : std::vector<Line>()) {
            Fields parts, numbers;
            for (const std::string& column : words(source.parts))
                parts.push_back(line.at(column));
            for (const std::string& column : words(source.numbers)) {
                for (const std::string& value : words(line.at(column)))
                    numbers.push_back(value);
            }
            const unsigned first_label = labels_.size;
            for (const std::string& column : words(source.labels))
                labels_.add(name(line.at(column)));
            // Has to precede the `add` below: the current size is the position that the definition
            // is about to get.
            by_name_.add(source.type, line.at("name"), definitions_.size);
            definitions_.add(
                braces({ascending(line.at("code"), last), name(line.at("name")), braces(parts),
                        add_numbers(numbers), labels_.rows_since(first_label)}));
        }
        return definitions_.rows_since(first);
    }

    // Copies the chosen columns of one type's lines, unquoted, so they must hold numbers. The
    // first column is the code that has to ascend; lines of other types may stand in between.
    static std::string add_coded(Table& table, const Source& source, const std::vector<Line>& lines,
                                 const char* columns) {
        const unsigned first = table.size;
        int last = 0;
        for (const Line& line : lines) {
            if (line.at("type") != source.name)
                continue;
            Fields fields;
            for (const std::string& column : words(columns))
                fields.push_back(line.at(column));
            ascending(fields[0], last);
            table.add(braces(fields));
        }
        return table.rows_since(first);
    }

    std::string add_synonyms(const Source& source, const std::vector<Line>& lines) {
        const unsigned first = synonyms_.size;
        std::pair<std::string, std::string> last;
        for (const Line& line : lines) {
            if (line.at("type") != source.name)
                continue;
            const std::string &synonym = line.at("synonym"), &system = line.at("naming_system");
            const std::pair key(loose_form(synonym), loose_form(system));
            // The order is that of the loose forms, by synonym and then by naming system. One
            // synonym may thus recur in several systems, but not twice in the same one.
            if (key <= last)
                throw std::runtime_error("synonym " + synonym + " is out of order");
            last = key;
            // Both indexes point to the row added next, one from the synonym and one from the
            // actual name, so it can be found from either side.
            by_synonym_.add(source.type, synonym, synonyms_.size);
            by_actual_.add(source.type, line.at("name"), synonyms_.size);
            synonyms_.add(braces({name(synonym), name(line.at("name")),
                                  name(system, PE_VERSION_MAX), line.at("former")}));
        }
        return synonyms_.rows_since(first);
    }

    std::string folder_;
    std::string literals_;
    // The offset of the next text: the bytes so far, with their terminators.
    std::size_t texts_size_ = 0;
    std::unordered_map<std::string, std::size_t> text_places_;
    // From a list of numbers, as text, to the range that already holds it.
    std::unordered_map<std::string, std::string> number_rows_;
    Table labels_, number_codes_, numbers_, definitions_, code_pairs_, synonyms_, metadata_, areas_,
        catalogue_, type_rows_;
    Index by_name_, by_synonym_, by_actual_;
};

} // namespace

int main(int argc, char** argv) try {
    if (argc != 3)
        throw std::runtime_error("usage: pe_compile_definitions <folder> <output.cpp>");
    // Finished before the output is opened, so an error found while filling the tables leaves an
    // existing output file as it was.
    const Compiler compiler(argv[1]);
    std::ofstream out(argv[2]);
    compiler.write(out);
    // Closing flushes what is still buffered, so only a test after it notices a disk that filled
    // up at the end.
    out.close();
    if (!out)
        throw std::runtime_error(std::string("cannot write ") + argv[2]);
    return 0;
} catch (const std::exception& error) {
    std::cerr << error.what() << '\n';
    return 1;
}
