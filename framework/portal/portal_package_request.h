#pragma once

#include "framework/portal/folder_update.h"
#include "framework/portal/gathering_folder.h"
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
    // `portal` must outlive this object.
    explicit PortalPackageRequest(const PortalObject& portal, QObject* parent = nullptr);
    ~PortalPackageRequest() override;

    void setNetworkAccessManager(QNetworkAccessManager* manager);

    // Drops a download under way. With `stopAfterItemInfo`, the owner goes on with requestData.
    void request(const QString& itemId, bool stopAfterItemInfo);
    // The data is a zip archive, to unpack or else to keep as it is. An item that is there already
    // may keep the files it has, and get those that it lacks.
    void requestData(bool unpack, OldFiles oldFiles = OldFiles::Replaced);

    // False for an item that was downloaded, but whose "iteminfo.json" lacks the mark that this
    // class writes once all files are there.
    static bool isWhole(const QString& itemFolder);

    // Ends the download without any signal.
    void discard();

    const QVariantMap& itemInfo() const { return m_itemInfo; }

    // The owner sets these before the data is requested.
    QDir downloadFolder; // holds an archive until it is unpacked
    QDir itemsFolder;
    bool mustHoldApp = false; // or the data is refused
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
    void stamp(const QStringList& paths) const;
    void removeGathered();
    void finish();
    void fail(const VelmoraError& cause);
    QString itemFolder() const { return itemsFolder.filePath(m_itemId); }

    const PortalObject& m_portal;
    PortalRequest m_itemInfoRequest;
    PortalRequest m_dataRequest;
    PortalRequest m_thumbnailRequest;
    QString m_itemId;
    QString m_itemUrl;
    QVariantMap m_parameters; // with the token of the portal that m_itemUrl belongs to
    QVariantMap m_itemInfo;
    std::unique_ptr<GatheringFolder> m_gathering;
    std::unique_ptr<GatheringFolder> m_archiveFolder; // in the download folder
    bool m_stopAfterItemInfo = false;
    bool m_unpackData = true;
    OldFiles m_oldFiles = OldFiles::Replaced;
};
