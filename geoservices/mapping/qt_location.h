/*
 * Supplies the Qt Location classes on which the provider builds its engine, map, cache, fetcher
 * and replies, either from the library's own headers or as bare declarations that link to the same
 * symbols. An engine creates maps and holds one fetcher and one cache. The fetcher answers each
 * QGeoTileSpec with a reply, whose bytes and format then go into the cache. The declarations have
 * no bodies, so a mistake in them shows when the program is linked or run, not when this header is
 * compiled.
 */
#pragma once

// The classes with which Qt Location draws tiled maps. They are private: the library exports them,
// but not every system installs their headers.

#ifdef KARTIX_QT_LOCATION_PRIVATE_HEADERS

#include <QtLocation/private/qgeocameracapabilities_p.h>
#include <QtLocation/private/qgeofiletilecache_p.h>
#include <QtLocation/private/qgeomaptype_p.h>
#include <QtLocation/private/qgeotiledmap_p.h>
#include <QtLocation/private/qgeotiledmappingmanagerengine_p.h>
#include <QtLocation/private/qgeotiledmapreply_p.h>
#include <QtLocation/private/qgeotilefetcher_p.h>
#include <QtLocation/private/qgeotilespec_p.h>

#else

// Declared to match the binary interface of Qt 5.15: the size of each class and the order of its
// virtual functions must stay as they are. Of the rest, only what the provider calls is here.

#include <QGeoShape>
#include <QImage>
#include <QObject>
#include <QSet>
#include <QSharedPointer>
#include <QVariantMap>

// These types appear only behind pointers and references or as template arguments, so their names
// are enough.
class QGeoMapObject;
class QGeoMapObjectPrivate;
class QGeoRectangle;
class QGeoTileTexture;
class QQuickWindow;
class QSGNode;

// What Q_OBJECT declares, without making moc write it a second time.
#define KARTIX_FOREIGN_OBJECT                                                                      \
public:                                                                                            \
    static const QMetaObject staticMetaObject;                                                     \
    const QMetaObject* metaObject() const override;                                                \
    void* qt_metacast(const char*) override;                                                       \
    int qt_metacall(QMetaObject::Call, int, void**) override;

// The key of a tile: fetcher, cache and map all pass it around. The copy operations and the
// destructor have to be declared although they look ordinary. Generated ones would copy the bare
// pointer and leave out the library's counting of the shared data behind it.
class QGeoTileSpec {
public:
    QGeoTileSpec(const QString& plugin, int mapId, int zoom, int x, int y, int version = -1);
    QGeoTileSpec(const QGeoTileSpec&);
    QGeoTileSpec& operator=(const QGeoTileSpec&);
    ~QGeoTileSpec();

    QString plugin() const;
    int mapId() const;
    int zoom() const;
    int x() const;
    int y() const;
    bool operator==(const QGeoTileSpec&) const;

private:
    void* d;
};

// QSet<QGeoTileSpec> needs this together with operator==.
unsigned int qHash(const QGeoTileSpec&);
QDebug operator<<(QDebug, const QGeoTileSpec&);

// Like QGeoTileSpec a single pointer to shared data, so copying and destruction are left to the
// library here too.
class QGeoCameraCapabilities {
public:
    QGeoCameraCapabilities();
    QGeoCameraCapabilities(const QGeoCameraCapabilities&);
    QGeoCameraCapabilities& operator=(const QGeoCameraCapabilities&);
    ~QGeoCameraCapabilities();

    void setMinimumZoomLevel(double);
    void setMaximumZoomLevel(double);
    double minimumZoomLevel() const;
    double maximumZoomLevel() const;
    double minimumTilt() const;
    double maximumTilt() const;
    bool supportsTilting() const;
    bool supportsBearing() const;
    bool supportsRolling() const;

private:
    void* d;
};

