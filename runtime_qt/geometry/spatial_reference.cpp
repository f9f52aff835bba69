/*
 * Makes spatial references from ids, text, units or JSON and answers questions about them. Copies
 * share one Spatial_reference_impl, which holds the core's system and makes the unit object when
 * it is first asked for. An empty reference has no such object, so the methods test impl_ before
 * they ask the core and otherwise answer with -1, false, NaN, Local or something empty. An id or
 * text that the core rejects also gives an empty reference, not an exception.
 */
#include "runtime_qt/geometry/spatial_reference.h"

#include "core/geometry/references/exchanged_text.h"
#include "core/geometry/references/heights.h"
#include "core/geometry/references/spatial_reference.h"
#include "runtime_qt/core/enum_cast.h"
#include "runtime_qt/core/json_helper.h"
#include "runtime_qt/geometry/envelope.h"

#include <cmath>
#include <mutex>

namespace VorlRuntimeQt {

namespace {

// Other programs name a unit in their own way, or not at all: then its size tells which it is. The
// closest pair of published ones differs by 3e-8 of their size, and texts round the factor.
std::unique_ptr<Unit> unit_of_size(UnitType type, double factor) {
    std::unique_ptr<Unit> found;
    // The limit and the best result so far in one. A factor of 0.3048006096 is about 4e-12 off the
    // US survey foot but 2e-6 off the foot of 0.3048 m, so only the former can match. A factor of
    // 0 matches nothing, and the result is null.
    double least = 1e-9;
    for (const auto& [first, last] : {std::pair{9001, 9302}, std::pair{109001, 109031}}) {
        for (int wkid = first; wkid <= last; ++wkid) {
            std::unique_ptr<Unit> unit(Unit::create(wkid));
            // Not each number in the ranges needs to name a unit. The type must agree because
            // sizes of different types are not comparable: the metre and the radian both have the
            // factor 1.
            if (!unit || unit->unitType() != type)
                continue;
            const double deviation = std::abs(unit->unitToBaseFactor() / factor - 1);
            if (deviation < least) {
                least = deviation;
                found = std::move(unit);
            }
        }
    }
    return found;
}

} // namespace

// What the copies of a spatial reference share.
class Spatial_reference_impl {
public:
    explicit Spatial_reference_impl(SpatialReference::Core reference, Unit* unit = nullptr)
        : core(std::move(reference)), given_unit_(unit) {}

    Unit* unit() const {
        // The caller's unit comes first, so that it gets back the very object it passed in. Once
        // that is deleted, the pointer is null and a unit is made from the core's.
        if (given_unit_)
            return given_unit_;
        // Copies in several threads may ask at once; one makes the unit and the others wait for
        // it. It belongs to this object, so the pointer is good as long as a copy of the spatial
        // reference is left.
        std::call_once(unit_made_, [this] { own_unit_ = make_unit(); });
        return own_unit_.get();
    }

    const SpatialReference::Core core;

private:
    std::unique_ptr<Unit> make_unit() const {
        const auto& unit = core->get_unit();
        if (!unit)
            return nullptr;
        const auto type = enumCast<UnitType, UnitType::NoType>(unit->get_unit_type());
        // Without an id the size is tried first, to get a published unit. If none is close enough,
        // the core's unit is wrapped as it is, like one that has an id.
        if (unit->get_ID() <= 0) {
            if (auto known = unit_of_size(type, unit->get_unit_to_base_factor()))
                return known;
        }
        switch (type) {
        case UnitType::Linear:
            return std::make_unique<LinearUnit>(unit);
        case UnitType::Angular:
            return std::make_unique<AngularUnit>(unit);
        case UnitType::Area:
            return std::make_unique<AreaUnit>(unit);
        case UnitType::NoType:
            break;
        }
        return nullptr;
    }

