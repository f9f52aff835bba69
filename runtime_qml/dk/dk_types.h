#pragma once

// Registers the types of network analysis: routes, closest facilities and service areas.
void registerRoutingTypes(const char* uri);
