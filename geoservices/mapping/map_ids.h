#pragma once

#include <QJsonObject>
#include <QSet>

namespace GeoServices {

// Gives each source's URL the same map id in every run, through "cacheinfo.json" in the tile
// cache's folder. The cache knows its tiles by that id alone.
class MapIds {
public:
    explicit MapIds(const QString& cacheFolder);

    // The ids whose cached tiles are known to be those of one URL. Other tiles must not be shown.
    const QSet<int>& trusted() const { return m_trusted; }

    // The id for a source: the one it asks for if that is positive and no other source of this run
    // has it, else its own of earlier runs, else a new one.
    int assign(const QString& url, int wanted);

    // Whether the ids have been kept for the next run.
    bool save() const;

private:
    // Empty when nobody has the id.
    QString getUrl(int id) const;

    QString m_path;
    QJsonObject m_ids;
    QSet<int> m_trusted;
    QSet<int> m_inUse;
};

} // namespace GeoServices
