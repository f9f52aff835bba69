/*
 * Registers the status type, so that queued connections can carry it.
 */
#include "runtime_qt/map/core_callbacks.h"

namespace VorlRuntimeQt {

Layer_spatial_reference_status_callback::Layer_spatial_reference_status_callback() {
    qRegisterMetaType<Status>();
}

} // namespace VorlRuntimeQt
