/*
 * Loads a tree of keys and reads its records into nodes, either straight from words in memory or
 * through a buffer filled from compressed storage. Initializing finds the root and the number of
 * keys, against which read then checks each record. All access to the words goes through fetch_,
 * which checks the bounds.
 */
#include "core/geocoding/dictionaries/dictionary_tree.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>

namespace Vorl_runtimecore::Geocoding {

namespace {

// The first id, the last id and the count.
constexpr std::uint64_t record_head_size = 3;

[[noreturn]] void throw_damaged_tree() {
    throw_unsupported_format("A dictionary in the locator's data is damaged");
}

} // namespace

auto Dictionary_tree::Node::find_child(wchar_t character) const -> std::optional<Node_id> {
    if (is_barren_())
        return std::nullopt;
    std::size_t index = 0;
    if (!is_terminal()) {
        const auto as_character = [](std::uint32_t word) { return static_cast<wchar_t>(word); };
        // The last child is left out of the search, so the index is valid even if all are smaller.
        // Among 0, a and c, both b and z lead to index 2, and the comparison below rejects them.
        index = std::ranges::lower_bound(body_, body_ + count_ - 1, character, {}, as_character) -
                body_;
    }
    if (get_child_char(index) != character)
        return std::nullopt;
    return get_child(index);
}

void Dictionary_tree::initialize(std::vector<std::uint32_t> words) {
    deinitialize();
    words_ = std::move(words);
    find_root_();
}

void Dictionary_tree::initialize(std::shared_ptr<Bit_stream> stream, bool preload) {
    deinitialize();
    auto storage = std::make_unique<Compressed_storage_uint32>();
    storage->initialize(stream, stream->get_position(), preload ? 1 : 1000);
    stream->require_plausible(storage->size());
    if (preload)
        words_ = storage->read(0, storage->size());
    else
        storage_ = std::move(storage);
    find_root_();
}

void Dictionary_tree::deinitialize() {
    // Assigning a new vector gives the memory back, which clear() would not.
    words_ = std::vector<std::uint32_t>();
    storage_.reset();
    root_ = key_count_ = 0;
}

void Dictionary_tree::read(Node_id id, Node& out) const {
    // First 1 and last 0 mark a node without keys or children.
    if (key_count_ == 0) {
        out.id_ = id;
        out.first_ = 1;
        out.last_ = out.count_ = 0;
        return;
    }
    // The head may lie in the node's buffer, which the second fetch overwrites, so its values are
    // copied before that.
    const std::uint32_t* head = fetch_(id.offset, record_head_size, out.buffer_);
    out.id_ = id;
    out.first_ = head[0];
    out.last_ = head[1];
    out.count_ = head[2];
    if (out.first_ > out.last_ || out.last_ >= key_count_ ||
        (out.count_ == 0 && !out.is_terminal()))
        throw_damaged_tree();
    // Three children take six words, characters and then offsets, but a tail of three takes only
    // three.
    out.body_ = fetch_(id.offset + record_head_size,
                       std::uint64_t{out.count_} * (out.is_terminal() ? 1 : 2), out.buffer_);
}

void Dictionary_tree::find_root_() {
    if (num_words() == 0)
        return;
    std::vector<std::uint32_t> buffer;
    root_ = *fetch_(0, 1, buffer);
    // Without any keys, the last id is the one before 0.
    key_count_ = fetch_(root_, record_head_size, buffer)[1] + 1;
    if (key_count_ > num_words()) // each key has a record of its own
        throw_damaged_tree();
}

// The pointer leads into words_ or into the buffer, and in the latter case holds only until the
// buffer's next use.
const std::uint32_t* Dictionary_tree::fetch_(std::uint64_t first, std::uint64_t count,
                                             std::vector<std::uint32_t>& buffer) const {
    if (first + count > num_words())
        throw_damaged_tree();
    if (!storage_)
        return words_.data() + first;
    if (buffer.size() < count)
        buffer.resize(count);
    storage_->read(first, std::span(buffer).first(count));
    return buffer.data();
}

} // namespace Vorl_runtimecore::Geocoding
