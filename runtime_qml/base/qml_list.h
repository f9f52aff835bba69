#pragma once

#include "runtime_qml/base/qml_object.h"
#include "utility_qt/list_owner.h"

#include <QQmlListProperty>

#include <functional>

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
        const bool isInside = self && index >= 0 && index < std::invoke(Count, self);
        return isInside ? std::invoke(At, self, index) : nullptr;
    };
    if constexpr (std::is_null_pointer_v<decltype(Append)>) {
        return List(owner, ListOwner::keyOf(owner), count, at);
    } else {
        return List(
            owner, ListOwner::keyOf(owner),
            [](List* list, Item* item) {
                if (auto* const self = ListOwner::of<Owner>(list))
                    std::invoke(Append, self, item);
            },
            count, at,
            [](List* list) {
                if (auto* const self = ListOwner::of<Owner>(list))
                    std::invoke(Clear, self);
            });
    }
}

// The read-only list property over the QList that the member `Values` of `owner` gives. It is asked
// at every access, so it is never stale. A value gets a new `Wrapper`, as does the empty value for
// an index outside the list; a runtime object gets its `getWrapper`.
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
            const Value value = self ? std::invoke(Values, self).value(index) : Value();
            if constexpr (std::is_pointer_v<Value>)
                return QmlObject::getWrapper<std::remove_pointer_t<Value>, Wrapper>(value);
            else
                return QmlObject::newScriptObject<Wrapper>(value);
        });
}
