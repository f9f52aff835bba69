/*
 * Cuts one element of a well-known text into a flat list of tokens with nesting levels, and finds
 * and classifies keywords. Keyword_search locates the element; Wkt_tokenizer then copies it in
 * compact form into the list's own buffer and splits that copy in place, writing terminators over
 * the delimiters. The stages run in this order, and a failed one ends the run. They share a read
 * position, a write position and the list, which also carries the message for the caller. The
 * search alone also answers whether a text holds a keyword.
 */
#include "core/pe_rs/text/wkt_tokens.h"

#include "core/common/ascii.h"

#include <cstring>
#include <string_view>

namespace {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

const char* skip_wkt_space(const char* text) {
    while (Ascii::is_space(*text))
        ++text;
    return text;
}

bool opens_element(char c) {
    return c == '[' || c == '(';
}

// Finds the occurrences of a keyword one after the other. Quotes count only inside an element, so
// that a text may itself stand in quotes.
class Keyword_search {
public:
    Keyword_search(const char* text, const char* keyword) : next_(text), keyword_(keyword) {}

    // Matches at any place, even inside a word: "unit" is found in ANGUNIT. The search position
    // ends one character past the start of the match, so a later call goes on inside the same
    // word.
    const char* next() {
        const char first = Ascii::to_lower(*keyword_);
        while (const char c = *next_) {
            const char* here = next_++;
            if (Ascii::to_lower(c) == first && pe_strncmp_ci2(here, keyword_) == 0)
                return here;
            if (opens_element(c)) {
                ++depth_;
            } else if ((c == ']' || c == ')') && depth_ > 0) {
                --depth_;
            } else if (c == '"' && depth_ > 0) {
                // Without a closing quote the search moves to an empty string and ends. A doubled
                // quote needs no care: it closes one string and opens the next.
                const char* closing = std::strchr(next_, '"');
                next_ = closing ? closing + 1 : "";
            }
        }
        return nullptr;
    }

    // Passes the rest of the word that the last match lies in, and tells whether a bracket follows.
    bool bracket_follows() {
        // Stops at the bracket without passing it, so that next() still counts it in depth_.
        while (Ascii::is_alpha(*next_) || Ascii::is_space(*next_) || *next_ == '-' || *next_ == '_')
            ++next_;
        return opens_element(*next_);
    }

private:
    const char* next_;
    const char* keyword_;
    int depth_ = 0;
};

class Wkt_tokenizer {
public:
    explicit Wkt_tokenizer(pe_objtokens_t& list) : list_(list), out_(list.text) {
        list.count = list.message_level = list.message_number = 0;
        list.text[0] = list.message_text[0] = '\0';
    }

    bool run(const char* text, const char* keyword) {
        return locate(text, keyword) && compact() && split();
    }

private:
    static constexpr int max_length = PE_BUFFER_MAX - 1;

    bool locate(const char* text, const char* keyword);
    bool compact();
    bool compact_quoted();
    bool split();

    bool is_full() const { return out_ - list_.text >= max_length; }

    // These return false, for the caller to pass on.
    bool report(int level, int number) {
        list_.message_level = level;
        list_.message_number = number;
        pe_err_num_to_str(list_.message_text, number);
        return false;
    }
    bool report(int level, int number, char kind, pe_err_value_t value) {
        report(level, number);
        pe_err_buf(list_.message_text, number, kind, value);
        return false;
    }
    bool report_too_long() { return report(PE_ERR_ERROR, 467, 'd', max_length); }

