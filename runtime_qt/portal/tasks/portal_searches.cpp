#include "runtime_qt/portal/tasks/portal_searches.h"

#include "runtime_qt/portal/values/rest_paths.h"

namespace VorlRuntimeQt {
namespace {

const QString items_path = Rest_paths::rest(PortalConstants::PATH_SEARCH);
const QString groups_path = Rest_paths::community(PortalConstants::PATH_GROUPS);
const QString users_path = Rest_paths::community(PortalConstants::PATH_USERS);

} // namespace

void Portal_search::search(const QString& path, const PortalSearchParameters& parameters) {
    dropRequest();
    if (!mayStart())
        return;
    last_parameters_ = parameters;
    get(path, parameters);
}

void Portal_search::searchNext(const QString& path) {
    if (hasNextPage())
        search_page_(path, nextStart());
}

void Portal_search::searchPrevious(const QString& path) {
    if (hasPreviousPage())
        search_page_(path, std::max(start() - std::max(limit(), 0), 1));
}

void Portal_search::search_page_(const QString& path, int start) {
    PortalSearchParameters parameters = last_parameters_;
    if (!query().isNull())
        parameters.setQuery(query());
    parameters.setStart(start);
    parameters.setLimit(limit());
    search(path, parameters);
}

void PortalSearchItems::searchItems(const PortalSearchParameters& parameters) {
    search(items_path, parameters);
}

void PortalSearchItems::searchNextItems() {
    searchNext(items_path);
}

void PortalSearchItems::searchPreviousItems() {
    searchPrevious(items_path);
}

void PortalSearchGroups::searchGroups(const PortalSearchParameters& parameters) {
    search(groups_path, parameters);
}

void PortalSearchGroups::searchNextGroups() {
    searchNext(groups_path);
}

void PortalSearchGroups::searchPreviousGroups() {
    searchPrevious(groups_path);
}

void PortalSearchUsers::searchUsers(const PortalSearchParameters& parameters) {
    search(users_path, parameters);
}

void PortalSearchUsers::searchNextUsers() {
    searchNext(users_path);
}

void PortalSearchUsers::searchPreviousUsers() {
    searchPrevious(users_path);
}

} // namespace VorlRuntimeQt
