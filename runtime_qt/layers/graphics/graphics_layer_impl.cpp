/*
 * Keeps two sets of graphics in step: those in a core container, and the public Graphic objects
 * that stand for them under the same ids. Public graphics come in through add_graphics and
 * replace_graphic or are made on demand by graphic(), and take_ makes this layer their holder,
 * through which their own changes reach the container. A change of display runs inside
 * change_display, which compares before and after and then emits the signals. Hit tests go to the
 * container and come back through a shared receiver that can outlive the layer. The container must
 * exist before any other call, so the constructor makes it first.
 */
#include "runtime_qt/layers/graphics/graphics_layer_impl.h"

#include "core/common/exception.h"
#include "core/geometry/model/polygon.h"
#include "core/map_renderer/graphics/graphics_canvas_layer.h"
#include "core/map_renderer/graphics/graphics_layer.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/layers/graphics/symbol_misfit.h"
#include "runtime_qt/map/core_callbacks.h"

#include <deque>

namespace VorlRuntimeQt {

namespace {

// Null is allowed, as a QPointer passed here may have lost its graphic to a receiver of a signal.
void give_up(Graphic* graphic) {
    if (graphic && !graphic->returnToKeeper())
        delete graphic;
}

} // namespace

// The core may complete a hit test on any thread, and after the layer has gone. It completes those
// for one graphic apart from the others, and here they come back into the order of the questions.
struct Graphics_layer_impl::Hit_receiver {
    // Ends unanswered if the core drops the question.
    using Question = std::shared_ptr<void>;

    // The deque holds the question only weakly, so a turn expires once the last copy of its
    // callback is gone.
    struct Turn {
        std::weak_ptr<void> question;
        // No value means still awaited, while an empty list is an answer: nothing was hit.
        std::optional<QList<qint64>> answer;
    };

    Question ask() {
        const std::lock_guard lock(mutex);
        const Question question = std::make_shared<char>();
        turns.push_back({question, {}});
        return question;
    }

    void deliver(const Question& question, const QList<qint64>& ids) {
        const std::lock_guard lock(mutex);
        // An expired turn locks to null and so never matches, since the question in hand is alive.
        for (Turn& turn : turns) {
            if (turn.question.lock() == question)
                turn.answer = ids;
        }
        // If B is answered before A, its ids wait in the deque, and A's answer then releases both
        // in order. If A has expired by then, its turn is popped without a signal and B goes out
        // at once.
        for (; !turns.empty() && (turns.front().answer || turns.front().question.expired());
             turns.pop_front()) {
            // The call is only posted here, so no receiver runs while the mutex is held, and the
            // signal comes in the layer's own thread. Qt drops the posted call if the layer is
            // deleted first.
            if (layer && turns.front().answer)
                QMetaObject::invokeMethod(
                    layer,
                    [layer = layer, ids = *turns.front().answer] {
                        emit layer->graphic_ids_complete(ids);
                    },
                    Qt::QueuedConnection);
        }
    }

