/*
 * Binds a feature table to the core layer that draws it, and keeps what the application has set
 * apart from that core layer, which is replaced over time. Initialization creates the core layer
 * if need be, waits for the table, gives the table's source to the core and then lays the kept
 * settings over it. The setters store their value and pass it on only while the layer is
 * Initialized; otherwise it waits for that last step. Selection by query goes through a queue with
 * one job at a time.
 */
#include "runtime_qt/layers/features/feature_layer_impl.h"

#include "core/geometry/model/polygon.h"
#include "core/map_renderer/feature_cache/extent_across_edge.h"
#include "core/map_renderer/features/feature_source_layer.h"
#include "runtime_qt/core/bell.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/gdb/service/request_data_callback_handler.h"
#include "runtime_qt/gdb/tables/geodatabase_feature_table.h"
#include "runtime_qt/gdb/tables/geodatabase_table_util.h"
#include "runtime_qt/gdb/tables/patient_reading.h"
#include "runtime_qt/layers/features/map_reference.h"
#include "runtime_qt/layers/graphics/symbol_misfit.h"
#include "runtime_qt/map/core_callbacks.h"
#include "runtime_qt/symbols/core_values.h"

namespace VorlRuntimeQt {

namespace {

using Core_map::Feature_source_layer;

// Carries the core's news about the selection to the implementation's signals. The core layer
// holds this object, which knows the implementation only through the two bells.
struct Selection_bells : Feature_source_layer::Selection_callback {
    Selection_bells(Bell gone, Bell edited) : gone(std::move(gone)), edited(std::move(edited)) {}

    void on_selected_rows_gone() override { gone.ring(); }
    void on_selected_rows_edited() override { edited.ring(); }

