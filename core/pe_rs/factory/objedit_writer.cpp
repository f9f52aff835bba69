/*
 * Turns a record into the text of one entry, with the values in the order in which the reader
 * takes them. All values pass through one function, which sets the separators and, in the
 * multiline form, the continued lines. A text that would not read back does not stop the writing,
 * but in the end there is no result, and the save then leaves the file alone.
 */
#include "core/pe_rs/factory/flat_file.h"
#include "core/pe_rs/factory/objedit.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/numbers.h"

#include <cstring>

namespace {

// Serves for one entry only, since write changes the options and moves the text out.
class Objedit_writer {
public:
    Objedit_writer(int type, const pe_db_record_t& record, int options)
        : type_(type), name_(record.name), data_(record.data), options_(options) {}

    std::optional<Pe_string> write(int kind) {
        // Code changes and deprecations are pairs of values and stay on one line in any form.
        if (kind == PE_DB_REC_CODECHANGE || kind == PE_DB_REC_DEPRECATED)
            options_ &= ~PE_OBJEDIT_MULTILINE;
        if (!(options_ & PE_OBJEDIT_NO_KEYWORD)) {
            char keyword[PE_NAME_MAX];
            pe_strupper(keyword, pe_type_to_name(type_));
            value(keyword);
        }
        // Keeps the first value beside the keyword. Without a keyword, that value gets no
        // separator, as the text is still empty.
        same_line_ = true;
        if (kind == PE_DB_REC_SYNONYM)
            write_synonym();
        else if (kind == PE_DB_REC_CODECHANGE)
            write_code_change();
        else if (kind == PE_DB_REC_DEPRECATED)
            write_deprecation();
        else if (type_ & PE_DB_TYPES_ABOUT_OBJECTS)
            write_about_object();
        else
            write_definition();
        // The multiline form puts a blank line between entries; the loader skips it.
        text_ += options_ & PE_OBJEDIT_MULTILINE ? "\n\n" : "\n";
        return readable_ ? std::optional(std::move(text_)) : std::nullopt;
    }

private:
    void value(std::string_view text) {
        // The exchange stands first so that it always runs: the flag holds for one value and must
        // be used up in the single-line form too.
        const bool same_line =
            std::exchange(same_line_, false) || !(options_ & PE_OBJEDIT_MULTILINE);
        text_.append(text_.empty() ? "" : same_line ? ", " : ", \\\n   ").append(text);
    }

    // The files have no escapes, so a text must not end its line or its value.
    void quoted(const char* text) {
        // Starts as true for the opening quote that is added below. Each quote in the text
        // switches it, so a comma after an odd number of them would split the value.
        bool inside = true;
        for (const char* c = text; *c; ++c) {
            inside ^= *c == '"';
            readable_ &= *c != '\n' && (*c != ',' || inside);
        }
        // With an odd number of quotes, the added closing one would open a new quotation.
        readable_ &= inside;
        value('"' + Pe_string(text) + '"');
    }

    // The quotes are left out only if the text has no separator, quote, backslash or line break.
    void bare_if_possible(const char* text) {
        if (std::strpbrk(text, ",\"'\\\n"))
            quoted(text);
        else
            value(text);
    }

    // The temporary lives to the end of the caller's full expression, so its c_str() can be handed
    // straight to quoted.
    static Pe_string utf8(const char16_t* text) {
        Pe_string bytes(pe_str_uni_to_utf8_len(text), '\0');
        pe_str_uni_to_utf8(bytes.data(), text, -1);
        return bytes;
    }

    void number(double x) {
        char text[PE_DTOA_MAX];
        value(pe_dtoa(text, 16, x));
    }

    void code(int type, int number) {
        char text[PE_NAME_MAX];
        value(pe_db_ff_macro_to_mname(type, number, text, options_ & PE_OBJEDIT_MACROS));
    }

    // Relies on the codes lying in head.parts in the order of the types given: for a geographic
    // system, parts 0 to 2 are datum, prime meridian and unit. A change to the record's layout or
    // to a list must keep the two in step.
    void components(std::initializer_list<int> types) {
        const std::int32_t* part = data_.head.parts;
        for (int type : types)
            code(type, *part++);
    }

