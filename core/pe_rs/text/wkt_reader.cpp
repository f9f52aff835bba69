// From a whole text to the element reader that it needs.

#include "core/common/ascii.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/text/wkt2.h"
#include "core/pe_rs/text/wkt_tokens.h"
#include "core/pe_rs/text/xml.h"

#include <algorithm>
#include <cstring>
#include <numbers>

namespace {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

// The name that a type's entry point reports under: "pe_", the type, `suffix`.
class Wkt_entry_name {
public:
    Wkt_entry_name(int type, const char* suffix) {
        pe_snprintf(text_, sizeof text_, "pe_%s_%s", type ? pe_type_to_name(type) : "object",
                    suffix);
    }
    const char* c_str() const { return text_; }

private:
    char text_[64];
};

// What other writers call the element, or null.
const char* second_keyword(int type) {
    // Linear and angular units share one answer, so "unit" alone cannot tell which of the two a
    // text means.
    switch (type) {
    case PE_TYPE_ANGUNIT:
    case PE_TYPE_LINUNIT:
        return "unit";
    case PE_TYPE_SPHEROID:
        return "ELLIPSOID";
    case PE_TYPE_VDATUM:
        return "VERT_DATUM";
    case PE_TYPE_HVCOORDSYS:
        return "COMPD_CS";
    default:
        return nullptr;
    }
}

// Looks at the whole text, nested elements included, so a true answer for GEOGCS may come from the
// inside of a PROJCS. Callers that have to choose ask for the enclosing type first.
bool mentions(const char* text, int type) {
    const char* second = second_keyword(type);
    return pe_wkt_find_keyword(text, pe_type_to_name(type)) ||
           (second && pe_wkt_find_keyword(text, second));
}

bool starts_with_keyword(const char* text, int type) {
    // A leading "UNIT" must not match the linear or angular type, which share bits with
    // PE_TYPE_UNIT. Dropping the second keyword leaves it to the PE_TYPE_UNIT entry in
    // leading_type.
    const char* second = type & PE_TYPE_UNIT ? nullptr : second_keyword(type);
    return pe_strncmp_ci2(text, pe_type_to_name(type)) == 0 ||
           (second && pe_strncmp_ci2(text, second) == 0);
}

bool is_named(const pe_object_t* object, const char* name) {
    return object && pe_strcmp_ci(object->name, name) == 0;
}

constexpr double radians_per_degree = std::numbers::pi / 180;
constexpr double radians_per_grad = std::numbers::pi / 200;

// Stored texts hold some definitions under a name that has since gone to another one.
void correct_datum(pe_object_t* datum) {
    // The name alone does not decide: with another spheroid, axis or flattening the datum keeps
    // the name that it has.
    const pe_object_t* spheroid = pe_datum_spheroid(datum);
    if (is_named(datum, "D_Hong_Kong_1963") && is_named(spheroid, "International_1924") &&
        pe_near_equal(pe_spheroid_axis(spheroid), 6378388) &&
        pe_near_equal(pe_spheroid_flattening(spheroid), 1.0 / 297))
        pe_strcpy(datum->name, "D_Hong_Kong_1963_67");
}

void correct_geogcs(pe_object_t* geogcs) {
    struct Renaming {
        const char* name;
        const char* datum;
        // Tells apart systems that share a name and a datum: GCS_Carthage in grads matches its
        // row, while in degrees it keeps its name.
        double radians_per_unit;
        const char* new_name;
    };
    static constexpr Renaming renamings[] = {
        {"GCS_Hong_Kong_1963", "D_Hong_Kong_1963_67", radians_per_degree, "GCS_Hong_Kong_1963_67"},
        {"GCS_Carthage", "D_Carthage", radians_per_grad, "GCS_Carthage_Grad"},
        {"GCS_Voirol_1875", "D_Voirol_1875", radians_per_grad, "GCS_Voirol_1875_Grad"},
        {"GCS_Voirol_1879", "D_Voirol_1879", radians_per_grad, "GCS_Voirol_1879_Grad"},
    };
    // No new name equals the `name` of a row, so going on after a match cannot rename twice.
    for (const Renaming& row : renamings) {
        if (is_named(geogcs, row.name) && is_named(pe_geogcs_datum(geogcs), row.datum) &&
            pe_near_equal(pe_primem_longitude(pe_geogcs_primem(geogcs)), 0) &&
            pe_near_equal(pe_angunit_factor(pe_geogcs_unit(geogcs)), row.radians_per_unit))
            pe_strcpy(geogcs->name, row.new_name);
    }
}

// The British grid used to be written with its scale factor one digit short.
void correct_projcs(pe_object_t* projcs) {
    if (!is_named(projcs, "British_National_Grid"))
        return;
    const pe_object_t* geogcs = pe_projcs_geogcs(projcs);
    pe_object_t* const* parameters = pe_projcs_parameters_ptr(projcs);
    const auto holds = [parameters](int slot, double value) {
        return parameters[slot] && pe_near_equal(pe_parameter_value(parameters[slot]), value);
    };
    // A grid that only borrows the name must keep its own numbers, so the whole definition has to
    // agree before 0.999601272 is replaced by 0.9996012717, a change of 3e-10. The unit factor is
    // part of it because the false easting and northing count in that unit.
    if (holds(PE_SLOT_SCALE_FACTOR, 0.999601272) && holds(PE_SLOT_CENTRAL_MERIDIAN, -2) &&
        holds(PE_SLOT_LATITUDE_OF_ORIGIN, 49) && holds(PE_SLOT_FALSE_EASTING, 400000) &&
        holds(PE_SLOT_FALSE_NORTHING, -100000) && is_named(geogcs, "GCS_OSGB_1936") &&
        pe_near_equal(pe_angunit_factor(pe_geogcs_unit(geogcs)), radians_per_degree) &&
        is_named(pe_projcs_projection(projcs), "Transverse_Mercator") &&
        pe_near_equal(pe_linunit_factor(pe_projcs_unit(projcs)), 1))
        pe_parameter_value_set(parameters[PE_SLOT_SCALE_FACTOR], 0.9996012717);
}

// `type` is the one that was asked for.
pe_object_t* corrected(int type, pe_object_t* object) {
    // Corrects the object itself by the rule for its type and hands the same pointer back, with
    // its ownership. A type without a rule passes through.
    if (type == PE_TYPE_DATUM)
        correct_datum(object);
    else if (type == PE_TYPE_GEOGCS)
        correct_geogcs(object);
    else if (type == PE_TYPE_PROJCS)
        correct_projcs(object);
    return object;
}

pe_object_t* read_wkt_element(int type, const char* text, const char* auth, pe_err_t* err) {
    pe_objtokens_t list;
    int result = pe_objstring_to_tokens(&list, text, pe_type_to_name(type));
    // Number 466 means that the keyword was not found, the one failure that another spelling can
    // mend: a linear unit written UNIT["Metre",1] is found on the second run. That run resets the
    // list, which also drops the first message.
    if (result != 0 && list.message_number == 466 && second_keyword(type))
        result = pe_objstring_to_tokens(&list, text, second_keyword(type));
    // A message does not always end the reading. With result 0 it is a warning, such as 464 for
    // missing closing brackets, and the object is still built.
    if (list.message_level)
        pe_err_str(err, list.message_level, PE_ERR_TYPE_STRING, list.message_number,
                   Wkt_entry_name(type, "from_wkt_errext").c_str(), list.message_text);
    if (result != 0)
        return nullptr;
    return corrected(type, pe_object_from_tokens(type, &list, auth, 0, nullptr, err));
}

// A horizontal and a vertical system side by side, as an unnamed combined system is written.
pe_object_t* read_bare_pair(const char* text, pe_err_t* err) {
    // As inside an element, only a caller without an error record settles for one readable part.
    const auto read = [text, err](int type, pe_object_ptr& part) {
        if (!mentions(text, type))
            return true;
        // pe_wkt_read clears `err` first, so with a record a failed first part has to end the work
        // here, before a second read wipes its message.
        part.reset(pe_wkt_read(type, text, nullptr, err));
        return part || !err;
    };
    pe_object_ptr horizontal, vertical;
    // The GEOGCS inside a PROJCS is found as well, so PROJCS is asked for first; otherwise only
    // the inner system would be read.
    if (!read(mentions(text, PE_TYPE_PROJCS) ? PE_TYPE_PROJCS : PE_TYPE_GEOGCS, horizontal) ||
        !read(PE_TYPE_VERTCS, vertical))
        return nullptr;
    if (!horizontal && !vertical) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 430, "pe_hvcoordsys_from_wkt_errext");
        return nullptr;
    }

    // The smart pointers still own the parts during this call and let go only after success, so a
    // failed allocation frees both parts on return.
    pe_object_t* pair = pe_hvcoordsys_new(horizontal.get(), vertical.get());
    if (!pair) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_MEMORY, PE_ERR_NO_MEMORY,
                   "pe_hvcoordsys_from_wkt_errext");
        return nullptr;
    }
    static_cast<void>(horizontal.release());
    static_cast<void>(vertical.release());
    pair->status = PE_STATUS_STRING;
    return pair;
}

