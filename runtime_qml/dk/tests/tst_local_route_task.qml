import QtQml 2.15
import QtTest 1.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TestCase {
    id: test
    name: "LocalRouteTask"

    // Places in the town, as longitude and latitude.
    readonly property var station: [13.2615, 53.5612]
    readonly property var east: [13.3050, 53.5560]
    readonly property var south: [13.2660, 53.5400]
    readonly property var west: [13.2400, 53.5580]
    readonly property var nowhere: [null, null]

    readonly property double eight: Date.UTC(2024, 4, 6, 8)
    readonly property int minute: 60000

    Component {
        id: tasks
        LocalRouteTask {
            property var outcomes: []
            database: TestFiles.townNetwork()
            network: "Roads"
            onSolveStatusChanged: if (solveStatus >= Enums.SolveStatusCompleted) outcomes.push(solveStatus)
        }
    }
    Component { id: parameterSets; LocalRouteTaskParameters {} }
    Component { id: layerFeatures; DKFeaturesAsLayer {} }
    Component { id: lists; DKFeaturesAsFeature {} }
    Component { id: values; AttributeParameterValue {} }
    Component { id: references; SpatialReference {} }
    Component { id: layers; GraphicsLayer {} }
    Component {
        id: stopGraphics
        StopGraphic {
            id: stop
            property var place
            name: "Depot"
            attributes: ({ Attr_Minutes: 2 })
            geometry: Point { x: stop.place[0]; y: stop.place[1]; spatialReference: SpatialReference { wkid: 4326 } }
        }
    }

    function newTask() { return createTemporaryObject(tasks, test) }

    function point(place, attributes) {
        return { geometry: { x: place[0], y: place[1], spatialReference: { wkid: 4326 } }, attributes: attributes || {} }
    }

    // Nothing but the parameters holds it.
    function list(features) {
        const made = lists.createObject(null)
        made.setFeatures(features.map(each => Array.isArray(each) ? point(each) : each))
        return made
    }

    function parameters(task, stops, settings) {
        const made = task.defaultParameters
        made.stops = list(stops)
        return Object.assign(made, settings)
    }

    function collect() {
        for (let i = 0; i < 3; ++i) {
            gc()
            wait(1)
        }
    }

    function finish(task, expected) {
        tryVerify(() => task.outcomes.length > 0, 60000)
        compare(task.outcomes.splice(0), [expected], task.solveError.message + " " + task.solveError.details)
    }

    function solve(task, given) {
        task.solve(given)
        compare(task.solveStatus, Enums.SolveStatusInProgress)
        finish(task, Enums.SolveStatusCompleted)
        return task.solveResult.routes[0]
    }

    function each(objects, read) { return Array.from(objects).map(read) }
    function column(set, name) { return each(set.graphics, graphic => graphic.attributes[name]) }
    function texts(route) { return each(route.routingDirections, step => step.text) }
    function sum(numbers) { return numbers.reduce((a, b) => a + b, 0) }
    function vertices(route) { return route.route.geometry.json.paths[0] }

    // A long solve.
    function manyStops() {
        const places = []
        for (let i = 0; i < 40; ++i)
            places.push([13.25 + 0.004 * (i * 7 % 10), 53.545 + 0.0005 * i])
        return places
    }

    LocalRouteTask {
        id: lateTask
        readonly property int costCount: networkDescription.costAttributes.length
        readonly property string cost: defaultParameters ? defaultParameters.impedanceAttributeName : ""
    }

    function test_aDescriptionIsFollowedToAnotherNetwork() {
        compare([lateTask.costCount, lateTask.cost], [0, ""])
        lateTask.database = TestFiles.townNetwork()
        lateTask.network = "Roads"
        compare([lateTask.costCount, lateTask.cost], [2, "Minutes"])
    }

    function test_description() {
        const task = newTask()
        const costs = task.networkDescription.costAttributes
        const restrictions = task.networkDescription.restrictionAttributes
        collect()
        compare(each(costs, cost => cost.name + " " + cost.unitsString), ["Meters vorlDKUMeters", "Minutes vorlDKUMinutes"])
        compare(each(restrictions, one => one.name + " " + one.parameters[0].defaultValue), ["Oneway -1", "NoTurn -1", "NoThroughTraffic 5"])
        compare(task.networkDescription.supportedDirectionsLanguages.length, 17)
        const defaults = task.defaultParameters
        compare([defaults.impedanceAttributeName, defaults.directionsLanguage, defaults.outSpatialReference.wkid], ["Minutes", "en", 4326])
    }

    function test_routeWithItsTotals() {
        const task = newTask()
        const given = parameters(task, [], { returnStops: true })
        given.outSpatialReference = references.createObject(null, { wkid: 3857 })
        // These come after the list was assigned, in two references, with others between them.
        given.stops.addFeature(stopGraphics.createObject(null, { place: station }))
        given.stops.addFeature({ geometry: { paths: [[[0, 0], [1, 1]]] } })
        given.stops.addFeature({ geometry: { x: 1481106, y: 7086526, spatialReference: { wkid: 3857 } }, attributes: { CurbApproach: 1 } })
        collect()

        const route = solve(task, given)
        verify(route.totalKilometers > 2.9 && route.totalKilometers < 6, route.totalKilometers) // 2.9 as the crow flies
        fuzzyCompare(route.totalKilometers, route.totalCost("Meters") / 1000, 1e-9)
        fuzzyCompare(route.totalMiles * 1.609344, route.totalKilometers, 1e-4)
        compare(route.totalMinutes, route.totalCost("Minutes"))
        // The projection stretches lengths by the secant of the latitude.
        const drawn = route.route.geometry.calculateLength2D() * Math.cos(53.558 * Math.PI / 180) / 1000
        fuzzyCompare(drawn, route.totalKilometers, 0.05)
        compare(route.envelope.spatialReference.latestWkid, 3857)
        compare([route.routingDirections.length, task.solveResult.messages.length, task.solveResult.barriers], [0, 0, null])

        const stops = task.solveResult.stops
        compare(["Name", "Sequence", "Attr_Minutes", "CurbApproach", "Status"].map(name => column(stops, name)),
                [["Depot", "unnamed stop"], ["1", "2"], ["2", "0"], ["0", 1], [0, 0]])
        compare(each(stops.graphics, stop => stop.geometry.x), [station[0], 1481106])
    }

    function test_whatIsTakenFromAResultSurvivesTheCollector() {
        const task = newTask()
        solve(task, parameters(task, [station, east], { returnStops: true, returnDirections: true }))
        const directions = task.solveResult.routes[0].routingDirections
        const stops = task.solveResult.stops.graphics
        const line = task.solveResult.routes[0].route
        collect()
        verify(directions.length > 2)
        compare(stops.length, 2)

        const layer = createTemporaryObject(layers, test)
        solve(task, parameters(task, [station, south]))
        const id = layer.addGraphic(task.solveResult.routes[0].route)
        task.destroy()
        collect()
        verify(line.geometry.pointCount > 10)
        verify(layer.graphic(id).geometry.pointCount > 10)
    }

    function test_barriers_data() {
        const across = at => ({ paths: [[[at[0] - 1e-4, at[1] - 1e-4], [at[0] + 1e-4, at[1] + 1e-4]],
                                        [[at[0] - 1e-4, at[1] + 1e-4], [at[0] + 1e-4, at[1] - 1e-4]]] })
        const around = at => ({ rings: [[[-1, -1], [-1, 1], [1, 1], [1, -1], [-1, -1]].map(
                                            corner => [at[0] + corner[0] * 1e-4, at[1] + corner[1] * 1e-4])] })
        const on = at => ({ x: at[0], y: at[1] })
        const detour = (free, now) => now > free + 0.01
        return [
            { tag: "point", kind: "point", shape: on, attributes: { CurbApproach: 3 }, holds: detour },
            { tag: "line", kind: "polyline", shape: across, attributes: {}, holds: detour },
            { tag: "polygon", kind: "polygon", shape: around, attributes: {}, holds: detour },
            { tag: "added cost", kind: "point", shape: on, attributes: { BarrierType: 2, Attr_Minutes: 0.0012345678 },
              holds: (free, now) => Math.abs(now - free - 0.0012345678) < 1e-7, echo: "0.0012345678" },
            { tag: "scaled cost", kind: "polygon", shape: around, attributes: { BarrierType: 1, Attr_Minutes: 0.5 },
              holds: (free, now) => now < free - 1e-4, echo: "0.5" },
            { tag: "unreadable factor", kind: "polygon", shape: around, attributes: { BarrierType: 1, Attr_Minutes: "slow" },
              holds: (free, now) => now === free, echo: "1" },
        ]
    }

    function test_barriers(row) {
        const task = newTask()
        const given = parameters(task, [station, east], {
            useHierarchy: false, returnPointBarriers: true, returnPolylineBarriers: true, returnPolygonBarriers: true })
        const free = solve(task, given)
        const way = vertices(free)
        const middle = [0, 1].map(axis => (way[way.length >> 1][axis] + way[(way.length >> 1) + 1][axis]) / 2)

        given[row.kind + "Barriers"] = list([{ geometry: row.shape(middle), attributes: row.attributes }])
        const minutes = solve(task, given).totalMinutes
        verify(row.holds(free.totalMinutes, minutes), free.totalMinutes + " became " + minutes)
        compare([task.solveResult[row.kind + "Barriers"].count, task.solveResult.barriers.count], [1, 1])
        if (row.echo)
            compare(column(task.solveResult.barriers, "Attr_Minutes"), [row.echo])

        given[row.kind + "Barriers"] = null
        compare(solve(task, given).totalMinutes, free.totalMinutes)
    }

    function test_timeWindows() {
        const task = newTask()
        const opens = stopGraphics.createObject(null, { place: east, timeWindowStart: String(eight + 30 * minute) })
        const route = solve(task, parameters(task,
            [point(station, { TimeWindowEnd: "soon" }), opens, point(south, { TimeWindowEnd: eight + 33 * minute })],
            { startTime: new Date(eight), returnStops: true }))

        const minutesOf = name => column(task.solveResult.stops, name).map(time => (Number(time) - eight) / minute)
        const arrivals = minutesOf("ArriveTime")
        fuzzyCompare(minutesOf("DepartTime")[1], 32, 0.001)
        fuzzyCompare(route.totalWaitMinutes, 30 - arrivals[1], 0.001)
        verify(route.totalViolationMinutes > 0)
        fuzzyCompare(route.totalViolationMinutes, arrivals[2] - 33, 0.001)
        fuzzyCompare(route.totalMinutes, arrivals[2], 0.001)
        compare(route.route.attributes.StartTime, eight)
    }

    function test_sequencing() {
        const task = newTask()
        const given = parameters(task, [west, east, station, [13.31, 53.555]], { returnStops: true })
        const asGiven = solve(task, given).totalMinutes
        Object.assign(given, { findBestSequence: true, preserveFirstStop: true, preserveLastStop: true })
        verify(solve(task, given).totalMinutes < asGiven)
        compare(column(task.solveResult.stops, "Sequence"), ["1", "3", "2", "4"])
    }

    function test_whatHasNoEffectIsSaid() {
        const task = newTask()
        const asked = [point(station, { Sequence: 2, RouteName: "A", Attr_TravelTime: 5, Attr_Minutes: 0 }), point(east, { Sequence: 1, RouteName: "B" })]
        const given = parameters(task, asked, {
            returnRoutes: false, returnZ: true, outputGeometryPrecision: 10, returnStops: true,
            pointBarriers: list([{ geometry: { paths: [[station, east]] } }]) })
        given.stops.doNotLocateOnRestrictedElements = true
        for (const name of ["returnRoutes", "returnZ", "outputGeometryPrecision", "sequence", "routeName",
                            "doNotLocateOnRestrictedElements", "index 0 of pointBarriers", "Attr_TravelTime.*Minutes"])
            ignoreWarning(new RegExp(name))
        solve(task, given)
        compare(column(task.solveResult.stops, "Sequence"), ["1", "2"])

        ignoreWarning(/directionsLengthUnit/)
        given.directionsLengthUnit = Enums.DirectionsLengthUnitYards
        ignoreWarning(/polygonBarriers/)
        given.polygonBarriers = createTemporaryObject(layerFeatures, test, { layerName: "Floods" })
    }

    function test_parameterValuesCountOnlyWhileListed() {
        const task = newTask()
        const given = parameters(task, [station, east], { useHierarchy: false })
        const usual = solve(task, given).totalMinutes
        given.attributeParameterValues = [values.createObject(null, {
            attributeName: "Oneway", parameterName: "Restriction Usage", value: "Prefer_High" })]
        collect()
        verify(solve(task, given).totalMinutes !== usual)
        given.attributeParameterValues = []
        compare(solve(task, given).totalMinutes, usual)
    }

    function test_directions() {
        const task = newTask()
        const given = parameters(task, [point(station, { Name: "Bahnhof" }), point(east, { Name: "Büro" })], {
            returnDirections: true, directionsLengthUnit: Enums.DirectionsLengthUnitMiles, startTime: new Date(eight) })
        const route = solve(task, given)
        const steps = Array.from(route.routingDirections)
        const last = steps[steps.length - 1]
        compare([steps[0].maneuver, last.maneuverString], [Enums.RoutingManeuverDepart, "vorlDMTStop"])
        verify(steps[0].text.includes("Bahnhof") && last.text.includes("Büro"), texts(route).join("\n"))
        fuzzyCompare(sum(steps.map(step => step.length)), route.totalMiles, 0.01)
        fuzzyCompare(route.totalDriveMinutes, route.totalMinutes, 0.01)
        fuzzyCompare(Number(last.eta), eight + route.totalMinutes * minute, 1000)
        verify(steps.some(step => each(step.directionsStrings, text => text.typeString).includes("vorlDSTStreetName")))
        compare(steps[1].geometry.spatialReference.wkid, 4326)

        const wording = language => texts(solve(task, Object.assign(given, { directionsLanguage: language }))).join("\n")
        const english = texts(route).join("\n")
        const german = wording("de")
        verify(/\b(left|right)\b/.test(english) && !/\b(links|rechts)\b/.test(english), english)
        verify(/\b(links|rechts)\b/.test(german) && !/\b(left|right)\b/.test(german), german)
        compare([wording("DE_at"), wording("da"), wording("pt")], [german, english, wording("pt-BR")])

        given.directionsStyleName = "Nautical"
        compare(wording("en"), english)
        compare(each(task.solveResult.messages, message => message.toText()),
                ["DKMessage [type=50, description=Invalid directions style]"])
    }

    function test_failure_data() {
        const line = { geometry: { paths: [[[0, 0], [1, 1]]] } }
        const value = (name, text) => values.createObject(null, { attributeName: name, parameterName: "Restriction Usage", value: text })
        const ring = [[-1, -1], [-1, 1], [1, 1], [1, -1], [-1, -1]].map(corner => [east[0] + corner[0] * 0.008, east[1] + corner[1] * 0.005])
        return [
            { tag: "one stop", stops: [station], details: ["Insufficient number of stops"] },
            { tag: "stops without a place", stops: [line, station, point(nowhere, { Name: "Atlantis" }), nowhere],
              details: ["Atlantis was not located", "Stop at index 3 was not located"] },
            { tag: "barrier without a place", settings: { pointBarriers: list([line, nowhere]) }, details: ["Point barrer at index 1 was not located"] },
            { tag: "walled in", settings: { polylineBarriers: list([{ geometry: { paths: [ring] } }]) },
              details: ["No path was found between the stops", "No path leads from Stop at index 0 to Stop at index 1"] },
            { tag: "walled in on a round", stops: [station, point(east, { Name: "Hut" }), south],
              settings: { findBestSequence: true, polylineBarriers: list([{ geometry: { paths: [ring] } }]) },
              details: ["No path was found between the stops", "No path leads from Hut to 2 of the others",
                        "No path leads to Hut from 2 of the others"] },
            { tag: "names", settings: { accumulateAttributeNames: ["Meters", "Toll"], restrictionAttributeNames: ["Oneway", "Height"] },
              details: ["Toll is an invalid accumulate attribute", "Height is an invalid restriction attribute"] },
            { tag: "impedance", settings: { impedanceAttributeName: "Fuel" }, details: ["Fuel is an invalid impedance attribute"] },
            { tag: "values", settings: { attributeParameterValues: [value("", ""), value("Oneway", "2"), value("Weight", "3")] },
              details: ["Weight is an invalid attribute parameter value attribute name"] },
            { tag: "window", stops: [station, point(east, { TimeWindowStart: eight, TimeWindowEnd: eight - 1 })],
              details: ["One or more stops has a time window end that occurs before its time window start."] },
        ]
    }

    function test_failure(row) {
        const task = newTask()
        const before = solve(task, parameters(task, [station, south])).totalMinutes
        task.solve(parameters(task, row.stops || [station, east], row.settings))
        finish(task, Enums.SolveStatusErrored)
        compare(task.solveError.details.split("\n"), row.details)
        compare(task.solveResult.routes[0].totalMinutes, before)
    }

    function test_withoutNetworkOrParameters() {
        const task = newTask()
        task.solve(null)
        finish(task, Enums.SolveStatusErrored)
        compare(task.solveError.message, "No routing parameters provided for the solve task.")

        const given = parameters(task, [station, east])
        task.database = TestFiles.temporaryFolder() + "/missing.geodatabase"
        compare([task.defaultParameters, task.solveResult], [null, null])
        task.solve(given)
        finish(task, Enums.SolveStatusErrored)
        compare(task.solveError.message, "Local route task is not initialized")
        verify(task.solveError.details !== "")
        verify(!TestFiles.exists(task.database))

        const copy = part => TestFiles.writeBytes(task.database.replace("geodatabase", part),
                                                  TestFiles.readBytes(TestFiles.townNetwork().replace("geodatabase", part)))
        copy("geodatabase")
        task.database = task.database
        task.solve(given)
        finish(task, Enums.SolveStatusErrored)
        verify(task.solveError.details.startsWith("The transportation network data files could not be opened"))

        for (const name of ["adjacencies", "edge_chains", "historical_traffic", "schema", "source_data", "weight_values"])
            copy("tn/Roads_" + name)
        task.database = task.database
        solve(task, given)

        // Another file has taken its place.
        TestFiles.remove(task.database)
        TestFiles.writeText(task.database, "An update that failed")
        task.database = task.database
        compare(task.defaultParameters, null)
    }

    function test_settingsWrittenBeforeTheNetworkOpens() {
        const task = createTemporaryObject(tasks, test, { network: "" })
        const given = createTemporaryObject(parameterSets, test, {
            task: task, impedanceAttributeName: "Meters", stops: list([station, east]),
            restrictUTurns: Enums.UTurnRestrictionAllowBacktrack, outputLines: Enums.DKOutputLineStraight })
        const settings = () => [given.impedanceAttributeName, given.restrictionAttributeNames.length, given.restrictUTurns]
        compare(settings(), ["Meters", 0, Enums.UTurnRestrictionAllowBacktrack])
        for (const network of ["Roads", "Rails", "Roads"]) {
            task.network = network
            compare(settings(), ["Meters", 3, Enums.UTurnRestrictionAtDeadEndsAndIntersections])
        }
        const route = solve(task, given)
        compare(vertices(route).length, 2)
        verify(route.totalMinutes > 1)
        compare(given.accumulateAttributeNames, ["Minutes"])
    }

    function test_twoTasksAtOnce() {
        const jobs = ["en", "de"].map(language => {
            const task = newTask()
            const given = parameters(task, manyStops().slice(0, 12), { returnDirections: true, directionsLanguage: language })
            return { task: task, given: given, alone: texts(solve(task, given)) }
        })
        jobs.forEach(job => job.task.solve(job.given))
        for (const job of jobs) {
            finish(job.task, Enums.SolveStatusCompleted)
            compare(texts(job.task.solveResult.routes[0]), job.alone)
        }
    }

    // Until its outcome has come through the event loop, a solve is in progress however fast it is.
    function startLongSolve(task) {
        const given = parameters(task, manyStops(), { findBestSequence: true, returnDirections: true })
        task.solve(given)
        wait(0)
        task.outcomes = []
        task.solve(given)
    }

    function test_secondSolveCancelsTheFirst() {
        const task = newTask()
        startLongSolve(task)
        const given = parameters(task, [station, east], { returnStops: true })
        task.solve(given)
        given.stops.clearFeatures()
        given.destroy()
        finish(task, Enums.SolveStatusCompleted)
        compare(task.solveResult.stops.count, 2)

        const other = newTask()
        solve(other, parameters(other, manyStops(), { findBestSequence: true }))
        compare(task.outcomes, [])
    }

    function test_meanwhile() {
        const doomed = newTask()
        startLongSolve(doomed)
        doomed.destroy()

        const task = newTask()
        startLongSolve(task)
        task.network = "Rails"
        compare(task.solveStatus, Enums.SolveStatusReady)
        task.network = "Roads"
        verify(solve(task, parameters(task, [station, east])).totalKilometers < 6)
        startLongSolve(task) // the program ends during this one
    }

    function test_stopGraphic() {
        const stop = stopGraphics.createObject(null, { place: station, sequence: 3, timeWindowEnd: "5000000000" })
        const copy = stop.clone()
        stop.sequence = 0
        stop.timeWindowEnd = "never"
        compare(stop.attributes, { Name: "Depot", Attr_Minutes: 2 })
        const names = []
        stop.nameChanged.connect(() => names.push(stop.name))
        stop.setAttributeValue("Name", "Home")
        compare(names, ["Home"])
        stop.destroy()
        collect()
        compare([copy.objectType, copy.name, copy.sequence, copy.timeWindowEnd, copy.geometry.y],
                ["StopGraphic", "Depot", 3, "5000000000", station[1]])
    }
}
