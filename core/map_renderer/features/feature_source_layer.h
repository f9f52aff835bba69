#pragma once

#include "core/map_renderer/canvas/canvas_layer.h"
#include "core/map_renderer/feature_cache/feature_source.h"
#include "core/map_renderer/features/field_vocabulary.h"
#include "core/map_renderer/graphics/hit_testable_layer.h"
#include "core/map_renderer/graphics/labelable.h"
#include "core/map_renderer/graphics/time_info.h"
#include "core/map_renderer/symbols/symbol_image.h"

#include <array>
#include <deque>
#include <stop_token>

namespace Vorl_runtimecore::Map_renderer {

// This layer shows the rows of one feature source with the symbols that its renderer chooses, in
// the order of their ids, and follows the source's changes. It does not project them. A source
// whose description has no renderer shows with plain symbols until the layer is given one.
//
// Any thread may use it. No lock of the layer is held during a query, so neither a long pass nor
// an open transaction keeps the application's thread waiting for the layer.
class Feature_source_layer final : public Canvas_layer,
                                   public Labelable,
                                   public Hit_testable_layer,
                                   public Symbol_resource_bind,
                                   public Feature_cache::Data_source::Data_changed_callback {
    struct Private_key {};

public:
    using Source_ptr = std::shared_ptr<Feature_cache::Feature_source>;
    using JSON_ptr = std::shared_ptr<Common::JSON_object>;
    using Ids = std::vector<std::int64_t>;

    // A host whose source mirrors a service is told through this which rows are wanted: once the
    // view has come to rest outside the area that was last asked for, or has zoomed in.
    class Request_data_callback {
    public:
        virtual ~Request_data_callback() = default;

        // On task threads, perhaps several at once. `present` are the rows that the source has in
        // that area already.
        virtual void request(const std::deque<std::int64_t>& present,
                             const Geometry::Envelope_2D& extent, double scale) = 0;

        // Set these before the layer gets the callback. The area is the view, enlarged by the
        // factor about its centre. Within it, only a scale below the ratio times the last one is
        // asked for.
        double expansion_factor = 1;
        double zoom_ratio = 1;

    private:
        friend Feature_source_layer;

        Geometry::Envelope_2D last_requested_extent_;
        double last_seen_scale_ = Geometry::quiet_nan;
        double last_requested_scale_ = Geometry::quiet_nan;
    };

    // A host is told through this that selected rows have been deleted or edited, whoever did that.
    // On the thread of the change, and without a lock.
    class Selection_callback {
    public:
        virtual ~Selection_callback() = default;
        virtual void on_selected_rows_gone() = 0;
        virtual void on_selected_rows_edited() = 0;
    };

    // `callback` may be null.
    static std::shared_ptr<Feature_source_layer>
    create(std::shared_ptr<Spatial_reference_status_callback> callback);
    Feature_source_layer(Private_key, std::shared_ptr<Spatial_reference_status_callback> callback);

    // Takes renderer, label classes, name, opacity, extent, time fields, scale range and visibility
    // from the source's stored description, or from the two given ones, which may be null; the
    // "drawingInfo" of the second wins. Throws Invalid_call_exception the second time, and leaves
    // the layer uninitialized if a description is refused.
    void initialize(const Source_ptr& source);
    void initialize(const Source_ptr& source, const JSON_ptr& layer_json,
                    const JSON_ptr& drawing_json);

    // Null before `initialize`.
    Source_ptr feature_source() const { return content_().source; }

    // May be null; nobody changes it afterwards. Throws Not_found_exception, and keeps the former
    // one, if it reads a field that the table lacks.
    Renderer_ptr renderer() const { return content_().renderer; }
    void set_renderer(Renderer_ptr renderer);
    // Takes a renderer that came with the data. Whoever made that may name pictures on the web, but
    // not files on this device: its symbols lose such addresses.
    void set_described_renderer(const Renderer_ptr& renderer);

    // The SQL condition for the rows that are drawn and hit; empty for all. While the database
    // refuses it there are none, and the reason goes to standard error. What a subquery in it
    // finds, and what it says of today, is followed within a second or two.
    std::string display_where() const { return content_().where; }
    void set_display_where(std::string clause);

    // The same together with the condition for that time.
    std::string get_display_where_(const Values::Time_extent& time) const;

    // Appends the fields that the drawing depends on, drops repeats and unknown names, and returns
    // how many there are. Changes nothing without a renderer.
    std::size_t query_display_fields(std::vector<std::string>& names) const;

    // Only rows that exist and have a shape can be selected or hidden. They cease to be when they
    // are deleted, or when the source is reloaded. Throws what the source's queries do.
    void select_row(std::int64_t id, bool select);
    // These two give whether the selection has changed.
    bool select_rows(const Ids& ids, bool add);
    bool unselect_rows(const Ids& ids);
    void unselect_all_rows();
    bool is_row_selected(std::int64_t id) const;
    bool has_selection() const override;

    // Ascending.
    Ids selected_rows() const;

    void set_selection_callback(std::shared_ptr<Selection_callback> callback);

    void set_row_hidden(std::int64_t id, bool hidden) { set_rows_hidden({id}, hidden); }
    void set_rows_hidden(const Ids& ids, bool hidden);
    void unhide_all_rows();
    bool is_row_hidden(std::int64_t id) const;

    void set_request_data_callback(std::shared_ptr<Request_data_callback> callback);

    // Gives up the drawing that is reading the source, and has the map draw anew with its next
    // pulse.
    void restart_drawing();

    // Has the map read all rows again, for what it draws and for labels. The layer does that by
    // itself when its file can be read again, or when another program has changed it. If other
    // tables decide what it shows, it also does after edits of any table.
    void read_anew();

    Geometry::Envelope_2D get_fringe() const override;
    bool is_drawable_() const override;
    bool awaits_data_() const override { return awaits_file_; }
    void request_data_(const Display_properties_ptr& display) override;

    using Canvas_layer::load_items_for_display_;
    void load_items_for_display_(Item::Queue& queue, const Pass_ptr& pass,
                                 const std::vector<Geometry::Envelope_2D>& envelopes) override;

    void bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                        const std::shared_ptr<HAL::Image_ARGB_32>& image) override;
    void on_rows_changed_(const Changes& changes, const Geometry::Envelope& envelope) override;

private:
    class Feature_source_layer_label_data_source;

