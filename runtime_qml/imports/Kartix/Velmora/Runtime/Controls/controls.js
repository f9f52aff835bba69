.pragma library
.import Kartix.Velmora 1.0 as Framework
.import Kartix.Velmora.Runtime 1.0 as Runtime

// A control that is declared inside a map, and names none, belongs to that one.
function adoptParentMap(control) {
    if (!control.map && control.parent && control.parent.objectType === "Map")
        Framework.Velmora._assign(control, "map", control.parent)
}

// Where true north is in the middle of an extent, as a map's grid need not point there: degrees
// clockwise from the y axis. `meter` is a LinearUnit.
function directionOfNorth(extent, meter) {
    const reference = extent ? extent.spatialReference : null
    const isStraight = !reference || reference.isAnyWebMercator
                       || reference.coordinateSystemType !== Runtime.Enums.SpatialReferenceTypeProjected
    const center = isStraight ? null : extent.center
    const further = center ? center.geodesicMove(100, 0, meter) : null
    const angle = further ? Math.atan2(further.x - center.x, further.y - center.y) * 180 / Math.PI : 0
    return Number((angle || 0).toFixed(4))
}

// Markup from a portal is not shown as such: it could fetch pictures from anywhere.
function plainTextOf(markup) {
    const characters = { "&amp;": "&", "&lt;": "<", "&gt;": ">", "&quot;": '"', "&#39;": "'", "&nbsp;": " " }
    return markup.replace(/<(br|\/p|\/div|\/li)\b[^<>]*>/gi, "\n").replace(/<[^<>]*>/g, "")
                 .replace(/&#?\w+;/g, entity => characters[entity] || entity).trim()
}

// After which the title of a portal's item, and each fact about it, ends with "…".
const mostLettersOfFact = 500

function shortened(text, most) {
    return text.length > most ? text.slice(0, most).replace(/[\ud800-\udbff]$/, "") + "…" : text
}

// The length of a small book.
const mostLetters = 50000

// How much of a text takes as long to lay out as that many letters, and how many of them are left after it.
// An emoji counts as 50, as does a character for private use: one font after another is searched for them.
function fitInto(letters, text) {
    let length = 0
    for (; length < text.length && letters > 0; ++length) {
        const unit = text.charCodeAt(length)
        letters -= (unit >= 0xd83c && unit <= 0xd83e) || (unit >= 0xe000 && unit <= 0xf8ff) ? 50 : 1
    }
    return { length, left: letters }
}

// The text for a Text that shows all of it, if that isn't too long. The time to lay out a
// word grows with the square of its length, so a very long one can break at marks without a width:
// before plain letters if there are any, as others may join what is before them. It lacks the marks
// that turn the letters of any script around, so that "gpj.exe" would read "exe.jpg".
function layable(text, letters = mostLetters) {
    return shortened(text, fitInto(letters, text).length).replace(/[\u202d\u202e]/g, "").replace(/\S{200,2000}?(?=[!-~\u00a1-\u02ff\u0370-\u047f\u3001-\u9fff])|\S{2000}/g, "$&\u200b")
}

// By the position display's mode.
const modeIcons = ["images/position-on.png", "images/position-autopan.png",
                   "images/position-navigation.png", "images/position-compass.png"]
const offIcon = "images/position-off.png"
