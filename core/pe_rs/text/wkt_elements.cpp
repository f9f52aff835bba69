// The element readers: one procedure, and a grammar for each type.

#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/synonyms.h"
#include "core/pe_rs/text/wkt_tokens.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace {

// An element that another one holds once, with the numbers of its messages.
struct Wkt_part {
    // Mask of element types that fit this place. It may hold more than one type, as
    // PE_TYPE_COORDSYS does; the type of the nested reader comes from this mask and the keyword
    // found.
    int types = 0;
    // Message number when the place is already filled.
    int duplicate = 0;
    // A required part that was never filled raises this number once the whole element has been
    // walked.
    int missing = 0; // 0 for an optional part
};

// One row of the table that drives the reader. The position of a part counts twice: it decides
// which of two equal types is filled first, and construct() hands the parts on by index.
// Reordering a row's parts therefore changes the object that is built.
struct Wkt_grammar {
    int type;
    // Counts all tokens up to the end of the element, those of nested elements included. The value
    // readers that take tokens without a check of their own rely on it.
    int min_tokens;         // after the keyword
    // Kept apart from the parts because these types are handled by cases of their own in
    // read_nested(). PE_TYPE_PARAMETER in this mask also tells that parameters_ is in use.
    int extras;             // which of AUTHORITY, DISPNAME, METADATA and PARAMETER it takes
    Wkt_part parts[4] = {}; // in the order of the constructor's arguments
};

constexpr int described = PE_TYPE_AUTHORITY | PE_TYPE_DISPNAME;
constexpr int located = described | PE_TYPE_METADATA;
constexpr int parameterised = located | PE_TYPE_PARAMETER;

// clang-format off
constexpr Wkt_grammar wkt_grammars[] = {
    {PE_TYPE_PARAMETER, 2, described},
    {PE_TYPE_ANGUNIT, 2, described},
    {PE_TYPE_LINUNIT, 2, described},
    {PE_TYPE_UNIT, 2, described},
    {PE_TYPE_AREAUNIT, 2, described},
    {PE_TYPE_SPHEROID, 3, described},
    {PE_TYPE_PRIMEM, 2, described},
    {PE_TYPE_AUTHORITY, 2, 0},
    {PE_TYPE_PROJECTION, 1, described},
    {PE_TYPE_DATUM, 1, described, {{PE_TYPE_SPHEROID, 415, 442}}},
    {PE_TYPE_GEOGCS, 1, located,
     {{PE_TYPE_DATUM, 405, 431}, {PE_TYPE_PRIMEM, 412, 440}, {PE_TYPE_ANGUNIT, 401, 427}}},
    {PE_TYPE_PROJCS, 1, parameterised,
     {{PE_TYPE_GEOGCS, 406, 433}, {PE_TYPE_PROJECTION, 414, 441}, {PE_TYPE_LINUNIT, 409, 438}}},
    {PE_TYPE_GEOXYZCS, 1, located, {{PE_TYPE_GEOGCS, 406, 433}, {PE_TYPE_LINUNIT, 409, 438}}},
    {PE_TYPE_VDATUM, 1, described},
    {PE_TYPE_VERTCS, 1, parameterised, {{PE_TYPE_HVDATUM, 408, 437}, {PE_TYPE_LINUNIT, 409, 438}}},
    {PE_TYPE_HVCOORDSYS, 1, located, {{PE_TYPE_COORDSYS, 404}, {PE_TYPE_VERTCS, 418}}},
    {PE_TYPE_METHOD, 1, described},
    {PE_TYPE_GEOGTRAN, 1, parameterised,
     {{PE_TYPE_GEOGCS, 406, 434}, {PE_TYPE_GEOGCS, 406, 435}, {PE_TYPE_METHOD, 410, 439}}},
    {PE_TYPE_VTMETHOD, 1, described},
    {PE_TYPE_VERTTRAN, 1, parameterised,
     {{PE_TYPE_COORDSYS, 404}, {PE_TYPE_VERTCS, 418, 443}, {PE_TYPE_VERTCS, 418, 444},
      {PE_TYPE_VTMETHOD, 417, 445}}},
    {PE_TYPE_HTMETHOD, 1, described},
    {PE_TYPE_ARRAY, 2, PE_TYPE_DISPNAME},
    {PE_TYPE_ADJHCS, 1, PE_TYPE_DISPNAME,
     {{PE_TYPE_COORDSYS, 404, 429}, {PE_TYPE_HTMETHOD, 407, 436}, {PE_TYPE_ARRAY, 402, 428},
      {PE_TYPE_UNIT, 416, 446}}},
    {PE_TYPE_DISPNAME, 1, 0},
    {PE_TYPE_METADATA, 9, PE_TYPE_AUTHORITY},
};
// clang-format on

