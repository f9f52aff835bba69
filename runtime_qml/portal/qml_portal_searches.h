#pragma once

#include "runtime_qml/portal/qml_content_infos.h"
#include "runtime_qml/portal/qml_portal_parameters.h"
#include "runtime_qml/portal/qml_portal_task.h"
#include "runtime_qt/portal/tasks/portal_searches.h"

// The QML type PortalSearchItems finds the items of a portal, page by page.
class QmlPortalSearchItems : public QmlPortalOperation<VorlRuntimeQt::PortalSearchItems> {
    Q_OBJECT
    QML_PROPERTY(QString, query, setQuery, rt())
    QML_PROPERTY(int, start, setStart, rt())
    QML_PROPERTY(int, limit, setLimit, rt())
    QML_PROPERTY(int, nextStart, setNextStart, rt())
    QML_PROPERTY(int, totalResults, setTotalResults, rt())
    Q_PROPERTY(QQmlListProperty<QmlPortalItemInfo> results READ results NOTIFY resultsChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QQmlListProperty<QmlPortalItemInfo> results() {
        return resultList<QmlPortalItemInfo, VorlRuntimeQt::PortalConstants::KEY_RESULTS>();
    }
    // Asks for the page that `searchParameters` names. It takes the place of a search under way.
    Q_INVOKABLE void searchItems(QmlPortalSearchParameters* searchParameters) {
        startRequest(
            [&] { rt().searchItems(QmlPortalSearchParameters::rtArgument(searchParameters)); });
    }
    // With the same query and order. Does nothing after the last page.
    Q_INVOKABLE void searchNextItems() {
        if (rt().hasNextPage())
            startRequest([&] { rt().searchNextItems(); });
    }
    // With the same query and order. Does nothing on the first page.
    Q_INVOKABLE void searchPreviousItems() {
        if (rt().hasPreviousPage())
            startRequest([&] { rt().searchPreviousItems(); });
    }

signals:
    void resultsChanged();
};

// The QML type PortalSearchGroups finds the groups of a portal, page by page.
class QmlPortalSearchGroups : public QmlPortalOperation<VorlRuntimeQt::PortalSearchGroups> {
    Q_OBJECT
    QML_PROPERTY(QString, query, setQuery, rt())
    QML_PROPERTY(int, start, setStart, rt())
    QML_PROPERTY(int, limit, setLimit, rt())
    QML_PROPERTY(int, nextStart, setNextStart, rt())
    QML_PROPERTY(int, totalResults, setTotalResults, rt())
    Q_PROPERTY(QQmlListProperty<QmlPortalGroupInfo> results READ results NOTIFY resultsChanged)

public:
    explicit QmlPortalSearchGroups(QObject* parent = nullptr) : QmlPortalOperation(parent) {
        connect(this, &QmlPortalTask::requestStatusChanged, this, [this] {
            if (requestStatus() == QmlEnums::PortalRequestStatusCompleted)
                emit requestComplete();
        });
    }

    QQmlListProperty<QmlPortalGroupInfo> results() {
        return resultList<QmlPortalGroupInfo, VorlRuntimeQt::PortalConstants::KEY_RESULTS>();
    }
    // Asks for the page that `searchParameters` names. It takes the place of a search under way.
    Q_INVOKABLE void searchGroups(QmlPortalSearchParameters* searchParameters) {
        startRequest(
            [&] { rt().searchGroups(QmlPortalSearchParameters::rtArgument(searchParameters)); });
    }
    // With the same query and order. Does nothing after the last page.
    Q_INVOKABLE void searchNextGroups() {
        if (rt().hasNextPage())
            startRequest([&] { rt().searchNextGroups(); });
    }
    // With the same query and order. Does nothing on the first page.
    Q_INVOKABLE void searchPreviousGroups() {
        if (rt().hasPreviousPage())
            startRequest([&] { rt().searchPreviousGroups(); });
    }

signals:
    void resultsChanged();
    // Sent with the `requestStatus` of a search that has succeeded.
    void requestComplete();
};

// The QML type PortalSearchUsers finds the users of a portal, page by page.
class QmlPortalSearchUsers : public QmlPortalOperation<VorlRuntimeQt::PortalSearchUsers> {
    Q_OBJECT
    QML_PROPERTY(QString, query, setQuery, rt())
    QML_PROPERTY(int, start, setStart, rt())
    QML_PROPERTY(int, limit, setLimit, rt())
    QML_PROPERTY(int, nextStart, setNextStart, rt())
    QML_PROPERTY(int, totalResults, setTotalResults, rt())
    Q_PROPERTY(QQmlListProperty<QmlPortalUserInfo> results READ results NOTIFY resultsChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QQmlListProperty<QmlPortalUserInfo> results() {
        return resultList<QmlPortalUserInfo, VorlRuntimeQt::PortalConstants::KEY_RESULTS>();
    }
    // Asks for the page that `searchParameters` names. It takes the place of a search under way.
    Q_INVOKABLE void searchUsers(QmlPortalSearchParameters* searchParameters) {
        startRequest(
            [&] { rt().searchUsers(QmlPortalSearchParameters::rtArgument(searchParameters)); });
    }
    // With the same query and order. Does nothing after the last page.
    Q_INVOKABLE void searchNextUsers() {
        if (rt().hasNextPage())
            startRequest([&] { rt().searchNextUsers(); });
    }
    // With the same query and order. Does nothing on the first page.
    Q_INVOKABLE void searchPreviousUsers() {
        if (rt().hasPreviousPage())
            startRequest([&] { rt().searchPreviousUsers(); });
    }

signals:
    void resultsChanged();
};
