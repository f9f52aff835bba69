#pragma once

#include "core/map_renderer/layers/layer.h"
#include "core/map_renderer/map/map.h"
#include "core/map_renderer/map/resource_request_manager.h"
#include "core/map_renderer/tiles/service_tile_layer.h"

#include <QObject>

// The core calls back on whatever thread it runs on. These adapters turn each call into a signal,
// which an automatic connection delivers on the owner's thread, or not at all once the owner has
// gone. They have no Qt parent: the core shares in them.
namespace VorlRuntimeQt {

class Layer_spatial_reference_status_callback
    : public QObject,
      public Vorl_runtimecore::Map_renderer::Layer::Spatial_reference_status_callback {
    Q_OBJECT

public:
    using Status = Vorl_runtimecore::Map_renderer::Layer::Spatial_reference_status;

    Layer_spatial_reference_status_callback();

    void callback(Status status) override { emit spatial_reference_status(status); }

signals:
    void spatial_reference_status(
        Vorl_runtimecore::Map_renderer::Layer::Spatial_reference_status status);
};

class Callback_spatial_reference_initialized
    : public QObject,
      public Vorl_runtimecore::Map_renderer::Map::Spatial_reference_initialized_callback {
    Q_OBJECT

public:
    void spatial_reference_initialized_callback() override { emit spatial_reference_initialized(); }

signals:
    void spatial_reference_initialized();
};

class Draw_request_callback : public QObject,
                              public Vorl_runtimecore::Map_renderer::Map::Draw_request_callback {
    Q_OBJECT

public:
    void draw_request_callback() override { emit draw_requested(); }

signals:
    void draw_requested();
};

class Resource_download_callback
    : public QObject,
      public Vorl_runtimecore::Map_renderer::Resource_request_callback {
    Q_OBJECT

public:
    void get(const std::string& url) override { emit get_resource(QString::fromStdString(url)); }

signals:
    void get_resource(const QString& url);
};

class Tile_request_callback
    : public QObject,
      public Vorl_runtimecore::Map_renderer::Service_tile_layer::Tile_request_callback {
    Q_OBJECT

public:
    void request_tile(int level, int col, int row) override {
        emit process_request_tile(level, col, row);
    }
    void cancel_request(int level, int col, int row) override {
        emit process_cancel_request(level, col, row);
    }

signals:
    void process_request_tile(int level, int col, int row);
    void process_cancel_request(int level, int col, int row);
};

} // namespace VorlRuntimeQt

Q_DECLARE_METATYPE(Vorl_runtimecore::Map_renderer::Layer::Spatial_reference_status)
