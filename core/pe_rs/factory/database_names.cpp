#include "core/common/ascii.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/support/strings.h"

namespace {

namespace Ascii = Vorl_runtimecore::Common::Ascii;

constexpr int types_with_definitions = 0x7E80FFF;

// Cuts the text at the first `mark` and returns what came after it.
std::string_view split_off(std::string_view& text, char mark) {
    const std::size_t position = text.find(mark);
    const std::string_view rest = position == text.npos ? "" : text.substr(position + 1);
    text = text.substr(0, position);
    return rest;
}

template <std::size_t size>
void store_trimmed(char (&field)[size], std::string_view text) {
    field[Ascii::trim(text).copy(field, size - 1)] = '\0';
}

int object_type_word(const char* word) {
    return pe_strcmp_i(word, "all") == 0 ? PE_DB_ALL_TYPES : pe_abbr_to_type(word);
}

int record_kind_word(const char* word) {
    const auto is = [word](const char* name) { return pe_strcmp_i(word, name) == 0; };
    return is("all")   ? PE_DB_REC_ALL
           : is("obj") ? PE_DB_REC_OBJECT
           : is("chg") ? PE_DB_REC_CODECHANGE
           : is("dep") ? PE_DB_REC_DEPRECATED
           : is("syn") ? PE_DB_REC_SYNONYM
                       : 0;
}

// "gcs+pcs" starts from nothing, "-gcs" from `all`.
int parse_mask(std::string_view list, int all, int (*bits_of)(const char* word)) {
    int mask = list.empty() || list.front() == '-' ? all : 0;
    for (std::size_t start = 0, end = 0; start < list.size(); start = ++end) {
        while (end < list.size() && Ascii::is_alpha(list[end]))
            ++end;
        char word[24];
        store_trimmed(word, list.substr(start, end - start));
        mask = start > 0 && list[start - 1] == '-' ? mask & ~bits_of(word) : mask | bits_of(word);
    }
    return mask;
}

void apply_option(pe_database_info_t& info, std::string_view option) {
    char keyword[32];
    store_trimmed(keyword, option);
    const auto is = [&](const char* prefix) { return pe_strncmp_ci2(keyword, prefix) == 0; };
    const std::string_view value = Ascii::trim(split_off(option, '='));

    if (is("loaddata")) {
        info.mode |= PE_DB_MODE_LOADDATA;
    } else if (is("loadlazy")) {
        info.mode |= PE_DB_MODE_LOADLAZY;
    } else if (is("restrict")) {
        info.mode |= PE_DB_MODE_RESTRICT;
    } else if (is("useronly")) {
        info.mode |= PE_DB_MODE_USERONLY;
    } else if (is("nounload")) {
        info.mode |= PE_DB_MODE_NOUNLOAD;
    } else if (is("language=")) {
        store_trimmed(info.language, value);
    } else if (is("useropts=")) {
        store_trimmed(info.user_options, value);
    } else if (is("authname=")) {
        store_trimmed(info.auth_name, value);
    } else if (is("authver=")) {
        store_trimmed(info.auth_version, value);
    } else if (is("status=")) {
        char status[32];
        store_trimmed(status, value);
        info.status = pe_string_to_status(status);
    } else if (is("objtypes=")) {
        info.object_types = parse_mask(value, types_with_definitions, object_type_word);
    } else if (is("rectypes=")) {
        info.record_kinds = parse_mask(value, PE_DB_REC_ALL, record_kind_word);
    }
}

} // namespace

int pe_database_name_parse(pe_database_info_t* info, const char* text, int object_types, int mode) {
    if (!info || !text || !*text)
        return -1;
    *info = {};
    info->mode = mode;
    info->status = PE_STATUS_USER;

    std::string_view name = text;
    std::string_view options = split_off(name, '(');
    split_off(options, ')');
    const std::string_view location = split_off(name, '@');
    if (name.size() >= sizeof info->name || location.size() >= sizeof info->location)
        return -1;
    name = Ascii::trim(name);
    constexpr std::string_view library_prefix = "pe_db_";
    store_trimmed(info->name,
                  name.substr(name.starts_with(library_prefix) ? library_prefix.size() : 0));
    store_trimmed(info->location, location);

    while (!options.empty()) {
        std::string_view option = options;
        options = split_off(option, ',');
        apply_option(*info, option);
    }
    if (info->object_types == 0)
        info->object_types = object_types ? object_types : PE_DB_ALL_TYPES;
    if (info->record_kinds == 0)
        info->record_kinds = PE_DB_REC_ALL;
    return 0;
}
