/*
 * Sends changes of a graphic to its own core graphic or, while a layer holds it, to the holder,
 * and then tells of them. Display changes run inside `changeDisplay`, which compares the display
 * before and after; content changes end in `told`, which emits `contentChanged`. Reading from JSON
 * runs the single setters with signals blocked and tells once at the end. A receiver may delete
 * the graphic, so the bulk changes ask a `QPointer` before they go on.
 */
#include "runtime_qt/symbols/graphics/graphic.h"

#include "runtime_qt/symbols/graphics/graphic_holder.h"

#include <QSignalBlocker>

namespace VorlRuntimeQt {

Graphic::Graphic(const Geometry& geometry, const Symbol& symbol, const QVariantMap& attributes,
                 int drawOrder, QObject* parent)
    : Feature(geometry, attributes, parent) {
    setSymbol(symbol);
    setDrawOrder(drawOrder);
}

Graphic::Graphic(Core core, QObject* parent) : Feature(std::move(core), parent) {
    // Fills in for a null core, since the other methods dereference `core()` unchecked.
    ownCore();
}

Graphic::~Graphic() {
    if (holder_)
        holder_->release_held(core()->id());
}

qint64 Graphic::uniqueId() const {
    return core()->id();
}

Symbol Graphic::symbol() const {
    return Symbol::create(core()->symbol());
}

void Graphic::setSymbol(const Symbol& symbol) {
    if (symbol.isNull())
        return;
    if (holder_)
        holder_->set_held_symbol(core()->id(), symbol);
    else
        core()->set_symbol(symbol.core());
    told(Content::Symbol);
}

const Graphic::Display& Graphic::display() const {
    return core()->display();
}

void Graphic::setDisplay(const Display& display) {
    changeDisplay([&] {
        if (holder_)
            holder_->set_held_display(core()->id(), display);
        else
            core()->set_display(display);
    });
}

void Graphic::changeDisplay(const std::function<void()>& change) {
    if (signalsBlocked()) // whoever has blocked them tells of all changes at once
        return change();
    if (holder_)
        return holder_->change_held_display(core()->id(), change);
    // A copy, because `display()` refers into the core graphic that `change` writes to. Going from
    // draw order 2 to 5 emits; setting 2 again does not.
    const Display former = display();
    change();
    if (const Display present = display(); present != former)
        emit displayChanged(former, present);
}

void Graphic::fromVariantMap(const QVariantMap& json, const SpatialReference& spatialReference,
                             const QString& objectIdFieldName) {
    const Symbol symbol =
        Symbol::symbolFromVariantMap(json.value(QStringLiteral("symbol")).toMap());
    // Starts from the present display, so missing keys keep their values: with draw order 3, a
    // JSON that has only "visible" still leaves 3.
    Display read = display();
    read.draw_index = json.value(QStringLiteral("drawOrder"), read.draw_index).toInt();
    read.visible = json.value(QStringLiteral("visible"), read.visible).toBool();
    read.selected = json.value(QStringLiteral("selected"), read.selected).toBool();
    const QPointer<Graphic> alive(this);
    changeDisplay([&] {
        // Has to end with the lambda: the display is compared and told of after it, and a blocker
        // that lived longer would silence that.
        const QSignalBlocker untilAllIsRead(this);
        Feature::fromVariantMap(json, spatialReference, objectIdFieldName);
        setSymbol(symbol);
        setDisplay(read);
    });
    if (alive)
        tellContent();
}

void Graphic::tellContent() {
    const QPointer<Graphic> alive(this);
    for (const Content content : {Content::Geometry, Content::Attributes, Content::Symbol})
        if (alive)
            told(content);
}

QVariantMap Graphic::toVariantMap(const SpatialReference& spatialReference) const {
    QVariantMap json = Feature::toVariantMap(spatialReference);
    if (const QVariantMap written = symbol().toVariantMap(); !written.isEmpty())
        json.insert(QStringLiteral("symbol"), written);
    return json;
}

// Other threads may still draw the core graphic that was in the layer.
bool Graphic::returnToKeeper() {
    if (!keeper_)
        return false;
    const Core own = core()->clone();
    // The id came from the layer, so `uniqueId` goes back to -1.
    own->set_id(-1);
    exchangeCore(own, spatialReference());
    setParent(keeper_);
    emit returned();
    return true;
}

void Graphic::replaceContent(const Graphic& other) {
    const QPointer<Graphic> alive(this);
    // The holder comes first: it finds the graphic by the id of the old core, which `exchangeCore`
    // drops.
    changeDisplay([&] {
        if (holder_)
            holder_->replace_held(core()->id(), other.core());
        exchangeCore(other.core(), other.spatialReference());
    });
    if (alive)
        tellContent();
}

GraphicsLayer* Graphic::graphicsLayer() const {
    return holder_ ? holder_->graphics_layer() : nullptr;
}

} // namespace VorlRuntimeQt
