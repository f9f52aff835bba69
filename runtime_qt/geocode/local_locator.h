#pragma once

#include "runtime_qt/geocode/locator.h"

namespace VorlRuntimeQt {

// These settings trade a local locator's memory against its speed.
class LocatorSettings {
public:
    bool preloadDictionaries() const { return preload_dictionaries_; }
    void setPreloadDictionaries(bool preload) { preload_dictionaries_ = preload; }
    bool cacheRelations() const { return cache_relations_; }
    void setCacheRelations(bool cache) { cache_relations_ = cache; }
    bool excludeRedundantRelations() const { return exclude_redundant_relations_; }
    void setExcludeRedundantRelations(bool exclude) { exclude_redundant_relations_ = exclude; }
    int memoryLimit() const { return memory_limit_; } // of its caches, in megabytes
    void setMemoryLimit(int megabytes) { memory_limit_ = megabytes; }

    bool isEmpty() const { return false; }
    void clear() { *this = {}; }
    bool operator==(const LocatorSettings&) const = default;

private:
    bool preload_dictionaries_ = false;
    bool cache_relations_ = false;
    bool exclude_redundant_relations_ = true;
    int memory_limit_ = 200;
};

// This locator works from files on the device, which the constructor opens. A geocode gives at most
// ten candidates, and so does each address of a batch.
class LocalLocator : public Locator {
    Q_OBJECT

public:
    explicit LocalLocator(QObject* parent = nullptr) : LocalLocator(QString(), parent) {}
    explicit LocalLocator(const QString& path, QObject* parent = nullptr)
        : LocalLocator(path, LocatorSettings(), parent) {}
    LocalLocator(const QString& path, const LocatorSettings& settings, QObject* parent = nullptr);

    // These two are empty and default if there is no file at the path.
    QString path() const { return path_; }
    LocatorSettings settings() const { return settings_; }

    // Whether it has been opened. If not, each operation fails.
    bool isValid() const;

    LocatorServiceInfo locatorServiceInfo() const override;

private:
    QString path_;
    LocatorSettings settings_;
};

} // namespace VorlRuntimeQt
