/*
 * Stores graphics by id and in draw order, along with their selection, renderer and listeners. A
 * typical change takes `mutex_`, looks up the graphic, alters it, and then calls the hook
 * `on_graphic_changed_` and, where the change concerns them, the listeners. Helpers such as
 * `insert_`, `erase_` and `change_display_` expect the lock to be held already. `positions_` holds
 * iterators into `graphics_`, so the two must be updated together. Replacing a graphic is an erase
 * followed by an insert under the same id.
 */
#include "core/map_renderer/graphics/graphics_container.h"

#include "core/common/exception.h"
#include "core/geometry/model/point.h"
#include "core/geometry/model/transformation_2d.h"
#include "core/map_renderer/graphics/temporal_renderer_engine.h"
#include "core/map_renderer/military/dictionary_renderer.h"
#include "core/map_renderer/symbols/symbol_2d.h"
#include "core/map_renderer/view/shown_geometry.h"
#include "core/map_renderer/view/view_math.h"

#include <utility>

namespace Vorl_runtimecore::Map_renderer {

namespace {

// As this never returns, callers go on to use what they looked up without a further branch.
[[noreturn]] void refuse_graphic_argument(const std::string& message) {
    throw Common::Invalid_argument_exception(message, Common::Library::map_renderer);
}

bool is_finite_place(Geometry::Point_2D place) {
    return std::isfinite(place.x) && std::isfinite(place.y);
}

// Not finite without a geometry.
Geometry::Point_2D middle_of(const Graphics_container::Geometry_ptr& geometry) {
    // NaN serves as the mark for no place: `is_finite_place` rejects it, so callers need no
    // separate test for a missing geometry.
    if (is_null_or_empty(geometry))
        return {Geometry::quiet_nan, Geometry::quiet_nan};
    Geometry::Envelope_2D box;
    geometry->query_loose_envelope(box);
    return box.get_center();
}

// A null fails the cast and an empty point fails the second test, so neither counts as a place to
// move from or to.
bool is_finite_point(const Graphics_container::Geometry_ptr& geometry) {
    return dynamic_cast<const Geometry::Point*>(geometry.get()) &&
           is_finite_place(middle_of(geometry));
}

} // namespace

void Graphics_container::initialize(Spatial_reference_ptr spatial_reference,
                                    const std::vector<Spatial_reference_ptr>* supported,
                                    const Geometry::Envelope_2D* full_extent) {
    if (is_initialized())
        throw Common::Invalid_call_exception("Layer has already been initialized!",
                                             Common::Library::map_renderer);
    if (full_extent && has_area(*full_extent))
        set_full_extent_(*full_extent);
    set_spatial_reference_(std::move(spatial_reference), supported);
    // Set last, so if an earlier step throws, the layer does not count as initialized and the call
    // can be repeated.
    set_initialized_();
}

// The renderers are told without the lock, for a temporal one calls back.
void Graphics_container::set_renderer(Renderer_ptr renderer) {
    const Layer_ptr layer = shared_layer_();
    if (const Renderer_ptr former = read_(renderer_))
        former->on_unbind_from_layer(layer);
    if (renderer)
        renderer->on_bind_to_layer(layer);
    const std::lock_guard lock(mutex_);
    // The swap leaves the former renderer in the parameter, which outlives the lock guard. If this
    // was its last owner, it is destroyed without the lock.
    renderer_.swap(renderer);
    for (const auto& [order, graphic] : graphics_) {
        // The order matters. Dropping takes away the symbols that the former dictionary left;
        // renewing claims those that the new one had already made; settling then fills in only the
        // graphics that still have none.
        drop_dictionary_symbol_(*graphic);
        renew_dictionary_symbol_(graphic);
        settle_dictionary_symbol_(graphic);
    }
    on_all_looks_changed_();
    set_dirty();
}

// A copy of a graphic, and its JSON, bring along the symbol that a dictionary made for the
// original. It must follow the copy's attributes, and have the size that it has in this layer. One
// that was lent to a graphic without such attributes stays.
void Graphics_container::renew_dictionary_symbol_(const Graphic_2D_ptr& graphic) {
    const auto* dictionary = dynamic_cast<const Dictionary_renderer*>(renderer_.get());
    // `get_symbol` comes last because it is called for its effect on the graphic. Noting the id
    // lets `drop_dictionary_symbol_` tell this symbol from one that was set by a caller.
    if (dictionary && dictionary->has_made(graphic->symbol()) && dictionary->get_symbol(graphic))
        dictionary_symbols_.insert(graphic->id());
}

// A dictionary renderer leaves its symbol with the graphic. That has to happen on the thread that
// changes the graphic, which also reads it without the lock, and not on one that draws.
void Graphics_container::settle_dictionary_symbol_(const Graphic_2D_ptr& graphic) {
    if (!renderer_ || renderer_->type() != Renderer_type::dictionary || graphic->symbol())
        return;
    // Without a symbol the id is not noted, and a later change of attributes tries again.
    if (renderer_->get_symbol(graphic))
        dictionary_symbols_.insert(graphic->id());
}

void Graphics_container::drop_dictionary_symbol_(Graphic_2D& graphic) {
    // Only ids noted as having a dictionary's symbol lose it; a symbol set through `set_symbol`
    // stays, as that method removes the id from the set.
    if (dictionary_symbols_.erase(graphic.id()) > 0)
        graphic.set_symbol(nullptr);
}

void Graphics_container::add_content_changed_callback(
    std::shared_ptr<Content_changed_callback> listener) {
    const std::lock_guard lock(mutex_);
    if (listener)
        listeners_.insert(std::move(listener));
}

void Graphics_container::remove_content_changed_callback(
    const std::shared_ptr<Content_changed_callback>& listener) {
    const std::lock_guard lock(mutex_);
    listeners_.erase(listener);
}

// Runs under the caller's `mutex_`, so listeners hear of changes in the order in which they
// happen. The loop walks `listeners_` itself, which must not change until it ends.
void Graphics_container::notify_(Notification notification, const Ids& ids) {
    for (const auto& listener : listeners_)
        ((*listener).*notification)(ids);
}

void Graphics_container::graphic_updated_(int id) {
    // The test spares building a list of ids when nobody listens.
    if (!listeners_.empty())
        notify_(&Content_changed_callback::on_graphics_updated, {id});
}

// Returns a reference to the stored iterator, so that `change_display_` can put a new one in its
// place when the graphic moves within the draw order.
Graphics_container::Position& Graphics_container::position_of_(int id) {
    const auto found = positions_.find(id);
    if (found == positions_.end())
        refuse_graphic_argument("Invalid graphic ID!");
    return found->second;
}

const Graphic_2D_ptr& Graphics_container::get_graphic_by_id_(int id) const {
    const auto found = positions_.find(id);
    if (found == positions_.end())
        refuse_graphic_argument("Invalid graphic ID!");
    // The first `second` is the iterator into `graphics_`, the next is the graphic in that entry.
    // The reference holds until the entry is erased, so callers that erase must copy the pointer
    // first.
    return found->second->second;
}

Graphic_2D_ptr Graphics_container::try_get_graphic_by_id_(int id) const {
    const auto found = positions_.find(id);
    return found == positions_.end() ? nullptr : found->second->second;
}

void Graphics_container::for_each_drawn_(
    const std::function<void(const Graphic_2D_ptr&)>& visit) const {
    // Lines of tracks are visited before the graphics themselves, which follow in draw order.
    if (engine_)
        std::ranges::for_each(engine_->track_lines(), visit);
    for (const auto& [order, graphic] : graphics_)
        visit(graphic);
}

Graphic_2D_ptr Graphics_container::storable_(const Graphic_ptr& graphic) const {
    const auto stored = std::dynamic_pointer_cast<Graphic_2D>(graphic);
    if (!stored)
        refuse_graphic_argument("A layer holds only 2-D graphics.");
    const bool is_held = try_get_graphic_by_id_(stored->id()) == stored;
    // One object can carry only one id, so a graphic that this layer already holds is copied.
    // Adding the same new graphic twice in one call stores the object itself first and a copy
    // second. Any other 2-D graphic is stored as it is, not cloned.
    return is_held ? std::make_shared<Graphic_2D>(*stored) : stored;
}

void Graphics_container::insert_(Graphic_2D_ptr graphic, int id) {
    // The id must be set first, as it is part of the key in the draw order.
    graphic->set_id(id);
    // The hint suits the usual case: a new graphic has the highest id, so it goes at the end
    // unless its draw index is below the highest one in use.
    positions_[id] = graphics_.emplace_hint(graphics_.end(), draw_order_of_(*graphic), graphic);
    count_ = graphics_.size();
    ++order_revision_;
    if (graphic->selected())
        selection_.insert(id);
    selected_count_ = selection_.size();
    // The time filter and the dictionary's symbol are settled before the hook runs, because a
    // layer may measure the graphic there and needs its final look.
    filter_by_time_(*graphic);
    renew_dictionary_symbol_(graphic);
    settle_dictionary_symbol_(graphic);
    on_graphic_changed_(graphic, Change::entered);
    observe_(graphic);
}

Graphic_2D_ptr Graphics_container::erase_(int id, const Graphic_2D_ptr& successor) {
    const Position position = position_of_(id);
    // Moved out before the entry is erased, so that the graphic lives on for the hook and for the
    // caller.
    Graphic_2D_ptr graphic = std::move(position->second);
    graphics_.erase(position);
    positions_.erase(id);
    count_ = graphics_.size();
    ++order_revision_;
    selection_.erase(id);
    selected_count_ = selection_.size();
    dictionary_symbols_.erase(id);
    if (engine_) {
        engine_->on_temporal_graphic_removed(id);
        tracks_are_stale_ = true;
    }
    on_graphic_leaving_(*graphic, successor);
    // Cleared only after the hook, which still needs the id. The -1 also tells `pick_`, which may
    // hold this graphic from before, that it has left.
    graphic->set_id(-1);
    return graphic;
}

int Graphics_container::add_graphic(const Graphic_ptr& graphic) {
    int id = -1;
    // Both results go to the same variable, which is fine for a single graphic because its id is
    // the first and the last. A null graphic yields -1.
    if (graphic)
        add_graphics({graphic}, id, id);
    return id;
}

void Graphics_container::add_graphics(const std::vector<Graphic_ptr>& graphics, int& first_id,
                                      int& last_id) {
    // An empty list leaves both at 0, whereas a list of nothing but nulls ends with -1 for both.
    first_id = last_id = 0;
    if (graphics.empty())
        return;
    // Nulls take no id, so the ids given out have no gaps. With the counter at 10, the list {a,
    // null, b} reserves two: a gets 10, b gets 11, and the counter stands at 12.
    const auto count = int(std::ssize(graphics) - std::ranges::count(graphics, nullptr));
    const std::lock_guard lock(mutex_);
    int id = ms_graphic_id.fetch_add(count);
    Ids ids;
    for (const Graphic_ptr& graphic : graphics) {
        if (graphic)
            insert_(storable_(graphic), ids.emplace_back(id++));
    }
    first_id = ids.empty() ? -1 : ids.front();
    last_id = ids.empty() ? -1 : ids.back();
    notify_(&Content_changed_callback::on_graphics_added, ids);
}

bool Graphics_container::has_graphic(int id) const {
    const std::lock_guard lock(mutex_);
    return positions_.contains(id);
}

Graphics_container::Ids Graphics_container::get_graphics_ids() const {
    const std::lock_guard lock(mutex_);
    Ids ids;
    ids.reserve(graphics_.size());
    // The key is the draw index followed by the id, so the ids come out in draw order, lowest
    // first.
    for (const auto& [order, graphic] : graphics_)
        ids.push_back(order.second);
    return ids;
}

std::vector<Graphic_ptr> Graphics_container::get_graphics() const {
    const std::lock_guard lock(mutex_);
    std::vector<Graphic_ptr> clones;
    for (const auto& [order, graphic] : graphics_)
        clones.push_back(graphic->clone());
    // Callers get clones, so what they do to them does not reach the layer.
    return clones;
}

Graphic_ptr Graphics_container::graphic(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->clone();
}

Graphic_ptr Graphics_container::find_graphic_(int id) const {
    const std::lock_guard lock(mutex_);
    // Unlike `graphic`, this hands out the stored object itself, and null instead of an exception
    // for an unknown id.
    return try_get_graphic_by_id_(id);
}

void Graphics_container::replace_graphics(const std::map<int, Graphic_ptr>& graphics) {
    const std::lock_guard lock(mutex_);
    for (const auto& [id, graphic] : graphics) {
        if (!graphic)
            throw Common::Null_value_exception("Graphic pointer must not be null!",
                                               Common::Library::map_renderer);
        // A copy of the pointer, not a reference, since `erase_` is about to destroy the entry. An
        // unknown id throws here, with the entries before it already replaced.
        const Graphic_2D_ptr former = get_graphic_by_id_(id);
        // A graphic put in its own place is used as it is; `storable_` would find it held and copy
        // it.
        const Graphic_2D_ptr successor = graphic == former ? former : storable_(graphic);
        // Done before the insert, which reads the flag to put the id back into `selection_`.
        if (rules_.keeps_selection_on_replacing)
            successor->set_selected(former->selected());
        erase_(id, successor);
        insert_(successor, id);
        // Listeners hear of one update, not of a removal and an addition.
        graphic_updated_(id);
    }
}

void Graphics_container::remove_graphics(const Ids& ids) {
    const std::lock_guard lock(mutex_);
    Ids removed;
    for (const int id : ids) {
        // Removal stops at the first unknown id, but what was removed is still reported before the
        // exception. With {3, 99, 5}, where 99 is unknown, 3 goes and is reported, and 5 stays. An
        // id listed twice counts as unknown the second time.
        if (!positions_.contains(id))
            break;
        erase_(removed.emplace_back(id), nullptr);
    }
    if (!removed.empty())
        notify_(&Content_changed_callback::on_graphics_removed, removed);
    if (removed.size() < ids.size())
        refuse_graphic_argument("Invalid graphic ID!");
}

void Graphics_container::remove_all_graphics() {
    const std::lock_guard lock(mutex_);
    Ids removed;
    // Each round takes the first entry afresh, because erasing invalidates the iterator to it.
    // Going through `erase_` runs the hook for each graphic, while the listeners are told once at
    // the end.
    while (!graphics_.empty())
        erase_(removed.emplace_back(graphics_.begin()->first.second), nullptr);
    if (!removed.empty())
        notify_(&Content_changed_callback::on_graphics_removed, removed);
}

bool Graphics_container::is_graphic_visible(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->visible();
}

void Graphics_container::set_graphic_display(int id, const Graphic::Display& display) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    // Only a change of the selection needs a selectable layer; the other settings may change
    // regardless.
    if (graphic->selected() != display.selected)
        check_selectable_();
    change_display_(graphic, display);
}

