/*
 * Turns XML text into a tree by feeding chunks from a read function to the Expat parser. The
 * loading functions wrap a path, a stream or a string as a source and meet in pe_vxml_get_cb,
 * which runs one Xml_loader per document. Expat calls back into begin_element, add_text and
 * end_element, which grow the tree at `open_` and `last_child_`. These handlers cannot return a
 * failure, so they leave a reason through refuse, and parse reports it. Until load releases the
 * root the loader owns the tree, so a failed load frees what was built.
 */
#include "core/common/ascii.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/strings.h"
#include "core/pe_rs/text/xml_messages.h"

#include <cstring>
#include <expat.h>

namespace {

class Xml_loader {
public:
    Xml_loader(pe_vxml_element_func callback, void* data) : callback_(callback), data_(data) {}

    // `error` is not null.
    pe_xd_t* load(void* source, pe_vxml_read_func read, char* error) {
        if (!create_parser()) {
            pe_vxml_fail(error, "Cannot create parser struct");
            return nullptr;
        }
        // Two things set `done_`: the end of a root that has children, and the end of the input.
        // In the first case no further chunk is read, so later input is neither consumed nor
        // checked.
        for (std::size_t total = 0; !done_;) {
            char buffer[1024];
            const int count = read(source, buffer, sizeof buffer, error);
            total += std::max(count, 0);
            if (count < 0) {
                // A message from the reader itself is more exact and is kept.
                if (!*error)
                    pe_vxml_fail(error, "Error in read");
                return nullptr;
            }
            if (total > max_bytes) {
                pe_vxml_fail(error, "Document too large");
                return nullptr;
            }
            if (!parse({buffer, std::size_t(count)}, error))
                return nullptr;
        }
        return root_.release();
    }

private:
    static constexpr int max_depth = 64;
    // The limit on bytes would not bound the memory: "<a/>" is 4 bytes of input but a node of over
    // a kilobyte, so 16 MiB of them would need more than 4 GB.
    static constexpr int max_records = 16384; // of a kilobyte each
    static constexpr std::size_t max_bytes = 16 << 20;

    // Expat gets the engine's allocator and copies the suite, so `memory` may be a local. The
    // handlers get `this` as their user data, so the loader must stay in place while the parser
    // lives.
    bool create_parser() {
        const XML_Memory_Handling_Suite memory{pe_allocate_rtn, pe_reallocate_rtn,
                                               pe_deallocate_rtn};
        parser_.reset(XML_ParserCreate_MM(nullptr, &memory, nullptr));
        if (!parser_)
            return false;
        XML_SetUserData(parser_.get(), this);
        XML_SetStartElementHandler(
            parser_.get(), [](void* self, const char* name, const char** attributes) {
                static_cast<Xml_loader*>(self)->begin_element(name, attributes);
            });
        XML_SetEndElementHandler(parser_.get(), [](void* self, const char*) {
            static_cast<Xml_loader*>(self)->end_element();
        });
        XML_SetCharacterDataHandler(parser_.get(), [](void* self, const char* text, int length) {
            static_cast<Xml_loader*>(self)->add_text(text, length);
        });
        return true;
    }

    // An empty chunk ends the input.
    bool parse(std::string_view chunk, char* error) {
        // Taken before the trimming below, because a chunk of blanks also becomes empty there but
        // does not end the input.
        const bool last = chunk.empty();
        if (!started_) { // the parser allows no white space before the declaration
            chunk = Vorl_runtimecore::Common::Ascii::trim_left(chunk);
            if (last)
                pe_vxml_fail(error, "Empty input stream");
            if (chunk.empty())
                return !last;
            started_ = true;
        }
        XML_Parser parser = parser_.get();
        if (XML_Parse(parser, chunk.data(), int(chunk.size()), last) == XML_STATUS_OK) {
            done_ |= last;
            return true;
        }
        // After a refusal Expat's own error would only say that parsing was aborted, so the
        // recorded reason goes first.
        pe_vxml_fail(error, "line %d: col %d: %s", int(XML_GetCurrentLineNumber(parser)),
                     int(XML_GetCurrentColumnNumber(parser)),
                     refusal_ ? refusal_ : XML_ErrorString(XML_GetErrorCode(parser)));
        return false;
    }

