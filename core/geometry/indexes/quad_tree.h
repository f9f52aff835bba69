#pragma once

#include "core/geometry/indexes/packed_boxes.h"

#include <atomic>
#include <mutex>

namespace Vorl_runtimecore::Geometry {

class Geometry;

// The spatial index of the geometry engine: elements (numbers of the caller's choice) with boxes,
// within a fixed extent.
//
// A quad splits when its eighth element arrives; from then on an element sinks to the smallest quad
// that contains it. With `store_duplicates` a small element that straddles quads is stored in each
// of them instead: queries may then yield it more than once, and it cannot be removed.
//
// Most trees are filled first and then only asked. So a tree without duplicates merely gathers its
// elements, and the first query packs their boxes. It has quads from its first change after that,
// or once somebody asks for a quad, until the next reset.
//
// Handles of elements stay valid until removed; -1 means none. Any number of threads may query a
// tree while nobody changes it.
class Quad_tree_impl {
    using Index = std::int32_t;
    static constexpr int max_height_ = 32;

    // Depth first, each level leaves at most five quads waiting.
    using Quad_stack = std::array<Index, 5 * max_height_ + 6>;
    static_assert(std::tuple_size_v<Quad_stack> >= Packed_boxes::max_waiting);

public:
    // Yields the handles of the elements whose boxes come within a tolerance of the query, on both
    // axes, in no particular order. The tree must outlive it and stay unchanged.
    class Quad_tree_iterator_impl {
    public:
        explicit Quad_tree_iterator_impl(const Quad_tree_impl& tree) : tree_(&tree) {}

        void reset_iterator(const Envelope_2D& query, double tolerance);

        // Only boxes near the straight segment itself.
        void reset_iterator(Point_2D start, Point_2D end, double tolerance);

        // A `Line` as that segment, any other geometry by its loose envelope.
        void reset_iterator(const Geometry& query, double tolerance);

        // -1 after the last hit.
        std::int64_t next();

    private:
        friend class Quad_tree_impl;

        bool meets_(const Envelope_2D& box) const;
        std::int64_t next_packed_();
        std::int64_t next_in_quads_();

        const Quad_tree_impl* tree_;
        bool is_packed_ = false;
        Envelope_2D query_; // with the tolerance
        bool is_segment_ = false;
        Point_2D start_{};
        Point_2D direction_{};
        double margin_ = 0;
        Index next_record_ = -1; // in quads
        Index leaf_ = -1;        // in packed boxes
        unsigned leaf_hits_ = 0; // a bit for each that `leaf_` has yet to yield
        int stack_size_ = 0;
        Quad_stack stack_;
    };

    // The same hits, by ascending element.
    class Quad_tree_sorted_iterator_impl {
    public:
        explicit Quad_tree_sorted_iterator_impl(const Quad_tree_iterator_impl& unsorted)
            : unsorted_(unsorted) {}

        // Takes the arguments of the unsorted iterator.
        template <class... Query>
        void reset_iterator(const Query&... query) {
            unsorted_.reset_iterator(query...);
            hits_.clear();
            position_ = -1;
        }

        std::int64_t next();

    private:
        Quad_tree_iterator_impl unsorted_;
        std::vector<std::int64_t> hits_;
        std::int64_t position_ = -1; // until the hits are gathered
    };

    // `height` limits the levels below the root; throws the invalid-argument error outside 0 to 32.
    Quad_tree_impl(const Envelope_2D& extent, int height, bool store_duplicates = false);

    // Empties the tree.
    void reset(const Envelope_2D& extent, int height);

    void reserve(std::int64_t element_count) {
        boxes_.reserve(element_count);
        elements_.reserve(element_count);
    }

    // The element's handle (0 with duplicates), or -1 when the box doesn't lie within the extent.
    // `hint` is the handle of an element nearby, which shortens the search.
    std::int64_t insert(std::int64_t element, const Envelope_2D& box, std::int64_t hint = -1);

    // Throws the invalid-call error with duplicates.
    void remove_element(std::int64_t handle);

    std::int64_t get_element(std::int64_t handle) const { return elements_[handle]; }
    const Envelope_2D& get_element_extent(std::int64_t handle) const { return boxes_[handle]; }

    // A change like `insert` to those who query the tree.
    std::int64_t get_quad(std::int64_t handle) {
        make_quads_();
        return quad_of_(links_[handle].quad);
    }

    const Envelope_2D& get_extent(std::int64_t quad) const { return quads_[quad].extent; }
    int get_height(std::int64_t quad) const { return quads_[quad].height; }

