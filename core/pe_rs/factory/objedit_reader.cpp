/*
 * Turns the values of one line into a record. The kind and the type choose a function, which takes
 * the values strictly from left to right and stores each one as it is checked. A fault is reported
 * at once with the location and clears the result, while reading mostly goes on. The caller must
 * pass a cleared record, because a nonzero code in a slot means that the parameter has already
 * been given.
 */
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/factory/flat_file.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <cstring>

namespace {

// A code as a file gives it, with the types that it can be of.
struct Written_code {
    explicit Written_code(const char* text) : value(pe_factory_defstring_to_int(&types, text)) {}

    // A mask, filled in by the call that yields the value, since one number can be a code of
    // several types.
    int types;
    int value;
};

// Goes on after most faults, so that one line reports all of its own.
class Objedit_reader {
public:
    // The keyword is optional: for projected systems, a line that starts with PROJCS sets first_
    // to 1, and one that starts with 202001 sets it to 0. next_ is initialized from first_, so
    // first_ must be declared before it.
    Objedit_reader(int type, const pe_token_t& tokens, const char* location, pe_db_record_t& record,
                   pe_err_t* err)
        : type_(type), tokens_(tokens), location_(location), record_(record), data_(record.data),
          err_(err), first_((pe_name_to_type(pe_str_token_get(&tokens, 0, "")) & type) != 0),
          next_(first_) {}

    // Metadata and area information count their values themselves; for other definitions the count
    // is checked here, and a wrong one ends the reading, as the values could not be told apart.
    bool read(int kind) {
        if (kind == PE_DB_REC_SYNONYM)
            read_synonym();
        else if (kind != PE_DB_REC_OBJECT)
            read_code_pair(kind);
        else if (type_ == PE_TYPE_METADATA)
            read_metadata();
        else if (type_ == PE_TYPE_AREAINFO)
            read_areainfo();
        else if (check_count(has_definition_count()))
            read_definition();
        return accepted_;
    }

private:
    // The keyword is not counted.
    int count() const { return tokens_.count - first_; }
    // Falls below 0 after a take past the end, so loops must test for more than 0.
    int left() const { return tokens_.count - next_; }
    // Past the end it yields an empty text and still moves on, which lets values at the end be
    // left out.
    const char* take() { return last_ = pe_str_token_get(&tokens_, next_++, ""); }
    double take_number() { return pe_atod(take()); }
    template <std::size_t size>
    void take_text(char16_t (&field)[size]) {
        pe_str_utf8_to_uni(field, take(), size);
    }

    // About the value taken last.
    void fail(int message, int level = PE_ERR_ERROR) {
        // Refuses the entry at any level, a warning included.
        pe_err_arg(err_, level, PE_ERR_TYPE_OBJEDIT, message, location_, 's', last_);
        accepted_ = false;
    }
    void fail_with_number(int message, int number) {
        pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_OBJEDIT, message, location_, 'd', number);
        accepted_ = false;
    }
    // Returns the condition, so that the caller can choose whether to stop.
    bool check(bool condition, int message) {
        if (!condition)
            fail(message);
        return condition;
    }
    bool check_count(bool condition) {
        if (!condition)
            fail_with_number(103, tokens_.count - !first_);
        return condition;
    }

    // Returns the value even after a fault, so that the following values are still read from their
    // places.
    int take_code(int types, int message) {
        const Written_code code(take());
        check(code.types & types, message);
        return code.value;
    }

    // An unknown macro is not taken for 0.
    Written_code take_optional_code(int types, int message) {
        // The caller gets the types along with the value, as read_verttran needs them for a later
        // check.
        const Written_code code(take());
        check((code.types & types) || (code.value == 0 && pe_str_isnumeric(last_, 0)), message);
        return code;
    }

    int take_unit(int type, int message) {
        const Written_code code(take());
        // A code known only as the other kind of unit gets message 124; one that is no unit at all
        // gets the caller's message.
        check(code.types & type, code.types == (PE_TYPE_UNIT & ~type) ? 124 : message);
        return code.value;
    }

