#pragma once

#include "core/pe_rs/factory/record.h"

// How the factory finds definitions in the databases and registries. `type` may be a family. Each
// returns the single type that it found, or 0; a definition that must not be used counts as found
// and has the status PE_STATUS_DONOTUSE.

// Follows a code change.
int pe_factory_find_by_code(int type, int code, pe_db_record_t& record);
// Follows a synonym of any naming system.
int pe_factory_find_by_synonym(int type, const char* name, pe_db_record_t& record);
int pe_factory_find_by_name(int type, const char* name, pe_db_record_t& record);

// The record of `record_type`, such as metadata, about an object. False too when it is hidden.
bool pe_factory_find_about(int record_type, int type, int code, pe_db_record_t& record);