void Graphics_container::change_display_(const Graphic_2D_ptr& graphic,
                                         const Graphic::Display& display) {
    const Graphic::Display former = graphic->display();
    // Setting what is already set ends here, so it causes no redraw and no notice.
    if (former == display)
        return;
    const int id = graphic->id();
    if (former.draw_index != display.draw_index) {
        Position& position = position_of_(id);
        // The caller's `graphic` may be a reference to the pointer inside this very node. Moving
        // the node, rather than erasing and inserting anew, keeps that reference valid for the
        // lines below. The id is read beforehand, as the reference must not be used while the node
        // is out of the map.
        auto node = graphics_.extract(position);
        node.key().first = display.draw_index;
        position = graphics_.insert(std::move(node)).position;
        ++order_revision_;
    }
    if (former.selected != display.selected) {
        if (display.selected)
            selection_.insert(id);
        else
            selection_.erase(id);
        selected_count_ = selection_.size();
    }
    graphic->set_display(display);
    // If several settings change at once, the selection decides which kind is reported.
    on_graphic_changed_(graphic,
                        former.selected != display.selected ? Change::selection : Change::display);
    observe_(graphic);
    // Of the display settings, only visibility is reported to listeners; draw index and selection
    // reach the hook alone.
    if (former.visible != display.visible)
        graphic_updated_(id);
}

