#pragma once

#include "runtime_qt/layers/features/feature_layer.h"
#include "runtime_qt/layers/graphics/graphics_layer.h"

namespace VorlRuntimeQt {

// This is a view of a layer's graphics by the object ids of the features that they stand for, made
// for one change. What it is given stays the caller's: the layer gets clones.
//
// A graphic whose feature has not changed is left alone, and one that is replaced keeps its id and
// its selection.
class Feature_graphics {
public:
    // The shapes that the service sent, by object id: the whole one, and simplified ones. Apps may
    // change the graphics themselves.
    using Shapes = QMultiHash<qint64, Geometry>;

    // Keeps `sent` up to date, which must outlive it.
    Feature_graphics(GraphicsLayer& layer, const QString& object_id_field, Shapes& sent);

    // Negative if the feature has none.
    static qint64 object_id_of(const Feature& feature, const QString& object_id_field);

    // Afterwards the layer has these features and no others.
    void reset(const QList<Graphic*>& features);

    // Adds or replaces them, and gives their graphics' ids.
    QList<qint64> insert(const QList<Graphic*>& features);

    // Only for those that the layer has. What a feature leaves out stays as it is, and so do the
    // shapes without `with_shapes`.
    void update_existing(const QList<Graphic*>& features, bool with_shapes = true);

    void remove(const QList<qint64>& object_ids);
    void remove_others(const QSet<qint64>& object_ids);

    // In a layer that `shows_only_selection`, what is no longer selected goes.
    void select(const QList<Graphic*>& features, SelectionMethod method, bool shows_only_selection);

private:
    void replace_(qint64 id, const Graphic& feature);
    void note_shape_(const Graphic& feature, bool is_whole = true);
    QList<qint64> graphic_ids_of_(const QList<Graphic*>& features) const;
    void remove_all_but_(const QList<qint64>& ids);

    GraphicsLayer& layer_;
    const QString field_;
    Shapes& sent_;
    QHash<qint64, qint64> graphic_ids_; // by object id
};

} // namespace VorlRuntimeQt
