#pragma once

#include <cstdint>
#include <memory>
#include <string>

namespace VORL_Kartix_PE {
class PeCoordsys;
class PeUnit;
class PeVertcs;
} // namespace VORL_Kartix_PE

namespace Vorl_runtimecore::Geometry {

// A unit of length, angle or area. Immutable, and held by shared pointers.
class Unit {
public:
    enum Unit_type : int { linear = 0, angular = 1, area = 2 };

    // By well-known code: 9001 is the metre, 9102 the degree. The result is a `Linear_unit`, an
    // `Angular_unit` or an `Area_unit`. Throws the invalid-argument error for an unknown code.
    static std::shared_ptr<Unit> create(int code);

    virtual ~Unit() = default;

    virtual Unit_type get_unit_type() const = 0;

    // The well-known code; 0 or less when there is none.
    virtual int get_ID() const = 0;

    // As in well-known text, and three forms for people.
    virtual std::string get_name() const = 0;
    virtual std::string get_display_name() const = 0;
    virtual std::string get_plural_display_name() const = 0;
    virtual std::string get_abbreviation() const = 0;

    // Metres, radians or square metres per unit.
    double get_unit_to_base_factor() const { return factor_; }

    // What turns a value in this unit into one in `destination`. This and the conversions throw the
    // invalid-argument error for units of different types.
    double get_conversion_factor(const Unit& destination) const;

    static double convert_units(double value, const Unit& from, const Unit& to) {
        return value * from.get_conversion_factor(to);
    }
    static void convert_units(const double* input, int count, const Unit& from, const Unit& to,
                              double* output);

    // The same type and exactly the same size, whatever the names.
    bool equals(const Unit& other) const {
        return get_unit_type() == other.get_unit_type() && factor_ == other.factor_;
    }
    std::int32_t get_hash_code() const;

protected:
    explicit Unit(double factor) : factor_(factor) {}

private:
    double factor_;
};

class Area_unit;

class Linear_unit : public Unit {
public:
    // The side of a square of one `unit`; null when that has no name, as for the acre.
    static std::shared_ptr<Linear_unit> create_from_area_unit(const Area_unit& unit);

    Unit_type get_unit_type() const final { return linear; }

protected:
    using Unit::Unit;
};

class Angular_unit : public Unit {
public:
    Unit_type get_unit_type() const final { return angular; }

protected:
    using Unit::Unit;
};

class Area_unit : public Unit {
public:
    // The square of `unit`. Throws the internal error when none is defined.
    static std::shared_ptr<Area_unit> create_from_linear_unit(const Linear_unit& unit);

    Unit_type get_unit_type() const final { return area; }

protected:
    using Unit::Unit;
};

// Units from the projection engine's objects, which stay with the caller. Throws the
// invalid-argument error for an object without a linear or angular unit.
struct Unit_factory_impl {
    static std::shared_ptr<Unit> create(const VORL_Kartix_PE::PeUnit* unit);
    static std::shared_ptr<Unit> create(const VORL_Kartix_PE::PeCoordsys* system);
    static std::shared_ptr<Unit> create(const VORL_Kartix_PE::PeVertcs* system);
};

} // namespace Vorl_runtimecore::Geometry
