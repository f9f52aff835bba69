#pragma once

#include "core/cim_rule_engine_plugin/engines/military_rule_engine.h"

namespace Vorl_runtimecore::Cim_rule_engine_plugin {

// An appendix engine answers for the codes of one appendix of the standard that have one kind of
// geometry. Codes reach it in upper case; all but the first question only if it has accepted them.
class Appendix_rule_engine {
public:
    explicit Appendix_rule_engine(Cim_rule_engine::Dictionary_data_provider_ptr provider)
        : data_provider_(std::move(provider)) {}
    virtual ~Appendix_rule_engine() = default;

    virtual bool is_symbol_id_valid_for_engine(const std::string& sic) = 0;

    // The keys of the symbol's parts: the central icon, then the modifiers.
    virtual Texts get_json_ids(const std::string& sic) = 0;
    virtual std::string unknown_symbol_json_id() const = 0;

    virtual Geometry::Geometry_type get_geometry_type(const std::string& sic) = 0;

    // By default the plain point, line or area.
    virtual std::string_view get_geometry_conversion_type(const std::string& sic);

    bool has_item(const std::string& key) const;

protected:
    const Cim_rule_engine::Dictionary_data_provider_ptr data_provider_;
};

// The key of the symbol for unknown codes, whose labels are also the default ones.
const char* default_json_id_for(Geometry::Geometry_type type);

// The configurator knows which appendix engines a dictionary needs.
struct Dictionary_configurator {
    // In the order in which they are to be asked; the last accepts every code. None unless the
    // provider's file has the name of a standard.
    static std::vector<std::unique_ptr<Appendix_rule_engine>> configure_dictionary_from_settings(
        const Cim_rule_engine::Dictionary_data_provider_ptr& provider);
};

} // namespace Vorl_runtimecore::Cim_rule_engine_plugin
