/*
 * Makes what is read from a value property act as a live part of its owner, although the getter
 * makes a new copy. `given` hands out one lasting part instead, and `shownBy` decides whether QML
 * gets that part or a plain copy. A signal of the part leads through `onPartChanged` to `write`,
 * which puts the part into the owner; a change of the owner leads through `onValueChanged` to
 * `follow`, which brings the part up to date. A followed value that is assigned anew is first
 * merged with what was set on the part. `s_written`, `m_isExpected` and `m_told` keep these paths
 * from answering themselves.
 */
#include "runtime_qml/base/live_part.h"

#include "runtime_qml/base/lost_change.h"
#include "runtime_qml/base/qml_object.h"
#include "runtime_qml/base/script_engine.h"

#include <QQmlEngine>
#include <QScopedValueRollback>
#include <private/qqmlabstractbinding_p.h>
#include <private/qqmldata_p.h>
#include <private/qqmlproperty_p.h>

#include <algorithm>
#include <map>
#include <typeindex>
#include <utility>

namespace {

// All copies of a type have the same signals, and it takes long to look for them.
const std::set<int>& knownSignalsOf(const QmlObject& part) {
    // Elements of a map stay in place when others are added, so the returned reference outlasts
    // later calls for other types.
    static std::map<std::type_index, std::set<int>> known;
    const auto found = known.find(typeid(part));
    return found != known.end() ? found->second
                                : known[typeid(part)] = ValueFollower::changeSignalsOf(part);
}

bool isObject(const QMetaProperty& property) {
    return QMetaType::typeFlags(property.userType()) & QMetaType::PointerToQObject;
}

bool isListenedTo(const QObject& part) {
    // QML's bindings and handlers register here, C++ connections do not. `noteValue` asks this to
    // save itself a copy that no QML listener needs.
    const QQmlData* const data = QQmlData::get(&part);
    return data && (data->notifyList || data->signalHandlers);
}

} // namespace

// Stands on a part for what gives it to the value that the property follows. Qt takes it away when
// it sets that part, and a State puts it back when it ends.
class LivePart::StandIn : public QQmlAbstractBinding {
public:
    StandIn(QmlObject* part, int property) {
        m_target = part;
        m_targetIndex = QQmlPropertyIndex(property);
    }

    void setEnabled(bool isEnabled, QQmlPropertyData::WriteFlags) override {
        // Null once the part has been let go, while the binding may still stand on it.
        LivePart* const live = static_cast<QmlObject*>(targetObject())->m_live;
        if (isEnabled && live)
            live->restore(targetPropertyIndex().coreIndex());
    }
};

QmlObject* LiveParts::given(QmlObject* copy, QObject* owner, DeclaredOwner* self,
                            const char* property) {
    // While `copyOf` reads the property, its copy has to stay a plain one. `give` calls `copyOf`
    // itself and would otherwise be entered again from here.
    if (!copy || LivePart::s_isCopying)
        return copy;
    QVector<LivePart*>& all = self->m_declared.m_parts.m_all;
    // There is one live part for each kind of value that the property has had, so a property that
    // changes between two kinds finds the earlier part again.
    for (LivePart* const live : all) {
        if (live->isFor(property) && live->isOfKind(*copy))
            return live->give(copy);
    }
    all.push_back(new LivePart(copy, owner, self, owner->metaObject()->indexOfProperty(property)));
    return copy;
}

// Runs at the start of the setter, while the owner still has its former value. That lets
// `noteReader` keep a copy of it for whoever has read it and may write it back.
QObject* LiveParts::asRead(QObject* value, const char* property, quint64 moment) const {
    for (LivePart* const live : m_all) {
        if (!live->isFor(property))
            continue;
        if (value == live->part())
            return live->asRead(moment);
        live->noteReader();
    }
    return value;
}

