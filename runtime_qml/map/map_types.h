#pragma once

// Registers the QML types of the map, its input events and its resolution list.
void registerMapTypes(const char* uri);
