/*
 * Decides where an attachment's bytes come from. Those given to `set_data` are held in the object
 * and go first; without them each read asks the manager, by id, and without a manager there are
 * none.
 */
#include "core/geodatabase/base/attachment.h"

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/tables/attachment_manager.h"

#include <utility>

namespace Vorl_runtimecore::Geodatabase {

Attachment::Attachment(std::shared_ptr<Attachment_manager> manager, std::string name,
                       std::string content_type, std::int32_t size, std::int64_t id,
                       std::int64_t parent_id, const Guid& global_id, const Guid& parent_global_id)
    : id_(id), parent_id_(parent_id), global_id_(global_id), parent_global_id_(parent_global_id),
      name_(std::move(name)), content_type_(std::move(content_type)), size_(size),
      manager_(std::move(manager)) {}

// With no manager, `has_data` is false and `get_data` returns an empty Blob, although the size is
// the one given here.
Attachment Attachment::create_placeholder(std::int64_t id, std::string name,
                                          std::string content_type, std::int32_t size) {
    return {nullptr, std::move(name), std::move(content_type), size, id, 0, {}, {}};
}

Attachment Attachment::create_placeholder(const Guid& global_id, std::string name,
                                          std::string content_type, std::int32_t size) {
    return {nullptr, std::move(name), std::move(content_type), size, 0, 0, global_id, {}};
}

bool Attachment::has_data() const {
    // The conditional binds last: data that was set to no bytes gives false without asking the
    // manager.
    return data_ ? !data_->empty() : manager_ && manager_->has_data(id_);
}

Blob Attachment::get_data() const {
    if (data_)
        return *data_;
    return manager_ ? manager_->get_data(id_) : Blob();
}

void Attachment::set_data(Blob data) {
    // Checked before anything changes, so a refused Blob leaves the old data and size. The largest
    // size is 2^31 - 1.
    if (!std::in_range<std::int32_t>(data.size()))
        throw Value_out_of_range_exception("The attachment is too large.", this_library);
    size_ = std::int32_t(data.size());
    data_ = std::move(data);
}

} // namespace Vorl_runtimecore::Geodatabase
