/*
 * Gives QML the inputs, outputs and messages of a job as lists: each accessor names the wrapper
 * type and the private getter that `valueList` reads.
 */
#include "runtime_qml/geoprocessing/qml_geoprocessor.h"

QQmlListProperty<QmlGPJobParameter> QmlGPJobResource::inputParameters() {
    return valueList<QmlGPJobParameter, &QmlGPJobResource::rtInputs>(this);
}

QQmlListProperty<QmlGPJobParameter> QmlGPJobResource::outputParameters() {
    return valueList<QmlGPJobParameter, &QmlGPJobResource::rtOutputs>(this);
}

QQmlListProperty<QmlGPMessage> QmlGPJobResource::messages() {
    return valueList<QmlGPMessage, &QmlGPJobResource::rtMessages>(this);
}
