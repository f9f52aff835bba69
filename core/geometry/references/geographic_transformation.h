#pragma once

#include "core/geometry/model/envelope_2d.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geometry {

class Spatial_reference;

// One shift between two datums, in one direction. Immutable, and usable from any thread.
class Geographic_transformation {
public:
    // By well-known id or text. Throw the invalid-argument error for one that names nothing.
    static std::shared_ptr<Geographic_transformation> create(int wkid, bool inverse);
    static std::shared_ptr<Geographic_transformation> create(std::string_view text, bool inverse);

    virtual ~Geographic_transformation() = default;

    // Without an id the first is 0 and the other two are -1.
    virtual int get_ID() const = 0;
    virtual int get_latest_ID() const = 0;
    virtual int get_old_ID() const = 0;

    // The same in both directions, like the hash code.
    virtual std::string get_text() const = 0;
    virtual std::int64_t get_hash_code() const = 0;

    // Whether it leads from the second system of its definition to the first.
    virtual bool is_inverted() const = 0;
    virtual std::shared_ptr<Geographic_transformation> get_inverse() const = 0;

    virtual bool equals(const Geographic_transformation& other) const = 0;

private:
    friend class Geographic_transformation_impl; // the only implementation

    Geographic_transformation() = default;
};

// Datum shifts that are applied one after the other.
//
// It belongs to the thread that builds it until a `Projection_transformation` takes it. From then
// on it is locked: any thread may read it, and a change throws the invalid-call error. A bad index
// throws the out-of-range error, a null step the invalid-argument error.
class Composite_geographic_transformation {
public:
    // Empty, or with one step as `Geographic_transformation::create` makes it.
    static std::shared_ptr<Composite_geographic_transformation> create();
    static std::shared_ptr<Composite_geographic_transformation> create(int wkid, bool inverse);
    static std::shared_ptr<Composite_geographic_transformation> create(std::string_view text,
                                                                       bool inverse);

    // The usable ways of up to two steps from one datum to the other, best first; at most `maximum`
    // of them unless that is 0. `area` is in degrees from Greenwich, or empty.
    static std::vector<std::shared_ptr<Composite_geographic_transformation>>
    query_gt_list(const std::shared_ptr<Spatial_reference>& input,
                  const std::shared_ptr<Spatial_reference>& output, const Envelope_2D& area,
                  std::size_t maximum);

    virtual ~Composite_geographic_transformation() = default;

    virtual int count() const = 0;
    virtual std::shared_ptr<Geographic_transformation> get_geog_tran(int index) const = 0;
    virtual void set_geog_tran(int index, std::shared_ptr<Geographic_transformation> step) = 0;
    virtual void add(std::shared_ptr<Geographic_transformation> step) = 0;
    virtual void remove(int index) = 0;
    virtual void clear() = 0;

    // A new composite, not locked.
    virtual std::shared_ptr<Composite_geographic_transformation> get_inverse() const = 0;

    virtual bool equals(const Composite_geographic_transformation& other) const = 0;
    virtual std::int64_t get_hash_code() const = 0;

private:
    friend class Composite_geographic_transformation_impl; // the only implementation

    Composite_geographic_transformation() = default;
};

} // namespace Vorl_runtimecore::Geometry
