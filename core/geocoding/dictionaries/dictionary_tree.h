#pragma once

#include "core/geocoding/storage/compressed_storage.h"

#include <optional>

namespace Vorl_runtimecore::Geocoding {

// A Dictionary_tree holds sorted keys as a tree of their characters, in an array of 32-bit words.
//
// Word 0 is the offset of the root's record. A record begins with the first and the last id of the
// keys below it and a count n. With several keys, n ascending characters follow, and the offsets of
// their n records. With one key, the n characters that remain of it follow: its tail. Where a key
// ends, the first child has the character 0. A tree without keys has a root without children.
//
// Unless it is preloaded, it serves one thread at a time. A record that points outside the array or
// the ids throws Unsupported_file_format_exception.
class Dictionary_tree final : public Memory_consumer_proxy {
public:
    // A Node_id is a position in the tree: the characters read so far.
    struct Node_id {
        std::uint32_t offset = 0;  // of the record
        std::uint32_t in_tail = 0; // how many characters of the tail have been read
        wchar_t character = 0;     // the last one read; 0 at the root and behind the end of a key
    };

    // A Node is a position with its record at hand. Reusing one for many reads saves allocations.
    class Node {
    public:
        Node() = default;
        Node(const Node&) = delete;
        Node& operator=(const Node&) = delete;

        std::uint32_t get_first() const { return first_; }
        std::uint32_t get_last() const { return last_; }
        bool has_id(std::uint32_t id) const { return first_ <= id && id <= last_; }
        bool is_terminal() const { return first_ == last_; }

        // An index must be below their number.
        std::size_t get_num_children() const { return is_terminal() ? 1 : count_; }
        wchar_t get_child_char(std::size_t index) const {
            const std::size_t place = is_terminal() ? id_.in_tail : index;
            return place < count_ ? static_cast<wchar_t>(body_[place]) : 0;
        }
        Node_id get_child(std::size_t index) const {
            if (is_terminal())
                return {id_.offset, id_.in_tail + 1, get_child_char(0)};
            return {body_[count_ + index], 0, get_child_char(index)};
        }
        std::optional<Node_id> find_child(wchar_t character) const;

        // The key that ends here, if one does, sorts before all others below the position.
        std::optional<std::uint32_t> get_ending_key() const {
            return !is_barren_() && get_child_char(0) == 0 ? std::optional(first_) : std::nullopt;
        }

    private:
        friend class Dictionary_tree;

        bool is_barren_() const { return first_ > last_; }

        Node_id id_;
        std::uint32_t first_ = 0;
        std::uint32_t last_ = 0;
        std::uint32_t count_ = 0;
        const std::uint32_t* body_ = nullptr; // into the tree's words, or into the buffer
        std::vector<std::uint32_t> buffer_;
    };

    void initialize(std::vector<std::uint32_t> words);

    // Reads the compressed words at the stream's position, at once or on demand.
    void initialize(std::shared_ptr<Bit_stream> stream, bool preload);

    void deinitialize();

    std::uint32_t num_keys() const { return key_count_; }
    std::uint64_t num_words() const { return storage_ ? storage_->size() : words_.size(); }
    Node_id get_root_node() const { return {root_}; }
    void read(Node_id id, Node& out) const;

private:
    Memory_consumer* _mc_get_child_consumer() const override { return storage_.get(); }
    std::uint64_t _mc_get_own_consumption() const override {
        return sizeof *this + 4 * words_.size();
    }

    void find_root_();
    const std::uint32_t* fetch_(std::uint64_t first, std::uint64_t count,
                                std::vector<std::uint32_t>& buffer) const;

    std::vector<std::uint32_t> words_;
    std::unique_ptr<Compressed_storage_uint32> storage_; // null when preloaded
    std::uint32_t root_ = 0;
    std::uint32_t key_count_ = 0;
};

} // namespace Vorl_runtimecore::Geocoding
