/*
 * Turns the settings of an export into request parameters and reads them back from JSON.
 * generateRequestParams() writes the range, the compression and the area, for which
 * area_in_degrees() makes a polygon in WGS 84 and feature_set_of() wraps it. In the other
 * direction fromJson() parses the text for fromVariantMap(), which leaves the range to
 * readRange(). levelsAmong() applies the same range to a tiling scheme.
 */
#include "runtime_qt/tasks/export/export_tile_cache_parameters.h"

#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/literals.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/geoprocessing/gp_record_sets.h"
#include "runtime_qt/services/base/service_json.h"

#include <climits>

namespace VorlRuntimeQt {
namespace {

// LevelId stands twice, so that both levelId and lod are read as it.
const Literals<ExportBy> export_kinds{ExportBy::LevelId,
                                      {{ExportBy::LevelId, "levelId"},
                                       {ExportBy::Resolution, "resolution"},
                                       {ExportBy::Scale, "scale"},
                                       {ExportBy::LevelId, "lod"}}};

// Descriptions and scripts round one and the same scale differently.
constexpr double scale_tolerance = 1e-6;

// Six digits, unless those name another number.
QString scale_text(double scale) {
    // QString::number keeps six significant digits: 4000000 becomes 4e+06, which reads back the
    // same, but 1234567.5 becomes 1.23457e+06 and so is written in full.
    const QString brief = QString::number(scale);
    return brief.toDouble() == scale ? brief : QVariant(scale).toString();
}

// Empty if the extent has no area, or none in WGS 84.
Geometry area_in_degrees(const Geometry& extent) {
    Polygon area(extent.spatialReference());
    if (extent.type() == GeometryType::Polygon) {
        area = extent;
    } else if (const Envelope box = extent; extent.type() == GeometryType::Envelope) {
        // Goes round the box clockwise; corners taken crosswise would make a path that cuts
        // itself.
        area.startPath(box.upperLeft());
        for (const Point& corner : {box.upperRight(), box.lowerRight(), box.lowerLeft()})
            area.lineTo(corner);
    }
    if (!area.isValid() || area.calculateArea2D() == 0)
        return {};
    // A failure in either step is logged and costs only the area: the request is then made without
    // one.
    try {
        return GeometryEngine::project(Wrap_around_util::within_world(area),
                                       SpatialReference(4326));
    } catch (const std::exception&) {
        qWarning("The area to export cannot be projected: %s",
                 qUtf8Printable(message_of_current_exception()));
        return {};
    }
}

QVariant feature_set_of(const Geometry& area) {
    // Declared before the set, which is given its address, so it outlives the set.
    Graphic graphic(area, Symbol());
    GPFeatureRecordSetLayer set;
    set.setGeometryType(GeometryType::Polygon);
    set.addGraphic(&graphic);
    set.setSpatialReference({}); // the polygon names its own
    return set.generateValueParams();
}

} // namespace

QVariantMap ExportTileCacheParameters::generateRequestParams() const {
    QVariantMap items{{"tile_package", asTilePackage_},
                      {"optimizeTilesForSize", Service_json::flag(recompress_)}};
    // The ends are written as they were set, so levels 7 and 3 give 7;3. With neither range set,
    // both entries are left out.
    if (hasLevels()) {
        items["exportBy"] = exportTypeToString(ExportBy::LevelId);
        items["levels"] = QString::number(minLevel_) + ';' + QString::number(maxLevel_);
    } else if (hasScales()) {
        items["exportBy"] = exportTypeToString(ExportBy::Scale);
        items["levels"] = scale_text(minScale_) + ';' + scale_text(maxScale_);
    }
    // A quality without recompression is not written, and fromVariantMap() reads a missing one as
    // 0.
    if (recompress_)
        items["compressionQuality"] = QString::number(quality_);
    if (!extent_.isEmpty()) {
        if (const Geometry area = area_in_degrees(extent_); !area.isEmpty())
            items["area_of_interest"] = feature_set_of(area);
    }
    return items;
}

QStringList ExportTileCacheParameters::levelsAmong(const QList<LOD>& lods) const {
    // Puts the ends in order, so that 7 and 3 select the levels 3 to 7.
    const auto [first, last] = std::minmax(minLevel_, maxLevel_);
    const auto [least, greatest] = std::minmax(minScale_, maxScale_);
    QStringList levels;
    for (const LOD& lod : lods) {
        // Levels compare exactly, while each end of a scale range is widened by a millionth: with
        // both ends at 1000, a scale of 1000.0005 still counts.
        if (hasLevels()) {
            if (first <= lod.level() && lod.level() <= last)
                levels.append(QString::number(lod.level()));
        } else if (hasScales() && least * (1 - scale_tolerance) <= lod.scale() &&
                   lod.scale() <= greatest * (1 + scale_tolerance)) {
            // Always in fixed notation, so 4000000 gives 4000000.000000 and not the short form of
            // scale_text().
            levels.append(QString::number(lod.scale(), 'f', 6));
        }
    }
    return levels;
}

QString ExportTileCacheParameters::toJson() const {
    return JSON_helper::variant_map_to_JSON(generateRequestParams());
}

void ExportTileCacheParameters::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void ExportTileCacheParameters::fromVariantMap(const QVariantMap& json) {
    // A missing entry means a package, as in a new value; the next two fall back to false and 0
    // even if they were set before.
    asTilePackage_ = json.value("tile_package", true).toBool();
    recompress_ = json["optimizeTilesForSize"].toBool();
    quality_ = json["compressionQuality"].toInt();
    readRange(json["exportBy"].toString(), json["levels"].toString());

    const QVariantMap area = json["area_of_interest"].toMap();
    // The key tells a feature set from a plain geometry. Only the first graphic counts, and a set
    // without graphics clears the extent.
    if (area.contains("features")) {
        GPFeatureRecordSetLayer set;
        set.fromVariantMap(area);
        extent_ = set.graphics().isEmpty() ? Geometry() : set.graphics().first()->geometry();
    } else if (!area.isEmpty()) {
        extent_ = GeometryEngine::fromJsonToGeometry(JSON_helper::variant_map_to_JSON(area));
    }
}

void ExportTileCacheParameters::readRange(const QString& exportBy, const QString& levels) {
    std::vector<double> values;
    // A part that is no finite number counts as 0, since a NaN would upset the ordering below.
    for (const QString& part : levels.split(';', Qt::SkipEmptyParts))
        values.push_back(qIsFinite(part.toDouble()) ? part.toDouble() : 0);
    if (values.empty())
        return;
    // A single value serves as both ends, and of more than two the outermost count: 7;3;5 gives 3
    // to 7. A resolution or an unknown kind sets neither range.
    const auto [least, greatest] = std::ranges::minmax(values);
    if (const auto kind = export_kinds.find(exportBy); kind == ExportBy::Scale) {
        minScale_ = least;
        maxScale_ = greatest;
    } else if (kind == ExportBy::LevelId) {
        // Clamped before the cast, because converting a double outside the range of int is
        // undefined. A fraction is cut off, so 3.7 becomes 3.
        minLevel_ = int(std::clamp<double>(least, INT_MIN, INT_MAX));
        maxLevel_ = int(std::clamp<double>(greatest, INT_MIN, INT_MAX));
    }
}

QString ExportTileCacheParameters::exportTypeToString(ExportBy type) {
    return export_kinds.text(type, "levelId");
}

ExportBy ExportTileCacheParameters::exportTypeFromString(const QString& literal) {
    return export_kinds.value(literal);
}

} // namespace VorlRuntimeQt
