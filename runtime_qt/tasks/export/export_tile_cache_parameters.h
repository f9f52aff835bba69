#pragma once

#include "runtime_qt/geometry/geometry.h"
#include "runtime_qt/services/map_service/tile_info.h"

#include <QVariantMap>

namespace VorlRuntimeQt {

enum class ExportBy { LevelId = 0, Resolution = 1, Scale = 2 };

// This value says which tiles of a service to take offline, and in what form.
class ExportTileCacheParameters {
public:
    ExportTileCacheParameters() = default;
    ExportTileCacheParameters(const Geometry& extent, double minScale, double maxScale,
                              bool asTilePackage)
        : asTilePackage_(asTilePackage), minScale_(minScale), maxScale_(maxScale), extent_(extent) {
    }
    ExportTileCacheParameters(const Geometry& extent, int minLevel, int maxLevel,
                              bool asTilePackage)
        : asTilePackage_(asTilePackage), minLevel_(minLevel), maxLevel_(maxLevel), extent_(extent) {
    }

    // Only the extent and the recompression count.
    bool isEmpty() const { return extent_.isEmpty() && !recompress_ && quality_ == 0; }
    // Unlike a new value, it then asks for a folder.
    void clear() { *this = {Geometry(), -1, -1, false}; }

    // One file, or else a folder.
    bool isCreateAsTilePackage() const { return asTilePackage_; }
    void setCreateAsTilePackage(bool wanted) { asTilePackage_ = wanted; }

    // An envelope or a polygon.
    Geometry extent() const { return extent_; }
    void setExtent(const Geometry& extent) { extent_ = extent; }

    // A range includes its ends, in either order. It counts when both are set, that is not NaN or
    // not -1; of the two, that of the levels wins.
    double minScale() const { return minScale_; }
    void setMinScale(double scale) { minScale_ = scale; }
    double maxScale() const { return maxScale_; }
    void setMaxScale(double scale) { maxScale_ = scale; }
    int minLevelOfDetail() const { return minLevel_; }
    void setMinLevelOfDetail(int level) { minLevel_ = level; }
    int maxLevelOfDetail() const { return maxLevel_; }
    void setMaxLevelOfDetail(int level) { maxLevel_ = level; }

    bool recompressTileCache() const { return recompress_; }
    void setRecompressTileCache(bool wanted) { recompress_ = wanted; }
    int recompressionQuality() const { return quality_; }
    void setRecompressionQuality(int quality) { quality_ = quality; }

    // "levels" holds the ends of the range. "area_of_interest" is in WGS 84, and is missing if the
    // extent gives no area there.
    QVariantMap generateRequestParams() const;
    // The levels or scales of a tiling scheme that lie in the range, as a service takes them.
    QStringList levelsAmong(const QList<LOD>& lods) const;

    QVariantMap toVariantMap() const { return generateRequestParams(); }
    QString toJson() const;
    uint hashValue() const { return qHash(toJson()); }

    // The ranges and the extent stay where the JSON has none. The area may also be a plain
    // geometry.
    void fromJson(const QString& json);
    void fromVariantMap(const QVariantMap& json);

    static QString exportTypeToString(ExportBy type);
    static ExportBy exportTypeFromString(const QString& literal);

private:
    bool hasLevels() const { return minLevel_ != -1 && maxLevel_ != -1; }
    bool hasScales() const { return !qIsNaN(minScale_) && !qIsNaN(maxScale_); }
    void readRange(const QString& exportBy, const QString& levels);

    bool asTilePackage_ = true;
    bool recompress_ = false;
    int quality_ = 0;
    double minScale_ = qQNaN();
    double maxScale_ = qQNaN();
    int minLevel_ = -1;
    int maxLevel_ = -1;
    Geometry extent_;
};

} // namespace VorlRuntimeQt
