#pragma once

#include "core/geocoding/base/input_stream.h"

#include <span>
#include <unordered_map>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

class Storage_ex;

// A Stream_factory is a read-only collection of named items, such as a ".lox" file.
//
// Everything opened from one file keeps that file alive and moves its one position, so only one
// thread may use any of it at a time. Damage throws Unsupported_file_format_exception.
class Stream_factory {
public:
    // Opens a compound file. Throws File_not_found_exception.
    static std::shared_ptr<Stream_factory> open_stream_factory(const std::string& path);

    virtual ~Stream_factory() = default;

    // Names are case-sensitive, and of two equal ones the later counts. These give null when there
    // is no such item, and the second also when the item is no directory.
    virtual std::shared_ptr<Input_stream> open_file(const std::string& name) = 0;
    virtual std::shared_ptr<Storage_ex> open_storage(const std::string& name) = 0;

    // These describe one item after the other, and return false at the end. Outputs may be null.
    virtual bool get_first(bool* is_storage, std::int64_t* size, std::string* name) = 0;
    virtual bool get_next(bool* is_storage, std::int64_t* size, std::string* name) = 0;

    virtual void close() = 0;
    virtual bool is_open() const = 0;
};

// A Storage_ex also knows its items by their positions in its list. It is always owned by a shared
// pointer. An id outside the list opens and describes nothing.
class Storage_ex : public Stream_factory, public std::enable_shared_from_this<Storage_ex> {
public:
    std::shared_ptr<Input_stream> open_file(const std::string& name) final {
        return open_file_by_id(id_of_(name));
    }
    std::shared_ptr<Storage_ex> open_storage(const std::string& name) final {
        return open_storage_by_id(id_of_(name));
    }
    bool get_first(bool* is_storage, std::int64_t* size, std::string* name) final;

    virtual std::shared_ptr<Input_stream> open_file_by_id(std::int32_t id) = 0;
    virtual std::shared_ptr<Storage_ex> open_storage_by_id(std::int32_t id) = 0;
    virtual void describe_file_by_id(std::int32_t id, bool* is_storage, std::int64_t* size,
                                     std::string* name) const = 0;

    // Loads the item's bytes in one of its segments, and returns their number.
    virtual std::int32_t read_segment(std::int32_t id, std::int64_t segment,
                                      std::span<std::byte> buffer) = 0;

protected:
    std::unordered_map<std::string, std::int32_t> ids_;
    std::size_t cursor_ = 0;

private:
    std::int32_t id_of_(const std::string& name) const;
};

// A Compound_file_storage reads a file whose items lie scattered in chained segments of one size.
// Items whose names begin with "." can be opened, but are not listed.
class Compound_file_storage final : public Storage_ex {
public:
    void initialize(const std::string& path);
    void initialize(std::shared_ptr<Input_stream> file);

    bool get_next(bool* is_storage, std::int64_t* size, std::string* name) override;
    void close() override;
    bool is_open() const override { return file_ != nullptr; }

    std::shared_ptr<Input_stream> open_file_by_id(std::int32_t id) override;
    std::shared_ptr<Storage_ex> open_storage_by_id(std::int32_t id) override;
    void describe_file_by_id(std::int32_t id, bool* is_storage, std::int64_t* size,
                             std::string* name) const override;
    std::int32_t read_segment(std::int32_t id, std::int64_t segment,
                              std::span<std::byte> buffer) override;

private:
    struct File_item {
        std::string name;
        std::int64_t size = 0;
        bool is_storage = false;
        std::int32_t first_segment = 0;
        std::vector<std::int64_t> segment_offsets; // listed on first use
    };
    struct Segment {
        std::int32_t next;
        std::int64_t offset;
        std::int32_t length;
    };

    bool has_(std::int32_t id) const { return id >= 0 && std::size_t(id) < items_.size(); }
    void list_segments_(File_item& item);

    std::shared_ptr<Input_stream> file_;
    std::vector<File_item> items_;
    std::vector<Segment> segments_;
    std::int32_t segment_size_ = 0;
};

// A Compound_file_substorage is a directory: an item that gives names of its own to items of the
// parent. It lists all of them under these names; `describe_file_by_id` gives the parent's name.
class Compound_file_substorage final : public Storage_ex {
public:
    void initialize(std::shared_ptr<Storage_ex> parent, Input_stream& directory);

    bool get_next(bool* is_storage, std::int64_t* size, std::string* name) override;
    void close() override;
    bool is_open() const override { return parent_ && parent_->is_open(); }

    std::shared_ptr<Input_stream> open_file_by_id(std::int32_t id) override;
    std::shared_ptr<Storage_ex> open_storage_by_id(std::int32_t id) override;
    void describe_file_by_id(std::int32_t id, bool* is_storage, std::int64_t* size,
                             std::string* name) const override;
    std::int32_t read_segment(std::int32_t id, std::int64_t segment,
                              std::span<std::byte> buffer) override;

    // -1 for an id outside the list.
    std::int32_t get_parent_fid(std::int32_t id) const;

private:
    struct File_item {
        std::string name;
        std::int32_t parent_id;
    };

    std::shared_ptr<Storage_ex> parent_;
    std::vector<File_item> items_;
};

} // namespace Vorl_runtimecore::Geocoding