bool Graphics_container::is_graphic_drawn(int id) const {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id);
    // An unknown id is simply not drawn, whereas `is_graphic_visible` throws for one.
    return graphic && graphic->is_drawn();
}

void Graphics_container::set_graphic_visibility(int id, bool visible) {
    const std::lock_guard lock(mutex_);
    change_display_(get_graphic_by_id_(id), &Graphic::Display::visible, visible);
}

int Graphics_container::graphic_draw_index(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->draw_index();
}

void Graphics_container::set_graphic_draw_index(int id, int index) {
    const std::lock_guard lock(mutex_);
    change_display_(get_graphic_by_id_(id), &Graphic::Display::draw_index, index);
}

std::optional<int> Graphics_container::highest_draw_index_in_use() const {
    const std::lock_guard lock(mutex_);
    // The map is sorted by draw index first, so its last entry has the highest and its first the
    // lowest. No graphics means no index.
    return graphics_.empty() ? std::nullopt : std::optional(graphics_.rbegin()->first.first);
}

std::optional<int> Graphics_container::lowest_draw_index_in_use() const {
    const std::lock_guard lock(mutex_);
    return graphics_.empty() ? std::nullopt : std::optional(graphics_.begin()->first.first);
}

void Graphics_container::set_selection_symbol(Symbol_ptr symbol) {
    const std::lock_guard lock(mutex_);
    selection_symbol_.swap(symbol);
    // Only selected graphics can show this symbol, so the others need no new look. The former
    // symbol stays in the parameter until after the lock is released.
    for (const int id : selection_)
        on_graphic_changed_(get_graphic_by_id_(id), Change::look);
}

