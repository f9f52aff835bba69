import QtQuick 2.15
import QtQuick.Window 2.15
import QtTest 1.15
import Kartix.Velmora 1.0
import "find.js" as Find

// Works a dialog as a user does, by what it shows.
TestCase {
    property QtObject dialog

    function find(what) {
        return Find.shown(dialog.contentItem, what)
    }

    function waitFor(what) {
        tryVerify(() => find(what) !== null, 5000, what)
        waitForItemPolished(find(what).parent)
        wait(100) // for a frame; Qt's waitForRendering may crash, as it lists frames on two threads
        return find(what)
    }

    function click(what) {
        mouseClick(waitFor(what))
    }

    function type(field, text) {
        field.Window.window.requestActivate()
        mouseClick(field)
        tryVerify(() => field.activeFocus)
        keySequence(StandardKey.SelectAll)
        for (const character of text)
            keyClick(character)
    }

    when: windowShown
}
