#pragma once

#include "framework/core/device.h"
#include "framework/core/environment.h"
#include "framework/files/file.h"
#include "framework/files/file_info.h"
#include "framework/files/standard_paths.h"
#include "framework/logging/logging.h"
#include "framework/network/network.h"
#include "framework/network/url_info.h"
#include "framework/player/applets_player.h"
#include "framework/settings/settings.h"
#include "framework/utility/binary_data.h"

#include <QPointer>
#include <QRect>

// The QML singleton through which apps reach the platform and the framework's services.
//
// The file, folder, URL and data objects that it makes live for as long as a script refers to them.
class Velmora : public QObject {
    Q_OBJECT
    // What "~" stands for.
    Q_PROPERTY(
        QString userHomePath READ userHomePath WRITE setUserHomePath NOTIFY userHomePathChanged)
    // The folder at `userHomePath`: a new object at each read.
    Q_PROPERTY(FileFolder* userHomeFolder READ userHomeFolder NOTIFY userHomePathChanged)
    // The system's, as a new object at each read.
    Q_PROPERTY(FileFolder* temporaryFolder READ temporaryFolder CONSTANT)
    // The player that runs the app; null in another host.
    Q_PROPERTY(AppletsPlayer* player READ player CONSTANT)
    // Where the system keeps documents, pictures and the like.
    Q_PROPERTY(StandardPaths* standardPaths READ standardPaths CONSTANT)
    // The folder of the databases that Qt's LocalStorage makes. One that an app has opened stays
    // the database of that name until the app ends, also after the folder has changed.
    Q_PROPERTY(QString offlineStoragePath READ offlineStoragePath WRITE setOfflineStoragePath NOTIFY
                   offlineStoragePathChanged)
    // The version of Kartix.Velmora.
    Q_PROPERTY(QString version READ version CONSTANT)
    // The library that secures connections, in words; empty where there is none.
    Q_PROPERTY(QString sslLibraryVersion READ sslLibraryVersion CONSTANT)
    // The one that Qt was built for, in words.
    Q_PROPERTY(QString sslLibraryBuildVersion READ sslLibraryBuildVersion CONSTANT)
    // In one word, such as "debian".
    Q_PROPERTY(QString osName READ osName CONSTANT)
    // With its version, as people know it, such as "Debian GNU/Linux 12 (bookworm)".
    Q_PROPERTY(QString osDisplayName READ osDisplayName CONSTANT)
    // Such as "12"; "unknown" where the system names none.
    Q_PROPERTY(QString osVersion READ osVersion CONSTANT)
    // Such as "linux".
    Q_PROPERTY(QString kernelType READ kernelType CONSTANT)
    // Such as "6.1.0".
    Q_PROPERTY(QString kernelVersion READ kernelVersion CONSTANT)
    // Such as "5.15.8": the one in use.
    Q_PROPERTY(QString qtVersion READ qtVersion CONSTANT)
    // The store that a Settings object of QML has, too: in the player the app's, and elsewhere the
    // program's. `App.settings` is another.
    Q_PROPERTY(Settings* settings READ settings CONSTANT)
    // The environment variables of the process.
    Q_PROPERTY(Environment* environment READ environment CONSTANT)
    // Copies the log to a file or to another machine.
    Q_PROPERTY(Logging* logging READ logging CONSTANT)
    // Until a positive one is written, the screen's logical dots per inch over 72.
    Q_PROPERTY(double displayScaleFactor READ displayScaleFactor WRITE setDisplayScaleFactor NOTIFY
                   displayScaleFactorChanged)
    // The machine's network, and the proxy of the process.
    Q_PROPERTY(Network* network READ network CONSTANT)
    // Use `network.isOnline`, which says the same.
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY onlineStateChanged)
    // Tells which sources of positions this device has.
    Q_PROPERTY(Device* device READ device CONSTANT)
    // Where QML looks for modules; the first folder that has one counts.
    Q_PROPERTY(QStringList importPathList READ importPathList WRITE setImportPathList NOTIFY
                   importPathListChanged)

