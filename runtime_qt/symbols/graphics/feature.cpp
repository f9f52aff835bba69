/*
 * Keeps a feature's geometry and attributes in a core graphic and converts them from and to Qt
 * values and JSON. Either part may still be unread: described() and shape() fetch it at the first
 * need, even in const calls, and a shape that comes first waits in shape_ for the graphic. New
 * content goes through the holder, under the graphic's id, where there is one, and otherwise
 * straight into the graphic. The setters call told() once the new content is stored.
 */
#include "runtime_qt/symbols/graphics/feature.h"

#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/point.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/symbols/core_values.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"
#include "runtime_qt/symbols/graphics/graphic_holder.h"

#include <QDateTime>
#include <QUuid>

#include <cmath>

namespace VorlRuntimeQt {

using Vorl_runtimecore::Values::Attribute_map;
using Vorl_runtimecore::Values::Variant;

namespace {

// JSON does not tell 2.0 from 2.
Variant number_from_JSON(double number) {
    // Whole numbers become integers, so 2.0 gives a 32-bit 2 and 3000000000.0 a 64-bit number,
    // while 2.5 stays a double. Beyond 2^53 a double no longer tells neighbouring integers apart,
    // so it stays as it is.
    if (number != std::trunc(number) || std::abs(number) > 0x1p53)
        return number;
    if (number < INT_MIN || number > INT_MAX)
        return std::int64_t(number);
    return std::int32_t(number);
}

// Nothing for an object or an array.
std::optional<Variant> attribute_from_JSON(const QVariant& value) {
    switch (value.userType()) {
    case QMetaType::QVariantMap:
    case QMetaType::QVariantHash:
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        return std::nullopt;
    case QMetaType::Double:
        // The casts to integers need a finite number, so NaN and the infinities become null here.
        return std::isfinite(value.toDouble()) ? number_from_JSON(value.toDouble())
                                               : Variant::Null{};
    // Texts need their own case, since isNull() in the default branch could turn an empty one into
    // null.
    case QMetaType::QString: // a script's "" arrives as a null string
        return to_core_text(value.toString());
    default:
        if (value.isNull())
            return Variant::Null{};
        // A map from a script may hold what JSON has only a text for, such as a URL.
        Variant converted = to_runtime_variant(value);
        if (converted.type() == Variant::Type::empty)
            return to_core_text(value.toString());
        return converted;
    }
}

Attribute_map attributes_from_JSON(const QVariantMap& json) {
    Attribute_map attributes;
    attributes.reserve(std::size_t(json.size()));
    for (auto entry = json.begin(); entry != json.end(); ++entry) {
        // A nested value loses its whole entry, whereas a null keeps its name with a null value.
        if (auto value = attribute_from_JSON(entry.value()))
            attributes.emplace_hint(attributes.end(), to_core_text(entry.key()), std::move(*value));
    }
    return attributes;
}

QVariantMap attributes_to_JSON(QVariantMap attributes) {
    for (QVariant& value : attributes) {
        // JSON has no type for either, so reading the text back gives a number or a string: one
        // second after the epoch is written as 1000 and returns as the integer 1000.
        if (value.userType() == QMetaType::QDateTime)
            value = value.toDateTime().toMSecsSinceEpoch();
        else if (value.userType() == QMetaType::QUuid)
            value = value.toUuid().toString();
    }
    return attributes;
}

void store_attributes(Core_renderer::Graphic& core, Graphic_holder* holder,
                      Attribute_map attributes) {
    // A held graphic is changed through its holder, which finds it by id; writing to the core
    // directly would pass the holder by.
    if (holder)
        holder->set_held_attributes(core.id(), std::move(attributes));
    else
        core.set_attributes(std::move(attributes));
}

// In any letter case.
bool is_name(const QString& name, const std::string& known) {
    // An ASCII name has one byte per character, so the lengths can be compared first and no
    // QString is built. In other names they differ: "é" is two bytes but one QChar.
    if (std::ranges::all_of(known, [](char c) { return std::uint8_t(c) < 0x80; }))
        return std::size_t(name.size()) == known.size() &&
               name.compare(QLatin1String(known.data(), int(known.size())), Qt::CaseInsensitive) ==
                   0;
    return name.compare(QString::fromStdString(known), Qt::CaseInsensitive) == 0;
}

// Most shapes that scripts give are plain points, which need no detour through JSON text.
Geometry geometry_from(const QVariantMap& shape) {
    // A missing coordinate or one given as text becomes NAN, which sends the shape to the JSON
    // reader below.
    const auto coordinate = [&](const QString& name) {
        const QVariant value = shape.value(name);
        const bool is_number =
            value.userType() == QMetaType::Double || value.userType() == QMetaType::Int;
        return is_number ? value.toDouble() : NAN;
    };
    // A third key, such as "z" or a spatial reference, would be lost in a plain point, so such
    // shapes take the long way.
    if (shape.size() == 2) {
        const double x = coordinate(QStringLiteral("x"));
        const double y = coordinate(QStringLiteral("y"));
        // The sum is finite only if both numbers are. Two huge ones may overflow it, which merely
        // costs the detour.
        if (std::isfinite(x + y))
            return Point(x, y);
    }
    return GeometryEngine::fromJsonToGeometry(JSON_helper::variant_map_to_JSON(shape));
}

} // namespace

Feature::Feature(const Geometry& geometry, const QVariantMap& attributes, QObject* parent)
    : Object(parent) {
    setGeometry(geometry);
    setAttributes(attributes);
}

// core() is asked before core_ is used, and the graphic is cloned, so later changes to one feature
// do not reach the other.
Feature::Feature(const Feature& other, QObject* parent)
    : Object(parent), core_(other.core() ? other.core_->clone() : nullptr),
      uniqueId_(other.uniqueId_), reference_(other.reference_) {}

const Feature::Core& Feature::described() const {
    // The flag is cleared before the read, so a call that comes back here meanwhile does not start
    // a second one.
    if (std::exchange(attributesUnread_, false)) {
        core_ = readAttributes();
        // Hands over a shape that was read earlier. One that is read later is put into the graphic
        // by shape() itself.
        core_->set_geometry(std::move(shape_));
    }
    return core_;
}

const Geometry_impl::Core& Feature::shape() const {
    if (std::exchange(shapeUnread_, false)) {
        shape_ = readShape();
        // Once the attributes are read there is a graphic to take the shape; until then it stays
        // in shape_, and the return below picks the right place.
        if (!attributesUnread_)
            core_->set_geometry(std::move(shape_));
    }
    return core_ ? core_->geometry() : shape_;
}

void Feature::readRest() const {
    // With the shape read first, described() can move it into the graphic as soon as that exists.
    shape();
    described();
}

Core_renderer::Graphic& Feature::ownCore() {
    aboutToChange();
    // Callers get a reference and need no null check: a feature without a graphic receives an
    // empty one here.
    if (!core())
        core_ = Core_renderer::Graphic_2D::create();
    return *core_;
}

Geometry Feature::geometry() const {
    return Geometry_impl::create(shape(), reference_);
}

void Feature::setGeometry(const Geometry& geometry) {
    Core_renderer::Graphic& core = ownCore();
    // A null geometry leaves the present one alone, but the feature has had its graphic since the
    // line above.
    if (geometry.isNull())
        return;
    // No copy is needed: a public geometry never writes to what somebody else holds.
    if (holder_)
        holder_->set_held_geometry(core.id(), geometry);
    else
        core.set_geometry(geometry.getImpl()->core());
    // The reference follows the geometry before told() runs, so whoever reacts sees the two
    // together.
    setSpatialReference(geometry.spatialReference());
    told(Content::Geometry);
}

void Feature::setSpatialReference(const SpatialReference& reference) {
    // An empty reference does not erase a known one, so a geometry without a reference takes on
    // the feature's.
    if (!reference.isEmpty())
        reference_ = reference;
}

QStringList Feature::attributeNames() const {
    QStringList names;
    if (described()) {
        for (const auto& [name, value] : core_->get_attributes_const_ref())
            names.append(QString::fromStdString(name));
    }
    return names;
}

QVariantMap Feature::attributes() const {
    return described() ? from_runtime_attributes(core_->get_attributes_const_ref()) : QVariantMap();
}

void Feature::setAttributes(const QVariantMap& attributes) {
    store_attributes(ownCore(), holder_, to_runtime_attributes(attributes));
    told(Content::Attributes);
}

std::optional<QVariant> Feature::findAttribute(const QString& name) const {
    // Looks up the one attribute and leaves the rest unread.
    if (attributesUnread_)
        return readAttribute(name);
    if (core_) {
        // The search ignores letter case, and the first match in the map's order wins. Setting and
        // removing use the exact spelling: setting "name" beside "NAME" adds a second entry.
        for (const auto& [known, value] : core_->get_attributes_const_ref()) {
            if (is_name(name, known))
                return from_runtime_variant(value);
        }
    }
    return std::nullopt;
}

void Feature::setAttributeValue(const QString& name, const QVariant& value) {
    if (holder_) {
        // The holder takes only whole maps, so a copy is changed in one place and handed back.
        Attribute_map attributes = core_->get_attributes();
        attributes[to_core_text(name)] = to_runtime_variant(value);
        holder_->set_held_attributes(core_->id(), std::move(attributes));
    } else {
        ownCore().set_attribute(to_core_text(name), to_runtime_variant(value));
    }
    told(Content::Attributes);
}

void Feature::removeAttribute(const QString& name) {
    if (!core())
        return;
    Attribute_map attributes = core_->get_attributes();
    // If no such name exists, this ends before ownCore() and told(), and nothing is reported as
    // changed.
    if (attributes.erase(to_core_text(name)) == 0)
        return;
    store_attributes(ownCore(), holder_, std::move(attributes));
    told(Content::Attributes);
}

void Feature::fromJson(const QString& json, const SpatialReference& spatialReference,
                       const QString& objectIdFieldName) {
    QVariantMap map;
    JSON_helper::load_JSON(map, json);
    fromVariantMap(map, spatialReference, objectIdFieldName);
}

void Feature::fromVariantMap(const QVariantMap& json, const SpatialReference& spatialReference,
                             const QString& objectIdFieldName) {
    // Set first, so that a geometry from the JSON that brings its own reference overrides it.
    setSpatialReference(spatialReference);
    // JSON without attributes stores an empty map and so clears the old ones, whereas JSON without
    // a geometry keeps the old shape.
    store_attributes(ownCore(), holder_,
                     attributes_from_JSON(json.value(QStringLiteral("attributes")).toMap()));
    if (!objectIdFieldName.isEmpty()) {
        // The id is taken from the stored attributes, so this must follow the store above. With
        // "OBJECTID" as the field and 7 as its value, uniqueId_ becomes 7; a null keeps the former
        // id.
        const QVariant id =
            from_runtime_variant(core_->get_attribute(to_core_text(objectIdFieldName)));
        if (!id.isNull())
            uniqueId_ = id.toLongLong();
    }
    if (const QVariantMap shape = json.value(QStringLiteral("geometry")).toMap(); !shape.isEmpty())
        setGeometry(geometry_from(shape));
}

QString Feature::toJson(const SpatialReference& spatialReference) const {
    return JSON_helper::variant_map_to_JSON(toVariantMap(spatialReference));
}

QVariantMap Feature::toVariantMap(const SpatialReference& spatialReference) const {
    QVariantMap json;
    if (QVariantMap values = attributes(); !values.isEmpty())
        json.insert(QStringLiteral("attributes"), attributes_to_JSON(std::move(values)));
    if (Geometry shape = geometry(); !shape.isNull()) {
        // Projecting needs both references. If either is empty, the coordinates are written as
        // they stand.
        if (!spatialReference.isEmpty() && !reference_.isEmpty() && spatialReference != reference_)
            shape = GeometryEngine::project(shape, spatialReference);
        // The engine writes JSON text, which is loaded into a map again so that it nests as an
        // object and not as a string.
        QVariantMap written;
        JSON_helper::load_JSON(
            written, GeometryEngine::geometryToJson(Wrap_around_util::within_world(shape)));
        json.insert(QStringLiteral("geometry"), written);
    }
    return json;
}

} // namespace VorlRuntimeQt
