#pragma once

#include "runtime_qml/symbols/qml_renderer.h"
#include "runtime_qt/map/symbol_pictures.h"

// Fetches the pictures of a renderer that may be a stranger's, for this module's own QML
// components. Applications don't see it.
class QmlRendererPictures : public QObject {
    Q_OBJECT

public:
    using QObject::QObject;

    // See Symbol_pictures.
    Q_INVOKABLE void fetchAll(QmlRenderer* renderer, int most) {
        VorlRuntimeQt::Symbol_pictures::fetch_all(*renderer->rtRenderer(), most);
    }
};
