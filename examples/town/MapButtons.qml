import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime.Controls 1.0

// Those that zoom and lead the map, each large enough for a finger.
ZoomButtons {
    spacing: 8
    size: 44 / Velmora.displayScaleFactor
    homeExtent: map.home
    backgroundColor: "white"
    focusBorderColor: "#0b4fb0"
    fader.enabled: false
}
