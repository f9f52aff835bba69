/*
 * Fetches the results of a portal search page by page and merges them into the entries.
 * searchPortal resets what the last search left and asks for the first page; processResponse
 * stores a page in m_portalItems, updates the entries, then asks for the next page through
 * startSearch or stops. m_isRefreshing is true from searchPortal until endSearch and keeps a
 * second search from starting meanwhile. Changing the portal or signing out discards the request
 * before endSearch, so that no late page reaches a search that is over.
 */
#include "framework/app/app_info_list.h"
#include "framework/base/debug.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/network_utility.h"
#include "utility_qt/string_utility.h"

#include <QSet>

namespace {

constexpr int entriesPerPage = 50;
// A portal that invents pages must not keep a search going for ever. No real one has so many, or
// gets so many new entries while it is searched.
constexpr int largestPageCount = 2000;
constexpr int mostLateEntries = 1000;

} // namespace

void AppInfoList::setPortal(QObject* newPortal) {
    if (newPortal == portal())
        return;
    if (portal())
        portal()->disconnect(this);
    m_searchRequest.discard(); // its next pages would come from the other portal
    m_portal.setPortal(newPortal);
    if (m_portal.isValid())
        connect(newPortal, SIGNAL(signedInChanged()), this, SLOT(onSignedInChanged()));
    endSearch(); // first, as an app may search the new portal once it hears of it
    emit portalChanged();
}

bool AppInfoList::maySearch() const {
    return m_portal.isSignedIn() || !m_signinRequired;
}

void AppInfoList::onSignedInChanged() {
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << m_portal.isSignedIn();
    if (!m_portal.isSignedIn()) {
        m_portalItems.clear();
        m_searchRequest.discard(); // its pages would bring the user's items back
        endSearch();
    } else if (m_autoRefresh) {
        searchPortal();
    }
    // After a sign-out or a newly started search m_portalItems is empty here, so the scan cannot
    // bring back earlier results.
    scanFolders();
    appListChanged();
}

void AppInfoList::searchPortal() {
    if (m_isRefreshing) {
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Refresh already in progress";
        return;
    }
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO;
    m_isRefreshing = true;
    emit isRefreshingChanged();
    m_portalItems.clear();
    m_runningQuery = m_searchQuery; // for all pages
    m_searchPages = 0;
    m_searchBytes = 0;
    startSearch(1);
}

void AppInfoList::startSearch(int start) {
    m_searchStart = start;
    const QString url = m_portal.restUrl() + "/search";
    QVariantMap parameters{
        {"f", "pjson"}, {"start", start}, {"num", entriesPerPage}, {"q", m_runningQuery}};
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << url << parameters;
    // Added after the log line, so that the token stays out of that line.
    parameters["token"] = m_portal.token();
    if (!m_searchRequest.networkAccessManager() && qmlEngine(this)) // signed in before completion
        componentComplete();
    m_searchRequest.post(url, parameters);
}

// Counts a page. False if the search has gone beyond what the portal announced at first, or beyond
// all measure.
bool AppInfoList::countPage(const QVariantMap& response) {
    // Only the first page's total counts, so later pages cannot raise the limit. A missing one
    // reads as 0, which turns that check off.
    if (++m_searchPages == 1)
        m_announcedEntries = response.value("total").toInt();
    m_searchBytes += m_searchRequest.responseData().size();
    // With 120 entries announced, 1120 stored items still pass and 1121 do not. The 2000th page
    // fails too.
    return m_searchPages < largestPageCount &&
           m_searchBytes <= NetworkUtility::largestAnswerInMemory &&
           (m_announcedEntries <= 0 ||
            m_portalItems.size() - mostLateEntries <= m_announcedEntries);
}

