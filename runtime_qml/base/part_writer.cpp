#include "runtime_qml/base/part_writer.h"

#include "runtime_qml/base/qml_object.h"
#include "runtime_qml/base/script_references.h"

#include <QQmlEngine>
#include <QQmlInfo>
#include <private/qobject_p.h>
#include <private/qqmlbinding_p.h>
#include <private/qqmldata_p.h>
#include <private/qqmlengine_p.h>
#include <private/qqmlpropertycache_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4stackframe_p.h>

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

// The property of a copy that tells that it is given to an element.
constexpr char isTarget[] = "_isTarget";

// An animation whose target is `graphic.symbol` has no hold of that copy, and would write to it
// after its end. So what a binding reads to give an element an object is kept as long as the
// element.
void keepForElement(QObject* part, QJSEngine* engine) {
    const auto* const qmlEngine = QQmlEnginePrivate::get(engine->handle());
    const auto* const capture = qmlEngine ? qmlEngine->propertyCapture : nullptr;
    const auto* const binding =
        capture ? dynamic_cast<const QQmlBinding*>(capture->expression) : nullptr;
    QObject* const element = binding ? binding->targetObject() : nullptr;
    const QQmlData* const data = element ? QQmlData::get(element) : nullptr;
    if (!data || !data->propertyCache || qobject_cast<QmlObject*>(element)) // which copies the part
        return;
    const int index = binding->targetPropertyIndex().coreIndex();
    const QQmlPropertyData* const property = data->propertyCache->property(index);
    if (!property || !(property->isQObject() || property->isQList()))
        return;
    // A property that an app has declared keeps its object, which is the app's own.
    const QMetaObject* const type = element->metaObject()->property(index).enclosingMetaObject();
    if (!type || QByteArray(type->className()).contains("_QML"))
        return;
    part->setProperty(isTarget, true);
    ScriptReferences::of(element, "keptParts").keepLatest({QVariant::fromValue(part)}, engine);
}

// For an element that has the copy itself as its target.
void warnOfCopy(const QObject* owner, const QMetaProperty& property) {
    static std::set<std::pair<QString, QString>> told;
    const QString name = property.name();
    if (told.emplace(property.enclosingMetaObject()->className(), name).second) {
        qmlWarning(owner).noquote()
            << QString("An animation, a Binding or a State changes only a copy of this object's "
                       "%1. Its target should be the object, and its property \"%1.<name>\".")
                   .arg(name);
    }
}

// The property of a copy that takes initial values. It is the object that stands for the value in
// the declaration, or null.
constexpr char declaredValue[] = "_declared";

// The initial values that createObject or a Loader is given are set by way of the JavaScript
// engine, though no function of a script does it: what runs there is still the caller.
bool isSettingInitialValues(const QJSEngine* engine) {
    const auto* const frame = engine ? engine->handle()->currentStackFrame : nullptr;
    return frame && frame->v4Function == (frame->parent ? frame->parent->v4Function : nullptr);
}

// Stands on a copy for a binding of the declared object. Qt removes it when it sets that property,
// and the binding goes with it, which would otherwise give its own value later.
class BindingStandIn : public QQmlAbstractBinding {
public:
    BindingStandIn(QObject* copy, QQmlAbstractBinding* binding) : m_binding(binding) {
        m_target = copy;
        m_targetIndex = binding->targetPropertyIndex();
    }

    void setEnabled(bool isEnabled, QQmlPropertyData::WriteFlags) override {
        if (!isEnabled)
            m_binding->removeFromObject();
    }

private:
    const Ptr m_binding;
};

} // namespace

PartWriter::PartWriter(QmlObject* part, QObject* owner, const char* property)
    : QObject(part), m_owner(owner), m_isKept(qjsEngine(part)), m_pointers(pointersTo(*part)),
      m_property(owner->metaObject()->property(owner->metaObject()->indexOfProperty(property))) {
    static const int partChanged = staticMetaObject.indexOfSlot("onPartChanged()");
    static const int valueChanged = staticMetaObject.indexOfSlot("onValueChanged()");
    constexpr int anySignal = -1; // takes a tenth of the time, and scripts read many copies
    QMetaObject::connect(part, anySignal, this, partChanged);
    QMetaObject::connect(owner, m_property.notifySignalIndex(), this, valueChanged);
    QJSEngine* const engine = qjsEngine(owner);
    if (engine)
        keepForElement(part, engine);
    if (!isSettingInitialValues(engine))
        return;

    const QVariant outer = owner->property(declaredValue); // as for "symbol.outline.width"
    const auto* const declaring =
        qobject_cast<QmlObject*>(outer.isValid() ? outer.value<QObject*>() : owner);
    if (!outer.isValid() && !(declaring && declaring->isInitializing()))
        return;
    QObject* const declared = declaring ? declaring->m_declared.declaredInPlace(property) : nullptr;
    part->setProperty(declaredValue, QVariant::fromValue(declared));
    const QQmlData* const data = declared ? QQmlData::get(declared) : nullptr;
    for (auto* binding = data ? data->bindings : nullptr; binding; binding = binding->nextBinding())
        (new BindingStandIn(part, binding))->addToObject();
}

QmlObject* PartWriter::part() const {
    return static_cast<QmlObject*>(parent());
}

// Of one that is kept for scripts, only a pointer tells whether Qt writes to it.
bool PartWriter::isScripts() const {
    if (part()->property(declaredValue).isValid())
        return !isSettingInitialValues(qjsEngine(part()));
    return m_isKept ? pointersTo(*part()) <= m_pointers : qjsEngine(part()) != nullptr;
}

void PartWriter::onPartChanged() {
    if (m_isBusy || !knownSignalsOf(*part()).contains(senderSignalIndex()))
        return;
    if (!m_owner || isScripts()) {
        if (m_owner && part()->property(isTarget).toBool())
            warnOfCopy(m_owner, m_property);
        return letGo();
    }
    m_hasWritten = true;
    if (!qjsEngine(part())) // no collector knows of it
        part()->setParent(m_owner);
    const QPointer<QObject> alive(this);
    m_isBusy = true;
    write();
    if (alive)
        m_isBusy = false;
}

// A value that was declared in its place goes on following its bindings, so it gets the change. The
// owner follows it only when the declaration is complete: until then, both get it.
void PartWriter::write() {
    const auto* const owner = qobject_cast<QmlObject*>(m_owner);
    const QVariant initial = part()->property(declaredValue);
    QObject* const declared = initial.isValid() ? initial.value<QObject*>()
                              : owner ? owner->m_declared.declaredInPlace(m_property.name())
                                      : nullptr;
    if (declared && declared->metaObject()->inherits(part()->metaObject()) &&
        static_cast<QmlObject*>(declared)->takeValue(*part()) && !initial.isValid())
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
