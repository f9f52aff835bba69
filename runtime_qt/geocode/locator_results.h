#pragma once

#include "runtime_qt/core/object.h"
#include "runtime_qt/geometry/envelope.h"

namespace VorlRuntimeQt {

using Text_map = QMap<QString, QString>;

// Takes the members of a JSON object as texts.
Text_map read_texts(const QVariant& json);

// Returns "(key,value)" for each entry.
QString dump_texts(const Text_map& texts);

// A Geocode_match is the content of a LocatorGeocodeResult, as a value that any thread may make.
struct Geocode_match {
    // Takes a candidate of a geocode, a batch or a find. What it lacks stays as it is.
    void read(const QVariantMap& json);

    // Brings the extent and the location into it. One without a reference is taken to lie in it.
    void set_reference(const SpatialReference& target);

    QString address;
    int score = 0;
    Envelope extent;
    Text_map attributes;
    Point location;
    SpatialReference reference;
};

// Geocode_matches are the candidates of one reply.
struct Geocode_matches {
    // The reply's spatial reference passes to each.
    static Geocode_matches read(const QVariantMap& reply, const QString& list_key);

    QList<Geocode_match> list;
    SpatialReference reference;
};

// This result is one candidate for an address.
class LocatorGeocodeResult : public Object {
    Q_OBJECT

public:
    explicit LocatorGeocodeResult(QObject* parent = nullptr) : Object(parent) {}
    explicit LocatorGeocodeResult(const Geocode_match& match, QObject* parent = nullptr)
        : Object(parent), match_(match) {}

    QString address() const { return match_.address; }
    void setAddress(const QString& address) { match_.address = address; }
    int score() const { return match_.score; } // from 0 to 100
    void setScore(int score) { match_.score = score; }
    Envelope extent() const { return match_.extent; }
    void setExtent(const Envelope& extent) { match_.extent = extent; }
    Text_map attributes() const { return match_.attributes; }
    void setAttributes(const Text_map& attributes) { match_.attributes = attributes; }
    Point location() const { return match_.location; }
    void setLocation(const Point& location) { match_.location = location; }

    // Setting it brings the extent and the location into it.
    SpatialReference spatialReference() const { return match_.reference; }
    void setSpatialReference(const SpatialReference& reference) { match_.set_reference(reference); }

    void fromVariantMap(const QVariantMap& json) { match_.read(json); }
    void fromJson(const QString& json);
    QString toString() const;

private:
    Geocode_match match_;
};

// This result is the address that was found at a point.
class LocatorReverseGeocodeResult : public Object {
    Q_OBJECT

public:
    explicit LocatorReverseGeocodeResult(QObject* parent = nullptr) : Object(parent) {}

    Text_map addressFields() const { return address_fields_; }
    void setAddressFields(const Text_map& fields) { address_fields_ = fields; }
    Point location() const { return location_; }
    void setLocation(const Point& location) { location_ = location; }
    SpatialReference spatialReference() const { return reference_; }
    void setSpatialReference(const SpatialReference& reference) { reference_ = reference; }

    void fromVariantMap(const QVariantMap& json);
    void fromJson(const QString& json);
    QString toString() const;

private:
    Text_map address_fields_;
    Point location_;
    SpatialReference reference_;
};

// This result holds the candidates for several addresses. They are its children, and stay so when
// others take their place.
class BatchGeocodeResult : public Object {
    Q_OBJECT

public:
    explicit BatchGeocodeResult(QObject* parent = nullptr) : Object(parent) {}

    QList<LocatorGeocodeResult*> locations() const { return locations_; }
    void setLocations(const QList<LocatorGeocodeResult*>& locations);
    SpatialReference spatialReference() const { return reference_; }
    void setSpatialReference(const SpatialReference& reference) { reference_ = reference; }

    void fromVariantMap(const QVariantMap& json);
    void fromJson(const QString& json);

private:
    QList<LocatorGeocodeResult*> locations_;
    SpatialReference reference_;
};

} // namespace VorlRuntimeQt
