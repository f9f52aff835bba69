#pragma once

#include "testing/feature_service/feature_service.h"

namespace Testing {

// The QML type FeatureService; testing/feature_service/feature_service.h explains it. Kinds of
// request and of trouble, and moments, are given by their names there. What C++ throws, this
// throws.
//
//     FeatureService { id: service }
//     ...
//     service.troubleNext("ApplyEdits", "Cut", "After")
//     table.url = service.url(0)
//     tryVerify(() => service.rows(0, "Note = 'mine'").length === 1)
class QmlFeatureService : public QObject {
    Q_OBJECT
    // Https; to be set where the service is declared.
    Q_PROPERTY(bool secure MEMBER m_secure)

public:
    // Of the service itself without a layer.
    Q_INVOKABLE QString url(int layer = -1);

    // An attachment's "DATA" is an ArrayBuffer, and "text" the same as a string.
    Q_INVOKABLE QVariantList rows(int layer, const QString& where = {});
    Q_INVOKABLE QVariantList attachments(const QString& where = {});
    Q_INVOKABLE QStringList replicaIds() { return service().replicaIds(); }

    Q_INVOKABLE QString edit(int layer, const QVariantMap& row);
    Q_INVOKABLE QString editAttachment(const QVariantMap& attachment);
    Q_INVOKABLE void remove(int layer, const QString& globalId);
    Q_INVOKABLE void removeAttachment(const QString& globalId);

    Q_INVOKABLE void setRowLimit(int rows) { service().setRowLimit(rows); }
    Q_INVOKABLE void setKeepsGlobalIds(bool does) { service().setKeepsGlobalIds(does); }
    Q_INVOKABLE void setNotesCreators(bool does) { service().setNotesCreators(does); }
    Q_INVOKABLE void setJobPolls(int polls) { service().setJobPolls(polls); }
    Q_INVOKABLE void setReplicaPadding(double bytes) { service().setReplicaPadding(qint64(bytes)); }
    Q_INVOKABLE void requireLogin(const QString& user, const QString& password) {
        service().requireLogin(user, password);
    }
    Q_INVOKABLE QString issueToken() { return service().issueToken(); }
    Q_INVOKABLE void expireTokens() { service().expireTokens(); }

    // Refuses the rows that have all these values; with no values, none.
    Q_INVOKABLE void refuseRows(const QVariantMap& values = {});
    Q_INVOKABLE void troubleNext(const QString& request, const QString& trouble,
                                 const QString& moment = "Before", int times = 1);
    Q_INVOKABLE void release() { service().release(); }

    Q_INVOKABLE QStringList log();
    // As ScriptedServer gives them.
    Q_INVOKABLE QVariantList requests(const QString& request);
    Q_INVOKABLE int requestCount(const QString& request) { return requests(request).size(); }

    // Begins anew, under another URL.
    Q_INVOKABLE void reset() { m_service.reset(); }

private:
    FeatureService& service();

    bool m_secure = false;
    std::optional<FeatureService> m_service; // started at first use, when `secure` is known
};

} // namespace Testing
