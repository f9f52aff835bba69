/*
 * Keeps one list of factory functions for the whole program and asks them in the order they were
 * added until one returns an object, so the earlier wins a name that two of them know.
 */
#include "runtime_qml/base/qml_object_factory.h"

#include "utility_qt/json_utility.h"
#include "utility_qt/plain_value.h"

#include <vector>

namespace {

std::vector<QmlObjectFactory::Factory> objectFactories;

} // namespace

void QmlObjectFactory::addFactory(Factory factory) {
    objectFactories.push_back(factory);
}

QObject* QmlObjectFactory::create(const QString& typeName, const QVariant& parameters,
                                  QObject* parent) {
    const QVariant given = JsonUtility::unwrapped(parameters);
    const QVariantMap json =
        given.userType() == QMetaType::QVariantMap ? given.toMap() : PlainValue(given).map();
    for (const Factory factory : objectFactories) {
        if (QObject* object = factory(typeName, json, parent))
            return object;
    }
    return nullptr;
}
