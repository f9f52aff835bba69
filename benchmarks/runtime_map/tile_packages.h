#pragma once

#include "sample_data/tiles/tile_cache_writer.h"

#include <QString>

inline constexpr int finest_level = 5;
inline constexpr double world_edge = Sample_data::Tile_cache::mercator_edge;
inline constexpr double finest_resolution = world_edge / (128 << finest_level);

// The folder holds "<layer>.png", and "<layer>.tpk" with that picture all over the world.
QString data_folder();
