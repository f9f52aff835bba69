.pragma library

// The first visible item below `item` that shows a text or a picture (by the end of its source).
function shown(item, what) {
    if (!item.visible)
        return null
    if (item.text === what || item.placeholderText === what || String(item.source).endsWith("/" + what))
        return item
    for (let i = 0; i < item.children.length; ++i) {
        const found = shown(item.children[i], what)
        if (found)
            return found
    }
    return null
}
