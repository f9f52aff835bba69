#include "utility_qt/variant_objects.h"

#include <QGuiApplication>
#include <QHash>
#include <QJSValue>
#include <QMetaProperty>
#include <QQmlEngine>
#include <QQuickItem>
#include <QSet>
#include <QThread>
#include <QWindow>
#include <private/qqmldata_p.h>
#include <private/qquickstate_p_p.h>
#include <private/qv4engine_p.h>
#include <private/qv4mm_p.h>
#include <private/qv4object_p.h>
#include <private/qv4qobjectwrapper_p.h>
#include <private/qv4scopedvalue_p.h>

#include <algorithm>
#include <typeindex>
#include <unordered_map>
#include <vector>

namespace {

using Properties = QList<QMetaProperty>;

// The properties of an object that give what it holds in variants. Only of types whose getters do
// nothing else: while the collector works, no script may run.
const Properties& variantsOf(const QObject& object) {
    static const QHash<QByteArray, QList<QByteArray>> holders{
        {"QQuickItemView", {"model"}},
        {"QQuickPathView", {"model"}},
        {"QQuickTableView", {"model"}},
        {"QQuickRepeater", {"model"}},
        {"QQmlInstantiator", {"model"}},
        {"QQmlDelegateModel", {"model"}},
        {"QQuickComboBox", {"model"}},
        {"QQuickTumbler", {"model"}},
        {"QDeclarativeGeoMapItemView", {"model"}},
        {"QQmlTableModel", {"rows"}},
        {"QQuickBehavior", {"targetValue"}},
        {"QQuickPropertyAction", {"value"}},
        {"QQuickPropertyAnimation", {"from", "to"}},
    };
    static std::unordered_map<std::type_index, Properties> known;
    if (const auto found = known.find(typeid(object)); found != known.end())
        return found->second;
    // What is left of an object in its destructors still has the meta-object of the whole.
    static const Properties none;
    if (QQmlData::wasDeleted(&object))
        return none;
    const QMetaObject* type = object.metaObject();
    while (type && !holders.contains(type->className()))
        type = type->superClass();
    Properties& properties = known[typeid(object)];
    for (const QByteArray& name : type ? holders[type->className()] : QList<QByteArray>())
        properties.append(type->property(type->indexOfProperty(name)));
    return properties;
}

const QObject& outermost(const QObject& object) {
    const QObject* outer = &object;
    while (outer->parent())
        outer = outer->parent();
    return *outer;
}

bool isInItem(const QObject& object) {
    const auto* const item = dynamic_cast<const QQuickItem*>(&object);
    return item && item->parentItem();
}

// Marks what waits on the stack, and all that this refers to. The stack's own function is private,
// but an explicit instantiation may name it.
void drain(QV4::MarkStack& stack);
template <void (QV4::MarkStack::*function)()>
struct Drain {
    friend void drain(QV4::MarkStack& stack) { (stack.*function)(); }
};
template struct Drain<&QV4::MarkStack::drain>;

// Marks what the variants refer to. They may name objects that have been destroyed, so only those
// are looked at that the engine knows as living.
class Marker {
public:
    explicit Marker(QV4::MarkStack& stack) : stack_(stack) {
        std::vector<const QV4::QObjectWrapper*> mortalRoots;
        QSet<const QObject*> roots;
        QV4::MemoryManager& memory = *stack.engine()->memoryManager;
        for (auto value = memory.m_weakValues->begin(); value != memory.m_weakValues->end();
             ++value) {
            auto* const wrapper = (*value).as<QV4::QObjectWrapper>();
            const QObject* const object = wrapper ? wrapper->object() : nullptr;
            if (!object)
                continue;
            const QObject& outer = outermost(*object);
            const bool isMortal = !QQmlData::keepAliveDuringGarbageCollection(&outer);
            if (isMortal)
                mortal_.insert(object);
            if (!isMortal || QQmlData::keepAliveDuringGarbageCollection(object))
                wrapper->mark(&stack);
            if (outer.isWindowType() || isInItem(outer) ||
                outer.thread() != QThread::currentThread())
                continue;
            if (!isMortal)
                roots.insert(&outer);
            else if (object == &outer)
                mortalRoots.push_back(wrapper);
        }
        if (mortal_.isEmpty())
            return;
        for (const QObject* const root : roots)
            search_(*root);
        for (const QWindow* const window : QGuiApplication::allWindows())
            search_(*window);

        // The others are searched only if a script or a variant keeps them, which shows once all
        // else has been marked. Otherwise two that name each other would stay for ever.
        memory.m_persistentValues->mark(&stack);
        const auto isKept = [](const auto* root) { return root->d()->isMarked(); };
        for (auto next = mortalRoots.begin(), end = next; next != mortalRoots.end();) {
            drain(stack);
            end = std::partition(next, mortalRoots.end(), isKept);
            if (next == end)
                break;
            for (; next != end; ++next)
                search_(*(*next)->object());
        }
    }

private:
    void search_(const QObject& object) {
        for (const QMetaProperty& property : variantsOf(object))
            mark_(property.read(&object));
        if (const auto* const state = dynamic_cast<const QQuickState*>(&object)) {
            const auto* const details =
                static_cast<const QQuickStatePrivate*>(QObjectPrivate::get(state));
            for (const QQuickSimpleAction& former : details->revertList)
                mark_(former.value());
        }
        for (const QObject* const child : object.children()) {
            // It is null while a destructor deletes the children.
            if (child && !child->isWindowType() && !isInItem(*child))
                search_(*child);
        }
        if (const auto* const item = dynamic_cast<const QQuickItem*>(&object)) {
            for (const QQuickItem* const child : item->childItems())
                search_(*child);
        }
    }

    void mark_(const QVariant& value) {
        const int type = value.userType();
        if (type == QMetaType::QVariantList) {
            for (const QVariant& element : *static_cast<const QVariantList*>(value.constData()))
                mark_(element);
        } else if (type == QMetaType::QVariantMap) {
            for (const QVariant& member : *static_cast<const QVariantMap*>(value.constData()))
                mark_(member);
        } else if (QMetaType::typeFlags(type) & QMetaType::PointerToQObject) {
            auto* const object = *static_cast<QObject* const*>(value.constData());
            if (!mortal_.contains(object))
                return;
            QV4::QObjectWrapper::markWrapper(object, &stack_);
            QV4::QObjectWrapper::markWrapper(const_cast<QObject*>(&outermost(*object)), &stack_);
        }
    }

    QV4::MarkStack& stack_;
    QSet<const QObject*> mortal_; // what the collector may delete
};

} // namespace

// A script object that the engine keeps. The collector asks it, as any other, what it refers to.
namespace QV4 {
namespace Heap {

struct VariantObjects : Object {
    static void markObjects(Base* self, MarkStack* stack) {
        Object::markObjects(self, stack);
        const Marker marker(*stack);
    }
};

} // namespace Heap

struct VariantObjects : Object {
    V4_OBJECT2(VariantObjects, Object)
};

DEFINE_OBJECT_VTABLE(VariantObjects);

} // namespace QV4

void VariantObjects::protect(QQmlEngine& engine) {
    constexpr char keeper[] = "_kartixVariantObjects"; // perhaps by another plugin's copy
    if (engine.property(keeper).isValid() || engine.thread() != qApp->thread())
        return;
    QV4::ExecutionEngine* const v4 = engine.handle();
    QV4::Scope scope(v4);
    const QV4::ScopedObject object(scope, v4->memoryManager->allocate<QV4::VariantObjects>());
    engine.setProperty(keeper, QVariant::fromValue(QJSValue(v4, object.asReturnedValue())));
}
