/*
 * Translates the headers of five kinds of grid file to and from the one `vtm_header` that the rest
 * of the engine works with. A header is opened first, which only finds the file; the format's
 * `_hdr_from_file` then reads the leading bytes, resets the header to the format's defaults, works
 * out the byte order and fills in size and place. Writing goes the other way, from a header that
 * the caller has filled in after `_hdr_default`. The engine's own format differs: it passes
 * through a `vtm_file_header`, which is copied and flipped as a whole. Both ways leave the stream
 * just after the bytes handled.
 */
#include "core/pe_rs/transformations/vertical_formats.h"

#include "core/pe_rs/support/datahome.h"
#include "core/pe_rs/support/paths.h"

#include <cmath>
#include <cstring>

namespace Pe_grids {
namespace {

constexpr std::int32_t vtgridfile_magic = 0x11235813;
// 64 bytes of text, three integers and four floats make 92.
constexpr int vertcon_header_length = 92, vertcon_text_length = 64;

// The bytes of a file's header.
class Header_fields {
public:
    bool read(const vtm_header* header, std::size_t length) {
        return header && header->fp && std::fread(bytes_, 1, length, header->fp.get()) == length;
    }

    template <class Number>
    Number at(std::size_t offset, bool swap) const {
        Number number;
        // Copying the bytes avoids any demand on the alignment of `offset`.
        std::memcpy(&number, bytes_ + offset, sizeof number);
        return swapped_if(swap, number);
    }

    std::string text(std::size_t length) const { return {bytes_, strnlen(bytes_, length)}; }

private:
    char bytes_[vertcon_header_length];
};

// Filled by position in the `_hdr_default` functions, so the order of the fields matters.
struct Format_defaults {
    const char* info;
    int hdrlen, l_pad, lat_dir, mode;
    double scale;
};

void start_header(vtm_header* header, int interp, int file_type, const Format_defaults& format) {
    if (!header)
        return;
    // Starting from a fresh header clears whatever an earlier use left behind. Only the open file,
    // the nodes and the path are carried over, which lets a reader call this in the middle of
    // reading a file.
    vtm_header fresh;
    fresh.fp = std::move(header->fp);
    fresh.data = std::move(header->data);
    fresh.pathname = std::move(header->pathname);
    fresh.info = format.info;
    fresh.hdrlen = format.hdrlen;
    fresh.l_pad = format.l_pad;
    fresh.qbyteflip = std::endian::native == std::endian::little;
    fresh.lat_dir = format.lat_dir;
    fresh.mode = format.mode;
    fresh.file_type = file_type;
    fresh.interp = interp;
    fresh.scale = format.scale;
    fresh.empty = 9999;
    *header = std::move(fresh);
}

// False for rows too long to count.
bool set_row_length(vtm_header& h) {
    // Computed in 64 bits and compared after narrowing: 600,000,000 columns need 2,400,000,000
    // bytes, which an `int` can't hold, so the result is false. The paddings count too: 36 columns
    // with 4 bytes in front make 148.
    const std::int64_t length = 4 * std::int64_t{h.ncols} + h.l_pad + h.r_pad;
    h.reclen = static_cast<int>(length);
    return h.ncols >= 0 && h.reclen == length;
}

// Needs the near edges, spacings and counts to be set. Subtracting 1.0 keeps the arithmetic in
// doubles, so an extreme count from a file can't overflow an `int`.
void set_far_edges(vtm_header& h) {
    h.lon_max = h.lon_min + (h.ncols - 1.0) * h.delta_lon;
    h.lat_max = h.lat_min + (h.nrows - 1.0) * h.delta_lat;
}

int finish_header(vtm_header& h) {
    // Needs both edges. A grid counts as going round the world only when its last column repeats
    // the first, as from 0 to 360; one that stops a step short does not.
    h.wrap = h.lon_max - h.lon_min == 360;
    h.cm = (h.lon_min + h.lon_max) / 2;
    return set_row_length(h) ? 0 : -1;
}

// The caller names `Number`, which fixes the width in the file; the header's doubles are narrowed
// to float where a format stores floats. The values are appended in the order given.
template <class Number, class... Values>
void append_all(std::string& bytes, const vtm_header& h, Values... values) {
    (append_number(bytes, h.qbyteflip, static_cast<Number>(values)), ...);
}

int write_header(vtm_header& h, std::string_view bytes) {
    h.hdrlen = bytes.size();
    // The row length is checked first, so nothing is written for rows that are too long.
    return set_row_length(h) && write_all(h.fp.get(), bytes) ? 0 : -1;
}

// Calls `visit` with each number that both kinds of header have.
template <class A, class B, class Visit>
void for_shared_numbers(A& a, B& b, Visit visit) {
    // A number added to both headers has to be listed here, or it will be neither copied nor
    // flipped. `a` and `b` may be the same object, which is how a header is flipped in place.
    visit(a.version, b.version);
    visit(a.spare, b.spare);
    visit(a.ncols, b.ncols);
    visit(a.nrows, b.nrows);
    visit(a.hdrlen, b.hdrlen);
    visit(a.reclen, b.reclen);
    visit(a.lat_dir, b.lat_dir);
    visit(a.mode, b.mode);
    visit(a.lon_min, b.lon_min);
    visit(a.lon_max, b.lon_max);
    visit(a.lat_min, b.lat_min);
    visit(a.lat_max, b.lat_max);
    visit(a.delta_lon, b.delta_lon);
    visit(a.delta_lat, b.delta_lat);
    visit(a.scale, b.scale);
    visit(a.cm, b.cm);
    visit(a.empty, b.empty);
}

constexpr auto copy_number = [](auto& to, auto from) { to = from; };
// `from` is taken by value, so it may be the very number that `to` refers to.
constexpr auto flip_number = [](auto& to, auto from) { to = swapped_if(true, from); };

} // namespace
} // namespace Pe_grids

