#pragma once

#include "runtime_qml/dk/model/qml_dk_task_parameters.h"
#include "runtime_qt/dk/online/service_area_task_parameters.h"

// The QML type ServiceAreaTaskParameters has the settings with which a service finds what can be
// reached from some facilities. What is not set is left to the service.
class QmlServiceAreaTaskParameters : public QmlDKTaskParameters {
    Q_OBJECT
    Q_PROPERTY(
        QmlDKFeatures* facilities READ facilities WRITE setFacilities NOTIFY facilitiesChanged)
    // The impedances up to which the areas reach.
    QML_PROPERTY(QList<double>, defaultBreaks, setDefaultBreaks, *rtParameters())
    QML_PROPERTY(QStringList, excludeSourcesFromPolygons, setExcludeSourcesFromPolygons,
                 *rtParameters())
    Q_PROPERTY(bool mergeSimilarPolygonRanges READ mergeSimilarPolygonRanges WRITE
                   setMergeSimilarPolygonRanges NOTIFY mergeSimilarPolygonRangesChanged)
    QML_PROPERTY(QmlEnums::DKOutputPolygon, outputPolygons, setOutputPolygons, *rtParameters())
    Q_PROPERTY(QString outputPolygonsString READ outputPolygonsString NOTIFY outputPolygonsChanged)
    Q_PROPERTY(bool overlapLines READ overlapLines WRITE setOverlapLines NOTIFY overlapLinesChanged)
    Q_PROPERTY(bool overlapPolygons READ overlapPolygons WRITE setOverlapPolygons NOTIFY
                   overlapPolygonsChanged)
    Q_PROPERTY(bool splitLinesAtBreaks READ splitLinesAtBreaks WRITE setSplitLinesAtBreaks NOTIFY
                   splitLinesAtBreaksChanged)
    Q_PROPERTY(bool splitPolygonsAtBreaks READ splitPolygonsAtBreaks WRITE setSplitPolygonsAtBreaks
                   NOTIFY splitPolygonsAtBreaksChanged)
    Q_PROPERTY(bool trimOuterPolygon READ trimOuterPolygon WRITE setTrimOuterPolygon NOTIFY
                   trimOuterPolygonChanged)
    QML_PROPERTY(double, trimPolygonDistance, setTrimPolygonDistance, *rtParameters())
    QML_PROPERTY(QmlEnums::VorlUnit, trimPolygonDistanceUnits, setTrimPolygonDistanceUnits,
                 *rtParameters())
    Q_PROPERTY(QString trimPolygonDistanceUnitsString READ trimPolygonDistanceUnitsString NOTIFY
                   trimPolygonDistanceUnitsChanged)
    Q_PROPERTY(bool isReturnFacilities READ isReturnFacilities WRITE setIsReturnFacilities NOTIFY
                   isReturnFacilitiesChanged)
    Q_PROPERTY(QString timeOfDay READ timeOfDay WRITE setTimeOfDay NOTIFY timeOfDayChanged)
    QML_PROPERTY(QmlEnums::DKTravelDirection, travelDirection, setTravelDirection, *rtParameters())
    Q_PROPERTY(
        QString travelDirectionString READ travelDirectionString NOTIFY travelDirectionChanged)
    Q_PROPERTY(QVariantMap json READ json WRITE setJson)

public:
    using Runtime = VorlRuntimeQt::ServiceAreaTaskParameters;

    explicit QmlServiceAreaTaskParameters(QObject* parent = nullptr)
        : QmlServiceAreaTaskParameters(new Runtime, parent) {}
    // Takes over the runtime's parameters.
    QmlServiceAreaTaskParameters(Runtime* parameters, QObject* parent)
        : QmlDKTaskParameters(parameters, parent) {}

    Runtime* rtParameters() const { return static_cast<Runtime*>(rtDKTaskParameters()); }

    // It reads as the items of a request, but takes the defaults of a service's description.
    QVariantMap json() const override { return rtParameters()->generateRequestParams(); }
    void setJson(const QVariantMap& json) override { readDefaults(rtParameters(), json); }

    QmlDKFeatures* facilities() const {
        return QmlDKFeaturesFactory::create(rtParameters()->facilities());
    }
    void setFacilities(QmlDKFeatures* value);
    bool mergeSimilarPolygonRanges() const { return rtParameters()->mergeSimilarPolygonRanges(); }
    void setMergeSimilarPolygonRanges(bool value);
    QString outputPolygonsString() const {
        return Runtime::DKOutputPolygonToString(rtParameters()->outputPolygons());
    }
    bool overlapLines() const { return rtParameters()->overlapLines(); }
    void setOverlapLines(bool value);
    bool overlapPolygons() const { return rtParameters()->overlapPolygons(); }
    void setOverlapPolygons(bool value);
    bool splitLinesAtBreaks() const { return rtParameters()->splitLinesAtBreaks(); }
    void setSplitLinesAtBreaks(bool value);
    bool splitPolygonsAtBreaks() const { return rtParameters()->splitPolygonsAtBreaks(); }
    void setSplitPolygonsAtBreaks(bool value);
    bool trimOuterPolygon() const { return rtParameters()->trimOuterPolygon(); }
    void setTrimOuterPolygon(bool value);
    QString trimPolygonDistanceUnitsString() const {
        return VorlRuntimeQt::Unit::VorlUnitToString(rtParameters()->trimPolygonDistanceUnits());
    }
    bool isReturnFacilities() const { return rtParameters()->isReturnFacilities(); }
    void setIsReturnFacilities(bool value);
    // Milliseconds since 1970, as text; "0" for none.
    QString timeOfDay() const { return QString::number(rtParameters()->timeOfDay()); }
    void setTimeOfDay(const QString& value);
    QString travelDirectionString() const {
        return Runtime::DKTravelDirectionToString(rtParameters()->travelDirection());
    }

signals:
    void facilitiesChanged();
    void mergeSimilarPolygonRangesChanged();
    void overlapLinesChanged();
    void overlapPolygonsChanged();
    void splitLinesAtBreaksChanged();
    void splitPolygonsAtBreaksChanged();
    void trimOuterPolygonChanged();
    void isReturnFacilitiesChanged();
    void timeOfDayChanged();

private:
    // A flag that was never set reads as false. Writing false sets it even so: the service's own
    // default may be true.
    void setFlag(bool (Runtime::*get)() const, void (Runtime::*set)(bool), bool value,
                 void (QmlServiceAreaTaskParameters::*changed)());
};
