import QtQuick 2.2
import Kartix.Velmora 1.0

// Dims its target after a while without interaction. The owner calls start() on each interaction.
Item {
    id: fader

    // What is dimmed; at first the parent.
    property QtObject target: parent
    // False gives the target its full opacity, and leaves it there.
    property bool enabled: true
    // How long after `start` the dimming begins, in milliseconds.
    property int timeoutDuration: 3000
    // How long the dimming takes, in milliseconds.
    property int animationDuration: 3000
    // The opacity of the dimmed target. The name is spelt like this.
    property real minumumOpacity: 0.35
    // The opacity that `start` and `stop` give the target.
    property real maximumOpacity: 1

    // Back to full opacity, and the timeout anew.
    function start() {
        if (!enabled)
            return
        stop()
        fadeTimer.start()
    }

    // Back to full opacity, until the next start().
    function stop() {
        fadeTimer.stop()
        fadeAnimation.stop()
        if (target)
            Velmora._assign(target, "opacity", maximumOpacity)
    }

    onEnabledChanged: {
        if (internal.completed) // one that is declared disabled leaves its target alone
            enabled ? start() : stop()
    }

    Component.onCompleted: {
        internal.completed = true
        start()
    }

    QtObject {
        id: internal
        property bool completed: false
    }

    PropertyAnimation {
        id: fadeAnimation
        target: fader.target
        property: "opacity"
        to: fader.minumumOpacity
        duration: fader.animationDuration
        easing.type: Easing.OutCubic
    }

    Timer {
        id: fadeTimer
        interval: fader.timeoutDuration
        onTriggered: fadeAnimation.restart()
    }
}
