#pragma once

#include "runtime_qml/base/script_references.h"
#include "runtime_qml/gdb/qml_geodatabase_attachment.h"
#include "runtime_qt/core/service_error.h"
#include "runtime_qt/gdb/tables/geodatabase_edit_error.h"
#include "utility_qt/network_retry.h"

#include <QAbstractListModel>
#include <QSet>

class QmlGeodatabaseFeature;

namespace VorlRuntimeQt {
class GeodatabaseFeature;
class GeodatabaseFeatureServiceTable;
class GeodatabaseFeatureTable;
} // namespace VorlRuntimeQt

// The QML type GeodatabaseAttachmentModel lists the attachments of one feature, and edits them.
//
// Edits are stored at once, also several in a row. A row has its bytes only after `fetchData`, an
// add or a replacement, and they take a moment. What fails, the feature's signal `error` tells. If
// the list or a row's bytes can't be had for want of the network, the model asks again by itself,
// and tells it once. The list of a local table follows what is stored there otherwise, as by a
// sync.
//
// Its roles are `name`, `contentType`, `size` in bytes, `isDataLocal` (whether the row has its
// bytes), `attachmentId` and `attachmentUrl`, the URL of a temporary file with the bytes.
class QmlGeodatabaseAttachmentModel : public QAbstractListModel {
    Q_OBJECT
    Q_PROPERTY(int count READ count NOTIFY countChanged)

public:
    enum Role {
        NameRole = Qt::UserRole + 1,
        ContentTypeRole,
        SizeRole,
        IsDataLocalRole,
        AttachmentIdRole,
        AttachmentUrlRole,
    };

    explicit QmlGeodatabaseAttachmentModel(QmlGeodatabaseFeature* feature = nullptr,
                                           QObject* parent = nullptr);

    // 0 until the table has answered.
    int count() const { return m_rows.size(); }

    int rowCount(const QModelIndex& parent = {}) const override {
        return parent.isValid() ? 0 : count();
    }
    QHash<int, QByteArray> roleNames() const override;
    QVariant data(const QModelIndex& index, int role) const override;
    bool setData(const QModelIndex& index, const QVariant& value, int role) override;
    Qt::ItemFlags flags(const QModelIndex& index) const override;

    // The new rows are blank, and stay so.
    bool insertRows(int row, int count, const QModelIndex& parent = {}) override;
    bool removeRows(int row, int count, const QModelIndex& parent = {}) override;

    // An object with "attachmentId", "name", "contentType" and "size"; empty where there is no such
    // row.
    Q_INVOKABLE QVariantMap getInfo(int index) const { return m_rows.value(index).info; }

    // Null until the row has its bytes.
    Q_INVOKABLE QmlGeodatabaseAttachment* get(int index) const {
        return static_cast<QmlGeodatabaseAttachment*>(m_rows.value(index).attachment.get());
    }
    Q_INVOKABLE bool isDataLocal(int index) const {
        return get(index) && get(index)->isDataLocal();
    }
    // Gets the row's bytes. When they are there, `isDataLocal` becomes true in the row.
    Q_INVOKABLE void fetchData(int index);

    // Adds an attachment to the feature. Its row is the last.
    Q_INVOKABLE void append(QmlGeodatabaseAttachment* attachment);
    // Replaces a row's attachment. A name, type or bytes that the new one lacks stay.
    Q_INVOKABLE void set(int index, QmlGeodatabaseAttachment* attachment) {
        put(index, attachment);
    }
    // Deletes `count` attachments from this row on.
    Q_INVOKABLE void remove(int index, int count = 1);

    // Whether anybody follows the rows.
    bool isFollowed() const;

    // The feature's wrapper is being deleted.
    void takeOverFeature();

    // Empties the list until `refresh` is called. The feature's attachments stay.
    Q_INVOKABLE void clear();
    // Asks the table for the feature's attachments again.
    Q_INVOKABLE void refresh();

signals:
    void countChanged();

protected:
    void connectNotify(const QMetaMethod& signal) override;
    void disconnectNotify(const QMetaMethod& signal) override;

private:
    using Result = VorlRuntimeQt::AttachmentEditResult;

    struct Row {
        QVariantMap info; // empty for a blank row
        KeptWrapper attachment{};
    };

    // Null unless the feature has one.
    VorlRuntimeQt::GeodatabaseFeatureTable* table() const;
    const VorlRuntimeQt::GeodatabaseFeatureServiceTable* online() const; // the same
    qint64 featureId() const;
    int rowOf(qint64 attachmentId) const;

    bool add(const QmlGeodatabaseAttachment& attachment);
    bool succeeded(const char* edit, const Result& result) const;
    void tell(const QString& failure) const;
    bool put(int index, const QmlGeodatabaseAttachment* attachment);
    void follow();
    void forFiles(void (QmlGeodatabaseAttachment::*act)() const) const;
    void onEdited();
    void query();
    void fetch(qint64 attachmentId);
    bool noteFailure(const VorlRuntimeQt::ServiceError& error);
    void askAgain();
    void settleIfComplete();
    void appendRows(const QList<VorlRuntimeQt::AttachmentInfo>& infos);
    void updateRows(const QList<VorlRuntimeQt::AttachmentInfo>& infos);
    void dropRows(int first, int count);
    void endRequest(QSet<qint64>& inFlight, qint64 attachmentId);

    void onQueryAttachmentInfosComplete(const QList<VorlRuntimeQt::AttachmentInfo>& infos,
                                        qint64 id);
    void onQueryAttachmentInfosError(const VorlRuntimeQt::ServiceError& error, qint64 id);
    void onRetrieveAttachmentComplete(VorlRuntimeQt::GeodatabaseAttachment* retrieved,
                                      qint64 attachmentId, qint64 id);
    void onRetrieveAttachmentError(const VorlRuntimeQt::ServiceError& error, qint64 attachmentId,
                                   qint64 id);
    void onDeleteAttachmentComplete(const Result& result);

    const QPointer<QmlGeodatabaseFeature> m_feature;
    QPointer<VorlRuntimeQt::GeodatabaseFeature> m_rtFeature;
    // The feature keeps this model. While a view or a binding follows the model, these keep both
    // from the collector, for neither counts as a reference to it.
    ScriptReferences m_followed;
    bool m_isFollowed = false;
    bool m_isCheckingFollowers = false;
    QList<Row> m_rows;
    QPointer<VorlRuntimeQt::GeodatabaseFeatureTable> m_sender;
    std::optional<qint64> m_queried; // the id that the feature had when it was asked about
    int m_question = 0;              // the number of that question at the sender
    bool m_isOutdated = false;       // what was asked for: there has been an edit since
    bool m_isCleared = false;
    bool m_isListed = false; // once, by the sender
    QSet<qint64> m_fetches;
    QSet<qint64> m_deletes;
    bool m_isListMissed = false;  // for want of the network
    QSet<qint64> m_missedFetches; // likewise
    NetworkRetry m_retry{this};
};

// With "attachmentId", "name", "contentType" and "size".
QVariantMap attachmentInfoMap(const VorlRuntimeQt::AttachmentInfo& info);
