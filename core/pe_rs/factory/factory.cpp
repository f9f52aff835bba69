#include "core/pe_rs/factory/factory.h"

#include "core/common/ascii.h"
#include "core/pe_rs/factory/code_ranges.h"
#include "core/pe_rs/factory/lookup.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/text/wkt.h"

#include <bit>

namespace {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

pe_object_t* refuse_code(int message, int code, pe_err_t* err) {
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_FACTORY, message, "pe_factory_by_type_errext", 'd',
               code);
    return nullptr;
}

pe_object_t* refuse_text(int message, pe_err_t* err) {
    pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, message,
               "pe_factory_object_from_string_by_type_errext");
    return nullptr;
}

pe_object_t* create_found(int type, int code, const pe_db_record_t& record, pe_err_t* err) {
    if (record.status & PE_STATUS_DONOTUSE) {
        pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_DATABASE, 509, "pe_factory_create_by_type", 'd',
                   code);
        return nullptr;
    }
    pe_object_t* object = pe_factory_create_obj_by_type(type, &record, err);
    if (*record.display_name)
        pe_object_uname_set(object, record.display_name);
    return object;
}

// What a name stands for as a synonym comes first. Another naming system may use the own name of
// one object for a different one, so the name itself gets its turn too.
constexpr decltype(&pe_factory_find_by_name) name_searches[] = {pe_factory_find_by_synonym,
                                                                pe_factory_find_by_name};

void adopt_definition(pe_object_t* object, const pe_object_t* definition) {
    pe_object_code_set(object, definition->code, definition->dbid, definition->auth_name,
                       definition->auth_version);
    char16_t display[PE_NAME_MAX], plural[PE_NAME_MAX], abbr[PE_UNIT_ABBR_MAX];
    if (pe_linunit_p(definition)) {
        const int refcode = pe_linunit_get_refcode(definition, display, plural, abbr);
        pe_linunit_set_refcode(object, refcode, display, plural, abbr);
    } else if (pe_areaunit_p(definition)) {
        const int refcode = pe_areaunit_get_refcode(definition, display, plural, abbr);
        pe_areaunit_set_refcode(object, refcode, display, plural, abbr);
    }
}

bool looks_like_wkt(const char* text) {
    while (Ascii::is_alpha(*text))
        ++text;
    while (Ascii::is_space(*text))
        ++text;
    return *text == '(' || *text == '[';
}

pe_object_t* create_from_macro(int type, const char* macro, pe_err_t* err) {
    int macro_type;
    const int code = pe_factory_defstring_to_int(&macro_type, macro);
    if (code <= 0)
        return refuse_text(227, err);
    if (type != 0 && !(type & macro_type))
        return refuse_text(228, err);
    return pe_factory_by_type_errext(macro_type, code, err);
}

int count_uncoded(std::initializer_list<pe_object_t*> objects) {
    int count = 0;
    for (pe_object_t* object : objects)
        count += pe_factory_code_validate(object);
    return count;
}

int count_uncoded_components(const pe_object_t* o) {
    switch (pe_object_type(o)) {
    case PE_TYPE_GEOGCS:
        return count_uncoded({pe_geogcs_datum(o), pe_geogcs_primem(o), pe_geogcs_unit(o)});
    case PE_TYPE_PROJCS:
        return count_uncoded({pe_projcs_geogcs(o), pe_projcs_unit(o)});
    case PE_TYPE_GEOXYZCS:
        return count_uncoded({pe_geoxyzcs_geogcs(o), pe_geoxyzcs_unit(o)});
    case PE_TYPE_VERTCS:
        return count_uncoded({pe_vertcs_hvdatum(o), pe_vertcs_unit(o)});
    case PE_TYPE_HVCOORDSYS:
        return count_uncoded({pe_hvcoordsys_coordsys(o), pe_hvcoordsys_vertcs(o)});
    case PE_TYPE_DATUM:
        return count_uncoded({pe_datum_spheroid(o)});
    case PE_TYPE_GEOGTRAN:
        return count_uncoded({pe_geogtran_geogcs1(o), pe_geogtran_geogcs2(o)});
    case PE_TYPE_VERTTRAN:
        return count_uncoded(
            {pe_verttran_coordsys(o), pe_verttran_vertcs1(o), pe_verttran_vertcs2(o)});
    default:
        return 0;
    }
}

} // namespace

pe_object_t* pe_factory_create_by_type(int type, int code, pe_err_t* err) {
    pe_err_clear(err);
    pe_db_record_t record;
    const int found = pe_factory_find_by_code(type, code, record);
    return found ? create_found(found, code, record, err) : nullptr;
}

