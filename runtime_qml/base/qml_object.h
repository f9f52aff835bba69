#pragma once

#include "runtime_qml/base/declared_values.h"
#include "runtime_qml/base/qml_error.h"
#include "runtime_qml/base/qml_property.h"
#include "runtime_qml/base/value_readers.h"
#include "runtime_qt/core/enum_cast.h"

#include <QMetaMethod>
#include <QMetaProperty>
#include <QPointer>
#include <QQmlEngine>
#include <QQmlParserStatus>
#include <QVariantMap>

#include <exception>
#include <functional>
#include <optional>

namespace QV4 {
struct ExecutionEngine;
}

inline constexpr char S_FROM_JSON_PROPERTY_REQUIRED[] =
    "The %1 property must be set before accessing the json WRITE property for this object.";

// The QML type RuntimeObject is the base of nearly all types of this module. Many of them have a
// member `json`, which is the object as plain script data, to store it or to send it: what is
// written there is read into the object. Objects in that count as their own `json`. Where it can
// only be written, reading gives an empty object, and a warning if `KartixRuntime.loggingEnabled`
// is on.
//
// Most wrappers are made anew for every hand-over and left to the script's collector. Those of the
// caching kind are one for each runtime object, so that QML sees a stable identity. Such a class
// passes WrapperCachingEnabled to the constructor of QmlObject and redeclares `wrapperCaching` to
// match. All are for the GUI thread.
class QmlObject : public QObject, public QQmlParserStatus, public DeclaredOwner {
    Q_OBJECT
    Q_INTERFACES(QQmlParserStatus)
    // The type's name, such as "Point".
    Q_PROPERTY(QString objectType READ objectType CONSTANT)
    // The engine asks so what scripts see in the place of the object.
    Q_CLASSINFO("qt_QmlJSWrapperFactoryMethod", "wrap(QV4::ExecutionEngine*)")

public:
    enum WrapperCaching : quint8 { WrapperCachingDisabled = 0, WrapperCachingEnabled = 1 };
    static constexpr WrapperCaching wrapperCaching = WrapperCachingDisabled;

    explicit QmlObject(QObject* parent = nullptr, WrapperCaching caching = WrapperCachingDisabled)
        : QObject(parent), m_caching(caching) {}
    ~QmlObject() override;

    static QString objectType(const QObject* object); // empty for null
    // What a script has given, for the text of a refusal.
    static QString described(const QVariant& value);
    // For a method that got null. QML gives that for a plain object, too, without a word.
    static QString refusalOfNull(const QMetaObject& neededType);
    QString objectType() const { return objectType(this); }
    // A text for logs, whose form depends on the type.
    Q_INVOKABLE virtual QString toText() const;
    // Logs all properties, if `KartixRuntime.loggingEnabled` is on.
    Q_INVOKABLE void dump() const;
    // What JSON.stringify writes: the object's `json`, or just its type if it has none. A value
    // whose `json` can only be written, such as an error, gives its texts and numbers.
    Q_INVOKABLE virtual QVariantMap toJSON() const;

    void classBegin() override { m_declared.begin(); }
    void componentComplete() override;
    // Whether QML is still assigning the declared properties.
    bool isInitializing() const { return m_declared.isDeclaring(); }
    ValueFollower::Moment madeAt() const { return m_madeAt; }

    // A class that offers JSON overrides `toJsonString`, perhaps `setJson`, and declares the
    // property `json`, which is written by `writeJson`. Without that, both accessors only warn.
    virtual QString toJsonString() const { return {}; }
    virtual QVariantMap json() const;
    virtual void setJson(const QVariantMap& json);
    // `json` for the property of that name: a binding to it follows all properties.
    QVariantMap followedJson() const {
        noteReader();
        return json();
    }
    // `setJson` for what a script writes, which may hold objects: they count as their own JSON.
    // What the object has already changes nothing.
    void writeJson(const QVariantMap& json);

    // The writable properties, enumerations by their keys. Writing skips all other names.
    virtual QVariantMap properties() const;
    virtual void setProperties(const QVariantMap& properties);
    // All readable properties that are not null.
    virtual QVariantMap toVariantMap() const;

