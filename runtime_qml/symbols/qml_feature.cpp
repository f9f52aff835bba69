/*
 * Stands between scripts and a runtime feature. Attribute values are reduced to what can be stored
 * on their way in, and whole numbers too large for JavaScript become text on their way out.
 * `setAttributes` replaces refused values, compares, writes, tells of the change and raises the
 * error for refused names last. Handlers may delete the wrapper meanwhile, so a QPointer is asked
 * before it is used again. Reading attributes or geometry leaves a reference to the copy, in which
 * `isLastCopyChanged` finds edits. The factory chooses a wrapper by type name or by the runtime
 * object's class.
 */
#include "runtime_qml/symbols/qml_feature.h"

#include "runtime_qml/base/kept_parts.h"
#include "runtime_qml/base/qml_object_factory.h"
#include "runtime_qml/geometry/plain_geometry.h"
#include "runtime_qml/services/qml_field.h"
#include "runtime_qt/symbols/graphics/graphic.h"
#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <algorithm>

using namespace VorlRuntimeQt;

namespace {

// An invalid date would be null, and erase the stored one without a word. A table refuses NaN.
QVariant withoutInvalidDate(const Feature& feature, const QVariant& value) {
    const bool isInvalid =
        value.userType() == QMetaType::QDateTime && !value.toDateTime().isValid();
    // A graphic is exempt and keeps the invalid date. For other features NaN takes its place, so
    // that the write fails audibly.
    return isInvalid && !qobject_cast<const Graphic*>(&feature) ? QVariant(qQNaN()) : value;
}

// Invalid for what no attribute can be, and for undefined.
QVariant storable(const QVariant& value) {
    const QVariant plain = PlainValue(value).value();
    // Maps and lists end up as an invalid variant, which the callers take as a refusal.
    const int type = plain.userType();
    const bool isOne = type != QMetaType::QVariantMap && type != QMetaType::QVariantList &&
                       type != QMetaType::QStringList;
    return isOne ? plain : QVariant();
}

QString textOfRefused(const QStringList& names, const QString& outcome) {
    return names.isEmpty() ? QString()
                           : "An attribute is a text, a number, a date or a truth value, so these "
                             "are " +
                                 outcome + ": " + names.join(", ");
}

// Null, which an invalid variant would not be there.
QVariant forScript(const QVariant& value) {
    if (!value.isValid())
        return QVariant::fromValue(nullptr);
    // A script's numbers are doubles, which hold each whole number only up to 2^53:
    // 9007199254740993 would arrive as 9007199254740992. From 2^53 on, in either direction, the
    // digits go out as text.
    const bool isWhole =
        value.userType() == QMetaType::LongLong || value.userType() == QMetaType::ULongLong;
    return isWhole && std::abs(value.toDouble()) >= 0x1p53 ? QVariant(value.toString()) : value;
}

// Not for two texts "5" and 5, which QVariant takes for equal.
bool isSameValue(const QVariant& one, const QVariant& other) {
    const auto isNumber = [](const QVariant& value) {
        // Relies on the order of the type numbers: the integer types from Int on and Double are
        // neighbours, and Bool comes before them. So 5 and 5.0 can be the same, but true and 1
        // can't.
        return value.userType() >= QMetaType::Int && value.userType() <= QMetaType::Double;
    };
    if (one.isNull() || other.isNull())
        return one.isNull() && other.isNull();
    if (one.userType() != other.userType() && !(isNumber(one) && isNumber(other)))
        return false;
    return one == other || (isNumber(one) && readsAlike(one.toDouble(), other.toDouble()));
}

bool areSameValues(const QVariantMap& some, const QVariantMap& others) {
    // Equal keys come first: they ensure that both maps are of one length and that, in their
    // sorted order, values of the same name are paired.
    return some.keys() == others.keys() &&
           std::equal(some.begin(), some.end(), others.begin(), isSameValue);
}

// The attributes that a script has read last, of any feature.
struct LastCopy {
    // Becomes null when the feature is deleted, so a new one at the same address is not mistaken
    // for it.
    QPointer<const QmlFeature> feature;
    QVariantMap given;
    // Refers to the very object the script got, so what the script changes in it shows here, while
    // `given` stays as it was.
    QJSValue copy;
};

LastCopy& lastCopy() {
    static auto* const last = new LastCopy; // which the engine may outlive
    return *last;
}

QVariantMap forScript(QVariantMap values) {
    for (QVariant& value : values)
        value = forScript(value);
    return values;
}

} // namespace

