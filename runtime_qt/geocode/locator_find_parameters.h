#pragma once

#include "runtime_qt/geometry/envelope.h"

namespace VorlRuntimeQt {

// These parameters say what text a locator is to find, and where.
class LocatorFindParameters {
public:
    LocatorFindParameters() = default;
    explicit LocatorFindParameters(const QString& text) : text_(text) {}

    QString text() const { return text_; }
    void setText(const QString& text) { text_ = text; }
    int maxLocations() const { return max_locations_; }
    void setMaxLocations(int count) { max_locations_ = count; }
    Envelope searchExtent() const { return search_extent_; }
    void setSearchExtent(const Envelope& extent) { search_extent_ = extent; }
    SpatialReference outSR() const { return out_reference_; }
    void setOutSR(const SpatialReference& reference) { out_reference_ = reference; }
    QStringList outFields() const { return out_fields_; } // none stands for all
    void setOutFields(const QStringList& names) { out_fields_ = names; }

    // Only services heed these three. The last two count only together.
    QString sourceCountry() const { return source_country_; }
    void setSourceCountry(const QString& country) { source_country_ = country; }
    Point location() const { return location_; }
    void setLocation(const Point& location) { location_ = location; }
    double distance() const { return distance_; } // NaN when it is not set
    void setDistance(double distance) { distance_ = distance; }

    // These two leave `maxLocations` aside.
    bool isEmpty() const;
    void clear();

    QVariantMap generateRequestParams() const;
    bool operator==(const LocatorFindParameters& other) const {
        return generateRequestParams() == other.generateRequestParams();
    }
    QString toString() const;

private:
    QString text_;
    int max_locations_ = 10;
    QString source_country_;
    Envelope search_extent_;
    double distance_ = qQNaN();
    Point location_;
    SpatialReference out_reference_;
    QStringList out_fields_;
};

// Returns the names as a request has them: joined by commas, or "*" for none.
QString out_fields_item(const QStringList& names);

} // namespace VorlRuntimeQt