    // The parser may still deliver a few events afterwards.
    void refuse(const char* reason) {
        // The handlers test this before anything else, which keeps late events from touching the
        // tree.
        refusal_ = reason;
        XML_StopParser(parser_.get(), XML_FALSE);
    }

    void begin_element(const char* name, const char** attributes) {
        if (refusal_)
            return;
        // The new element is a child of the root. If the callback turns it down, end_element
        // returns to this count.
        if (depth_ == 1)
            records_before_child_ = records_;
        // One record for the element and one for each attribute, so <A x="1" y="2"> counts 3.
        // Counting comes before allocating, and attributes dropped later for their size count too.
        records_ += 1;
        for (const char** pair = attributes; *pair; pair += 2)
            records_ += 1;
        if (++depth_ > max_depth || records_ > max_records)
            return refuse("document too large");
        if (std::strlen(name) >= PE_XD_NAME_MAX)
            return refuse("element name too long");
        pe_xd_t* element = pe_xd_new_item(name, nullptr);
        if (!element)
            return refuse("out of memory");
        // Must come before add_attributes, which hangs the attributes on `open_`.
        descend_into(element);
        add_attributes(attributes);
    }

    // Links the element behind `last_child_` without walking the list. When <B> starts after </A>
    // inside <R>, A's `next` becomes B, B gets R as parent and A as `previous`, and B is now open
    // with no child yet.
    void descend_into(pe_xd_t* element) {
        if (!open_) {
            root_.reset(element);
        } else {
            // Being a group also closes the parent's text, since add_text skips groups. That is
            // why one `text_length_` is enough for all levels.
            open_->kind = PE_XD_GROUP;
            (last_child_ ? last_child_->next : open_->child) = element;
        }
        element->parent = open_;
        element->previous = last_child_;
        open_ = element;
        last_child_ = nullptr;
        text_length_ = 0;
    }

    void add_attributes(const char** pair) {
        for (pe_xd_attr_t* last = nullptr; *pair; pair += 2) {
            if (std::strlen(pair[0]) >= PE_XD_NAME_MAX || std::strlen(pair[1]) >= PE_XD_TEXT_MAX)
                continue;
            pe_xd_attr_t* attribute = pe_new<pe_xd_attr_t>();
            if (!attribute)
                return refuse("out of memory");
            pe_strcpy(attribute->name, pair[0]);
            pe_strcpy(attribute->value, pair[1]);
            attribute->previous = last;
            (last ? last->next : open_->attributes) = attribute;
            last = attribute;
        }
    }

    // Expat may deliver one text in several pieces without terminators, so each is added at
    // `text_length_`. What exceeds 1023 bytes is cut: with 1000 held and 100 arriving, 23 are
    // copied. No terminator is written, so the rest of a new node's text has to be zero already.
    void add_text(const char* text, int length) {
        if (refusal_ || !open_ || open_->kind == PE_XD_GROUP)
            return;
        length = std::min(length, PE_XD_TEXT_MAX - 1 - text_length_);
        std::memcpy(open_->text + text_length_, text, length);
        text_length_ += length;
    }

    void end_element() {
        if (refusal_)
            return;
        // The closed element becomes the one that the next sibling is linked behind.
        pe_xd_t* element = last_child_ = open_;
        open_ = element->parent;
        // Waits for the end tag because the edge of a single piece may lie in the middle of the
        // text.
        pe_str_strip(element->text);
        if (--depth_ == 0) {
            done_ = element->kind == PE_XD_GROUP;
        } else if (depth_ == 1 && callback_ && callback_(data_, element) == 0) {
            // Unlink before freeing, or the root would keep a pointer to freed memory. As the
            // newest child it has no `next`, so pe_xd_free_list takes only this element and what
            // it holds. Resetting the count lets a document have more than 16384 records in total,
            // as long as the callback disposes of them.
            last_child_ = element->previous;
            (last_child_ ? last_child_->next : open_->child) = nullptr;
            pe_xd_free_list(element);
            records_ = records_before_child_;
        }
    }

