/*
 * Turns a tree of XML nodes into UTF-8 text and delivers it to a stream, a file or a caller's
 * buffer. The text is laid out completely in memory first, with tags, escapes and indentation, and
 * is then handed to a write function in a single call. The save functions differ only in the sink
 * and write function they pass to that common step. They return 0 on success, and the buffer
 * variant can also return the length of a text that did not fit.
 */
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/paths.h"
#include "core/pe_rs/text/xml_messages.h"

#include <algorithm>
#include <cstring>

namespace {

// The length of the UTF-8 sequence at `text` if it stands for a character that XML allows, else 0.
int xml_sequence_length(const char* text) {
    const unsigned lead = static_cast<unsigned char>(*text);
    // Lead bytes 0x80 to 0xC1 are continuation bytes or could only begin overlong forms, so they
    // get length 0, as do ASCII bytes, which the caller handles earlier.
    const int length = lead >= 0xF8   ? 0
                       : lead >= 0xF0 ? 4
                       : lead >= 0xE0 ? 3
                       : lead >= 0xC2 ? 2
                                      : 0;
    // The shift leaves the payload bits of the lead byte. For E2 82 AC the length is 3 and the
    // mask 0x0F, so value goes from 0x2 to 0x82 to 0x20AC.
    char32_t value = lead & (0x7F >> length);
    for (int i = 1; i < length; ++i) {
        // The terminating zero fails this test too, so a sequence cut off by the end of the string
        // is not read past it.
        if ((text[i] & 0xC0) != 0x80)
            return 0;
        value = value << 6 | (text[i] & 0x3F);
    }
    const bool overlong = value < (length == 4 ? 0x10000u : length == 3 ? 0x800u : 0x80u);
    // Leaves out the surrogates 0xD800 to 0xDFFF, the values 0xFFFE and 0xFFFF, and everything
    // above 0x10FFFF.
    const bool character = value < 0xD800 || (value >= 0xE000 && value < 0xFFFE) ||
                           (value >= 0x10000 && value <= 0x10FFFF);
    return character && !overlong ? length : 0;
}

// Gives an empty view for a character that needs no reference. Tab and line breaks are written as
// references because an XML parser would turn raw ones in an attribute value into blanks. The
// longest result has six characters, which escaped() relies on for its buffer.
std::string_view xml_reference(char c) {
    switch (c) {
    case '"':
        return "&quot;";
    case '&':
        return "&amp;";
    case '\'':
        return "&apos;";
    case '<':
        return "&lt;";
    case '>':
        return "&gt;";
    case '\t':
        return "&#x09;";
    case '\n':
        return "&#x0a;";
    case '\r':
        return "&#x0d;";
    default:
        return {};
    }
}

std::string_view xml_declaration(unsigned flags) {
    constexpr std::string_view line = "<?xml version=\"1.0\" encoding=\"UTF-8\"?>\n";
    // The negation yields 1 when no layout is asked for, which cuts the final line break from the
    // declaration.
    return flags & PE_VXML_NO_DECLARATION ? ""
                                          : line.substr(0, line.size() - !(flags & PE_VXML_LAYOUT));
}

// Builds the whole text in its constructor, so an instance is finished once it exists. Siblings of
// the first node are written after it, each as a group at depth 0.
class Xml_layout {
public:
    Xml_layout(const pe_xd_t* document, unsigned flags)
        : flags_(flags), text_(xml_declaration(flags)) {
        const unsigned layout = flags & PE_VXML_LAYOUT;
        indent_ = layout == PE_VXML_INDENT_BLANKS ? ' '
                  : layout == PE_VXML_INDENT_TABS ? '\t'
                                                  : '\0';
        for (; document; document = document->next)
            group(*document, 0);
    }

    const Pe_string& text() const { return text_; }

private:
    // Both the form of the start tag and the writing of the end tag depend on this one test, which
    // keeps them matched. An empty node becomes a single closed tag unless PE_VXML_END_TAGS is
    // set.
    bool has_end_tag(const pe_xd_t& node) const {
        return (flags_ & PE_VXML_END_TAGS) || node.text[0] || node.child;
    }

