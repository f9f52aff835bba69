/*
 * Turns a tree of objects into well-known text, on one line or laid out for reading, and lays out
 * existing texts in the same way. Wkt_writer walks the tree by recursion, and the flags handed
 * down decide which names and attachments appear. Wkt_buffer goes on counting past its end, so one
 * pass gives either the text or the size that it needs. The plain form goes straight to the
 * caller's buffer; for the pretty one, compact_wkt first builds the complete text and expand_wkt
 * then cuts it into lines.
 */
#include "core/common/ascii.h"
#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/numbers.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/support/synonyms.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/text/xml.h"

#include <cstring>
#include <string_view>

namespace {

// Fills a buffer of at least one byte as far as it reaches, and counts on.
class Wkt_buffer {
public:
    Wkt_buffer(char* buffer, std::size_t size) : buffer_(buffer), size_(size) {}

    void put(char c) {
        if (length_ < size_)
            buffer_[length_] = c;
        ++length_;
    }
    void put(std::string_view text) {
        // A piece goes in whole or not at all. After one that did not fit, length_ lies past size_
        // and nothing more is written.
        if (length_ + text.size() <= size_)
            std::memcpy(buffer_ + length_, text.data(), text.size());
        length_ += text.size();
    }
    void put_quoted(const char* text) {
        put('"');
        for (; *text; ++text) {
            // Doubles inner quotes, the form that the tokenizer turns back into one: a"b is
            // written "a""b".
            if (*text == '"')
                put('"');
            put(*text);
        }
        put('"');
    }
    void put_header(std::string_view type_name, const char* name) {
        for (const char c : type_name)
            put(Vorl_runtimecore::Common::Ascii::to_upper(c));
        put('[');
        put_quoted(name);
    }

    std::size_t length() const { return length_; }

    // Terminates the text and returns 0, or empties the buffer and returns the text's length.
    int finish() {
        // The terminator needs one byte, so a text as long as the buffer does not fit: 10
        // characters in 10 bytes return 10, and the caller needs 11.
        const bool fits = length_ < size_;
        buffer_[fits ? length_ : 0] = '\0';
        return fits ? 0 : int(length_);
    }

private:
    char* buffer_;
    std::size_t size_;
    std::size_t length_ = 0;
};

class Wkt_writer {
public:
    Wkt_writer(Wkt_buffer& out, const char* naming_system)
        : out_(out), naming_system_(naming_system) {}

    void write(const pe_object_t& object, unsigned flags);

private:
    static constexpr unsigned authority_bits = PE_WKT_AUTH_TOP | PE_WKT_AUTH_ALL;
    static constexpr unsigned dispname_bits = PE_WKT_DISPNAME_TOP | PE_WKT_DISPNAME_ALL;

    // Whether a pair of bits asks for the attachment here. Clears "top" for the parts.
    static bool take(unsigned& flags, unsigned bits, unsigned top) {
        // With "top" alone the answer is yes here and the bits go away for the parts. With "all"
        // alone it is yes and they stay. With both or neither it is no, here and in the parts.
        const unsigned choice = flags & bits;
        if (choice == top)
            flags &= ~bits;
        return choice != 0 && choice != bits;
    }

    void write_header(const pe_object_t& object, unsigned flags);
    // The parts of what consists of objects, and the numbers of all else.
    void write_contents(const pe_object_t* object, unsigned flags);
    void write_values(const pe_object_t* object, unsigned flags);
    void write_bare_pair(const pe_object_t* hvcoordsys, unsigned flags);
    const char* chosen_name(const pe_object_t& object, unsigned flags, char* buffer) const;

    // Each of these starts with the comma.
    void add(const pe_object_t* part, unsigned flags) {
        if (pe_object_p(part)) {
            out_.put(',');
            write(*part, flags);
        }
    }
    void add_all(pe_object_t* const* parameters, unsigned flags) {
        for (int slot = 0; slot < PE_PARM_MAX; ++slot)
            add(parameters[slot], flags);
    }
    void add_real(double value) {
        char text[PE_DTOA_MAX];
        out_.put(',');
        out_.put(pe_dtoa(text, 16, value));
    }
    void add_integer(int value) {
        char text[PE_DTOA_MAX];
        pe_itoa(value, text);
        out_.put(',');
        out_.put(text);
    }
    void add_to_wgs84(const pe_to_wgs84_t* values); // null for none
    void add_unit_text(const pe_object_t* unit, pe_unit_text_t which) {
        char16_t wide[PE_NAME_MAX];
        // One UTF-16 unit takes at most three bytes in UTF-8; a surrogate pair takes four for its
        // two units.
        char text[3 * PE_NAME_MAX];
        pe_str_uni_to_utf8(text, pe_anyunit_text(unit, which, wide), sizeof text);
        out_.put(',');
        out_.put_quoted(text);
    }

