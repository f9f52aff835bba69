import QtQuick.Controls 2.15

// A text that lies above everything for a while. Clicks go through it, to what is beneath.
ToolTip {
    enabled: false
    closePolicy: Popup.NoAutoClose // Escape is for the sheet
}
