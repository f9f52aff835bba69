/*
 * Puts containers that address records by integer handles through random churn or small fixed
 * scenes, and compares them with plain models or literal results. -1 stands for no node or list,
 * so walks along links end there. The seeds are fixed, which makes a failing step repeatable. The
 * comparators and the hash function treat different numbers as equal, which lets a test see which
 * of several equal elements it was given.
 */
#include "core/common/exception.h"
#include "core/geometry/topology/index_hash_table.h"
#include "core/geometry/topology/index_multi_dc_list.h"
#include "core/geometry/topology/treap.h"

#include <gtest/gtest.h>

#include <map>
#include <random>
#include <set>

namespace Vorl_runtimecore::Geometry {
namespace {

using Handles = std::vector<std::int64_t>;

TEST(Record_pool, records_stay_put_and_indices_stay_dense_under_churn) {
    std::mt19937 random(1);
    Strided_index_type_collection pool(2);
    Handles live;
    std::size_t most = 0;
    // Blocks of 500 steps alternate between adding with a chance of 75 in 100 and of 30 in 100, so
    // the pool gains about 250 elements, loses about 200, and grows slowly overall. An empty pool
    // forces an add, as there is nothing to delete.
    for (int step = 0; step < 20000; ++step) {
        // Phases of growing and shrinking walk back and forth over the ends of blocks.
        if (live.empty() || random() % 100 < (step / 500 % 2 ? 30u : 75u)) {
            const std::int64_t handle = pool.new_element();
            ASSERT_EQ(pool.get_field(handle, 0), -1);
            ASSERT_EQ(pool.get_field(handle, 1), -1);
            // Each element stores its own handle and index. The checks after the loop read both
            // back, so a record that was overwritten or given another index would show.
            pool.set_field(handle, 0, handle);
            pool.set_field(handle, 1, pool.element_to_index(handle));
            live.push_back(handle);
            most = std::max(most, live.size());
        } else {
            if (random() % 8 == 0)
                std::swap(live.back(), live[random() % live.size()]);
            pool.delete_element(live.back());
            live.pop_back();
        }
    }
    std::set<std::int64_t> indices;
    for (const std::int64_t handle : live) {
        ASSERT_EQ(pool.get_field(handle, 0), handle);
        ASSERT_EQ(pool.get_field(handle, 1), pool.element_to_index(handle));
        indices.insert(pool.element_to_index(handle));
    }
    // As many distinct indices as elements means that no two share one. The largest must stay
    // below the peak count, so freed indices have to be used again: with a peak of 1200, index
    // 1200 must not occur.
    EXPECT_EQ(std::ssize(indices), pool.size());
    EXPECT_LT(*indices.rbegin(), static_cast<std::int64_t>(most));

    const std::int64_t capacity = pool.capacity();
    // With false the elements go but the storage stays, and indices start again at 0; with true
    // the storage goes too.
    pool.delete_all(false);
    EXPECT_EQ(pool.element_to_index(pool.new_element()), 0);
    EXPECT_EQ(pool.capacity(), capacity);
    pool.delete_all(true);
    EXPECT_EQ(pool.capacity(), 0);
}

// Orders by the hundreds, so that equal elements can be told apart.
struct By_hundreds : Treap::Comparator {
    By_hundreds() : Comparator(true) {}
    int compare(const Treap& treap, std::int64_t element, std::int64_t node) override {
        // Integer division makes 100 and 101 both 1, so they compare equal, while 100 against 300
        // gives -2 and sorts first.
        return static_cast<int>(element / 100 - treap.get_element(node) / 100);
    }
    void on_delete(std::int64_t element) override { notified.push_back(element); }
    void on_set(std::int64_t element) override { notified.push_back(element); }
    void on_end_search(std::int64_t element) override { notified.push_back(element); }
    void on_add_unique_element_failed(std::int64_t element) override {
        notified.push_back(element);
    }
    Handles notified;
};

struct Hundreds_probe : Treap::Moniker_comparator {
    explicit Hundreds_probe(std::int64_t key) : key(key) {}
    // Only the node's element is divided; the key is already in hundreds, so key 3 matches 300 to
    // 399.
    int compare(const Treap& treap, std::int64_t node) override {
        return static_cast<int>(key - treap.get_element(node) / 100);
    }
    std::int64_t key;
};

void append_in_order(std::int64_t node, Handles& nodes) {
    if (node == -1)
        return;
    append_in_order(Treap::get_left(node), nodes);
    nodes.push_back(node);
    append_in_order(Treap::get_right(node), nodes);
}

TEST(Treap, behaves_like_a_multimap) {
    std::mt19937 random(2);
    Treap treap;
    treap.set_comparator(std::make_shared<By_hundreds>());
    // Even and odd steps work on two trees in one Treap, each with a model of its own, so an
    // update that leaked into the other tree would show.
    const std::int64_t trees[] = {-1, treap.create_treap(7)};
    std::multimap<std::int64_t, std::int64_t> models[2]; // key to node
    for (int step = 0; step < 6000; ++step) {
        const std::int64_t tree = trees[step % 2];
        auto& model = models[step % 2];
        const std::int64_t key = random() % 300;
        const auto after = model.upper_bound(key);
        // The first node with a greater key, and below it the last whose key is not greater. A new
        // node with this key belongs between them, behind its equals, which is also where multimap
        // puts it.
        const std::int64_t next = after == model.end() ? -1 : after->second;
        const std::int64_t prev = after == model.begin() ? -1 : std::prev(after)->second;
        ASSERT_EQ(treap.search(key * 100, tree) != -1, model.contains(key));
        if (!model.contains(key)) {
            Hundreds_probe probe(key);
            ASSERT_EQ(treap.search_lower_bound(probe, tree), prev);
            ASSERT_EQ(treap.search_upper_bound(probe, tree), next);
        }
        // Of five steps, one adds through the comparator, two add at the position known from the
        // model, and two delete the successor if there is one, so the trees keep growing.
        if (step % 5 == 0) {
            model.emplace(key, treap.add_element(key * 100, tree));
        } else if (step % 5 < 3) {
            model.emplace(key,
                          treap.add_element_at_position(prev, next, key * 100, false, true, tree));
        } else if (next != -1) {
            treap.delete_node(next, tree);
            model.erase(after);
        }
    }
    for (int i = 0; i < 2; ++i) {
        Handles expected, by_tree, by_list;
        for (const auto& [key, node] : models[i])
            expected.push_back(node);
        // Child links and previous links are read separately, since either could break while the
        // other still gives the right order.
        append_in_order(treap.get_root(trees[i]), by_tree);
        for (auto node = treap.get_last(trees[i]); node != -1; node = treap.get_prev(node))
            by_list.insert(by_list.begin(), node);
        EXPECT_EQ(by_tree, expected);
        EXPECT_EQ(by_list, expected);
        EXPECT_EQ(treap.get_first(trees[i]), expected.front());
        EXPECT_EQ(treap.size(trees[i]), std::ssize(expected));
    }
}

TEST(Treap, stays_shallow_on_sorted_input) {
    Treap treap;
    for (int i = 0; i < 50000; ++i)
        treap.add_biggest_element(i);
    // A perfectly balanced tree of 50000 nodes has 16 levels; a plain search tree fed sorted input
    // would have 50000.
    EXPECT_LT(treap.get_max_depth(), 60);
    while (treap.size() > 0)
        treap.delete_node(treap.get_root());
    EXPECT_EQ(treap.get_first(), -1);
    EXPECT_EQ(treap.get_root(), -1);
}

TEST(Treap, refuses_duplicates_and_notifies) {
    Treap treap;
    const auto comparator = std::make_shared<By_hundreds>();
    treap.set_comparator(comparator);
    const std::int64_t low = treap.add_unique_element(100);
    const std::int64_t high = treap.add_unique_element(300);
    EXPECT_EQ(treap.add_unique_element(101), -1);
    EXPECT_EQ(treap.get_duplicate_element(), low);
    EXPECT_EQ(treap.add_element_at_position(low, high, 301, true, true), -1);
    EXPECT_EQ(treap.get_duplicate_element(), high);
    EXPECT_EQ(treap.search(200), -1);
    treap.set_element(low, 102);
    treap.delete_node(low);
    // 101 and 301 come from the refused adds, 200 from the search without a match, 100 is the old
    // value that set_element replaces, and 102 the element deleted. The two successful adds leave
    // no entry.
    EXPECT_EQ(comparator->notified, (Handles{101, 301, 200, 100, 102}));
}

TEST(Index_multi_list, keeps_its_ends_through_deletion_and_concatenation) {
    Index_multi_list lists;
    const std::int64_t a = lists.create_list(), b = lists.create_list(), c = lists.create_list();
    lists.add_element(b, 1);
    // Deleting the last element must move the end of the list back to 1, or the 3 added next would
    // hang on a node that is gone.
    lists.delete_element(b, lists.add_element(b, 2));
    lists.add_element(b, 3);
    // First a filled list joins an empty one, then an empty list joins a filled one. The 4 lands
    // behind the 3 only if the end of a is right after both.
    lists.concatenate_lists(a, b);
    lists.concatenate_lists(a, c);
    lists.add_element(a, 4);
    Handles elements;
    for (auto node = lists.get_first(a); node != -1; node = lists.get_next(node))
        elements.push_back(lists.get_element(node));
    EXPECT_EQ(elements, (Handles{1, 3, 4}));
    EXPECT_EQ(lists.get_first_list(), a);
    EXPECT_EQ(lists.get_next_list(a), -1);
    lists.delete_list(a);
    EXPECT_TRUE(lists.is_empty());
}

TEST(Index_multi_dc_list, links_both_ways) {
    Index_multi_dc_list lists(true);
    const std::int64_t older = lists.create_list(10), list = lists.create_list(11);
    const std::int64_t three = lists.add_element(list, 3);
    // Inserts go before the given node, so the list grows from 3 to 0 3, then 0 2 3, then 0 1 2 3.
    const std::int64_t zero = lists.insert_element(list, three, 0);
    const std::int64_t two = lists.insert_element(list, three, 2);
    const std::int64_t one = lists.insert_element(list, two, 1);
    EXPECT_EQ(lists.delete_element(list, zero), one);
    EXPECT_EQ(lists.delete_element(list, lists.add_element(list, 4)), -1);
    Handles backwards;
    for (auto node = lists.get_last(list); node != -1; node = lists.get_prev(node))
        backwards.push_back(lists.get_data(node));
    EXPECT_EQ(backwards, (Handles{3, 2, 1}));
    EXPECT_EQ(lists.get_first(list), one);
    EXPECT_EQ(lists.get_list_size(list), 3);
    EXPECT_EQ(lists.get_list(two), list);
    // The older list still exists here but holds nothing, so is_empty depends on elements and not
    // on lists.
    EXPECT_EQ(lists.delete_list(list), older);
    EXPECT_TRUE(lists.is_empty());
}

// Equality and hash both use the last digit, because equal elements must have equal hashes. A raw
// key is hashed as it is, so it has to be a digit itself to agree with its elements.
struct Last_digit_hash : Index_hash_table::Hash_function {
    std::int64_t get_hash(std::int64_t element) override { return element % 10; }
    bool equal(std::int64_t a, std::int64_t b) override { return a % 10 == b % 10; }
    std::int64_t get_hash(const void* key) override { return *static_cast<const int*>(key); }
    bool equal(const void* key, std::int64_t element) override {
        return equal(get_hash(key), element);
    }
};

TEST(Index_hash_table, tells_equal_elements_from_bucket_mates) {
    Index_hash_table table(4, std::make_shared<Last_digit_hash>());
    for (const std::int64_t element : {15, 11, 11, 25, 21})
        table.add_element(element);
    const int key = 5;
    const std::int64_t fifteen = table.find_node(&key);
    EXPECT_EQ(table.get_element(table.get_next_node(fifteen)), 25);
    EXPECT_EQ(table.find_node(9), -1);

    table.delete_element(11);
    // 11 and 21 are equal to the hash function, yet 21 survives the deletion of 11: deleting goes
    // by the element itself, searching by equality.
    EXPECT_EQ(table.get_element(table.find_node(1)), 21);
    table.delete_node(fifteen);
    table.delete_element(21);
    table.delete_element(25);
    EXPECT_EQ(table.get_first_in_bucket(5), -1);
    EXPECT_THROW(table.delete_element(25), Common::Invalid_argument_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geometry
