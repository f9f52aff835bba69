/*
 * Makes the symbols, features, graphics and renderers known to QML under the given `uri`. The base
 * types that others share are registered as uncreatable: scripts can use their names but get
 * objects of the concrete types. Last comes a factory by which renderers can also be made from a
 * type name and JSON.
 */
#include "runtime_qml/symbols/symbol_types.h"

#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/symbols/qml_class_breaks_renderer.h"
#include "runtime_qml/symbols/qml_fill_symbol.h"
#include "runtime_qml/symbols/qml_graphic.h"
#include "runtime_qml/symbols/qml_renderer_factory.h"
#include "runtime_qml/symbols/qml_symbol_image.h"
#include "runtime_qml/symbols/qml_text_symbol.h"
#include "runtime_qml/symbols/qml_unique_value_renderer.h"
#include "utility_qt/plugin_utility.h"

void registerSymbolTypes(const char* uri) {
    using namespace PluginUtility;
    registerUncreatableType<QmlSymbol>(uri, "Symbol");
    registerUncreatableType<QmlMarkerSymbol>(uri, "MarkerSymbol");
    // A type that is registered as creatable needs a constructor that works without arguments, as
    // QML passes none.
    registerType<QmlSimpleMarkerSymbol>(uri, "SimpleMarkerSymbol");
    registerType<QmlPictureMarkerSymbol>(uri, "PictureMarkerSymbol");
    registerType<QmlTextSymbol>(uri, "TextSymbol");
    registerUncreatableType<QmlLineSymbol>(uri, "LineSymbol");
    registerType<QmlSimpleLineSymbol>(uri, "SimpleLineSymbol");
    registerUncreatableType<QmlFillSymbol>(uri, "FillSymbol");
    registerType<QmlSimpleFillSymbol>(uri, "SimpleFillSymbol");
    // Its constructor needs a symbol and a geometry, so a script can't declare one and gets it
    // from a symbol's `symbolImage` instead.
    registerUncreatableType<QmlSymbolImage>(uri, "SymbolImage");

    registerType<QmlFeature>(uri, "Feature");
    registerType<QmlGraphic>(uri, "Graphic");

    registerUncreatableType<QmlRenderer>(uri, "Renderer");
    registerType<QmlSimpleRenderer>(uri, "SimpleRenderer");
    registerType<QmlUniqueValueRenderer>(uri, "UniqueValueRenderer");
    registerType<QmlUniqueValueInfo>(uri, "UniqueValueInfo");
    registerType<QmlClassBreaksRenderer>(uri, "ClassBreaksRenderer");
    registerType<QmlClassBreakInfo>(uri, "ClassBreakInfo");
    // The parent that is asked for is left unnamed and isn't passed on: the renderer is made from
    // the name and the JSON alone.
    QmlObjectFactory::addFactory(
        [](const QString& typeName, const QVariantMap& json, QObject*) -> QObject* {
            return QmlRendererFactory::create(typeName, json);
        });
}
