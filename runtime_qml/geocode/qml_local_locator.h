#pragma once

#include "runtime_qml/geocode/qml_locator.h"

// The QML type LocalLocator finds addresses without a network, in the locator whose ".loc" file
// `path` names. Writing `path` or `settings` opens it anew, and gives up what is in progress.
class QmlLocalLocator : public QmlLocator {
    Q_OBJECT
    Q_PROPERTY(QString path READ path WRITE setPath NOTIFY pathChanged)
    Q_PROPERTY(QmlLocatorSettings* settings READ settings WRITE setSettings NOTIFY settingsChanged)

public:
    explicit QmlLocalLocator(QObject* parent = nullptr);
    // `locator` is not null, and stays its owner's.
    QmlLocalLocator(VorlRuntimeQt::LocalLocator* locator, QObject* parent);

    // Empty if there is no such file.
    QString path() const;
    void setPath(const QString& path);
    QmlLocatorSettings* settings() const {
        return writablePart(this, "settings", newScriptObject<QmlLocatorSettings>(m_settings));
    }
    void setSettings(QmlLocatorSettings* settings);

signals:
    void pathChanged();
    void settingsChanged();

private:
    VorlRuntimeQt::LocatorSettings m_settings; // which a locator without a file would not keep
};
