#pragma once

// Registers the QML types of the service tasks.
void registerTaskTypes(const char* uri);
