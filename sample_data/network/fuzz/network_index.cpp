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

Index_files damage(Index_files files, std::span<const std::uint8_t> changes) {
    for (; changes.size() >= 4; changes = changes.subspan(4)) {
        std::string& file = std::next(files.begin(), changes[0] % files.size())->second;
        if (file.empty())
            continue;
        const std::size_t place = (changes[1] << 8 | changes[2]) % file.size();
        if (changes[0] >= 250)
            file.resize(place);
        else
            file[place] = char(changes[3]);
    }
    return files;
}

void solve(Dromik::Route_task task, const Description& network, unsigned choices) {
    Dromik::Route_settings settings = task.get_default_settings();
    for (const int junction : {0, 15, 6})
        settings.stops.emplace_back("", Geometry::Point(network.junctions[junction].place));
    settings.point_barriers.emplace_back(Geometry::Point(500'150, 5'900'150));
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
    static const Written_network written(make_random_network(3, 4));
    static const Index_files forms[] = {
        encode_index(written.layout, {3}), encode_index(written.layout, {3, true, false}),
        encode_index(written.layout, {2}), encode_index(written.layout, {0})};
    if (size == 0)
        return 0;
    written.network->close_(); // so that each opening reads the files anew
    write_index_files(damage(forms[data[0] % 4], {data + 1, size - 1}),
                      written.database->get_file(), written.description.name);
    try {
        solve(Dromik::Route_task(Geodatabase::Details::Transportation_network_schema::open(
                  written.database, written.description.name)),
              written.description, data[0] / 4);
    } catch (const Common::Exception&) {
    } catch (const std::runtime_error&) {
    }
    return 0;
}
