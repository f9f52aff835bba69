#pragma once

#include "framework/base/export.h"
#include "framework/base/velmora_object.h"

#include <QDateTime>
#include <QDir>
#include <QUrl>
#include <QVariantMap>

#include <optional>

// The description of one app: of its folder on this machine, or of its item on a portal.
//
// A folder is an app when it holds "appinfo.json" (how to run it). "iteminfo.json" is the portal's
// description of the item, ".info.json" what only this machine keeps, which is `pinned`. Keys that
// nobody knows are kept. Only write() and `pinned` change the files, and only those of a local app.
//
// `title`, `snippet` (a summary in a line or two), `description`, `tags`, `owner`, `licenseInfo`,
// `accessInformation` (whom to credit) and `numRatings` are the item's, and empty or 0 where it has
// none.
class VELMORA_EXPORT AppInfo : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(bool isValid READ isValid NOTIFY pathChanged)
    // Whether the folder, "appinfo.json" and "iteminfo.json" can be written.
    Q_PROPERTY(bool isEditable READ isEditable NOTIFY pathChanged)
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    // `path` as a URL.
    Q_PROPERTY(QUrl pathUrl READ pathUrl WRITE setPathUrl NOTIFY pathChanged)
    // The app's main file: "mainFile" in "appinfo.json", by default "main.qml".
    Q_PROPERTY(QUrl source READ source NOTIFY pathChanged)
    // The QML file that "settingsFile" in "appinfo.json" names; empty without one.
    Q_PROPERTY(QUrl settingsSource READ settingsSource NOTIFY pathChanged)
    // The QML file that "aboutFile" in "appinfo.json" names; empty without one.
    Q_PROPERTY(QUrl aboutSource READ aboutSource NOTIFY pathChanged)
    // "helpFile" in "appinfo.json", as it stands there.
    Q_PROPERTY(QString helpFile READ helpFile NOTIFY pathChanged)
    // The path of `helpFile`; the app's folder without one.
    Q_PROPERTY(QString helpPath READ helpPath NOTIFY pathChanged)
    // "projectFile" in "appinfo.json", as it stands there.
    Q_PROPERTY(QString projectFile READ projectFile NOTIFY pathChanged)
    Q_PROPERTY(QVariantMap json READ json)
    // The "properties" of "appinfo.json", an object for whatever the app likes.
    Q_PROPERTY(QVariantMap properties READ properties NOTIFY propertiesChanged)
    Q_PROPERTY(QVariantMap itemInfo READ itemInfo NOTIFY itemInfoChanged)
    // 1 where the app states none.
    Q_PROPERTY(int majorVersion READ majorVersion WRITE setMajorVersion NOTIFY versionChanged)
    // 0 where the app states none.
    Q_PROPERTY(int minorVersion READ minorVersion WRITE setMinorVersion NOTIFY versionChanged)
    // 1 where the app states none.
    Q_PROPERTY(int microVersion READ microVersion WRITE setMicroVersion NOTIFY versionChanged)
    // The three numbers, as "1.0.1".
    Q_PROPERTY(QString version READ version NOTIFY versionChanged)
    Q_PROPERTY(AppType type READ type NOTIFY itemInfoChanged)
    // `type` as a text, such as "App".
    Q_PROPERTY(QString typeString READ typeString NOTIFY itemInfoChanged)
    // The item's id on the portal, of letters, digits, "-" and "_"; empty for an app that was never
    // there.
    Q_PROPERTY(QString itemId READ itemId WRITE setItemId NOTIFY itemIdChanged)
    Q_PROPERTY(QString title READ title WRITE setTitle NOTIFY titleChanged)
    Q_PROPERTY(QString snippet READ snippet WRITE setSnippet NOTIFY snippetChanged)
    Q_PROPERTY(QString description READ description WRITE setDescription NOTIFY descriptionChanged)
    Q_PROPERTY(QStringList tags READ tags WRITE setTags NOTIFY tagsChanged)
    Q_PROPERTY(QUrl thumbnail READ thumbnail NOTIFY thumbnailChanged)
    // When the item was made on the portal; the first of January 1970 where that isn't known.
    Q_PROPERTY(QDateTime created READ created NOTIFY createdChanged)
    Q_PROPERTY(QDateTime modified READ modified NOTIFY modifiedChanged)
    Q_PROPERTY(QString owner READ owner NOTIFY ownerChanged)
    // Who may see the item on the portal, such as "private" or "public".
    Q_PROPERTY(QString access READ access NOTIFY itemInfoChanged)
    // The users' mean rating, rounded to a whole number; 0 without any.
    Q_PROPERTY(int avgRating READ avgRating NOTIFY itemInfoChanged)
    Q_PROPERTY(int numRatings READ numRatings NOTIFY itemInfoChanged)
    Q_PROPERTY(QString licenseInfo READ licenseInfo WRITE setLicenseInfo NOTIFY licenseInfoChanged)
    Q_PROPERTY(QString accessInformation READ accessInformation WRITE setAccessInformation NOTIFY
                   accessInformationChanged)
    // "onlineRequired" in "appinfo.json": the app says that it needs a network. It is started
    // without one, too.
    Q_PROPERTY(bool isOnlineRequired READ isOnlineRequired NOTIFY requirementChanged)
    // "signInRequired" in "appinfo.json": the app says that its user must sign in. Nothing checks
    // it.
    Q_PROPERTY(bool isSignInRequired READ isSignInRequired NOTIFY requirementChanged)
    Q_PROPERTY(QVariantList dependencies READ dependencies WRITE setDependencies NOTIFY
                   dependenciesChanged)
    // Whether the app is in a folder on this machine.
    Q_PROPERTY(bool isLocal READ isLocal NOTIFY statusChanged)
    // Whether there is an `itemId`.
    Q_PROPERTY(bool isPublished READ isPublished NOTIFY statusChanged)
    // Whether the item on the portal is newer than the files here. Only an AppInfoList that has
    // searched the portal knows.
    Q_PROPERTY(bool isUpdateAvailable READ isUpdateAvailable NOTIFY statusChanged)
    // Whether the files here are newer than the item on the portal. Only an AppInfoList that has
    // searched the portal knows.
    Q_PROPERTY(bool isUpdatedLocally READ isUpdatedLocally NOTIFY statusChanged)
    Q_PROPERTY(bool pinned READ pinned WRITE setPinned NOTIFY pinnedChanged)

