import QtQuick 2.15
import QtPositioning 5.15
import Kartix.Velmora.Runtime 1.0

// Directions, and the position that they go by.
TownTest {
    name: "TownRoute"

    function test_theGoalLiesBesideTheButtonsOfALowScreen() {
        start({ width: 740, height: 360 })
        stand("33.51", "15.672")
        tryVerify(() => map.isLocated, patience)
        lookUp("Wieselweg 23", "Wieselweg 23,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        look("goal")
        const { x, y } = map.toScreenPoint(map.pin)
        const button = findChild(map, "observe")
        verify(button.visible && x > 0 && x < map.width && y > 0)
        verify(y < button.y || x < button.x - 12 || x > button.x + button.width + 12, `${x}, ${y}`)
        app.showFeature(map.layerOf(map.observations), "1")
        click("directions") // in the second column, beside the search bar
        verify(app.sheet.isDestination)
    }

    function test_directionsLeaveTheButtonsOfASmallPhoneInSight() {
        start({ width: 360, height: 560 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Woldegker Str 12", "Woldegker Straße")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        const button = shown("position")[0]
        const { x, y } = button.mapToItem(map, 0, 0)
        const copyright = Array.from(map.children).find(({ text }) => String(text).startsWith("©"))
        verify(y + button.height <= map.height && x > copyright.x + copyright.width, `${x}, ${y}`)
    }

    function test_aMapThatFollowsARouteShowsTheNextTurn() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        verify(map.mapScale > 10000)
        map.positionDisplay.mode = Enums.AutoPanModeDefault
        tryVerify(() => map.mapScale < 6100, patience)
        look("following")
        wait(1500) // in which it gets there
        click("zoomOut")
        click("zoomOut")
        tryVerify(() => map.mapScale > 19000)
        click("close")
        click("observe")
        click("close")
        wait(3000) // in which there are more fixes
        compare(map.positionDisplay.mode, Enums.AutoPanModeDefault)
        verify(map.mapScale > 19000)

        stand("33.5945", "15.6710", 27)
        tryVerify(() => map.course > 0, patience)
        click("directions")
        click("endRoute")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        compare(map.positionDisplay.mode, Enums.AutoPanModeDefault)
    }

    // With each fix of a receiver that tells none, Qt repeats the last course.
    function test_aRepeatedCourseDoesNotOutliveACorner() {
        start({ width: 360, height: 640 })
        const drive = [[0, 0, 0.5, 0.5], [10, 0, 0.5, 0.5], [20, 0, 0.5, 0.5], [20, 10, 0.5, NaN], [20, 20, 0.5, NaN], [20, 30, 90, 90]]
        const metre = 360 / 40e6
        const courses = drive.map(([north, east, direction]) => map.courseOf(
            { speed: 10, direction, coordinate: QtPositioning.coordinate(north * metre, east * metre) }))
        compare(courses, drive.map(row => row[3]))
    }

    function test_aMapThatFollowedGoesOnAfterEachAddress() {
        start({ width: 360, height: 640 })
        stand("33.5955")
        tryVerify(() => map.isLocated, patience)
        const display = map.positionDisplay
        display.mode = Enums.AutoPanModeDefault
        lookUp("Marienkirche", "Konzertkirche")
        compare(display.mode, Enums.AutoPanModeOff) // or one would not see the place
        click("close")
        tryCompare(display, "mode", Enums.AutoPanModeDefault)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        compare(display.mode, Enums.AutoPanModeOff) // and the whole way shows
        stand("33.5855", "15.6710", 27) // southwards, as the sentences say
        tryCompare(display, "mode", Enums.AutoPanModeDefault, patience)
        stand("33.5755", "15.6710", 27)
        tryVerify(() => map.mapScale < 6100, patience) // so close that one sees the next turn
        display.mode = Enums.AutoPanModeOff // as a drag does
        click("close")
        wait(100)
        compare(display.mode, Enums.AutoPanModeOff)
    }

    function test_directionsStayUntilOneEndsThem() {
        const size = { width: 1000, height: 700 }
        start(size)
        tryVerify(() => map.hasPosition, patience)
        const [address, name] = ["Ihlenfelder Str 20", "Ihlenfelder Straße 20,"]
        lookUp(address, name)
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        verify(app.sheet.activeFocus) // and not the button that is gone
        const steps = texts("direction")
        const { x, y } = app.sheet.router.route.route.geometry.point(20)
        const place = { x, y, spatialReference: { wkid: 102100 } }
        map.observations.addFeature({ geometry: place, attributes: { Kind: 2 } })
        map.zoomToResolution(1, place)
        centreShows("#1f6fd0") // above the route
        lookUp("Marienkirche", "Marienkirche")
        compare([texts("direction"), shown("route").length, map.isRouteShown], [[], 1, true])
        click("directions")
        compare(texts("direction"), steps)
        lookUp(address, name)
        compare(texts("direction"), steps)
        start(size)
        click("directions")
        verify(app.sheet.title.startsWith(name))
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        click("endRoute")
        verify(app.sheet.activeFocus) // and not the search bar
        start(size)
        compare(shown("directions"), [])
    }

    function test_directionsComeBackFromBehindOtherSheets() {
        start({ width: 360, height: 640 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        const { title } = app.sheet
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        const steps = texts("direction")
        const note = () => {
            click("observe")
            type("note", "Ice")
            click("save")
        }
        const lookAround = () => {
            lookUp("Marienkirche", "Marienkirche")
            compare(texts("direction"), [])
            click("observeHere") // from where one doesn't come back to the church
            click("close")
        }
        const covers = {
            note, lookAround,
            team: () => { click("team"); click("close") },
            place: () => { lookUp("Marienkirche", "Marienkirche"); click("close") },
            building: () => { app.showFeature(map.tappable[2], "1"); keyClick(Qt.Key_Escape) }
        }
        for (const name in covers) {
            map.positionDisplay.mode = Enums.AutoPanModeNavigation
            covers[name]()
            tryVerify(() => app.isGuiding, patience, name)
            compare([app.sheet.title, texts("direction")], [title, steps], name)
            tryCompare(map.positionDisplay, "mode", Enums.AutoPanModeNavigation, patience, name)
        }
        click("close")
        verify(!app.sheet)
        note()
        verify(!app.sheet)
    }

    function test_anOldPositionIsNoSilentPlace() {
        const size = { width: 1000, height: 700 }
        const openWithoutFix = () => {
            stand("33.5945")
            tryVerify(() => map.positionDoubt !== "", patience)
            click("observe")
            verify(texts("doubt")[0].startsWith("Your position was last known at "))
            return app.sheet.place
        }
        start(size)
        tryVerify(() => map.hasPosition, patience)
        click("observe")
        compare(texts("doubt"), [])
        verify(texts("stood")[0].startsWith("The pin is where you were at "))
        click("close")

        stand("33.5945")
        tryVerify(() => map.isLocated, patience)
        findChild(map, "fix").time = new Date(2026, 0, 5, 9, 30) // as if the device had slept since
        click("observe")
        verify(/^Your position was last known at .*26.*9:30/.test(texts("doubt")[0]), texts("doubt")[0])
        click("close")

        let place = openWithoutFix()
        stand("33.5675") // 50 m on
        tryVerify(() => shown("doubt").length === 0)
        fuzzyCompare(app.sheet.place.distance(place), 84, 1)
        click("close")

        place = openWithoutFix()
        stand("33.4937") // 187 m on
        tryVerify(() => texts("doubt")[0] === "You are 190\u00a0m from the pin.")
        compare(app.sheet.place, place)
        const { seen } = app.sheet
        click("remedy")
        verify(app.sheet.seen > seen)
        compare(shown("doubt"), [])
        fuzzyCompare(app.sheet.place.distance(place), 315, 2)
        click("close")

        const { x, y } = openWithoutFix()
        type("note", "Pothole")
        shown("seen")[0].text = "3 Feb 2026 4:05"
        wait(0)
        start(size)
        tryVerify(() => shown("remedy").length === 1, patience)
        compare([app.sheet.place.x, app.sheet.place.y], [x, y])
        mouseClick(map, 700, 300)
        tryVerify(() => shown("doubt").length === 0)
        verify(!texts("stood").some(text => text.startsWith("The pin is where you were")))
        const placed = app.sheet.place
        wait(2500) // in which there are more fixes
        compare([app.sheet.place, shown("doubt")], [placed, []])
        click("toMe")
        compare(app.sheet.seen, Number(new Date(2026, 1, 3, 4, 5))) // as somebody has set it
    }

    function test_theDirectionsFollow() {
        start({ width: 1000, height: 700 })
        tryVerify(() => map.hasPosition, patience)
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => shown("step").length > 3, patience)
        const sheet = app.sheet
        const { router } = sheet
        const turn = sheet.steps.findIndex(({ length }, index) => index > router.done + 1 && length > 50)
        const stretch = sheet.steps[turn].place
        const sum = (all, step) => all + step.length
        for (const index of [Math.floor(stretch.pointCount / 2), stretch.pointCount - 1]) {
            router.follow(stretch.point(index))
            const ahead = stretch.clone()
            for (let passed = 0; passed < index; ++passed)
                ahead.removePoint(0, 0)
            const toTurn = index < stretch.pointCount - 1 ? ahead.geodesicLength() : 0
            fuzzyCompare(shown("step")[turn + 1].before, toTurn, 3)
            fuzzyCompare(sheet.remaining("length"), sheet.steps.slice(turn + 1).reduce(sum, toTurn), 3)
        }
        compare(shown("step").map(step => step.isBehind ? -1 : Number(!step.isNext)),
                sheet.steps.map((step, index) => Math.sign(index - turn - 1)))

        const longest = router.corners.slice(1).map((to, index) => ({ from: router.corners[index], to }))
            .reduce((best, part) => part.to.at - part.from.at > best.to.at - best.from.at ? part : best)
        const { from, to } = longest
        const length = to.at - from.at
        const [east, north] = [to.x - from.x, to.y - from.y].map(way => way / length) // for each metre
        const course = Math.atan2(east, north) * 180 / Math.PI
        const here = stretch.point(0)
        const drive = (way, beside, course) => {
            here.setXY(from.x + east * way - north * beside, from.y + north * way + east * beside)
            router.follow(here, course)
        }
        for (let way = 0; way < length; way += 10) {
            drive(way, way % 50 === 40 ? 60 : 0, course) // a receiver may err now and then
            verify(!router.isLeft)
        }
        const { driven } = router
        for (let way = length; way > length - 40; way -= 10) // back on the other carriageway
            drive(way, 9, course + 180)
        compare([router.isLeft, router.driven], [true, driven])

        for (const minutes of ["32.8", "32.9"]) {
            stand(minutes)
            const { positionSource } = map.positionDisplay
            tryVerify(() => Math.abs(positionSource.position.coordinate.latitude - 53 - minutes / 60) < 1e-5, patience)
            wait(100) // in which the route hears of it
        }
        tryVerify(() => texts("doubt")[0] === "You are off the route", patience)
        const former = shown("step")
        verify(former[0].isBehind && !former.some(step => step.isNext))
        click("close")
        tryVerify(() => shown("directions")[0].isMarked)
        click("directions")
        click("remedy")
        tryVerify(() => shown("doubt").length === 0 && shown("step").length > 3, patience)
        compare(shown("step").map(step => step.isBehind).indexOf(false), 1) // after "Start at your position"
        tryVerify(() => (texts("doubt")[0] || "").startsWith("Your position was last known at "), patience)
        while (map.positionDisplay.positionSource.active)
            click("position")
        compare(texts("doubt"), ["Directions need your position, which is switched off. Tap the circle on the map."])
    }

    // Rows get lower as they are passed, and higher or lower with the sheet's width.
    function test_theInstructionThatIsDueIsWhollyInSight() {
        start({ width: 300, height: 640 })
        stand("34.2294", "15.6623")
        tryVerify(() => map.isLocated, patience)
        lookUp("Lindenstr 63", "Lindenstraße 63,")
        click("route")
        tryVerify(() => shown("step").length > 8, patience)
        const { router } = app.sheet
        const isInSight = () => {
            grabImage(app)
            const due = shown("step").find(step => step.isNext)
            const list = due.parent.parent.parent // the layout's in the Flickable's
            const { y } = due.mapToItem(list, 0, 0)
            return y >= 0 && y + due.height <= list.height
        }
        for (const { place, length } of router.steps.slice(0, -2).filter(({ length }) => length > 50)) {
            router.follow(place.point(place.pointCount - 1), NaN)
            for (const [width, height] of [[640, 360], [320, 480], [300, 640]]) {
                app.width = width
                app.height = height
                tryVerify(isInSight, patience, `${width}: ${router.steps[router.done + 1].text}`)
            }
        }
        const comeBack = {
            search: () => lookUp("Lindenstr 63", "Lindenstraße 63,"),
            directions: () => { click("close"); click("directions") },
            map: () => {
                for (const mode of [Enums.AutoPanModeOff, Enums.AutoPanModeNavigation])
                    map.positionDisplay.mode = mode
            },
            newRoute: () => {
                const { route } = router
                app.sheet.findWay()
                tryVerify(() => router.route !== route, patience)
            }
        }
        for (const name in comeBack) {
            app.sheet.scrollTo(0)
            comeBack[name]()
            tryVerify(isInSight, patience, name)
        }
    }

    function test_aWayBeginsInTheDirectionInWhichOneDrives() {
        start({ width: 1000, height: 700 })
        lookUp("Ihlenfelder Str 20", "Ihlenfelder Straße 20,")
        click("route")
        tryVerify(() => shown("step").length > 3, patience)
        const { place, title, router } = app.sheet
        const here = place.clone()
        here.setXY(1476219, 7086512) // on the Stargarder Straße, which leads to the north and the south
        for (const [course, sign] of [[NaN, -1], [180, -1], [0, 1]]) {
            const { result } = router
            router.find(here, place, title, course)
            tryVerify(() => router.result !== result, patience)
            const [from, to] = router.corners
            compare(Math.sign(to.y - from.y), sign, course)
        }
    }

    function test_directionsFromAYardSayOnlyWhatPeopleUnderstand() {
        start({ width: 360, height: 640 })
        stand("33.3360", "15.5580")
        tryVerify(() => map.isLocated, patience)
        lookUp("Lessingstr 3", "Lessingstraße 3")
        click("route")
        tryVerify(() => texts("direction").length > 3, patience)
        compare(texts("direction").filter(text => text.includes("NoThroughTraffic")), [])
    }

    function test_aStepIsDueUntilAllThatItTellsIsDone() {
        start({ width: 360, height: 640 })
        lookUp("Lindenstr 63", "Lindenstraße 63,")
        const { place, title, router } = app.sheet
        const house = [place.x, place.y]
        for (const [from, to, text, length, icon] of [
            [[1476212, 7089228], house, "At roundabout, take the second exit", 33, "roundabout"],
            [[1476521, 7083210], house, "Turn right on Bornmühlenstraße and immediately turn left", 56, "left"],
            [[1474985, 7088961], [1474827, 7088902], "Turn left and immediately turn left", 25, "left"],
            [[1477276, 7088180], [1477132, 7088084], "Turn left on Demminer Straße", 14, "left"], // behind a carriageway
            [[1477218, 7087022], [1477198, 7087006], "Make U-turn", 13, "back"]
        ]) {
            const [here, goal] = [place.clone(), place.clone()]
            here.setXY(...from)
            goal.setXY(...to)
            router.find(here, goal, title)
            tryCompare(router, "destination", goal, patience)
            const index = router.steps.findIndex(step => step.text.startsWith(text))
            verify(index > 0, text)
            const { start: first, end, kind } = router.steps[index]
            fuzzyCompare(end - first, length, 3, text)
            for (const [at, done] of [[first - 30, index - 1], [end - 3, index - 1], [end + 17, index]]) {
                const corner = router.corners.findIndex(corner => corner.at > at)
                const [from, to] = [router.corners[corner - 1], router.corners[corner]]
                const share = (at - from.at) / (to.at - from.at)
                here.setXY(from.x + share * (to.x - from.x), from.y + share * (to.y - from.y))
                router.follow(here, NaN)
                compare(router.done, done, `${text}: ${at - first}`)
            }
            compare(app.sheet.iconOf(kind, true), `icons/${icon}.svg`)
        }
    }

    function test_oneArrivesAtTheEndOfTheWayAndNotBesideIt() {
        start({ width: 1000, height: 700 })
        lookUp("Am Blumenborn 23", "Am Blumenborn 23,")
        const { place, title, router } = app.sheet
        const here = place.clone()
        const follow = (x, y) => {
            here.setXY(x, y)
            router.follow(here)
        }
        here.setXY(1476677, 7083858) // from where the way passes the house, turns, and comes back
        router.find(here, place, title)
        tryVerify(() => router.steps.length > 0, patience)

        const turn = router.steps.findIndex(({ text }) => text.startsWith("Turn right"))
        const [corner, next] = [0, 1].map(index => router.steps[turn].place.point(index))
        const [dx, dy] = [next.x - corner.x, next.y - corner.y].map(length => length / corner.distance(next))
        for (let way = 0; !router.isLeft; way += 10) { // past it, half right of the road that one should take
            follow(corner.x + (dx + dy) * way, corner.y + (dy - dx) * way)
            compare(router.done, turn - 1)
        }

        const hasArrived = router.steps.filter(step => step.length > 0).map(step => {
            const points = Array.from({ length: step.place.pointCount }, (_, index) => step.place.point(index))
            return points.map(({ x, y }) => {
                follow(x, y)
                return router.hasArrived
            })
        }).reduce((all, some) => all.concat(some), [])
        compare(hasArrived.indexOf(true), hasArrived.length - 1)
        const { x, y } = here
        compare([texts("remaining"), texts("route")], [["You have arrived"], []])
        follow(x + 150, y + 150)
        compare([router.hasArrived, router.isLeft], [true, false]) // as there is no way to leave
        compare([texts("remaining"), texts("route")], [[""], ["New route"]])

        lookUp("53.5421 13.2452", "53.542100") // in the lake
        click("route")
        tryCompare(router, "hasArrived", false)
        tryVerify(() => texts("doubt")[0] === "The way by car ends 710\u00a0m from the goal.", patience, texts("doubt")[0])
    }

    function test_aKnownPositionIsNotCalledUnknown() {
        start({ width: 1000, height: 700 })
        tryVerify(() => map.hasPosition, patience)
        const notice = findChild(app, "notice")
        while (map.positionDisplay.positionSource.active)
            click("position")
        click("position")
        wait(2000)
        verify(!notice.visible, notice.text)
    }
}