    pe_objtokens_t& list_;
    const char* in_ = nullptr;
    char* out_;
};

bool Wkt_tokenizer::locate(const char* text, const char* keyword) {
    if (keyword && *keyword) {
        Keyword_search search(text, keyword);
        while ((in_ = search.next())) {
            if (search.bracket_follows())
                return true;
        }
        return report(PE_ERR_ERROR, 466, 's', keyword);
    }
    in_ = skip_wkt_space(text);
    // Only a warning, yet the run stops and the caller gets -1.
    if (!*in_)
        return report(PE_ERR_WARNING, 457);
    return Ascii::is_alpha(*in_) || report(PE_ERR_ERROR, 463);
}

// Copies the element without backslashes and white space, and with square brackets only.
bool Wkt_tokenizer::compact() {
    int depth = 0;
    while (char c = *in_++) {
        if (c == '\\')
            continue;
        if (is_full())
            return report_too_long();
        if (Ascii::is_space(c))
            continue;
        c = c == '(' ? '[' : c == ')' ? ']' : c;
        if (c == ']' && depth == 0)
            break;
        // After a closing bracket only a comma or another closing one may follow, so A[B[1]C] ends
        // with 458. The first test keeps out_[-1] inside the buffer.
        if (out_ != list_.text && out_[-1] == ']' && c != ',' && c != ']')
            return report(PE_ERR_ERROR, 458);

        *out_++ = c;
        if (c == '"' && !compact_quoted())
            return false;
        depth += c == '[';
        // The bracket that matches the first opening one ends the element. The rest of the text,
        // such as the vertical half of a pair, is not looked at.
        if (c == ']' && --depth == 0)
            break;
    }
    *out_ = '\0';
    // The split copes with missing brackets, so they are only a warning: A["x",1 leaves depth 1
    // and still gives three tokens.
    if (depth > 0)
        report(PE_ERR_WARNING, 464, 'd', depth);
    return true;
}

// Copies what follows an opening quote, trimmed, up to and with the closing one. A doubled quote
// stays doubled.
bool Wkt_tokenizer::compact_quoted() {
    in_ = skip_wkt_space(in_);
    for (;;) {
        const char c = *in_++;
        if (!c)
            return report(PE_ERR_ERROR, 469);
        if (c == '\\')
            continue;
        if (is_full())
            return report_too_long();
        if (c != '"') {
            *out_++ = Ascii::is_space(c) ? ' ' : c;
            continue;
        }

        // A second quote, even behind backslashes, means a quote within the name and not its end.
        const char* next = in_;
        while (*next == '\\')
            ++next;
        if (*next != '"')
            break;
        in_ = next + 1;
        *out_++ = '"';
        if (is_full())
            return report_too_long();
        *out_++ = '"';
    }

    // Needs no bound, because the opening quote stops it at the latest: a name of blanks becomes
    // "".
    while (out_[-1] == ' ')
        --out_;
    *out_++ = '"';
    in_ = skip_wkt_space(in_);
    return *in_ == ',' || *in_ == ']' || *in_ == ')' || report(PE_ERR_ERROR, 458);
}

bool Wkt_tokenizer::split() {
    char* next = list_.text;
    char previous = '\0';
    int level = 0;
    for (;;) {
        char* token = next;
        char* end;
        if (*next == '"') {
            end = token = ++next;
            // `end` writes behind `next`, since a doubled quote becomes one: a""b is stored as
            // a"b. The loop has already passed the closing quote when it ends, so `next` stands at
            // the delimiter.
            for (; *next && (*next != '"' || *++next == '"'); ++next)
                *end++ = *next;
        } else {
            while (*next && *next != ',' && *next != '[' && *next != ']')
                ++next;
            end = next;
        }
        // Read before the terminator is written, which for an unquoted token goes over this same
        // character.
        const char delimiter = *next++;
        *end = '\0';

        // An empty piece counts as a token before an opening bracket or a comma, so A[,1] has
        // three tokens. Between ']' and ',' there is no value, and before ']' an empty piece is
        // dropped.
        if (*token || delimiter == '[' || (delimiter == ',' && previous != ']')) {
            if (list_.count == PE_TOKEN_MAX)
                return report(PE_ERR_ERROR, 468, 'd', PE_TOKEN_MAX);
            // The level is the one before the delimiter counts, so a keyword stands one level
            // above its contents.
            list_.tokens[list_.count++] = {token, level};
        }
        level += (delimiter == '[') - (delimiter == ']');
        if (!delimiter || level <= 0)
            return true;
        previous = delimiter;
    }
}

} // namespace

int pe_objstring_to_tokens(pe_objtokens_t* list, const char* text, const char* keyword) {
    return Wkt_tokenizer(*list).run(text ? text : "", keyword) ? 0 : -1;
}

const char* pe_wkt_find_keyword(const char* text, const char* keyword) {
    return Keyword_search(text, keyword).next();
}

int pe_wkt_keyword_type(const char* keyword) {
    struct Row {
        std::string_view keyword;
        int type;
    };
    static constexpr Row rows[] = {
        // the frequent ones first
        {"parameter", PE_TYPE_PARAMETER},   {"unit", PE_TYPE_UNIT},
        {"geogcs", PE_TYPE_GEOGCS},         {"datum", PE_TYPE_DATUM},
        {"spheroid", PE_TYPE_SPHEROID},     {"primem", PE_TYPE_PRIMEM},
        {"authority", PE_TYPE_AUTHORITY},   {"projcs", PE_TYPE_PROJCS},
        {"projection", PE_TYPE_PROJECTION}, {"vertcs", PE_TYPE_VERTCS},
        {"vdatum", PE_TYPE_VDATUM},         {"vertdatum", PE_TYPE_VDATUM},
        {"ellipsoid", PE_TYPE_SPHEROID},    {"linunit", PE_TYPE_LINUNIT},
        {"angunit", PE_TYPE_ANGUNIT},       {"areaunit", PE_TYPE_AREAUNIT},
        {"geoxyzcs", PE_TYPE_GEOXYZCS},     {"hvcoordsys", PE_TYPE_HVCOORDSYS},
        {"compdcs", PE_TYPE_HVCOORDSYS},    {"geogtran", PE_TYPE_GEOGTRAN},
        {"verttran", PE_TYPE_VERTTRAN},     {"method", PE_TYPE_METHOD},
        {"htmethod", PE_TYPE_HTMETHOD},     {"vtmethod", PE_TYPE_VTMETHOD},
        {"adjhcs", PE_TYPE_ADJHCS},         {"array", PE_TYPE_ARRAY},
        {"dispname", PE_TYPE_DISPNAME},     {"metadata", PE_TYPE_METADATA},
    };

    // The rows hold keywords already folded. The longest have 10 characters, so a keyword cut at
    // 16 matches none of them.
    char folded[16];
    std::size_t length = 0;
    for (; *keyword && length < sizeof folded; ++keyword) {
        if (!pe_char_is_filler(*keyword))
            folded[length++] = Ascii::to_lower(*keyword);
    }
    for (const Row& row : rows) {
        if (row.keyword == std::string_view(folded, length))
            return row.type;
    }
    return 0;
}
