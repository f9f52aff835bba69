// A line is read as an entry of every table. What is accepted must be accepted again once written.

#include "core/pe_rs/factory/flat_file.h"

#include <cstdlib>
#include <string>

namespace {

// The record is cleared on each call because `pe_db_objedit_read_entry` expects an empty one. The
// tokens are shared by all calls, so this serves one thread only.
bool read(int type, int kind, const char* line, pe_db_record_t& record) {
    static pe_token_t tokens;
    pe_str_tokenize(&tokens, line, ",", 0);
    pe_db_record_clear(&record);
    return pe_db_objedit_read_entry(type, kind, tokens, "", record, nullptr);
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The input has no terminating null, which the copy adds.
    const std::string line(data, data + size);
    for (int type = 1; type <= PE_TYPE_AREAUNIT; type <<= 1) {
        if (pe_database_data_size(type) == 0 || (type & (PE_TYPE_DESCRIPTION | PE_TYPE_DISPNAME)))
            continue;
        for (int kind = 1; kind <= (type == PE_TYPE_PROJCS ? PE_DB_REC_SYNONYM : 1); kind <<= 1) {
            pe_db_record_t record;
            if (!read(type, kind, line.c_str(), record))
                continue;
            // An empty result is no failure: it means that a text in the record cannot be put on a
            // line. The written text is a copy, so the second reading may overwrite the record.
            const auto written = pe_db_objedit_write_entry(type, kind, record, 0);
            if (written && !read(type, kind, written->c_str(), record))
                std::abort();
        }
    }
    return 0;
}
