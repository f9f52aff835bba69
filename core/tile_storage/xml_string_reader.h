#pragma once

#include "core/common/ascii.h"

#include <map>
#include <string>
#include <string_view>

namespace Vorl_runtimecore::Tile_storage {

// The texts of a document's leaf elements by their paths, which ignore letter case.
using Xml_properties = std::map<std::string, std::string, Common::Case_independent_less>;

// Flattens a small XML document: <a><b>1</b><c>2</c></a> gives "/a/b" and "/a/c".
//
// From the first child of an element whose name comes again, all its children are numbered with one
// counter: <a><b/><b/><c/></a> gives "/a/b/0", "/a/b/1" and "/a/c/2". Attributes are ignored, and
// so is text beside child elements; a leaf's text is not trimmed.
class Xml_string_reader {
public:
    // Replaces `properties`. False for a malformed document, with the leaves before the fault kept.
    static bool parse_xml(std::string_view text, Xml_properties& properties);
};

} // namespace Vorl_runtimecore::Tile_storage