// Reads one element. Owns what it has read until the new object takes it.
class Wkt_element_reader {
public:
    // Keeps references to the grammar and the token list and bare pointers to the rest, so all of
    // them must outlive the reader. One reader serves one element, as its fields are not reset
    // between calls.
    Wkt_element_reader(const Wkt_grammar& grammar, const pe_objtokens_t& list,
                       const char* naming_system, pe_err_t* err)
        : grammar_(grammar), type_(grammar.type), list_(list), naming_system_(naming_system),
          err_(err) {}
    // Frees parameters that no object took over. build() clears the slots after a successful
    // construction, so this finds something only when the reading failed. The other holders free
    // themselves.
    ~Wkt_element_reader() {
        for (int slot = 0; type_has_parameters() && slot < PE_PARM_MAX; ++slot)
            pe_object_del(parameters_[slot]);
    }

    // Returns a new object that the caller owns, or null. `end`, if given, gets the index after
    // the element, also when its contents turn out to be faulty, but not when `start` is outside
    // the list.
    pe_object_t* read(int start, int* end);

private:
    bool type_has_parameters() const { return grammar_.extras & PE_TYPE_PARAMETER; }
    const char* text(int index) const { return list_.tokens[index].text; }
    // True for a token directly inside this element. The bound comes first because the index may
    // lie one past the last token of the list.
    bool is_child(int index) const {
        return index < end_ && list_.tokens[index].level == level_ + 1;
    }
    // Index after the last token of the element that starts at `index`. For UNIT["Degree",0.0174]
    // at index 0 the levels are 0, 1, 1, so the result is 3. A plain value is an element of one
    // token.
    int end_of(int index) const;

    bool read_head(int start);
    bool read_values();
    bool read_real(double& value, int missing);
    bool read_array_values();
    void read_metadata_values();
    void read_rest();
    void read_nested(int type, int index);
    void read_to_wgs84(int index);
    bool names_by_number(int index) const;
    bool read_once(pe_object_ptr& holder, int type, int index, int duplicate);
    void read_parameter(int index);
    void check_required_parts();

    const char* own_name(char* buffer, char* orig_name) const;
    pe_object_t* construct(const char* name);
    pe_object_t* construct_authority() const;
    pe_object_t* build();

