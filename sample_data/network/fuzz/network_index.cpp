// Damages the index files of a small network, and solves on them. The input's first byte chooses
// the form of the index and the solve; each four that follow name a file, a place and a new byte.

#include "core/dromik/task/route_task.h"
#include "sample_data/network/tests/random_network.h"
#include "sample_data/network/tests/written_network.h"

namespace {

using namespace Sample_data::Network;
namespace Common = Vorl_runtimecore::Common;
namespace Dromik = Vorl_runtimecore::Dromik;
namespace Geometry = Vorl_runtimecore::Geometry;

// Takes the files by value, so the undamaged form stays intact for the next input. Up to three
// bytes left over at the end are ignored.
Index_files damage(Index_files files, std::span<const std::uint8_t> changes) {
    for (; changes.size() >= 4; changes = changes.subspan(4)) {
        std::string& file = std::next(files.begin(), changes[0] % files.size())->second;
        // An earlier change can have cut the file to nothing, and the remainder below would then
        // divide by zero.
        if (file.empty())
            continue;
        const std::size_t place = (changes[1] << 8 | changes[2]) % file.size();
        // The place lies before the end, so this only shortens. An index has six files, and 250 to
        // 255 leave the remainders 4, 5, 0, 1, 2 and 3, so each file can be cut.
        if (changes[0] >= 250)
            file.resize(place);
        else
            file[place] = char(changes[3]);
    }
    return files;
}

Description describe_small_network() {
    Description network = make_random_network(3, 4);
    network.traffic.first_minute = 470;
    for (std::vector<double>& profile : network.traffic.profiles)
        profile.resize(3);
    return network;
}

// Reading features takes far longer than all else, so most solves go without it.
void solve(Dromik::Route_task task, unsigned choices) {
    Dromik::Route_settings settings = task.get_default_settings();
    for (const int street : {1, 2, 3}) {
        // The reference holds only until the next emplace_back, which may move the stops.
        Dromik::Stop& stop = settings.stops.emplace_back(
            "", Geometry::Point(500'000 + 90 * street, 5'900'300 - 80 * street));
        stop.network_location = {street % 2, street, 0.3};
        stop.location_status = Dromik::Location_status::located;
    }
    // The choices run from 0 to 63, so one in sixteen relocates. A first byte of 243 gives form 3
    // and choices 60: relocation, traffic and no restrictions, but neither hierarchy nor a best
    // sequence.
    settings.relocate_stops = choices >= 60;
    if (settings.relocate_stops)
        settings.point_barriers.emplace_back(Geometry::Point(500'150, 5'900'150));
    else
        settings.output_lines = Dromik::Route_shape_type::none;
    settings.use_hierarchy = choices & 1;
    settings.find_best_sequence = choices & 2;
    if (choices & 4) {
        settings.set_impedance_attribute("Traffic");
        settings.stops[1].time_window_end = Common::Date_time::from_string("2024-07-01T08:00:00");
    }
    if (choices & 8)
        settings.restriction_attributes.clear();
    task.solve(settings, Dromik::Route_cancel());
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    // The network is written once per process, and later inputs replace only its index files.
    static const Written_network written(describe_small_network());
    static const Index_files forms[] = {
        encode_index(written.layout, {3}), encode_index(written.layout, {3, true, false}),
        encode_index(written.layout, {2}), encode_index(written.layout, {0})};
    if (size == 0)
        return 0;
    static const std::array kept_open{
        written.database->open<Geodatabase::Table>("Roads_Profiles"),
        written.database->open<Geodatabase::Table>("Roads_TimeZones")};
    // All files are written anew from an undamaged form, so no damage carries over between inputs.
    // This must precede the opening of the network below.
    write_index_files(damage(forms[data[0] % 4], {data + 1, size - 1}),
                      written.database->get_file(), written.description.name);
    // Damaged files may be refused with these exceptions. Others escape, and the fuzzer reports
    // them as crashes.
    try {
        solve(Dromik::Route_task(std::make_shared<Geodatabase::Transportation_network>(
                  written.database, written.network->get_definition())),
              data[0] / 4);
    } catch (const Common::Exception&) {
    } catch (const std::runtime_error&) {
    }
    return 0;
}
