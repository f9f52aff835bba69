// The operations of QmlGeometry that the geometry engine carries out.

#include "runtime_qml/base/script_references.h"
#include "runtime_qml/geometry/engine_result.h"
#include "runtime_qml/geometry/qml_measurement_results.h"
#include "runtime_qml/geometry/qml_multi_path.h"
#include "runtime_qt/core/failure_texts.h"
#include "runtime_qt/geometry/engine_frame.h"
#include "runtime_qt/geometry/geometry_engine.h"

using VorlRuntimeQt::GeometryEngine;

namespace {

// Has a type so that `alone`, `with` and engineResult can deduce their Result from it; a bare
// nullptr would make that std::nullptr_t. Where the result is another class, as in `buffer`,
// Result is spelled out instead.
constexpr QmlGeometry* noGeometry = nullptr;

} // namespace

// Takes the earlier error out of the engine and keeps it, so that whatever the destructor finds
// there stems from the work done in between. The object therefore has to be created before the
// work and outlive it.
EngineErrors::EngineErrors(QmlObject& caller)
    : m_caller(caller), m_former(GeometryEngine::error(true)) {}

// An error left by the work is raised on the caller. Otherwise the earlier one is put back, so
// that a success doesn't wipe it out: if `buffer` fails and `simplify` then succeeds, the text
// from `buffer` can still be read.
EngineErrors::~EngineErrors() {
    if (const QString error = GeometryEngine::error(); !error.isEmpty())
        m_caller.raiseError(QmlEnums::CategoryParameter, error);
    else
        VorlRuntimeQt::Engine_frame::record(m_former);
}

// To be called inside a catch block, as it reads the exception being handled. The text becomes the
// engine's error, which the destructor then finds and raises.
void EngineErrors::recordException() {
    VorlRuntimeQt::Engine_frame::record(VorlRuntimeQt::message_of_current_exception());
}

bool QmlGeometry::isGiven(const QObject* argument) {
    if (!argument)
        raiseError(QmlEnums::CategoryParameter, "An argument is null, or of another type.");
    return argument != nullptr;
}

// A missing spatial reference on either side counts as compatible, so callers that need one have
// to ask hasSpatialReference as well. The text is put together from kind, operation and reason, as
// in "vorlGeometryPoint:contains:Input contains a different spatial reference."
bool QmlGeometry::isCompatible(const QmlGeometry& other, const char* operation) {
    const auto own = rtSpatialReference();
    const auto others = other.rtSpatialReference();
    if (own.isEmpty() || others.isEmpty() || GeometryEngine::isSameSystem(own, others))
        return true;
    raiseError(QmlEnums::CategoryParameter, geometryTypeString() + ':' + operation +
                                                ":Input contains a different spatial reference.");
    return false;
}

// The geometry tested may be the argument of an operation, but the text still names the kind of
// the object that the operation was called on.
bool QmlGeometry::hasSpatialReference(const QmlGeometry& geometry, const char* operation) {
    if (!geometry.rtSpatialReference().isEmpty())
        return true;
    raiseError(QmlEnums::CategoryParameter,
               geometryTypeString() + ':' + operation + ":Spatial reference cannot be empty");
    return false;
}

// For operations on this geometry alone. The checks run from left to right and `work` only after
// both, so it can rely on a spatial reference. A null unit passes areComplete, which is why `work`
// has to test the unit itself.
template <class Result, class Work>
Result QmlGeometry::alone(const char* operation, Result failed, Work work, const QmlUnit* unit) {
    return areComplete({this, unit}) && hasSpatialReference(*this, operation)
               ? engineResult(*this, failed, work)
               : failed;
}

QmlGeometry* QmlGeometry::project(QmlSpatialReference* spatialReference) {
    if (!areComplete({this, spatialReference}))
        return nullptr;
    // Two references are needed here, the target and the geometry's own, so the test is written
    // out instead of going through `alone`, which knows only the latter.
    if (!spatialReference || rtSpatialReference().isEmpty()) {
        raiseError(QmlEnums::CategoryParameter, "Spatial Reference cannot be empty.");
        return nullptr;
    }
    return engineResult(*this, noGeometry, [&] {
        return QmlGeometryFactory::create(
            GeometryEngine::project(rtGeometry(), spatialReference->rtSpatialReference()));
    });
}

QmlGeometry* QmlGeometry::normalizeCentralMeridianOfGeometry() {
    return alone("normalizeCentralMeridianOfGeometry", noGeometry, [&] {
        return QmlGeometryFactory::create(
            GeometryEngine::normalizeCentralMeridianOfGeometry(rtGeometry()));
    });
}

