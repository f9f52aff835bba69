#include "runtime_qml/base/declared_values.h"

#include "runtime_qml/base/qml_object.h"

#include <QMetaMethod>
#include <QMetaProperty>
#include <QQmlContext>
#include <QQmlEngine>
#include <QQmlProperty>
#include <private/qqmlproperty_p.h>

#include <vector>

namespace {

// Not what a script has made, which is the root of its own context, or was handed out to one.
bool isPartOfDocument(const QObject& value) {
    const QQmlContext* const context = qmlContext(&value);
    return context && context->contextObject() != &value;
}

// A State, or a Binding, reads a property before it writes there, and later writes what it has
// read: a copy that no script has seen, or has changed.
bool isGivenBack(const QObject& value) {
    const QVariant asRead = value.property(ValueFollower::asRead);
    const auto* const object = asRead.isValid() ? qobject_cast<const QmlObject*>(&value) : nullptr;
    return object ? object->toJsonString() == asRead.toString()
                  : !qmlContext(&value) && !qjsEngine(&value);
}

} // namespace

// Only Qt's private part tells a binding from a script.
bool ValueFollower::isBound(QObject* owner, std::string_view property) {
    const QString name = QString::fromLatin1(property.data(), int(property.size()));
    return qmlContext(owner) && QQmlPropertyPrivate::binding(QQmlProperty(owner, name));
}

QObject* ValueFollower::note(const Place& place, QObject* owner, QObject* value, bool isDeclared,
                             Pace pace, Assign assign) {
    const auto known = m_entries.find(place);
    if (known != m_entries.end() && known->second.value && known->second.value == value)
        return value;
    const bool isBoundNow = place.second < 0 && isBound(owner, place.first);
    QPointer<QObject> declared = known != m_entries.end() ? known->second.declared : nullptr;
    if (isDeclared && !isBoundNow && value && isPartOfDocument(*value))
        declared = value;
    QObject* followed = isDeclared || isBoundNow || value == declared ? value : nullptr;
    if (!followed && declared && value && isGivenBack(*value)) {
        followed = declared;
        if (known->second.changedAway)
            value = declared;
    }
    if (!isDeclared && !followed && !declared) {
        if (known != m_entries.end())
            m_entries.erase(known);
        return value;
    }
    const bool isFollowed = isBoundNow || (followed && followed == declared);
    const bool changedAway =
        followed != declared && known != m_entries.end() && known->second.changedAway;
    m_entries[place] = {followed, declared, std::move(assign), pace, isFollowed, changedAway};
    if (!isDeclared)
        follow(place);
    return value;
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
    if (entry == m_entries.end() || !entry->second.isFollowed || !entry->second.value)
        return;
    QObject* const value = entry->second.value;
    // Thousands of graphics may share a symbol, and for each Qt would look through the connections
    // of all to tell whether there is one already.
    if (m_connected.size() >= m_mostConnected) {
        std::erase_if(m_connected, [](const auto& known) { return !known.second; });
        m_mostConnected = 2 * m_connected.size() + 8;
    }
    if (QPointer<QObject>& known = m_connected[value]; known)
        return;
    else
        known = value;
    std::set<int> notifiers;
    const QMetaObject& type = *value->metaObject();
    for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i)
        notifiers.insert(type.property(i).notifySignalIndex());
    notifiers.erase(-1);
    for (const int notifier : notifiers)
        connect(value, type.method(notifier), this, slot);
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
    for (auto& [place, entry] : m_entries) {
        entry.changedAway |= entry.declared == sender() && entry.value != sender();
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
