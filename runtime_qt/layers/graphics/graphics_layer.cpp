/*
 * Carries out the application's calls on graphics by passing them to the core container that the
 * implementation object holds. Calls for a single id mostly go through two templates that look the
 * id up first, so an unknown one ends in a fallback value or false. Changes of order, visibility
 * and selection run as callbacks inside `change_display`, which is told the ids concerned. Adding,
 * removing and replacing whole graphics is left to the implementation, which keeps the Graphic
 * objects beside the core data.
 */
#include "runtime_qt/layers/graphics/graphics_layer.h"

#include "core/map_renderer/graphics/graphics_layer.h"
#include "runtime_qt/core/exception.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "runtime_qt/layers/graphics/graphics_layer_impl.h"
#include "runtime_qt/map/map.h"
#include "runtime_qt/symbols/core_values.h"
#include "runtime_qt/symbols/graphics/attribute_values.h"

#include <algorithm>

namespace VorlRuntimeQt {

namespace {

using Core_graphics = Core_map::Graphics_container;

// What `read` gives for the core layer and the id; `otherwise` if the layer does not hold that.
template <class Result, class Read>
Result read_graphic(const GraphicsLayer& layer, qint64 id, Result otherwise, Read read) {
    // The container can be changed even through a const layer, which is why `change_graphic` can
    // be built on this function.
    Core_graphics& core = layer.graphicsImpl()->container();
    // `std::invoke` takes a member function of the container as well as a lambda with the
    // container and the id. The type of `otherwise` decides the type of the result, so a fallback
    // of `INT_MAX` or 0 makes it an int.
    return core.has_graphic(int(id)) ? std::invoke(read, core, int(id)) : otherwise;
}

// Says whether the layer holds the id.
template <class Change>
bool change_graphic(GraphicsLayer& layer, qint64 id, Change change) {
    // The result tells only that the id was found; whatever the change itself returns is dropped.
    return read_graphic(layer, id, false, [&](Core_graphics& core, int core_id) {
        change(core, core_id);
        return true;
    });
}

} // namespace

GraphicsLayer::GraphicsLayer(RenderingMode mode, QObject* parent)
    : GraphicsLayer(new Graphics_layer_impl(true, mode), parent) {}

// Goes through the default constructor, so such a layer is dynamic.
GraphicsLayer::GraphicsLayer(MarkerRotationMode mode, QObject* parent) : GraphicsLayer(parent) {
    setMarkerRotationMode(mode);
}

GraphicsLayer::GraphicsLayer(Graphics_layer_impl* impl, QObject* parent) : Layer(impl, parent) {
    // Qt has to know the type by name to carry the ids through a queued connection.
    qRegisterMetaType<QList<qint64>>("QList<qint64>");
    connect(impl, &Graphics_layer_impl::graphic_ids_complete, this,
            &GraphicsLayer::graphicIdsComplete);
}

Graphics_layer_impl* GraphicsLayer::graphicsImpl() const {
    // The cast holds because each constructor here ends in the one that takes a
    // Graphics_layer_impl.
    return static_cast<Graphics_layer_impl*>(getImpl());
}

void GraphicsLayer::init(const bool& visible, const QList<int>& layerIds, const QString& name,
                         const float& opacity) {
    getImpl()->init(visible, layerIds, name, opacity);
}

void GraphicsLayer::initializeNativeLayer() {
    getImpl()->initialize_native_layer();
}

void GraphicsLayer::initLayer() {
    graphicsImpl()->init_layer();
}

RenderingMode GraphicsLayer::renderingMode() const {
    return graphicsImpl()->rendering_mode();
}

MarkerRotationMode GraphicsLayer::markerRotationMode() const {
    // Null if the core layer is of another kind, in which case the centre is reported. The values
    // are cast from one enumeration to the other, so the two must keep the same numbers.
    const auto core = getImpl()->core_layer_as<Core_map::Graphics_layer>();
    return core ? MarkerRotationMode(core->marker_anchor_mode())
                : MarkerRotationMode::AroundMarkerCenter;
}

void GraphicsLayer::setMarkerRotationMode(MarkerRotationMode mode) {
    const auto core = getImpl()->core_layer_as<Core_map::Graphics_layer>();
    // Without a fitting core layer the call does nothing. The comparison also drops a number that
    // was cast to the enumeration but names neither mode.
    if (core && (mode == MarkerRotationMode::AroundMarkerOrigin ||
                 mode == MarkerRotationMode::AroundMarkerCenter))
        core->set_marker_anchor_mode(Core_map::Graphics_layer::Marker_transformation_anchor(mode));
}

qint64 GraphicsLayer::addGraphic(Graphic* graphic) {
    // A null graphic gives an empty list, from which `value` takes the default of -1.
    return addGraphics({graphic}).value(0, -1);
}

QList<qint64> GraphicsLayer::addGraphics(const QList<Graphic*>& graphics) {
    return graphicsImpl()->add_graphics(graphics);
}

void GraphicsLayer::removeGraphics(const QList<qint64>& ids) {
    // The flag is false only in `takeGraphicsOf`, which goes on using the removed graphics.
    graphicsImpl()->remove_graphics(ids, true);
}

void GraphicsLayer::removeAll() {
    graphicsImpl()->remove_all();
}

Graphic* GraphicsLayer::graphic(const qint64& id) {
    return graphicsImpl()->graphic(id);
}

QList<qint64> GraphicsLayer::graphicIds() const {
    return graphicsImpl()->graphic_ids();
}

int GraphicsLayer::numberOfGraphics() const {
    return int(graphicsImpl()->container().graphics_count());
}

bool GraphicsLayer::updateGraphic(const qint64& id, Graphic* graphic) {
    return graphicsImpl()->replace_graphic(id, graphic);
}

bool GraphicsLayer::updateGraphic(const qint64& id, const Geometry& geometry) {
    return change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        core.set_geometry(core_id, geometry.getImpl()->core());
        // The reference is kept in the Graphic, apart from the core geometry. `moveGraphic` reads
        // it there, so with a stale one it would project its point into the wrong system.
        graphic(id)->setSpatialReference(geometry.spatialReference());
    });
}

