/*
 * Holds the steps that readers and writers of service descriptions share. Two of them work on the
 * raw bytes before any tree of variants exists: danger_in refuses a description by its size, and
 * without_surplus_classes cuts long lists of renderer classes. The others turn variants into
 * points, envelopes, geometry types and spatial references, or back. They keep no state, so each
 * can be called by itself.
 */
#include "runtime_qt/services/base/service_json.h"

#include "core/common/exception.h"
#include "core/common/json_parser.h"
#include "core/map_renderer/renderers/kept_classes.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/geometry_engine.h"

#include <algorithm>

namespace VorlRuntimeQt::Service_json {

namespace {

// Gives NaN for a member that is missing or not a number, because 0 would pass for a real
// coordinate.
double coordinate(const QVariantMap& json, const char* key) {
    bool is_number = false;
    const double value = json.value(key).toDouble(&is_number);
    return is_number ? value : qQNaN();
}

SpatialReference reference_of(const QVariantMap& json) {
    return SpatialReference::fromVariantMap(json.value("spatialReference").toMap());
}

} // namespace

QString danger_in(const QByteArray& description, int most_values) {
    constexpr int most_bytes = 16 << 20;
    // Commas bound the number of values without parsing: [1,2,3] has two. Those inside strings
    // count too, so long texts reach the limit sooner. Both limits are inclusive.
    const bool is_harmless =
        description.size() <= most_bytes && std::ranges::count(description, ',') <= most_values;
    return is_harmless ? QString() : "The layer's description is too large.";
}

// Copies the text in stretches, leaving out the surplus; `read` is where the next stretch starts.
// If `most` were 3, an array of six classes would keep those at 0 to 3, and copying would go on at
// its closing bracket, so the comma after the fourth goes as well.
QByteArray without_surplus_classes(const QByteArray& description) {
    using Vorl_runtimecore::Common::JSON_token;
    const std::string_view text(description.constData(), std::size_t(description.size()));
    auto json = Vorl_runtimecore::Common::JSON_parser::borrowing(text);
    QByteArray kept;
    std::size_t read = 0;
    const auto keep_until = [&](std::size_t end) {
        kept.append(text.data() + read, int(end - read));
    };
    try {
        while (json.next_token() != JSON_token::none) {
            if (json.current_token() != JSON_token::field_name)
                continue;
            const std::string_view name = json.current_string_view();
            const bool has_classes = name == "uniqueValueInfos" || name == "classBreakInfos";
            if (!has_classes || json.next_token() != JSON_token::start_array)
                continue;
            std::size_t end = 0;
            for (std::size_t i = 0; json.next_token() != JSON_token::end_array; ++i) {
                // Steps over the whole class, so that the end of an array inside it is not taken
                // for the end of the list.
                json.skip_children();
                if (i == Vorl_runtimecore::Map_renderer::Kept_classes::most)
                    end = json.current_token_end_index();
            }
            if (end > 0) {
                keep_until(end);
                read = json.current_token_start_index();
            }
        }
    } catch (const Vorl_runtimecore::Common::Exception&) {
        // Drops what has been copied so far, even if a list was already cut.
        return description;
    }
    // Still 0 when no list was cut, and then the original is returned without copying its bytes.
    if (read == 0)
        return description;
    keep_until(text.size());
    return kept;
}

QVariantMap parse(const QString& json) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    return map;
}

Point read_point(const QVariantMap& json) {
    return {coordinate(json, "x"), coordinate(json, "y"), reference_of(json)};
}

Envelope read_envelope(const QVariantMap& json) {
    return {coordinate(json, "xmin"), coordinate(json, "ymin"), coordinate(json, "xmax"),
            coordinate(json, "ymax"), reference_of(json)};
}

GeometryType Geometry_type_codec::read(const QVariant& json) {
    return GeometryEngine::toGeometryTypefromString(json.toString());
}

QVariant Geometry_type_codec::write(GeometryType type) {
    return text(GeometryEngine::toStringfromGeometryType(type));
}

SpatialReference read_reference(const QVariant& json) {
    bool is_id = false;
    // The id is tried first, for both 4326 and "4326". A text such as {"wkid":4326} does not
    // convert to a number and is parsed as an object below.
    if (const int id = json.toInt(&is_id); is_id)
        return SpatialReference(id);
    const bool is_text = json.userType() == QMetaType::QString;
    return SpatialReference::fromVariantMap(is_text ? parse(json.toString()) : json.toMap());
}

QVariant write_reference(const SpatialReference& reference) {
    return reference.isEmpty() ? QVariant() : parse(reference.toJson());
}

Envelope initial_extent_in(const SpatialReference& reference, const Envelope& initial,
                           const Envelope& full) {
    const SpatialReference& own = initial.spatialReference();
    const SpatialReference& wanted = reference.isEmpty() ? full.spatialReference() : reference;
    // There is nothing to project, or no reference to project from or to. With an empty service
    // reference and both extents in 4326, the initial one is returned as it is.
    if (initial.isEmpty() || own.isEmpty() || wanted.isEmpty() || own == wanted)
        return initial;
    return GeometryEngine::projectedEnvelope(initial, wanted);
}

QString dump(const SpatialReference& reference) {
    return '{' + QString::number(reference.wkid()) + ',' + reference.text() + '}';
}

} // namespace VorlRuntimeQt::Service_json
