/*
 * Turns the letters of a symbol code into the keys of the parts drawn around its icon. Each public
 * step tests the code's length and, except for the echelons, its coding scheme before it reads a
 * position, then appends at most one key to the caller's list. The steps share no state, so the
 * order of the keys is the order in which the caller runs them.
 */
#include "core/cim_rule_engine_plugin/engines/modifiers.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

namespace {

// Indexes into a code.
constexpr std::size_t scheme_at = 0, identity_at = 1, status_at = 3, kind_at = 10, size_at = 11;

bool is_among(char character, std::string_view characters) {
    return characters.find(character) != characters.npos;
}

// Whether the code is that long, and of one of the coding schemes.
bool is_code_of(std::string_view sic, std::size_t length, std::string_view schemes) {
    // The length is tested first, so an empty code is never indexed. The length a caller asks for
    // must also cover the positions that it reads afterwards.
    return sic.size() >= length && is_among(sic[scheme_at], schemes);
}

// Such a modifier depends on the shape of the frame.
void add_for_identity(const char* stem, std::string_view sic, std::vector<std::string>& ids) {
    // "HQ_" becomes "HQ_N" for identity 'N' and "HQ_F" for 'D', which has a friend's frame.
    if (const char identity = replace_second_character(sic[identity_at]); identity != '-')
        ids.push_back(stem + std::string{identity});
}

void add_echelon_with(const char* suffix, std::string_view sic, std::vector<std::string>& ids) {
    // From team ('A') to command ('N').
    static constexpr const char* keys[] = {"SA", "SB", "SC-", "SD-", "SE-", "SFF", "SG",
                                           "SH", "SI", "SJ",  "SK",  "SL",  "SM",  "SN"};
    // The range test keeps the index within the 14 keys: 'K' - 'A' is 10, which gives "SK", or
    // "SK/L" along a line.
    if (sic.size() < 12 || sic[size_at] < 'A' || sic[size_at] > 'N')
        return;
    // A dummy installation and a long towed array have no echelon.
    if (const auto both = sic.substr(kind_at, 2); both != "HB" && both != "NL")
        ids.push_back(std::string(keys[sic[size_at] - 'A']) + suffix);
}

} // namespace

char replace_second_character(char identity) {
    if (is_among(identity, "ADFM"))
        return 'F';
    if (is_among(identity, "HJKS"))
        return 'H';
    if (is_among(identity, "LN"))
        return 'N';
    // Anything not listed above, a lower-case letter included, counts as unknown.
    return identity == '-' ? '-' : 'U';
}

void add_mobility(std::string_view sic, std::vector<std::string>& ids) {
    // The key takes both letters from the code, so "MO" gives "SMO" and "NL" gives "SNL".
    if (is_code_of(sic, 12, "EIOS") && is_among(sic[kind_at], "MN"))
        ids.push_back({'S', sic[kind_at], sic[size_at]});
}

void add_damaged(std::string_view sic, std::vector<std::string>& ids) {
    if (is_code_of(sic, 4, "IOS") && is_among(sic[status_at], "CDFX"))
        ids.push_back({'S', sic[status_at]});
}

void add_task_force(std::string_view sic, std::vector<std::string>& ids) {
    if (is_code_of(sic, 12, "IOS") && is_among(sic[kind_at], "BDEG"))
        ids.emplace_back("SE");
}

void add_feint_dummy(std::string_view sic, std::vector<std::string>& ids) {
    // The letter groups of these steps overlap on purpose of the code: 'D' calls for a feint, a
    // task force and a headquarters at once.
    if (is_code_of(sic, 12, "IOS") &&
        (is_among(sic[kind_at], "CDFG") || sic.substr(kind_at, 2) == "HB"))
        ids.emplace_back("SF-");
}

void add_head_quarters(std::string_view sic, std::vector<std::string>& ids) {
    if (is_code_of(sic, 12, "IOS") && is_among(sic[kind_at], "ABCD"))
        add_for_identity("HQ_", sic, ids);
}

void add_installation(std::string_view sic, std::vector<std::string>& ids) {
    if (is_code_of(sic, 11, "EOS") && sic[kind_at] == 'H')
        add_for_identity("SINSTALL", sic, ids);
}

void add_frame_modifier(std::string_view sic, std::vector<std::string>& ids) {
    if (!is_code_of(sic, 2, "EIOS"))
        return;
    // These five share one key, though their frames differ: 'D' and 'M' are drawn as friend, 'L'
    // as neutral, 'G' and 'W' as unknown.
    if (is_among(sic[identity_at], "DGLMW"))
        ids.emplace_back("EX_F");
    else if (sic[identity_at] == 'J')
        ids.emplace_back("JOKER");
    else if (sic[identity_at] == 'K')
        ids.emplace_back("FAKER");
}

void add_echelon(std::string_view sic, std::vector<std::string>& ids) {
    add_echelon_with("", sic, ids);
}

void add_line_echelon(std::string_view sic, std::vector<std::string>& ids) {
    add_echelon_with("/L", sic, ids);
}

void add_area_echelon(std::string_view sic, std::vector<std::string>& ids) {
    add_echelon_with("/A", sic, ids);
}

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
