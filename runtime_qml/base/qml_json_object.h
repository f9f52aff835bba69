#pragma once

#include "runtime_qml/base/held_object.h"
#include "runtime_qml/base/qml_object.h"

// This is the base of a wrapper of a runtime QObject that has `clone`, `toJson` and
// `fromVariantMap`. The derived class inherits the constructors and declares the properties, `json`
// too.
template <class Runtime>
class QmlJsonObject : public QmlObject {
public:
    using Held = HeldObject<Runtime>;

    explicit QmlJsonObject(QObject* parent = nullptr) : QmlObject(parent) {}
    // `object` is not null, and stays its owner's.
    QmlJsonObject(Runtime* object, QObject* parent) : QmlJsonObject(Held::lent(object), parent) {
        tellEndOf(object);
    }
    QmlJsonObject(const Held& object, QObject* parent) : QmlObject(parent), m_object(object) {}

    Runtime* rtObject() const override { return m_object.get(); }
    // Whoever hands `rtObject()` to the runtime keeps this, since the wrapper may be collected.
    const Held& held() const { return m_object; }

    QString toJsonString() const override { return m_object->toJson(); }
    void setJson(const QVariantMap& json) override {
        if (succeeds([&] { m_object->fromVariantMap(json); }, QmlEnums::CategoryProperty))
            emitPropertiesChanged();
    }

protected:
    // For the wrapper of a derived runtime class.
    template <class Kind>
    static Held newOfKind() {
        return Held(std::make_shared<Kind>());
    }
    template <class Kind>
    Kind* as() const {
        return static_cast<Kind*>(m_object.get());
    }

    const Held m_object;
};
