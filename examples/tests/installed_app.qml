import QtQuick 2.15
import QtLocation 5.15 as Location
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0

// Ends with success if the player has found the runtime and the provider.
App {
    Location.Plugin { id: provider; name: "Ozmira" }
    SpatialReference { id: degrees; wkid: 4326 }

    Component.onCompleted: Qt.exit(provider.supportsMapping() && degrees.wkid === 4326 ? 0 : 1)
}
