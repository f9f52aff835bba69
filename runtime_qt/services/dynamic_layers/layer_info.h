#pragma once

#include "runtime_qt/services/dynamic_layers/layer_source.h"

#include <QMap>

#include <algorithm>

namespace VorlRuntimeQt {

// A layer info names one layer of a map service, and may give it another source or a filter.
class LayerInfo : public Json_object {
    Q_OBJECT

public:
    explicit LayerInfo(QObject* parent = nullptr) : Json_object(parent) {}
    LayerInfo(int layerId, LayerSource* source, QObject* parent = nullptr)
        : Json_object(parent), layerId_(layerId), source_(source) {}

    // Deep.
    virtual LayerInfo* clone(QObject* parent = nullptr) const {
        return new LayerInfo(*this, parent);
    }

    int layerId() const { return layerId_; }
    void setLayerId(int id) { layerId_ = id; }
    LayerSource* layerSource() const { return source_; }
    void setLayerSource(LayerSource* source) { source_ = source; }
    QString definitionExpression() const { return expression_; }
    void setDefinitionExpression(const QString& where) { expression_ = where; }

    // The source stays where the JSON has none, and goes for one of an unknown type.
    void fromVariantMap(const QVariantMap& json) override;
    QVariantMap toVariantMap() const override;

    // The "dynamicLayers" item of a request. None of the infos is null.
    template <class Info>
    static QVariantList requestValue(const QList<Info*>& infos) {
        QVariantList layers;
        for (const Info* info : infos)
            layers.append(info->toVariantMap());
        return layers;
    }

protected:
    // For `clone`.
    LayerInfo(const LayerInfo& other, QObject* parent);

private:
    int layerId_ = -1;
    QPointer<LayerSource> source_;
    QString expression_;
};

// This value holds at most one info for each layer of a service. The infos stay their owners', and
// its copies share them. It knows an info by its layer id only, never by its address.
template <class Info>
class Layer_info_collection {
public:
    Layer_info_collection() = default;
    explicit Layer_info_collection(const QList<int>& layerIds) : layerIds_(layerIds) {}

    // The layers whose infos may be added.
    QList<int> layerIds() const { return layerIds_; }
    void setLayerIds(const QList<int>& ids) { layerIds_ = ids; }

    // Entries that hold null count too.
    int size() const { return infos_.size(); }
    bool isEmpty() const { return infos_.isEmpty(); }
    void clear() { infos_.clear(); }

    // `get` and the operator give null for an id without an entry; the operator also makes that
    // entry.
    Info* get(int layerId) const { return infos_.value(layerId); }
    QPointer<Info>& operator[](int layerId) { return infos_[layerId]; }

    // In the order of their ids, without nulls.
    QList<Info*> infos() const {
        QList<Info*> present;
        for (Info* const info : infos_) {
            if (info)
                present.append(info);
        }
        return present;
    }

    bool contains(const Info* info) const { return info && infos_.contains(info->layerId()); }
    bool containsAll(const QList<Info*>& infos) const {
        return std::ranges::all_of(infos, [this](const Info* info) { return contains(info); });
    }

    // The rest say whether they added or removed anything.
    bool add(Info* info) {
        if (!info || !layerIds_.contains(info->layerId()))
            return false;
        infos_.insert(info->layerId(), info);
        return true;
    }
    bool addAll(const QList<Info*>& infos) {
        return std::ranges::count_if(infos, [this](Info* info) { return add(info); }) > 0;
    }
    bool remove(const Info* info) { return info && infos_.remove(info->layerId()) > 0; }
    bool removeAll(const QList<Info*>& infos) {
        return std::ranges::count_if(infos, [this](const Info* info) { return remove(info); }) > 0;
    }
    bool retainAll(const QList<Info*>& infos) {
        QMap<int, QPointer<Info>> kept;
        for (const Info* info : infos) {
            if (contains(info))
                kept.insert(info->layerId(), get(info->layerId()));
        }
        infos_.swap(kept);
        return infos_.size() < kept.size();
    }

private:
    QList<int> layerIds_;
    QMap<int, QPointer<Info>> infos_;
};

} // namespace VorlRuntimeQt
