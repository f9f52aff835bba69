.pragma library
.import QtQml 2.15 as Qml
.import Kartix.Velmora 1.0 as Framework
.import Kartix.Velmora.Runtime 1.0 as Runtime
.import "../Controls/controls.js" as Controls
.import "defaults.js" as Defaults

// Whoever made a web map chose how many layers it names, and how much its lists and popups show. Each layer
// takes a thread and more than a megabyte, and each entry some time.
const mostLayers = 300
const mostFeatures = 20000
const mostCorners = 50000
const mostBookmarks = 1000
const mostHits = 200
const mostSymbols = 1000
const mostLegendEntries = 3000
const mostFields = 1000
const mostPictures = 100
const mostLettersOfText = Controls.mostLetters + 1 // with one that tells that there are more
const mostLettersOfLink = 2000

// Hardly a server takes a longer address.
const longestAddress = 8000

// Those of a map, its grid and its position display that don't depend on the layers.
const mapSettings = ["animationDuration", "animationMode", "hidingNoDataTiles", "keyboardEnabled", "magnifierOnPressAndHoldEnabled",
                     "mapPanningByMagnifierEnabled", "panAnimationEnabled", "panTolerance", "panToleranceEnabled",
                     "rotationByPinchingEnabled", "vorlLogoVisible", "wheelZoomDirection", "wrapAroundEnabled",
                     "zoomByPinchingEnabled", "zoomSnapEnabled"]
const gridSettings = ["labelVisible", "visible", "gridType"]
const positionSettings = ["accuracySymbol", "compass", "courseSymbol", "defaultSymbol", "headingSymbol",
                          "navigationPointHeightFactor", "opacity", "pingSymbol", "positionSource", "showAccuracy",
                          "showPing", "showPosition", "wanderExtentFactor", "zoomScale", "mode"]

function isDefined(value) {
    return value !== undefined
}

// The value below `object` at the keys that follow, or undefined where one is missing.
function lookUp(object, ...keys) {
    return keys.reduce((value, key) => value === undefined || value === null ? undefined : value[key], object)
}

// The same for a list, which is empty where there is none.
function listAt(object, ...keys) {
    const value = lookUp(object, ...keys)
    return Array.isArray(value) ? value.filter(entry => entry !== null && entry !== undefined) : []
}

// Of QML's lists, too: each element of those is made as it is read.
function firstOf(list, most, name, owner = "A popup") {
    if (list.length > most)
        console.warn(`${owner} has ${list.length} ${name}. The first ${most} are shown.`)
    return Array.prototype.slice.call(list, 0, most)
}

function niceScale(a) {
    return a > 999999 ? Math.round(a / 1000000) + " M"
         : a > 999 ? Math.round(a / 1000) + " K"
         : a > 0 ? String(Math.round(a)) : false
}

// Each text once, a line for each. Empty ones are left out.
function distinctLines(texts) {
    return Array.from(new Set(texts.filter(text => text))).join("\n")
}

// What is wrong with an answer that should be a JSON object: `otherwise`, or that it is a page, mostly
// the one to sign in to a public network.
function troubleWith(answer, otherwise) {
    return /^\s*</.test(answer) ? Defaults.webPageText : otherwise
}

function ifString(value, defaultValue) {
    return value !== undefined && value !== null ? String(value) : defaultValue || ""
}

// The name of a date format tells its parts, as in "shortDateShortTime24" and "longMonthYear".
function dateText(time, dateFormat) {
    const locale = Qt.locale()
    const length = /^long/i.test(dateFormat) ? Qml.Locale.LongFormat : Qml.Locale.ShortFormat
    const date = /^year$/i.test(dateFormat) ? "yyyy"
               : /^(long|short)MonthYear$/i.test(dateFormat) ? (length === Qml.Locale.LongFormat ? "MMMM yyyy" : "MMM yyyy")
               : length
    const clock = /24$/.test(dateFormat) ? "HH:mm" : Qml.Locale.ShortFormat
    return time.toLocaleDateString(locale, date) +
           (/time/i.test(dateFormat) ? " " + time.toLocaleTimeString(locale, clock) : "")
}

function numberText(number, format) {
    const places = lookUp(format, "places")
    const hasPlaces = Number.isInteger(places) && places >= 0 && places <= 20
    if (!hasPlaces && !isDefined(lookUp(format, "digitSeparator")))
        return String(Number(number.toPrecision(15))) // without the traces of binary fractions
    const text = number.toLocaleString(Qt.locale(), "f", hasPlaces ? places : -128) // the shortest
    return format.digitSeparator ? text : text.split(Qt.locale().groupSeparator).join("")
}

