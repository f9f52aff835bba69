#pragma once

#include <QMetaProperty>
#include <QPointer>

#include <memory>
#include <vector>

class DeclaredOwner;
class QmlObject;

// Lets Qt write to a part of an object's value. What a script reads from a property is a copy,
// which it changes for itself. But to "symbol.color" in a State, a Binding or an animation, and to
// a group `symbol { ... }` in a declaration, Qt writes by reading the value and changing that. So
// does an element with `target: graphic.symbol`. What these get stands for the property: what
// changes in it is written to the property's owner, and it follows what that gets otherwise.
//
// States tell by the object whether they change the same property. So while one is in use, all that
// Qt reads is the same object.
class PartWriter : public QObject {
    Q_OBJECT

public:
    ~PartWriter() override;

    // What the getter of `property` gives. `copy` is what it has made of the value just now.
    static QmlObject* given(QmlObject* copy, QObject* owner, DeclaredOwner* values,
                            const char* property);

    // Whether a setter is being called with a value only because Qt has written to a part of it.
    static bool isWriting(const QObject* value) { return value && value == s_written; }

    // For a value that a setter of `owner` gets. A State that ends gives back the object that it
    // has read, but if that has followed the property since, this is how it was before `moment`.
    static QObject* asRead(QObject* value, const QObject* owner, quint64 moment);

private slots:
    void onPartChanged();
    void onValueChanged();

private:
    class BindingStandIn;

    PartWriter(QmlObject* part, QObject* owner, DeclaredOwner* values, int property,
               QObject* element);

    QmlObject* part() const;
    // The writer of the part in which this is a part, as for "symbol.outline.width".
    PartWriter* outer() const;
    // The object in the declaration that stands for the value, or null.
    QmlObject* declared() const;
    bool isScripts() const;
    bool isInUse() const;
    void standInForBindings();
    void give(QmlObject* copy, QJSEngine* engine);
    void follow(const QmlObject& value);
    void write();
    void letGo();
    void forgetOwner();
    std::unique_ptr<QmlObject> readCopy() const;

    QPointer<QObject> m_owner;
    DeclaredOwner* const m_values; // of the owner
    const QMetaProperty m_property;
    const QObject* const m_element; // the only reader, or null
    const bool m_isKept;            // by `keptPart`
    bool m_isForInitialValues = false;
    bool m_isLasting; // given again and again, and never to a script
    bool m_isBusy = false;
    bool m_isOther = false; // the owner's value is of another kind
    bool m_hasWritten = false;
    int m_pointers; // that are no sign of use
    // How the part was for its latest readers, and whether the last of these is how it is now.
    std::vector<std::unique_ptr<QmlObject>> m_asRead;
    bool m_isNoted = false;
    quint64 m_replaced = 0; // the moment when the owner last got another value
    static inline const QObject* s_written = nullptr;
    static inline bool s_isCopying = false;
};
