#pragma once

// Registers the position display and the position layer.
void registerPositionTypes(const char* uri);
