#include "runtime_qml/geometry/plain_geometry.h"

#include "runtime_qml/geometry/qml_geometry.h"

QVariantMap withPlainGeometry(QVariantMap json) {
    const auto entry = json.find(QStringLiteral("geometry"));
    if (entry != json.end()) {
        if (const auto* wrapper = qobject_cast<const QmlGeometry*>(entry->value<QObject*>()))
            *entry = wrapper->toVariantMap();
    }
    return json;
}
