import QtQuick 2.15
import Kartix.Velmora.Runtime 1.0

Item {
    default property alias content: inner.data
    property alias map: inner

    Map { id: inner; GraphicsLayer { name: "Base" } }
}
