/*
 * Implements units as thin wrappers around a shared core definition, together with the id each was
 * asked for. The factory picks the subclass by looking the id up in the published enums, and
 * clones share the core object of their source. Conversions go through the factor to the base unit
 * and depend on both units being of the same type. The names used in service JSON come from a
 * table indexed by the enum value.
 */
#include "runtime_qt/geometry/unit.h"

#include "core/geometry/references/unit.h"
#include "runtime_qt/core/enum_cast.h"
#include "runtime_qt/core/qml_enums.h"

#include <QMetaEnum>

#include <algorithm>
#include <array>

namespace VorlRuntimeQt {

namespace {

// Apps can use the units that have a name for them.
template <class Codes>
bool is_listed(int wkid) {
    return QMetaEnum::fromType<Codes>().valueToKey(wkid) != nullptr;
}

// The position is the VorlUnit value, so the order has to follow that enum: Meters is 9, and entry
// 9 is "vorlMeters".
constexpr std::array service_unit_names = {
    "vorlUnknownUnits", "vorlInches",         "vorlPoints",      "vorlFeet",        "vorlYards",
    "vorlMiles",        "vorlNauticalMiles",  "vorlMillimeters", "vorlCentimeters", "vorlMeters",
    "vorlKilometers",   "vorlDecimalDegrees", "vorlDecimeters"};

} // namespace

Unit::Unit(int wkid, QObject* parent)
    : Object(parent), core_(Core_geometry::Unit::create(wkid)), wkid_(wkid) {}

Unit::Unit(const Unit& same, QObject* parent)
    : Object(parent), core_(same.core_), wkid_(same.wkid_) {}

// The id is read from core_, which is initialised first, because the parameter has been moved from
// by then. Ids below 0 become 0, the mark of a unit defined only by text.
Unit::Unit(std::shared_ptr<Core_geometry::Unit> core, QObject* parent)
    : Object(parent), core_(std::move(core)), wkid_(std::max(core_->get_ID(), 0)) {}

Unit* Unit::create(int wkid, QObject* parent) {
    if (is_listed<QmlEnums::AngularUnitCode>(wkid))
        return new AngularUnit(wkid, parent);
    if (is_listed<QmlEnums::LinearUnitCode>(wkid))
        return new LinearUnit(wkid, parent);
    if (is_listed<QmlEnums::AreaUnitCode>(wkid))
        return new AreaUnit(wkid, parent);
    return nullptr;
}

Unit* Unit::clone(QObject* parent) const {
    return new Unit(*this, parent);
}
LinearUnit* LinearUnit::clone(QObject* parent) const {
    return new LinearUnit(*this, parent);
}
AngularUnit* AngularUnit::clone(QObject* parent) const {
    return new AngularUnit(*this, parent);
}
AreaUnit* AreaUnit::clone(QObject* parent) const {
    return new AreaUnit(*this, parent);
}

bool Unit::operator==(const Unit& other) const {
    // Equal positive ids settle it. Two units with id 0 may still differ, so their definitions are
    // compared.
    return wkid() == other.wkid() && (wkid() > 0 || core_->equals(*other.core_));
}

UnitType Unit::unitType() const {
    return enumCast<UnitType, UnitType::NoType>(core_->get_unit_type());
}
double Unit::unitToBaseFactor() const {
    return core_->get_unit_to_base_factor();
}

QString Unit::name() const {
    return QString::fromStdString(core_->get_name());
}
QString Unit::displayName() const {
    return QString::fromStdString(core_->get_display_name());
}
QString Unit::abbreviation() const {
    return QString::fromStdString(core_->get_abbreviation());
}

QString Unit::pluralDisplayName() const {
    return QString::fromStdString(core_->get_plural_display_name());
}

double Unit::conversionFactor(const Unit* target) const {
    // 0 stands for "no conversion", so a caller that divides by the factor has to check it first.
    if (!target || unitType() != target->unitType())
        return 0;
    // From feet to metres this is 0.3048 / 1, so 10 feet become 3.048 metres.
    return unitToBaseFactor() / target->unitToBaseFactor();
}

double Unit::convertUnits(double value, const Unit* source, const Unit* target) {
    return source && target ? value * source->conversionFactor(target) : 0;
}

QList<double> Unit::convertUnits(const QList<double>& values, const Unit* source,
                                 const Unit* target) {
    if (!source || !target)
        return {};
    // Worked out once for the whole list. Units of different types give 0 here, so the list keeps
    // its length but holds zeros, whereas a null unit gives an empty list.
    const double factor = source->conversionFactor(target);
    QList<double> converted = values;
    for (double& value : converted)
        value *= factor;
    return converted;
}

QString Unit::VorlUnitToString(VorlUnit unit) {
    // A negative value turns into a huge index, so the one comparison below rejects bad values at
    // either end.
    const auto index = static_cast<std::size_t>(unit);
    return index < service_unit_names.size() ? QString(service_unit_names[index]) : QString();
}

VorlUnit Unit::StringToVorlUnit(const QString& text) {
    for (std::size_t i = 0; i < service_unit_names.size(); ++i) {
        // The match is exact, including case.
        if (text == QLatin1String(service_unit_names[i]))
            return static_cast<VorlUnit>(i);
    }
    return VorlUnit::Unknown;
}

} // namespace VorlRuntimeQt
