#pragma once

// The geodatabases that pass between the service and its replicas.

#include "testing/feature_service/row_store.h"

namespace Testing::Service {

// A Replica is what the service remembers of one.
struct Replica {
    QString id;
    QString name;
    bool perLayer = false;
    int wkid = serviceWkid;
    std::map<const Dataset*, QString> conditions; // which rows it has of each of its datasets
};

// What a row of a delta is, under the number that the file has for it.
enum class Change { Insert = 1, Update = 2, Delete = 3, All = 4 };

// A Verdict is the outcome of one uploaded edit.
struct Verdict {
    const Dataset* dataset;
    Change change;
    qint64 clientId;
    QString globalId;
    std::optional<Failure> failure;
};

// An Import is the outcome of an upload.
struct Import {
    qint64 generation = -1; // of its edits
    std::vector<Verdict> verdicts;

    bool hasRefusals() const;
};

// How far a replica's layer has come, and whether it wants what is newer.
struct LayerProgress {
    qint64 generation = 0;
    bool downloads = false;

    qint64 generationAfterSync(const RowStore& store) const {
        return downloads ? store.generation() : generation;
    }
};

struct ReplicaOptions {
    QString serviceUrl;
    qint64 clientTime; // Unix milliseconds
    int rowLimit;
    qint64 padding;
};

void writeReplica(const std::string& path, RowStore& store, const Replica& replica,
                  const ReplicaOptions& options);

// Takes over the edits of a client's delta. It shares no code with what writes them, but for the
// decoding of shapes.
Import importDelta(const std::string& path, RowStore& store, const Replica& replica);

// Writes the changes that the layers have not seen, without the edits of `import`, and the verdicts
// on those; or a snapshot of all rows in place of the changes. Returns whether there were any
// changes or refusals.
bool writeDelta(const std::string& path, RowStore& store, const Replica& replica,
                const std::map<int, LayerProgress>& layers, const Import& import, bool isSnapshot);

} // namespace Testing::Service
