#pragma once

// Registers the QML types of geometries, spatial references, units and the geometry engine.
void registerGeometryTypes(const char* uri);