    // Here the list decides, not the types of the code: find must return null for a code that it
    // does not have.
    template <class Entry>
    int take_registered(const Entry* (*find)(int), int message) {
        const Written_code code(take());
        check(find(code.value), message);
        return code.value;
    }

    // The counts include the code and the name. A geographic system has 5: code, name, datum,
    // prime meridian and unit.
    bool has_definition_count() const {
        switch (type_) {
        case PE_TYPE_VDATUM:
            return count() == 2;
        case PE_TYPE_DATUM:
        case PE_TYPE_PRIMEM:
            return count() == 3;
        case PE_TYPE_GEOGCS:
            return count() == 5;
        // The parameters that follow are open in number, so only a minimum is set for this type
        // and the next three.
        case PE_TYPE_VERTCS:
            return count() >= 4;
        case PE_TYPE_PROJCS:
        case PE_TYPE_GEOGTRAN:
            return count() >= 5;
        case PE_TYPE_VERTTRAN:
            return count() >= 6;
        case PE_TYPE_ANGUNIT:
            return count() == 3 || count() == 6;
        // The short form is code, name and factor. The long one adds three texts and the code of a
        // related unit, which angular units do not have.
        case PE_TYPE_LINUNIT:
        case PE_TYPE_AREAUNIT:
            return count() == 3 || count() == 7;
        default:
            return count() == 4;
        }
    }

    void read_definition() {
        const Written_code code(take());
        data_.head.code = code.value;
        // For these types the message shows the number, for the others the text as written. It
        // must come before the name is taken, which would replace last_.
        if (!(code.types & type_) &&
            (type_ & (PE_TYPE_GEOGCS | PE_TYPE_DATUM | PE_TYPE_UNIT | PE_TYPE_AREAUNIT)))
            fail_with_number(101, code.value);
        else
            check(code.types & type_, 101);
        pe_strncpy(record_.name, take(), sizeof record_.name);

        switch (type_) {
        case PE_TYPE_GEOGCS:
            data_.geogcs.datum = take_code(PE_TYPE_DATUM, 206);
            data_.geogcs.primem = take_code(PE_TYPE_PRIMEM, 213);
            data_.geogcs.unit = take_unit(PE_TYPE_ANGUNIT, 211);
            break;
        case PE_TYPE_PROJCS:
            data_.projcs.geogcs = take_code(PE_TYPE_GEOGCS, 203);
            data_.projcs.projection = take_registered(pe_projlist_from_code, 217);
            data_.projcs.unit = take_unit_and_parameters();
            break;
        case PE_TYPE_VERTCS:
            return read_vertcs();
        case PE_TYPE_GEOXYZCS:
            data_.geoxyzcs.geogcs = take_code(PE_TYPE_GEOGCS, 203);
            data_.geoxyzcs.unit = take_unit(PE_TYPE_LINUNIT, 212);
            break;
        case PE_TYPE_HVCOORDSYS:
            data_.hvcoordsys.coordsys = take_optional_code(PE_TYPE_COORDSYS, 219).value;
            data_.hvcoordsys.vertcs = take_optional_code(PE_TYPE_VERTCS, 205).value;
            // Either part may be 0, but not both.
            check(data_.hvcoordsys.coordsys || data_.hvcoordsys.vertcs, 122);
            break;
        case PE_TYPE_DATUM:
            data_.datum.spheroid = take_code(PE_TYPE_SPHEROID, 214);
            break;
        case PE_TYPE_GEOGTRAN:
            data_.geogtran.geogcs1 = take_code(PE_TYPE_GEOGCS, 203);
            data_.geogtran.geogcs2 = take_code(PE_TYPE_GEOGCS, 203);
            data_.geogtran.method = take_registered(pe_methlist_from_code, 215);
            return take_parameter_pairs();
        case PE_TYPE_VERTTRAN:
            return read_verttran();
        case PE_TYPE_ANGUNIT:
        case PE_TYPE_LINUNIT:
        case PE_TYPE_AREAUNIT:
            return read_unit();
        case PE_TYPE_PRIMEM:
            data_.primem.longitude = take_number();
            // Both ends are allowed, so 180 and -180 pass.
            check(std::abs(data_.primem.longitude) <= 180, 114);
            break;
        case PE_TYPE_SPHEROID:
            return read_spheroid();
        }
    }

