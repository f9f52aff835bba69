/*
 * Wraps one shared attachment and, when `attachmentUrl` is read, writes its bytes to a temporary
 * folder so that views can load them by URL. `m_folder` owns that folder. A sign-out or
 * `leaveFile` marks the file as left, but `dropLeftFile` deletes it only if nobody shows it, and
 * is tried again after a disconnect. `loadFromFile` exchanges the attachment and drops the folder
 * at once.
 */
#include "runtime_qml/gdb/qml_geodatabase_attachment.h"

#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/gdb/qml_geodatabase_attachment_model.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/core/scratch_folder.h"
#include "runtime_qt/network/credentials/identity_manager_impl.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/picture_utility.h"

#include <QMetaMethod>
#include <QTemporaryDir>

using VorlRuntimeQt::Identity_manager_impl;

QmlGeodatabaseAttachment::QmlGeodatabaseAttachment(QObject* parent)
    : QmlGeodatabaseAttachment(std::make_shared<Attachment>(), parent) {}

QmlGeodatabaseAttachment::QmlGeodatabaseAttachment(Shared attachment, QObject* parent)
    : QmlObject(parent), m_attachment(std::move(attachment)) {}

QmlGeodatabaseAttachment::QmlGeodatabaseAttachment(const QVariantMap& json, QObject* parent)
    : QmlGeodatabaseAttachment(parent) {
    m_attachment->setName(json.value("name", "default").toString());
    m_attachment->setContentType(json.value("contentType", "application/octet-stream").toString());
}

// Defined here, where QTemporaryDir is a complete type, as `m_folder` needs that to delete the
// folder.
QmlGeodatabaseAttachment::~QmlGeodatabaseAttachment() = default;

QmlGeodatabaseAttachment::Shared QmlGeodatabaseAttachment::shareOf(Attachment* retrieved) {
    if (!retrieved)
        return nullptr;
    // `deleteLater` waits for the event loop, so the object is still there for the clone, and for
    // other receivers of the same signal that call this too.
    retrieved->deleteLater();
    return Shared(retrieved->clone());
}

void QmlGeodatabaseAttachment::setName(const QString& name) {
    change(*m_attachment, &Attachment::name, &Attachment::setName, name,
           &QmlGeodatabaseAttachment::nameChanged);
}

void QmlGeodatabaseAttachment::setContentType(const QString& contentType) {
    change(*m_attachment, &Attachment::contentType, &Attachment::setContentType, contentType,
           &QmlGeodatabaseAttachment::contentTypeChanged);
}

namespace {

// Other programs give names that no file can have. To show one, any will do that keeps the suffix.
QString nameToShow(const QString& name) {
    // The limit counts bytes, the cut UTF-16 units, of which 50 take at most 150 bytes in UTF-8. A
    // name of 300 letters and ".jpg" has 304 bytes, and keeps its last 46 letters and the suffix.
    constexpr int mostBytes = 200, fewCharacters = 50;
    const QString possible = FileUtility::visibleFileName(QString(name).replace('/', '_'));
    if (possible.isEmpty())
        return "attachment";
    return QFile::encodeName(possible).size() > mostBytes ? possible.right(fewCharacters)
                                                          : possible;
}

} // namespace

QUrl QmlGeodatabaseAttachment::attachmentUrl() const {
    if (m_folder)
        return m_url;
    if (name().isEmpty() && !isDataLocal())
        return {};
    if (PictureUtility::isTooLarge(m_attachment->data())) { // an Image would show it nevertheless
        qWarning("The picture %s names files or takes too much to be shown.",
                 qUtf8Printable(name()));
        return {};
    }
    // With a folder for each file, two attachments named "photo.jpg" don't collide. If saving
    // fails, the local pointer removes the folder, and the next read tries again.
    auto folder = std::make_unique<QTemporaryDir>(VorlRuntimeQt::scratch_folder() + "/XXXXXX");
    const Shared shown(m_attachment->clone());
    shown->setName(nameToShow(name()));
    const QString path = shown->saveToFile(folder->path(), true);
    if (path.isEmpty())
        return {};
    m_folder = std::move(folder);
    // The mark belonged to an earlier file; if it stayed, the next disconnect could delete the new
    // one.
    m_isFileLeft = false;
    connect(Identity_manager_impl::instance_impl(), &Identity_manager_impl::signed_out, this,
            &QmlGeodatabaseAttachment::leaveFile, Qt::UniqueConnection);
    return m_url = QUrl::fromLocalFile(path);
}

void QmlGeodatabaseAttachment::setList(const QmlGeodatabaseAttachmentModel* list) {
    m_list = list;
}

void QmlGeodatabaseAttachment::leaveFile() const {
    m_isFileLeft = true;
    dropLeftFile();
}

void QmlGeodatabaseAttachment::dropLeftFile() const {
    // `nameChanged` also notifies of `attachmentUrl`, so a binding to the URL is connected to it.
    const bool isShown =
        (m_list && m_list->isFollowed()) ||
        isSignalConnected(QMetaMethod::fromSignal(&QmlGeodatabaseAttachment::nameChanged));
    if (m_isFileLeft && !isShown)
        m_folder.reset();
}

// The connection still counts at this moment.
void QmlGeodatabaseAttachment::disconnectNotify(const QMetaMethod&) {
    if (m_isFileLeft && m_folder)
        QMetaObject::invokeMethod(
            this, [this] { dropLeftFile(); }, Qt::QueuedConnection);
}

bool QmlGeodatabaseAttachment::loadFromFile(const QUrl& url, const QString& contentType) {
    QFile file(FileUtility::resolvedPath(url, true));
    std::shared_ptr<Attachment> loaded;
    if (FileUtility::openToReadWhole(file))
        loaded = std::make_shared<Attachment>(file, QFileInfo(file).fileName(), contentType);
    if (!loaded || loaded->name().isEmpty()) {
        raiseError(QmlEnums::CategoryParameter, "Cannot read " + file.fileName());
        return false;
    }
    m_attachment = std::move(loaded);
    // Has to come before the signals: on `nameChanged`, bindings read `attachmentUrl` again, which
    // returns the old file as long as `m_folder` is set.
    m_folder.reset();
    emit nameChanged();
    emit contentTypeChanged();
    emit sizeChanged();
    return true;
}

QString QmlGeodatabaseAttachment::saveToFile(const QUrl& url, bool overWrite) {
    return guarded(QString(), [&] {
        // A relative URL such as "photos" passes and is resolved below. One with a scheme such as
        // "https" throws, and `guarded` returns the empty text.
        if (!url.isLocalFile() && !url.isRelative())
            throw VorlRuntimeQt::Exception(url.toString() + " is no folder on this device.");
        return m_attachment->save(FileUtility::resolvedPath(url), overWrite);
    });
}