    // Not owned: its deletion elsewhere only sets this to null.
    const QPointer<Unit> given_unit_;
    mutable std::once_flag unit_made_;
    mutable std::unique_ptr<Unit> own_unit_;
};

namespace {

// Null for a system that the core does not know or cannot read.
template <class... Names>
SpatialReference::Core known_system(const Names&... names) {
    // Turns the core's exceptions into null, from which the constructors make an empty reference.
    // The names are an id, a text, or a horizontal and a vertical id.
    try {
        return Core_geometry::Spatial_reference::create(names...);
    } catch (const std::exception&) {
        return nullptr;
    }
}

} // namespace

SpatialReference::SpatialReference(int wkid)
    : SpatialReference(wkid > 0 ? known_system(wkid) : nullptr) {}

SpatialReference::SpatialReference(const QString& wellKnownText)
    : SpatialReference(wellKnownText.isEmpty()
                           ? nullptr
                           : known_system(std::string_view(wellKnownText.toStdString()))) {}

SpatialReference::SpatialReference(Core core)
    : impl_(core ? std::make_shared<Spatial_reference_impl>(std::move(core)) : nullptr) {}

SpatialReference::SpatialReference(Unit* unit) {
    if (!unit)
        return;
    try {
        impl_ = std::make_shared<Spatial_reference_impl>(
            Core_geometry::Spatial_reference::create_local(unit->core()), unit);
    } catch (const std::exception&) {
        // No system has coordinates in such a unit: this one stays empty.
    }
}

const SpatialReference::Core& SpatialReference::core() const {
    static const Core none;
    return impl_ ? impl_->core : none;
}

bool SpatialReference::operator==(const SpatialReference& other) const {
    // Two empty references are equal, as both cores are null. An empty one and another are not,
    // and the core compares only when both exist.
    return core() == other.core() || (impl_ && other.impl_ && core()->equals(*other.core()));
}

int SpatialReference::wkid() const {
    return impl_ ? core()->get_ID() : -1;
}
int SpatialReference::latestId() const {
    return impl_ ? core()->get_latest_ID() : -1;
}
int SpatialReference::oldId() const {
    return impl_ ? core()->get_old_ID() : -1;
}
bool SpatialReference::isPannable() const {
    return impl_ && core()->is_pannable();
}
Envelope SpatialReference::pannableExtent() const {
    return isPannable() ? Envelope(core()->get_pannable_extent(), *this) : Envelope();
}
Unit* SpatialReference::unit() const {
    return impl_ ? impl_->unit() : nullptr;
}
QString SpatialReference::text() const {
    return extendedText(-1);
}

QString SpatialReference::extendedText(int verbosity) const {
    return QString::fromStdString(impl_ ? core()->get_text_extended(verbosity) : std::string());
}

QString SpatialReference::exchangedText(int verbosity) const {
    return QString::fromStdString(impl_ ? Core_geometry::text_for_other_programs(*core(), verbosity)
                                        : std::string());
}

void SpatialReference::fromJson(const QString& json) {
    QVariantMap members;
    *this = JSON_helper::load_JSON(members, json) ? fromVariantMap(members) : SpatialReference();
}

SpatialReference SpatialReference::fromVariantMap(const QVariantMap& json) {
    const QString text = json.value("wkt").toString();
    // An id goes before the text, and the text alone counts only if neither id is known.
    for (const char* id : {"wkid", "latestWkid"}) {
        const SpatialReference byId(json.value(id).toInt());
        if (byId.isEmpty())
            continue;
        for (const char* verticalId : {"vcsWkid", "latestVcsWkid"}) {
            const int vertical = json.value(verticalId).toInt();
            // With wkid 4326 and vcsWkid 5703 the core is asked for the pair. If it refuses,
            // latestVcsWkid is tried, and after that the vertical part of the text, with the
            // horizontal system still taken from the id.
            if (const Core both = vertical > 0 ? known_system(byId.wkid(), vertical) : nullptr)
                return SpatialReference(both);
        }
        return text.contains("VERTCS[") ? SpatialReference(Core_geometry::with_vertical_system_of(
                                              byId.core(), SpatialReference(text).core()))
                                        : byId;
    }
    return SpatialReference(text);
}

QString SpatialReference::toJson() const {
    if (isEmpty())
        return QString("");
    // No vertical id is written, so a height system can come back only through this text, where
    // fromVariantMap looks for it.
    const std::string wkt = Core_geometry::text_to_read_back(*core());
    return JSON_helper::variant_map_to_JSON(
        {{"wkid", wkid()}, {"wkt", QString::fromStdString(wkt)}});
}

SpatialReferenceType SpatialReference::coordinateSystemType() const {
    using Core_reference = Core_geometry::Spatial_reference;
    switch (impl_ ? core()->get_coordinate_system_type() : Core_reference::local) {
    case Core_reference::geographic:
        return SpatialReferenceType::Geographic;
    case Core_reference::projected:
        return SpatialReferenceType::Projected;
    default:
        return SpatialReferenceType::Local;
    }
}

SpatialReference SpatialReference::gcs() const {
    // Also true of an empty reference, so the core is there for the lines below.
    if (coordinateSystemType() == SpatialReferenceType::Local)
        return {};
    const Core geographic = core()->get_GCS();
    const SpatialReference byId(geographic->get_ID());
    // A system made anew from its id is preferred; one without a usable id is taken as the core
    // gives it.
    return byId.isEmpty() ? SpatialReference(geographic) : byId;
}

double SpatialReference::tolerance(int semantics) const {
    // The range is tested before the number is cast to the core's enumeration.
    if (!impl_ || semantics < 0 ||
        semantics >= Core_geometry::Vertex_description::max_attribute_count)
        return Core_geometry::quiet_nan;
    return core()->get_tolerance(static_cast<Core_geometry::Semantics>(semantics));
}

} // namespace VorlRuntimeQt
