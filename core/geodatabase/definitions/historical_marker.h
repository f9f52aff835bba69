#pragma once

#include "core/common/date_time.h"
#include "core/geodatabase/definitions/item_definition.h"

namespace Vorl_runtimecore::Geodatabase {

// A Historical_marker is a catalog item that gives a moment a name. It is stored in whole seconds.
class Historical_marker final : public Item_definition {
public:
    Historical_marker() = default;
    Historical_marker(std::string name, Common::Date_time moment)
        : Item_definition(std::move(name)), time_stamp(moment) {}

    Item_type get_item_type() const override { return Item_type::historical_marker; }
    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;
    Catalog_dataset_fields get_catalog_dataset_fields_() const override {
        return {.properties = 1};
    }

    bool operator==(const Historical_marker& other) const {
        return get_name() == other.get_name() && time_stamp == other.time_stamp;
    }

    Common::Date_time time_stamp;
};

} // namespace Vorl_runtimecore::Geodatabase
