/*
 * Maps the parameters of a related-records query to and from JSON through a table of rows, and
 * reads the reply into groups of graphics. The set's spatial reference is read before its groups,
 * as it is passed down through them to their graphics. Reading a group replaces what it held,
 * while a set keeps its reference, fields and groups where the JSON lacks them.
 */
#include "runtime_qt/tasks/query/related_records.h"

#include "runtime_qt/services/base/service_json.h"
#include "runtime_qt/tasks/request_values.h"

namespace VorlRuntimeQt {

namespace {

// Writes 7 as "7", but reads the number and the text alike, since QVariant::toInt converts both.
// Text that is no number reads as 0.
struct Number_as_text_codec {
    static int read(const QVariant& json) { return json.toInt(); }
    static QVariant write(int number) { return QString::number(number); }
};

} // namespace

const Record<QueryRelatedRecordsParameters>& QueryRelatedRecordsParameters::record() {
    using namespace Request_values;
    using Parameters = QueryRelatedRecordsParameters;
    using Row = Record<Parameters>::Row;
    // The version and the output reference have two rows each. The short key is the one written;
    // the long one is for reading only, so no value goes out twice.
    static const Record<Parameters> rows{
        Row("objectIds", &Parameters::objectIds_, Ids()).keeps(),
        Row("relationshipId", &Parameters::relationshipId_, Number_as_text_codec()).keeps(),
        Row("definitionExpression", &Parameters::expression_).omits_empty(),
        Row("gdbVersion", &Parameters::version_).omits_empty(),
        Row("outFields", &Parameters::outFields_, Names()).keeps(),
        Row("returnGeometry", &Parameters::returnGeometry_).keeps(),
        Row("returnZ", &Parameters::returnZ_).keeps(),
        Row("returnM", &Parameters::returnM_).keeps(),
        Row("outSR", &Parameters::outReference_, Reference()).keeps_if_empty(),
        Row("maxAllowableOffset", &Parameters::maxOffset_).omits_if([](const QVariant& offset) {
            // Put this way, the test is also true for NaN, which `offset <= 0` would let through.
            return !(offset.toDouble() > 0);
        }),
        Row("geometryPrecision", &Parameters::precision_).keeps().omits(-1),
        Row("geodatabaseVersion", &Parameters::version_).keeps().never_written(),
        Row("outSpatialReference", &Parameters::outReference_, Reference())
            .keeps_if_empty()
            .never_written(),
    };
    return rows;
}

bool QueryRelatedRecordsParameters::isEmpty() const {
    // The precision is made equal before the comparison, so parameters that differ from the
    // defaults only by a precision of 3 still count as empty.
    QueryRelatedRecordsParameters empty;
    empty.precision_ = precision_;
    return *this == empty;
}

void RelatedRecordGroup::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void RelatedRecordGroup::fromVariantMap(const QVariantMap& json,
                                        const SpatialReference& reference) {
    clear();
    // Ids can exceed 32 bits. A missing id reads as 0, not as the -1 of a cleared group.
    objectId_ = json["objectId"].toLongLong();
    for (const QVariant& element : json["relatedRecords"].toList()) {
        auto* const graphic = new Graphic;
        // The group takes the graphic before it is read, so nothing leaks if the reading throws.
        graphics_.add(graphic);
        graphic->fromVariantMap(element.toMap(), reference);
    }
}

QString RelatedRecordGroup::toString() const {
    // Two graphics with the ids a and b give "ObjectId: 7, Graphics : {a}{b}"; without graphics
    // the text ends after the number.
    QString ids;
    for (const Graphic* const graphic : graphics())
        ids += QString("{%1}").arg(graphic->uniqueId());
    return QString("ObjectId: %1").arg(objectId_) + (ids.isEmpty() ? "" : ", Graphics : ") + ids;
}

RelatedRecordSet* RelatedRecordSet::clone(QObject* parent) const {
    auto* const copy = new RelatedRecordSet(parent);
    copy->fields_ = fields_;
    copy->geometryType_ = geometryType_;
    copy->reference_ = reference_;
    // This copies no group until one of the two lists is changed, so both sets give out the same
    // graphics.
    copy->groups_ = groups_;
    return copy;
}

void RelatedRecordSet::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

void RelatedRecordSet::fromVariantMap(const QVariantMap& json) {
    if (const QVariantMap reference = json["spatialReference"].toMap(); !reference.isEmpty())
        reference_ = SpatialReference::fromVariantMap(reference);
    // Unlike the reference, the type does not outlast a reply without one: it becomes empty.
    geometryType_ = json["geometryType"].toString();

    if (json.contains("fields")) {
        fields_ = Service_json::read_list<Field>(json["fields"]);
        fields_.erase(std::remove_if(fields_.begin(), fields_.end(), std::mem_fn(&Field::isEmpty)),
                      fields_.end());
    }
    if (json.contains("relatedRecordGroups"))
        groups_.clear();
    for (const QVariant& element : json["relatedRecordGroups"].toList()) {
        // The group is read in its place in the list, because copying a filled one would clone its
        // graphics.
        groups_.append(RelatedRecordGroup());
        groups_.last().fromVariantMap(element.toMap(), reference_);
        // This drops a group with the id -1 and no graphics. With graphics, such a group stays.
        if (groups_.last().isEmpty())
            groups_.removeLast();
    }
}

QString RelatedRecordSet::toString() const {
    // The form of arg() that takes all the strings at once replaces the markers in one pass, so a
    // "%1" inside a field's text is left as it is. It needs strings, hence the conversion of the
    // id.
    return QString("Spatial reference id: %1, Geometry Type: %2, Fields: %3, "
                   "Related record groups: %4")
        .arg(QString::number(reference_.wkid()), geometryType_, Service_json::dump_list(fields_),
             Service_json::dump_list(groups_));
}

} // namespace VorlRuntimeQt
