#pragma once

#include <QMetaProperty>
#include <QVariantMap>

// Objects in the declared properties of Settings, which are stored as their `json`.
namespace StoredObject {

bool isHeldBy(const QMetaProperty& property);

// Whether QML can make one of the property's type, and give it its `json`.
bool canMake(const QMetaProperty& property);

// A new child of `owner`, which QML has made; null if it cannot.
QObject* make(const QMetaProperty& property, const QVariantMap& json, QObject& owner);

} // namespace StoredObject
