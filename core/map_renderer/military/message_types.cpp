/*
 * Builds the table of message types from a folder of JSON descriptions. The loader first gathers
 * the paths of suitable files in a sorted set and only then parses them, so the result doesn't
 * depend on the order in which the system lists a directory.
 */
#include "core/map_renderer/military/message_types.h"

#include "core/common/ascii.h"
#include "core/map_renderer/symbols/rest_json.h"

#include <filesystem>
#include <fstream>
#include <set>

namespace Vorl_runtimecore::Map_renderer {

namespace {

Message_type_info read_message_info_file(const std::filesystem::path& path) {
    std::string text;
    std::ifstream file(path, std::ios::binary);
    // Text has no null byte, so this reads to the end of the file. A file that can't be opened
    // leaves the text empty and gives a blank description.
    std::getline(file, text, '\0');

    Message_type_info info;
    auto parser = Common::JSON_parser::borrowing(text);
    if (text.empty() || !Rest_json::is_at_object(parser))
        return info;
    Rest_json::read_members(parser, [&](std::string_view name) {
        if (name == "type")
            info.type = parser.current_string();
        else if (name == "layerName")
            info.layer_name = parser.current_string();
        else if (name == "renderer" && Rest_json::is_at_object(parser))
            info.renderer = parser.children_as_string();
    });
    return info;
}

} // namespace

Message_types load_message_type_info_files(const std::string& folder) {
    namespace fs = std::filesystem;
    constexpr std::uintmax_t largest_file = 64 << 20;
    std::error_code missing;
    std::set<fs::path> files;
    // With an error code the iterator for a missing folder equals the end, so the loop doesn't
    // run.
    for (const auto& entry : fs::directory_iterator(fs::path(folder) / "messagetypes", missing))
        if (entry.is_regular_file(missing) && entry.file_size(missing) <= largest_file &&
            Common::Ascii::equals_ignoring_case(entry.path().extension().native(), ".json"))
            files.insert(entry.path());

    Message_types types;
    for (const fs::path& file : files) {
        const Message_type_info info = read_message_info_file(file);
        // Assignment, unlike emplace, lets a later path replace an earlier one.
        types[info.type] = info;
    }
    return types;
}

} // namespace Vorl_runtimecore::Map_renderer
