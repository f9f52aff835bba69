#pragma once

#include <cstdint>
#include <string>
#include <utility>

namespace Vorl_runtimecore::Geodatabase {

class Xml_reader;
class Xml_writer;

enum class Item_type {
    none = 0,
    workspace = 1,
    table = 2,  // feature classes too
    domain = 3, // either kind; for look-ups only
    range_domain = 4,
    coded_value_domain = 5,
    relationship_class = 6,
    network_dataset = 7,
    folder = 8,
    historical_marker = 9,
    sync_replica = 10,
    sync_dataset = 11,
    tile_set = 12, // in GeoPackages only
};

// Catalog_dataset_fields are the descriptive columns of an item's catalog row. A subtype of -1 and
// an empty info are stored as NULL.
struct Catalog_dataset_fields {
    std::string path{};
    std::int32_t subtype1 = -1;
    std::int32_t subtype2 = -1;
    std::string info1{};
    std::string info2{};
    std::int32_t properties = 0;
};

// Unsaved is a definition's record of a change that is not stored yet. It moves with the
// definition, but a copy starts without it.
template <class T>
struct Unsaved {
    Unsaved() = default;
    Unsaved(const Unsaved&) {}
    Unsaved(Unsaved&&) = default;
    Unsaved& operator=(const Unsaved& other) {
        if (this != &other)
            value = T();
        return *this;
    }
    Unsaved& operator=(Unsaved&&) = default;

    T value{};
};

// Dataset ids agree when they are equal or one of the two items was never stored.
constexpr bool equal_dsid(std::int64_t a, std::int64_t b) {
    return a == b || a == -1 || b == -1;
}

// An Item_definition describes one item of a geodatabase's catalog. It is a value that touches no
// database. Members whose names end in an underscore are for the catalog and the schema code.
class Item_definition {
public:
    virtual ~Item_definition() = default;

    virtual Item_type get_item_type() const = 0;

    // -1 until the item is stored.
    std::int64_t get_dataset_id() const { return dataset_id_; }
    void set_dataset_id_(std::int64_t id) { dataset_id_ = id; }

    const std::string& get_name() const { return name_; }
    virtual void set_name(const std::string& name) {
        former_name_.value = std::exchange(name_, std::string(name));
    }

    // The name before the last `set_name`, under which an update finds the stored item.
    const std::string& get_original_name_() const {
        return former_name_.value.empty() ? name_ : former_name_.value;
    }

    // Forgets what was changed, once that is stored.
    virtual void clear_change_tracking_() { former_name_.value.clear(); }

    // Whether edits are kept as row versions.
    bool get_change_tracked() const { return change_tracked_; }
    void set_change_tracked(bool tracked) { change_tracked_ = tracked; }

    // The definition as one XML element. `read_` is for a fresh definition and leaves the reader on
    // that element; for a wrong form it throws Bad_xml_exception, with the definition partly
    // filled.
    virtual void write_(Xml_writer& writer, bool is_root) const = 0;
    virtual void read_(Xml_reader& reader) = 0;

    virtual Catalog_dataset_fields get_catalog_dataset_fields_() const { return {}; }

protected:
    Item_definition() = default;
    explicit Item_definition(std::string name) : name_(std::move(name)) {}
    Item_definition(const Item_definition&) = default;
    Item_definition(Item_definition&&) = default;
    Item_definition& operator=(const Item_definition&) = default;
    Item_definition& operator=(Item_definition&&) = default;

private:
    std::int64_t dataset_id_ = -1;
    std::string name_;
    Unsaved<std::string> former_name_;
    bool change_tracked_ = false;
};

} // namespace Vorl_runtimecore::Geodatabase
