#pragma once

#include "framework/app/app_info.h"
#include "framework/app/item_package.h"

// Installs an app from a portal into the Apps, Templates or Toolbox folder, as its type says, and
// then those of its dependencies that are missing. The first failure ends the download.
class AppPackage : public VelmoraObject, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    // The app to install. Writing copies the description. After the download it describes the
    // installed folder.
    Q_PROPERTY(AppInfo* appInfo READ appInfo WRITE setAppInfo NOTIFY appInfoChanged)
    // The Portal to download from.
    Q_PROPERTY(QObject* portal READ portal WRITE setPortal NOTIFY portalChanged)
    // One of ItemPackage's: `Ready` once the app and its dependencies are there, `Error` when
    // `error` says why not.
    Q_PROPERTY(ItemPackage::Status status READ status NOTIFY statusChanged)
    // Which dependency is being downloaded.
    Q_PROPERTY(QString statusMessage READ statusMessage NOTIFY statusMessageChanged)
    // Why the last download failed; empty again when the next begins.
    Q_PROPERTY(VelmoraError* error READ error NOTIFY errorChanged)

public:
    explicit AppPackage(QObject* parent = nullptr);

    AppInfo* appInfo() const { return m_appInfo; }
    // Drops a download under way.
    void setAppInfo(const AppInfo* appInfo);
    QObject* portal() const { return m_portal.portal(); }
    void setPortal(QObject* portal);
    ItemPackage::Status status() const { return m_status; }
    QString statusMessage() const { return m_statusMessage; }
    VelmoraError* error() const { return m_error; }

    void classBegin() override {}
    void componentComplete() override;

public slots:
    // Installs `appInfo`, over an installed version if there is one. `status` tells how it ends.
    void download();

signals:
    void appInfoChanged();
    void portalChanged();
    void statusChanged();
    void statusMessageChanged();
    void errorChanged();
    // Of each request in turn; the estimate is always 0.
    void progress(int percentage, int secondsRemainingEstimate);

private:
    void onPackageReady();
    void checkDependencies();
    void onItemDownloadStarted();
    void onError(const VelmoraError* error);
    void setStatus(ItemPackage::Status status);

    AppInfo* m_appInfo;
    VelmoraError* m_error;
    PortalObject m_portal;
    PortalPackageRequest m_request{m_portal};
    ItemPackage m_itemPackage;
    QString m_itemId;
    int m_dependencyIndex = 0; // of the next to look at
    ItemPackage::Status m_status = ItemPackage::Null;
    QString m_statusMessage;
};
