/*
 * Gives symbols the pictures that they name by URL where no map fetches them. fetch and fetch_all
 * ask `resources_`, whose callback passes the URLs on to the downloader; what comes back reaches
 * the symbol through a handler, and an Awaited_picture tells whoever draws it. One shared instance
 * serves its holders and goes with the last of them, which also gives up the downloads under way.
 */
#include "runtime_qt/map/symbol_pictures.h"

#include "core/common/pplx_extensions.h"
#include "core/map_renderer/renderers/outside_pictures.h"
#include "core/map_renderer/symbols/symbol.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/map/resource_downloader.h"
#include "runtime_qt/symbols/renderers/renderer.h"

#include <QTimer>

namespace VorlRuntimeQt {

namespace {

// Lives as long as the renderer, whose layers draw anew when pictures have come.
class Pictures_of_renderer : public QObject {
public:
    explicit Pictures_of_renderer(Renderer& renderer) : QObject(&renderer) {
        redraw_.setSingleShot(true);
        redraw_.setInterval(200); // there may be many
        connect(&redraw_, &QTimer::timeout, &renderer, &Renderer::changed);
        const auto redraw_soon = [this] {
            // A running timer is not started anew, so a steady flow of pictures cannot put off the
            // redraw.
            if (!redraw_.isActive())
                redraw_.start();
        };
        // Queued because the signal comes on any thread, and a QTimer must be started on its own.
        connect(awaited.get(), &Awaited_picture::arrived, this, redraw_soon, Qt::QueuedConnection);
    }

    // Holding this keeps the downloads going for as long as the renderer lives.
    const std::shared_ptr<Symbol_pictures> source = Symbol_pictures::shared();
    const std::shared_ptr<Awaited_picture> awaited = std::make_shared<Awaited_picture>();

private:
    QTimer redraw_;
};

} // namespace

Symbol_pictures::Symbol_pictures()
    : resources_(Core_renderer::Resource_request_manager::create()),
      downloader_(std::make_unique<Resource_downloader>(resources_)) {
    const auto download = std::make_shared<Resource_download_callback>();
    // With `this` as the context the download starts on this object's thread; the downloader
    // counts its ids without a lock and so must be called from one thread.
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
    // The local pointer holds the new object: `current_` is weak and alone would lose it at once.
    if (!pictures)
        current_ = pictures = std::make_shared<Symbol_pictures>();
    return pictures;
}

void Symbol_pictures::retry_now() {
    if (const auto pictures = current_.lock())
        pictures->downloader_->retry_now();
}

bool Symbol_pictures::is_missing(const Symbol& symbol) {
    // Null for a symbol that is not a picture, which therefore misses nothing. A cross in the
    // picture's place counts as missing.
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
    // The result is used unchecked, so callers must pass a picture symbol, such as one for which
    // is_missing is true.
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

void Symbol_pictures::fetch_all(Renderer& renderer, int most) {
    // The renderer is its parent and deletes it.
    auto* const wanted = new Pictures_of_renderer(renderer);
    std::set<std::string> urls;
    for (const auto& image : Core_renderer::pictures_of(renderer.core())) {
        if (!image->image_download_required())
            continue;
        // Set before the limit is checked, so that layers do not ask for the pictures beyond it
        // either.
        image->leave_download(true);
        // The limit counts different addresses: with `most` at 2, of a, b, a, c only c is passed
        // over.
        if (std::ssize(urls) >= most && !urls.contains(image->url()))
            continue;
        urls.insert(image->url());
        image->add_watcher(wanted->awaited);
        const auto handler =
            Core_renderer::Symbol_image_received_handler::create(image, wanted->awaited);
        const Core_renderer::Resource& present =
            wanted->source->resources_->get_or_request_resource(image->url(), handler);
        if (!present.is_null)
            handler->on_resource_available(image->url(), present);
    }
}

} // namespace VorlRuntimeQt
