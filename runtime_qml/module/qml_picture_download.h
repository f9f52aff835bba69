#pragma once

#include "runtime_qt/core/job_runner.h"
#include "utility_qt/network_retry.h"

#include <QUrl>

#include <memory>

namespace VorlRuntimeQt {
class Http_client;
class Http_transfer;
struct Http_result;
} // namespace VorlRuntimeQt

// Fetches a picture for this module's own QML components, and asks again while the network fails.
// Applications don't see it.
class QmlPictureDownload : public QObject {
    Q_OBJECT
    // Where the picture is; empty for none.
    Q_PROPERTY(QUrl address READ address WRITE setAddress NOTIFY addressChanged)
    // The picture, for an Image. Empty until it has come.
    Q_PROPERTY(QString source READ source NOTIFY sourceChanged)

public:
    explicit QmlPictureDownload(QObject* parent = nullptr);
    ~QmlPictureDownload() override;

    QUrl address() const { return m_address; }
    void setAddress(const QUrl& address);
    QString source() const { return m_source; }

signals:
    void addressChanged();
    void sourceChanged();

private:
    void ask();
    void onAnswer(const VorlRuntimeQt::Http_result& answer);
    void show(const QByteArray& picture);
    void setSource(const QString& source);

    QUrl m_address;
    QString m_source;
    NetworkRetry m_retry;
    std::shared_ptr<VorlRuntimeQt::Http_client> m_client; // of all downloads
    std::unique_ptr<VorlRuntimeQt::Http_transfer> m_transfer;
    VorlRuntimeQt::Job_runner m_reduction{this};
};
