/*
 * Records as text what a held graphic asks of its layer, so that a test can compare the calls and
 * their order. After `take`, the graphic's writes arrive at the overrides, which add entries to
 * `calls`. The holder must outlive the graphic, whose destructor still calls `release_held`.
 */
#pragma once

#include "runtime_qt/symbols/graphics/graphic.h"
#include "runtime_qt/symbols/graphics/graphic_holder.h"

namespace VorlRuntimeQt {

// This holder stands where a layer would. It notes what it is asked, and changes nothing.
class Recording_holder final : public Graphic_holder {
public:
    // The id comes back with the graphic's later calls. Without a parent, the graphic belongs to
    // the caller alone.
    void take(Graphic* graphic, int id) {
        graphic->core()->set_id(id);
        graphic->setParent(nullptr);
        graphic->setHolder(this);
    }

    GraphicsLayer* graphics_layer() override { return nullptr; }
    void release_held(int id) override { note_("release", id); }
    void replace_held(int id, const std::shared_ptr<Core_renderer::Graphic>&) override {
        note_("replace", id);
    }
    void set_held_geometry(int id, const Geometry&) override { note_("geometry", id); }
    void set_held_symbol(int id, const Symbol& symbol) override {
        note_(symbol.isNull() ? "no symbol" : "symbol", id);
    }
    // The count is enough to tell a whole set from a single changed attribute.
    void set_held_attributes(int id, Vorl_runtimecore::Values::Attribute_map attributes) override {
        note_(QString("%1 attributes").arg(attributes.size()), id);
    }
    // The text ends in "for" because `note_` appends the id. The flags appear as 0 or 1.
    void set_held_display(int id, const Graphic::Display& display) override {
        note_(QString("order %1, visible %2, selected %3 for")
                  .arg(display.draw_index)
                  .arg(display.visible)
                  .arg(display.selected),
              id);
    }
    // Runs the change at once and leaves no entry.
    void change_held_display(int, const std::function<void()>& change) override { change(); }
    void bring_held_to_front(int id) override { note_("front", id); }
    void send_held_to_back(int id) override { note_("back", id); }
    void move_held(int id, const Point&) override { note_("move", id); }

    QStringList calls;

private:
    void note_(const QString& call, int id) { calls.append(call + ' ' + QString::number(id)); }
};

} // namespace VorlRuntimeQt
