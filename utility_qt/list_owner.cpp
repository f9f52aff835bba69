#include "utility_qt/list_owner.h"

#include <QCoreApplication>
#include <QHash>
#include <QJSValue>
#include <QQmlEngine>

namespace {

struct Owners {
    QHash<quintptr, QObject*> byKey;
    QHash<const QObject*, quintptr> keys;
    quintptr lastKey = 0; // none is used again, unlike an address
};

// The table is never destroyed, as some owners last until the process has ended.
Owners& owners() {
    static auto* const all = new Owners;
    return *all;
}

// A loop over `layer.tileInfo.lods` would end early if the collector took the `tileInfo` meanwhile.
void keepWhileScriptRuns(QObject* owner) {
    QJSEngine* const engine = owner->parent() ? nullptr : qjsEngine(owner);
    if (!engine || QQmlEngine::objectOwnership(owner) != QQmlEngine::JavaScriptOwnership)
        return;
    static auto* const kept = new QHash<QObject*, QJSValue>;
    if (kept->isEmpty())
        QMetaObject::invokeMethod(
            QCoreApplication::instance(), [] { kept->clear(); }, Qt::QueuedConnection);
    QJSValue& reference = (*kept)[owner];
    if (reference.toQObject() != owner)
        reference = engine->toScriptValue(owner);
}

} // namespace

void* ListOwner::keyOf(QObject* owner) {
    keepWhileScriptRuns(owner);
    quintptr& key = owners().keys[owner];
    if (!key) {
        key = ++owners().lastKey;
        owners().byKey.insert(key, owner);
        QObject::connect(owner, &QObject::destroyed,
                         [owner] { owners().byKey.remove(owners().keys.take(owner)); });
    }
    return reinterpret_cast<void*>(key);
}

QObject* ListOwner::find(const void* key) {
    return owners().byKey.value(reinterpret_cast<quintptr>(key));
}
