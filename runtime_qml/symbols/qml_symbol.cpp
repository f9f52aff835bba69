/*
 * Converts symbols from and to JSON and holds what all QML symbols share: taking new content,
 * naming their kind and making a sample image. JSON passes through `readableJson` first, which
 * refuses what is not plain and rewrites the colours at every depth that it searches. `setJson`
 * then builds a candidate, checks its type and only afterwards replaces the symbol and sends the
 * signals. The kind of a symbol also decides which sample geometry its image shows.
 */
#include "runtime_qml/symbols/qml_symbol.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qml/symbols/qml_line_symbol.h"
#include "runtime_qml/symbols/qml_symbol_image.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/multi_path.h"
#include "runtime_qt/geometry/point.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <algorithm>

using namespace VorlRuntimeQt;

bool VorlRuntimeQt::isSameSymbol(const Symbol& one, const Symbol& other) {
    // A shared core settles it at once. Otherwise anchors and alignment are compared beside `==`,
    // so that symbols which differ in one of these count as different, and a null symbol on either
    // side means no match.
    if (one.core() == other.core())
        return true;
    const MarkerSymbol marker(one), otherMarker(other);
    return !one.isNull() && !other.isNull() && marker.xAnchor() == otherMarker.xAnchor() &&
           marker.yAnchor() == otherMarker.yAnchor() &&
           marker.alignment() == otherMarker.alignment() && one == other;
}

namespace {

template <class Shape>
Shape samplePath(std::initializer_list<QPointF> afterOrigin) {
    Shape shape;
    // Each sample starts at the origin, so callers list only the vertices after it.
    shape.startPath(0, 0);
    for (const QPointF& vertex : afterOrigin)
        shape.lineTo(vertex);
    return shape;
}

Geometry defaultPolyline() {
    auto polyline = samplePath<Polyline>({{1, -2}, {2, 0}, {3, -2}});
    // Adds the line from (3, -2) back to (0, 0), so the zigzag ends where it began.
    polyline.closeAllPaths();
    return polyline;
}

Geometry defaultPolygon() {
    auto polygon = samplePath<Polygon>({{0, -3}, {3, -3}, {2, -1}, {2, 0}});
    // The outline runs through (0, 0), (0, -3), (3, -3), (2, -1) and (2, 0), and this line leads
    // back to the origin.
    polygon.closePathWithLine();
    return polygon;
}

// At any depth, since renderers have symbols, and these have outlines.
QVariant withColorArrays(const QVariant& json) {
    if (json.userType() == QMetaType::QVariantList) {
        QVariantList list = json.toList();
        // Only the first element is looked at: a list that starts with a number, such as a colour
        // or a coordinate, is returned as it is, without a walk through its elements.
        if (list.isEmpty() || list.constFirst().userType() != QMetaType::QVariantMap)
            return json;
        std::ranges::transform(list, list.begin(), withColorArrays);
        return list;
    }
    if (json.userType() != QMetaType::QVariantMap)
        return json;
    QVariantMap members = json.toMap();
    // Nested maps come first, then the colours of this one. An outline inside a marker inside a
    // renderer is reached in this way.
    std::ranges::transform(members, members.begin(), withColorArrays);
    QmlSymbol::replaceColors(members);
    for (const char* const name : {"backgroundColor", "borderLineColor"}) { // those of a text
        if (const auto color = members.find(name);
            color != members.end() && color->userType() == QMetaType::QString)
            *color = Utility::toJsonColor(Utility::toColor(*color));
    }
    return members;
}

const char* symbolTypeKey(SymbolType type) {
    // `valueToKey` gives null for a type that the QML enum does not have.
    return QMetaEnum::fromType<QmlEnums::SymbolType>().valueToKey(int(type));
}

} // namespace

Symbol QmlSymbol::rtSymbol(const QVariantMap& json) {
    try {
        // Takes the JSON of a symbol or of a graphic that has one. A failure is logged and yields
        // a null symbol, whereas `setJson` raises an error for the script.
        return Symbol::symbolFromVariantMap(jsonSymbolHelper(json));
    } catch (const std::exception&) {
        qCCritical(QML_SYMBOLOGY) << Q_FUNC_INFO << message_of_current_exception();
        return {};
    }
}

QVariantMap QmlSymbol::toVariantMap(const Symbol& symbol) {
    return symbol.isNull() ? QVariantMap() : JsonUtility::toVariantMap(symbol.toJson());
}

QVariantMap QmlSymbol::readableJson(const QVariant& json) {
    const PlainValue plain(json);
    // The refusal becomes an exception, so callers must catch it: `rtSymbol` logs it, and
    // `setJson` reads inside `succeeds`.
    if (plain.isRefused())
        throw Exception("The symbol cannot be read: " + plain.refusal());
    return withColorArrays(plain.map()).toMap();
}