bool Graphics_container::is_graphic_selected(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->selected();
}

Graphics_container::Ids Graphics_container::get_selected_graphic_ids() const {
    const std::lock_guard lock(mutex_);
    return {selection_.begin(), selection_.end()};
}

// Takes no lock itself, as it is called both with `mutex_` held and without.
void Graphics_container::check_selectable_() const {
    if (rules_.has_strict_selection && !selectable_)
        throw Common::Internal_error_exception("Layer is not selectable.",
                                               Common::Library::map_renderer);
}

void Graphics_container::clear_selection_() {
    // Walks a copy, because `change_display_` erases each id from `selection_` as it goes.
    for (const int id : std::set(selection_))
        change_display_(get_graphic_by_id_(id), &Graphic::Display::selected, false);
}

void Graphics_container::select_graphic(int id, bool select) {
    check_selectable_();
    const std::lock_guard lock(mutex_);
    change_display_(get_graphic_by_id_(id), &Graphic::Display::selected, select);
}

void Graphics_container::select_graphics(const Ids& ids, bool append) {
    check_selectable_();
    const std::lock_guard lock(mutex_);
    if (!append)
        clear_selection_();
    // All ids are checked before the first is selected, so an unknown one never leaves half of the
    // list selected. Without `append`, the former selection is already cleared by then.
    for (const int id : ids) {
        if (rules_.has_strict_selection && !positions_.contains(id))
            refuse_graphic_argument("Invalid graphic ID: " + std::to_string(id));
    }
    for (const int id : ids) {
        // Without strict selection, unknown ids get this far and are passed over.
        if (const Graphic_2D_ptr graphic = try_get_graphic_by_id_(id))
            change_display_(graphic, &Graphic::Display::selected, true);
    }
}

