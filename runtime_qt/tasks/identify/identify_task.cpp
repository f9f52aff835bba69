/*
 * Sends identify parameters to a map service and hands the hits on, either by signal alone or also
 * as the return value of a blocking call.
 */
#include "runtime_qt/tasks/identify/identify_task.h"

#include "runtime_qt/services/base/service_json.h"

#include <QGuiApplication>
#include <QScreen>

namespace VorlRuntimeQt {
namespace {

// Scales the logical resolution to device pixels: 96 at a ratio of 2 gives 192. Without a screen
// it is 96.
int screen_dpi() {
    const QScreen* const screen = QGuiApplication::primaryScreen();
    return screen ? int(float(screen->logicalDotsPerInch()) * float(screen->devicePixelRatio()))
                  : 96;
}

} // namespace

void IdentifyResult::fromJson(const QString& json) {
    fromVariantMap(Service_json::parse(json));
}

// The address may already end in the operation's name, which must not be added twice. The
// parameters are turned into items during this call, before the job is returned.
Job<IdentifyTask::Results> IdentifyTask::identify_(const IdentifyParameters& parameters) const {
    Service_request asked = request(url().endsWith("/identify") ? "" : "/identify");
    return Hit_list<IdentifyResult>::fetch(asked.add(parameters.requestItems(screen_dpi())));
}

void IdentifyTask::execute(const IdentifyParameters& parameters) {
    jobs_.start(identify_(parameters), &IdentifyTask::deliver_, &IdentifyTask::identifyTaskError);
}

QList<IdentifyResult*> IdentifyTask::executeAndWait(const IdentifyParameters& parameters) {
    const auto results = jobs_.wait(identify_(parameters), &IdentifyTask::deliver_,
                                    &IdentifyTask::identifyTaskError);
    // A search without results to hand over gives an empty list.
    return results ? (*results)->hits() : QList<IdentifyResult*>();
}

} // namespace VorlRuntimeQt
