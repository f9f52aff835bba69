#pragma once

#include "runtime_qml/geometry/qml_geometry.h"
#include "runtime_qt/symbols/graphics/feature.h"

namespace VorlRuntimeQt {
class Field;
}

// The QML type Feature is a geometry with named attribute values. One that a layer has made and
// removed reads as empty, and writes and emits nothing. One that was read from a table stays as it
// is when the table deletes its row.
class QmlFeature : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(QString uniqueId READ uniqueId NOTIFY uniqueIdChanged)
    Q_PROPERTY(QVariant attributeNames READ attributeNames NOTIFY attributesChanged)
    Q_PROPERTY(
        QVariant attributes READ readAttributes WRITE writeAttributes NOTIFY attributesChanged)
    Q_PROPERTY(QVariant typedAttributes READ typedAttributes WRITE writeTypedAttributes NOTIFY
                   attributesChanged)
    Q_PROPERTY(QmlGeometry* geometry READ geometry WRITE setGeometry NOTIFY geometryChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    explicit QmlFeature(QObject* parent = nullptr)
        : QmlObject(parent), m_feature(new VorlRuntimeQt::Feature(this)) {}

    // The feature, which may be null, stays its owner's.
    QmlFeature(VorlRuntimeQt::Feature* feature, QObject* parent,
               WrapperCaching caching = WrapperCachingDisabled)
        : QmlObject(parent, caching), m_feature(feature) {}

    VorlRuntimeQt::Feature* rtFeature() const { return m_feature; }
    QObject* rtObject() const override { return m_feature; }

    // A new feature, read from the JSON.
    static VorlRuntimeQt::Feature* rtFeature(const QVariantMap& json, QObject* parent);

    // JSON as a script sees it. The list skips null features.
    static QVariantMap toVariantMap(const VorlRuntimeQt::Feature* feature,
                                    const VorlRuntimeQt::SpatialReference& spatialReference);
    static QVariantList toVariantList(const QList<VorlRuntimeQt::Feature*>& features);
    using QmlObject::toVariantMap;

    QString toJsonString() const override { return m_feature ? m_feature->toJson() : QString(); }
    QVariantMap json() const override;
    void setJson(const QVariantMap& json) override;

    // The object id, as a decimal text. "-1" until the feature has one.
    QString uniqueId() const { return QString::number(m_feature ? m_feature->uniqueId() : -1); }

    // Copied when it is read and when it is written, so set it again after a change. It is null
    // until the feature has one. Writing null leaves it as it is.
    QmlGeometry* geometry() const;
    virtual void setGeometry(QmlGeometry* geometry);

    // In alphabetical order, with all capital letters before the small ones.
    QStringList attributeNames() const {
        return m_feature ? m_feature->attributeNames() : QStringList();
    }
    // The values by their names, copied when they are read. Writing replaces all of them, but what
    // no attribute can be, such as an object, raises an error, and changes nothing under its name.
    // Whole numbers beyond 2^53, which a script would round, are texts. A table takes them back. It
    // and a service give dates as milliseconds since 1970, for `new Date(...)`; days need the
    // guide's `noonOf`, too.
    QVariantMap attributes() const;
    QVariant readAttributes() const;
    // Whether a script has changed what it got by its last read of `attributes` or `geometry`,
    // which are copies.
    bool isLastCopyChanged() const;
    // What a script assigns, which may also be the row of a model.
    void writeAttributes(const QVariant& attributes);
    void writeTypedAttributes(const QVariant& attributes);
    virtual void setAttributes(const QVariantMap& attributes);

    // One value, whose name may be in any letter case. Undefined if there is none,
    // which is not the same as null.
    Q_INVOKABLE QVariant attributeValue(const QString& fieldName) const;
    // Changes or adds one value. The letter case of the name counts. A feature that came from a
    // table changes there only once it is given back to the table. What no attribute can be, such
    // as undefined or an object, raises an error, and changes nothing.
    Q_INVOKABLE void setAttributeValue(const QString& fieldName, const QVariant& value);
    // The letter case of the name counts.
    Q_INVOKABLE void removeAttribute(const QString& fieldName);

    // The `attributes`, each converted to the type of its field where the feature comes from a
    // table. A value that does not convert stays as it is.
    QVariantMap typedAttributes() const;
    virtual void setTypedAttributes(const QVariantMap& attributes) { setAttributes(attributes); }
    // One value, converted to the type of its field where the feature comes from a table.
    Q_INVOKABLE QVariant typedAttributeValue(const QString& fieldName) const;

signals:
    void uniqueIdChanged();
    void attributesChanged();
    void geometryChanged();

protected:
    // A feature that belongs to a table gives the table's field of that name. Empty for none.
    virtual VorlRuntimeQt::Field field(const QString& name) const;

    // Whether the runtime feature tells of its changes, so that the setters need not.
    virtual bool followsRuntime() const { return false; }

    // After the feature has been replaced as a whole.
    virtual void emitAllChanged() { emitPropertiesChanged(); }

    // The values in the form that attributes have. Of what has none, the feature keeps what it has.
    // The text names these, if there are any.
    QString makeStorable(QVariantMap& values) const;
    // Raises an error for what a feature has left out of what it was given, if anything.
    void tellLeftOut(const QString& leftOut);
    // Names it. Empty if there is nothing.
    virtual QString leftOut(const QVariantMap& json) const;
    static QString attributesLeftOut(const QVariantMap& given,
                                     const VorlRuntimeQt::Feature& feature);

private slots:
    void readRowAgain();

private:
    void followRow(const QVariant& attributes);
    void tell(void (QmlFeature::*changed)());
    void onCopyRead(QmlObject* copy) override;

    const QPointer<VorlRuntimeQt::Feature> m_feature;
    QPointer<QObject> m_row; // of a model, if a binding gives it for the attributes
    QJSValue m_lastGeometry;
};

// This factory makes the wrapper that suits a runtime feature.
class QmlFeatureFactory {
public:
    // For the registration function of a group of types with a kind of feature of its own.
    template <class Runtime, class Wrapper>
    static void addWrapper() {
        s_kinds.push_back({&Runtime::staticMetaObject, &Wrapper::staticMetaObject,
                           [](QObject* feature, QObject* parent) -> QmlFeature* {
                               return QmlObject::getWrapper<Runtime, Wrapper>(feature, parent);
                           },
                           [](QObject* parent) -> QmlFeature* {
                               return QmlObject::newScriptObject<Wrapper>(parent);
                           }});
    }

    // Whether it is the QML name of such a kind.
    static bool isFeatureObject(const QString& typeName) { return kindNamed(typeName); }

    // A new, empty one, which is the script's; null unless `isFeatureObject`. The JSON is not read.
    static QmlFeature* create(const QString& typeName, const QVariantMap& json,
                              QObject* parent = nullptr);

    // Any other kind, a graphic too, gets a plain Feature. Null for null.
    static QmlFeature* create(VorlRuntimeQt::Feature* feature, QObject* parent = nullptr);

private:
    struct Kind {
        const QMetaObject* runtime;
        const QMetaObject* wrapper;
        QmlFeature* (*wrap)(QObject* feature, QObject* parent);
        QmlFeature* (*make)(QObject* parent);
    };

    static const Kind* kindNamed(const QString& typeName);

    static inline std::vector<Kind> s_kinds;
};