Feature* QmlFeature::rtFeature(const QVariantMap& json, QObject* parent) {
    // Belongs to `parent`; without one, the caller has to delete it.
    auto* feature = new Feature(parent);
    feature->fromVariantMap(json);
    return feature;
}

QString QmlFeature::attributesLeftOut(const QVariantMap& given, const Feature& feature) {
    QStringList names;
    for (auto entry = given.begin(); entry != given.end(); ++entry) {
        // Also true for undefined, whose type number is 0. Simple values and texts are never
        // reported; others are if the feature has no text for them after reading, as may happen to
        // a list.
        const bool isSimple = entry->userType() <= QMetaType::Double; // a truth value or a number
        if (!isSimple && entry->userType() != QMetaType::QString && !entry->isNull() &&
            feature.attributeValue(entry.key()).toString().isEmpty())
            names.append(entry.key());
    }
    return textOfRefused(names, "left out");
}

// Works in place, so that writing the whole map leaves a refused attribute as it was. If the
// feature has a = 1 and is given a = [2] and b = [3], then a becomes 1 again, b is taken out, and
// the returned text names both.
QString QmlFeature::makeStorable(QVariantMap& values) const {
    QStringList refused;
    // `keys()` is a list of its own, so entries can be removed from the map during the loop.
    for (const QString& name : values.keys()) {
        QVariant& value = values[name];
        // An entry that is undefined from the start is passed on and not reported.
        if (!value.isValid())
            continue;
        value = withoutInvalidDate(*m_feature, storable(value));
        if (value.isValid())
            continue;
        refused += name;
        if (const auto former = m_feature->findAttribute(name))
            value = forScript(*former);
        else
            values.remove(name);
    }
    return textOfRefused(refused, "not changed");
}

QString QmlFeature::leftOut(const QVariantMap& json) const {
    return attributesLeftOut(json.value(QStringLiteral("attributes")).toMap(), *m_feature);
}

void QmlFeature::tellLeftOut(const QString& leftOut) {
    if (!leftOut.isEmpty())
        raiseError(QmlEnums::CategoryProperty, leftOut);
}

QVariantMap QmlFeature::toVariantMap(const Feature* feature,
                                     const SpatialReference& spatialReference) {
    QVariantMap json = feature ? feature->toVariantMap(spatialReference) : QVariantMap();
    if (const auto values = json.find(QStringLiteral("attributes")); values != json.end())
        *values = forScript(values->toMap());
    JsonUtility::convertNullValues(json);
    return json;
}

QVariantList QmlFeature::toVariantList(const QList<Feature*>& features) {
    QVariantList list;
    for (const Feature* feature : features) {
        // Null entries are skipped, so the result may be shorter than `features`, and positions in
        // the two need not agree.
        if (feature)
            list.append(toVariantMap(feature, {}));
    }
    return list;
}

QVariantMap QmlFeature::json() const {
    return m_feature ? toVariantMap(m_feature, {}) : QmlObject::json();
}

void QmlFeature::setJson(const QVariantMap& json) {
    const auto read = [&] { m_feature->fromVariantMap(withPlainMembers(json)); };
    const QPointer<QmlFeature> alive(this); // scripts are told, and may take the graphic away
    // `alive` is asked before `m_feature` is read again, since a deleted wrapper has no members to
    // read.
    if (!m_feature || !succeeds(read, QmlEnums::CategoryProperty) || !alive || !m_feature)
        return;
    // Found out before the signals are sent: a handler could set the missing attributes and so
    // hide what was left out.
    const QString missing = leftOut(json);
    emitAllChanged();
    if (alive)
        tellLeftOut(missing);
}

QmlGeometry* QmlFeature::geometry() const {
    return writablePart(this, "geometry",
                        m_feature ? QmlGeometryFactory::create(m_feature->geometry()) : nullptr);
}