    using Row_set = std::unordered_set<std::int64_t>;

    // The content is all that decides which rows show, and how. Each query works on a copy.
    struct Content {
        std::shared_ptr<Feature_cache> cache; // it lives as long as the layer
        Source_ptr source;
        std::shared_ptr<const Geodatabase::Table_definition> definition; // has these fields
        std::shared_ptr<const Field_vocabulary> fields = std::make_shared<Field_vocabulary>();
        Renderer_ptr renderer;
        JSON_ptr symbol_levels;                  // the table's own, for all renderers; may be null
        bool is_plain = false;                   // while there is no renderer
        Geometry::Envelope_2D reach{0, 0, 0, 0}; // of the symbols, in points
        Time_info time_info;
        std::string where;
        bool is_where_on_tables = false;  // whether `where` reads other tables of the file
        bool is_source_on_tables = false; // or the view that is shown, or a label class, does
        Values::Time_extent
            label_time; // the map's at the last pulse, while the layer is time aware

        bool can_draw() const { return source && (renderer || is_plain); }
        std::vector<std::string> get_display_fields_() const;
        std::string get_subfields_() const { return fields->select_list(get_display_fields_()); }
        std::string drawing_order() const;

        // Has the filter search those areas, unless reading every row is cheaper. False if the
        // table has nothing there.
        bool narrow_to(Geodatabase::Query_filter& filter,
                       const std::vector<Geometry::Envelope_2D>& areas) const;
    };

