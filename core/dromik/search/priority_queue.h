#pragma once

#include <algorithm>
#include <cstdint>
#include <memory>
#include <utility>
#include <vector>

namespace Vorl_runtimecore::Dromik {

// A Priority_queue holds the labels of a search in a heap of four children to a node, smallest key
// first, and finds a label again by its record. A label that was popped can still be found, but
// never returns to the heap. Elements stay where they are until `clear`, which keeps their memory
// for the next search.
//
// Only the low bits of a hash are used; hashes that lie close together share cache lines.
template <class Record, class Hash, class Equal, class Key>
class Priority_queue {
public:
    struct Element_info {
        bool is_popped() const { return heap_index < 0; }

        Record record;
        Key key;
        Element_info* next_in_bucket;
        std::int32_t heap_index;
    };

    bool empty() const { return heap_.empty(); }
    Element_info* top() const { return heap_.front().element; }
    Key get_top_key() const { return heap_.front().key; }

    Element_info* find(const Record& record) const {
        Element_info* element = buckets_[get_bucket_(record)];
        while (element && !Equal()(element->record, record))
            element = element->next_in_bucket;
        return element;
    }

    // Adds the record, or puts it in the place of an equal one with a greater key. Returns its
    // element, or null when nothing changed.
    Element_info* update_element_key(const Record& record, Key key) {
        return update_element_key(find(record), record, key);
    }

    // The same with what `find` gave for the record.
    Element_info* update_element_key(Element_info* known, const Record& record, Key key) {
        if (!known) {
            known = add_element_(record);
        } else if (key < known->key && !known->is_popped()) {
            known->record = record;
        } else {
            return nullptr;
        }
        known->key = key;
        push_up_({key, known}, known->heap_index);
        return known;
    }

    Element_info* pop() {
        Element_info* first = top();
        const Entry last = heap_.back();
        heap_.pop_back();
        if (!empty())
            push_down_(last);
        first->heap_index = -1;
        return first;
    }

    void clear() {
        for (std::size_t i = 0; i < count_; ++i)
            buckets_[get_bucket_(get_element_(i).record)] = nullptr;
        count_ = 0;
        heap_.clear();
    }

private:
    struct Entry {
        Key key; // a copy, so that comparing touches no element
        Element_info* element;
    };

    static constexpr std::size_t block_size = 128;

    std::size_t get_bucket_(const Record& record) const {
        return Hash()(record) & (buckets_.size() - 1);
    }

    Element_info& get_element_(std::size_t i) const {
        return blocks_[i / block_size][i % block_size];
    }

    void link_(Element_info& element) {
        element.next_in_bucket = std::exchange(buckets_[get_bucket_(element.record)], &element);
    }

    Element_info* add_element_(const Record& record) {
        if (count_ == blocks_.size() * block_size)
            blocks_.push_back(std::make_unique_for_overwrite<Element_info[]>(block_size));
        if (2 * count_ >= buckets_.size()) {
            buckets_.assign(4 * buckets_.size(), nullptr);
            for (std::size_t i = 0; i < count_; ++i)
                link_(get_element_(i));
        }
        Element_info& element = get_element_(count_++);
        element.record = record;
        element.heap_index = std::int32_t(heap_.size());
        link_(element);
        heap_.emplace_back();
        return &element;
    }

    void place_(const Entry& entry, std::size_t slot) {
        heap_[slot] = entry;
        entry.element->heap_index = std::int32_t(slot);
    }

    void push_up_(Entry entry, std::size_t slot) {
        for (; slot > 0 && entry.key < heap_[(slot - 1) / 4].key; slot = (slot - 1) / 4)
            place_(heap_[(slot - 1) / 4], slot);
        place_(entry, slot);
    }

    void push_down_(Entry entry) {
        std::size_t slot = 0;
        for (std::size_t first = 1; first < heap_.size(); first = 4 * slot + 1) {
            std::size_t least = first;
            Key least_key = heap_[first].key;
            for (std::size_t i = first + 1; i < std::min(first + 4, heap_.size()); ++i) {
                least = heap_[i].key < least_key ? i : least;
                least_key = std::min(least_key, heap_[i].key);
            }
            if (entry.key <= least_key)
                break;
            place_(heap_[least], slot);
            slot = least;
        }
        place_(entry, slot);
    }

    std::vector<Entry> heap_;
    std::vector<std::unique_ptr<Element_info[]>> blocks_;
    std::size_t count_ = 0;
    std::vector<Element_info*> buckets_ = std::vector<Element_info*>(1024);
};

} // namespace Vorl_runtimecore::Dromik
