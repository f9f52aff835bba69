#include "modules/networking/network_host.h"
#include "modules/networking/networking.h"
#include "modules/networking/udp_socket.h"
#include "utility_qt/plugin_utility.h"

#include <QCoreApplication>
#include <QQmlExtensionPlugin>

// The entry of the QML module Kartix.Velmora.Networking.
class NetworkingPlugin : public QQmlExtensionPlugin {
    Q_OBJECT
    Q_PLUGIN_METADATA(IID QQmlExtensionInterface_iid)

public:
    void registerTypes(const char* uri) override {
        using namespace PluginUtility;
        registerUncreatableType<Networking>(uri, "Networking"); // QML finds the later of the two
        qmlRegisterSingletonType<Networking>(uri, 1, 0, "Networking", networkingProvider);
        registerType<NetworkAddress>(uri, "NetworkAddress");
        registerType<NetworkHost>(uri, "NetworkHost");
        registerUncreatableType<NetworkInterface>(uri, "NetworkInterface");
        registerUncreatableType<NetworkConfiguration>(uri, "NetworkConfiguration");
        registerUncreatableType<AbstractSocket>(uri, "AbstractSocket");
        registerType<TcpSocket>(uri, "TcpSocket");
        registerType<UdpSocket>(uri, "UdpSocket");
    }

    // The one object that all engines share; it belongs to the application.
    static QObject* networkingProvider(QQmlEngine*, QJSEngine*) {
        static QPointer<Networking> instance;
        if (!instance) {
            instance = new Networking(qApp);
            QQmlEngine::setObjectOwnership(instance,
                                           QQmlEngine::CppOwnership); // or each engine deletes it
        }
        return instance;
    }
};

#include "networking_plugin.moc"