void Graphics_container::select_graphics(const std::vector<std::int64_t>& ids, bool append) {
    // Hit tests return 64-bit ids; they are narrowed here to the type the container uses.
    select_graphics(Ids(ids.begin(), ids.end()), append);
}

Geometry::Geometry_type Graphics_container::geometry_type(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->geometry_type();
}

Graphics_container::Geometry_ptr Graphics_container::get_geometry(int id) const {
    const std::lock_guard lock(mutex_);
    // This is the stored geometry, not a copy. Moves therefore work on a clone, so that one handed
    // out earlier keeps its place.
    return get_graphic_by_id_(id)->geometry();
}

// From point to point it is a move, which costs less than drawing the graphic anew.
void Graphics_container::set_geometry(int id, Geometry_ptr geometry) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    // Decided before the geometry is replaced, since it needs both the former one and the new one.
    const bool moves = is_finite_point(graphic->geometry()) && is_finite_point(geometry);
    if (moves)
        move_graphic_(graphic, middle_of(geometry));
    graphic->set_geometry(std::move(geometry));
    // Only a move from one finite point to another is reported as `display`. A line, an area, or a
    // missing geometry on either side is reported as `look`.
    on_graphic_changed_(graphic, moves ? Change::display : Change::look);
    observe_(graphic);
    graphic_updated_(id);
}