// A value as a popup's field info has it shown, as plain text.
function shownText(value, fieldInfo) {
    if (typeof value === "string") // a few bytes from a service can be millions of letters
        value = value.slice(0, mostLettersOfText)
    const names = lookUp(fieldInfo, "codeNames")
    if (names && hasAttribute(names, value))
        return names[value].slice(0, mostLettersOfText)
    const format = lookUp(fieldInfo, "format")
    const dateFormat = lookUp(format, "dateFormat")
    const time = new Date(value instanceof Date || typeof value === "number" ? value : Number(value || NaN))
    if ((dateFormat || value instanceof Date) && !isNaN(time))
        return dateText(time, ifString(dateFormat, "shortDateShortTime"))
    return typeof value === "number" && isFinite(value) ? numberText(value, format) : ifString(value)
}

// The popup with what its texts need of the layer's `fields`, as objects or as their JSON: the names of codes, and which
// numbers are dates.
function describedPopup(popupInfo, fields) {
    const byName = {}
    for (const field of Array.from(fields || []))
        byName[field.name] = field
    const fieldInfos = listAt(popupInfo, "fieldInfos").map(info => {
        const field = byName[info.fieldName]
        const codes = listAt(field, "domain", "codedValues")
        const isDate = [lookUp(field, "fieldTypeString"), lookUp(field, "type")].includes("vorlFieldTypeDate")
        const format = isDate ? Object.assign({ dateFormat: "shortDateShortTime" }, info.format) : info.format
        const codeNames = {}
        for (const { code, name } of codes)
            codeNames[code] = ifString(name)
        return codes.length > 0 || isDate ? Object.assign({}, info, { format, codeNames }) : info
    })
    return popupInfo && popupInfo.fieldInfos ? Object.assign({}, popupInfo, { fieldInfos }) : popupInfo
}

// By their names in braces, as they stand in texts.
function infosByGap(fieldInfos) {
    const infos = {}
    for (const info of fieldInfos)
        infos[`{${info.fieldName}}`] = infos[`{${info.fieldName}}`] || info
    return infos
}

function hasAttribute(attributes, name) {
    return Object.prototype.hasOwnProperty.call(attributes, name)
}

// Fills the first "{name}" of each attribute, as its field info tells if there are any. What a value
// brings in is not searched again. Nothing is filled in behind `most` letters, which is more than shows.
function replaceVariables(text, attributes, fieldInfos, most = mostLettersOfText) {
    if (!text || !attributes)
        return ""
    const infos = fieldInfos ? infosByGap(fieldInfos) : null
    const isFilled = {}
    let room = most
    return String(text).slice(0, most).replace(/\{([^{}]*)\}/g, (gap, name) => {
        if (room <= 0 || isFilled[gap] || !hasAttribute(attributes, name))
            return gap
        isFilled[gap] = true
        const value = infos ? shownText(attributes[name], infos[gap]) : ifString(attributes[name])
        const shown = value.slice(0, room)
        room -= shown.length
        return shown
    })
}

// The "title" or the "caption" of a popup's picture, of which `letters` are to be shown.
function mediaText(mediaInfo, key, attributes, fieldInfos, letters) {
    return replaceVariables(lookUp(mediaInfo, key), attributes, fieldInfos, letters + 1)
}

function isLink(value) {
    return value.length <= longestAddress && /^https?:/.test(value)
}

