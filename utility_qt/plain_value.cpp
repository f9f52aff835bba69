/*
 * Turns values from QML or C++ into maps, lists and simple values, or into a text that says where
 * and why that failed. A value that is plain already comes back untouched; another is sorted by
 * its type and taken apart, with its members going through the same conversion again. A chain of
 * the containers being read bounds the depth and finds objects that hold themselves. A failure
 * deep inside is thrown as a refusal, gathers the names on its way out, and becomes the message in
 * the constructor.
 */
#include "utility_qt/plain_value.h"

#include <QJSValueIterator>
#include <QJsonValue>
#include <QMetaProperty>
#include <QQmlEngine>
#include <QQmlListReference>
#include <QQuaternion>
#include <QRectF>
#include <QTextCodec>
#include <QVector4D>

#include <algorithm>

namespace {

struct Refusal {
    QString path; // of names and indices, from the outermost
    QString reason;

    void stepOut(const QString& name) {
        // From the inside out, "x", "[2]" and "items" make the path "x", then "[2].x", then
        // "items[2].x": an index follows a name without a dot.
        path = path.isEmpty() || path.startsWith('[') ? name + path : name + '.' + path;
    }
};

constexpr int deepest = 100;
constexpr int mostObjects = 100'000; // each of which may make others as it is read

// Whether it is one of the forms that values get, or a list or map, whose elements are to be seen.
bool isPlainType(int type) {
    return type <= QMetaType::Double || type == QMetaType::QString ||
           type == QMetaType::QDateTime || type == QMetaType::QUuid || type == QMetaType::Nullptr ||
           type == QMetaType::Float || type == QMetaType::QStringList ||
           type == QMetaType::VoidStar || (type >= QMetaType::Long && type <= QMetaType::UChar) ||
           type == QMetaType::SChar;
}

// One element of another kind, however deep, makes the whole not plain. An empty map or list is
// plain.
bool isPlain(const QVariant& value) {
    switch (value.userType()) {
    case QMetaType::QVariantMap: {
        const auto& map = *static_cast<const QVariantMap*>(value.constData());
        return std::all_of(map.begin(), map.end(), isPlain);
    }
    case QMetaType::QVariantList: {
        const auto& list = *static_cast<const QVariantList*>(value.constData());
        return std::all_of(list.begin(), list.end(), isPlain);
    }
    default:
        return isPlainType(value.userType());
    }
}

QVariantMap members(const QPointF& point) {
    return {{"x", point.x()}, {"y", point.y()}};
}

QVariantMap members(const QSizeF& size) {
    return {{"width", size.width()}, {"height", size.height()}};
}

QVariantMap members(const QRectF& rect) {
    return {{"x", rect.x()},           {"y", rect.y()},          {"width", rect.width()},
            {"height", rect.height()}, {"left", rect.left()},    {"top", rect.top()},
            {"right", rect.right()},   {"bottom", rect.bottom()}};
}

// Of Qt's own types that QML shows as objects. Empty for any other.
QVariantMap membersOfQtType(const QVariant& value) {
    switch (value.userType()) {
    case QMetaType::QPoint:
    case QMetaType::QPointF:
        return members(value.toPointF());
    case QMetaType::QSize:
    case QMetaType::QSizeF:
        return members(value.toSizeF());
    case QMetaType::QRect:
    case QMetaType::QRectF:
        return members(value.toRectF());
    case QMetaType::QVector2D: {
        const auto vector = value.value<QVector2D>();
        return {{"x", vector.x()}, {"y", vector.y()}};
    }
    case QMetaType::QVector3D: {
        const auto vector = value.value<QVector3D>();
        return {{"x", vector.x()}, {"y", vector.y()}, {"z", vector.z()}};
    }
    case QMetaType::QVector4D: {
        const auto vector = value.value<QVector4D>();
        return {{"x", vector.x()}, {"y", vector.y()}, {"z", vector.z()}, {"w", vector.w()}};
    }
    case QMetaType::QQuaternion: {
        const auto quaternion = value.value<QQuaternion>();
        return {{"scalar", quaternion.scalar()},
                {"x", quaternion.x()},
                {"y", quaternion.y()},
                {"z", quaternion.z()}};
    }
    default:
        return {};
    }
}

QVariant textOfBytes(const QByteArray& bytes) {
    QTextCodec::ConverterState state;
    const QString text =
        QTextCodec::codecForName("UTF-8")->toUnicode(bytes.constData(), bytes.size(), &state);
    // Invalid bytes are counted in the first, those of a character cut off at the end in the
    // second. Without the check they would be replaced or lost.
    if (state.invalidChars || state.remainingChars)
        throw Refusal{{}, "holds bytes that are no text"};
    // No bytes at all give an empty text, not a null one.
    return text.isNull() ? QString("") : text;
}

// The row of a ListModel has its roles only in the engine.
bool isModelRow(const QObject& object) {
    return qstrcmp(object.metaObject()->className(), "QObject") == 0;
}

bool isQtType(int type) {
    // QGeoCoordinate gets its number at run time, above the built-in ones, and so is told by its
    // name.
    return type < QMetaType::User || qstrcmp(QMetaType::typeName(type), "QGeoCoordinate") == 0;
}

// Serves one value from start to end, since the count of objects and the chain of levels belong to
// that one walk.
class Converter {
public:
    explicit Converter(PlainValue::Stays stays) : stays_(stays) {}

