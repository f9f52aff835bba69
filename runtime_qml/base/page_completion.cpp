#include "runtime_qml/base/page_completion.h"

#include <QQmlEngine>
#include <QQmlIncubationController>
#include <QTimer>
#include <private/qqmlengine_p.h>

void PageCompletion::begin() {
    m_isOwnerNew = true;
    endAfter(0);
}

// Only Qt's private part tells whether anything is being created. It may be another page, later.
bool PageCompletion::isGoingOn() const {
    QQmlEngine* const engine = m_isOwnerNew ? qmlEngine(m_owner) : nullptr;
    return engine && QQmlEnginePrivate::get(engine)->inProgressCreations > 0;
}

// An asynchronous Loader takes several turns of the event loop.
void PageCompletion::endAfter(int milliseconds) {
    QTimer::singleShot(milliseconds, m_owner, [this] {
        const QQmlEngine* const engine = qmlEngine(m_owner);
        const auto* const incubation = engine ? engine->incubationController() : nullptr;
        if (incubation && incubation->incubatingObjectCount() > 0)
            endAfter(20);
        else
            m_isOwnerNew = false;
    });
}
