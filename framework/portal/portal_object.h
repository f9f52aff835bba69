#pragma once

#include <QJSValue>
#include <QPointer>
#include <QUrl>
#include <QVariantMap>

// Reads a portal that QML hands over: the runtime module's Portal, or the framework's own Portal
// component. Does not own it, and counts as empty once it is gone. The script's collector leaves it
// alone, and the latest ones before it too: a State gives those back, and holds no reference.
class PortalObject {
public:
    QObject* portal() const { return m_portal; }
    // Keeps an object that is no portal too, with a warning.
    void setPortal(QObject* portal);
    bool isValid() const;

    // Without a valid portal, the one that the build names, if any.
    QString url() const;
    // By https if there is a token, which goes there.
    QString restUrl() const;
    QString token() const;
    bool isSignedIn() const;
    // "token", and "f" unless the format is empty.
    QVariantMap defaultParams(const QString& format) const;

    // Where a secret may go that is meant for this address: by https, unless it stays on this
    // machine.
    static QUrl secured(const QUrl& url);

    // The address of the picture that an item's description names; empty for a name that leads out
    // of the item, where the token must not go.
    static QString thumbnailUrl(const QString& itemUrl, const QString& name);

private:
    QPointer<QObject> m_portal;
    QList<QJSValue> m_kept;
};
