/*
 * Builds units of length, angle and area from a well-known code or from an engine object, and
 * converts values between units of one type. The factor to the base unit is read when a unit is
 * built and kept in `Unit`, so conversions need no engine call. Names are fetched from the engine
 * object on request. The metre has its own class, so it can be made and used in conversions
 * without an engine object.
 */
#include "core/geometry/references/unit.h"

#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/references/engine.h"
#include "core/pe_rs/facade/factory.h"

namespace Vorl_runtimecore::Geometry {
namespace {

constexpr int metre_code = 9001;

// A unit of one kind whose names come from an engine object.
template <class Kind, class Object>
class Engine_unit : public Kind {
public:
    virtual const Object& get_engine_object() const = 0;

    // The engine may write the name into `text`. The returned string is built before that array
    // goes out of scope, so callers get their own copy.
    std::string get_name() const final {
        char text[PE_BUFFER_MAX];
        return get_engine_object().getName(text);
    }
    std::string get_display_name() const final {
        char text[PE_BUFFER_MAX];
        return get_engine_object().getDisplay(text);
    }
    std::string get_plural_display_name() const final {
        char text[PE_BUFFER_MAX];
        return get_engine_object().getPlural(text);
    }
    std::string get_abbreviation() const final {
        char text[PE_BUFFER_MAX];
        return get_engine_object().getAbbr(text);
    }

protected:
    using Kind::Kind;
};

template <class Kind, class Object>
class Unit_impl final : public Engine_unit<Kind, Object> {
public:
    // The base class is initialised before `object_`, so the factor is read while the parameter
    // still owns the object. `object` must not be null.
    explicit Unit_impl(Engine_ptr<Object> object)
        : Engine_unit<Kind, Object>(object->getUnitFactor()), object_(std::move(object)) {
        PE::PeFactory::getCode(object_.get()); // a unit read from text learns its code here
    }

    int get_ID() const override { return object_->getCode(); }
    const Object& get_engine_object() const override { return *object_; }

private:
    Engine_ptr<Object> object_;
};

using Linear_unit_impl = Unit_impl<Linear_unit, PE::PeUnit>;
using Angular_unit_impl = Unit_impl<Angular_unit, PE::PeUnit>;
using Area_unit_impl = Unit_impl<Area_unit, PE::PeAreaunit>;

// Local systems need the metre; it starts the engine only when asked for its names.
class Metre final : public Engine_unit<Linear_unit, PE::PeUnit> {
public:
    Metre() : Engine_unit(1.0) {}

    int get_ID() const override { return metre_code; }
    const PE::PeUnit& get_engine_object() const override {
        // Made on the first call and shared by all `Metre` instances. A null result is kept too,
        // and later calls then throw again.
        static const Engine_ptr<PE::PeUnit> object(PE::PeFactory::unit(metre_code));
        if (!object)
            throw_internal_error_exception();
        return *object;
    }
};

} // namespace

std::shared_ptr<Unit> Unit::create(int code) {
    if (code == metre_code)
        return std::make_shared<Metre>();
    // The factory clones what it gets, so `unit` may release its object when this statement ends.
    if (const Engine_ptr<PE::PeUnit> unit{PE::PeFactory::unit(code)})
        return Unit_factory_impl::create(unit.get());
    Engine_ptr<PE::PeAreaunit> unit(PE::PeFactory::areaunit(code));
    if (!unit)
        throw_invalid_argument_exception("peAreaUnit");
    return std::make_shared<Area_unit_impl>(std::move(unit));
}

double Unit::get_conversion_factor(const Unit& destination) const {
    if (destination.get_unit_type() != get_unit_type())
        throw_invalid_argument_exception("dstUnit");
    // From hectares (10000) to square kilometres (1000000) the factor is 0.01.
    return factor_ / destination.factor_;
}

void Unit::convert_units(const double* input, int count, const Unit& from, const Unit& to,
                         double* output) {
    // Taken once, so units of different types throw before anything is written. `output` may be
    // the same array as `input`.
    const double factor = from.get_conversion_factor(to);
    for (int i = 0; i < count; ++i)
        output[i] = input[i] * factor;
}

std::int32_t Unit::get_hash_code() const {
    // Metre and radian both have factor 1 and share a hash; `equals` tells them apart by type.
    return hash_double(5381, factor_);
}

std::shared_ptr<Linear_unit> Linear_unit::create_from_area_unit(const Area_unit& unit) {
    const auto square =
        clone_engine_object(static_cast<const Area_unit_impl&>(unit).get_engine_object());
    Engine_ptr<PE::PeUnit> side(PE::PeFactory::areaunitToLinunit(square.get()));
    return side ? std::make_shared<Linear_unit_impl>(std::move(side)) : nullptr;
}

std::shared_ptr<Area_unit> Area_unit::create_from_linear_unit(const Linear_unit& unit) {
    // The cast goes to `Engine_unit` and not to `Linear_unit_impl`, because `unit` may be a
    // `Metre`.
    const auto side = clone_engine_object(
        static_cast<const Engine_unit<Linear_unit, PE::PeUnit>&>(unit).get_engine_object());
    Engine_ptr<PE::PeAreaunit> square(
        PE::PeFactory::linunitToAreaunit(PE::PeLinunit::fromObjptr(side->getObj())));
    if (!square)
        throw_internal_error_exception();
    return std::make_shared<Area_unit_impl>(std::move(square));
}

std::shared_ptr<Unit> Unit_factory_impl::create(const PE::PeUnit* unit) {
    // A null pointer counts as type 0 and ends in the default branch.
    switch (unit ? unit->getType() : 0) {
    case PE_TYPE_LINUNIT:
        return std::make_shared<Linear_unit_impl>(clone_engine_object(*unit));
    case PE_TYPE_ANGUNIT:
        return std::make_shared<Angular_unit_impl>(clone_engine_object(*unit));
    default:
        throw_invalid_argument_exception("peUnit");
    }
}

std::shared_ptr<Unit> Unit_factory_impl::create(const PE::PeCoordsys* system) {
    if (!system)
        throw_invalid_argument_exception("peUnit");
    if (system->getType() == PE_TYPE_PROJCS)
        return create(static_cast<const PE::PeProjcs*>(system)->getUnit());
    // Whatever is not projected is read as a geographic system.
    return create(static_cast<const PE::PeGeogcs*>(system)->getUnit());
}

std::shared_ptr<Unit> Unit_factory_impl::create(const PE::PeVertcs* system) {
    // A null system is passed on as a null unit, which the first overload rejects.
    return create(system ? system->getUnit() : nullptr);
}

} // namespace Vorl_runtimecore::Geometry
