#include "runtime_qml/geometry/qml_unit.h"

#include "runtime_qml/base/qml_debug.h"

#include <QCoreApplication>

namespace {

// A wrapper for each value of `Code`, made at the first use and kept.
template <class Wrapper, class Code>
const QList<Wrapper*>& unitCatalogue() {
    static const QList<Wrapper*> units = [] {
        const QMetaEnum codes = QMetaEnum::fromType<Code>();
        QList<Wrapper*> made;
        for (int i = 0; i < codes.keyCount(); ++i)
            made += new Wrapper(Code(codes.value(i)), QmlObject::globalLifetimeParent());
        return made;
    }();
    return units;
}

template <class Wrapper, class Code>
QQmlListProperty<Wrapper> unitList() {
    using List = QQmlListProperty<Wrapper>;
    return List(
        qApp, nullptr, [](List*) { return unitCatalogue<Wrapper, Code>().size(); },
        [](List*, int index) { return unitCatalogue<Wrapper, Code>().value(index); });
}

} // namespace

void QmlUnit::setWkid(int wkid) {
    if (wkid != this->wkid() &&
        succeeds([&] { m_unit = makeUnit(wkid); }, QmlEnums::CategoryProperty))
        emit wkidChanged();
}

double QmlUnit::conversionFactor(QmlUnit* destinationUnit) const {
    return destinationUnit ? m_unit->conversionFactor(destinationUnit->rtUnit()) : 0;
}

double QmlUnit::convertUnits(double valueIn, QmlUnit* fromUnit) const {
    return fromUnit ? VorlRuntimeQt::Unit::convertUnits(valueIn, fromUnit->rtUnit(), rtUnit()) : 0;
}

QQmlListProperty<QmlLinearUnit> QmlLinearUnit::linearUnits() {
    return unitList<QmlLinearUnit, QmlEnums::LinearUnitCode>();
}

QQmlListProperty<QmlAngularUnit> QmlAngularUnit::angularUnits() {
    return unitList<QmlAngularUnit, QmlEnums::AngularUnitCode>();
}

QQmlListProperty<QmlAreaUnit> QmlAreaUnit::areaUnits() {
    return unitList<QmlAreaUnit, QmlEnums::AreaUnitCode>();
}

bool QmlUnitFactory::isUnit(const QString& typeName) {
    static const QStringList names{"Unit", "AngularUnit", "AreaUnit", "LinearUnit"};
    return names.contains(typeName);
}

QmlUnit* QmlUnitFactory::create(VorlRuntimeQt::Unit* unit, QObject* parent) {
    using namespace VorlRuntimeQt;
    if (!unit)
        return nullptr;
    switch (unit->unitType()) {
    case UnitType::Linear:
        return QmlObject::getWrapper<Unit, QmlLinearUnit>(unit, parent);
    case UnitType::Angular:
        return QmlObject::getWrapper<Unit, QmlAngularUnit>(unit, parent);
    case UnitType::Area:
        return QmlObject::getWrapper<Unit, QmlAreaUnit>(unit, parent);
    default:
        qCWarning(QML_GEOMETRY) << Q_FUNC_INFO << "Unknown unit type" << int(unit->unitType());
        return nullptr;
    }
}

QmlUnit* QmlUnitFactory::create(const QString&, const QVariantMap& json, QObject*) {
    const std::unique_ptr<VorlRuntimeQt::Unit> unit(
        VorlRuntimeQt::Unit::create(json["wkid"].toInt()));
    return create(unit.get());
}
