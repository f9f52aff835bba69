#pragma once

#include "core/map_renderer/renderers/renderer.h"

namespace Vorl_runtimecore::Map_renderer {

class Temporal_renderer;
class Temporal_renderer_engine;

// An application implements this interface to let the symbols of older observations fade or shrink.
class Symbol_interpolator {
public:
    virtual ~Symbol_interpolator() = default;

    // May replace `symbol`. The time stamp is the observation's, the extent the map's.
    virtual void age(const Graphic_base_ptr& graphic, Symbol_ptr& symbol,
                     const Values::Time_extent& extent, std::int64_t time_stamp) = 0;

    // Empty if there is nothing to write.
    virtual std::string to_JSON() const = 0;
};

// A layer of graphics implements this interface, so that a temporal renderer can follow its tracks.
class Track_source {
public:
    virtual ~Track_source() = default;

    // Makes an engine for the renderer, and tells it of every change of the graphics from now on.
    virtual std::shared_ptr<Temporal_renderer_engine>
    attach_temporal_engine_(const std::shared_ptr<Temporal_renderer>& renderer) = 0;

    // Stops telling it.
    virtual void detach_temporal_engine_(const std::shared_ptr<Temporal_renderer_engine>&) = 0;
};

// A temporal renderer draws observations of moving things, by way of other renderers: one for all
// observations, one for the latest of each track, and one for the lines that join them. Any of
// them may be null; its copies share them. It draws no rows, and ignores JSON that it is given.
class Temporal_renderer final : public Renderer,
                                public std::enable_shared_from_this<Temporal_renderer> {
    struct Private_key {};

public:
    // The engine sets this attribute to true on the latest observation of a track.
    static constexpr std::string_view latest_attribute = "latest";

    static std::shared_ptr<Temporal_renderer> create() {
        return std::make_shared<Temporal_renderer>(Private_key{});
    }
    explicit Temporal_renderer(Private_key) : Renderer(Renderer_type::temporal) {}

    // The copy is bound to no layer.
    Renderer_ptr clone() const override;
    std::string to_JSON() const override;

    const Renderer_ptr& observation_renderer() const { return observation_renderer_; }
    const Renderer_ptr& latest_observation_renderer() const { return latest_renderer_; }
    const Renderer_ptr& track_renderer() const { return track_renderer_; }
    void set_observation_renderer(Renderer_ptr value) { observation_renderer_ = std::move(value); }
    void set_latest_observation_renderer(Renderer_ptr value) {
        latest_renderer_ = std::move(value);
    }
    void set_track_renderer(Renderer_ptr value) { track_renderer_ = std::move(value); }

    const std::shared_ptr<Symbol_interpolator>& symbol_ager() const { return symbol_ager_; }
    void set_symbol_ager(std::shared_ptr<Symbol_interpolator> ager) {
        symbol_ager_ = std::move(ager);
    }

    const std::string& track_id_field() const { return track_id_field_; }
    void set_track_id_field(std::string name) { track_id_field_ = std::move(name); }

    // The engine sets these from the layer and the map.
    const std::string& time_stamp_field() const { return time_stamp_field_; }
    const Values::Time_extent& time_extent() const { return time_extent_; }
    void set_time_stamp_field_(std::string name) { time_stamp_field_ = std::move(name); }
    void set_time_extent_(const Values::Time_extent& extent) { time_extent_ = extent; }

    // Null until the renderer has been bound to a Track_source.
    const std::shared_ptr<Temporal_renderer_engine>& engine() const { return engine_; }

    // Removes the mark of the latest observation on using it, so it changes the graphic.
    Symbol_ptr get_symbol(const Graphic_base_ptr& graphic) const override;
    const Symbol_ptr& get_symbol(const Geodatabase::Cursor&, const Field_names&) const override {
        return no_symbol_();
    }

    bool uses_attribute(std::string_view) const override { return false; }
    void get_symbols_(std::vector<Symbol_ptr>&) const override {}

    void on_bind_to_layer(const std::shared_ptr<Layer>& layer) override;
    void on_unbind_from_layer(const std::shared_ptr<Layer>& layer) override;

private:
    void read_JSON_(Common::JSON_parser&) override {}

    Renderer_ptr observation_renderer_;
    Renderer_ptr latest_renderer_;
    Renderer_ptr track_renderer_;
    std::shared_ptr<Symbol_interpolator> symbol_ager_;
    std::string track_id_field_;
    Values::Time_extent time_extent_;
    std::string time_stamp_field_;
    std::shared_ptr<Temporal_renderer_engine> engine_;
};

} // namespace Vorl_runtimecore::Map_renderer
