#pragma once

#include "core/map_renderer/feature_cache/feature_cache.h"

namespace VorlRuntimeQt {

namespace Core_gdb = Vorl_runtimecore::Geodatabase;
namespace Core_renderer = Vorl_runtimecore::Map_renderer;

using Core_cache = Core_renderer::Feature_cache;

// The rows of a table. Any thread may use them, so this is what a job takes along.
using Data_source_ptr = std::shared_ptr<Core_cache::Data_source>;

} // namespace VorlRuntimeQt
