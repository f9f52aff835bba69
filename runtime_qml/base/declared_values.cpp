/*
 * Remembers which objects a property, or a numbered place within it, has held and where they came
 * from, and assigns an object again when it changes. note records an assignment as a Turn in the
 * Entry of its place, and follow connects the change signals of the present source. onValueChanged
 * then assigns at once or collects places in m_due for assignDue. Moments put turns, changes and
 * copies in order. An assignment can run handlers that alter m_entries or delete the follower, so
 * the loops that assign go over copied places and check a QPointer.
 */
#include "runtime_qml/base/declared_values.h"

#include "runtime_qml/base/live_part.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qml/base/script_engine.h"
#include "runtime_qml/base/script_objects.h"

#include <QMetaMethod>
#include <QMetaProperty>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQmlProperty>
#include <private/qqmlbinding_p.h>
#include <private/qqmlproperty_p.h>

#include <algorithm>

namespace {

// Not what a script has made, which is the root of its own context, or was handed out to one.
bool isPartOfDocument(const QObject& value) {
    const QQmlContext* const context = qmlContext(&value);
    return context && context->contextObject() != &value;
}

// A copy that no script has seen.
bool isGivenBack(const QmlObject& copy) {
    return !qmlContext(&copy) && !qjsEngine(&copy);
}

// Only Qt's private part tells a binding from a script.
QQmlAbstractBinding* findBinding(QObject* owner, std::string_view property) {
    const QString name = QString::fromLatin1(property.data(), int(property.size()));
    // An object without a QML context has no bindings to look for.
    return qmlContext(owner) ? QQmlPropertyPrivate::binding(QQmlProperty(owner, name)) : nullptr;
}

} // namespace

bool ValueFollower::isInitialValue(const QObject* owner) {
    return QmlUtility::isSettingProperties ||
           ScriptEngine::isSettingInitialValues(qjsEngine(owner));
}

const void* ValueFollower::bindingOf(QObject* owner, std::string_view property) {
    return findBinding(owner, property);
}

void ValueFollower::evaluateAgain(QObject* owner, std::string_view property) {
    QQmlAbstractBinding* const binding = findBinding(owner, property);
    // The proxy stands for bindings to parts of a value type and is no QQmlBinding, so the cast
    // would be wrong for it.
    if (binding && !binding->isValueTypeProxy())
        static_cast<QQmlBinding*>(binding)->update();
}

// An object that a script made and assigned without a binding is not followed: its later changes
// do not reach the place.
bool ValueFollower::isFollowed(const Turn& turn) {
    return turn.source && (turn.binding || isPartOfDocument(*turn.source));
}

// Makes `turn` the present one and returns whether the same binding goes on. If it does, or if
// neither the last turn nor this one has a binding or a source, the new turn replaces the last and
// keeps its beginning.
bool ValueFollower::Entry::begin(Turn turn) {
    turn.began = turn.changed = nextMoment();
    const bool goesOn = !turns.empty() && turns.back().binding == turn.binding &&
                        (turn.binding || (!turn.source && !turns.back().source));
    if (goesOn) {
        turn.began = turns.back().began;
        turns.pop_back();
    }
    turns.push_back(std::move(turn));
    const bool isSame = goesOn && turns.back().binding;
    constexpr std::size_t mostTurns = 16;
    if (turns.size() <= mostTurns)
        return isSame;
    // What a binding gave is given back only within a moment, by a Transition.
    const auto last = turns.end() - 1;
    // The oldest turn of a binding goes first, but not the one just added. If there is no other,
    // the oldest of all goes.
    const auto oldest =
        std::find_if(turns.begin(), last, [](const Turn& past) { return past.binding; });
    const auto next = turns.erase(oldest == last ? turns.begin() : oldest);
    // The removal may bring two turns of one source together: A, binding, A becomes A, A. The
    // later is dropped, so that A counts from its first beginning.
    if (next != turns.begin() && next != turns.end() && !next->binding && !(next - 1)->binding &&
        next->source == (next - 1)->source)
        turns.erase(next);
    return isSame;
}

// Records that the place gets `value` and returns the object to use: `value` itself, or the source
// of a copy if that has changed since. `goesOn` tells that the place already had this object or
// that the same binding still gives it. The characters of the name must outlive the entry, whose
// key only refers to them.
QObject* ValueFollower::note(const Place& place, QObject* owner, QObject* value, bool isDeclared,
                             Pace pace, Assign assign, bool& goesOn) {
    Entry& entry = m_entries[place];
    goesOn = value && entry.source() == value;
    if (goesOn)
        return value;
    Turn turn;
    turn.binding = place.second < 0 ? bindingOf(owner, place.first) : nullptr;
    if (isDeclared || turn.binding) {
        turn.source = value;
    } else {
        const auto* const copy = qobject_cast<const QmlObject*>(value);
        const Moment made = copy ? copy->madeAt() : 0;
        const bool isBack = copy && isGivenBack(*copy);
        // Looks from the newest turn backwards. With A since moment 3 and B since 7, a copy made
        // at 5 belongs to A. If A changed at 6, the copy is out of date and A itself is used; if
        // at 4, the copy stays. Either way the place takes up the turn of A again. An object that
        // is no such copy is found by identity, among turns without a binding.
        const auto then =
            std::find_if(entry.turns.rbegin(), entry.turns.rend(), [&](const Turn& past) {
                return isBack ? past.began < made : !past.binding && past.source == value;
            });
        if (then != entry.turns.rend() && then->source) {
            turn = *then;
            if (then->changed > made)
                value = then->source;
        }
    }
    goesOn = entry.begin(std::move(turn));
    if (const auto* const values = dynamic_cast<const DeclaredOwner*>(owner);
        values && place.second < 0) {
        entry.assign = [=](QObject* object) {
            LivePart::assign(*values, place.first.data(), object, assign);
        };
    } else {
        entry.assign = std::move(assign);
    }
    entry.pace = pace;
    // Without a living source in any turn there is nothing to follow or to give back. The erasure
    // ends the life of `entry`, so it must not be used below. A declared value is not followed
    // yet: complete does that.
    if (std::ranges::none_of(entry.turns, [](const Turn& past) { return !past.source.isNull(); }))
        m_entries.erase(place);
    else if (!isDeclared)
        follow(place);
    return value;
}

