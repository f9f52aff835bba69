/*
 * Turns XML text, or an element already parsed from it, into an object together with the parts
 * nested in it. The entry points settle the type to read from a mask and the element's name, then
 * a reader works through the children, starts a further reader for each component, parameter or
 * attachment it recognises, and hands the results to the constructor for its type. Two tables
 * state which children a type accepts. A reader owns the parts it has collected until the
 * constructor succeeds, so a failure at any depth frees what was read so far.
 */
#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/text/xml.h"
#include "core/pe_rs/text/xml_document.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <algorithm>
#include <bit>
#include <numbers>

namespace {

// A component of an object, and the message for one too many. A UNIT element in the place of one
// kind of unit is read as that kind.
struct Xml_place {
    // A bit mask, so one place can accept several types, as the PE_TYPE_COORDSYS places do. A zero
    // mask marks an unused place, which no child can match.
    int types;
    int duplicate;
};

// The places come in the order of the constructor's arguments.
struct Xml_form {
    int type;
    Xml_place places[4];
    // Without this flag a PARAMETER child matches nothing and is skipped like an unknown element.
    bool has_parameters = false;
};

// A type that needs several parts of one kind lists the place several times. Types that are built
// from attributes alone have no row, and their readers keep an empty form.
constexpr Xml_form xml_forms[] = {
    {PE_TYPE_GEOGCS, {{PE_TYPE_DATUM, 405}, {PE_TYPE_PRIMEM, 412}, {PE_TYPE_ANGUNIT, 401}}},
    {PE_TYPE_PROJCS,
     {{PE_TYPE_GEOGCS, 406}, {PE_TYPE_PROJECTION, 414}, {PE_TYPE_LINUNIT, 409}},
     true},
    {PE_TYPE_GEOXYZCS, {{PE_TYPE_GEOGCS, 406}, {PE_TYPE_LINUNIT, 409}}},
    {PE_TYPE_VERTCS, {{PE_TYPE_HVDATUM, 408}, {PE_TYPE_LINUNIT, 409}}, true},
    {PE_TYPE_HVCOORDSYS, {{PE_TYPE_COORDSYS, 404}, {PE_TYPE_VERTCS, 418}}},
    {PE_TYPE_DATUM, {{PE_TYPE_SPHEROID, 415}}},
    {PE_TYPE_GEOGTRAN, {{PE_TYPE_GEOGCS, 406}, {PE_TYPE_GEOGCS, 406}, {PE_TYPE_METHOD, 410}}, true},
    {PE_TYPE_VERTTRAN,
     {{PE_TYPE_COORDSYS, 404},
      {PE_TYPE_VERTCS, 418},
      {PE_TYPE_VERTCS, 418},
      {PE_TYPE_VTMETHOD, 417}},
     true},
    {PE_TYPE_ADJHCS,
     {{PE_TYPE_COORDSYS, 404}, {PE_TYPE_HTMETHOD, 407}, {PE_TYPE_ARRAY, 402}, {PE_TYPE_UNIT, 416}}},
};

// What describes an object, and the types that can have it.
struct Xml_attachment {
    // A single type, compared for equality, while owners is a mask tested against the type of the
    // object being read.
    int type;
    int duplicate;
    int owners;
    void (*set)(pe_object_t* object, pe_object_t* attachment);
};

// These two carry no attachments of their own kind or each other's, which the owner masks below
// enforce by leaving both bits out.
constexpr int xml_items = PE_TYPE_AUTHORITY | PE_TYPE_DISPNAME;

// The index of a row is also the index into the reader's attachments_, so the rows and that array
// stay in step through std::size. The setters run in this order.
constexpr Xml_attachment xml_attachments[] = {
    {PE_TYPE_AUTHORITY, 403, ~(xml_items | PE_TYPE_ADJHCS | PE_TYPE_ARRAY),
     pe_object_authority_set},
    {PE_TYPE_DISPNAME, 470, ~(xml_items | PE_TYPE_METADATA), pe_object_dispname_set},
    {PE_TYPE_METADATA, 472,
     PE_TYPE_COORDSYS | PE_TYPE_GEOXYZCS | PE_TYPE_VERTCS | PE_TYPE_HVCOORDSYS | PE_TYPE_GEOGTRAN |
         PE_TYPE_VERTTRAN,
     pe_object_metadata_set},
};

// 0 for an element that stands for no object.
int xml_element_type(const pe_xd_t& element) {
    const int type = pe_name_to_type(element.name);
    // Object types are single bits. PE_TYPE_UNIT is let through by name because it is a mask of
    // unit kinds and would fail the single-bit test. An unknown name that gives 0 fails it too.
    const bool is_object = (std::has_single_bit(unsigned(type)) || type == PE_TYPE_UNIT) &&
                           !(type & (PE_TYPE_AREAINFO | PE_TYPE_DESCRIPTION | PE_TYPE_DEFSTRING));
    return is_object ? type : 0;
}

// Reads one element as an object of one type. Never clears the error record, so that the first
// fault of a document stays in it.
class Xml_element_reader {
public:
    // The name is fetched through element_, so element_ has to stay declared before name_. The
    // reader keeps references into the parsed document, which must outlive it.
    Xml_element_reader(int type, const pe_xd_t& element, pe_err_t* err)
        : type_(type), element_(element), name_(text("name")), err_(err) {
        for (const Xml_form& form : xml_forms) {
            if (form.type == type)
                form_ = form;
        }
    }

