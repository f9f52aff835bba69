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

#include <typeindex>
#include <unordered_map>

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
    const auto [found, isNew] = known.try_emplace(typeid(object));
    if (isNew) {
        const QMetaObject* type = object.metaObject();
        while (type && !holders.contains(type->className()))
            type = type->superClass();
        if (type) {
            for (const QByteArray& name : holders[type->className()])
                found->second.append(type->property(type->indexOfProperty(name)));
        }
    }
    return found->second;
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

// Marks what the variants refer to. They may name objects that have been destroyed, so only those
// are looked at that the engine knows as living.
class Marker {
public:
    explicit Marker(QV4::MarkStack& stack) : stack_(stack) {
        QList<const QObject*> roots;
        QV4::PersistentValueStorage& known = *stack.engine()->memoryManager->m_weakValues;
        for (auto value = known.begin(); value != known.end(); ++value) {
            const auto* const wrapper = (*value).as<QV4::QObjectWrapper>();
            const QObject* const object = wrapper ? wrapper->object() : nullptr;
            if (!object)
                continue;
            if (!QQmlData::keepAliveDuringGarbageCollection(&outermost(*object)))
                mortal_.insert(object);
            else if (!object->parent() && !object->isWindowType() && !isInItem(*object))
                roots.append(object);
        }
        if (mortal_.isEmpty())
            return;
        for (const QObject* const root : roots)
            search_(*root);
        for (const QWindow* const window : QGuiApplication::allWindows())
            search_(*window);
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
