#pragma once

#include "core/map_renderer/renderers/graphic_display.h"
#include "runtime_qt/symbols/graphics/feature.h"

#include <QPointer>

#include <functional>

namespace VorlRuntimeQt {

class GraphicsLayer;

// A graphic is a feature that a graphics layer can draw: it also has a symbol, a draw order, and
// flags for being visible and selected. It always has a core graphic.
//
// A layer that takes it owns it, and draws that very core graphic: every change then shows on the
// map, and deleting the graphic takes it out of the layer. When the layer gives it up, it goes back
// to its keeper; without one, it is deleted.
class Graphic : public Feature {
    Q_OBJECT

public:
    explicit Graphic(QObject* parent = nullptr) : Graphic(nullptr, parent) {}
    Graphic(const Geometry& geometry, const Symbol& symbol, QObject* parent = nullptr)
        : Graphic(geometry, symbol, {}, 0, parent) {}
    Graphic(const Geometry& geometry, const Symbol& symbol, int drawOrder,
            QObject* parent = nullptr)
        : Graphic(geometry, symbol, {}, drawOrder, parent) {}
    Graphic(const Geometry& geometry, const Symbol& symbol, const QVariantMap& attributes,
            QObject* parent = nullptr)
        : Graphic(geometry, symbol, attributes, 0, parent) {}
    Graphic(const Geometry& geometry, const Symbol& symbol, const QVariantMap& attributes,
            int drawOrder, QObject* parent = nullptr);

    // Shares the core graphic; for null it makes one.
    Graphic(Core core, QObject* parent);
    ~Graphic() override;

    // In no layer, though with the same id.
    Graphic* clone(QObject* parent = nullptr) const override { return new Graphic(*this, parent); }

    // Given by a layer, and unique in the process; -1 until then.
    qint64 uniqueId() const override;

    // The setter ignores a null symbol.
    Symbol symbol() const override;
    void setSymbol(const Symbol& symbol);

    // Draw order, visibility and selection: what a layer may change as well.
    using Display = Core_renderer::Graphic_display;
    const Display& display() const;
    void setDisplay(const Display& display);
    template <class Value>
    void setDisplayPart(Value Display::*part, Value value) {
        Display changed = display();
        changed.*part = value;
        setDisplay(changed);
    }

    // Higher ones are drawn later.
    int drawOrder() const { return display().draw_index; }
    void setDrawOrder(int order) { setDisplayPart(&Display::draw_index, order); }

    bool isVisible() const { return display().visible; }
    void setVisible(bool visible) { setDisplayPart(&Display::visible, visible); }
    bool isSelected() const { return display().selected; }
    void setSelected(bool selected) { setDisplayPart(&Display::selected, selected); }

    // Also takes "symbol", "drawOrder", "visible" and "selected", as far as they are there. For a
    // symbol that the core refuses it throws, before anything has changed.
    void fromVariantMap(const QVariantMap& json, const SpatialReference& spatialReference = {},
                        const QString& objectIdFieldName = {}) override;

    // Of these only "symbol" is written.
    QVariantMap toVariantMap(const SpatialReference& spatialReference = {}) const override;

    // Layer and holder are null while it is in no layer.
    GraphicsLayer* graphicsLayer() const;
    Graphic_holder* holder() const { return holder_; }

    // For the layer, which clears it before it deletes or gives up the graphic.
    void setHolder(Graphic_holder* holder) { holder_ = holder; }

    // Becomes the parent again. May be null.
    void setKeeper(QObject* keeper) { keeper_ = keeper; }
    // For the layer that has taken the graphic out, as the last thing. False without a keeper.
    bool returnToKeeper();

    // Takes all that `other`, which is in no layer, consists of.
    void replaceContent(const Graphic& other);

signals:
    // After every change, which its layer may have made. A receiver may delete the graphic.
    void displayChanged(const VorlRuntimeQt::Graphic::Display& former,
                        const VorlRuntimeQt::Graphic::Display& present);

    // After each time that one of its own setters has set it.
    void contentChanged(VorlRuntimeQt::Feature::Content content);

    // The graphic is its keeper's again.
    void returned();

protected:
    void told(Content content) override { emit contentChanged(content); }

    // For `clone`.
    Graphic(const Graphic& other, QObject* parent) : Feature(other, parent) {}

private:
    // Runs `change`, and tells how it has changed the display. So does the layer then.
    void changeDisplay(const std::function<void()>& change);
    void tellContent();

    QPointer<QObject> keeper_;
};

} // namespace VorlRuntimeQt