    // A layout with line breaks but no indent character appends nothing here.
    void indent(int depth) { text_.append(indent_ ? depth : 0, indent_); }
    void end_line() { text_.append(flags_ & PE_VXML_LAYOUT ? 1 : 0, '\n'); }

    void escaped(const char* value) {
        // Six output characters for each input byte is the worst case, reached by references such
        // as &quot;. The room suffices while the value and its terminator fit in PE_XD_TEXT_MAX
        // bytes.
        char out[6 * PE_XD_TEXT_MAX];
        text_.append(out, pe_vxml_cvt_str(out, value));
    }

    void start_tag(const pe_xd_t& node, int depth) {
        // Attributes get their own lines only when there is an indent character as well. The
        // closing bracket then also stands on a line of its own.
        const bool own_lines = (flags_ & PE_VXML_ATTRIBUTE_LINES) && indent_ && node.attributes;
        const auto new_line = [&] {
            end_line();
            indent(depth + 1);
        };
        indent(depth);
        text_.append("<").append(node.name);
        for (const pe_xd_attr_t* attribute = node.attributes; attribute;
             attribute = attribute->next) {
            if (own_lines)
                new_line();
            else
                text_ += ' ';
            text_.append(attribute->name).append("=\"");
            escaped(attribute->value);
            text_ += '"';
        }
        if (own_lines)
            new_line();
        text_ += has_end_tag(node) ? ">" : "/>";
    }

    void end_tag(const pe_xd_t& node) { text_.append("</").append(node.name).append(">"); }

    // Text stays directly between the tags, so the layout adds no white space to the value. A
    // group, in contrast, puts its text on a separate indented line.
    void item(const pe_xd_t& node, int depth) {
        start_tag(node, depth);
        if (has_end_tag(node)) {
            escaped(node.text);
            end_tag(node);
        }
        end_line();
    }

    void group(const pe_xd_t& node, int depth) {
        start_tag(node, depth);
        end_line();
        if (node.text[0]) {
            indent(depth + 1);
            escaped(node.text);
            end_line();
        }
        for (const pe_xd_t* child = node.child; child; child = child->next) {
            if (child->kind == PE_XD_GROUP)
                group(*child, depth + 1);
            else if (child->kind == PE_XD_ITEM)
                item(*child, depth + 1);
        }
        if (has_end_tag(node)) {
            indent(depth);
            end_tag(node);
            end_line();
        }
    }

    unsigned flags_;
    char indent_;
    Pe_string text_;
};

} // namespace

// Writes the escaped text with a terminating zero and returns its length without that zero. A null
// text gives an empty string. The caller provides the room, up to six bytes for each input byte
// and one more.
int pe_vxml_cvt_str(char* out, const char* text) {
    char* end = out;
    for (; text && *text; ++text) {
        const unsigned byte = static_cast<unsigned char>(*text);
        // References come first, otherwise tab and line breaks would fall into the control branch.
        // There a byte becomes a caret and a letter: 0x01 gives ^A and 0x7F gives ^?.
        if (const std::string_view reference = xml_reference(*text); !reference.empty()) {
            end = std::copy(reference.begin(), reference.end(), end);
        } else if (byte < 0x20 || byte == 0x7F) {
            *end++ = '^';
            *end++ = char(byte ^ 0x40);
        } else if (byte < 0x80) {
            *end++ = *text;
        } else if (const int length = xml_sequence_length(text)) {
            end = std::copy_n(text, length, end);
            // The loop steps over the last byte of the sequence itself. A high byte that starts no
            // valid sequence is instead taken as Latin-1 and encoded alone, so 0xE9 becomes C3 A9.
            text += length - 1;
        } else {
            *end++ = char(0xC0 | byte >> 6);
            *end++ = char(0x80 | (byte & 0x3F));
        }
    }
    *end = '\0';
    return int(end - out);
}

