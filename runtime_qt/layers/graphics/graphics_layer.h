#pragma once

#include "runtime_qt/geometry/point.h"
#include "runtime_qt/map/layers/layer.h"
#include "runtime_qt/symbols/graphics/graphic.h"
#include "runtime_qt/symbols/renderers/renderer.h"

namespace VorlRuntimeQt {

class Graphics_layer_impl;

// Static graphics are drawn on the processor into an image, dynamic ones by the GPU in each frame.
enum class RenderingMode { Static = 0, Dynamic = 1 };

enum class MarkerRotationMode { AroundMarkerOrigin = 0, AroundMarkerCenter = 1 };

// A graphics layer shows graphics that the application supplies, in the map's spatial reference.
// They stay in it when it leaves its map.
//
// For an id that it does not hold, an operation changes nothing, and gives false, null or an empty
// value.
class GraphicsLayer : public Layer {
    Q_OBJECT

public:
    explicit GraphicsLayer(QObject* parent = nullptr)
        : GraphicsLayer(RenderingMode::Dynamic, parent) {}
    explicit GraphicsLayer(RenderingMode mode, QObject* parent = nullptr);
    explicit GraphicsLayer(MarkerRotationMode mode, QObject* parent = nullptr);

    RenderingMode renderingMode() const;

    // A static layer always turns markers around their centre.
    MarkerRotationMode markerRotationMode() const;
    void setMarkerRotationMode(MarkerRotationMode mode);

    // The layer takes the graphic from its parent. When it is removed or replaced, it goes back to
    // its keeper, or is deleted if it has none. Of one that is in a layer already, it takes a
    // clone. Gives the id, or -1 for null.
    qint64 addGraphic(Graphic* graphic);

    // The ids of all but the null ones.
    QList<qint64> addGraphics(const QList<Graphic*>& graphics);

    void removeGraphic(const qint64& id) { removeGraphics({id}); }
    void removeGraphics(const QList<qint64>& ids);
    void removeAll();

    // The graphic stays the layer's.
    Graphic* graphic(const qint64& id);

    // In drawing order.
    QList<qint64> graphicIds() const;
    int numberOfGraphics() const;

    // The form with a graphic takes it like `addGraphic`, in the place of the former.
    bool updateGraphic(const qint64& id, Graphic* graphic);
    bool updateGraphic(const qint64& id, const Geometry& geometry);
    bool updateGraphic(const qint64& id, const Symbol& symbol);
    bool updateGraphic(const qint64& id, const QVariantMap& attributes);
    bool updateGraphic(const qint64& id, int drawOrder);

    // False if an id is unknown, though the others are set; and, with none set, for too few orders.
    bool updateGraphic(const QList<qint64>& ids, int drawOrder);
    bool updateGraphic(const QList<qint64>& ids, const QList<int>& drawOrders);

    // The largest int for an unknown id. The bounds are 0 in an empty layer.
    int drawOrder(const qint64& id) const;
    int minDrawOrder() const;
    int maxDrawOrder() const;
    void bringToFront(const qint64& id);
    void sendToBack(const qint64& id);

    bool isGraphicVisible(const qint64& id) const;
    void setGraphicVisible(const qint64& id, bool visible);

    // Brings the middle of the geometry to the point, which is projected if need be. An empty one
    // is ignored. Throws if the point cannot be projected.
    void moveGraphic(const qint64& id, const Point& point);

    QVariantMap attributes(const qint64& id) const;
    bool hasAttribute(const qint64& id, const QString& name) const;
    void removeAttribute(const qint64& id, const QString& name) { removeAttributes(id, {name}); }
    void removeAttributes(const qint64& id, const QStringList& names);

    // The symbol that the graphic is drawn with.
    Symbol symbol(const qint64& id) const;
    SymbolType symbolType(const qint64& id) const;
    Geometry geometry(const qint64& id) const;
    GeometryType geometryType(const qint64& id) const;

    // The renderer gives the symbols of the graphics that have none, and its changes show. It stays
    // its owner's; once that has deleted it, a copy takes its place. The setter ignores null. A
    // layer of a service that is cleared has the service's own.
    Renderer* renderer();
    void setRenderer(Renderer* renderer);
    void clearRenderer();
    bool hasRenderer() const;

    void select(const qint64& id) { setSelectionIds({id}, true); }
    void unselect(const qint64& id);
    void clearSelection();
    bool isGraphicSelected(const qint64& id) const;
    QList<qint64> selectionIds() const;
    void setSelectionIds(const QList<qint64>& ids, bool append);

    // What is selected glows in the colour, unless there is a symbol. The setter ignores a null
    // one.
    Symbol selectionSymbol() const;
    void setSelectionSymbol(const Symbol& symbol);
    void clearSelectionSymbol();
    QColor selectionColor() const;
    void setSelectionColor(QColor color);

    // What an application has set, for the layer that takes this one's place. The renderer is not
    // among it, as it may be the source's.
    void takeSettingsOf(const GraphicsLayer& other);
    // Also all that an application has in them. They get new ids.
    void takeGraphicsOf(GraphicsLayer& other);

    // Has `graphicIdsComplete` name the graphics whose symbols come within `tolerance` of a point
    // of the map's view, the topmost first; all in device-independent pixels. A count of 0 is no
    // limit, a negative one is 10. On no map, there is only a warning.
    void graphicIds(const float& x, const float& y, const int& tolerance, const int& maximumCount);

    // These geometries are always empty.
    Geometry legendImageGeometry() const { return {}; }
    Geometry legendImageGeometryByType(GeometryType) const { return {}; }

    // The steps of an initialization, as Graphics_layer_impl has them. The first two do nothing
    // unless a subclass gives them work.
    void init(const bool& visible, const QList<int>& layerIds, const QString& name,
              const float& opacity);
    void initializeNativeLayer();
    void initLayer();

    Graphics_layer_impl* graphicsImpl() const;

signals:
    void graphicIdsComplete(const QList<qint64>& graphicIDs);
    // Once for all graphics that change together.
    void graphicsReordered();
    void selectionChanged();

protected:
    // Owns `impl`.
    GraphicsLayer(Graphics_layer_impl* impl, QObject* parent);
};

} // namespace VorlRuntimeQt
