#pragma once

#include "core/common/string_resources.h"

#include <memory>
#include <string>

namespace Vorl_runtimecore::Common {

// The process's record of where the runtime is installed and where its resources lie.
//
// Paths are empty until set and are never checked against the file system. They are not guarded:
// set them at start-up, before other threads read them.
class Runtime_environment {
    class Private_key {
        friend Runtime_environment;
        explicit Private_key() = default;
    };

public:
    // The one instance; never null. Safe from any thread.
    static std::shared_ptr<Runtime_environment> query_instance();

    explicit Runtime_environment(Private_key) {}
    Runtime_environment(const Runtime_environment&) = delete;
    Runtime_environment& operator=(const Runtime_environment&) = delete;

    // Unless there is a resource folder already, "resources" inside `path` becomes it.
    void set_install_path(std::string path);

    // Also replaces the three paths that lie inside the resource folder.
    void set_resource_path(std::string path);

    const std::string& install_path() const { return install_path_; }
    const std::string& resource_path() const { return resource_path_; }
    const std::string& shader_path() const { return shader_path_; }

    // The folder that holds a folder for each military symbol dictionary.
    const std::string& default_symbol_dictionary_path() const {
        return default_symbol_dictionary_path_;
    }

    // The file of hydrographic symbol data.
    const std::string& hydrographic_s57_path() const { return hydrographic_s57_path_; }

    const String_resources& string_resources() const { return string_resources_; }

private:
    std::string install_path_;
    std::string resource_path_;
    std::string shader_path_;
    std::string default_symbol_dictionary_path_;
    std::string hydrographic_s57_path_;
    String_resources string_resources_;
};

} // namespace Vorl_runtimecore::Common
