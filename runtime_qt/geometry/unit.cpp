#include "runtime_qt/geometry/unit.h"

#include "core/geometry/references/unit.h"

#include <algorithm>
#include <array>
#include <span>

namespace VorlRuntimeQt {

namespace {

struct Wkid_range {
    int first;
    int last;
};

constexpr Wkid_range angular_wkids[] = {{9101, 9106}, {9109, 9109}, {9112, 9114}};
constexpr Wkid_range linear_wkids[] = {
    {9001, 9003}, {9005, 9005},     {9014, 9014},     {9030, 9031},    {9033, 9043},
    {9050, 9053}, {9060, 9063},     {9070, 9070},     {9080, 9087},    {9093, 9099},
    {9300, 9302}, {109002, 109002}, {109005, 109013}, {109030, 109031}};
constexpr Wkid_range area_wkids[] = {{109401, 109461}};

bool is_listed(std::span<const Wkid_range> ranges, int wkid) {
    return std::ranges::any_of(
        ranges, [wkid](Wkid_range range) { return range.first <= wkid && wkid <= range.last; });
}

constexpr std::array service_unit_names = {
    "vorlUnknownUnits", "vorlInches",         "vorlPoints",      "vorlFeet",        "vorlYards",
    "vorlMiles",        "vorlNauticalMiles",  "vorlMillimeters", "vorlCentimeters", "vorlMeters",
    "vorlKilometers",   "vorlDecimalDegrees", "vorlDecimeters"};

} // namespace

Unit::Unit(int wkid, QObject* parent)
    : Object(parent), core_(Core_geometry::Unit::create(wkid)), wkid_(wkid) {}

Unit::Unit(const Unit& same, QObject* parent)
    : Object(parent), core_(same.core_), wkid_(same.wkid_) {}

Unit::Unit(std::shared_ptr<Core_geometry::Unit> core, QObject* parent)
    : Object(parent), core_(std::move(core)), wkid_(std::max(core_->get_ID(), 0)) {}

Unit* Unit::create(int wkid, QObject* parent) {
    if (is_listed(angular_wkids, wkid))
        return new AngularUnit(wkid, parent);
    if (is_listed(linear_wkids, wkid))
        return new LinearUnit(wkid, parent);
    if (is_listed(area_wkids, wkid))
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
    return wkid() == other.wkid() && (wkid() > 0 || core_->equals(*other.core_));
}

UnitType Unit::unitType() const {
    return static_cast<UnitType>(core_->get_unit_type());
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
    if (!target || unitType() != target->unitType())
        return 0;
    return unitToBaseFactor() / target->unitToBaseFactor();
}

double Unit::convertUnits(double value, const Unit* source, const Unit* target) {
    return source && target ? value * source->conversionFactor(target) : 0;
}

QList<double> Unit::convertUnits(const QList<double>& values, const Unit* source,
                                 const Unit* target) {
    if (!source || !target)
        return {};
    const double factor = source->conversionFactor(target);
    QList<double> converted = values;
    for (double& value : converted)
        value *= factor;
    return converted;
}

QString Unit::VorlUnitToString(VorlUnit unit) {
    const auto index = static_cast<std::size_t>(unit);
    return index < service_unit_names.size() ? QString(service_unit_names[index]) : QString();
}

VorlUnit Unit::StringToVorlUnit(const QString& text) {
    for (std::size_t i = 0; i < service_unit_names.size(); ++i) {
        if (text == QLatin1String(service_unit_names[i]))
            return static_cast<VorlUnit>(i);
    }
    return VorlUnit::Unknown;
}

} // namespace VorlRuntimeQt
