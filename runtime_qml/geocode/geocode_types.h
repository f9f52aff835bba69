#pragma once

// Registers the QML types of the locators.
void registerGeocodeTypes(const char* uri);
