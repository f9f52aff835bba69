/*
 * Turns a sorted list of keys into the flat array of words that a `Dictionary_tree` is initialized
 * with, and wraps the tree in a dictionary. The order is checked first, because the builder relies
 * on keys with a common prefix lying side by side. It goes through the keys depth first and stores
 * a node once its children are stored, when their offsets are known.
 */
#include "core/geocoding/dictionaries/dictionary_impl.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

// A Tree_builder lays keys out as the words of a Dictionary_tree, each record behind its children.
// It keeps its own stack, since keys from a file may share a prefix of any length.
class Tree_builder {
public:
    explicit Tree_builder(const std::vector<std::wstring>& keys) : keys_(keys) {}

    // The words are moved out at the end, so a builder serves for one call. There must be at least
    // one key, or the last index would wrap around.
    std::vector<std::uint32_t> build() {
        open_node_(0, static_cast<std::uint32_t>(keys_.size() - 1));
        while (true) {
            if (open_.back().next_key <= open_.back().last) {
                open_next_child_();
                continue;
            }
            // The node is stored before it is popped, as it is passed by reference. Its offset
            // then goes to the parent, in the same order in which the parent noted the characters.
            const std::uint32_t offset = store_node_(open_.back());
            open_.pop_back();
            if (open_.empty()) {
                words_[0] = offset;
                return std::move(words_);
            }
            open_.back().offsets.push_back(offset);
        }
    }

private:
    struct Node {
        std::uint32_t first;
        std::uint32_t last;
        std::uint32_t next_key; // the first that no child covers yet
        std::vector<std::uint32_t> characters = {};
        std::vector<std::uint32_t> offsets = {};
    };

    void open_node_(std::uint32_t first, std::uint32_t last) {
        // The stack height before the push is the number of characters that the keys of this node
        // share.
        const std::size_t depth = open_.size();
        Node node{first, last, first};
        const std::wstring& key = keys_[first];
        // Only the first key can end here, since a prefix sorts before its extensions. Its end is
        // a child with character 0, which leads to a record without children.
        if (key.size() == depth) {
            node.characters.push_back(0);
            node.offsets.push_back(store_node_({first, first, first}));
            ++node.next_key;
        } else if (first == last) {
            // A single key keeps its whole remainder in one node, with offsets of 0. If "berlin"
            // is alone under "b", the node at depth 1 holds "erlin" and five zeros.
            node.characters.assign(key.begin() + depth, key.end());
            node.offsets.resize(node.characters.size());
            ++node.next_key;
        }
        open_.push_back(std::move(node));
    }

    void open_next_child_() {
        const std::size_t depth = open_.size() - 1;
        Node& node = open_.back();
        const std::uint32_t first = node.next_key;
        const wchar_t character = keys_[first][depth];
        while (node.next_key <= node.last && keys_[node.next_key][depth] == character)
            ++node.next_key;
        // This must precede `open_node_`, whose push may move the stack's elements and leave
        // `node` dangling.
        node.characters.push_back(character);
        open_node_(first, node.next_key - 1);
    }

    // A record is the first id, the last id, the number of children, their characters and then
    // their offsets.
    std::uint32_t store_node_(const Node& node) {
        const auto offset = static_cast<std::uint32_t>(words_.size());
        words_.push_back(node.first);
        words_.push_back(node.last);
        words_.push_back(static_cast<std::uint32_t>(node.offsets.size()));
        words_.insert(words_.end(), node.characters.begin(), node.characters.end());
        words_.insert(words_.end(), node.offsets.begin(), node.offsets.end());
        return offset;
    }

    const std::vector<std::wstring>& keys_;
    std::vector<Node> open_; // from the root down
    // Word 0 is reserved for the offset of the root, which is stored last.
    std::vector<std::uint32_t> words_{0};
};

} // namespace

std::shared_ptr<Dictionary> build_dictionary(const std::vector<std::wstring>& keys) {
    // Finds a neighbour pair where the earlier key is greater or equal, so duplicates are refused
    // too.
    if (keys.empty() || std::ranges::adjacent_find(keys, std::greater_equal<>()) != keys.end())
        throw std::invalid_argument("A dictionary needs distinct keys in ascending order");
    auto tree = std::make_shared<Dictionary_tree>();
    tree->initialize(Tree_builder(keys).build());
    auto dictionary = std::make_shared<Dictionary_impl>();
    dictionary->initialize(std::move(tree), 0, nullptr);
    return dictionary;
}

} // namespace Vorl_runtimecore::Geocoding