    Wkt_buffer& out_;
    const char* naming_system_;
};

void Wkt_writer::write(const pe_object_t& object, unsigned flags) {
    // An adjusted system can have no authority, so its parts count as the top.
    unsigned part_flags = flags;
    const bool with_authority =
        object.type != PE_TYPE_ADJHCS && take(part_flags, authority_bits, PE_WKT_AUTH_TOP);
    const bool with_dispname = take(part_flags, dispname_bits, PE_WKT_DISPNAME_TOP);
    const pe_object_t* authority = with_authority ? pe_object_authority(&object) : nullptr;

    // Passes on the untouched `flags`, so that both members count as the top in their turn;
    // part_flags may have lost the "top" bits already.
    if (object.type == PE_TYPE_HVCOORDSYS && !object.name[0] && !object.dispname.get() &&
        !object.metadata.get() && !object.authority.get())
        return write_bare_pair(&object, flags);

    write_header(object, flags);
    write_contents(&object, part_flags);
    // Metadata has only a switch to turn it off and no "top" form, so the parts write theirs too.
    if (!(flags & PE_WKT_NO_METADATA))
        add(object.metadata.get(), part_flags);
    if (with_dispname)
        add(object.dispname.get(), part_flags);
    add(authority, part_flags);
    out_.put(']');
}

void Wkt_writer::write_bare_pair(const pe_object_t* hvcoordsys, unsigned flags) {
    const pe_object_t* horizontal = pe_hvcoordsys_coordsys(hvcoordsys);
    const pe_object_t* vertical = pe_hvcoordsys_vertcs(hvcoordsys);
    // At least one of the two must be there. Joined by a comma without a common bracket, they form
    // the text that read_bare_pair takes. The vertical one is added only behind a horizontal one,
    // or it would appear twice.
    write(horizontal ? *horizontal : *vertical, flags);
    if (horizontal)
        add(vertical, flags);
}

void Wkt_writer::write_header(const pe_object_t& object, unsigned flags) {
    char buffer[3 * PE_NAME_MAX];
    const char* name = object.name;
    switch (object.type) {
    case PE_TYPE_DISPNAME:
        pe_str_uni_to_utf8(buffer, pe_dispname_uname_get(&object), sizeof buffer);
        name = buffer;
        break;
    case PE_TYPE_AUTHORITY:
        if (flags & PE_WKT_AUTH_VERSION) {
            const int length = pe_strcpy(buffer, object.name);
            buffer[length] = ':';
            // The version is used only if there is one and the joined name stays below
            // PE_NAME_MAX; otherwise `name` still points at the plain name, although `buffer` was
            // filled. The version call has to come first, as strlen reads what it wrote.
            if (*pe_authority_version(&object, buffer + length + 1) &&
                std::strlen(buffer) < PE_NAME_MAX)
                name = buffer;
        }
        break;
    case PE_TYPE_ADJHCS:
    case PE_TYPE_ARRAY:
    case PE_TYPE_METADATA:
        break;
    default:
        name = chosen_name(object, flags, buffer);
    }
    // Linear and angular units are both written UNIT, without the kind; read_wkt_element finds
    // them again through second_keyword.
    out_.put_header(pe_type_to_name(object.type & PE_TYPE_UNIT ? PE_TYPE_UNIT : object.type), name);
}

const char* Wkt_writer::chosen_name(const pe_object_t& object, unsigned flags, char* buffer) const {
    if (flags & PE_WKT_CANONICAL)
        return object.name;
    if (!naming_system_ || !*naming_system_)
        return object.orig_name[0] ? object.orig_name : object.name;

    const auto synonym = [&](int type) {
        return pe_synonym_lookup_by_act(type, object.name, naming_system_, buffer, nullptr);
    };
    if (object.type != PE_TYPE_UNIT)
        return synonym(object.type);
    // A plain unit does not say whether it is linear or angular. An answer equal to object.name
    // counts as no linear synonym, and then the angular ones are tried. Both lookups can share
    // `buffer`, because `linear` is no longer needed when the second one runs.
    const char* linear = synonym(PE_TYPE_LINUNIT);
    return std::strcmp(linear, object.name) != 0 ? linear : synonym(PE_TYPE_ANGUNIT);
}

void Wkt_writer::write_contents(const pe_object_t* object, unsigned flags) {
    // The fold over the comma operator runs from left to right, so the order of the arguments is
    // the order in the text.
    const auto add_parts = [&](const auto*... parts) { (add(parts, flags), ...); };
    switch (object->type) {
    case PE_TYPE_GEOGCS:
        return add_parts(pe_geogcs_datum(object), pe_geogcs_primem(object), pe_geogcs_unit(object));
    case PE_TYPE_PROJCS:
        add_parts(pe_projcs_geogcs(object), pe_projcs_projection(object));
        add_all(pe_projcs_parameters_ptr(object), flags);
        return add_parts(pe_projcs_unit(object));
    case PE_TYPE_GEOXYZCS:
        return add_parts(pe_geoxyzcs_geogcs(object), pe_geoxyzcs_unit(object));
    case PE_TYPE_VERTCS:
        add_parts(pe_vertcs_hvdatum(object));
        add_all(pe_vertcs_parameters_ptr(object), flags);
        return add_parts(pe_vertcs_unit(object));
    case PE_TYPE_HVCOORDSYS:
        return add_parts(pe_hvcoordsys_coordsys(object), pe_hvcoordsys_vertcs(object));
    case PE_TYPE_GEOGTRAN:
        add_parts(pe_geogtran_geogcs1(object), pe_geogtran_geogcs2(object),
                  pe_geogtran_method(object));
        return add_all(pe_geogtran_parameters_ptr(object), flags);
    case PE_TYPE_VERTTRAN:
        add_parts(pe_verttran_coordsys(object), pe_verttran_vertcs1(object),
                  pe_verttran_vertcs2(object), pe_verttran_vtmethod(object));
        return add_all(pe_verttran_parameters_ptr(object), flags);
    case PE_TYPE_ADJHCS:
        return add_parts(pe_adjhcs_coordsys(object), pe_adjhcs_htmethod(object),
                         pe_adjhcs_array(object), pe_adjhcs_unit(object));
    case PE_TYPE_DATUM:
        add_parts(pe_datum_spheroid(object));
        return add_to_wgs84(pe_datum_to_wgs84(object));
    default:
        write_values(object, flags);
    }
}

void Wkt_writer::write_values(const pe_object_t* object, unsigned flags) {
    // Types without a case, such as a projection, write nothing here: their element has no numbers
    // after the name.
    switch (object->type) {
    case PE_TYPE_SPHEROID: {
        // The text holds the inverse flattening: 1/297 is written as 297. A sphere has flattening
        // 0 and is written as 0, which avoids a division by zero; so are values up to 2^-48 in
        // size.
        const double flattening = pe_spheroid_flattening(object);
        add_real(pe_spheroid_axis(object));
        return add_real(std::abs(flattening) <= 0x1p-48 ? 0 : 1 / flattening);
    }
    case PE_TYPE_PRIMEM:
        return add_real(pe_primem_longitude(object));
    case PE_TYPE_PARAMETER:
        return add_real(pe_parameter_value(object));
    case PE_TYPE_LINUNIT:
    case PE_TYPE_ANGUNIT:
    case PE_TYPE_UNIT:
    case PE_TYPE_AREAUNIT:
        add_real(pe_anyunit_factor(object));
        if (flags & PE_WKT_UNIT_TEXTS) {
            add_unit_text(object, pe_unit_text_t::display);
            add_unit_text(object, pe_unit_text_t::plural);
            add_unit_text(object, pe_unit_text_t::abbr);
        }
        return;
    case PE_TYPE_ARRAY:
        add_integer(pe_array_num_values(object));
        for (int i = 0; i < pe_array_num_values(object); ++i)
            add_real(pe_array_values_pointer(object)[i]);
        return;
    case PE_TYPE_AUTHORITY:
        return add_integer(pe_authority_authcode(object));
    case PE_TYPE_METADATA: {
        // Eight numbers without names follow; only their order tells them apart.
        const pe_gcs_extent_t& extent = *pe_metadata_gcs_extent_ptr(object);
        for (const double value : {extent.llon, extent.slat, extent.rlon, extent.nlat,
                                   extent.primem, extent.factor, pe_metadata_accuracy(object)})
            add_real(value);
        return add_integer(pe_metadata_areacode(object));
    }
    }
}

void Wkt_writer::add_to_wgs84(const pe_to_wgs84_t* values) {
    if (!values)
        return;
    out_.put(",TOWGS84[");
    char text[PE_DTOA_MAX];
    for (const double& value : *values) {
        // Compares addresses and not values, as a later value may equal the first.
        if (&value != values->data())
            out_.put(',');
        out_.put(pe_dtoa(text, 16, value));
    }
    out_.put(']');
}

// Cuts the text after each comma outside quotes. A piece that opens an element starts a new line,
// any other follows after a blank.
void expand_wkt(std::string_view text, std::string_view prefix, unsigned flags, Wkt_buffer& out) {
    if (!text.empty())
        out.put(prefix);
    int depth = 0;
    while (!text.empty()) {
        // Indentation follows the depth at the start of the piece, as the piece itself may raise
        // it. A["a",B["b",1]] gives A["a", then B["b", on a new line after one blank, then 1]] on
        // that same line after a blank.
        const int depth_before = depth;
        bool opens = false, quoted = false;
        std::size_t length = 0;
        while (length < text.size()) {
            const char c = text[length++];
            // A doubled quote flips this twice and leaves it unchanged.
            quoted ^= c == '"';
            if (quoted)
                continue;
            if (c == ',')
                break;
            opens |= c == '[';
            depth += (c == '[') - (c == ']');
        }

        // An element that opens at depth 0, the first one or the second of a bare pair, gets
        // nothing in front of it.
        if (!opens) {
            out.put(' ');
        } else if (depth_before > 0) {
            out.put('\n');
            out.put(prefix);
            for (int level = 0; level < depth_before; ++level)
                out.put(flags & PE_WKT_PRETTY_TABS ? '\t' : ' ');
        }
        out.put(text.substr(0, length));
        text.remove_prefix(length);
    }
}

Pe_string compact_wkt(const pe_object_t& object, const char* auth, unsigned flags) {
    Pe_string text(PE_WKT_DEFAULT_SIZE, '\0');
    for (;;) {
        Wkt_buffer out(text.data(), text.size());
        Wkt_writer(out, auth).write(object, flags);
        // No terminator is needed here, so an exact fit is complete. Otherwise the string now has
        // the length that was counted, and a second pass fills it.
        const bool complete = out.length() <= text.size();
        text.resize(out.length());
        if (complete)
            return text;
    }
}

} // namespace