void AppInfoList::processResponse(const QVariantMap& response) {
    const int known = m_portalItems.size();
    QSet<QString> ids;
    for (const QVariantMap& item : qAsConst(m_portalItems))
        ids.insert(item.value("id").toString());
    bool bringsNew = false; // or a portal that repeats its last page would never come to an end
    for (const QVariant& result : response.value("results").toList()) {
        QVariantMap item = result.toMap();
        // The ids are those of earlier pages, so an empty page brings nothing new either and ends
        // the search.
        bringsNew = bringsNew || !ids.contains(item.value("id").toString());
        item["thumbnailUrl"] = thumbnailUrlOf(item);
        m_portalItems += item;
    }
    const int nextStart = response.value("nextStart").toInt();
    qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Count" << m_portalItems.size() << "nextStart"
                               << nextStart;

    if (known == 0) // the entries of the search before must go
        scanFolders();
    else
        mergePortalItems(known);
    // Needs this page's items stored already. On the last page its verdict no longer matters.
    const bool mayGoOn = countPage(response);
    // For a page asked from 51, nextStart 101 leads on; a missing nextStart reads as 0, which is
    // not above 51, and the search ends well.
    if (nextStart > m_searchStart && bringsNew && !mayGoOn) {
        qCCritical(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "The search does not end" << nextStart;
        onSearchFailed(VelmoraError("The portal's search does not end",
                                    QString("%1 entries").arg(m_portalItems.size())));
    } else if (nextStart > m_searchStart && bringsNew) {
        qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Search for next page of items" << nextStart;
        startSearch(nextStart);
    } else {
        qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Search completed";
        endSearch();
    }
    appListChanged();
}

void AppInfoList::onSearchFailed(const VelmoraError& cause) {
    // The cause may be a temporary, so handlers get a copy that lives until control is back in the
    // event loop. m_isRefreshing is still true meanwhile, so searchPortal would turn a new search
    // away.
    auto* copy = new VelmoraError(cause.code(), cause.message(), cause.details());
    emit error(copy);
    copy->deleteLater();
    endSearch();
}

void AppInfoList::endSearch() {
    // Without a search under way nothing is emitted, so callers need not check. The flag falls
    // before the signals, so a handler may start a new search.
    if (!std::exchange(m_isRefreshing, false))
        return;
    emit isRefreshingChanged();
    emit refreshComplete();
}

QUrl AppInfoList::thumbnailUrlOf(const QVariantMap& item) const {
    const QString id = item.value("id").toString();
    const QString thumbnail = item.value("thumbnail").toString();
    const QString url =
        thumbnail.isEmpty() || !StringUtility::isPlainId(id)
            ? QString()
            : PortalObject::thumbnailUrl(m_portal.restUrl() + "/content/items/" + id, thumbnail);
    if (url.isEmpty()) {
        qCDebug(FRAMEWORK_MANAGER) << Q_FUNC_INFO << "Using default thumbnail" << id;
        return FileUtility::pathUrl(":/images/defaultThumbnail.png");
    }
    // Encoded, as a + or & in the token would otherwise change the query.
    return url + "?token=" + QUrl::toPercentEncoding(m_portal.token());
}

// Takes the index of the first item not yet merged: with 50 known, it looks at items 50 and up.
void AppInfoList::mergePortalItems(int first) {
    if (!maySearch())
        return;
    m_filteredApps.clear();
    for (const QVariantMap& item : m_portalItems.mid(first)) {
        if (AppInfo* listed = findById(item.value("id").toString())) {
            if (listed->isLocal())
                listed->statusUpdate(item);
        } else if (auto online = std::make_unique<AppInfo>(item); m_filter->matchesTypes(*online)) {
            // Items of a type that the filter rejects are freed here and do not become entries.
            addApplet(online.release());
        }
    }
}

bool AppInfoList::findPortalItem(const QString& itemId, QVariantMap& item) const {
    const auto found = std::ranges::find(
        m_portalItems, itemId, [](const QVariantMap& one) { return one.value("id").toString(); });
    if (found != m_portalItems.end())
        item = *found;
    return found != m_portalItems.end();
}

void AppInfoList::itemDownloaded(const QString& itemId) {
    // An item missing on either side costs no scan of the folders.
    if (QVariantMap item; findById(itemId) && findPortalItem(itemId, item)) {
        scanFolders();
        appListChanged();
    }
}
