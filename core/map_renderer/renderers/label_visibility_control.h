#pragma once

#include <atomic>

namespace Vorl_runtimecore::Map_renderer {

// These settings say at which scales the texts within symbols show. A graphics layer has them, and
// so may its renderer, whose settings then hold. A limit that is not positive is none.
class Label_visibility_control {
public:
    virtual ~Label_visibility_control() = default;

    virtual bool labels_visible() const { return labels_visible_; }
    virtual double min_label_scale() const { return min_label_scale_; }
    virtual double max_label_scale() const { return max_label_scale_; }
    virtual void set_labels_visible(bool visible) { labels_visible_ = visible; }
    virtual void set_min_label_scale(double scale) { min_label_scale_ = scale; }
    virtual void set_max_label_scale(double scale) { max_label_scale_ = scale; }

    bool labels_visible_at_scale(double scale) const {
        const double minimum = min_label_scale();
        const double maximum = max_label_scale();
        return labels_visible() && (maximum <= 0 || scale >= maximum) &&
               (minimum <= 0 || scale <= minimum);
    }

protected:
    Label_visibility_control() = default;
    Label_visibility_control(const Label_visibility_control& other)
        : labels_visible_(other.labels_visible_.load()),
          min_label_scale_(other.min_label_scale_.load()),
          max_label_scale_(other.max_label_scale_.load()) {}

private:
    std::atomic<bool> labels_visible_ = true;
    std::atomic<double> min_label_scale_ = 10'000'000;
    std::atomic<double> max_label_scale_ = 0;
};

} // namespace Vorl_runtimecore::Map_renderer