    QVariant plain(const QVariant& value) {
        if (isPlain(value))
            return value;
        const int type = value.userType();
        if (type == QMetaType::QVariantMap || type == QMetaType::QVariantHash)
            return plainMap_(value.toMap());
        if (type == QMetaType::QVariantList)
            return plainList_(value.toList());
        if (type == qMetaTypeId<QJSValue>())
            return ofScript_(value.value<QJSValue>());
        if (type == qMetaTypeId<QQmlListReference>())
            return ofObjects_(value.value<QQmlListReference>());
        if (QMetaType::typeFlags(type) & QMetaType::PointerToQObject)
            return ofObject_(value.value<QObject*>());
        // Maps, lists and objects have to be handled before this test. Their numbers can lie below
        // User too, so it would take them for Qt's own types and leave their members unseen.
        if (stays_ == PlainValue::Stays::QtTypes && isQtType(type))
            return value;
        return ofValue_(value);
    }

private:
    // While its members are read. None may hold itself.
    class Level {
    public:
        Level(Converter& converter, const QObject* object) : levels_(converter.levels_) {
            // A hundred levels may be open and 100,000 objects read in all. Only objects that are
            // open now are compared, so the same one may occur twice side by side. Nothing is
            // appended before the checks, as a constructor that throws has no destructor run to
            // take it off again.
            if (levels_.size() >= deepest || (object && levels_.contains(object)) ||
                (object && ++converter.objects_ > mostObjects))
                throw Refusal{{}, "holds itself, or too much"};
            levels_.append(object);
        }
        ~Level() { levels_.removeLast(); }

    private:
        QList<const QObject*>& levels_;
    };

    QVariant plainMap_(QVariantMap map, const QObject* object = nullptr) {
        const Level level(*this, object);
        for (auto member = map.begin(); member != map.end(); ++member)
            *member = step_(member.key(), *member);
        return map;
    }

    QVariant plainList_(QVariantList list) {
        const Level level(*this, nullptr);
        for (int i = 0; i < list.size(); ++i)
            list[i] = step_('[' + QString::number(i) + ']', list[i]);
        return list;
    }

    // Rethrows the very refusal that was caught, so that each level adds its name to the same
    // path.
    QVariant step_(const QString& name, const QVariant& value) {
        try {
            return plain(value);
        } catch (Refusal& refusal) {
            refusal.stepOut(name);
            throw;
        }
    }

    QVariant ofScript_(const QJSValue& value) {
        if (value.isCallable())
            throw Refusal{{}, "is a function"}; // mostly one whose call was forgotten
        const QVariant variant = value.toVariant();
        // Given to `plain`, it would come straight back here, without end.
        if (variant.userType() == qMetaTypeId<QJSValue>())
            return {};
        QStringList way;
        // This needs the script value, as the variant no longer shows which objects are the same
        // one.
        refuseLoops_(variant, value, way);
        return plain(variant);
    }

