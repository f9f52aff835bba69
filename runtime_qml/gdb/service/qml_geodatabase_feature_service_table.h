#pragma once

#include "runtime_qml/credentials/qml_user_credentials.h"
#include "runtime_qml/gdb/qml_geodatabase_feature_table.h"

#include <deque>

namespace VorlRuntimeQt {
class GeodatabaseFeatureServiceTable;
}

// The QML type GeodatabaseFeatureServiceTable is one layer of a feature service, to be shown,
// queried and edited while online. Its edits go into a temporary cache, and reach the service when
// they are applied. One that was refused, or whose answer was lost, stays pending. Attachments that
// are edited by a feature's `attachmentModel` are applied at once.
//
// If the table goes while edits are being applied, as with a page that closes, they still reach the
// service. Only the log tells then what was refused, and if the app ends before. Edits that nobody
// has applied end with the table.
//
// A map fetches the features in view also where the service needs several answers for them. If more
// than 20,000 are missing from the first, it shows only some, and the log says so.
//
// `queryServiceFeatures`, `applyFeatureEdits` and `applyAttachmentEdits` return at once. Each has a
// status that becomes `InProgress`, and then `Completed` or `Errored`:
// `queryServiceFeaturesStatus`, `applyFeatureEditsStatus` and `applyAttachmentEditsStatus`.
class QmlGeodatabaseFeatureServiceTable : public QmlGeodatabaseFeatureTable {
    Q_OBJECT
    Q_PROPERTY(bool valid READ valid NOTIFY validChanged)
    Q_PROPERTY(QUrl url READ url WRITE setUrl NOTIFY urlChanged)
    Q_PROPERTY(QmlUserCredentials* credentials READ credentials WRITE setCredentials NOTIFY
                   credentialsChanged)
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference WRITE setSpatialReference
                   NOTIFY spatialReferenceChanged)
    Q_PROPERTY(QString definitionExpression READ definitionExpression WRITE setDefinitionExpression
                   NOTIFY definitionExpressionChanged)
    Q_PROPERTY(
        double bufferFactor READ bufferFactor WRITE setBufferFactor NOTIFY bufferFactorChanged)
    Q_PROPERTY(bool useAdvancedSymbology READ useAdvancedSymbology WRITE setUseAdvancedSymbology
                   NOTIFY useAdvancedSymbologyChanged)

    Q_PROPERTY(QmlEnums::QueryFeaturesStatus queryServiceFeaturesStatus READ
                   queryServiceFeaturesStatus NOTIFY queryServiceFeaturesStatusChanged)
    Q_PROPERTY(QmlFeatureResult* queryServiceFeaturesResult READ queryServiceFeaturesResult NOTIFY
                   queryServiceFeaturesStatusChanged)
    Q_PROPERTY(QString queryServiceFeaturesError READ queryServiceFeaturesError NOTIFY
                   queryServiceFeaturesStatusChanged)
    Q_PROPERTY(QmlEnums::ApplyEditsStatus applyFeatureEditsStatus READ applyFeatureEditsStatus
                   NOTIFY applyFeatureEditsStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlGeodatabaseEditError> applyFeatureEditsErrors READ
                   applyFeatureEditsErrors NOTIFY applyFeatureEditsStatusChanged)
    Q_PROPERTY(QmlEnums::ApplyEditsStatus applyAttachmentEditsStatus READ applyAttachmentEditsStatus
                   NOTIFY applyAttachmentEditsStatusChanged)
    Q_PROPERTY(QQmlListProperty<QmlGeodatabaseEditError> applyAttachmentEditsErrors READ
                   applyAttachmentEditsErrors NOTIFY applyAttachmentEditsStatusChanged)