const pe_vtm_format_t pe_vtm_egm84_format{"egm", "grd", pe_vtm_egm84_hdr_from_file};
const pe_vtm_format_t pe_vtm_egm96_format{"egm", "grd", pe_vtm_egm96_hdr_from_file};
const pe_vtm_format_t pe_vtm_geoid_format{"geoid", "bin", pe_vtm_geoid_hdr_from_file};
// Without an extension, the dataset name is the whole file name.
const pe_vtm_format_t pe_vtm_vertcon_format{"vertcon", nullptr, pe_vtm_vertcon_hdr_from_file};
const pe_vtm_format_t pe_vtm_vtgridfile_format{"vtgridfiles", "vtd", pe_vtm_std_hdr_from_file};

vtm_header* pe_vtm_hdr_open(const pe_vtm_format_t& format, const char* name, std::FILE* stream) {
    // A name refused here returns before `stream` is taken over, so the stream remains the
    // caller's to close.
    if (!name || !*name || std::strlen(name) >= PE_PATH_MAX)
        return nullptr;
    auto header = std::make_unique<vtm_header>();
    char found[PE_PATH_MAX];
    header->fp.reset(stream ? stream
                            : pe_datahome_open(found, "vertical", format.folder, name,
                                               format.extension, PE_DATAHOME_EXACT));
    if (!header->fp)
        return nullptr;
    // `found` is filled in only by the search of the data home; a stream handed in is known by
    // `name` instead.
    header->pathname = stream ? name : found;
    // The caller owns the header. Nothing has been read from the file yet.
    return header.release();
}

bool pe_vtm_dataset_exists(const pe_vtm_format_t& format, const char* name) {
    return pe_datahome_find(nullptr, "vertical", format.folder, name, format.extension,
                            PE_DATAHOME_EXACT);
}

vtm_header* pe_vtm_egm84_hdr_open(const char* name, std::FILE* stream) {
    return pe_vtm_hdr_open(pe_vtm_egm84_format, name, stream);
}

// There is nothing to read, so the defaults are the result and the stream stays where it was, at
// the first row. The size of the file isn't checked here.
int pe_vtm_egm84_hdr_from_file(vtm_header* header, int interp, int file_type) {
    if (!header || !header->fp)
        return -1;
    pe_vtm_egm84_hdr_default(header, interp, file_type);
    return 0;
}

void pe_vtm_egm84_hdr_default(vtm_header* header, int interp, int file_type) {
    if (!header)
        return;
    Pe_grids::start_header(header, interp, file_type,
                           {"EGM84", 0, 0, PE_VTM_NORTH_FIRST, PE_VTM_MODE_ABOVE, 1});
    // 19 rows reach from -90 to 90 in steps of 10, and 37 columns span 360 degrees, the last
    // repeating the first.
    header->nrows = 19;
    header->ncols = 37;
    header->lat_min = -90;
    header->delta_lat = header->delta_lon = 10;
    Pe_grids::set_far_edges(*header);
    Pe_grids::finish_header(*header);
}

