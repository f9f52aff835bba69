/*
 * Sends arbitrary bytes through decoding and conversion with default options, looking for crashes
 * and not at the result.
 */
#include "framework/utility/xml_utility.h"
#include "utility_qt/xml_guard.h"

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Being static, this runs once, at the first input, and keeps log output from slowing down the
    // later ones.
    static const QtMessageHandler replaced [[maybe_unused]] =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    QByteArray bytes(reinterpret_cast<const char*>(data), int(size));
    XmlUtility::toVariantMap(XmlGuard::decoded(bytes), {});
    return 0;
}
