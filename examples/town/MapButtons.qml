import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime.Controls 1.0
import "colors.js" as Colors

// Those that zoom and lead the map, each large enough for a finger.
ZoomButtons {
    spacing: 8
    size: 44 / Velmora.displayScaleFactor
    homeExtent: map.home
    backgroundColor: "white"
    focusBorderColor: Colors.strong
    fader.enabled: false
}
