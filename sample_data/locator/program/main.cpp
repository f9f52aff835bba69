// Makes the locators of an OpenStreetMap extract.

#include "sample_data/locator/osm/osm_locators.h"

#include <iostream>

int main(int count, char** arguments) {
    using namespace Sample_data;
    // The count is checked first, as there is only an `arguments[1]` to look into once it is
    // right. A leading dash, as in "--help", brings up the usage rather than a folder of that
    // name.
    if ((count != 2 && count != 3) || arguments[1][0] == '-') {
        std::cerr << "Usage: make_locators <folder> [<extract.osm.pbf>]\n"
                     "Without an extract it takes the town that comes with the sources.\n";
        // Misuse ends with 2, and a failure while reading or writing with 1.
        return 2;
    }
    try {
        const Locator::Gazetteer gazetteer = Locator::gather(
            Osm::read_extract(count == 3 ? arguments[2] : Osm::town_extract_path()));
        const std::string path = Locator::write_locators(arguments[1], gazetteer);
        std::cout << path << ": " << gazetteer.addresses.size() << " addresses, "
                  << gazetteer.sections.size() << " street sections, " << gazetteer.places.size()
                  << " places\n";
        return 0;
    } catch (const std::exception& error) {
        std::cerr << error.what() << '\n';
        return 1;
    }
}
