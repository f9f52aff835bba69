/*
 * Ties wrappers to runtime objects, turns them into plain data and back, and tells QML what has
 * changed. A tag on the runtime object leads to its wrapper, `m_tagged` leads back, and for the
 * caching kind a table shared by all wrappers says which one goes with a dying object. What a
 * script writes passes `acceptPlain` before it reaches `setJson`, and refusals end in
 * `raiseError`. While QML is still declaring an object, bindings may read it too early, so
 * `componentComplete` has them evaluated again.
 */
#include "runtime_qml/base/qml_object.h"

#include "runtime_qml/base/live_part.h"
#include "runtime_qml/base/qml_debug.h"
#include "runtime_qml/base/script_engine.h"
#include "runtime_qml/base/script_objects.h"
#include "runtime_qml/base/value_conversions.h"
#include "runtime_qt/core/failure_texts.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/secret_utility.h"

#include <mutex>
#include <set>

namespace {

constexpr char wrapperTag[] = "_QmlObject";

// Which wrapper to delete when a runtime object dies.
std::mutex s_wrapperMutex;
// The key serves only as an address, since the object is already being destroyed when its entry is
// taken. The QPointer turns null if the wrapper goes first, so nothing is deleted twice.
QHash<QObject*, QPointer<QObject>> s_wrapperHashTable;

// An invalid property, as `metaProperty` gives for an unknown name, answers no to all of these.
// That is how `setProperties` skips such names.
bool isSetting(const QMetaProperty& property) {
    return property.isReadable() && property.isWritable() && property.isScriptable() &&
           property.isStored();
}

// Whether it holds a text, a number or the like, but no object.
bool isPlain(const QMetaProperty& property) {
    // Registered enumerations and pointers to wrapper classes have ids from QMetaType::User
    // upwards, so they are not plain. Lists and maps of variants lie below it and are.
    const int type = property.userType();
    return qstrcmp(property.name(), "json") != 0 && qstrcmp(property.name(), "objectName") != 0 &&
           type < QMetaType::User && type != QMetaType::QObjectStar;
}

} // namespace

QmlObject::~QmlObject() {
    // Otherwise the runtime object would keep a tag that points to a deleted wrapper.
    releaseTag();
}

const QMetaObject& QmlObject::builtInType(const QObject& object) {
    const QMetaObject* type = object.metaObject();
    // QmlPoint_QML_12, for example, leads to its superclass QmlPoint. Signals and properties that
    // a declaration has added are thus left out.
    while (QByteArray(type->className()).contains("_QML"))
        type = type->superClass();
    return *type;
}

quint64 QmlObject::wrap(QV4::ExecutionEngine* engine) {
    // An object that was read as a part of another may be shown by a different object in this
    // engine; otherwise it stands for itself.
    QmlObject* const shown = m_live ? m_live->shownBy(engine->jsEngine()) : this;
    return ScriptEngine::wrapperOf(engine, this, shown);
}

void QmlObject::componentComplete() {
    // This comes first, so that the bindings evaluated below read the values that the setters have
    // taken over by now.
    m_declared.complete();
    if (std::exchange(m_hasObjectsInJson, false)) // the objects may have got their values since
        ValueFollower::evaluateAgain(this, "json");
    if (m_readers)
        emit m_readers->valueChanged();
}

bool QmlObject::areComplete(std::initializer_list<const QmlObject*> values) {
    bool isForBinding = false;
    bool isWaiting = false;
    for (const QmlObject* const value : values) {
        isWaiting |= value && value->isInitializing();
        // What a script has made, it follows by the property from which it got it.
        if (!value || !qmlContext(value) || !qjsEngine(value))
            continue;
        if (!value->m_readers)
            value->m_readers = std::make_unique<ValueReaders>();
        // The `|=` does not stop at the first hit, so the binding is noted at each value and
        // follows a change of any of them.
        isForBinding |=
            value->m_readers->add(*value, builtInType(*value), value->anyChangeSignal());
    }
    // With one of two values still incomplete, a binding gets false and is evaluated again later.
    // A plain function call gets true, because nothing would repeat it.
    return !isForBinding || !isWaiting;
}

QString QmlObject::objectType(const QObject* object) {
    if (!object)
        return {};
    QString name = object->metaObject()->className();
    // The engine derives a numbered class for a declaration that adds properties or functions.
    if (const int numbered = name.indexOf("_QML_"); numbered > 0)
        name.truncate(numbered);
    // QmlPoint_QML_12 is cut to QmlPoint above, and becomes Point here.
    return name.startsWith("Qml") ? name.mid(3) : name;
}

