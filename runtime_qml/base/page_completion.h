#pragma once

#include <QObject>

// For an object with settings that count only when it begins. QML completes the objects of a page
// one after another, and one that is complete may begin at once. The values of a binding to
// another, such as one with stored settings, come after that, and still belong to the declaration.
class PageCompletion {
public:
    explicit PageCompletion(QObject* owner) : m_owner(owner) {}

    // To be called when the owner is complete.
    void begin();
    // Whether the rest of the owner's page is still being completed.
    bool isGoingOn() const;

private:
    void endAfter(int milliseconds);

    QObject* const m_owner;
    bool m_isOwnerNew = false;
};
