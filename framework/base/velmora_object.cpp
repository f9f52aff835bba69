#include "framework/base/velmora_object.h"

VelmoraObject::VelmoraObject(QObject* parent) : QObject(parent) {}
