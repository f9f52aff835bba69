#pragma once

#include <QObject>

// The bindings that have called a method of a value, or given the value to one. QML lets a binding
// follow the properties that it reads itself, but not what a method reads. So a method reads a
// property of this object, which sends its signal whenever the value changes.
class ValueReaders : public QObject {
    Q_OBJECT
    Q_PROPERTY(bool value READ value NOTIFY valueChanged)

public:
    // Adds the binding that QML is evaluating, if it is. Returns whether there are any.
    // `anyChange` is the index of the value's signal for all changes; without one, those of the
    // properties that `type` has are followed.
    bool add(const QObject& value, const QMetaObject& type, int anyChange);

    bool value() const { return true; }

signals:
    void valueChanged();

private:
    bool m_follows = false;
};
