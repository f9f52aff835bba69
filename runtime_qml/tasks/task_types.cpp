#include "runtime_qml/tasks/task_types.h"

#include "runtime_qml/tasks/qml_service_info_task.h"
#include "utility_qt/plugin_utility.h"

void registerTaskTypes(const char* uri) {
    using namespace PluginUtility;
    registerType<QmlServiceInfoTask>(uri, "ServiceInfoTask");
}