    // These mark the element as failed and return false.
    bool fail(int number) { return fail(number, 's', name_); }
    // The value must match `kind`: 's' goes with a text, 'd' with a number.
    bool fail(int number, char kind, pe_err_value_t value) {
        pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, number, function(), kind, value);
        return fail_silently();
    }
    // For faults found before name_ is set, when there is no name to put in the message.
    bool fail_unnamed(int number) {
        pe_err_set(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, number, function());
        return fail_silently();
    }
    bool fail_range(int number, double value) {
        pe_err_fmt(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, number, function(), "%s: %f", name_,
                   value);
        return fail_silently();
    }
    bool fail_silently() {
        failed_ = true;
        return false;
    }
    // Leaves failed_ alone, so the object is still built.
    void warn(int number) {
        pe_err_arg(err_, PE_ERR_WARNING, PE_ERR_TYPE_STRING, number, function(), 's', name_);
    }
    // The text lives in a member buffer and is rewritten by each call; it names the type being
    // read, such as "pe_%s_from_tokens" with the type's name filled in.
    const char* function() {
        pe_snprintf(function_, sizeof function_, "pe_%s_from_tokens", pe_type_to_name(type_));
        return function_;
    }

    // Every nested reader clears the error record, so with one the first fault must be the last.
    bool must_stop() const { return failed_ && err_; }

    const Wkt_grammar& grammar_;
    const int type_;
    const pe_objtokens_t& list_;
    const char* naming_system_;
    pe_err_t* err_;

    int level_ = 0; // of the keyword
    // Index of the first token not yet consumed.
    int next_ = 0;
    int end_ = 0;
    bool failed_ = false;
    char function_[32];

    // Points into the token list, not to a copy. It is the name as written, before any synonym is
    // replaced.
    const char* name_ = "";
    // Not initialised; construct() may use only the places that read_values() fills for the type.
    double values_[PE_ARRAY_MAX];
    int integer_ = 0; // an authority's code, an array's length or an area code
    // Stays empty unless a datum has a usable TOWGS84, which keeps "none given" apart from all
    // zeros.
    std::optional<pe_to_wgs84_t> to_wgs84_;
    // Plain texts after a unit's factor, in their order; a place without a text stays null.
    const char* unit_texts_[3] = {};
    int unit_text_count_ = 0;
    // parts_ runs parallel to grammar_.parts, index by index.
    pe_object_ptr parts_[4], authority_, dispname_, metadata_;
    // Indexed by the slot of the parameter list, not by the order in the text. Owned as bare
    // pointers because the constructors take the array as it is.
    pe_object_t* parameters_[PE_PARM_MAX] = {};
};

int Wkt_element_reader::end_of(int index) const {
    const int level = list_.tokens[index].level;
    do
        ++index;
    while (index < list_.count && list_.tokens[index].level > level);
    return index;
}

pe_object_t* Wkt_element_reader::read(int start, int* end) {
    // Comes first, so every nested reading wipes the record as well. That is why the outer reader
    // stops at the first fault when it has a record.
    pe_err_clear(err_);
    if (start < 0 || start >= list_.count) {
        fail(462, 'd', start);
        return nullptr;
    }
    level_ = list_.tokens[start].level;
    end_ = end_of(start);
    // Set before anything is checked, so a caller can step over an element that could not be read.
    if (end)
        *end = end_;

    if (!read_head(start) || !read_values())
        return nullptr;
    read_rest();
    // Looking for missing parts after a fault would put a second message over the one that
    // explains it.
    if (!must_stop())
        check_required_parts();
    return failed_ ? nullptr : build();
}

bool Wkt_element_reader::read_head(int start) {
    // Must precede the other checks, because text(start + 1) needs a token to exist.
    if (end_ - start - 1 < grammar_.min_tokens)
        return fail_unnamed(459);

    const int keyword = pe_wkt_keyword_type(text(start));
    // The plain UNIT keyword is accepted wherever a kind of unit is wanted, as in a GEOGCS that
    // writes UNIT["Degree",...] for its angular unit. Any other keyword must match exactly.
    if (keyword != type_ && !(keyword == PE_TYPE_UNIT && (type_ & PE_TYPE_UNIT)))
        return fail(466, 's',
                    type_ == PE_TYPE_ANGUNIT   ? "angunit/unit"
                    : type_ == PE_TYPE_LINUNIT ? "linunit/unit"
                                               : pe_type_to_name(type_));
    if (!is_child(start + 1))
        return fail_unnamed(465);
    name_ = text(start + 1);
    next_ = start + 2;
    return true;
}

bool Wkt_element_reader::read_real(double& value, int missing) {
    // `missing` is the message number for a value that is not there. Without this test the next
    // token could belong to the element that follows.
    if (!is_child(next_))
        return fail(missing);
    value = pe_atod(text(next_++));
    return true;
}

