/*
 * Chooses a graphic's symbol by asking the renderer for latest observations or the one for
 * observations in general, and lets the ager alter the result of the second. Binding to a layer
 * that is a Track_source yields the engine, which is handed back to that layer on unbinding.
 */
#include "core/map_renderer/renderers/temporal_renderer.h"

#include "core/map_renderer/layers/layer.h"
#include "core/map_renderer/symbols/rest_json.h"

namespace Vorl_runtimecore::Map_renderer {

Renderer_ptr Temporal_renderer::clone() const {
    auto copy = std::make_shared<Temporal_renderer>(*this);
    // The copy constructor has copied the pointer to the original's engine. Unbinding the copy
    // would otherwise detach that engine.
    copy->engine_.reset();
    return copy;
}

std::string Temporal_renderer::to_JSON() const {
    Common::JSON_string_writer json;
    json.start_object();
    Rest_json::write_nested(json, "observationAger", symbol_ager_);
    Rest_json::write_nested(json, "latestObservationRenderer", latest_renderer_);
    Rest_json::write_nested(json, "trackLinesRenderer", track_renderer_);
    Rest_json::write_nested(json, "renderer", observation_renderer_);
    return Rest_json::end_object(json);
}

Symbol_ptr Temporal_renderer::get_symbol(const Graphic_base_ptr& graphic) const {
    if (!graphic)
        return nullptr;
    // This comes before the test for the mark, so without an observation renderer the mark stays
    // on the graphic.
    if (!observation_renderer_)
        return graphic->symbol();
    if (latest_renderer_ && graphic->get_attribute(latest_attribute).value_as_bool()) {
        Symbol_ptr symbol = latest_renderer_->get_symbol(graphic);
        // Removed after the choice, so that the latest renderer still sees the attribute.
        graphic->remove_attribute(latest_attribute);
        return symbol;
    }

    Symbol_ptr symbol = observation_renderer_->get_symbol(graphic);
    // A text such as "N/A" is no number and leaves the symbol unaged, as does a negative time.
    if (symbol_ager_ && !time_stamp_field_.empty() && graphic->get_number(time_stamp_field_)) {
        const auto time = graphic->get_attribute(time_stamp_field_).value_as_number<std::int64_t>();
        if (time >= 0)
            symbol_ager_->age(graphic, symbol, time_extent_, time);
    }
    return symbol;
}

void Temporal_renderer::on_bind_to_layer(const std::shared_ptr<Layer>& layer) {
    if (auto* source = dynamic_cast<Track_source*>(layer.get()))
        engine_ = source->attach_temporal_engine_(shared_from_this());
}

void Temporal_renderer::on_unbind_from_layer(const std::shared_ptr<Layer>& layer) {
    if (auto* source = dynamic_cast<Track_source*>(layer.get()); source && engine_)
        source->detach_temporal_engine_(engine_);
}

} // namespace Vorl_runtimecore::Map_renderer
