/*
 * Wraps the descriptions of geoprocessing parameters, tasks and services, and a drawn map image,
 * for QML. The three descriptions keep a runtime value in `m_value`; the properties of a parameter
 * are read from it and cannot be set one by one. The map image instead holds a runtime object,
 * which may be lent to it, and a script can also set its parts singly. A write to a lent image
 * therefore changes the object that its owner sees.
 */
#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qml/geometry/qml_envelope.h"
#include "runtime_qml/geoprocessing/qml_gp_parameters.h"
#include "runtime_qt/geoprocessing/gp_descriptions.h"

// The JSON of these wrappers can only be written.

// This wrapper describes one parameter of a geoprocessing task.
class QmlGPParameterInfo : public QmlValue<VorlRuntimeQt::GPParameterInfo> {
    Q_OBJECT
    Q_PROPERTY(QString name READ name CONSTANT)
    Q_PROPERTY(QString displayName READ displayName CONSTANT)
    Q_PROPERTY(QString category READ category CONSTANT)
    Q_PROPERTY(QmlGPParameter* dataType READ dataType CONSTANT)
    Q_PROPERTY(QmlEnums::ParamDirection direction READ direction CONSTANT)
    Q_PROPERTY(QmlEnums::ParamType parameterType READ parameterType CONSTANT)
    Q_PROPERTY(QVariant choiceList READ choiceList CONSTANT)
    Q_PROPERTY(QmlGPParameter* defaultValue READ defaultValue CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    QString name() const { return m_value.name(); }
    QString displayName() const { return m_value.displayName(); }
    QString category() const { return m_value.category(); }
    QStringList choiceList() const { return m_value.choiceList(); }
    QmlEnums::ParamDirection direction() const {
        return enumCast<QmlEnums::ParamDirection>(m_value.direction());
    }
    QmlEnums::ParamType parameterType() const {
        return enumCast<QmlEnums::ParamType>(m_value.parameterType());
    }

    // The wrapper is typed as the base class, so a script learns the kind from the `dataType` text
    // of the object that it gets.
    QmlGPParameter* dataType() const {
        return getWrapper<VorlRuntimeQt::GPParameter, QmlGPParameter>(m_value.dataType());
    }
    // A C++ caller that keeps the result has to delete it.
    QmlGPParameter* defaultValue() const {
        return getWrapper<VorlRuntimeQt::GPParameter, QmlGPParameter>(m_value.defaultValue());
    }
};

// This wrapper holds the description of a geoprocessing task.
class QmlGPTaskInfo : public QmlValue<VorlRuntimeQt::GPTaskInfo> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;
};

// This wrapper holds the description of a geoprocessing service.
class QmlGPServiceInfo : public QmlValue<VorlRuntimeQt::GPServiceInfo> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;
};

// This wrapper describes a picture in which a service has drawn a result.
class QmlGPMapImage : public QmlObject {
    Q_OBJECT
    QML_PROPERTY(QUrl, href, setHref, *rtObject())
    QML_PROPERTY(int, width, setWidth, *rtObject())
    QML_PROPERTY(int, height, setHeight, *rtObject())
    Q_PROPERTY(QmlEnvelope* extent READ extent WRITE setExtent NOTIFY extentChanged)
    QML_PROPERTY(double, scale, setScale, *rtObject())
    Q_PROPERTY(QmlSpatialReference* spatialReference READ spatialReference NOTIFY extentChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Image = VorlRuntimeQt::GPMapImage;

    explicit QmlGPMapImage(QObject* parent = nullptr) : QmlObject(parent) {}
    // `image` is not null, and stays its owner's.
    QmlGPMapImage(Image* image, QObject* parent)
        : QmlObject(parent), m_image(HeldObject<Image>::lent(image)) {}

    // The return type is narrowed to `Image` so that the properties above can reach the image's
    // own members through `*rtObject()`.
    Image* rtObject() const override { return m_image.get(); }

    // Fills the held image in place rather than replacing it. The JSON can change several
    // properties at once, so they are announced together.
    void setJson(const QVariantMap& json) override {
        m_image->fromVariantMap(json);
        emitPropertiesChanged();
    }

    // Each read wraps the extent that the image has now. `writablePart` gets the property's name,
    // the same one that `setExtent` notes.
    QmlEnvelope* extent() const {
        return writablePart(this, "extent", newScriptObject<QmlEnvelope>(m_image->extent()));
    }
    void setExtent(QmlEnvelope* extent) {
        m_declared.note("extent", this, &QmlGPMapImage::setExtent, extent);
        // Taken before the write, so that the old extent is compared with what the image then
        // holds, not with what the caller passed.
        const auto former = m_image->extent();
        // Null from a script sets a default-constructed envelope.
        m_image->setExtent(extent ? extent->rtEnvelope() : VorlRuntimeQt::Envelope());
        tellIfOther(former, m_image->extent(), &QmlGPMapImage::extentChanged);
    }
    // Has no setter. It shares `extentChanged` with the extent, so a binding to it is evaluated
    // again when a new extent is announced.
    QmlSpatialReference* spatialReference() const {
        return newScriptObject<QmlSpatialReference>(m_image->spatialReference());
    }

signals:
    void extentChanged();

private:
    // Const, so the wrapper keeps one image for life: the setters and `setJson` change what is in
    // it, not which one it is.
    const HeldObject<Image> m_image;
};
