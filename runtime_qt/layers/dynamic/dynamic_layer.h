#pragma once

#include "runtime_qt/map/layers/layer.h"

namespace VorlRuntimeQt {

class Dynamic_layer_impl;

// The base of the layers that show one picture for the whole view, drawn by a server.
class DynamicLayer : public Layer {
    Q_OBJECT

public:
    // Owns `impl`.
    DynamicLayer(Dynamic_layer_impl* impl, QObject* parent);

    // Ignored unless the layer is Uninitialized.
    void setUrl(const QString& url);

    // Asks for a new picture of the present view. Other settings wait for the next one.
    void refresh();

    // From -100 to 100, 0 changing nothing; other values are ignored.
    float brightness() const;
    void setBrightness(float value);
    float contrast() const;
    void setContrast(float value);
    float gamma() const;
    void setGamma(float value);

private:
    Dynamic_layer_impl* const dynamic_;
};

} // namespace VorlRuntimeQt
