import QtQml 2.15
import Kartix.Velmora 1.0
import Kartix.Velmora.Runtime 1.0
import "controls.js" as Controls

// The state of a map's position display, as the buttons show and change it.
QtObject {
    property Map map

    // A map has another display after a reset, which changes its status.
    readonly property PositionDisplay display: map ? (map.status, map.positionDisplay) : null
    readonly property QtObject source: display ? display.positionSource : null
    // A source that reads from a socket becomes valid once that is connected, and tells only of its position then.
    readonly property bool works: !!source && (source.position, source.valid)
    readonly property bool active: !!source && source.active
    // Without a compass that works, the map only follows in that mode.
    readonly property bool hasCompass: !!display && !!display.compass && display.compass.connectedToBackend
    readonly property int mode: !display ? Enums.AutoPanModeOff
        : display.mode === Enums.AutoPanModeCompass && !hasCompass ? Enums.AutoPanModeDefault : display.mode
    readonly property url icon: active ? Controls.modeIcons[mode] : Controls.offIcon

    function setMode(mode) {
        Velmora._assign(display, "mode", mode)
    }

    function setActive(active) {
        Velmora._assign(source, "active", active)
    }

    function show(mode) {
        setMode(mode)
        setActive(true)
    }

    // While the map follows the position, it goes on with that, which `zoomToScale` would end.
    function zoomBy(factor) {
        const scale = map.mapScale * factor
        if (mode === Enums.AutoPanModeOff)
            map.zoomToScale(scale)
        else
            Velmora._assign(map, "mapScale", scale)
    }
}
