#include "runtime_qml/base/part_writer.h"

#include "runtime_qml/base/qml_object.h"

#include <QQmlEngine>
#include <private/qobject_p.h>
#include <private/qqmldata_p.h>

#include <typeindex>
#include <utility>

namespace {

// All copies of a type have the same signals, and it takes long to look for them.
const std::set<int>& knownSignalsOf(const QmlObject& part) {
    static std::map<std::type_index, std::set<int>> known;
    const auto found = known.find(typeid(part));
    return found != known.end() ? found->second
                                : known[typeid(part)] = ValueFollower::changeSignalsOf(part);
}

// A QQmlProperty, by which Qt writes, has a QPointer to its object. The object counts as one.
int pointersTo(QObject& part) {
    const auto* const pointers = QObjectPrivate::get(&part)->sharedRefcount.loadAcquire();
    return pointers ? pointers->weakref.loadRelaxed() : 1;
}

} // namespace

PartWriter::PartWriter(QmlObject* part, QObject* owner, const char* property)
    : QObject(part), m_owner(owner), m_isKept(qjsEngine(part)), m_pointers(pointersTo(*part)),
      m_property(owner->metaObject()->property(owner->metaObject()->indexOfProperty(property))) {
    static const int partChanged = staticMetaObject.indexOfSlot("onPartChanged()");
    static const int valueChanged = staticMetaObject.indexOfSlot("onValueChanged()");
    constexpr int anySignal = -1; // takes a tenth of the time, and scripts read many copies
    QMetaObject::connect(part, anySignal, this, partChanged);
    QMetaObject::connect(owner, m_property.notifySignalIndex(), this, valueChanged);
}

QmlObject* PartWriter::part() const {
    return static_cast<QmlObject*>(parent());
}

// Of one that is kept for scripts, only a pointer tells whether Qt writes to it.
bool PartWriter::isScripts() const {
    return m_isKept ? pointersTo(*part()) <= m_pointers : qjsEngine(part()) != nullptr;
}

void PartWriter::onPartChanged() {
    if (m_isBusy || !knownSignalsOf(*part()).contains(senderSignalIndex()))
        return;
    if (!m_owner || isScripts())
        return letGo();
    m_hasWritten = true;
    if (!m_isKept) // no collector knows of it
        part()->setParent(m_owner);
    const QPointer<QObject> alive(this);
    m_isBusy = true;
    write();
    if (alive)
        m_isBusy = false;
}

// A value that was declared in its place goes on following its bindings, so it gets the change.
void PartWriter::write() {
    auto* const owner = qobject_cast<QmlObject*>(m_owner);
    QObject* const declared =
        owner ? owner->m_declared.declaredInPlace(m_property.name()) : nullptr;
    if (declared && declared->metaObject()->inherits(part()->metaObject()) &&
        static_cast<QmlObject*>(declared)->takeValue(*part()))
        return;
    QObject* const value = part();
    const QObject* const former = std::exchange(s_written, value);
    m_property.write(m_owner, QVariant(m_property.userType(), &value));
    s_written = former;
}

void PartWriter::onValueChanged() {
    if (m_isBusy)
        return;
    if (isScripts())
        return letGo();
    const QQmlData* const data = QQmlData::get(part());
    const bool isInUse =
        pointersTo(*part()) > m_pointers || (data && (data->bindings || data->signalHandlers));
    if (!isInUse) // though what Qt has not written to, it may hold without a pointer
        return m_hasWritten ? part()->deleteLater() : letGo();
    const std::unique_ptr<QObject> value(m_property.read(m_owner).value<QObject*>());
    const QPointer<QObject> alive(this);
    m_isBusy = true;
    const bool isSameKind = value && part()->metaObject()->inherits(value->metaObject()) &&
                            part()->takeValue(static_cast<QmlObject&>(*value));
    if (!alive)
        return;
    m_isBusy = false;
    if (!isSameKind)
        letGo();
}

void PartWriter::letGo() {
    part()->disconnect(this);
    if (m_owner)
        m_owner->disconnect(this);
    m_owner = nullptr;
    deleteLater();
}
