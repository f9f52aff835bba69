#pragma once

#include "sample_data/locator/format/encoding.h"

#include <span>
#include <string>

namespace Sample_data::Locator {

// An Item is one of the named streams of a data file. Its extension says what it holds.
struct Item {
    std::string name;
    std::string bytes;
};

std::string encode_compound_file(std::span<const Item> items, const Encoding& encoding);

} // namespace Sample_data::Locator
