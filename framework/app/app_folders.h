#pragma once

#include <QDir>

// The framework's folders. Each is a value of the application's settings ("appletsPath",
// "dataPath", …), by default below ~/Kartix/Ozmira.
//
// Making this object makes the first Apps folder, and the Data, Modules, Settings and cache
// folders.
class AppFolders {
public:
    AppFolders();

    // These three can be several folders each; the first is where new ones are installed.
    static QStringList apps();
    static QStringList templates();
    static QStringList toolbox();

    QDir data() const { return m_data; }
    QDir modules() const { return m_modules; }
    QDir settings() const { return m_settings; }
    // Where archives lie until they are unpacked.
    QDir packagesCache() const { return m_packagesCache; }

    // The folder of a downloaded item among the data or the modules, else where data would lie.
    QString itemFolder(const QString& itemId) const;

    // A text of folders separated by ";".
    static QStringList split(const QString& searchPaths);

private:
    QDir m_data;
    QDir m_modules;
    QDir m_settings;
    QDir m_packagesCache;
};