void Graphics_container::move_graphic(int id, double x, double y) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    place_graphic_(graphic, {x, y});
    observe_(graphic);
    graphic_updated_(id);
}

void Graphics_container::place_graphic_(const Graphic_2D_ptr& graphic, Geometry::Point_2D target) {
    // Without a finite target the graphic loses its geometry. With one, but no former place to
    // shift from, it becomes a new point there. Both report a change of look, since there is no
    // move.
    if (!is_finite_place(target) || !is_finite_place(middle_of(graphic->geometry()))) {
        graphic->set_geometry(is_finite_place(target)
                                  ? std::make_shared<Geometry::Point>(target.x, target.y)
                                  : nullptr);
        return on_graphic_changed_(graphic, Change::look);
    }
    // Done before the offset is taken, so that on a wrapping map the graphic is placed by its
    // normalized x.
    target.x = normalize_x(target.x, wrap_width_);
    move_graphic_(graphic, target);
    // The moved copy is still nobody else's; adding the offset may have rounded it off the target.
    if (auto* point = dynamic_cast<Geometry::Point*>(graphic->geometry().get()))
        point->set_xy(target);
    on_graphic_changed_(graphic, Change::display);
}

void Graphics_container::move_graphic_(const Graphic_2D_ptr& graphic, Geometry::Point_2D target) {
    // The middle of the geometry's box lands on the target, and a line or an area keeps its shape.
    // Both callers make sure that the middle and the target are finite. From (10, 20) to (13, 18)
    // the offset is (3, -2), so each vertex becomes (x + 3, y - 2).
    const Geometry::Point_2D offset = target - middle_of(graphic->geometry());
    // The clone leaves the former geometry as it was for whoever still holds it, such as a pass
    // that draws without the lock.
    Geometry_ptr moved = graphic->geometry()->clone();
    moved->apply_transformation(Geometry::Transformation_2D{1, 0, offset.x, 0, 1, offset.y});
    graphic->set_geometry(std::move(moved));
}

Symbol_type Graphics_container::symbol_type(int id) const {
    const std::lock_guard lock(mutex_);
    const Symbol_ptr symbol = symbol_for_(get_graphic_by_id_(id));
    // Without a symbol of its own and without a renderer the graphic has none, which is reported
    // as a type and not as an error.
    return symbol ? symbol->type() : Symbol_type::none;
}

Symbol_ptr Graphics_container::query_symbol(int id) {
    const std::lock_guard lock(mutex_);
    // The selection symbol plays no part here, even if the graphic is selected.
    return symbol_for_(get_graphic_by_id_(id));
}

