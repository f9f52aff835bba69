#include "runtime_qt/map/symbol_pictures.h"

#include "core/common/pplx_extensions.h"
#include "core/map_renderer/symbols/symbol.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/map/resource_downloader.h"

namespace VorlRuntimeQt {

Symbol_pictures::Symbol_pictures()
    : resources_(Core_renderer::Resource_request_manager::create()),
      downloader_(std::make_unique<Resource_downloader>(resources_)) {
    const auto download = std::make_shared<Resource_download_callback>();
    connect(download.get(), &Resource_download_callback::get_resource, this,
            [this](const QString& url) { downloader_->download(url); });
    resources_->initialize(download);
    // There may be no map that has the task threads.
    Vorl_runtimecore::Common::pplx_extensions::initialize();
}

Symbol_pictures::~Symbol_pictures() {
    Vorl_runtimecore::Common::pplx_extensions::release();
}

std::shared_ptr<Symbol_pictures> Symbol_pictures::shared() {
    auto pictures = current_.lock();
    if (!pictures)
        current_ = pictures = std::make_shared<Symbol_pictures>();
    return pictures;
}

void Symbol_pictures::retry_now() {
    if (const auto pictures = current_.lock())
        pictures->downloader_->retry_now();
}

bool Symbol_pictures::is_missing(const Symbol& symbol) {
    const auto* const image = dynamic_cast<const Core_renderer::Symbol_image*>(symbol.core().get());
    return image && (image->image_download_required() || image->has_error_icon());
}

std::shared_ptr<Awaited_picture> Symbol_pictures::watch(const Symbol& symbol) {
    if (!is_missing(symbol))
        return nullptr;
    auto awaited = std::make_shared<Awaited_picture>();
    std::dynamic_pointer_cast<Core_renderer::Symbol_image>(symbol.core())->add_watcher(awaited);
    return awaited;
}

std::shared_ptr<Awaited_picture> Symbol_pictures::fetch(Symbol& symbol) {
    const Symbol::Core copy = symbol.core()->clone();
    symbol = Symbol::create(copy);
    const auto image = std::dynamic_pointer_cast<Core_renderer::Symbol_image>(copy);
    image->set_image(nullptr, false); // a map may have put a cross there
    auto awaited = std::make_shared<Awaited_picture>();
    image->add_watcher(awaited);
    const auto handler = Core_renderer::Symbol_image_received_handler::create(image, awaited);
    const Core_renderer::Resource& present =
        resources_->get_or_request_resource(image->url(), handler);
    if (!present.is_null)
        image->set_image(handler->convert_to_image(present), false);
    return awaited;
}

} // namespace VorlRuntimeQt
