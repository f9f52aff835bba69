#include "framework/portal/portal_package_request.h"

#include "framework/base/debug.h"
#include "framework/zip/unzip_file.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/picture_utility.h"
#include "utility_qt/string_utility.h"

#include <QBuffer>
#include <QDirIterator>

namespace {

// A member of an item's description on this machine.
constexpr char wholeMark[] = "isWhole";

QStringList filesIn(const QString& folder) {
    QStringList paths;
    QDirIterator files(folder, QDir::Files | QDir::Hidden | QDir::NoSymLinks,
                       QDirIterator::Subdirectories);
    while (files.hasNext())
        paths += files.next();
    return paths;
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
    constexpr qint64 mostPixels = 2048 * 2048;
    const QImage image = PictureUtility::claimedPixels(picture) > mostPixels
                             ? QImage()
                             : PictureUtility::read(picture);
    if (image.isNull())
        return {};
    QBuffer png;
    return picture.startsWith("\x89PNG") ? picture
           : image.save(&png, "PNG")     ? png.data()
                                         : QByteArray();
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
    removeGathered();
}

void PortalPackageRequest::removeGathered() {
    m_archiveFolder.reset();
    m_gathering.reset();
}

void PortalPackageRequest::request(const QString& itemId, bool stopAfterItemInfo) {
    discard();
    if (!StringUtility::isPlainId(itemId))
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

void PortalPackageRequest::requestData(bool unpack, OldFiles oldFiles) {
    m_unpackData = unpack;
    m_oldFiles = oldFiles;
    removeGathered();
    m_gathering = std::make_unique<GatheringFolder>(itemsFolder.path(), m_itemId);
    if (unpack)
        m_archiveFolder = std::make_unique<GatheringFolder>(downloadFolder.path(), m_itemId);
    const QString folder = (unpack ? m_archiveFolder : m_gathering)->path();
    if (m_gathering->path().isEmpty() || folder.isEmpty()) {
        qCCritical(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Unable to create:" << itemFolder();
        return fail(VelmoraError("Error creating:", itemFolder()));
    }
    QString name = QFileInfo(packageName).fileName();
    if (!FileUtility::isPlainFileName(name))
        name = m_itemId + ".zip";
    m_dataRequest.setResponsePath(folder + '/' + name);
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
    const QString newFolder = appFolderIn(m_gathering->path());
    // What an app lacks it may have from before.
    const auto hasApp = [](const QString& folder) {
        return QFileInfo::exists(folder + "/appinfo.json");
    };
    if (mustHoldApp && !hasApp(newFolder) && !hasApp(itemFolder()))
        return fail(VelmoraError("The package holds no app:", m_itemId));
    if (m_oldFiles == OldFiles::Kept)
        if (const QVariantMap old = JsonUtility::readFile(itemFolder() + "/iteminfo.json");
            !old.isEmpty())
            m_itemInfo = old;
    m_itemInfo[wholeMark] = true;
    const bool isSaved = saveItemInfo(newFolder);
    stamp(filesIn(newFolder));
    if (!isSaved || !updateFolder(newFolder, itemFolder(), m_oldFiles)) {
        qCCritical(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Unable to create:" << itemFolder();
        return fail(VelmoraError("Error creating:", itemFolder()));
    }
    removeGathered();
    emit dataReady();

    const QString thumbnail = m_itemInfo.value("thumbnail").toString();
    const QString url =
        thumbnail.isEmpty() ? QString() : PortalObject::thumbnailUrl(m_itemUrl, thumbnail);
    if (url.isEmpty())
        finish();
    else
        m_thumbnailRequest.post(url, m_parameters);
}

bool PortalPackageRequest::unpack(const QString& archivePath) {
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Unpackaging to:" << itemFolder();
    UnZipFile archive;
    const bool opened = archive.open(archivePath);
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Package files:" << archive.entryList();
    if (!opened || !archive.extractAll(m_gathering->path())) {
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
    return JsonUtility::writeFile(path, m_itemInfo);
}

// An app counts as changed on this machine when one of its files is newer than its item. And Qt
// goes on running the old code of a QML file whose time an update leaves as it was. An archive's
// own times are the local ones of whoever made it, or all the same.
void PortalPackageRequest::stamp(const QStringList& paths) const {
    const qint64 modified = m_itemInfo.value("modified").toLongLong();
    const QDateTime time = QDateTime::fromMSecsSinceEpoch(modified);
    for (const QString& path : paths)
        if (modified > 0 && !FileUtility::setDateTime(path, time, time))
            qWarning() << Q_FUNC_INFO << "Error setting date/time" << path << time;
}

void PortalPackageRequest::onThumbnailCompleted() {
    const QString path = itemFolder() + "/thumbnail.png";
    const QByteArray png = asPng(m_thumbnailRequest.responseData());
    m_itemInfo["thumbnail"] = "thumbnail/thumbnail.png";
    if (png.isEmpty())
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Thumbnail load failed" << path;
    else if (FileUtility::writeFile(path, png) && saveItemInfo(itemFolder()))
        stamp({path, itemFolder() + "/iteminfo.json"});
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
    removeGathered();
    auto* copy = new VelmoraError(cause.code(), cause.message(), cause.details());
    emit error(copy);
    copy->deleteLater();
}

bool PortalPackageRequest::isWhole(const QString& itemFolder) {
    const QVariantMap item = JsonUtility::readFile(itemFolder + "/iteminfo.json");
    return item.isEmpty() || item.contains(wholeMark); // nobody has downloaded it, or all of it
}
