#pragma once

#include "core/map_renderer/feature_cache/shared_database.h"
#include "runtime_qt/core/bell.h"

namespace VorlRuntimeQt {

// For as long as somebody holds it, its owner answers the edits and syncs of a geodatabase as those
// of a Bell: on its own thread, a little later, and once for many.
using EditListener = std::shared_ptr<Vorl_runtimecore::Map_renderer::Shared_database::Listener>;

inline EditListener
listenToEdits(const std::weak_ptr<Vorl_runtimecore::Map_renderer::Shared_database>& database,
              QObject* owner, std::function<void()> answer) {
    const auto listener = std::make_shared<EditListener::element_type>(
        [bell = Bell(owner, std::move(answer))] { bell.ring(); });
    if (const auto opened = database.lock())
        opened->add_edit_listener(listener);
    return listener;
}

} // namespace VorlRuntimeQt
