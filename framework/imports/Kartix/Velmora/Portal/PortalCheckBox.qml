import QtQuick 2.3
import QtQuick.Controls 1.2
import QtQuick.Controls.Styles 1.2
import Kartix.Velmora 1.0

CheckBox {
    id: checkBox

    // Qt's own would end the binding of `checked`.
    __cycleStatesHandler: () => Velmora._assign(checkBox, "checked", !checked)
    style: CheckBoxStyle {
        label: Text {
            text: control.text
            color: "black"
            font.pointSize: 14
            renderType: Text.QtRendering

            Rectangle {
                anchors { fill: parent; margins: -1; leftMargin: -3; rightMargin: -3 }
                z: -1
                visible: control.activeFocus
                radius: 3
                color: "#224f9fef"
                border.color: "#47b"
                opacity: 0.6
            }
        }
    }
}
