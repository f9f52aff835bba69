/*
 * Translates between the projection engine's coordinate systems and the codes, authorities and
 * texts that SQL tables hold for them. A code or a text becomes an engine object through
 * engine_system or parse_system, and the other functions read a code, an authority, a text or a
 * description back from such an object. Callers recognize the unknown by a null pointer, a code of
 * 0 or an empty description. The list of codes is built at its first use and shared from then on.
 */
#include "core/sqlite_rs/functions/engine_systems.h"

#include "core/geometry/references/foreign_projections.h"
#include "core/pe_rs/factory/database.h"
#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/objects/attachments.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/text/wkt2.h"

#include <algorithm>
#include <climits>

namespace Vorl_runtimecore::Sqlite_rs {

namespace {

// The buffer starts zeroed, so a code for which the factory writes nothing gives an empty string,
// which list_engine_codes takes for an unknown code.
std::string code_description(int type, int code) {
    char text[3 * PE_DESCRIPTION_MAX] = {};
    pe_factory_description(type, code, text);
    return text;
}

std::vector<int> list_engine_codes() {
    std::vector<int> codes;
    const auto add_all = [&codes](int database, int type, int kind) {
        pe_db_record_t record;
        for (int i = 0; pe_database_index(database, type, kind, i, &record) == 0; ++i) {
            // A record of a renumbering contributes its old code, so that codes from before a
            // change are listed too.
            const int code =
                kind == PE_DB_REC_OBJECT ? record.data.head.code : record.data.codechange.old_code;
            if (!code_description(type, code).empty())
                codes.push_back(code);
        }
    };
    for (int i = 0; i < pe_database_num_loaded(); ++i) {
        for (const int type : {PE_TYPE_GEOGCS, PE_TYPE_PROJCS}) {
            for (const int kind : {PE_DB_REC_OBJECT, PE_DB_REC_CODECHANGE})
                add_all(pe_database_id(i), type, kind);
        }
    }
    // The same code can come from several databases or from both kinds of record, and std::unique
    // drops only neighbours, so sorting has to come first.
    std::ranges::sort(codes);
    codes.erase(std::unique(codes.begin(), codes.end()), codes.end());
    return codes;
}

} // namespace

const std::vector<int>& engine_codes() {
    static const auto& codes = *new std::vector<int>(list_engine_codes()); // outlives all threads
    return codes;
}

pe_object_ptr engine_system(std::int64_t code) {
    // The range is checked before the cast, as 4294971622 would otherwise wrap around to 4326 and
    // find a system that nobody asked for.
    return pe_object_ptr(code > 0 && code <= INT_MAX ? pe_factory_coordsys(int(code)) : nullptr);
}

pe_object_ptr parse_system(const std::string& text, const char* naming) {
    const auto parse = [naming](const std::string& spelled) {
        return pe_object_ptr(pe_coordsys_from_string_auth(spelled.c_str(), naming));
    };
    // The text is tried as it stands first. Only if that fails is it converted to the first
    // edition of WKT, where that is possible, and given its own projection for a second try with
    // the same naming.
    pe_object_ptr system = parse(text);
    return system
               ? std::move(system)
               : parse(Geometry::with_own_projection(pe_wkt_of_first_edition(text).value_or(text)));
}

int identify_system(pe_object_t& system) {
    const int code = pe_factory_code(&system);
    // The factory's code takes precedence over the authority's, and a negative authority code
    // becomes 0, the sign of no code.
    return code > 0 ? code : std::max(pe_authority_authcode(pe_object_authority(&system)), 0);
}

bool is_code_of(const pe_object_t& system, int known, std::int64_t code) {
    pe_factory_codechange_t before, after;
    // The lookup is skipped when the codes agree. If a record pairs 10 with 20, then a known 10
    // matches both 10 and 20.
    return code == known ||
           (pe_factory_codechange_lookup(system.type, known, &before, &after) == 0 &&
            (code == before.code || code == after.code));
}

std::string system_authority(const pe_object_t& system) {
    char name[PE_NAME_MAX];
    return pe_object_name(pe_object_authority(&system), name);
}

std::string system_text(const pe_object_t& system) {
    std::string text(PE_WKT_DEFAULT_SIZE, '\0');
    const auto write = [&] {
        return pe_object_to_string_len(&system, 0, int(text.size()), text.data());
    };
    // A positive answer is the length that the text needs, so the buffer grows to that plus the
    // terminator and the text is written again.
    if (const int needed = write(); needed > 0) {
        text.resize(needed + 1);
        write();
    }
    // Going through c_str ends the result at the terminator and so drops the unused rest of the
    // buffer.
    return text.c_str();
}

std::string system_description(const pe_object_t& system, int code) {
    return code_description(system.type, code);
}

} // namespace Vorl_runtimecore::Sqlite_rs