// The type of a text that starts with a letter, or 0.
int leading_type(const char* text) {
    // These may hold a horizontal and a vertical system without being a bare pair.
    for (const int type : {PE_TYPE_ADJHCS, PE_TYPE_VERTTRAN, PE_TYPE_HVCOORDSYS}) {
        if (starts_with_keyword(text, type))
            return type;
    }
    // Has to come before the list below, which would take PROJCS[...],VERTCS[...] for a PROJCS by
    // its first word and lose the vertical part. pe_wkt_read then finds no keyword of a combined
    // system and calls read_bare_pair.
    if (mentions(text, PE_TYPE_VERTCS) &&
        (mentions(text, PE_TYPE_PROJCS) || mentions(text, PE_TYPE_GEOGCS)))
        return PE_TYPE_HVCOORDSYS;
    for (const int type :
         {PE_TYPE_GEOGTRAN,  PE_TYPE_PROJCS,    PE_TYPE_GEOGCS,   PE_TYPE_VERTCS,
          PE_TYPE_GEOXYZCS,  PE_TYPE_DATUM,     PE_TYPE_VDATUM,   PE_TYPE_LINUNIT,
          PE_TYPE_ANGUNIT,   PE_TYPE_AREAUNIT,  PE_TYPE_UNIT,     PE_TYPE_PRIMEM,
          PE_TYPE_SPHEROID,  PE_TYPE_METHOD,    PE_TYPE_HTMETHOD, PE_TYPE_PROJECTION,
          PE_TYPE_PARAMETER, PE_TYPE_AUTHORITY, PE_TYPE_DISPNAME, PE_TYPE_METADATA,
          PE_TYPE_ARRAY,     PE_TYPE_VTMETHOD}) {
        if (starts_with_keyword(text, type))
            return type;
    }
    return 0;
}

