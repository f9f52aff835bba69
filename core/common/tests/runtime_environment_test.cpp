/*
 * Checks how the resource paths are derived from the settings of one environment that all callers
 * share.
 */
#include "core/common/runtime_environment.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Common {
namespace {

TEST(Runtime_environment, resources_follow_the_first_install_folder_until_set_themselves) {
    const auto environment = Runtime_environment::query_instance();
    // Clears a path that may have been set elsewhere in the process, as it would take precedence
    // over the install folder.
    environment->set_resource_path("");
    Runtime_environment::query_instance()->set_install_path("/opt/x/");
    // The first install folder stays in force, so this call changes nothing.
    environment->set_install_path("/opt/y");
    EXPECT_EQ(environment->shader_path(), "/opt/x/resources/shaders");
    EXPECT_EQ(environment->default_symbol_dictionary_path(), "/opt/x/resources/symbols");
    EXPECT_EQ(environment->hydrographic_s57_path(),
              "/opt/x/resources/symbols/hydrographic_s57/hydrographic_s57.dat");

    environment->set_resource_path("/data");
    EXPECT_EQ(environment->default_symbol_dictionary_path(), "/data/symbols");
}

} // namespace
} // namespace Vorl_runtimecore::Common
