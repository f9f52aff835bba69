// The input is the files of a shapefile, one after another with "<<>>" between them. Every record
// is read, and the indexes are searched.

#include "core/data_sources/shape_file.h"

#include <unistd.h>

#include <filesystem>
#include <fstream>

namespace {

using namespace Vorl_runtimecore;
using namespace Vorl_runtimecore::Data_sources::Shape_file;

// The library's errors are the right answer to damage.
void attempt(const auto& work) {
    try {
        work();
    } catch (const Common::Exception&) {
    } catch (const std::runtime_error&) {
    }
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto folder =
        std::filesystem::temp_directory_path() / ("fuzz_shape_file_" + std::to_string(getpid()));
    std::filesystem::create_directories(folder);
    std::string_view rest(reinterpret_cast<const char*>(data), size);
    for (const char* name : {"a.shp", "a.shx", "a.dbf", "a.sbn", "a.sbx", "a.cpg"}) {
        const std::string_view content = rest.substr(0, rest.find("<<>>"));
        std::ofstream(folder / name, std::ios::binary) << content;
        rest.remove_prefix(std::min(rest.size(), content.size() + 4));
    }
    attempt([&] {
        Shape_file file;
        if (!file.open(folder / "a.shp"))
            return;
        for (std::int32_t record = 0; record < file.get_row_count(); ++record) {
            attempt([&] { file.get_field_values(record); });
            attempt([&] { file.get_field_values_vector(record); });
        }
        file.describe();
        file.search_index(Index::spatial, {{std::make_shared<Geometry::Envelope>(1, 0, 210, 9),
                                            Constraint::match}});
    });
    std::filesystem::remove_all(folder);
    return 0;
}
