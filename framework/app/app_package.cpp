/*
 * Installs an app as a chain of downloads driven by signals. download asks m_request for the app
 * itself; onPackageReady then reads the dependencies from the installed folder, and
 * checkDependencies hands the missing or incomplete ones to m_itemPackage, one at a time. Its
 * downloadComplete leads back to checkDependencies, and m_dependencyIndex keeps the place between
 * these rounds. The status becomes Ready when the list is used up, or Error through onError.
 */
#include "framework/app/app_package.h"

#include "framework/base/debug.h"

namespace {

QString installationFolder(AppInfo::AppType type) {
    if (type == AppInfo::Template)
        return AppFolders::templates().value(0);
    return (type == AppInfo::Tool ? AppFolders::toolbox() : AppFolders::apps()).value(0);
}

} // namespace

AppPackage::AppPackage(QObject* parent)
    : VelmoraObject(parent), m_appInfo(new AppInfo(this)), m_error(new VelmoraError(this)) {
    m_request.mustHoldApp = true;
    // The cast cuts off: a share of 0.426 gives 42, and 100 appears only once the share reaches 1.
    connect(&m_request, &PortalPackageRequest::progress, this,
            [this](double share) { emit progress(int(share * 100), 0); });
    connect(&m_request, &PortalPackageRequest::ready, this, &AppPackage::onPackageReady);
    connect(&m_request, &PortalPackageRequest::error, this, &AppPackage::onError);
    connect(&m_itemPackage, &ItemPackage::downloadStarted, this,
            &AppPackage::onItemDownloadStarted);
    connect(&m_itemPackage, &ItemPackage::downloadProgress, this, &AppPackage::progress);
    connect(&m_itemPackage, &ItemPackage::downloadComplete, this, &AppPackage::checkDependencies);
    connect(&m_itemPackage, &ItemPackage::downloadError, this, [this](const VelmoraError* error) {
        // A failure to complete a folder that is already there does not end the installation. The
        // index has moved past this dependency, so it is not tried again in this run.
        if (!m_itemPackage.isCompleting())
            return onError(error);
        qCWarning(FRAMEWORK_PACKAGE) << "Used as it is:" << m_itemId << error->message();
        checkDependencies();
    });
}

void AppPackage::componentComplete() {
    m_request.setNetworkAccessManager(qmlEngine(this)->networkAccessManager());
    // QML does not create m_itemPackage, so its own componentComplete does not run.
    m_itemPackage.setNetworkAccessManager(qmlEngine(this)->networkAccessManager());
}

void AppPackage::setAppInfo(const AppInfo* appInfo) {
    // Both go first, so that no download under way reports on an app that has been replaced.
    m_request.discard();
    m_itemPackage.discard();
    if (!appInfo)
        qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << "Null app info";
    // Copies first: it may be our own.
    const QString path = appInfo && appInfo->isLocal() ? appInfo->path() : QString();
    const QVariantMap item = appInfo ? appInfo->itemInfo() : QVariantMap();
    m_appInfo->setPath(path);
    if (path.isEmpty())
        m_appInfo->setItemInfo(item);
    // An unpublished app goes by its folder: "/apps/1f2e" gives "1f2e".
    m_itemId = m_appInfo->isPublished() ? m_appInfo->itemId() : QFileInfo(path).baseName();
    m_error->clear();
    setStatus(ItemPackage::Null);
    emit appInfoChanged();
}

void AppPackage::setPortal(QObject* newPortal) {
    if (newPortal == portal())
        return;
    m_portal.setPortal(newPortal);
    // It has a PortalObject of its own, which must follow.
    m_itemPackage.setPortal(newPortal);
    emit portalChanged();
}

void AppPackage::download() {
    // A dependency still on its way from the last run would call checkDependencies in the middle
    // of this one.
    m_itemPackage.discard();
    m_request.downloadFolder = AppFolders().packagesCache();
    m_request.itemsFolder = QDir(installationFolder(m_appInfo->type()));
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << m_itemId << "packages"
                               << m_request.downloadFolder.path() << "output"
                               << m_request.itemsFolder.path();
    m_error->clear();
    // Set before the request, so that a failure reported at once is not overwritten.
    setStatus(ItemPackage::Downloading);
    m_request.request(m_itemId, false);
}

void AppPackage::onPackageReady() {
    m_appInfo->setPath(m_request.itemsFolder.filePath(m_itemId));
    emit appInfoChanged();
    qCDebug(FRAMEWORK_PACKAGE) << Q_FUNC_INFO << m_appInfo->title()
                               << "dependencies:" << m_appInfo->dependencies();
    m_dependencyIndex = 0;
    checkDependencies();
}

// Starts at most one download per call and goes on from m_dependencyIndex at the next. With three
// dependencies of which only the second is missing, it returns with the index at 2, and the next
// call looks at the third. The dependencies of dependencies are not looked at.
void AppPackage::checkDependencies() {
    const QVariantList dependencies = m_appInfo->dependencies();
    while (m_dependencyIndex < dependencies.size()) {
        const QVariantMap entry = dependencies[m_dependencyIndex++].toMap();
        const QString itemId = entry.value("itemId").toString();
        if (itemId.isEmpty())
            qCWarning(FRAMEWORK_PACKAGE)
                << Q_FUNC_INFO << "No itemId property" << m_dependencyIndex << entry;
        else if (!m_itemPackage.exists(itemId))
            return m_itemPackage.download(itemId);
        else if (!m_itemPackage.isWhole(itemId))
            return m_itemPackage.complete(itemId);
    }
    setStatus(ItemPackage::Ready);
}

void AppPackage::onItemDownloadStarted() {
    // The index is already one past the entry, so it serves as a number counted from 1. One arg
    // call fills all places, so a "%1" in the title stays as it is.
    const QString message =
        tr("Downloading dependency %1 of %2\r\n%3")
            .arg(QString::number(m_dependencyIndex),
                 QString::number(m_appInfo->dependencies().size()), m_itemPackage.title());
    if (std::exchange(m_statusMessage, message) != message)
        emit statusMessageChanged();
}

void AppPackage::onError(const VelmoraError* error) {
    m_error->setError(*error);
    const bool isNew = std::exchange(m_status, ItemPackage::Error) != ItemPackage::Error;
    emit errorChanged(); // whose handler may download anew
    // If a handler has started a new download, the status has moved on and was announced by
    // setStatus.
    if (isNew && m_status == ItemPackage::Error)
        emit statusChanged();
}

void AppPackage::setStatus(ItemPackage::Status status) {
    if (std::exchange(m_status, status) != status)
        emit statusChanged();
}
