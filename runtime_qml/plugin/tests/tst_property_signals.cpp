// Sets each property of each type, and calls each of its methods, and looks for properties that
// then read differently although their signal was silent: bindings would show the old value. The
// other way round, what is written as it was read tells nothing, or two objects that follow each
// other would go on without end.

#include <QColor>
#include <QDateTime>
#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QMetaMethod>
#include <QMetaProperty>
#include <QQmlComponent>
#include <QQmlEngine>
#include <QQmlListReference>
#include <QRegularExpression>
#include <QTest>
#include <QUrl>

#include <map>
#include <set>

namespace {

// Knows which signals of any object have come.
class Listener : public QObject {
    Q_OBJECT

public:
    explicit Listener(QObject* object) {
        const QMetaObject& type = *object->metaObject();
        const QMetaMethod slot = metaObject()->method(metaObject()->indexOfSlot("hear()"));
        for (int i = 0; i < type.methodCount(); ++i) {
            if (type.method(i).methodType() == QMetaMethod::Signal)
                connect(object, type.method(i), this, slot);
        }
    }
    bool hasHeard(int signal) const { return m_heard.contains(signal); }
    bool hasHeardAny() const { return !m_heard.empty(); }

private slots:
    void hear() { m_heard.insert(senderSignalIndex()); }

private:
    std::set<int> m_heard;
};

// For a type that several can stand for.
const std::map<QByteArray, QByteArray> examples{{"QmlGeometry", "QmlPoint"},
                                                {"QmlSymbol", "QmlSimpleMarkerSymbol"},
                                                {"QmlMarkerSymbol", "QmlSimpleMarkerSymbol"},
                                                {"QmlFillSymbol", "QmlSimpleFillSymbol"},
                                                {"QmlLineSymbol", "QmlSimpleLineSymbol"},
                                                {"QmlRenderer", "QmlSimpleRenderer"}};

// The value has the time in it.
constexpr char excepted[] = "Geodatabase.registerParameters";

// These tell something when they are written as they were read.
const std::set<QString> repeated{
    "Geodatabase.path", // looks for the file once more, as the next ones do
    "KartixLocalTiledLayer.path",
    "KartixLocalTiledLayer.url",
    "KartixLocalTiledLayer.credentials",
    "Map.fullExtent",      // moves the view there
    "Map.keyboardEnabled", // is switched on by whoever listens to keys
    "Point.point",         // as `setXY` does
    "Point.vector2D",
    "Point.vector3D",
    "Point.vector4D",
    "SpatialReference.unit", // makes it a local system
    // These give another form of what they were given.
    "ClosestFacilityTaskParameters.json",
    "Envelope.rect",
    "Line.startXYZ",
    "MapServiceLayerInfo.parentLayer",
    "ServiceAreaTaskParameters.json",
};

} // namespace

class TestPropertySignals : public QObject {
    Q_OBJECT

private slots:
    void initTestCase() {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
        QSKIP("Builds with a sanitizer describe no types.");
#endif
        QFile description(qEnvironmentVariable("QML2_IMPORT_PATH") +
                          "/Kartix/Velmora/Runtime/plugins.qmltypes");
        QVERIFY(description.open(QIODevice::ReadOnly));
        static const QRegularExpression className("name: \"(\\w+)\""),
            typeName("exports: \\[\\s*\"Kartix.Velmora.Runtime/(\\w+)");
        for (const QString& part : QString(description.readAll()).split("    Component {")) {
            const QString name = typeName.match(part).captured(1);
            if (!name.isEmpty() && !part.contains("isCreatable: false"))
                m_types[className.match(part).captured(1).toUtf8()] = name;
        }
        QVERIFY(m_types.size() > 100);
    }

    void tell_data() {
        QTest::addColumn<QByteArray>("name");
        for (const auto& [name, type] : m_types) {
            if (!type.isEmpty())
                QTest::newRow(qPrintable(type)) << name;
        }
    }

    void tell() {
        QFETCH(QByteArray, name);
        QObject* const object = make(name);
        QVERIFY(object);
        const QMetaObject& type = *object->metaObject();
        for (const int variant : {0, 1}) {
            for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i) {
                const QMetaProperty property = type.property(i);
                const QVariant value =
                    property.isEnumType()
                        ? property.enumerator().value(variant + 1)
                        : argument(property.typeName(), property.userType(), variant);
                if (property.isWritable() && value.isValid())
                    check(*object, property.name(), [&] { property.write(object, value); });
            }
            for (int i = QObject::staticMetaObject.methodCount(); i < type.methodCount(); ++i) {
                const QMetaMethod method = type.method(i);
                QJSValueList arguments;
                for (int j = 0; j < method.parameterCount(); ++j)
                    arguments << m_engine.toScriptValue(
                        argument(method.parameterTypes()[j], method.parameterType(j), variant));
                if (method.methodType() != QMetaMethod::Signal && method.name() != "dump")
                    check(*object, method.methodSignature(), [&] {
                        const QJSValue script = m_engine.newQObject(object);
                        script.property(QString(method.name())).callWithInstance(script, arguments);
                    });
            }
        }
        delete object;
    }

    void writeAsRead_data() {
        tell_data();
    }

    void writeAsRead() {
        QFETCH(QByteArray, name);
        QObject* const object = make(name);
        QVERIFY(object);
        const QMetaObject& type = *object->metaObject();
        QStringList told;
        for (const int variant : {-1, 0}) { // as it begins, and with a value
            for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i) {
                const QMetaProperty property = type.property(i);
                if (!property.isWritable() || type.indexOfProperty(property.name()) != i)
                    continue;
                if (variant >= 0 && !property.isEnumType())
                    property.write(object,
                                   argument(property.typeName(), property.userType(), variant));
                QVariant value = property.read(object);
                if (value.userType() == QMetaType::QVariantMap && value.toMap().isEmpty())
                    continue; // as JSON reads that can only be written
                if (auto* const part = value.value<QObject*>(); part && !part->parent()) {
                    QObject* const copy = m_engine.toScriptValue(part).toQObject(); // as scripts do
                    copy->setParent(this);
                    value = QVariant(property.userType(), &copy);
                }
                const Listener listener(object);
                property.write(object, value);
                const QString member =
                    QString("%1.%2").arg(QTest::currentDataTag(), property.name());
                if (listener.hasHeardAny() && !repeated.contains(member))
                    told << property.name();
            }
        }
        told.removeDuplicates();
        delete object;
        QCOMPARE(told.join(" "), QString());
    }

