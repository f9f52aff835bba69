#pragma once

#include "core/map_renderer/military/message_processor.h"
#include "core/map_renderer/military/message_types.h"

namespace Vorl_runtimecore::Map_renderer {

class Dictionary_adapter;

// This processor draws military symbols. It keeps a graphics layer for each message type and kind
// of geometry, areas below lines below points. All properties of a message but its action and its
// control points become attributes of its graphic.
//
// It works only while its group is on a map that has a spatial reference, which becomes the default
// for messages unless there is one; until then it throws Internal_error_exception.
class Military_message_processor final : public Message_processor {
    struct Private_key {};

public:
    // Properties and actions, in any letter case.
    static constexpr char msg_type[] = "_Type";
    static constexpr char msg_controlpoints[] = "_control_points";
    static constexpr char msg_attr_sic[] = "SIC";
    static constexpr char msg_action_update[] = "update"; // also makes the graphic of a new id
    static constexpr char msg_action_remove[] = "remove";
    static constexpr char msg_action_select[] = "select";
    static constexpr char msg_action_unselect[] = "un-select";
    static constexpr char msg_action_none[] = "None";

    static constexpr char layer_suffix_point[] = "";
    static constexpr char layer_suffix_line[] = "_Lines";
    static constexpr char layer_suffix_area[] = "_Areas";

    // `path` is the folder of the dictionary and its message types, by default the runtime
    // environment's; the type's rule engine must be registered. The callbacks may be null. Throws
    // for a null group, a scale factor outside 0.1 to 10, and files that are missing or malformed.
    static std::shared_ptr<Military_message_processor>
    create(Add_layer_callback_ptr add_layer_callback, Update_callback_ptr update_callback,
           std::shared_ptr<Group_layer> group_layer, std::string path, Processor_type type,
           double global_scale_factor);

    Military_message_processor(Private_key, Add_layer_callback_ptr add_layer_callback,
                               Update_callback_ptr update_callback,
                               std::shared_ptr<Group_layer> group_layer,
                               std::shared_ptr<Dictionary_adapter> dictionary, Message_types types,
                               double global_scale_factor);

    // False for control points that give no geometry, an unknown id, and an update that would
    // change the graphic's message type or the way its geometry is derived. Throws for an action,
    // a type or a spatial reference that is missing or unknown. Either way nothing has changed.
    bool process_message(const Values::Property_set& message) override;

    std::vector<std::string> get_message_types() const override;

    // The control points are in the spatial reference that the message names, else in the default.
    using Message_processor::create_message_from;
    bool create_message_from(int graphic_id, Values::Property_set& message) override;

    Spatial_reference_ptr get_default_spatial_reference() override;

    // Whether a message with this property may change a graphic's symbol.
    static bool has_an_attribute_update(std::string_view property);

private:
    using Geometry_ptr = std::shared_ptr<Geometry::Geometry>;

    // The map's reference; null while the processor cannot work. The second throws then.
    Spatial_reference_ptr try_initialize_();
    void require_initialized_();

    bool insert_message_(const std::string& id, const std::string& type,
                         const Values::Property_set& message);
    bool update_message_(int graphic_id, const Values::Property_set& message);
    void remove_message_(const std::string& id, int graphic_id);
    void select_message_(int graphic_id, bool select);

    // What the dictionary is told of a message for a graphic that has `former` attributes.
    Values::Attribute_map dictionary_attributes_(const Values::Property_set& message,
                                                 const Values::Attribute_map& former) const;
    Geometry_ptr derive_geometry_(const Values::Property_set& message,
                                  const Values::Attribute_map& former) const;

    // The geometry itself, unless the changes give its control points another size. Null for a size
    // that no shape can have.
    Geometry_ptr resize_geometry_(const Geometry_ptr& geometry, const Values::Attribute_map& former,
                                  const Values::Attribute_map& changes) const;

    // Null if its name is taken by another kind of layer.
    Graphics_layer_ptr get_layer_for_(const Message_type_info& info, Geometry_type kind);
    Graphics_layer_ptr create_layer_(const std::string& name, Geometry_type kind,
                                     const Message_type_info& info);

    const std::shared_ptr<Dictionary_adapter> dictionary_;
    const Message_types message_types_;
    const double global_scale_factor_;
    Spatial_reference_ptr map_reference_; // as of the current call
    int next_draw_index_ = 1;
};

} // namespace Vorl_runtimecore::Map_renderer
