/*
 * Opens a tile package or cache folder in two steps: a check that the path exists and may be read,
 * then the reading by the core layer, from which reference, resolutions and extent are taken over.
 * The core layer is made in the constructor, before the path is looked at. A stamp of the file,
 * kept from the reading, later tells whether it has been replaced.
 */
#include "runtime_qt/layers/tiled/kartix_local_tiled_layer_impl.h"

#include "core/common/exception.h"
#include "core/geodatabase/database/database_cache.h"
#include "core/map_renderer/tiles/cache_tile_layer.h"
#include "runtime_qt/map/core_callbacks.h"
#include "utility_qt/file_utility.h"

#include <QFileInfo>

namespace VorlRuntimeQt {

namespace {

constexpr double seconds_between_reads_in_motion = 0.2;

// Tells a file or folder from another in its place. Empty if there is none.
QVariantList stamp_of(const QString& path) {
    const auto identity =
        Vorl_runtimecore::Geodatabase::Database_cache::identity_of(path.toStdString());
    if (!identity)
        return {};
    // With the time included, a file that is rewritten in place gets another stamp even if its
    // identity stays the same.
    return {quint64(identity->first), quint64(identity->second), QFileInfo(path).lastModified()};
}

} // namespace

Kartix_local_tiled_layer_impl::Kartix_local_tiled_layer_impl(const QString& path, QObject* parent)
    : Adjustable_layer_impl(parent), path_(path) {
    // A virtual call in a constructor does not reach further derived classes; the qualified name
    // makes that plain.
    Kartix_local_tiled_layer_impl::create_native_layer();
}

void Kartix_local_tiled_layer_impl::create_native_layer() {
    const auto core = Core_map::Cache_tile_layer::create(make_status_callback());
    core->set_textures_per_draw(2);
    core->set_request_intervals(seconds_between_reads_in_motion, seconds_between_reads_in_motion);
    // Has to precede the base call, which writes the carried-over adjustments into the core layer.
    set_core_layer(core);
    Adjustable_layer_impl::create_native_layer();
}

void Kartix_local_tiled_layer_impl::internal_init() {
    if (!begin_initialization())
        return;
    // For a folder "tiles" the file looked for is "tiles/conf.cdi"; a package is looked for
    // itself. An empty path is no folder and fails below as missing.
    const QFileInfo file(QFileInfo(path_).isDir() ? path_ + "/conf.cdi" : path_);
    const QString error = file.exists() ? FileUtility::refusalToRead(path_)
                                        : file.absoluteFilePath() + " does not exist.";
    if (!error.isEmpty()) {
        if (!path_.isEmpty()) // a path that is yet to come is no trouble
            qWarning("%s", qUtf8Printable(error));
        return fail_initialization(error);
    }
    complete_initialization();
}

void Kartix_local_tiled_layer_impl::initialize_native_layer() {
    // Worked out before cache_extent_ is overwritten. An extent equal to that of the last reading
    // came from the cache and is replaced; a different one was set from outside and is kept.
    const bool has_own_extent = !full_extent().isEmpty() && full_extent() != cache_extent_;
    const auto core = core_layer_as<Core_map::Cache_tile_layer>();
    // Taken before the reading, so a package that is exchanged meanwhile shows up as no longer
    // current.
    file_ = stamp_of(path_);
    try {
        core->initialize(path_.toStdString());
    } catch (const std::exception& error) {
        const auto* coded = dynamic_cast<const Vorl_runtimecore::Common::Exception*>(&error);
        qWarning("Cannot read the tiles of %s: %s", qUtf8Printable(path_),
                 coded ? coded->message().c_str() : error.what());
        return fail_initialization("KartixLocalTiledLayer could not be initialized!");
    }
    initialize_min_max_scales(0, 0);
    set_default_spatial_reference(SpatialReference(core->spatial_reference()));

    QList<double> resolutions;
    for (int level = 0; level < core->lod_count(); ++level)
        resolutions.append(core->lod_resolution(level));
    set_resolution_list(resolutions);

    // Uses the reference set above, so that step must come first. A cache without an extent gives
    // an empty box.
    cache_extent_ = {core->full_extent().value_or(Envelope::Box()), default_spatial_reference()};
    if (!has_own_extent)
        set_full_extent(cache_extent_);
}

bool Kartix_local_tiled_layer_impl::is_current() const {
    const QVariantList present = stamp_of(path_);
    // A missing file counts as current, since nothing has taken its place.
    return present.isEmpty() || present == file_;
}

LayerLegendInfoCollection Kartix_local_tiled_layer_impl::legend() {
    LayerLegendInfoCollection legend;
    if (core_layer())
        legend.fromJson(QString::fromStdString(core_layer()->legend_json()), {});
    return legend;
}

} // namespace VorlRuntimeQt
