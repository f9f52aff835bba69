#pragma once

#include "runtime_qml/base/script_references.h"

#include <functional>
#include <typeinfo>

// A list property is empty, and ignores what is appended, once its owner is gone.

// The list property over members of `owner`: `int count()`, `Item* at(int)` and, for one that QML
// may declare and assign, `append(Item*)` and `clear()`. An index outside the list gives null.
template <auto Count, auto At, auto Append = nullptr, auto Clear = nullptr, class Owner>
auto objectList(Owner* owner) {
    using Item = std::remove_pointer_t<std::invoke_result_t<decltype(At), Owner*, int>>;
    using List = QQmlListProperty<Item>;
    const auto count = [](List* list) -> int {
        auto* const self = ListOwner::of<Owner>(list);
        return self ? std::invoke(Count, self) : 0;
    };
    const auto at = [](List* list, int index) -> Item* {
        auto* const self = ListOwner::of<Owner>(list);
        if (!self || index < 0 || index >= std::invoke(Count, self))
            return nullptr;
        Item* const item = std::invoke(At, self, index);
        ScriptReferences::announce(item, self); // Qt reads lists by itself too
        return item;
    };
    if constexpr (std::is_null_pointer_v<decltype(Append)>) {
        return List(owner, ListOwner::keyOf(owner), count, at);
    } else {
        const auto append = [](List* list, Item* item) {
            // A script's `push` passes on objects of any type.
            QObject* const given = item;
            if (given && !qobject_cast<Item*>(given))
                qWarning("A list of %s takes no %s.", Item::staticMetaObject.className(),
                         given->metaObject()->className());
            else if (auto* const self = ListOwner::of<Owner>(list))
                std::invoke(Append, self, item);
        };
        typename List::ClearFunction clear = nullptr;
        if constexpr (!std::is_null_pointer_v<decltype(Clear)>) {
            clear = [](List* list) {
                if (auto* const self = ListOwner::of<Owner>(list))
                    std::invoke(Clear, self);
            };
        }
        return List(owner, ListOwner::keyOf(owner), append, count, at, clear);
    }
}

// The wrapper of an element of a list of `owner`, which `Role` tells from its other lists: that of
// the last call, while it still stands for `value`. So `owner` keeps it, because a view does not:
// the objects of its rows would be gone at the next collection.
template <class Wrapper, auto Role, class Value>
Wrapper* listElement(QObject* owner, int index, const Value& value) {
    const auto make = [&] {
        if constexpr (std::is_pointer_v<Value>)
            return QmlObject::getWrapper<std::remove_pointer_t<Value>, Wrapper>(value);
        else
            return QmlObject::newScriptObject<Wrapper>(value);
    };
    if constexpr (Wrapper::wrapperCaching == QmlObject::WrapperCachingEnabled) {
        return make();
    } else {
        static const char* const role = typeid(std::integral_constant<decltype(Role), Role>).name();
        const auto isCurrent = [&](const Wrapper& wrapper) {
            if constexpr (std::is_pointer_v<Value>)
                return wrapper.rtObject() == value;
            else
                return wrapper.rtValue() == value;
        };
        return ScriptReferences::attached<KeptWrappers<Wrapper>>(owner, role)
            .at(owner, index, isCurrent, make);
    }
}

// The read-only list property over the QList that the member `Values` of `owner` gives. It is asked
// at every access, so it is never stale. An index outside the list gives null, or a wrapper of the
// empty value.
template <class Wrapper, auto Values, class Owner>
QQmlListProperty<Wrapper> valueList(Owner* owner) {
    using List = QQmlListProperty<Wrapper>;
    using Value =
        typename std::remove_cvref_t<std::invoke_result_t<decltype(Values), Owner*>>::value_type;
    return List(
        owner, ListOwner::keyOf(owner),
        [](List* list) -> int {
            auto* const self = ListOwner::of<Owner>(list);
            return self ? std::invoke(Values, self).size() : 0;
        },
        [](List* list, int index) -> Wrapper* {
            auto* const self = ListOwner::of<Owner>(list);
            if (self) {
                const auto& values = std::invoke(Values, self);
                if (index >= 0 && index < int(values.size()))
                    return listElement<Wrapper, Values>(self, index, Value(values[index]));
            }
            if constexpr (std::is_pointer_v<Value>)
                return nullptr;
            else
                return QmlObject::newScriptObject<Wrapper>(Value());
        });
}
