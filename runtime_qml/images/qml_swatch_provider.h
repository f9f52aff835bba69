#pragma once

#include <QQuickAsyncImageProvider>
#include <QThreadPool>
#include <QUrl>

// Shows the pictures of legends, as "image://KartixRuntimeSwatch/<their bytes in base64>". A legend
// can have thousands of them, and a few bytes can claim a large one. So they are decoded on threads
// of their own, a few at a time, and become as small as legends need them.
class QmlSwatchProvider : public QQuickAsyncImageProvider {
public:
    static constexpr char providerId[] = "KartixRuntimeSwatch";

    QmlSwatchProvider();

    static QUrl url(const QByteArray& picture);

    QQuickImageResponse* requestImageResponse(const QString& id, const QSize&) override;

private:
    QThreadPool m_threads;
};
