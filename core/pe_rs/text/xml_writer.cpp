/*
 * Turns an object and its parts into a tree of XML elements, and that tree into text in a caller's
 * buffer. One builder makes the element of one object: name and values become attributes, while
 * components, parameters and attachments become child elements made by further builders. The flags
 * decide which authorities, display names, metadata and unit texts appear, and each builder
 * derives from its own flags the ones its parts get. Lack of memory travels as an exception up to
 * the tree function, which returns null, and the text function then leaves an empty buffer.
 */
#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/text/xml.h"
#include "core/pe_rs/text/xml_document.h"

#include <initializer_list>
#include <new>

namespace {

// Makes the element of one object. Throws std::bad_alloc.
class Xml_element_builder {
public:
    // Authorities and display names become items, which hold attributes only here, and other types
    // become groups that can take children. part_flags_ starts as a copy and is reduced by
    // wants().
    Xml_element_builder(const pe_object_t& object, const char* auth, unsigned flags)
        : object_(&object), auth_(auth), flags_(flags), part_flags_(flags) {
        const char* tag = pe_type_to_name(object.type);
        const bool is_item = object.type & (PE_TYPE_AUTHORITY | PE_TYPE_DISPNAME);
        element_.reset(checked(is_item ? pe_xd_new_item_e(tag, "", PE_VXML_UPPER_CASE)
                                       : pe_xd_new_grp_e(tag, PE_VXML_UPPER_CASE)));
    }

    // Gives the finished element to the caller, so a builder can be used only once.
    pe_xd_t* build() {
        // Both choices are made before the components are added, because wants() also changes
        // part_flags_, which those components receive.
        const bool with_authority = wants(PE_WKT_AUTH_TOP, PE_WKT_AUTH_ALL);
        const bool with_dispname = wants(PE_WKT_DISPNAME_TOP, PE_WKT_DISPNAME_ALL);
        // The two item types have no name attribute: an authority writes its name as authname, and
        // a display name has only uname.
        if (element_->kind == PE_XD_GROUP)
            add_name();
        add_values();
        add_components();
        add_parts({flags_ & PE_WKT_NO_METADATA ? nullptr : pe_object_metadata(object_),
                   with_dispname ? pe_object_dispname(object_) : nullptr,
                   with_authority ? pe_object_authority(object_) : nullptr});
        return element_.release();
    }

private:
    // Turns a null from the node functions into an exception, and the partly built tree is then
    // freed through element_.
    static pe_xd_t* checked(pe_xd_t* node) { return node ? node : throw std::bad_alloc(); }

    // An adjusted system has no authority, so its components count as the top.
    bool wants(unsigned top, unsigned all) {
        const unsigned choice = flags_ & (top | all);
        // With the choice for the top only, this object shows the item and its parts lose the
        // flag.
        if (choice == top && object_->type != PE_TYPE_ADJHCS)
            part_flags_ &= ~top;
        return choice == top || choice == all;
    }

    void add(const char* attribute, const char* text) {
        if (pe_xd_add_attr(element_.get(), attribute, text) != 0)
            throw std::bad_alloc();
    }
    void add(const char* attribute, double number) {
        // Sixteen significant digits are asked for. The text lives in a local buffer, as add() for
        // text hands it on before the buffer goes.
        char text[PE_DTOA_MAX];
        add(attribute, pe_dtoa(text, 16, number));
    }
    void add(const char* attribute, int number) {
        char text[PE_DTOA_MAX];
        add(attribute, pe_itoa(number, text));
    }
    void add_unless_empty(const char* attribute, const char* text) {
        if (*text)
            add(attribute, text);
    }

    // Without an authority, or with PE_WKT_CANONICAL, writes the original name if there is one and
    // the current name otherwise. With an authority it writes the synonym that this authority
    // uses.
    void add_name() {
        const char* own = object_->name;
        if (!auth_ || !*auth_ || (flags_ & PE_WKT_CANONICAL))
            return add("name", *object_->orig_name ? object_->orig_name : own);
        char buffer[PE_NAME_MAX];
        const bool generic = object_->type == PE_TYPE_UNIT;
        const char* name = pe_synonym_lookup_by_act(generic ? PE_TYPE_ANGUNIT : object_->type, own,
                                                    auth_, buffer, nullptr);
        // The lookup hands back the same pointer when it has no synonym, so the pointers are
        // compared and not the texts. A unit of unknown kind is tried as an angular unit first and
        // then as a linear one.
        if (generic && name == own)
            name = pe_synonym_lookup_by_act(PE_TYPE_LINUNIT, own, auth_, buffer, nullptr);
        add("name", name);
    }

