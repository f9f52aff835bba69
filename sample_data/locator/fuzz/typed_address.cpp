// Any input is typed into a composite of all kinds of locator: as one line, or, where it has line
// feeds, into its fields. No text may make a request fail.

#include "sample_data/locator/fuzz/hamlet.h"
#include "testing/temporary_folder.h"

#include <sstream>

using namespace Sample_data::Locator;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const Testing::Temporary_folder folder;
    static const auto locator =
        Geocoding::Geocoder::create(write_locators(folder.path(), hamlet()));

    const std::string text(data, data + size);
    std::unordered_map<std::string, std::string> address;
    if (text.find('\n') == std::string::npos) {
        address["SingleLine"] = text;
    } else {
        std::istringstream lines(text);
        for (const char* field : {"Address", "Postcode", "City"})
            std::getline(lines, address[field]);
    }

    const std::vector<std::string> fields{"*"};
    std::vector<Geocoding::Address_candidate> results;
    locator->geocode_address(address, false, size % 2 == 0, &fields, nullptr, nullptr, results);
    for (const Geocoding::Address_candidate& result : results) {
        if (!(result.score >= 0 && result.score <= 100) || result.location->is_empty())
            std::abort();
    }
    return 0;
}
