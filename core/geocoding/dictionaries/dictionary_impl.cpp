/*
 * Finds the keys a text may stand for, and the key that belongs to an id, in a tree that clones
 * share. A text is followed from the root by a fuzzy walk, while an id is followed through the id
 * ranges of the nodes. Both ways read into the same node buffers, and the second also keeps its
 * last path and the keys it has built. The methods that change how the dictionary matches drop all
 * it remembers.
 */
#include "core/geocoding/dictionaries/dictionary_impl.h"

#include "core/geocoding/base/geocode_exception.h"

#include <algorithm>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

void Dictionary_impl::initialize(std::shared_ptr<Dictionary_tree> tree, std::uint32_t field_id,
                                 std::shared_ptr<Dictionary> source) {
    source_ = std::move(source);
    tree_ = std::move(tree);
    field_id_ = field_id;
    // Helpers and search options fall back to their defaults, so they have to be set after this
    // call. The unmapped flag is left alone.
    words_ = standard_forms_ = {};
    leading_zeros_optional_ = numeric_prefix_only_ = false;
    clear_cache();
}

void Dictionary_impl::set_numeric_prefix_only(bool on) {
    numeric_prefix_only_ = on;
    clear_cache();
}

void Dictionary_impl::set_leading_zeros_optional(bool on) {
    leading_zeros_optional_ = on;
    clear_cache();
}

void Dictionary_impl::set_unmapped(bool unmapped) {
    unmapped_ = unmapped;
    clear_cache();
}

void Dictionary_impl::set_words_dictionary(std::shared_ptr<Dictionary> words,
                                           std::wstring splitters,
                                           std::shared_ptr<Relationship> links) {
    // Checked before anything is assigned, so a refused call leaves the dictionary as it was.
    if (splitters.empty())
        throw std::invalid_argument("Word splitters cannot be empty");
    words_ = {std::move(words), std::move(links)};
    word_splitters_ = std::move(splitters);
    clear_cache();
}

void Dictionary_impl::set_stan_dictionary(std::shared_ptr<Dictionary> forms,
                                          std::shared_ptr<Relationship> links) {
    standard_forms_ = {std::move(forms), std::move(links)};
    clear_cache();
}

std::shared_ptr<Dictionary> Dictionary_impl::clone() {
    auto copy = std::make_shared<Dictionary_impl>();
    // Must come before the options are copied, since it resets them. The tree is shared, but the
    // helper dictionaries below are cloned, because they have caches of their own.
    copy->initialize(tree_, field_id_, shared_from_this());
    copy->leading_zeros_optional_ = leading_zeros_optional_;
    copy->numeric_prefix_only_ = numeric_prefix_only_;
    if (words_.dictionary)
        copy->set_words_dictionary(words_.dictionary->clone(), word_splitters_, words_.links);
    if (standard_forms_.dictionary)
        copy->set_stan_dictionary(standard_forms_.dictionary->clone(), standard_forms_.links);
    return copy;
}

void Dictionary_impl::preload_tree() {
    tree_->read(tree_->get_root_node(), node_);
}

// The path and the key buffer must be dropped together, since `build_key_` takes the buffer to
// hold the characters of the path. The emptied key cache gets its size anew from the tree at the
// next lookup.
void Dictionary_impl::clear_cache() {
    match_cache_.clear();
    next_match_slot_ = 0;
    key_cache_.clear();
    path_.clear();
    key_buffer_.clear();
}

// Counts the key slots in full even before the first lookup, and leaves out the remembered
// matches.
std::uint64_t Dictionary_impl::_mc_get_own_consumption() const {
    return sizeof *this + sizeof(Cached_key) * std::min(num_keys(), max_cached_keys);
}