    // Guards both the turns and the pointer to the layer.
    std::mutex mutex;
    std::deque<Turn> turns;
    Graphics_layer_impl* layer = nullptr;
};

Graphics_layer_impl::Graphics_layer_impl(bool initialize_at_once, RenderingMode mode,
                                         QObject* parent)
    : Layer_impl(parent), rendering_mode_(mode), hit_receiver_(std::make_shared<Hit_receiver>()) {
    hit_receiver_->layer = this;
    // A virtual call from a constructor would not reach a subclass either; the qualified name
    // makes that plain.
    Graphics_layer_impl::create_native_layer();
    if (initialize_at_once)
        init_layer();
}

Graphics_layer_impl::~Graphics_layer_impl() {
    {
        // Waits for a delivery that is under way, and makes later ones drop their answers instead
        // of posting to a layer that is gone.
        const std::lock_guard lock(hit_receiver_->mutex);
        hit_receiver_->layer = nullptr;
    }
    remove_all();
}

void Graphics_layer_impl::change_rendering_mode(RenderingMode mode) {
    if (mode == rendering_mode_)
        return;
    if (status() != LayerStatus::Uninitialized || container_->is_initialized() || is_on_a_map() ||
        container_->graphics_count() > 0)
        throw Exception("Cannot change the rendering mode of a layer that is in use");
    // The former container must live until its settings are copied below, and create_native_layer
    // does nothing unless container_ is null.
    const auto former = std::exchange(container_, nullptr);
    ids_.clear(); // the new one counts its revisions from the start
    ids_revision_ = 0;
    const auto [title, shown, alpha] = std::tuple(name(), visible(), opacity());
    rendering_mode_ = mode;
    create_native_layer();
    set_name(title);
    set_visible(shown);
    set_opacity(alpha);
    // These go straight to the container, so renderer_ and its connection stay as they are and
    // still match the core renderer.
    container_->set_maximum_scale(former->maximum_scale());
    container_->set_minimum_scale(former->minimum_scale());
    container_->set_renderer(former->renderer());
    container_->set_selection_symbol(former->selection_symbol());
    container_->set_selection_color(former->selection_color());
}

void Graphics_layer_impl::create_native_layer() {
    if (container_)
        return;
    if (rendering_mode_ == RenderingMode::Static) {
        const auto canvas = Core_map::Graphics_canvas_layer::create(make_status_callback());
        canvas->set_render_intervals(0.125, 0.25);
        container_ = canvas;
    } else {
        container_ = Core_map::Graphics_layer::create(make_status_callback());
    }
    set_core_layer(container_);
    Layer_impl::create_native_layer();
}

void Graphics_layer_impl::init_layer() {
    if (container_->is_initialized())
        return;
    const Core_map::Spatial_reference_ptr reference = default_spatial_reference().core();
    // With a null reference this would be a list of one null, so the call below then passes no
    // list.
    const std::vector supported{reference};
    const Envelope::Box extent = full_extent().box();
    container_->initialize(reference, reference ? &supported : nullptr, &extent);
}

// No work lies between the two steps, as the container gets initialized by init_layer or by the
// subclass.
void Graphics_layer_impl::internal_init() {
    if (begin_initialization())
        complete_initialization();
}

// max_scale() reads the container, so the value has to go there as well as into the override. The
// minimum works the same way.
void Graphics_layer_impl::set_max_scale(const double& scale) {
    set_max_scale_override(scale);
    container_->set_maximum_scale(scale);
}

void Graphics_layer_impl::set_min_scale(const double& scale) {
    set_min_scale_override(scale);
    container_->set_minimum_scale(scale);
}

Graphic* Graphics_layer_impl::take_(Graphic* graphic) {
    // The holder set below makes this work within one list too: a graphic that is listed twice
    // goes in itself the first time and as a clone the second.
    Graphic* const taken = graphic->holder() ? graphic->clone() : graphic;
    taken->setHolder(this);
    // A former parent must not delete it any more, as graphics_ owns it from here on.
    taken->setParent(nullptr);
    const Core_map::Graphic& core = *taken->core();
    // Checked only as a graphic comes in, and only until the first misfit, so a layer with
    // thousands of them warns once.
    if (const char* const misfit =
            has_told_misfit_ || !core.geometry()
                ? nullptr
                : misfit_of(core.symbol_type(),
                            Geometry_impl::convert_from_core_geometry_type(core.geometry_type()))) {
        has_told_misfit_ = true;
        qWarning("The layer \"%s\" has a graphic that stays invisible: %s", qUtf8Printable(name()),
                 misfit);
    }
    return taken;
}

QList<qint64> Graphics_layer_impl::add_graphics(const QList<Graphic*>& graphics) {
    std::vector<Graphic*> taken;
    std::vector<Core_map::Graphic_ptr> cores;
    for (Graphic* graphic : graphics) {
        // Nulls are left out, so the result can be shorter than the argument, and the ids match
        // the graphics without the nulls.
        if (graphic)
            cores.push_back(taken.emplace_back(take_(graphic))->core());
    }
    int id = 0;
    int last_id = 0;
    container_->add_graphics(cores, id, last_id);
    QList<qint64> ids;
    // The container reports the first id and numbers the rest in sequence: three graphics from 5
    // on get 5, 6 and 7.
    for (Graphic* graphic : taken) {
        graphics_.insert(id, graphic);
        ids.append(id++);
    }
    return ids;
}

bool Graphics_layer_impl::replace_graphic(qint64 id, Graphic* graphic) {
    // A refused graphic has not been through take_ yet, so it stays the caller's.
    if (!graphic || !container_->has_graphic(int(id)))
        return false;
    // Null if only the core has this graphic so far. It is a QPointer because receivers of the
    // signals from change_display may delete the graphic before give_up.
    const QPointer<Graphic> former = graphics_.value(int(id));
    if (graphic == former) // all its changes have reached the core already
        return true;
    change_display({int(id)}, [&] {
        Graphic* const taken = take_(graphic);
        container_->replace_graphic(int(id), taken->core());
        graphics_.insert(int(id), taken);
        // Deleting a graphic that is still held would release its id, and with it the entry that
        // has just been put in.
        if (former)
            former->setHolder(nullptr);
    });
    give_up(former);
    return true;
}

Core_map::Graphics_container::Ids Graphics_layer_impl::known_ids(const QList<qint64>& ids) const {
    // The set drops duplicates and sorts: 7, 3, 7 and an unknown 99 give 3 and 7.
    std::set<int> known;
    for (const qint64 id : ids) {
        if (container_->has_graphic(int(id)))
            known.insert(int(id));
    }
    return {known.begin(), known.end()};
}

// This may run a script, so it comes last.
void Graphics_layer_impl::remove_graphics(const QList<qint64>& ids, bool delete_graphics) {
    // Only known ids go to the container, but the loop below takes the whole list. After
    // remove_all has emptied the container none is known, yet the public graphics still have to
    // go.
    container_->remove_graphics(known_ids(ids));
    QList<QPointer<Graphic>> removed;
    // An id that is listed twice finds nothing the second time. All graphics leave the table and
    // lose their holder before the first is deleted, so whatever a deletion sets off meets a
    // consistent layer.
    for (const qint64 id : ids) {
        if (Graphic* const graphic = graphics_.take(int(id))) {
            graphic->setHolder(nullptr);
            removed.append(graphic);
        }
    }
    for (const QPointer<Graphic>& graphic : removed) {
        if (delete_graphics)
            give_up(graphic);
    }
}

void Graphics_layer_impl::remove_all() {
    // This also reaches graphics that have no public object, which the keys below do not name.
    container_->remove_all_graphics();
    const QList<int> ids = graphics_.keys();
    remove_graphics({ids.begin(), ids.end()}, true);
}

Graphic* Graphics_layer_impl::graphic(qint64 id) {
    const Core_map::Graphic_ptr core = container_->find_graphic_(int(id));
    if (!core)
        return nullptr;
    // This adds a null entry if there is none, hence the check of the core first. The reference
    // points into the hash, so nothing may be inserted there until the return.
    Graphic*& held = graphics_[int(id)];
    if (held && held->core() != core) { // it was replaced in the core layer itself
        held->setHolder(nullptr);
        // The old object stays usable until control is back in the event loop, as a caller may
        // still hold it.
        std::exchange(held, nullptr)->deleteLater();
    }
    if (!held) {
        // A new graphic has no holder, so take_ keeps it instead of cloning it, and it goes on
        // sharing its core with the container.
        held = take_(new Graphic(core, nullptr));
        held->setSpatialReference(spatial_reference());
    }
    return held;
}

QList<qint64> Graphics_layer_impl::graphic_ids() const {
    const std::uint64_t revision = container_->order_revision();
    // With 4 stored and the container at 5, this stores 5 and reads the ids again; the next call
    // finds 5 and returns the list as it is.
    if (std::exchange(ids_revision_, revision) != revision) {
        const auto ids = container_->get_graphics_ids();
        ids_ = QList<qint64>(ids.begin(), ids.end());
    }
    return ids_;
}

void Graphics_layer_impl::change_display(const Core_map::Graphics_container::Ids& ids,
                                         const std::function<void()>& change) {
    std::vector<std::pair<int, Graphic::Display>> former;
    for (const int id : ids) {
        if (const Core_map::Graphic_ptr core = container_->find_graphic_(id))
            former.emplace_back(id, core->display());
    }
    change();

    struct Changed {
        QPointer<Graphic> graphic;
        Graphic::Display former;
        Graphic::Display present;
    };
    std::vector<Changed> changed;
    for (const auto& [id, display] : former) {
        // Looked up again, since the change may have put another core graphic at this id. One that
        // the change removed is passed over.
        const Core_map::Graphic_ptr core = container_->find_graphic_(id);
        if (core && core->display() != display)
            changed.push_back({graphics_.value(id), display, core->display()});
    }
    const QPointer<GraphicsLayer> layer = graphics_layer(); // a receiver may delete it
    // The list was completed before the first signal, and from here on only locals are used,
    // because a receiver may delete the layer and this object with it.
    for (const Changed& one : changed) {
        if (one.graphic)
            emit one.graphic->displayChanged(one.former, one.present);
    }
    // The layer's signals come once, however many graphics differ, and count those without a
    // public object too.
    const auto differs = [&](auto part) {
        return std::ranges::any_of(
            changed, [part](const Changed& one) { return one.former.*part != one.present.*part; });
    };
    if (layer && differs(&Graphic::Display::draw_index))
        emit layer->graphicsReordered();
    if (layer && differs(&Graphic::Display::selected))
        emit layer->selectionChanged();
}

void Graphics_layer_impl::set_graphic_alpha(qint64 id, unsigned char alpha) {
    // The cast gives null for a core layer of the other kind, and the call then does nothing.
    const auto core = core_layer_as<Core_map::Graphics_layer>();
    if (core && core->has_graphic(int(id)))
        core->set_graphic_alpha(int(id), alpha);
}

Renderer* Graphics_layer_impl::renderer() {
    const Core_map::Renderer_ptr core = container_->renderer();
    // The container may have got another core renderer than the one wrapped here. A wrapper made
    // here has this object as its parent, by which follow_renderer_ knows that it may delete it.
    if (!renderer_ || renderer_->core() != core)
        follow_renderer_(Renderer::create(core, this));
    return renderer_;
}

void Graphics_layer_impl::set_renderer(Renderer* renderer) {
    follow_renderer_(renderer);
    container_->set_renderer(renderer ? renderer->core() : nullptr);
}

void Graphics_layer_impl::follow_renderer_(Renderer* renderer) {
    // Going on with the same renderer could delete the very one that is being set.
    if (renderer == renderer_)
        return;
    if (renderer_) {
        // Otherwise a later change of the former renderer would put it back into the container.
        renderer_->disconnect(this);
        if (renderer_->parent() == this)
            renderer_->deleteLater();
    }
    renderer_ = renderer;
    if (renderer)
        connect(renderer, &Renderer::changed, this,
                [this, renderer] { container_->set_renderer(renderer->core()); });
}

void Graphics_layer_impl::graphic_ids(float x, float y, int tolerance, int maximum_count) {
    // Without a circle the answer is an empty list, but it still takes a turn, so it cannot
    // overtake earlier questions.
    const auto circle = circle_under_tap(x, y, tolerance);
    if (!circle)
        return hit_receiver_->deliver(hit_receiver_->ask(), {});
    // The callback owns the question and shares the receiver. It does not capture this object,
    // which may be gone when the core calls.
    const auto answer = [receiver = hit_receiver_, question = hit_receiver_->ask()](
                            std::shared_ptr<Core_map::Hit_testable::Hit_test_request> request) {
        receiver->deliver(question, {request->results.begin(), request->results.end()});
    };
    try {
        container_->hit_test(circle, answer, maximum_count < 0 ? usual_hit_count : maximum_count);
        // The map looks with its next pulse. One that rests wakes up by any event.
        QMetaObject::invokeMethod(
            this, [] {}, Qt::QueuedConnection);
    } catch (const Vorl_runtimecore::Common::Exception& refusal) {
        // No signal follows a refusal: the question expires with the last copy of its callback,
        // and the next delivery passes over its turn.
        qWarning("The layer cannot look for graphics: %s", refusal.message().c_str());
    }
}

void Graphics_layer_impl::release_held(int id) {
    // Drops the entry without deleting the object, which is letting go by itself.
    graphics_.remove(id);
    if (container_->has_graphic(id))
        container_->remove_graphic(id);
}

void Graphics_layer_impl::replace_held(int id, const Core_map::Graphic_ptr& graphic) {
    // The public graphic stays in the table. Its own core must become this same one, or graphic()
    // will take it for replaced and make another.
    container_->replace_graphic(id, graphic);
}

void Graphics_layer_impl::set_held_geometry(int id, const Geometry& geometry) {
    container_->set_geometry(id, geometry.getImpl()->core());
}

void Graphics_layer_impl::set_held_symbol(int id, const Symbol& symbol) {
    container_->set_symbol(id, symbol.core());
}

void Graphics_layer_impl::set_held_attributes(int id,
                                              Vorl_runtimecore::Values::Attribute_map attributes) {
    container_->set_attributes(id, std::move(attributes), {}, true);
}

void Graphics_layer_impl::move_held(int id, const Point& target) {
    // Needs the public layer, so it must not be called while that is still being made.
    graphics_layer()->moveGraphic(id, target);
}

} // namespace VorlRuntimeQt
