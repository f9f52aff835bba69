/*
 * Lets QML set up a runtime PositionLayer and feed it from a PositionSource. The script's source
 * never reaches the runtime itself: an adapter owned by this object stands between them, and a new
 * source gets a new adapter. Symbol getters build a fresh wrapper from the runtime's symbol, while
 * setters pass on the wrapper's runtime symbol.
 */
#include "runtime_qml/position/qml_position_layer.h"

#include "runtime_qml/base/lent_parts.h"
#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/position/qml_position_source.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

// Only a runtime layer made here is claimed with ownRtLayer; the constructor that wraps an
// existing one does not do so.
QmlPositionLayer::QmlPositionLayer(QObject* parent) : QmlPositionLayer(new PositionLayer, parent) {
    ownRtLayer();
}

QmlPositionLayer::QmlPositionLayer(const QVariantMap& json, QObject* parent)
    : QmlPositionLayer(parent) {
    initializeProperties(json);
}

GraphicsLayer* QmlPositionLayer::createRtLayer(RenderingMode mode) const {
    auto* const layer = new PositionLayer(mode);
    // The settings are read from the present layer, which must therefore still exist here.
    layer->takeSettingsOf(*rtPositionLayer());
    return layer;
}

// The source may be a child, and its end must not be told to what is left of this object.
QmlPositionLayer::~QmlPositionLayer() {
    // This also cuts the connection to the source's `destroyed`, whose context is the adapter.
    // QObject's destructor deletes the children only later.
    delete m_adapter;
}

QObject* QmlPositionLayer::declarativePositionSource() const {
    return LentParts::lend(this, "positionSource",
                           m_adapter ? m_adapter->declarativeSource() : nullptr);
}

void QmlPositionLayer::setDeclarativePositionSource(QObject* source) {
    qCDebug(QML_LAYER) << Q_FUNC_INFO << source;
    // Null must go on even if the getter gives null too: when a source is being destroyed, the
    // adapter's QPointer to it is already cleared, yet the adapter itself still has to be removed.
    if (source && source == declarativePositionSource())
        return;
    const bool hadSource = m_adapter;
    delete std::exchange(m_adapter, nullptr);
    // `adapt` gives null for null and, after raising an error, for an object of the wrong class,
    // so that leaves the layer without its former source.
    if (auto* const adapter = QmlPositionSource::adapt(source, this))
        m_adapter = adapter;
    rtPositionLayer()->setPositionSource(m_adapter);
    // Only null following null stays silent. A refused object that ends a former source is still
    // told as a change.
    if (hadSource || m_adapter)
        emit positionSourceChanged();
}

QmlLineSymbol* QmlPositionLayer::trailSymbol() const {
    return writablePart(
        this, "trailSymbol",
        qobject_cast<QmlLineSymbol*>(QmlSymbolFactory::create(rtPositionLayer()->trailSymbol())));
}

void QmlPositionLayer::setTrailSymbol(QmlLineSymbol* symbol) {
    const bool given = acceptObject("trailSymbol", &QmlPositionLayer::setTrailSymbol, symbol);
    const auto former = rtPositionLayer()->trailSymbol();
    // If the argument was not accepted, it is not dereferenced, and a default symbol takes its
    // place.
    rtPositionLayer()->setTrailSymbol(given ? symbol->rtLineSymbol() : LineSymbol());
    // Both values come from the layer, so the comparison rests on what it really holds and not on
    // the argument.
    tellIfOther(former, rtPositionLayer()->trailSymbol(), &QmlPositionLayer::trailSymbolChanged);
}

QmlMarkerSymbol* QmlPositionLayer::defaultSymbol() const {
    return writablePart(this, "defaultSymbol",
                        qobject_cast<QmlMarkerSymbol*>(
                            QmlSymbolFactory::create(rtPositionLayer()->defaultSymbol())));
}

void QmlPositionLayer::setDefaultSymbol(QmlMarkerSymbol* symbol) {
    const bool given = acceptObject("defaultSymbol", &QmlPositionLayer::setDefaultSymbol, symbol);
    const auto former = rtPositionLayer()->defaultSymbol();
    rtPositionLayer()->setDefaultSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, rtPositionLayer()->defaultSymbol(),
                &QmlPositionLayer::defaultSymbolChanged);
}

QmlMarkerSymbol* QmlPositionLayer::courseSymbol() const {
    return writablePart(this, "courseSymbol",
                        qobject_cast<QmlMarkerSymbol*>(
                            QmlSymbolFactory::create(rtPositionLayer()->courseSymbol())));
}

void QmlPositionLayer::setCourseSymbol(QmlMarkerSymbol* symbol) {
    const bool given = acceptObject("courseSymbol", &QmlPositionLayer::setCourseSymbol, symbol);
    const auto former = rtPositionLayer()->courseSymbol();
    rtPositionLayer()->setCourseSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, rtPositionLayer()->courseSymbol(), &QmlPositionLayer::courseSymbolChanged);
}

// Null if the factory makes another kind of symbol from what the layer holds.
QmlMarkerSymbol* QmlPositionLayer::trackPointSymbol() const {
    return writablePart(this, "trackPointSymbol",
                        qobject_cast<QmlMarkerSymbol*>(
                            QmlSymbolFactory::create(rtPositionLayer()->trackPointSymbol())));
}

void QmlPositionLayer::setTrackPointSymbol(QmlMarkerSymbol* symbol) {
    const bool given =
        acceptObject("trackPointSymbol", &QmlPositionLayer::setTrackPointSymbol, symbol);
    const auto former = rtPositionLayer()->trackPointSymbol();
    rtPositionLayer()->setTrackPointSymbol(given ? symbol->rtMarkerSymbol() : MarkerSymbol());
    tellIfOther(former, rtPositionLayer()->trackPointSymbol(),
                &QmlPositionLayer::trackPointSymbolChanged);
}
