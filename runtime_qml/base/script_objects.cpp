/*
 * Creates QML objects from C++ by type name, and writes values and objects out as text for logs. A
 * creation compiles a source that holds just the imports and an empty declaration of the type,
 * then sets the properties one by one between beginCreate and completeCreate, so that the object
 * sees them before it is completed. The compiled component goes back to the engine after a
 * success, to be found by the next call with the same source. After a failure, object and
 * component are both dropped.
 */
#include "runtime_qml/base/script_objects.h"

#include "runtime_qml/base/script_references.h"
#include "utility_qt/debug_utility.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"
#include "utility_qt/secret_utility.h"

#include <QQmlComponent>
#include <QQmlContext>
#include <QQmlProperty>
#include <QRegularExpression>
#include <QScopedValueRollback>

#include <memory>
#include <optional>

namespace {

// Literals first, then objects and arrays, as the engine applies a declaration: a `json` may need
// the `url` beside it. What is undefined is not set.
QStringList inOrderOfDeclaration(const QVariantMap& properties) {
    QStringList literals;
    QStringList composites;
    // The map is walked in the order of its keys, so each group is sorted by name: `json` (a map),
    // `name` and `url` (strings) come out as name, url, json. A QStringList counts as a literal.
    for (auto entry = properties.begin(); entry != properties.end(); ++entry) {
        const int type = entry->userType();
        if (type == QMetaType::QVariantMap || type == QMetaType::QVariantList)
            composites += entry.key();
        else if (entry->isValid())
            literals += entry.key();
    }
    return literals + composites;
}

// The name of the first property that could not be written, if any.
std::optional<QString> writeProperties(QObject* object, const QVariantMap& properties,
                                       QQmlContext* context) {
    // It goes back to the former value, not to false: if a setter creates another object in turn,
    // the flag must still be set when that is done.
    const QScopedValueRollback setting(QmlUtility::isSettingProperties, true);
    for (const QString& name : inOrderOfDeclaration(properties)) {
        // What was written before the refused property stays written, so the caller has to discard
        // the object.
        if (!QQmlProperty(object, name, context).write(properties[name]))
            return name;
    }
    return {};
}

// Compiling takes ten times as long as creating, so components that worked wait among the engine's
// children, named by their source. One in use is taken out: it makes one object at a time.
std::unique_ptr<QQmlComponent> takeComponent(QQmlEngine* engine, const QString& source) {
    if (auto* kept = engine->findChild<QQmlComponent*>(source, Qt::FindDirectChildrenOnly)) {
        // Once it has left the engine, findChild no longer sees it. A nested call for the same
        // source, say from a setter, thus compiles a component of its own, and later two may wait
        // under one name.
        kept->setParent(nullptr);
        return std::unique_ptr<QQmlComponent>(kept);
    }
    auto component = std::make_unique<QQmlComponent>(engine);
    // This name is the key by which findChild looks for the component when it is back with the
    // engine.
    component->setObjectName(source);
    component->setData(source.toUtf8(), engine->baseUrl());
    return component;
}

} // namespace

QString QmlUtility::toQmlString(const QVariant& value) {
    // An invalid variant counts as null too, so this test has to come first.
    if (!value.isValid())
        return "undefined";
    if (value.isNull())
        return "null";
    switch (value.userType()) {
    case QMetaType::Bool:
    case QMetaType::Short:
    case QMetaType::UShort:
    case QMetaType::Int:
    case QMetaType::UInt:
    case QMetaType::Long:
    case QMetaType::ULong:
    case QMetaType::LongLong:
    case QMetaType::ULongLong:
    case QMetaType::Double:
        return value.toString();
    case QMetaType::QVariantMap:
        // A map within a value becomes JSON, while the outermost one gets a line for each entry: a
        // `v` that holds a list with the map {"k": 1} reads `v: [{"k":1}]`.
        return JsonUtility::toString(value.toMap());
    case QMetaType::QVariantList:
    case QMetaType::QStringList:
        // As a list of variants, the strings of a QStringList get their quotes from the String
        // case: ["a", "b"].
        return toQmlString(value.toList());
    case QMetaType::QString:
        return '"' + value.toString().replace('"', "\\\"") + '"';
    case QMetaType::VoidStar:
        return "null";
    case QMetaType::QObjectStar:
        return "<QObject>";
    default:
        // A type that has no conversion to text ends up as an empty pair of quotes.
        return '"' + value.toString() + '"';
    }
}

QString QmlUtility::toQmlString(const QVariantMap& properties) {
    QString text = "{\r\n";
    for (auto entry = properties.begin(); entry != properties.end(); ++entry)
        text += "  " + entry.key() + ": " + toQmlString(entry.value()) + "\r\n";
    return text + "}\r\n";
}

