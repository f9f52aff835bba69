.pragma library

// A control that is declared inside a map, and names none, belongs to that one.
function adoptParentMap(control) {
    if (!control.map && control.parent && control.parent.objectType === "Map")
        control.map = control.parent
}

// By the position display's mode.
const modeIcons = ["images/position-on.png", "images/position-autopan.png",
                   "images/position-navigation.png", "images/position-compass.png"]
const offIcon = "images/position-off.png"
