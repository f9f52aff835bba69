#include "runtime_qt/services/map_service/tile_info.h"

#include "runtime_qt/core/record.h"
#include "runtime_qt/services/base/service_json.h"

namespace VorlRuntimeQt {

void LOD::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void LOD::fromVariantMap(const QVariantMap& json) {
    using Row = Record<LOD>::Row;
    static const Record<LOD> plain_members{
        Row("level", &LOD::level_),
        Row("resolution", &LOD::resolution_),
        Row("scale", &LOD::scale_),
    };
    plain_members.read(*this, json);
}

QString LOD::toString() const {
    return QString("LOD [level=%1, resolution=%2, scale=%3]")
        .arg(level_)
        .arg(resolution_)
        .arg(scale_);
}

bool TileInfo::operator==(const TileInfo& other) const {
    return toString().compare(other.toString(), Qt::CaseInsensitive) == 0;
}

bool TileInfo::isEmpty() const {
    return rows_ == 0 && cols_ == 0 && dpi_ == 0 && format_.isEmpty() && compressionQuality_ == 0 &&
           origin_.isEmpty() && spatialReference_.isEmpty() && lods_.isEmpty();
}

void TileInfo::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void TileInfo::fromVariantMap(const QVariantMap& json) {
    using Row = Record<TileInfo>::Row;
    static const Record<TileInfo> plain_members{
        Row("rows", &TileInfo::rows_),
        Row("cols", &TileInfo::cols_),
        Row("dpi", &TileInfo::dpi_),
        Row("format", &TileInfo::format_),
        Row("compressionQuality", &TileInfo::compressionQuality_),
    };
    plain_members.read(*this, json);

    if (const QVariantMap origin = json["origin"].toMap(); !origin.isEmpty())
        origin_ = Service_json::read_point(origin);
    if (json["lods"].type() == QVariant::List)
        lods_ = Service_json::read_list<LOD>(json["lods"]);
    if (const QVariantMap reference = json["spatialReference"].toMap(); !reference.isEmpty())
        spatialReference_ = SpatialReference::fromVariantMap(reference);
}

QString TileInfo::toString() const {
    return QString("TileInfo [rows=%1, cols=%2, compressionQuality=%3, dpi=%4, format=%5, lods=%6, "
                   "origin={%7,%8}, spatialReference=%9]")
        .arg(QString::number(rows_), QString::number(cols_), QString::number(compressionQuality_),
             QString::number(dpi_), format_, Service_json::dump_list(lods_),
             QString::number(origin_.x()), QString::number(origin_.y()),
             Service_json::dump(spatialReference_));
}

} // namespace VorlRuntimeQt
