#pragma once

#include "runtime_qml/credentials/qml_identity_manager.h"
#include "runtime_qml/geometry/qml_coordinate_conversion.h"
#include "runtime_qml/geometry/qml_geometry_engine.h"

// The QML singleton KartixRuntime: the runtime's process-wide settings and services. All engines
// share one.
class QmlKartixRuntime : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(bool isInstallOK READ isInstallOK CONSTANT)
    Q_PROPERTY(bool doPost READ doPost WRITE setDoPost NOTIFY doPostChanged)
    Q_PROPERTY(QString installDirectory READ installDirectory WRITE setInstallDirectory NOTIFY
                   installDirectoryChanged)
    Q_PROPERTY(QmlIdentityManager* identityManager READ identityManager CONSTANT)
    Q_PROPERTY(QmlGeometryEngine* geometryEngine READ geometryEngine CONSTANT)
    Q_PROPERTY(QmlCoordinateConversion* coordinateConversion READ coordinateConversion CONSTANT)
    Q_PROPERTY(QString error READ errorText)
    Q_PROPERTY(bool loggingEnabled READ loggingEnabled WRITE setloggingEnabled NOTIFY
                   loggingEnabledChanged)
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
    Q_INVOKABLE void clearError();

    // An object of a type of this module or of Qt Quick, with the properties in `parameters`. Null
    // if there is no such type, or a property cannot be written.
    Q_INVOKABLE QObject* createObject(const QJSValue& typeName, const QVariant& parameters = {});
    static QObject* createObject(QQmlEngine* engine, const QString& typeName,
                                 const QVariant& parameters = {}, QObject* parent = nullptr);

    Q_INVOKABLE void setLoggingFilterRules(const QString& rules);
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
