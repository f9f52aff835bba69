#pragma once

#include <mutex>

// Held while the factory or its databases are set up or closed.
std::recursive_mutex& pe_database_setup_mutex();
