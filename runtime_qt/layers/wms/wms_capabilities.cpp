/*
 * Reads the capabilities document of a map service into a tree of layer records and works out
 * extents from them. Size and content are checked first; then a handler makes one pass over the
 * text and gives its result away, so it serves a single call of read. Its readers share one stream
 * position, and each has to leave it at the end of the element it was called on. Both extent
 * queries turn first to the boxes that a layer states, then to its geographic box, and then to its
 * sub-layers.
 */
#include "runtime_qt/layers/wms/wms_capabilities.h"

#include "runtime_qt/geometry/geometry_engine.h"
#include "utility_qt/xml_guard.h"

#include <QXmlStreamReader>

namespace VorlRuntimeQt {

namespace {

constexpr char s_WMS_NS[] = "http://www.opengis.net/wms";
constexpr char s_XLINK_NS[] = "http://www.w3.org/1999/xlink";

class Wms_capabilities_handler {
public:
    explicit Wms_capabilities_handler(const QString& xml) : xml_(xml) {
        // Before version 1.3 a document may leave this declaration to its DTD, which is not read.
        xml_.addExtraNamespaceDeclaration({"xlink", s_XLINK_NS});
    }

    Wms_capabilities read() {
        // No element is open yet, so the first call is for the document's root element. After a
        // fault in the XML the loops end, and the layers read so far travel up the recursion as
        // they are.
        for_each_child_([this] { read_service_element_(false); });
        return std::move(capabilities_);
    }

private:
    // Calls `read` on each element within the current one; it must read to that element's end.
    // Elements of other namespaces are looked through.
    template <class Reader>
    void for_each_child_(const Reader& read) {
        constexpr int max_depth = 200;
        // Nested elements are read by recursion, so this bounds the stack. The raised error makes
        // readNextStartElement return false here and in the outer loops.
        if (++depth_ > max_depth)
            xml_.raiseError("Nested too deeply");
        while (xml_.readNextStartElement()) {
            const QStringRef space = xml_.namespaceUri();
            // Documents without a namespace are accepted too. For a foreign element the same
            // reader is applied to its children, so a "Layer" in a vendor's wrapper counts as a
            // child of the element around the wrapper.
            if (space.isEmpty() || space == s_WMS_NS || space == s_XLINK_NS)
                read();
            else
                for_each_child_(read);
        }
        --depth_;
    }

    QString text_() {
        // Without this flag a child element within the text would be an error and end the whole
        // parse.
        return xml_.readElementText(QXmlStreamReader::IncludeChildElements).trimmed();
    }

    // The flag stays true below "GetMap" or "Map", so that formats of other operations aren't
    // taken for picture formats.
    void read_service_element_(bool in_get_map) {
        const QString name = xml_.name().toString();
        if (name == "Layer") {
            auto layer = read_layer_();
            auto& root = capabilities_.root_layer;
            // The first "Layer" stays the root unless it has neither name, title, codes nor
            // sub-layers; then the next one takes its place.
            if (!root || (root->name.isEmpty() && root->title.isEmpty() &&
                          root->SR_names.isEmpty() && root->sub_layers.empty()))
                root = std::move(layer);
        } else if (name == "Format" && in_get_map) {
            read_format_();
        } else {
            if (name == "WMS_Capabilities" || name == "WMT_MS_Capabilities")
                capabilities_.version = xml_.attributes().value("version").trimmed().toString();
            const bool inside = in_get_map || name == "GetMap" || name == "Map";
            for_each_child_([&] { read_service_element_(inside); });
        }
    }

    // A text, or in version 1.0 an empty element for each format.
    void read_format_() {
        QString text;
        // Each child is skipped to its own end below, so the end element that stops this loop is
        // that of "Format". Children named PNG and JPEG add "PNG" and "JPEG"; the text image/png
        // adds itself.
        while (!xml_.atEnd() && xml_.readNext() != QXmlStreamReader::EndElement) {
            if (xml_.isCharacters())
                text += xml_.text();
            if (!xml_.isStartElement())
                continue;
            if (xml_.name() != "OnlineResource" && xml_.name() != "Get")
                capabilities_.supported_image_formats.append(xml_.name().toString());
            xml_.skipCurrentElement();
        }
        if (!text.trimmed().isEmpty())
            capabilities_.supported_image_formats.append(text.trimmed());
    }

    Wms_layer_info_internal read_layer_() {
        Wms_layer_info_internal layer;
        // Codes add up over repeated elements, and one element may hold several: "EPSG:4326
        // EPSG:3857" gives two. An element with no branch of its own, such as "Style", is searched
        // for a legend, which also moves the reader to its end.
        for_each_child_([&] {
            const QString name = xml_.name().toString();
            if (name == "Layer")
                layer.sub_layers.push_back(read_layer_());
            else if (name == "Name")
                layer.name = text_();
            else if (name == "Title")
                layer.title = text_();
            else if (name == "CRS" || name == "SRS")
                layer.SR_names += text_().simplified().split(' ', Qt::SkipEmptyParts);
            else if (name == "EX_GeographicBoundingBox")
                layer.geog_extent = read_geographic_box_();
            else if (name == "LatLonBoundingBox")
                layer.lat_lon_extent = read_box_(SpatialReference(4326));
            else if (name == "BoundingBox")
                read_bounding_box_(layer.extents);
            else
                read_legend_(layer.legend_URL);
        });
        return layer;
    }

    void read_legend_(QString& url) {
        for_each_child_([&] {
            if (xml_.name() != "LegendURL")
                return xml_.skipCurrentElement();
            for_each_child_([&] {
                if (xml_.name() == "OnlineResource")
                    url = xml_.attributes().value(s_XLINK_NS, "href").toString();
                xml_.skipCurrentElement();
            });
        });
    }

