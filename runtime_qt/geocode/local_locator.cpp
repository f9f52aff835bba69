/*
 * Looks up addresses and places in a locator opened from the device. A member of the
 * implementation class passes its shared geocoder to a coroutine, which checks the input and the
 * geocoder and then awaits a plain function on the pool. Geocoding, finding and batches all end in
 * the same search, which cleans the text, may search twice and turns core candidates into matches;
 * reverse geocoding has its own. Core errors become job failures on the way, which a batch
 * collects for each address instead of ending. The geocoder is set once, at construction, and
 * stays null if the opening fails.
 */
#include "runtime_qt/geocode/local_locator.h"

#include "core/geocoding/base/geocode_exception.h"
#include "core/geocoding/base/geocoder.h"
#include "core/geometry/model/envelope.h"
#include "core/geometry/model/point.h"
#include "runtime_qt/core/kartix_runtime.h"
#include "runtime_qt/geometry/geometry_engine.h"
#include "runtime_qt/geometry/wrap_around_util.h"
#include "utility_qt/file_utility.h"
#include "utility_qt/string_utility.h"

#include <QDebug>
#include <QFile>

namespace VorlRuntimeQt {
namespace {

namespace Geocoding = Vorl_runtimecore::Geocoding;
using Shared_geocoder = std::shared_ptr<Geocoding::Geocoder>;

// This is the default for a request. Only a find replaces it, with the limit from its parameters.
constexpr int c_most_local_candidates = 10;

// A Local_request is one address to look up.
struct Local_request {
    Text_map address;
    // An empty list asks for all fields, as look_up then sends "*".
    QStringList out_fields;
    // If empty, the geocoder's own reference is used.
    SpatialReference out;
    // An empty extent leaves the search unrestricted, since candidates_for then passes a null
    // pointer.
    Envelope extent = {};
    int most = c_most_local_candidates;
};

// The functions on the pool dereference the geocoder without a check, so each coroutine calls this
// before it hands over the work.
void require_geocoder(const Shared_geocoder& geocoder) {
    if (!geocoder)
        throw Job_failure("Locator not initialized.");
}

// The core's errors reach the user by their labels, without their codes.
template <class Work>
auto with_plain_errors(Work work) {
    try {
        return work();
    } catch (const std::exception& error) {
        // The type matters: look_up_all catches only Job_failure, so a core error left as it was
        // would end a whole batch at its first bad address.
        throw Job_failure(QString::fromUtf8(error.what()));
    }
}

SpatialReference reference_for(const Geocoding::Geocoder& geocoder, const SpatialReference& out) {
    return out.isEmpty() ? SpatialReference(geocoder.get_spatial_reference()) : out;
}

// A map that wraps around reaches beyond the edges of its world, where projecting would cut off.
Point folded(const Point& point) {
    return GeometryEngine::normalizeCentralMeridianOfGeometry(point);
}
Envelope folded(const Envelope& extent) {
    const Geometry pieces = GeometryEngine::normalizeCentralMeridianOfGeometry(extent);
    // Normalizing can return a geometry that is no longer one envelope, so its pieces are reduced
    // to a single extent. If nothing comes back, the given extent stands.
    return pieces.isEmpty() ? extent : Wrap_around_util::narrowest_extent(pieces);
}

// What has no spatial reference is taken to lie in the target.
template <class Kind>
Geometry brought_into(const SpatialReference& target, const Kind& geometry) {
    // Without a known target there is nothing to project to, and an equal reference needs no work.
    // In both cases the geometry comes back unfolded and unchanged.
    const bool differs =
        geometry.isValid() && !target.isEmpty() && geometry.spatialReference() != target;
    return differs ? GeometryEngine::project(folded(geometry), target) : Geometry(geometry);
}

Text_map attributes_of(const Geocoding::Address_candidate& candidate) {
    Text_map attributes;
    for (const auto& [name, value] : candidate.attributes)
        attributes.insert(QString::fromStdString(name), QString::fromStdString(value));
    return attributes;
}

// The reference goes to the core as the caller gave it, even if empty, while the callers label the
// results through reference_for. Both must mean the same reference, or the coordinates would carry
// a wrong label.
std::vector<Geocoding::Address_candidate> candidates_for(Geocoding::Geocoder& geocoder,
                                                         const Text_map& given,
                                                         const std::vector<std::string>& out_fields,
                                                         const Envelope& extent,
                                                         const SpatialReference& out) {
    std::unordered_map<std::string, std::string> address;
    // Iterators are needed here because a range-based loop over a Qt map yields only the values,
    // not the keys.
    for (auto field = given.begin(); field != given.end(); ++field)
        address[field.key().toStdString()] = field->toStdString();
    std::vector<Geocoding::Address_candidate> candidates;
    // Capturing by reference is fine because the work runs before with_plain_errors returns.
    with_plain_errors([&] {
        geocoder.geocode_address(
            address, true, false, &out_fields,
            extent.isEmpty() ? nullptr : std::make_shared<Core_geometry::Envelope>(extent.box()),
            out.core(), candidates);
    });
    return candidates;
}

// Runs on the pool and searches once with the tidied text, then again if a plainer spelling of it
// differs. One of the two candidate lists is kept whole; they are never merged.
Geocode_matches look_up(const Shared_geocoder& geocoder, const Local_request& request) {
    // Within a name the search takes each blank too many for a wrong letter.
    Text_map address = request.address;
    // The values are changed in place in a copy, so the field names stay as the caller gave them.
    for (QString& field : address)
        field = StringUtility::withoutInvisible(field).simplified();
    std::vector<std::string> out_fields;
    for (const QString& name : request.out_fields.isEmpty() ? QStringList("*") : request.out_fields)
        out_fields.push_back(name.toStdString());

    const SpatialReference reference = reference_for(*geocoder, request.out);
    // Only the bare box of this extent reaches the search, so its coordinates must be in the
    // result's reference by now.
    const Envelope extent = brought_into(reference, request.extent).queryEnvelope();
    auto candidates = candidates_for(*geocoder, address, out_fields, extent, request.out);
    // House numbers have plain digits, but a name may have those of its own script. And some
    // systems write a letter and its accent as two characters.
    Text_map plain = address;
    // Form C joins a letter and its combining accent: "e" followed by U+0301, two characters,
    // becomes the single "é". This comes first, so the replacement of characters sees joined
    // letters.
    for (QString& field : plain)
        field = StringUtility::withPlainCharacters(field.normalized(QString::NormalizationForm_C));
    // The second search costs as much as the first, so it is left out when the plain text is the
    // same. Otherwise the first candidates of both lists are compared: 80 against 95 takes the
    // second list, while 90 against 90 keeps the first, which has the text as it was given.
    if (plain != address) {
        auto others = candidates_for(*geocoder, plain, out_fields, extent, request.out);
        if (candidates.empty() || (!others.empty() && others[0].score > candidates[0].score))
            candidates = std::move(others);
    }

    Geocode_matches matches;
    for (const Geocoding::Address_candidate& candidate : candidates) {
        // The limit is applied here, after the search, as the core is not told of it. With a limit
        // of zero no match is kept.
        if (matches.list.size() >= request.most)
            break;
        // The score is clamped and then cut to a whole number, not rounded: 87.9 gives 87, and
        // 100.4 gives 100.
        Geocode_match match{QString::fromStdString(candidate.address),
                            int(std::clamp(candidate.score, 0.0, 100.0)),
                            extent,
                            attributes_of(candidate),
                            Geometry_impl::create(candidate.location, reference),
                            {}};
        match.set_reference(reference);
        matches.list.append(match);
    }
    return matches;
}

// Joins the matches of all addresses into one list, in the order of the addresses. An address
// without matches leaves no gap: three addresses with 2, 0 and 1 matches give a list of three, so
// a position in it does not tell the address.
Locator_impl::Batch look_up_all(const std::stop_token& stop, const Shared_geocoder& geocoder,
                                const QList<Text_map>& addresses, const SpatialReference& out) {
    Locator_impl::Batch batch;
    Geocode_matches all{{}, out};
    for (const Text_map& address : addresses) {
        // A stop takes effect between two addresses; a search that has begun runs to its end.
        if (stop.stop_requested())
            throw Job_cancelled();
        try {
            all.list += look_up(geocoder, {address, {}, out}).list;
        } catch (const Job_failure& failure) {
            // A failed address adds only its message, and the loop goes on with the next one.
            batch.failures.append(failure.error().message());
        }
    }
    // Without any match the optional stays empty, even if no address failed. The locator reports
    // that as a failure of the whole batch.
    if (!all.list.isEmpty())
        batch.matches = all;
    return batch;
}

std::unique_ptr<LocatorReverseGeocodeResult> look_around(const Shared_geocoder& geocoder,
                                                         const Point& point, double distance,
                                                         const SpatialReference& out) {
    const SpatialReference reference = reference_for(*geocoder, out);
    // The search point and the labels of the result must share one reference, so the point is
    // projected first.
    const Point place = brought_into(reference, point);
    const std::vector<std::string> out_fields{"*"};
    std::vector<Geocoding::Address_candidate> candidates;
    with_plain_errors([&] {
        // The point is rebuilt from x and y alone, so nothing else that it carried reaches the
        // core.
        geocoder->reverse_geocode(Point(place.x(), place.y()).corePoint(), distance, false,
                                  &out_fields, out.core(), candidates);
    });
    // Null means that nothing was found, which is no failure of the job.
    if (candidates.empty())
        return nullptr;

    auto result = std::make_unique<LocatorReverseGeocodeResult>();
    // Only the first candidate is used; the others are dropped.
    result->setLocation(Geometry_impl::create(candidates[0].location, reference));
    result->setAddressFields(attributes_of(candidates[0]));
    result->setSpatialReference(reference);
    return result;
}

// The parameters are taken by value because a coroutine keeps its own copies of those. References
// could dangle once the caller has returned while the job still waits for the pool.
Job<Geocode_matches> geocode_locally(Shared_geocoder geocoder, Local_request request) {
    if (request.address.isEmpty())
        throw Job_failure("Required address fields are missing.");
    require_geocoder(geocoder);
    co_return co_await on_pool(look_up, geocoder, request);
}

Job<Locator_impl::Batch> batch_geocode_locally(Shared_geocoder geocoder, QList<Text_map> addresses,
                                               SpatialReference out) {
    if (addresses.isEmpty())
        throw Job_failure("Required addresses are missing.");
    require_geocoder(geocoder);
    // The stop token that look_up_all takes first is not among these arguments; the pool supplies
    // it.
    co_return co_await on_pool(look_up_all, geocoder, addresses, out);
}

Job<Geocode_matches> find_locally(Shared_geocoder geocoder, LocatorFindParameters parameters) {
    if (parameters.text().isEmpty())
        throw Job_failure("Required search text string is missing.");
    require_geocoder(geocoder);
    // The field belongs to the geocoder. Its name is copied into the request before the coroutine
    // suspends, so the pool never uses this pointer.
    const Geocoding::Field* const line = geocoder->get_single_line_field();
    if (!line)
        throw Job_failure("The locator takes no address in a single line.");
    // The whole text becomes an address with one field, so a find takes the same path as a
    // geocode. If the field were named "Line", the text "1 Main St" would give the address
    // {"Line": "1 Main St"}.
    const Local_request request{{{QString::fromStdString(line->name), parameters.text()}},
                                parameters.outFields(),
                                parameters.outSR(),
                                parameters.searchExtent(),
                                parameters.maxLocations()};
    co_return co_await on_pool(look_up, geocoder, request);
}

Job<std::unique_ptr<LocatorReverseGeocodeResult>> reverse_geocode_locally(Shared_geocoder geocoder,
                                                                          Point point,
                                                                          double distance,
                                                                          SpatialReference out) {
    require_geocoder(geocoder);
    co_return co_await on_pool(look_around, geocoder, point, distance, out);
}

// The jobs share the core's locator, which thus lasts until the pool is done with it.
class Local_locator_impl : public Locator_impl {
public:
    Job<Geocode_matches> geocode(const Text_map& address, const QStringList& out_fields,
                                 const SpatialReference& out) const override {
        // The request's extent and limit keep their defaults here, so the search is unrestricted
        // and gives ten matches at most.
        return geocode_locally(geocoder, {address, out_fields, out});
    }
    Job<Batch> batch_geocode(const QList<Text_map>& addresses,
                             const SpatialReference& out) const override {
        return batch_geocode_locally(geocoder, addresses, out);
    }
    Job<Geocode_matches> find(const LocatorFindParameters& parameters) const override {
        return find_locally(geocoder, parameters);
    }
    Job<std::unique_ptr<LocatorReverseGeocodeResult>>
    reverse_geocode(const Point& point, double distance,
                    const SpatialReference& out) const override {
        return reverse_geocode_locally(geocoder, point, distance, out);
    }
    // A local failure has nothing to add to its message, so the error beside it is empty.
    ServiceError beside_message(const ServiceError&) const override { return {}; }