Symbol_ptr Graphics_container::symbol_for_(const Graphic_2D_ptr& graphic) const {
    if (graphic->symbol() || !renderer_)
        return graphic->symbol();
    // A temporal renderer takes the mark off again, and other threads read the graphic itself.
    constexpr std::string_view mark = Temporal_renderer::latest_attribute;
    const bool is_latest = engine_ && engine_->is_latest(graphic->id());
    // The graphic can go to the renderer as it is unless it is the latest or already carries the
    // mark while there is an engine. In those two cases a clone gets the right value, true or
    // false, so a mark left over in the attributes does not count.
    if (!is_latest && !(engine_ && graphic->get_attributes_const_ref().contains(mark)))
        return renderer_->query_symbol(graphic);
    const Graphic_ptr marked = graphic->clone();
    marked->set_attribute(std::string(mark), is_latest);
    return renderer_->query_symbol(marked);
}

void Graphics_container::set_symbol(int id, Symbol_ptr symbol) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    // The id is forgotten first, so that a later change of attributes does not take the new symbol
    // for the dictionary's and drop it. If the new symbol is null, settling lets the dictionary
    // supply one again.
    dictionary_symbols_.erase(id);
    graphic->set_symbol(std::move(symbol));
    settle_dictionary_symbol_(graphic);
    on_graphic_changed_(graphic, Change::look);
    graphic_updated_(id);
}

Values::Variant Graphics_container::get_attribute(int id, std::string_view name) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->get_attribute(name);
}

Values::Attribute_map Graphics_container::get_attributes(int id) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->get_attributes();
}

bool Graphics_container::has_attribute(int id, std::string_view name) const {
    const std::lock_guard lock(mutex_);
    return get_graphic_by_id_(id)->get_attributes_const_ref().contains(name);
}

void Graphics_container::set_attribute(int id, std::string name, Values::Variant value,
                                       Symbology_hint hint) {
    set_attributes(id, {{std::move(name), std::move(value)}}, hint, false);
}

void Graphics_container::set_attributes(int id, Values::Attribute_map attributes,
                                        Symbology_hint hint, bool replace) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    // Worked out before the attributes are moved from. When replacing, the old attributes count
    // too, since losing one that the renderer uses changes the look as much as gaining one.
    const bool changes_look =
        renderer_ && hint != Symbology_hint::unaffected &&
        (renderer_->uses_attributes(attributes) ||
         (replace && renderer_->uses_attributes(graphic->get_attributes_const_ref())));
    if (replace) {
        graphic->set_attributes(std::move(attributes));
    } else {
        // Without `replace`, attributes that are not named keep their values.
        for (auto& [name, value] : attributes)
            graphic->set_attribute(name, std::move(value));
    }
    on_attributes_changed_(graphic, changes_look, hint);
}

void Graphics_container::remove_attributes(int id, const std::set<std::string>& names) {
    const std::lock_guard lock(mutex_);
    const Graphic_2D_ptr& graphic = get_graphic_by_id_(id);
    bool changes_look = false;
    for (const std::string& name : names) {
        graphic->remove_attribute(name);
        // The `|=` keeps an earlier true, and the removal above still runs for every name.
        changes_look |= renderer_ && renderer_->uses_attribute(name);
    }
    on_attributes_changed_(graphic, changes_look, Symbology_hint::unknown);
}

// Neither a temporal renderer nor a dictionary says which attributes it uses.
void Graphics_container::on_attributes_changed_(const Graphic_2D_ptr& graphic, bool changes_look,
                                                Symbology_hint hint) {
    // Holding the former symbol keeps its address from being reused, so the comparison below
    // reliably shows whether the dictionary made another one.
    const Symbol_ptr former = graphic->symbol();
    // With the hint `unaffected` the dictionary's symbol stays, and settling then does nothing
    // because the graphic still has one.
    if (hint != Symbology_hint::unaffected)
        drop_dictionary_symbol_(*graphic);
    settle_dictionary_symbol_(graphic);
    changes_look |= graphic->symbol() != former;
    const bool was_in_time = graphic->is_in_time();
    filter_by_time_(*graphic);
    // With an engine, any change of attributes counts as a change of look. Otherwise, if the look
    // stays, a graphic that enters or leaves the time shown is reported as a change of display.
    if (changes_look || engine_)
        on_graphic_changed_(graphic, Change::look);
    else if (graphic->is_in_time() != was_in_time)
        on_graphic_changed_(graphic, Change::display);
    observe_(graphic);
    graphic_updated_(graphic->id());
}

