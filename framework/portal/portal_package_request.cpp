#include "framework/portal/portal_package_request.h"

#include "framework/base/debug.h"
#include "framework/portal/folder_update.h"
#include "framework/zip/unzip_file.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"

#include <QBuffer>
#include <QImageReader>
#include <QSet>

#include <filesystem>

namespace {

// Two apps that are installed at once may both fetch the same dependency.
QSet<QString>& gatheringFoldersInUse() {
    static auto* folders = new QSet<QString>; // requests may outlive the statics
    return *folders;
}

// It may hold links to the user's files, some of which QDir passes over: pipes, undecodable names.
bool removeGathered(const QString& folder) {
    std::error_code error;
    std::filesystem::remove_all(QFile::encodeName(folder).toStdString(), error);
    return !error;
}

// What people compress is often the app's folder, and not what is in it.
QString appFolderIn(const QString& folder) {
    if (QFileInfo::exists(folder + "/appinfo.json"))
        return folder;
    QStringList names = QDir(folder).entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot);
    names.removeAll("__MACOSX"); // what another system notes about the files
    const QString inner = folder + '/' + names.value(0);
    return names.size() == 1 && QFileInfo::exists(inner + "/appinfo.json") ? inner : folder;
}

// Empty when the bytes are no picture, or one far too large for a thumbnail.
QByteArray asPng(const QByteArray& picture) {
    QBuffer source;
    source.setData(picture);
    QImageReader reader(&source);
    const bool isPng = reader.format() == "png";
    const QSize size = reader.size();
    const QImage image = std::max(size.width(), size.height()) <= 8192 ? reader.read() : QImage();
    if (image.isNull())
        return {};
    QBuffer png;
    return isPng ? picture : image.save(&png, "PNG") ? png.data() : QByteArray();
}

} // namespace

PortalPackageRequest::PortalPackageRequest(const PortalObject& portal, QObject* parent)
    : QObject(parent), m_portal(portal) {
    m_itemInfoRequest.setResponseType("json");
    for (PortalRequest* request : {&m_itemInfoRequest, &m_dataRequest, &m_thumbnailRequest})
        connect(request, &PortalRequest::progressChanged, this,
                [this, request] { emit progress(request->progress()); });
    connect(&m_itemInfoRequest, &PortalRequest::completed, this,
            &PortalPackageRequest::onItemInfoCompleted);
    connect(&m_itemInfoRequest, &PortalRequest::failed, this, &PortalPackageRequest::fail);
    connect(&m_dataRequest, &PortalRequest::completed, this,
            &PortalPackageRequest::onDataCompleted);
    connect(&m_dataRequest, &PortalRequest::failed, this, &PortalPackageRequest::fail);
    connect(&m_thumbnailRequest, &PortalRequest::completed, this,
            &PortalPackageRequest::onThumbnailCompleted);
    // The item is whole without its picture; the request has logged why there is none.
    connect(&m_thumbnailRequest, &PortalRequest::failed, this, &PortalPackageRequest::finish);
}

PortalPackageRequest::~PortalPackageRequest() {
    discard();
}

void PortalPackageRequest::setNetworkAccessManager(QNetworkAccessManager* manager) {
    for (PortalRequest* request : {&m_itemInfoRequest, &m_dataRequest, &m_thumbnailRequest})
        request->setNetworkAccessManager(manager);
}

void PortalPackageRequest::discard() {
    for (PortalRequest* request : {&m_itemInfoRequest, &m_dataRequest, &m_thumbnailRequest})
        request->discard();
    removeGatheringFolder();
}

void PortalPackageRequest::request(const QString& itemId, bool stopAfterItemInfo) {
    discard();
    if (!PortalObject::isValidItemId(itemId))
        return fail(VelmoraError("Invalid item id", itemId));
    m_itemId = itemId;
    m_stopAfterItemInfo = stopAfterItemInfo;
    m_itemUrl = m_portal.restUrl() + "/content/items/" + itemId;
    m_parameters = m_portal.defaultParams({});
    m_itemInfoRequest.post(m_itemUrl, m_portal.defaultParams("pjson"));
}

void PortalPackageRequest::onItemInfoCompleted(const QVariantMap& response) {
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << response;
    m_itemInfo = response;
    const bool goesOn = !m_stopAfterItemInfo;
    emit itemInfoReady();
    if (goesOn)
        requestData(true);
}