    void read_vertcs() {
        data_.vertcs.hvdatum = take_code(PE_TYPE_HVDATUM, 208);
        data_.vertcs.unit = take_unit_and_parameters();
        // A slot with code 0 was not given. The message names the entry, because
        // take_unit_and_parameters leaves the name in last_.
        if (!data_.vertcs.slots[PE_SLOT_VERTICAL_SHIFT].code)
            fail(120, PE_ERR_WARNING);
        if (!data_.vertcs.slots[PE_SLOT_DIRECTION].code)
            fail(119, PE_ERR_WARNING);
    }

    void read_verttran() {
        const Written_code coordsys = take_optional_code(PE_TYPE_COORDSYS, 219);
        data_.verttran.coordsys = coordsys.value;
        data_.verttran.vertcs1 = take_code(PE_TYPE_VERTCS, 220);
        data_.verttran.vertcs2 = take_code(PE_TYPE_VERTCS, 221);
        data_.verttran.method = take_registered(pe_vtmethlist_from_code, 222);
        take_parameter_pairs();
        // Null when the method is unknown, which has already been reported.
        const pe_vtm_vector_t* method = pe_vtmethlist_from_code(data_.verttran.method);
        // The last value taken belongs to a parameter, while the check below is about the whole
        // entry.
        last_ = record_.name;
        // Some methods need a coordinate system of a certain type. Message 115 is for one of the
        // wrong type, 123 for a code of 0.
        if (method && method->coordsys_type)
            check(coordsys.types & method->coordsys_type, coordsys.value ? 115 : 123);
    }

    void read_unit() {
        auto& unit = data_.unit;
        unit.factor = take_number();
        check(unit.factor > 0, 113);
        take_text(unit.display);
        take_text(unit.plural);
        take_text(unit.abbreviation);
        // True only in the long form with 7 values. A length unit refers to an area unit, and an
        // area unit to a length unit.
        if (left() > 0)
            unit.refcode = take_optional_code(
                               type_ == PE_TYPE_LINUNIT ? PE_TYPE_AREAUNIT : PE_TYPE_LINUNIT, 124)
                               .value;
    }

    void read_spheroid() {
        data_.spheroid.axis = take_number();
        check(data_.spheroid.axis > 0, 111);
        const double inverse = take_number();
        check(inverse == 0 || inverse >= 1, 112);
        // The file has the inverse flattening: 250 gives 0.004. A 0 stands for a sphere and stays
        // 0, which also avoids a division by zero.
        data_.spheroid.flattening = inverse > 1 ? 1 / inverse : inverse;
    }

    // They come in any order. Returns the unit.
    int take_unit_and_parameters() {
        int unit = 0;
        while (left() > 0) {
            const Written_code code(take());
            // The type tells a unit from a parameter. In "9001, PE_PAR_SCALE_FACTOR, 1.0" the
            // first is a linear unit and stands alone, while the second takes 1.0 as its value.
            if (code.types & PE_TYPE_LINUNIT) {
                // A second unit is reported and the first one stays.
                if (check(unit == 0, 130))
                    unit = code.value;
            } else if (check(!(code.types & PE_TYPE_ANGUNIT), 124)) {
                take_parameter_value(code.value, 107);
            }
        }
        // No value can be shown for a unit that is missing, so the message names the entry.
        last_ = record_.name;
        check(unit != 0, 121);
        return unit;
    }

    void take_parameter_pairs() {
        // Reports the number of whole pairs. 6 and 7 are the values before the pairs with the
        // keyword; without one the difference is lower by 1, but the division evens that out:
        // three values left over give 3 / 2 or 2 / 2, both 1.
        if (left() % 2 != 0)
            fail_with_number(109, (tokens_.count - (type_ == PE_TYPE_GEOGTRAN ? 6 : 7)) / 2);
        while (left() > 0)
            take_parameter_value(Written_code(take()).value, 128);
    }

