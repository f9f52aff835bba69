/*
 * Routes image requests from QML engines to the source that each URL names. One register for the
 * whole process maps ids to sources and lists the providers, with a single mutex for both. A
 * provider splits the requested id into source and image, looks up the source and lets it answer
 * under that mutex, so changing or removing a source waits for the answer.
 */
#include "runtime_qml/images/qml_image_provider.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/images/qml_image_source.h"

#include <QCoreApplication>

#include <map>
#include <vector>

namespace {

struct ImageRegister {
    // Recursive, because a source is asked with the mutex held and may lock again on the same
    // thread.
    std::recursive_mutex mutex;
    // The pointers are not owned: a source has to remove its entry before it goes.
    std::map<QUuid, QmlImageSource*> sources;
    std::vector<QmlImageProvider*> providers; // oldest first
};

// Never destroyed: sources and engines may go as late as with other static objects.
ImageRegister& imageRegister() {
    static auto* const instance = new ImageRegister;
    return *instance;
}

} // namespace

QmlImageProvider::QmlImageProvider(Flags flags) : QQuickImageProvider(Image, flags) {
    const auto lock = lockSources();
    // Joining the list does not make a provider the global one; that takes a call of
    // `makeGlobal()`.
    imageRegister().providers.push_back(this);
}

QmlImageProvider::~QmlImageProvider() {
    const auto lock = lockSources();
    auto& providers = imageRegister().providers;
    std::erase(providers, this);
    // Without an application `global()` is null, so this also returns before `qApp` is used below.
    if (global() != this)
        return;
    if (providers.empty())
        qApp->setProperty(providerId, QVariant());
    else
        providers.front()->makeGlobal();
}

QmlImageProvider* QmlImageProvider::global() {
    // The property holds a bare pointer, which does not notice when the provider goes; the
    // destructor has to replace or clear it. The cast must name the type that `makeGlobal` stored,
    // since the class has two bases.
    return qApp ? static_cast<QmlImageProvider*>(qApp->property(providerId).value<void*>())
                : nullptr;
}

void QmlImageProvider::makeGlobal() {
    qApp->setProperty(providerId, QVariant::fromValue<void*>(this));
}

QUrl QmlImageProvider::requestImageUrl(const QUuid& sourceId, const QString& imageId) {
    // A single `arg` call fills all three places, so a "%1" inside `imageId` stays as it is.
    return QUrl(QString("image://%1/%2/%3").arg(providerId, idToString(sourceId), imageId));
}

std::unique_lock<std::recursive_mutex> QmlImageProvider::lockSources() {
    return std::unique_lock(imageRegister().mutex);
}

QUuid QmlImageProvider::registerSource(QmlImageSource* source) {
    const QUuid id = QUuid::createUuid();
    const auto lock = lockSources();
    imageRegister().sources.emplace(id, source);
    return id;
}

void QmlImageProvider::unregisterSource(const QUuid& sourceId) {
    const auto lock = lockSources();
    imageRegister().sources.erase(sourceId);
}

QImage QmlImageProvider::requestImage(const QString& id, QSize* size, const QSize& requestedSize) {
    // For "<source>/image#2" the part from '#' on is dropped, which leaves the source and "image".
    // The fragment serves just to make the URL a new one.
    const QStringList parts = id.section(u'#', 0, 0).split(u'/');
    if (parts.size() != 2) {
        qCCritical(QML_CORE) << Q_FUNC_INFO << "Invalid image request:" << id << parts;
        return {};
    }
    // Text that is no UUID gives a null id. No source is registered under that, so the lookup
    // below fails.
    const QUuid sourceId = stringToId(parts[0]);
    // Held until the source has answered, not just for the lookup, or the source could be
    // destroyed in between.
    const auto lock = lockSources();
    const auto found = imageRegister().sources.find(sourceId);
    if (found == imageRegister().sources.end()) {
        qCCritical(QML_CORE) << Q_FUNC_INFO << "Invalid source id:" << sourceId << id << parts;
        return {};
    }
    // The source is given this local, because the caller's `size` may be null.
    QSize originalSize;
    const QImage image = found->second->requestImage(parts[1], &originalSize, requestedSize);
    qCDebug(QML_CORE) << Q_FUNC_INFO << static_cast<void*>(found->second->owner()) << parts[1]
                      << requestedSize << "->" << originalSize << image;
    if (size)
        *size = originalSize;
    return image;
}