// The values that follow the name. False ends the reading.
bool Wkt_element_reader::read_values() {
    double& first = values_[0];
    switch (type_) {
    case PE_TYPE_ANGUNIT:
    case PE_TYPE_LINUNIT:
    case PE_TYPE_UNIT:
    case PE_TYPE_AREAUNIT:
        // The factor must be above zero; 0 or -1 ends with message 422.
        return read_real(first, 455) && (!(first <= 0) || fail_range(422, first));
    case PE_TYPE_PRIMEM:
        // Both ends are allowed: 180 and -180 pass, 180.5 does not.
        return read_real(first, 449) && (!(std::abs(first) > 180) || fail_range(419, first));
    case PE_TYPE_PARAMETER:
        return read_real(first, 450);
    case PE_TYPE_SPHEROID:
        if (!read_real(first, 451))
            return false;
        if (first <= 0)
            return fail_range(420, first);
        if (!read_real(values_[1], 452))
            return false;
        // The second value is the inverse flattening, and 0 stands for a sphere. Anything else
        // below 1, such as 0.5 or a negative number, marks the element as failed; read() then
        // returns null although this function returns true.
        if (values_[1] != 0 && values_[1] < 1)
            fail_range(421, values_[1]);
        return true;
    case PE_TYPE_AUTHORITY:
        // Needs no check, since the grammar demands two tokens after the keyword: the name and
        // this one.
        integer_ = pe_atoi(text(next_++));
        return true;
    case PE_TYPE_METADATA:
        read_metadata_values();
        return true;
    case PE_TYPE_ARRAY:
        return read_array_values();
    default:
        return true;
    }
}

void Wkt_element_reader::read_metadata_values() {
    // The minimum of nine tokens leaves eight after the name, so these six exist.
    for (int i = 0; i < 6; ++i)
        values_[i] = pe_atod(text(next_++));
    // Stands when no seventh value follows directly; integer_ likewise stays 0 without an eighth.
    values_[6] = 999;
    if (is_child(next_)) {
        values_[6] = pe_atod(text(next_++));
        if (is_child(next_))
            integer_ = pe_atoi(text(next_++));
    }
}

bool Wkt_element_reader::read_array_values() {
    if (!is_child(next_))
        return fail(448);
    // The declared length, which is compared below with the number of values really present.
    integer_ = pe_atoi(text(next_++));

    // The values run to the end or to a DISPNAME. In ARRAY["a",3,1,2,3] next_ is 3 and values_end
    // 6, so three values match the length 3.
    int values_end = next_;
    while (values_end < end_ && pe_wkt_keyword_type(text(values_end)) != PE_TYPE_DISPNAME)
        ++values_end;
    // The first test keeps the copy within values_. The second also turns down a negative length.
    // The last demands that a DISPNAME closes the element, with nothing after it.
    if (integer_ > PE_ARRAY_MAX || integer_ != values_end - next_ ||
        (values_end < end_ && end_of(values_end) != end_)) {
        pe_err_fmt(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 425, function(), "%s: %d", name_,
                   integer_);
        // failed_ need not be set, because read() returns null as soon as this is false.
        return false;
    }
    for (int i = 0; i < integer_; ++i)
        values_[i] = pe_atod(text(next_++));
    return true;
}

void Wkt_element_reader::read_rest() {
    while (next_ < end_ && !must_stop()) {
        const int index = next_;
        // Moves past the whole nested element before it is read, so the loop advances even when
        // the element is skipped or faulty.
        next_ = end_of(index);
        const int keyword = pe_wkt_keyword_type(text(index));
        const bool is_unit = type_ & (PE_TYPE_UNIT | PE_TYPE_AREAUNIT);
        // In a unit, a token with nothing nested in it is a text, unless it is the keyword
        // AUTHORITY or DISPNAME. The index is capped at 2, so from the fourth text on each one
        // replaces the third.
        if (is_unit && next_ == index + 1 && !(keyword & described))
            unit_texts_[std::min(unit_text_count_++, 2)] = text(index);
        else
            read_nested(keyword, index);
    }
}

