#pragma once

#include "runtime_qt/core/object.h"

#include <QList>
#include <QPointer>

#include <memory>

namespace Vorl_runtimecore::Geometry {
class Unit;
}

namespace VorlRuntimeQt {

namespace Core_geometry = Vorl_runtimecore::Geometry;

enum class UnitType { Linear = 0, Angular = 1, Area = 2, NoType = 3 };

// The units that services name in their JSON.
enum class VorlUnit {
    Unknown = 0,
    Inches,
    Points,
    Feet,
    Yards,
    Miles,
    NauticalMiles,
    Millimeters,
    Centimeters,
    Meters,
    Kilometers,
    DecimalDegrees,
    Decimeters,
};

// A unit of length, angle or area, known by its well-known id. It never changes. A constructor
// throws the core's invalid-argument error for an id that names no unit.
class Unit : public Object {
    Q_OBJECT

public:
    static constexpr int meter = 9001;
    static constexpr int degree = 9102;
    static constexpr int squareMeter = 109404;

    explicit Unit(int wkid, QObject* parent = nullptr);
    Unit(const Unit& same, QObject* parent);

    // That of a spatial reference. It has the id 0 if only a text defines it, by its size.
    explicit Unit(std::shared_ptr<Core_geometry::Unit> core, QObject* parent = nullptr);

    // A LinearUnit, AngularUnit or AreaUnit; null for an id outside the published lists.
    static Unit* create(int wkid, QObject* parent = nullptr);
    virtual Unit* clone(QObject* parent = nullptr) const;

    // The id that the unit was made with, even if its definition has since been renumbered.
    int wkid() const { return wkid_; }
    UnitType unitType() const;
    bool operator==(const Unit& other) const;

    QString name() const;
    QString displayName() const;
    QString pluralDisplayName() const;
    QString abbreviation() const;

    // Metres, radians or square metres per unit.
    double unitToBaseFactor() const;

    // 0 for a null unit and between units of different types; a list is empty for a null unit.
    double conversionFactor(const Unit* target) const;
    static double convertUnits(double value, const Unit* source, const Unit* target);
    static QList<double> convertUnits(const QList<double>& values, const Unit* source,
                                      const Unit* target);

    // "vorlMeters" and its like; a null string and Unknown for what has no counterpart.
    static QString VorlUnitToString(VorlUnit unit);
    static VorlUnit StringToVorlUnit(const QString& text);

    const std::shared_ptr<Core_geometry::Unit>& core() const { return core_; }

private:
    std::shared_ptr<Core_geometry::Unit> core_;
    int wkid_;
};

class LinearUnit : public Unit {
    Q_OBJECT

public:
    using Unit::Unit;
    LinearUnit* clone(QObject* parent = nullptr) const override;

    double convertFromMeters(double meters) const { return meters / unitToBaseFactor(); }
    double convertToMeters(double value) const { return value * unitToBaseFactor(); }
};

class AngularUnit : public Unit {
    Q_OBJECT

public:
    using Unit::Unit;
    AngularUnit* clone(QObject* parent = nullptr) const override;

    double convertFromRadians(double radians) const { return radians / unitToBaseFactor(); }
    double convertToRadians(double value) const { return value * unitToBaseFactor(); }
};

class AreaUnit : public Unit {
    Q_OBJECT

public:
    using Unit::Unit;
    AreaUnit* clone(QObject* parent = nullptr) const override;

    double convertFromSquareMeters(double area) const { return area / unitToBaseFactor(); }
    double convertToSquareMeters(double value) const { return value * unitToBaseFactor(); }
};

// How a value keeps a unit that stays its caller's: it gives that very object back while it lives,
// and an equal one afterwards.
template <class U>
class Unit_reference {
public:
    Unit_reference(U* unit = nullptr) : given_(unit), own_(unit ? unit->clone() : nullptr) {}
    explicit Unit_reference(int wkid) : own_(std::make_shared<U>(wkid)) {}

    U* get() const { return given_ ? given_.data() : own_.get(); }

private:
    QPointer<U> given_;
    std::shared_ptr<U> own_;
};

} // namespace VorlRuntimeQt
