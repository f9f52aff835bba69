/*
 * Holds a table of masked URLs and their map ids, which the constructor reads from a JSON file,
 * assign changes for each source, and save writes back.
 */
#include "geoservices/mapping/map_ids.h"

#include "geoservices/utility.h"
#include "utility_qt/secret_utility.h"

#include <QDir>

namespace GeoServices {

MapIds::MapIds(const QString& cacheFolder) : m_path(QDir(cacheFolder).filePath("cacheinfo.json")) {
    const QJsonObject stored = Utility::readJsonObject(m_path);
    // With another version or no file the table starts empty, and no cached tile is trusted.
    if (stored["version"].toInt() == 1)
        m_ids = stored["mapIds"].toObject();
    for (const QJsonValue id : std::as_const(m_ids))
        m_trusted.insert(id.toInt());
}

QString MapIds::getUrl(int id) const {
    for (auto entry = m_ids.begin(); entry != m_ids.end(); ++entry) {
        if (entry.value().toInt() == id)
            return entry.key();
    }
    return {};
}

int MapIds::assign(const QString& url, int wanted) {
    constexpr int firstId = 10000;
    const QString key = SecretUtility::masked(url); // a token written into the URL is not stored
    const auto isFree = [this](int id) { return id > 0 && !m_inUse.contains(id); };

    int id = isFree(wanted) ? wanted : m_ids.value(key).toInt();
    if (!isFree(id)) {
        // With three stored ids the search starts at 10003. It skips ids in use and also those
        // stored for other URLs, whose tiles may still be cached.
        id = firstId + m_ids.size();
        while (!isFree(id) || !getUrl(id).isEmpty())
            ++id;
    }
    // The id changes hands: its cached tiles may show the former map, so they lose their trust.
    if (const QString former = getUrl(id); former != key) {
        m_ids.remove(former);
        m_trusted.remove(id);
    }
    m_ids[key] = id;
    m_inUse.insert(id);
    return id;
}

bool MapIds::save() const {
    return QDir().mkpath(QFileInfo(m_path).path()) &&
           Utility::writeJsonObject(m_path, {{"mapIds", m_ids}, {"version", 1}});
}

} // namespace GeoServices
