#pragma once

#include <QSslError>
#include <QVariantList>

// For QML: a map for each error, with "error", "errorString" and a map of its "certificate".
QVariantList sslErrorList(const QList<QSslError>& errors);
