import QtQml 2.15
import Kartix.Velmora.Runtime 1.0
import Testing 1.0

TroublesTestCase {
    name: "OnlineLayerQueryTroubles"
    subject: Component { KartixFeatureLayer {} }
    statusProperty: "queryFeaturesStatus"
    errorProperty: "queryFeaturesError"
    replies: ({ "/query": { json: { features: [{ attributes: { Name: "Grün" } }] } } })
    start: layer => layer.queryFeatures({ where: "1=1" })
    check: layer => compare(layer.queryFeaturesResult.graphics[0].attributes.Name, "Grün")
}