std::shared_ptr<Search_browser> Dictionary_impl::find(std::wstring_view text,
                                                      Search_strategy& strategy) {
    // Without a zero character `find` gives `npos`, and the whole text is kept.
    text = text.substr(0, text.find(L'\0'));
    Fuzzy_walk walk(*tree_);
    for (std::size_t i = 0; i < text.size() && !walk.states().empty(); ++i)
        walk.make_search_step(text, i, strategy);

    // The limit depends on the length of the text. A state exactly at the limit still counts.
    const std::uint32_t max_penalty = strategy.get_max_penalty(text.size());
    std::vector<Search_browser_range::Range> found;
    for (const Fuzzy_walk::State_node& state : walk.states()) {
        if (state.penalty > max_penalty)
            continue;
        tree_->read(state.node, node_);
        // A state yields a key only if one ends at its node; being the beginning of longer keys is
        // not enough.
        if (const auto id = node_.get_ending_key())
            found.emplace_back(*id, *id);
    }
    // Different edits can lead to the same key, so ids 5, 3, 5 become the ranges 3 to 3 and 5 to
    // 5.
    std::sort(found.begin(), found.end());
    found.erase(std::unique(found.begin(), found.end()), found.end());
    return Search_browser_range::create(std::move(found));
}

bool Dictionary_impl::get_key_by_id(std::uint32_t id, std::wstring_view& out) {
    if (id >= num_keys())
        throw std::out_of_range("Key id is out of range");
    // The id was checked above, so there is at least one key and the remainder below never divides
    // by zero.
    if (key_cache_.empty())
        key_cache_.resize(std::min(num_keys(), max_cached_keys));
    // Ids with the same remainder displace each other: with 20000 keys there are 16384 slots, and
    // ids 100 and 16484 share slot 100.
    Cached_key& slot = key_cache_[id % key_cache_.size()];
    if (slot.id != id) {
        if (!build_key_(id))
            return false;
        slot.key = key_buffer_;
        slot.id = id;
    }
    out = slot.key;
    return true;
}

// Keys with neighbouring ids share most of their path, so only its lower end is walked anew.
bool Dictionary_impl::build_key_(std::uint32_t id) {
    // Drops the steps whose range lacks the id. If the path covers 0 to 99, 5 to 9 and 7 to 7,
    // then id 8 removes the last step and goes on from the second.
    while (!path_.empty() && (id < path_.back().first || id > path_.back().last))
        path_.pop_back();
    if (path_.empty())
        path_.push_back({tree_->get_root_node(), 0, num_keys() - 1});
    // The root adds no character, so a path of three steps stands for two.
    key_buffer_.resize(path_.size() - 1);

    while (const auto child = find_child_by_id_(path_.back().node, id)) {
        // Character 0 marks the end of a key, so its child must cover a single id. It is not added
        // to the path, which ends at the key's last character.
        if (child->node.character == 0) {
            if (child->first != child->last)
                throw std::runtime_error("Invalid tree");
            return true;
        }
        // A path with more steps than the tree has words must have met a node twice, and would
        // otherwise grow without end.
        if (path_.size() > tree_->num_words())
            throw_unsupported_format("A dictionary in the locator's data leads in a circle");
        key_buffer_ += child->node.character;
        path_.push_back(*child);
    }
    return false;
}

auto Dictionary_impl::find_child_by_id_(Dictionary_tree::Node_id parent, std::uint32_t id)
    -> std::optional<Path_step> {
    tree_->read(parent, node_);
    if (!node_.has_id(id))
        return std::nullopt;
    // A terminal node needs no search: its first child is taken, and the range narrows to this id.
    if (node_.is_terminal())
        return Path_step{node_.get_child(0), id, id};
    // The binary search needs children with ascending, separate id ranges. An id in a gap between
    // them ends without a result, and the key lookup then gives false.
    for (std::size_t low = 0, high = node_.get_num_children(); low < high;) {
        const std::size_t middle = (low + high) / 2;
        // The child goes into a second buffer, because the parent in `node_` is still needed for
        // the next probe.
        tree_->read(node_.get_child(middle), child_);
        if (child_.has_id(id))
            return Path_step{node_.get_child(middle), child_.get_first(), child_.get_last()};
        if (child_.get_first() > id)
            high = middle;
        else
            low = middle + 1;
    }
    return std::nullopt;
}

} // namespace Vorl_runtimecore::Geocoding
