#pragma once

#include "framework/portal/portal_object.h"
#include "framework/portal/portal_request.h"

#include <QDir>

// Downloads a portal item into the folder <itemsFolder>/<item id>: its data, "iteminfo.json" and
// "thumbnail.png". Each download ends with `ready` or `error`.
//
// The data is gathered in a folder beside the item's and moved there only when whole, so a download
// that fails leaves no item, or the old one. An update keeps the files that it does not replace.
class PortalPackageRequest : public QObject {
    Q_OBJECT

public:
    // What the names of the gathering folders begin with.
    static constexpr char partialPrefix[] = ".partial-";

    // `portal` must outlive this object.
    explicit PortalPackageRequest(const PortalObject& portal, QObject* parent = nullptr);
    ~PortalPackageRequest() override;

    void setNetworkAccessManager(QNetworkAccessManager* manager);

    // Drops a download under way. With `stopAfterItemInfo`, the owner goes on with requestData.
    void request(const QString& itemId, bool stopAfterItemInfo);
    // The data is a zip archive, to unpack or else to keep as it is.
    void requestData(bool unpack);

    // Ends the download without any signal.
    void discard();

    const QVariantMap& itemInfo() const { return m_itemInfo; }

    // The owner sets these before the data is requested.
    QDir downloadFolder; // holds an archive until it is unpacked
    QDir itemsFolder;
    QString packageName; // of the data file, of which only the last component counts; or <id>.zip

signals:
    // From 0 to 1, for each of the three requests anew.
    void progress(double progress);
    void itemInfoReady();
    void dataReady();
    void thumbnailReady();
    void ready();
    // The error is deleted when the event loop next runs.
    void error(VelmoraError* error);

private:
    void onItemInfoCompleted(const QVariantMap& response);
    void onDataCompleted();
    void onThumbnailCompleted();
    bool unpack(const QString& archivePath);
    bool saveItemInfo(const QString& folder) const;
    void stamp(const QString& path) const;
    void finish();
    void fail(const VelmoraError& cause);
    void removeGatheringFolder();
    QString itemFolder() const { return itemsFolder.filePath(m_itemId); }

    const PortalObject& m_portal;
    PortalRequest m_itemInfoRequest;
    PortalRequest m_dataRequest;
    PortalRequest m_thumbnailRequest;
    QString m_itemId;
    QString m_itemUrl;
    QVariantMap m_parameters; // with the token of the portal that m_itemUrl belongs to
    QVariantMap m_itemInfo;
    QString m_gatheringFolder;
    bool m_stopAfterItemInfo = false;
    bool m_unpackData = true;
};
