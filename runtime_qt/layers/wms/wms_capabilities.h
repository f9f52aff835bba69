#pragma once

#include "runtime_qt/layers/wms/wms_extent.h"

#include <optional>
#include <vector>

namespace VorlRuntimeQt {

// One "Layer" element, with what stands in it; nothing is inherited.
struct Wms_layer_info_internal {
    QString name;
    QString title;
    QString legend_URL; // of its last style
    QStringList SR_names;
    QList<Wms_extent> extents;
    Envelope geog_extent; // both in WGS 84, x being the longitude
    Envelope lat_lon_extent;
    std::vector<Wms_layer_info_internal> sub_layers;
};

// The capabilities document of a Web Map Service, of version 1.0, 1.1 or 1.3.
struct Wms_capabilities {
    // What stands before a fault in the XML counts. Another kind of document gives no root layer.
    static Wms_capabilities parse_xml(const QByteArray& xml);

    // In the best of the root layer's codes, Web Mercator first; empty when nothing fits.
    Wms_extent full_extent_of(const Wms_layer_info_internal& layer, bool search_sub_layers) const;

    // Of the layer, or else of its first sub-layer that has one, in the system of `code`.
    Envelope extent(const Wms_layer_info_internal& layer, const QString& code,
                    const SpatialReference& reference) const;

    QString version;
    QStringList supported_image_formats; // of GetMap
    std::optional<Wms_layer_info_internal> root_layer;
};

} // namespace VorlRuntimeQt