bool GraphicsLayer::updateGraphic(const qint64& id, const Symbol& symbol) {
    return change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        core.set_symbol(core_id, symbol.core());
    });
}

bool GraphicsLayer::updateGraphic(const qint64& id, const QVariantMap& attributes) {
    return change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        core.set_attributes(core_id, to_runtime_attributes(attributes), {}, true);
    });
}

bool GraphicsLayer::updateGraphic(const qint64& id, int drawOrder) {
    return change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        // The order is changed inside the callback, so that the implementation can act around it
        // for the ids it is given.
        graphicsImpl()->change_display({core_id},
                                       [&] { core.set_graphic_draw_index(core_id, drawOrder); });
    });
}

bool GraphicsLayer::updateGraphic(const QList<qint64>& ids, int drawOrder) {
    return updateGraphic(ids, QVector<int>(ids.size(), drawOrder).toList());
}

bool GraphicsLayer::updateGraphic(const QList<qint64>& ids, const QList<int>& drawOrders) {
    // Surplus orders are ignored; too few stop the call before anything is changed.
    if (drawOrders.size() < ids.size())
        return false;
    bool areAllSet = true;
    for (int i = 0; i < ids.size(); ++i)
        areAllSet &= updateGraphic(ids[i], drawOrders[i]);
    return areAllSet;
}

int GraphicsLayer::drawOrder(const qint64& id) const {
    // An order of INT_MAX can also be set on a graphic, so this value alone does not prove that
    // the id is unknown.
    return read_graphic(*this, id, INT_MAX, &Core_graphics::graphic_draw_index);
}

int GraphicsLayer::minDrawOrder() const {
    return graphicsImpl()->container().lowest_draw_index_in_use().value_or(0);
}

int GraphicsLayer::maxDrawOrder() const {
    return graphicsImpl()->container().highest_draw_index_in_use().value_or(0);
}

void GraphicsLayer::bringToFront(const qint64& id) {
    // With a highest order of 7 the graphic gets 8, even if it was the one with 7. The bound keeps
    // the sum from overflowing: at INT_MAX the graphic gets INT_MAX and shares the top order.
    updateGraphic(id, std::min(maxDrawOrder(), INT_MAX - 1) + 1);
}

void GraphicsLayer::sendToBack(const qint64& id) {
    // The mirror of `bringToFront`: with a lowest order of 0 the graphic gets -1, and at INT_MIN
    // it stays at INT_MIN.
    updateGraphic(id, std::max(minDrawOrder(), INT_MIN + 1) - 1);
}

