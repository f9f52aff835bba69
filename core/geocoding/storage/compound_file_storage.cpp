#include "core/geocoding/storage/compound_file_storage.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <unordered_set>

namespace Vorl_runtimecore::Geocoding {

namespace {

// This stream reads the head of a compound file forwards: a chain of blocks, each of which is
// followed by the offset of the next.
class Blocked_input_stream final : public Input_stream {
public:
    explicit Blocked_input_stream(Input_stream& file) : file_(&file) { load_block_(0); }

    std::int64_t read(void* buffer, std::int64_t count) override {
        if (!is_open())
            return -1;
        std::int64_t done = 0;
        while (done < count && (offset_ < length_ || load_next_block())) {
            const std::int64_t piece = std::min(count - done, length_ - offset_);
            std::memcpy(static_cast<std::byte*>(buffer) + done, block_.data() + offset_, piece);
            offset_ += piece;
            done += piece;
        }
        return done;
    }

    void set_position(std::int64_t) override {}
    std::int64_t get_position() const override { return -1; }
    std::int64_t size() const override { return is_open() ? file_->size() : -1; } // at most
    void close() override { file_ = nullptr; }
    bool is_open() const override { return file_ != nullptr; }

private:
    static constexpr std::int64_t block_size = 4096;

    bool load_next_block() {
        const auto link = file_->read_number<std::int64_t>();
        if (link < 0)
            close();
        else
            load_block_(link);
        return is_open();
    }

    void load_block_(std::int64_t position) {
        if (position >= file_->size())
            throw_unsupported_format("The head of the locator's data lies outside the file");
        if (!visited_.insert(position).second ||
            std::ssize(visited_) > file_->size() / block_size + 1)
            throw_unsupported_format("The head of the locator's data runs in a circle");
        file_->set_position(position);
        length_ = file_->read(block_.data(), block_size);
        offset_ = 0;
    }

    Input_stream* file_;
    std::array<std::byte, block_size> block_;
    std::int64_t length_ = 0;
    std::int64_t offset_ = 0;
    std::unordered_set<std::int64_t> visited_;
};

// This stream reads one item, of which it holds a single segment.
class Compound_file_input_stream final : public Input_stream {
public:
    Compound_file_input_stream(std::int32_t id, std::int32_t segment_size,
                               std::shared_ptr<Storage_ex> storage)
        : id_(id), segment_size_(segment_size), storage_(std::move(storage)) {
        storage_->describe_file_by_id(id, nullptr, &size_, nullptr);
        segment_.resize(std::min(segment_size_, size_));
    }

    std::int64_t read(void* buffer, std::int64_t count) override {
        if (!is_open())
            return -1;
        count = std::clamp<std::int64_t>(count, 0, size_ - position_);
        for (std::int64_t done = 0; done < count;) {
            load_(position_ / segment_size_);
            const std::int64_t offset = position_ % segment_size_;
            const std::int64_t piece = std::min(count - done, segment_size_ - offset);
            std::memcpy(static_cast<std::byte*>(buffer) + done, segment_.data() + offset, piece);
            position_ += piece;
            done += piece;
        }
        return count;
    }

    // A position outside the item is ignored.
    void set_position(std::int64_t position) override {
        if (position >= 0 && position <= size_)
            position_ = position;
    }

    std::int64_t get_position() const override { return is_open() ? position_ : -1; }
    std::int64_t size() const override { return is_open() ? size_ : -1; }
    void close() override {
        storage_.reset();
        segment_ = std::vector<std::byte>();
    }
    bool is_open() const override { return storage_ != nullptr; }

private:
    void load_(std::int64_t number) {
        if (number == loaded_)
            return;
        loaded_ = -1; // a read that fails leaves the buffer half overwritten
        storage_->read_segment(id_, number, segment_);
        loaded_ = number;
    }

