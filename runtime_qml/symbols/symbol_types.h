#pragma once

// Symbols, features, graphics and renderers.
void registerSymbolTypes(const char* uri);
