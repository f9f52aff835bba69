#pragma once

#include "core/map_renderer/features/feature_source_layer.h"

#include <QObject>

namespace VorlRuntimeQt {

// This handler turns a call of the core layer, which comes on any thread, into a signal.
class Selection_callback_handler
    : public QObject,
      public Vorl_runtimecore::Map_renderer::Feature_source_layer::Selection_callback {
    Q_OBJECT

public:
    void on_selected_rows_gone() override { emit selected_rows_gone(); }

signals:
    void selected_rows_gone();
};

} // namespace VorlRuntimeQt