    // Rows that exist and have a shape, and the area that their symbols cover.
    struct Found_rows {
        Ids ids;
        Geometry::Envelope_2D bounds;
    };

    Content content_() const;
    std::stop_token drawing_token_() const;
    std::shared_ptr<Feature_source_layer> shared_self_();

    void read_drawing_info_(const Common::JSON_object& info);
    void read_labeling_info_(const Common::JSON_object& info);
    bool verify_label_fields_(const Labeling::Label_class& label_class) const;
    void read_layer_json_(const Common::JSON_object& json);
    void read_time_info_(const Common::JSON_object& json);
    void read_extent_(const Common::JSON_object& json);
    void listen_to_source_();
    void follow_symbol_sizes_();
    void show_plainly_();

    bool on_bind_to_map_() override;
    void on_unbind_from_map_() override;
    void on_visibility_changed_() override;
    void on_opacity_changed_() override;
    void on_max_scale_changed_() override;
    void on_min_scale_changed_() override;
    int register_label_data_source_(const Label_engine_ptr& engine) override;
    bool has_lasting_symbols_() const override { return true; }
    void let_labels_follow_time_(const Values::Time_extent& time);

    Found_rows get_bounds_(const Ids& ids) const;
    Ids ids_in_(const Row_set& set) const;
    Row_set copy_of_(const Row_set& set) const;

    // These two redraw what has changed, and say whether anything has.
    bool add_rows_(Row_set& set, const Ids& ids);
    bool remove_rows_(Row_set& set, const Ids& ids);
    void redraw_with_glow_(Geometry::Envelope_2D bounds);

    std::string display_where_of_(const Content& content, const Values::Time_extent& time) const;
    void post_rows_(const Content& content, Item::Queue& queue, const Render_properties& pass,
                    const std::vector<Geometry::Envelope_2D>& envelopes);
    std::vector<std::int64_t> hit_test_(const Hit_test_request_details& request,
                                        const Display_properties_ptr& display) override;

    void watch_file_();
    void look_at_file_();
    bool follow_fields_();
    void follow_other_tables_();

    Geometry::Envelope_2D get_current_extent_(const Display_properties& display) const;
    void request_rows_(const Geometry::Envelope_2D& extent, double scale, double world_width);

    mutable std::mutex content_mutex_; // guards the next three
    Content shown_;
    std::stop_source drawing_;                   // ends when that restarts
    std::weak_ptr<Render_properties> last_pass_; // for what shows

    mutable std::mutex selection_mutex_; // guards the next three
    Row_set selected_rows_;
    Row_set hidden_rows_;
    std::shared_ptr<Selection_callback> selection_callback_;

    std::mutex request_mutex_; // guards the next three, and the callback's private members
    std::shared_ptr<Request_data_callback> request_callback_;
    bool request_pending_ = false;
    std::chrono::steady_clock::time_point pending_since_;

    // Another program has locked the file, and something that shows could not be read.
    std::atomic<bool> awaits_file_ = false;
    std::atomic<bool> is_looking_at_file_ = false; // on a task, which alone uses the next one
    std::optional<std::array<std::int64_t, 2>> seen_version_;
    std::chrono::steady_clock::time_point next_look_; // on the pulse

    // Any table of the file has been edited here since the rows were read anew for that.
    const std::shared_ptr<std::atomic<bool>> has_edits_ = std::make_shared<std::atomic<bool>>();
    std::shared_ptr<Shared_database::Listener> edit_listener_; // sets it
    std::chrono::steady_clock::time_point next_answer_;        // on the pulse

    // So that a query which fails in every pass is reported once.
    std::atomic<bool> failure_reported_ = false;
};

// What a layer without a renderer draws that shape with.
const Symbol_ptr& plain_symbol_for(const Geometry::Geometry& shape);

} // namespace Vorl_runtimecore::Map_renderer