    pe_vxml_element_func callback_;
    void* data_;
    std::unique_ptr<XML_ParserStruct, void (*)(XML_Parser)> parser_{nullptr, XML_ParserFree};
    // Owns the whole tree; `open_` and `last_child_` only point into it.
    pe_xd_ptr root_;
    pe_xd_t* open_ = nullptr; // the innermost element whose end is still to come
    pe_xd_t* last_child_ = nullptr;
    const char* refusal_ = nullptr;
    int text_length_ = 0;
    int depth_ = 0;
    int records_ = 0;
    int records_before_child_ = 0;
    bool started_ = false;
    bool done_ = false;
};

} // namespace

pe_xd_t* pe_vxml_get_cb(void* source, pe_vxml_read_func read, pe_vxml_element_func callback,
                        void* data, char* error) {
    // Gives load a buffer when the caller has none. It is cleared because load takes a non-empty
    // message for one from the reader.
    char own[PE_VXML_ERROR_MAX];
    error = error ? error : own;
    *error = '\0';
    return Xml_loader(callback, data).load(source, read, error);
}

pe_xd_t* pe_vxml_get(void* source, pe_vxml_read_func read, char* error) {
    return pe_vxml_get_cb(source, read, nullptr, nullptr, error);
}

// Reads at most one line per call, so after a root with children the stream stands behind the line
// with its end tag.
int pe_vxml_load_fp_rtn(void* file, char* buffer, int size, char* error) {
    auto* stream = static_cast<std::FILE*>(file);
    if (std::fgets(buffer, size, stream))
        return int(std::strlen(buffer));
    // std::fgets gives null both at the end and on an error, and only std::ferror tells them
    // apart.
    return std::ferror(stream) ? pe_vxml_fail(error, "Error in read") : 0;
}

// `position` is the address of the text pointer, which each call moves on. With a size of 1024, a
// text of 2500 bytes comes as 1024, 1024 and 452, and then 0 marks the end.
int pe_vxml_load_buf_rtn(void* position, char* buffer, int size, char*) {
    const char*& text = *static_cast<const char**>(position);
    const std::size_t count = strnlen(text, size);
    std::memcpy(buffer, text, count);
    text += count;
    return int(count);
}

pe_xd_t* pe_vxml_load_fp_cb(std::FILE* file, pe_vxml_element_func callback, void* data,
                            char* error) {
    if (file)
        return pe_vxml_get_cb(file, pe_vxml_load_fp_rtn, callback, data, error);
    pe_vxml_fail(error, "NULL stream pointer");
    return nullptr;
}

pe_xd_t* pe_vxml_load_fp(std::FILE* file, char* error) {
    return pe_vxml_load_fp_cb(file, nullptr, nullptr, error);
}

pe_xd_t* pe_vxml_load_file_cb(const char* path, pe_vxml_element_func callback, void* data,
                              char* error) {
    path = path ? path : "";
    if (std::strcmp(path, "-") == 0)
        return pe_vxml_load_fp_cb(stdin, callback, data, error);
    std::FILE* file = std::fopen(path, "r");
    if (!file) {
        pe_vxml_fail(error, "Cannot open input file %s", path);
        return nullptr;
    }
    pe_xd_t* root = pe_vxml_load_fp_cb(file, callback, data, error);
    // Only a file opened here is closed; standard input and a caller's stream stay open.
    std::fclose(file);
    return root;
}

pe_xd_t* pe_vxml_load_file(const char* path, char* error) {
    return pe_vxml_load_file_cb(path, nullptr, nullptr, error);
}

pe_xd_t* pe_vxml_load_buf_cb(const char* text, pe_vxml_element_func callback, void* data,
                             char* error) {
    // The reader moves this function's own copy of the pointer. A text of nothing but white space
    // passes this test and is refused in parse.
    if (text && *text)
        return pe_vxml_get_cb(&text, pe_vxml_load_buf_rtn, callback, data, error);
    pe_vxml_fail(error, text ? "Empty buffer" : "NULL buffer pointer");
    return nullptr;
}

pe_xd_t* pe_vxml_load_buf(const char* text, char* error) {
    return pe_vxml_load_buf_cb(text, nullptr, nullptr, error);
}
