#pragma once

#include <QtGlobal>

// Marks the classes that a program which links the plugin may use. All else stays hidden.
#define VELMORA_EXPORT Q_DECL_EXPORT