public:
    enum AppType { Unknown = 0, App = 1, Template = 2, Tool = 4 };
    Q_ENUM(AppType)

    explicit AppInfo(QObject* parent = nullptr);
    explicit AppInfo(const QString& path, QObject* parent = nullptr);
    explicit AppInfo(const QUrl& url, QObject* parent = nullptr);
    // An item of a portal that is not on this machine.
    explicit AppInfo(const QVariantMap& itemInfo, QObject* parent = nullptr);

    // Whether there is something to play: an app's folder, a file in one, or any QML file.
    static bool exists(const QString& path);

    // The app's folder. One can also write the path of a JSON file in it, which is then read as the
    // item's description, or of another file, which then is the main one.
    QString path() const { return m_path; }
    // Takes the folder; a JSON file in it, as the item's description; or another, as the main file.
    void setPath(const QString& path);
    // Tells the app's files from those of others, where all have theirs in one folder.
    QString storeName() const;
    QUrl pathUrl() const;
    void setPathUrl(const QUrl& url);
    void clear() { setPath({}); }
    // Whether the folder holds both "appinfo.json" and "iteminfo.json".
    bool isValid() const;
    bool isEditable() const;

    // What "appinfo.json" holds, with changes that are not written yet.
    QVariantMap json() const { return m_appInfo; }
    QVariant appInfoValue(const QString& key, const QVariant& defaultValue = {}) const {
        return m_appInfo.value(key, defaultValue);
    }
    void setAppInfoValue(const QString& key, const QVariant& value);
    QString mainFile() const { return appInfoValue("mainFile", "main.qml").toString(); }
    QUrl source() const { return contentUrl(mainFile()); }
    QUrl settingsSource() const { return contentUrl(appInfoValue("settingsFile").toString()); }
    QUrl aboutSource() const { return contentUrl(appInfoValue("aboutFile").toString()); }
    QUrl contentUrl(const QString& fileName) const;
    QString helpFile() const { return appInfoValue("helpFile").toString(); }
    QString helpPath() const { return filePath(helpFile()); }
    QString projectFile() const { return appInfoValue("projectFile").toString(); }
    QVariantMap properties() const { return appInfoValue("properties").toMap(); }
    int majorVersion() const { return versionPart("major", 1); }
    void setMajorVersion(int value) { setVersionPart("major", majorVersion(), value); }
    int minorVersion() const { return versionPart("minor", 0); }
    void setMinorVersion(int value) { setVersionPart("minor", minorVersion(), value); }
    int microVersion() const { return versionPart("micro", 1); }
    void setMicroVersion(int value) { setVersionPart("micro", microVersion(), value); }
    QString version() const;
    // Where the app names none, the item's "typeKeywords" decide.
    AppType type() const;
    QString typeString() const;
    bool isOnlineRequired() const { return appInfoValue("onlineRequired").toBool(); }
    bool isSignInRequired() const { return appInfoValue("signInRequired").toBool(); }
    // The portal items that the app needs: objects with "itemId" and "name". An entry that is only
    // a text stands for both.
    QVariantList dependencies() const;
    void setDependencies(const QVariantList& dependencies);

    // What "iteminfo.json" or the portal says of the item.
    QVariantMap itemInfo() const { return m_itemInfo; }
    void setItemInfo(const QVariantMap& itemInfo);
    QVariant itemInfoValue(const QString& key, const QVariant& defaultValue = {}) const {
        return m_itemInfo.value(key, defaultValue);
    }
    void setItemInfoValue(const QString& key, const QVariant& value);
    QString itemId() const;
    void setItemId(const QString& text) { setItemText("id", text); }
    QString title() const { return itemText("title"); }
    void setTitle(const QString& text) { setItemText("title", text); }
    QString snippet() const { return itemText("snippet"); }
    void setSnippet(const QString& text) { setItemText("snippet", text); }
    QString description() const { return itemText("description"); }
    void setDescription(const QString& text) { setItemText("description", text); }
    QString licenseInfo() const { return itemText("licenseInfo"); }
    void setLicenseInfo(const QString& text) { setItemText("licenseInfo", text); }
    QString accessInformation() const { return itemText("accessInformation"); }
    void setAccessInformation(const QString& text) { setItemText("accessInformation", text); }
    QStringList tags() const { return itemInfoValue("tags").toStringList(); }
    void setTags(const QStringList& tags);
    QString owner() const { return itemText("owner"); }
    QString access() const { return itemText("access"); }
    int avgRating() const { return itemInfoValue("avgRating").toInt(); }
    int numRatings() const { return itemInfoValue("numRatings").toInt(); }
    QDateTime created() const;
    // Of a local app, the time of the newest file directly in its folder, hidden and "*.user" files
    // aside; looked up at each call.
    QDateTime modified() const;

    // A local app's "thumbnail.png", else the item's "thumbnailUrl".
    QUrl thumbnail() const;
    // For an entry that stands for no app: this picture, whatever else there is.
    void setAppletThumbnail(const QUrl& url);

    bool isLocal() const { return m_isLocal; }
    bool isPublished() const { return !itemId().isEmpty(); }
    bool isUpdateAvailable() const { return m_isUpdateAvailable; }
    bool isUpdatedLocally() const { return m_isUpdatedLocally; }
    // Sets those two by the portal's present description, comparing whole seconds.
    void statusUpdate(const QVariantMap& portalItem);
    bool pinned() const { return m_localInfo.value("pinned").toBool(); }
    void setPinned(bool pinned);
    QString sortKey() const;

    // Reads the files again. Changes that are not written are lost.
    Q_INVOKABLE void refresh();
    // Writes all three files. What fails is only told in the log.
    Q_INVOKABLE void write();
    // A value of "appinfo.json" or, with a key that begins "itemInfo/", of the item's description.
    Q_INVOKABLE QVariant value(const QString& key, const QVariant& defaultValue = QVariant()) const;
    // Takes keys as `value` does, and keeps dates as milliseconds. Only `write` puts the change
    // into the file.
    Q_INVOKABLE void setValue(const QString& key, const QVariant& value);
    // One of `properties`, or `defaultValue` where it is missing.
    Q_INVOKABLE QVariant propertyValue(const QString& name,
                                       const QVariant& defaultValue = QVariant()) const;

