#pragma once

#include "runtime_qml/portal/qml_content_infos.h"
#include "runtime_qml/portal/qml_portal_parameters.h"
#include "runtime_qml/portal/qml_portal_task.h"
#include "runtime_qt/portal/tasks/portal_searches.h"

// The QML type PortalSearchItems finds the items of a portal, page by page.
class QmlPortalSearchItems : public QmlPortalOperation<VorlRuntimeQt::PortalSearchItems> {
    Q_OBJECT
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY queryChanged)
    Q_PROPERTY(int start READ start WRITE setStart NOTIFY startChanged)
    Q_PROPERTY(int limit READ limit WRITE setLimit NOTIFY limitChanged)
    Q_PROPERTY(int nextStart READ nextStart WRITE setNextStart NOTIFY nextStartChanged)
    Q_PROPERTY(int totalResults READ totalResults WRITE setTotalResults NOTIFY totalResultsChanged)
    Q_PROPERTY(QQmlListProperty<QmlPortalItemInfo> results READ results NOTIFY resultsChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QString query() const { return rt().query(); }
    void setQuery(const QString& value) {
        change(rt(), &Runtime::query, &Runtime::setQuery, value,
               &QmlPortalSearchItems::queryChanged);
    }
    int start() const { return rt().start(); }
    void setStart(int value) {
        change(rt(), &Runtime::start, &Runtime::setStart, value,
               &QmlPortalSearchItems::startChanged);
    }
    int limit() const { return rt().limit(); }
    void setLimit(int value) {
        change(rt(), &Runtime::limit, &Runtime::setLimit, value,
               &QmlPortalSearchItems::limitChanged);
    }
    int nextStart() const { return rt().nextStart(); }
    void setNextStart(int value) {
        change(rt(), &Runtime::nextStart, &Runtime::setNextStart, value,
               &QmlPortalSearchItems::nextStartChanged);
    }
    int totalResults() const { return rt().totalResults(); }
    void setTotalResults(int value) {
        change(rt(), &Runtime::totalResults, &Runtime::setTotalResults, value,
               &QmlPortalSearchItems::totalResultsChanged);
    }
    QQmlListProperty<QmlPortalItemInfo> results() {
        return resultList<QmlPortalItemInfo, VorlRuntimeQt::PortalConstants::KEY_RESULTS>();
    }
    // Asks for the page that `searchParameters` names. It takes the place of a search under way.
    Q_INVOKABLE void searchItems(QmlPortalSearchParameters* searchParameters) {
        startRequest(
            [&] { rt().searchItems(QmlPortalSearchParameters::rtValueOf(searchParameters)); });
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
    void queryChanged();
    void startChanged();
    void limitChanged();
    void nextStartChanged();
    void totalResultsChanged();
    void resultsChanged();
};

// The QML type PortalSearchGroups finds the groups of a portal, page by page.
class QmlPortalSearchGroups : public QmlPortalOperation<VorlRuntimeQt::PortalSearchGroups> {
    Q_OBJECT
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY queryChanged)
    Q_PROPERTY(int start READ start WRITE setStart NOTIFY startChanged)
    Q_PROPERTY(int limit READ limit WRITE setLimit NOTIFY limitChanged)
    Q_PROPERTY(int nextStart READ nextStart WRITE setNextStart NOTIFY nextStartChanged)
    Q_PROPERTY(int totalResults READ totalResults WRITE setTotalResults NOTIFY totalResultsChanged)
    Q_PROPERTY(QQmlListProperty<QmlPortalGroupInfo> results READ results NOTIFY resultsChanged)

public:
    explicit QmlPortalSearchGroups(QObject* parent = nullptr) : QmlPortalOperation(parent) {
        connect(this, &QmlPortalTask::requestStatusChanged, this, [this] {
            if (requestStatus() == QmlEnums::PortalRequestStatusCompleted)
                emit requestComplete();
        });
    }

    QString query() const { return rt().query(); }
    void setQuery(const QString& value) {
        change(rt(), &Runtime::query, &Runtime::setQuery, value,
               &QmlPortalSearchGroups::queryChanged);
    }
    int start() const { return rt().start(); }
    void setStart(int value) {
        change(rt(), &Runtime::start, &Runtime::setStart, value,
               &QmlPortalSearchGroups::startChanged);
    }
    int limit() const { return rt().limit(); }
    void setLimit(int value) {
        change(rt(), &Runtime::limit, &Runtime::setLimit, value,
               &QmlPortalSearchGroups::limitChanged);
    }
    int nextStart() const { return rt().nextStart(); }
    void setNextStart(int value) {
        change(rt(), &Runtime::nextStart, &Runtime::setNextStart, value,
               &QmlPortalSearchGroups::nextStartChanged);
    }
    int totalResults() const { return rt().totalResults(); }
    void setTotalResults(int value) {
        change(rt(), &Runtime::totalResults, &Runtime::setTotalResults, value,
               &QmlPortalSearchGroups::totalResultsChanged);
    }
    QQmlListProperty<QmlPortalGroupInfo> results() {
        return resultList<QmlPortalGroupInfo, VorlRuntimeQt::PortalConstants::KEY_RESULTS>();
    }
    // Asks for the page that `searchParameters` names. It takes the place of a search under way.
    Q_INVOKABLE void searchGroups(QmlPortalSearchParameters* searchParameters) {
        startRequest(
            [&] { rt().searchGroups(QmlPortalSearchParameters::rtValueOf(searchParameters)); });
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
    void queryChanged();
    void startChanged();
    void limitChanged();
    void nextStartChanged();
    void totalResultsChanged();
    void resultsChanged();
    // Sent with the `requestStatus` of a search that has succeeded.
    void requestComplete();
};

// The QML type PortalSearchUsers finds the users of a portal, page by page.
class QmlPortalSearchUsers : public QmlPortalOperation<VorlRuntimeQt::PortalSearchUsers> {
    Q_OBJECT
    Q_PROPERTY(QString query READ query WRITE setQuery NOTIFY queryChanged)
    Q_PROPERTY(int start READ start WRITE setStart NOTIFY startChanged)
    Q_PROPERTY(int limit READ limit WRITE setLimit NOTIFY limitChanged)
    Q_PROPERTY(int nextStart READ nextStart WRITE setNextStart NOTIFY nextStartChanged)
    Q_PROPERTY(int totalResults READ totalResults WRITE setTotalResults NOTIFY totalResultsChanged)
    Q_PROPERTY(QQmlListProperty<QmlPortalUserInfo> results READ results NOTIFY resultsChanged)

public:
    using QmlPortalOperation::QmlPortalOperation;

    QString query() const { return rt().query(); }
    void setQuery(const QString& value) {
        change(rt(), &Runtime::query, &Runtime::setQuery, value,
               &QmlPortalSearchUsers::queryChanged);
    }
    int start() const { return rt().start(); }
    void setStart(int value) {
        change(rt(), &Runtime::start, &Runtime::setStart, value,
               &QmlPortalSearchUsers::startChanged);
    }
    int limit() const { return rt().limit(); }
    void setLimit(int value) {
        change(rt(), &Runtime::limit, &Runtime::setLimit, value,
               &QmlPortalSearchUsers::limitChanged);
    }
    int nextStart() const { return rt().nextStart(); }
    void setNextStart(int value) {
        change(rt(), &Runtime::nextStart, &Runtime::setNextStart, value,
               &QmlPortalSearchUsers::nextStartChanged);
    }
    int totalResults() const { return rt().totalResults(); }
    void setTotalResults(int value) {
        change(rt(), &Runtime::totalResults, &Runtime::setTotalResults, value,
               &QmlPortalSearchUsers::totalResultsChanged);
    }
    QQmlListProperty<QmlPortalUserInfo> results() {
        return resultList<QmlPortalUserInfo, VorlRuntimeQt::PortalConstants::KEY_RESULTS>();
    }
    // Asks for the page that `searchParameters` names. It takes the place of a search under way.
    Q_INVOKABLE void searchUsers(QmlPortalSearchParameters* searchParameters) {
        startRequest(
            [&] { rt().searchUsers(QmlPortalSearchParameters::rtValueOf(searchParameters)); });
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
    void queryChanged();
    void startChanged();
    void limitChanged();
    void nextStartChanged();
    void totalResultsChanged();
    void resultsChanged();
};