// Calls the write function once with the complete text, so running out of memory during the layout
// leaves the sink untouched. The write function can count on a message buffer even when the caller
// passes none.
int pe_vxml_put(void* sink, pe_vxml_write_func write, const pe_xd_t* document, unsigned flags,
                char* error) try {
    if (!document)
        return pe_vxml_fail(error, "NULL data object");
    char own[PE_VXML_ERROR_MAX];
    char* message = error ? error : own;
    *message = '\0';
    const Xml_layout layout(document, flags);
    return write(sink, layout.text().data(), int(layout.text().size()), message);
} catch (const std::bad_alloc&) {
    return pe_vxml_fail(error, "No memory");
}

int pe_vxml_save_prolog(void* sink, pe_vxml_write_func write, unsigned flags, char* error) {
    char own[PE_VXML_ERROR_MAX];
    const std::string_view text = xml_declaration(flags);
    return text.empty() ? 0 : write(sink, text.data(), int(text.size()), error ? error : own);
}

int pe_vxml_save_epilog() {
    return 0;
}

int pe_vxml_save_fp_rtn(void* file, const char* data, int length, char* error) {
    // Writes the text as one element, so the result is 1 only if every byte went out.
    const bool written = std::fwrite(data, length, 1, static_cast<std::FILE*>(file)) == 1;
    return written ? 0 : pe_vxml_fail(error, "Error in write");
}

// Counts the full length even when the text does not fit, and copies only what leaves room for the
// terminator. With size 10 and 4 bytes present, 8 more bytes are cut to 5 and length becomes 12.
// Returns 0 even then, because pe_vxml_save_buf detects the overflow from the length.
int pe_vxml_save_buf_rtn(void* buffer, const char* data, int length, char* error) {
    auto& sink = *static_cast<pe_vxml_buffer_t*>(buffer);
    if (sink.length < sink.size)
        *std::copy_n(data, std::min(length, sink.size - 1 - sink.length),
                     sink.buffer + sink.length) = '\0';
    sink.length += length;
    if (sink.length >= sink.size)
        pe_vxml_fail(error, "Buffer length exceeded");
    return 0;
}

int pe_vxml_save_fp(std::FILE* file, const pe_xd_t* document, unsigned flags, char* error) {
    if (!file || !document)
        return pe_vxml_fail(error, file ? "NULL object pointer" : "NULL stream pointer");
    return pe_vxml_put(file, pe_vxml_save_fp_rtn, document, flags, error);
}

int pe_vxml_save_file(const char* path, const pe_xd_t* document, unsigned flags, char* error) {
    path = path ? path : "";
    // A null document takes this way as well, so that pe_vxml_save_fp reports it before any file
    // is touched.
    if (!document || std::strcmp(path, "-") == 0)
        return pe_vxml_save_fp(stdout, document, flags, error);
    // Replaces the whole file in each call, which works because pe_vxml_put writes once. A sink
    // called piece by piece would keep only the last piece.
    const auto replace = [](void* sink, const char* data, int length, char* message) {
        const char* name = *static_cast<const char**>(sink);
        const bool saved = pe_path_replace_file(name, {data, std::size_t(length)}) == 0;
        return saved ? 0 : pe_vxml_fail(message, "Cannot open output file %s", name);
    };
    return pe_vxml_put(&path, replace, document, flags, error);
}

int pe_vxml_save_buf(char* buffer, int size, const pe_xd_t* document, unsigned flags, char* error) {
    if (!buffer || !document)
        return pe_vxml_fail(error, buffer ? "NULL object pointer" : "NULL buffer pointer");
    pe_vxml_buffer_t sink{buffer, size};
    const int result = pe_vxml_put(&sink, pe_vxml_save_buf_rtn, document, flags, error);
    // A text that is too long gives its length without the terminator, so a buffer one byte larger
    // than the result would hold it. A text of 100 bytes therefore needs a size of 101.
    return result == 0 && sink.length >= size ? sink.length : result;
}
