#include "framework/app/app_info_list.h"

#include "framework/app/read_only_list.h"
#include "framework/base/debug.h"
#include "framework/portal/gathering_folder.h"
#include "utility_qt/file_utility.h"

#include <QScopedValueRollback>

namespace {

QStringList sortedValues(QSet<QString> values) {
    values.remove({});
    QStringList list = values.values();
    list.sort(); // so that those alike but for their case keep an order
    std::stable_sort(list.begin(), list.end(), [](const QString& a, const QString& b) {
        return a.compare(b, Qt::CaseInsensitive) < 0;
    });
    return list;
}

template <class KeyOf>
void sortApps(QList<AppInfo*>& apps, bool descending, KeyOf keyOf) {
    std::vector<std::pair<decltype(keyOf(nullptr)), AppInfo*>> keyed;
    for (AppInfo* app : apps)
        keyed.emplace_back(keyOf(app), app);
    std::ranges::stable_sort(keyed, [&](const auto& a, const auto& b) {
        return descending ? b.first < a.first : a.first < b.first;
    });
    for (int i = 0; i < apps.size(); ++i)
        apps[i] = keyed[i].second;
}

} // namespace

AppInfoList::AppInfoList(QObject* parent)
    : VelmoraObject(parent), m_filter(new AppFilter(this)),
      m_searchQuery(
          "((type:\"Native Application\" AND NOT type:\"Native Application Installer\") OR "
          "(tags:\"app\" AND tags:\"qml\" AND type:\"Code Sample\"))") {
    connect(m_filter, &AppFilter::filterChanged, this, &AppInfoList::onFilterChanged);
    m_searchRequest.setResponseType("json");
    connect(&m_searchRequest, &PortalRequest::completed, this, &AppInfoList::processResponse);
    connect(&m_searchRequest, &PortalRequest::failed, this, &AppInfoList::onSearchFailed);
}

AppInfoList::~AppInfoList() {
    releaseEntries();
}

void AppInfoList::componentComplete() {
    m_searchRequest.setNetworkAccessManager(qmlEngine(this)->networkAccessManager());
}

QQmlListProperty<AppInfo> AppInfoList::apps() {
    if (m_apps.isEmpty() && !m_isAnnouncing) {
        scanFolders();
        updateLists();
    }
    return readOnlyList<&AppInfoList::m_apps>(this);
}

QQmlListProperty<AppInfo> AppInfoList::filteredApps() {
    if (m_filteredApps.isEmpty()) {
        qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << m_apps.size();
        sortApplets();
        std::ranges::copy_if(m_apps, std::back_inserter(m_filteredApps),
                             [this](const AppInfo* app) { return m_filter->matches(*app); });
    }
    return readOnlyList<&AppInfoList::m_filteredApps>(this);
}

QStringList AppInfoList::searchPaths() const {
    return m_searchPaths.isEmpty() ? AppFolders::apps() : m_searchPaths;
}

void AppInfoList::setSearchPaths(const QStringList& paths) {
    m_searchPaths = AppFolders::split(paths.join(';'));
    for (QString& path : m_searchPaths)
        path = FileUtility::resolvedPath(path);
    emit searchPathsChanged();
}

QString AppInfoList::folderPath(FolderType folderType) const {
    switch (folderType) {
    case Apps:
        return QDir(searchPaths().value(0)).path();
    case Templates:
        return QDir(AppFolders::templates().value(0)).path();
    case Tools:
        return QDir(AppFolders::toolbox().value(0)).path();
    case Data:
        return m_folders.data().path();
    case Modules:
        return m_folders.modules().path();
    case Settings:
        return m_folders.settings().path();
    }
    return ".";
}

int AppInfoList::onlineUpdatesCount() const {
    return std::ranges::count_if(m_apps, &AppInfo::isUpdateAvailable);
}

int AppInfoList::localUpdatesCount() const {
    return std::ranges::count_if(m_apps, &AppInfo::isUpdatedLocally);
}

AppInfo* AppInfoList::findByPath(const QString& path) const {
    const auto found = std::ranges::find(m_apps, FileUtility::resolvedPath(path), &AppInfo::path);
    return found == m_apps.end() ? nullptr : *found;
}

