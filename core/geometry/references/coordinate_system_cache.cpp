/*
 * Turns a code, an engine object or a text into a shared value. A system not yet known ends in
 * `intern_`, where a text made from its definition decides identity; the map by code is a shortcut
 * to the same values. Given texts are parsed into engine objects first, and the latest are
 * remembered with their values. The maps hold weak pointers, so a value lives only while a caller,
 * the ring of recent values or a remembered text holds it.
 */
#include "core/geometry/references/coordinate_system_cache.h"

#include "core/geometry/references/foreign_projections.h"
#include "core/geometry/references/foreign_spellings.h"
#include "core/geometry/references/object_cache_table.h"
#include "core/geometry/references/stated_shifts.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/text/wkt2.h"

#include <unordered_map>

namespace Vorl_runtimecore::Geometry::Coordinate_system_cache {
namespace {

// Callers that make a spatial reference for each point would otherwise rebuild its horizons too.
constexpr std::size_t kept_alive_count = 32;

// Engine lookups run without the lock, so two threads may build the same definition; `intern_`
// then gives both the value that came first. The constructor of `Value` does run under the lock
// and must not call back into this cache.
template <class Value, class System, int Type>
class Value_cache {
public:
    // Never destroyed: other threads may still be at work when the process exits.
    static Value_cache& instance() {
        static auto* const cache = new Value_cache;
        return *cache;
    }

    // Null for an unknown code.
    std::shared_ptr<Value> get(int wkid) {
        if (std::shared_ptr<Value> value = find_(by_wkid_, wkid))
            return value;
        Engine_ptr<System> definition(System::fromObjptr(pe_factory_by_type(Type, wkid)));
        if (!definition)
            return nullptr;
        std::string key = Projection_utils::get_WKT_for_caching(*definition);
        const std::shared_ptr<Value> value = intern_(std::move(key), std::move(definition));
        // Taken only now, because `intern_` locks the same mutex, which is not recursive.
        const std::lock_guard lock(mutex_);
        by_wkid_[wkid] = value;
        return value;
    }

    // A code that `system` brings along is only a claim. It never decides what a WKID stands for,
    // nor which id a known definition has.
    std::shared_ptr<Value> get(const System& system) {
        std::string key = Projection_utils::get_WKT_for_caching(system);
        if (std::shared_ptr<Value> value = find_(by_text_, key))
            return value;

        // Stripped of code and authority, the copy leaves `getCode` only the definition to go by.
        // The caller's object keeps both.
        Engine_ptr<System> anonymous = clone_engine_object(system);
        pe_object_code_set(anonymous->getObj(), -1, 0, nullptr, nullptr);
        anonymous->setAuth(nullptr);
        if (const int code = PE::PeFactory::getCode(anonymous.get()); code > 0) {
            // Not by WKID: some projected systems lie on geographic ones outside the code ranges.
            Engine_ptr<System> known(
                System::fromObjptr(pe_factory_create_by_type(anonymous->getType(), code, nullptr)));
            if (!known)
                throw_invalid_argument_exception("!peCoordSysReal");
            // The factory may spell the definition differently, so its own text is the key. That
            // way this system and the one fetched by code meet in one entry.
            key = Projection_utils::get_WKT_for_caching(*known);
            return intern_(std::move(key), std::move(known));
        }
        return intern_(std::move(key), clone_engine_object(system));
    }

private:
    template <class Key>
    using Map = std::unordered_map<Key, std::weak_ptr<Value>>;

    template <class Key>
    std::shared_ptr<Value> find_(const Map<Key>& map, const Key& key) {
        const std::lock_guard lock(mutex_);
        const auto found = map.find(key);
        return found == map.end() ? nullptr : found->second.lock();
    }

    std::shared_ptr<Value> intern_(std::string key, Engine_ptr<System> system) {
        const std::lock_guard lock(mutex_);
        std::weak_ptr<Value>& entry = by_text_[std::move(key)];
        if (std::shared_ptr<Value> value = entry.lock())
            return value;
        const auto value = std::make_shared<Value>(std::move(system));
        entry = value;
        // A ring of the last 32 values made: the 33rd pushes out the first. Finding a value again
        // does not renew its place.
        kept_alive_[made_count_++ % kept_alive_count] = value;

        // The first sweep comes at 65 entries, the next at more than twice what was left: with 40
        // survivors, at 81. The new entry survives, as `value` still holds it.
        if (by_text_.size() > sweep_size_) {
            const auto is_dead = [](const auto& pair) { return pair.second.expired(); };
            std::erase_if(by_text_, is_dead);
            std::erase_if(by_wkid_, is_dead);
            sweep_size_ = 2 * by_text_.size();
        }
        return value;
    }

    std::mutex mutex_;
    Map<int> by_wkid_;
    Map<std::string> by_text_;
    std::size_t sweep_size_ = 2 * kept_alive_count;
    std::array<std::shared_ptr<Value>, kept_alive_count> kept_alive_;
    std::size_t made_count_ = 0;
};

using Horizontal_cache = Value_cache<PE_coord_sys_value, PE::PeCoordsys, PE_TYPE_COORDSYS>;
using Vertical_cache = Value_cache<PE_vertical_coord_sys_value, PE::PeVertcs, PE_TYPE_VERTCS>;

// Lookups use a view and the table stores strings, which saves a copy. Both hash as a view, since
// equal texts need equal hashes.
template <class Text>
struct Text_key {
    Text text;

