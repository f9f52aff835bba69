/*
 * Derived paths are joined once, when a setter runs, so that the getters only hand back stored
 * strings.
 */
#include "core/common/runtime_environment.h"

#include "core/common/stream.h"

namespace Vorl_runtimecore::Common {

std::shared_ptr<Runtime_environment> Runtime_environment::query_instance() {
    static const auto instance = std::make_shared<Runtime_environment>(Private_key());
    return instance;
}

void Runtime_environment::set_install_path(std::string path) {
    install_path_ = std::move(path);
    // A second install path leaves the resource folder where it was: setting "/a" and then "/b"
    // keeps "/a/resources".
    if (resource_path_.empty())
        set_resource_path(File_stream::combine_path(install_path_, "resources"));
}

void Runtime_environment::set_resource_path(std::string path) {
    resource_path_ = std::move(path);
    shader_path_ = File_stream::combine_path(resource_path_, "shaders");
    default_symbol_dictionary_path_ = File_stream::combine_path(resource_path_, "symbols");
    // Reads the symbol path assigned just above, so the two must stay in this order.
    hydrographic_s57_path_ = File_stream::combine_path(default_symbol_dictionary_path_,
                                                       "hydrographic_s57/hydrographic_s57.dat");
}

} // namespace Vorl_runtimecore::Common
