#pragma once

#include <private/qobject_p.h>

class QQmlPropertyMap;

// Lets scripts find all properties of a map, and make new ones, also once one of them is bound.
//
// Before the engine evaluates a binding it leaves its list of the target's properties with the
// object. It then looks in no other place, although a map gets more of them. It also keeps the list
// for the next binding, which crashes if its property has come later.
class PropertyLookups : public QDynamicMetaObjectData {
public:
    // The map owns the new object.
    static PropertyLookups* watch(QQmlPropertyMap& map);

    // To be called by whatever a binding can write, before it emits signals.
    void renew();
    // Between these, the engine makes the map and gives it its first values. It crashes then
    // unless it finds a list, so only declared properties can have such values.
    void beginMap();
    void keepList(); // after an `insert`, which drops it
    void completeMap();

    QAbstractDynamicMetaObject* toDynamicMetaObject(QObject* map) override;
    int metaCall(QObject* map, QMetaObject::Call call, int id, void** arguments) override;
    void objectDestroyed(QObject* map) override;

private:
    PropertyLookups(QObject& map, QDynamicMetaObjectData& properties)
        : map_(map), properties_(properties) {}

    class QQmlPropertyCache* declaredProperties();

    QObject& map_;
    QDynamicMetaObjectData& properties_;
    bool hasBindings_ = false;
    bool isBeingMade_ = false;
    int listedCount_ = 0;
};
