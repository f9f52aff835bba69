#pragma once

#include "runtime_qml/base/qml_value.h"
#include "runtime_qt/services/feature_service/edit_results.h"

// The QML type FeatureEditError says why an edit was refused. Its JSON can only be written.
class QmlFeatureEditError : public QmlValue<VorlRuntimeQt::FeatureEditError> {
    Q_OBJECT
    // The service's own number if it has refused the edit, and -1 where nobody has given one. 3070
    // says that the service has deleted the feature, which stays here for the sake of edits that
    // belong to it. For a row of the service that could not be stored here it is another number of
    // the geodatabase's, and for a request that failed it is that of a ServiceError.
    Q_PROPERTY(int code READ code NOTIFY objectChanged)
    // A sentence for people: the service's own, if it has refused the edit.
    Q_PROPERTY(QString description READ description NOTIFY objectChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

    int code() const { return m_value.code(); }
    QString description() const { return m_value.description(); }

protected:
    bool hasJsonForm() const override { return false; }
};

// This wraps a service's answer to one edit. It is no QML type, and its JSON can only be written.
class QmlFeatureEditResult : public QmlValue<VorlRuntimeQt::FeatureEditResult> {
    Q_OBJECT
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using QmlValue::QmlValue;

protected:
    bool hasJsonForm() const override { return false; }
};
