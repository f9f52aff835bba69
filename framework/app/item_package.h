#pragma once

#include "framework/app/app_folders.h"
#include "framework/base/velmora_object.h"
#include "framework/portal/portal_package_request.h"

// Downloads a portal item into a folder named by its id: among the modules when its type keywords
// say "Module", else among the data. A tile package stays one file; all else is unpacked.
//
// `itemId` is the item that was last downloaded. Writing it starts nothing.
class ItemPackage : public VelmoraObject, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    Q_PROPERTY(QString itemId MEMBER m_itemId NOTIFY itemIdChanged)
    // The Portal to download from.
    Q_PROPERTY(QObject* portal READ portal WRITE setPortal NOTIFY portalChanged)
    // `Null` before the first download, `Ready` after one that succeeded.
    Q_PROPERTY(Status status READ status NOTIFY statusChanged)

public:
    enum Status { Null, Ready, Downloading, Error };
    Q_ENUM(Status)

    explicit ItemPackage(QObject* parent = nullptr);

    void setNetworkAccessManager(QNetworkAccessManager* manager);
    QObject* portal() const { return m_portal.portal(); }
    void setPortal(QObject* portal);
    Status status() const { return m_status; }
    // The item's, from downloadStarted on.
    QString title() const { return m_request.itemInfo().value("title").toString(); }

    // Whether the item's folder is there.
    Q_INVOKABLE bool exists(const QString& itemId) const;
    // Downloads this item. `downloadComplete` or `downloadError` follows. A download under way is
    // dropped.
    Q_INVOKABLE void download(const QString& itemId);

    // False for an item that was downloaded, but whose "iteminfo.json" lacks the mark of a whole
    // download: files may be missing. `complete` adds them, and replaces none.
    bool isWhole(const QString& itemId) const;
    void complete(const QString& itemId);
    bool isCompleting() const { return m_oldFiles == OldFiles::Kept; }

    // Without any signal.
    void discard() { m_request.discard(); }

    void classBegin() override {}
    void componentComplete() override;

signals:
    void itemIdChanged();
    void portalChanged();
    void statusChanged();
    // The item's description has come.
    void downloadStarted();
    // The item is in its folder.
    void downloadComplete();
    // Of the description, the data and the thumbnail in turn; the estimate is always 0.
    void downloadProgress(int percentage, int secondsRemainingEstimate);
    // The download has failed, and says why.
    void downloadError(VelmoraError* error);

private:
    void start(const QString& itemId, OldFiles oldFiles);
    void onPackageItemInfoReady();
    void setStatus(Status status);

    AppFolders m_folders;
    PortalObject m_portal;
    PortalPackageRequest m_request{m_portal};
    QString m_itemId;
    OldFiles m_oldFiles = OldFiles::Replaced;
    Status m_status = Null;
};