public:
    using ServiceTable = VorlRuntimeQt::GeodatabaseFeatureServiceTable;

    explicit QmlGeodatabaseFeatureServiceTable(QObject* parent = nullptr);
    QmlGeodatabaseFeatureServiceTable(const QVariantMap& json, QObject* parent);

    // The table is deleted with the wrapper only if it is its child.
    QmlGeodatabaseFeatureServiceTable(ServiceTable* table, QObject* parent);
    ~QmlGeodatabaseFeatureServiceTable() override;

    // `json` takes only "url" and "definitionExpression".
    void setJson(const QVariantMap& json) override;

    void attachmentRequestsEnded() override;

    // The address of the layer. It, `credentials`, `spatialReference` and `useAdvancedSymbology`
    // can be written until the table is initialized.
    QUrl url() const;
    void setUrl(const QUrl& url);
    // Whether it has a `url`.
    bool valid() const { return !url().isEmpty(); }
    // For a service that asks who the user is. They also decide which features count as the user's
    // own. Null takes them away at any time.
    QmlUserCredentials* credentials() const;
    void setCredentials(QmlUserCredentials* credentials);
    // The one in which the features are kept here. Without one, it is that of the map whose layer
    // initializes the table, or else the service's.
    QmlSpatialReference* spatialReference();
    void setSpatialReference(QmlSpatialReference* reference);
    // Whether to ask the service for its advanced symbols too. At first false.
    bool useAdvancedSymbology() const;
    void setUseAdvancedSymbology(bool use);

    // An SQL condition such as "STATUS = 'open'": only features that meet it are fetched. It can be
    // written at any time, which fetches what is in view anew and keeps only the edits of the rest.
    QString definitionExpression() const;
    void setDefinitionExpression(const QString& where);
    // How much more than the visible area is fetched. At least 1, as at first; with 2, as much
    // again on every side.
    double bufferFactor() const;
    void setBufferFactor(double factor);

    // A layer that shows the table does this by itself.
    Q_INVOKABLE void initialize();

    // The id that the service gave a feature which was added here. Until the service has it, that
    // is the id it was added with. "-1" for an unknown one.
    Q_INVOKABLE QString lookupObjectId(const QString& objectId) const;

    // Fetches what is in view anew, and then replaces all that the table has. Without a map that
    // shows it, only its edits are left. If `preserveEdits` is false, the edits that were not
    // applied yet are undone at once.
    Q_INVOKABLE void refreshFeatures(bool preserveEdits = true);

    // Asks the service itself, with a Query or its JSON, once `initialize` has ended if that is
    // under way. The result has no more features than the service puts into one answer.
    Q_INVOKABLE void queryServiceFeatures(const QVariant& query);
    QmlEnums::QueryFeaturesStatus queryServiceFeaturesStatus() const {
        return m_query.currentStatus<QmlEnums::QueryFeaturesStatus>();
    }
    // The answer to the last query that succeeded. Its features are in the table, too.
    QmlFeatureResult* queryServiceFeaturesResult() const {
        return m_query.keptResult<QmlFeatureResult>();
    }
    // Why the last query that failed did so.
    QString queryServiceFeaturesError() const { return m_query.errorMessage(); }

    // Sends the edits of features to the service.
    Q_INVOKABLE void applyFeatureEdits();
    QmlEnums::ApplyEditsStatus applyFeatureEditsStatus() const {
        return m_featureEdits.currentStatus<QmlEnums::ApplyEditsStatus>();
    }
    // The edits that the last attempt left pending, with the reasons. Empty after a success, and
    // where there was nothing that could be sent: then the log says why.
    QQmlListProperty<QmlGeodatabaseEditError> applyFeatureEditsErrors() {
        return valueList<QmlGeodatabaseEditError, &Self::m_featureErrors>(this);
    }

    // Sends the edits of attachments to the service. New features must have been sent before.
    Q_INVOKABLE void applyAttachmentEdits();
    QmlEnums::ApplyEditsStatus applyAttachmentEditsStatus() const {
        return m_attachmentEdits.currentStatus<QmlEnums::ApplyEditsStatus>();
    }
    // As `applyFeatureEditsErrors`, for attachments.
    QQmlListProperty<QmlGeodatabaseEditError> applyAttachmentEditsErrors() {
        return valueList<QmlGeodatabaseEditError, &Self::m_attachmentErrors>(this);
    }

signals:
    void validChanged();
    void urlChanged();
    void credentialsChanged();
    void spatialReferenceChanged();
    void definitionExpressionChanged();
    void bufferFactorChanged();
    void useAdvancedSymbologyChanged();
    void queryServiceFeaturesStatusChanged();
    void applyFeatureEditsStatusChanged();
    void applyAttachmentEditsStatusChanged();

private:
    using Self = QmlGeodatabaseFeatureServiceTable;
    using EditErrors = QList<VorlRuntimeQt::GeodatabaseEditError>;

    // An uninitialized one stands in for a runtime table that is gone.
    ServiceTable& serviceTable() const;
    void connectService(ServiceTable* sender);
    bool accepts(const char* refusal);
    static void endUpload(QmlOperation<>& operation, const EditErrors& errors, const QString& text);

    mutable ServiceTable* m_serviceStandIn = nullptr;
    bool m_isAppEnding = false;
    QJSValue m_credentials; // keeps the collector from those that a script has made
    GivenCredentials m_givenCredentials;
    EditErrors m_featureErrors;
    EditErrors m_attachmentErrors;

    // For each upload of attachments that is under way, in their order: whether the app asked.
    std::deque<bool> m_attachmentUploads;

    QmlOperation<QmlFeatureResult::Shared> m_query{
        this, &Self::queryServiceFeaturesStatusChanged,
        OperationRules::refusing("There is a queryServiceFeatures operation currently in progress. "
                                 "Please try again after the current operation completes.")};
    QmlOperation<> m_featureEdits{
        this, &Self::applyFeatureEditsStatusChanged,
        OperationRules::refusing("There is an applyFeatureEdits operation currently in progress. "
                                 "Please try again after the current operation completes.")};
    QmlOperation<> m_attachmentEdits{
        this, &Self::applyAttachmentEditsStatusChanged,
        OperationRules::refusing(
            "There is an applyAttachmentEdits operation currently in progress. "
            "Please try again after the current operation completes.")};
};