void QmlFeature::onCopyRead(QmlObject* copy) {
    if (isCaching()) // a graphic may move for days
        return;
    keptPart(this, copy);
    // A script value keeps the copy from being garbage collected, so `isLastCopyChanged` can still
    // compare it later.
    if (QJSEngine* const engine = qjsEngine(this))
        m_lastGeometry = engine->toScriptValue<QObject*>(copy);
}

void QmlFeature::setGeometry(QmlGeometry* geometry) {
    if (!m_feature)
        return;
    // Without an accepted geometry, nothing is written and the feature keeps the one it has.
    const bool given = acceptObject("geometry", &QmlFeature::setGeometry, geometry);
    // Two features that follow each other would go on without end.
    if (given && !readsAlike(geometry->rtGeometry(), m_feature->geometry()) &&
        succeeds([&] { m_feature->setGeometry(geometry->rtGeometry()); }))
        tell(&QmlFeature::geometryChanged);
}

QVariantMap QmlFeature::attributes() const {
    return m_feature ? forScript(m_feature->attributes()) : QVariantMap();
}

// Hands a script an object that is remembered together with the values it began with. There is one
// such memory for all features, so the next read, of whichever feature, replaces it. Without an
// engine the plain map is returned and nothing is remembered.
QVariant QmlFeature::readAttributes() const {
    const QVariantMap values = attributes();
    QJSEngine* const engine = qjsEngine(this);
    if (!engine)
        return values;
    LastCopy& last = lastCopy();
    last = {this, values, engine->toScriptValue(values)};
    return QVariant::fromValue(last.copy);
}

// Finds changes made to a copy and not written back, as by `feature.attributes.name = "x"`. The
// geometry is compared with the feature's present one, the attributes with what they were when
// read. If another feature's attributes were read since, those of this one count as unchanged.
bool QmlFeature::isLastCopyChanged() const {
    const auto* const geometry = qobject_cast<const QmlGeometry*>(m_lastGeometry.toQObject());
    if (m_feature && geometry && !geometry->rtGeometry().isEmpty() &&
        geometry->rtGeometry() != m_feature->geometry())
        return true;
    const LastCopy& last = lastCopy();
    return last.feature == this && JsonUtility::toString(last.copy.toVariant().toMap()) !=
                                       JsonUtility::toString(last.given);
}

void QmlFeature::writeAttributes(const QVariant& attributes) {
    const QPointer<QmlFeature> alive(this);
    succeeds([&] { setAttributes(plainAttributes(attributes)); }, QmlEnums::CategoryProperty);
    // Done even if the write failed, so a row with refused values is still heard when they change.
    if (alive)
        followRow(attributes);
}

// A binding is evaluated anew at the changes of what it has read. Of `attributes: model` that is
// only the row itself, not its values.
void QmlFeature::followRow(const QVariant& attributes) {
    static const QMetaMethod readAgain =
        staticMetaObject.method(staticMetaObject.indexOfSlot("readRowAgain()"));
    // A plain assignment is no binding and yields no row, which also ends the following of an
    // earlier one.
    const bool isBound = ValueFollower::bindingOf(this, "attributes");
    QObject* const row = !isBound ? nullptr
                         : attributes.userType() == qMetaTypeId<QJSValue>()
                             ? attributes.value<QJSValue>().toQObject()
                             : attributes.value<QObject*>();
    // Connecting to the same row again would call the slot twice for one change.
    if (row == m_row)
        return;
    // The empty QMetaMethod stands for all signals of the old row.
    if (m_row)
        disconnect(m_row, QMetaMethod(), this, readAgain);
    m_row = row;
    if (!row)
        return;
    for (const int signal : ValueFollower::changeSignalsOf(*row))
        connect(row, row->metaObject()->method(signal), this, readAgain);
}

// Runs once for each change signal of the row. The comparison in `setAttributes` keeps values that
// are the same from being written and told again.
void QmlFeature::readRowAgain() {
    if (m_row)
        succeeds([&] { setAttributes(plainAttributes(QVariant::fromValue(m_row.data()))); });
}

void QmlFeature::writeTypedAttributes(const QVariant& attributes) {
    succeeds([&] { setTypedAttributes(plainAttributes(attributes)); }, QmlEnums::CategoryProperty);
}

