#pragma once

#include "core/cim_rasterizer/model/types.h"
#include "core/common/md5.h"

namespace Vorl_runtimecore::Cim_rasterizer {

// A key for caches of pictures: markers that have the same one look the same. It covers what JSON
// does not, such as images, set envelopes and textures, and leaves out identifiers.
Common::MD5::Digest get_content_key(const Marker& marker);

} // namespace Vorl_runtimecore::Cim_rasterizer
