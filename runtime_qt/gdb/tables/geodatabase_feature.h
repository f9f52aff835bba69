#pragma once

#include "runtime_qt/gdb/tables/row_reader.h"

#include <QPointer>

namespace VorlRuntimeQt {

class GeodatabaseFeatureTable;

// A geodatabase feature is a feature that was read from a table, or made to be added to one.
class GeodatabaseFeature : public Feature {
    Q_OBJECT

public:
    explicit GeodatabaseFeature(QObject* parent = nullptr);

    // The geometry is projected to the table's spatial reference. Whether the values suit the table
    // shows when the feature is added. Without a table it stays empty.
    GeodatabaseFeature(const QVariantMap& attributes, GeodatabaseFeatureTable* table,
                       QObject* parent = nullptr)
        : GeodatabaseFeature(attributes, table, Geometry(), parent) {}
    GeodatabaseFeature(const QVariantMap& attributes, GeodatabaseFeatureTable* table,
                       const Geometry& geometry, QObject* parent = nullptr);

    // Of a row, whose shape is in the table's spatial reference.
    GeodatabaseFeature(Core core, qint64 id, GeodatabaseFeatureTable& table);
    GeodatabaseFeature(Unread_row row, GeodatabaseFeatureTable& table);
    ~GeodatabaseFeature() override;

    GeodatabaseFeature* clone(QObject* parent = nullptr) const override;

    // Null without one, and once it is gone. If its file is opened anew, it is the new table.
    GeodatabaseFeatureTable* table() const;

    // What the table's renderer draws it with.
    Symbol symbol() const override;

    // What the feature had when it was read or last stored, if it has been changed since; or null.
    const Feature* beforeChanges() const { return before_.get(); }
    void noteStored() { before_.reset(); }

protected:
    void aboutToChange() override;
    std::optional<QVariant> readAttribute(const QString& name) const override {
        return row_.find_value(name);
    }
    Core readAttributes() const override;
    std::shared_ptr<Core_geometry::Geometry> readShape() const override;

private:
    GeodatabaseFeature(const GeodatabaseFeature& other, QObject* parent);

    const std::shared_ptr<const QPointer<GeodatabaseFeatureTable>> place_; // null without a table
    std::shared_ptr<const Feature> before_;                                // shared by copies
    mutable Unread_row row_; // until all of it has been read
};

// A stored shape as features have it: in one piece where the table's world has cut it at its edge.
Geometry_impl::Core as_edited(const Geometry_impl::Core& stored, const SpatialReference& reference);

// The geometry in that spatial reference and within its world, beyond which a map that wraps around
// gives places; as it is if it or either reference is empty. What an edit left alone of `stored`,
// the shape that is there already, comes out as it is there. Throws Exception if the geometry has
// no place there.
Geometry in_spatial_reference(const Geometry& geometry, const SpatialReference& reference,
                              const Geometry& stored = {});

} // namespace VorlRuntimeQt