std::set<int> ValueFollower::changeSignalsOf(const QObject& value) {
    const auto* const known = qobject_cast<const QmlObject*>(&value);
    if (const int any = known ? known->anyChangeSignal() : -1; any >= 0)
        return {any}; // with the others each change would be assigned several times
    std::set<int> notifiers;
    const QMetaObject& type = *value.metaObject();
    // Starts after the properties of QObject itself, so a new objectName assigns nothing. The set
    // keeps a signal that several properties share from being connected twice, and -1 stands for a
    // property without one.
    for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i)
        notifiers.insert(type.property(i).notifySignalIndex());
    notifiers.erase(-1);
    return notifiers;
}

ValueSource ValueFollower::source(std::string_view property) const {
    const auto entry = m_entries.find({property, -1});
    if (entry == m_entries.end() || entry->second.turns.empty())
        return {};
    const Turn& present = entry->second.turns.back();
    return {isFollowed(present) ? present.source.data() : nullptr, present.binding != nullptr};
}

ValueFollower::Moment ValueFollower::beganAt(std::string_view property) const {
    const auto entry = m_entries.find({property, -1});
    return entry == m_entries.end() || entry->second.turns.empty()
               ? 0
               : entry->second.turns.back().began;
}

void ValueFollower::forget(std::string_view property) {
    // Compares the name alone, so the numbered places of the property go as well.
    std::erase_if(m_entries, [&](const auto& entry) { return entry.first.first == property; });
}

void ValueFollower::forget(const QObject* value) {
    std::erase_if(m_entries, [&](const auto& entry) { return entry.second.source() == value; });
}

void ValueFollower::follow(const Place& place) {
    static const QMetaMethod slot =
        staticMetaObject.method(staticMetaObject.indexOfSlot("onValueChanged()"));
    const auto entry = m_entries.find(place);
    if (entry == m_entries.end() || entry->second.turns.empty() ||
        !isFollowed(entry->second.turns.back()))
        return;
    QObject* const value = entry->second.source();
    // Thousands of graphics may share a symbol, and for each Qt would look through the connections
    // of all to tell whether there is one already.
    if (m_connected.size() >= m_mostConnected) {
        // Objects that are gone are swept out only when the map has reached its limit, which then
        // grows with what is left: 100 living ones put the next sweep at 208.
        std::erase_if(m_connected, [](const auto& known) { return !known.second; });
        m_mostConnected = 2 * m_connected.size() + 8;
    }
    // A new object may get the address of a deleted one. The QPointer is null then, and the new
    // object is connected like an unknown one.
    if (QPointer<QObject>& known = m_connected[value]; known)
        return;
    else
        known = value;
    for (const int signal : changeSignalsOf(*value))
        connect(value, value->metaObject()->method(signal), this, slot);
}

void ValueFollower::complete() {
    std::vector<Place> places;
    for (const auto& [place, entry] : m_entries)
        places.push_back(place);
    const QPointer<ValueFollower> alive(this);
    for (const Place& place : places) {
        // Assigning comes before following, so all that changed in a declared object until now
        // costs one assignment.
        assignAgain(place);
        if (!alive)
            return;
        follow(place);
    }
}

void ValueFollower::onValueChanged() {
    std::vector<Place> places;
    for (auto& [place, entry] : m_entries) {
        // Past turns are marked too: note needs the moment of the change to tell whether a copy
        // given back later is out of date.
        for (Turn& turn : entry.turns) {
            if (turn.source == sender())
                turn.changed = nextMoment();
        }
        if (entry.source() != sender())
            continue;
        if (entry.pace == Pace::AtOnce) {
            places.push_back(place);
        } else {
            // Only the first place queues a call, and the set holds a place once: five changes
            // before the event loop runs again lead to one assignment.
            if (m_due.empty())
                QMetaObject::invokeMethod(this, &ValueFollower::assignDue, Qt::QueuedConnection);
            m_due.insert(place);
        }
    }
    const QPointer<ValueFollower> alive(this);
    for (const Place& place : places) {
        if (alive)
            assignAgain(place);
    }
}

void ValueFollower::assignDue() {
    const QPointer<ValueFollower> alive(this);
    // m_due is emptied before the first assignment, so a change that an assignment causes queues a
    // new call.
    for (const Place& place : std::exchange(m_due, {})) {
        if (alive)
            assignAgain(place);
    }
}

void ValueFollower::assignAgain(const Place& place) {
    // Since the place was collected, an earlier assignment may have removed its entry, or its
    // object may have been deleted.
    const auto found = m_entries.find(place);
    if (found == m_entries.end() || !found->second.source())
        return;
    const Assign assign = found->second.assign; // the handlers of the change may assign another
    assign(found->second.source());
}
