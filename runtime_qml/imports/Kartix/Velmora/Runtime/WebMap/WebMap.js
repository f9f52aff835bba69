.pragma library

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

function niceScale(a) {
    return a > 999999 ? Math.round(a / 1000000) + " M"
         : a > 999 ? Math.round(a / 1000) + " K"
         : a > 0 ? Math.round(a) + " Ft" : false
}

function ifString(value, defaultValue) {
    return value !== undefined && value !== null ? String(value) : defaultValue || ""
}

// Fills the first "{name}" of each attribute. What a value brings in is not searched again.
function replaceVariables(text, attributes) {
    if (!text || !attributes)
        return ""
    const unused = new Set(Object.keys(attributes))
    return String(text).replace(/\{([^{}]*)\}/g,
                                (whole, name) => unused.delete(name) ? ifString(attributes[name]) : whole)
}

function isLink(value) {
    return /^https?:/.test(value)
}

// Any other kind of address could start a program.
function openLink(link) {
    if (isLink(link))
        Qt.openUrlExternally(link)
}

function escapeHtml(text) {
    return text.replace(/[&<>"']/g, character => `&#${character.charCodeAt(0)};`)
}

function attributeOf(fieldInfo, attributes) {
    const value = lookUp(attributes, lookUp(fieldInfo, "fieldName"))
    return isDefined(value) ? value : lookUp(attributes, lookUp(fieldInfo, "label"))
}

// These two give rich text, in which the attribute's own markup is only shown.
function fieldValue(fieldInfo, attributes, options) {
    const text = escapeHtml(ifString(attributeOf(fieldInfo, attributes)))
    if (!isLink(text))
        return text
    return `<a href="${text}">${escapeHtml(ifString(lookUp(options, "linkText"))) || text}</a>`
}

function formattedFieldValue(fieldInfo, attributes, options) {
    const value = attributeOf(fieldInfo, attributes)
    const time = new Date(value instanceof Date || typeof value === "number" ? value : Number(value || NaN))
    if (lookUp(fieldInfo, "format", "dateFormat") && !isNaN(time))
        return time.toLocaleString()
    return fieldValue(fieldInfo, attributes, options)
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

// The name of the type that holds a geometry's JSON.
function geometryTypeOf(json) {
    return json.rings ? "Polygon" : json.paths ? "Polyline" : json.points ? "MultiPoint"
         : isDefined(json.xmin) ? "Envelope" : "Point"
}

// The kind of layer that an entry of a web map stands for.
function layerTypeOf(layerInfo) {
    const url = ifString(layerInfo.url)
    return layerInfo.layerType ? layerInfo.layerType
         : url.includes("/FeatureServer/") || url.includes("/MapServer/") ? "KartixFeatureServiceLayer"
         : url.includes("/MapServer") ? "KartixMapServiceLayer"
         : url.includes("/ImageServer") ? "KartixImageServiceLayer" : layerInfo.type
}