std::pair<std::string, std::string> Graphics_container::info_template(int id) const {
    const std::lock_guard lock(mutex_);
    const Graphic& graphic = *get_graphic_by_id_(id);
    return {graphic.info_template_name(), graphic.info_template_string()};
}

void Graphics_container::set_info_template(int id, std::string name, std::string text) {
    const std::lock_guard lock(mutex_);
    Graphic& graphic = *get_graphic_by_id_(id);
    // The info template has no part in drawing, so neither the hook nor the listeners are told.
    graphic.set_info_template_name(std::move(name));
    graphic.set_info_template_string(std::move(text));
}

void Graphics_container::on_visibility_changed_() {
    on_label_source_change_(Source_change_type::visibility);
    // A hidden layer has nothing to hit, so tests that still wait are given up.
    if (!effective_visible())
        abandon_hit_tests_();
}

void Graphics_container::on_opacity_changed_() {
    on_label_source_change_(Source_change_type::opacity);
}

void Graphics_container::on_max_scale_changed_() {
    on_label_source_change_(Source_change_type::scale_range);
}

void Graphics_container::on_min_scale_changed_() {
    on_label_source_change_(Source_change_type::scale_range);
}

// `make_helper` takes the factor by which a graphic's symbol is enlarged. The lock, which is held,
// is free while a line or an area is tested: its effects may take long. A marker may be changed in
// place, under the lock.
std::vector<std::int64_t> Graphics_container::pick_(
    std::unique_lock<Fair_mutex>& lock, const std::vector<Graphic_2D_ptr>& candidates,
    const Hit_test_request_details& request, const Display_properties_ptr& display,
    const std::function<Pick_helper(double)>& make_helper) const {
    const auto reference = map_reference();
    // Made once, since it serves each graphic whose factor is 1; any other positive factor needs a
    // helper of its own.
    Pick_helper usual = make_helper(1);
    std::vector<std::int64_t> ids;
    for (const Graphic_2D_ptr& graphic : candidates) {
        if (request.skip)
            return {};
        const int id = graphic->id();
        // The lock may have been free since the candidates were gathered. A graphic erased
        // meanwhile has the id -1, and one that was hidden is no longer drawn.
        if (id < 0 || !graphic->is_drawn())
            continue;
        // Look, angle, factor and geometry are all read under the lock. The test below uses only
        // these locals and not the graphic, which other threads may change meanwhile.
        const Look look = look_of_(graphic);
        const float angle = graphic->orientation_angle() + look.rotation;
        const double factor = graphic->scale_factor();
        const auto geometry = shown_geometry(
            graphic->geometry(), reference, display->is_wrap_around() ? display->world_width() : 0);
        const auto is_hit = [&](auto&& helper) {
            if (markers_count_from_north_)
                helper.set_reference(reference);
            return helper.test(geometry, look.symbol, angle);
        };
        // A dimension above 0 means a line or an area. One drawn with a marker symbol keeps the
        // lock, because that symbol may change in place.
        const bool may_take_long = geometry && geometry->get_dimension() > 0 &&
                                   !dynamic_cast<const Marker_symbol*>(look.symbol.get());
        if (may_take_long)
            lock.unlock();
        // A factor of 0, below 0 or NaN is never a hit, and no helper is made for it.
        if (factor == 1 ? is_hit(usual) : factor > 0 && is_hit(make_helper(factor)))
            ids.push_back(id);
        if (may_take_long)
            lock.lock();
        // Candidates are tested in the order given, so a list with the topmost first keeps the
        // topmost hits.
        if (ids.size() >= request.maximum_results())
            break;
    }
    return ids;
}

} // namespace Vorl_runtimecore::Map_renderer