int pe_vtm_egm84_hdr_to_file(vtm_header* header) {
    return header ? Pe_grids::write_header(*header, "") : -1;
}

vtm_header* pe_vtm_egm96_hdr_open(const char* name, std::FILE* stream) {
    return pe_vtm_hdr_open(pe_vtm_egm96_format, name, stream);
}

int pe_vtm_egm96_hdr_from_file(vtm_header* header, int interp, int file_type) {
    using namespace Pe_grids;
    Header_fields fields;
    if (!fields.read(header, 24))
        return -1;
    pe_vtm_egm96_hdr_default(header, interp, file_type);
    vtm_header& h = *header;
    // No field tells the byte order, so it is judged from the six floats as they lie. Any that is
    // neither zero nor of a believable size means the bytes are reversed: 0.25 read the wrong way
    // round is about 4.6e-41. The negated test also catches NaN, and zero is skipped because it
    // looks the same both ways.
    h.qbyteflip = false;
    for (int offset = 0; offset < 24; offset += 4) {
        const float size = std::abs(fields.at<float>(offset, false));
        h.qbyteflip |= size != 0 && !(size >= 1e-20 && size <= 1e20);
    }
    // Starts one step early because the offset is raised before each use, so the values lie at 0,
    // 4 and so on up to 20.
    int offset = -4;
    for (double* value :
         {&h.lat_min, &h.lat_max, &h.lon_min, &h.lon_max, &h.delta_lat, &h.delta_lon})
        *value = fields.at<float>(offset += 4, h.qbyteflip);
    // The file gives edges and spacings but no counts. The half makes up for a quotient that falls
    // just short of a whole number, as spacings rounded to float can cause: (50 - 20) / 2 gives 15
    // steps and so 16 rows.
    h.nrows = bounded_int((h.lat_max - h.lat_min) / h.delta_lat + 0.5) + 1;
    h.ncols = bounded_int((h.lon_max - h.lon_min) / h.delta_lon + 0.5) + 1;
    return finish_header(h);
}

void pe_vtm_egm96_hdr_default(vtm_header* header, int interp, int file_type) {
    Pe_grids::start_header(header, interp, file_type,
                           {"EGM96", 24, 0, PE_VTM_NORTH_FIRST, PE_VTM_MODE_ABOVE, 1});
}

int pe_vtm_egm96_hdr_to_file(vtm_header* header) {
    if (!header)
        return -1;
    vtm_header& h = *header;
    std::string bytes;
    // The counts aren't stored, so the edges and spacings have to agree with `nrows` and `ncols`
    // for a reader to recover them.
    Pe_grids::append_all<float>(bytes, h, h.lat_min, h.lat_max, h.lon_min, h.lon_max, h.delta_lat,
                                h.delta_lon);
    return Pe_grids::write_header(h, bytes);
}

vtm_header* pe_vtm_geoid_hdr_open(const char* name, std::FILE* stream) {
    return pe_vtm_hdr_open(pe_vtm_geoid_format, name, stream);
}

int pe_vtm_geoid_hdr_from_file(vtm_header* header, int interp, int file_type) {
    using namespace Pe_grids;
    Header_fields fields;
    if (!fields.read(header, 44))
        return -1;
    pe_vtm_geoid_hdr_default(header, interp, file_type);
    vtm_header& h = *header;
    // The integer at 40 is written as 1. Read in the wrong order it becomes 16777216, far above
    // 10.
    h.qbyteflip = fields.at<std::int32_t>(40, false) > 10;
    h.lat_min = fields.at<double>(0, h.qbyteflip);
    h.lon_min = fields.at<double>(8, h.qbyteflip);
    h.delta_lat = fields.at<double>(16, h.qbyteflip);
    h.delta_lon = fields.at<double>(24, h.qbyteflip);
    h.nrows = fields.at<std::int32_t>(32, h.qbyteflip);
    h.ncols = fields.at<std::int32_t>(36, h.qbyteflip);
    set_far_edges(h);
    return finish_header(h);
}

void pe_vtm_geoid_hdr_default(vtm_header* header, int interp, int file_type) {
    Pe_grids::start_header(header, interp, file_type,
                           {"geoid", 44, 0, PE_VTM_SOUTH_FIRST, PE_VTM_MODE_ABOVE, 1});
}

