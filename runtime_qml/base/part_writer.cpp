#include "runtime_qml/base/part_writer.h"

#include "runtime_qml/base/qml_object.h"

#include <QFile>
#include <QQmlEngine>
#include <QQmlFile>
#include <QRegularExpression>
#include <QScopedValueRollback>
#include <private/qobject_p.h>
#include <private/qqmlbinding_p.h>
#include <private/qqmldata_p.h>
#include <private/qqmlengine_p.h>
#include <private/qqmlproperty_p.h>
#include <private/qqmlpropertycache_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4qobjectwrapper_p.h>
#include <private/qv4stackframe_p.h>

#include <algorithm>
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

// The element to which a binding gives what is being read now, as in `target: graphic.symbol`.
QObject* elementAtHand(QJSEngine* engine) {
    const auto* const qmlEngine = engine ? QQmlEnginePrivate::get(engine->handle()) : nullptr;
    const auto* const capture = qmlEngine ? qmlEngine->propertyCapture : nullptr;
    const auto* const binding =
        capture ? dynamic_cast<const QQmlBinding*>(capture->expression) : nullptr;
    QObject* const element = binding ? binding->targetObject() : nullptr;
    const QQmlData* const data = element ? QQmlData::get(element) : nullptr;
    if (!data || !data->propertyCache || dynamic_cast<DeclaredOwner*>(element)) // which copies it
        return nullptr;
    const int index = binding->targetPropertyIndex().coreIndex();
    const QQmlPropertyData* const property = data->propertyCache->property(index);
    if (!property || !(property->isQObject() || property->isQList()))
        return nullptr;
    // A property that an app has declared gets a copy, as any script of the app does.
    const QMetaObject* const type = element->metaObject()->property(index).enclosingMetaObject();
    return type && !QByteArray(type->className()).contains("_QML") ? element : nullptr;
}

// The initial values that createObject or a Loader is given are set by way of the JavaScript
// engine, though no function of a script does it: what runs there is still the caller.
bool isSettingInitialValues(const QJSEngine* engine) {
    const auto* const frame = engine ? engine->handle()->currentStackFrame : nullptr;
    return frame && frame->v4Function == (frame->parent ? frame->parent->v4Function : nullptr);
}

// For a copy that nobody gets. If the collector knows of it, that deletes it.
void discard(QmlObject* copy) {
    if (!qjsEngine(copy))
        delete copy;
}

// A script that writes `graphic.symbol.color = "red"` has only changed the copy that it has read,
// and lost it. What it does with one that it has in a variable is its own business.
void warnOfLostChange(const QmlObject& copy, const QMetaProperty& property) {
    const QJSEngine* const engine = qjsEngine(&copy);
    const auto* const frame = engine ? engine->handle()->currentStackFrame : nullptr;
    if (!frame || !frame->v4Function)
        return;
    static std::set<std::pair<QString, int>> known;
    const std::pair place(frame->source(), frame->lineNumber());
    if (!known.insert(place).second)
        return;
    QFile source(QQmlFile::urlToLocalFileOrQrc(place.first));
    if (!source.open(QFile::ReadOnly))
        return;
    for (int line = 1; line < place.second; ++line)
        source.readLine();
    const QString name = property.name();
    const QRegularExpression write("\\." + name + R"((\.\w+)+\s*([-+*/%]?=(?!=)|\+\+|--))");
    if (write.match(source.readLine()).hasMatch()) {
        qWarning().noquote() << QString(
                                    "%1:%2: This changes only a copy of the %3. Change that in a "
                                    "variable, and assign it to the property.")
                                    .arg(place.first)
                                    .arg(place.second)
                                    .arg(name);
    }
}

} // namespace

// Stands on a part for a binding of the declared object. Qt takes it away when it sets that
// property, and a State puts it back when it ends.
class PartWriter::BindingStandIn : public QQmlAbstractBinding {
public:
    BindingStandIn(PartWriter* writer, QObject* declared, QQmlAbstractBinding* binding)
        : m_writer(writer), m_declared(declared), m_binding(binding) {
        m_target = writer->part();
        m_targetIndex = binding->targetPropertyIndex();
    }

    void setEnabled(bool isEnabled, QQmlPropertyData::WriteFlags flags) override {
        if (!m_declared || !m_writer || m_writer->isScripts())
            return;
        if (isEnabled)
            return QQmlPropertyPrivate::setBinding(m_binding.data(), QQmlPropertyPrivate::None,
                                                   flags);
        m_binding->setEnabled(false, flags);
        m_binding->removeFromObject();
    }

private:
    const QPointer<PartWriter> m_writer;
    const QPointer<QObject> m_declared;
    const Ptr m_binding;
};

