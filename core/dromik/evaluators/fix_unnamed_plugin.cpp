#include "core/dromik/evaluators/fix_unnamed_plugin.h"

#include "core/dromik/model/attribute_units_converter.h"

#include <numeric>
#include <ranges>

namespace Vorl_runtimecore::Dromik {

// A Repair is one pass over the records of a leg.
class Fix_unnamed_plugin::Repair {
public:
    Repair(const Fix_unnamed_plugin& limits, std::vector<Road_names>& names,
           const std::vector<double>& lengths, const Side_roads& side_roads)
        : limits_(limits), names_(names), lengths_(lengths), side_roads_(side_roads),
          count_(int(names.size())) {}

    void run() {
        while (last_named_ < count_ && is_unnamed_(last_named_))
            ++last_named_;
        model_ = last_named_;

        int unnamed = 0; // the records at the start of the gap that have no name at all
        for (int record = last_named_ + 1; record < count_; ++record) {
            const int gap = record - last_named_ - 1;
            if (can_fix_current_names_(record)) {
                unnamed += unnamed == gap && is_unnamed_(record);
            } else if (gap == 0) {
                last_named_ = record;
                if (!have_same_names_(record, model_))
                    model_ = anchor_ = record;
            } else {
                try_fix_unnamed_chain_(record, std::exchange(unnamed, 0));
                record = last_named_;
            }
        }
        if (unnamed > 0 && sum_(last_named_ + 1, count_) < limits_.ending_threshold_ &&
            std::ranges::none_of(std::views::iota(last_named_ + 1, count_),
                                 side_roads_.is_turned_into))
            fill_gap_(last_named_, count_);
    }

private:
    static const std::string& full_(const Road_name& name) {
        return name.get_component(Road_name::full_name);
    }

    bool is_unnamed_(int record) const {
        return std::ranges::all_of(names_[record], &Road_name::is_empty);
    }

    bool have_same_names_(int a, int b) const {
        return std::ranges::equal(names_[a], names_[b], {}, full_, full_);
    }

    // Whether the record has only some of the road's names, and no others.
    bool can_fix_current_names_(int record) const {
        const auto is_same_or_missing = [](const Road_name& own, const Road_name& model) {
            return full_(own).empty() || full_(own) == full_(model);
        };
        return std::ranges::equal(names_[record], names_[model_], is_same_or_missing) &&
               !have_same_names_(record, model_);
    }

    // The gap ends before `end`. If it stays, the scan goes on behind its nameless beginning.
    void try_fix_unnamed_chain_(int end, int unnamed) {
        const bool road_goes_on = have_same_names_(end, model_);
        const auto is_left = [&](int record) {
            return side_roads_.is_road_left(record, last_named_);
        };
        if (road_goes_on && check_unnamed_length_ratio_(end) &&
            std::ranges::none_of(std::views::iota(last_named_ + 1, end), is_left)) {
            fill_gap_(end, end);
            last_named_ = end;
            return;
        }
        last_named_ += unnamed + 1;
        if (!road_goes_on)
            model_ = anchor_ = last_named_;
    }

    bool check_unnamed_length_ratio_(int end) const {
        const double gap = sum_(last_named_ + 1, end);
        if (gap < limits_.middle_threshold_)
            return true;
        int road_end = end;
        while (road_end < count_ && have_same_names_(road_end, end))
            ++road_end;
        return std::min(sum_(anchor_, last_named_ + 1), sum_(end, road_end)) / gap >
               limits_.length_ratio_threshold_;
    }

    void fill_gap_(int source, int end) {
        for (int record = last_named_ + 1; record < end; ++record) {
            for (std::size_t i = 0; i < names_[record].size(); ++i)
                names_[record][i].components[Road_name::full_name] = full_(names_[source][i]);
        }
    }

    double sum_(int first, int end) const {
        return std::accumulate(lengths_.begin() + first, lengths_.begin() + end, 0.0);
    }

    const Fix_unnamed_plugin& limits_;
    std::vector<Road_names>& names_;
    const std::vector<double>& lengths_;
    const Side_roads& side_roads_;
    const int count_;
    int anchor_ = 0; // where the road before the gap begins
    int model_ = 0;  // a record with all its names
    int last_named_ = 0;
};

Fix_unnamed_plugin::Fix_unnamed_plugin(double sensitivity, Attribute_units length_units) {
    const double scale = 0.5 / (sensitivity > 0.5 ? 1 - sensitivity : sensitivity);
    middle_threshold_ = Attribute_units_converter::miles(0.1 * scale).to(length_units);
    ending_threshold_ = Attribute_units_converter::miles(0.00625 * scale).to(length_units);
    length_ratio_threshold_ = 70 * scale;
}

void Fix_unnamed_plugin::update_names(std::vector<Road_names>& names,
                                      const std::vector<double>& lengths,
                                      const Side_roads& side_roads) const {
    Repair(*this, names, lengths, side_roads).run();
}

} // namespace Vorl_runtimecore::Dromik