void PortalPackageRequest::requestData(bool unpack) {
    m_unpackData = unpack;
    removeGatheringFolder();
    m_gatheringFolder = itemsFolder.filePath(partialPrefix + m_itemId);
    while (gatheringFoldersInUse().contains(m_gatheringFolder))
        m_gatheringFolder += '+';
    gatheringFoldersInUse() += m_gatheringFolder;
    if (!removeGathered(m_gatheringFolder) || !FileUtility::mkpath(m_gatheringFolder)) {
        qCCritical(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Unable to create:" << itemFolder();
        return fail(VelmoraError("Error creating:", itemFolder()));
    }
    QString name = QFileInfo(packageName).fileName();
    if (!FileUtility::isPlainFileName(name))
        name = m_itemId + ".zip";
    const QString path = (unpack ? downloadFolder : QDir(m_gatheringFolder)).absoluteFilePath(name);
    QFile::remove(path); // an empty reply writes no file, and must not pass for an earlier one
    m_dataRequest.setResponsePath(path);
    m_dataRequest.post(m_itemUrl + "/data", m_parameters);
}

void PortalPackageRequest::onDataCompleted() {
    const QString path = m_dataRequest.responsePath();
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << path;
    const qint64 size = QFileInfo(path).size();
    if (size == 0)
        return fail(VelmoraError("The item has no data", m_itemId));
    constexpr qint64 longestErrorReply = 1 << 16;
    if (size <= longestErrorReply)
        if (const auto message = PortalRequest::errorMessageIn(FileUtility::readFile(path)))
            return fail(VelmoraError(*message, {}));
    if (m_unpackData && !unpack(path))
        return;
    // An archive ends with its list of entries, which neither a web page nor a part of one has.
    if (!m_unpackData && !UnZipFile().open(path))
        return fail(VelmoraError("Error opening package:", path));
    const QString newFolder = appFolderIn(m_gatheringFolder);
    if (!saveItemInfo(newFolder) || !updateFolder(newFolder, itemFolder())) {
        qCCritical(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Unable to create:" << itemFolder();
        return fail(VelmoraError("Error creating:", itemFolder()));
    }
    removeGatheringFolder();
    emit dataReady();

    const QString thumbnail = m_itemInfo.value("thumbnail").toString();
    if (thumbnail.isEmpty())
        finish();
    else
        m_thumbnailRequest.post(m_itemUrl + "/info/" + thumbnail, m_parameters);
}

bool PortalPackageRequest::unpack(const QString& archivePath) {
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Unpackaging to:" << itemFolder();
    UnZipFile archive;
    const bool opened = archive.open(archivePath);
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Package files:" << archive.entryList();
    if (!opened || !archive.extractAll(m_gatheringFolder)) {
        const char* message = opened ? "Error extracting from package:" : "Error opening package:";
        qCCritical(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << message << archivePath;
        fail(VelmoraError(message, archivePath));
        return false;
    }
    if (!QFile::remove(archivePath))
        qCWarning(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Error removing package:" << archivePath;
    return true;
}

bool PortalPackageRequest::saveItemInfo(const QString& folder) const {
    const QString path = folder + "/iteminfo.json";
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Writing" << path;
    if (!JsonUtility::writeFile(path, m_itemInfo))
        return false;
    stamp(path);
    return true;
}

// An app counts as changed on this machine when one of its files is newer than its item.
void PortalPackageRequest::stamp(const QString& path) const {
    const QDateTime time =
        QDateTime::fromMSecsSinceEpoch(m_itemInfo.value("modified").toLongLong());
    if (!FileUtility::setDateTime(path, time, time))
        qWarning() << Q_FUNC_INFO << "Error setting date/time" << path << time;
}

void PortalPackageRequest::onThumbnailCompleted() {
    const QString path = itemFolder() + "/thumbnail.png";
    const QByteArray png = asPng(m_thumbnailRequest.responseData());
    m_itemInfo["thumbnail"] = "thumbnail/thumbnail.png";
    if (png.isEmpty())
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Thumbnail load failed" << path;
    else if (FileUtility::writeFile(path, png) && saveItemInfo(itemFolder()))
        stamp(path);
    else
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Thumbnail convert failed" << path;
    finish();
}

void PortalPackageRequest::finish() {
    emit thumbnailReady();
    emit ready();
}

void PortalPackageRequest::fail(const VelmoraError& cause) {
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << cause.message() << cause.details();
    removeGatheringFolder();
    auto* copy = new VelmoraError(cause.code(), cause.message(), cause.details());
    emit error(copy);
    copy->deleteLater();
}

void PortalPackageRequest::removeGatheringFolder() {
    if (gatheringFoldersInUse().remove(m_gatheringFolder))
        removeGathered(std::exchange(m_gatheringFolder, {}));
}
