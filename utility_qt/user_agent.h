#pragma once

#include <QNetworkRequest>

// What the "User-Agent" header of each request says that the modules send.
namespace UserAgent {

inline constexpr char runtime[] = "Kartix.Runtime.Qt."; // and then its version

// Of the Qt Location provider, unless its parameter "useragent" says otherwise.
inline constexpr char locationTiles[] = "Ozmira Application";
inline constexpr char locationServices[] = "Qt Location based application";

// Of NetworkRequest, XMLHttpRequest and pictures in QML, unless the app says otherwise. It is Qt's.
inline constexpr char app[] = "Mozilla/5.0";

inline void nameApp(QNetworkRequest& request) {
    if (!request.hasRawHeader("User-Agent"))
        request.setRawHeader("User-Agent", app);
}

} // namespace UserAgent
