#pragma once

#include "core/geodatabase/base/value_type.h"

#include <QVariantMap>

#include <array>
#include <stdexcept>
#include <vector>

// The inner parts of FeatureService.
namespace Testing::Service {

using Row = QVariantMap;
using Value_type = Vorl_runtimecore::Geodatabase::Value_type;

inline constexpr int serviceWkid = 3857;

// A Failure becomes the error of a reply, or of one edit in it.
struct Failure : std::runtime_error {
    Failure(int code, const QString& message) : runtime_error(message.toStdString()), code(code) {}

    int code;
};

struct Column {
    QString name;
    Value_type type;
};

// A Dataset is one table of the service: a layer's rows, or its attachments.
struct Dataset {
    QString name;
    int layer;
    QString geometryType;        // empty without shapes
    std::vector<Column> columns; // the object id, the global id, and the rest
    QString parentKey = {};      // the column that holds the global id of a parent
    int parent = 0;              // the number of the parents' dataset
    bool isAttachments = false;

    const QString& idColumn() const { return columns[0].name; }
    const QString& globalIdColumn() const { return columns[1].name; }
    bool hasShapes() const { return !geometryType.isEmpty(); }
};

// The layers in the order of their ids, and then the attachments.
const std::array<Dataset, 5>& datasets();

// Throws a Failure for an unknown one.
const Dataset& layerDataset(int layer);

inline const Dataset& observations() {
    return datasets().front();
}

inline const Dataset& parentsOf(const Dataset& dataset) {
    return datasets()[dataset.parent];
}

inline const Dataset& attachmentDataset() {
    return datasets().back();
}

QVariantMap describeService(int rowLimit);
QVariantMap describeLayer(int layer, int rowLimit);

// Throws a Failure for what is no JSON object or array.
QVariant parseJson(const QString& text);
QByteArray jsonText(const QVariant& value);

// In braces and upper case.
QString newGlobalId();

} // namespace Testing::Service
