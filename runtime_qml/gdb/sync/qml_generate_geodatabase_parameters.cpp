/*
 * Fills in which part of a feature service goes into a new geodatabase, either at once from the
 * service's description or through single setters. The layer queries live in m_value by value:
 * appending and replacing copy the list out, change it and write it back, and then emit the
 * signal. An appended query and a given extent are also noted in m_declared, together with
 * replaceQuery or setExtent as the method that takes them.
 */
#include "runtime_qml/gdb/sync/qml_generate_geodatabase_parameters.h"

#include "runtime_qml/base/qml_debug.h"

void QmlGenerateGeodatabaseParameters::initialize(QmlFeatureServiceInfo* featureServiceInfo) {
    if (!featureServiceInfo || featureServiceInfo->rtValue().isEmpty())
        return;
    const Value whole(featureServiceInfo->rtValue());
    m_value.setLayerIds(whole.layerIds());
    emit layerIdsChanged();
    m_value.setExtent(whole.extent());
    emit extentChanged();
    // An unset model is skipped, since setSyncModel would make it count as chosen and the service
    // could no longer choose.
    if (whole.isSyncModelSet())
        setSyncModel(whole.syncModel());
    qCDebug(QML_GEODATABASE) << Q_FUNC_INFO << m_value.toJson();
}

QQmlListProperty<QmlLayerQuery> QmlGenerateGeodatabaseParameters::layerQueries() {
    return objectList<&Self::queryCount, &Self::queryAt, &Self::appendQuery, &Self::clearQueries>(
        this);
}

void QmlGenerateGeodatabaseParameters::appendQuery(QmlLayerQuery* query) {
    if (!acceptElement("layerQueries", query))
        return;
    // Counted before the append, so the number is the index that the new query gets: with two
    // queries in the list, 2.
    m_declared.noteElement("layerQueries", queryCount(), this, &Self::replaceQuery, query);
    m_value.setLayerQueries(m_value.layerQueries() << query->rtValue());
    emit layerQueriesChanged();
}

void QmlGenerateGeodatabaseParameters::replaceQuery(int index, QmlLayerQuery* query) {
    auto queries = m_value.layerQueries();
    // An index at or past the end changes nothing and emits nothing.
    if (index >= queries.size())
        return;
    queries[index] = query->rtValue();
    m_value.setLayerQueries(queries);
    emit layerQueriesChanged();
}

void QmlGenerateGeodatabaseParameters::clearQueries() {
    m_declared.forget("layerQueries");
    m_value.setLayerQueries({});
    emit layerQueriesChanged();
}

void QmlGenerateGeodatabaseParameters::setExtent(QmlGeometry* extent) {
    m_declared.note("extent", this, &Self::setExtent, extent);
    const auto former = m_value.extent();
    m_value.setExtent(extent ? extent->rtGeometry() : VorlRuntimeQt::Geometry());
    tellIfOther(former, m_value.extent(), &QmlGenerateGeodatabaseParameters::extentChanged);
}

void QmlGenerateGeodatabaseParameters::setOutSpatialReference(QmlSpatialReference* reference) {
    // When this is false, a default spatial reference replaces the former one and `reference`
    // isn't read.
    const bool given =
        acceptObject("outSpatialReference", &Self::setOutSpatialReference, reference);
    const auto former = m_value.outSpatialReference();
    m_value.setOutSpatialReference(given ? reference->rtSpatialReference()
                                         : VorlRuntimeQt::SpatialReference());
    tellIfOther(former, m_value.outSpatialReference(),
                &QmlGenerateGeodatabaseParameters::outSpatialReferenceChanged);
}

// The model that is read while none is set has to be sent too, once it is chosen.
void QmlGenerateGeodatabaseParameters::setSyncModel(QmlEnums::SyncModel model) {
    if (!acceptEnum(model))
        return;
    const bool isOther = model != syncModel();
    m_value.setSyncModel(model);
    if (isOther)
        emit syncModelChanged();
}
