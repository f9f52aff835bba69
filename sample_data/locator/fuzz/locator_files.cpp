// Damages the files of a small locator, opens it and asks it. The input's first byte chooses the
// locator and its settings; each four that follow name a file, a place and a new byte.

#include "core/geocoding/locators/vurido_locator.h"
#include "core/geocoding/storage/compound_file_storage.h"
#include "sample_data/locator/fuzz/hamlet.h"

#include <array>

namespace {

using namespace Sample_data::Locator;

using Files = std::array<std::string, 2>; // the configuration and the data

// The locators of coordinates and grid references have no fields. Their data stays an empty
// string, which damage() has to pass over.
Files encode(const Description& description) {
    return {encode_configuration(description),
            description.fields.empty() ? "" : encode_data(description, {.segment_size = 64})};
}

// Takes the files by value, because the originals are kept for the next input. Sizes never change,
// and a rest of fewer than four bytes is ignored.
Files damage(Files files, std::span<const std::uint8_t> changes) {
    for (; changes.size() >= 4; changes = changes.subspan(4)) {
        // The bytes 1, 2, 5, 255 choose the second file and the place 2 * 256 + 5 = 517, modulo
        // its size, and put 255 there. An empty file is skipped, as there is no remainder by zero.
        std::string& file = files[changes[0] % files.size()];
        if (!file.empty())
            file[(changes[1] << 8 | changes[2]) % file.size()] = char(changes[3]);
    }
    return files;
}

std::shared_ptr<Geocoding::Plain_file> as_file(const std::string& bytes) {
    return std::make_shared<Geocoding::Plain_file>(
        std::make_unique<Vorl_runtimecore::Common::Memory_stream>(
            reinterpret_cast<const std::uint8_t*>(bytes.data()), std::ssize(bytes)));
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const Gazetteer region = hamlet();
    static const Files locators[] = {encode(describe_addresses(region.addresses)),
                                     encode(describe_streets(region.sections)),
                                     encode(describe_places(region.places)),
                                     encode(describe_coordinates(true)), encode(describe_grid())};
    if (size == 0)
        return 0;
    const Files files = damage(locators[data[0] % std::size(locators)], {data + 1, size - 1});
    // Refers to the damaged files, which therefore have to outlive the locator. Each call makes a
    // storage of its own.
    const auto open_data = [&] {
        const auto storage = std::make_shared<Geocoding::Compound_file_storage>();
        storage->initialize(as_file(files[1]));
        return storage;
    };
    // The same byte also chose the locator, by its remainder. For example, 148 is 128 + 16 + 4: it
    // takes locator 148 % 5 = 3, the coordinates, preloads dictionaries and asks optimistically.
    // The low four bits alone reach all five remainders, so every locator meets every combination
    // of settings.
    const Geocoding::Geocoder_settings settings{.preload_dictionaries = (data[0] & 16) != 0,
                                                .cache_relations = (data[0] & 32) != 0,
                                                .exclude_redundant_relations = (data[0] & 64) != 0};
    // The locator is made inside the request too, because a damaged configuration may be refused
    // as soon as it is opened.
    allowing_refusal([&] {
        Geocoding::Vurido_locator locator(*as_file(files[0]), open_data, nullptr, settings,
                                          std::make_shared<Geocoding::Locator_family>());
        ask_about_hamlet(locator, data[0] >= 128);
    });
    return 0;
}
