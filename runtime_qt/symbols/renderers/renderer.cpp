/*
 * Implements what the kinds of renderer have in common, namely type, JSON and cloning, and the
 * renderer that has a single symbol. A renderer without a core answers with empty values and
 * ignores JSON.
 */
#include "runtime_qt/symbols/renderers/renderer.h"

#include "core/map_renderer/renderers/simple_renderer.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

using Core_renderer::Simple_renderer;

Renderer* Renderer::clone(QObject* parent) const {
    // The clone shares the core at first. Since both then hold it, the next setter on either side
    // makes a copy in write(), which keeps them independent.
    return core_ ? create(core_, parent) : new Renderer(parent);
}

RendererType Renderer::rendererType() const {
    return core_ ? RendererType(core_->type()) : RendererType::NoType;
}

QString Renderer::toJson() const {
    return core_ ? QString::fromStdString(core_->to_JSON()) : QString();
}

QVariantMap Renderer::toVariantMap() const {
    QVariantMap json;
    // toJson is virtual, so the map reflects the text of a class that overrides it.
    JSON_helper::load_JSON(json, toJson());
    return json;
}

void Renderer::fromJson(const QString& json) {
    if (!core_)
        return;
    // The JSON is read into a clone, which replaces the core only after success. If from_JSON
    // throws, core_ is unchanged and no signal is sent; threads that hold the old core never see a
    // half-read one.
    Core read = core_->clone();
    read->from_JSON(to_core_text(json));
    core_ = std::move(read);
    emit changed();
}

SimpleRenderer::SimpleRenderer(const Symbol& symbol, QObject* parent)
    : Renderer(Simple_renderer::create_empty(), parent) {
    // With a null symbol this does nothing, and the empty core renderer stays.
    setSymbol(symbol);
}

Symbol SimpleRenderer::symbol(const Feature*) const {
    return Symbol::create(read<Simple_renderer>().symbol());
}

void SimpleRenderer::setSymbol(const Symbol& symbol) {
    if (!symbol.isNull())
        set(&Simple_renderer::set_symbol, symbol.core());
}

} // namespace VorlRuntimeQt
