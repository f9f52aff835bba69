#pragma once

#include "runtime_qt/geoprocessing/gp_map_image.h"
#include "runtime_qt/geoprocessing/gp_parameter.h"

#include <QDateTime>

#include <optional>

// The kinds of geoprocessing parameter that carry one value.
namespace VorlRuntimeQt {

// The five kinds with `value` read the member "value", or else the first that is no object or list.
// Without one they stay as they are.
class GPBoolean : public GP_kind<GPBoolean, bool> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPBoolean";
    using GP_kind::GP_kind;
    explicit GPBoolean(QObject* parent = nullptr) : GP_kind(QString(), parent) {}

    bool value() const { return state_; }
    void setValue(bool value) { state_ = value; }

    QString toString() const;
    QVariant generateValueParams() const override { return state_; }

private:
    void readValue(const QVariantMap& members) override;
};

// A date travels as milliseconds since the epoch.
class GPDate : public GP_kind<GPDate, QDateTime> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPDate";
    using GP_kind::GP_kind;

    QDateTime value() const { return state_; }
    void setValue(const QDateTime& value) { state_ = value; }

    QString toString() const;
    QVariant generateValueParams() const override;
    bool hasValue() const override { return state_.isValid(); }

private:
    void readValue(const QVariantMap& members) override;
};

// A double is NaN until it is set.
class GPDouble : public GP_kind<GPDouble, std::optional<double>> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPDouble";
    using GP_kind::GP_kind;

    double value() const { return state_.value_or(qQNaN()); }
    void setValue(double value) { state_ = value; }

    QString toString() const;
    QVariant generateValueParams() const override { return value(); }
    bool hasValue() const override { return !qIsNaN(value()); }

private:
    void readValue(const QVariantMap& members) override;
};

class GPLong : public GP_kind<GPLong, qint64> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPLong";
    using GP_kind::GP_kind;

    qint64 value() const { return state_; }
    void setValue(qint64 value) { state_ = value; }

    QString toString() const;
    QVariant generateValueParams() const override { return state_; }

private:
    void readValue(const QVariantMap& members) override;
};

class GPString : public GP_kind<GPString, QString> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPString";
    using GP_kind::GP_kind;

    QString value() const { return state_; }
    void setValue(const QString& value) { state_ = value; }

    QString toString() const { return state_; }
    QVariant generateValueParams() const override;

private:
    void readValue(const QVariantMap& members) override;
};

// A data file is a file on a server, known by its URL.
class GPDataFile : public GP_kind<GPDataFile, QUrl> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPDataFile";
    using GP_kind::GP_kind;

    QUrl url() const { return state_; }
    void setUrl(const QString& url) { state_ = QUrl(url); }

    QVariant generateValueParams() const override;

private:
    void readValue(const QVariantMap& members) override;
};

struct GP_distance {
    double distance = qQNaN();
    QString units;
};

// A linear unit is a distance with the service's literal for its unit.
class GPLinearUnit : public GP_kind<GPLinearUnit, GP_distance> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPLinearUnit";
    using GP_kind::GP_kind;

    // NaN until it is set.
    double distance() const { return state_.distance; }
    void setDistance(double distance) { state_.distance = distance; }

    QString units() const { return state_.units; }
    void setUnits(const QString& units) { state_.units = units; }

    QString toString() const;
    QVariant generateValueParams() const override;
    bool hasValue() const override { return !qIsNaN(state_.distance); }

private:
    void readValue(const QVariantMap& members) override;
};

struct GP_raster {
    QUrl url;
    QString format;
};

// Raster data is a raster file on a server, with the name of its format.
class GPRasterData : public GP_kind<GPRasterData, GP_raster> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPRasterData";
    using GP_kind::GP_kind;

    QUrl url() const { return state_.url; }
    void setUrl(const QString& url) { state_.url = QUrl(url); }

    QString format() const { return state_.format; }
    void setFormat(const QString& format) { state_.format = format; }

    QVariant generateValueParams() const override;

private:
    void readValue(const QVariantMap& members) override;
};

struct GP_raster_layer {
    std::optional<GP_raster> raster;
    Map_image_link image;
};

// A raster data layer is raster data, a map image of it, or both. The image is never sent.
class GPRasterDataLayer : public GP_kind<GPRasterDataLayer, GP_raster_layer> {
    Q_OBJECT

public:
    static constexpr char typeName[] = "GPRasterDataLayer";
    using GP_kind::GP_kind;

    QUrl rasterDataUrl() const { return state_.raster ? state_.raster->url : QUrl(); }
    void setRasterDataUrl(const QString& url) { raster_().url = QUrl(url); }

    QString format() const { return state_.raster ? state_.raster->format : QString(); }
    void setFormat(const QString& format) { raster_().format = format; }

    // One that is given stays the caller's. A clone shares it.
    GPMapImage* mapImage() const { return state_.image.get(); }
    void setMapImage(GPMapImage* image) { state_.image.set(image); }

    QVariant generateValueParams() const override;

private:
    void readValue(const QVariantMap& members) override;
    GP_raster& raster_() { return state_.raster ? *state_.raster : state_.raster.emplace(); }
};

} // namespace VorlRuntimeQt
