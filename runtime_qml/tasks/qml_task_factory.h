#pragma once

#include "runtime_qml/base/qml_object.h"
#include "runtime_qml/base/qml_object_factory.h"

// This factory makes some of the tasks by their QML names.
class QmlTaskFactory {
public:
    // For the registration function of the group that has the task.
    template <class Wrapper>
    static void addTask() {
        s_taskTypes.insert(QmlObjectFactory::typeName(Wrapper::staticMetaObject),
                           [](QObject* parent) -> QObject* {
                               return QmlObject::newScriptObject<Wrapper>(parent);
                           });
    }

    static bool isTask(const QString& typeName) { return s_taskTypes.contains(typeName); }

    // A new one, which is the script's; null unless `isTask`. The properties are not applied.
    static QObject* create(const QString& typeName, const QVariantMap&, QObject* parent) {
        return isTask(typeName) ? s_taskTypes.value(typeName)(parent) : nullptr;
    }

private:
    static inline QMap<QString, QObject* (*)(QObject*)> s_taskTypes;
};
