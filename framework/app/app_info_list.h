#pragma once

#include "framework/app/app_filter.h"
#include "framework/app/app_folders.h"
#include "framework/portal/portal_object.h"
#include "framework/portal/portal_request.h"

#include <QQmlListProperty>

// The apps in the player's folders, merged with those that a search of a portal found.
//
// Each refresh makes new entries; an old one lives on for as long as a script refers to it.
//
// - `searchQuery`: what the portal is searched for; at first, apps written in QML.
// - `signinRequired`: whether to search only while `portal` is signed in; at first true.
// - `autoRefresh`: whether signing in to `portal` starts a search; at first true.
// - `nullTitle`, `nullThumbnail`: with a title, the list has an entry with this title and picture
//   that stands for no app.
class AppInfoList : public VelmoraObject, public QQmlParserStatus {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    // Reading it while it is empty scans the folders.
    Q_PROPERTY(QQmlListProperty<AppInfo> apps READ apps NOTIFY appsChanged)
    // The apps of `apps` that `filter` lets through, sorted.
    Q_PROPERTY(QQmlListProperty<AppInfo> filteredApps READ filteredApps NOTIFY filteredAppsChanged)
    // At first it lets all apps through, but no templates and tools.
    Q_PROPERTY(AppFilter* filter READ filter CONSTANT)
    // The tags that the entries have, sorted, but for "qml" and "app".
    Q_PROPERTY(QVariant tags READ tags NOTIFY tagsChanged)
    // The owners that the entries have, sorted.
    Q_PROPERTY(QVariant owners READ owners NOTIFY ownersChanged)
    // What the entries have as `access`, sorted.
    Q_PROPERTY(QVariant access READ access NOTIFY accessChanged)
    // The folders that hold apps. Write an empty list for those of the player's settings.
    Q_PROPERTY(
        QStringList searchPaths READ searchPaths WRITE setSearchPaths NOTIFY searchPathsChanged)
    // The folder that downloaded data items go to.
    Q_PROPERTY(QString dataPath READ dataPath CONSTANT)
    // How many local apps are older than their item on the portal.
    Q_PROPERTY(int onlineUpdatesCount READ onlineUpdatesCount NOTIFY countsChanged)
    // How many local apps are newer than their item on the portal.
    Q_PROPERTY(int localUpdatesCount READ localUpdatesCount NOTIFY countsChanged)
    // Whether a search of the portal is under way.
    Q_PROPERTY(bool isRefreshing READ isRefreshing NOTIFY isRefreshingChanged)
    // The Portal to search. Assigning another ends a search.
    Q_PROPERTY(QObject* portal READ portal WRITE setPortal NOTIFY portalChanged)
    Q_PROPERTY(QString searchQuery MEMBER m_searchQuery NOTIFY searchQueryChanged)
    Q_PROPERTY(bool signinRequired MEMBER m_signinRequired NOTIFY signinRequiredChanged)
    Q_PROPERTY(QString nullTitle MEMBER m_nullTitle NOTIFY nullTitleChanged)
    Q_PROPERTY(QUrl nullThumbnail MEMBER m_nullThumbnail NOTIFY nullThumbnailChanged)
    Q_PROPERTY(bool autoRefresh MEMBER m_autoRefresh NOTIFY autoRefreshChanged)

public:
    enum FolderType { Apps, Templates, Tools, Data, Modules, Settings };
    Q_ENUM(FolderType)
    enum SortOrder { Ascending, Descending };
    Q_ENUM(SortOrder)

    explicit AppInfoList(QObject* parent = nullptr);
    ~AppInfoList() override;

