/*
 * Supplies canvas tests with small shapes and a layer that feeds a canvas from a list held in
 * memory. A test fills the layer through create or set_features; each load then posts the whole
 * list to the queue and records either the areas asked for or a pass ahead. One mutex guards the
 * list, the hook and the recorded areas between the test and the loading threads, while the two
 * public values are atomic and can be read without it.
 */
#pragma once

#include "core/geometry/model/point.h"
#include "core/geometry/model/polygon.h"
#include "core/geometry/model/polyline.h"
#include "core/map_renderer/canvas/render_properties.h"
#include "core/map_renderer/symbols/simple_symbols.h"

#include <functional>

namespace Vorl_runtimecore::Map_renderer {

using Shape_ptr = std::shared_ptr<Geometry::Geometry>;

inline Shape_ptr point_at(double x, double y) {
    return std::make_shared<Geometry::Point>(x, y);
}

// Another Path needs an add_path that takes these points and has to derive from
// Geometry::Geometry, as the result goes out as a Shape_ptr.
template <class Path = Geometry::Polyline>
Shape_ptr path_through(const std::vector<Geometry::Point_2D>& points) {
    auto path = std::make_shared<Path>();
    path->add_path(points);
    return path;
}

inline Shape_ptr area_of(const Geometry::Envelope_2D& box) {
    auto polygon = std::make_shared<Geometry::Polygon>();
    polygon->add_envelope(box, false);
    return polygon;
}

// This layer posts a list of items, and notes which areas it was asked for.
class List_layer : public Canvas_layer {
public:
    struct Feature {
        Shape_ptr geometry;
        Symbol_ptr symbol;
        bool selected = false;
    };

    static std::shared_ptr<List_layer> create(std::vector<Feature> features) {
        auto layer = std::make_shared<List_layer>();
        layer->set_features(std::move(features));
        return layer;
    }

    List_layer() : Canvas_layer(nullptr) {
        set_spatial_reference_(nullptr, nullptr);
        set_simplified_load_(true);
        set_initialized_();
    }

    using Canvas_layer::set_simplified_load_;

    // Has nothing redrawn.
    void set_features(std::vector<Feature> features) {
        const std::lock_guard lock(mutex_);
        features_ = std::move(features);
    }

    std::vector<Geometry::Envelope_2D> take_drawn_areas() {
        const std::lock_guard lock(mutex_);
        // Moving out leaves the member empty, so a call returns just the areas recorded since the
        // one before.
        return std::move(drawn_areas_);
    }

    void load_items_for_display_(Item::Queue& queue, const Pass_ptr& pass,
                                 const std::vector<Geometry::Envelope_2D>&) override {
        std::unique_lock lock(mutex_);
        if (pass->is_for_later) {
            ++passes_ahead;
        } else {
            std::ranges::copy(pass->envelopes, std::back_inserter(drawn_areas_));
            symbol_scale = pass->symbol_scale;
        }
        // Copies let the lock go before the hook runs; a hook that calls set_features or
        // take_drawn_areas would otherwise deadlock. What it sets shows from the next load on, as
        // this one posts the copy.
        const std::vector<Feature> features = features_;
        const std::function<void()> on_load = on_load_;
        lock.unlock();
        if (on_load)
            on_load();
        for (const Feature& feature : features) {
            const auto item = queue.get_next_available_item();
            item->geometry = feature.geometry;
            item->selected = feature.selected;
            item->symbol = feature.symbol;
            if (!simplified_load())
                feature.symbol->push_symbols(item->cim_symbols, 0, {});
            queue.post_item(item);
        }
    }

    void load_items_for_display_(Item::Queue& queue, const Pass_ptr& pass) override {
        load_items_for_display_(queue, pass, {});
    }

    // It is called on task threads.
    void set_on_load(std::function<void()> on_load) {
        const std::lock_guard lock(mutex_);
        on_load_ = std::move(on_load);
    }

    // A map at rest makes passes ahead at any time; the others are counted without them.
    std::atomic<int> passes_ahead = 0;
    std::atomic<double> symbol_scale = 1; // of the last pass

private:
    std::mutex mutex_;
    std::vector<Feature> features_;
    std::function<void()> on_load_;
    std::vector<Geometry::Envelope_2D> drawn_areas_;
};

} // namespace Vorl_runtimecore::Map_renderer
