#pragma once

#include "runtime_qml/credentials/qml_identity_manager.h"
#include "runtime_qml/geometry/qml_geometry_engine.h"
#include "runtime_qml/geometry/qml_point.h"

// The QML singleton KartixRuntime: the runtime's process-wide settings and services. All engines
// share one.
class QmlKartixRuntime : public QmlObject {
    Q_OBJECT
    // Whether `installDirectory` exists.
    Q_PROPERTY(bool isInstallOK READ isInstallOK NOTIFY installDirectoryChanged)
    // Whether requests are sent by POST, which allows longer queries. Those for tiles never are.
    // Off at first.
    Q_PROPERTY(bool doPost READ doPost WRITE setDoPost NOTIFY doPostChanged)
    // The folder that holds the runtime's own files. It is found by itself; if they lie elsewhere,
    // set it before the first map. If they were not found it is empty, and `error` says where they
    // were looked for.
    Q_PROPERTY(QString installDirectory READ installDirectory WRITE setInstallDirectory NOTIFY
                   installDirectoryChanged)
    // The sign-ins to services.
    Q_PROPERTY(QmlIdentityManager* identityManager READ identityManager CONSTANT)
    // The engine calculates with geometries.
    Q_PROPERTY(QmlGeometryEngine* geometryEngine READ geometryEngine CONSTANT)
    // The object converts between points and coordinates as text.
    Q_PROPERTY(QmlCoordinateConversion* coordinateConversion READ coordinateConversion CONSTANT)
    // Where the runtime's own files were looked for in vain. Empty if none were missed. Bindings
    // don't hear of changes.
    Q_PROPERTY(QString error READ errorText)
    // Whether this module logs all its messages. Off at first, when it logs only critical ones.
    Q_PROPERTY(bool loggingEnabled READ loggingEnabled WRITE setloggingEnabled NOTIFY
                   loggingEnabledChanged)
    // Four numbers with dots.
    Q_PROPERTY(QString version READ version CONSTANT)

public:
    explicit QmlKartixRuntime(QObject* parent = nullptr) : QmlObject(parent) {}

    bool isInstallOK() const;
    bool doPost() const;
    void setDoPost(bool post);
    QString installDirectory() const;
    // May begin with a path variable.
    void setInstallDirectory(const QString& path);
    bool loggingEnabled() const { return m_loggingEnabled; }
    void setloggingEnabled(const bool& enabled);
    QString version() const;

    QmlIdentityManager* identityManager() { return &m_identityManager; }
    QmlGeometryEngine* geometryEngine() { return &m_geometryEngine; }
    QmlCoordinateConversion* coordinateConversion() { return &m_coordinateConversion; }

    QString errorText() const;
    // Empties `error`.
    Q_INVOKABLE void clearError();

    // An object of a type of this module or of Qt Quick, with the properties in `parameters`. Null
    // if there is no such type, or a property cannot be written.
    Q_INVOKABLE QObject* createObject(const QJSValue& typeName, const QVariant& parameters = {});
    static QObject* createObject(QQmlEngine* engine, const QString& typeName,
                                 const QVariant& parameters = {}, QObject* parent = nullptr);

    // Qt's rules for logging categories, a rule a line, such as "Kartix.Runtime.Map*=true". They
    // replace those of the last call.
    Q_INVOKABLE void setLoggingFilterRules(const QString& rules);
    // Sends all requests from the next one on through an HTTP proxy:
    // "http://user:password@host:port". An address without a user keeps the earlier one for the
    // same host. An empty URL ends it.
    Q_INVOKABLE void setupProxy(const QUrl& proxyUrl);

signals:
    void installDirectoryChanged();
    void doPostChanged();
    void loggingEnabledChanged();

private:
    QmlIdentityManager m_identityManager;
    QmlGeometryEngine m_geometryEngine;
    QmlCoordinateConversion m_coordinateConversion;
    bool m_loggingEnabled = false;
};