    void write_definition() {
        // The code and the name begin each definition, whatever its type.
        code(type_, data_.head.code);
        quoted(name_);
        switch (type_) {
        case PE_TYPE_GEOGCS:
            return components({PE_TYPE_DATUM, PE_TYPE_PRIMEM, PE_TYPE_ANGUNIT});
        case PE_TYPE_PROJCS:
            // The reader finds the unit anywhere among the parameters; here it always comes before
            // them.
            components({PE_TYPE_GEOGCS, PE_TYPE_PROJECTION, PE_TYPE_LINUNIT});
            return write_parameters();
        case PE_TYPE_VERTCS:
            components({PE_TYPE_HVDATUM, PE_TYPE_LINUNIT});
            return write_parameters();
        case PE_TYPE_GEOXYZCS:
            return components({PE_TYPE_GEOGCS, PE_TYPE_LINUNIT});
        case PE_TYPE_HVCOORDSYS:
            return components({PE_TYPE_COORDSYS, PE_TYPE_VERTCS});
        case PE_TYPE_DATUM:
            return components({PE_TYPE_SPHEROID});
        case PE_TYPE_GEOGTRAN:
            components({PE_TYPE_GEOGCS, PE_TYPE_GEOGCS, PE_TYPE_METHOD});
            return write_parameters();
        case PE_TYPE_VERTTRAN:
            components({PE_TYPE_COORDSYS, PE_TYPE_VERTCS, PE_TYPE_VERTCS, PE_TYPE_VTMETHOD});
            return write_parameters();
        case PE_TYPE_ANGUNIT:
        case PE_TYPE_LINUNIT:
        case PE_TYPE_AREAUNIT:
            return write_unit();
        case PE_TYPE_PRIMEM:
            return number(data_.primem.longitude);
        case PE_TYPE_SPHEROID: {
            const double flattening = data_.spheroid.flattening;
            number(data_.spheroid.axis);
            // Writes the inverse: 0.004 becomes 250. A flattening of 2^-48 or less counts as a
            // sphere and is written as 0, so nothing is divided by zero.
            return number(std::abs(flattening) > 0x1p-48 ? 1 / flattening : 0);
        }
        }
    }

    void write_parameters() {
        const char* dataset = pe_db_data_dataset(type_, data_);
        for (const pe_db_slot_t& slot : std::span(pe_db_data_slots(type_, data_), PE_PARM_MAX)) {
            // Slots with code 0 are empty. The dataset is a text, not the number in the slot, and
            // follows after the loop.
            if (slot.code == 0 || slot.code == PE_PAR_DATASET)
                continue;
            code(PE_TYPE_PARAMETER, slot.code);
            // In the multiline form, a parameter and its value share a line.
            same_line_ = true;
            number(slot.value);
        }
        if (dataset && *dataset) {
            code(PE_TYPE_PARAMETER, PE_PAR_DATASET);
            same_line_ = true;
            bare_if_possible(dataset);
        }
    }

    void write_unit() {
        number(data_.unit.factor);
        quoted(utf8(data_.unit.display).c_str());
        quoted(utf8(data_.unit.plural).c_str());
        const Pe_string abbreviation = utf8(data_.unit.abbreviation);
        // On a single line, the abbreviation of an angular unit goes without quotes where it can;
        // the reader takes both forms.
        if (type_ == PE_TYPE_ANGUNIT && !(options_ & PE_OBJEDIT_MULTILINE))
            return bare_if_possible(abbreviation.c_str());
        quoted(abbreviation.c_str());
        // Gives 7 values for length and area units and 6 for angular ones, the counts of the
        // reader's long form.
        if (type_ != PE_TYPE_ANGUNIT)
            code(type_ == PE_TYPE_LINUNIT ? PE_TYPE_AREAUNIT : PE_TYPE_LINUNIT, data_.unit.refcode);
    }

    void write_about_object() {
        // The code is that of the object described, so the macro is looked up by the object's type
        // and not by the type of the table.
        code(data_.about.type, data_.about.code);
        if (type_ == PE_TYPE_AREAINFO) {
            quoted(pe_type_to_name(data_.about.type));
            quoted(utf8(data_.areainfo.name).c_str());
            return quoted(utf8(data_.areainfo.path).c_str());
        }
        value(pe_type_to_name(data_.about.type));
        quoted(name_);
        for (int i = 0; i < 6; ++i) {
            // Values 1 and 3 join 0 and 2, while 4 and 5 each get a line in the multiline form.
            same_line_ = i == 1 || i == 3; // a corner a line
            number(data_.metadata.extent[i]);
        }
        number(data_.metadata.accuracy);
        char area[PE_DTOA_MAX];
        value(pe_itoa(data_.metadata.area, area));
    }

    void write_code_change() {
        char old_code[PE_DTOA_MAX];
        // Pads to six places so that the codes line up: 4326 gets two spaces in front. The old
        // code stays a number even when macros are asked for.
        pe_snprintf(old_code, sizeof old_code, "%6d", data_.codechange.old_code);
        value(old_code);
        code(type_, data_.codechange.new_code);
    }

    // Do-not-use and combinations have no word that would read back.
    void write_deprecation() {
        const int status = data_.deprecated.status;
        const char* word = pe_status_to_string(status);
        char digits[PE_DTOA_MAX];
        code(type_, data_.deprecated.code);
        // The word is converted back as a test, and the digits are used when it does not give the
        // same status.
        value(pe_string_to_status(word) == status ? word : pe_itoa(status, digits));
    }

    void write_synonym() {
        quoted(data_.synonym.synonym);
        quoted(data_.synonym.actual);
        // The reader looks at the first letter only, but the whole word is written.
        value(data_.synonym.flag ? "TRUE" : "FALSE");
        quoted(data_.synonym.naming_system);
    }

    int type_;
    const char* name_;
    // Refers to the caller's record, which must outlive the writer.
    const pe_db_data_t& data_;
    int options_;
    Pe_string text_;
    bool same_line_ = false; // for the next value
    // Once false it stays false, since it is only ever combined by and.
    bool readable_ = true;
};

} // namespace

std::optional<Pe_string> pe_db_objedit_write_entry(int type, int kind, const pe_db_record_t& record,
                                                   int options) {
    return Objedit_writer(type, record, options).write(kind);
}