int pe_vtm_geoid_hdr_to_file(vtm_header* header) {
    if (!header)
        return -1;
    vtm_header& h = *header;
    std::string bytes;
    Pe_grids::append_all<double>(bytes, h, h.lat_min, h.lon_min, h.delta_lat, h.delta_lon);
    // The closing 1 is what a reader uses to tell the byte order.
    Pe_grids::append_all<std::int32_t>(bytes, h, h.nrows, h.ncols, 1);
    return Pe_grids::write_header(h, bytes);
}

vtm_header* pe_vtm_vertcon_hdr_open(const char* name, std::FILE* stream) {
    return pe_vtm_hdr_open(pe_vtm_vertcon_format, name, stream);
}

int pe_vtm_vertcon_hdr_from_file(vtm_header* header, int interp, int file_type) {
    using namespace Pe_grids;
    Header_fields fields;
    if (!fields.read(header, vertcon_header_length))
        return -1;
    pe_vtm_vertcon_hdr_default(header, interp, file_type);
    vtm_header& h = *header;
    h.info = fields.text(vertcon_text_length);
    // The integer at 72 is 1 when read in the right order; anything else is taken to mean reversed
    // bytes.
    h.qbyteflip = fields.at<std::int32_t>(72, false) != 1;
    h.ncols = fields.at<std::int32_t>(64, h.qbyteflip);
    h.nrows = fields.at<std::int32_t>(68, h.qbyteflip);
    h.lon_min = fields.at<float>(76, h.qbyteflip);
    h.delta_lon = fields.at<float>(80, h.qbyteflip);
    h.lat_min = fields.at<float>(84, h.qbyteflip);
    h.delta_lat = fields.at<float>(88, h.qbyteflip);
    set_far_edges(h);
    // The header fills the place of one whole row, so a row must have room for its 92 bytes. With
    // the 4 bytes of padding that the defaults set, 22 columns just fit.
    if (finish_header(h) != 0 || h.reclen < vertcon_header_length)
        return -1;
    // The nodes start after a full row's length, not after byte 92: with 36 columns, at byte 148.
    h.hdrlen = h.reclen;
    return 0;
}

void pe_vtm_vertcon_hdr_default(vtm_header* header, int interp, int file_type) {
    Pe_grids::start_header(
        header, interp, file_type,
        {"vertcon", Pe_grids::vertcon_header_length, 4, PE_VTM_SOUTH_FIRST, PE_VTM_MODE_ADD, 1000});
}

int pe_vtm_vertcon_hdr_to_file(vtm_header* header) {
    using namespace Pe_grids;
    // This has to come before the header is built: `reclen` sets its final size, and a shorter row
    // would cut off the numbers.
    if (!header || !set_row_length(*header) || header->reclen < vertcon_header_length)
        return -1;
    vtm_header& h = *header;
    std::string bytes = h.info;
    // Cuts the text or fills it with zero bytes, so that the integers start at 64.
    bytes.resize(vertcon_text_length);
    append_all<std::int32_t>(bytes, h, h.ncols, h.nrows, 1);
    append_all<float>(bytes, h, h.lon_min, h.delta_lon, h.lat_min, h.delta_lat);
    // Zero bytes fill the rest of the row's length.
    bytes.resize(h.reclen);
    return write_header(h, bytes);
}

vtm_header* pe_vtm_vtgridfile_hdr_open(const char* name, std::FILE* stream) {
    return pe_vtm_hdr_open(pe_vtm_vtgridfile_format, name, stream);
}

int pe_vtm_vtgridfile_hdr_from_file(vtm_header* header, int interp, int file_type) {
    return pe_vtm_std_hdr_from_file(header, interp, file_type);
}

void pe_vtm_vtgridfile_hdr_default(vtm_header* header, int interp, int file_type) {
    Pe_grids::start_header(
        header, interp, file_type,
        {"VTGridFile", sizeof(vtm_file_header), 0, PE_VTM_SOUTH_FIRST, PE_VTM_MODE_ABOVE, 1});
}

int pe_vtm_vtgridfile_hdr_to_file(vtm_header* header) {
    return pe_vtm_std_hdr_to_file(header);
}

bool pe_vtm_file_hdr_is_valid(const vtm_file_header* stored) {
    using namespace Pe_grids;
    // The magic number is accepted in either byte order, so this can be asked before anything is
    // flipped.
    return stored && (stored->magic == vtgridfile_magic ||
                      swapped_if(true, stored->magic) == vtgridfile_magic);
}

