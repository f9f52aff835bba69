/*
 * Turns points into coordinate texts and back with the functions of the projection engine. Writing
 * first moves the points to the geographic system of the reference and then formats them; reading
 * parses first and then moves the points back. Both steps must succeed for every point, or an
 * exception replaces the whole result. The functions of Spatial_reference below only choose the
 * engine's function, the size of its buffers and its options, and leave the rest to
 * `write_notation` and `read_notation`.
 */
#include "core/geometry/references/notations.h"

#include "core/common/string_utils.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Notation_points = Spatial_reference::Points;
using Notation_texts = Spatial_reference::Texts;

// Returns how many points were moved. Source and destination may be the same vector; a longer
// destination keeps its remaining points. The transformation is passed as a member function and
// asked for only if the reference is projected, as otherwise the points are already geographic.
std::size_t move_points(const Spatial_reference& reference, const Notation_points& source,
                        Notation_points& destination,
                        decltype(&Spatial_reference::get_SR_to_GCS_transform) transformation) {
    if (source.empty())
        return 0;
    if (destination.size() < source.size())
        throw_invalid_argument_exception("coordsSrc.size() > coordsDst.size()");
    if (Spatial_reference_impl::of(reference).get_value().get_projcs()) {
        return Operator_project::local()->transform((reference.*transformation)(), source.data(),
                                                    source.size(), destination.data());
    }
    // `std::ranges::copy` must not be given a destination inside its own source, so moving in
    // place skips it.
    if (&source != &destination)
        std::ranges::copy(source, destination.begin());
    return source.size();
}

void check_all_moved(std::size_t moved, const Notation_points& points) {
    if (moved < points.size())
        throw_invalid_argument_exception("c_error_coordinates_out_of_range");
}

void check_all_converted(int converted, const Notation_points& points) {
    // Compares int and size_t by value. A plain comparison would turn a negative count into a huge
    // unsigned one.
    if (std::cmp_not_equal(converted, points.size()))
        throw_Notation_conversion_exception();
}

int engine_mode(Spatial_reference::Mgrs_conversion_mode mode) {
    using enum Spatial_reference::Mgrs_conversion_mode;
    // A value that is none of the enumerators ends as old_with_180_in_zone_01 and so does not
    // reach the engine as it is. The others are passed on by their number.
    const bool is_known = mode == automatic || mode == new_style || mode == old_style ||
                          mode == new_with_180_in_zone_01;
    return static_cast<int>(is_known ? mode : old_with_180_in_zone_01);
}

int engine_mode(Spatial_reference::Utm_conversion_mode_flags flags) {
    // Every value but no_mode asks for hemisphere letters.
    return flags == Spatial_reference::Utm_conversion_mode_flags::no_mode
               ? 0
               : PE_UTM_HEMISPHERE_LETTERS;
}

// Replaces what people and word processors write for degrees, minutes and seconds.
std::string with_ascii_marks(std::string_view text) {
    std::string result;
    // The text ends at its first null character, if it has one. Each round takes one whole UTF-8
    // character off the front, so 48°30′15″N becomes 48*30'15"N, and what is not a known mark is
    // copied byte for byte.
    for (text = text.substr(0, text.find('\0')); !text.empty();) {
        char32_t c;
        const std::size_t length = Common::read_C32_from_UTF8(text, c);
        // A length of 0 means malformed input. It has to throw, since removing nothing would
        // repeat the loop forever.
        if (length == 0)
            throw_invalid_argument_exception("from_degree_minute_second: bad utf8 char");
        if (c == U'°' || c == U'º' || c == U'˚' || c == U'⁰')
            result += '*';
        else if (c == U'´' || c == U'’' || c == U'′')
            result += '\'';
        else if (c == U'˝' || c == U'”' || c == U'″')
            result += '"';
        else
            result += text.substr(0, length);
        text.remove_prefix(length);
    }
    return result;
}

} // namespace

std::size_t Spatial_reference_impl::to_GCS(const Points& source, Points& destination) const {
    return move_points(*this, source, destination, &Spatial_reference::get_SR_to_GCS_transform);
}

std::size_t Spatial_reference_impl::from_GCS(const Points& source, Points& destination) const {
    return move_points(*this, source, destination, &Spatial_reference::get_GCS_to_SR_transform);
}

int write_military_grid(const pe_object_t* gcs, int n, const double (*points)[2], int digits,
                        bool rounding, int mode, char* const* texts) {
    // The digits matter only if there is something to write: with no points, a negative number
    // passes.
    if (digits < 0 && n > 0)
        throw_invalid_argument_exception("to_military_grid: numOfDigits");
    return pe_geog_to_mgrs_extended(gcs, n, points, digits, rounding, mode, texts);
}

int read_degrees(const pe_object_t* gcs, int n, const char* const* texts, double (*points)[2]) {
    // Owns the converted texts while `strings` points into them, so it must live until the engine
    // returns. The pointers are taken only after all texts are in place, because assigning a
    // string may move its characters. None of `texts` may be null.
    Notation_texts plain(n);
    std::transform(texts, texts + n, plain.begin(), with_ascii_marks);
    std::vector<const char*> strings(n);
    std::ranges::transform(plain, strings.begin(), &std::string::c_str);
    return pe_dms_to_geog(gcs, n, strings.data(), points);
}