pe_object_t* read_any_wkt(const char* text, const char* auth, pe_err_t* err) {
    while (*text && !Ascii::is_alpha(*text))
        ++text;
    if (!*text)
        return nullptr;
    // The type found is a concrete one and not PE_TYPE_NONE, so this second pass through
    // pe_wkt_read cannot come back here.
    if (const int type = leading_type(text))
        return pe_wkt_read(type, text, auth, err);

    char head[PE_MESSAGE_MAX];
    pe_strncpy(head, text, int(std::min(std::strcspn(text, "]") + 1, sizeof head)));
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 461, "pe_object_from_wkt_errext", 's', head);
    return nullptr;
}

// Null for a text of nothing but white space.
const char* start_of_text(const char* text) {
    while (text && Ascii::is_space(*text))
        ++text;
    return text && *text ? text : nullptr;
}

bool has_reader(int type) {
// Turns the type list into case labels, so a type added to PE_ALL_TYPES is accepted here at once.
// PE_TYPE_NONE has its own label, for a text whose type is still to be found.
#define PE_CASE(name, flag) case flag:
    switch (type) {
        PE_ALL_TYPES(PE_CASE)
    case PE_TYPE_NONE:
        return true;
    default:
        return false;
    }
#undef PE_CASE
}

} // namespace