bool pe_vtm_file_hdr_needs_flipping(const vtm_file_header* stored) {
    if (!stored)
        return false;
    // Looks at the bytes as they were read: a little-endian 1 has its nonzero byte first. It has
    // to be asked before `pe_vtm_file_hdr_flip`, which reverses `byte_order` too and with it the
    // answer.
    const bool little = std::bit_cast<std::array<char, 4>>(stored->byte_order)[0] != 0;
    return little != (std::endian::native == std::endian::little);
}

int pe_vtm_file_hdr_read(vtm_file_header* stored, std::FILE* stream) {
    return stored && stream && std::fread(stored, sizeof *stored, 1, stream) == 1 ? 0 : -1;
}

int pe_vtm_file_hdr_write(const vtm_file_header* stored, std::FILE* stream) {
    return stored && Pe_grids::write_all(stream,
                                         {reinterpret_cast<const char*>(stored), sizeof *stored})
               ? 0
               : -1;
}

void pe_vtm_file_hdr_flip(vtm_file_header* stored) {
    using namespace Pe_grids;
    if (!stored)
        return;
    // These two have no counterpart in `vtm_header`, so the shared list leaves them out. The text
    // needs no flipping.
    flip_number(stored->magic, stored->magic);
    flip_number(stored->byte_order, stored->byte_order);
    for_shared_numbers(*stored, *stored, flip_number);
}

void pe_vtm_hdr_flip(vtm_header* header) {
    if (header)
        Pe_grids::for_shared_numbers(*header, *header, Pe_grids::flip_number);
}

void pe_vtm_file_hdr_to_intr_hdr(const vtm_file_header* stored, int interp, vtm_header* header) {
    if (!stored || !header)
        return;
    // The length is capped at 127 in case the stored text has no terminating zero.
    header->info.assign(stored->info, strnlen(stored->info, sizeof stored->info - 1));
    Pe_grids::for_shared_numbers(*header, *stored, Pe_grids::copy_number);
    // The numbers are copied in the file's order and flipped afterwards in the copy, since
    // `stored` is constant and must still show its own byte order.
    header->qbyteflip = pe_vtm_file_hdr_needs_flipping(stored);
    if (header->qbyteflip)
        pe_vtm_hdr_flip(header);
    header->l_pad = header->r_pad = header->file_type = 0;
    header->interp = interp;
    // Not stored in the file. It can be worked out only after the flip, when the longitudes make
    // sense.
    header->wrap = header->lon_max - header->lon_min == 360;
}

void pe_vtm_intr_hdr_to_file_hdr(vtm_file_header* stored, const vtm_header* header) {
    if (!stored || !header)
        return;
    *stored = {};
    stored->magic = Pe_grids::vtgridfile_magic;
    stored->byte_order = 1;
    // `copy` adds no terminating zero, but the clearing above has left one in the last byte.
    header->info.copy(stored->info, sizeof stored->info - 1);
    Pe_grids::for_shared_numbers(*stored, *header, Pe_grids::copy_number);
    stored->hdrlen = sizeof *stored;
    // Flipping comes last so that it covers each number set above, `byte_order` included, which is
    // what later tells a reader the file's order.
    if (header->qbyteflip)
        pe_vtm_file_hdr_flip(stored);
}

int pe_vtm_std_hdr_from_file(vtm_header* header, int interp, int) {
    vtm_file_header stored;
    // `header` is changed only once the magic number has been recognized, so a foreign file leaves
    // its fields as they were.
    if (!header || pe_vtm_file_hdr_read(&stored, header->fp.get()) != 0 ||
        !pe_vtm_file_hdr_is_valid(&stored))
        return -1;
    pe_vtm_file_hdr_to_intr_hdr(&stored, interp, header);
    return 0;
}

int pe_vtm_std_hdr_to_file(vtm_header* header) {
    if (!header)
        return -1;
    vtm_file_header stored;
    // The lengths are settled before the conversion because they are copied into the file: 240 for
    // the header and, for 9 columns, 36 for a row.
    header->hdrlen = sizeof stored;
    header->l_pad = header->r_pad = 0; // the format has no place to tell of any
    if (!Pe_grids::set_row_length(*header))
        return -1;
    pe_vtm_intr_hdr_to_file_hdr(&stored, header);
    return pe_vtm_file_hdr_write(&stored, header->fp.get());
}
