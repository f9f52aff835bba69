#pragma once

#include "runtime_qt/layers/tiled/adjustable_layer_impl.h"

namespace VorlRuntimeQt {

// The core layer reads the cache and its tiles; this one opens it and takes over what it says.
class Kartix_local_tiled_layer_impl : public Adjustable_layer_impl {
public:
    explicit Kartix_local_tiled_layer_impl(const QString& path = {}, QObject* parent = nullptr);

    QString path() const { return path_; }
    void set_path(const QString& path) { path_ = path; }
    bool is_current() const;

    LayerLegendInfoCollection legend() override;
    void initialize_native_layer() override;

protected:
    void internal_init() override;
    void create_native_layer() override;

private:
    QString path_;
    QVariantList file_;     // the stamp of what was read
    Envelope cache_extent_; // of the cache read last, to tell it from the application's own
};

} // namespace VorlRuntimeQt