    // The engine makes an empty map or list of an object or array that lies within itself. `way`
    // leads to the value from the outermost.
    static void refuseLoops_(const QVariant& value, const QJSValue& outermost, QStringList& way) {
        const auto look = [&](const auto& name, const QVariant& member) {
            if (member.userType() != QMetaType::QVariantMap &&
                member.userType() != QMetaType::QVariantList)
                return;
            way.append(QVariant(name).toString());
            refuseLoops_(member, outermost, way);
            way.removeLast();
        };
        if (value.userType() == QMetaType::QVariantMap) {
            const auto& map = *static_cast<const QVariantMap*>(value.constData());
            for (auto member = map.begin(); member != map.end(); ++member)
                look(member.key(), *member);
            // Only an empty one can stand for a loop that the engine cut, so one with members is
            // done.
            if (!map.isEmpty())
                return;
        } else if (value.userType() == QMetaType::QVariantList) {
            const auto& list = *static_cast<const QVariantList*>(value.constData());
            for (int i = 0; i < list.size(); ++i)
                look(i, list[i]);
            if (!list.isEmpty())
                return;
        } else {
            return;
        }
        // Walks from the outermost to the empty one and collects what lies around it. For a = {b:
        // {c: a}} the way is b, c; around lie a and a.b, and the place is a again, so "b.c" is
        // refused. An object that is really empty is none of those around it.
        QList<QJSValue> around;
        QJSValue place = outermost;
        for (const QString& name : way) {
            around.append(place);
            place = place.property(name);
        }
        const auto isPlace = [&](const QJSValue& other) { return other.strictlyEquals(place); };
        if (std::none_of(around.begin(), around.end(), isPlace))
            return;
        Refusal refusal{{}, "holds itself"};
        for (int i = way.size() - 1; i >= 0; --i)
            refusal.stepOut(around[i].isArray() ? '[' + way[i] + ']' : way[i]);
        throw refusal;
    }

    QVariant ofObjects_(const QQmlListReference& objects) {
        QVariantList list;
        for (int i = 0; i < objects.count(); ++i)
            list.append(QVariant::fromValue(objects.at(i)));
        return plainList_(list);
    }

    QVariant ofObject_(QObject* object) {
        // A null pointer becomes a null that counts as plain.
        if (!object)
            return QVariant::fromValue(nullptr);
        const QMetaObject& type = *object->metaObject();
        if (const int writer = type.indexOfMethod("toJSON()"); writer >= 0) {
            // The level stays open while the result is converted, so a toJSON that returns its own
            // object is refused and doesn't recurse.
            const Level level(*this, object);
            return plain(ofWriter_(*object, type.method(writer)));
        }
        QJSEngine* const engine = qjsEngine(object);
        if (isModelRow(*object) && engine)
            return plainMap_(ofRow_(engine->toScriptValue(object)), object);
        if (object->inherits("QQmlListModel") && engine)
            return ofRows_(*object, engine->toScriptValue(object));
        // A delegate's `model` has the row's values behind what it tells of the delegate.
        const bool isDelegateModel = object->inherits("QQmlDelegateModelItem");
        const Level level(*this, object);
        QVariantMap map;
        for (int i = isDelegateModel ? type.propertyOffset() : 0; i < type.propertyCount(); ++i) {
            const QMetaProperty property = type.property(i);
            const QString name = QString::fromUtf8(property.name());
            const QVariant value = property.read(object);
            if (value.value<QJSValue>().isCallable())
                continue; // what the object does is no part of its data
            // Every QObject has this property; it is data only where somebody has set it.
            if (name != "objectName" || !value.toString().isEmpty())
                map.insert(name, step_(name, value));
        }
        return map;
    }

    // The function may be one that QML declares.
    static QVariant ofWriter_(QObject& object, const QMetaMethod& toJson) {
        // The type given for the result must fit the declared one, or the call fails: a map in
        // this branch, a QVariant below, which is what untyped QML functions return.
        if (toJson.returnType() == QMetaType::QVariantMap) {
            QVariantMap map;
            toJson.invoke(&object, Qt::DirectConnection, Q_RETURN_ARG(QVariantMap, map));
            return map;
        }
        QVariant any;
        toJson.invoke(&object, Qt::DirectConnection, Q_RETURN_ARG(QVariant, any));
        if (!any.isValid()) // it may have thrown an exception, which the engine has logged
            throw Refusal{{}, "has a toJSON that gives nothing"};
        return any;
    }