// `work` gets both geometries. One without a spatial reference is taken to be in the other's.
template <class Result, class Work>
Result QmlGeometry::with(const QmlGeometry* other, const char* operation, Result failed,
                         Work work) {
    // The order matters: isGiven has to come before the two checks that dereference `other`. As
    // isCompatible lets an empty reference pass, hasSpatialReference then turns away an argument
    // without one, so only this geometry may lack it.
    if (!areComplete({this, other}) || !isGiven(other) || !isCompatible(*other, operation) ||
        !hasSpatialReference(*other, operation))
        return failed;
    // The borrowed reference is set on a local value and not through the property, so the
    // operation signals no change of this geometry.
    VorlRuntimeQt::Geometry own = rtGeometry();
    if (own.spatialReference().isEmpty())
        own.setSpatialReference(other->rtSpatialReference());
    return engineResult(*this, failed, [&] { return work(own, other->rtGeometry()); });
}

QmlPolygon* QmlGeometry::buffer(double distance, QmlUnit* unit) {
    return alone<QmlPolygon*>(
        "buffer", nullptr,
        [&] {
            // A null unit goes on to the engine as nullptr, which stands for the unit of the
            // spatial reference. The same holds for `offset`.
            return newScriptObject<QmlPolygon>(
                GeometryEngine::buffer(rtGeometry(), distance, unit ? unit->rtUnit() : nullptr));
        },
        unit);
}

QmlGeometry* QmlGeometry::offset(double distance, QmlUnit* unit) {
    return alone(
        "offset", noGeometry,
        [&] {
            // The engine takes the unit before the distance here, the other way round than in
            // `buffer`.
            return QmlGeometryFactory::create(
                GeometryEngine::offset(rtGeometry(), unit ? unit->rtUnit() : nullptr, distance));
        },
        unit);
}

QmlGeometry* QmlGeometry::simplify() {
    return alone("simplify", noGeometry, [&] {
        return QmlGeometryFactory::create(GeometryEngine::simplify(rtGeometry()));
    });
}

QmlGeometry* QmlGeometry::densify(double maxSegmentLength) {
    return alone("densify", noGeometry, [&] {
        return QmlGeometryFactory::create(
            GeometryEngine::densifyGeometry(rtGeometry(), maxSegmentLength));
    });
}

QmlGeometry* QmlGeometry::clip(QmlEnvelope* envelope) {
    // Has to come before `with`, which raises an error for null. The copy is made without any
    // check, so it works without a spatial reference too. `join` and `difference` do the same.
    if (!envelope)
        return clone();
    return with(envelope, "clip", noGeometry, [](auto& own, auto& other) {
        return QmlGeometryFactory::create(GeometryEngine::clip(own, other));
    });
}

QmlGeometry* QmlGeometry::join(QmlGeometry* geometry) {
    if (!geometry)
        return clone();
    return with(geometry, "join", noGeometry, [](auto& own, auto& other) {
        return QmlGeometryFactory::create(GeometryEngine::join({own, other}));
    });
}

QmlGeometry* QmlGeometry::difference(QmlGeometry* subtractor) {
    if (!subtractor)
        return clone();
    return with(subtractor, "difference", noGeometry, [](auto& own, auto& other) {
        return QmlGeometryFactory::create(GeometryEngine::difference(own, other));
    });
}

// Null has no shortcut here: `with` raises an error for it and the result is null.
QmlGeometry* QmlGeometry::intersect(QmlGeometry* intersector) {
    return with(intersector, "intersect", noGeometry, [](auto& own, auto& other) {
        return QmlGeometryFactory::create(GeometryEngine::intersect(own, other));
    });
}

// The fallback is true here and false in the relations below, so a failed call never claims that
// the two have something in common. Only the raised error tells such an answer from a real one.
bool QmlGeometry::disjoint(QmlGeometry* geometry) {
    return with(geometry, "disjoint", true, GeometryEngine::disjoint);
}

// `with` hands over this geometry first and the argument second. That order decides the meaning of
// `contains` and `within`, which would swap their answers if it were turned round.
bool QmlGeometry::contains(QmlGeometry* geometry) {
    return with(geometry, "contains", false, GeometryEngine::contains);
}

bool QmlGeometry::crosses(QmlGeometry* geometry) {
    return with(geometry, "crosses", false, GeometryEngine::crosses);
}

