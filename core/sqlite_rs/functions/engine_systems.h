#pragma once

// The projection engine's coordinate systems, as the tables of spatial references show them.

#include "core/pe_rs/objects/object.h"

#include <string>
#include <vector>

namespace Vorl_runtimecore::Sqlite_rs {

// The geographic and projected codes that have a description, ascending.
const std::vector<int>& engine_codes();

// `engine_system` and `parse_system` give null for what the engine does not know. `naming` is the
// authority whose spellings the text may use, or null.
pe_object_ptr engine_system(std::int64_t code);
pe_object_ptr parse_system(const std::string& text, const char* naming = nullptr);

// The engine's code of a parsed system, or else the one its text names; 0 without either.
int identify_system(pe_object_t& system);

// Whether `code` is `known`, or the other code of the same system after a renumbering.
bool is_code_of(const pe_object_t& system, int known, std::int64_t code);

std::string system_authority(const pe_object_t& system);
std::string system_text(const pe_object_t& system);
std::string system_description(const pe_object_t& system, int code);

} // namespace Vorl_runtimecore::Sqlite_rs
