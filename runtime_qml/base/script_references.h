#pragma once

#include "runtime_qml/base/qml_object.h"

#include <QHash>
#include <QJSValue>
#include <QQmlListProperty>

// Script references keep objects from the script's collector, as variables of a script would. A
// script can still destroy them.
class ScriptReferences {
public:
    // Those that go with `holder`, under the name `role`.
    static ScriptReferences& of(QObject* holder, const char* role);

    // Does nothing for a null engine: then no collector knows of the object.
    void keep(QObject* object, QJSEngine* engine);

    // Keeps the wrapper whose end would be that of `rtObject`, unless `holder` would end with it
    // too.
    void keepOwnerOf(const QObject* rtObject, const QObject* holder);

    void clear() { m_values.clear(); }

private:
    QList<QJSValue> m_values;
};

// Kept wrappers are those of a list's elements, made when first read and kept as long as the list's
// owner. A list property does not keep its own object alive, so a view whose model is
// `result.routes[0].routingDirections` would otherwise go blank at the next collection.
template <class Wrapper>
class KeptWrappers {
public:
    template <class Value>
    Wrapper* at(const QObject* owner, int index, const Value& value) {
        QPointer<Wrapper>& wrapper = m_wrappers[index];
        if (!wrapper) {
            wrapper = QmlObject::newScriptObject<Wrapper>(value);
            m_references.keep(wrapper, qjsEngine(owner));
        }
        return wrapper;
    }

    // The read-only list property over the container that the member `Values` of `owner` gives. An
    // index outside it gives a wrapper of the empty value.
    template <auto Values, class Owner>
    QQmlListProperty<Wrapper> list(Owner* owner) {
        using List = QQmlListProperty<Wrapper>;
        return List(
            owner, this,
            [](List* list) {
                return int(std::invoke(Values, static_cast<Owner*>(list->object)).size());
            },
            [](List* list, int index) {
                const auto& values = std::invoke(Values, static_cast<Owner*>(list->object));
                if (index < 0 || index >= int(values.size()))
                    return QmlObject::newScriptObject<Wrapper>();
                return static_cast<KeptWrappers*>(list->data)
                    ->at(list->object, index, values[index]);
            });
    }

    // For when the values have been replaced.
    void clear() { *this = {}; }

private:
    QHash<int, QPointer<Wrapper>> m_wrappers;
    ScriptReferences m_references;
};
