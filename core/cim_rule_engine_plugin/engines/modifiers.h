#pragma once

// Modifiers are the parts that are drawn around a symbol's central icon. Each of these steps reads
// an upper-case code, and appends the key of its modifier if the code calls for one.

#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

using Modifier_step = void (*)(std::string_view sic, std::vector<std::string>& ids);

// The identity whose frame is drawn: 'F'riend, 'H'ostile, 'N'eutral or 'U'nknown; '-' stays.
char replace_second_character(char identity);

void add_mobility(std::string_view sic, std::vector<std::string>& ids);
void add_damaged(std::string_view sic, std::vector<std::string>& ids);
void add_task_force(std::string_view sic, std::vector<std::string>& ids);
void add_feint_dummy(std::string_view sic, std::vector<std::string>& ids);
void add_head_quarters(std::string_view sic, std::vector<std::string>& ids);
void add_installation(std::string_view sic, std::vector<std::string>& ids);

// The letter of an exercise, a joker or a faker.
void add_frame_modifier(std::string_view sic, std::vector<std::string>& ids);

// The size of the unit: above a frame, along a line, around an area.
void add_echelon(std::string_view sic, std::vector<std::string>& ids);
void add_line_echelon(std::string_view sic, std::vector<std::string>& ids);
void add_area_echelon(std::string_view sic, std::vector<std::string>& ids);

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