// Skips an element that the grammar does not know.
void Wkt_element_reader::read_nested(int type, int index) {
    // A type that the grammar does not list among its extras is masked out here, matches no case
    // and goes on to the parts.
    switch (type & grammar_.extras) {
    case PE_TYPE_PARAMETER:
        return read_parameter(index);
    case PE_TYPE_AUTHORITY:
        // An authority whose code is a word is passed over without a fault, and leaves the place
        // free for a later one.
        if (names_by_number(index))
            failed_ |= !read_once(authority_, type, index, 403);
        return;
    case PE_TYPE_DISPNAME:
        // Unlike metadata and the parts, an authority or display name that cannot be read fails
        // the element even without an error record.
        failed_ |= !read_once(dispname_, type, index, 470);
        return;
    case PE_TYPE_METADATA:
        read_once(metadata_, type, index, 472);
        return;
    }

    if (type_ == PE_TYPE_DATUM && pe_strcmp_ci(text(index), "TOWGS84") == 0)
        return read_to_wgs84(index);

    // The first free place that takes the type, else the last one, which is then a duplicate.
    int place = -1;
    // Goes on while the place found is taken. In a GEOGTRAN the first GEOGCS goes to place 0 and
    // the second to place 1; a third passes both, ends with place 1 and gets its duplicate number,
    // 406.
    for (int i = 0; i < 4 && (place < 0 || parts_[place]); ++i) {
        if (grammar_.parts[i].types & type)
            place = i;
    }
    if (place >= 0) {
        const Wkt_part& part = grammar_.parts[place];
        // The two masks together give the exact type to read: a plain UNIT in a PROJCS becomes a
        // linear unit, and a GEOGCS where any coordinate system fits is read as a GEOGCS.
        read_once(parts_[place], part.types & type, index, part.duplicate);
    }
}

// Three or seven numbers, any others tell nothing.
void Wkt_element_reader::read_to_wgs84(int index) {
    // The tokens after the keyword, which carries no name.
    const int count = end_of(index) - index - 1;
    if (count != 3 && count != 7)
        return;
    // Starts from fresh values, so with three numbers the other four do not depend on an earlier
    // TOWGS84.
    to_wgs84_.emplace();
    for (int i = 0; i < count; ++i)
        (*to_wgs84_)[i] = pe_atod(text(index + 1 + i));
}

// Some authorities have words for codes, such as "CRS84", which no object here can keep.
bool Wkt_element_reader::names_by_number(int index) const {
    // An element with fewer than two tokens after its keyword counts as numbered, so that it
    // reaches the reader and gets its message there. With "EPSG","4326" the code is above 0 and is
    // kept; "CRS84" does not start with a digit and is passed over.
    return end_of(index) < index + 3 || pe_atoi(text(index + 2)) > 0;
}

// Without an error record, a part that cannot be read merely counts as absent.
bool Wkt_element_reader::read_once(pe_object_ptr& holder, int type, int index, int duplicate) {
    // Tested before the nested reading, which would clear the record and waste an object.
    if (holder)
        return fail(duplicate);
    // Recursion for the nested element. Its end is not asked for, as read_rest() has already moved
    // next_ past it.
    holder.reset(pe_object_from_tokens(type, &list_, naming_system_, index, nullptr, err_));
    failed_ |= !holder && err_;
    return holder != nullptr;
}

void Wkt_element_reader::read_parameter(int index) {
    pe_object_ptr parameter(pe_parameter_from_tokens(&list_, naming_system_, index, nullptr, err_));
    if (!parameter) {
        // A parameter that cannot be read fails the element with or without an error record.
        failed_ = true;
        return;
    }
    // A positive code decides which parameter is meant; the name is looked up only without one.
    const pe_parmlist_t* entry = parameter->code > 0 ? pe_parmlist_from_code(parameter->code)
                                                     : pe_parmlist_from_name(parameter->name);
    // The order matters, as the later tests use the entry: unknown parameter, one that does not
    // belong to this type, then a slot already taken. Two spellings of one parameter share a slot
    // and so count as duplicates.
    const int fault = !entry                        ? 423
                      : !(entry->type_mask & type_) ? 424
                      : parameters_[entry->slot]    ? 411
                                                    : 0;
    if (fault) {
        pe_err_fmt(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, fault, function(), "%s: %s", name_,
                   parameter->name);
        failed_ = true;
    } else {
        // Only here does the slot take ownership; on a fault the local holder frees the parameter.
        parameters_[entry->slot] = parameter.release();
    }
}