    // Reads the children first, since the constructor needs the finished parts. The first child
    // that fails ends the reading, and the parts gathered by then are freed with the reader.
    pe_object_ptr read() {
        for (const pe_xd_t* child = element_.child; child; child = child->next) {
            if (!read_child(*child))
                return nullptr;
        }
        pe_err_t report; // a constructor clears its record
        pe_err_clear(&report);
        pe_object_ptr object(construct(&report));
        // Copies the constructor's report only when it is graver than what the record holds. A
        // message that require() put straight into err_ therefore survives, because the local
        // report is then still clear.
        if (err_ && report.level > err_->level)
            *err_ = report;
        if (!object)
            return nullptr;

        // The new object has taken over its parts, so the reader lets go of them without deleting.
        // Doing this before the check above would leak them when construction fails, and leaving
        // it out would delete them twice.
        for (pe_object_ptr& taken : parts_)
            taken.release();
        for (pe_object_ptr& taken : parameters_)
            taken.release();
        // Attachments are set only once the object exists. Each setter receives ownership of the
        // attachment it is given.
        for (std::size_t i = 0; i < std::size(attachments_); ++i) {
            if (attachments_[i])
                xml_attachments[i].set(object.get(), attachments_[i].release());
        }
        return object;
    }

private:
    const char* text(const char* attribute) const {
        return pe_xd_get_attr(&element_, attribute, "");
    }

    // The fallback applies only to a missing attribute. One that is present but empty still goes
    // through pe_atod.
    double number(const char* attribute, double fallback = 0) const {
        const char* value = pe_xd_get_attr(&element_, attribute, nullptr);
        return value ? pe_atod(value) : fallback;
    }

    // Returns false so that callers can report and give up in one expression.
    bool fail(int message) const {
        pe_err_set(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, message, name_);
        return false;
    }

    bool require(const char* attribute, int message) const {
        return pe_xd_get_attr(&element_, attribute, nullptr) || fail(message);
    }

