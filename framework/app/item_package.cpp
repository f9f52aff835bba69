/*
 * Downloads one portal item in two steps. start asks for the item's description;
 * onPackageItemInfoReady chooses the folder and the form from it and only then requests the data.
 * m_oldFiles carries the choice between download and complete across that wait. The request's
 * ready or error signal ends the download.
 */
#include "framework/app/item_package.h"

#include "framework/base/debug.h"
#include "utility_qt/string_utility.h"

ItemPackage::ItemPackage(QObject* parent) : VelmoraObject(parent) {
    m_request.downloadFolder = m_folders.packagesCache();
    connect(&m_request, &PortalPackageRequest::itemInfoReady, this,
            &ItemPackage::onPackageItemInfoReady);
    connect(&m_request, &PortalPackageRequest::progress, this,
            [this](double share) { emit downloadProgress(int(share * 100), 0); });
    connect(&m_request, &PortalPackageRequest::ready, this, [this] {
        // The status goes first: a handler of downloadComplete may start the next download, whose
        // Downloading must not be overwritten by Ready.
        setStatus(Ready);
        emit downloadComplete();
    });
    connect(&m_request, &PortalPackageRequest::error, this, [this](VelmoraError* error) {
        setStatus(Error);
        emit downloadError(error);
    });
}

void ItemPackage::componentComplete() {
    setNetworkAccessManager(qmlEngine(this)->networkAccessManager());
}

void ItemPackage::setNetworkAccessManager(QNetworkAccessManager* manager) {
    m_request.setNetworkAccessManager(manager);
}

void ItemPackage::setPortal(QObject* newPortal) {
    if (newPortal == portal())
        return;
    m_portal.setPortal(newPortal);
    emit portalChanged();
}

bool ItemPackage::exists(const QString& itemId) const {
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << itemId;
    // An id that is not plain counts as absent and is not made into a path. A mere file of that
    // name does not count either.
    return StringUtility::isPlainId(itemId) && QFileInfo(m_folders.itemFolder(itemId)).isDir();
}

bool ItemPackage::isWhole(const QString& itemId) const {
    // Does not check the id, so ask exists first, as AppPackage does.
    return PortalPackageRequest::isWhole(m_folders.itemFolder(itemId));
}

void ItemPackage::download(const QString& itemId) {
    start(itemId, OldFiles::Replaced);
}

void ItemPackage::complete(const QString& itemId) {
    start(itemId, OldFiles::Kept);
}

void ItemPackage::start(const QString& itemId, OldFiles oldFiles) {
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << itemId;
    m_oldFiles = oldFiles;
    if (std::exchange(m_itemId, itemId) != itemId)
        emit itemIdChanged();
    setStatus(Downloading);
    m_request.request(itemId, true);
}

void ItemPackage::onPackageItemInfoReady() {
    const QVariantMap& item = m_request.itemInfo();
    const bool isTilePackage =
        item.value("type").toString().compare("Tile Package", Qt::CaseInsensitive) == 0;
    // The type wins: a tile package goes to the data even if its keywords say "Module".
    const bool isModule =
        !isTilePackage &&
        item.value("typeKeywords").toStringList().contains("Module", Qt::CaseInsensitive);
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << m_itemId << "isTilePackage" << isTilePackage
                               << "Module:" << isModule;
    m_request.itemsFolder = isModule ? m_folders.modules() : m_folders.data();
    // Emptied for other items, as the request is reused and would keep the last tile package's
    // name.
    m_request.packageName = isTilePackage ? item.value("name").toString() : QString();
    m_request.requestData(!isTilePackage, m_oldFiles);
    // If requestData has already failed or finished, a start must not be announced after the end.
    if (m_status == Downloading)
        emit downloadStarted();
}

void ItemPackage::setStatus(Status status) {
    if (std::exchange(m_status, status) != status)
        emit statusChanged();
}