// Returns the part instead of `value` if something set on the part has to survive; the part has
// then taken over the rest of `value`.
QObject* LiveParts::merged(QObject* value, const char* property) const {
    const auto* const source = qobject_cast<const QmlObject*>(value);
    for (LivePart* const live : m_all) {
        if (source && live->isFor(property) && live->isOfKind(*source))
            return live->merge(*source) ? live->part() : value;
    }
    return value;
}

LiveParts::~LiveParts() {
    for (LivePart* const live : m_all)
        live->release();
}

// As a child of the part this ends together with it, whoever deletes the part.
LivePart::LivePart(QmlObject* part, QObject* owner, DeclaredOwner* values, int property)
    : QObject(part), m_owner(owner), m_values(values),
      m_property(owner->metaObject()->property(property)) {
    part->m_live = this;
    static const int partChanged = staticMetaObject.indexOfSlot("onPartChanged()");
    static const int valueChanged = staticMetaObject.indexOfSlot("onValueChanged()");
    constexpr int anySignal = -1; // takes a tenth of the time, and scripts read many copies
    QMetaObject::connect(part, anySignal, this, partChanged);
    QMetaObject::connect(owner, m_property.notifySignalIndex(), this, valueChanged);
    standInForBindings();
}

LivePart::~LivePart() {
    // After `release` there is no owner, and the list must not be touched: `~LiveParts` is just
    // going through it.
    if (m_owner)
        m_values->m_declared.m_parts.m_all.removeOne(this);
}

void LivePart::assign(const DeclaredOwner& owner, const char* property, QObject* value,
                      const ValueFollower::Assign& assign) {
    // If the part goes to the setter in place of the followed value, it is marked as being
    // written. `DeclaredValues::note` then passes over it, and the property goes on following
    // `value` rather than the part.
    QObject* const merged = owner.m_declared.m_parts.merged(value, property);
    const QScopedValueRollback<const QObject*> writing(LiveParts::s_written,
                                                       merged == value ? nullptr : merged);
    assign(merged);
}

void LivePart::release() {
    // Has to come first, since deleting the part also deletes this, and the destructor looks at
    // the owner.
    m_owner = nullptr;
    // An animation has no hold of its target, and may be started once more.
    if (m_user)
        part()->setParent(m_user);
    else
        delete part();
}

QmlObject* LivePart::part() const {
    return static_cast<QmlObject*>(parent());
}

// Those that together are the value. Its `json` is all of them once more.
const std::vector<QMetaProperty>& LivePart::partsOf(const QmlObject& value) {
    static std::map<std::type_index, std::vector<QMetaProperty>> known;
    // Filled when a type is first met. It starts after the properties of QObject, so `objectName`
    // is neither compared nor merged.
    const auto [found, isNew] = known.try_emplace(typeid(value));
    const QMetaObject& type = QmlObject::builtInType(value);
    for (int i = QObject::staticMetaObject.propertyCount(); isNew && i < type.propertyCount();
         ++i) {
        if (type.property(i).isWritable() && qstrcmp(type.property(i).name(), "json") != 0)
            found->second.push_back(type.property(i));
    }
    return found->second;
}

bool LivePart::isOfKind(const QmlObject& value) const {
    return &QmlObject::builtInType(value) == &QmlObject::builtInType(*part());
}

std::unique_ptr<QmlObject> LivePart::copyOf(const QObject& owner, const QMetaProperty& property) {
    const QScopedValueRollback copying(s_isCopying, true);
    return std::unique_ptr<QmlObject>(property.read(&owner).value<QmlObject*>());
}

// A binding may read the part before the signal of the owner's change has come here, and so may a
// handler of the part's own change.
QmlObject* LivePart::give(QmlObject* copy) {
    m_isLasting = true;
    m_isOther = false;
    std::unique_ptr<QmlObject> latest(copy);
    // The owner still has the value last known, but the part differs from it: the part was changed
    // and its signal is yet to arrive. Following the copy would undo that change, so it is written
    // first and the copy is read anew.
    if (m_known && m_known->isLike(*copy) && !m_known->isLike(*part())) {
        write();
        latest = copyOf(*m_owner, m_property);
    } else {
        follow(*copy);
    }
    // Counts as a read by someone who may write the part back. `shownBy` takes this back for a
    // script, which gets a copy, so the former state is kept for it.
    m_wasRead = std::exchange(m_isRead, true);
    forgetCopy();
    m_copy = std::move(latest);
    return part();
}

