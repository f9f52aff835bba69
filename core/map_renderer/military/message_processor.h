#pragma once

#include "core/map_renderer/graphics/graphics_layer.h"
#include "core/map_renderer/layers/group_layer.h"
#include "core/values/property_set.h"

namespace Vorl_runtimecore::Map_renderer {

// A message processor turns messages into the graphics of a group layer, one for each message id.
// Any threads may use it; it serves one at a time, callbacks included.
class Message_processor {
public:
    using Graphics_layer_ptr = std::shared_ptr<Graphics_layer>;

    // Properties of every message, in any letter case.
    static constexpr char msg_id[] = "_ID";
    static constexpr char msg_action[] = "_Action";
    static constexpr char msg_sr_WKID[] = "_WKID";
    static constexpr char msg_sr_WKT[] = "_WKT";

    enum class Processor_type : std::int32_t { mil2525c = 0, app6b = 1 };

    // With this callback, the application makes the graphics layers.
    class Add_graphics_layer_request_callback {
    public:
        virtual ~Add_graphics_layer_request_callback() = default;

        // On return, the group must have a graphics layer of that name at the index.
        virtual void add_graphics_layer(const std::string& name, int index,
                                        const std::string& renderer_json) = 0;
    };

    // With this callback, the application adds, removes and selects the graphics.
    class Update_graphic_request_callback {
    public:
        enum class Request : std::int32_t { update = 1, remove = 2, select = 3, un_select = 4 };

        virtual ~Update_graphic_request_callback() = default;

        // An update has been made already, and comes with the graphic's id and 0. The others come
        // with -1 and the id.
        virtual void update_graphic_request(Request request, const Graphics_layer_ptr& layer,
                                            int first_id, int second_id) = 0;
        virtual int add_graphic_request(const Graphics_layer_ptr& layer,
                                        const Graphic_ptr& graphic) = 0;
    };

    using Add_layer_callback_ptr = std::shared_ptr<Add_graphics_layer_request_callback>;
    using Update_callback_ptr = std::shared_ptr<Update_graphic_request_callback>;

    // As Military_message_processor has it; null for an unknown type.
    static std::shared_ptr<Message_processor> create(Processor_type type,
                                                     Add_layer_callback_ptr add_layer_callback,
                                                     Update_callback_ptr update_callback,
                                                     std::shared_ptr<Group_layer> group_layer,
                                                     const std::string& path, double scale_factor);

    virtual ~Message_processor() = default;

    // Whether the message has been applied.
    virtual bool process_message(const Values::Property_set& message) = 0;

    // In byte order.
    virtual std::vector<std::string> get_message_types() const = 0;

    // The message that would make the graphic as it is; false for an unknown id.
    bool create_message_from(const std::string& message_id, Values::Property_set& message);
    virtual bool create_message_from(int graphic_id, Values::Property_set& message) = 0;

    // For an unknown id, they give false with an empty text or -1.
    bool get_message_id(int graphic_id, std::string& message_id) const;
    bool get_graphic_id(const std::string& message_id, int& graphic_id) const;

    // A clone, or null.
    Graphic_ptr get_graphic(const std::string& message_id) const;
    const std::shared_ptr<Group_layer>& get_layer() const { return group_layer_; }

    // Of the messages that name none.
    virtual Spatial_reference_ptr get_default_spatial_reference();
    void set_default_spatial_reference(Spatial_reference_ptr reference);

protected:
    Message_processor(Add_layer_callback_ptr add_layer_callback,
                      Update_callback_ptr update_callback, std::shared_ptr<Group_layer> group_layer)
        : group_layer_(std::move(group_layer)), add_layer_callback_(std::move(add_layer_callback)),
          update_callback_(std::move(update_callback)) {}

    // All that follows needs `mutex_` to be held.

    void add_to_id_map_(const std::string& message_id, int graphic_id);
    void remove_from_id_map_(const std::string& message_id);

    // The topmost one, or null.
    Graphics_layer_ptr find_layer_containing_(int graphic_id) const;

    // On top for an index beyond the last child. Throws Internal_error_exception if the callback
    // makes none.
    Graphics_layer_ptr create_graphics_layer_(const std::string& name, int index,
                                              const std::string& renderer_json);

    // The message's own, or the default, or WGS 84. Null, with the reason on standard error, if
    // its own cannot be made.
    Spatial_reference_ptr get_spatial_reference_for_(const Values::Property_set& message) const;

    mutable std::recursive_mutex mutex_; // callbacks may call back
    const std::shared_ptr<Group_layer> group_layer_;
    const Add_layer_callback_ptr add_layer_callback_;
    const Update_callback_ptr update_callback_;
    Spatial_reference_ptr default_spatial_reference_;

private:
    std::unordered_map<std::string, int> graphic_ids_;
    std::unordered_map<int, std::string> message_ids_;
};

} // namespace Vorl_runtimecore::Map_renderer
