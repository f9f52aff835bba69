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
// One serves all engines of the process; what concerns an engine goes to the oldest that is left.
// The file, folder, URL and data objects that it makes belong to the scripts' garbage collector.
class Velmora : public QObject {
    Q_OBJECT
    // What "~" stands for.
    Q_PROPERTY(
        QString userHomePath READ userHomePath WRITE setUserHomePath NOTIFY userHomePathChanged)
    Q_PROPERTY(FileFolder* userHomeFolder READ userHomeFolder NOTIFY userHomePathChanged)
    Q_PROPERTY(FileFolder* temporaryFolder READ temporaryFolder CONSTANT)
    // Null unless the app runs in one.
    Q_PROPERTY(AppletsPlayer* player READ player CONSTANT)
    Q_PROPERTY(StandardPaths* standardPaths READ standardPaths CONSTANT)
    Q_PROPERTY(QString offlineStoragePath READ offlineStoragePath WRITE setOfflineStoragePath NOTIFY
                   offlineStoragePathChanged)
    Q_PROPERTY(QString version READ version CONSTANT)
    Q_PROPERTY(QString sslLibraryVersion READ sslLibraryVersion CONSTANT)
    Q_PROPERTY(QString sslLibraryBuildVersion READ sslLibraryBuildVersion CONSTANT)
    Q_PROPERTY(QString osName READ osName CONSTANT)
    Q_PROPERTY(QString osDisplayName READ osDisplayName CONSTANT)
    Q_PROPERTY(QString osVersion READ osVersion CONSTANT)
    Q_PROPERTY(QString kernelType READ kernelType CONSTANT)
    Q_PROPERTY(QString kernelVersion READ kernelVersion CONSTANT)
    Q_PROPERTY(QString qtVersion READ qtVersion CONSTANT)
    Q_PROPERTY(Settings* settings READ settings CONSTANT)
    Q_PROPERTY(Environment* environment READ environment CONSTANT)
    Q_PROPERTY(Logging* logging READ logging CONSTANT)
    // Until a positive one is written, the screen's logical dots per inch over 72.
    Q_PROPERTY(double displayScaleFactor READ displayScaleFactor WRITE setDisplayScaleFactor NOTIFY
                   displayScaleFactorChanged)
    Q_PROPERTY(Network* network READ network CONSTANT)
    // Deprecated for `network.isOnline`.
    Q_PROPERTY(bool isOnline READ isOnline NOTIFY onlineStateChanged)
    Q_PROPERTY(Device* device READ device CONSTANT)
    Q_PROPERTY(QStringList importPathList READ importPathList WRITE setImportPathList NOTIFY
                   importPathListChanged)

public:
    // Needs a QGuiApplication.
    explicit Velmora(QObject* parent = nullptr);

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

    // A path may begin with a variable: "~", "~name" or "$name".
    Q_INVOKABLE QString resolvedPath(const QString& path) const;
    Q_INVOKABLE QString resolvedPath(const QUrl& pathUrl) const;
    Q_INVOKABLE QUrl resolvedPathUrl(const QString& pathUrl) const;
    Q_INVOKABLE QString pathVariable(const QString& name) const;
    Q_INVOKABLE void setPathVariable(const QString& name, const QString& value);
    // QML itself resolves a URL on its way in.
    Q_INVOKABLE QUrl resolvedUrl(const QUrl& url) const { return url; }

    Q_INVOKABLE File* file(const QString& path) const;
    Q_INVOKABLE File* file(const QUrl& pathUrl) const;
    Q_INVOKABLE FileFolder* fileFolder(const QString& path) const;
    Q_INVOKABLE FileFolder* fileFolder(const QUrl& pathUrl) const;
    Q_INVOKABLE FileInfo* fileInfo(const QString& path) const;
    Q_INVOKABLE FileInfo* fileInfo(const QUrl& pathUrl) const;
    Q_INVOKABLE UrlInfo* urlInfo(const QUrl& url) const;
    Q_INVOKABLE BinaryData* binaryData(const QJSValue& value = QJSValue()) const;

    Q_INVOKABLE QColor contrastColor(const QColor& color, const QColor& tintColor = QColor()) const;
    Q_INVOKABLE QColor alphaColor(const QColor& color, double alpha) const;
    // An element becomes its text, or an object with its attributes ("@name") and its children by
    // name, in a list where a name repeats. The options are "attributePrefix", "textProperty",
    // "commentProperty", "nodesProperty" (the children's order; "" for none), "indexFormat",
    // "rootProperty" (whether the root stands under its name) and "preserveNamespaces".
    Q_INVOKABLE QVariantMap xmlToJson(const QString& xml,
                                      const QVariantMap& options = QVariantMap()) const;
    // 32 random hexadecimal digits.
    Q_INVOKABLE QString createId() const { return createUuidString(2); }
    // Format 0 has braces and hyphens, 1 hyphens only, 2 neither.
    Q_INVOKABLE QString createUuidString(int format = 0) const;

    // Finer than JavaScript's: "int", "array", "date", and for a Qt object its class; with
    // `displayName`, as QML calls it.
    Q_INVOKABLE QString typeOf(const QJSValue& value, bool displayName = false) const;
    // `type` is a name that typeOf gives, or a value of that type. Base classes count.
    Q_INVOKABLE bool instanceOf(const QJSValue& value, const QJSValue& type) const;
    // Describes the object in the debug log; the result is "null" for none, else empty.
    Q_INVOKABLE QString objectToString(QObject* object) const;

    Q_INVOKABLE void clearComponentCache();
    Q_INVOKABLE void trimComponentCache();
    Q_INVOKABLE void addImportPath(const QString& path);
    Q_INVOKABLE void removeImportPath(const QString& path);
    Q_INVOKABLE void collectGarbage();

    // The first Qt Quick window, or a part of it.
    Q_INVOKABLE bool grabWindowToClipboard(const QRectF& rect = QRectF()) const;
    Q_INVOKABLE bool grabWindowToFile(const QString& path, const QRectF& rect = QRectF()) const;

signals:
    void userHomePathChanged();
    void offlineStoragePathChanged();
    void displayScaleFactorChanged();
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