QString QmlUtility::toQmlString(const QVariantList& list) {
    QStringList items;
    for (const QVariant& item : list)
        items += toQmlString(item);
    return '[' + items.join(", ") + ']';
}

void QmlUtility::dumpObject(const QObject* object) {
    // The dump is not free of effects, since reading a property may create a wrapper. So nothing
    // is read unless it will be logged.
    if (!CATEGORY_UTILITY().isDebugEnabled())
        return;
    auto* subject = const_cast<QObject*>(object); // for two queries that Qt declares without const
    if (const QQmlContext* context = QQmlEngine::contextForObject(object))
        qCDebug(CATEGORY_UTILITY) << "QmlContext:name" << context->nameForObject(subject);
    else
        qCDebug(CATEGORY_UTILITY) << "No QML engine object context";
    const bool scripts = QQmlEngine::objectOwnership(subject) == QQmlEngine::JavaScriptOwnership;
    qCDebug(CATEGORY_UTILITY) << (scripts ? "QmlEngine::JavaScript ownership"
                                          : "QmlEngine::C++ ownership");
    DebugUtility::dumpObject("QmlUtility", object,
                             [](const QObject* owner, const QMetaProperty& property) {
                                 const QVariant value = property.read(owner);
                                 ScriptReferences::announce(value.value<QObject*>(), owner);
                                 return value;
                             });
}

QObject* QmlUtility::createObject(QQmlEngine* engine, const QStringList& imports,
                                  const QString& typeName, const QVariant& parameters,
                                  QObject* parent) {
    if (!engine) {
        qCCritical(CATEGORY_UTILITY) << Q_FUNC_INFO << "Null QML engine";
        return nullptr;
    }
    // The name is all that is compiled. Values never become source text, where they could run.
    static const QRegularExpression identifier("\\A[A-Z][A-Za-z0-9_]*\\z");
    // The pattern ends in \z because $ would also match before a final line break. `Item` passes,
    // while `Item {}` and a qualified `Quick.Item` do not.
    if (!identifier.match(typeName).hasMatch()) {
        qCCritical(CATEGORY_UTILITY) << Q_FUNC_INFO << "Invalid type name" << typeName;
        return nullptr;
    }
    // For the import "QtQuick 2.2" and the type `Item` this becomes an import line, a blank line
    // and `Item {`, closed on the next line. The text is also the key of the kept component, so
    // the same imports in another order compile anew.
    QString source = "\r\n";
    for (const QString& import : imports)
        source += "import " + import + "\r\n";
    source += "\r\n" + typeName + ' ' + toQmlString(QVariantMap());

    std::unique_ptr<QQmlComponent> component = takeComponent(engine, source);
    // Neither state means that it is still loading. Nothing waits for that: no object is made, and
    // the call returns null.
    if (!component->isError() && !component->isReady())
        qCCritical(CATEGORY_UTILITY) << Q_FUNC_INFO << "Component not ready";

    const QVariant given = JsonUtility::unwrapped(parameters); // the objects in it stay objects
    const QVariantMap properties =
        given.userType() == QMetaType::QVariantMap ? given.toMap() : PlainValue(given).map();
    std::unique_ptr<QObject> object;
    std::optional<QString> refused;
    if (component->isReady())
        object.reset(component->beginCreate(engine->rootContext()));
    // The object exists but is not complete yet, so what it does on completion already finds these
    // values.
    if (object) {
        refused = writeProperties(object.get(), properties, engine->rootContext());
        // A creation that has begun must be completed even if a property was refused, before the
        // component can go.
        component->completeCreate();
    }
    // Returning from here deletes the object first and then its component, as they were declared
    // in the opposite order. The component is not kept, so a further attempt compiles the source
    // again.
    if (!object || refused || component->isError()) {
        qCDebug(CATEGORY_UTILITY) << Q_FUNC_INFO << imports << typeName
                                  << SecretUtility::masked("parameters", properties);
        qCDebug(CATEGORY_UTILITY) << Q_FUNC_INFO << "baseUrl:" << engine->baseUrl();
        qCDebug(CATEGORY_UTILITY) << Q_FUNC_INFO << source;
        for (const QQmlError& error : component->errors())
            qCCritical(CATEGORY_UTILITY)
                << Q_FUNC_INFO << "Col:" << error.column() << "Line:" << error.line()
                << "Desc:" << error.description();
        if (refused)
            qCCritical(CATEGORY_UTILITY)
                << Q_FUNC_INFO << "Cannot assign to property" << *refused << "of" << typeName;
        return nullptr;
    }
    // Only now can it be found again, as its creation is finished.
    component.release()->setParent(engine);
    if (parent)
        object->setParent(parent);
    else
        QQmlEngine::setObjectOwnership(object.get(), QQmlEngine::JavaScriptOwnership);
    return object.release();
}
