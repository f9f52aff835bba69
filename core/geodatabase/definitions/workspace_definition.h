#pragma once

#include "core/geodatabase/definitions/item_definition.h"

#include <array>
#include <vector>

namespace Vorl_runtimecore::Geodatabase {

// A Workspace_definition is the one item of a geodatabase that describes the whole: the version of
// its model, the user whom editor tracking records, and the place from which it may sync.
class Workspace_definition final : public Item_definition {
public:
    static constexpr char item_name[] = "Workspace";

    explicit Workspace_definition(std::int32_t major = 3, std::int32_t minor = 0,
                                  std::int32_t bugfix = 0)
        : Item_definition(item_name), version_{major, minor, bugfix} {}

    Item_type get_item_type() const override { return Item_type::workspace; }

    void get_version(std::int32_t& major, std::int32_t& minor, std::int32_t& bugfix) const;

    const std::string& get_user() const { return user_; }
    void set_user(std::string user) { user_ = std::move(user); }
    const std::string& get_realm() const { return realm_; }
    void set_realm(std::string realm) { realm_ = std::move(realm); }

    // Throws Cannot_sync_copy_exception if it is locked already, unless forced.
    void lock_for_sync(std::string path, std::vector<std::uint8_t> device_id, bool force);

    // Whether it is not locked, or locked to exactly this path and this device.
    bool can_sync(const std::string& path, const std::vector<std::uint8_t>& device_id) const;

    void write_(Xml_writer& writer, bool is_root) const override;
    void read_(Xml_reader& reader) override;

    bool operator==(const Workspace_definition& other) const;

private:
    bool is_locked_() const { return !path_.empty() || !device_id_.empty(); }

    std::array<std::int32_t, 3> version_;
    std::string user_;
    std::string realm_;
    std::string path_;
    std::vector<std::uint8_t> device_id_;
};

} // namespace Vorl_runtimecore::Geodatabase
