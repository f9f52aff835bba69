#pragma once

#include <QVector>

class DeclaredOwner;
class LivePart;
class QObject;
class QmlObject;

// Qt's own elements change a value part by part: a State or a Binding by "symbol.color", an
// animation by that or by its target `graphic.symbol`, a declaration by a group `symbol { ... }`.
// To them a property gives its live part, which is the same object as long as the owner lives. What
// they write there reaches the owner, and when the owner gets another value, the part follows that.
//
// Scripts get a copy, which they change for themselves.
//
// These are the live parts of one owner.
class LiveParts {
public:
    LiveParts() = default;
    ~LiveParts();
    Q_DISABLE_COPY_MOVE(LiveParts)

    // What the getter of `property` gives. `copy` is what it has made of the value just now, and
    // `self` is the owner once more.
    static QmlObject* given(QmlObject* copy, QObject* owner, DeclaredOwner* self,
                            const char* property);

    // Whether a setter is being called with a value only because a part of it was written.
    static bool isWriting(const QObject* value) { return value && value == s_written; }

    // For a value that a setter gets. A State that ends gives back the object that it has read, but
    // that has followed the property since: so this is how it was before `moment`, if that is
    // known, or else before the present value.
    QObject* asRead(QObject* value, const char* property, quint64 moment) const;

    // For a value that the property goes on following: the same with the parts that others have
    // set.
    QObject* merged(QObject* value, const char* property) const;

private:
    friend class LivePart;

    QVector<LivePart*> m_all;
    static inline const QObject* s_written = nullptr;
};
