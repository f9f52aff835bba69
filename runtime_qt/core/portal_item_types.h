#pragma once

// The kinds of item that a portal holds, as X(name, literal): the end of an enumerator's name, and
// the text of an item's "type". A kind's number is its place here, so new ones go to the end.
#define KARTIX_PORTAL_ITEM_TYPES(X)                                                                \
    X(TilePackage, "Tile Package")                                                                 \
    X(WebMap, "Web Map")                                                                           \
    X(FeatureService, "Feature Service")                                                           \
    X(FeatureCollection, "Feature Collection")                                                     \
    X(MapService, "Map Service")                                                                   \
    X(ImageService, "Image Service")                                                               \
    X(ServiceDefinition, "Service Definition")                                                     \
    X(Shapefile, "Shapefile")                                                                      \
    X(CSV, "CSV")                                                                                  \
    X(WMS, "WMS")                                                                                  \
    X(KML, "KML")                                                                                  \
    X(GeoJSON, "GeoJSON")                                                                          \
    X(GeoPackage, "GeoPackage")                                                                    \
    X(GeocodingService, "Geocoding Service")                                                       \
    X(GeometryService, "Geometry Service")                                                         \
    X(GeoprocessingService, "Geoprocessing Service")                                               \
    X(NetworkAnalysisService, "Network Analysis Service")                                          \
    X(WFS, "WFS")                                                                                  \
    X(WMTS, "WMTS")                                                                                \
    X(GPX, "GPX")                                                                                  \
    X(GML, "GML")                                                                                  \
    X(Application, "Application")                                                                  \
    X(DesktopApplication, "Desktop Application")                                                   \
    X(MobileApplication, "Mobile Application")                                                     \
    X(WebApplication, "Web Application")                                                           \
    X(ApplicationTemplate, "Application Template")                                                 \
    X(Code, "Code")                                                                                \
    X(Map, "Map")                                                                                  \
    X(MapPackage, "Map Package")                                                                   \
    X(MapTemplate, "Map Template")                                                                 \
    X(Layer, "Layer")                                                                              \
    X(LayerPackage, "Layer Package")                                                               \
    X(LocatorPackage, "Locator Package")                                                           \
    X(NetworkDataset, "Network Dataset")                                                           \
    X(Geodatabase, "Geodatabase")                                                                  \
    X(Database, "Database")                                                                        \
    X(Table, "Table")                                                                              \
    X(Raster, "Raster")                                                                            \
    X(ElevationModel, "Elevation Model")                                                           \
    X(PointCloud, "Point Cloud")                                                                   \
    X(Drawing, "Drawing")                                                                          \
    X(SymbolSet, "Symbol Set")                                                                     \
    X(ColorSet, "Color Set")                                                                       \
    X(Style, "Style")                                                                              \
    X(Font, "Font")                                                                                \
    X(Layout, "Layout")                                                                            \
    X(Form, "Form")                                                                                \
    X(Report, "Report")                                                                            \
    X(Document, "Document")                                                                        \
    X(Spreadsheet, "Spreadsheet")                                                                  \
    X(Presentation, "Presentation")                                                                \
    X(PDF, "PDF")                                                                                  \
    X(Text, "Text")                                                                                \
    X(JSON, "JSON")                                                                                \
    X(XML, "XML")                                                                                  \
    X(Image, "Image")                                                                              \
    X(Audio, "Audio")                                                                              \
    X(Video, "Video")                                                                              \
    X(Archive, "Archive")                                                                          \
    X(Link, "Link")
