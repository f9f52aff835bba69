#pragma once

#include "core/geocoding/plugins/plugin_support.h"
#include "core/geocoding/plugins/score_calculator.h"

namespace Vorl_runtimecore::Geocoding {

// This method scores its first text against its second, whatever their case, by the equivalency
// table that "CharacterTable" names. What synonyms have put into the first is not substituted
// again.
class Plugin_calculate_score : public Plugin_method {
public:
    void initialize(Property_set& settings, const std::vector<Equivalency_table*>* tables,
                    const Field_positions& fields) override;
    void calculate(Value_buffer* parameters, Property_set* properties, Variant& result) override;

protected:
    virtual double score_(const std::wstring& first, const std::wstring& second,
                          const Advanced_score_calculator::Alias_flags& flags);

    Advanced_score_calculator calculator_;
};

// This method also pairs up the words of the two texts in any order, and gives the better score.
class Plugin_calculate_permutable_score final : public Plugin_calculate_score {
private:
    double score_(const std::wstring& first, const std::wstring& second,
                  const Advanced_score_calculator::Alias_flags& flags) override;
};

} // namespace Vorl_runtimecore::Geocoding
