// Any input is the ".loc" file of a locator of streets, which gives it its properties, or makes it
// a composite that may name the other locators in its folder.

#include "sample_data/locator/fuzz/hamlet.h"
#include "testing/temporary_folder.h"

using namespace Sample_data::Locator;

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const Testing::Temporary_folder folder;
    [[maybe_unused]] static const std::string composite = write_locators(folder.path(), hamlet());
    const std::string path = folder.write("streets.loc", std::string(data, data + size));
    allowing_refusal([&] { ask_about_hamlet(*Geocoding::Geocoder::create(path), false); });
    return 0;
}
