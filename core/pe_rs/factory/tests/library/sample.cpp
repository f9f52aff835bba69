// Three prime meridians, one of them as text. Every call for one of them is reported as a notice.

#include "core/pe_rs/factory/database.h"

#include <cstring>

namespace {

// The codes are in no order, which is why search goes through the rows one by one.
constexpr struct {
    int code;
    const char* name;
    double longitude;
    const char* text;
} meridians[] = {
    {208902, "Tower", 12.5, ""},
    {8903, "Other_Paris", 2.5, ""},
    {208901, "Harbour", 0, "PRIMEM[\"Harbour\",-7.25]"},
};

// Zero for other types and kinds, which makes index turn down every position for them.
int count(pe_database_t*, int type, int kind) {
    return type == PE_TYPE_PRIMEM && kind == PE_DB_REC_OBJECT ? 3 : 0;
}

int index(pe_database_t* database, int type, int kind, int position, pe_db_record_t* record) {
    if (position < 0 || position >= count(database, type, kind))
        return -1;
    database->report(nullptr, PE_ERR_INFO, PE_ERR_TYPE_DATABASE, 0, "sample", "%d", position);
    std::strcpy(record->name, meridians[position].name);
    std::strcpy(record->text, meridians[position].text);
    // The size is in bytes and includes the terminator: 9 units of 2 bytes, 18 in all.
    std::memcpy(record->display_name, u"Méridien", sizeof u"Méridien");
    // For Harbour the number is 0 while the text says -7.25, so the result shows which of the two
    // was used.
    record->data.primem = {meridians[position].code, 0, meridians[position].longitude};
    return 0;
}

int search(pe_database_t* database, int type, int kind, const void* key, int key_kind,
           pe_db_record_t* record) {
    // The kind of key is tested before the key is read as an int; with another kind the loop never
    // runs.
    for (int i = 0; i < 3 && key_kind == PE_DB_KEY_CODE; ++i) {
        if (meridians[i].code == *static_cast<const int*>(key))
            return index(database, type, kind, i, record);
    }
    return -1;
}

} // namespace

extern "C" [[gnu::visibility("default")]] const pe_database_vector_t* pe_database_vector() {
    // A generic lambda without captures converts to a pointer of whatever signature each entry
    // needs.
    static constexpr auto accept = [](auto...) { return 0; };
    static constexpr pe_database_vector_t vector = {
        [](pe_database_t* database, pe_err_t*) {
            // Narrows the types to prime meridians; the third entry later returns this same field.
            database->object_types &= PE_TYPE_PRIMEM;
            return 0;
        },
        [](pe_database_t*) {},
        [](pe_database_t* database) { return database->object_types; },
        accept,
        accept,
        accept,
        accept,
        accept,
        accept,
        count,
        index,
        search};
    return &vector;
}