// For text other than XML this returns 0 if it fits, its length without the terminator if it does
// not, and -1 on failure. In the last two cases a given buffer holds an empty text.
int pe_object_to_string_auth_len(const pe_object_t* object, const char* auth, unsigned flags,
                                 int size, char* buffer) {
    if (!buffer)
        return -1;
    buffer[0] = '\0';
    if (!pe_object_p(object))
        return -1;
    // A negative size promises a buffer of at least PE_WKT_DEFAULT_SIZE bytes.
    if (size < 0)
        size = PE_WKT_DEFAULT_SIZE;
    if (flags & PE_WKT_XML)
        return pe_xml_object_to_buf(object, auth, flags, size, buffer);

    Wkt_buffer out(buffer, size);
    if ((flags & PE_WKT_NESTED) || !(flags & (PE_WKT_PRETTY | PE_WKT_PRETTY_TABS))) {
        Wkt_writer(out, auth).write(*object, flags);
        return out.finish();
    }
    try {
        expand_wkt(compact_wkt(*object, auth, flags), "", flags, out);
        return out.finish();
    } catch (const std::bad_alloc&) {
        // Memory is needed only before the first byte goes to `out`, so the buffer is still empty
        // here.
        return -1;
    }
}

int pe_wkt_header(char* out, const char* type_name, const char* name) {
    const std::string_view type = type_name ? type_name : "";
    // No limit is checked, so the caller's buffer must hold the type name, the quoted name and the
    // terminator.
    Wkt_buffer header(out, SIZE_MAX);
    header.put_header(type, name ? name : "");
    header.finish();
    // Counts without the type name: DATUM["D" has nine characters and gives 4.
    return int(header.length() - type.size());
}

char* pe_str_expand_wkt(const char* source, const char* prefix, unsigned flags, int size,
                        char* destination) {
    if (!destination)
        return nullptr;
    try {
        // The copy lets `source` and `destination` be the same buffer.
        const Pe_string text = source ? source : "";
        Wkt_buffer out(destination, size < 0 ? PE_WKT_DEFAULT_SIZE : size);
        expand_wkt(text, prefix ? prefix : "", flags, out);
        // The length is not passed on: a destination that is too small just ends up empty.
        out.finish();
    } catch (const std::bad_alloc&) {
        destination[0] = '\0';
    }
    return destination;
}
