#include "utility_qt/list_owner.h"

#include <QHash>
#include <QObject>

namespace {

struct Owners {
    QHash<quintptr, QObject*> byKey;
    QHash<const QObject*, quintptr> keys;
    quintptr lastKey = 0; // none is used again, unlike an address
};

// It is never destroyed, as some owners last until the process has ended.
Owners& owners() {
    static auto* const all = new Owners;
    return *all;
}

} // namespace

void* ListOwner::keyOf(QObject* owner) {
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