    QQmlListProperty<AppInfo> apps();
    QQmlListProperty<AppInfo> filteredApps();
    AppFilter* filter() const { return m_filter; }
    QStringList tags() const { return m_tags; }
    QStringList owners() const { return m_owners; }
    QStringList access() const { return m_access; }
    QStringList searchPaths() const;
    void setSearchPaths(const QStringList& paths);
    QString dataPath() const { return m_folders.data().path(); }
    int onlineUpdatesCount() const;
    int localUpdatesCount() const;
    bool isRefreshing() const { return m_isRefreshing; }
    QObject* portal() const { return m_portal.portal(); }
    void setPortal(QObject* portal);

    // Null when there is none.
    AppInfo* findById(const QString& itemId) const { return m_byItemId.value(itemId); }
    AppInfo* findByPath(const QString& path) const;
    // The search's result for an item.
    bool findPortalItem(const QString& itemId, QVariantMap& item) const;
    // Looks again at an item that is both listed and found by the search.
    void itemDownloaded(const QString& itemId);

    // The path of the folder that new items of this type go to.
    Q_INVOKABLE QString folderPath(FolderType folderType) const;
    // Scans the folders, and with `search` the portal too. `refreshComplete` follows in any case.
    Q_INVOKABLE void refresh(bool search = false);
    // Takes effect at the next refresh or change of the filter.
    Q_INVOKABLE void sortByName(SortOrder sortOrder);
    // By the time of the last change. Takes effect like `sortByName`.
    Q_INVOKABLE void sortByDate(SortOrder sortOrder);
    // Sorts by name, ascending, as at first.
    Q_INVOKABLE void clearSort();

    void classBegin() override {}
    void componentComplete() override;

signals:
    void appsChanged();
    void filteredAppsChanged();
    void portalChanged();
    void tagsChanged();
    void ownersChanged();
    void accessChanged();
    // `refresh` begins. A search that signing in has started does not emit it.
    void refreshStart();
    // The folders are scanned, and a search has ended, well or not.
    void refreshComplete();
    // A page of the search failed; the search is over.
    void error(VelmoraError* error);
    // `onlineUpdatesCount` or `localUpdatesCount` may have changed.
    void countsChanged();
    void isRefreshingChanged();
    void signinRequiredChanged();
    void autoRefreshChanged();
    void searchPathsChanged();
    void searchQueryChanged();
    void nullTitleChanged();
    void nullThumbnailChanged();

private slots:
    void onSignedInChanged();

private:
    // The entries: app_info_list.cpp.
    void appListChanged();
    void scanFolders();
    void addApplets(const QString& folder);
    void addApplet(AppInfo* app);
    void releaseEntries();
    void sortApplets();
    void updateLists();
    void onFilterChanged();

    // The portal: app_info_list_search.cpp.
    bool maySearch() const;
    void searchPortal();
    void startSearch(int start);
    void processResponse(const QVariantMap& response);
    bool countPage(const QVariantMap& response);
    void onSearchFailed(const VelmoraError& cause);
    void endSearch();
    void mergePortalItems(int first);
    QUrl thumbnailUrlOf(const QVariantMap& item) const;

    AppFolders m_folders;
    QStringList m_searchPaths;
    AppFilter* m_filter;
    QString m_nullTitle;
    QUrl m_nullThumbnail;
    SortOrder m_sortOrder = Ascending;
    bool m_sortsByDate = false;

    QList<AppInfo*> m_apps;
    QList<AppInfo*> m_filteredApps; // empty until it is read
    QHash<QString, AppInfo*> m_byItemId;
    QHash<const AppInfo*, qint64> m_modified; // a local app's costs a look at all its files
    QStringList m_tags;
    QStringList m_owners;
    QStringList m_access;
    bool m_isAnnouncing = false;

    PortalObject m_portal;
    PortalRequest m_searchRequest;
    QString m_searchQuery;
    QString m_runningQuery;
    QList<QVariantMap> m_portalItems;
    int m_searchStart = 0;
    int m_searchPages = 0;
    qint64 m_searchBytes = 0;
    int m_announcedEntries = 0; // 0 if the portal has not said
    bool m_isRefreshing = false;
    bool m_signinRequired = true;
    bool m_autoRefresh = true;
};