QString QmlObject::described(const QVariant& value) {
    const QVariant plain = JsonUtility::unwrapped(value);
    if (const auto* const object = plain.value<QObject*>())
        return "a " + objectType(object);
    const QVariant shown = PlainValue(plain).value();
    if (shown.userType() == QMetaType::QVariantList)
        return "a list";
    const QString text = shown.userType() == QMetaType::QVariantMap
                             ? JsonUtility::toString(shown.toMap())
                             : plain.toString();
    // A text of 500 characters is cut to its first 200, and an empty one or null reads as
    // "nothing".
    return text.isEmpty() ? QStringLiteral("nothing") : text.left(200);
}

QString QmlObject::refusalOfNull(const QMetaObject& neededType) {
    return QString("This needs an object of the type %1, not null or a plain object.")
        .arg(QString(neededType.className()).mid(3));
}

QString QmlObject::toText() const {
    return QString("Runtime Object=%1").arg(metaObject()->className());
}

void QmlObject::dump() const {
    QmlUtility::dumpObject(this);
}

// Without it, JSON.stringify would follow the properties, many of which make a new object at every
// read, until the stack overflows.
QVariantMap QmlObject::toJSON() const {
    // Asking for the property first avoids the warning that `json` logs for a type without JSON.
    if (metaObject()->indexOfProperty("json") < 0)
        return {{"objectType", objectType()}};
    QVariantMap map = json();
    if (!map.isEmpty() || !toJsonString().isEmpty())
        return map;
    map.insert("objectType", objectType());
    for (int i = 0; i < metaObject()->propertyCount(); ++i) {
        const QMetaProperty property = metaObject()->property(i);
        // Only plain values are read, so no getter makes a new object here and the recursion
        // cannot begin.
        if (isPlain(property))
            map.insert(property.name(), property.read(this));
    }
    return map;
}

// Some have JSON only to write.
bool QmlObject::isLike(const QmlObject& other) const {
    // Types with JSON are compared by their text alone. The others are compared property by
    // property, for which both objects must be of the same class.
    const QString text = toJsonString();
    if (!text.isEmpty())
        return text == other.toJsonString();
    for (int i = 0; i < metaObject()->propertyCount(); ++i) {
        const QMetaProperty property = metaObject()->property(i);
        if (isPlain(property) && property.read(this) != property.read(&other))
            return false;
    }
    return true;
}

QVariantMap QmlObject::json() const {
    const QString text = toJsonString();
    if (!text.isEmpty())
        return JsonUtility::toVariantMap(text);
    qCWarning(QML_CORE) << Q_FUNC_INFO << "Conversion to JSON is not supported for" << objectType();
    return {};
}

void QmlObject::setJson(const QVariantMap&) {
    raiseError(QmlEnums::CategoryProperty,
               "Assignment from JSON is not supported for " + objectType());
}

void QmlObject::writeJson(const QVariantMap& json) {
    const std::optional<QVariant> plain = acceptPlain(json);
    if (!plain)
        return;
    // A difference means that `acceptPlain` has replaced something, such as an object by its JSON.
    // As that object may still be incomplete, `componentComplete` evaluates the binding again.
    m_hasObjectsInJson = isInitializing() && plain->toMap() != json;
    // The write is skipped only after the declaration, if somebody listens and the JSON is the
    // same. Where nobody listens, no signal could start a loop, and the conversion for the
    // comparison is saved.
    if (isInitializing() || !isHeard() || !isJson(plain->toMap()))
        setJson(plain->toMap());
}

bool QmlObject::isHeard() const {
    const QMetaObject& type = *metaObject();
    // Starting after QObject's own methods keeps listeners to `destroyed` and `objectNameChanged`
    // from counting.
    for (int i = QObject::staticMetaObject.methodCount(); i < type.methodCount(); ++i) {
        if (type.method(i).methodType() == QMetaMethod::Signal && isSignalConnected(type.method(i)))
            return true;
    }
    return false;
}

// Some only warn when their JSON is read.
bool QmlObject::isJson(const QVariantMap& map) const {
    // An empty map never counts as unchanged, so `writeJson` always hands it to `setJson`.
    return !map.isEmpty() && !toJsonString().isEmpty() && map == json();
}

