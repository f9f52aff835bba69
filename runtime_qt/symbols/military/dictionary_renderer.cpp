/*
 * Puts the core's dictionary renderer behind the Qt interface. A feature's symbol is found by
 * copying its attributes to a temporary core graphic and asking the core for the symbol of that;
 * the label settings go straight to the core, and their setters then emit `changed`.
 */
#include "runtime_qt/symbols/military/dictionary_renderer.h"

#include "core/map_renderer/military/dictionary_renderer.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"
#include "runtime_qt/symbols/graphics/feature.h"
#include "runtime_qt/symbols/military/symbol_dictionary.h"

namespace VorlRuntimeQt {

using Core_renderer::Dictionary_renderer;

DictionaryRenderer::DictionaryRenderer(QObject* parent)
    : DictionaryRenderer(Dictionary_renderer::create(), parent) {}

DictionaryRenderer::DictionaryRenderer(Core core, QObject* parent)
    : Renderer(std::move(core), parent) {
    // Both constructors end up here, so the dictionaries are prepared before a symbol can be asked
    // for.
    prepare_symbol_dictionaries();
}

Symbol DictionaryRenderer::symbol(const Feature* feature) const {
    if (!feature)
        return MultiLayerSymbol();

    // The core leaves the symbol with the graphic, and the feature's own may be in a layer.
    const auto graphic = Core_renderer::Graphic_2D::create();
    graphic->set_attributes(to_runtime_attributes(feature->attributes()));
    const auto built = core()->get_symbol(graphic);
    // Without a symbol from the core, an empty one keeps the result a MultiLayerSymbol.
    return built ? Symbol::create(built) : MultiLayerSymbol();
}

bool DictionaryRenderer::labelsVisible() const {
    // Gives a reference, with no null to fall back on, so the core must be of this kind.
    return read<Dictionary_renderer>().labels_visible();
}

double DictionaryRenderer::labelMinScale() const {
    return read<Dictionary_renderer>().min_label_scale();
}

double DictionaryRenderer::labelMaxScale() const {
    return read<Dictionary_renderer>().max_label_scale();
}

void DictionaryRenderer::setLabelsVisible(const bool& visible) {
    // Nothing is compared with the former value: setting the same one emits `changed` too.
    write<Dictionary_renderer>().set_labels_visible(visible);
    emit changed();
}

void DictionaryRenderer::setLabelMinScale(const double& scale) {
    write<Dictionary_renderer>().set_min_label_scale(scale);
    emit changed();
}

void DictionaryRenderer::setLabelMaxScale(const double& scale) {
    write<Dictionary_renderer>().set_max_label_scale(scale);
    emit changed();
}

double DictionaryRenderer::symbolScaleFactor() const {
    return read<Dictionary_renderer>().symbol_scale_factor();
}

} // namespace VorlRuntimeQt
