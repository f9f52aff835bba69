#pragma once

#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/item_definition.h"

#include <map>
#include <memory>

namespace Vorl_runtimecore::Geodatabase {

// An Item is an open table or relationship class. Items are held by shared pointers and keep their
// database open.
class Item {
public:
    Item(const Item&) = delete;
    Item& operator=(const Item&) = delete;
    virtual ~Item() = default;

    virtual Item_type get_item_type() const = 0;

protected:
    Item() = default;
};

inline Item_type get_type(const std::shared_ptr<Item>& item) {
    return item->get_item_type();
}

inline Item_type get_type(const Item_definition& definition) {
    return definition.get_item_type();
}

// An Item_cache is a database's Cache for one kind of item.
class Item_cache {
public:
    virtual ~Item_cache() = default;
};

// A Cache finds the objects that are open by their names. It keeps none of them alive.
template <class T>
class Cache final : public Item_cache {
public:
    // Null unless somebody still holds it.
    std::shared_ptr<T> find(std::string_view name) const {
        const auto entry = items_.find(name);
        return entry == items_.end() ? nullptr : entry->second.lock();
    }

    // Takes the place of any other of that name.
    void add(const std::string& name, const std::shared_ptr<T>& item) {
        std::erase_if(items_, [](const auto& entry) { return entry.second.expired(); });
        items_[name] = item;
    }

    void remove(const std::string& name) { items_.erase(name); }

    // `visit` may open and delete items.
    void for_each(const auto& visit) const {
        for (const auto& [name, weak] : decltype(items_)(items_)) {
            if (const std::shared_ptr<T> item = weak.lock())
                visit(item);
        }
    }

private:
    std::map<std::string, std::weak_ptr<T>, iless> items_;
};

} // namespace Vorl_runtimecore::Geodatabase
