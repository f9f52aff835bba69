.pragma library

// What a service of network analysis answers. It counts time in hours and length in metres.

const wgs84 = { wkid: 4326 }

function description(members) {
    return Object.assign({
        impedance: "Hours",
        restrictions: ["Oneway", ""],
        restrictUTurns: "vorlNFSBNoBacktrack",
        outputSpatialReference: wgs84,
        directionsLanguage: "de",
        directionsSupportedLanguages: ["de", "en"],
        attributeParameterValues: [{ attributeName: "Oneway", parameterName: "Usage", value: "Prohibited" }],
        networkDataset: {
            name: "Streets",
            networkAttributes: [
                { name: "Hours", usageType: "vorlDKUTCost", units: "vorlDKUHours" },
                { name: "Length", usageType: "vorlDKUTCost", units: "vorlDKUMeters" },
                { name: "Class", usageType: "vorlDKUTDescriptor" },
                { name: "Oneway", usageType: "vorlDKUTRestriction", restrictionUsageParameterName: "Usage", parameterNames: ["Usage"] },
            ]
        }
    }, members)
}

function point(name) {
    return { geometry: { x: 13.25, y: 53.5 }, attributes: { Name: name } }
}

function set(features) {
    return { spatialReference: wgs84, features: features }
}

// The first route has no directions; those of the third have no route.
function routes(members) {
    const line = (id, hours) => ({ attributes: { ObjectID: id, Total_Hours: hours, Total_Length: 1609.344 },
                                   geometry: { paths: [[[13, 53], [14, 54]]] } })
    return Object.assign({
        routes: set([line(7, 2), line(1, 0.5)]),
        directions: [{ routeId: 3, routeName: "Lost" }, {
            routeId: 1,
            routeName: "A - B",
            summary: { totalLength: 1, totalTime: 0.5, totalDriveTime: 0.25,
                       envelope: { xmin: 13, ymin: 53, xmax: 14, ymax: 54, spatialReference: wgs84 } },
            features: [{}, {
                attributes: { length: 1, time: 0.25, text: "Links abbiegen", ETA: 1700000000000, maneuverType: "vorlDMTTurnLeft" },
                compressedGeometry: "+a+42+gi+a+a",
                strings: [{ string: "Ring", stringType: "vorldststreetname" }, { string: "", stringType: "vorlDSTExit" }]
            }]
        }],
        messages: [{ type: 50, description: "Mind the gap" }]
    }, members)
}
