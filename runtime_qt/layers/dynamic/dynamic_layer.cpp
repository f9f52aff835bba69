/*
 * Passes the calls of the public layer on to a Dynamic_layer_impl, which holds the url and the
 * adjustments and asks for the pictures. `dynamic_` is the same object that the Layer base
 * receives, kept under its own type.
 */
#include "runtime_qt/layers/dynamic/dynamic_layer.h"

#include "runtime_qt/layers/dynamic/dynamic_layer_impl.h"

namespace VorlRuntimeQt {

DynamicLayer::DynamicLayer(Dynamic_layer_impl* impl, QObject* parent)
    : Layer(impl, parent), dynamic_(impl) {}

void DynamicLayer::setUrl(const QString& url) {
    if (status() == LayerStatus::Uninitialized)
        dynamic_->set_url(url);
}

void DynamicLayer::refresh() {
    dynamic_->refresh();
}

float DynamicLayer::brightness() const {
    return dynamic_->adjustments().brightness;
}

// adjust() drops a value out of range, so brightness() then goes on giving the old one.
void DynamicLayer::setBrightness(float value) {
    dynamic_->adjust(&Dynamic_layer_impl::Adjustments::brightness, value);
}

float DynamicLayer::contrast() const {
    return dynamic_->adjustments().contrast;
}

void DynamicLayer::setContrast(float value) {
    dynamic_->adjust(&Dynamic_layer_impl::Adjustments::contrast, value);
}

float DynamicLayer::gamma() const {
    return dynamic_->adjustments().gamma;
}

void DynamicLayer::setGamma(float value) {
    dynamic_->adjust(&Dynamic_layer_impl::Adjustments::gamma, value);
}

} // namespace VorlRuntimeQt