    // Returns false only for a fault that must stop the whole object. A child that fits neither
    // table, including an unknown element of type 0, is ignored and gives true.
    bool read_child(const pe_xd_t& child) {
        const int type = xml_element_type(child);
        if (type == PE_TYPE_PARAMETER && form_.has_parameters)
            return read_parameter(child);

        for (std::size_t i = 0; i < std::size(attachments_); ++i) {
            if (type != xml_attachments[i].type || !(type_ & xml_attachments[i].owners))
                continue;
            // Only an attachment that was read successfully counts here. If the first one failed,
            // its entry is still null and a second of the same type may fill it.
            if (attachments_[i])
                return fail(xml_attachments[i].duplicate);
            // The object can do without it, so only the log hears of its faults.
            attachments_[i] = Xml_element_reader(type, child, nullptr).read();
        }

        // Takes the first free place that fits. In a PE_TYPE_GEOGTRAN the first GEOGCS fills place
        // 0 and the second fills place 1, so document order decides their roles. A third finds
        // both taken and fails with 406.
        int duplicate = 0;
        for (std::size_t i = 0; i < std::size(parts_); ++i) {
            const Xml_place& place = form_.places[i];
            if (!(type & place.types))
                continue;
            if (!parts_[i]) {
                // The intersection narrows the type to what the place wants. A UNIT element in the
                // PE_TYPE_LINUNIT place of a PROJCS is thus read as a PE_TYPE_LINUNIT.
                parts_[i] = Xml_element_reader(type & place.types, child, err_).read();
                return parts_[i] != nullptr;
            }
            duplicate = place.duplicate;
        }
        return duplicate == 0 || fail(duplicate);
    }

    // The parameter itself tells its slot, so parameters may come in any order. A negative slot
    // gives message 604, and a slot that is already filled gives 411.
    bool read_parameter(const pe_xd_t& child) {
        pe_object_ptr parameter = Xml_element_reader(PE_TYPE_PARAMETER, child, err_).read();
        const int slot = pe_parameter_index(parameter.get());
        if (slot < 0 || parameters_[slot]) {
            pe_err_arg(err_, PE_ERR_ERROR, PE_ERR_TYPE_STRING, slot < 0 ? 604 : 411, name_, 's',
                       child.name);
            return false;
        }
        parameters_[slot] = std::move(parameter);
        return true;
    }

    // Lends the parts to the constructor as plain pointers and keeps ownership, which read() gives
    // up only on success. Missing parts and empty parameter slots are passed as null, so it is the
    // constructor that judges whether a part may be absent.
    pe_object_t* construct(pe_err_t* err) {
        pe_object_t *part[std::extent_v<decltype(parts_)>], *slots[PE_PARM_MAX];
        std::ranges::transform(parts_, part, &pe_object_ptr::get);
        std::ranges::transform(parameters_, slots, &pe_object_ptr::get);
        switch (type_) {
        case PE_TYPE_GEOGCS:
            return pe_geogcs_new_errext(name_, part[0], part[1], part[2], err);
        case PE_TYPE_PROJCS:
            return pe_projcs_new_errext(name_, part[0], part[1], slots, part[2], err);
        case PE_TYPE_GEOXYZCS:
            return pe_geoxyzcs_new_errext(name_, part[0], part[1], err);
        case PE_TYPE_VERTCS:
            return pe_vertcs_new_errext(name_, part[0], slots, part[1], err);
        case PE_TYPE_HVCOORDSYS:
            return pe_hvcoordsys_new_extended_errext(name_, part[0], part[1], err);
        case PE_TYPE_DATUM:
            return pe_datum_new_errext(name_, part[0], err);
        case PE_TYPE_GEOGTRAN:
            return pe_geogtran_new_errext(name_, part[0], part[1], part[2], slots, err);
        case PE_TYPE_VERTTRAN:
            return pe_verttran_new_errext(name_, part[0], part[1], part[2], part[3], slots, err);
        case PE_TYPE_ADJHCS:
            return pe_adjhcs_new_errext(name_, part[0], part[1], part[2], part[3], err);
        default:
            return construct_from_values(err);
        }
    }

