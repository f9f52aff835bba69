/*
 * Runs the four operations of a locator for QML. Each call hands its request to the runtime
 * locator inside the `start` of its own operation object, which follows that locator's signals for
 * completion and failure. `useLocator` ties all four to a locator, and has to run before any of
 * them, since they use `m_locator` without a check.
 */
#include "runtime_qml/geocode/qml_locator.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qt/core/exception.h"
#include "utility_qt/plain_value.h"

#include <optional>

using VorlRuntimeQt::Exception;
using VorlRuntimeQt::Locator;

namespace {

// A null wrapper becomes an empty spatial reference, which stands for the locator's own.
VorlRuntimeQt::SpatialReference outReferenceOf(const QmlSpatialReference* wrapper) {
    return wrapper ? wrapper->rtSpatialReference() : VorlRuntimeQt::SpatialReference();
}

// An element of a batch's list. It may be the row of a model.
VorlRuntimeQt::Text_map fieldsOf(const QVariant& address) {
    const QVariant row =
        address.userType() == QMetaType::QVariantMap ? address : PlainValue(address).value();
    if (row.userType() != QMetaType::QVariantMap)
        qWarning().noquote() << "An address is an object with its fields, not"
                             << QmlObject::described(address);
    // Something that is no object still yields an entry after the warning, so the batch has as
    // many entries as the list it was given.
    return Utility::toStringMap(row.toMap());
}

} // namespace

void QmlLocator::useLocator(Locator* locator) {
    // A handler of one abandoned operation may start another, which the new locator must then
    // answer.
    QSignalBlocker quiet(this);
    // Read before `follow` ties the operations to the new locator.
    const bool wasFinding = m_find.isInProgress(), wasGeocoding = m_geocode.isInProgress();
    replaceRtObject(m_locator, locator);
    // The kept description belongs to the former locator, so the next read must ask the new one.
    m_info.clear();
    m_find.follow(locator, &Locator::findComplete, &Locator::findError);
    m_geocode.follow(locator, &Locator::geocodeComplete,
                     qOverload<const VorlRuntimeQt::ServiceError&>(&Locator::geocodeError));
    m_reverse.follow(locator, &Locator::reverseGeocodeComplete, &Locator::reverseGeocodeError);
    m_batch.follow(locator, &Locator::batchGeocodeComplete, &Locator::batchGeocodeError);
    // The overload with a message is only logged; the one above settles the status.
    connect(locator,
            qOverload<const QString&, const VorlRuntimeQt::ServiceError&>(&Locator::geocodeError),
            this, [](const QString& message) { qCDebug(QML_GEOCODE) << message; });
    // Signals must flow again before the two below, or these would be lost.
    quiet.unblock();
    // Only find and geocode ever show InProgress, so only their visible status can change by being
    // given up.
    if (wasFinding)
        emit findStatusChanged();
    if (wasGeocoding)
        emit geocodeStatusChanged();
}

void QmlLocator::find(QmlLocatorFindParameters* findParams) {
    std::optional<VorlRuntimeQt::LocatorFindParameters> parameters;
    if (findParams)
        parameters = findParams->rtValue(); // a handler may destroy the wrapper
    // A null argument is refused in here, so that it counts as a failure of this find and not as
    // an error of the call.
    m_find.start([&] {
        if (!parameters)
            throw Exception(refusalOfNull(QmlLocatorFindParameters::staticMetaObject));
        qCDebug(QML_GEOCODE) << Q_FUNC_INFO << parameters->toString();
        m_locator->find(*parameters);
    });
}

void QmlLocator::geocode(const QVariantMap& addressFields, const QStringList& outFields,
                         QmlSpatialReference* outSR) {
    m_geocode.start([&] {
        qCDebug(QML_GEOCODE) << Q_FUNC_INFO << addressFields << outFields;
        m_locator->geocode(Utility::toStringMap(addressFields), outFields, outReferenceOf(outSR));
    });
}

void QmlLocator::batchGeocode(const QVariantList& addresses, QmlSpatialReference* outSR) {
    // All addresses are turned into texts before the batch starts.
    QList<VorlRuntimeQt::Text_map> texts;
    for (const QVariant& address : addresses)
        texts.append(fieldsOf(address));
    qCDebug(QML_GEOCODE) << Q_FUNC_INFO << texts;
    m_batch.start([&] { m_locator->batchGeocode(texts, outReferenceOf(outSR)); });
}

void QmlLocator::reverseGeocode(QmlPoint* point, double distance, QmlSpatialReference* outSR) {
    qCDebug(QML_GEOCODE) << Q_FUNC_INFO;
    m_reverse.start([&] {
        if (!point)
            throw Exception(refusalOfNull(QmlPoint::staticMetaObject));
        m_locator->reverseGeocode(point->rtPoint(), distance, outReferenceOf(outSR));
    });
}

// A service locator waits for its service, and anything may happen meanwhile.
QmlLocatorServiceInfo* QmlLocator::locatorServiceInfo() {
    // Notices if the wrapper is destroyed during the wait.
    const QPointer<QmlLocator> alive(this);
    const VorlRuntimeQt::LocatorServiceInfo info = m_locator->locatorServiceInfo();
    // An equal description keeps its wrapper, and so the lists that views may be showing.
    const auto isCurrent = [&](const QmlLocatorServiceInfo& kept) {
        return kept.rtValue() == info;
    };
    const auto make = [&] { return newScriptObject<QmlLocatorServiceInfo>(info); };
    // Slot 0 is the only one in use. If this object is gone, `m_info` is gone too, so a fresh
    // wrapper is made from the local copy.
    return alive ? m_info.at(this, 0, isCurrent, make) : make();
}
