#pragma once

#include <QPointer>

#include <functional>
#include <map>
#include <string>
#include <utility>

// For setters that copy the value out of a wrapper. In `extent: Envelope { xMin: -edge }` QML calls
// the setter before it evaluates the envelope's bindings, so the owner notes what it is given while
// it is being declared, and assigns it once more on completion.
class DeclaredValues {
public:
    void begin() { m_declaring = true; }

    // Does nothing outside the declaration. The last value of a property counts.
    template <class Owner, class Value>
    void note(const char* property, Owner* owner, void (Owner::*setter)(Value*), Value* value) {
        if (!m_declaring)
            return;
        m_assignments[property] = [owner, setter, value = QPointer<Value>(value)] {
            if (value)
                (owner->*setter)(value);
        };
    }

    // For a property that has since got its value in another way.
    void forget(const char* property) { m_assignments.erase(property); }

    void complete() {
        m_declaring = false;
        for (const auto& [property, assign] : std::exchange(m_assignments, {}))
            assign();
    }

    bool isDeclaring() const { return m_declaring; }

private:
    bool m_declaring = false;
    std::map<std::string, std::function<void()>> m_assignments;
};