    // Builds the types that have no components, from attributes, text or a list of known methods
    // and projections. Required attributes are checked with require() first, because number()
    // would turn a missing one into a plausible 0.
    pe_object_t* construct_from_values(pe_err_t* err) {
        switch (type_) {
        case PE_TYPE_VDATUM:
            return pe_vdatum_new_errext(name_, err);
        case PE_TYPE_LINUNIT:
        case PE_TYPE_ANGUNIT:
        case PE_TYPE_AREAUNIT:
        case PE_TYPE_UNIT:
            return require("factor", 455)
                       ? pe_unit_new_of_type(type_, name_, text("display"), text("plural"),
                                             text("abbr"), number("factor"), err)
                       : nullptr;
        case PE_TYPE_PRIMEM:
            return require("longitude", 449) ? pe_primem_new_errext(name_, number("longitude"), err)
                                             : nullptr;
        case PE_TYPE_PARAMETER:
            return require("value", 450) ? pe_parameter_new_errext(name_, number("value"), err)
                                         : nullptr;
        case PE_TYPE_SPHEROID:
            return construct_spheroid(err);
        case PE_TYPE_METHOD:
            return pe_methlist_method_from_name(name_, err);
        case PE_TYPE_HTMETHOD:
            return pe_htmethlist_htmethod_from_name(name_, err);
        case PE_TYPE_VTMETHOD:
            return pe_vtmethlist_vtmethod_from_name(name_, err);
        case PE_TYPE_PROJECTION:
            return pe_projlist_projection_from_name(name_, err);
        case PE_TYPE_ARRAY:
            return construct_array(err);
        case PE_TYPE_AUTHORITY:
            return construct_authority(err);
        case PE_TYPE_DISPNAME:
            return pe_dispname_new_errext(text("uname"), err);
        case PE_TYPE_METADATA:
            return construct_metadata(err);
        default:
            // Also reached with type 0, when a caller accepts any type and the root element stands
            // for no object.
            pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 603, name_, 's', element_.name);
            return nullptr;
        }
    }

    pe_object_t* construct_spheroid(pe_err_t* err) const {
        if (!require("axis", 451) || !require("flattening", 452))
            return nullptr;
        // The attribute holds the inverse flattening: 298.257223563 becomes about 0.00335281. A
        // sphere is written as 0, and values within 2^-48 of zero are passed on unchanged, which
        // avoids a division by zero.
        const double inverse = number("flattening");
        return pe_spheroid_new_errext(name_, number("axis"),
                                      std::abs(inverse) > 0x1p-48 ? 1 / inverse : inverse, err);
    }

    pe_object_t* construct_array(pe_err_t* err) const {
        // The attribute num_values wins, and num is consulted only when it is absent.
        const char* stated =
            pe_xd_get_attr(&element_, "num_values", pe_xd_get_attr(&element_, "num", nullptr));
        double values[PE_ARRAY_MAX];
        int count = 0;
        for (const pe_xd_t* child = element_.child; child; child = child->next) {
            // The count goes on past PE_ARRAY_MAX while storing stops, so too many values are
            // noticed below without writing beyond the array. For the first VALUE the test sees 0,
            // count becomes 1 and the number lands in values[0].
            if (pe_strcmp_ci(child->name, "VALUE") == 0 && count++ < PE_ARRAY_MAX)
                values[count - 1] = pe_atod(child->text);
        }
        if (count >= 1 && count <= PE_ARRAY_MAX && count == pe_atoi(stated))
            return pe_array_new_errext(name_, count, values, err);
        // Message 425 means that the stated count does not agree with the values or is out of
        // range, 448 that no count was stated.
        fail(stated ? 425 : 448);
        return nullptr;
    }

    pe_object_t* construct_authority(pe_err_t* err) {
        // This element keeps its name in authname, so name_ is replaced before require() can use
        // it in a message. The fallback text gives that message a name when authname itself is
        // missing.
        name_ = pe_xd_get_attr(&element_, "authname", "pe_xml_xd_to_authority");
        if (!require("authname", 474) || !require("authcode", 473))
            return nullptr;
        return pe_authority_new_errext(name_, pe_atoi(text("authcode")),
                                       pe_xd_get_attr(&element_, "authver", nullptr), err);
    }

    pe_object_t* construct_metadata(pe_err_t* err) const {
        // Only the four bounds are mandatory. The other numbers have defaults: a prime meridian of
        // 0, degrees as the unit, and an accuracy of 999.
        for (const char* bound : {"llon", "slat", "rlon", "nlat"}) {
            if (!require(bound, 471))
                return nullptr;
        }
        const pe_gcs_extent_t extent{number("llon"),   number("slat"),
                                     number("rlon"),   number("nlat"),
                                     number("primem"), number("factor", std::numbers::pi / 180)};
        return pe_metadata_new_errext(name_, &extent, number("accuracy", 999),
                                      pe_atoi(text("areacode")), err);
    }

