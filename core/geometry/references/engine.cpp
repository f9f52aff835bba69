/*
 * Writes engine objects as well-known text and derives cache keys and hashes from it. All text
 * comes from one helper that copes with any length; the log keeps its own locked set of what was
 * printed.
 */
#include "core/geometry/references/engine.h"

#include "core/common/ascii.h"
#include "core/geometry/model/geometry_exception.h"

#include <cstdio>
#include <mutex>
#include <set>

namespace Vorl_runtimecore::Geometry::Projection_utils {
namespace {

std::string write_engine_text(const PE::PeObject& object, unsigned flags) {
    char buffer[PE_WKT_DEFAULT_SIZE];
    const int needed = pe_object_to_string_len(object.getObj(), flags, sizeof buffer, buffer);
    if (needed == 0)
        return buffer;
    std::string text(std::max(needed, 0), '\0');
    // A negative length is a failure, which the max above keeps from becoming a huge size. The
    // extra 1 is for the terminator, which falls on the string's own.
    if (needed < 0 || pe_object_to_string_len(object.getObj(), flags, needed + 1, text.data()) != 0)
        throw_internal_error_exception();
    return text;
}

} // namespace

std::string get_WKT(const PE::PeObject& object, int verbosity) {
    constexpr unsigned flags[] = {0, PE_WKT_AUTH_TOP, PE_WKT_AUTH_ALL};
    if (verbosity < -1 || verbosity > 1)
        throw_invalid_argument_exception("verbosity");
    return write_engine_text(object, flags[verbosity + 1]);
}

std::string get_WKT(const char* name, const PE::PeCoordsys& horizontal,
                    const PE::PeVertcs& vertical, int verbosity) {
    Engine_ptr<PE::PeCoordsys> first = clone_engine_object(horizontal);
    Engine_ptr<PE::PeVertcs> second = clone_engine_object(vertical);
    const Engine_ptr<PE::PeHVCoordsys> both(
        PE::PeHVCoordsys::fromArgs(name, first.get(), second.get()));
    if (!both)
        throw std::bad_alloc();
    // The combined object owns its parts from here on. Before that, the clones must keep them, in
    // case it could not be made.
    first.release();
    second.release();
    return get_WKT(*both, verbosity);
}

std::string get_WKT_for_caching(const PE::PeObject& object) {
    std::string text = write_engine_text(object, PE_WKT_CANONICAL);
    for (char& c : text)
        c = Common::Ascii::to_upper(c);
    return text;
}

void log_once(const std::string& line, const std::string& subject) {
    static std::mutex mutex;
    static auto& logged = *new std::set<std::string>;
    const std::lock_guard lock(mutex);
    if (logged.insert(line + subject).second)
        std::fprintf(stderr, "%s\n", line.c_str());
}

std::int64_t get_text_hash(const PE::PeObject& object) {
    std::int64_t hash = 5381;
    // Starting at 5381, an "A" gives 5381 * 33 + 65 = 177638. The cast gives the same hash where
    // char is unsigned.
    for (const char c : get_WKT(object, -1))
        hash = (hash * 33 + static_cast<signed char>(c)) & 0x7FFFFFFF;
    return hash;
}

} // namespace Vorl_runtimecore::Geometry::Projection_utils
