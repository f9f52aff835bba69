import QtQuick 2.3
import QtQuick.Controls 1.2
import QtQuick.Controls.Styles 1.2
import QtQuick.Layouts 1.1

TextField {
    LayoutMirroring.enabled: false // its texts align themselves, and would be mirrored twice
    LayoutMirroring.childrenInherit: true
    Layout.fillWidth: true
    font.pointSize: 15
    textColor: "black"
    inputMethodHints: Qt.ImhNoAutoUppercase | Qt.ImhNoPredictiveText | Qt.ImhSensitiveData
    style: TextFieldStyle { renderType: Text.QtRendering }
}
