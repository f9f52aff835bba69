#pragma once

#include <string>

namespace Testing {

// Writes a small geodatabase like one that a service makes for offline use, without local edits.
//
// Layer 0, "Trees", has points in UTM zone 33 (25833), attachments, editor tracking, two types and
// a renderer. Tree i, from 1 to `trees`, stands at (380000 + 10 i, 5935000); its "Name" is
// "tree i", its "Kind" 1 if i is odd and 2 if not, its "Height" 2 i and "Planted" i days after the
// epoch. "Order" and "Sketch" (a blob) are null.
//
// Table 1, "Visits", refers to trees by "PARENT_OBJECTID" in relationship 0: visits 1 and 2, with
// the "Note" "first" and "second", to tree 2, and visit 3, "third", to tree 1.
void write_survey(const std::string& path, int trees = 6);

// The same in two steps: what the service replies for the trees, and the geodatabase made of it.
std::string reply_with_trees(int trees);
void write_survey(const std::string& path, std::string trees_reply);

} // namespace Testing
