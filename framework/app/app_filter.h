#pragma once

#include "framework/app/app_info.h"

// What an app must be to show in an AppInfoList's `filteredApps`. An empty list or text and a flag
// that is false ask nothing; texts are compared whatever their case.
//
// - `tags`, `owners`, `access`: it has one of these.
// - `types`: its type is in this sum of AppInfo's AppType; at first `App`.
// - `text`: its title holds it; or the text has words like "#tag" and "@owner" that are the app's.
// - `local`: it is on this machine.
// - `published`: it has an item id.
// - `onlineOnly`: it is on the portal and not on this machine.
// - `updateAvailable`, `updatedLocally`: its item on the portal is newer than its files, or older.
//
// Two more, and `types`, decide which folders the list takes at its next refresh: with `hidden`, at
// first true, none whose name begins with "." or "_"; with `owner`, only those of exactly this
// owner.
class AppFilter : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(QStringList tags MEMBER m_tags NOTIFY tagsChanged)
    Q_PROPERTY(QStringList owners MEMBER m_owners NOTIFY ownersChanged)
    Q_PROPERTY(QStringList access MEMBER m_access NOTIFY accessChanged)
    Q_PROPERTY(int types MEMBER m_types NOTIFY typesChanged)
    Q_PROPERTY(QString text MEMBER m_text NOTIFY textChanged)
    Q_PROPERTY(bool published MEMBER m_published NOTIFY publishedChanged)
    Q_PROPERTY(bool local MEMBER m_local NOTIFY localChanged)
    Q_PROPERTY(bool updateAvailable MEMBER m_updateAvailable NOTIFY updateAvailableChanged)
    Q_PROPERTY(bool updatedLocally MEMBER m_updatedLocally NOTIFY updatedLocallyChanged)
    Q_PROPERTY(bool onlineOnly MEMBER m_onlineOnly NOTIFY onlineOnlyChanged)
    Q_PROPERTY(bool hidden MEMBER m_hidden NOTIFY hiddenChanged)
    Q_PROPERTY(QString owner MEMBER m_owner NOTIFY ownerChanged)

public:
    explicit AppFilter(QObject* parent = nullptr);

    int types() const { return m_types; }
    bool hidden() const { return m_hidden; }
    QString owner() const { return m_owner; }

    bool matches(const AppInfo& app) const;
    bool matchesTypes(const AppInfo& app) const;

    // Gives each criterion its first value.
    Q_INVOKABLE void clear();

signals:
    // After each of the others.
    void filterChanged();
    void tagsChanged();
    void ownersChanged();
    void accessChanged();
    void typesChanged();
    void textChanged();
    void publishedChanged();
    void localChanged();
    void updateAvailableChanged();
    void updatedLocallyChanged();
    void onlineOnlyChanged();
    void hiddenChanged();
    void ownerChanged();

private:
    bool matchesText(const AppInfo& app) const;

    QStringList m_tags;
    QStringList m_owners;
    QStringList m_access;
    int m_types = AppInfo::App;
    QString m_text;
    bool m_published = false;
    bool m_local = false;
    bool m_updateAvailable = false;
    bool m_updatedLocally = false;
    bool m_onlineOnly = false;
    bool m_hidden = true;
    QString m_owner;
};
