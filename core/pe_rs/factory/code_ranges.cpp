#include "core/pe_rs/factory/code_ranges.h"

#include <initializer_list>

namespace {

constexpr pe_coderange_t epsg_block(int first, int last) {
    return {first, last, "EPSG", "8.2.6"};
}
constexpr pe_coderange_t own_block(int first, int last) {
    return {first, last, "VORL", "10.2.1"};
}
constexpr pe_coderange_t custom_block(int first, int last) {
    return {first, last, "CUSTOM", ""};
}

struct Type_ranges {
    constexpr Type_ranges(int flag, std::initializer_list<pe_coderange_t> blocks) : type(flag) {
        for (const pe_coderange_t& block : blocks)
            table.rows[table.count++] = block;
        table.rows[table.count] = {-1, -1, "", ""};
    }

    int type;
    pe_coderanges_t table{};
};

constexpr Type_ranges pe_coderanges_tbl[] = {
    {PE_TYPE_GEOGCS,
     {epsg_block(1024, 6999), own_block(37000, 37999), own_block(104000, 104999),
      custom_block(204000, 204999)}},
    {PE_TYPE_PROJCS,
     {epsg_block(1024, 6999), epsg_block(20000, 32799), own_block(53000, 54999),
      own_block(65000, 65199), own_block(102000, 103999), custom_block(202000, 203999)}},
    {PE_TYPE_VERTCS,
     {epsg_block(1024, 6999), own_block(105600, 105799), own_block(115600, 115799),
      custom_block(205600, 205799)}},
    {PE_TYPE_GEOXYZCS, {}},
    {PE_TYPE_HVCOORDSYS,
     {epsg_block(5000, 7599), own_block(107400, 107599), custom_block(207400, 207599)}},
    {PE_TYPE_DATUM,
     {epsg_block(1024, 1200), epsg_block(6000, 6999), own_block(106000, 106999),
      custom_block(206000, 206999)}},
    {PE_TYPE_VDATUM,
     {epsg_block(1024, 1999), epsg_block(5100, 5299), own_block(105100, 105299),
      custom_block(205100, 205299)}},
    {PE_TYPE_GEOGTRAN,
     {epsg_block(1024, 1999), epsg_block(3800, 8899), epsg_block(10085, 10099),
      epsg_block(15483, 15486), epsg_block(15493, 15497), epsg_block(15698, 15780),
      epsg_block(15782, 15999), own_block(108000, 108899), custom_block(208000, 208899)}},
    {PE_TYPE_VERTTRAN,
     {epsg_block(1024, 1999), epsg_block(4400, 4499), epsg_block(5100, 5599),
      epsg_block(10000, 10084), epsg_block(15781, 15781), own_block(110000, 110099),
      custom_block(210000, 210099)}},
    {PE_TYPE_LINUNIT,
     {epsg_block(1024, 1100), epsg_block(9000, 9099), epsg_block(9300, 9399),
      own_block(109000, 109099), custom_block(209000, 209099)}},
    {PE_TYPE_ANGUNIT,
     {epsg_block(1024, 1100), epsg_block(9100, 9199), own_block(109100, 109199),
      custom_block(209100, 209199)}},
    {PE_TYPE_AREAUNIT, {own_block(109400, 109499), custom_block(209400, 209499)}},
    {PE_TYPE_PRIMEM,
     {epsg_block(8900, 8999), own_block(108900, 108999), custom_block(208900, 208999)}},
    {PE_TYPE_SPHEROID,
     {epsg_block(1024, 1999), epsg_block(7000, 7399), epsg_block(7600, 7999),
      own_block(107000, 107399), own_block(107600, 107999), custom_block(207000, 207399),
      custom_block(207600, 207999)}},
    {PE_TYPE_METHOD, {epsg_block(9600, 9699), own_block(109600, 109699)}},
    {PE_TYPE_HTMETHOD, {own_block(119600, 119699)}},
    {PE_TYPE_VTMETHOD, {own_block(129600, 129999)}},
    {PE_TYPE_PROJECTION, {own_block(43000, 43499)}},
    {PE_TYPE_PARAMETER, {own_block(100000, 100099)}},
};

} // namespace

const pe_coderanges_t* pe_factory_coderanges_tbl(int type) {
    for (const Type_ranges& ranges : pe_coderanges_tbl) {
        if (ranges.type == type)
            return &ranges.table;
    }
    return nullptr;
}

const pe_coderange_t* pe_factory_coderanges_tbl_entry(const pe_coderanges_t* table, int code) {
    for (int i = 0; table && i < table->count; ++i) {
        if (table->rows[i].first <= code && code <= table->rows[i].last)
            return &table->rows[i];
    }
    return nullptr;
}

const pe_coderange_t* pe_factory_coderanges_entry(int type, int code) {
    return pe_factory_coderanges_tbl_entry(pe_factory_coderanges_tbl(type), code);
}

const pe_coderange_t* pe_factory_coderanges_issuer(int type, int code) {
    const pe_coderanges_t* table = pe_factory_coderanges_tbl(type);
    const pe_coderange_t* block = pe_factory_coderanges_tbl_entry(table, code);
    return block || !table || table->count == 0 ? block : &table->rows[0];
}

int pe_factory_coderanges_check(const pe_coderanges_t* table, int code) {
    return pe_factory_coderanges_tbl_entry(table, code) != nullptr;
}

int pe_factory_coderanges_check_type(int type, int code) {
    if (type == PE_TYPE_UNIT || type == PE_TYPE_HVDATUM || type == PE_TYPE_COORDSYS)
        return pe_factory_coderanges_mask(type, code) != 0;
    return pe_factory_coderanges_entry(type, code) != nullptr;
}

int pe_factory_coderanges_mask(int mask, int code) {
    int types = 0;
    for (const Type_ranges& ranges : pe_coderanges_tbl) {
        if ((ranges.type & mask) && pe_factory_coderanges_check(&ranges.table, code))
            types |= ranges.type;
    }
    return types;
}