    Envelope read_geographic_box_() {
        QHash<QString, double> bounds;
        for_each_child_([&] {
            const QString name = xml_.name().toString();
            if (const QString text = text_(); !text.isEmpty())
                bounds[name] = text.toDouble();
        });
        // A bound that is absent or blank becomes NAN, which keeps it apart from a true 0.
        return {bounds.value("westBoundLongitude", NAN), bounds.value("southBoundLatitude", NAN),
                bounds.value("eastBoundLongitude", NAN), bounds.value("northBoundLatitude", NAN),
                SpatialReference(4326)};
    }

    Envelope read_box_(const SpatialReference& reference) {
        const QXmlStreamAttributes attributes = xml_.attributes();
        const auto bound = [&](const char* name) {
            return attributes.hasAttribute(name) ? attributes.value(name).toDouble() : NAN;
        };
        const Envelope box(bound("minx"), bound("miny"), bound("maxx"), bound("maxy"), reference);
        xml_.skipCurrentElement();
        return box;
    }

    void read_bounding_box_(QList<Wms_extent>& boxes) {
        // The code has to be read before read_box_ moves the reader on. A box with no code
        // attribute is kept, one whose code is blank is dropped.
        const char* key = xml_.attributes().hasAttribute("CRS") ? "CRS" : "SRS";
        const bool has_code = xml_.attributes().hasAttribute(key);
        const QString code = xml_.attributes().value(key).toString();
        const Envelope box = read_box_({});
        if (!has_code || !code.trimmed().isEmpty())
            boxes.append({box, code});
    }

    QXmlStreamReader xml_;
    int depth_ = 0;
    Wms_capabilities capabilities_;
};

Envelope geographic_box_of(const Wms_layer_info_internal& layer) {
    return layer.geog_extent.isEmpty() ? layer.lat_lon_extent : layer.geog_extent;
}

Envelope project_geographic_box(Envelope box, const SpatialReference& target) {
    constexpr double mercator_limit = 85.05112877980659; // where that world is square
    // Mercator's y grows without bound towards the poles, so a box from -90 to 90 is cut to about
    // -85.05 to 85.05 before it is projected.
    if (target.isAnyWebMercator())
        box.intersect(Envelope(-180, -mercator_limit, 180, mercator_limit));
    return GeometryEngine::projectedEnvelope(box, target);
}

} // namespace

Wms_capabilities Wms_capabilities::parse_xml(const QByteArray& xml) {
    if (constexpr int largest = 1 << 25;
        xml.size() > largest) { // as text it takes several times as much
        qWarning("The WMS capabilities are refused: they have %d bytes", xml.size());
        return {};
    }
    // An XML declaration is valid only at the very start, so white space before it has to go.
    const QString text = XmlGuard::decoded(xml).trimmed();
    if (const QString danger = XmlGuard::dangerIn(text); !danger.isEmpty()) {
        qWarning("The WMS capabilities are refused: %s", qUtf8Printable(danger));
        return {};
    }
    return Wms_capabilities_handler(text).read();
}

Wms_extent Wms_capabilities::full_extent_of(const Wms_layer_info_internal& layer,
                                            bool search_sub_layers) const {
    // The root layer must be there: its codes decide even when the question is about a sub-layer.
    const QStringList& codes = root_layer->SR_names;
    if (codes.isEmpty())
        return {};
    const auto first_offered = [&](const QStringList& wanted) {
        return codes.contains(wanted[0])   ? wanted[0]
               : codes.contains(wanted[1]) ? wanted[1]
                                           : QString();
    };
    const QStringList mercator_codes = {"EPSG:102100", "EPSG:3857"};
    const QString mercator = first_offered(mercator_codes);

    for (const Wms_extent& box : layer.extents) {
        if (!mercator.isEmpty() && mercator_codes.contains(box.SR_name))
            return box;
    }
    for (const Wms_extent& box : layer.extents) {
        if (!box.in_map_order(version).spatialReference().isEmpty())
            return box;
    }

    if (const Envelope box = geographic_box_of(layer); !box.isEmpty()) {
        if (!mercator.isEmpty())
            return {project_geographic_box(box, SpatialReference(102100)), mercator};
        const QString code = first_offered({"CRS:84", "EPSG:4326"});
        if (code.isEmpty())
            return {};
        // Stated boxes are returned in the server's axis order, and callers put the result through
        // in_map_order. So this one is turned round where needed: x from -10 to 5 and y from 40 to
        // 50 become x from 40 to 50 and y from -10 to 5.
        return {Wms_extent::is_axis_swapping_needed(version, code) ? Wms_extent::swap_axis(box)
                                                                   : box,
                code};
    }
    for (std::size_t i = 0; search_sub_layers && i < layer.sub_layers.size(); ++i) {
        if (Wms_extent found = full_extent_of(layer.sub_layers[i], true); !found.is_empty())
            return found;
    }
    return {};
}

Envelope Wms_capabilities::extent(const Wms_layer_info_internal& layer, const QString& code,
                                  const SpatialReference& reference) const {
    // The code must match to the letter; the box then gets the caller's reference in place of its
    // own.
    for (const Wms_extent& box : layer.extents) {
        if (box.SR_name == code)
            return {box.in_map_order(version).box(), reference};
    }
    if (const Envelope box = geographic_box_of(layer); !box.isEmpty())
        return project_geographic_box(box, reference);
    for (const Wms_layer_info_internal& sub_layer : layer.sub_layers) {
        if (Envelope found = extent(sub_layer, code, reference); !found.isEmpty())
            return found;
    }
    return {};
}

} // namespace VorlRuntimeQt