bool GraphicsLayer::isGraphicVisible(const qint64& id) const {
    return read_graphic(*this, id, false, &Core_graphics::is_graphic_visible);
}

void GraphicsLayer::setGraphicVisible(const qint64& id, bool visible) {
    change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        graphicsImpl()->change_display({core_id},
                                       [&] { core.set_graphic_visibility(core_id, visible); });
    });
}

void GraphicsLayer::moveGraphic(const qint64& id, const Point& point) {
    if (point.isEmpty())
        return;
    change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        SpatialReference own = graphic(id)->spatialReference();
        // A graphic without a reference is taken to be in that of the map. On no map, `own` stays
        // empty.
        if (own.isEmpty() && map())
            own = map()->spatialReference();
        // Projecting needs both references. If one is missing, the coordinates of the point are
        // used as they are.
        const bool isElsewhere = !own.isEmpty() && !point.spatialReference().isEmpty() &&
                                 !GeometryEngine::isSameSystem(own, point.spatialReference());
        const Point target = isElsewhere ? Point(GeometryEngine::project(point, own)) : point;
        // A failed projection shows as an empty point. This comes before the first change to the
        // core, so the graphic is as it was when the exception leaves.
        if (target.isEmpty())
            throw Exception("The point does not exist in the graphic's spatial reference.");
        const Geometry shape = Geometry_impl::create(core.get_geometry(core_id), own);
        const Geometry whole = Wrap_around_util::gathered(shape);
        // Stored only if gathering gave another geometry, and before the move, since
        // `move_graphic` works on the shape that the core holds.
        if (whole.getImpl()->core() != shape.getImpl()->core())
            core.set_geometry(core_id, whole.getImpl()->core());
        core.move_graphic(core_id, target.x(), target.y());
    });
}

QVariantMap GraphicsLayer::attributes(const qint64& id) const {
    return from_runtime_attributes(read_graphic(
        *this, id, Vorl_runtimecore::Values::Attribute_map(), &Core_graphics::get_attributes));
}

bool GraphicsLayer::hasAttribute(const qint64& id, const QString& name) const {
    return read_graphic(*this, id, false, [&](Core_graphics& core, int core_id) {
        return core.has_attribute(core_id, to_core_text(name));
    });
}

void GraphicsLayer::removeAttributes(const qint64& id, const QStringList& names) {
    // Built before the lookup; a name that is given twice is removed once.
    std::set<std::string> coreNames;
    for (const QString& name : names)
        coreNames.insert(to_core_text(name));
    change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        core.remove_attributes(core_id, coreNames);
    });
}

Symbol GraphicsLayer::symbol(const qint64& id) const {
    return Symbol::create(read_graphic(*this, id, Symbol::Core(), &Core_graphics::query_symbol));
}

SymbolType GraphicsLayer::symbolType(const qint64& id) const {
    return Symbol::rtc_type_to_symbol_type(
        read_graphic(*this, id, Core_map::Symbol_type::none, &Core_graphics::symbol_type));
}

Geometry GraphicsLayer::geometry(const qint64& id) const {
    // The geometry gets the reference of the layer, whereas `moveGraphic` goes by that of the
    // graphic. An unknown id leads to a null pointer and so to an empty geometry.
    return Geometry_impl::create(
        read_graphic(*this, id, Core_graphics::Geometry_ptr(), &Core_graphics::get_geometry),
        spatialReference());
}

GeometryType GraphicsLayer::geometryType(const qint64& id) const {
    return Geometry_impl::convert_from_core_geometry_type(
        read_graphic(*this, id, 0, [](Core_graphics& core, int core_id) {
            // The fallback 0 makes the result an int, so the core's enumeration is converted to a
            // number here.
            return std::int32_t(core.geometry_type(core_id));
        }));
}

Renderer* GraphicsLayer::renderer() {
    return graphicsImpl()->renderer();
}

void GraphicsLayer::setRenderer(Renderer* renderer) {
    // A renderer without a core is ignored just like null, and the former one stays.
    if (renderer && renderer->core())
        graphicsImpl()->set_renderer(renderer);
}

