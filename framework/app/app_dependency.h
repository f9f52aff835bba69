#pragma once

#include "framework/base/velmora_object.h"

#include <QVariantMap>

// A portal item that an app needs, and where it lies once it is downloaded.
class AppDependency : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(DependencyType type READ type CONSTANT)
    // Always "Undefined".
    Q_PROPERTY(QString typeString READ typeString CONSTANT)
    Q_PROPERTY(QString folderPath READ folderPath CONSTANT)
    Q_PROPERTY(QString dataPath READ dataPath CONSTANT)
    // The id that the item has on its portal.
    Q_PROPERTY(QString itemId READ itemId CONSTANT)
    // What the app calls the item; its id where the app gives it no name.
    Q_PROPERTY(QString name READ name CONSTANT)

public:
    enum DependencyType { Undefined, App, Template, Tool, Data, Module };
    Q_ENUM(DependencyType)

    // An entry of AppInfo::dependencies.
    explicit AppDependency(const QVariantMap& description, QObject* parent = nullptr);
    // The folder of a downloaded item.
    explicit AppDependency(const QString& folderPath, QObject* parent = nullptr);

    // Whether it has an item id, and one that can be a folder's name.
    bool isValid() const;
    // Always `Undefined`, since an app's description doesn't say which kind of item it means.
    DependencyType type() const { return Undefined; }
    QString typeString() const;
    // The item's folder among the player's data or modules, also before it is downloaded.
    QString folderPath() const;
    // The path in `folderPath` of the file that the item's description names; `folderPath` itself
    // where it names none.
    QString dataPath() const;
    QString itemId() const { return m_itemId; }
    QString name() const { return m_name.isEmpty() ? m_itemId : m_name; }

private:
    QString m_itemId;
    QString m_name;
    QString m_folderPath;
};