    std::int64_t get_hash_code() const { return std::hash<std::string_view>()(text); }
    bool equals(const auto& other) const { return text == other.text; }
};

// The texts met last, as they were given, which spares parsing them again.
struct Recent_texts {
    std::mutex mutex;
    Object_cache_table<Text_key<std::string>, Values> table{kept_alive_count};
};

// Other programs say by an axis that a system counts depths, where the engine has a parameter.
std::string with_stated_direction(std::string text) {
    // `npos` is the largest value, so the minimum is the first match, or `npos` if neither
    // spelling occurs.
    const std::size_t start = std::min(text.find("VERT_CS["), text.find("VERTCS["));
    if (start == text.npos)
        return text;
    const std::string_view system = first_object(std::string_view(text).substr(start));
    // Searched within the vertical system, so horizontal axes do not count. `,AXIS["Depth",DOWN]`
    // becomes `,PARAMETER["Direction",-1],AXIS["Depth",DOWN]`, but a direction already stated wins
    // over the axis.
    const std::size_t axis = system.find(",AXIS[");
    if (axis != system.npos && system.find("\"Direction\"") == system.npos &&
        first_object(system.substr(axis)).ends_with(",DOWN]"))
        text.insert(start + axis, R"(,PARAMETER["Direction",-1])");
    return text;
}

Values parse_systems(const std::string& given) {
    if (const auto in_old_words = pe_wkt_of_first_edition(given))
        return parse_systems(*in_old_words);
    const std::string text = Stated_shifts::with_shift_of_long_name(given);
    // The engine's own reading comes first, then a code, then a rewritten projection, and last the
    // name. Systems found by code or name are not turned to the stated axes.
    Engine_ptr<PE::PeCoordsys> horizontal(PE::PeCoordsys::fromString(text.c_str()));
    Engine_ptr<PE::PeCoordsys> by_code = horizontal ? nullptr : by_code_of_unreadable_text(text);
    if (by_code) {
        horizontal = std::move(by_code);
    } else {
        if (!horizontal || may_mean_another_projection(text)) {
            // This replaces even a system the engine could read. If it cannot read the rewritten
            // text, `horizontal` becomes null and the name decides.
            if (const std::string own = with_own_projection(text); !own.empty())
                horizontal.reset(PE::PeCoordsys::fromString(own.c_str()));
        }
        if (horizontal)
            turn_to_stated_axes(*horizontal, text);
    }
    if (!horizontal)
        horizontal = by_name_of_unreadable_text(text);
    if (!horizontal)
        throw_invalid_argument_exception("unknown wkt");
    Engine_ptr<PE::PeVertcs> vertical(
        PE::PeVertcs::fromString(with_stated_direction(text).c_str()));
    const std::shared_ptr<PE_coord_sys_value> value = get(*in_own_spelling(std::move(horizontal)));
    Stated_shifts::note(text, *value->get_geogcs().getDatum());
    return {value, vertical ? get(*in_own_spelling(std::move(vertical))) : nullptr};
}

} // namespace

// Unknown codes are not remembered, so each call with one asks the engine again before it throws.
std::shared_ptr<PE_coord_sys_value> get_horizontal(int wkid) {
    if (wkid <= 0)
        throw_invalid_argument_exception("wkid <= 0");
    std::shared_ptr<PE_coord_sys_value> value = Horizontal_cache::instance().get(wkid);
    if (!value)
        throw_invalid_argument_exception("unknown wkid");
    return value;
}

std::shared_ptr<PE_vertical_coord_sys_value> get_vertical(int wkid) {
    if (wkid <= 0)
        throw_invalid_argument_exception("vcsWkid <= 0");
    std::shared_ptr<PE_vertical_coord_sys_value> value = Vertical_cache::instance().get(wkid);
    if (!value)
        throw_invalid_argument_exception("unknown vcsWkid");
    return value;
}

std::shared_ptr<PE_coord_sys_value> get(const PE::PeCoordsys& system) {
    return Horizontal_cache::instance().get(system);
}

std::shared_ptr<PE_vertical_coord_sys_value> get(const PE::PeVertcs& system) {
    return Vertical_cache::instance().get(system);
}

Values get(std::string_view text) {
    if (text.empty())
        throw_invalid_argument_exception("wkt.size() == 0");
    static auto* const recent = new Recent_texts;
    {
        // Released before parsing, so other texts need not wait. Two threads may then parse the
        // same text, but the caches give both the same pointers. A text that throws is never
        // added.
        const std::lock_guard lock(recent->mutex);
        if (const Values* values = recent->table.get(Text_key<std::string_view>{text}))
            return *values;
    }
    std::string owned(text);
    const Values values = parse_systems(owned);
    const std::lock_guard lock(recent->mutex);
    recent->table.add({std::move(owned)}, values);
    return values;
}

} // namespace Vorl_runtimecore::Geometry::Coordinate_system_cache
