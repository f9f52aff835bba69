/*
 * Requests the pictures that a symbol still lacks and reports whether it now has them. A composite
 * is followed down to its members, and each other symbol goes to bind_symbol_image_, where one
 * that is no Symbol_image arrives as null and counts as complete.
 */
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/composite_symbol.h"
#include "core/map_renderer/symbols/symbol_image.h"

namespace Vorl_runtimecore::Map_renderer {

bool Vector_pipeline::bind_symbol_resources(const std::shared_ptr<Symbol>& symbol,
                                            const std::shared_ptr<Symbol_resource_bind>& binder,
                                            bool is_own) {
    const auto* composite = dynamic_cast<const Composite_symbol*>(symbol.get());
    if (!composite)
        return bind_symbol_image_(std::dynamic_pointer_cast<Symbol_image>(symbol), binder, is_own);
    bool has_all = true;
    // The &= has no short cut, so a member that is still waiting does not keep the later ones from
    // being requested.
    for (const Symbol_ptr& member : composite->get_symbols())
        has_all &= bind_symbol_resources(member, binder, is_own);
    return has_all;
}

bool Vector_pipeline::bind_symbol_image_(const std::shared_ptr<Symbol_image>& image,
                                         const std::shared_ptr<Symbol_resource_bind>& binder,
                                         bool is_own) {
    if (!image || !image->image_download_required())
        return true;
    const auto manager = resource_request_manager();
    if (!manager || (image->is_download_left() && !is_own))
        return false;
    const auto handler = Symbol_image_received_handler::create(image, binder);
    // A resource already at hand is set at once; otherwise the handler stays with the manager's
    // request.
    if (const Resource& resource = manager->get_or_request_resource(image->url(), handler);
        !resource.is_null) {
        image->set_image(handler->convert_to_image(resource), false);
        image->tell_watchers();
    }
    return !image->image_download_required();
}

} // namespace Vorl_runtimecore::Map_renderer