    const Bell gone;
    const Bell edited;
};

// Null without a table, without a data source, or if the source is of a kind that has no features
// to draw. Callers have to check for that.
Feature_source_layer::Source_ptr feature_source_of(const FeatureTable* table) {
    return table ? std::dynamic_pointer_cast<Core_cache::Feature_source>(table->dataSource())
                 : nullptr;
}

// Gives whether the selection has changed.
bool change_row_selection(Feature_source_layer& layer, const QList<qint64>& ids,
                          SelectionMethod method) {
    const Feature_source_layer::Ids rows = Geodatabase_table_util::core_ids(ids);
    // With 1 and 2 selected and the id 3 given, Add leads to 1, 2 and 3, New to 3 alone, and
    // Subtract leaves 1 and 2 and gives false.
    return method == SelectionMethod::Subtract
               ? layer.unselect_rows(rows)
               : layer.select_rows(rows, method == SelectionMethod::Add);
}

// The body of a selection job. It works on the core layer and a copy of the query, and touches no
// member of the implementation. Whether the selection has changed is dropped, since the job's end
// is signalled in either case.
void select_matching_rows(Feature_layer_impl::Core_ptr layer, Query query, SelectionMethod method) {
    change_row_selection(*layer, Geodatabase_table_util::query_ids(query, layer->feature_source()),
                         method);
}

// Gives the reason of the first symbol that does not suit the shapes, or an empty text if there is
// none. One misfit is enough for a reason, even if the other symbols can be drawn.
QString why_not_drawn(const Core_renderer::Renderer& renderer, GeometryType shapes) {
    std::vector<Core_map::Symbol_ptr> symbols;
    renderer.get_symbols_(symbols);
    for (const Core_map::Symbol_ptr& symbol : symbols) {
        if (const char* const misfit = symbol ? misfit_of(symbol->type(), shapes) : nullptr)
            return misfit;
    }
    return {};
}

void show_labels(Feature_source_layer& layer, bool shown) {
    // Warns only when labels are being switched on, so that setting the same again while they are
    // on stays quiet.
    if (shown && !layer.labels_enabled() && !layer.has_label_classes())
        qWarning("The layer \"%s\" shows no labels: its description has none.",
                 layer.name().c_str());
    layer.set_labels_enabled(shown);
}

} // namespace

Feature_layer_impl::Feature_layer_impl(FeatureTable* table) : feature_table_(table) {
    set_layer_type(LayerType::Feature);
    if (table) {
        Feature_layer_impl::create_native_layer();
        connect(table, &FeatureTable::missed, this, [this](const QString& reason) {
            // A layer whose initialization has not begun stays as it is. `internal_init` asks the
            // table for the reason when its time comes.
            if (status() != LayerStatus::Uninitialized)
                fail_initialization(reason);
        });
    }
    if (GeodatabaseFeatureServiceTable* const online = service_table_()) {
        connect(&online->retry(), &NetworkRetry::waitingChanged, this,
                &Feature_layer_impl::waiting_for_network_changed);
        connect(online, &GeodatabaseFeatureServiceTable::fetchError, this,
                &Feature_layer_impl::fetch_error);
    }
}

// A local table is there at once, or its layer waits for a file that may never be brought.
bool Feature_layer_impl::is_fetching() const {
    GeodatabaseFeatureServiceTable* const table = service_table_();
    return table && (Layer_impl::is_fetching() || table->isFetching());
}

bool Feature_layer_impl::is_waiting_for_network() const {
    GeodatabaseFeatureServiceTable* const table = service_table_();
    return table && table->retry().isWaiting();
}

bool Feature_layer_impl::is_service_silent() const {
    GeodatabaseFeatureServiceTable* const table = service_table_();
    return table && table->retry().isSilent();
}

// An online table asks its service again, whatever the state of the layer. For any other table the
// core layer reads anew, which needs it to be Initialized.
void Feature_layer_impl::retry_now() {
    if (GeodatabaseFeatureServiceTable* const table = service_table_())
        table->retry().askNow();
    else if (const Core_ptr layer = ready_core_())
        layer->read_anew();
}

Feature_layer_impl::Core_ptr Feature_layer_impl::core() const {
    return core_layer_as<Feature_source_layer>();
}

Envelope Feature_layer_impl::full_extent() const {
    const Envelope plain = Layer_impl::full_extent();
    const auto shapes = feature_source_of(feature_table_);
    if (!shapes || plain.isEmpty())
        return plain;
    Envelope::Box box = plain.box();
    // The box is assigned only when the lookup succeeds, so after a failure the plain extent is
    // given.
    logging_failure("Cannot look up where the features lie",
                    [&] { box = Core_renderer::extent_across_edge(*shapes, box); });
    return {box, plain.spatialReference()};
}

void Feature_layer_impl::create_native_layer() {
    const Core_ptr layer = Feature_source_layer::create(make_status_callback());
    layer->set_render_intervals(0.125, 0.25);
    // Never at once: the change has yet to reach other layers.
    layer->set_selection_callback(
        std::make_shared<Selection_bells>(Bell(this, [this] { emit selected_features_changed(); }),
                                          Bell(this, [this] { emit selected_features_edited(); })));
    set_core_layer(layer);
    Layer_impl::create_native_layer();
}

void Feature_layer_impl::internal_init() {
    // There is none yet if the constructor got no table, or if the former one went when the layer
    // left its map.
    if (!core())
        create_native_layer();
    const bool has_table =
        feature_table_ && feature_table_->featureTableType() != FeatureTableType::NoType;
    // A layer that is ready may have lost its table since, which is no failure.
    if (!has_table && !is_ready())
        return fail_initialization(QStringLiteral("No feature table type"));
    if (!begin_initialization())
        return;

    // This can run more than once, and two connections would complete the layer twice.
    disconnect(table_wait_);
    if (feature_table_->isInitialized())
        return complete_initialization();
    // Connected before the table is started below, so that an answer which comes at once is not
    // missed. The connection also outlasts the failure that follows for a missing table, so the
    // layer can still succeed later.
    table_wait_ = connect(feature_table_, &FeatureTable::initializeComplete, this,
                          &Feature_layer_impl::on_init_feature_table);
    if (const QString reason = feature_table_->whyMissing(); !reason.isEmpty())
        return fail_initialization(reason);
    if (service_table_())
        init_service_table_();
}

GeodatabaseFeatureServiceTable* Feature_layer_impl::service_table_() const {
    return qobject_cast<GeodatabaseFeatureServiceTable*>(feature_table_);
}

// The layer does not project, so the cache is made in the map's spatial reference. Only the layer
// that gives the map its own need not wait for that, and it may become that when those below fail.
// The services of the others are asked nevertheless, or nobody would hear of one that is silent.
void Feature_layer_impl::init_service_table_() {
    // This function runs again when the awaited reference is there, and one wait at most is kept.
    map_wait_.reset();
    GeodatabaseFeatureServiceTable* const table = service_table_();
    if (!table || table->isInitialized())
        return;
    // Without a map, or with a reference that was already requested, there is nothing to wait for
    // and the table is started below.
    if (map() && table->requestedSpatialReference().isEmpty()) {
        if (map()->isReady()) {
            table->setSpatialReference(map()->spatialReference());
        } else if (!gives_reference_to(*map(), *this)) {
            // The table is not initialized on this path, only prepared. Its start follows when the
            // wait is over and this runs again.
            map_wait_ = await_reference(*map(), [this] { init_service_table_(); });
            if (status() != LayerStatus::Errored) // or the table has told, and asks again by itself
                table->prepare();
            return;
        }
    }
    // A table that is already on its way must not be started a second time.
    if (!table->isInitializing())
        table->initialize();
}

// The layer goes on waiting after an error: a table may be given another source, and succeed then.
void Feature_layer_impl::on_init_feature_table(const QString& error) {
    if (!error.isEmpty())
        return fail_initialization(error);
    // From here on the signal no longer concerns the initialization. When it comes again at the
    // table's end, only FeatureLayer deals with it.
    disconnect(table_wait_);
    complete_initialization();
}

void Feature_layer_impl::initialize_native_layer() {
    if (!feature_table_)
        return fail_initialization(
            QStringLiteral("FeatureTable not defined for the FeatureLayer."));
    // Tells a table that has data but no shapes from one that has no data at all.
    if (!feature_source_of(feature_table_))
        return fail_initialization(feature_table_->dataSource()
                                       ? QStringLiteral("The feature table has no shapes to draw.")
                                       : QStringLiteral("Feature table is empty"));
    try {
        // The core refuses a source by an exception, which becomes the reason of the failed
        // initialization instead of leaving this method.
        init_core_feature_layer_();
    } catch (const std::exception&) {
        return fail_initialization(message_of_current_exception());
    }
    if (GeodatabaseFeatureServiceTable* const table = service_table_()) {
        core()->set_request_data_callback(std::make_shared<Request_data_callback_handler>(*table));
        // A map that is ready has an extent already, so the features in it are asked for now.
        if (map() && map()->isReady())
            table->refreshFeatures(true, map()->extent());
    }
    // Has to come last. It reads the renderer and scales that the core got from the table, and
    // most of it works through `ready_core_`, which gives null before the layer is Initialized.
    // Any earlier, the kept settings would be skipped without a word.
    apply_cached_overrides_();
}

// What the application has set holds over the table's description.
void Feature_layer_impl::init_core_feature_layer_() {
    const Core_ptr layer = core();
    // Name, visibility and opacity are kept only in the core layer. They are read before
    // `initialize`, which may overwrite them with the table's, and are put back at the end.
    const std::string own_name = layer->name();
    const bool is_visible = layer->visible();
    const float own_opacity = layer->opacity();
    // Set before the source, so that no feature is drawn which the condition excludes.
    layer->set_display_where(to_core_text(definition_expression_));
    layer->initialize(feature_source_of(feature_table_));
    // The table mends a symbol that the core refuses, such as one of an unknown style.
    const auto* const table = qobject_cast<GeodatabaseFeatureTable*>(feature_table_);
    if (const Renderer* const described = table ? table->layerInfo()->renderer() : nullptr;
        described && !layer->renderer())
        layer->set_described_renderer(described->core());
    // A layer can be initialized once for each map it is put on. The unique connection keeps the
    // drawing from being restarted several times for one signal.
    if (const Geodatabase* const file = table ? table->geodatabase() : nullptr)
        connect(file, &Geodatabase::fileAwaited, this, &Feature_layer_impl::restart_drawing_,
                Qt::UniqueConnection);
    // An empty name means that none was set, and the table's stays. Visibility and opacity have no
    // such value, so they are put back in any case.
    if (!own_name.empty())
        layer->set_name(own_name);
    layer->set_visible(is_visible);
    layer->set_opacity(own_opacity);
}

void Feature_layer_impl::restart_drawing_() {
    if (const Core_ptr layer = core())
        layer->restart_drawing();
}

void Feature_layer_impl::apply_cached_overrides_() {
    const Core_ptr layer = core();
    // Noted before the chosen renderer takes its place, since `clear_renderer` goes back to this
    // one.
    described_renderer_ = layer->renderer();
    apply_chosen_renderer_();
    // The public renderer may stand for a core that the layer does not draw with, for instance
    // when the chosen one was refused. It is let go, and the next call of `renderer` makes one
    // that fits.
    if (renderer_ && renderer_->core() != layer->renderer())
        follow_renderer_(nullptr);
    // Passes the stored colour on to the core. If none was set it is invalid, and the core keeps
    // its own.
    set_selection_color(selection_color_);
    show_labels(*layer, enable_labels_);
    initialize_min_max_scales(layer->minimum_scale(), layer->maximum_scale());
}

void Feature_layer_impl::recycle() {
    // Asked before the base recycles, since the selection goes with the core layer.
    const bool had_selection = core() && core()->has_selection();
    // Both waits end here, or a table or map that becomes ready later would go on initializing a
    // layer that has left its map.
    disconnect(table_wait_);
    map_wait_.reset();
    Layer_impl::recycle();
    // Not at once: the map is in the middle of removing the layer.
    if (had_selection)
        QMetaObject::invokeMethod(this, &Feature_layer_impl::selected_features_changed,
                                  Qt::QueuedConnection);
}

GeometryType Feature_layer_impl::geometry_type() const {
    const auto source = feature_source_of(feature_table_);
    return source ? Geometry_impl::convert_from_core_geometry_type(source->get_geometry_type())
                  : GeometryType::Geometry;
}

SpatialReference Feature_layer_impl::default_spatial_reference() const {
    const SpatialReference of_table =
        feature_table_ ? feature_table_->spatialReference() : SpatialReference();
    return of_table.isEmpty() ? Layer_impl::default_spatial_reference() : of_table;
}

QList<qint64> Feature_layer_impl::feature_ids(float x, float y, int tolerance, int count) const {
    const Core_ptr layer = ready_core_();
    const auto circle = circle_under_tap(x, y, tolerance);
    if (!layer || !map() || !circle)
        return {};

    Feature_source_layer::Ids ids;
    logging_failure("FeatureLayer::featureIds", [&] {
        // A negative count has to be replaced before the cast: -1 would become the largest
        // std::size_t, and so hardly a limit at all. If the test fails, the list stays empty.
        ids = layer->hit_test(circle, std::size_t(count < 0 ? usual_hit_count : count));
    });
    return {ids.begin(), ids.end()};
}

void Feature_layer_impl::select_features(const QList<qint64>& ids, SelectionMethod method) {
    const Core_ptr layer = core();
    // Stays false if the core throws, so a failed selection is logged but not signalled.
    bool is_other = false;
    if (layer)
        logging_failure("FeatureLayer::selectFeatures",
                        [&] { is_other = change_row_selection(*layer, ids, method); });
    // A handler may select the same again, which would go on without end.
    if (is_other)
        emit selected_features_changed();
}

void Feature_layer_impl::select_features(const Query& query, SelectionMethod method) {
    selection_queries_.push_back({query, method});
    // A size of 1 means that nothing was running. With two calls in a row the first starts its job
    // here, and the second waits until `finish_selection_query_` starts it.
    if (selection_queries_.size() == 1)
        run_selection_query_();
}

void Feature_layer_impl::run_selection_query_() {
    const Core_ptr layer = ready_core_();
    // All waiting queries are dropped, not just the first. One left in the queue would look like a
    // running job, and no later query would start.
    if (!layer)
        return selection_queries_.clear();
    const Selection_query& next = selection_queries_.front();
    const auto* const table = qobject_cast<GeodatabaseFeatureTable*>(feature_table_);
    // What the query needs of the table's description is put in here, so the job gets by without
    // the table object.
    const Query query =
        table ? Geodatabase_table_util::for_the_pool(next.query, *table->layerInfo()) : next.query;
    jobs_.start(
        once_unlocked(select_matching_rows, layer, query, next.method),
        [this] {
            // The queue moves on before the signal. A handler may then ask for another selection
            // or delete the layer, as nothing here touches the object afterwards.
            finish_selection_query_();
            emit selected_features_changed(); // the answer, also where the selection stays
        },
        [this](const ServiceError& error) {
            qWarning("FeatureLayer::selectFeatures: %s", qUtf8Printable(error.message()));
            // A failed query must leave the queue too, or those behind it would never run.
            finish_selection_query_();
        });
}

void Feature_layer_impl::finish_selection_query_() {
    selection_queries_.pop_front();
    if (!selection_queries_.empty())
        run_selection_query_();
}

void Feature_layer_impl::set_features_visible(const QList<qint64>& ids, bool visible) {
    if (const Core_ptr layer = core())
        logging_failure("FeatureLayer::setFeaturesVisible", [&] {
            // The hidden rows are noted in the core layer alone, so they are not carried over to
            // the next one.
            layer->set_rows_hidden(Geodatabase_table_util::core_ids(ids), !visible);
        });
}

QColor Feature_layer_impl::selection_color() const {
    const Core_ptr layer = ready_core_();
    return layer ? to_QColor(layer->selection_color()) : selection_color_;
}

void Feature_layer_impl::set_selection_color(const QColor& color) {
    selection_color_ = color;
    // An invalid colour is stored but kept from the core, which goes on with the one it has.
    if (const Core_ptr layer = ready_core_(); layer && color.isValid())
        layer->set_selection_color(to_core_color(color));
}

Renderer* Feature_layer_impl::renderer() {
    if (!renderer_) {
        const Core_ptr layer = ready_core_();
        // Made on first demand, and again if the former object was deleted. A ready layer tells
        // what it draws with; before that there is only what was set. The new object is followed
        // like one from the application, so a change to it makes it the chosen renderer, even if
        // it began as the table's own.
        follow_renderer_(Renderer::create(layer ? layer->renderer() : chosen_renderer_, this));
    }
    return renderer_;
}

void Feature_layer_impl::set_renderer(Renderer* renderer) {
    if (!renderer || !renderer->core())
        return;
    // Comes first because it may throw. The exception then leaves before any member is assigned,
    // and the former renderer stays in force.
    if (const Core_ptr layer = ready_core_())
        layer->set_renderer(renderer->core());
    chosen_renderer_ = renderer->core();
    follow_renderer_(renderer);
    note_renderer_error_(why_not_drawn(*chosen_renderer_, geometry_type()));
}

void Feature_layer_impl::clear_renderer() {
    if (const Core_ptr layer = ready_core_())
        layer->set_renderer(described_renderer_);
    chosen_renderer_ = nullptr;
    follow_renderer_(nullptr);
    note_renderer_error_({});
}

// A former one that the layer has made stays its child: the application may want it back.
void Feature_layer_impl::follow_renderer_(Renderer* renderer) {
    // Without this, a change to a former renderer would still reach the handler below.
    disconnect(renderer_changes_);
    renderer_ = renderer;
    if (renderer)
        renderer_changes_ = connect(renderer, &Renderer::changed, this, [this] {
            // The core is fetched again since the change may have given the renderer another one.
            chosen_renderer_ = renderer_->core();
            apply_chosen_renderer_();
        });
}

// Unlike `set_renderer`, this lets no exception out: a refusal is logged and kept as the renderer
// error, while `chosen_renderer_` stays as it is.
void Feature_layer_impl::apply_chosen_renderer_() {
    const Core_ptr layer = ready_core_();
    if (!layer || !chosen_renderer_)
        return;
    QString reason = why_not_drawn(*chosen_renderer_, geometry_type());
    logging_failure("FeatureLayer::setRenderer", [&] {
        try {
            layer->set_renderer(chosen_renderer_);
        } catch (const std::exception&) {
            // The core's refusal replaces a misfit found above. It is thrown on so that
            // `logging_failure` logs it.
            reason = message_of_current_exception();
            throw;
        }
    });
    note_renderer_error_(reason);
}

void Feature_layer_impl::note_renderer_error_(const QString& reason) {
    // The exchange gives the former reason, so the same one noted twice is signalled once.
    if (std::exchange(renderer_error_, reason) != reason)
        emit renderer_error_changed();
}

void Feature_layer_impl::set_enable_labels(bool enabled) {
    enable_labels_ = enabled;
    if (const Core_ptr layer = ready_core_())
        show_labels(*layer, enabled);
}

void Feature_layer_impl::refresh_labels() {
    if (const Core_ptr layer = ready_core_(); layer && enable_labels_) {
        // Switched off and on directly. `show_labels` would find them off and repeat its warning
        // at each refresh if there are no label classes.
        layer->set_labels_enabled(false);
        layer->set_labels_enabled(true);
    }
}

void Feature_layer_impl::set_definition_expression(const QString& expression) {
    definition_expression_ = expression;
    // Before that, `init_core_feature_layer_` hands the stored expression to the core.
    if (const Core_ptr layer = ready_core_())
        layer->set_display_where(to_core_text(expression));
}

// Finds the fault by trying the condition on the source, and gives the message of the exception.
// Nothing is tried before the layer is Initialized or if only blanks were set.
QString Feature_layer_impl::definition_error() const {
    const std::string clause = to_core_text(definition_expression_.trimmed());
    const auto source = ready_core_() ? feature_source_of(feature_table_) : nullptr;
    if (!source || clause.empty())
        return {};
    // The line break ends a comment at the end of the clause, which would otherwise swallow the
    // closing bracket: `A > 5 -- big` is followed by the bracket on a line of its own.
    Core_gdb::Query_filter filter("", '(' + clause + "\n)");
    filter.set_limit(0);
    try {
        source->query(filter).next();
    } catch (const std::exception&) {
        return message_of_current_exception();
    }
    return {};
}

void Feature_layer_impl::forget_description() {
    // A name equal to the table's is taken for the table's own. With a table called Roads, the
    // name Roads is cleared and My roads stays. Left in place, it would pass for a name that was
    // set when the layer is initialized again.
    if (feature_table_ && name() == feature_table_->tableName())
        set_name({});
    described_renderer_ = nullptr;
    // Without a chosen renderer, the public one stood for the table's description, which is gone.
    if (!chosen_renderer_)
        follow_renderer_(nullptr);
}

void Feature_layer_impl::take_settings_of(const Feature_layer_impl& other) {
    const Core_ptr former = other.ready_core_();
    // Only a name that differs from the source's was set by the application. The other layer has
    // to be Initialized for this to be told.
    if (former && former->name() != former->feature_source()->get_name())
        set_name(other.name());
    // Assigned directly, as `set_renderer` ignores null and may throw. Here null has to be taken
    // over too, and a refusal by this table is only noted.
    chosen_renderer_ = other.chosen_renderer_;
    // If nothing was chosen, the other's public renderer belongs to its own table and must not be
    // shared.
    follow_renderer_(chosen_renderer_ ? other.renderer_.data() : nullptr);
    apply_chosen_renderer_();
    set_selection_color(other.selection_color_);
    set_enable_labels(other.enable_labels_);
    set_definition_expression(other.definition_expression_);
}

} // namespace VorlRuntimeQt
