#include "runtime_qml/dk/online/qml_service_area_task_parameters.h"

void QmlServiceAreaTaskParameters::setFacilities(QmlDKFeatures* value) {
    assignFeatures("facilities", &Runtime::facilities, &Runtime::setFacilities, value,
                   &QmlServiceAreaTaskParameters::facilitiesChanged);
}

void QmlServiceAreaTaskParameters::setFlag(bool (Runtime::*get)() const, void (Runtime::*set)(bool),
                                           bool value,
                                           void (QmlServiceAreaTaskParameters::*changed)()) {
    const bool shown = (rtParameters()->*get)();
    (rtParameters()->*set)(value);
    if (value != shown)
        emit(this->*changed)();
}

void QmlServiceAreaTaskParameters::setMergeSimilarPolygonRanges(bool value) {
    setFlag(&Runtime::mergeSimilarPolygonRanges, &Runtime::setMergeSimilarPolygonRanges, value,
            &QmlServiceAreaTaskParameters::mergeSimilarPolygonRangesChanged);
}

void QmlServiceAreaTaskParameters::setOverlapLines(bool value) {
    setFlag(&Runtime::overlapLines, &Runtime::setOverlapLines, value,
            &QmlServiceAreaTaskParameters::overlapLinesChanged);
}

void QmlServiceAreaTaskParameters::setOverlapPolygons(bool value) {
    setFlag(&Runtime::overlapPolygons, &Runtime::setOverlapPolygons, value,
            &QmlServiceAreaTaskParameters::overlapPolygonsChanged);
}

void QmlServiceAreaTaskParameters::setSplitLinesAtBreaks(bool value) {
    setFlag(&Runtime::splitLinesAtBreaks, &Runtime::setSplitLinesAtBreaks, value,
            &QmlServiceAreaTaskParameters::splitLinesAtBreaksChanged);
}

void QmlServiceAreaTaskParameters::setSplitPolygonsAtBreaks(bool value) {
    setFlag(&Runtime::splitPolygonsAtBreaks, &Runtime::setSplitPolygonsAtBreaks, value,
            &QmlServiceAreaTaskParameters::splitPolygonsAtBreaksChanged);
}

void QmlServiceAreaTaskParameters::setTrimOuterPolygon(bool value) {
    setFlag(&Runtime::trimOuterPolygon, &Runtime::setTrimOuterPolygon, value,
            &QmlServiceAreaTaskParameters::trimOuterPolygonChanged);
}

void QmlServiceAreaTaskParameters::setIsReturnFacilities(bool value) {
    change(rtParameters(), &Runtime::isReturnFacilities, &Runtime::setReturnFacilities, value,
           &QmlServiceAreaTaskParameters::isReturnFacilitiesChanged);
}

void QmlServiceAreaTaskParameters::setTimeOfDay(const QString& value) {
    if (value != timeOfDay())
        assign(&Runtime::timeOfDay, &Runtime::setTimeOfDay, value.toLongLong(),
               &QmlServiceAreaTaskParameters::timeOfDayChanged);
}