Notation_texts write_notation(const Spatial_reference& reference, const Notation_writer& writer,
                              const Notation_points& points) {
    const auto& impl = Spatial_reference_impl::of(reference);
    const PE::PeGeogcs& gcs = impl.get_value().get_geogcs();
    // A copy, because the points are moved in place and the caller's must stay as they are.
    Notation_points moved = points;
    check_all_moved(impl.to_GCS(moved, moved), moved);

    // One block holds all the texts, each in a slot of `buffer_size` characters: with a size of
    // 20, the third text starts at 40. The engine fills the slots through `buffers`.
    std::vector<char> block(moved.size() * writer.buffer_size);
    std::vector<char*> buffers(moved.size());
    for (std::size_t i = 0; i < moved.size(); ++i)
        buffers[i] = &block[i * writer.buffer_size];
    check_all_converted(
        writer.write(gcs.getObj(), moved.size(), as_pairs(moved.data()), buffers.data()), moved);
    // Copies each slot up to its terminator into a string of its own, before the block is
    // released.
    return {buffers.begin(), buffers.end()};
}

Notation_points read_notation(const Spatial_reference& reference, const Notation_reader& reader,
                              const Notation_texts& texts) {
    const auto& impl = Spatial_reference_impl::of(reference);
    const PE::PeGeogcs& gcs = impl.get_value().get_geogcs();
    // These point into the caller's strings and are used only during this call.
    std::vector<const char*> strings(texts.size());
    std::ranges::transform(texts, strings.begin(), &std::string::c_str);

    Notation_points points(texts.size());
    // The count is checked before the points are moved, so that points the engine has not filled
    // in are never projected.
    check_all_converted(
        reader.read(gcs.getObj(), points.size(), strings.data(), as_pairs(points.data())), points);
    check_all_moved(impl.from_GCS(points, points), points);
    return points;
}

Notation_texts Spatial_reference::to_military_grid(Mgrs_conversion_mode mode, int digits,
                                                   bool rounding, bool add_spaces,
                                                   const Points& points) const {
    // Spaces are a bit of the mode here, joined to the style by the bitwise or.
    return write_notation(*this,
                          {PE_MGRS_BUFFER_SIZE, write_military_grid, digits, rounding,
                           engine_mode(mode) | (add_spaces ? PE_MGRS_SPACES : 0)},
                          points);
}

Notation_points Spatial_reference::from_military_grid(const Texts& texts,
                                                      Mgrs_conversion_mode mode) const {
    return read_notation(*this, {pe_mgrs_to_geog_extended, engine_mode(mode)}, texts);
}

Notation_texts Spatial_reference::to_united_states_national_grid(int digits, bool rounding,
                                                                 bool add_spaces,
                                                                 const Points& points) const {
    // Unlike the military grid, this function of the engine takes the spaces as an argument of its
    // own, after the rounding.
    return write_notation(
        *this, {PE_MGRS_BUFFER_SIZE, pe_geog_to_usng, digits, rounding, add_spaces}, points);
}

Notation_points Spatial_reference::from_united_states_national_grid(const Texts& texts) const {
    // A reader without options converts from the bare function.
    return read_notation(*this, pe_usng_to_geog, texts);
}

Notation_texts Spatial_reference::to_universal_transverse_mercator(Utm_conversion_mode_flags flags,
                                                                   bool add_spaces,
                                                                   const Points& points) const {
    // Hemisphere letters and spaces are independent bits of one argument. Reading below passes
    // only the first, as it has no parameter for spaces.
    return write_notation(
        *this,
        {PE_UTM_BUFFER_SIZE, pe_geog_to_utm, engine_mode(flags) | (add_spaces ? PE_UTM_SPACES : 0)},
        points);
}

Notation_points
Spatial_reference::from_universal_transverse_mercator(Utm_conversion_mode_flags flags,
                                                      const Texts& texts) const {
    return read_notation(*this, {pe_utm_to_geog, engine_mode(flags)}, texts);
}

Notation_texts Spatial_reference::to_world_geographic_reference(const Points& points, int digits,
                                                                bool rounding) const {
    return write_notation(*this, {PE_GEOREF_BUFFER_SIZE, pe_geog_to_georef, digits, rounding},
                          points);
}

Notation_points Spatial_reference::from_world_geographic_reference(const Texts& texts) const {
    return read_notation(*this, pe_georef_to_geog, texts);
}

Notation_texts Spatial_reference::to_global_area(const Points& points) const {
    return write_notation(*this, {PE_GARS_BUFFER_SIZE, pe_geog_to_gars}, points);
}

Notation_points Spatial_reference::from_global_area(const Texts& texts,
                                                    Global_area_conversion_mode_flags flags) const {
    // The text names an area, and the flag decides which of its points is returned: the lower left
    // corner, or the centre for every other value.
    const bool is_corner = flags == Global_area_conversion_mode_flags::lower_left;
    return read_notation(*this, {pe_gars_to_geog, is_corner ? PE_GARS_LOWER_LEFT : PE_GARS_CENTER},
                         texts);
}

// This and the next two differ only in the engine's function; the buffer size is the same, and
// `digits` goes to the engine unchecked.
Notation_texts Spatial_reference::to_degree_minute_second(const Points& points, int digits) const {
    return write_notation(*this, {PE_DEGREES_BUFFER_SIZE, pe_geog_to_dms, digits}, points);
}

Notation_texts Spatial_reference::to_degree_decimal_minute(const Points& points, int digits) const {
    return write_notation(*this, {PE_DEGREES_BUFFER_SIZE, pe_geog_to_ddm, digits}, points);
}

Notation_texts Spatial_reference::to_decimal_degree(const Points& points, int digits) const {
    return write_notation(*this, {PE_DEGREES_BUFFER_SIZE, pe_geog_to_dd, digits}, points);
}

Notation_points Spatial_reference::from_degree_minute_second(const Texts& texts) const {
    // Goes through `read_degrees` rather than straight to the engine, so that typographic marks
    // are replaced first.
    return read_notation(*this, read_degrees, texts);
}

} // namespace Vorl_runtimecore::Geometry
