#pragma once

// A small tree of XML elements in the engine's memory, with its loader and writer. Names compare
// without regard to case. There is no shared state: each tree belongs to one thread at a time.

#include <cstddef>
#include <cstdio>
#include <memory>

// Sizes with the terminator.
inline constexpr int PE_XD_NAME_MAX = 64;
inline constexpr int PE_XD_TEXT_MAX = 1024;
inline constexpr int PE_VXML_ERROR_MAX = 256;

inline constexpr int PE_XD_GROUP = 1; // an element that holds others
inline constexpr int PE_XD_ITEM = 2;

struct pe_xd_attr_t {
    pe_xd_attr_t* previous;
    pe_xd_attr_t* next;
    char name[PE_XD_NAME_MAX];
    char value[PE_XD_TEXT_MAX];
};

// Owns its attributes and children.
struct pe_xd_t {
    pe_xd_t* previous;
    pe_xd_t* next;
    pe_xd_t* parent;
    pe_xd_t* child;
    pe_xd_attr_t* attributes;
    int kind;
    char name[PE_XD_NAME_MAX];
    char text[PE_XD_TEXT_MAX];
};

// Flags of the writer. Any other layout gives lines without indentation.
inline constexpr unsigned PE_VXML_LAYOUT = 0x07; // 0: all on one line
inline constexpr unsigned PE_VXML_INDENT_BLANKS = 1;
inline constexpr unsigned PE_VXML_INDENT_TABS = 2;
inline constexpr unsigned PE_VXML_ATTRIBUTE_LINES = 0x08; // only when indenting
inline constexpr unsigned PE_VXML_END_TAGS = 0x10;        // never "<A/>"
inline constexpr unsigned PE_VXML_NO_DECLARATION = 0x40;
// Flag of the constructors.
inline constexpr unsigned PE_VXML_UPPER_CASE = 0x20;

void* pe_vxml_malloc(std::size_t size);
void pe_vxml_free(void* block);
int pe_vxml_strcmp_ci(const char* a, const char* b);

// Null for an empty name, for a name or text that does not fit, and without memory.
pe_xd_t* pe_xd_new();
pe_xd_t* pe_xd_new_grp(const char* name);
pe_xd_t* pe_xd_new_grp_e(const char* name, unsigned flags);
pe_xd_t* pe_xd_new_item(const char* name, const char* text);
pe_xd_t* pe_xd_new_item_e(const char* name, const char* text, unsigned flags);

// Frees a node and its attributes, but not its children.
int pe_xd_free(pe_xd_t* node);
// Frees a node and those after it with all they hold.
int pe_xd_free_list(pe_xd_t* list);

struct pe_xd_deleter_t {
    void operator()(pe_xd_t* list) const { pe_xd_free_list(list); }
};
using pe_xd_ptr = std::unique_ptr<pe_xd_t, pe_xd_deleter_t>;

// These take the node and return the parent or the list.
pe_xd_t* pe_xd_add_item(pe_xd_t* parent, pe_xd_t* child);
pe_xd_t* pe_xd_append(pe_xd_t* list, pe_xd_t* node);
int pe_xd_count(const pe_xd_t* list);

// -1 in the cases in which a constructor gives null.
int pe_xd_add_attr(pe_xd_t* node, const char* name, const char* value);
const char* pe_xd_get_attr(const pe_xd_t* node, const char* name, const char* fallback);
// The text of the list's first element with that attribute value, and that name if one is given.
const char* pe_xd_find_attr(const pe_xd_t* list, const char* element, const char* attribute,
                            const char* value, const char* fallback);

// The first element of a name, from the node itself on: among its siblings, among first children,
// or depth first through the whole list.
pe_xd_t* pe_xd_find_next(pe_xd_t* node, const char* name);
pe_xd_t* pe_xd_find_down(pe_xd_t* node, const char* name);
pe_xd_t* pe_xd_find(pe_xd_t* list, const char* name);
// The element at a path such as "A.B" below the node.
pe_xd_t* pe_xd_find_patt(pe_xd_t* node, const char* path);

// Loaders return the root of a new tree, or null with a message in `error`, which is null or holds
// PE_VXML_ERROR_MAX bytes. An element keeps, in UTF-8 and as far as it fits, the text before its
// first child; attributes that do not fit are dropped. Refused are element names that do not fit,
// more than 64 levels, more than 16384 elements and attributes, and more than 16 MiB.

// Returns the number of bytes read, 0 at the end, or a negative number.
using pe_vxml_read_func = int (*)(void* source, char* buffer, int size, char* error);
// Sees each finished child of the root; with the result 0 that is freed instead of kept.
using pe_vxml_element_func = int (*)(void* data, pe_xd_t* element);

pe_xd_t* pe_vxml_get_cb(void* source, pe_vxml_read_func read, pe_vxml_element_func callback,
                        void* data, char* error);
pe_xd_t* pe_vxml_get(void* source, pe_vxml_read_func read, char* error);
// The path "-" is the standard input.
pe_xd_t* pe_vxml_load_file_cb(const char* path, pe_vxml_element_func callback, void* data,
                              char* error);
pe_xd_t* pe_vxml_load_file(const char* path, char* error);
pe_xd_t* pe_vxml_load_fp_cb(std::FILE* file, pe_vxml_element_func callback, void* data,
                            char* error);
pe_xd_t* pe_vxml_load_fp(std::FILE* file, char* error);
pe_xd_t* pe_vxml_load_buf_cb(const char* text, pe_vxml_element_func callback, void* data,
                             char* error);
pe_xd_t* pe_vxml_load_buf(const char* text, char* error);
// Their sources are a FILE, and a `const char*` that moves on.
int pe_vxml_load_fp_rtn(void* file, char* buffer, int size, char* error);
int pe_vxml_load_buf_rtn(void* position, char* buffer, int size, char* error);

// Savers return 0, or -1 or the result of a failed write with a message in `error`. They write
// UTF-8, taking bytes that are not valid UTF-8 for Latin-1.

using pe_vxml_write_func = int (*)(void* sink, const char* data, int length, char* error);

int pe_vxml_put(void* sink, pe_vxml_write_func write, const pe_xd_t* document, unsigned flags,
                char* error);
// The path "-" is the standard output.
int pe_vxml_save_file(const char* path, const pe_xd_t* document, unsigned flags, char* error);
int pe_vxml_save_fp(std::FILE* file, const pe_xd_t* document, unsigned flags, char* error);
// When the text and its terminator do not fit, keeps what does and returns the text's length.
int pe_vxml_save_buf(char* buffer, int size, const pe_xd_t* document, unsigned flags, char* error);
// What comes before and after the elements: the XML declaration, and nothing.
int pe_vxml_save_prolog(void* sink, pe_vxml_write_func write, unsigned flags, char* error);
int pe_vxml_save_epilog();

struct pe_vxml_buffer_t {
    char* buffer;
    int size;
    int length = 0; // of all that was written, whether it fitted or not
};
// Their sinks are a FILE and a pe_vxml_buffer_t.
int pe_vxml_save_fp_rtn(void* file, const char* data, int length, char* error);
int pe_vxml_save_buf_rtn(void* buffer, const char* data, int length, char* error);

// Escapes a text into up to six times its length and a terminator, and returns the new length.
int pe_vxml_cvt_str(char* out, const char* text);