    void add_values() {
        // One UTF-16 unit needs at most three bytes in UTF-8, hence three times the name length.
        char text[3 * PE_NAME_MAX];
        switch (object_->type) {
        case PE_TYPE_LINUNIT:
        case PE_TYPE_ANGUNIT:
        case PE_TYPE_AREAUNIT:
        case PE_TYPE_UNIT:
            return add_unit_values();
        case PE_TYPE_PRIMEM:
            return add("longitude", pe_primem_longitude(object_));
        case PE_TYPE_SPHEROID: {
            const double flattening = pe_spheroid_flattening(object_);
            add("axis", pe_spheroid_axis(object_));
            // Writes the inverse flattening, as the XML reader expects: about 0.00335281 becomes
            // 298.257. A sphere keeps its 0, since it has no finite inverse.
            return add("flattening", flattening > 0x1p-48 ? 1 / flattening : flattening);
        }
        case PE_TYPE_PARAMETER:
            return add("value", pe_parameter_value(object_));
        case PE_TYPE_ARRAY:
            return add_array_values();
        case PE_TYPE_AUTHORITY:
            add("authname", object_->name);
            add("authcode", pe_authority_authcode(object_));
            return add_unless_empty("authver", pe_authority_version(object_, text));
        case PE_TYPE_DISPNAME:
            pe_str_uni_to_utf8(text, pe_dispname_uname_get(object_), sizeof text);
            return add("uname", text);
        case PE_TYPE_METADATA:
            return add_metadata_values();
        }
    }

    void add_unit_values() {
        const auto add_text = [this](const char* attribute, pe_unit_text_t which) {
            char16_t wide[PE_NAME_MAX];
            char text[3 * PE_NAME_MAX];
            pe_str_uni_to_utf8(text, pe_anyunit_text(object_, which, wide), sizeof text);
            add_unless_empty(attribute, text);
        };
        // The texts are optional, and empty ones are left out even when the flag is set. The
        // factor is written in either case, because a unit cannot be read back without it.
        if (flags_ & PE_WKT_UNIT_TEXTS) {
            add_text("display", pe_unit_text_t::display);
            add_text("plural", pe_unit_text_t::plural);
            add_text("abbr", pe_unit_text_t::abbr);
        }
        add("factor", pe_anyunit_factor(object_));
    }

    void add_array_values() {
        const int count = pe_array_num_values(object_);
        // The reader refuses an array whose stated count differs from its number of VALUE
        // elements, so both come from the same count.
        add("num_values", count);
        for (double value : std::span(pe_array_values_pointer(object_), count)) {
            char text[PE_DTOA_MAX];
            pe_xd_add_item(element_.get(),
                           checked(pe_xd_new_item("VALUE", pe_dtoa(text, 16, value))));
        }
    }

    // Writes the unit factor and prime meridian along with the bounds, so a reader does not have
    // to fall back on degrees and 0.
    void add_metadata_values() {
        const pe_gcs_extent_t& extent = *pe_metadata_gcs_extent_ptr(object_);
        add("llon", extent.llon);
        add("slat", extent.slat);
        add("rlon", extent.rlon);
        add("nlat", extent.nlat);
        add("primem", extent.primem);
        add("factor", extent.factor);
        add("accuracy", pe_metadata_accuracy(object_));
        add("areacode", pe_metadata_areacode(object_));
    }

