/*
 * Writes the fuzzer's bytes to a temporary file, opens that as an archive and reads its entries
 * one after the other.
 */
#include "framework/zip/unzip_file.h"

#include <QTemporaryFile>

extern "C" int LLVMFuzzerTestOneInput(const uint8_t* data, size_t size) {
    // Static, so that the handler is set once and not for each input.
    static const QtMessageHandler replaced [[maybe_unused]] =
        qInstallMessageHandler([](QtMsgType, const QMessageLogContext&, const QString&) {});
    QByteArray bytes(reinterpret_cast<const char*>(data), int(size));
    QTemporaryFile file;
    UnZipFile archive;
    if (!file.open() || file.write(bytes) < 0 || !file.flush() || !archive.open(file.fileName()))
        return 0;
    for (bool more = archive.gotoFirstFile(); more; more = archive.gotoNextFile())
        archive.readCurrentFile();
    return 0;
}