public:
    // Needs a QGuiApplication.
    explicit Velmora(QObject* parent = nullptr);

    // One object serves all engines of the process. What concerns an engine goes to the oldest that
    // is left.
    void addEngine(QQmlEngine* engine) { m_engines += engine; }

    QString userHomePath();
    void setUserHomePath(const QString& path);
    FileFolder* userHomeFolder();
    FileFolder* temporaryFolder() const;
    QString offlineStoragePath() const;
    void setOfflineStoragePath(const QString& path);
    QStringList importPathList() const;
    void setImportPathList(const QStringList& paths);
    double displayScaleFactor() const;
    void setDisplayScaleFactor(double factor);
    bool isOnline();

    QString version() const;
    QString sslLibraryVersion() const;
    QString sslLibraryBuildVersion() const;
    QString osName() const { return QSysInfo::productType(); }
    QString osDisplayName() const { return QSysInfo::prettyProductName(); }
    QString osVersion() const { return QSysInfo::productVersion(); }
    QString kernelType() const { return QSysInfo::kernelType(); }
    QString kernelVersion() const { return QSysInfo::kernelVersion(); }
    QString qtVersion() const { return qVersion(); }

    StandardPaths* standardPaths() { return service(m_standardPaths); }
    Settings* settings() { return service(m_settings); }
    Environment* environment() { return service(m_environment); }
    Device* device() { return service(m_device); }
    Network* network();
    AppletsPlayer* player() const;
    Logging* logging() const { return Logging::instance(); }

    // The path with the variable filled in that it may begin with: "~", "~name" or "$name". An
    // unknown variable is left out, with a warning.
    Q_INVOKABLE QString resolvedPath(const QString& path) const;
    Q_INVOKABLE QString resolvedPath(const QUrl& pathUrl) const;
    // As `resolvedPath`, but the result is a URL.
    Q_INVOKABLE QUrl resolvedPathUrl(const QString& pathUrl) const;
    // What "$name" at the start of a path stands for; empty for an unknown name.
    Q_INVOKABLE QString pathVariable(const QString& name) const;
    // What "$name" at the start of a path stands for until the process ends. An empty value takes
    // the variable away.
    Q_INVOKABLE void setPathVariable(const QString& name, const QString& value);
    // Returns the URL as it is, also a relative one. To make it absolute, use `Qt.resolvedUrl`.
    Q_INVOKABLE QUrl resolvedUrl(const QUrl& url) const { return url; }

    // A new File, not open yet. The path may begin with a variable, and there need be no such file.
    Q_INVOKABLE File* file(const QString& path) const;
    Q_INVOKABLE File* file(const QUrl& pathUrl) const;
    // A new FileFolder. The path may begin with a variable, and there need be no such folder.
    Q_INVOKABLE FileFolder* fileFolder(const QString& path) const;
    Q_INVOKABLE FileFolder* fileFolder(const QUrl& pathUrl) const;
    // A new FileInfo. The path may begin with a variable, and there need be no such file.
    Q_INVOKABLE FileInfo* fileInfo(const QString& path) const;
    Q_INVOKABLE FileInfo* fileInfo(const QUrl& pathUrl) const;
    // A new UrlInfo, which takes the URL apart.
    Q_INVOKABLE UrlInfo* urlInfo(const QUrl& url) const;
    // A new BinaryData with the bytes of an ArrayBuffer, or of a text in UTF-8.
    Q_INVOKABLE BinaryData* binaryData(const QJSValue& value = QJSValue()) const;

    // Black or white, whichever reads better on `color`. An opaque `tintColor` is returned instead;
    // one that is partly transparent is laid over it.
    Q_INVOKABLE QColor contrastColor(const QColor& color, const QColor& tintColor = QColor()) const;
    // The colour with another opacity, from 0 to 1.
    Q_INVOKABLE QColor alphaColor(const QColor& color, double alpha) const;
    // An element becomes its text, or an object with its attributes ("@name") and its children by
    // name, in a list where a name repeats. The options are "attributePrefix", "textProperty",
    // "commentProperty", "nodesProperty" (the children's order; "" for none), "indexFormat",
    // "rootProperty" (whether the root stands under its name; without it, the text of a root that
    // has nothing else is lost) and "preserveNamespaces".
    Q_INVOKABLE QVariantMap xmlToJson(const QString& xml,
                                      const QVariantMap& options = QVariantMap()) const;
    // 32 random hexadecimal digits.
    Q_INVOKABLE QString createId() const { return createUuidString(2); }
    // Format 0 has braces and hyphens, 1 hyphens only, 2 neither.
    Q_INVOKABLE QString createUuidString(int format = 0) const;

    // Finer than JavaScript's: "int", "array", "date", and for a Qt object its class; with
    // `displayName`, as QML calls it.
    Q_INVOKABLE QString typeOf(const QJSValue& value, bool displayName = false) const;
    // `type` is a name that typeOf gives without `displayName`, or a value of that type. Base
    // classes count.
    Q_INVOKABLE bool instanceOf(const QJSValue& value, const QJSValue& type) const;
    // Describes the object in the debug log; the result is "null" for none, else empty.
    Q_INVOKABLE QString objectToString(QObject* object) const;

    // Forgets all QML files that were loaded, to load them anew. Bindings of objects that were made
    // from them stop working.
    Q_INVOKABLE void clearComponentCache();
    // Forgets the loaded QML files that no object uses.
    Q_INVOKABLE void trimComponentCache();
    // Puts a folder first in `importPathList`, unless it is in there already. One that is missing
    // is left out.
    Q_INVOKABLE void addImportPath(const QString& path);
    // Takes a folder out of `importPathList`. The path has to be the one that stands there.
    Q_INVOKABLE void removeImportPath(const QString& path);
    // Deletes at once what no script refers to any more. Without it, that happens from time to
    // time.
    Q_INVOKABLE void collectGarbage();

    // For the module itself, not for apps.
    Q_INVOKABLE void _endSession(const QString& token) const;
    // For the module itself, too: where a secret goes that is meant for this address.
    Q_INVOKABLE QUrl _secured(const QUrl& url) const;
    // For the modules themselves, too: an assignment that leaves the property its binding, which
    // may be an app's. One in QML would end it.
    Q_INVOKABLE void _assign(QObject* object, const QString& property, const QVariant& value) const;
    // For them, too: `to` takes over the binding that the property has in `from`. False if there is
    // none.
    Q_INVOKABLE bool _moveBinding(QObject* from, QObject* to, const QString& property) const;
    // For them, too: what a text from a network holds. It is null if that is no JSON object, and
    // undefined if it is too much for a script.
    Q_INVOKABLE QVariant _jsonObject(const QString& text) const;
    // For them, too: the milliseconds that a server gets for an answer that is little work.
    Q_INVOKABLE int _patience() const;

    // A picture of the first window, or of a part of it. False where there is none.
    Q_INVOKABLE bool grabWindowToClipboard(const QRectF& rect = QRectF()) const;
    // As `grabWindowToClipboard`, into a file. Its suffix says the format.
    Q_INVOKABLE bool grabWindowToFile(const QString& path, const QRectF& rect = QRectF()) const;

signals:
    void userHomePathChanged();
    void offlineStoragePathChanged();
    void displayScaleFactorChanged();
    // The machine was connected to a network, or has lost it.
    void onlineStateChanged(bool online);
    void importPathListChanged();

protected:
    void connectNotify(const QMetaMethod& signal) override;

private:
    template <class Service>
    Service* service(Service*& made) {
        if (!made)
            made = new Service(this);
        return made;
    }
    // Null, with a critical message, when all are gone.
    QQmlEngine* engine() const;

    QList<QPointer<QQmlEngine>> m_engines;
    QString m_userHomePath;
    double m_displayScaleFactor = 0;
    StandardPaths* m_standardPaths = nullptr;
    Settings* m_settings = nullptr;
    Environment* m_environment = nullptr;
    Device* m_device = nullptr;
    Network* m_network =
        nullptr; // starts a thread and asks the system bus, so not before it is needed
};
