#pragma once

// Registers the QML types of the layer base, of legends, and of group and tiled layers.
void registerLayerTypes(const char* uri);
