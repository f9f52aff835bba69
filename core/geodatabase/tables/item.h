#pragma once

#include "core/common/weak_map.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/definitions/item_definition.h"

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
class Cache final : public Item_cache, public Common::Weak_map<std::string, T, iless> {};

} // namespace Vorl_runtimecore::Geodatabase