    // Null for a wrapper that holds a value.
    virtual QObject* rtObject() const { return nullptr; }

    // --- Handing objects to QML

    // A new object, without a parent, that the script's collector deletes.
    template <class Wrapper, class... Arguments>
    static Wrapper* newScriptObject(Arguments&&... arguments) {
        auto* wrapper = new Wrapper(std::forward<Arguments>(arguments)...);
        QQmlEngine::setObjectOwnership(wrapper, QQmlEngine::JavaScriptOwnership);
        return wrapper;
    }

    // For the getter of a writable property of `owner`: what to give for a copy of its value, which
    // may be null. What Qt itself writes to that, as for "symbol.color" in a State, reaches
    // `owner`.
    template <class Part, class Owner>
    static Part* writablePart(const Owner* owner, const char* property, Part* copy) {
        auto* const writable = const_cast<Owner*>(owner);
        return static_cast<Part*>(LiveParts::given(copy, writable, writable, property));
    }

    // The wrapper that a caching class already has for the object, else `createNewWrapper`.
    template <class Runtime, class Wrapper>
    static Wrapper* getWrapper(QObject* rtObject, QObject* parent = nullptr) {
        if constexpr (Wrapper::wrapperCaching == WrapperCachingEnabled) {
            if (auto* known = qobject_cast<Wrapper*>(qmlObject(rtObject)))
                return known;
        }
        return createNewWrapper<Runtime, Wrapper>(rtObject, parent);
    }

    // `Wrapper(Runtime*, parent)`; null for null. One of the caching kind is deleted after its
    // runtime object, any other by the script's collector.
    template <class Runtime, class Wrapper>
    static Wrapper* createNewWrapper(QObject* rtObject, QObject* parent = nullptr) {
        if (!rtObject)
            return nullptr;
        auto* wrapper = new Wrapper(static_cast<Runtime*>(rtObject), parent);
        Q_ASSERT(wrapper->isCaching() == (Wrapper::wrapperCaching == WrapperCachingEnabled));
        static_cast<QmlObject*>(wrapper)->followRuntimeObject(rtObject);
        return wrapper;
    }

    bool isCaching() const { return m_caching == WrapperCachingEnabled; }

    // The wrapper that a runtime object is tagged with, or null. A wrapper tags one object at a
    // time, and takes the tag along when it goes.
    static QmlObject* qmlObject(const QObject* rtObject);
    static void setQmlObject(QObject* rtObject, QmlObject* wrapper);
    // Notes which wrapper `deleteFromWrapperHash` deletes for the object.
    static void hashWrapper(QObject* rtObject, QObject* wrapper);

    // The parent of wrappers that live as long as the process.
    static QObject* globalLifetimeParent();

    // --- Reflection. Keys are matched without regard to case; what is unknown gives the default,
    // or null.

    static QMetaEnum enumerator(const QMetaObject& metaObject, const char* name);
    static int toEnumValue(const QMetaEnum& enumeration, const QString& key, int defaultValue);
    static int toEnumValue(const QMetaEnum& enumeration, const QVariant& value, int defaultValue);
    static const char* enumValueName(const QMetaEnum& enumeration, int value);

    template <class Value>
    static int toEnumValue(const QMetaObject& metaObject, const char* name, const Value& value,
                           int defaultValue) {
        return toEnumValue(enumerator(metaObject, name), value, defaultValue);
    }
    static const char* enumValueName(const QMetaObject& metaObject, const char* name, int value) {
        return enumValueName(enumerator(metaObject, name), value);
    }

    // The same for the enumerations of this object's own class.
    QMetaEnum enumerator(const char* name) const { return enumerator(*metaObject(), name); }
    template <class Value>
    int toEnumValue(const char* name, const Value& value, int defaultValue) const {
        return toEnumValue(enumerator(name), value, defaultValue);
    }
    const char* enumValueName(const char* name, int value) const {
        return enumValueName(enumerator(name), value);
    }
    const char* enumValueName(const char* name, const QString& key, int defaultValue) const {
        return enumValueName(name, toEnumValue(name, key, defaultValue));
    }

