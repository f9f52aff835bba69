#pragma once

#include "runtime_qt/core/job_runner.h"
#include "runtime_qt/gdb/tables/feature_table.h"
#include "runtime_qt/layers/features/feature_layer.h"
#include "runtime_qt/map/layers/layer_impl.h"
#include "runtime_qt/symbols/renderers/renderer.h"

#include <deque>

namespace Vorl_runtimecore::Map_renderer {
class Feature_source_layer;
}

namespace VorlRuntimeQt {

class GeodatabaseFeatureServiceTable;

// This is the state behind FeatureLayer, which describes the operations. It keeps what the
// application has set, since each map that takes the layer gets a new core layer.
class Feature_layer_impl : public Layer_impl {
    Q_OBJECT

public:
    using Core_ptr = std::shared_ptr<Core_map::Feature_source_layer>;

    // `table` may be null.
    explicit Feature_layer_impl(FeatureTable* table);

    // May be null, or not yet bound to the table.
    Core_ptr core() const;

    FeatureTable* feature_table() const { return feature_table_; }
    GeometryType geometry_type() const;
    SpatialReference default_spatial_reference() const override;
    Envelope full_extent() const override;
    void recycle() override;
    bool is_fetching() const override;
    bool is_waiting_for_network() const override;
    bool is_service_silent() const override;
    void retry_now() override;

    QList<qint64> feature_ids(float x, float y, int tolerance, int count) const;
    void select_features(const QList<qint64>& ids, SelectionMethod method);
    void select_features(const Query& query, SelectionMethod method);
    void set_features_visible(const QList<qint64>& ids, bool visible);

    QColor selection_color() const;
    void set_selection_color(const QColor& color);

    Renderer* renderer();
    void set_renderer(Renderer* renderer);
    void clear_renderer();
    QString renderer_error() const { return is_ready() ? renderer_error_ : QString(); }

    bool is_enable_labels() const { return enable_labels_; }
    void set_enable_labels(bool enabled);

    QString definition_expression() const { return definition_expression_; }
    void set_definition_expression(const QString& expression);
    QString definition_error() const;

    void take_settings_of(const Feature_layer_impl& other);
    // Leaves a layer that was recycled only what the application has set.
    void forget_description();

signals:
    void selected_features_changed();
    void selected_features_edited();
    void renderer_error_changed();
    // See `FeatureLayer::fetchError`.
    void fetch_error(const QString& reason);

protected:
    QString kind() const override { return QStringLiteral("Feature layer"); }
    void create_native_layer() override;
    void internal_init() override;
    void initialize_native_layer() override;
    void refresh_labels() override;

private:
    struct Selection_query {
        Query query;
        SelectionMethod method;
    };

    // Null unless the layer is Initialized.
    Core_ptr ready_core_() const { return is_ready() ? core() : nullptr; }

    // Null for any other kind of table.
    GeodatabaseFeatureServiceTable* service_table_() const;
    void init_service_table_();

    void on_init_feature_table(const QString& error);
    void init_core_feature_layer_();
    void restart_drawing_();
    void apply_cached_overrides_();

    void follow_renderer_(Renderer* renderer);
    void apply_chosen_renderer_();
    void note_renderer_error_(const QString& reason);

    void run_selection_query_();
    void finish_selection_query_();

    QPointer<FeatureTable> feature_table_;
    QMetaObject::Connection table_wait_;
    std::unique_ptr<QObject> map_wait_; // receives what it waits for

    // The core of what the application has set or changed, which outlasts the public object.
    Renderer::Core chosen_renderer_;
    Renderer::Core described_renderer_; // the table's own, once initialized
    QPointer<Renderer> renderer_;
    QMetaObject::Connection renderer_changes_;
    QString renderer_error_;

    QColor selection_color_;
    bool enable_labels_ = false;
    QString definition_expression_;

    std::deque<Selection_query> selection_queries_; // the first is running
    Job_runner jobs_{this};
};

} // namespace VorlRuntimeQt