QmlObject* PartWriter::given(QmlObject* copy, QObject* owner, DeclaredOwner* values,
                             const char* property) {
    if (!copy || s_isCopying)
        return copy;
    QJSEngine* const engine = qjsEngine(owner);
    const auto* const whole = qobject_cast<const QmlObject*>(owner);
    const PartWriter* const around = whole ? whole->m_writer : nullptr;
    const bool isForInitialValues =
        (around ? around->m_isForInitialValues : values->m_declared.isDeclaring()) &&
        isSettingInitialValues(engine);
    if (isForInitialValues) {
        // Setting a property there ends its binding, as it does for all initial values.
        if (QObject* const declared = values->m_declared.declaredInPlace(property)) {
            discard(copy);
            return static_cast<QmlObject*>(declared);
        }
    }
    QObject* const element = elementAtHand(engine);
    const int index = owner->metaObject()->indexOfProperty(property);
    const auto isSameKind = [&](const PartWriter* writer) {
        return writer->part()->metaObject()->inherits(copy->metaObject());
    };
    QVector<PartWriter*>& writers = values->m_writers;
    auto known = std::ranges::find_if(writers, [&](const PartWriter* writer) {
        return writer->m_property.propertyIndex() == index && writer->m_element == element &&
               (!writer->m_isLasting || isSameKind(writer));
    });
    if (known == writers.end())
        known = writers.insert(known, nullptr);
    PartWriter* writer = *known;
    const bool isKnown =
        writer &&
        (writer->m_isLasting || (isSameKind(writer) && !writer->isScripts() && writer->isInUse()));
    if (!isKnown)
        *known = writer = new PartWriter(copy, owner, values, index, element);
    writer->m_isForInitialValues = isForInitialValues;
    if (isKnown)
        writer->give(copy, engine);
    return writer->part();
}

PartWriter::PartWriter(QmlObject* part, QObject* owner, DeclaredOwner* values, int property,
                       QObject* element)
    : QObject(part), m_owner(owner), m_values(values),
      m_property(owner->metaObject()->property(property)), m_element(element),
      m_isKept(qjsEngine(part)), m_isLasting(element), m_pointers(pointersTo(*part)) {
    part->m_writer = this;
    static const int partChanged = staticMetaObject.indexOfSlot("onPartChanged()");
    static const int valueChanged = staticMetaObject.indexOfSlot("onValueChanged()");
    constexpr int anySignal = -1; // takes a tenth of the time, and scripts read many copies
    QMetaObject::connect(part, anySignal, this, partChanged);
    QMetaObject::connect(owner, m_property.notifySignalIndex(), this, valueChanged);
    if (PartWriter* const around = outer())
        ++around->m_pointers; // this one's own
    // An animation has no hold of its target, and would write to it after its end.
    if (element)
        part->setParent(element);
    standInForBindings();
}

PartWriter::~PartWriter() {
    forgetOwner();
}

QmlObject* PartWriter::part() const {
    return static_cast<QmlObject*>(parent());
}

PartWriter* PartWriter::outer() const {
    const auto* const owner = qobject_cast<const QmlObject*>(m_owner);
    return owner ? owner->m_writer : nullptr;
}

QmlObject* PartWriter::declared() const {
    if (!m_owner)
        return nullptr;
    const PartWriter* const around = outer();
    const DeclaredOwner* const values = around ? around->declared() : m_values;
    QObject* const found = values ? values->m_declared.declaredInPlace(m_property.name()) : nullptr;
    return found && found->metaObject()->inherits(part()->metaObject())
               ? static_cast<QmlObject*>(found)
               : nullptr;
}

// Of one that is kept for scripts, only a pointer tells whether Qt writes to it.
bool PartWriter::isScripts() const {
    if (m_isLasting)
        return false;
    if (m_isForInitialValues)
        return !isSettingInitialValues(qjsEngine(part()));
    return m_isKept ? pointersTo(*part()) <= m_pointers : qjsEngine(part()) != nullptr;
}

bool PartWriter::isInUse() const {
    if (m_element || pointersTo(*part()) > m_pointers)
        return true;
    const QQmlData* const data = QQmlData::get(part());
    if (data && data->signalHandlers)
        return true;
    for (auto* binding = data ? data->bindings : nullptr; binding;
         binding = binding->nextBinding()) {
        if (!dynamic_cast<const BindingStandIn*>(binding))
            return true;
    }
    return std::ranges::any_of(part()->m_writers, &PartWriter::isInUse);
}

void PartWriter::standInForBindings() {
    QmlObject* const value = declared();
    const QQmlData* const data = value ? QQmlData::get(value) : nullptr;
    for (auto* binding = data ? data->bindings : nullptr; binding;
         binding = binding->nextBinding()) {
        if (!binding->isValueTypeProxy())
            (new BindingStandIn(this, value, binding))->addToObject();
    }
}