    int type_;
    const pe_xd_t& element_;
    const char* name_;
    pe_err_t* err_;
    Xml_form form_{};
    pe_object_ptr parts_[std::extent_v<decltype(Xml_form::places)>];
    pe_object_ptr parameters_[PE_PARM_MAX];
    pe_object_ptr attachments_[std::size(xml_attachments)];
};

// A system by itself, as a combined one without a name.
pe_object_t* read_xml_as_combined(int type, const pe_xd_t& root, pe_err_t* err) {
    pe_object_t* part = pe_xml_xd_to_object(type, &root, err);
    if (!part)
        return nullptr;
    // The part goes in as either the coordinate system or the vertical one, according to its type.
    pe_object_t* combined = pe_hvcoordsys_new_extended_errext(
        "", pe_object_if(part, PE_TYPE_COORDSYS), pe_object_if(part, PE_TYPE_VERTCS), err);
    // On success the combined object owns the part, so it is deleted here only when the
    // construction failed.
    if (!combined)
        pe_object_del(part);
    return combined;
}

} // namespace

// Reads an element as the given type and returns an object that the caller owns, or null. A null
// element gives null with the error record merely cleared.
pe_object_t* pe_xml_xd_to_object(int type, const pe_xd_t* element, pe_err_t* err) {
    pe_err_clear(err);
    if (!element)
        return nullptr;
    // These two are masks for several concrete types, and the reader needs one of them.
    // PE_TYPE_COORDSYS with a PROJCS element narrows to PE_TYPE_PROJCS, while an element outside
    // the mask leaves 0 and is refused with 426.
    if (type == PE_TYPE_COORDSYS || type == PE_TYPE_HVDATUM) {
        type &= xml_element_type(*element);
        if (type == 0) {
            pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 426,
                       pe_xd_get_attr(element, "name", ""), 's', element->name);
            return nullptr;
        }
    }
    return Xml_element_reader(type, *element, err).read().release();
}

// Parses the text and reads its root as one of the types in the mask, with 0 accepting any type. A
// root that does not fit gets a second chance: it is wrapped as a combined system, or an inner
// element of the wanted type is looked for.
pe_object_t* pe_xml_str_to_object(int mask, const char* text, const char*, pe_err_t* err) {
    constexpr const char* function = "pe_xml_str_to_object";
    pe_err_clear(err);
    if (!text || !*text) {
        pe_err_set(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 601, function);
        return nullptr;
    }
    char message[PE_VXML_ERROR_MAX];
    const pe_xd_ptr root(pe_vxml_load_buf(text, message));
    if (!root) {
        pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 602, function, 's', message);
        return nullptr;
    }

    const int type = xml_element_type(*root);
    // A mask of PE_TYPE_LINUNIT meets a UNIT root in the intersection, so the root is read as a
    // linear unit.
    if (mask == 0 || (mask & type))
        return pe_xml_xd_to_object(mask ? mask & type : type, root.get(), err);
    if (mask == PE_TYPE_HVCOORDSYS) {
        if (type & (PE_TYPE_COORDSYS | PE_TYPE_VERTCS))
            return read_xml_as_combined(type, *root, err);
    } else if (const pe_xd_t* inner = pe_xd_find(root.get(), pe_type_to_name(mask))) {
        return pe_xml_xd_to_object(mask, inner, err);
    }
    // Reuses the parser's message buffer to name both the root found and the type wanted.
    pe_snprintf(message, sizeof message, "%s (%s)", root->name, pe_type_to_name(mask));
    pe_err_arg(err, PE_ERR_ERROR, PE_ERR_TYPE_STRING, 603, function, 's', message);
    return nullptr;
}

pe_object_t* pe_xml_buf_to_object(int mask, const char* text, const char* auth, pe_err_t* err) {
    return pe_xml_str_to_object(mask, text, auth, err);
}