    // The order matters where a type has two parts of the same kind. The reader assigns them by
    // position, so swapping the two systems of a PE_TYPE_GEOGTRAN here would reverse the
    // transformation when it is read back.
    void add_components() {
        const pe_object_t* o = object_;
        switch (o->type) {
        case PE_TYPE_GEOGCS:
            return add_parts({pe_geogcs_datum(o), pe_geogcs_primem(o), pe_geogcs_unit(o)});
        case PE_TYPE_PROJCS:
            return add_parts({pe_projcs_geogcs(o), pe_projcs_projection(o), pe_projcs_unit(o)},
                             pe_projcs_parameters_ptr(o));
        case PE_TYPE_GEOXYZCS:
            return add_parts({pe_geoxyzcs_geogcs(o), pe_geoxyzcs_unit(o)});
        case PE_TYPE_VERTCS:
            return add_parts({pe_vertcs_hvdatum(o), pe_vertcs_unit(o)},
                             pe_vertcs_parameters_ptr(o));
        case PE_TYPE_HVCOORDSYS:
            return add_parts({pe_hvcoordsys_coordsys(o), pe_hvcoordsys_vertcs(o)});
        case PE_TYPE_DATUM:
            return add_parts({pe_datum_spheroid(o)});
        case PE_TYPE_GEOGTRAN:
            return add_parts(
                {pe_geogtran_geogcs1(o), pe_geogtran_geogcs2(o), pe_geogtran_method(o)},
                pe_geogtran_parameters_ptr(o));
        case PE_TYPE_VERTTRAN:
            return add_parts({pe_verttran_coordsys(o), pe_verttran_vertcs1(o),
                              pe_verttran_vertcs2(o), pe_verttran_vtmethod(o)},
                             pe_verttran_parameters_ptr(o));
        case PE_TYPE_ADJHCS:
            return add_parts({pe_adjhcs_coordsys(o), pe_adjhcs_htmethod(o), pe_adjhcs_array(o),
                              pe_adjhcs_unit(o)});
        }
    }

    // Null parts are skipped, which lets callers pass optional components and attachments without
    // testing them.
    void add_parts(std::initializer_list<const pe_object_t*> parts,
                   pe_object_t* const* parameters = nullptr) {
        for (const pe_object_t* part : parts) {
            if (part)
                pe_xd_add_item(element_.get(),
                               Xml_element_builder(*part, auth_, part_flags_).build());
        }
        // The array has PE_PARM_MAX slots with null in the unused ones. Each slot goes through the
        // same function as a list of one, which skips the nulls.
        for (int slot = 0; parameters && slot < PE_PARM_MAX; ++slot)
            add_parts({parameters[slot]});
    }

    const pe_object_t* object_;
    const char* auth_;
    unsigned flags_;
    unsigned part_flags_;
    pe_xd_ptr element_;
};

} // namespace

// Returns a tree that the caller owns. Null stands both for an argument that is not a valid object
// and for a lack of memory.
pe_xd_t* pe_xml_xd_from_object(const pe_object_t* object, const char* auth, unsigned flags) try {
    return pe_object_p(object) ? Xml_element_builder(*object, auth, flags).build() : nullptr;
} catch (const std::bad_alloc&) {
    return nullptr;
}

// Returns 0 on success. If the buffer is too small, the result is the length of the text without
// its terminator, as pe_vxml_save_buf gives it.
int pe_xml_object_to_str(const pe_object_t* object, const char* auth, unsigned flags, int size,
                         char* buffer) {
    const pe_xd_ptr tree(pe_xml_xd_from_object(object, auth, flags));
    // The layout flags of the two interfaces differ and are translated here. PE_WKT_PRETTY wins
    // when both pretty flags are set.
    const unsigned layout = flags & PE_WKT_PRETTY        ? PE_VXML_INDENT_BLANKS
                            : flags & PE_WKT_PRETTY_TABS ? PE_VXML_INDENT_TABS
                                                         : 0;
    const int result =
        pe_vxml_save_buf(buffer, size, tree.get(), PE_VXML_NO_DECLARATION | layout, nullptr);
    // A text that did not fit has been cut off in the buffer. It is emptied so that the caller
    // does not take the fragment for a whole document.
    if (result != 0 && buffer && size > 0)
        *buffer = '\0';
    return result;
}

int pe_xml_object_to_buf(const pe_object_t* object, const char* auth, unsigned flags, int size,
                         char* buffer) {
    return pe_xml_object_to_str(object, auth, flags, size, buffer);
}
