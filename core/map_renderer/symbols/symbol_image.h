#pragma once

#include "core/map_renderer/map/resource_request_manager.h"

#include <memory>
#include <mutex>
#include <string>
#include <vector>

namespace Vorl_runtimecore::Common {
class JSON_parser;
class JSON_string_writer;
} // namespace Vorl_runtimecore::Common

namespace Vorl_runtimecore::HAL {
class Image_ARGB_32;
}

namespace Vorl_runtimecore::Map_renderer {

// Hears that a picture symbol has got the image of its URL, or the error icon in its place.
class Symbol_image_watcher {
public:
    virtual ~Symbol_image_watcher() = default;

    // On any thread.
    virtual void image_arrived() = 0;
};

// This is the picture of a picture symbol: given inline, or downloaded from its URL once a layer
// draws the symbol. The image may be set on one thread while others draw.
class Symbol_image {
public:
    using Image_ptr = std::shared_ptr<HAL::Image_ARGB_32>;

    // How JSON holds the image.
    enum class Content_type : std::int32_t { jpeg = 0, png = 1 };

    virtual ~Symbol_image() = default;

    // Empty for an image that is given inline.
    const std::string& url() const { return url_; }
    void set_url(std::string url) { url_ = std::move(url); }

    Content_type content_type() const { return content_type_; }
    void set_content_type(Content_type type) { content_type_ = type; }

    // May be null, or without pixels.
    Image_ptr image() const;

    // Shares the image, which nobody may change afterwards; null removes it. The symbol takes the
    // image's size with `resize`, and if it has no size yet.
    virtual void set_image(Image_ptr image, bool resize) = 0;

    // The image, or if it is a drawing, one with enough pixels for a size in points.
    static Image_ptr image_for_size(Image_ptr image, float width, float height);

    // Whether there is a URL but no pixels.
    bool image_download_required() const;

    // Before the symbol is drawn: whether somebody else downloads the image than the layers whose
    // renderer has the symbol.
    void leave_download(bool is_left) { is_download_left_ = is_left; }
    bool is_download_left() const { return is_download_left_; }

    // Whether the image only stands in for one that could not be downloaded.
    bool has_error_icon() const;

    // The watcher hears of this symbol and of its later copies.
    void add_watcher(std::weak_ptr<Symbol_image_watcher> watcher);
    // For whoever has set an image that was downloaded.
    void tell_watchers() const;

protected:
    Symbol_image() = default;
    Symbol_image(const Symbol_image& other);
    Symbol_image& operator=(const Symbol_image& other);

    // These two throw Invalid_argument_exception with `failure`: for an image that cannot be
    // encoded, and for an unknown type. A drawing gets the pixels for a size in points. The error
    // icon is not written, so that whoever reads the JSON tries the URL again.
    void write_image_(Common::JSON_string_writer& json, float width, float height,
                      const char* failure) const;
    void read_content_type_(const Common::JSON_parser& parser, const char* failure);

    // Also guards the size that the symbol takes from the image.
    mutable std::mutex image_mutex_;
    Image_ptr image_;

private:
    std::string url_;
    Content_type content_type_ = Content_type::png;
    bool is_download_left_ = false;
    std::vector<std::weak_ptr<Symbol_image_watcher>> watchers_; // with the image's mutex
};

// A layer implements this interface to hear that the image of one of its symbols has arrived.
class Symbol_resource_bind {
public:
    virtual ~Symbol_resource_bind() = default;

    // On the thread on which the host answers. The layer is to set the image, and to redraw.
    virtual void bind_to_symbol(const std::shared_ptr<Symbol_image>& symbol_image,
                                const std::shared_ptr<HAL::Image_ARGB_32>& image) = 0;
};

// This handler waits for the download of one symbol's image, and hands it to one layer: or the
// pipeline's error icon, if there is no picture to be had.
class Symbol_image_received_handler final
    : public Resource_request_manager::Resource_received_handler {
    struct Private_key {};

public:
    static std::shared_ptr<Symbol_image_received_handler>
    create(std::shared_ptr<Symbol_image> image, std::shared_ptr<Symbol_resource_bind> binder) {
        return std::make_shared<Symbol_image_received_handler>(Private_key{}, std::move(image),
                                                               std::move(binder));
    }
    Symbol_image_received_handler(Private_key, std::shared_ptr<Symbol_image> image,
                                  const std::shared_ptr<Symbol_resource_bind>& binder)
        : symbol_image_(std::move(image)), binder_(binder), binder_address_(binder.get()) {}

    // The same for all handlers of one image and one binder.
    std::string key() const override;

    void on_resource_available(const std::string& name, const Resource& resource) override;
    void on_resource_unavailable(const std::string& name) override;
    bool is_wanted() const override { return !binder_.expired() && symbol_image_.use_count() > 1; }

    static Symbol_image::Image_ptr convert_to_image(const Resource& resource);

private:
    std::shared_ptr<Symbol_image> symbol_image_;
    const std::weak_ptr<Symbol_resource_bind> binder_;
    const void* const binder_address_;
};

} // namespace Vorl_runtimecore::Map_renderer