    std::int32_t id_;
    std::int64_t segment_size_;
    std::shared_ptr<Storage_ex> storage_;
    std::vector<std::byte> segment_;
    std::int64_t loaded_ = -1;
    std::int64_t size_ = 0;
    std::int64_t position_ = 0;
};

std::string read_item_name(Input_stream& stream) {
    std::string name;
    while (const char character = stream.read_number<char>())
        name += character;
    return name;
}

[[noreturn]] void throw_no_such_segment() {
    throw Common::Invalid_call_exception("The storage is closed or has no such segment",
                                         Common::Library::geocoding);
}

} // namespace

std::shared_ptr<Stream_factory> Stream_factory::open_stream_factory(const std::string& path) {
    auto storage = std::make_shared<Compound_file_storage>();
    storage->initialize(path);
    return storage;
}

bool Storage_ex::get_first(bool* is_storage, std::int64_t* size, std::string* name) {
    cursor_ = 0;
    return get_next(is_storage, size, name);
}

std::int32_t Storage_ex::id_of_(const std::string& name) const {
    const auto found = ids_.find(name);
    return found == ids_.end() ? -1 : found->second;
}

void Compound_file_storage::initialize(const std::string& path) {
    auto file = std::make_shared<Plain_file>();
    file->initialize(path);
    initialize(std::move(file));
}

void Compound_file_storage::initialize(std::shared_ptr<Input_stream> file) {
    close();
    Blocked_input_stream head(*file);
    head.read_number<std::uint32_t>(); // reserved
    segment_size_ = head.read_number<std::int32_t>();
    const auto item_count = head.read_number<std::int32_t>();
    const auto segment_count = head.read_number<std::int32_t>();
    if (segment_size_ <= 0 || item_count < 0 || segment_count < 0)
        throw_unsupported_format("The head of the locator's data is damaged");

    // The tables grow as they are read, so a false count ends at the end of the head.
    std::vector<File_item> items;
    for (std::int32_t id = 0; id < item_count; ++id) {
        File_item& item = items.emplace_back();
        item.size = head.read_number<std::int64_t>();
        item.first_segment = head.read_number<std::int32_t>();
        head.read_number<std::int32_t>(); // reserved
        item.name = read_item_name(head);
        item.is_storage = head.read_number<std::int32_t>() != 0;
        ids_[item.name] = id;
    }
    head.read_number<std::uint32_t>(); // reserved
    for (std::int32_t i = 0; i < segment_count; ++i)
        segments_.push_back({head.read_number<std::int32_t>(), head.read_number<std::int64_t>(),
                             head.read_number<std::int32_t>()});
    items_ = std::move(items);
    file_ = std::move(file);
}

bool Compound_file_storage::get_next(bool* is_storage, std::int64_t* size, std::string* name) {
    while (cursor_ < items_.size() && items_[cursor_].name.starts_with('.'))
        ++cursor_;
    if (cursor_ >= items_.size())
        return false;
    describe_file_by_id(static_cast<std::int32_t>(cursor_++), is_storage, size, name);
    return true;
}

void Compound_file_storage::close() {
    file_.reset();
    items_.clear();
    segments_.clear();
    ids_.clear();
}

std::shared_ptr<Input_stream> Compound_file_storage::open_file_by_id(std::int32_t id) {
    if (!has_(id))
        return nullptr;
    list_segments_(items_[id]);
    return std::make_shared<Compound_file_input_stream>(id, segment_size_, shared_from_this());
}

std::shared_ptr<Storage_ex> Compound_file_storage::open_storage_by_id(std::int32_t id) {
    if (!has_(id) || !items_[id].is_storage)
        return nullptr;
    auto directory = std::make_shared<Compound_file_substorage>();
    directory->initialize(shared_from_this(), *open_file_by_id(id));
    return directory;
}

void Compound_file_storage::describe_file_by_id(std::int32_t id, bool* is_storage,
                                                std::int64_t* size, std::string* name) const {
    if (!has_(id))
        return;
    if (is_storage)
        *is_storage = items_[id].is_storage;
    if (size)
        *size = items_[id].size;
    if (name)
        *name = items_[id].name;
}

std::int32_t Compound_file_storage::read_segment(std::int32_t id, std::int64_t segment,
                                                 std::span<std::byte> buffer) {
    if (!has_(id))
        throw_no_such_segment();
    File_item& item = items_[id];
    list_segments_(item);
    if (segment < 0 || segment >= std::ssize(item.segment_offsets))
        throw_no_such_segment();
    const auto length = std::min<std::int64_t>(
        {segment_size_, item.size - segment * segment_size_, std::ssize(buffer)});
    file_->set_position(item.segment_offsets[segment]);
    file_->read_exactly(buffer.data(), length);
    return static_cast<std::int32_t>(length);
}

void Compound_file_storage::list_segments_(File_item& item) {
    if (!item.segment_offsets.empty())
        return;
    if (item.size < 0 || item.size > file_->size())
        throw_unsupported_format("An item of the locator's data is larger than the file");
    std::vector<std::int64_t> offsets;
    std::vector<bool> visited(segments_.size());
    std::int32_t index = item.first_segment;
    for (std::int64_t left = item.size; left > 0; left -= segment_size_) {
        if (index < 0 || index >= std::ssize(segments_) || visited[index])
            throw_unsupported_format("A chain of segments in the locator's data is broken");
        visited[index] = true;
        const Segment& segment = segments_[index];
        const auto needed = std::min<std::int64_t>(left, segment_size_);
        if (segment.length < needed || segment.length > segment_size_ || segment.offset < 0 ||
            segment.offset > file_->size() - needed)
            throw_unsupported_format("A segment of the locator's data is damaged or cut off");
        offsets.push_back(segment.offset);
        index = segment.next;
    }
    item.segment_offsets = std::move(offsets);
}

void Compound_file_substorage::initialize(std::shared_ptr<Storage_ex> parent,
                                          Input_stream& directory) {
    close();
    std::vector<File_item> items;
    for (auto left = directory.read_number<std::uint32_t>(); left > 0; --left) {
        items.push_back({read_item_name(directory), directory.read_number<std::int32_t>()});
        ids_[items.back().name] = static_cast<std::int32_t>(items.size() - 1);
    }
    items_ = std::move(items);
    parent_ = std::move(parent);
}

bool Compound_file_substorage::get_next(bool* is_storage, std::int64_t* size, std::string* name) {
    if (cursor_ >= items_.size())
        return false;
    const File_item& item = items_[cursor_++];
    parent_->describe_file_by_id(item.parent_id, is_storage, size, nullptr);
    if (name)
        *name = item.name;
    return true;
}

void Compound_file_substorage::close() {
    parent_.reset();
    items_.clear();
    ids_.clear();
}

std::shared_ptr<Input_stream> Compound_file_substorage::open_file_by_id(std::int32_t id) {
    return parent_ ? parent_->open_file_by_id(get_parent_fid(id)) : nullptr;
}

std::shared_ptr<Storage_ex> Compound_file_substorage::open_storage_by_id(std::int32_t id) {
    return parent_ ? parent_->open_storage_by_id(get_parent_fid(id)) : nullptr;
}

void Compound_file_substorage::describe_file_by_id(std::int32_t id, bool* is_storage,
                                                   std::int64_t* size, std::string* name) const {
    if (parent_)
        parent_->describe_file_by_id(get_parent_fid(id), is_storage, size, name);
}

std::int32_t Compound_file_substorage::read_segment(std::int32_t id, std::int64_t segment,
                                                    std::span<std::byte> buffer) {
    if (!parent_)
        throw_no_such_segment();
    return parent_->read_segment(get_parent_fid(id), segment, buffer);
}

std::int32_t Compound_file_substorage::get_parent_fid(std::int32_t id) const {
    return id >= 0 && id < std::ssize(items_) ? items_[id].parent_id : -1;
}

} // namespace Vorl_runtimecore::Geocoding