void Wkt_element_reader::check_required_parts() {
    for (int i = 0; i < 4; ++i) {
        if (grammar_.parts[i].missing && !parts_[i])
            fail(grammar_.parts[i].missing);
    }
    // Both parts are optional in the table, but one of them must be there.
    if (type_ == PE_TYPE_HVCOORDSYS && !parts_[0] && !parts_[1])
        fail(430);
    // A vertical system without these two parameters is still built, with a warning for each one
    // absent.
    if (type_ == PE_TYPE_VERTCS && !parameters_[PE_SLOT_VERTICAL_SHIFT])
        warn(447);
    if (type_ == PE_TYPE_VERTCS && !parameters_[PE_SLOT_DIRECTION])
        warn(432);
}

// The engine's name for the one that was read. `orig_name` gets the synonym, if it was one.
const char* Wkt_element_reader::own_name(char* buffer, char* orig_name) const {
    *orig_name = '\0';
    // These types keep the name as written and never have an original name.
    if (type_ & (described | PE_TYPE_METADATA | PE_TYPE_ARRAY | PE_TYPE_ADJHCS))
        return name_;
    if (type_ != PE_TYPE_UNIT)
        return pe_synonym_lookup_by_syn(type_, name_, naming_system_, buffer, orig_name);

    // A plain UNIT does not say which kind it is, so the angular synonyms are tried first and the
    // linear ones only if none matched. A filled orig_name is the sign of a match.
    const char* angular =
        pe_synonym_lookup_by_syn(PE_TYPE_ANGUNIT, name_, naming_system_, buffer, orig_name);
    if (*orig_name)
        return angular;
    // The second lookup writes to the other half of the buffer, because its input, the result of
    // the first, may lie in the first half.
    return pe_synonym_lookup_by_syn(PE_TYPE_LINUNIT, angular, naming_system_, buffer + PE_NAME_MAX,
                                    orig_name);
}

// The name is "authority" or "authority:version".
pe_object_t* Wkt_element_reader::construct_authority() const {
    const char* colon = std::strchr(name_, ':');
    if (!colon)
        return pe_authority_new_errext(name_, integer_, nullptr, err_);
    char name[PE_MESSAGE_MAX];
    // For "EPSG:10" the colon is at 4, so the size is 5: four letters and the terminator. The
    // minimum keeps a long name within the local array. The version is whatever follows the first
    // colon.
    pe_strncpy(name, name_, std::min(int(colon - name_) + 1, PE_MESSAGE_MAX));
    return pe_authority_new_errext(name, integer_, colon + 1, err_);
}

