/*
 * Builds, links, searches and frees the tree of elements and attributes. The constructors for
 * groups and items meet in new_element, which checks sizes before it allocates, since names and
 * texts are copied into fixed arrays. A parent holds just its first child, and the others hang on
 * that child's sibling links, so adding at the end means walking the list. Appending hands a node
 * over to the tree, and pe_xd_free_list takes down everything below and after a node.
 */
#include "core/pe_rs/text/xml_document.h"

#include "core/common/ascii.h"
#include "core/pe_rs/support/memory.h"
#include "core/pe_rs/support/strings.h"

#include <cstring>
#include <utility>

namespace {

// Both limits count the terminator, so a name has 1 to 63 bytes and a text at most 1023. A null
// text passes, as groups have none.
bool fits_element(const char* name, const char* text) {
    return name && *name && std::strlen(name) < PE_XD_NAME_MAX &&
           (!text || std::strlen(text) < PE_XD_TEXT_MAX);
}

// Leaves the links alone and so counts on pe_new to hand out a node whose pointers are null.
pe_xd_t* new_element(int kind, const char* name, const char* text, unsigned flags) {
    pe_xd_t* node = fits_element(name, text) ? pe_xd_new() : nullptr;
    if (node) {
        node->kind = kind;
        (flags & PE_VXML_UPPER_CASE ? pe_strupper : pe_strcpy)(node->name, name);
        pe_strcpy(node->text, text);
    }
    return node;
}

// Serves nodes and attributes alike, as both have `next` and `previous`. If `link` heads a chain,
// the whole chain is joined. A link already in the list must not be passed, or the list would
// become a ring.
template <class Link>
Link* append_link(Link* list, Link* link) {
    if (!list || !link)
        return list ? list : link;
    Link* last = list;
    while (last->next)
        last = last->next;
    last->next = link;
    link->previous = last;
    return list;
}

pe_xd_t* find_along(pe_xd_t* pe_xd_t::*link, pe_xd_t* node, const char* name) {
    while (node && pe_vxml_strcmp_ci(node->name, name) != 0)
        node = node->*link;
    return node;
}

} // namespace

void* pe_vxml_malloc(std::size_t size) {
    return pe_allocate_rtn(size);
}

void pe_vxml_free(void* block) {
    pe_deallocate_rtn(block);
}

// Null counts as an empty string. Bytes compare as unsigned, and a prefix sorts first: for "ab"
// and "abc" the loop stops at the end of `a`, and the result is 0 - 'c', which is negative.
int pe_vxml_strcmp_ci(const char* a, const char* b) {
    const auto lower = [](char c) -> unsigned char {
        return Vorl_runtimecore::Common::Ascii::to_lower(c);
    };
    for (a = a ? a : "", b = b ? b : ""; *a && lower(*a) == lower(*b); ++a)
        ++b;
    return lower(*a) - lower(*b);
}

pe_xd_t* pe_xd_new() {
    return pe_new<pe_xd_t>();
}

pe_xd_t* pe_xd_new_grp(const char* name) {
    return pe_xd_new_grp_e(name, 0);
}

pe_xd_t* pe_xd_new_grp_e(const char* name, unsigned flags) {
    return new_element(PE_XD_GROUP, name, nullptr, flags);
}

pe_xd_t* pe_xd_new_item(const char* name, const char* text) {
    return pe_xd_new_item_e(name, text, 0);
}

pe_xd_t* pe_xd_new_item_e(const char* name, const char* text, unsigned flags) {
    return new_element(PE_XD_ITEM, name, text, flags);
}

// The neighbours and the parent are not told, so a node still in a tree must be unlinked first.
int pe_xd_free(pe_xd_t* node) {
    while (node && node->attributes)
        pe_delete(std::exchange(node->attributes, node->attributes->next));
    pe_delete(node);
    return 0;
}

// Recurses for children but loops over siblings, so the stack grows with the depth of the tree and
// not with the length of a list.
int pe_xd_free_list(pe_xd_t* list) {
    while (list) {
        pe_xd_free_list(list->child);
        pe_xd_free(std::exchange(list, list->next));
    }
    return 0;
}

// If either is null nothing is linked, and the child still belongs to the caller.
pe_xd_t* pe_xd_add_item(pe_xd_t* parent, pe_xd_t* child) {
    if (parent && child) {
        parent->child = pe_xd_append(parent->child, child);
        child->parent = parent;
    }
    return parent;
}

pe_xd_t* pe_xd_append(pe_xd_t* list, pe_xd_t* node) {
    return append_link(list, node);
}

int pe_xd_count(const pe_xd_t* list) {
    int count = 0;
    for (; list; list = list->next)
        ++count;
    return count;
}

// Duplicates are not looked for. pe_xd_get_attr stops at the first match, so a second value under
// the same name stays hidden from it.
int pe_xd_add_attr(pe_xd_t* node, const char* name, const char* value) {
    pe_xd_attr_t* attribute = node && fits_element(name, value) ? pe_new<pe_xd_attr_t>() : nullptr;
    if (!attribute)
        return -1;
    pe_strcpy(attribute->name, name);
    pe_strcpy(attribute->value, value);
    node->attributes = append_link(node->attributes, attribute);
    return 0;
}

const char* pe_xd_get_attr(const pe_xd_t* node, const char* name, const char* fallback) {
    for (const pe_xd_attr_t* a = node ? node->attributes : nullptr; a; a = a->next) {
        if (pe_vxml_strcmp_ci(a->name, name) == 0)
            return a->value;
    }
    return fallback;
}

// Looks at the list's own level and not at children. A null or empty `value` matches nothing and
// gives the fallback.
const char* pe_xd_find_attr(const pe_xd_t* list, const char* element, const char* attribute,
                            const char* value, const char* fallback) {
    for (; list && value && *value; list = list->next) {
        if (element && *element && pe_vxml_strcmp_ci(list->name, element) != 0)
            continue;
        for (const pe_xd_attr_t* a = list->attributes; a; a = a->next) {
            if (pe_vxml_strcmp_ci(a->name, attribute) == 0 &&
                pe_vxml_strcmp_ci(a->value, value) == 0)
                return list->text;
        }
    }
    return fallback;
}

pe_xd_t* pe_xd_find_next(pe_xd_t* node, const char* name) {
    return find_along(&pe_xd_t::next, node, name);
}

pe_xd_t* pe_xd_find_down(pe_xd_t* node, const char* name) {
    return find_along(&pe_xd_t::child, node, name);
}

pe_xd_t* pe_xd_find(pe_xd_t* list, const char* name) {
    for (; list; list = list->next) {
        if (pe_vxml_strcmp_ci(list->name, name) == 0)
            return list;
        if (pe_xd_t* found = pe_xd_find(list->child, name))
            return found;
    }
    return nullptr;
}

// For "A.B" the first round finds a child "A" and moves the path on to "B", and the second looks
// among the children of that "A". There is no way back: if the first "A" has no "B", the result is
// null even when a later "A" has one. An empty part, as in "A..B" or "A.", also gives null.
pe_xd_t* pe_xd_find_patt(pe_xd_t* node, const char* path) {
    while (node && path) {
        const std::size_t length = std::strcspn(path, ".");
        if (length == 0 || length >= PE_XD_NAME_MAX)
            break;
        char name[PE_XD_NAME_MAX];
        pe_strncpy(name, path, int(length) + 1);
        node = pe_xd_find_next(node->child, name);
        if (!path[length])
            return node;
        path += length + 1;
    }
    return nullptr;
}
