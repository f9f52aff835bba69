#pragma once

#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/symbols/symbol_image.h"

namespace Vorl_runtimecore::Map_renderer {

// A picture marker symbol shows an image, centred on a point.
class Picture_marker_symbol final : public Marker_symbol, public Symbol_image {
    struct Private_key {};

public:
    // As large as the image is at 96 pixels per inch.
    static std::shared_ptr<Picture_marker_symbol> create(Image_ptr image = nullptr);
    explicit Picture_marker_symbol(Private_key)
        : Marker_symbol(Symbol_type::picture_marker, Color_RGBA::white(), 0) {}

    Symbol_ptr clone() const override { return std::make_shared<Picture_marker_symbol>(*this); }
    std::string to_JSON() const override;

    // The present pixels change nothing. Others bring their size, until the symbol is given one.
    void set_image(Image_ptr image, bool resize) override;

    // From 0 to 255. It is the alpha of the colour.
    int opacity() const { return color().alpha; }
    void set_opacity(int opacity);

    // The image's pixels per inch, from which the size is taken anew; 0 stands for the screen's.
    float dpi() const { return dpi_; }
    void set_dpi(float dpi);

    // These set the pixels per inch to 0.
    void set_width(float width) override;
    void set_height(float height) override;

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const override;

    // With the image's mutex held.
    void set_size_from_image_();
    void set_missing_sides_(); // in the image's proportions
    void adjust_for_top_left_relative_();
    float to_points_(int pixels) const; // of the image

    float dpi_ = 96;
    bool top_left_relative_ = false; // the offsets still count from that corner of the image
};

// A picture fill symbol covers an area with an image, repeated as tiles.
class Picture_fill_symbol final : public Fill_symbol, public Symbol_image {
    struct Private_key {};

public:
    // A tile is as large as the image is on the screen.
    static std::shared_ptr<Picture_fill_symbol> create(Image_ptr image = nullptr);
    explicit Picture_fill_symbol(Private_key)
        : Fill_symbol(Symbol_type::picture_fill, Color_RGBA::white()) {}

    Symbol_ptr clone() const override { return std::make_shared<Picture_fill_symbol>(*this); }
    std::string to_JSON() const override;

    void set_image(Image_ptr image, bool resize) override;

    // From 0 to 255. It is the alpha of the colour.
    int opacity() const { return color().alpha; }
    void set_opacity(int opacity);

    // Of one tile. A negative value is ignored.
    float width() const { return width_; }
    float height() const { return height_; }
    void set_width(float width);
    void set_height(float height);

    // The canvas heeds none of these.
    float angle() const { return angle_; }
    float xoffset() const { return xoffset_; }
    float yoffset() const { return yoffset_; }
    float xscale() const { return xscale_; }
    float yscale() const { return yscale_; }
    void set_angle(double angle);
    void set_xoffset(float offset) { xoffset_ = offset; }
    void set_yoffset(float offset) { yoffset_ = offset; }
    void set_offset(float x, float y) { xoffset_ = x, yoffset_ = y; }
    void set_xscale(float scale) { xscale_ = scale; }
    void set_yscale(float scale) { yscale_ = scale; }

private:
    void read_JSON_(Common::JSON_parser& parser) override;
    Cim_symbol_ptr build_internal_symbol(Internal_symbol_use_case use_case) const override;

    float width_ = 0;
    float height_ = 0;
    float angle_ = 0;
    float xoffset_ = 0;
    float yoffset_ = 0;
    float xscale_ = 1;
    float yscale_ = 1;
};

} // namespace Vorl_runtimecore::Map_renderer
