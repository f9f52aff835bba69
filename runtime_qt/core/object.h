#pragma once

#include <QObject>

namespace VorlRuntimeQt {

// Base of the runtime's public QObject classes. Such a class makes its implementation object as a
// child of its own, forwards its operations to it, and relays its signals from an
// `initConnections()` that hides this one and that its constructor calls.
class Object : public QObject {
public:
    explicit Object(QObject* parent = nullptr) : QObject(parent) {}

protected:
    void initConnections() {}
};

// Base of the implementation objects behind the public classes.
class Object_impl : public QObject {
public:
    explicit Object_impl(QObject* parent = nullptr) : QObject(parent) {}
};

} // namespace VorlRuntimeQt