    // The script object lists the roles along with the object's name and methods, which are left
    // out.
    static QVariantMap ofRow_(const QJSValue& row) {
        QVariantMap map;
        for (QJSValueIterator role(row); role.next();) {
            if (role.name() != "objectName" && !role.value().isCallable())
                map.insert(role.name(), role.value().toVariant());
        }
        return map;
    }

    // A row with a list in it has that as another model.
    QVariant ofRows_(const QObject& model, const QJSValue& script) {
        const Level level(*this, &model);
        QVariantList rows;
        const int count = script.property("count").toInt();
        for (int i = 0; i < count; ++i) {
            // Each row goes on as an object, which `plainList_` brings to `ofObject_` and so to
            // `ofRow_`.
            const QJSValue row = script.property("get").callWithInstance(script, {i});
            rows.append(QVariant::fromValue(row.toQObject()));
        }
        return plainList_(rows);
    }

    QVariant ofValue_(const QVariant& value) {
        const int type = value.userType();
        // Bytes come before the general conversions, since `toString` would replace what is no
        // text and never refuse it.
        if (type == QMetaType::QByteArray)
            return textOfBytes(value.toByteArray());
        if (QMetaType::typeFlags(type) & QMetaType::IsEnumeration)
            return value.toInt();
        // The types it knows have two members at least, so an empty map means another type.
        if (const QVariantMap members = membersOfQtType(value); !members.isEmpty())
            return members;
        if (const QMetaObject* const gadget = QMetaType::metaObjectForType(type);
            gadget && gadget->propertyCount() > 0 && // a font has only enumerations
            (QMetaType::typeFlags(type) & QMetaType::IsGadget))
            return ofGadget_(*gadget, value.constData());
        if (type == QMetaType::QJsonValue)
            return value.toJsonValue().toVariant();
        if (value.canConvert<QVariantList>())
            return plainList_(value.value<QVariantList>()); // toList knows few types
        if (value.canConvert<QVariantMap>())
            return plainMap_(value.value<QVariantMap>());
        const QString text = value.toString();
        // An empty text is fine from a type that has one, such as an empty URL.
        if (text.isEmpty() && !value.canConvert<QString>())
            throw Refusal{{}, QString("is a %1, which has no text").arg(value.typeName())};
        return text;
    }

    QVariant ofGadget_(const QMetaObject& type, const void* gadget) {
        // A gadget is a value without an identity, so it counts for the depth but isn't looked for
        // among those open.
        const Level level(*this, nullptr);
        QVariantMap map;
        for (int i = 0; i < type.propertyCount(); ++i) {
            const QString name = QString::fromUtf8(type.property(i).name());
            map.insert(name, step_(name, type.property(i).readOnGadget(gadget)));
        }
        return map;
    }

    const PlainValue::Stays stays_;
    // The objects being read, from the outermost; maps, lists and gadgets stand in it as null.
    QList<const QObject*> levels_;
    int objects_ = 0;
};

} // namespace

PlainValue::PlainValue(const QVariant& given, Stays stays) {
    try {
        value_ = Converter(stays).plain(given);
    } catch (const Refusal& refusal) {
        // Gives, for example, "items[2].x is a function", or "The value is a function" for the
        // outermost. `value_` isn't assigned then.
        refusal_ = (refusal.path.isEmpty() ? "The value" : refusal.path) + ' ' + refusal.reason;
    }
}

// A typed array shows part of a buffer: with an offset of 4 and a length of 8 it is bytes 4 to 11.
// What has no such buffer, like a plain object, gives an invalid variant.
QVariant PlainValue::bytesOfView(const QJSValue& value) {
    const QVariant buffer = value.property("buffer").toVariant();
    const QJSValue length = value.property("byteLength");
    if (buffer.userType() != QMetaType::QByteArray || !length.isNumber())
        return {};
    const int start = value.property("byteOffset").toInt();
    // An empty view gives an empty array that isn't null, which differs from the invalid variant
    // above.
    return length.toInt() > 0 ? buffer.toByteArray().mid(start, length.toInt()) : QByteArray("");
}
