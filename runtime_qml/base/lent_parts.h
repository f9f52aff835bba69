#pragma once

#include "runtime_qml/base/script_references.h"

#include <algorithm>
#include <deque>

// The latest parts that an object has handed out as they are. A State, or a Binding that restores,
// writes back what it has read, and keeps no hold of it meanwhile: the collector would take a part
// once another has its place.
class LentParts {
public:
    // Keeps the part as long as fewer than `most` others are read of the property `name`, and with
    // it the wrapper whose end would be that of `rtObject`.
    template <class Part>
    static Part* lend(const QObject* owner, const char* name, Part* part, int most = 1000,
                      const QObject* rtObject = nullptr) {
        if (part)
            ScriptReferences::attached<LentParts>(const_cast<QObject*>(owner),
                                                  QByteArray("lent_").append(name))
                .keep(part, owner, most, rtObject);
        return part;
    }

private:
    struct Lent {
        QPointer<QObject> part;
        ScriptReferences references;
    };

    void keep(QObject* part, const QObject* owner, int most, const QObject* rtObject) {
        const auto known =
            std::ranges::find(m_lent, part, [](const Lent& lent) { return lent.part.data(); });
        if (known != m_lent.end()) {
            std::rotate(known, known + 1, m_lent.end());
            return;
        }
        if (int(m_lent.size()) >= most)
            m_lent.pop_front();
        Lent& lent = m_lent.emplace_back();
        lent.part = part;
        lent.references.keep(part, qjsEngine(owner));
        lent.references.keepOwnerOf(rtObject, owner);
    }

    std::deque<Lent> m_lent;
};