signals:
    void pathChanged();
    void itemIdChanged();
    void titleChanged();
    void snippetChanged();
    void descriptionChanged();
    void tagsChanged();
    void thumbnailChanged();
    void createdChanged();
    void modifiedChanged();
    // `isLocal`, `isPublished`, `isUpdateAvailable` or `isUpdatedLocally` may have changed.
    void statusChanged();
    // `isOnlineRequired` or `isSignInRequired` may have changed.
    void requirementChanged();
    void dependenciesChanged();
    void propertiesChanged();
    void itemInfoChanged();
    void licenseInfoChanged();
    void accessInformationChanged();
    void ownerChanged();
    void pinnedChanged();
    void versionChanged();

private:
    QString filePath(const QString& fileName) const;
    QString itemText(const QString& key) const { return itemInfoValue(key).toString(); }
    void setItemText(const QString& key, const QString& text);
    int versionPart(const char* name, int defaultValue) const;
    void setVersionPart(const char* name, int present, int value);
    void readFiles(const QString& itemFilePath);
    void writeFile(const QString& fileName, const QVariantMap& content) const;
    void announceContent();

    QString m_path;
    QVariantMap m_appInfo;
    QVariantMap m_itemInfo;
    QVariantMap m_localInfo;
    QString m_thumbnailName = "thumbnail.png";
    std::optional<QUrl> m_appletThumbnail;
    bool m_isLocal = false;
    bool m_isUpdateAvailable = false;
    bool m_isUpdatedLocally = false;
};
