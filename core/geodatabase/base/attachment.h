#pragma once

#include "core/geodatabase/base/value_type.h"

#include <memory>
#include <optional>
#include <string>

namespace Vorl_runtimecore::Geodatabase {

class Attachment_manager;

// An Attachment is a file that belongs to a row. One that was listed from a table leaves its bytes
// there and reads them whenever they are asked for, on the thread of the table's database.
class Attachment {
public:
    Attachment() = default;
    Attachment(std::shared_ptr<Attachment_manager> manager, std::string name,
               std::string content_type, std::int32_t size, std::int64_t id, std::int64_t parent_id,
               const Guid& global_id, const Guid& parent_global_id);

    // Attachments that are known to exist, but whose bytes are not at hand.
    static Attachment create_placeholder(std::int64_t id, std::string name,
                                         std::string content_type, std::int32_t size);
    static Attachment create_placeholder(const Guid& global_id, std::string name,
                                         std::string content_type, std::int32_t size);

    // All four are zero where there is none.
    std::int64_t get_id() const { return id_; }
    std::int64_t get_parent_id() const { return parent_id_; }
    const Guid& get_global_id() const { return global_id_; }
    const Guid& get_parent_global_id() const { return parent_global_id_; }

    const std::string& get_name() const { return name_; }
    void set_name(std::string name) { name_ = std::move(name); }

    // The content type.
    const std::string& get_type() const { return content_type_; }
    void set_type(std::string content_type) { content_type_ = std::move(content_type); }

    // In bytes.
    std::int32_t get_size() const { return size_; }

    bool has_data() const;
    Blob get_data() const;

    // Also sets the size. Throws Value_out_of_range_exception from 2 GiB.
    void set_data(Blob data);

    // For the manager, once it has stored the attachment.
    void set_id_(std::int64_t id) { id_ = id; }
    void set_parent_id_(std::int64_t id) { parent_id_ = id; }

    // Whether `set_data` was called.
    bool holds_data_() const { return data_.has_value(); }

private:
    std::int64_t id_ = 0;
    std::int64_t parent_id_ = 0;
    Guid global_id_{};
    Guid parent_global_id_{};
    std::string name_;
    std::string content_type_;
    std::int32_t size_ = 0;
    std::shared_ptr<Attachment_manager> manager_;
    std::optional<Blob> data_; // once set, even to no bytes, it hides what is stored
};

} // namespace Vorl_runtimecore::Geodatabase
