#pragma once

#include "core/geocoding/base/property_set.h"

namespace Vorl_runtimecore::Geocoding {

class Equivalency_table;

// A Value_buffer is the argument list of a plug-in method. An argument is computed when asked for.
class Value_buffer {
public:
    virtual ~Value_buffer() = default;

    virtual std::size_t size() const = 0;
    virtual void get_value(std::size_t index, Variant& out) = 0;

    // What the parser has attached to the argument; an empty variant for most.
    virtual const Variant& get_value_ex(std::size_t index) = 0;
};

// A Plugin_method is one of the named operations from which a locator's configuration builds the
// expressions that score and place candidates.
class Plugin_method {
public:
    virtual ~Plugin_method() = default;

    // `fields` gives the position of each data-source field by its name.
    virtual void initialize(Property_set& settings, const std::vector<Equivalency_table*>* tables,
                            const std::unordered_map<std::string, std::uint64_t>& fields) = 0;

    // `properties` may be null.
    virtual void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) = 0;

    // A method with a session gathers over many calculations and answers when it is finished.
    virtual bool requires_session() const { return false; }
    virtual void start_session(Value_buffer* /*parameters*/) {}
    virtual void finish_session(Property_set* /*properties*/, Variant& /*result*/) {}
};

} // namespace Vorl_runtimecore::Geocoding
