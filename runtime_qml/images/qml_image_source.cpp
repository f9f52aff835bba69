/*
 * Gives an owner URLs for its pictures. Registration is put off until the first `requestImageUrl`,
 * which looks for a provider, enters the source in the shared register and keeps the id for later
 * calls. If there is no provider yet, the URL is empty and the next call tries again. Once
 * pictures change after registration, the URL carries the revision as its fragment.
 */
#include "runtime_qml/images/qml_image_source.h"

#include "runtime_qml/base/qml_debug.h"

#include <QQmlContext>
#include <QQmlEngine>

QmlImageProvider* QmlImageSource::imageProvider(const QObject* object) {
    const QQmlContext* context = QQmlEngine::contextForObject(object);
    if (!context || !context->engine()) {
        qCCritical(QML_CORE) << Q_FUNC_INFO << "No context for:"
                             << (object ? object->metaObject()->className() : "");
        return nullptr;
    }
    // The engine returns a base pointer, and may have no provider under this id or one of another
    // class; the cast gives null in both cases.
    auto* provider = dynamic_cast<QmlImageProvider*>(
        context->engine()->imageProvider(QmlImageProvider::providerId));
    if (!provider)
        qCCritical(QML_CORE) << Q_FUNC_INFO << "Image provider not availble:" << context
                             << QmlImageProvider::providerId;
    return provider;
}

QmlImageProvider* QmlImageSource::imageProvider() const {
    // `m_provider` is a QPointer and turns null when the provider is destroyed, so the search then
    // starts afresh.
    if (!m_provider)
        m_provider = imageProvider(m_owner);
    if (m_provider)
        return m_provider;
    m_provider = QmlImageProvider::global();
    if (m_provider)
        qCDebug(QML_CORE) << Q_FUNC_INFO << "Using global image provider" << m_provider.data();
    else
        qCCritical(QML_CORE) << Q_FUNC_INFO << "No global image provider regsitered";
    return m_provider;
}

bool QmlImageSource::registerImageSource() const {
    // An id stays valid when the provider that was found is gone, since the providers share one
    // register.
    if (!m_sourceId.isNull())
        return true;
    if (!imageProvider()) {
        qCCritical(QML_CORE) << Q_FUNC_INFO << "Image provider not available:"
                             << m_owner->metaObject()->className();
        return false;
    }
    // `requestImage` is not const, so the register needs a plain pointer, though registration
    // starts from const getters such as `url`.
    m_sourceId = QmlImageProvider::registerSource(const_cast<QmlImageSource*>(this));
    // Changes before registration do not count: nobody has a URL yet, so the first one needs no
    // fragment.
    m_revision = 0;
    qCDebug(QML_CORE) << Q_FUNC_INFO << m_sourceId;
    return true;
}

void QmlImageSource::unregisterImageSource() {
    // May run twice, from the owner's destructor and from this class's. The id is kept, and the
    // second call finds nothing to erase.
    if (!m_sourceId.isNull())
        QmlImageProvider::unregisterSource(m_sourceId);
}

QUrl QmlImageSource::requestImageUrl(const QString& imageId) const {
    if (!registerImageSource()) {
        qCCritical(QML_CORE) << Q_FUNC_INFO << "Not registered" << m_owner;
        return {};
    }
    QUrl url = QmlImageProvider::requestImageUrl(m_sourceId, imageId);
    if (m_revision > 0)
        url.setFragment(QString::number(m_revision));
    return url;
}

// Leaves `size` as it is; the null image tells the failure.
QImage QmlImageSource::defaultImage(const QString& id, QSize*, const QSize& requestedSize) {
    qCCritical(QML_CORE) << Q_FUNC_INFO
                         << "Unhandled image request:" << m_owner->metaObject()->className() << id
                         << requestedSize;
    return {};
}
