#pragma once

#include "sample_data/locator/format/storages.h"

// The searchable structures of a data file, as the words of a compressed storage.
namespace Sample_data::Locator {

// Lays out a tree of characters. The keys are sorted and distinct, and there is at least one.
Words lay_out_tree(std::span<const std::wstring> keys);

// Lays out, for each id, the ascending ids that it is linked to.
Words lay_out_links(std::span<const Words> links);

// Lays out sorted and distinct tuples of `length` keys, at least two. A tuple's value is its place.
Words lay_out_tuples(std::span<const Words> tuples, std::size_t length,
                     std::size_t first_key_count);

} // namespace Sample_data::Locator
