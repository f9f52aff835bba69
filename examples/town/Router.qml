import QtQuick 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Finds the way by car between two points, with directions in the app's language.
LocalRouteTask {
    id: task

    // The result owns the route's graphics.
    property RoutingResult result
    property Route route
    // Where the way leads. This stays until one ends it or finds the way to another place, and outlives the app.
    property Point destination
    property string destinationName
    property Settings settings
    // While the way is searched for: { from, place, name, course }, the side of the start that is tried, and the first result.
    property var wanted: null
    // The directions, which stepsOf() explains. A view does not keep the objects in an array, so they stay here.
    property var steps: []
    property var corners: [] // of the way: { x, y, at }, where `at` counts the metres from its start
    property real unit: 1 // how many metres the way's reference has to a unit here
    // How many metres of the way lie behind, and the last step that is done, or was when one left the way. -1 before
    // the first.
    property real driven: 0
    property int done: -1
    readonly property int metersToLeave: 25 // driven off the way, after which one has left it
    readonly property int metersToArrive: 30 // from the end of the way
    property bool isLeft: false // off the route
    property bool hasArrived: false
    property real gap: 0 // how many metres there are from the end of the way to the destination, which may lie off all roads
    property bool hasGoneOn: false // well past the end of the way, or away from there again
    // How far beside the way one usually is. It begins at a road, which may be some way off, and receivers differ.
    property real usual: Infinity
    property real astray: 0 // how many metres one has gone on in places, or on courses, that do not fit the way
    property int misfits: 0 // how many fixes in a row do not fit the way
    property var last: null // where one was at the last fix
    readonly property bool isBusy: solveStatus === Enums.SolveStatusInProgress
    readonly property DKFeaturesAsFeature stops: DKFeaturesAsFeature {}
    readonly property LocalRouteTaskParameters parameters: LocalRouteTaskParameters {
        task: task
        returnDirections: true
        directionsLanguage: qsTr("en") // that of the app's texts, as the stops have names from there
        directionsLengthUnit: Enums.DirectionsLengthUnitMeters
    }
    readonly property Component points: Component { Point {} }

    // The way to another place, or a new one to the same.
    signal found(bool isAnew)
    signal failed()

    // The directions' texts, each with the stretch of road that follows it. What one passes on such a stretch, such as a
    // roundabout on the same street, has a text of its own. `start` counts the metres from the start of the way, `end`
    // those to where one has done what the text says, and `before` those from the last text's place.
    function stepsOf(route) {
        // The way may use what it should avoid, as at a yard where it begins. The text for that only has the network's own
        // name for the restriction.
        const restrictions = Array.from(networkDescription.restrictionAttributes, ({ name }) => name)
        const isForPeople = ({ text }) => !restrictions.some(name => text.endsWith(name))
        let start = 0
        const all = Array.from(route.routingDirections).reduce((all, step) => {
            const { text, length, time, geometry, maneuverString } = step
            const events = Array.from(step.directionsEvents, event => (
                { text: event.directionsStrings[0].value, start: start + length * shareBefore(event.geometry, geometry),
                  length: 0, minutes: 0, place: event.geometry, kind: "" })).filter(isForPeople)
            const own = { text, start, length, minutes: time, place: geometry, kind: maneuverString }
            start += length
            return all.concat(own, events)
        }, [])
        const bends = bendsOf(cornersOf(all))
        return all.map((step, index) => Object.assign({
            before: step.start - all[Math.max(0, index - 1)].start,
            end: endOf(step, bends)
        }, step))
    }

    // How many degrees the way turns to the right at each corner, `at` so many metres from its start.
    function bendsOf(corners) {
        let last = NaN
        return corners.slice(1).map((to, index) => {
            const from = corners[index]
            const direction = distanceOf(from, to) < 0.5 ? last : Math.atan2(to.x - from.x, to.y - from.y) * 180 / Math.PI
            const turn = (direction - last + 900) % 360 - 180 || 0
            last = direction
            return { at: from.at, turn }
        })
    }

    // A text may tell more than a turn where it starts: "Turn right and immediately turn left", the way through a
    // roundabout, or a U-turn by way of the other carriageway, behind which even a single turn to the left may lie.
    function endOf({ kind, start, length }, bends) {
        let [end, ahead] = [start, bends.filter(({ at }) => at >= start && at < start + length)]
        if (/Roundabout/.test(kind)) {
            const exit = exitIn(ahead.filter(({ at }) => at > start + 1))
            return exit ? exit.at : start + length
        }
        for (const turn of /Turn|Sharp/.test(kind) ? kind.match(/UTurn|Left|Right/g) : []) {
            const corner = cornerIn(ahead.filter(({ at }) => at < end + 65), turn) // no text joins what lies farther apart
            if (corner) {
                end = corner.at
                ahead = ahead.filter(({ at }) => at > end)
            }
        }
        return end
    }

    // Until the exit, the way through a roundabout only bends to one side.
    function exitIn(bends) {
        const [least, most] = [5, 15] // degrees at a corner that tell a bend, and an exit
        const first = bends.find(({ turn }) => Math.abs(turn) > least)
        return first && bends.find(({ turn }) => turn * Math.sign(first.turn) < -most)
    }

    // The bend that completes the turn, if any. A rounded corner has several.
    function cornerIn(bends, turn) {
        const side = { Left: -1, Right: 1 }[turn]
        let turned = 0
        return bends.find(bend => {
            turned = side ? Math.max(0, turned + side * bend.turn) : turned + bend.turn
            return side ? turned > 40 : Math.abs(turned) > 140
        })
    }

    function cornersOf(steps) {
        return steps.filter(step => step.length > 0).reduce((all, { start, length, place }) => {
            const points = Array.from({ length: place.pointCount }, (_, index) => place.qpoint(index))
            const ways = points.map(() => 0)
            for (let index = 1; index < points.length; ++index)
                ways[index] = ways[index - 1] + distanceOf(points[index - 1], points[index])
            const whole = ways[ways.length - 1] || 1
            return all.concat(points.map(({ x, y }, index) => ({ x, y, at: start + length * ways[index] / whole })))
        }, [])
    }

    function distanceOf(one, other) {
        return Math.hypot(other.x - one.x, other.y - one.y)
    }

    // The share of the line that one has behind oneself at the place on it that is nearest to the point.
    function shareBefore(point, line) {
        const { coordinate, vertexIndex } = line.nearestCoordinate(point, false)
        let length = distanceOf(line.qpoint(vertexIndex), coordinate)
        for (let index = 0; index < vertexIndex; ++index)
            length += distanceOf(line.qpoint(index), line.qpoint(index + 1))
        return length > 0 ? Math.min(1, length / line.calculateLength2D()) : 0
    }

    // Whoever drives wants a way that goes on ahead, if there is one. The course is in degrees from the north, or NaN.
    function find(from, place, name, course) {
        wanted = { from, place, name, course, side: 0, result: null }
        search()
    }

    // A start that has to lie on the right (1) or the left (2) of the vehicle decides in which direction it leaves. The
    // directions call the place by its name without the town, but coordinates are kept whole.
    function search() {
        const { from, place, name, side } = wanted
        const first = name.split(",")[0]
        stops.setFeatures([{ geometry: from.json, attributes: { Name: qsTr("your position"), CurbApproach: side } },
                           { geometry: place.json, attributes: { Name: isNaN(first) ? first : name } }])
        parameters.stops = stops
        parameters.outSpatialReference = place.spatialReference
        solve(parameters)
    }

    // How many degrees there are between a direction and the course.
    function turnFrom(dx, dy, course) {
        return Math.abs((Math.atan2(dx, dy) * 180 / Math.PI - course + 900) % 360 - 180)
    }

    // Whether the first metres lead back. A road to the side is none that one has come by.
    function goesBack(route, course) {
        const ends = cornersOf(stepsOf(route)).filter(({ at }, index) => index === 0 || at > 10)
        return ends.length > 1 && turnFrom(ends[1].x - ends[0].x, ends[1].y - ends[0].y, course) > 120
    }

    // Where one is along the way, how far `beside` it, and how badly the way fits: by these metres, and half a metre for
    // each degree between the course and the way, if there is a course. Other parts of the way may pass the same place, in
    // either direction. So of all stretches that fit about as well as the best, it is the next one from where one was.
    function placeAlong(here, course) {
        const feet = corners.slice(1).map((to, index) => {
            const from = corners[index]
            const [dx, dy] = [to.x - from.x, to.y - from.y]
            const along = ((here.x - from.x) * dx + (here.y - from.y) * dy) / (dx * dx + dy * dy)
            const share = Math.max(0, Math.min(1, along || 0))
            const beside = unit * distanceOf(here, { x: from.x + share * dx, y: from.y + share * dy })
            return { at: from.at + share * (to.at - from.at), beside, misfit: beside + (turnFrom(dx, dy, course) || 0) / 2 }
        })
        const best = Math.min(...feet.map(foot => foot.misfit))
        const isNear = foot => !!foot && foot.misfit <= best + 20
        const stretches = feet.reduce((all, foot, index) => {
            if (isNear(foot) && !isNear(feet[index - 1]))
                all.push(foot)
            else if (isNear(foot) && foot.misfit < all[all.length - 1].misfit)
                all[all.length - 1] = foot
            return all
        }, [])
        const detour = ({ at }) => at < driven ? 4 * (driven - at) : at - driven // as few drive back
        const { at, beside } = stretches.reduce((next, foot) => detour(foot) < detour(next) ? foot : next)
        return { at, beside, misfit: best }
    }

    // The course is in degrees from the north, or NaN if it is not known. After the arrival there is no way to leave.
    function follow(here, course) {
        if (corners.length < 2)
            return
        const place = here.project(destination.spatialReference)
        if (hasArrived) {
            hasGoneOn = unit * distanceOf(place, corners[corners.length - 1]) > 100
            return
        }
        const { at, beside, misfit } = placeAlong(place, usual < 15 ? course : NaN)
        const mostMisfit = 20 + Math.min(3 * usual, usual + 40)
        const fits = misfit < mostMisfit
        const moved = unit * distanceOf(place, last || place)
        last = { x: place.x, y: place.y }
        misfits = fits ? 0 : misfits + 1
        if (fits)
            astray = Math.max(0, astray - moved)
        else if (unit * distanceOf(place, destination) > 60) // closer by, one may look for a place to park
            astray = Math.min(45, astray + moved)
        // A single fix may be far off.
        isLeft = isLeft ? astray > 0 : astray > metersToLeave && misfits > 1
        if (!fits || isLeft)
            return
        if (beside < usual)
            usual = beside
        else if (usual < 8) // or it would go along with whoever leaves the way little by little
            usual += (beside - usual) / 20
        const whole = corners[corners.length - 1].at
        hasArrived = whole - at < metersToArrive
        driven = hasArrived ? whole : at
        done = hasArrived ? steps.length - 1 : lastDone(beside)
    }

    // Whoever misses a turn is still close to the road behind it for a while. So a step is done once one is well along
    // that road, and not just beside it, or halfway to the next step if that is close by. The first says only that one
    // starts here.
    function lastDone(beside) {
        const isDone = ({ end }, next) => {
            const halfway = next ? Math.max(5, (next.start - end) / 2) : Infinity
            return driven - end >= Math.min(40, 10 + 3 * beside, halfway)
        }
        let last = steps.length - 1
        while (last >= 0 && steps[last].start > driven + (last <= done ? 20 : 0))
            --last
        while (last > Math.max(0, done) && !isDone(steps[last], steps[last + 1]))
            --last
        return last
    }

    function take(solved) {
        const isAnew = !!route && wanted.place === destination
        result = solved
        route = result.routes[0]
        destinationName = wanted.name
        destination = wanted.place
        settings.setValue("destination", JSON.stringify({ place: destination.json, name: destinationName }))
        steps = stepsOf(route)
        corners = cornersOf(steps)
        unit = corners.length > 1 ? corners[corners.length - 1].at / route.route.geometry.calculateLength2D() : 1
        gap = corners.length > 1 ? unit * distanceOf(corners[corners.length - 1], destination) : 0
        usual = Infinity
        astray = 0
        misfits = 0
        last = null
        isLeft = false
        driven = 0
        done = -1
        hasArrived = hasGoneOn = false
        follow(wanted.from)
        found(isAnew)
    }

    function end() {
        route = destination = null
        steps = corners = []
        isLeft = false
        settings.remove("destination")
    }

    network: "Roads"

    Component.onCompleted: {
        const { place, name } = JSON.parse(settings.value("destination", "{}"))
        destinationName = name || ""
        destination = place ? points.createObject(null, { json: place }) : null
    }

    onSolveStatusChanged: {
        const isSolved = solveStatus === Enums.SolveStatusCompleted
        if (!isSolved && solveStatus !== Enums.SolveStatusErrored)
            return
        if (isSolved && !goesBack(solveResult.routes[0], wanted.course)) {
            take(solveResult)
        } else if (!isSolved && !wanted.result) {
            console.warn("The search for a way failed:", solveError.message, solveError.details)
            failed()
        } else if (wanted.side < 2) {
            wanted.result = wanted.result || solveResult
            ++wanted.side
            search()
        } else {
            take(wanted.result)
        }
    }
}
