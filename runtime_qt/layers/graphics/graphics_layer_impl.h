#pragma once

#include "core/map_renderer/graphics/graphics_container.h"
#include "runtime_qt/layers/graphics/graphics_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/symbols/graphics/graphic_holder.h"

#include <QPointer>

#include <functional>

namespace VorlRuntimeQt {

// This is the state behind a GraphicsLayer: its core layer, which it keeps for life, and the public
// graphics and the renderer that stand for what is in there. A subclass reaches all other
// operations through `graphics_layer()`.
class Graphics_layer_impl : public Layer_impl, public Graphic_holder {
    Q_OBJECT

public:
    // Without `initialize_at_once`, the subclass calls `init_layer` or does its work itself.
    explicit Graphics_layer_impl(bool initialize_at_once = true,
                                 RenderingMode mode = RenderingMode::Dynamic,
                                 QObject* parent = nullptr);
    ~Graphics_layer_impl() override;

    RenderingMode rendering_mode() const { return rendering_mode_; }

    // Makes the core layer anew. Throws Exception if it holds graphics or is in use, as then it is
    // too late for another mode.
    void change_rendering_mode(RenderingMode mode);

    Core_map::Graphics_container& container() const { return *container_; }

    // Null while the public layer is being made.
    GraphicsLayer* graphics_layer() override { return qobject_cast<GraphicsLayer*>(parent()); }

    // Initializes the core layer with the default spatial reference and the full extent, unless it
    // has been.
    void init_layer();

    double max_scale() const override { return container_->maximum_scale(); }
    double min_scale() const override { return container_->minimum_scale(); }
    void set_max_scale(const double& scale) override;
    void set_min_scale(const double& scale) override;
    void initialize_native_layer() override {}

    QList<qint64> add_graphics(const QList<Graphic*>& graphics);
    bool replace_graphic(qint64 id, Graphic* graphic);
    void remove_all();

    // Without `delete_graphics`, the public graphics become the caller's.
    void remove_graphics(const QList<qint64>& ids, bool delete_graphics);

    Graphic* graphic(qint64 id);
    QList<qint64> graphic_ids() const;

    // The ids that the layer holds, each once.
    Core_map::Graphics_container::Ids known_ids(const QList<qint64>& ids) const;

    // Runs `change`, then has the public graphics among `ids`, and the layer, tell how it has
    // changed their display. All such changes come through here.
    void change_display(const Core_map::Graphics_container::Ids& ids,
                        const std::function<void()>& change);

    // In dynamic mode only.
    void set_graphic_alpha(qint64 id, unsigned char alpha);

    // Null removes it.
    Renderer* renderer();
    void set_renderer(Renderer* renderer);
    // What the layer's source says that it looks like, or null.
    virtual Renderer* described_renderer() const { return nullptr; }

    void graphic_ids(float x, float y, int tolerance, int maximum_count = -1);

signals:
    void graphic_ids_complete(const QList<qint64>& ids);

protected:
    void internal_init() override;
    void create_native_layer() override;
    bool keeps_core_layer() const override { return true; }

private:
    struct Hit_receiver;

    void release_held(int id) override;
    void replace_held(int id, const Core_map::Graphic_ptr& graphic) override;
    void set_held_geometry(int id, const Geometry& geometry) override;
    void set_held_symbol(int id, const Symbol& symbol) override;
    void set_held_attributes(int id, Vorl_runtimecore::Values::Attribute_map attributes) override;
    void set_held_display(int id, const Graphic::Display& display) override {
        container_->set_graphic_display(id, display);
    }
    void change_held_display(int id, const std::function<void()>& change) override {
        change_display({id}, change);
    }
    void bring_held_to_front(int id) override { graphics_layer()->bringToFront(id); }
    void send_held_to_back(int id) override { graphics_layer()->sendToBack(id); }
    void move_held(int id, const Point& target) override;

    // The graphic, or a clone if it is in a layer.
    Graphic* take_(Graphic* graphic);
    void follow_renderer_(Renderer* renderer);

    RenderingMode rendering_mode_;
    bool has_told_misfit_ = false; // of a symbol and a shape
    std::shared_ptr<Core_map::Graphics_container> container_;
    QHash<int, Graphic*> graphics_; // owned; one that only the core has is made when asked for
    QPointer<Renderer> renderer_;
    const std::shared_ptr<Hit_receiver> hit_receiver_;

    // A script that walks a list of the graphics asks for it at every step.
    mutable QList<qint64> ids_;
    mutable std::uint64_t ids_revision_ = 0;
};

} // namespace VorlRuntimeQt
