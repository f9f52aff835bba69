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
    // The kinds of streets, by the network's names, around which no areas are made.
    QML_PROPERTY(QStringList, excludeSourcesFromPolygons, setExcludeSourcesFromPolygons,
                 *rtParameters())
    Q_PROPERTY(bool mergeSimilarPolygonRanges READ mergeSimilarPolygonRanges WRITE
                   setMergeSimilarPolygonRanges NOTIFY mergeSimilarPolygonRangesChanged)
    // Whether the result has areas, and how detailed they are.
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
    // In `trimPolygonDistanceUnits`. NaN leaves it to the service.
    QML_PROPERTY(double, trimPolygonDistance, setTrimPolygonDistance, *rtParameters())
    // The unit of `trimPolygonDistance`.
    QML_PROPERTY(QmlEnums::VorlUnit, trimPolygonDistanceUnits, setTrimPolygonDistanceUnits,
                 *rtParameters())
    Q_PROPERTY(QString trimPolygonDistanceUnitsString READ trimPolygonDistanceUnitsString NOTIFY
                   trimPolygonDistanceUnitsChanged)
    Q_PROPERTY(bool isReturnFacilities READ isReturnFacilities WRITE setIsReturnFacilities NOTIFY
                   isReturnFacilitiesChanged)
    Q_PROPERTY(QString timeOfDay READ timeOfDay WRITE setTimeOfDay NOTIFY timeOfDayChanged)
    // Whether to travel from the facilities or to them.
    QML_PROPERTY(QmlEnums::DKTravelDirection, travelDirection, setTravelDirection, *rtParameters())
    Q_PROPERTY(
        QString travelDirectionString READ travelDirectionString NOTIFY travelDirectionChanged)
    Q_PROPERTY(QVariantMap json READ followedJson WRITE writeJson NOTIFY objectChanged)

public:
    using Runtime = VorlRuntimeQt::ServiceAreaTaskParameters;

    explicit QmlServiceAreaTaskParameters(QObject* parent = nullptr)
        : QmlServiceAreaTaskParameters(new Runtime, parent) {}
    // Takes over the runtime's parameters.
    QmlServiceAreaTaskParameters(Runtime* parameters, QObject* parent)
        : QmlDKTaskParameters(parameters, parent) {}

    Runtime* rtParameters() const { return static_cast<Runtime*>(rtDKTaskParameters()); }

    // `json` reads as the items of a request, but takes the defaults of a service's description.
    QVariantMap json() const override { return rtParameters()->generateRequestParams(); }
    void setJson(const QVariantMap& json) override { readDefaults(rtParameters(), json); }

    // The places from which the areas reach.
    QmlDKFeatures* facilities() const {
        return QmlDKFeaturesFactory::create(rtParameters()->facilities());
    }
    void setFacilities(QmlDKFeatures* value);
    // Whether the areas of several facilities for the same break become one.
    bool mergeSimilarPolygonRanges() const { return rtParameters()->mergeSimilarPolygonRanges(); }
    void setMergeSimilarPolygonRanges(bool value);
    // `outputPolygons` as the service calls it.
    QString outputPolygonsString() const {
        return Runtime::DKOutputPolygonToString(rtParameters()->outputPolygons());
    }
    // Whether a street that several facilities reach belongs to each of them, and not only to the
    // nearest.
    bool overlapLines() const { return rtParameters()->overlapLines(); }
    void setOverlapLines(bool value);
    // Whether the areas of several facilities may overlap.
    bool overlapPolygons() const { return rtParameters()->overlapPolygons(); }
    void setOverlapPolygons(bool value);
    // Whether streets are cut where one break ends and the next begins.
    bool splitLinesAtBreaks() const { return rtParameters()->splitLinesAtBreaks(); }
    void setSplitLinesAtBreaks(bool value);
    // Whether an area begins where that of the break before ends, and not at the facility.
    bool splitPolygonsAtBreaks() const { return rtParameters()->splitPolygonsAtBreaks(); }
    void setSplitPolygonsAtBreaks(bool value);
    // Whether the outermost area keeps to `trimPolygonDistance` from the streets.
    bool trimOuterPolygon() const { return rtParameters()->trimOuterPolygon(); }
    void setTrimOuterPolygon(bool value);
    // `trimPolygonDistanceUnits` as the service calls it.
    QString trimPolygonDistanceUnitsString() const {
        return VorlRuntimeQt::Unit::VorlUnitToString(rtParameters()->trimPolygonDistanceUnits());
    }
    // Whether the result has the facilities. At first false.
    bool isReturnFacilities() const { return rtParameters()->isReturnFacilities(); }
    void setIsReturnFacilities(bool value);
    // Milliseconds since 1970, as text; "0" for none. A service takes them as it takes the
    // `startTime` of a route.
    QString timeOfDay() const { return QString::number(rtParameters()->timeOfDay()); }
    void setTimeOfDay(const QString& value);
    // `travelDirection` as the service calls it.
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
