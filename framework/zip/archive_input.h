#pragma once

#include <unzip.h>

// The file functions for minizip to read an archive with.
//
// It reads field by field, and goes back and forth between the list of entries and their data.
// Through stdio, each such step costs system calls; these keep a piece of both places in memory.
zlib_filefunc64_def archiveInputFunctions();