class QGeoMapType {
public:
    // The library is compiled with these numbers. They count up from 0, so that CycleMap is 10,
    // and only CustomMap stands apart at 100. An entry put in between would shift those after it.
    enum MapStyle {
        NoMap = 0,
        StreetMap,
        SatelliteMapDay,
        SatelliteMapNight,
        TerrainMap,
        HybridMap,
        TransitMap,
        GrayStreetMap,
        PedestrianMap,
        CarNavigationMap,
        CycleMap,
        CustomMap = 100,
    };

    // The parameter types are part of the symbol's name, so a wrong one fails at link time. The
    // order of the two flags is not protected in that way: both are bool, mobile before night.
    QGeoMapType(MapStyle, const QString& name, const QString& description, bool mobile, bool night,
                int mapId, const QByteArray& pluginName, const QGeoCameraCapabilities&,
                const QVariantMap& metadata = {});
    QGeoMapType(const QGeoMapType&);
    QGeoMapType& operator=(const QGeoMapType&);
    ~QGeoMapType();

    QString name() const;

private:
    void* d;
};

// The interface through which the engine reaches its cache. The pure functions get their bodies in
// QGeoFileTileCache.
class QAbstractGeoTileCache : public QObject {
    KARTIX_FOREIGN_OBJECT

    enum CostStrategy { Unitary, ByteSize };
    // Bits that can be combined: AllCaches (0xFF) contains both DiskCache (0x01) and MemoryCache
    // (0x02).
    enum CacheArea { DiskCache = 0x01, MemoryCache = 0x02, AllCaches = 0xFF };
    using CacheAreas = QFlags<CacheArea>;

    ~QAbstractGeoTileCache() override;
    // Static, so that the engine can work out the cache's folder before there is a cache.
    static QString baseCacheDirectory();

    // A virtual call goes by position in the table, not by name. If this function and the next
    // changed places, asking for the limit would run the code that sets it, and neither compiler
    // nor linker would object.
    virtual void setMaxDiskUsage(int);
    virtual int maxDiskUsage() const;
    virtual int diskUsage() const;
    virtual void setMaxMemoryUsage(int);
    virtual int maxMemoryUsage() const;
    virtual int memoryUsage() const;
    virtual void setMinTextureUsage(int) = 0;
    virtual void setExtraTextureUsage(int) = 0;
    virtual int maxTextureUsage() const = 0;
    virtual int minTextureUsage() const = 0;
    virtual int textureUsage() const = 0;
    virtual void clearAll() = 0;
    virtual void setCostStrategyDisk(CostStrategy) = 0;
    virtual CostStrategy costStrategyDisk() const = 0;
    virtual void setCostStrategyMemory(CostStrategy) = 0;
    virtual CostStrategy costStrategyMemory() const = 0;
    virtual void setCostStrategyTexture(CostStrategy) = 0;
    virtual CostStrategy costStrategyTexture() const = 0;
    virtual QSharedPointer<QGeoTileTexture> get(const QGeoTileSpec&) = 0;
    // The signature must stay the one that TileCache overrides in the engine, since the library
    // stores arriving tiles through this slot.
    virtual void insert(const QGeoTileSpec&, const QByteArray&, const QString&, CacheAreas) = 0;
    virtual void handleError(const QGeoTileSpec&, const QString&);
    virtual void init() = 0;

protected:
    explicit QAbstractGeoTileCache(QObject* parent);
    virtual void printStats() = 0;
};

// The overrides take the slots that the base class laid down, so their order here does not matter.
// The order of the functions that are new in this class does.
class QGeoFileTileCache : public QAbstractGeoTileCache {
    KARTIX_FOREIGN_OBJECT

    explicit QGeoFileTileCache(const QString& directory, QObject* parent = nullptr);
    ~QGeoFileTileCache() override;