void GraphicsLayer::clearRenderer() {
    // Does not go through `setRenderer`, which would ignore a null renderer and leave the former
    // one in place.
    graphicsImpl()->set_renderer(graphicsImpl()->described_renderer());
}

bool GraphicsLayer::hasRenderer() const {
    return graphicsImpl()->container().has_renderer();
}

void GraphicsLayer::setSelectionIds(const QList<qint64>& ids, bool append) {
    Core_graphics& core = graphicsImpl()->container();
    // A layer that is not selectable keeps its selection state, and no change is announced.
    if (!core.selectable())
        return;
    const Core_graphics::Ids selected = graphicsImpl()->known_ids(ids);
    Core_graphics::Ids changing = selected;
    // Without `append` the former selection is lost, so its graphics change as well. With 1 and 2
    // selected, a call for 2 and 3 lists 2, 3, 1 and 2; an id may occur twice. With `append` the
    // list is 2 and 3.
    if (!append) {
        const Core_graphics::Ids former = core.get_selected_graphic_ids();
        changing.insert(changing.end(), former.begin(), former.end());
    }
    graphicsImpl()->change_display(changing, [&] { core.select_graphics(selected, append); });
}

void GraphicsLayer::unselect(const qint64& id) {
    change_graphic(*this, id, [&](Core_graphics& core, int core_id) {
        // A graphic that is not selected is passed over, so no display change is started for
        // nothing.
        if (core.is_graphic_selected(core_id))
            graphicsImpl()->change_display({core_id}, [&] { core.select_graphic(core_id, false); });
    });
}

void GraphicsLayer::clearSelection() {
    Core_graphics& core = graphicsImpl()->container();
    // The ids are read before the callback runs; afterwards the selection would be empty.
    graphicsImpl()->change_display(core.get_selected_graphic_ids(),
                                   [&] { core.un_select_all_graphics(); });
}

bool GraphicsLayer::isGraphicSelected(const qint64& id) const {
    return read_graphic(*this, id, false, &Core_graphics::is_graphic_selected);
}

QList<qint64> GraphicsLayer::selectionIds() const {
    const Core_graphics::Ids ids = graphicsImpl()->container().get_selected_graphic_ids();
    return {ids.begin(), ids.end()};
}

Symbol GraphicsLayer::selectionSymbol() const {
    return Symbol::create(graphicsImpl()->container().selection_symbol());
}

void GraphicsLayer::setSelectionSymbol(const Symbol& symbol) {
    if (!symbol.isNull())
        graphicsImpl()->container().set_selection_symbol(symbol.core());
}

void GraphicsLayer::clearSelectionSymbol() {
    // Goes to the container directly, as the setter ignores a null symbol.
    graphicsImpl()->container().set_selection_symbol(nullptr);
}

void GraphicsLayer::takeSettingsOf(const GraphicsLayer& other) {
    setMarkerRotationMode(other.markerRotationMode());
    // If the other layer has no selection symbol, the setter ignores the null one and this layer
    // keeps its own.
    setSelectionSymbol(other.selectionSymbol());
    setSelectionColor(other.selectionColor());
}

void GraphicsLayer::takeGraphicsOf(GraphicsLayer& other) {
    // `graphicIds` gives the drawing order, so the ids are sorted before the graphics are added
    // here.
    QList<qint64> ids = other.graphicIds();
    std::sort(ids.begin(), ids.end()); // in which order they were added
    QList<Graphic*> graphics;
    for (const qint64 id : ids)
        graphics.append(other.graphic(id));
    // The pointers are collected first, because the ids lead nowhere after the removal. The
    // removal has to come before the adding, as this layer would take only clones of graphics that
    // are still in another.
    other.graphicsImpl()->remove_graphics(ids, false);
    addGraphics(graphics);
}

QColor GraphicsLayer::selectionColor() const {
    return to_QColor(getImpl()->core_layer()->selection_color());
}

void GraphicsLayer::setSelectionColor(QColor color) {
    getImpl()->core_layer()->set_selection_color(to_core_color(color));
}

void GraphicsLayer::graphicIds(const float& x, const float& y, const int& tolerance,
                               const int& maximumCount) {
    // Returns nothing itself: the ids come with the implementation's signal, which the constructor
    // has connected to `graphicIdsComplete`.
    graphicsImpl()->graphic_ids(x, y, tolerance, maximumCount);
}

} // namespace VorlRuntimeQt