    void take_parameter_value(int code, int duplicate_message) {
        // Does not use take, so that last_ still holds the parameter and the messages name it.
        const char* value = pe_str_token_get(&tokens_, next_++, "");
        const pe_parmlist_t* parameter = pe_parmlist_from_code(code);
        if (!check(*value, 116) || !check(parameter, type_ == PE_TYPE_VERTCS ? 110 : 218) ||
            !check(parameter->type_mask & type_, 110))
            return;
        // The dataset is a text with a field of its own; the other values are numbers in slots.
        char* dataset = code == PE_PAR_DATASET ? pe_db_data_dataset(type_, data_) : nullptr;
        // The parameter determines its slot, so two different parameters that share one also count
        // as duplicates.
        pe_db_slot_t& slot = pe_db_data_slots(type_, data_)[parameter->slot];
        if (!check(dataset ? !*dataset : slot.code == 0, duplicate_message))
            return;
        if (dataset)
            pe_strncpy(dataset, value, PE_NAME_MAX);
        else
            slot = {code, 0, pe_atod(value)};
    }

    // The code and the type of the object that an entry is about.
    bool take_subject(int allowed_types, int message) {
        // The code comes before its type, so it is kept and can be checked only after the type has
        // been read.
        const char* text = take();
        const Written_code code(text);
        data_.about = {code.value, pe_name_to_type(take())};
        const int type = data_.about.type;
        // With no allowed types, any known type will do; otherwise it must be a single type from
        // the mask, not a family.
        if (!check(type != 0 && (allowed_types == 0 ||
                                 (std::has_single_bit(unsigned(type)) && (type & allowed_types))),
                   message))
            return false;
        // Message 101 is about the code, but the type was taken last.
        last_ = text;
        return check(code.types & type, 101);
    }

    void read_metadata() {
        // The 11 are code, type, name, six values of the extent, accuracy and area.
        if (!check_count(count() == 11) || !take_subject(0, 104))
            return;
        pe_strncpy(record_.name, take(), sizeof record_.name);
        for (double& value : data_.metadata.extent)
            value = take_number();
        data_.metadata.accuracy = take_number();
        data_.metadata.area = pe_atoi(take());
    }

    void read_areainfo() {
        if (!check_count(count() == 4) || !take_subject(PE_TYPE_COORDSYS | PE_TYPE_VERTCS, 115))
            return;
        take_text(data_.areainfo.name);
        take_text(data_.areainfo.path);
    }

    void read_code_pair(int kind) {
        if (!check_count(count() == 2))
            return;
        // The common head holds the first code; the writer reads it as old_code or as the code of
        // the deprecation.
        data_.head.code = take_code(type_, 101);
        if (kind == PE_DB_REC_CODECHANGE) {
            data_.codechange.new_code = take_code(type_, 101);
        } else {
            // Takes what the writer puts out, a word or the digits of a status. Zero and negative
            // results are refused.
            data_.deprecated.status = pe_string_to_status(take());
            check(data_.deprecated.status > 0, 134);
        }
    }

    void read_synonym() {
        // The naming system may be left out and is then empty.
        if (!check_count(count() >= 3))
            return;
        const auto take_name = [this](auto& field) {
            // A name that is too long is refused, not just cut: a field of n bytes takes at most n
            // - 1.
            check(std::strlen(take()) < sizeof field, 133);
            pe_strncpy(field, last_, sizeof field);
        };
        take_name(data_.synonym.synonym);
        take_name(data_.synonym.actual);
        // Only the first letter counts, so "TRUE" and "t" are both true and anything else is
        // false.
        data_.synonym.flag = *take() == 't' || *last_ == 'T';
        take_name(data_.synonym.naming_system);
    }

    int type_;
    const pe_token_t& tokens_;
    const char* location_;
    pe_db_record_t& record_;
    pe_db_data_t& data_;
    pe_err_t* err_;
    int first_; // 1 behind a keyword
    int next_;
    // Points into the tokens or to the record's name, so both must outlive the reader.
    const char* last_ = "";
    bool accepted_ = true;
};

} // namespace

bool pe_db_objedit_read_entry(int type, int kind, const pe_token_t& tokens, const char* location,
                              pe_db_record_t& record, pe_err_t* err) {
    return Objedit_reader(type, tokens, location, record, err).read(kind);
}
