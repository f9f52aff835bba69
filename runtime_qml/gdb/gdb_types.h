#pragma once

// Registers the QML types of feature tables and geodatabases.
void registerGeodatabaseTypes(const char* uri);
