#pragma once

#include "runtime_qml/base/declared_values.h"

#include <QMetaProperty>
#include <QPointer>

#include <bitset>
#include <memory>
#include <set>
#include <vector>

class QJSEngine;
class QmlObject;

// One of the `LiveParts`, which stand for properties. It is a child of the part itself.
//
// If the property follows a value, such as the symbol in its declaration, that gives all the parts
// that nobody else has set. Each part that a binding gives there has one here, too, which Qt takes
// away and puts back as it does with any binding.
class LivePart : public QObject {
    Q_OBJECT

public:
    // `part` is the copy that the first reader gets.
    LivePart(QmlObject* part, QObject* owner, DeclaredOwner* values, int property);
    ~LivePart() override;

    QmlObject* part() const;
    bool isFor(const char* property) const {
        return !m_isScripts && qstrcmp(m_property.name(), property) == 0;
    }
    bool isOfKind(const QmlObject& value) const;

    // Gives the part to one more reader, or what it was before `moment`.
    QmlObject* give(QmlObject* copy);
    QObject* asRead(quint64 moment) const;
    void noteReader();

    // The object that the engine shows in the place of the part that it has just read.
    QmlObject* shownBy(const QJSEngine* engine);

    // Takes what the property follows, but for the parts that others have set. False if there are
    // none.
    bool merge(const QmlObject& source);

    // At the end of the owner.
    void release();

    // Assigns what a property follows once more, with the parts that others have set.
    static void assign(const DeclaredOwner& owner, const char* property, QObject* value,
                       const ValueFollower::Assign& assign);

private slots:
    void onPartChanged();
    void onValueChanged();

private:
    class StandIn;
    using Values = std::vector<std::pair<QMetaProperty, QVariant>>;
    using Signals = std::set<int>;

    static std::unique_ptr<QmlObject> copyOf(const QObject& owner, const QMetaProperty& property);
    static const std::vector<QMetaProperty>& partsOf(const QmlObject& value);

    void follow(const QmlObject& value);
    Signals take(const QmlObject& value, const Values& others);
    void tell(const Signals& changed);
    void forgetCopy();
    void noteValue();
    void write();
    void letGo();

    ValueSource source() const;
    void standInForBindings();
    void standInForAll();
    void standIn(int property);
    bool isSetByOthers(int property) const;
    void restore(int property);

    QPointer<QObject> m_owner;
    DeclaredOwner* const m_values; // of the owner
    const QMetaProperty m_property;
    QPointer<QObject> m_user;            // the latest element whose target is the part itself
    bool m_isLasting = false;            // otherwise it is the copy that the first reader has got,
    bool m_isScripts = false;            // who was a script
    bool m_isOther = false;              // the owner's value is of another kind
    bool m_isExpected = false;           // the next signal of the owner's
    int m_told = -1;                     // the signal that tells of a change in the owner
    Signals m_untold;                    // until the owner has the value
    std::unique_ptr<QmlObject> m_known;  // the owner's value, if anybody listens to the part
    std::unique_ptr<QmlObject> m_source; // the value without what was written here, if anything was
    std::bitset<64> m_bound;             // the properties that have had a `StandIn`
    std::unique_ptr<QmlObject> m_copy;   // for a script, if it was one that has read last
    // Whether Qt has read the part since its value was last replaced, and before the last reader.
    bool m_isRead = true;
    bool m_wasRead = false;
    std::vector<std::unique_ptr<QmlObject>> m_asRead;
    quint64 m_replaced = 0; // the moment when that was
    static inline bool s_isCopying = false;

    friend class LiveParts;
};
