#include "utility_qt/waiting_loop.h"

#include <QCoreApplication>
#include <QQuickItem>
#include <QThread>

#include <private/qquickitem_p.h>

WaitingLoop::WaitingLoop() {
    QCoreApplication* const app = QCoreApplication::instance();
    if (app && app->thread() == thread())
        app->installEventFilter(this);
}

// Qt ignores a second request for a deletion, unless the object forgets the first.
WaitingLoop::~WaitingLoop() {
    for (QObject* const object : qAsConst(m_leaving)) {
        if (!object)
            continue;
        QObjectPrivate::get(object)->deleteLaterCalled = false;
        object->deleteLater();
    }
}

bool WaitingLoop::eventFilter(QObject* object, QEvent* event) {
    if (event->type() != QEvent::DeferredDelete)
        return false;
    m_leaving.append(object);
    // Unlike `visible`, this changes no property that the page may react to.
    if (auto* const item = qobject_cast<QQuickItem*>(object))
        QQuickItemPrivate::get(item)->setCulled(true);
    return true;
}
