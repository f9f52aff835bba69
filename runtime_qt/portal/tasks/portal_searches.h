#pragma once

#include "runtime_qt/portal/requests/portal_task.h"
#include "runtime_qt/portal/values/community_infos.h"
#include "runtime_qt/portal/values/content_infos.h"
#include "runtime_qt/portal/values/portal_parameters.h"

namespace VorlRuntimeQt {

// This is what the searches have in common. Their accessors read the last page that came. A new
// search takes the place of one that is under way.
class Portal_search : public PortalTask {
    Q_OBJECT

public:
    using PortalTask::PortalTask;

    PORTAL_ANSWER(String, query, setQuery, KEY_QUERY)
    PORTAL_ANSWER(Int, start, setStart, KEY_START, PortalConstants::DEFAULT_START)
    PORTAL_ANSWER(Int, limit, setLimit, KEY_NUM, PortalConstants::DEFAULT_NUM)
    PORTAL_ANSWER(Int, nextStart, setNextStart, KEY_NEXT_START, PortalConstants::DEFAULT_NEXT_START)
    PORTAL_ANSWER(Int, totalResults, setTotalResults, KEY_TOTAL, PortalConstants::DEFAULT_TOTAL)

    bool hasNextPage() const { return nextStart() != -1; }
    bool hasPreviousPage() const { return start() >= 2; }

protected:
    void search(const QString& path, const PortalSearchParameters& parameters);
    // These keep the order of the last search, and do nothing where there is no such page.
    void searchNext(const QString& path);
    void searchPrevious(const QString& path);

private:
    void search_page_(const QString& path, int start);

    PortalSearchParameters last_parameters_;
};

// A PortalSearchItems finds the items of a portal, page by page.
class PortalSearchItems : public Portal_search {
    Q_OBJECT

public:
    using Portal_search::Portal_search;

    void searchItems(const PortalSearchParameters& parameters);
    void searchNextItems();
    void searchPreviousItems();

    QList<PortalItemInfo> results() const {
        return response(PortalConstants::KEY_RESULTS).toList<PortalItemInfo>();
    }
    void updateResponseValues() override {
        attachPortalToEach<PortalItemInfo>(PortalConstants::KEY_RESULTS);
    }
};

// A PortalSearchGroups finds the groups of a portal, page by page.
class PortalSearchGroups : public Portal_search {
    Q_OBJECT

public:
    using Portal_search::Portal_search;

    void searchGroups(const PortalSearchParameters& parameters);
    void searchNextGroups();
    void searchPreviousGroups();

    QList<PortalGroupInfo> results() const {
        return response(PortalConstants::KEY_RESULTS).toList<PortalGroupInfo>();
    }
    void updateResponseValues() override {
        attachPortalToEach<PortalGroupInfo>(PortalConstants::KEY_RESULTS);
    }
};

// A PortalSearchUsers finds the users of a portal, page by page.
class PortalSearchUsers : public Portal_search {
    Q_OBJECT

public:
    using Portal_search::Portal_search;

    void searchUsers(const PortalSearchParameters& parameters);
    void searchNextUsers();
    void searchPreviousUsers();

    QList<PortalUserInfo> results() const {
        return response(PortalConstants::KEY_RESULTS).toList<PortalUserInfo>();
    }
    void updateResponseValues() override {
        attachPortalToEach<PortalUserInfo>(PortalConstants::KEY_RESULTS);
    }
};

} // namespace VorlRuntimeQt
