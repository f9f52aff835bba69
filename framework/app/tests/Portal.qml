import QtQml 2.15

// As much of the framework's portal component as the lists and packages read.
QtObject {
    property url portalUrl
    property string token: "@secret"
    property bool signedIn: false
}