pe_object_t* pe_factory_by_type_errext(int type, int code, pe_err_t* err) {
    pe_err_clear(err);
    if (type == 0) {
        type = pe_factory_coderanges_mask(PE_TYPE_CODED, code);
        if (!std::has_single_bit(unsigned(type)))
            return refuse_code(type == 0 ? 225 : 226, code, err);
    }
    // The ranges are older than some of the systems, so a code outside them may be known too.
    pe_object_t* object = pe_factory_create_by_type(type, code, err);
    return object || pe_factory_coderanges_check_type(type, code) ? object
                                                                  : refuse_code(201, code, err);
}

pe_object_t* pe_factory_by_type(int type, int code) {
    return pe_factory_by_type_errext(type, code, nullptr);
}

pe_object_t* pe_factory_errext(int code, pe_err_t* err) {
    return pe_factory_by_type_errext(0, code, err);
}

pe_object_t* pe_factory(int code) {
    return pe_factory_by_type_errext(0, code, nullptr);
}

pe_object_t* pe_factory_metadata_errext(int type, int code, pe_err_t* err) {
    pe_err_clear(err);
    pe_db_record_t record;
    if (!pe_factory_find_about(PE_TYPE_METADATA, type, code, record))
        return nullptr;
    return pe_factory_create_obj_by_type(PE_TYPE_METADATA, &record, err);
}

pe_object_t* pe_factory_metadata(int type, int code) {
    return pe_factory_metadata_errext(type, code, nullptr);
}

pe_object_t* pe_factory_linunit_to_areaunit(pe_object_t* linunit) {
    return pe_factory_code(linunit) ? pe_factory_areaunit(pe_linunit_refcode(linunit)) : nullptr;
}

pe_object_t* pe_factory_areaunit_to_linunit(pe_object_t* areaunit) {
    return pe_factory_code(areaunit) ? pe_factory_linunit(pe_areaunit_refcode(areaunit)) : nullptr;
}

pe_object_t* pe_factory_object_from_string_by_type_errext(int type, const char* text,
                                                          pe_err_t* err) {
    pe_err_clear(err);
    while (text && Ascii::is_space(*text))
        ++text;
    if (!text || !*text)
        return refuse_text(456, err);
    if (Ascii::is_digit(*text))
        return pe_factory_by_type_errext(type, pe_atoi(text), err);
    if (*text == '<' || looks_like_wkt(text))
        return pe_object_from_string_by_type_errext(type, text, err);
    if (Ascii::starts_with_ignoring_case(text, "pe_") ||
        Ascii::starts_with_ignoring_case(text, "pe-"))
        return create_from_macro(type, text, err);
    for (const auto search : name_searches) {
        pe_db_record_t record;
        if (const int found = search(type, text, record))
            return create_found(found, record.data.head.code, record, err);
    }
    return refuse_text(463, err);
}

pe_object_t* pe_factory_object_from_string_by_type(int type, const char* text) {
    return pe_factory_object_from_string_by_type_errext(type, text, nullptr);
}

pe_object_t* pe_factory_object_from_string_errext(const char* text, pe_err_t* err) {
    return pe_factory_object_from_string_by_type_errext(0, text, err);
}

pe_object_t* pe_factory_object_from_string(const char* text) {
    return pe_factory_object_from_string_by_type_errext(0, text, nullptr);
}

int pe_factory_code(pe_object_t* object) {
    if (!pe_object_p(object))
        return 0;
    if (object->code >= 0)
        return object->code;
    if (!(object->type & PE_TYPE_CODED))
        return 0;
    for (const auto search : name_searches) {
        pe_db_record_t record;
        const int found = search(object->type, object->name, record);
        if (!found || (record.status & PE_STATUS_DONOTUSE))
            continue;
        const pe_object_ptr definition(pe_factory_create_obj_by_type(found, &record, nullptr));
        if (pe_object_eq(definition.get(), object)) {
            adopt_definition(object, definition.get());
            return object->code;
        }
    }
    pe_object_code_set(object, 0, 0, nullptr, nullptr);
    return 0;
}

pe_object_t* pe_factory_authority(pe_object_t* object) {
    pe_factory_code(object);
    return pe_object_authority(object);
}

int pe_factory_code_validate(pe_object_t* object) {
    return object ? (pe_factory_code(object) == 0) + count_uncoded_components(object) : 0;
}

int pe_factory_type(pe_object_t* object) {
    const int type = pe_object_type(object);
    if (type != PE_TYPE_UNIT)
        return type;
    const int kinds = pe_factory_coderanges_mask(PE_TYPE_UNIT, pe_factory_code(object));
    return kinds & PE_TYPE_ANGUNIT ? PE_TYPE_ANGUNIT : kinds ? PE_TYPE_LINUNIT : PE_TYPE_UNIT;
}
