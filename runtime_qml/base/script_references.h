#pragma once

#include "runtime_qml/base/qml_object.h"
#include "utility_qt/list_owner.h"

#include <QHash>
#include <QJSValue>
#include <QQmlListProperty>

#include <concepts>
#include <memory>

// Script references keep objects from the script's collector, as variables of a script would. A
// script can still destroy them.
class ScriptReferences {
public:
    // The references that go with `holder`, under the name `role`.
    static ScriptReferences& of(QObject* holder, const char* role) {
        return attached<ScriptReferences>(holder, role);
    }

    // The same for what consists of references.
    template <class References>
    static References& attached(QObject* holder, const char* role) {
        const auto make = []() -> std::shared_ptr<void> { return std::make_shared<References>(); };
        return *static_cast<References*>(attached(holder, role, make));
    }

    // Does nothing for a null engine: then no collector knows of the object.
    void keep(QObject* object, QJSEngine* engine);

    // Tells the collector of an object that is made for scripts, but that perhaps no script will
    // read. Otherwise nobody would ever delete it.
    static void announce(QObject* object, const QObject* maker) {
        if (QJSEngine* const engine = qjsEngine(maker))
            engine->toScriptValue(object);
    }

    // Keeps these objects, and of the others at most the latest thousand. A list that a method
    // returns may become the model of a view, which would go on using them after their end. Nothing
    // tells when it stops, and a second view may show the list of a second call.
    void keepLatest(const QVariantList& objects, QJSEngine* engine);

    // Keeps the wrapper whose end would be that of `rtObject`, unless `holder` would end with it
    // too.
    void keepOwnerOf(const QObject* rtObject, const QObject* holder);

    void clear() { m_values.clear(); }

private:
    static void* attached(QObject* holder, const char* role, std::shared_ptr<void> (*make)());

    QList<QJSValue> m_values;
};

// The JavaScript array of a list property. Qt would turn a QVariantList into a new one at every
// read, and a loop reads the property for each element that it takes. So it is made when first
// read, and stays until it is cleared.
class KeptArray {
public:
    // `make` gives the list, which is handed out as it is if the owner has no engine.
    QVariant at(const QObject* owner, const auto& make) {
        QJSEngine* const engine = qjsEngine(owner);
        if (!engine)
            return make();
        if (m_array.isUndefined())
            m_array = engine->toScriptValue<QVariantList>(make());
        return QVariant::fromValue(m_array);
    }

    // Appends numbers for a few milliseconds, and tells whether the array has them all. An array of
    // some millions takes a second or two, which is too long for one turn of the event loop.
    bool grow(const QObject* owner, const QList<qint64>& numbers);

    void clear() { *this = {}; }

private:
    QJSValue m_array;
    int m_grown = 0;
};

// A kept wrapper is made when first read, and stays until it is cleared, or a script destroys it.
class KeptWrapper {
public:
    QObject* at(const QObject* owner, const auto& make) {
        if (!m_wrapper) {
            m_wrapper = make();
            m_reference.clear();
            m_reference.keep(m_wrapper, qjsEngine(owner));
        }
        return m_wrapper;
    }
    // Null if there is none now.
    QObject* get() const { return m_wrapper; }
    void clear() { *this = {}; }

private:
    QPointer<QObject> m_wrapper;
    ScriptReferences m_reference;
};

// Kept wrappers are those of a list's elements, made when first read and kept as long as the list's
// owner. A list property does not keep its own object alive, so a view whose model is
// `result.routes[0].routingDirections` would otherwise go blank at the next collection.
template <class Wrapper>
class KeptWrappers {
public:
    using Element = Wrapper;

    // `arguments` are those that a new wrapper is made with.
    template <class... Arguments>
    Wrapper* at(const QObject* owner, int index, const Arguments&... arguments) {
        return at(
            owner, index, [](const Wrapper&) { return true; },
            [&] { return QmlObject::newScriptObject<Wrapper>(arguments...); });
    }

    // `make` gives the wrapper if there is none yet, or none that `isCurrent`.
    Wrapper* at(const QObject* owner, int index, std::predicate<const Wrapper&> auto isCurrent,
                std::invocable auto make) {
        KeptWrapper& kept = m_wrappers[index];
        if (kept.get() && !isCurrent(static_cast<const Wrapper&>(*kept.get())))
            kept.clear();
        return static_cast<Wrapper*>(kept.at(owner, make));
    }

    // For when the values have been replaced.
    void clear() { *this = {}; }

private:
    QHash<int, KeptWrapper> m_wrappers;
};

// The read-only list property over the container that the member `Values` of `owner` gives, with
// the wrappers that its member `Kept` keeps. An index outside it gives a wrapper of the empty
// value.
template <auto Kept, auto Values, class Owner>
auto keptList(Owner* owner) {
    using Wrapper = typename std::remove_reference_t<decltype(owner->*Kept)>::Element;
    using List = QQmlListProperty<Wrapper>;
    return List(
        owner, ListOwner::keyOf(owner),
        [](List* list) -> int {
            auto* const self = ListOwner::of<Owner>(list);
            return self ? int(std::invoke(Values, self).size()) : 0;
        },
        [](List* list, int index) -> Wrapper* {
            auto* const self = ListOwner::of<Owner>(list);
            if (!self)
                return nullptr;
            const auto& values = std::invoke(Values, self);
            if (index < 0 || index >= int(values.size()))
                return QmlObject::newScriptObject<Wrapper>();
            return (self->*Kept).at(self, index, values[index]);
        });
}
