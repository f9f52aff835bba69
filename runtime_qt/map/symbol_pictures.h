#pragma once

#include "core/map_renderer/symbols/symbol_image.h"
#include "runtime_qt/symbols/symbol.h"

#include <QObject>

namespace VorlRuntimeQt {

class Renderer;
class Resource_downloader;

// Tells when the picture of a symbol has come. One that was fetched gives it to the symbol, too.
class Awaited_picture : public QObject,
                        public Vorl_runtimecore::Map_renderer::Symbol_resource_bind,
                        public Vorl_runtimecore::Map_renderer::Symbol_image_watcher {
    Q_OBJECT

public:
    void
    bind_to_symbol(const std::shared_ptr<Vorl_runtimecore::Map_renderer::Symbol_image>& symbol,
                   const std::shared_ptr<Vorl_runtimecore::HAL::Image_ARGB_32>& image) override {
        symbol->set_image(image, false);
    }
    void image_arrived() override { emit arrived(); }

signals:
    // On any thread. It may come twice: first with a cross in the place of a picture that cannot be
    // had yet.
    void arrived();
};

// Fetches the pictures that symbols name by URL, for whoever draws a symbol without a map. What
// cannot be had for want of the network is asked for again. For the GUI thread.
class Symbol_pictures : public QObject {
    Q_OBJECT

public:
    Symbol_pictures();
    ~Symbol_pictures() override;

    // One serves all who hold it at a time.
    static std::shared_ptr<Symbol_pictures> shared();
    // Asks at once for what is missing of the pictures that are shared.
    static void retry_now();

    // Whether there is a picture to fetch for the symbol.
    static bool is_missing(const Symbol& symbol);
    // For a picture that whoever draws the symbol fetches. Null if none is missing.
    static std::shared_ptr<Awaited_picture> watch(const Symbol& symbol);
    // `symbol` becomes a copy that nobody else has, and gets its picture while the result lives.
    std::shared_ptr<Awaited_picture> fetch(Symbol& symbol);
    // Fetches the pictures of all the renderer's symbols, before a layer has it. Layers ask only
    // for those that they draw, and so tell the pictures' servers which attributes their features
    // have. Beyond `most` addresses there are no pictures.
    static void fetch_all(Renderer& renderer, int most);

private:
    static inline std::weak_ptr<Symbol_pictures> current_;

    const std::shared_ptr<Vorl_runtimecore::Map_renderer::Resource_request_manager> resources_;
    const std::unique_ptr<Resource_downloader> downloader_;
};

} // namespace VorlRuntimeQt