    void setMaxDiskUsage(int) override;
    int maxDiskUsage() const override;
    int diskUsage() const override;
    void setMaxMemoryUsage(int) override;
    int maxMemoryUsage() const override;
    int memoryUsage() const override;
    void setMinTextureUsage(int) override;
    void setExtraTextureUsage(int) override;
    int maxTextureUsage() const override;
    int minTextureUsage() const override;
    int textureUsage() const override;
    void clearAll() override;
    void setCostStrategyDisk(CostStrategy) override;
    CostStrategy costStrategyDisk() const override;
    void setCostStrategyMemory(CostStrategy) override;
    CostStrategy costStrategyMemory() const override;
    void setCostStrategyTexture(CostStrategy) override;
    CostStrategy costStrategyTexture() const override;
    QSharedPointer<QGeoTileTexture> get(const QGeoTileSpec&) override;
    void insert(const QGeoTileSpec&, const QByteArray&, const QString&, CacheAreas) override;

protected:
    void init() override;
    void printStats() override;
    // This and the next two are new slots and follow those of the base class. They are declared
    // for their places in the table, even where the provider does not call them.
    virtual bool isTileBogus(const QByteArray&) const;
    virtual QString tileSpecToFilename(const QGeoTileSpec&, const QString&, const QString&) const;
    virtual QGeoTileSpec filenameToTileSpec(const QString&) const;

private:
    // 224 bytes on x86-64; the surplus keeps a subclass's members clear of them everywhere else.
    [[maybe_unused]] alignas(8) char fields[512];
};

// Has no data member of its own: the library keeps the state behind QObject's private pointer. The
// members of a subclass therefore begin right after the QObject part.
class QGeoMap : public QObject {
    KARTIX_FOREIGN_OBJECT

    enum Capability : int {};

    ~QGeoMap() override;

    virtual QFlags<Capability> capabilities() const;
    virtual void prefetchData();
    virtual void clearData();
    virtual QGeoMapObjectPrivate* createMapObjectImplementation(QGeoMapObject*);
    virtual QString copyrightsStyleSheet() const;
    virtual void setAcceptedGestures(bool, bool, bool, bool, bool);
    virtual bool handleEvent(QEvent*);
    virtual bool setBearing(qreal, const QGeoCoordinate&);
    virtual QGeoShape visibleRegion() const;
    virtual bool anchorCoordinateToPoint(const QGeoCoordinate&, const QPointF&);
    virtual bool fitViewportToGeoRectangle(const QGeoRectangle&, const QMargins&);
    virtual void setCopyrightVisible(bool);
    virtual void removeMapObject(QGeoMapObject*);
    virtual QList<QObject*> mapObjectsAt(const QGeoCoordinate&) const;
    virtual void setItemToWindowTransform(const QTransform&);

    // Signals.
    void copyrightsChanged(const QImage& image);
    // The argument's type picks the overload, a picture or a text. The bodies are in the library,
    // so emitting one is an ordinary call to an exported function.
    void copyrightsChanged(const QString& html);

protected:
    virtual QSGNode* updateSceneGraph(QSGNode*, QQuickWindow*) = 0;
};

// Its setters are protected: a subclass states its map types and camera itself, as the provider's
// engine does while it is constructed.
class QGeoMappingManagerEngine : public QObject {
    KARTIX_FOREIGN_OBJECT

    explicit QGeoMappingManagerEngine(QObject* parent = nullptr);
    ~QGeoMappingManagerEngine() override;

    virtual QGeoMap* createMap() = 0;

protected:
    void setSupportedMapTypes(const QList<QGeoMapType>&);
    void setCameraCapabilities(const QGeoCameraCapabilities&);

private:
    // Never read here, but it takes up the room that the library uses, and so places the members
    // of subclasses.
    [[maybe_unused]] void* d;
};

// Carries one tile from the fetcher to the engine. A subclass sets format and data first and
// finishes last, because the finish is what makes others read them.
class QGeoTiledMapReply : public QObject {
    KARTIX_FOREIGN_OBJECT

