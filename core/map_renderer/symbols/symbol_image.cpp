/*
 * Keeps the picture of a picture symbol, writes it to JSON, and passes on a downloaded one. When
 * the host answers, the handler turns the resource into an image or the error icon, gives it to
 * the layer through `bind_to_symbol`, and then tells the symbol's watchers. The image and the list
 * of watchers are guarded by one mutex, which is released before foreign code is called.
 */
#include "core/map_renderer/symbols/symbol_image.h"

#include "core/hal/image_argb_32.h"
#include "core/map_renderer/sequences/vector_pipeline.h"
#include "core/map_renderer/symbols/rest_json.h"
#include "core/map_renderer/view/support.h"

#include <algorithm>
#include <cmath>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// The order is that of `Content_type`, whose values serve as indices here in both reading and
// writing.
constexpr std::string_view content_type_names[] = {"image/jpeg", "image/png"};

std::string address_text(const void* address) {
    return std::to_string(reinterpret_cast<std::uintptr_t>(address));
}

} // namespace

Symbol_image::Symbol_image(const Symbol_image& other)
    : url_(other.url_), content_type_(other.content_type_),
      is_download_left_(other.is_download_left_) {
    const std::lock_guard lock(other.image_mutex_);
    image_ = other.image_;
    watchers_ = other.watchers_;
}

Symbol_image& Symbol_image::operator=(const Symbol_image& other) {
    // The other mutex is already released when this one is locked. So two symbols assigned to each
    // other on two threads cannot deadlock, and self-assignment does not lock one mutex twice. The
    // watchers of the target stay as they are.
    Image_ptr image = other.image();
    url_ = other.url_;
    content_type_ = other.content_type_;
    is_download_left_ = other.is_download_left_;
    const std::lock_guard lock(image_mutex_);
    image_ = std::move(image);
    return *this;
}

Symbol_image::Image_ptr Symbol_image::image() const {
    const std::lock_guard lock(image_mutex_);
    return image_;
}

bool Symbol_image::image_download_required() const {
    const Image_ptr present = image();
    return !url_.empty() && !(present && present->has_data());
}

bool Symbol_image::has_error_icon() const {
    // The icon is recognized by its address, so it has to be set as the shared object itself and
    // not as a copy.
    return !url_.empty() && image() == Vector_pipeline::error_icon();
}

void Symbol_image::add_watcher(std::weak_ptr<Symbol_image_watcher> watcher) {
    const std::lock_guard lock(image_mutex_);
    // Watchers that are gone are removed here, which keeps the list from growing. One that is
    // added twice is told twice.
    std::erase_if(watchers_, [](const auto& former) { return former.expired(); });
    watchers_.push_back(std::move(watcher));
}

void Symbol_image::tell_watchers() const {
    std::unique_lock lock(image_mutex_);
    // The calls go to a copy of the list without the lock, because a watcher may well ask for
    // `image()`, which locks the same mutex.
    const auto watchers = watchers_;
    lock.unlock();
    for (const auto& watcher : watchers)
        if (const auto present = watcher.lock())
            present->image_arrived();
}

Symbol_image::Image_ptr Symbol_image::image_for_size(Image_ptr image, float width, float height) {
    const auto pixels_of = [](float points) {
        // The limit applies before the conversion, so a huge size cannot overflow the int; a
        // negative size or NaN gives 0. At 4/3 pixels per point, 10 points become 14 pixels, and
        // 10000 points become 4096.
        return points > 0 ? int(std::min(std::ceil(points * pixels_per_point()), 4096.0)) : 0;
    };
    auto larger = image ? image->drawn_larger(pixels_of(width), pixels_of(height)) : nullptr;
    return larger ? larger : image;
}

void Symbol_image::write_image_(Common::JSON_string_writer& json, float width, float height,
                                const char* failure) const {
    Rest_json::write_text(json, "url", url_);
    if (const Image_ptr present = image_for_size(image(), width, height);
        present && !has_error_icon()) {
        // The test for the error icon looks at the symbol's own image, as `image_for_size` may
        // have returned another object.
        std::string text;
        const auto encoder = content_type_ == Content_type::jpeg ? Raster::Encoder_type::jpeg
                                                                 : Raster::Encoder_type::png;
        if (!present->get_encoded_data(encoder, text))
            Rest_json::refuse(failure);
        json.add_pair("imageData", std::string_view(text));
    }
    Rest_json::write_literal(json, "contentType", content_type_names, int(content_type_),
                             "Invalid JSON. contentType unknown");
}

void Symbol_image::read_content_type_(const Common::JSON_parser& parser, const char* failure) {
    content_type_ = Content_type(Rest_json::read_literal(parser, content_type_names, failure));
}

std::string Symbol_image_received_handler::key() const {
    // The binder's address is kept apart from the weak pointer, so the key stays the same after
    // the layer is gone. The slash keeps the two numbers from running together.
    return address_text(symbol_image_.get()) + '/' + address_text(binder_address_);
}

Symbol_image::Image_ptr Symbol_image_received_handler::convert_to_image(const Resource& resource) {
    if (resource.picture)
        return resource.picture;
    // Bytes that yield no pixels end with the error icon, just like a null or empty answer.
    if (!resource.is_null && !resource.bytes.empty())
        if (auto image = HAL::Image_ARGB_32::create(std::span(resource.bytes)); image->has_data())
            return image;
    return Vector_pipeline::error_icon();
}

void Symbol_image_received_handler::on_resource_available(const std::string&,
                                                          const Resource& resource) {
    const auto binder = binder_.lock();
    if (!binder)
        return;
    // The layer comes first, so that watchers find the new image in place once it has set it. If
    // the layer is gone, they are not told either.
    binder->bind_to_symbol(symbol_image_, convert_to_image(resource));
    symbol_image_->tell_watchers();
}

void Symbol_image_received_handler::on_resource_unavailable(const std::string& name) {
    // A resource without a picture takes the same path, so a failed download hands the error icon
    // to the layer.
    on_resource_available(name, {{}, true});
}

} // namespace Vorl_runtimecore::Map_renderer