void AppInfoList::refresh(bool search) {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << search;
    emit refreshStart();
    scanFolders();
    appListChanged();
    if (search && maySearch())
        searchPortal();
    else
        emit refreshComplete();
}

void AppInfoList::sortByName(SortOrder sortOrder) {
    m_sortsByDate = false;
    m_sortOrder = sortOrder;
}

void AppInfoList::sortByDate(SortOrder sortOrder) {
    m_sortsByDate = true;
    m_sortOrder = sortOrder;
}

void AppInfoList::clearSort() {
    sortByName(Ascending);
}

void AppInfoList::scanFolders() {
    releaseEntries();
    if (!m_nullTitle.isEmpty()) {
        auto* placeholder = new AppInfo(QVariantMap{{"title", m_nullTitle}});
        placeholder->setAppletThumbnail(m_nullThumbnail);
        addApplet(placeholder);
    }
    QStringList folders;
    if (m_filter->types() & AppInfo::App)
        folders += searchPaths();
    if (m_filter->types() & AppInfo::Template)
        folders += AppFolders::templates();
    if (m_filter->types() & AppInfo::Tool)
        folders += AppFolders::toolbox();
    for (const QString& folder : folders)
        addApplets(folder);
    mergePortalItems(0);
}

void AppInfoList::addApplets(const QString& folder) {
    const QDir parent(folder);
    for (const QString& name :
         parent.entryList(QDir::Dirs | QDir::Hidden | QDir::NoDotAndDotDot, QDir::Name)) {
        const bool isHidden = name.startsWith('.') || name.startsWith('_');
        if ((isHidden && m_filter->hidden()) || name.startsWith(GatheringFolder::prefix))
            continue;
        const QString path = parent.filePath(name);
        auto app = std::make_unique<AppInfo>(path);
        if (app->isLocal() && m_filter->matchesTypes(*app) &&
            (m_filter->owner().isEmpty() || m_filter->owner() == app->owner()))
            addApplet(app.release());
    }
}

void AppInfoList::addApplet(AppInfo* app) {
    QQmlEngine::setObjectOwnership(app, QQmlEngine::CppOwnership);
    m_apps += app;
    if (app->isPublished() && !m_byItemId.contains(app->itemId()))
        m_byItemId.insert(app->itemId(), app);
}

void AppInfoList::releaseEntries() {
    for (AppInfo* app : std::exchange(m_apps, {})) {
        if (qjsEngine(app)) // scripts have seen it
            setJavaScriptOwnership(app);
        else
            app->deleteLater();
    }
    m_filteredApps.clear();
    m_byItemId.clear();
    m_modified.clear();
}

void AppInfoList::sortApplets() {
    const bool descending = m_sortOrder == Descending;
    if (!m_sortsByDate)
        return sortApps(m_apps, descending, [](const AppInfo* app) { return app->sortKey(); });
    sortApps(m_apps, descending, [this](const AppInfo* app) {
        if (!m_modified.contains(app))
            m_modified.insert(app, app->modified().toMSecsSinceEpoch());
        return m_modified.value(app);
    });
}

void AppInfoList::updateLists() {
    sortApplets();
    QSet<QString> tags, owners, access;
    for (const AppInfo* app : qAsConst(m_apps)) {
        for (const QString& tag : app->tags())
            tags += tag;
        owners += app->owner();
        access += app->access();
    }
    m_tags = sortedValues(tags - QSet<QString>{"Qml", "qml", "QML", "app", "App"});
    m_owners = sortedValues(owners);
    m_access = sortedValues(access);
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "AppInfos #" << m_apps.size() << "Online updates"
                               << onlineUpdatesCount() << "Local updates" << localUpdatesCount();

    const QScopedValueRollback announcing(m_isAnnouncing, true); // handlers read `apps`, even empty
    emit tagsChanged();
    emit ownersChanged();
    emit accessChanged();
    emit countsChanged();
}

void AppInfoList::appListChanged() {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO;
    m_filteredApps.clear();
    updateLists();
    const QScopedValueRollback announcing(m_isAnnouncing, true);
    emit appsChanged();
    onFilterChanged();
}

void AppInfoList::onFilterChanged() {
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO;
    m_filteredApps.clear();
    emit filteredAppsChanged();
    emit countsChanged();
}
