#pragma once

#include "runtime_qml/base/script_references.h"

// A lent object is the runtime object of a wrapper that may share it with others: its own child, or
// one whose owner it keeps from the collector. If a script destroys that owner, an empty object
// takes its place.
template <class Runtime>
class LentObject {
public:
    // For null it makes one.
    LentObject(Runtime* object, QObject* wrapper) : m_object(object), m_wrapper(wrapper) {
        m_owner.keepOwnerOf(object, wrapper);
    }

    Runtime* get() const {
        if (!m_object)
            m_object = new Runtime(m_wrapper);
        return m_object;
    }
    Runtime* operator->() const { return get(); }
    Runtime& operator*() const { return *get(); }

private:
    mutable QPointer<Runtime> m_object;
    QObject* const m_wrapper;
    ScriptReferences m_owner;
};