    // Emits each signal that notifies of a property, once, in the order of their declaration.
    // The properties of `base` are left out.
    static void emitPropertiesChanged(QObject* object, const QMetaObject& base);

    // `signal` as SIGNAL() writes it. Who hears all signals at once, as a LivePart, doesn't count.
    bool isSignalConnected(const char* signal) const { return receivers(signal) > 0; }
    using QObject::isSignalConnected;

    bool hasProperty(const char* name) const { return metaProperty(name).isValid(); }
    QMetaProperty metaProperty(const char* name) const;

    bool isChildOf(const QObject* object) const { return object && parent() == object; }
    bool isParentOf(const QObject* object) const { return object && object->parent() == this; }
    QObject* ancestor(const char* className) const;

    // Emits `error`, and logs a warning: one that is always shown if nobody listens to that. A
    // script may keep the error; C++ only until it returns to the event loop.
    virtual void raiseError(QmlEnums::Category category, const QString& description);

    // For the beginning of a method that only tells something about its object: a binding that
    // calls it is evaluated again when the object changes.
    void noteReader() const { areComplete({this}); }
    // The same for all values that a method needs. QML evaluates bindings before all values have
    // been declared. So this may be false, and then the method gives nothing, and no error: the
    // binding calls it again when the values are complete.
    static bool areComplete(std::initializer_list<const QmlObject*> values);

signals:
    // Some types send it after any change, such as geometries, renderers and graphics.
    void objectChanged();
    // The object has refused a call or a value for a property. If nothing handles it, it is logged.
    void error(QmlError* error);

protected slots:
    void deleteFromWrapperHash(QObject* rtObject);

private slots:
    quint64 wrap(QV4::ExecutionEngine* engine);

protected:
    // For a setter to which QML assigned null.
    virtual void setPropertyNullWarning(const char* propertyName) const;

    template <class Value>
    static constexpr bool isOfAnyForm =
        std::is_same_v<Value, QVariant> || std::is_same_v<Value, QVariantMap> ||
        std::is_same_v<Value, QVariantList>;

    // The whole of a plain setter: unless `target` has the value already, sets it and emits
    // `changed`. One of the QmlEnums is cast to the runtime's, and refused if it is no enumerator.
    // Maps, lists and variants pass `acceptPlain`.
    template <class Target, class Getter, class Setter, class Value, class Owner>
    void change(Target&& target, Getter get, Setter set, const Value& value,
                void (Owner::*changed)()) {
        const auto current = std::invoke(get, target);
        if constexpr (std::is_enum_v<Value>) {
            const auto cast = enumCast<std::remove_const_t<decltype(current)>>(value);
            if (cast == current || !acceptEnum(value))
                return;
            std::invoke(set, target, cast);
        } else if constexpr (isOfAnyForm<Value>) {
            const std::optional<QVariant> plain = acceptPlain(value);
            if (!plain || plain->template value<Value>() == current)
                return;
            std::invoke(set, target, plain->template value<Value>());
        } else {
            if (readsAlike(value, current))
                return;
            std::invoke(set, target, value);
        }
        emit(static_cast<Owner*>(this)->*changed)();
        emitDerivedChanged();
    }

    // The end of a setter that has more to do: emits `changed`, unless the property reads as
    // before. Otherwise two objects that follow each other would go on without end. Where nobody
    // listens, nothing is compared. Gives whether it has emitted the signal.
    template <class Value, class Other, class Owner>
    bool tellIfOther(const Value& former, const Other& current, void (Owner::*changed)()) {
        if (!isSignalConnected(QMetaMethod::fromSignal(changed)) || readsAlike(former, current))
            return false;
        emit(static_cast<Owner*>(this)->*changed)();
        return true;
    }

    // Runs `change`, which may change several properties at once, and emits the signals of those
    // that read differently then.
    void changeTogether(std::initializer_list<const char*> properties,
                        const std::function<void()>& change);

    // Takes over the value of another object of the same class. False for a type that has none.
    virtual bool takeValue(const QmlObject&) { return false; }

    // Whether another object of the same class has the same value.
    virtual bool isLike(const QmlObject& other) const;

    // The index of the signal that the type sends after each change, if it has one.
    virtual int anyChangeSignal() const { return -1; }

