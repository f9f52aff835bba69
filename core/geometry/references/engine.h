#pragma once

// What the sources of this folder need to work with the projection engine's objects.

#include "core/geometry/model/point_2d.h"
#include "core/pe_rs/facade/objects.h"

#include <memory>
#include <new>
#include <string>

namespace Vorl_runtimecore::Geometry {

namespace PE = VORL_Kartix_PE;

struct Engine_deleter {
    template <class Object>
    void operator()(Object* object) const {
        object->Delete();
    }
};

template <class Object>
using Engine_ptr = std::unique_ptr<Object, Engine_deleter>;

// Of a valid object.
template <class Object>
Engine_ptr<Object> clone_engine_object(const Object& object) {
    Engine_ptr<Object> clone(object.clone());
    if (!clone)
        throw std::bad_alloc();
    return clone;
}

// Points as the engine takes them.
inline auto as_pairs(Point_2D* points) -> double (*)[2] {
    return reinterpret_cast<double(*)[2]>(points);
}

namespace Projection_utils {

// Well-known text of any length, with AUTHORITY on no object (`verbosity` -1), the outermost (0) or
// all (1). Throws the invalid-argument error for any other verbosity.
std::string get_WKT(const PE::PeObject& object, int verbosity);

// Of both systems together; `name` may be null.
std::string get_WKT(const char* name, const PE::PeCoordsys& horizontal,
                    const PE::PeVertcs& vertical, int verbosity);

// The same text for all spellings of one definition.
std::string get_WKT_for_caching(const PE::PeObject& object);

// One line for people; a repeated one is dropped, unless it is about another `subject`.
void log_once(const std::string& line, const std::string& subject = {});

// Of the text without authorities; 31 bits.
std::int64_t get_text_hash(const PE::PeObject& object);

} // namespace Projection_utils
} // namespace Vorl_runtimecore::Geometry
