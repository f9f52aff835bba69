/*
 * Wraps the dynamic meta object of a QQmlPropertyMap and forwards the engine's calls to it. On the
 * way it drops or refreshes the engine's property lists, so that keys added later are found.
 */
#include "framework/core/property_lookups.h"

#include <QQmlPropertyMap>

#include <private/qqmldata_p.h>
#include <private/qqmlmetatype_p.h>
#include <private/qqmlpropertycache_p.h>

PropertyLookups* PropertyLookups::watch(QQmlPropertyMap& map) {
    QDynamicMetaObjectData*& properties = QObjectPrivate::get(&map)->metaObject;
    auto* const lookups = new PropertyLookups(map, *properties);
    properties = lookups;
    return lookups;
}

void PropertyLookups::renew() {
    QQmlData* const data = QQmlData::get(&map_);
    // While the map is being made, the list has to stay.
    if (isBeingMade_ || !data || !data->propertyCache)
        return;
    // A list other than the declared one comes from the engine, for a binding. The flag then stays
    // set. Compare before the release below.
    hasBindings_ |= data->propertyCache != declaredProperties();
    data->propertyCache->release();
    data->propertyCache = nullptr;
}

QQmlPropertyCache* PropertyLookups::declaredProperties() {
    // The superclass of the dynamic type is the C++ class, so this list lacks the added keys.
    return QQmlMetaType::propertyCache(properties_.toDynamicMetaObject(&map_)->superClass());
}

void PropertyLookups::beginMap() {
    isBeingMade_ = true;
    keepList();
}

void PropertyLookups::keepList() {
    QQmlData* const data = QQmlData::get(&map_, true);
    if (!isBeingMade_ || data->propertyCache)
        return;
    data->propertyCache = declaredProperties();
    // Balances the release in renew.
    data->propertyCache->addref();
}

void PropertyLookups::completeMap() {
    isBeingMade_ = false;
    renew();
}

// The engine asks for this before it takes its list.
QAbstractDynamicMetaObject* PropertyLookups::toDynamicMetaObject(QObject* map) {
    QAbstractDynamicMetaObject* const type = properties_.toDynamicMetaObject(map);
    const int count = type->propertyCount();
    // Skips the work while no key has been added since the last call.
    if (!hasBindings_ || count == listedCount_)
        return type;
    listedCount_ = count;
    QQmlPropertyCache* const list = QQmlMetaType::propertyCache(type);
    if (list->propertyCount() != count)
        list->invalidate(type);
    return type;
}

int PropertyLookups::metaCall(QObject* map, QMetaObject::Call call, int id, void** arguments) {
    if (call == QMetaObject::WriteProperty)
        renew();
    return properties_.metaCall(map, call, id, arguments);
}

void PropertyLookups::objectDestroyed(QObject* map) {
    // The wrapped object goes first; this one then deletes itself, so nobody else may.
    properties_.objectDestroyed(map);
    delete this;
}
