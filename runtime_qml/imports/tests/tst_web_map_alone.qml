import QtTest 1.15
import Kartix.Velmora.Runtime.WebMap 1.0

// Nothing else is imported here, as the first import decides what has been registered.
TestCase {
    name: "WebMapAlone"

    WebMapPopupView { id: popup }

    function test_itsTypesNeedNoOtherImport() {
        verify(popup); // or this file would not load
    }
}
