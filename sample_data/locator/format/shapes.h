#pragma once

#include "sample_data/locator/description.h"
#include "sample_data/locator/format/storages.h"

namespace Sample_data::Locator {

// Returns the numbers of the records in an order in which neighbouring shapes stay together.
Words order_by_place(std::span<const Record> records);

// Encodes the geometry storage of the field with this number in the data file's list.
std::string encode_shapes(std::span<const Shape* const> shapes, const Geometry_format& format,
                          std::size_t field, const Encoding& encoding);

} // namespace Sample_data::Locator
