#pragma once

#include "core/map_renderer/canvas/pick_helper.h"
#include "core/map_renderer/graphics/hit_testable_layer.h"
#include "core/map_renderer/graphics/labelable.h"
#include "core/map_renderer/renderers/graphic_2d.h"
#include "core/map_renderer/renderers/temporal_renderer.h"
#include "core/map_renderer/symbols/symbol_image.h"

#include <set>
#include <unordered_map>
#include <unordered_set>

namespace Vorl_runtimecore::Map_renderer {

// These flags say which kinds of geometry a layer is meant to hold.
enum class Geometry_type : std::int32_t {
    point = 0x1000000,
    area = 0x2000000,
    line = 0x4000000,
    any = point | area | line,
};

using Graphic_ptr = std::shared_ptr<Graphic>;
using Graphic_2D_ptr = std::shared_ptr<Graphic_2D>;

// A graphics container is the content of a layer of graphics, however that draws them: it keeps
// them under their ids, and tells the layer and its listeners of every change.
//
// Any threads may use it. An operation on an id that it does not hold throws
// Invalid_argument_exception. Geometries and symbols are shared, and must not be changed in place.
class Graphics_container : public Labelable,
                           public Hit_testable_layer,
                           public Symbol_resource_bind,
                           public Track_source {
public:
    using Ids = std::vector<int>;
    using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;

    // A listener is called with the container's lock held, so it must not call the container.
    class Content_changed_callback {
    public:
        virtual ~Content_changed_callback() = default;
        virtual void on_graphics_added(const Ids& ids) = 0;
        virtual void on_graphics_updated(const Ids& ids) = 0;
        virtual void on_graphics_removed(const Ids& ids) = 0;
    };

    // With `unaffected`, the caller knows that new attributes do not change the symbol.
    enum class Symbology_hint : std::int32_t { unknown = 0, affected = 1, unaffected = 2 };

    // The last two may be null. Throws Invalid_call_exception the second time.
    void initialize(Spatial_reference_ptr spatial_reference,
                    const std::vector<Spatial_reference_ptr>* supported,
                    const Geometry::Envelope_2D* full_extent);

    // The renderer chooses the symbols of the graphics that have none; may be null.
    Renderer_ptr renderer() const { return read_(renderer_); }
    bool has_renderer() const { return renderer() != nullptr; }
    void set_renderer(Renderer_ptr renderer);

    void add_content_changed_callback(std::shared_ptr<Content_changed_callback> listener);
    void remove_content_changed_callback(const std::shared_ptr<Content_changed_callback>& listener);

    // The content. Ids are unique in the process, and never given twice.

    // Takes the graphic itself, which must be in no other container; one that is in this one is
    // cloned. Returns its id, or -1 for null.
    virtual int add_graphic(const Graphic_ptr& graphic);

    // The same for all but null ones, with one unbroken run of ids. Both ends of it are 0 for an
    // empty list, and -1 if all are null.
    void add_graphics(const std::vector<Graphic_ptr>& graphics, int& first_id, int& last_id);

    // The id that the next graphic will get.
    static int highest_graphic_id_in_use() { return ms_graphic_id; }

    std::size_t graphics_count() const { return count_; }
    bool has_graphic(int id) const;

    // In drawing order. The graphics are clones.
    Ids get_graphics_ids() const;
    std::vector<Graphic_ptr> get_graphics() const;
    Graphic_ptr graphic(int id) const;

    // The very graphic that it holds, or null. Only the thread that changes it may read it.
    Graphic_ptr find_graphic_(int id) const;

    // The revision grows whenever the list of ids changes; 0 at first.
    std::uint64_t order_revision() const { return order_revision_; }

    // The new graphic takes the id of the old. Both throw for a null graphic.
    void replace_graphic(int id, const Graphic_ptr& graphic) { replace_graphics({{id, graphic}}); }
    virtual void replace_graphics(const std::map<int, Graphic_ptr>& graphics);

    // The graphics before an unknown id stay removed, and the listeners are told of them.
    virtual void remove_graphic(int id) { remove_graphics({id}); }
    void remove_graphics(const Ids& ids);
    void remove_all_graphics();

    // Visibility and order.

    // All that an application sets of how the graphic shows, at once.
    void set_graphic_display(int id, const Graphic::Display& display);

    // Whether the layer draws it, as far as the graphic is concerned. False for an unknown id.
    bool is_graphic_drawn(int id) const;

    virtual bool is_graphic_visible(int id) const;
    virtual void set_graphic_visibility(int id, bool visible);
    int graphic_draw_index(int id) const;
    void set_graphic_draw_index(int id, int index);
    std::optional<int> highest_draw_index_in_use() const;
    std::optional<int> lowest_draw_index_in_use() const;

    // The selection. It glows, unless there is a symbol for it.

    Symbol_ptr selection_symbol() const { return read_(selection_symbol_); }
    void set_selection_symbol(Symbol_ptr symbol);
    bool selectable() const { return selectable_; }
    virtual void set_selectable(bool selectable) { selectable_ = selectable; }
    bool is_graphic_selected(int id) const;
    Ids get_selected_graphic_ids() const;
    void select_graphic(int id, bool select);
    void un_select_all_graphics() { select_graphics(Ids{}, false); }

    // Without `append` they replace the selection. The second takes the low 32 bits of each.
    void select_graphics(const Ids& ids, bool append);
    void select_graphics(const std::vector<std::int64_t>& ids, bool append);

    // Geometries.

    Geometry::Geometry_type geometry_type(int id) const;
    Geometry_ptr get_geometry(int id) const;
    void set_geometry(int id, Geometry_ptr geometry);

    // Brings the middle of the geometry to that place, in copy 0 of a world that wraps. A graphic
    // without a geometry gets a point; a place that is not finite takes the geometry away.
    void move_graphic(int id, double x, double y);

    // The application's word on what the layer holds; the layer does not use it.
    Geometry_type geometry_type() const { return geometry_type_; }
    void set_geometry_type(Geometry_type type) { geometry_type_ = type; }

    // Symbols.

    virtual Symbol_type symbol_type(int id) const;

    // The graphic's own, or else the renderer's; may be null.
    virtual Symbol_ptr query_symbol(int id);
    void set_symbol(int id, Symbol_ptr symbol);

    // Attributes. One that is missing reads as an empty value.

    Values::Variant get_attribute(int id, std::string_view name) const;
    Values::Attribute_map get_attributes(int id) const;
    bool has_attribute(int id, std::string_view name) const;
    void set_attribute(int id, std::string name, Values::Variant value, Symbology_hint hint);

    // Without `replace`, the other attributes stay.
    void set_attributes(int id, Values::Attribute_map attributes, Symbology_hint hint,
                        bool replace);
    void remove_attribute(int id, const std::string& name) { remove_attributes(id, {name}); }
    void remove_attributes(int id, const std::set<std::string>& names);

    // The name and the text of the graphic's pop-up template.
    std::pair<std::string, std::string> info_template(int id) const;
    std::string info_template_name(int id) const { return info_template(id).first; }
    std::string info_template_string(int id) const { return info_template(id).second; }
    void set_info_template(int id, std::string name, std::string text);

    // Time: the attributes that hold a graphic's, and the milliseconds that are added to them. A
    // layer that is time aware shows only what meets the map's time extent.

    std::string start_time_field() const { return read_(start_time_field_); }
    std::string end_time_field() const { return read_(end_time_field_); }
    std::int64_t time_offset() const { return read_(time_offset_); }
    void set_start_time_field(std::string name);
    void set_end_time_field(std::string name);
    void set_time_offset(std::int64_t offset);
    bool graphic_intersects_time_extent(int id, const Values::Time_extent& extent) const;

    std::shared_ptr<Temporal_renderer_engine>
    attach_temporal_engine_(const std::shared_ptr<Temporal_renderer>& renderer) final;
    void detach_temporal_engine_(const std::shared_ptr<Temporal_renderer_engine>& engine) final;

    // The map's, as it was at its last pulse.
    Spatial_reference_ptr map_reference() const {
        const std::lock_guard lock(map_reference_mutex_);
        return map_reference_;
    }

protected:
    // With this mutex, a thread that locks again at once comes after one that was waiting.
    class Fair_mutex {
    public:
        void lock() {
            const std::lock_guard next_in_line(turnstile_);
            mutex_.lock();
        }
        void unlock() { mutex_.unlock(); }

    private:
        std::mutex turnstile_;
        std::mutex mutex_;
    };

    // Of the world, while it repeats in the map; else 0.
    double get_wrap_width_() const { return wrap_width_; }

    // Where the two kinds of layer differ.
    struct Rules {
        bool has_strict_selection; // only while selectable, and only of known ids
        bool keeps_selection_on_replacing;
        bool tracks_need_time_awareness;
        bool tracks_follow_drawing; // hidden observations count, and the draw index breaks ties
    };

    // What has become of a graphic.
    enum class Change { entered, look, display, selection };

    // How a graphic is drawn: with that symbol, if any, turned by that much on top of its own
    // angle.
    struct Look {
        Symbol_ptr symbol;
        float rotation = 0;
    };

    using Draw_order = std::pair<int, int>; // the draw index and the id

    static Draw_order draw_order_of_(const Graphic& graphic) {
        return {graphic.draw_index(), graphic.id()};
    }

    explicit Graphics_container(Rules rules) : rules_(rules) {}

    // For every pulse. It takes the lock only if there is something to do.
    void follow_view_(const Display_properties& display);

    void on_visibility_changed_() override;
    void on_opacity_changed_() final;
    void on_max_scale_changed_() final;
    void on_min_scale_changed_() final;

    // All that follows needs `mutex_` to be held.

    // The lines of tracks pass through these too, with negative ids. `successor` is null unless the
    // graphic is being replaced; it enters next.
    virtual void on_graphic_changed_(const Graphic_2D_ptr& graphic, Change change) = 0;
    virtual void on_graphic_leaving_(Graphic_2D& graphic, const Graphic_2D_ptr& successor) = 0;

    // The renderer, the selection symbol or the time has changed.
    virtual void on_all_looks_changed_() = 0;
    virtual void on_time_filtered_() = 0;

    // For a graphic whose geometry is finite and not empty.
    virtual void move_graphic_(const Graphic_2D_ptr& graphic, Geometry::Point_2D target);

    virtual Look look_of_(const Graphic_2D_ptr& graphic) const = 0;

    // The first throws for an unknown id, the second gives null.
    const Graphic_2D_ptr& get_graphic_by_id_(int id) const;
    Graphic_2D_ptr try_get_graphic_by_id_(int id) const;

    // The lines of tracks first, then the graphics in drawing order.
    void for_each_drawn_(const std::function<void(const Graphic_2D_ptr&)>& visit) const;

    // The graphic's own, or else the renderer's.
    Symbol_ptr symbol_for_(const Graphic_2D_ptr& graphic) const;

    // Tests the graphics in their order until the request has its results. Others may use the
    // container meanwhile.
    std::vector<std::int64_t> pick_(std::unique_lock<Fair_mutex>& lock,
                                    const std::vector<Graphic_2D_ptr>& candidates,
                                    const Hit_test_request_details& request,
                                    const Display_properties_ptr& display,
                                    const std::function<Pick_helper(double)>& make_helper) const;

    void clear_selection_();
    void graphic_updated_(int id);

    template <class Value>
    Value read_(const Value& member) const {
        const std::lock_guard lock(mutex_);
        return member;
    }

    mutable Fair_mutex mutex_;
    std::map<Draw_order, Graphic_2D_ptr> graphics_;
    Renderer_ptr renderer_;
    Symbol_ptr selection_symbol_;
    std::atomic<std::size_t> selected_count_ = 0;
    std::atomic<bool> selectable_ = true;

    // Those, and texts, that are not aligned to the screen. A subclass that turns them itself
    // clears it in its constructor.
    bool markers_count_from_north_ = true;

private:
    using Position = std::map<Draw_order, Graphic_2D_ptr>::iterator;
    using Notification = void (Content_changed_callback::*)(const Ids&);

    int register_label_data_source_(const Label_engine_ptr& engine) final;
    void un_register_label_data_source_() final;

    Position& position_of_(int id);
    void insert_(Graphic_2D_ptr graphic, int id);
    Graphic_2D_ptr erase_(int id, const Graphic_2D_ptr& successor);
    Graphic_2D_ptr storable_(const Graphic_ptr& graphic) const;
    void notify_(Notification notification, const Ids& ids);
    void check_selectable_() const;
    void change_display_(const Graphic_2D_ptr& graphic, const Graphic::Display& display);
    template <class Value>
    void change_display_(const Graphic_2D_ptr& graphic, Value Graphic::Display::*part,
                         Value value) {
        Graphic::Display changed = graphic->display();
        changed.*part = value;
        change_display_(graphic, changed);
    }
    void place_graphic_(const Graphic_2D_ptr& graphic, Geometry::Point_2D target);
    void renew_dictionary_symbol_(const Graphic_2D_ptr& graphic);
    void settle_dictionary_symbol_(const Graphic_2D_ptr& graphic);
    void drop_dictionary_symbol_(Graphic_2D& graphic);
    void on_attributes_changed_(const Graphic_2D_ptr& graphic, bool changes_look,
                                Symbology_hint hint);
    void filter_by_time_(Graphic_2D& graphic);
    void filter_for_time_extent_();
    void observe_(const Graphic_2D_ptr& graphic);
    void update_tracks_();

    static inline std::atomic<int> ms_graphic_id = 1;

    const Rules rules_;
    std::unordered_map<int, Position> positions_;
    std::atomic<std::size_t> count_ = 0;
    std::atomic<std::uint64_t> order_revision_ = 0;
    std::set<int> selection_;
    std::unordered_set<int> dictionary_symbols_; // the graphics that have theirs from the renderer
    std::set<std::shared_ptr<Content_changed_callback>> listeners_;
    std::shared_ptr<Content_changed_callback> label_listener_; // guarded by Labelable
    std::atomic<Geometry_type> geometry_type_ = Geometry_type::any;
    std::atomic<double> wrap_width_ = 0; // of the world, while it wraps
    mutable std::mutex map_reference_mutex_;
    Spatial_reference_ptr map_reference_;

    std::string start_time_field_;
    std::string end_time_field_;
    std::int64_t time_offset_ = 0;
    Values::Time_extent time_extent_; // of the map; written by the pulse alone
    bool follows_time_ = false;       // whether it was time aware at the last pulse
    std::atomic<bool> filter_is_stale_ = false;
    std::atomic<bool> tracks_are_stale_ = false;
    std::shared_ptr<Temporal_renderer_engine> engine_;
};

} // namespace Vorl_runtimecore::Map_renderer