pe_object_t* Wkt_element_reader::construct(const char* name) {
    // Only borrowed here: if a constructor returns null, the reader still owns the parts and frees
    // them. A pointer is null when an optional part was not given.
    pe_object_t *a = parts_[0].get(), *b = parts_[1].get(), *c = parts_[2].get(),
                *d = parts_[3].get();
    switch (type_) {
    case PE_TYPE_ANGUNIT:
    case PE_TYPE_LINUNIT:
    case PE_TYPE_UNIT:
    case PE_TYPE_AREAUNIT: {
        // Checked against the name as written, while the object gets the engine's name.
        const double factor = type_ == PE_TYPE_ANGUNIT   ? pe_angunit_validate(name_, values_[0])
                              : type_ == PE_TYPE_LINUNIT ? pe_linunit_validate(name_, values_[0])
                                                         : values_[0];
        return pe_unit_new_of_type(type_, name, unit_texts_[0], unit_texts_[1], unit_texts_[2],
                                   factor, err_);
    }
    case PE_TYPE_SPHEROID: {
        // Some writers give a sphere the inverse flattening 1e12.
        double flattening = values_[1] == 0 || values_[1] == 1e12 ? 0 : 1 / values_[1];
        // Takes both numbers by pointer, so it can change them before the object is made; the
        // flattening is already inverted here, 1/298.25 giving about 0.00335.
        pe_spheroid_validate(name, &values_[0], &flattening);
        return pe_spheroid_new_errext(name, values_[0], flattening, err_);
    }
    case PE_TYPE_METADATA: {
        // The first five values go in as read; the sixth is an angular unit's factor and is passed
        // through the same check as that of an ANGUNIT, without a name.
        const pe_gcs_extent_t extent = {values_[0], values_[1],
                                        values_[2], values_[3],
                                        values_[4], pe_angunit_validate(nullptr, values_[5])};
        return pe_metadata_new_errext(name, &extent, values_[6], integer_, err_);
    }
    case PE_TYPE_PRIMEM:
        return pe_primem_new_errext(name, values_[0], err_);
    case PE_TYPE_PARAMETER:
        return pe_parameter_new_errext(name, values_[0], err_);
    case PE_TYPE_ARRAY:
        return pe_array_new_errext(name, integer_, values_, err_);
    case PE_TYPE_AUTHORITY:
        return construct_authority();
    case PE_TYPE_DISPNAME:
        return pe_dispname_new_errext(name, err_);
    case PE_TYPE_PROJECTION:
        return pe_projlist_projection_from_name(name, err_);
    case PE_TYPE_METHOD:
        return pe_methlist_method_from_name(name, err_);
    case PE_TYPE_HTMETHOD:
        return pe_htmethlist_htmethod_from_name(name, err_);
    case PE_TYPE_VTMETHOD:
        return pe_vtmethlist_vtmethod_from_name(name, err_);
    case PE_TYPE_DATUM:
        return pe_datum_new_errext(name, a, err_);
    case PE_TYPE_VDATUM:
        return pe_vdatum_new_errext(name, err_);
    case PE_TYPE_GEOGCS:
        return pe_geogcs_new_errext(name, a, b, c, err_);
    case PE_TYPE_PROJCS:
        return pe_projcs_new_errext(name, a, b, parameters_, c, err_);
    case PE_TYPE_GEOXYZCS:
        return pe_geoxyzcs_new_errext(name, a, b, err_);
    case PE_TYPE_VERTCS:
        return pe_vertcs_new_errext(name, a, parameters_, b, err_);
    case PE_TYPE_HVCOORDSYS:
        return pe_hvcoordsys_new_extended_errext(name, a, b, err_);
    case PE_TYPE_GEOGTRAN:
        return pe_geogtran_new_errext(name, a, b, c, parameters_, err_);
    case PE_TYPE_VERTTRAN:
        return pe_verttran_new_errext(name, a, b, c, d, parameters_, err_);
    case PE_TYPE_ADJHCS:
        return pe_adjhcs_new_errext(name, a, b, c, d, err_);
    }
    // Every type in wkt_grammars has a case above. A new row there needs a case here too, or its
    // elements give null without a message.
    return nullptr;
}

pe_object_t* Wkt_element_reader::build() {
    // Two names long, for the two lookups that own_name() may need. The chosen name can lie in
    // this buffer, so it must last until construct() returns.
    char buffer[2 * PE_NAME_MAX], orig_name[PE_NAME_MAX];
    pe_object_t* object = construct(own_name(buffer, orig_name));
    if (!object)
        return nullptr;

    // The object owns these now.
    for (pe_object_ptr& part : parts_)
        static_cast<void>(part.release());
    // Without this the destructor would delete parameters that now belong to the object.
    std::ranges::fill(parameters_, nullptr);

    // Empty when the name was not a synonym.
    pe_object_orig_name_set(object, orig_name);
    // Filled only by read_to_wgs84(), which runs only for a datum, so the object is one here.
    if (to_wgs84_)
        pe_datum_to_wgs84_set(object, *to_wgs84_);
    object->status = PE_STATUS_STRING;
    // Attached only after construction, since the constructors do not take them; each may be null.
    object->authority.reset(authority_.release());
    object->dispname.reset(dispname_.release());
    object->metadata.reset(metadata_.release());
    return object;
}

} // namespace

pe_object_t* pe_object_from_tokens(int type, const pe_objtokens_t* list, const char* auth,
                                   int start, int* end, pe_err_t* err) {
    // Looks for the exact type, not for a shared bit. A mask without a row of its own ends in
    // message 426, which shows the type in hexadecimal.
    const Wkt_grammar* grammar = std::ranges::find(wkt_grammars, type, &Wkt_grammar::type);
    // `list` must not be null, as it is dereferenced here. The reader is a temporary, gone when
    // this returns; the object has been released to the caller by then.
    if (grammar != std::end(wkt_grammars))
        return Wkt_element_reader(*grammar, *list, auth, err).read(start, end);
    pe_err_clear(err);
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 426, __func__, 'x', type);
    return nullptr;
}
