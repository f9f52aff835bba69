#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/layers/dynamic/image_service_parameters.h"
#include "runtime_qt/services/map_service/image_service_info.h"

// These wrappers of an image service's values are no QML types. They are for code that builds on
// the module.

// This wrapper holds the description of an image service. Its JSON can only be written, and only
// once it has a `jsonUrl`.
class QmlImageServiceInfo : public QmlValue<VorlRuntimeQt::ImageServiceInfo> {
    Q_OBJECT
    Q_PROPERTY(QString jsonUrl READ jsonUrl WRITE setJsonUrl NOTIFY jsonUrlChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    void setJson(const QVariantMap& json) override;

    // The service's URL, which its JSON does not contain.
    QString jsonUrl() const { return m_jsonUrl; }
    void setJsonUrl(const QString& url);

signals:
    void jsonUrlChanged();

private:
    QString m_jsonUrl;
};

// This is the base of the wrappers of what an image request is made of.
template <class Runtime>
class QmlImageRequestPart : public QmlObject {
public:
    explicit QmlImageRequestPart(QObject* parent = nullptr)
        : QmlObject(parent), m_object(new Runtime(this)) {}
    // `object` stays its owner's.
    QmlImageRequestPart(Runtime* object, QObject* parent) : QmlObject(parent), m_object(object) {}

    // Null once its owner has deleted it.
    Runtime* rtObject() const override { return m_object; }

protected:
    const QPointer<Runtime> m_object;
};

// This wrapper shows a mosaic rule as JSON.
class QmlMosaicRule : public QmlImageRequestPart<VorlRuntimeQt::MosaicRule> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson NOTIFY objectChanged)

public:
    using QmlImageRequestPart::QmlImageRequestPart;

    QString toJsonString() const override { return m_object ? m_object->toJson() : QString(); }
};

// This wrapper shows a raster function as JSON.
class QmlRasterFunction : public QmlImageRequestPart<VorlRuntimeQt::RasterFunction> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson NOTIFY objectChanged)

public:
    using QmlImageRequestPart::QmlImageRequestPart;

    QString toJsonString() const override { return m_object ? m_object->toJson() : QString(); }
};

// This wrapper only carries the parameters of an image request.
class QmlImageServiceParameters
    : public QmlImageRequestPart<VorlRuntimeQt::ImageServiceParameters> {
    Q_OBJECT

public:
    using QmlImageRequestPart::QmlImageRequestPart;
};
