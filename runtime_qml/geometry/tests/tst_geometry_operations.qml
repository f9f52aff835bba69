import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    name: "GeometryOperations"

    SpatialReference { id: wgs84; wkid: 4326 }
    SpatialReference { id: mercator; wkid: 3857 }
    LinearUnit { id: kilometre; wkid: Enums.LinearUnitCodeKilometer }

    function make(type, properties) { return KartixRuntime.createObject(type, properties) }
    function at(x, y, spatialReference) { return make("Point", {x, y, spatialReference}) }
    function box(x, y, size, spatialReference) {
        return make("Envelope", {spatialReference}).setCoords(x, y, x + size, y + size)
    }
    function square(x, y, size, spatialReference) { return box(x, y, size, spatialReference).toPolygon() }
    function path(points, wkid) { return make("Polyline", {json: {paths: [points], spatialReference: {wkid}}}) }

    function test_json_goes_there_and_back_data() {
        return [{tag: "Point", json: {x: 0.1, y: 1 / 3, z: 3}},
                {tag: "Envelope", json: {xmin: 1, ymin: 2, xmax: 3, ymax: 4}},
                {tag: "MultiPoint", json: {points: [[1, 2], [3, 4]]}},
                {tag: "Polyline", json: {paths: [[[1, 2], [3, 4]]]}},
                {tag: "Polygon", json: {rings: [[[0, 0], [0, 1], [1, 1], [0, 0]]]}}]
    }

    function test_json_goes_there_and_back(row) {
        row.json.spatialReference = {wkid: 4326}
        const copy = make(row.tag, {json: make(row.tag, {json: row.json}).json}).clone()
        compare([copy.objectType, copy.valid, copy.spatialReference.wkid], [row.tag, true, 4326])
        for (const key of Object.keys(row.json).filter(key => key !== "spatialReference"))
            compare(JSON.stringify(copy.json[key]), JSON.stringify(row.json[key]))
    }

    Point { id: watchedPoint; property var seen: [x, y, valid, spatialReference.wkid] }
    Envelope { id: watchedBox; property var seen: [xMin, yMax, width] }

    function test_bindings_follow_json() {
        watchedPoint.json = {x: 1, y: 2, spatialReference: {wkid: 4326}}
        compare(watchedPoint.seen, [1, 2, true, 4326])
        watchedPoint.json = square(0, 0, 1).json
        watchedPoint.json = {nonsense: 1}
        compare(watchedPoint.toText(), "Point(1, 2) WKID:4326")

        watchedBox.json = {xmin: 1, ymin: 2, xmax: 3, ymax: 4}
        compare(watchedBox.seen, [1, 4, 2])
        watchedBox.xMin = 0
        compare(watchedBox.seen, [0, 4, 3])
        compare(path([[1, 2], [3, 4]], 4326).toText(), "Geometry=vorlGeometryPolyline Envelope(1, 2, 3, 4) WKID:4326")
    }

    function test_projection() {
        const quarter = Math.PI / 2 * 6378137
        fuzzyCompare(at(90, 0, wgs84).project(mercator).x, quarter, 1e-6)
        fuzzyCompare(KartixRuntime.geometryEngine.project(90, 0, mercator).x, quarter, 1e-6)
        compare(KartixRuntime.geometryEngine.project(90, 0, null), null)
        const projected = path([[0, 0], [90, 0]], 4326).project(mercator)
        compare([projected.objectType, projected.spatialReference.wkid], ["Polyline", 3857])
        fuzzyCompare(projected.calculateLength2D(), quarter, 1e-6)
        fuzzyCompare(at(190, 0, wgs84).normalizeCentralMeridianOfGeometry().x, -170, 1e-9)
    }

    function test_engine_lists_units() {
        const engine = KartixRuntime.geometryEngine
        compare([engine.linearUnits.length, engine.angularUnits.length, engine.areaUnits.length], [57, 10, 61])
        const yard = engine.linearUnits[39]
        gc()
        verify(yard === engine.linearUnits[39])
        compare(yard.wkid, 109002)
        compare([engine.stringToVorlUnit("vorlMeters"), engine.vorlUnitToString(12), engine.vorlUnitToString(13)], [9, "vorlDecimeters", ""])
        compare([engine.mgrsConversionModeToInt(2), engine.intToMgrsConversionMode(512)], [512, 2])
    }

    function test_spatial_references_are_checked_data() {
        const lacking = ":Spatial reference cannot be empty"
        const differing = ":Input contains a different spatial reference."
        const bare = square(0, 0, 1)
        const own = square(0, 0, 1, mercator)
        const foreign = square(0, 0, 1, wgs84)
        const rows = [[bare, "buffer", [1], null, lacking], [bare, "simplify", [], null, lacking],
                      [bare, "nearestVertex", [at(0, 0, wgs84)], null, lacking],
                      [own, "contains", [bare], false, lacking], [own, "disjoint", [foreign], true, differing],
                      [own, "intersect", [foreign], null, differing], [own, "distance", [foreign], -1, differing],
                      [own, "nearestVertices", [at(0, 0, wgs84), 1, 1], [], differing]]
            .map(([subject, tag, given, result, text]) => ({tag, subject, given, result, text: "vorlGeometryPolygon:" + tag + text}))
        return rows.concat(
            {tag: "project", subject: bare, given: [wgs84], result: null, text: "Spatial Reference cannot be empty."},
            {tag: "project point", subject: at(0, 0), given: [wgs84], result: null, text: "Spatial reference cannot be empty"})
    }

    function test_spatial_references_are_checked(row) {
        const errors = []
        row.subject.error.connect(error => errors.push(error.description))
        compare(row.subject[row.tag.split(" ")[0]](...row.given), row.result)
        compare(errors, [row.text])
    }

    function test_heights_do_not_keep_shapes_apart() {
        const vertical = 'VERTCS["EGM96_Geoid",VDATUM["EGM96_Geoid"],PARAMETER["Vertical_Shift",0.0],' +
                         'PARAMETER["Direction",1.0],UNIT["Meter",1.0]]'
        const surveyed = make("SpatialReference", {wkt: `${wgs84.wkt},${vertical}`})
        verify(surveyed.wkt.includes("EGM96"))
        verify(at(1, 1, surveyed).within(square(0, 0, 2, wgs84)))
        verify(square(0, 0, 2, surveyed).intersect(square(1, 1, 2, wgs84)).spatialReference.wkt.includes("EGM96"))
    }

    function test_parts_must_have_the_same_reference() {
        const text = ":Input contains a different spatial reference."
        const foreign = at(7, 8, wgs84), bare = at(1, 2)
        const points = make("MultiPoint", {json: {points: [[0, 0], [1, 1]], spatialReference: {wkid: 3857}}})
        const way = path([[0, 0], [1, 1]], 3857), other = path([[5, 5], [6, 6]], 4326)
        const box = square(0, 0, 2, mercator).queryEnvelope(), foreignBox = other.queryEnvelope()
        for (const [subject, name, good, bad] of [
                 [way, "lineTo", [bare], [foreign]], [way, "startPath", [bare], [foreign]],
                 [way, "setPoint", [0, bare], [0, foreign]], [way, "setXYZ", [0, bare], [0, foreign]],
                 [way, "insertPoint", [0, 0, bare], [0, 0, foreign]], [way, "add", [way.clone(), false], [other, false]],
                 [way, "addPath", [way.clone(), 0, true], [other, 0, true]], [way, "addEnvelope", [box, false], [foreignBox, false]],
                 [way, "insertPath", [0, way.clone(), 0, true], [0, other, 0, true]],
                 [way, "insertPoints", [0, 0, way.clone(), 0, 0, 1, true], [0, 0, other, 0, 0, 1, true]],
                 [points, "add", [bare], [foreign]], [points, "setPoint", [0, bare], [0, foreign]],
                 [points, "insertPoint", [0, bare], [0, foreign]],
                 [box, "mergePoint", [at(9, 9)], [foreign]], [box, "mergeEnvelope", [box.clone()], [foreignBox]],
                 [box, "centerAt", [bare], [foreign]], [box, "isIntersecting", [box.clone()], [foreignBox]],
                 [box, "intersect", [box.clone()], [foreignBox]]]) {
            const errors = []
            const hear = error => errors.push(error.description)
            subject.error.connect(hear)
            subject[name](...good)
            compare(errors, [], name)
            const before = JSON.stringify(subject.json)
            subject[name](...bad)
            compare(errors, [subject.geometryTypeString + ":" + name + text])
            compare(JSON.stringify(subject.json), before, name)
            subject.error.disconnect(hear)
        }
    }

    // EPSG:6360 counts heights in US survey feet.
    function test_json_names_the_vertical_system() {
        const feet = make("SpatialReference", {json: {wkid: 2913, vcsWkid: 6360}})
        const here = make("Point", {x: -122.6765, y: 45.5231, z: 18, spatialReference: wgs84})
        for (const reference of [feet, make("SpatialReference", {json: feet.json})])
            fuzzyCompare(here.project(reference).z, 59.055, 1e-6)
        const stored = make("Point", {json: here.project(feet).json})
        fuzzyCompare(stored.project(wgs84).z, 18, 1e-9)
    }

    function test_null_arguments() {
        const shape = square(0, 0, 2, mercator)
        for (const name of ["clip", "join", "difference"])
            verify(shape[name](null) !== shape && shape[name](null).equals(shape), name)
        compare(["intersect", "disjoint", "contains", "distance"].map(name => shape[name](null)), [null, true, false, -1])
        compare(shape.nearestVertices(null, 1, 1), [])
    }

    function test_planar_operations() {
        const big = square(0, 0, 10, mercator)
        const other = square(5, 5, 10, mercator)
        compare(["intersect", "join", "difference"].map(name => big[name](other).calculateArea2D()), [25, 175, 75])
        compare(big.clip(box(0, 0, 2, mercator)).calculateArea2D(), 4)
        compare(big.densify(5).pointCount, 8)

        const relations = shape => ["contains", "within", "touches", "crosses", "disjoint", "equals"].filter(name => big[name](shape))
        compare(relations(at(1, 1, mercator)), ["contains"])
        compare(relations(square(10, 0, 1, mercator)), ["touches"])
        compare(relations(at(13, 14, mercator)), ["disjoint"])
        compare(big.distance(at(13, 14, mercator)), 5)
        verify(square(0, 0, 10).contains(at(1, 1, mercator))) // only the argument needs a reference

        const outside = at(-3, 4, mercator)
        compare(big.nearestCoordinate(outside, false).coordinate.point, Qt.point(0, 4))
        compare(big.nearestVertex(outside).distance, 5)
        compare(big.nearestVertices(outside, 7, 5).map(found => found.coordinate.y), [0, 10])
    }

    function test_envelope_has_its_own_forms_beside_the_inherited() {
        const edited = box(0, 0, 10, mercator)
        compare(edited.intersect(square(5, 5, 10, mercator)).calculateArea2D(), 25)
        compare(edited.toText(), "Envelope(0, 0, 10, 10) WKID:3857")

        verify(edited.offset(1, 2) === edited)
        compare([edited.intersect(box(5, 5, 10)), edited.intersect(null)], [true, false])
        compare(edited.toText(), "Envelope(5, 5, 11, 12) WKID:3857")
    }

    function test_buffer_and_offset() {
        fuzzyCompare(at(0, 0, mercator).buffer(1, kilometre).queryEnvelope().width, 2000, 1)
        fuzzyCompare(at(0, 0, mercator).buffer(1).queryEnvelope().width, 2, 0.01)
        const edited = box(0, 0, 10, mercator)
        const growth = shape => Math.abs(shape.queryEnvelope().width - 10)
        compare([edited.offset(1), edited.offset(0.002, kilometre), edited.offset(1, null)].map(growth), [2, 4, 2])
        compare(edited.toText(), "Envelope(0, 0, 10, 10) WKID:3857")
    }

    // On the equator of WGS 84 a degree is its radius times pi / 180.
    function test_on_the_ellipsoid() {
        const degree = 6378.137 * Math.PI / 180
        const line = path([[0, 0], [1, 0]], 4326)
        fuzzyCompare(line.geodesicLength(), degree * 1000, 1e-3)
        fuzzyCompare(line.geodesicLength(kilometre), degree, 1e-6)
        verify(line.geodesicDensify(10, kilometre).pointCount > 11)
        compare(make("Polyline").geodesicLength(), -1)

        const way = at(0, 0, wgs84).geodesicDistance(at(1, 0, wgs84), kilometre)
        fuzzyCompare(way.distance, degree, 1e-6)
        fuzzyCompare(way.azimuthFrom1To2, 90, 1e-9)
        compare(way.unit.wkid, 9036)
        fuzzyCompare(at(0, 0, wgs84).geodesicDistance(at(1, 0, wgs84)).distance, 111319.49, 0.01)
        compare(at(0, 0, wgs84).geodesicDistance(at(1, 0, mercator)), null)
        fuzzyCompare(at(0, 0, wgs84).geodesicMove(degree, 90, kilometre).x, 1, 1e-9)
        fuzzyCompare(at(0, 0, wgs84).geodesicMove(degree * 1000, 90).x, 1, 1e-9)

        // Without a unit they count in the grid's own, even in one that has no name here.
        const inPaces = make("SpatialReference", {wkt: make("SpatialReference", {wkid: 32633}).wkt.replace(
                                                       /UNIT\["Meter",1.0\]/, 'UNIT["Pace",0.75]')})
        compare([inPaces.unit.wkid, inPaces.unit.name], [0, "Pace"])
        const start = at(500000, 0, inPaces), end = start.geodesicMove(100, 90)
        fuzzyCompare(end.x - start.x, 100 * 0.9996, 1e-3)
        fuzzyCompare(start.geodesicDistance(end).distance, 100, 1e-3)
        fuzzyCompare(start.geodesicDistance(end, kilometre).distance, 0.075, 1e-6)
    }

    function test_ellipse_and_sector() {
        const engine = KartixRuntime.geometryEngine
        const squareKilometre = make("AreaUnit", {wkid: Enums.AreaUnitCodeSquareKilometer})
        const outline = {center: at(10, 50, wgs84), semiAxis1Length: 2, semiAxis2Length: 1, axisDirection: 0,
                         maxSegmentLength: 0.05, unit: kilometre}
        const ellipse = engine.createGeodesicEllipse(make("GeodesicEllipseParameters", outline))
        fuzzyCompare(ellipse.geodesicArea(squareKilometre), 2 * Math.PI, 0.02)
        Object.assign(outline, {startDirection: 0, sectorAngle: 90})
        const sector = engine.createGeodesicSector(make("GeodesicSectorParameters", outline))
        fuzzyCompare(sector.geodesicArea(squareKilometre), Math.PI / 2, 0.02)

        compare(engine.createGeodesicSector(null), null)
        engine.createGeodesicEllipse(make("GeodesicEllipseParameters"))
        verify(engine.error !== "")
        engine.clearError()
        compare(engine.error, "")
    }
}
