#pragma once

#include "runtime_qt/geometry/point.h"

#include <QList>

namespace VorlRuntimeQt {

// One level of detail of a tiling scheme.
class LOD {
public:
    LOD() = default;
    LOD(int level, double resolution, double scale)
        : level_(level), resolution_(resolution), scale_(scale) {}

    // Compares the dumps, so numbers count to six digits.
    bool operator==(const LOD& other) const { return toString() == other.toString(); }

    bool isEmpty() const { return level_ == -1 && qIsNaN(resolution_) && qIsNaN(scale_); }
    void clear() { *this = {}; }

    int level() const { return level_; }
    void setLevel(int level) { level_ = level; }

    // Map units per pixel.
    double resolution() const { return resolution_; }
    void setResolution(double resolution) { resolution_ = resolution; }

    double scale() const { return scale_; }
    void setScale(double scale) { scale_ = scale; }

    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toString() const;

private:
    int level_ = -1;
    double resolution_ = qQNaN();
    double scale_ = qQNaN();
};

// How a cached service cuts its map into tiles.
class TileInfo {
public:
    // Compares the dumps, whatever their letter case.
    bool operator==(const TileInfo& other) const;

    bool isEmpty() const;
    void clear() { *this = {}; }

    // The height and the width of a tile, in pixels.
    int rows() const { return rows_; }
    void setRows(int rows) { rows_ = rows; }
    int cols() const { return cols_; }
    void setCols(int cols) { cols_ = cols; }

    int dpi() const { return dpi_; }
    void setDpi(int dpi) { dpi_ = dpi; }

    QList<LOD> lods() const { return lods_; }
    void setLODs(const QList<LOD>& lods) { lods_ = lods; }

    // The upper left corner of the tile in row 0 and column 0.
    Point origin() const { return origin_; }
    void setOrigin(const Point& origin) { origin_ = origin; }

    // The origin, the levels and the spatial reference stay where the JSON has none.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);
    QString toString() const;

private:
    int rows_ = 0;
    int cols_ = 0;
    int dpi_ = 0;
    QString format_;
    double compressionQuality_ = 0;
    Point origin_;
    SpatialReference spatialReference_;
    QList<LOD> lods_;
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(VorlRuntimeQt::LOD)
Q_DECLARE_METATYPE(VorlRuntimeQt::TileInfo)
