// Makes a geodatabase with the road network of an OpenStreetMap extract.

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/time_zones/time_zone_names.h"
#include "sample_data/network/network_writer.h"
#include "sample_data/network/osm_network.h"

#include <iostream>

namespace {

using namespace Sample_data;
using namespace Vorl_runtimecore::Geodatabase;

// Checks the zone before it reads the extract or creates the target, so a misspelt name leaves no
// new geodatabase behind. What was left out is reported only once the network is written.
void make_network(const std::string& target, const std::string& source, const std::string& zone) {
    if (windows_string_to_switch_code(zone) == 0 && zone != "UTC") // which has no code of its own
        throw std::invalid_argument("There is no time zone \"" + zone + "\".");
    // The names bind to the members of Osm_network by position. The last three are all 64-bit
    // counts, so a change of order there would still compile but print the wrong figures.
    const auto [roads, omitted, tracks, scraps, closed_at_times] =
        Network::describe_roads(Osm::read_extract(source), zone);
    Network::write_network(roads, Database::create_database(target, Create_option::fail_existing));

    std::cout << roads.name << ": " << roads.streets.size() << " streets, " << roads.edges.size()
              << " edges, " << roads.junctions.size() << " junctions, " << roads.turns.size()
              << " turns, " << roads.signposts.size() << " signposts\n";
    if (tracks > 0)
        std::cout << "Tracks left out, as no tag such as motor_vehicle=yes opens them to cars: "
                  << tracks << '\n';
    if (scraps > 0)
        std::cout << "Roads left out, as they lie in small groups that join no others: " << scraps
                  << '\n';
    if (closed_at_times > 0)
        std::cout << "Roads taken as always open, although a tag such as motor_vehicle:conditional "
                     "closes them at times: "
                  << closed_at_times << '\n';
    for (const std::int64_t id : omitted)
        std::cout << "Left out the turn restriction " << id << ".\n";
}

} // namespace

int main(int count, char** arguments) {
    // The count includes the program's own name: 2 means a target alone, 4 a target, an extract
    // and a zone. It is tested first, so that arguments[1] exists when its first character is
    // read. A leading dash, as in --help, also brings up the usage.
    if ((count != 2 && count != 4) || arguments[1][0] == '-') {
        std::cerr
            << "Usage: make_network <new.geodatabase> [<extract.osm.pbf> <time zone>]\n"
               "Without an extract it takes the town that comes with the sources. A time zone "
               "is named like\n\""
            << Network::c_town_time_zone << "\".\n";
        return 2;
    }
    try {
        // Extract and zone are given together or not at all, so the default town keeps its own
        // zone.
        make_network(arguments[1], count == 4 ? arguments[2] : Osm::town_extract_path(),
                     count == 4 ? arguments[3] : Network::c_town_time_zone);
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