    // Null until the locator's constructor has opened the file. Each job takes its own copy of the
    // pointer.
    Shared_geocoder geocoder;
};

// The cast is unchecked. It holds because the LocalLocator constructor always makes this
// implementation and the base never replaces it.
Shared_geocoder& geocoder_of(Locator_impl* impl) {
    return static_cast<Local_locator_impl*>(impl)->geocoder;
}

LocatorFieldInfo field_info_of(const Geocoding::Field& field) {
    // Apps compare with these texts, the last one's spelling included.
    static const QStringList types{"vorlFieldTypeUnknown",  "vorlFieldTypeString",
                                   "vorlFieldTypeInteger",  "vorlFieldTypeNumber",
                                   "vorlFieldTypeDate",     "vorlFieldTypeOID",
                                   "vorlFieldTypeGlobalID", "vorlFeildTypeGeometry"};
    LocatorFieldInfo info;
    info.setAlias(QString::fromStdString(field.alias));
    info.setName(QString::fromStdString(field.name));
    info.setRequired(field.required);
    // The core's type number is the index into the list, so the order of the texts must match it:
    // 1 gives "vorlFieldTypeString". A number beyond the last entry, 7, gives an empty text.
    info.setType(types.value(int(field.type)));
    return info;
}

LocatorServiceInfo::Fields field_infos_of(const std::vector<Geocoding::Field>& fields) {
    LocatorServiceInfo::Fields infos;
    std::ranges::transform(fields, std::back_inserter(infos), field_info_of);
    return infos;
}

} // namespace

// No failure leaves the constructor as an exception that derives from std::exception. The object
// then exists without a geocoder, and callers learn of it through isValid.
LocalLocator::LocalLocator(const QString& path, const LocatorSettings& settings, QObject* parent)
    : Locator(std::make_unique<Local_locator_impl>(), parent) {
    if (path.isEmpty())
        return;
    KartixRuntime::initialize();
    if (!QFile::exists(path) || FileUtility::isRefusedToRead(path))
        return;
    // Both are stored before the opening, so they remain readable even if the file turns out to be
    // unusable.
    path_ = path;
    settings_ = settings;
    try {
        // The limit goes from megabytes to bytes: 200 shifted by 20 bits is 209,715,200. A
        // negative limit counts as 0, and widening to 64 bits first keeps limits of 4096 and more
        // from overflowing. If create throws, nothing is assigned and the geocoder stays null.
        geocoder_of(impl()) = Geocoding::Geocoder::create(
            path.toStdString(), {std::uint64_t(std::max(settings.memoryLimit(), 0)) << 20,
                                 settings.preloadDictionaries(), settings.cacheRelations(),
                                 settings.excludeRedundantRelations()});
    } catch (const Geocoding::Geocode_exception& error) {
        qWarning() << "Geocode exception" << error.what() << error.message().c_str() << path;
    } catch (const Vorl_runtimecore::Common::Exception& error) {
        qWarning() << "Exception." << error.what() << error.message().c_str() << path;
    } catch (const std::exception& error) {
        qWarning() << "Exception." << error.what() << path;
    }
}

bool LocalLocator::isValid() const {
    return geocoder_of(impl()) != nullptr;
}

// An unopened locator gives a default info.
LocatorServiceInfo LocalLocator::locatorServiceInfo() const {
    const Shared_geocoder& geocoder = geocoder_of(impl());
    LocatorServiceInfo info;
    if (!geocoder)
        return info;
    info.setCandidateFields(field_infos_of(geocoder->get_candidate_fields()));
    info.setAddressFields(field_infos_of(geocoder->get_address_fields()));
    info.setIntersectionCandidateFields(
        field_infos_of(geocoder->get_intersection_candidate_fields()));
    // Not every locator takes an address in one line. Without such a field the info keeps its
    // default, and a find fails.
    if (const Geocoding::Field* const line = geocoder->get_single_line_field())
        info.setSingleLineAddressField(field_info_of(*line));
    // The empty argument makes reference_for choose the geocoder's own reference.
    info.setSpatialReference(reference_for(*geocoder, {}));
    info.setServiceDescription(QString::fromStdString(geocoder->get_geocoder_description()));
    return info;
}

} // namespace VorlRuntimeQt
