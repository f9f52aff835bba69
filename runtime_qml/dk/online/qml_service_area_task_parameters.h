#pragma once

#include "runtime_qml/dk/model/qml_dk_task_parameters.h"
#include "runtime_qt/dk/online/service_area_task_parameters.h"

// The QML type ServiceAreaTaskParameters has the settings with which a service finds what can be
// reached from some facilities. What is not set is left to the service.
class QmlServiceAreaTaskParameters : public QmlDKTaskParameters {
    Q_OBJECT
    Q_PROPERTY(
        QmlDKFeatures* facilities READ facilities WRITE setFacilities NOTIFY facilitiesChanged)
    Q_PROPERTY(QList<double> defaultBreaks READ defaultBreaks WRITE setDefaultBreaks NOTIFY
                   defaultBreaksChanged)
    Q_PROPERTY(QStringList excludeSourcesFromPolygons READ excludeSourcesFromPolygons WRITE
                   setExcludeSourcesFromPolygons NOTIFY excludeSourcesFromPolygonsChanged)
    Q_PROPERTY(bool mergeSimilarPolygonRanges READ mergeSimilarPolygonRanges WRITE
                   setMergeSimilarPolygonRanges NOTIFY mergeSimilarPolygonRangesChanged)
    Q_PROPERTY(QmlEnums::DKOutputPolygon outputPolygons READ outputPolygons WRITE setOutputPolygons
                   NOTIFY outputPolygonsChanged)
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
    Q_PROPERTY(double trimPolygonDistance READ trimPolygonDistance WRITE setTrimPolygonDistance
                   NOTIFY trimPolygonDistanceChanged)
    Q_PROPERTY(QmlEnums::VorlUnit trimPolygonDistanceUnits READ trimPolygonDistanceUnits WRITE
                   setTrimPolygonDistanceUnits NOTIFY trimPolygonDistanceUnitsChanged)
    Q_PROPERTY(QString trimPolygonDistanceUnitsString READ trimPolygonDistanceUnitsString NOTIFY
                   trimPolygonDistanceUnitsChanged)
    Q_PROPERTY(bool isReturnFacilities READ isReturnFacilities WRITE setIsReturnFacilities NOTIFY
                   isReturnFacilitiesChanged)
    Q_PROPERTY(QString timeOfDay READ timeOfDay WRITE setTimeOfDay NOTIFY timeOfDayChanged)
    Q_PROPERTY(QmlEnums::DKTravelDirection travelDirection READ travelDirection WRITE
                   setTravelDirection NOTIFY travelDirectionChanged)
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
    // The impedances up to which the areas reach.
    QList<double> defaultBreaks() const { return rtParameters()->defaultBreaks(); }
    void setDefaultBreaks(const QList<double>& value);
    QStringList excludeSourcesFromPolygons() const {
        return rtParameters()->excludeSourcesFromPolygons();
    }
    void setExcludeSourcesFromPolygons(const QStringList& value);
    bool mergeSimilarPolygonRanges() const { return rtParameters()->mergeSimilarPolygonRanges(); }
    void setMergeSimilarPolygonRanges(bool value);
    QmlEnums::DKOutputPolygon outputPolygons() const {
        return enumCast<QmlEnums::DKOutputPolygon>(rtParameters()->outputPolygons());
    }
    void setOutputPolygons(QmlEnums::DKOutputPolygon value);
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
    double trimPolygonDistance() const { return rtParameters()->trimPolygonDistance(); }
    void setTrimPolygonDistance(double value);
    QmlEnums::VorlUnit trimPolygonDistanceUnits() const {
        return enumCast<QmlEnums::VorlUnit>(rtParameters()->trimPolygonDistanceUnits());
    }
    void setTrimPolygonDistanceUnits(QmlEnums::VorlUnit value);
    QString trimPolygonDistanceUnitsString() const {
        return VorlRuntimeQt::Unit::VorlUnitToString(rtParameters()->trimPolygonDistanceUnits());
    }
    bool isReturnFacilities() const { return rtParameters()->isReturnFacilities(); }
    void setIsReturnFacilities(bool value);
    // Milliseconds since 1970, as text; "0" for none.
    QString timeOfDay() const { return QString::number(rtParameters()->timeOfDay()); }
    void setTimeOfDay(const QString& value);
    QmlEnums::DKTravelDirection travelDirection() const {
        return enumCast<QmlEnums::DKTravelDirection>(rtParameters()->travelDirection());
    }
    void setTravelDirection(QmlEnums::DKTravelDirection value);
    QString travelDirectionString() const {
        return Runtime::DKTravelDirectionToString(rtParameters()->travelDirection());
    }

signals:
    void facilitiesChanged();
    void defaultBreaksChanged();
    void excludeSourcesFromPolygonsChanged();
    void mergeSimilarPolygonRangesChanged();
    void outputPolygonsChanged();
    void overlapLinesChanged();
    void overlapPolygonsChanged();
    void splitLinesAtBreaksChanged();
    void splitPolygonsAtBreaksChanged();
    void trimOuterPolygonChanged();
    void trimPolygonDistanceChanged();
    void trimPolygonDistanceUnitsChanged();
    void isReturnFacilitiesChanged();
    void timeOfDayChanged();
    void travelDirectionChanged();

private:
    // A flag that was never set reads as false. Writing false sets it even so: the service's own
    // default may be true.
    void setFlag(bool (Runtime::*get)() const, void (Runtime::*set)(bool), bool value,
                 void (QmlServiceAreaTaskParameters::*changed)());
};