std::optional<QVariant> QmlObject::acceptPlain(const QVariant& given) {
    const PlainValue plain(given);
    if (!plain.isRefused())
        return plain.value();
    raiseError(QmlEnums::CategoryProperty, "The value cannot be read: " + plain.refusal());
    // No value means refused, whereas an optional that holds a null QVariant is an accepted null.
    return std::nullopt;
}

QVariantMap QmlObject::properties() const {
    QVariantMap map;
    for (int i = 0; i < metaObject()->propertyCount(); ++i) {
        const QMetaProperty property = metaObject()->property(i);
        if (isSetting(property) && property.isDesignable())
            map.insert(property.name(), ObjectUtility::read(this, property));
    }
    return map;
}

void QmlObject::setProperties(const QVariantMap& properties) {
    // A QVariantMap is sorted by key, so the setters run in alphabetical order, whatever order the
    // script wrote.
    for (auto entry = properties.begin(); entry != properties.end(); ++entry) {
        const QMetaProperty property = metaProperty(entry.key().toUtf8());
        if (isSetting(property))
            property.write(this, entry.value());
    }
}

QVariantMap QmlObject::toVariantMap() const {
    return ObjectUtility::toVariantMap(this);
}

void QmlObject::setPropertyNullWarning(const char* propertyName) const {
    qCWarning(QML_CORE) << "Null value" << (isInitializing() ? "declaration" : "assignment")
                        << ": objectType=" << objectType() << "propertyName=" << propertyName;
}

bool QmlObject::acceptEnum(const QMetaEnum& enumeration, int value) {
    // A combination of flags without a key of its own is refused as well.
    if (enumeration.valueToKey(value))
        return true;
    raiseError(QmlEnums::CategoryProperty,
               QString("%1 is no value of %2.").arg(value).arg(enumeration.name()));
    return false;
}

bool QmlObject::acceptElement(const char* list, const QObject* element) {
    if (!element) {
        raiseError(QmlEnums::CategoryProperty,
                   QString("%1 takes neither null nor a plain object.").arg(list));
    }
    return element;
}

void QmlObject::emitPropertiesChanged(QObject* object, const QMetaObject& base) {
    const QMetaObject& type = builtInType(*object);
    std::set<int> notifiers;
    // Inherited properties have the lower indexes, so this start skips those of `base`, which must
    // be an ancestor of the type.
    for (int i = base.propertyCount(); i < type.propertyCount(); ++i) {
        if (type.property(i).hasNotifySignal())
            notifiers.insert(type.property(i).notifySignalIndex());
    }
    // The set is sorted by method index and free of duplicates: three properties with one common
    // signal give one emission. The signals must have no parameters, as `invoke` passes none.
    for (const int notifier : notifiers)
        type.method(notifier).invoke(object, Qt::DirectConnection);
}

void QmlObject::changeTogether(std::initializer_list<const char*> properties,
                               const std::function<void()>& change) {
    const QMetaObject& type = builtInType(*this);
    std::vector<std::pair<QMetaProperty, QVariant>> former;
    for (const char* const name : properties) {
        // A misspelt name gives an invalid property, which reads the same before and after and so
        // emits nothing.
        const QMetaProperty property = type.property(type.indexOfProperty(name));
        former.emplace_back(property, property.read(this));
    }
    const QPointer<QObject> alive(this);
    change();
    for (const auto& [property, value] : former) {
        // A handler may delete this object, so `alive` is asked before each read. Two changed
        // properties that share a signal emit it twice, unlike in `emitPropertiesChanged`.
        if (alive && property.read(this) != value)
            property.notifySignal().invoke(this, Qt::DirectConnection);
    }
}

void QmlObject::raiseError(QmlEnums::Category category, const QString& description) {
    if (isSignalConnected(SIGNAL(error(QmlError*)))) {
        qCWarning(QML_CORE) << Q_FUNC_INFO << metaObject()->className()
                            << "Category:" << int(category)
                            << "Description:" << SecretUtility::masked(description);
    } else {
        // This goes to the default category, which rules for the Kartix.Runtime categories do not
        // silence.
        qWarning().noquote() << objectType() + ':' << SecretUtility::masked(description);
    }
    const QPointer<QmlError> raised = newScriptObject<QmlError>(category, description);
    emit error(raised);
    if (raised && !qjsEngine(raised)) // no script has seen it, so no collector will
        raised->deleteLater();
}

