#pragma once

#include <filesystem>
#include <string>
#include <string_view>

namespace Testing {

// A fresh folder that is removed, with all it holds, when the object goes.
class Temporary_folder {
public:
    Temporary_folder();
    ~Temporary_folder();
    Temporary_folder(const Temporary_folder&) = delete;
    Temporary_folder& operator=(const Temporary_folder&) = delete;

    const std::filesystem::path& path() const { return path_; }

    // The path of `name` inside the folder, whether it exists or not.
    std::string file(std::string_view name) const { return path_ / name; }

    // Writes `bytes` to `name`, making the folders on the way, and returns its path.
    std::string write(std::string_view name, std::string_view bytes) const;

private:
    std::filesystem::path path_;
};

// The whole of a file. Throws std::runtime_error when it cannot be opened.
std::string read_file(const std::filesystem::path& path);

} // namespace Testing