// Narrows the type step by step: XML and first-edition texts leave early, group types are resolved
// to a concrete one from the keywords in the text, and the rest goes to the tokenizer. `err` is
// cleared on entry, so messages from before the call are lost.
pe_object_t* pe_wkt_read(int type, const char* text, const char* auth, pe_err_t* err) {
    pe_err_clear(err);
    text = start_of_text(text);
    if (!text) {
        const char* suffix =
            type == PE_TYPE_ADJHCS ? "from_string_auth_errext" : "from_string_errext";
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 456,
                   Wkt_entry_name(type, suffix).c_str());
        return nullptr;
    }
    if (*text == '<')
        return corrected(type, pe_xml_buf_to_object(type, text, auth, err));

    // The rewritten text is read again from the start. pe_wkt_of_first_edition must give nothing
    // for its own output, or this would not end. in_old_words keeps the text alive during the
    // call.
    if (const auto in_old_words = pe_wkt_of_first_edition(text))
        return pe_wkt_read(type, in_old_words->c_str(), auth, err);

    switch (type) {
    case PE_TYPE_NONE:
        return read_any_wkt(text, auth, err);
    case PE_TYPE_COORDSYS:
        type = mentions(text, PE_TYPE_PROJCS) ? PE_TYPE_PROJCS : PE_TYPE_GEOGCS;
        break;
    case PE_TYPE_HVDATUM:
        // The search also matches inside words, so DATUM is found in VDATUM; the longer keyword
        // has to be asked for first.
        type = mentions(text, PE_TYPE_VDATUM) ? PE_TYPE_VDATUM : PE_TYPE_DATUM;
        break;
    case PE_TYPE_HVCOORDSYS:
        if (!mentions(text, PE_TYPE_HVCOORDSYS))
            return read_bare_pair(text, err);
        break;
    }
    return read_wkt_element(type, text, auth, err);
}

pe_object_t* pe_object_from_string_auth_by_type_errext(int type, const char* text, const char* auth,
                                                       pe_err_t* err) {
    pe_err_clear(err);
    text = start_of_text(text);
    if (!text)
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 456,
                   "pe_object_from_string_by_type_errext");
    else if (*text == '<')
        return pe_xml_buf_to_object(type, text, auth, err);
    else if (has_reader(type))
        return pe_wkt_read(type, text, auth, err);
    else
        pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 426, "pe_object_from_wkt_by_type_errext",
                   'x', type);
    return nullptr;
}

pe_object_t* pe_object_from_string_by_type_errext(int type, const char* text, pe_err_t* err) {
    return pe_object_from_string_auth_by_type_errext(type, text, nullptr, err);
}

// With a null record the reason for a null result is lost, and read_bare_pair becomes lenient: it
// goes on when one of the two parts cannot be read.
pe_object_t* pe_object_from_string_auth_by_type(int type, const char* text, const char* auth) {
    return pe_object_from_string_auth_by_type_errext(type, text, auth, nullptr);
}

pe_object_t* pe_object_from_string_by_type(int type, const char* text) {
    return pe_object_from_string_auth_by_type_errext(type, text, nullptr, nullptr);
}