private:
    QObject* make(const QByteArray& name) {
        QQmlComponent component(&m_engine);
        component.setData("import Kartix.Velmora.Runtime 1.0\n" + m_types[name].toUtf8() + " {}",
                          {});
        QObject* const object = component.create();
        if (object)
            QQmlEngine::setObjectOwnership(object, QQmlEngine::CppOwnership);
        return object;
    }

    QVariant argument(const QByteArray& typeName, int type, int variant) {
        if (typeName.endsWith('*')) {
            const QByteArray name = typeName.chopped(1);
            const auto example = examples.find(name);
            QObject* const object = make(example == examples.end() ? name : example->second);
            if (!object)
                return {};
            object->setParent(this);
            for (const char* lesser : {"x", "y", "xMin", "yMin", "size", "width"})
                set(*object, lesser, 3 + variant);
            for (const char* greater : {"xMax", "yMax"})
                set(*object, greater, 9 + variant);
            set(*object, "wkid", variant ? 3857 : 4326);
            return QVariant::fromValue(object);
        }
        switch (type) {
        case QMetaType::Bool:
            return variant == 0;
        case QMetaType::QString:
            return QString("text%1").arg(variant);
        case QMetaType::QStringList:
            return QStringList{"a", QString::number(variant)};
        case QMetaType::QVariantMap:
            return QVariantMap{{"a", variant}};
        case QMetaType::QVariantList:
            return QVariantList{1, variant};
        case QMetaType::QColor:
            return QColor(10 + variant, 20, 30);
        case QMetaType::QUrl:
            return QUrl(QString("file:///none%1").arg(variant));
        case QMetaType::QDateTime:
            return QDateTime::fromMSecsSinceEpoch(1'000'000'000'000 + variant);
        case QMetaType::Int:
        case QMetaType::Double:
        case QMetaType::Float:
        case QMetaType::QVariant:
            return 2 + variant;
        default:
            return {};
        }
    }

    static void set(QObject& object, const char* name, int value) {
        if (object.metaObject()->indexOfProperty(name) >= 0)
            object.setProperty(name, value);
    }

    // Not by a script: the engine's lists of texts crash it after some thousands of reads.
    QJsonValue read(QObject& object, const QMetaProperty& property) {
        if (const QQmlListReference list(&object, property.name(), &m_engine); list.isValid()) {
            QJsonArray elements;
            for (int i = 0; i < list.count(); ++i)
                elements << jsonOf(list.at(i));
            return elements;
        }
        const QVariant value = property.read(&object);
        if (auto* const part = value.value<QObject*>())
            return jsonOf(part);
        if (property.isEnumType())
            return value.toInt();
        const bool isList = value.userType() >= QMetaType::User && value.canConvert<QVariantList>();
        return QJsonValue::fromVariant(isList ? value.value<QVariantList>() : value);
    }

    QJsonValue jsonOf(QObject* object) {
        QVariantMap json;
        if (object && QQmlEngine::objectOwnership(object) == QQmlEngine::JavaScriptOwnership)
            m_engine.newQObject(object); // leaves it to the collector
        if (object && object->metaObject()->indexOfMethod("toJSON()") >= 0)
            QMetaObject::invokeMethod(object, "toJSON", Q_RETURN_ARG(QVariantMap, json));
        return QJsonValue::fromVariant(json);
    }

    std::map<int, QJsonValue> values(QObject& object) {
        std::map<int, QJsonValue> values;
        const QMetaObject& type = *object.metaObject();
        for (int i = QObject::staticMetaObject.propertyCount(); i < type.propertyCount(); ++i) {
            const char* const name = type.property(i).name();
            // One that a derived type has declared anew counts there. Whoever reads `json` follows
            // the signals of all the others (`followedJson`).
            if (type.property(i).hasNotifySignal() && type.indexOfProperty(name) == i &&
                qstrcmp(name, "json") != 0)
                values[i] = read(object, type.property(i));
        }
        return values;
    }

    static QString textOf(const QJsonValue& value) {
        return QJsonDocument(QJsonArray{value}).toJson(QJsonDocument::Compact).left(99);
    }

    template <class Call>
    void check(QObject& object, const char* what, Call call) {
        const Listener listener(&object); // first, as reading some lists lets answers in
        const auto before = values(object);
        call();
        const auto after = values(object);
        for (const auto& [i, value] : before) {
            const QMetaProperty property = object.metaObject()->property(i);
            const QString name = QString("%1.%2").arg(QTest::currentDataTag(), property.name());
            QVERIFY2(after.at(i) == value || listener.hasHeard(property.notifySignalIndex()) ||
                         name == excepted,
                     qPrintable(QString("%1, after %2: %3, then %4")
                                    .arg(name, what, textOf(value), textOf(after.at(i)))));
        }
    }

    QQmlEngine m_engine;
    std::map<QByteArray, QString> m_types; // by class
};

QTEST_MAIN(TestPropertySignals)
#include "tst_property_signals.moc"