QmlObject* LivePart::shownBy(const QJSEngine* engine) {
    if (m_isScripts || !m_owner)
        return part();
    QObject* const element = ScriptEngine::elementAtHand(engine);
    const bool isInitial = ScriptEngine::isSettingInitialValues(engine);
    // An element that is being given the value, or an object that is being created with it, gets
    // the part itself and so sees later changes.
    if (element || isInitial) {
        if (element)
            m_user = element;
        if (isInitial) // the value may not be complete, so nothing else tells which parts are set
            standInForAll();
        m_isLasting = true;
        // Taken without asking `isListenedTo`, as the listeners may come only after this.
        m_known = copyOf(*m_owner, m_property);
        // The script's collector must not take the part, which stays in use here.
        QQmlEngine::setObjectOwnership(part(), QQmlEngine::CppOwnership);
        return part();
    }
    m_isRead = m_wasRead;
    if (m_isLasting && !m_copy)
        m_copy = copyOf(*m_owner, m_property);
    // The property was read just this once, so the part itself can serve as the script's copy. It
    // leaves the list, and the next read makes a new part.
    if (!m_isLasting) {
        m_isScripts = true;
        m_values->m_declared.m_parts.m_all.removeOne(this);
    }
    QmlObject* const copy = m_isLasting ? m_copy.release() : part();
    m_values->onCopyRead(copy);
    return copy;
}

// That was how the part is no more.
void LivePart::forgetCopy() {
    m_copy.reset();
    // Without its cached wrapper the part is wrapped anew at the next read, instead of showing a
    // script the former state.
    if (QQmlData* const data = QQmlData::get(part()))
        data->jsWrapper.clear();
}

void LivePart::onPartChanged() {
    const int signal = senderSignalIndex();
    // The connection is to any signal, so the index has to tell which one came. One that `tell`
    // sends is passed over once; if a handler then sets the same property, the second signal still
    // leads to a write.
    if (signal == m_told) {
        m_told = -1;
        return;
    }
    // At its end a part tells that it is destroyed, and is no `QmlObject` any more.
    if (signal < QObject::staticMetaObject.methodCount() ||
        !knownSignalsOf(*part()).contains(signal))
        return;
    if (m_isScripts) {
        if (m_owner)
            warnOfLostChange(*part(), m_property);
        // Deletes this, so nothing may follow that uses a member.
        letGo();
    } else if (m_owner && !m_isOther) {
        write();
    }
}

void LivePart::write() {
    m_isLasting = true;
    // Keeps how the owner's value was before the first change of the part. `merge` compares with
    // it, and `restore` takes values from it.
    if (!m_source)
        m_source = copyOf(*m_owner, m_property);
    forgetCopy();
    QObject* const written = part();
    // The setter may run handlers that delete the part, and this with it.
    const QPointer<QObject> alive(this);
    const QScopedValueRollback<const QObject*> writing(LiveParts::s_written, written);
    // The owner's signal for this write must not lead to `follow`. It is cleared again below,
    // because a setter that sees no change may send no signal.
    m_isExpected = true;
    m_property.write(m_owner, QVariant(m_property.userType(), &written));
    if (!alive)
        return;
    m_isExpected = false;
    noteValue();
}

void LivePart::onValueChanged() {
    if (std::exchange(m_isExpected, false))
        return;
    // The script's copy is out of date now, so a later change to it is no longer watched.
    if (m_isScripts)
        return letGo();
    const std::unique_ptr<QmlObject> value = copyOf(*m_owner, m_property);
    // The part cannot show a value of another kind. It stays as it was, and its changes are kept
    // from the owner until its own kind is back.
    m_isOther = !value || !isOfKind(*value);
    if (m_isOther)
        m_replaced = ValueFollower::nextMoment();
    else
        follow(*value);
}

