#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qt/geometry/unit.h"

#include <QQmlListProperty>

#include <memory>

// What the units of length, area and angle share. A runtime unit never changes, so every wrapper
// keeps one of its own and does not depend on the life of whatever showed it the unit.
//
// `name`, `displayName`, `pluralDisplayName` and `abbreviation` are in English.
class QmlUnit : public QmlObject {
    Q_OBJECT
    Q_PROPERTY(int wkid READ wkid WRITE setWkid NOTIFY wkidChanged)
    Q_PROPERTY(QmlEnums::UnitType unitType READ unitType NOTIFY wkidChanged)
    Q_PROPERTY(QString name READ name NOTIFY wkidChanged)
    Q_PROPERTY(QString displayName READ displayName NOTIFY wkidChanged)
    Q_PROPERTY(QString pluralDisplayName READ pluralDisplayName NOTIFY wkidChanged)
    Q_PROPERTY(QString abbreviation READ abbreviation NOTIFY wkidChanged)
    // How many metres, radians or square metres one unit is.
    Q_PROPERTY(double baseFactor READ unitToBaseFactor NOTIFY wkidChanged)

public:
    // Never null; valid until `wkid` is written.
    virtual VorlRuntimeQt::Unit* rtUnit() const { return m_unit.get(); }
    QObject* rtObject() const override { return rtUnit(); }

    // The number of the unit, such as 9001 for the metre. 0 for one that only the text of a spatial
    // reference defines. Writing one that names no unit raises
    // `error` and changes nothing.
    int wkid() const { return m_unit->wkid(); }
    // An id that names no unit raises an error and changes nothing. One of another type is taken.
    void setWkid(int wkid);

    // Whether it measures lengths, angles or areas.
    QmlEnums::UnitType unitType() const { return enumCast<QmlEnums::UnitType>(m_unit->unitType()); }
    QString name() const { return m_unit->name(); }
    QString displayName() const { return m_unit->displayName(); }
    QString pluralDisplayName() const { return m_unit->pluralDisplayName(); }
    QString abbreviation() const { return m_unit->abbreviation(); }

    // Metres, radians or square metres per unit.
    Q_INVOKABLE double unitToBaseFactor() const { return m_unit->unitToBaseFactor(); }
    // 0 for null, and between units of different types.
    Q_INVOKABLE double conversionFactor(QmlUnit* destinationUnit) const;
    // A value of `fromUnit` in this unit. 0 for null, and between units of different types.
    Q_INVOKABLE double convertUnits(double valueIn, QmlUnit* fromUnit) const;

signals:
    void wkidChanged();

protected:
    QmlUnit(std::unique_ptr<VorlRuntimeQt::Unit> unit, QObject* parent)
        : QmlObject(parent), m_unit(std::move(unit)) {}

    bool takeValue(const QmlObject& other) override {
        setWkid(static_cast<const QmlUnit&>(other).wkid());
        return true;
    }

private:
    // Of the wrapper's own runtime class.
    virtual std::unique_ptr<VorlRuntimeQt::Unit> makeUnit(int wkid) const = 0;

    std::unique_ptr<VorlRuntimeQt::Unit> m_unit;
};

// A unit of lengths. At first the metre. `convertFromMeters` gives a length in this unit,
// `convertToMeters` one of this unit in metres.
class QmlLinearUnit : public QmlUnit {
    Q_OBJECT

public:
    explicit QmlLinearUnit(QObject* parent = nullptr)
        : QmlLinearUnit(QmlEnums::LinearUnitCodeMeter, parent) {}
    QmlLinearUnit(QmlEnums::LinearUnitCode code, QObject* parent)
        : QmlUnit(std::make_unique<VorlRuntimeQt::LinearUnit>(code), parent) {}
    QmlLinearUnit(const VorlRuntimeQt::Unit* unit, QObject* parent)
        : QmlUnit(std::make_unique<VorlRuntimeQt::LinearUnit>(*unit, nullptr), parent) {}

    // All of them, always the same objects.
    static QQmlListProperty<QmlLinearUnit> linearUnits();

    VorlRuntimeQt::LinearUnit* rtUnit() const override {
        return static_cast<VorlRuntimeQt::LinearUnit*>(QmlUnit::rtUnit());
    }

