#pragma once

#include <QMetaProperty>
#include <QPointer>

class QmlObject;

// Lets Qt write to a part of an object's value. What a getter gives is a copy, which a script
// changes for itself. But to "symbol.color" in a State, a Binding or an animation, and to a group
// `symbol { ... }` in a declaration, Qt writes by reading the copy and changing that, and no script
// sees it. So as long as none does, the copy stands for the value: what changes in it is written to
// its owner, and it follows what the owner gets otherwise.
class PartWriter : public QObject {
    Q_OBJECT

public:
    // For a copy that has just been read. This goes with it.
    PartWriter(QmlObject* part, QObject* owner, const char* property);

    // Whether a setter is being called with a value only because Qt has written to a part of it.
    static bool isWriting(const QObject* value) { return value && value == s_written; }

private slots:
    void onPartChanged();
    void onValueChanged();

private:
    QmlObject* part() const;
    bool isScripts() const;
    void write();
    void letGo();

    QPointer<QObject> m_owner;
    const bool m_isKept; // by `keptPart`
    const int m_pointers;
    const QMetaProperty m_property;
    bool m_isBusy = false;
    bool m_hasWritten = false;
    static inline const QObject* s_written = nullptr;
};
