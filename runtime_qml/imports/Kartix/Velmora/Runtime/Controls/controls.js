.pragma library

// A control that is declared inside a map, and names none, belongs to that one.
function adoptParentMap(control) {
    if (!control.map && control.parent && control.parent.objectType === "Map")
        control.map = control.parent
}

// Markup from a portal is not shown as such: it could fetch pictures from anywhere.
function plainTextOf(markup) {
    const characters = { "&amp;": "&", "&lt;": "<", "&gt;": ">", "&quot;": '"', "&#39;": "'", "&nbsp;": " " }
    return markup.replace(/<(br|\/p|\/div|\/li)\b[^<>]*>/gi, "\n").replace(/<[^<>]*>/g, "")
                 .replace(/&#?\w+;/g, entity => characters[entity] || entity).trim()
}

// To lay out a word without end would stop the app for minutes.
function shortened(text, most) {
    return text.length > most ? text.slice(0, most).replace(/[\ud800-\udbff]$/, "") + "…" : text
}

// By the position display's mode.
const modeIcons = ["images/position-on.png", "images/position-autopan.png",
                   "images/position-navigation.png", "images/position-compass.png"]
const offIcon = "images/position-off.png"
