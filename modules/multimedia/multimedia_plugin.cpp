#include "modules/multimedia/audio_recorder.h"
#include "utility_qt/plugin_utility.h"

#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.Multimedia.
class VelmoraMultimediaPlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char* uri) override {
        PluginUtility::registerType<AudioRecorder>(uri, "AudioRecorder");
    }
};

#include "multimedia_plugin.moc"