QVariantMap QmlSymbol::jsonSymbolHelper(const QVariantMap& json) {
    const auto nested = json.find("symbol");
    if (nested == json.end())
        return readableJson(json);
    // A "symbol" member marks the map as that of a graphic. Only this member is converted, and
    // geometry and attributes stay as they were given.
    QVariantMap graphic = json;
    graphic["symbol"] = readableJson(*nested);
    return graphic;
}

void QmlSymbol::replaceColors(QVariantMap& json) {
    // Services write null for no colour at all, which must not become black. CIM has objects.
    if (const auto color = json.find("color");
        color != json.end() && !color->isNull() && color->userType() != QMetaType::QVariantMap)
        *color = Utility::toJsonColor(Utility::toColor(*color));
}

SymbolType QmlSymbol::category(SymbolType type) {
    // Texts count as markers, since they too stand at a point. A type without a case of its own
    // falls under `Symbol`, for which `geometryType` names no particular shape.
    switch (type) {
    case SymbolType::MarkerSymbol:
    case SymbolType::SimpleMarkerSymbol:
    case SymbolType::PictureMarkerSymbol:
    case SymbolType::TextureFontMarkerSymbol:
    case SymbolType::TextSymbol:
        return SymbolType::MarkerSymbol;
    case SymbolType::LineSymbol:
    case SymbolType::SimpleLineSymbol:
        return SymbolType::LineSymbol;
    case SymbolType::FillSymbol:
    case SymbolType::SimpleFillSymbol:
    case SymbolType::PictureFillSymbol:
        return SymbolType::FillSymbol;
    case SymbolType::CompositeSymbol:
        return SymbolType::CompositeSymbol;
    default:
        return SymbolType::Symbol;
    }
}

void QmlSymbol::setJson(const QVariantMap& json) {
    // Read into a separate symbol, so that JSON which fails or has the wrong type leaves the
    // present one untouched.
    Symbol candidate;
    if (!succeeds([&] { candidate = Symbol::symbolFromVariantMap(readableJson(json)); },
                  QmlEnums::CategoryProperty))
        return;
    const SymbolType type = rtSymbol().symbolType();
    // A symbol of the general type takes on any kind. Others accept only their own: a wrapper for
    // simple lines, for example, must not end up holding a marker.
    if (type != SymbolType::Symbol && type != candidate.symbolType()) {
        return raiseError(QmlEnums::CategoryProperty,
                          QString("Incompatible symbol: %1 cannot be read from a %2.")
                              .arg(symbolTypeString(), symbolTypeKey(candidate.symbolType())));
    }
    // Through the virtual `rtSymbol` this reaches the member of the derived class. It has to come
    // before `emitAllChanged`, whose override for picture markers reads the new symbol.
    rtSymbol() = candidate;
    emitAllChanged();
}

QString QmlSymbol::symbolTypeString() const {
    return symbolTypeKey(rtSymbol().symbolType());
}

QmlSymbolImage* QmlSymbol::symbolImage(QmlGeometry* geometry, const QColor& backgroundColor) {
    // Without a geometry from the caller, the image shows the sample that suits the kind of
    // symbol.
    auto* image = newScriptObject<QmlSymbolImage>(
        rtSymbol(), geometry ? geometry->rtGeometry() : defaultGeometry(), backgroundColor, this);
    // As its parent, this symbol takes the image along: so a script that keeps only the image has
    // to keep the symbol from the collector too.
    if (QJSEngine* engine = qjsEngine(this))
        engine->newQObject(image).setProperty("_parent", engine->toScriptValue<QObject*>(this));
    return image;
}

QmlEnums::GeometryType QmlSymbol::geometryType() const {
    switch (category(rtSymbol().symbolType())) {
    case SymbolType::MarkerSymbol:
        return QmlEnums::GeometryTypePoint;
    case SymbolType::LineSymbol:
        return QmlEnums::GeometryTypePolyline;
    case SymbolType::FillSymbol:
        return QmlEnums::GeometryTypePolygon;
    default:
        return QmlEnums::GeometryTypeGeometry;
    }
}

Geometry QmlSymbol::defaultGeometry() const {
    // Only points, lines and areas have a sample. A composite symbol gets an empty geometry and a
    // warning in the log, so its callers should pass a geometry.
    switch (geometryType()) {
    case QmlEnums::GeometryTypePoint:
        return Point(0, 0);
    case QmlEnums::GeometryTypePolyline:
        return defaultPolyline();
    case QmlEnums::GeometryTypePolygon:
        return defaultPolygon();
    default:
        qCWarning(QML_SYMBOLOGY) << Q_FUNC_INFO << "Default geometry";
        return {};
    }
}
