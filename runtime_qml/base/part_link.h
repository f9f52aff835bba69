#pragma once

#include "runtime_qml/base/held_object.h"

#include <QVariant>

#include <functional>

// A link makes something in the runtime point to the object of a wrapper, and keeps that good when
// the script drops the wrapper: it shares an object that is the wrapper's own, and puts the copy in
// the place of a lent one that is deleted.
template <class Part>
class PartLink {
public:
    // `get` gives null once the part has been deleted.
    PartLink(const HeldObject<Part>& part, std::function<Part*()> get,
             std::function<void(Part*)> set)
        : m_part(part) {
        set(m_part.get());
        m_watch = QObject::connect(m_part.get(), &QObject::destroyed, [this, get, set] {
            if (!get())
                set(m_part.get());
        });
    }
    ~PartLink() { QObject::disconnect(m_watch); }
    Q_DISABLE_COPY_MOVE(PartLink)

private:
    const HeldObject<Part> m_part;
    QMetaObject::Connection m_watch;
};

Q_DECLARE_METATYPE(std::shared_ptr<void>)

// Sets a part of the runtime object `owner` to the object of `wrapper`, which may be null. The link
// is kept with `owner` under the name `role`, since the wrapper of `owner` may be dropped too.
// Gives whether that is another part than before.
template <class Owner, class Getter, class Setter, class Wrapper>
bool linkPart(Owner* owner, const char* role, Getter get, Setter set, const Wrapper* wrapper) {
    using Part = std::remove_pointer_t<std::invoke_result_t<Getter, Owner*>>;
    const Part* const former = std::invoke(get, owner);
    std::shared_ptr<void> link;
    if (wrapper) {
        // An owner deletes its children before its links.
        const QPointer<Owner> alive(owner);
        link = std::make_shared<PartLink<Part>>(
            wrapper->held(), [=] { return alive ? std::invoke(get, *alive) : nullptr; },
            [=](Part* part) {
                if (alive)
                    std::invoke(set, *alive, part);
            });
    } else {
        std::invoke(set, owner, nullptr);
    }
    owner->setProperty(role, QVariant::fromValue(link));
    return std::invoke(get, owner) != former;
}
