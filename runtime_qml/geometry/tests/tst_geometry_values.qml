import QtQuick 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0

TestCase {
    name: "GeometryValues"

    SpatialReference { id: wgs84; wkid: 4326 }

    function make(type, properties) { return KartixRuntime.createObject(type, properties) }
    function at(x, y) { return make("Point", {x, y}) }
    function bounds(box) { return [box.xMin, box.yMin, box.xMax, box.yMax] }

    // The names of those of the properties whose change `action` signals, in order.
    function signalled(object, names, action) {
        const log = []
        for (const name of names)
            object[name + "Changed"].connect(() => log.push(name))
        action()
        return log.join(" ")
    }

    // QML hands an inner object over before it has evaluated that object's bindings.
    readonly property int mercator: 3857
    readonly property int mile: 9093
    readonly property real east: 7
    Point { id: bound; x: 1; y: 2; spatialReference: SpatialReference { wkid: mercator } }
    Line { id: boundLine; startXY: Point { x: east; y: 1 } endXY: Point { x: 2; y: east } }
    SpatialReference { id: local; unit: LinearUnit { wkid: mile } }
    GeodesicEllipseParameters { id: ellipse; center: Point { x: east; y: 1 } unit: LinearUnit { wkid: mile } }

    function test_declared_values_have_their_bindings() {
        compare(bound.spatialReference.wkid, mercator)
        compare([boundLine.startX, boundLine.endY, ellipse.center.x], [east, east, east])
        compare([local.unit.wkid, ellipse.unit.wkid], [mile, mile])
        compare(make("SpatialReference", {json: local.json}).unit.wkid, mile)
        const json = {x: 1, y: 2, spatialReference: {wkid: mercator}}
        compare(make("Point", {spatialReference: wgs84, json}).spatialReference.wkid, mercator)
    }

    function test_what_the_core_refuses_does_not_end_the_process() {
        const reference = make("SpatialReference", {wkid: 4326})
        let errors = 0
        reference.error.connect(() => ++errors)
        compare([reference.extendedWkt(2), errors], ["", 1])
        reference.wkid = 7844
        compare([reference.wkid, errors], [7844, 1])
        reference.wkid = 9999
        compare([reference.wkid, errors], [-1, 2])
        const line = make("Line")
        line.startXY = null
        compare(line.json.paths, [])
    }

    function test_point_signals_data() {
        return [{tag: "same x", action: p => p.x = 1, expected: ""},
                {tag: "x", action: p => p.x = 5, expected: "x geometry object"},
                {tag: "z", action: p => p.z = 5, expected: "z hasZ geometry object"},
                {tag: "same xy", action: p => p.setXY(1, 2), expected: "x y geometry object"},
                {tag: "reference", action: p => p.spatialReference = wgs84, expected: "spatialReference geometry object valid"},
                {tag: "null reference", action: p => p.spatialReference = null, expected: ""}]
    }

    function test_point_signals(row) {
        const point = at(1, 2)
        const names = ["x", "y", "z", "hasZ", "geometry", "object", "spatialReference", "valid"]
        compare(signalled(point, names, () => row.action(point)).split(" ").sort(), row.expected.split(" ").sort())
    }

    function test_point_is_a_value() {
        const point = make("Point", {x: 1, y: 2, spatialReference: wgs84})
        const copy = point.clone()
        point.z = 3
        point.spatialReference.wkid = 3857
        compare(point.toText(), "PointZ(1, 2, 3) WKID:4326")
        copy.m = 4
        copy.spatialReference = make("SpatialReference", {wkid: 27700})
        compare(copy.toText(), "PointM(1, 2, 4) WKID:27700")
        copy.vector4D = Qt.vector4d(5, 6, 7, 8)
        compare(copy.toText(), "Point(5, 6, 7, 8) WKID:27700")
        compare(copy.geometryType, Enums.GeometryTypePoint)
    }

    Envelope { id: growing; property var seen: [xMin, yMin, xMax, yMax] }

    function test_envelope_takes_its_bounds_one_at_a_time() {
        compare(growing.objectType, "Envelope")
        growing.xMin = 0
        growing.yMin = 1
        growing.xMax = 10
        verify(isNaN(growing.width))
        growing.yMax = 5
        compare(growing.seen, [0, 1, 10, 5])
        growing.xMin = 20 // reversed for a moment
        growing.xMax = 30
        compare(growing.seen, [20, 1, 30, 5])
    }

    Envelope { id: sized; xMin: 1; yMin: 2; xMax: xMin + 10; yMax: yMin + 5 }
    Envelope { id: framed; rect.x: east; rect.y: 10; rect.width: east; rect.height: 3 }

    function test_envelope_bounds_may_depend_on_each_other() {
        sized.xMin = 3
        compare(sized.toText(), "Envelope(3, 2, 13, 7) WKID:-1")
        compare(bounds(framed), [7, 7, 14, 10])
    }

    function test_envelope_edits_data() {
        const other = make("Envelope").setCoords(5, 5, 20, 20)
        return [{tag: "scale", edit: e => e.scale(2), expected: [-5, -5, 15, 15]},
                {tag: "chain", edit: e => e.inflate(1, 2).offset(10, 20), expected: [9, 18, 21, 32]},
                {tag: "merge", edit: e => e.mergeEnvelope(other).mergePoint(at(-1, 3)), expected: [-1, 0, 20, 20]},
                {tag: "centre", edit: e => e.centerAt(at(0, 0)), expected: [-5, -5, 5, 5]},
                {tag: "centre, size", edit: e => e.centerAt(at(0, 0), 2, 4), expected: [-1, -2, 1, 2]},
                {tag: "rect", edit: e => e.rect = Qt.rect(1, 5, 10, 3), expected: [1, 2, 11, 5]},
                {tag: "null", edit: e => e.mergeEnvelope(null).mergePoint(null).centerAt(null), expected: [0, 0, 10, 10]}]
    }

    function test_envelope_edits(row) {
        const box = make("Envelope").setCoords(0, 0, 10, 10)
        row.edit(box)
        compare(bounds(box), row.expected)
        box.xMin = -99 // goes together with the edited bounds, not the earlier ones
        compare(bounds(box), [-99].concat(row.expected.slice(1)))
    }

    function test_envelopes_meet_across_the_date_line() {
        const box = (west, east) => make("Envelope", {spatialReference: wgs84}).setCoords(west, 0, east, 1)
        const ferry = make("Polyline", {json: {paths: [[[179, 0], [-179, 1]]], spatialReference: {wkid: 4326}}})
        compare(bounds(ferry.queryEnvelope()), [179, 0, 181, 1])
        compare(box(179, 181).isIntersecting(box(-179.75, -179.5)), true)
        compare(bounds(box(179, 180).mergeEnvelope(box(-180, -179))), [179, 0, 181, 1])
    }

    function test_envelope_to_polygon() {
        const box = make("Envelope", {spatialReference: wgs84}).setCoords(0, 0, 10, 5)
        compare(box.rect, Qt.rect(0, 5, 10, 5))
        compare(box.upperLeft.toText(), "Point(0, 5) WKID:4326")
        compare([box.toPolygon().calculateArea2D(), box.toPolygon(true).calculateArea2D()], [50, -50])
        compare(box.toPolygon().queryEnvelope().toText(), "Envelope(0, 0, 10, 5) WKID:4326")
    }

    function test_multipoint() {
        const points = make("MultiPoint")
        const log = signalled(points, ["geometry"], () => {
            points.add(1, 2)
            points.add(at(3, 4))
            points.add(null)
            points.add(5, 6, 7)
        })
        compare(log, "geometry geometry geometry")
        points.insertPoint(0, at(9, 9))
        points.removePoint(1)
        points.addMultipoint(points, 1, 2)
        compare([0, 1, 2, 3].map(i => points.point(i).x), [9, 3, 5, 3])
        verify(points.hasZ)
    }

    function test_paths() {
        const line = make("Polyline")
        line.startPath(0, 0)
        line.lineTo(10, 0)
        line.lineTo(at(10, 10))
        line.addSegment(make("Line", {startXY: at(1, 1), endXY: at(1, 5)}), true)
        compare([line.pointCount, line.pathCount, line.segmentCount, line.pathStart(1), line.pathSize(1)], [5, 2, 3, 3, 2])
        compare(line.calculateLength2D(), 24)

        const ring = make("Polygon")
        ring.addPath(line, 0, false)
        ring.insertPoints(0, 1, line, 1, 0, 1, true)
        compare(ring.qxy(1), Qt.point(1, 1))
        ring.removePoint(0, 1)
        verify(ring.isClosedPath(0))
        compare(Math.abs(ring.calculateRingArea2D(0)), 50)
    }

    Component {
        id: shownLines

        Graphic { property Polyline line: Polyline {} geometry: line }
    }

    function test_a_path_can_be_drawn_while_its_geometry_is_in_use() {
        const alone = make("Polyline")
        const shown = createTemporaryObject(shownLines, this)
        for (const line of [alone, shown.line]) {
            const copies = []
            for (const at of [1, 5]) {
                line.startPath(at, at)
                copies.push(line.clone())
                line.lineTo(at + 1, at + 1)
            }
            compare(line.json.paths, [[[1, 1], [2, 2]], [[5, 5], [6, 6]]])
            copies[1].lineTo(7, 7)
            compare(copies[1].json.paths, [[[1, 1], [2, 2]], [[5, 5], [7, 7]]])
        }
        compare(shown.geometry.json, alone.json)
    }

    function test_bad_index_raises_an_error_that_can_be_kept() {
        const line = make("Polyline")
        const errors = []
        line.error.connect(error => errors.push(error))
        compare(signalled(line, ["geometry"], () => line.removePath(3)), "")
        compare(line.pathStart(-2), -1)
        wait(1)
        gc()
        compare(errors.map(error => error.category), [Enums.CategoryParameter, Enums.CategoryParameter])
        verify(errors[0].description.length > 0)
    }

    function test_spatial_reference() {
        const reference = make("SpatialReference", {wkid: 3857})
        compare(signalled(reference, ["object"], () => { reference.wkid = 3857; reference.wkid = 102100 }), "object")
        compare([reference.latestWkid, reference.isAnyWebMercator, reference.gcs.isWgs84], [3857, true, true])
        compare(reference.coordinateSystemType, Enums.SpatialReferenceTypeProjected)
        fuzzyCompare(reference.pannableExtent.xMax, 20037508.34, 0.01)
        compare(make("SpatialReference", {json: reference.json}).wkid, 102100)
        compare(make("SpatialReference", {wkt: wgs84.wkt}).unit.unitType, Enums.UnitTypeAngular)

        const unit = reference.unit // outlives what it came from
        reference.unit = null
        compare(reference.wkid, -1)
        compare([unit.objectType, unit.wkid], ["LinearUnit", 9001])
        reference.unit = unit
        compare(reference.coordinateSystemType, Enums.SpatialReferenceTypeLocal)
    }

    function test_units() {
        const metre = make("LinearUnit")
        const foot = make("LinearUnit", {wkid: Enums.LinearUnitCodeFoot})
        compare([foot.convertToMeters(1), foot.conversionFactor(metre), metre.convertUnits(1, foot)], [0.3048, 0.3048, 0.3048])
        compare([foot.conversionFactor(make("AngularUnit")), foot.conversionFactor(null), foot.convertUnits(1, null)], [0, 0, 0])
        compare(make("AreaUnit", {wkid: Enums.AreaUnitCodeHectare}).convertFromSquareMeters(20000), 2)

        let category
        foot.error.connect(error => category = error.category)
        compare(signalled(foot, ["wkid"], () => foot.wkid = 12345), "")
        compare([foot.wkid, category], [9002, Enums.CategoryProperty])
    }

    function test_parameters_keep_a_unit_that_is_gone() {
        const sector = make("GeodesicSectorParameters")
        compare([sector.unit.wkid, sector.geometryType, isNaN(sector.sectorAngle)], [9001, Enums.GeometryTypePolygon, true])
        const unit = make("LinearUnit", {wkid: 9036})
        sector.unit = unit
        unit.destroy()
        wait(1)
        compare(sector.unit.wkid, 9036)
        sector.unit = null
        compare(sector.unit, null)
    }
}
