#pragma once

#include "framework/base/velmora_object.h"

#include <QVariantMap>

// A portal item that an app needs, and where it lies once it is downloaded.
class AppDependency : public VelmoraObject {
    Q_OBJECT
    Q_PROPERTY(DependencyType type READ type CONSTANT)
    Q_PROPERTY(QString typeString READ typeString CONSTANT)
    Q_PROPERTY(QString folderPath READ folderPath CONSTANT)
    Q_PROPERTY(QString dataPath READ dataPath CONSTANT)
    Q_PROPERTY(QString itemId READ itemId CONSTANT)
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
    // Descriptions don't say which kind of item they mean.
    DependencyType type() const { return Undefined; }
    QString typeString() const;
    // Among the data or the modules; empty for an invalid dependency.
    QString folderPath() const;
    // The file in that folder that the item's "name" names.
    QString dataPath() const;
    QString itemId() const { return m_itemId; }
    QString name() const { return m_name.isEmpty() ? m_itemId : m_name; }

private:
    QString m_itemId;
    QString m_name;
    QString m_folderPath;
};
