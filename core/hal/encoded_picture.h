#pragma once

#include "core/raster/bitmap.h"
#include "core/raster/codecs.h"

#include <cstddef>
#include <list>
#include <memory>
#include <mutex>
#include <string>

namespace Vorl_runtimecore::HAL {

// A picture as the bytes of its file. It is decoded once somebody needs its pixels, and again if
// they had to make room for those of others. Any threads may ask at once.
class Encoded_picture {
    struct Private_key {};

public:
    // Null for bytes that don't begin like a picture, and for one of more than `most_pixels`.
    static std::shared_ptr<Encoded_picture> create(std::string bytes, std::int64_t most_pixels);

    Encoded_picture(Private_key, std::string bytes, std::int64_t most_pixels);
    Encoded_picture(const Encoded_picture&) = delete;
    Encoded_picture& operator=(const Encoded_picture&) = delete;
    ~Encoded_picture();

    const std::string& bytes() const { return bytes_; }
    Raster::Size size() const { return header_.size; }
    Raster::Image_format format() const { return header_.format; }

    // Nobody may change it. Transparent if the picture is damaged, and empty without memory.
    std::shared_ptr<Raster::Bitmap> bitmap();

private:
    std::shared_ptr<Raster::Bitmap> decode_() const;
    void keep_(std::shared_ptr<Raster::Bitmap> bitmap);
    void forget_(); // with the mutex of all pictures

    const std::string bytes_;
    const Raster::Image_header header_;
    const std::int64_t most_pixels_;
    std::mutex decoding_;
    std::weak_ptr<Raster::Bitmap> latest_; // with `decoding_`

    // With the mutex of all pictures.
    std::shared_ptr<Raster::Bitmap> kept_;
    std::list<Encoded_picture*>::iterator place_; // while there is a `kept_`
};

} // namespace Vorl_runtimecore::HAL