void LivePart::follow(const QmlObject& value) {
    // `merge` may already have changed the part, before the owner had the value. Those signals
    // have waited until now, even if the part is like the value.
    Signals changed = std::exchange(m_untold, {});
    if (!part()->isLike(value)) {
        m_replaced = ValueFollower::nextMoment();
        m_source.reset();
        standInForBindings();
        changed.merge(take(value, {}));
    }
    // Comes before the signals, so that a handler which changes the part and reads the property
    // finds the right state to compare with in `give`.
    noteValue();
    tell(changed);
}

// A handler of a change here may read the property before the owner has it.
void LivePart::noteValue() {
    m_known = m_owner && isListenedTo(*part()) ? copyOf(*m_owner, m_property) : nullptr;
}

// Gives the signals of the properties that are other then.
LivePart::Signals LivePart::take(const QmlObject& value, const Values& others) {
    const std::vector<QMetaProperty>& properties = partsOf(*part());
    std::vector<QVariant> before;
    // Objects are not compared: their properties are reported as changed in either case.
    for (const QMetaProperty& property : properties)
        before.push_back(isObject(property) ? QVariant() : property.read(part()));
    {
        // Listeners must not see the part between the new value and the settings put back on top
        // of it. The signals are returned for `tell` to send afterwards.
        const QSignalBlocker silent(part());
        part()->takeValue(value);
        for (const auto& [property, other] : others) {
            const QScopedValueRollback<const QObject*> writing(
                LiveParts::s_written, isObject(property) ? other.value<QObject*>() : nullptr);
            // Some are the same part in another form.
            if (isObject(property) || property.read(part()) != other)
                property.write(part(), other);
        }
    }
    forgetCopy();
    Signals changed{part()->anyChangeSignal(), part()->metaProperty("json").notifySignalIndex()};
    for (std::size_t i = 0; i < properties.size(); ++i) {
        if (isObject(properties[i]) || properties[i].read(part()) != before[i])
            changed.insert(properties[i].notifySignalIndex());
    }
    // The index of a property that has no change signal.
    changed.erase(-1);
    return changed;
}

void LivePart::tell(const Signals& changed) {
    const QMetaObject& type = *part()->metaObject();
    const QPointer<QObject> alive(this);
    // A handler may delete the part, so this is checked before each signal and once more at the
    // end.
    for (const int signal : changed) {
        if (!alive)
            return;
        m_told = signal;
        type.method(signal).invoke(part(), Qt::DirectConnection);
    }
    if (alive)
        m_told = -1;
}

QObject* LivePart::asRead(quint64 moment) const {
    // Looks for the latest copy made before the present values began. With copies made at 3 and 9
    // and a `moment` of 7, it is the one made at 3. If none is old enough, the part itself is
    // returned.
    const quint64 replaced = moment ? moment : m_replaced;
    const auto then = std::find_if(m_asRead.rbegin(), m_asRead.rend(),
                                   [&](const auto& copy) { return copy->madeAt() < replaced; });
    return then == m_asRead.rend() ? part() : then->get();
}

// Before the owner gets another value. What a binding gives comes back by that, as when one State
// follows another: the object that they have read stands for what was there before both.
void LivePart::noteReader() {
    if (!std::exchange(m_isRead, false) || (!m_asRead.empty() && source().isBound))
        return;
    constexpr std::size_t mostReaders = 8;
    // The oldest copy makes room for the new one.
    if (m_asRead.size() == mostReaders)
        m_asRead.erase(m_asRead.begin());
    m_asRead.push_back(copyOf(*m_owner, m_property));
}

