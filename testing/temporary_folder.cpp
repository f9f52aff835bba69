/*
 * Gives a test a uniquely named folder under the system's temporary one, and writes and reads
 * whole files byte for byte.
 */
#include "testing/temporary_folder.h"

#include <cerrno>
#include <cstdlib>
#include <fstream>
#include <iterator>
#include <stdexcept>
#include <system_error>

namespace Testing {

Temporary_folder::Temporary_folder() {
    std::string pattern = std::filesystem::temp_directory_path() / "kartix-test-XXXXXX";
    // mkdtemp puts the final name into the pattern itself, which therefore has to be a writable
    // string.
    if (!mkdtemp(pattern.data()))
        throw std::system_error(errno, std::generic_category(), pattern);
    path_ = pattern;
}

Temporary_folder::~Temporary_folder() {
    std::error_code leftovers_harm_no_test;
    std::filesystem::remove_all(path_, leftovers_harm_no_test);
}

std::string Temporary_folder::write(std::string_view name, std::string_view bytes) const {
    const std::filesystem::path target = path_ / name;
    std::filesystem::create_directories(target.parent_path());
    std::ofstream out(target, std::ios::binary);
    // The flush brings out errors that buffering would otherwise hide until the stream closes,
    // where nobody would see them.
    if (!out.write(bytes.data(), std::ssize(bytes)).flush())
        throw std::runtime_error("cannot write " + target.string());
    return target;
}

std::string read_file(const std::filesystem::path& path) {
    std::ifstream in(path, std::ios::binary);
    if (!in)
        throw std::runtime_error("cannot open " + path.string());
    return {std::istreambuf_iterator<char>(in), {}};
}

} // namespace Testing