    // Emits the signals of the properties that follow from others, after `change`.
    virtual void emitDerivedChanged() {}

    // Whether a number from QML is a value of its enumeration. If not, raises an error.
    template <class Enum>
    bool acceptEnum(Enum value) {
        return acceptEnum(QMetaEnum::fromType<Enum>(), value);
    }
    bool acceptEnum(const QMetaEnum& enumeration, int value);

    // What a script has given, as PlainValue reads it. Nothing if that refuses it, which raises an
    // error.
    std::optional<QVariant> acceptPlain(const QVariant& given);

    // The first line of a `setter` that copies from a wrapper. It is called once more when the
    // declaration is complete; null gives a warning, and false. Another object may take the value's
    // place, as `DeclaredValues::note` says.
    template <class Owner, class Wrapper>
    bool acceptObject(const char* property, void (Owner::*setter)(Wrapper*), Wrapper*& value) {
        m_declared.note(property, static_cast<Owner*>(this), setter, value);
        if (!value)
            setPropertyNullWarning(property);
        return value != nullptr;
    }

    // Whether an element was appended to a list property. QML gives null for what the list cannot
    // hold, such as a plain object. That raises an error.
    bool acceptElement(const char* list, const QObject* element);

    void emitPropertiesChanged(const QMetaObject& base = staticMetaObject) {
        emitPropertiesChanged(this, base);
    }

    // Puts `replacement` in the place of a runtime object. The former is deleted later if it is
    // this wrapper's child, and reaches it no more.
    template <class Runtime>
    void replaceRtObject(Runtime*& held, std::type_identity_t<Runtime>* replacement) {
        Runtime* const former = std::exchange(held, replacement);
        if (!former)
            return;
        former->disconnect(this);
        if (isParentOf(former))
            former->deleteLater();
    }

    // For a wrapper that may outlive the runtime object that it shows, and read differently from
    // then on: emits the signals of all properties soon after. Not at once, as the script's
    // collector may be at work.
    void tellEndOf(const QObject* shown) {
        connect(
            shown, &QObject::destroyed, this, [this] { emitPropertiesChanged(); },
            Qt::QueuedConnection);
    }

    // For the runtime object that this wrapper has made or taken on: if it is of the caching kind,
    // it is found again from there, and the collector leaves it alone. Only code that constructs
    // one without a parent, and returns it from an invokable, has to set CppOwnership itself.
    void setupNewRtPtr(QObject* rtObject);

    // Runs `work` on behalf of QML, through which no exception may pass: one that it throws is
    // raised as an error instead, and the result is `failed`.
    template <class Result, class Work>
    Result guarded(Result failed, Work work,
                   QmlEnums::Category category = QmlEnums::CategoryParameter) {
        try {
            return work();
        } catch (const std::exception&) {
            raiseCurrentException(category);
            return failed;
        }
    }

    // The same for work without a result; says whether it came to its end.
    template <class Work>
    bool succeeds(Work work, QmlEnums::Category category = QmlEnums::CategoryParameter) {
        return guarded(
            false,
            [&] {
                work();
                return true;
            },
            category);
    }

    // `guarded` for a method that only tells something about the object.
    template <class Result, class Work>
    Result told(Result failed, Work work) {
        return areComplete({this}) ? guarded(failed, work) : failed;
    }

private:
    friend class LivePart;
    friend class ValueFollower; // for `anyChangeSignal`

    // Without the properties that a declaration in QML has added.
    static const QMetaObject& builtInType(const QObject& object);
    // Whether anything is connected to its signals.
    bool isHeard() const;
    // Whether its JSON is that already.
    bool isJson(const QVariantMap& map) const;

    void raiseCurrentException(QmlEnums::Category category);
    void followRuntimeObject(QObject* rtObject);
    void releaseTag();

    LivePart* m_live = nullptr; // if it was read as a part
    mutable std::unique_ptr<ValueReaders> m_readers;
    QPointer<QObject> m_tagged;
    const ValueFollower::Moment m_madeAt = ValueFollower::nextMoment();
    const WrapperCaching m_caching;
    bool m_hasObjectsInJson = false; // which was written in the declaration
};