void QmlFeature::setAttributes(const QVariantMap& attributes) {
    if (!m_feature)
        return;
    QVariantMap values = attributes;
    // Goes before the comparison, which then sets what would really be stored against what is
    // there. The error text waits until the end, and is raised even if nothing was written.
    const QString missing = makeStorable(values);
    const bool isOther = !areSameValues(values, m_feature->attributes());
    if (isOther && !succeeds([&] { m_feature->setAttributes(values); }))
        return;
    const QPointer<QmlFeature> alive(this);
    if (isOther)
        tell(&QmlFeature::attributesChanged);
    if (alive)
        tellLeftOut(missing);
}

QVariant QmlFeature::attributeValue(const QString& fieldName) const {
    const std::optional<QVariant> value =
        m_feature ? m_feature->findAttribute(fieldName) : std::nullopt;
    // A script thus sees undefined for an attribute that the feature lacks, and null for one that
    // is stored without a value.
    return value ? forScript(*value) : QVariant();
}

void QmlFeature::setAttributeValue(const QString& fieldName, const QVariant& value) {
    if (!m_feature)
        return;
    const QVariant plain = withoutInvalidDate(*m_feature, storable(value));
    // Undefined is refused here with an error, unlike in `setAttributes`, which passes it on.
    if (!plain.isValid())
        return tellLeftOut(textOfRefused({fieldName}, "not changed"));
    const QVariantMap former = m_feature->attributes();
    // The name has to be known as well: null for an attribute the feature lacks is no repetition,
    // and goes to the runtime.
    if (const auto known = former.find(fieldName);
        known != former.end() && isSameValue(*known, plain))
        return;
    if (succeeds([&] { m_feature->setAttributeValue(fieldName, plain); }))
        tell(&QmlFeature::attributesChanged);
}

void QmlFeature::removeAttribute(const QString& fieldName) {
    // The number of attributes shows whether one was removed: an unknown name leaves it as it is,
    // and no signal is sent.
    const int former = attributes().size();
    if (m_feature && succeeds([&] { m_feature->removeAttribute(fieldName); }) &&
        attributes().size() != former)
        tell(&QmlFeature::attributesChanged);
}

// Silent where `followsRuntime()` holds, so callers needn't ask before they report a write.
void QmlFeature::tell(void (QmlFeature::*changed)()) {
    if (!followsRuntime())
        emit(this->*changed)();
}

QVariantMap QmlFeature::typedAttributes() const {
    QVariantMap values = attributes();
    for (auto entry = values.begin(); entry != values.end(); ++entry) {
        // The conversion works on a copy, so a value it fails for stays in the map unconverted.
        if (QVariant typed = *entry; QmlField::convertValueType(typed, field(entry.key())))
            *entry = typed;
    }
    return values;
}

QVariant QmlFeature::typedAttributeValue(const QString& fieldName) const {
    QVariant value = attributeValue(fieldName);
    QmlField::convertValueType(value, field(fieldName));
    return value;
}

// Knows no fields and gives an empty one for every name.
Field QmlFeature::field(const QString&) const {
    return {};
}

QmlFeature* QmlFeatureFactory::create(const QString& typeName, const QVariantMap&,
                                      QObject* parent) {
    // The JSON is not read here. A name that no kind has gives null.
    const Kind* const kind = kindNamed(typeName);
    return kind ? kind->make(parent) : nullptr;
}

QmlFeature* QmlFeatureFactory::create(Feature* feature, QObject* parent) {
    for (const Kind& kind : s_kinds) {
        // The first match wins, and a cast also succeeds for derived classes, so in `s_kinds` a
        // derived class has to stand before its base. What matches none, null included, goes to
        // the plain wrapper below.
        if (kind.runtime->cast(feature))
            return kind.wrap(feature, parent);
    }
    return QmlObject::getWrapper<Feature, QmlFeature>(feature, parent);
}

const QmlFeatureFactory::Kind* QmlFeatureFactory::kindNamed(const QString& typeName) {
    for (const Kind& kind : s_kinds) {
        if (QmlObjectFactory::typeName(*kind.wrapper) == typeName)
            return &kind;
    }
    return nullptr;
}
