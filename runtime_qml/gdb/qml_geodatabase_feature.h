#pragma once

#include "runtime_qml/base/script_references.h"
#include "runtime_qml/symbols/qml_feature.h"
#include "runtime_qml/symbols/qml_symbol.h"
#include "runtime_qt/gdb/tables/geodatabase_feature.h"

class QmlGeodatabaseAttachmentModel;
class QmlGeodatabaseFeatureTable;

// The QML type GeodatabaseFeature is a feature with its table, its symbol and its attachments.
class QmlGeodatabaseFeature : public QmlFeature {
    Q_OBJECT
    Q_PROPERTY(QmlSymbol* symbol READ symbol NOTIFY symbolChanged)
    Q_PROPERTY(QmlGeodatabaseFeatureTable* table READ table NOTIFY tableChanged)
    Q_PROPERTY(QmlGeodatabaseAttachmentModel* attachmentModel READ attachmentModel CONSTANT)

public:
    explicit QmlGeodatabaseFeature(QObject* parent = nullptr);

    // The feature, which may be null, stays its owner's.
    QmlGeodatabaseFeature(VorlRuntimeQt::GeodatabaseFeature* feature, QObject* parent)
        : QmlFeature(feature, parent) {}
    ~QmlGeodatabaseFeature() override;

    VorlRuntimeQt::GeodatabaseFeature* rtGeodatabaseFeature() const {
        return static_cast<VorlRuntimeQt::GeodatabaseFeature*>(rtFeature());
    }

    // What the table's own renderer draws the feature with; null if it has none. If the layer has a
    // `renderer` of its own, ask that for its `featureSymbol(feature)`.
    QmlSymbol* symbol() const;
    // The table that the feature belongs to. Null once one of the two is gone, as when the table's
    // geodatabase opens another file.
    QmlGeodatabaseFeatureTable* table() const;
    // The feature's attachments, which are asked for when this is first read.
    QmlGeodatabaseAttachmentModel* attachmentModel();

signals:
    void symbolChanged();
    void tableChanged();

protected:
    void connectNotify(const QMetaMethod& signal) override;
    VorlRuntimeQt::Field field(const QString& name) const override;

private:
    void follow();
    void tellTable();

    KeptWrapper m_attachments;
    QPointer<VorlRuntimeQt::GeodatabaseFeatureTable> m_followed; // on behalf of those who listen
};
