#pragma once

#include "runtime_qml/base/live_parts.h"

#include <QPointer>

#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string_view>
#include <utility>
#include <vector>

// What a property follows.
struct ValueSource {
    const QObject* value = nullptr; // null if that is not known, or if it follows nothing
    bool isBound = false;           // whether a binding gives the value as a whole
};

// The work of `DeclaredValues` for one owner.
class ValueFollower : public QObject {
    Q_OBJECT

public:
    using Assign = std::function<void(QObject* value)>;
    using Place = std::pair<std::string_view, int>; // a property, and the position in its list
    using Moment = quint64;                         // only tells what came first

    static Moment nextMoment() { return ++s_latest; }

    // Whether the values are assigned at each of their changes, or once for those of one turn.
    enum class Pace { AtOnce, OncePerTurn };

    // The signals that tell together of each change of a value.
    static std::set<int> changeSignalsOf(const QObject& value);

    // The expression that gives the property its values, and will give it others, or null.
    static const void* bindingOf(QObject* owner, std::string_view property);
    // Has that expression, if there is one, give the property its value anew.
    static void evaluateAgain(QObject* owner, std::string_view property);

    // Whether a value for `owner` is one of the initial properties that a script gives it.
    static bool isInitialValue(const QObject* owner);

    // Returns what to take for the value. `goesOn` tells whether it comes from where the present
    // one does.
    QObject* note(const Place& place, QObject* owner, QObject* value, bool isDeclared, Pace pace,
                  Assign assign, bool& goesOn);
    ValueSource source(std::string_view property) const;
    // Since when the property has its values from where it has them now, or 0.
    Moment beganAt(std::string_view property) const;
    void forget(std::string_view property);
    void forget(const QObject* value);
    void follow(const Place& place);
    void complete();

public slots:
    void assignDue();

private slots:
    void onValueChanged();

private:
    // While one value, or one binding's values, gave the property its own.
    struct Turn {
        QPointer<QObject> source; // null for what was copied once
        const void* binding = nullptr;
        Moment began = 0;
        Moment changed = 0;
    };
    struct Entry {
        std::vector<Turn> turns; // the last one goes on
        Assign assign;
        Pace pace = Pace::AtOnce;

        QObject* source() const { return turns.empty() ? nullptr : turns.back().source.data(); }
        bool begin(Turn turn); // whether the same one goes on
    };

    static bool isFollowed(const Turn& turn);
    void assignAgain(const Place& place);

    std::map<Place, Entry> m_entries;
    std::map<const QObject*, QPointer<QObject>> m_connected; // also values of the past
    std::size_t m_mostConnected = 8;
    std::set<Place> m_due;
    static inline Moment s_latest = 0;
};

// For setters that copy the value out of a wrapper. In `extent: Envelope { xMin: -edge }` QML calls
// the setter before it evaluates the envelope's bindings, and these follow `edge` for ever after.
// So the owner notes what it is given while it is being declared, assigns it once more on
// completion, and again whenever the envelope changes, until the property gets another value. It
// does the same for each value that a binding gives to the property, whoever has made that. What a
// script assigns, or gives to a new object, is copied once: it may change that for the next owner.
//
// A State, a Transition or a Binding reads a property before it writes there, and later writes what
// it has read. Such a copy stands for the value that the property had when the copy was made.
class DeclaredValues {
public:
    using Pace = ValueFollower::Pace;

    // A property's name is a literal.
    explicit DeclaredValues(Pace pace = Pace::AtOnce) : m_pace(pace) {}

    void begin() { m_declaring = true; }

    // The last value of a property counts. If that is a copy that stands for another value, which
    // has changed since, `value` becomes the other.
    template <class Owner, class Value>
    void note(const char* property, Owner* owner, void (Owner::*setter)(Value*), Value*& value) {
        if (LiveParts::isWriting(value))
            return;
        value = static_cast<Value*>(
            m_parts.asRead(value, property, m_follower ? m_follower->beganAt(property) : 0));
        const bool isPart = isInDeclaration(value);
        if (!m_declaring && !isPart && !m_follower && !ValueFollower::bindingOf(owner, property))
            return;
        const bool isDeclared = isPart || (m_declaring && !ValueFollower::isInitialValue(owner));
        bool goesOn = false;
        value = static_cast<Value*>(follower().note(
            {property, -1}, owner, value, isDeclared, m_pace,
            [owner, setter](QObject* object) { (owner->*setter)(static_cast<Value*>(object)); },
            goesOn));
        if (isPart && !m_declaring)
            m_follower->follow({property, -1});
        if (goesOn)
            value = static_cast<Value*>(m_parts.merged(value, property));
    }

    // The same for an element of a list property, which `replace` puts in the place of the one at
    // that position. Does nothing outside the declaration.
    template <class Owner, class Value>
    void noteElement(const char* property, int position, Owner* owner,
                     void (Owner::*replace)(int, Value*), Value* value, Pace pace = Pace::AtOnce) {
        if (!m_declaring)
            return;
        bool goesOn = false;
        follower().note(
            {property, position}, owner, value, true, pace,
            [owner, replace, position](QObject* object) {
                (owner->*replace)(position, static_cast<Value*>(object));
            },
            goesOn);
    }

    ValueSource source(const char* property) const {
        return m_follower ? m_follower->source(property) : ValueSource();
    }

    // Follows a value before the declaration is complete: whoever names the owner may be complete,
    // and copy it, before.
    void followNow(const char* property) {
        if (m_declaring && m_follower)
            m_follower->follow({property, -1});
    }

    // For a property, or a list, that has since got its value in another way.
    void forget(const char* property) {
        if (m_follower)
            m_follower->forget(std::string_view(property));
    }
    // For an element that was taken out of its list.
    void forgetElement(const QObject* value) {
        if (m_follower)
            m_follower->forget(value);
    }

    // Before the owner uses what is otherwise assigned at the end of the turn.
    void catchUp() const {
        if (m_follower)
            m_follower->assignDue();
    }

    void complete() {
        m_declaring = false;
        if (m_follower)
            m_follower->complete();
    }

    bool isDeclaring() const { return m_declaring; }

private:
    friend class LivePart;
    friend class LiveParts;

    // A grouped object, such as `positionDisplay` in a map, gets values of the map's declaration,
    // but QML doesn't tell it when that is complete. So it follows them from the beginning.
    template <class Value>
    static bool isInDeclaration(const Value* value) {
        if constexpr (requires { value->isInitializing(); })
            return value && value->isInitializing();
        else
            return false;
    }

    ValueFollower& follower() {
        if (!m_follower)
            m_follower = std::make_unique<ValueFollower>();
        return *m_follower;
    }

    const Pace m_pace;
    bool m_declaring = false;
    std::unique_ptr<ValueFollower> m_follower;
    LiveParts m_parts;
};

// An object for whose properties QML declares values.
class DeclaredOwner {
protected:
    explicit DeclaredOwner(DeclaredValues::Pace pace = DeclaredValues::Pace::AtOnce)
        : m_declared(pace) {}
    ~DeclaredOwner() = default;
    Q_DISABLE_COPY_MOVE(DeclaredOwner)

    // A script has read a copy of a value.
    virtual void onCopyRead(QmlObject*) {}

    DeclaredValues m_declared;

private:
    friend class LivePart;
    friend class LiveParts;
};
