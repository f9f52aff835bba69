#pragma once

#include "sample_data/locator/description.h"
#include "sample_data/locator/format/encoding.h"

// All of these throw a std::exception for a name that refers to nothing, for what is too large for
// the format, and for a file that cannot be written.
namespace Sample_data::Locator {

// Returns the content of the ".locb" file.
std::string encode_configuration(const Description& description);

// Returns the content of the ".lox" file.
std::string encode_data(const Description& description, const Encoding& encoding = {});

// Writes "<name>.loc", "<name>.locb" and, if there are fields, "<name>.lox" into a folder, which it
// makes if need be. Returns the path of the first.
std::string write_locator(const std::string& folder, const std::string& name,
                          const Description& description, const Encoding& encoding = {});

// Writes "<name>.loc" and returns its path.
std::string write_composite(const std::string& folder, const std::string& name,
                            const Composite& composite);

} // namespace Sample_data::Locator