void QmlObject::raiseCurrentException(QmlEnums::Category category) {
    // Call this only inside a catch block, as `guarded` does, since elsewhere there is no current
    // exception.
    raiseError(category, VorlRuntimeQt::message_of_current_exception());
}

QmlObject* QmlObject::qmlObject(const QObject* rtObject) {
    return rtObject ? rtObject->property(wrapperTag).value<QmlObject*>() : nullptr;
}

void QmlObject::setQmlObject(QObject* rtObject, QmlObject* wrapper) {
    if (!rtObject) {
        qCWarning(QML_CORE) << "Null rtObject value";
        return;
    }
    if (wrapper && wrapper->m_tagged != rtObject) {
        // The old tag has to go before `m_tagged` is overwritten, because `releaseTag` works on
        // it. For the same object this is skipped, which keeps its table entry and connection.
        wrapper->releaseTag();
        wrapper->m_tagged = rtObject;
    }
    rtObject->setProperty(wrapperTag, QVariant::fromValue(wrapper));
}

void QmlObject::releaseTag() {
    if (!m_tagged)
        return;
    // Another wrapper may have tagged the object since, so the tag, like the table entry below, is
    // removed only if it is still this wrapper's.
    if (qmlObject(m_tagged) == this)
        m_tagged->setProperty(wrapperTag, QVariant());
    disconnect(m_tagged, &QObject::destroyed, this, &QmlObject::deleteFromWrapperHash);
    const std::lock_guard lock(s_wrapperMutex);
    if (s_wrapperHashTable.value(m_tagged) == this)
        s_wrapperHashTable.remove(m_tagged);
}

void QmlObject::hashWrapper(QObject* rtObject, QObject* wrapper) {
    const std::lock_guard lock(s_wrapperMutex);
    s_wrapperHashTable.insert(rtObject, wrapper);
}

void QmlObject::deleteFromWrapperHash(QObject* rtObject) {
    const std::lock_guard lock(s_wrapperMutex);
    if (QObject* wrapper = s_wrapperHashTable.take(rtObject))
        wrapper->deleteLater();
}

void QmlObject::setupNewRtPtr(QObject* rtObject) {
    if (!isCaching())
        return;
    setQmlObject(rtObject, this);
    // Otherwise the engine may be constructing this wrapper, and would overwrite and leak the
    // record that holds the ownership.
    if (parent() || qjsEngine(this))
        QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
}

void QmlObject::followRuntimeObject(QObject* rtObject) {
    if (!isCaching()) {
        QQmlEngine::setObjectOwnership(this, QQmlEngine::JavaScriptOwnership);
        return;
    }
    setQmlObject(rtObject, this);
    QQmlEngine::setObjectOwnership(this, QQmlEngine::CppOwnership);
    hashWrapper(rtObject, this);
    connect(rtObject, &QObject::destroyed, this, &QmlObject::deleteFromWrapperHash);
}

QObject* QmlObject::globalLifetimeParent() {
    static QObject parent;
    return &parent;
}

QMetaEnum QmlObject::enumerator(const QMetaObject& metaObject, const char* name) {
    for (int i = 0; i < metaObject.enumeratorCount(); ++i) {
        if (qstrcmp(metaObject.enumerator(i).name(), name) == 0)
            return metaObject.enumerator(i);
    }
    return {};
}

int QmlObject::toEnumValue(const QMetaEnum& enumeration, const QString& key, int defaultValue) {
    for (int i = 0; i < enumeration.keyCount(); ++i) {
        if (key.compare(QLatin1String(enumeration.key(i)), Qt::CaseInsensitive) == 0)
            return enumeration.value(i);
    }
    return defaultValue;
}

int QmlObject::toEnumValue(const QMetaEnum& enumeration, const QVariant& value, int defaultValue) {
    bool isNumber = false;
    const int number = value.toInt(&isNumber);
    if (!isNumber)
        return toEnumValue(enumeration, value.toString(), defaultValue);
    return enumValueName(enumeration, number) ? number : defaultValue;
}

const char* QmlObject::enumValueName(const QMetaEnum& enumeration, int value) {
    return enumeration.valueToKey(value);
}

QMetaProperty QmlObject::metaProperty(const char* name) const {
    return metaObject()->property(metaObject()->indexOfProperty(name));
}

QObject* QmlObject::ancestor(const char* className) const {
    return ObjectUtility::ancestor(this, className);
}
