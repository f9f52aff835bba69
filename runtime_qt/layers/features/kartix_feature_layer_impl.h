#pragma once

#include "runtime_qt/layers/features/feature_graphics.h"
#include "runtime_qt/layers/features/kartix_feature_layer.h"
#include "runtime_qt/layers/graphics/graphics_layer_impl.h"
#include "runtime_qt/network/jobs/service_request.h"
#include "runtime_qt/tasks/query/feature_room.h"

namespace VorlRuntimeQt {

// This is the state behind a KartixFeatureLayer: its description, its settings, and the queries
// with which it keeps its graphics current.
class Kartix_feature_layer_impl : public Graphics_layer_impl {
    Q_OBJECT

public:
    struct Settings {
        bool use_advanced_symbology = false;
        double max_allowable_offset = qQNaN();
        int buffer_factor = 1;
        QueryMode operation_mode = QueryMode::OnDemand;
        QString definition_expression;
        QStringList out_fields;
        std::shared_ptr<DynamicLayerInfo> dynamic_layer_info;
    };

    explicit Kartix_feature_layer_impl(RenderingMode mode);

    bool create_from_layer_definition(const QString& json, FeatureSet* features);
    bool is_feature_collection() const { return feature_collection_; }
    bool tells_progress() const override { return true; }

    // Empty until `has_layer_info`.
    const FeatureLayerInfo& layer_info() const { return *layer_info_; }
    bool has_layer_info() const { return has_layer_info_; }
    // Null until the layer is initialized, which has removed what a service must not show.
    Renderer* described_renderer() const override {
        return is_ready() ? layer_info_->renderer() : nullptr;
    }
    bool has_ownership_rules() const { return has_ownership_rules_; }
    bool is_editable() const;

    Service_request service() const { return {url(), shared_credentials()}; }
    // For what only the present user is to see.
    Service_request personal_service() const { return service().ends_with_sign_in(); }
    // Stops when he signs out.
    std::stop_token user() const { return user_.get_token(); }
    Feature_graphics feature_graphics() {
        return {*graphics_layer(), layer_info_->objectIdField(), sent_shapes_};
    }
    Feature_graphics::Shapes& sent_shapes() { return sent_shapes_; }

    // With the filters, the fields and the spatial reference of the layer.
    Query adjusted(Query query) const;
    QStringList with_object_id(QStringList fields) const;

    // The features that are shown no longer follow from the settings.
    void set_dirty() { dirty_ = true; }
    void requery();
    void refresh();
    // An answer that is on its way would undo what was edited since it was asked for.
    void restart_query();

    TimeExtent* time_interval() const { return time_interval_; }
    void set_time_interval(TimeExtent* interval);
    void on_map_time_interval(TimeExtent* interval) override { set_time_interval(interval); }

    // For a setting that the request depends on, if the layer is waiting for its description.
    void restart_description();

    void set_map(Map* map) override;
    void recycle() override;
    bool is_fetching() const override { return Layer_impl::is_fetching() || query_.is_running(); }

    Settings settings;

signals:
    void query_error(const VorlRuntimeQt::ServiceError& error);
    void features_merged();
    void fetch_error(const QString& reason);

protected:
    void internal_init() override;
    void initialize_native_layer() override;
    void ask_again() override;

private:
    QString why_not_dynamic_() const;
    void request_layer_info_();
    bool read_layer_info_(const QVariantMap& json);
    void init_container_();
    void add_collected_features_();
    bool suits_collection_(const SpatialReference& reference) const;

    void on_user_left() override;
    void on_map_ready_();
    void on_map_extent_changed_();
    void stop_job_();
    Job<std::unique_ptr<FeatureSet>> fetch_features_();
    // Without what all layers together have no room for.
    Job<std::unique_ptr<FeatureSet>> read_answer_(QByteArray answer);

    bool feature_collection_ = false;
    QPointer<FeatureSet> feature_set_;
    SpatialReference collected_reference_;
    QList<qint64> collected_ids_;
    FeatureLayerInfo* layer_info_;
    bool has_layer_info_ = false;
    bool has_ownership_rules_ = false;
    QPointer<TimeExtent> time_interval_;

    Feature_graphics::Shapes sent_shapes_;
    std::vector<std::shared_ptr<Feature_room>> rooms_; // of the last answers
    bool dirty_ = true;
    bool has_former_users_features_ = false; // until they are next asked for
    std::stop_source user_;
    Envelope last_extent_;
    std::unique_ptr<QObject> map_receiver_;
    std::unique_ptr<QObject> reference_wait_; // while others may give the map its reference

    // For the description, and later for the features. Only the latest counts.
    std::unique_ptr<Job_runner> job_;
    Job_handle query_;
};

} // namespace VorlRuntimeQt
