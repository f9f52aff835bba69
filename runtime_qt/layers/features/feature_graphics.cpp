/*
 * Matches incoming features to the graphics of a layer by object id, so that a change replaces,
 * adds or removes only what it must. The constructor indexes the graphics once, and the other
 * methods look them up there. Insertion is the common path of reset and of selection, which
 * afterwards drop what is not among the returned ids. Along the way the shapes that the service
 * sent are noted in a store shared with the caller.
 */
#include "runtime_qt/layers/features/feature_graphics.h"

#include <QSet>

namespace VorlRuntimeQt {

Feature_graphics::Feature_graphics(GraphicsLayer& layer, const QString& object_id_field,
                                   Shapes& sent)
    : layer_(layer), field_(object_id_field), sent_(sent) {
    // The index is not extended when graphics are added, so a further change needs a new object.
    // Graphics without an object id are left out.
    for (const qint64 id : layer_.graphicIds()) {
        if (const qint64 object_id = object_id_of(*layer_.graphic(id), field_); object_id >= 0)
            graphic_ids_.insert(object_id, id);
    }
}

qint64 Feature_graphics::object_id_of(const Feature& feature, const QString& object_id_field) {
    bool is_number = false;
    const qint64 id = feature.attributeValue(object_id_field).toLongLong(&is_number);
    return is_number ? id : -1;
}

void Feature_graphics::replace_(qint64 id, const Graphic& feature) {
    Graphic* const shown = layer_.graphic(id);
    if (!shown)
        return;
    if (const QVariantMap attributes = feature.attributes(); attributes != shown->attributes())
        shown->setAttributes(attributes);
    if (const Geometry geometry = feature.geometry(); geometry != shown->geometry())
        shown->setGeometry(geometry);
}

void Feature_graphics::note_shape_(const Graphic& feature, bool is_whole) {
    const qint64 id = object_id_of(feature, field_);
    if (id < 0 || feature.geometry().isEmpty())
        return;
    // A whole shape drops those noted before for its id; a simplified one joins them, once.
    if (is_whole)
        sent_.remove(id);
    if (!sent_.contains(id, feature.geometry()))
        sent_.insert(id, feature.geometry());
}

QList<qint64> Feature_graphics::insert(const QList<Graphic*>& features) {
    QList<qint64> ids;
    QList<Graphic*> clones;
    for (const Graphic* feature : features) {
        note_shape_(*feature);
        const auto known = graphic_ids_.constFind(object_id_of(*feature, field_));
        // A graphic cannot lose its geometry, so one whose feature has is made anew.
        if (known != graphic_ids_.constEnd() && feature->geometry().isNull() &&
            !layer_.geometry(*known).isNull())
            layer_.removeGraphic(*known);
        if (known != graphic_ids_.constEnd() && layer_.graphic(*known)) {
            replace_(*known, *feature);
            ids.append(*known);
        } else {
            clones.append(feature->clone());
        }
    }
    // Replaced graphics come first and new ones last, so the ids need not follow the order of the
    // features.
    return ids + layer_.addGraphics(clones);
}

void Feature_graphics::reset(const QList<Graphic*>& features) {
    // Cleared first, because the insertion notes the new shapes. Inserting before removing lets
    // known graphics keep their ids.
    sent_.clear();
    remove_all_but_(insert(features));
}

void Feature_graphics::update_existing(const QList<Graphic*>& features, bool with_shapes) {
    for (const Graphic* feature : features) {
        const qint64 id = graphic_ids_.value(object_id_of(*feature, field_), -1);
        const Graphic* const shown = layer_.graphic(id);
        if (!shown)
            continue;
        QVariantMap attributes = shown->attributes();
        // Overwrites the same keys and keeps the rest: {a: 1, b: 2} with {b: 3} gives {a: 1, b:
        // 3}.
        attributes.insert(feature->attributes());
        const Geometry geometry = with_shapes ? feature->geometry() : Geometry();
        // Without `with_shapes` the graphic keeps its geometry, but the feature's shape is still
        // noted as a simplified one.
        note_shape_(*feature, with_shapes);
        replace_(id, Graphic(geometry.isEmpty() ? shown->geometry() : geometry, {}, attributes));
    }
}

void Feature_graphics::remove(const QList<qint64>& object_ids) {
    QList<qint64> ids;
    for (const qint64 object_id : object_ids)
        ids.append(graphic_ids_.value(object_id, -1));
    layer_.removeGraphics(ids);
}

void Feature_graphics::remove_others(const QSet<qint64>& object_ids) {
    // Goes by the index, so graphics without an object id stay, unlike in remove_all_but_.
    QList<qint64> others = graphic_ids_.keys();
    others.erase(std::remove_if(others.begin(), others.end(),
                                [&](qint64 id) { return object_ids.contains(id); }),
                 others.end());
    remove(others);
}

void Feature_graphics::select(const QList<Graphic*>& features, SelectionMethod method,
                              bool shows_only_selection) {
    // Features to subtract are not inserted. They are removed where the layer shows only the
    // selection, and otherwise just unselected.
    if (method != SelectionMethod::Subtract) {
        const QList<qint64> ids = insert(features);
        if (method == SelectionMethod::New) {
            layer_.clearSelection();
            if (shows_only_selection)
                remove_all_but_(ids);
        }
        layer_.setSelectionIds(ids, true);
    } else if (shows_only_selection) {
        layer_.removeGraphics(graphic_ids_of_(features));
    } else {
        for (const qint64 id : graphic_ids_of_(features))
            layer_.unselect(id);
    }
}

QList<qint64> Feature_graphics::graphic_ids_of_(const QList<Graphic*>& features) const {
    QList<qint64> ids;
    // A feature that the layer lacks gives -1 and keeps its place in the list.
    for (const Graphic* feature : features)
        ids.append(graphic_ids_.value(object_id_of(*feature, field_), -1));
    return ids;
}

void Feature_graphics::remove_all_but_(const QList<qint64>& ids) {
    const QSet<qint64> kept(ids.begin(), ids.end());
    QList<qint64> others;
    // Goes by the layer's own ids, so graphics without an object id are removed too.
    std::ranges::copy_if(layer_.graphicIds(), std::back_inserter(others),
                         [&](qint64 id) { return !kept.contains(id); });
    layer_.removeGraphics(others);
}

} // namespace VorlRuntimeQt