bool QmlGeometry::equals(QmlGeometry* geometry) {
    return with(geometry, "equals", false, GeometryEngine::equals);
}

bool QmlGeometry::touches(QmlGeometry* geometry) {
    return with(geometry, "touches", false, GeometryEngine::touches);
}

bool QmlGeometry::within(QmlGeometry* geometry) {
    return with(geometry, "within", false, GeometryEngine::within);
}

// The fallback has to be a double, since Result is deduced from it: with a plain -1 it would be
// int, and a distance of 2.7 would come back as 2. The same goes for geodesicLength and
// geodesicArea.
double QmlGeometry::distance(QmlGeometry* geometry) {
    return with(geometry, "distance", -1.0, GeometryEngine::distance);
}

QmlProximity2DResult* QmlGeometry::nearestCoordinate(QmlPoint* inputPoint,
                                                     bool testPolygonInterior) {
    // The point is checked here because `alone` looks only at this geometry. A point without a
    // spatial reference passes and is taken as it is, while this geometry needs one: the reverse
    // of what `with` demands.
    if (!areComplete({this, inputPoint}) || !isGiven(inputPoint) ||
        !isCompatible(*inputPoint, "nearestCoordinate"))
        return nullptr;
    return alone<QmlProximity2DResult*>("nearestCoordinate", nullptr, [&] {
        return newScriptObject<QmlProximity2DResult>(GeometryEngine::nearestCoordinate(
            rtGeometry(), inputPoint->rtPoint(), testPolygonInterior));
    });
}

QmlProximity2DResult* QmlGeometry::nearestVertex(QmlPoint* inputPoint) {
    if (!areComplete({this, inputPoint}) || !isGiven(inputPoint) ||
        !isCompatible(*inputPoint, "nearestVertex"))
        return nullptr;
    return alone<QmlProximity2DResult*>("nearestVertex", nullptr, [&] {
        return newScriptObject<QmlProximity2DResult>(
            GeometryEngine::nearestVertex(rtGeometry(), inputPoint->rtPoint()));
    });
}

QVariantList QmlGeometry::nearestVertices(QmlPoint* inputPoint, double searchRadius,
                                          int maxVertexCountToReturn) {
    if (!areComplete({this, inputPoint}) || !isGiven(inputPoint) ||
        !isCompatible(*inputPoint, "nearestVertices"))
        return {};
    // Goes to engineResult directly and not through `alone`, so this search also works where
    // neither the geometry nor the point has a spatial reference.
    return engineResult(*this, QVariantList(), [&] {
        QVariantList results;
        for (const auto& result : GeometryEngine::nearestVertices(
                 rtGeometry(), inputPoint->rtPoint(), searchRadius, maxVertexCountToReturn))
            results += QVariant::fromValue(newScriptObject<QmlProximity2DResult>(result));
        // The list holds mere pointers to objects that belong to the script, so they have to be
        // kept from its garbage collection while a view shows them. This comes after the loop,
        // when the list is complete.
        ScriptReferences::of(this, "nearestVertices").keepLatest(results, qjsEngine(this));
        return results;
    });
}

double QmlGeometry::geodesicLength(QmlLinearUnit* linearUnit) {
    return alone(
        "geodesicLength", -1.0,
        [&] {
            // The unit is used twice: `alone` checks it with areComplete before the work, and the
            // work passes on its runtime counterpart, or nullptr where none was given.
            return GeometryEngine::geodesicLength(rtGeometry(),
                                                  linearUnit ? linearUnit->rtUnit() : nullptr);
        },
        linearUnit);
}

double QmlGeometry::geodesicArea(QmlAreaUnit* areaUnit) {
    return alone(
        "geodesicArea", -1.0,
        [&] {
            return GeometryEngine::geodesicArea(rtGeometry(),
                                                areaUnit ? areaUnit->rtUnit() : nullptr);
        },
        areaUnit);
}

// As in the other operations with a unit, the lambda captures by reference. That holds because the
// work has run by the time `alone` returns.
QmlGeometry* QmlGeometry::geodesicDensify(double maxSegmentLength, QmlLinearUnit* linearUnit) {
    return alone(
        "geodesicDensify", noGeometry,
        [&] {
            return QmlGeometryFactory::create(GeometryEngine::geodesicDensifyGeometry(
                rtGeometry(), maxSegmentLength, linearUnit ? linearUnit->rtUnit() : nullptr));
        },
        linearUnit);
}