bool LivePart::merge(const QmlObject& source) {
    if (!m_source)
        m_source = copyOf(*m_owner, m_property);
    // Properties of one kind cannot be read from an object of another. Without a former value,
    // just what others have set is kept.
    if (m_source && !isOfKind(*m_source))
        m_source.reset();
    Values others;
    for (const QMetaProperty& property : partsOf(*part())) {
        const bool isSet = isSetByOthers(property.propertyIndex());
        if (!isObject(property)) {
            const QVariant value = property.read(part());
            const QVariant former = m_source ? property.read(m_source.get()) : value;
            // A change of the part lasts until the source changes the same property. If the value
            // was 2 and the part has 5, a source that still has 2 leaves the 5, while one that now
            // has 3 replaces it.
            if (isSet || (value != former && former == property.read(&source)))
                others.emplace_back(property, value);
            continue;
        }
        for (LivePart* const inner : part()->m_declared.m_parts.m_all) {
            if (!inner->isFor(property.name()))
                continue;
            const std::unique_ptr<QmlObject> given = copyOf(source, property);
            QObject* const kept = inner->part();
            // The inner part merges in the same way and is kept as a whole if anything in it was
            // kept, or if others have set the property.
            if (given && inner->isOfKind(*given) && (inner->merge(*given) || isSet))
                others.emplace_back(property, QVariant(property.userType(), &kept));
        }
    }
    // The next merge has to compare with this source, not with the one before.
    if (m_source)
        m_source->takeValue(source);
    // The owner does not have the value yet, so the signals wait for `follow`.
    m_untold.merge(take(source, others));
    return !others.empty();
}

void LivePart::standInForBindings() {
    // If a binding gives the whole value, it gives each of its parts. Otherwise just those parts
    // are given that have bindings of their own in the followed object.
    const ValueSource source = this->source();
    if (source.isBound)
        return standInForAll();
    const QQmlData* const data = source.value ? QQmlData::get(source.value) : nullptr;
    for (auto* binding = data ? data->bindings : nullptr; binding;
         binding = binding->nextBinding()) {
        if (!binding->isValueTypeProxy())
            standIn(binding->targetPropertyIndex().coreIndex());
    }
}

void LivePart::standInForAll() {
    for (const QMetaProperty& property : partsOf(*part()))
        standIn(property.propertyIndex());
}

void LivePart::standIn(int property) {
    if (m_bound[property])
        return;
    m_bound[property] = true;
    (new StandIn(part(), property))->addToObject();
}

// What the property follows, and the value around this one, as the symbol is around its outline.
ValueSource LivePart::source() const {
    // If the owner is itself a live part, the answer lies in the value that the outer one follows:
    // the source of the same property there, bound also if the outer value is bound.
    const auto* const whole = qobject_cast<const QmlObject*>(m_owner);
    const LivePart* const around = whole ? whole->m_live : nullptr;
    if (!around)
        return m_values->m_declared.source(m_property.name());
    if (around->m_isScripts)
        return {};
    const ValueSource outer = around->source();
    const auto* const declared = qobject_cast<const QmlObject*>(outer.value);
    ValueSource inner = declared ? declared->m_declared.source(m_property.name()) : ValueSource();
    inner.isBound |= outer.isBound;
    return inner;
}

bool LivePart::isSetByOthers(int property) const {
    const auto* const binding = QQmlPropertyPrivate::binding(part(), QQmlPropertyIndex(property));
    return binding ? !dynamic_cast<const StandIn*>(binding) : m_bound[property];
}

void LivePart::restore(int property) {
    if (!m_owner || m_isOther || !m_source)
        return;
    const QMetaProperty restored = part()->metaObject()->property(property);
    if (!isObject(restored)) {
        // The signal of this change reaches `onPartChanged`, which writes the restored part to the
        // owner.
        restored.write(part(), restored.read(m_source.get()));
    } else {
        const std::unique_ptr<QmlObject> copy = copyOf(*m_source, restored);
        QObject* const value = copy.get();
        restored.write(part(), QVariant(restored.userType(), &value));
    }
}

// Deleting this is the quickest way to disconnect it: a loop may have read thousands of copies.
void LivePart::letGo() {
    part()->m_live = nullptr;
    delete this;
}
