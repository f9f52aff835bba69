/*
 * QML can create only the map and the resolution list itself; the events and the grid are
 * registered as uncreatable, so scripts can name their types but get the objects from a map.
 */
#include "runtime_qml/map/map_types.h"

#include "runtime_qml/map/qml_map.h"
#include "utility_qt/plugin_utility.h"

void registerMapTypes(const char* uri) {
    using namespace PluginUtility;
    qmlRegisterRevision<QQuickItem, 15>(uri, 1, 0); // else Map lacks what came after the first
    registerType<QmlMap>(uri, "Map");
    registerUncreatableType<QmlInputEvent>(uri, "InputEvent");
    registerUncreatableType<QmlMouseEvent>(uri, "MouseEvent");
    registerUncreatableType<QmlWheelEvent>(uri, "WheelEvent");
    registerUncreatableType<QmlKeyEvent>(uri, "KeyEvent");
    registerUncreatableType<QmlGrid>(uri, "MapGrid");
    registerType<QmlResolutionList>(uri, "ResolutionList");
}
