/*
 * Declares the call that registers the portal types for QML.
 */
#pragma once

void registerPortalTypes(const char* uri);
