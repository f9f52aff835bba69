/*
 * Keeps the link between message ids and graphic ids, and finds or makes the layers and spatial
 * references that messages need; applying a message is left to the derived class. Two maps, each
 * the inverse of the other, hold the link in both directions. The public lookups take the
 * recursive mutex, so they can call one another, and protected helpers can call them, while it is
 * already held.
 */
#include "core/map_renderer/military/message_processor.h"

#include "core/common/exception.h"
#include "core/common/report.h"
#include "core/map_renderer/military/military_message_processor.h"
#include "core/map_renderer/view/support.h"

namespace Vorl_runtimecore::Map_renderer {

// Both known types share one class, which is told the type. A number cast to any other value gives
// null.
std::shared_ptr<Message_processor>
Message_processor::create(Processor_type type, Add_layer_callback_ptr add_layer_callback,
                          Update_callback_ptr update_callback,
                          std::shared_ptr<Group_layer> group_layer, const std::string& path,
                          double scale_factor) {
    if (type != Processor_type::mil2525c && type != Processor_type::app6b)
        return nullptr;
    return Military_message_processor::create(std::move(add_layer_callback),
                                              std::move(update_callback), std::move(group_layer),
                                              path, type, scale_factor);
}

bool Message_processor::create_message_from(const std::string& message_id,
                                            Values::Property_set& message) {
    const std::lock_guard lock(mutex_);
    int graphic_id;
    // The lock is held over both steps, so the id cannot be given to another graphic between the
    // lookup and its use.
    return get_graphic_id(message_id, graphic_id) && create_message_from(graphic_id, message);
}

bool Message_processor::get_message_id(int graphic_id, std::string& message_id) const {
    const std::lock_guard lock(mutex_);
    const auto known = message_ids_.find(graphic_id);
    message_id = known == message_ids_.end() ? std::string() : known->second;
    return known != message_ids_.end();
}

bool Message_processor::get_graphic_id(const std::string& message_id, int& graphic_id) const {
    const std::lock_guard lock(mutex_);
    const auto known = graphic_ids_.find(message_id);
    graphic_id = known == graphic_ids_.end() ? -1 : known->second;
    return known != graphic_ids_.end();
}

Graphic_ptr Message_processor::get_graphic(const std::string& message_id) const {
    const std::lock_guard lock(mutex_);
    int graphic_id;
    // The result is also null for a known id whose graphic is no longer in any layer.
    const Graphics_layer_ptr layer =
        get_graphic_id(message_id, graphic_id) ? find_layer_containing_(graphic_id) : nullptr;
    return layer ? layer->graphic(graphic_id) : nullptr;
}

Spatial_reference_ptr Message_processor::get_default_spatial_reference() {
    const std::lock_guard lock(mutex_);
    // The caller gets its own pointer, which a later change of the default does not touch.
    return default_spatial_reference_;
}

void Message_processor::set_default_spatial_reference(Spatial_reference_ptr reference) {
    const std::lock_guard lock(mutex_);
    default_spatial_reference_ = std::move(reference);
}

// Both old links must go first, or the maps would stop being inverses. With m1 linked to 5 and m2
// to 6, adding m1 with 6 drops m1 and 5, then m2 and 6, and leaves just m1 with 6.
void Message_processor::add_to_id_map_(const std::string& message_id, int graphic_id) {
    remove_from_id_map_(message_id);
    if (std::string former; get_message_id(graphic_id, former))
        remove_from_id_map_(former);
    graphic_ids_[message_id] = graphic_id;
    message_ids_[graphic_id] = message_id;
}

// The two entries go together. An unknown id is no error, which lets add_to_id_map_ call this
// without asking first.
void Message_processor::remove_from_id_map_(const std::string& message_id) {
    if (int graphic_id; get_graphic_id(message_id, graphic_id)) {
        graphic_ids_.erase(message_id);
        message_ids_.erase(graphic_id);
    }
}

Message_processor::Graphics_layer_ptr
Message_processor::find_layer_containing_(int graphic_id) const {
    const std::vector<Layer_ptr> children = group_layer_->layers();
    // The last child is the topmost, so the search runs backwards. It looks at direct children
    // only, not into nested groups.
    for (auto child = children.rbegin(); child != children.rend(); ++child)
        if (auto layer = std::dynamic_pointer_cast<Graphics_layer>(*child);
            layer && layer->has_graphic(graphic_id))
            return layer;
    return nullptr;
}

Message_processor::Graphics_layer_ptr
Message_processor::create_graphics_layer_(const std::string& name, int index,
                                          const std::string& renderer_json) {
    if (add_layer_callback_) {
        add_layer_callback_->add_graphics_layer(name, index, renderer_json);
        // The layer is looked up by name alone, and its index is not checked. A layer of another
        // kind under that name counts as not made.
        auto made =
            std::dynamic_pointer_cast<Graphics_layer>(group_layer_->get_layer_by_name(name));
        if (!made)
            throw Common::Internal_error_exception("Graphics layer not created by client.",
                                                   Common::Library::map_renderer);
        return made;
    }
    const Graphics_layer_ptr layer = Graphics_layer::create(nullptr);
    layer->initialize(nullptr, nullptr, nullptr);
    layer->set_name(name);
    // With three children, index 1 puts the layer before the second child, while 3 or more puts it
    // on top.
    if (index < std::ssize(group_layer_->layers()))
        group_layer_->insert_layer(layer, index);
    else
        group_layer_->add_layer(layer);
    return layer;
}

// The order is WKID, WKT, the default, then 4326. A message that gives both a positive WKID and a
// WKT has its WKT ignored.
Spatial_reference_ptr
Message_processor::get_spatial_reference_for_(const Values::Property_set& message) const {
    // A pointer, because it moves on to the WKT below and the handlers then report the property
    // that was being read.
    const Values::Variant* value = &message.property(msg_sr_WKID);
    try {
        // Zero or less counts as no WKID and leads on to the WKT.
        if (const int wkid = value->value_as_number<int>(); wkid > 0)
            return Spatial_reference_factory::create(wkid);
        value = &message.property(msg_sr_WKT);
        if (const std::string text = value->value_as_string(); !text.empty())
            return Spatial_reference_factory::create(text.c_str());
    } catch (const Common::Exception& error) {
        Common::report("Geometry  Exception constructing spatial reference from %s: Error code=%d; "
                       "Reason=%s",
                       value->value_as_string().c_str(), error.code(), error.message().c_str());
        // The default is no substitute here: coordinates meant for another reference would land in
        // the wrong place.
        return nullptr;
    } catch (const std::exception&) {
        Common::report("Geometry  Exception constructing spatial reference from %s.",
                       value->value_as_string().c_str());
        return nullptr;
    }
    return default_spatial_reference_ ? default_spatial_reference_
                                      : Spatial_reference_factory::create(4326);
}

} // namespace Vorl_runtimecore::Map_renderer
