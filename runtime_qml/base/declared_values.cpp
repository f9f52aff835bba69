#include "runtime_qml/base/declared_values.h"

#include <QMetaMethod>
#include <QMetaProperty>
#include <QQmlContext>
#include <QQmlEngine>

#include <vector>

void ValueFollower::note(const Place& place, QObject* owner, QObject* value, bool isDeclared,
                         Pace pace, Assign assign) {
    const auto known = m_entries.find(place);
    if (known != m_entries.end() && known->second.value == value)
        return;
    const bool isBound = known != m_entries.end() && known->second.isBound;
    if (!isDeclared && !isBound) {
        if (known != m_entries.end())
            m_entries.erase(known);
        return;
    }
    // QML makes a property's owner the parent of a value that is written in its place.
    const bool isInPlace = value && value->parent() == owner;
    m_entries[place] = {value, std::move(assign), pace, isBound || !isInPlace};
    if (!isDeclared)
        follow(place);
}

void ValueFollower::forget(std::string_view property) {
    std::erase_if(m_entries, [&](const auto& entry) { return entry.first.first == property; });
}

void ValueFollower::forget(const QObject* value) {
    std::erase_if(m_entries, [&](const auto& entry) { return entry.second.value == value; });
}

void ValueFollower::follow(const Place& place) {
    static const QMetaMethod slot =
        staticMetaObject.method(staticMetaObject.indexOfSlot("onValueChanged()"));
    const auto entry = m_entries.find(place);
    QObject* const value = entry != m_entries.end() ? entry->second.value.data() : nullptr;
    // Not what a script has made, which is the root of its own context, or was handed out to one:
    // it may change that for the next owner.
    const QQmlContext* const context = value ? qmlContext(value) : nullptr;
    if (!context || context->contextObject() == value)
        return;
    std::set<int> notifiers;
    const QMetaObject& type = *value->metaObject();
    for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i)
        notifiers.insert(type.property(i).notifySignalIndex());
    notifiers.erase(-1);
    for (const int notifier : notifiers)
        connect(value, type.method(notifier), this, slot, Qt::UniqueConnection);
}

void ValueFollower::complete() {
    std::vector<Place> places;
    for (const auto& [place, entry] : m_entries)
        places.push_back(place);
    const QPointer<ValueFollower> alive(this);
    for (const Place& place : places) {
        assignAgain(place);
        if (!alive)
            return;
        follow(place);
    }
}

void ValueFollower::onValueChanged() {
    std::vector<Place> places;
    for (const auto& [place, entry] : m_entries) {
        if (entry.value != sender())
            continue;
        if (entry.pace == Pace::AtOnce) {
            places.push_back(place);
        } else {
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
    for (const Place& place : std::exchange(m_due, {})) {
        if (alive)
            assignAgain(place);
    }
}

void ValueFollower::assignAgain(const Place& place) {
    const auto found = m_entries.find(place);
    if (found == m_entries.end() || !found->second.value)
        return;
    const Entry entry = found->second; // the handlers of the change may assign another value
    entry.assign(entry.value);
}