    // Elements in the quad and below, and those of them that lie wholly inside it.
    std::int64_t get_sub_tree_element_count(std::int64_t quad) const {
        return quads_[quad].subtree_count;
    }
    std::int64_t get_contained_sub_tree_element_count(std::int64_t quad) const {
        return store_duplicates_ ? quads_[quad].contained_count : quads_[quad].subtree_count;
    }

    std::int64_t get_element_count() const {
        return stage_.value == Stage::quads ? get_sub_tree_element_count(root_)
                                            : std::ssize(boxes_);
    }
    const Envelope_2D& get_quad_tree_extent() const { return get_extent(root_); }

    // The bounds of everything inserted since the last reset, removed or not.
    const Envelope_2D& get_data_extent() const { return data_extent_; }

    // How many elements an iterator would yield; a positive `max_count` stops the count there.
    std::int64_t get_intersection_count(const Envelope_2D& query, double tolerance,
                                        std::int64_t max_count) const;
    bool has_data(const Envelope_2D& query, double tolerance) const {
        return get_intersection_count(query, tolerance, 1) > 0;
    }

    // These take the arguments of `reset_iterator`, or none: then nothing is yielded until a reset.
    template <class... Query>
    Quad_tree_iterator_impl get_iterator(const Query&... query) const {
        Quad_tree_iterator_impl iterator(*this);
        if constexpr (sizeof...(Query) > 0)
            iterator.reset_iterator(query...);
        return iterator;
    }
    template <class... Query>
    Quad_tree_sorted_iterator_impl get_sorted_iterator(const Query&... query) const {
        return Quad_tree_sorted_iterator_impl(get_iterator(query...));
    }

    std::int64_t estimate_memory_size() const;

private:
    static constexpr Index root_ = 0;
    static constexpr Index split_count_ = 8;

    // Small boxes on the centre lines of a large quad would make a long list that every query
    // reads. They go into two bands instead, one along each line, which are halved lengthwise as
    // they fill and are as wide as their contents. To the outside a band is part of its quad.
    enum class Shape : std::int8_t { quad, vertical_band, horizontal_band };
    static constexpr int vertical_slot_ = 4;
    static constexpr int horizontal_slot_ = 5;
    static constexpr Index max_listed_on_lines_ = 4;

    struct Quad {
        Envelope_2D extent{};

        // Of a quad: north-east, on counter-clockwise, then the bands. Of a band: its lower half in
        // the vertical slot, its upper half in the other.
        std::array<Index, 6> children{-1, -1, -1, -1, -1, -1};
        Index first = -1;
        Index last = -1;
        Index count = 0;
        Index subtree_count = 0;
        Index contained_count = 0;
        Index parent = -1;
        std::int16_t height = 0;
        Shape shape = Shape::quad;
        bool has_children = false;

        bool is_split() const { return has_children || count >= split_count_; }
    };

    struct Links {
        Index prev = -1;
        Index next = -1;
        Index quad = -1;
    };

    enum class Stage { gathering, packed, quads };

    // Several threads may bring the first query. A copy is made while nobody queries either tree.
    struct Shared_stage {
        std::atomic<Stage> value{Stage::gathering};
        std::mutex packing;

        Shared_stage() = default;
        Shared_stage(const Shared_stage& other) : value(other.value.load()) {}
        Shared_stage& operator=(const Shared_stage& other) {
            value = other.value.load();
            return *this;
        }
    };

    bool is_packed_() const; // packs what has been gathered
    void make_quads_();
    void place_(Index record, std::int64_t hint);
    Index new_record_(std::int64_t element, const Envelope_2D& box);
    void free_record_(Index record);
    Index quad_of_(Index quad_or_band) const;
    static int slot_for_(const Quad& quad, const Envelope_2D& box);
    static Quad make_child_(const Quad& parent, int slot, const Envelope_2D& box);
    Index enter_child_(Index quad, int slot, const Envelope_2D& box);
    Index sink_(Index quad, const Envelope_2D& box);
    bool can_spread_(Index quad, const Envelope_2D& box) const;
    void spread_(Index quad, std::int64_t element, const Envelope_2D& box);
    void store_(Index quad, Index record);
    void unlink_(Index record);
    void split_(Index quad);

    mutable Shared_stage stage_;
    mutable Packed_boxes packed_;
    std::vector<Quad> quads_; // only the root before the stage of quads

    // A record is an index into these.
    std::vector<Envelope_2D> boxes_;
    std::vector<std::int64_t> elements_;
    std::vector<Links> links_; // empty before the stage of quads
    Index free_records_ = -1;  // chained by `next`
    Envelope_2D data_extent_;
    int height_ = 0;
    bool store_duplicates_;
};

} // namespace Vorl_runtimecore::Geometry
