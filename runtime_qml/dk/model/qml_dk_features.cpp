#include "runtime_qml/dk/model/qml_dk_features.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/qml_list.h"

#include <QQmlListReference>

using namespace VorlRuntimeQt;

QQmlListProperty<QmlGraphic> QmlDKFeaturesAsFeature::features() {
    return objectList<&QmlDKFeaturesAsFeature::featureCount, &QmlDKFeaturesAsFeature::featureAt>(
        this);
}

QmlGraphic* QmlDKFeaturesAsFeature::featureAt(int index) const {
    return getWrapper<Graphic, QmlGraphic>(m_features->feature_at(index));
}

// The graphics go with the runtime's features, since this wrapper may be one that a getter has
// made.
ScriptReferences& QmlDKFeaturesAsFeature::keptGraphics() const {
    return ScriptReferences::of(m_features.get(), "graphics");
}

// A graphic that is made from JSON becomes the script's, like any other.
QmlDKFeaturesAsFeature::Graphics QmlDKFeaturesAsFeature::keepGraphics(const QVariant& value,
                                                                      ScriptReferences& kept) {
    const int type = JsonUtility::unwrapped(value).userType();
    const bool isList = type == QMetaType::QVariantList || type == qMetaTypeId<QQmlListReference>();
    QObject madeHere;
    Graphics graphics = isList ? QmlGraphic::rtGraphics(value, &madeHere)
                               : Graphics{QmlGraphic::rtGraphic(value, &madeHere)};
    for (Graphic*& graphic : graphics) {
        if (graphic && graphic->parent() == &madeHere) {
            QmlGraphic* const wrapper = QmlGraphic(graphic, nullptr).clone();
            kept.keep(wrapper, qjsEngine(this));
            graphic = wrapper->rtGraphic();
        } else {
            kept.keepOwnerOf(graphic, m_features.get());
        }
    }
    return graphics;
}

void QmlDKFeaturesAsFeature::addFeature(const QVariant& feature) {
    qCDebug(QML_DK) << Q_FUNC_INFO << feature;
    const QVariantList one{JsonUtility::unwrapped(feature)};
    m_features->addFeature(keepGraphics(one, keptGraphics()).value(0));
    emit featuresChanged();
}

void QmlDKFeaturesAsFeature::addFeatures(const QVariant& features) {
    m_features->addFeatures(keepGraphics(features, keptGraphics()));
    emit featuresChanged();
}

void QmlDKFeaturesAsFeature::setFeatures(const QVariant& features) {
    ScriptReferences kept;
    m_features->setFeatures(keepGraphics(features, kept));
    keptGraphics() = kept;
    emit featuresChanged();
}

void QmlDKFeaturesAsFeature::clearFeatures() {
    const bool hadFeatures = m_features->feature_count() > 0;
    m_features->clearFeatures();
    keptGraphics().clear();
    if (hadFeatures)
        emit featuresChanged();
}

void QmlDKFeaturesAsFeature::setUrl(const QString& url) {
    change(m_features.get(), &Runtime::URL, &Runtime::setURL, url,
           &QmlDKFeaturesAsFeature::urlChanged);
}

void QmlDKFeaturesAsLayer::setSpatialFilter(QmlSpatialFilter* filter) {
    const bool given =
        acceptObject("spatialFilter", &QmlDKFeaturesAsLayer::setSpatialFilter, filter);
    const SpatialFilter former = m_features->spatialFilter();
    const SpatialFilter current = given ? filter->rtValue() : SpatialFilter();
    m_features->setSpatialFilter(current);
    if (current.spatialRelationship() != former.spatialRelationship() ||
        !readsAlike(current.geometry(), former.geometry()))
        emit spatialFilterChanged();
}

QmlDKFeatures* QmlDKFeaturesFactory::create(DKFeatures* features, QObject* parent) {
    if (qobject_cast<DKFeaturesAsFeature*>(features))
        return QmlObject::getWrapper<DKFeaturesAsFeature, QmlDKFeaturesAsFeature>(features, parent);
    return QmlObject::getWrapper<DKFeaturesAsLayer, QmlDKFeaturesAsLayer>(
        qobject_cast<DKFeaturesAsLayer*>(features), parent);
}