    enum Error { NoError, CommunicationError, ParseError, UnknownError };

    explicit QGeoTiledMapReply(const QGeoTileSpec&, QObject* parent = nullptr);
    // For a request that has failed before it began: the reply is born with its error and names no
    // tile.
    QGeoTiledMapReply(Error, const QString& text, QObject* parent = nullptr);
    ~QGeoTiledMapReply() override;

    QGeoTileSpec tileSpec() const;
    // Virtual, so that the provider's replies can stop their own work when a tile is no longer
    // wanted.
    virtual void abort();

protected:
    // Also finishes the reply, so setFinished() need not follow.
    void setError(Error, const QString& text);
    void setFinished(bool);
    void setCached(bool);
    void setMapImageData(const QByteArray&);
    void setMapImageFormat(const QString&);

private:
    [[maybe_unused]] void* d;
};

// The base class decides when a tile is requested; a subclass supplies the reply.
class QGeoTileFetcher : public QObject {
    KARTIX_FOREIGN_OBJECT

    explicit QGeoTileFetcher(QGeoMappingManagerEngine* parent);
    ~QGeoTileFetcher() override;

protected:
    void timerEvent(QTimerEvent*) override;
    virtual bool initialized() const;
    virtual bool fetchingEnabled() const;

private:
    // A private virtual function can still be overridden. Only the base class calls it, and it
    // takes the reply that comes back.
    virtual QGeoTiledMapReply* getTileImage(const QGeoTileSpec&) = 0;
    virtual void handleReply(QGeoTiledMapReply*, const QGeoTileSpec&);
};

// The engine and the map name each other, so one of them has to be announced before its
// definition.
class QGeoTiledMap;

// The functions that are not virtual, such as tileSize(), have no slot in the table and may stand
// in any order.
class QGeoTiledMappingManagerEngine : public QGeoMappingManagerEngine {
    KARTIX_FOREIGN_OBJECT

    explicit QGeoTiledMappingManagerEngine(QObject* parent = nullptr);
    ~QGeoTiledMappingManagerEngine() override;

    QGeoMap* createMap() override;
    QSize tileSize() const;
    QAbstractGeoTileCache::CacheAreas cacheHint() const;

    virtual void updateTileRequests(QGeoTiledMap*, const QSet<QGeoTileSpec>& added,
                                    const QSet<QGeoTileSpec>& removed);
    virtual QSharedPointer<QGeoTileTexture> getTileTexture(const QGeoTileSpec&);

protected:
    virtual void engineTileFinished(const QGeoTileSpec&, const QByteArray&, const QString&);
    virtual void engineTileError(const QGeoTileSpec&, const QString&);

    void setTileFetcher(QGeoTileFetcher*);
    void setTileSize(const QSize&);
    void setTileCache(QAbstractGeoTileCache*);

private:
    // Both fields count for the size. With 8-byte pointers QObject takes 16 bytes and the base's
    // pointer 8, so this int lies at 24, the pointer after it at 32, and a subclass's members
    // start at 40.
    [[maybe_unused]] int prefetchStyle;
    [[maybe_unused]] void* d;
};

// Adds no data member either, so the provider's map begins its own where QObject ends.
class QGeoTiledMap : public QGeoMap {
    KARTIX_FOREIGN_OBJECT

    QGeoTiledMap(QGeoTiledMappingManagerEngine*, QObject* parent);
    ~QGeoTiledMap() override;

    QFlags<Capability> capabilities() const override;
    void prefetchData() override;
    void clearData() override;
    void setCopyrightVisible(bool) override;
    virtual void clearScene(int mapId);

protected:
    QSGNode* updateSceneGraph(QSGNode*, QQuickWindow*) override;
    virtual void evaluateCopyrights(const QSet<QGeoTileSpec>& visibleTiles);
};

#undef KARTIX_FOREIGN_OBJECT

#endif