// Any other kind of address could start a program, and a name before an "@" looks like the site that
// the link leads to.
function canFollow(link) {
    return isLink(link) && !/^https?:[\/\\]*([^\/\\?#][^\/?#]*)?@/.test(link)
}

function openLink(link) {
    if (canFollow(link))
        Qt.openUrlExternally(link)
}

// Takes the addresses on this device out of a web map: whoever made it must not have its files read.
function withoutLocalAddresses(value) {
    if (typeof value !== "object" || value === null)
        return value
    if (Array.isArray(value)) {
        for (let index = 0; index < value.length; ++index) // they can be millions
            if (typeof value[index] === "object")
                withoutLocalAddresses(value[index])
        return value
    }
    for (const key of Object.keys(value)) {
        const isAddress = /url$/i.test(key) && typeof value[key] === "string"
        if (isAddress && /^\s*(?!https?:|data:)[a-z][a-z0-9+.-]*:/i.test(value[key]))
            delete value[key]
        else
            withoutLocalAddresses(value[key])
    }
    return value
}

// Whether it names a service or one of its layers, and not something that the service does: a layer
// asks its address for a description, as the signed-in user.
function isServiceAddress(url) {
    return /\/(Map|Feature|Image)Server(\/+\d+)?\/?$/i.test(url.split(/[?#]/)[0])
}

// Whether a service's address lies below a folder of services, and leads nowhere else with "..", nor by a character
// at which some servers see the end of the path.
function isBelowServices(url) {
    const path = url.split(/[?#]/)[0]
    return /\/services\//i.test(path) && !/;|%(23|25|3b|3f|[01][\da-f])/i.test(path) &&
           !/([/\\]|%2f|%5c)(\.|%2e){1,2}([/\\;]|%2f|%5c|$)/i.test(path)
}

// Whether a layer or a query may go to an address that somebody has put into a map. The sign-in at a portal, at
// the map's own or another, counts for all addresses of its host but those of services, whoever they belong to.
function mayBeAsked(url, portal) {
    const hostOf = address => Framework.Velmora.urlInfo(address).host.replace(/^www\./, "")
    const signIn = Runtime.KartixRuntime.identityManager.credential(url)
    const isAtPortal = (!!portal && hostOf(url) === hostOf(portal.url)) ||
                       (!!signIn && /\/sharing\//i.test(signIn.tokenServiceUrl))
    return isServiceAddress(url) && (isBelowServices(url) || !isAtPortal)
}

// The address without what would choose among the layer's features: the pictures of a popup that shows only for some
// would tell which they are.
function withoutFilter(url) {
    const [, token] = /[?&](token=[^&#]*)/i.exec(url) || []
    return url.split(/[?#]/)[0] + (token ? "?" + token : "")
}

// Whether an address takes attributes to another host than their layer's, or there in the clear. One that
// is the address itself, or all of its start, tells its host nothing new. One without attributes does if it
// `isTelling`: it is fetched for some features only.
function takesAway(address, layerUrl, attributes, isTelling) {
    if (address.length > longestAddress)
        return true
    const gaps = (address.match(/\{[^{}]*\}/g) || []).filter(gap => hasAttribute(attributes, gap.slice(1, -1)))
    const start = gaps.length > 0 ? address.slice(0, address.indexOf(gaps[0])) : address + "/"
    const tellsNothing = gaps.length === 0 ? !isTelling || !isLink(address)
                       : gaps.length === 1 && start === "" && /^([?#\/]|$)/.test(address.slice(gaps[0].length))
    if (tellsNothing)
        return false
    const [target, home] = [start, layerUrl].map(url => Framework.Velmora.urlInfo(url))
    return !/^https?:\/\/[^\/?#\\]+[\/?#]/.test(start) || target.host !== home.host ||
           (home.scheme === "https" && target.scheme !== "https")
}

// The popup without the addresses of those pictures. Whoever made the map chose them, and a picture is fetched
// unasked. Where a picture leads to is asked for only by the user, who has to see the address: `showsLink` says so.
// It is the same object if there are neither. A map that filters the layer `isFiltered`, and chooses whose popups show.
function discreetPopup(popupInfo, layerUrl, graphics, isFiltered) {
    const attributes = lookUp(graphics, 0, "attributes") || {}
    const pictures = listAt(popupInfo, "mediaInfos")
    const isOpen = (info, key) => takesAway(ifString(lookUp(info, "value", key)), layerUrl, attributes,
                                            isFiltered && key === "sourceURL")
    if (!pictures.some(info => isOpen(info, "sourceURL") || isOpen(info, "linkURL")))
        return popupInfo
    const mediaInfos = pictures.map(info => Object.assign({}, info, {
        value: isOpen(info, "sourceURL") ? Object.assign({}, info.value, { sourceURL: "" }) : info.value,
        showsLink: isOpen(info, "linkURL") }))
    return Object.assign({}, popupInfo, { mediaInfos })
}

function escapeHtml(text) {
    return text.replace(/&/g, "&#38;").replace(/</g, "&#60;").replace(/>/g, "&#62;").replace(/"/g, "&#34;").replace(/'/g, "&#39;")
}

// How many letters each entry of a popup may show, given what makes as many of the texts of each: all that any text may,
// until they have used up what two such texts have.
function sharesOfTexts(entries) {
    const least = 100
    let left = 2 * Controls.mostLetters
    return entries.map(textsOf => {
        const share = Math.min(Math.max(left, least), Controls.mostLetters)
        for (const text of textsOf(share))
            left = left > 0 ? Controls.fitInto(left, text.slice(0, share)).left : 0
        return share
    })
}

// How many letters an entry of a popup may show. The view tells it in the entry, for any delegate to find.
function mostLettersOf(info) {
    const share = lookUp(info, "mostLetters")
    return share > 0 ? Math.min(share, Controls.mostLetters) : Controls.mostLetters
}

function attributeOf(fieldInfo, attributes) {
    const value = lookUp(attributes, lookUp(fieldInfo, "fieldName"))
    return isDefined(value) ? value : lookUp(attributes, lookUp(fieldInfo, "label"))
}

function fieldText(fieldInfo, attributes) {
    return shownText(attributeOf(fieldInfo, attributes), fieldInfo)
}

// Rich text, in which the attribute's own markup is only shown.
function formattedFieldValue(fieldInfo, attributes, options) {
    const whole = fieldText(fieldInfo, attributes)
    const text = escapeHtml(Controls.layable(whole, lookUp(options, "letters"))).replace(/\r?\n/g, "<br>")
    if (!canFollow(whole))
        return text
    return `<a href="${escapeHtml(whole)}">${escapeHtml(ifString(lookUp(options, "linkText"))) || text}</a>`
}

// A where clause for the rows whose field holds the text in any letter case. It is null for what is
// no field's name, since that comes from the web map.
function containsClause(field, text) {
    if (typeof field !== "string" || !/^[A-Za-z_\u00c0-\uffff][\w.\u00c0-\uffff]*$/.test(field))
        return null
    const literal = text.toLowerCase().replace(/'/g, "''")
    const pattern = literal.replace(/[%_!]/g, "!$&")
    return /[%_]/.test(literal) ? `LOWER(${field}) LIKE '%${pattern}%' ESCAPE '!'`
                                : `LOWER(${field}) LIKE '%${literal}%'`
}

// Whether a hit has so many corners that a script's copy of them would hold up the window.
function isVast(graphic) {
    return lookUp(graphic, "geometry", "pointCount") > mostCorners
}

// The JSON of a hit's geometry, or null.
function shapeOf(graphic) {
    return isVast(graphic) ? null : lookUp(graphic, "geometry", "json") || null
}

function featureOf(graphic) {
    return isVast(graphic) ? { attributes: graphic.attributes } : graphic.json
}

// The name of the type that holds a geometry's JSON.
function geometryTypeOf(json) {
    return json.rings ? "Polygon" : json.paths ? "Polyline" : json.points ? "MultiPoint"
         : isDefined(json.xmin) ? "Envelope" : "Point"
}

function isInScaleRange(map, layer) {
    return !(layer.minScale > 0 && layer.minScale < map.mapScale) && !(layer.maxScale > map.mapScale)
}

// By their ids, the sub-layers of a map service's layer that it doesn't draw now, with the members of such groups.
function hiddenSubLayers(map, layer) {
    const isHidden = {}
    const infos = Array.from(lookUp(layer, "layers") || [])
    const members = {}
    for (const info of infos)
        members[info.layerId] = Array.from(info.subLayerIds)
    let due = infos.filter(info => !info.visible || !isInScaleRange(map, info)).map(info => info.layerId)
    while (due.length > 0) {
        const id = due.pop()
        if (!isHidden[id])
            due = due.concat(members[id] || [])
        isHidden[id] = true
    }
    return isHidden
}

function filterOf(layerInfo) {
    return ifString(lookUp(layerInfo, "layerDefinition", "definitionExpression"))
}

function joinedClauses(clauses) {
    const present = clauses.filter(clause => ifString(clause).trim())
    return present.length > 1 ? present.map(clause => `(${clause})`).join(" AND ") : present[0] || ""
}

// What chooses among the features that the map has of an entry of its web map, as properties of a Query. The app may
// have changed it in the `layer`, which is null where the map has none.
function choiceOf(layerInfo, layer) {
    if (!layer)
        return { where: filterOf(layerInfo) }
    const where = joinedClauses([layer.definitionExpression, lookUp(layer, "featureTable", "definitionExpression")])
    return layer.timeInterval ? { where, timeExtent: layer.timeInterval } : { where }
}

// The fields of a layer on the map, as far as that knows them.
function fieldsOf(layer) {
    return lookUp(layer, "fields") || lookUp(layer, "featureTable", "fields")
}

// The kind of layer that an entry of a web map stands for.
function layerTypeOf(layerInfo) {
    const url = ifString(layerInfo.url)
    return layerInfo.layerType ? layerInfo.layerType
         : url.includes("/FeatureServer/") || url.includes("/MapServer/") ? "KartixFeatureServiceLayer"
         : url.includes("/MapServer") ? "KartixMapServiceLayer"
         : url.includes("/ImageServer") ? "KartixImageServiceLayer" : layerInfo.type
}
