#pragma once

#include "runtime_qt/geoprocessing/gp_map_image.h"
#include "runtime_qt/geoprocessing/gp_parameter.h"
#include "runtime_qt/symbols/graphics/graphic.h"

// The kinds of geoprocessing parameter that carry features. Graphics that are given stay the
// caller's; those that were read or cloned live as long as the parameter.
namespace VorlRuntimeQt {

struct GP_rows {
    QList<QPointer<Graphic>> graphics;
    bool exceeded_transfer_limit = false;

    QList<Graphic*> all() const { return {graphics.begin(), graphics.end()}; }
    // Replaces each graphic by a clone under `owner`.
    void detach(QObject* owner);
    void read(const QVariantMap& members, const SpatialReference& reference, QObject* owner);
    // "features", unless there are none.
    QVariantMap write() const;
};

// A record set holds the rows of a table.
class GPRecordSet : public GP_kind<GPRecordSet, GP_rows> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPRecordSet";
    using GP_kind::GP_kind;

    GPParameter* clone(QObject* parent = nullptr) const override;

    QList<Graphic*> graphics() const { return state_.all(); }
    void setGraphics(const QList<Graphic*>& graphics);
    void addGraphic(Graphic* graphic);

    // With "exceededTransferLimit", here as a text.
    QVariantMap generateRequestParams() const override;
    QVariant generateValueParams() const override { return state_.write(); }

private:
    void readValue(const QVariantMap& members) override;
};

struct GP_features : GP_rows {
    GeometryType geometry_type = GeometryType::Geometry;
    SpatialReference reference;
    Map_image_link image;
};

// A feature record set layer holds features with their geometry, or a map image of them.
class GPFeatureRecordSetLayer : public GP_kind<GPFeatureRecordSetLayer, GP_features> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPFeatureRecordSetLayer";
    using GP_kind::GP_kind;

    GPParameter* clone(QObject* parent = nullptr) const override;

    // A set without a spatial reference takes that of the first graphic that has one.
    QList<Graphic*> graphics() const { return state_.all(); }
    void setGraphics(const QList<Graphic*>& graphics);
    void addGraphic(Graphic* graphic);

    GeometryType geometryType() const { return state_.geometry_type; }
    void setGeometryType(GeometryType type) { state_.geometry_type = type; }

    SpatialReference spatialReference() const { return state_.reference; }
    void setSpatialReference(const SpatialReference& reference) { state_.reference = reference; }

    // One that is given stays the caller's. A clone shares it.
    GPMapImage* mapImage() const { return state_.image.get(); }
    void setMapImage(GPMapImage* image) { state_.image.set(image); }

    QVariantMap generateRequestParams() const override;
    QVariant generateValueParams() const override;

private:
    void readValue(const QVariantMap& members) override;
};

} // namespace VorlRuntimeQt