void PartWriter::give(QmlObject* copy, QJSEngine* engine) {
    if (!std::exchange(m_isLasting, true) && !part()->parent())
        part()->setParent(m_owner);
    m_isOther = false;
    if (!m_isBusy) // a binding may read this before the signal of a change has come here
        follow(*copy);
    if (!m_element && !std::exchange(m_isNoted, true)) {
        constexpr std::size_t mostReaders = 8;
        if (m_asRead.size() == mostReaders)
            m_asRead.erase(m_asRead.begin());
        m_asRead.push_back(readCopy());
    }
    QQmlData* const data = QQmlData::get(part(), true);
    if (engine && !m_element && !m_isForInitialValues) {
        // QML asks an object for what scripts see in its place, and that is the copy.
        QV4::ExecutionEngine* const scripts = engine->handle();
        data->jsWrapper.set(scripts, QV4::QObjectWrapper::wrap(scripts, copy));
        data->jsEngineId = scripts->m_engineId;
        return;
    }
    if (m_isForInitialValues)
        data->jsWrapper.clear();
    discard(copy);
}

void PartWriter::onPartChanged() {
    if (m_isBusy || m_isOther || !knownSignalsOf(*part()).contains(senderSignalIndex()))
        return;
    if (!m_owner || isScripts()) {
        if (m_owner)
            warnOfLostChange(*part(), m_property);
        return letGo();
    }
    m_hasWritten = true;
    m_isNoted = false;
    if (!part()->parent() && !qjsEngine(part())) // no collector knows of it
        part()->setParent(m_owner);
    const QPointer<QObject> alive(this);
    m_isBusy = true;
    write();
    if (alive)
        m_isBusy = false;
}

// A value that was declared in its place goes on following its bindings, so it gets the change.
void PartWriter::write() {
    QmlObject* const value = declared();
    if (value && value->takeValue(*part()))
        return;
    QObject* const written = part();
    const QObject* const former = std::exchange(s_written, written);
    m_property.write(m_owner, QVariant(m_property.userType(), &written));
    s_written = former;
}

void PartWriter::onValueChanged() {
    if (m_isBusy)
        return;
    if (isScripts())
        return letGo();
    m_replaced = ValueFollower::nextMoment();
    if (!isInUse()) {
        if (m_isLasting)
            return;
        // What Qt has not written to, it may hold without a pointer.
        return m_hasWritten ? part()->deleteLater() : letGo();
    }
    const std::unique_ptr<QmlObject> value = readCopy();
    m_isOther = !value || !part()->metaObject()->inherits(value->metaObject());
    if (!m_isOther)
        follow(*value);
}

std::unique_ptr<QmlObject> PartWriter::readCopy() const {
    const QScopedValueRollback copying(s_isCopying, true);
    return std::unique_ptr<QmlObject>(m_property.read(m_owner).value<QmlObject*>());
}

QObject* PartWriter::asRead(QObject* value, const QObject* owner, quint64 moment) {
    const auto* const part = qobject_cast<const QmlObject*>(value);
    const PartWriter* const writer = part ? part->m_writer : nullptr;
    if (!writer || writer->m_owner != owner || writer->m_asRead.empty())
        return value;
    const quint64 replaced = moment ? moment : writer->m_replaced;
    const auto& copies = writer->m_asRead;
    const auto then = std::find_if(copies.rbegin(), copies.rend(),
                                   [&](const auto& copy) { return copy->madeAt() < replaced; });
    return then == copies.rend() ? value : then->get();
}

// Tells only of the properties that are other then.
void PartWriter::follow(const QmlObject& value) {
    const QString text = part()->toJsonString();
    if (!text.isEmpty() && text == value.toJsonString())
        return;
    const QMetaObject& type = *value.metaObject();
    std::set<int> changed{part()->anyChangeSignal()};
    for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i) {
        const QMetaProperty property = type.property(i);
        const bool isObject =
            QMetaType::typeFlags(property.userType()) & QMetaType::PointerToQObject;
        if (isObject || qstrcmp(property.name(), "json") == 0 ||
            property.read(part()) != property.read(&value))
            changed.insert(property.notifySignalIndex());
    }
    changed.erase(-1);
    m_isNoted = false;
    const QPointer<PartWriter> alive(this);
    m_isBusy = true;
    {
        const QSignalBlocker silent(part());
        part()->takeValue(value);
    }
    for (const int signal : changed) {
        if (alive)
            type.method(signal).invoke(part(), Qt::DirectConnection);
    }
    if (alive)
        m_isBusy = false;
}

// Deleting this is the quickest way to disconnect it: a loop may have read thousands of copies.
void PartWriter::letGo() {
    part()->m_writer = nullptr;
    delete this;
}

void PartWriter::forgetOwner() {
    if (!m_owner)
        return;
    m_values->m_writers.removeOne(this);
    if (PartWriter* const around = outer())
        --around->m_pointers;
    m_owner = nullptr;
}
