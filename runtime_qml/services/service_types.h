#pragma once

// Registers the QML types that describe services: tiling schemes and time.
void registerServiceTypes(const char* uri);
