#pragma once

#include "sample_data/network/network_description.h"
#include "sample_data/osm/extract.h"

namespace Sample_data::Network {

// The time zone of the town that comes with the sources.
inline constexpr const char* c_town_time_zone = "W. Europe Standard Time";

struct Osm_network {
    Description description;

    // The ids of turn restrictions that name roads or nodes that are missing or do not join, or
    // that lead through an edge at which another begins or ends; see Turn.
    std::vector<std::int64_t> omitted_restrictions;

    std::int64_t omitted_tracks = 0; // how many do not say that cars may use them
    std::int64_t omitted_roads = 0;  // how many lie in small groups that join no others

    // How many are described as always open, although they are closed at times, as in winter.
    std::int64_t roads_closed_at_times = 0;
};

// Describes the roads of an extract that are open to cars, as the network "Roads" in degrees on
// WGS 84. Its source "Streets" has the fields "Name" and "Ref", and these are its attributes:
//
//     Meters, Minutes   costs; the second is the default
//     Oneway, NoTurn    prohibited
//     NoThroughTraffic  avoided; so are the roads on either side of a barrier that has to be passed
//     Hierarchy         three levels
//     RoadClass         for directions: streets, major roads, highways, ramps, roundabouts, ferries
//     TimeZone          `time_zone` everywhere
//
// Gates, bollards and other barriers part a road, unless they are open to cars or there is no other
// way to what lies behind them. A ferry takes as long as its tag "duration" says. A road without a
// name goes by its number. Tracks are roads only where they are tagged as open, such as by
// "motor_vehicle=yes". Small groups of roads that join no others are left out.
Osm_network describe_roads(const Osm::Extract& extract, const std::string& time_zone);

} // namespace Sample_data::Network
