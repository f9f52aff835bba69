#pragma once

#include <optional>

// One view of the registries of projections, parameters and methods (PE_DB_TYPES_OF_REGISTRIES).
// Any other type has no entries.

struct Pe_registry_entry {
    int code;
    const char* name;
    const char* auth_name;
    const char* auth_version;
};

int pe_registry_count(int type);
std::optional<Pe_registry_entry> pe_registry_at(int type, int position);
std::optional<Pe_registry_entry> pe_registry_from_code(int type, int code);
std::optional<Pe_registry_entry> pe_registry_from_name(int type, const char* name);
