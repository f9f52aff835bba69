#pragma once

#include "runtime_qml/base/qml_object.h"

#include <QQmlListProperty>

#include <functional>

// The list property over members of `owner`: `int count()`, `Item* at(int)` and, for one that QML
// may declare and assign, `append(Item*)` and `clear()`. An index outside the list gives null.
template <auto Count, auto At, auto Append = nullptr, auto Clear = nullptr, class Owner>
auto objectList(Owner* owner) {
    using Item = std::remove_pointer_t<std::invoke_result_t<decltype(At), Owner*, int>>;
    using List = QQmlListProperty<Item>;
    const auto count = [](List* list) -> int {
        return std::invoke(Count, static_cast<Owner*>(list->object));
    };
    const auto at = [](List* list, int index) -> Item* {
        auto* const self = static_cast<Owner*>(list->object);
        const bool isInside = index >= 0 && index < std::invoke(Count, self);
        return isInside ? std::invoke(At, self, index) : nullptr;
    };
    if constexpr (std::is_null_pointer_v<decltype(Append)>) {
        return List(owner, nullptr, count, at);
    } else {
        return List(
            owner, nullptr,
            [](List* list, Item* item) {
                std::invoke(Append, static_cast<Owner*>(list->object), item);
            },
            count, at, [](List* list) { std::invoke(Clear, static_cast<Owner*>(list->object)); });
    }
}

// The read-only list property over the QList that the member `Values` of `owner` gives. It is asked
// at every access, so it is never stale. A value gets a new `Wrapper`, as does the empty value for
// an index outside the list; a runtime object gets its `getWrapper`.
template <class Wrapper, auto Values, class Owner>
QQmlListProperty<Wrapper> valueList(Owner* owner) {
    using List = QQmlListProperty<Wrapper>;
    return List(
        owner, nullptr,
        [](List* list) -> int {
            return std::invoke(Values, static_cast<Owner*>(list->object)).size();
        },
        [](List* list, int index) -> Wrapper* {
            auto value = std::invoke(Values, static_cast<Owner*>(list->object)).value(index);
            if constexpr (std::is_pointer_v<decltype(value)>)
                return QmlObject::getWrapper<std::remove_pointer_t<decltype(value)>, Wrapper>(
                    value);
            else
                return QmlObject::newScriptObject<Wrapper>(value);
        });
}