    Q_INVOKABLE double convertFromMeters(double meters) const {
        return rtUnit()->convertFromMeters(meters);
    }
    Q_INVOKABLE double convertToMeters(double unitValue) const {
        return rtUnit()->convertToMeters(unitValue);
    }

private:
    std::unique_ptr<VorlRuntimeQt::Unit> makeUnit(int wkid) const override {
        return std::make_unique<VorlRuntimeQt::LinearUnit>(wkid);
    }
};

// A unit of angles. At first the radian. `convertFromRadians` gives an angle in this unit,
// `convertToRadians` one of this unit in radians.
class QmlAngularUnit : public QmlUnit {
    Q_OBJECT

public:
    explicit QmlAngularUnit(QObject* parent = nullptr)
        : QmlAngularUnit(QmlEnums::AngularUnitCodeRadian, parent) {}
    QmlAngularUnit(QmlEnums::AngularUnitCode code, QObject* parent)
        : QmlUnit(std::make_unique<VorlRuntimeQt::AngularUnit>(code), parent) {}
    QmlAngularUnit(const VorlRuntimeQt::Unit* unit, QObject* parent)
        : QmlUnit(std::make_unique<VorlRuntimeQt::AngularUnit>(*unit, nullptr), parent) {}

    // All of them, always the same objects.
    static QQmlListProperty<QmlAngularUnit> angularUnits();

    VorlRuntimeQt::AngularUnit* rtUnit() const override {
        return static_cast<VorlRuntimeQt::AngularUnit*>(QmlUnit::rtUnit());
    }

    Q_INVOKABLE double convertFromRadians(double radians) const {
        return rtUnit()->convertFromRadians(radians);
    }
    Q_INVOKABLE double convertToRadians(double unitValue) const {
        return rtUnit()->convertToRadians(unitValue);
    }

private:
    std::unique_ptr<VorlRuntimeQt::Unit> makeUnit(int wkid) const override {
        return std::make_unique<VorlRuntimeQt::AngularUnit>(wkid);
    }
};

// A unit of areas. At first the square metre. `convertFromSquareMeters` gives an area in this unit,
// `convertToSquareMeters` one of this unit in square metres.
class QmlAreaUnit : public QmlUnit {
    Q_OBJECT

public:
    explicit QmlAreaUnit(QObject* parent = nullptr)
        : QmlAreaUnit(QmlEnums::AreaUnitCodeSquareMeter, parent) {}
    QmlAreaUnit(QmlEnums::AreaUnitCode code, QObject* parent)
        : QmlUnit(std::make_unique<VorlRuntimeQt::AreaUnit>(code), parent) {}
    QmlAreaUnit(const VorlRuntimeQt::Unit* unit, QObject* parent)
        : QmlUnit(std::make_unique<VorlRuntimeQt::AreaUnit>(*unit, nullptr), parent) {}

    // All of them, always the same objects.
    static QQmlListProperty<QmlAreaUnit> areaUnits();

    VorlRuntimeQt::AreaUnit* rtUnit() const override {
        return static_cast<VorlRuntimeQt::AreaUnit*>(QmlUnit::rtUnit());
    }

    Q_INVOKABLE double convertFromSquareMeters(double squareMeters) const {
        return rtUnit()->convertFromSquareMeters(squareMeters);
    }
    Q_INVOKABLE double convertToSquareMeters(double unitValue) const {
        return rtUnit()->convertToSquareMeters(unitValue);
    }

private:
    std::unique_ptr<VorlRuntimeQt::Unit> makeUnit(int wkid) const override {
        return std::make_unique<VorlRuntimeQt::AreaUnit>(wkid);
    }
};

class QmlUnitFactory {
public:
    static bool isUnit(const QString& typeName);

    // A new wrapper of the unit's type, which is the script's; null for null.
    static QmlUnit* create(VorlRuntimeQt::Unit* unit, QObject* parent = nullptr);
    // The same, without a parent, for {"wkid": id}; null if that names no unit.
    static QmlUnit* create(const QString& typeName, const QVariantMap& json,
                           QObject* parent = nullptr);
};
