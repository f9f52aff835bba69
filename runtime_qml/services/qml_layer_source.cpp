/*
 * Chooses the QML wrapper class for a runtime source by its type, and implements the properties of
 * the two kinds of layer source. The two factories work alike, and meet in QmlLayerDataSource: the
 * layer source factory makes it, and its getter calls the data source factory for the source
 * inside.
 */
#include "runtime_qml/services/qml_layer_source.h"

#include "runtime_qml/base/part_link.h"
#include "runtime_qml/base/qml_debug.h"

using namespace VorlRuntimeQt;

void QmlLayerMapSource::setLayerId(int value) {
    change(as<LayerMapSource>(), &LayerMapSource::layerId, &LayerMapSource::setLayerId, value,
           &QmlLayerMapSource::layerIdChanged);
}

void QmlLayerMapSource::setVersionName(const QString& value) {
    change(as<LayerMapSource>(), &LayerMapSource::versionName, &LayerMapSource::setVersionName,
           value, &QmlLayerMapSource::versionNameChanged);
}

QmlDataSource* QmlLayerDataSource::dataSource() const {
    return QmlDataSourceFactory::create(as<LayerDataSource>()->dataSource());
}

void QmlLayerDataSource::setDataSource(QmlDataSource* value) {
    if (!value)
        setPropertyNullWarning("dataSource");
    if (linkPart(as<LayerDataSource>(), "dataSource", &LayerDataSource::dataSource,
                 &LayerDataSource::setDataSource, value))
        emit dataSourceChanged();
}

QmlDataSource* QmlDataSourceFactory::create(DataSource* source, QObject* parent) {
    // Null has to be caught before type() is called through the pointer.
    if (!source)
        return nullptr;
    // The template arguments name the runtime class and the wrapper, so both must fit the type of
    // their case. A further data source type needs its own case here.
    switch (source->type()) {
    case DataSourceTypeJoinTable:
        return QmlObject::getWrapper<JoinTableDataSource, QmlJoinTableDataSource>(source, parent);
    case DataSourceTypeQueryTable:
        return QmlObject::getWrapper<QueryTableDataSource, QmlQueryTableDataSource>(source, parent);
    case DataSourceTypeRaster:
        return QmlObject::getWrapper<RasterDataSource, QmlRasterDataSource>(source, parent);
    case DataSourceTypeTable:
        return QmlObject::getWrapper<TableDataSource, QmlTableDataSource>(source, parent);
    // A type without a case is logged by its number and gives null, so callers can get null even
    // for a source that exists.
    default:
        qCCritical(QML_LAYER) << Q_FUNC_INFO << "Unhandled data source type" << int(source->type());
        return nullptr;
    }
}

QmlLayerSource* QmlLayerSourceFactory::create(LayerSource* source, QObject* parent) {
    if (!source)
        return nullptr;
    // For example, a data layer over a table becomes a QmlLayerDataSource here, and reading its
    // dataSource then gives a QmlTableDataSource.
    switch (source->type()) {
    case LayerSourceTypeDataLayer:
        return QmlObject::getWrapper<LayerDataSource, QmlLayerDataSource>(source, parent);
    case LayerSourceTypeMapLayer:
        return QmlObject::getWrapper<LayerMapSource, QmlLayerMapSource>(source, parent);
    default:
        qCCritical(QML_LAYER) << Q_FUNC_INFO << "Unhandled layer source type"
                              << int(source->type());
        return nullptr;
    }
}
