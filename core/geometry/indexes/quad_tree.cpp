/*
 * Stores elements with their boxes and finds those that meet a box or a segment. Boxes are at
 * first only gathered; the first query packs them into Packed_boxes, and an insert after that, or
 * any removal, turns them into linked quads until the next reset. A tree that stores duplicates
 * uses quads from the start and may copy an element into several of them. Records, quads and bands
 * refer to each other by index, with -1 for none, since their arrays can move as they grow. An
 * iterator settles on packed groups or quads when it is reset, so it needs a new reset once the
 * tree changes form.
 */
#include "core/geometry/indexes/quad_tree.h"

#include "core/geometry/indexes/bucket_sort.h"
#include "core/geometry/model/line.h"

#include <bit>

namespace Vorl_runtimecore::Geometry {
namespace {

// Quadrants count anticlockwise from the north-east. Of an extent from 0 to 8 on both axes,
// quadrant 1 is x 0 to 4 and y 4 to 8.
Envelope_2D quadrant_of(const Envelope_2D& extent, int quadrant) {
    const Point_2D center = extent.get_center();
    const bool east = quadrant == 0 || quadrant == 3;
    const bool north = quadrant < 2;
    return {east ? center.x : extent.xmin, north ? center.y : extent.ymin,
            east ? extent.xmax : center.x, north ? extent.ymax : center.y};
}

// `is_intersecting` without branches, which a query cannot predict.
bool boxes_meet(const Envelope_2D& a, const Envelope_2D& b) {
    return (a.xmin <= b.xmax) & (b.xmin <= a.xmax) & (a.ymin <= b.ymax) & (b.ymin <= a.ymax);
}

// The index that the next item will get.
template <class T>
std::int32_t next_quad_tree_index(const std::vector<T>& items) {
    // Indices are 32 bits wide, so an array that has used them up is reported as memory running
    // out.
    if (items.size() >= std::numeric_limits<std::int32_t>::max())
        throw std::bad_alloc();
    return static_cast<std::int32_t>(items.size());
}

} // namespace

void Quad_tree_impl::Quad_tree_iterator_impl::reset_iterator(const Envelope_2D& query,
                                                             double tolerance) {
    query_ = query.get_inflated(tolerance, tolerance);
    is_segment_ = false;
    next_record_ = -1;
    leaf_hits_ = 0;
    is_packed_ = tree_->is_packed_();
    stack_[0] = is_packed_ ? tree_->packed_.top() : root_;
    stack_size_ = query_.is_intersecting(tree_->get_quad_tree_extent()) ? 1 : 0;
}

void Quad_tree_impl::Quad_tree_iterator_impl::reset_iterator(Point_2D start, Point_2D end,
                                                             double tolerance) {
    reset_iterator(Envelope_2D::from_corners(start, end), tolerance);
    is_segment_ = true;
    start_ = start;
    direction_ = end - start;
    // Rounding must never hide a box that the segment just touches.
    const double reach = tolerance + 4 * double_epsilon * std::max(start.norm(0), end.norm(0));
    // meets_ compares cross products without dividing by the segment's length, so the distance is
    // scaled by the direction instead.
    margin_ = reach * direction_.norm(1);
}

void Quad_tree_impl::Quad_tree_iterator_impl::reset_iterator(const Geometry& query,
                                                             double tolerance) {
    if (query.get_geometry_type() == Geometry::GEOMETRY_LINE) {
        const auto& line = static_cast<const Line&>(query);
        return reset_iterator(line.get_start_xy(), line.get_end_xy(), tolerance);
    }
    // Any geometry but a line is searched by its envelope, so a hit need not touch its actual
    // shape.
    Envelope_2D box;
    query.query_loose_envelope(box);
    reset_iterator(box, tolerance);
}

inline bool Quad_tree_impl::Quad_tree_iterator_impl::meets_(const Envelope_2D& box) const {
    const bool overlaps = boxes_meet(query_, box);
    if (!is_segment_ || !overlaps)
        return overlaps;
    // What is left to separate the two is the segment's own line.
    const auto [y_low, y_high] =
        std::minmax({direction_.x * (box.ymin - start_.y), direction_.x * (box.ymax - start_.y)});
    const auto [x_low, x_high] =
        std::minmax({direction_.y * (box.xmin - start_.x), direction_.y * (box.xmax - start_.x)});
    // Over the box, the cross product with the direction ranges from y_low - x_high to y_high -
    // x_low; the line misses the box if that range stays clear of zero by more than the margin.
    // For a segment from (0, 0) to (10, 10) and a box with x 6 to 8 and y 1 to 2, x_low - y_high
    // is 60 - 20 = 40, so at zero tolerance they are apart. NaN counts as meeting, because the
    // test is negated.
    return !(y_low - x_high > margin_ || x_low - y_high > margin_);
}

std::int64_t Quad_tree_impl::Quad_tree_iterator_impl::next() {
    return is_packed_ ? next_packed_() : next_in_quads_();
}

inline std::int64_t Quad_tree_impl::Quad_tree_iterator_impl::next_packed_() {
    const Packed_boxes& groups = tree_->packed_;
    while (leaf_hits_ == 0) {
        if (stack_size_ == 0)
            return -1;
        const Index index = stack_[--stack_size_];
        const Packed_boxes::Group& group = groups[index];
        unsigned hits = group.meeting(query_);
        // For a segment, the group test covers only its bounding box; meets_ then clears the bits
        // of boxes that the line misses.
        for (unsigned left = is_segment_ ? hits : 0; left; left &= left - 1) {
            if (const int i = std::countr_zero(left); !meets_(group.box(i)))
                hits &= ~(1u << i);
        }
        if (groups.is_leaf(index)) {
            leaf_ = index;
            leaf_hits_ = hits;
            continue;
        }
        for (; hits; hits &= hits - 1)
            stack_[stack_size_++] = group.items[std::countr_zero(hits)];
    }
    // The other hits of the leaf stay in leaf_hits_ for the following calls.
    const Index record = groups[leaf_].items[std::countr_zero(leaf_hits_)];
    leaf_hits_ &= leaf_hits_ - 1;
    return record;
}

std::int64_t Quad_tree_impl::Quad_tree_iterator_impl::next_in_quads_() {
    const Envelope_2D* boxes = tree_->boxes_.data();
    const Links* links = tree_->links_.data();
    const Quad* quads = tree_->quads_.data();
    for (Index record = next_record_;;) {
        for (; record != -1; record = links[record].next) {
            if (meets_(boxes[record])) {
                next_record_ = links[record].next;
                return record;
            }
        }
        next_record_ = -1;
        if (stack_size_ == 0)
            return -1;
        const Quad& quad = quads[stack_[--stack_size_]];
        record = quad.first;
        // All elements of the subtree are listed right here, so there is nothing to find below.
        if (quad.subtree_count == quad.count)
            continue;
        // The query meets the quad, so the centre tells which children it can meet, unread.
        const Point_2D center = quad.extent.get_center();
        const bool east = query_.xmax >= center.x, west = query_.xmin <= center.x;
        const bool north = query_.ymax >= center.y, south = query_.ymin <= center.y;
        const bool reached[4] = {north && east, north && west, south && west, south && east};
        for (int quadrant = 0; quadrant < 4; ++quadrant) {
            const Index child = quad.children[quadrant];
            // The child is written in any case and the stack grows only if it is wanted, which
            // spares a branch.
            stack_[stack_size_] = child;
            bool wanted = reached[quadrant] & (child != -1);
            if (is_segment_ && wanted)
                wanted = meets_(quads[child].extent);
            stack_size_ += wanted;
        }
        for (const int slot : {vertical_slot_, horizontal_slot_}) {
            const Index band = quad.children[slot];
            if (band != -1 && meets_(quads[band].extent))
                stack_[stack_size_++] = band;
        }
    }
}

std::int64_t Quad_tree_impl::Quad_tree_sorted_iterator_impl::next() {
    if (position_ == -1) {
        for (std::int64_t handle; (handle = unsorted_.next()) != -1;)
            hits_.push_back(handle);
        const Quad_tree_impl& tree = *unsorted_.tree_;
        // The key may lose digits of a large element as a double, so the comparison uses the
        // elements themselves.
        Bucket_sort::sort_by(
            std::span(hits_),
            [&](std::int64_t hit) { return static_cast<double>(tree.get_element(hit)); },
            [&](std::int64_t a, std::int64_t b) {
                return tree.get_element(a) < tree.get_element(b);
            });
        position_ = 0;
    }
    return position_ < std::ssize(hits_) ? hits_[position_++] : -1;
}

Quad_tree_impl::Quad_tree_impl(const Envelope_2D& extent, int height, bool store_duplicates)
    : store_duplicates_(store_duplicates) {
    reset(extent, height);
}

void Quad_tree_impl::reset(const Envelope_2D& extent, int height) {
    if (height < 0 || height > max_height_)
        throw_invalid_argument_exception("invalid height");
    quads_.assign(1, Quad{.extent = extent});
    boxes_.clear();
    elements_.clear();
    links_.clear();
    packed_ = {};
    stage_.value = store_duplicates_ ? Stage::quads : Stage::gathering;
    free_records_ = -1;
    data_extent_.set_empty();
    height_ = height;
}

std::int64_t Quad_tree_impl::insert(std::int64_t element, const Envelope_2D& box,
                                    std::int64_t hint) {
    if (!get_quad_tree_extent().contains(box))
        return -1;
    data_extent_.merge(box);
    if (store_duplicates_) {
        // The root is counted here because spread_ counts only the quads below the one it is
        // given. The 0 returned is no handle, as the element may have several records.
        ++quads_[root_].subtree_count;
        ++quads_[root_].contained_count;
        spread_(root_, element, Envelope_2D(box)); // `box` may be a record's, which can move
        return 0;
    }
    // Packed groups cannot take another box, so the first insert after a query rebuilds the tree
    // as quads.
    if (stage_.value == Stage::packed)
        make_quads_();
    const Index record = new_record_(element, box);
    if (stage_.value == Stage::quads)
        place_(record, hint);
    return record;
}

void Quad_tree_impl::place_(Index record, std::int64_t hint) {
    const Envelope_2D& box = boxes_[record];
    // From the hint's quad, climb until the box fits; the root always does, as insert has checked.
    // A band is left for its quad first, because a band's extent may contain a box that does not
    // cross its centre line.
    Index start = hint == -1 ? root_ : quad_of_(links_[hint].quad);
    while (!quads_[start].extent.contains(box))
        start = quads_[start].parent;
    // Counts the start and its ancestors. sink_ counts what lies below, so each quad on the path
    // counts the box once.
    for (Index quad = start; quad != -1; quad = quads_[quad].parent)
        ++quads_[quad].subtree_count;
    store_(sink_(start, box), record);
}

void Quad_tree_impl::make_quads_() {
    if (stage_.value == Stage::quads)
        return;
    packed_ = {};
    stage_.value = Stage::gathering; // should memory run out, all can begin again
    quads_.assign(1, Quad{.extent = Envelope_2D(get_quad_tree_extent())});
    links_.assign(boxes_.size(), {});
    // Each record takes its predecessor as the hint; for the first, 0 - 1 = -1 means the root.
    for (Index record = 0; record < std::ssize(boxes_); ++record)
        place_(record, record - 1);
    stage_.value = Stage::quads;
}

bool Quad_tree_impl::is_packed_() const {
    if (stage_.value == Stage::gathering) {
        // Several queries may get here together. The second test lets those that waited skip the
        // work, and the stage changes only once packed_ is complete, since the first test reads it
        // without the lock.
        const std::lock_guard lock(stage_.packing);
        if (stage_.value == Stage::gathering) {
            packed_ = Packed_boxes(boxes_);
            stage_.value = Stage::packed;
        }
    }
    return stage_.value == Stage::packed;
}

void Quad_tree_impl::remove_element(std::int64_t handle) {
    // An element may be spread over several records here, so no single handle stands for it.
    if (store_duplicates_)
        throw_invalid_call_exception();
    make_quads_();
    const auto record = static_cast<Index>(handle);
    // The handle must belong to a record that is still in the tree. Quads that become empty stay;
    // only their counts fall.
    for (Index quad = links_[record].quad; quad != -1; quad = quads_[quad].parent)
        --quads_[quad].subtree_count;
    free_record_(record);
}

std::int64_t Quad_tree_impl::get_intersection_count(const Envelope_2D& query, double tolerance,
                                                    std::int64_t max_count) const {
    const Envelope_2D window = query.get_inflated(tolerance, tolerance);
    const std::int64_t limit = max_count > 0 ? max_count : std::numeric_limits<std::int64_t>::max();
    if (is_packed_())
        return std::min(packed_.count(window, limit), limit);
    std::int64_t total = 0;
    Quad_stack stack;
    stack[0] = root_;
    for (int size = 1; size > 0 && total < limit;) {
        const Quad& quad = quads_[stack[--size]];
        if (quad.subtree_count == 0 || !boxes_meet(window, quad.extent))
            continue;
        if (window.contains(quad.extent)) {
            total += quad.subtree_count;
            continue;
        }
        for (Index record = quad.first; record != -1 && total < limit; record = links_[record].next)
            total += boxes_meet(window, boxes_[record]);
        for (const Index child : quad.children) {
            if (child != -1)
                stack[size++] = child;
        }
    }
    return std::min(total, limit);
}

std::int64_t Quad_tree_impl::estimate_memory_size() const {
    // Before the first query the packed groups are counted as if built, so that query does not
    // change the figure.
    const std::int64_t packed =
        stage_.value == Stage::quads ? 0 : Packed_boxes::memory_size_for(std::ssize(boxes_));
    return sizeof *this + quads_.capacity() * sizeof(Quad) +
           boxes_.capacity() * sizeof(Envelope_2D) + elements_.capacity() * sizeof(std::int64_t) +
           links_.capacity() * sizeof(Links) + packed;
}

Quad_tree_impl::Index Quad_tree_impl::new_record_(std::int64_t element, const Envelope_2D& box) {
    if (free_records_ == -1) {
        const Index record = next_quad_tree_index(boxes_);
        boxes_.push_back(box);
        elements_.push_back(element);
        // Before the quad stage links_ is not kept up; make_quads_ fills it in one go.
        if (stage_.value == Stage::quads)
            links_.emplace_back();
        return record;
    }
    const Index record = std::exchange(free_records_, links_[free_records_].next);
    boxes_[record] = box;
    elements_[record] = element;
    return record;
}

void Quad_tree_impl::free_record_(Index record) {
    // Unlinking comes first, because the free list reuses `next`. Subtree counts are left to the
    // caller.
    unlink_(record);
    links_[record].next = std::exchange(free_records_, record);
}

Quad_tree_impl::Index Quad_tree_impl::quad_of_(Index quad_or_band) const {
    while (quads_[quad_or_band].shape != Shape::quad)
        quad_or_band = quads_[quad_or_band].parent;
    return quad_or_band;
}

// Which child takes a box, or -1.
int Quad_tree_impl::slot_for_(const Quad& quad, const Envelope_2D& box) {
    const Point_2D center = quad.extent.get_center();
    const bool east = box.xmin >= center.x, west = box.xmax <= center.x;
    const bool north = box.ymin >= center.y, south = box.ymax <= center.y;
    // Within a band, the two band slots stand for its halves: lower and upper, or left and right.
    if (quad.shape == Shape::vertical_band)
        return south ? vertical_slot_ : north ? horizontal_slot_ : -1;
    if (quad.shape == Shape::horizontal_band)
        return west ? vertical_slot_ : east ? horizontal_slot_ : -1;
    if ((east || west) && (north || south))
        return north ? (east ? 0 : 1) : (west ? 2 : 3);
    // A box that crosses a centre line is listed in the quad itself while that has fewer than
    // max_listed_on_lines_ boxes; after that it may go to a band.
    if (quad.count < max_listed_on_lines_)
        return -1;
    // Crossing just the vertical centre line leads to the vertical band. In an extent from 0 to 8,
    // a box with x 3 to 5 and y 6 to 7 does so; one with both x and y 3 to 5 crosses both lines
    // and stays.
    return north || south ? vertical_slot_ : east || west ? horizontal_slot_ : -1;
}

// For its first box; not yet linked to its parent.
Quad_tree_impl::Quad Quad_tree_impl::make_child_(const Quad& parent, int slot,
                                                 const Envelope_2D& box) {
    Quad child{.height = static_cast<std::int16_t>(parent.height + 1), .shape = parent.shape};
    if (slot < vertical_slot_) {
        child.extent = quadrant_of(parent.extent, slot);
        return child;
    }
    Envelope_2D along = parent.extent;
    // A band within a band keeps the shape and takes half the length: the south-west quadrant
    // supplies the lower or left half, the north-east one the upper or right.
    if (parent.shape == Shape::quad)
        child.shape = slot == vertical_slot_ ? Shape::vertical_band : Shape::horizontal_band;
    else
        along = quadrant_of(parent.extent, slot == vertical_slot_ ? 2 : 0);
    // Across its line a band starts as wide as its first box; enter_child_ widens it for others.
    child.extent = child.shape == Shape::vertical_band
                       ? Envelope_2D{box.xmin, along.ymin, box.xmax, along.ymax}
                       : Envelope_2D{along.xmin, box.ymin, along.xmax, box.ymax};
    return child;
}

// The child, made when missing, with one more element counted in it.
Quad_tree_impl::Index Quad_tree_impl::enter_child_(Index quad, int slot, const Envelope_2D& box) {
    Index child = quads_[quad].children[slot];
    if (child == -1) {
        child = next_quad_tree_index(quads_);
        // make_child_ returns by value, so its reference to the parent is done with before
        // push_back can move the array.
        quads_.push_back(make_child_(quads_[quad], slot, box));
        quads_[child].parent = quad;
        quads_[quad].children[slot] = child;
        quads_[quad].has_children = true;
    }
    if (slot >= vertical_slot_)
        quads_[child].extent.merge(box);
    ++quads_[child].subtree_count;
    return child;
}

// The quad or band, from `quad` down, that is to store the box; it is counted on the way.
Quad_tree_impl::Index Quad_tree_impl::sink_(Index quad, const Envelope_2D& box) {
    // `quad` itself is not counted here: place_ has done so, and in split_ its count already
    // includes the box.
    while (quads_[quad].height < height_ && quads_[quad].is_split()) {
        const int slot = slot_for_(quads_[quad], box);
        if (slot == -1)
            break;
        quad = enter_child_(quad, slot, box);
    }
    return quad;
}

bool Quad_tree_impl::can_spread_(Index index, const Envelope_2D& box) const {
    const Quad& quad = quads_[index];
    const auto size_of = [](const Envelope_2D& b) {
        return std::max(b.get_width(), b.get_height());
    };
    // A quad 16 long passes on boxes up to 8 long; a longer one stays as a single record. An
    // infinite half is refused, as it would never shrink on the way down.
    const double half = size_of(quad.extent) * 0.5;
    return quad.height + 1 < height_ && quad.is_split() && half >= size_of(box) &&
           std::isfinite(half);
}

// Stores an element that `quad` counts already, there or in all the quads below that it meets.
void Quad_tree_impl::spread_(Index quad, std::int64_t element, const Envelope_2D& box) {
    if (!can_spread_(quad, box))
        return store_(quad, new_record_(element, box));
    const Envelope_2D extent = quads_[quad].extent;
    // The extent test matters for boxes that stick out: in a quad from 0 to 8, one with x 6 to 10
    // looks eastern to slot_for_, although the quad holds only part of it.
    const int slot = extent.contains(box) ? slot_for_(quads_[quad], box) : -1;
    const int holder = slot < vertical_slot_ ? slot : -1;
    for (int quadrant = 0; quadrant < 4; ++quadrant) {
        if (holder == -1 ? !quadrant_of(extent, quadrant).is_intersecting(box) : quadrant != holder)
            continue;
        const Index child = enter_child_(quad, quadrant, box);
        quads_[child].contained_count += quadrant == holder;
        spread_(child, element, box);
    }
}

void Quad_tree_impl::store_(Index index, Index record) {
    Quad& quad = quads_[index];
    links_[record].quad = index;
    links_[record].prev = quad.last;
    links_[record].next = -1;
    (quad.last == -1 ? quad.first : links_[quad.last].next) = record;
    quad.last = record;
    // This comes last, because splitting can move the quads and leave the reference `quad`
    // dangling.
    if (++quad.count == split_count_ && !quad.has_children)
        split_(index);
}

void Quad_tree_impl::unlink_(Index index) {
    const Links& record = links_[index];
    Quad& quad = quads_[record.quad];
    (record.prev == -1 ? quad.first : links_[record.prev].next) = record.next;
    (record.next == -1 ? quad.last : links_[record.next].prev) = record.prev;
    // Subtree counts stay as they are, since split_ only moves the record further down.
    --quad.count;
}

void Quad_tree_impl::split_(Index quad) {
    for (Index index = quads_[quad].first; index != -1;) {
        // Read first, as moving or freeing the record rewrites its links.
        const Index next = links_[index].next;
        // A copy, since the new records that spread_ makes can move boxes_.
        const Envelope_2D box = boxes_[index];
        if (!store_duplicates_) {
            if (const Index target = sink_(quad, box); target != quad) {
                unlink_(index);
                store_(target, index);
            }
        } else if (can_spread_(quad, box)) {
            // The copies below replace this record. The quad's own subtree count already includes
            // the element and stays the same.
            spread_(quad, elements_[index], box);
            free_record_(index);
        }
        index = next;
    }
}

} // namespace Vorl_runtimecore::Geometry
