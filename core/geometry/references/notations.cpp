// Coordinates as text and back, a pair of functions for each notation.
//
// A new notation needs
// - a writer and a reader in a file of its own in core/pe_rs/notations/, declared in notations.h
//   there, and their class in core/pe_rs/facade/notations.h;
// - a pair of functions here, which spatial_reference.h declares;
// - for apps, its functions in coordinate_conversion.h and .cpp of runtime_qt/geometry/, and for
// QML
//   in qml_coordinate_conversion.h and .cpp and qml_point.h and .cpp of runtime_qml/geometry/.

#include "core/pe_rs/facade/notations.h"

#include "core/common/string_utils.h"
#include "core/geometry/projecting/operator_project.h"
#include "core/geometry/references/spatial_reference_impl.h"

namespace Vorl_runtimecore::Geometry {
namespace {

using Notation_points = Spatial_reference::Points;
using Notation_texts = Spatial_reference::Texts;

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
    if (&source != &destination)
        std::ranges::copy(source, destination.begin());
    return source.size();
}

void check_all_moved(std::size_t moved, const Notation_points& points) {
    if (moved < points.size())
        throw_invalid_argument_exception("c_error_coordinates_out_of_range");
}

void check_all_converted(int converted, const Notation_points& points) {
    if (std::cmp_not_equal(converted, points.size()))
        throw_Notation_conversion_exception();
}

// `write` is a writer of the engine, and `options` are its arguments between points and texts.
template <class Write, class... Options>
Notation_texts write_notation(const Spatial_reference& reference, Notation_points points,
                              std::size_t buffer_size, Write write, Options... options) {
    const auto& impl = Spatial_reference_impl::of(reference);
    const PE::PeGeogcs& gcs = impl.get_value().get_geogcs();
    check_all_moved(impl.to_GCS(points, points), points);

    std::vector<char> block(points.size() * buffer_size);
    std::vector<char*> buffers(points.size());
    for (std::size_t i = 0; i < points.size(); ++i)
        buffers[i] = &block[i * buffer_size];
    check_all_converted(
        write(&gcs, points.size(), as_pairs(points.data()), options..., buffers.data()), points);
    return {buffers.begin(), buffers.end()};
}

template <class Read, class... Options>
Notation_points read_notation(const Spatial_reference& reference, const Notation_texts& texts,
                              Read read, Options... options) {
    const auto& impl = Spatial_reference_impl::of(reference);
    const PE::PeGeogcs& gcs = impl.get_value().get_geogcs();
    std::vector<const char*> strings(texts.size());
    std::ranges::transform(texts, strings.begin(), &std::string::c_str);

    Notation_points points(texts.size());
    check_all_converted(
        read(&gcs, points.size(), strings.data(), options..., as_pairs(points.data())), points);
    check_all_moved(impl.from_GCS(points, points), points);
    return points;
}

int engine_mode(Spatial_reference::Mgrs_conversion_mode mode) {
    using enum Spatial_reference::Mgrs_conversion_mode;
    const bool is_known = mode == automatic || mode == new_style || mode == old_style ||
                          mode == new_with_180_in_zone_01;
    return static_cast<int>(is_known ? mode : old_with_180_in_zone_01);
}

int engine_mode(Spatial_reference::Utm_conversion_mode_flags flags) {
    return flags == Spatial_reference::Utm_conversion_mode_flags::no_mode
               ? 0
               : PE_UTM_HEMISPHERE_LETTERS;
}

// Replaces what people and word processors write for degrees, minutes and seconds.
std::string with_ascii_marks(std::string_view text) {
    std::string result;
    for (text = text.substr(0, text.find('\0')); !text.empty();) {
        char32_t c;
        const std::size_t length = Common::read_C32_from_UTF8(text, c);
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

Notation_texts Spatial_reference::to_military_grid(Mgrs_conversion_mode mode, int digits,
                                                   bool rounding, bool add_spaces,
                                                   const Points& points) const {
    if (digits < 0 && !points.empty() && get_coordinate_system_type() != local)
        throw_invalid_argument_exception("to_military_grid: numOfDigits");
    return write_notation(*this, points, PE_MGRS_BUFFER_SIZE,
                          PE::PeNotationMgrs::geog_to_mgrs_extended, digits, rounding,
                          engine_mode(mode) | (add_spaces ? PE_MGRS_SPACES : 0));
}

Notation_points Spatial_reference::from_military_grid(const Texts& texts,
                                                      Mgrs_conversion_mode mode) const {
    return read_notation(*this, texts, PE::PeNotationMgrs::mgrs_to_geog_extended,
                         engine_mode(mode));
}

Notation_texts Spatial_reference::to_united_states_national_grid(int digits, bool rounding,
                                                                 bool add_spaces,
                                                                 const Points& points) const {
    return write_notation(*this, points, PE_MGRS_BUFFER_SIZE, PE::PeNotationUsng::geog_to_usng,
                          digits, rounding, add_spaces);
}

Notation_points Spatial_reference::from_united_states_national_grid(const Texts& texts) const {
    return read_notation(*this, texts, PE::PeNotationUsng::usng_to_geog);
}

Notation_texts Spatial_reference::to_universal_transverse_mercator(Utm_conversion_mode_flags flags,
                                                                   bool add_spaces,
                                                                   const Points& points) const {
    return write_notation(*this, points, PE_UTM_BUFFER_SIZE, PE::PeNotationUtm::geog_to_utm,
                          engine_mode(flags) | (add_spaces ? PE_UTM_SPACES : 0));
}

Notation_points
Spatial_reference::from_universal_transverse_mercator(Utm_conversion_mode_flags flags,
                                                      const Texts& texts) const {
    return read_notation(*this, texts, PE::PeNotationUtm::utm_to_geog, engine_mode(flags));
}

Notation_texts Spatial_reference::to_world_geographic_reference(const Points& points, int digits,
                                                                bool rounding) const {
    return write_notation(*this, points, PE_GEOREF_BUFFER_SIZE,
                          PE::PeNotationGeoref::geog_to_georef, digits, rounding);
}

Notation_points Spatial_reference::from_world_geographic_reference(const Texts& texts) const {
    return read_notation(*this, texts, PE::PeNotationGeoref::georef_to_geog);
}

Notation_texts Spatial_reference::to_global_area(const Points& points) const {
    return write_notation(*this, points, PE_GARS_BUFFER_SIZE, PE::PeNotationGars::geog_to_gars);
}

Notation_points Spatial_reference::from_global_area(const Texts& texts,
                                                    Global_area_conversion_mode_flags flags) const {
    const bool is_corner = flags == Global_area_conversion_mode_flags::lower_left;
    return read_notation(*this, texts, PE::PeNotationGars::gars_to_geog,
                         is_corner ? PE_GARS_LOWER_LEFT : PE_GARS_CENTER);
}

Notation_texts Spatial_reference::to_degree_minute_second(const Points& points, int digits) const {
    return write_notation(*this, points, PE_DEGREES_BUFFER_SIZE, PE::PeNotationDms::geog_to_dms,
                          digits);
}

Notation_texts Spatial_reference::to_degree_decimal_minute(const Points& points, int digits) const {
    return write_notation(*this, points, PE_DEGREES_BUFFER_SIZE, PE::PeNotationDms::geog_to_ddm,
                          digits);
}

Notation_texts Spatial_reference::to_decimal_degree(const Points& points, int digits) const {
    return write_notation(*this, points, PE_DEGREES_BUFFER_SIZE, PE::PeNotationDms::geog_to_dd,
                          digits);
}

Notation_points Spatial_reference::from_degree_minute_second(const Texts& texts) const {
    if (get_coordinate_system_type() == local)
        throw_invalid_call_exception();
    Texts plain(texts.size());
    std::ranges::transform(texts, plain.begin(), with_ascii_marks);
    return read_notation(*this, plain, PE::PeNotationDms::dms_to_geog);
}

} // namespace Vorl_runtimecore::Geometry
