/*
 * Stores a record as a tree of QVariants and converts its members to and from C++ types. Only a
 * root's tree counts: a view has a pointer to the root and a path of keys, toVariant() walks that
 * path, and fromVariant() writes along it. The typed readers and writers are built on these two,
 * so the rules on missing members and on what may be stored are kept there. Content to upload lies
 * apart from the tree, in a map of the root.
 */
#include "runtime_qt/portal/values/portal_rest_value.h"

#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/core/literals.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/portal/values/portal_constants.h"
#include "utility_qt/string_utility.h"

#include <QIODevice>
#include <QLocale>

namespace VorlRuntimeQt {
namespace {

using namespace PortalConstants;

const Literals<PortalAccess> accesses{PortalAccessPublic,
                                      {{PortalAccessOrganization, VAL_ORG},
                                       {PortalAccessPrivate, VAL_PRIVATE},
                                       {PortalAccessPublic, VAL_PUBLIC},
                                       {PortalAccessShared, VAL_SHARED}}};

const Literals<PortalFileType> file_types{PortalFileTypeUnknown,
                                          {{PortalFileTypeCSV, VAL_FILE_TYPE_CSV},
                                           {PortalFileTypeShapefile, VAL_FILE_TYPE_SHAPEFILE},
                                           {PortalFileTypeTilePackage, nullptr},
                                           {PortalFileTypeFeatureService, nullptr},
                                           {PortalFileTypeFeatureCollection, nullptr},
                                           {PortalFileTypeServiceDefinition, nullptr}}};

// Turns each entry of the item type list into one row of the table, so a type added to that list
// is converted both ways without a change here.
#define KARTIX_LITERAL(name, literal) {PortalItemType##name, literal},
const Literals<PortalItemType> item_types{PortalItemTypeUnknown,
                                          {KARTIX_PORTAL_ITEM_TYPES(KARTIX_LITERAL)}};
#undef KARTIX_LITERAL

const Literals<PortalMode> portal_modes{PortalModeUnknown,
                                        {{PortalModeMultiTenant, VAL_MODE_MULTITENANT},
                                         {PortalModeSingleTenant, VAL_MODE_SINGLETENANT}}};

const Literals<PortalStatus> job_statuses{PortalStatusUnknown,
                                          {{PortalStatusPartial, VAL_PARTIAL},
                                           {PortalStatusProcessing, VAL_PROCESSING},
                                           {PortalStatusFailed, VAL_FAILED},
                                           {PortalStatusCompleted, VAL_COMPLETED}}};

// Returns the value without what JSON cannot hold, such as an object that may be deleted any time.
QVariant as_json(const QVariant& value) {
    const int type = value.userType();
    const bool is_foreign = type >= QMetaType::User;
    // QObjectStar is a built-in type, so is_foreign is false for it and the last line would let
    // the pointer through.
    if (type == QMetaType::QObjectStar ||
        (QMetaType::typeFlags(type) & QMetaType::PointerToQObject))
        return {};
    // An element that cannot be kept becomes null but is not removed, so the others keep their
    // positions.
    if (type == QMetaType::QVariantList) {
        QVariantList elements = value.toList();
        std::ranges::transform(elements, elements.begin(), as_json);
        return elements;
    }
    // A foreign type that can be converted to a map is stored as a plain map, whose members are
    // then filtered in turn.
    if (type == QMetaType::QVariantMap || (is_foreign && value.canConvert<QVariantMap>())) {
        QVariantMap members = value.toMap();
        for (QVariant& member : members)
            member = as_json(member);
        return members;
    }
    return is_foreign ? QVariant() : value;
}

// Returns a copy of the object with the value set at the end of the path, which must have at least
// one key. Missing levels are created, and a level that is not a map is replaced by one: setting 5
// at a, b in {"a": 1} gives {"a": {"b": 5}}.
QVariantMap with_member(QVariantMap object, const QStringList& path, const QVariant& value) {
    QVariant& member = object[path.first()];
    member = path.size() == 1 ? value : with_member(member.toMap(), path.mid(1), value);
    return object;
}

QVariantMap members_of(const QString& json) {
    QVariantMap members;
    JSON_helper::load_JSON(members, json);
    return members;
}

bool is_number(const QVariant& value) {
    const int type = value.userType();
    return type == QMetaType::Int || type == QMetaType::LongLong || type == QMetaType::Double;
}

} // namespace

// A view of a view points straight to the root, with the longer path. So the view in the middle
// may be a temporary, as in item("a").item("b"), whose path is a, b.
PortalRestValue::PortalRestValue(PortalRestValue* parent, const QString& key)
    : root_(parent->root_ ? parent->root_ : parent), path_(parent->path_ + QStringList(key)) {}

// Copies the value and not the root and path, so a view stays bound to its own member. The copy
// constructor does the opposite: a copied view is a second view of the same root.
PortalRestValue& PortalRestValue::operator=(const PortalRestValue& other) {
    if (this != &other)
        fromRestValue(other);
    return *this;
}

PortalRestValue& PortalRestValue::operator=(const QVariant& value) {
    fromVariant(value);
    return *this;
}

void PortalRestValue::remove(const QString& key) {
    QVariantMap members = toVariantMap();
    members.remove(key);
    fromVariant(members);
    contents_.remove(key);
}

QVariant PortalRestValue::toVariant() const {
    QVariant value = root_ ? root_->members_ : members_;
    // A missing key, or a level that is not a map, gives a null value, and each deeper key then
    // gives null too. The path of a root is empty, so it returns all its members.
    for (const QString& key : path_)
        value = value.toMap().value(key);
    return value;
}

// String lists and times are first turned into a plain list and a number by their own writers,
// which call this again with the result. Everything else passes through as_json() before it is
// stored.
void PortalRestValue::fromVariant(const QVariant& value) {
    if (value.userType() == QMetaType::QStringList)
        fromStringList(value.toStringList());
    else if (value.userType() == QMetaType::QDateTime)
        fromDateTime(value.toDateTime());
    else if (root_)
        root_->members_ = with_member(root_->members_, path_, as_json(value));
    else
        members_ =
            value.userType() == QMetaType::QVariantMap ? as_json(value).toMap() : QVariantMap();
}

QString PortalRestValue::toJson() const {
    return JSON_helper::variant_to_JSON(toVariant());
}

void PortalRestValue::fromJson(const QString& json) {
    fromVariant(members_of(json));
}

void PortalRestValue::fromRestValue(const PortalRestValue& other) {
    fromVariant(other.toVariant());
    contents_ = other.contents_;
}

QString PortalRestValue::toId() const {
    const QString text = toString();
    return StringUtility::isPlainId(text) ? text : QString();
}

QStringList PortalRestValue::toStringList() const {
    QStringList texts;
    for (const QVariant& element : toVariant().toList())
        texts.append(variantToString(element));
    return texts;
}

bool PortalRestValue::toBool(bool otherwise) const {
    const QVariant value = toVariant();
    // Null is tested first because toBool() would make it false and hide the fallback. Texts are
    // converted too: "false" and "0" read as false, "yes" as true.
    return !value.isNull() && value.canConvert<bool>() ? value.toBool() : otherwise;
}

int PortalRestValue::toInt(int otherwise) const {
    const double number = toDouble(otherwise);
    // The range is checked before the cast, since casting a double that does not fit an int is
    // undefined. 3000000000 gives the fallback, and 2.9 becomes 2.
    return number >= INT_MIN && number <= INT_MAX ? static_cast<int>(number) : otherwise;
}

double PortalRestValue::toDouble(double otherwise) const {
    const QVariant value = toVariant();
    return is_number(value) ? value.toDouble() : otherwise;
}

void PortalRestValue::fromDateTime(const QDateTime& value) {
    // Times are stored as milliseconds since the epoch, as toDateTime() reads them. An invalid
    // time is stored as null.
    fromVariant(value.isValid() ? QVariant(value.toMSecsSinceEpoch()) : QVariant());
}

QVariant PortalRestValue::content_() const {
    // Only a direct member of a root has content. The test also protects root_, which is null just
    // where the path is empty.
    return path_.size() == 1 ? root_->contents_.value(path_.first()) : QVariant();
}

void PortalRestValue::set_content_(const QVariant& content) {
    if (path_.size() != 1)
        return;
    // Content does not pass through as_json(), which would drop the pointer to a device.
    if (content.isValid())
        root_->contents_[path_.first()] = content;
    else
        root_->contents_.remove(path_.first());
}

// Bytes, path and device share one slot and are told apart by the type stored, so setting one
// replaces another, and the getters of the other kinds then return null.
QByteArray PortalRestValue::contentBytes() const {
    return content_().userType() == QMetaType::QByteArray ? content_().toByteArray() : QByteArray();
}

QString PortalRestValue::contentPath() const {
    return content_().userType() == QMetaType::QString ? content_().toString() : QString();
}

QIODevice* PortalRestValue::contentDevice() const {
    return content_().value<QIODevice*>();
}

void PortalRestValue::setContentDevice(QIODevice* device) {
    set_content_(device ? QVariant::fromValue(device) : QVariant());
}

QString PortalRestValue::accessToString(PortalAccess access) {
    return accesses.text(access, VAL_PUBLIC);
}

PortalAccess PortalRestValue::stringToAccess(const QString& text, PortalAccess otherwise) {
    return accesses.find(text).value_or(otherwise);
}

QString PortalRestValue::fileTypeToString(PortalFileType value) {
    return file_types.text(value, nullptr);
}

PortalFileType PortalRestValue::stringToFileType(const QString& text) {
    return file_types.value(text);
}

QString PortalRestValue::itemTypeToString(PortalItemType value) {
    return item_types.text(value, nullptr);
}

PortalItemType PortalRestValue::stringToItemType(const QString& text) {
    return item_types.value(text);
}

QString PortalRestValue::modeToString(PortalMode value) {
    return portal_modes.text(value, nullptr);
}

PortalMode PortalRestValue::stringToMode(const QString& text) {
    return portal_modes.value(text);
}

QString PortalRestValue::statusToString(PortalStatus value) {
    return job_statuses.text(value, nullptr);
}

PortalStatus PortalRestValue::stringToStatus(const QString& text) {
    return job_statuses.value(text);
}

QString PortalRestValue::variantToString(const QVariant& value) {
    // The format 'f' with the shortest precision writes all digits and no exponent, so the double
    // 10000000000 becomes "10000000000" and not "1e+10".
    return value.userType() == QMetaType::Double
               ? QString::number(value.toDouble(), 'f', QLocale::FloatingPointShortest)
               : value.toString();
}

QVariant PortalRestValue::envelopeToVariant(const Envelope& envelope) {
    return envelope.isEmpty() ? QVariant() : members_of(GeometryEngine::geometryToJson(envelope));
}

Envelope PortalRestValue::variantToEnvelope(const QVariant& value) {
    if (value.userType() == QMetaType::QVariantMap)
        return GeometryEngine::fromJsonToEnvelope(JSON_helper::variant_to_JSON(value));
    // value() gives null for an index out of range, so short lists can be taken apart before their
    // sizes are checked. [[1, 2], [3, 4]] gives xmin 1, ymin 2, xmax 3 and ymax 4; any other
    // shape, or a corner that is not a number, gives an empty envelope.
    const QVariantList corners = value.toList();
    const QVariantList low = corners.value(0).toList(), high = corners.value(1).toList();
    if (corners.size() != 2 || low.size() != 2 || high.size() != 2 ||
        !std::ranges::all_of(low + high, is_number))
        return {};
    return {low[0].toDouble(), low[1].toDouble(), high[0].toDouble(), high[1].toDouble()};
}

QVariant PortalRestValue::spatialReferenceToVariant(const SpatialReference& reference) {
    return reference.isEmpty() ? QVariant() : members_of(reference.toJson());
}

SpatialReference PortalRestValue::variantToSpatialReference(const QVariant& value) {
    // A bare Int is taken as the wkid, so 4326 is read like {"wkid": 4326}.
    return SpatialReference::fromVariantMap(
        value.userType() == QMetaType::Int ? QVariantMap{{"wkid", value}} : value.toMap());
}

} // namespace VorlRuntimeQt
