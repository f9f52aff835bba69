#pragma once

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/network/transportation_network.h"
#include "core/geometry/model/point.h"
#include "testing/temporary_folder.h"

namespace Vorl_runtimecore::Geodatabase {

// A Byte_list puts numbers one behind the other as an index file has them.
struct Byte_list {
    template <class T>
    Byte_list& add(std::initializer_list<T> values) {
        text.append(reinterpret_cast<const char*>(values.begin()), values.size() * sizeof(T));
        return *this;
    }
    Byte_list& bytes(std::initializer_list<std::uint8_t> values) { return add(values); }
    Byte_list& ints(std::initializer_list<std::int32_t> values) { return add(values); }

    Memory_mapped_network_index::Bytes view() const {
        return {reinterpret_cast<const std::uint8_t*>(text.data()), text.size()};
    }

    std::string text;
};

// A Small_network is the network "Town" in a temporary geodatabase, its index laid out by hand.
//
//              4 --e4--> 5     Edges are 100 m long, and digitized to the east and north. They take
//              |         |     a minute, but e5 takes three. e4 is one-way, and e3 3.5 m high.
//              e3        e5    The hyperedge e6 spans e1 and e2, which are the feature "Main".
//              |         |     The turn from e1 into e3 is forbidden, and that over e3, e4 and e5
//     1 --e1-- 2 ---e2-- 3     takes five minutes.
//
// It lies in the zone of Berlin. In "Traffic", e5 northwards takes two minutes, and four from 8 to
// 9 o'clock.
class Small_network {
public:
    enum Attribute { meters, minutes, oneway, no_turn, zone, traffic, max_height, height };

    // In UTM zone 33, or in degrees at 60° north.
    explicit Small_network(bool in_degrees = false);

    // The place so many metres east and north of junction 1.
    Geometry::Point at(double east, double north) const;

    std::shared_ptr<Transportation_network> open() const;

    // Stores `definition` again, after a test has changed it.
    void store_definition();

    std::string get_index_file(const std::string& suffix) const {
        return folder_.file("town.tn/Town" + suffix);
    }

    Transportation_network_definition definition;

private:
    void define_();
    void write_tables_();
    void write_index_();

    bool in_degrees_;
    Testing::Temporary_folder folder_;
    std::shared_ptr<Database> database_;
};

} // namespace Vorl_runtimecore::Geodatabase
