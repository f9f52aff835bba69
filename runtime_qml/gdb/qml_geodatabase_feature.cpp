#include "runtime_qml/gdb/qml_geodatabase_feature.h"

#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"
#include "runtime_qml/symbols/qml_symbol_factory.h"

using namespace VorlRuntimeQt;

QmlGeodatabaseFeature::QmlGeodatabaseFeature(QObject* parent)
    : QmlFeature(new GeodatabaseFeature, parent) {
    rtFeature()->setParent(this);
}

QmlSymbol* QmlGeodatabaseFeature::symbol() const {
    return rtFeature() ? QmlSymbolFactory::create(rtFeature()->symbol()) : nullptr;
}

QmlGeodatabaseFeatureTable* QmlGeodatabaseFeature::table() const {
    return QmlGeodatabaseFeatureTable::wrapperOf(rtFeature() ? rtGeodatabaseFeature()->table()
                                                             : nullptr);
}

QmlGeodatabaseAttachmentModel* QmlGeodatabaseFeature::attachmentModel() {
    if (!rtFeature())
        return nullptr;
    if (!m_attachments)
        m_attachments = new QmlGeodatabaseAttachmentModel(this, this);
    return m_attachments;
}

Field QmlGeodatabaseFeature::field(const QString& name) const {
    const GeodatabaseFeatureTable* const own =
        rtFeature() ? rtGeodatabaseFeature()->table() : nullptr;
    return own ? own->field(name) : Field();
}
