/*
 * Names the type of a script value and checks values against such names. typeOf tries the plain
 * script types first, then Qt objects, then the variant behind the value, and falls back on the
 * variant's own type name. instanceOf builds on typeOf but also climbs the base classes of Qt
 * objects. logMembers serves debugging only.
 */
#include "framework/core/script_types.h"

#include "framework/base/debug.h"

#include <QMetaProperty>
#include <QQmlListReference>
#include <QRegularExpression>

namespace {

// Returns null for a type that is neither in the table nor a QML list, which lets typeOf go on
// with its later checks.
const char* variantTypeName(const QVariant& variant) {
    using Type = QMetaType;
    static const QHash<int, const char*> names{{Type::Bool, "bool"},
                                               {Type::Int, "int"},
                                               {Type::Double, "double"},
                                               {Type::QVariantMap, "object"},
                                               {Type::QStringList, "array"},
                                               {Type::QDateTime, "date"},
                                               {Type::QUrl, "url"},
                                               {Type::QRectF, "rect"},
                                               {Type::QSizeF, "size"},
                                               {Type::QPointF, "point"},
                                               {Type::QRegExp, "regexp"},
                                               {Type::QRegularExpression, "regexp"},
                                               {Type::QFont, "font"},
                                               {Type::QColor, "color"},
                                               {Type::QMatrix4x4, "matrix4x4"},
                                               {Type::QVector2D, "vector2d"},
                                               {Type::QVector3D, "vector3d"},
                                               {Type::QVector4D, "vector4d"},
                                               {Type::QQuaternion, "quaternion"}};
    return names.value(variant.userType(),
                       variant.canConvert<QQmlListReference>() ? "list" : nullptr);
}

} // namespace

QString ScriptTypes::typeOf(const QJSValue& value, bool displayName) {
    if (value.isUndefined())
        return "undefined";
    if (value.isNull())
        return "null";
    if (value.isString())
        return "string";
    if (const QObject* object = value.toQObject()) {
        // Strips the suffixes that QML adds to class names and the prefixes of Qt Quick's own
        // classes: "Button_QMLTYPE_12_QML_34" becomes "Button".
        static const QRegularExpression decoration("_QMLTYPE_\\d+|_QML_\\d+|^QQuick|^QQml");
        QString name = object->metaObject()->className();
        return displayName ? name.remove(decoration) : name;
    }
    if (value.isCallable())
        return "function";
    // Comes before isNumber so that numbers get the finer names: 1.5 gives "double", and a number
    // the engine holds as an integer gives "int".
    const QVariant variant = value.toVariant();
    if (const char* name = variantTypeName(variant))
        return name;
    if (value.isNumber())
        return "number";
    // Reached by script arrays, whose variant is a QVariantList and so not in the table.
    if (value.isArray())
        return "array";
    qCDebug(FRAMEWORK_CORE) << Q_FUNC_INFO << variant.typeName() << variant.userType();
    return variant.typeName();
}

bool ScriptTypes::instanceOf(const QJSValue& value, const QJSValue& type) {
    // A string is always taken as a type's name, never as a sample value. To ask for strings, pass
    // "string". Other values are samples: 7 stands for "int". The full class name is needed here,
    // since the loop below compares with className.
    const QString wanted = type.isString() ? type.toString() : typeOf(type, false);
    const QObject* object = value.toQObject();
    // Climbs from the object's own class to QObject, so a QQuickRectangle is also a QQuickItem.
    // For a value that is no Qt object the loop does not run.
    for (const QMetaObject* meta = object ? object->metaObject() : nullptr; meta;
         meta = meta->superClass())
        if (wanted == meta->className())
            return true;
    // Decides for values without a class: 3 matches the sample 7, but not 1.5. The check for empty
    // keeps a type without a name from matching another one.
    return !wanted.isEmpty() && typeOf(value, false) == wanted;
}

void ScriptTypes::logMembers(const QObject& object) {
    const QMetaObject* meta = object.metaObject();
    qCDebug(FRAMEWORK_CORE) << "static className" << QObject::staticMetaObject.className();
    // Counts from 0, so inherited properties are included.
    for (int i = 0; i < meta->propertyCount(); ++i) {
        const QMetaProperty property = meta->property(i);
        qCDebug(FRAMEWORK_CORE) << "property" << property.name() << "typeName"
                                << property.typeName() << "isEnumType" << property.isEnumType();
    }
    for (int i = 0; i < meta->methodCount(); ++i)
        qCDebug(FRAMEWORK_CORE) << "method" << meta->method(i).name() << "signature"
                                << meta->method(i).methodSignature();
    // Runs last because it moves `meta` up to null. Each base class is indented two spaces
    // further.
    for (QByteArray indentation; meta; meta = meta->superClass(), indentation += "  ")
        qCDebug(FRAMEWORK_CORE) << indentation.constData() << "metaObject className"
                                << meta->className();
}
