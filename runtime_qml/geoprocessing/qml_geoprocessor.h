#pragma once

#include "runtime_qml/base/qml_list.h"
#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/geoprocessing/geoprocessor.h"

// The wrappers of this room are no QML types: a script can use one that it is handed, but not make
// one. A runtime object that a wrapper is given stays its owner's.

// This wrapper stands for a geoprocessor, and shows nothing of it.
class QmlGeoprocessor : public QmlObject {
    Q_OBJECT

public:
    explicit QmlGeoprocessor(QObject* parent = nullptr)
        : QmlObject(parent), m_geoprocessor(new VorlRuntimeQt::Geoprocessor(this)) {}
    QmlGeoprocessor(VorlRuntimeQt::Geoprocessor* geoprocessor, QObject* parent)
        : QmlObject(parent), m_geoprocessor(geoprocessor) {}

    QObject* rtObject() const override { return m_geoprocessor; }

private:
    const QPointer<VorlRuntimeQt::Geoprocessor> m_geoprocessor;
};

// This wrapper stands for the results of a job, and shows nothing of them.
class QmlGPJobResults : public QmlObject {
    Q_OBJECT

public:
    explicit QmlGPJobResults(QObject* parent = nullptr)
        : QmlObject(parent), m_results(new VorlRuntimeQt::GPJobResults(this)) {}
    QmlGPJobResults(VorlRuntimeQt::GPJobResults* results, QObject* parent)
        : QmlObject(parent), m_results(results) {}

    QObject* rtObject() const override { return m_results; }

private:
    const QPointer<VorlRuntimeQt::GPJobResults> m_results;
};

// This wrapper holds the name of an input or a result of a job, and where to fetch it.
class QmlGPJobParameter : public QmlValue<VorlRuntimeQt::GPJobParameter> {
    Q_OBJECT
    QML_PROPERTY(QString, paramName, setParamName, m_value)
    QML_PROPERTY(QString, paramURL, setParamURL, m_value)

public:
    using Value = VorlRuntimeQt::GPJobParameter;
    using QmlValue::QmlValue;
};

// This wrapper holds one message of a job. Its JSON can only be written.
class QmlGPMessage : public QmlValue<VorlRuntimeQt::GPMessage> {
    Q_OBJECT
    QML_PROPERTY(QString, type, setType, m_value)
    QML_PROPERTY(QString, description, setDescription, m_value)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Value = VorlRuntimeQt::GPMessage;
    using QmlValue::QmlValue;

    bool hasJsonForm() const override { return false; }
};

// This wrapper holds the state of a job. Its JSON can only be written.
class QmlGPJobResource : public QmlValue<VorlRuntimeQt::GPJobResource> {
    Q_OBJECT
    Q_PROPERTY(QString jobId READ jobId CONSTANT)
    Q_PROPERTY(QmlEnums::JobStatus jobStatus READ jobStatus CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlGPJobParameter> inputParameters READ inputParameters CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlGPJobParameter> outputParameters READ outputParameters CONSTANT)
    Q_PROPERTY(QQmlListProperty<QmlGPMessage> messages READ messages CONSTANT)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    QString jobId() const { return m_value.jobId(); }
    QmlEnums::JobStatus jobStatus() const {
        return enumCast<QmlEnums::JobStatus>(m_value.jobStatus());
    }

    QQmlListProperty<QmlGPJobParameter> inputParameters();
    QQmlListProperty<QmlGPJobParameter> outputParameters();
    QQmlListProperty<QmlGPMessage> messages();

private:
    auto rtInputs() const { return m_value.inputParameters(); }
    auto rtOutputs() const { return m_value.outputParameters(); }
    auto rtMessages() const { return m_value.messages(); }
};
