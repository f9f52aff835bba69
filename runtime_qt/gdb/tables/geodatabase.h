#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/core/qml_enums.h"
#include "runtime_qt/gdb/tables/core_source.h"
#include "runtime_qt/gdb/tables/edit_listener.h"

class QTimer;

namespace VorlRuntimeQt {

class GenerateGeodatabaseParameters;
class GeodatabaseFeatureTable;
class SyncGeodatabaseParameters;

// A Geodatabase is an open geodatabase or GeoPackage, and owns a table object for each of its
// tables. The file stays open while it or a layer uses it. For the thread that owns it.
//
// Edits go into a log beside the file. Soon after, that thread's event loop brings them into the
// file, so that people who copy, pack or send the file alone lose none.
class Geodatabase : public Object {
    Q_OBJECT

public:
    explicit Geodatabase(QObject* parent = nullptr) : Object(parent) {}

    // If the file cannot be opened it is not valid, and the reason is logged. It waits some seconds
    // at most for another program, and then tells by `unlocked` when that has ended.
    explicit Geodatabase(const QString& path, QObject* parent = nullptr)
        : Geodatabase(path, false, parent) {}
    Geodatabase(const QString& path, bool useAdvancedSymbology, QObject* parent = nullptr);

    Geodatabase(std::shared_ptr<Core_cache> cache, const QString& path, QObject* parent = nullptr);
    ~Geodatabase() override;

    // For the whole process. Throws Exception unless it is a folder that can be written.
    static void setTempFolder(const QString& folder);
    static QString tempFolder();

    bool isValid() const { return cache_ != nullptr; }
    // Whether it is not valid for as long as another program uses the file, or the disk is full.
    bool isLocked() const { return isLocked_; }
    // False once another file has taken the place of the open one, or this has other rows by that.
    bool isCurrent() const;

    // Brings the last edits into the file itself, so that it may be copied. Maps begin their
    // drawing anew for that; a query that is being read may keep it waiting for a moment. Where
    // that goes on, or the disk is full, the text says so and which files belong together. Empty if
    // all is well.
    [[nodiscard]] QString finishFile();

    // From now on the tables take no edits, as if they had never been initialized.
    void endTables();

    // Ends the tables of a geodatabase whose place this one takes. If this has the same file open,
    // their features belong to its own tables. If it has none, it keeps them for the next.
    void succeed(Geodatabase& former);

    // Empty if there was no such file.
    QString path() const { return path_; }
    bool isUseAdvancedSymbology() const { return useAdvancedSymbology_; }

    // The tables with geometry come first.
    QList<GeodatabaseFeatureTable*> geodatabaseFeatureTables() const;

    // Null for none. The name's letter case does not count.
    GeodatabaseFeatureTable* geodatabaseFeatureTableByLayerId(int layerId) const;
    GeodatabaseFeatureTable* geodatabaseFeatureTableByLayerName(const QString& layerName) const;

    // Whether it is the replica of a service, and has edits to upload. False where that cannot be
    // read.
    bool isSyncEnabled() const;
    bool hasLocalEdits() const;

    // These throw if the replica cannot be read. The parameters are those of its next sync, and
    // those that register a copy of it as a replica of its own.
    QmlEnums::SyncModel syncModel() const;
    QString serviceUrl() const;
    SyncGeodatabaseParameters syncGeodatabaseParameters() const;
    GenerateGeodatabaseParameters registerParameters() const;

    // Null unless it is valid.
    const std::shared_ptr<Core_cache>& featureCache() const { return cache_; }

signals:
    // Whoever closes the file emits it: queries of its tables that are under way fail.
    void stopQueries();
    // Somebody waits until nothing reads the file.
    void fileAwaited();
    // It has been edited or synced, here or by another program. This comes a little later, and once
    // for many edits.
    void edited();
    // Another program has added tables.
    void grown();
    // The file can be opened now, by another Geodatabase.
    void unlocked();

private:
    void open();
    void followLock();
    void followEdits();
    void followOthers();
    void addNewTables();

    QString path_;
    std::optional<std::pair<std::uint64_t, std::uint64_t>> file_; // its stamp
    bool useAdvancedSymbology_ = false;
    bool isLocked_ = false;
    std::shared_ptr<Core_cache> cache_;
    mutable QList<GeodatabaseFeatureTable*> tables_; // made on first need
    QList<GeodatabaseFeatureTable*> ended_;          // those of the file that was closed last
    std::uint64_t descriptionCount_ = 0;             // the cache's, when the tables were listed
    QTimer* merging_ = nullptr;                      // a child, to follow into other threads
    EditListener editListener_;
};

} // namespace VorlRuntimeQt
