#pragma once

#include "core/geocoding/base/virtual_row.h"

namespace Vorl_runtimecore::Geocoding {

// A Candidate is one match of a search: its score, text and geometry, and the record it came from.
//
// Its values are read from `get_record()`, which is normally the locator's virtual row; the row is
// bound to the original record meanwhile. All candidates of a locator share that row, so only one
// of them may compute at a time. Without the record or the row that it needs, a candidate throws
// Internal_error_exception.
class Candidate final : public Value_buffer, public Property_set {
public:
    // This says how one component of the address matched.
    struct Component_score_info {
        const char* name = ""; // belongs to the grammar
        std::wstring text;
        double score = 0; // from 0 to 1
        double weight = 0;
    };

    // With this index, `get_value` gives the record's geometry.
    static constexpr std::size_t geometry_index = static_cast<std::size_t>(-1);

    // The score runs from 0 to 1.
    double get_score() const { return score_; }
    void set_score(double score) { score_ = score; }
    double get_rank() const { return rank_; }
    void set_rank(double rank) { rank_ = rank; }
    const std::wstring& get_text() const { return text_; }
    void set_text(std::wstring text) { text_ = std::move(text); }
    std::vector<Component_score_info>* get_component_scores() { return &component_scores_; }

    std::shared_ptr<Database_record> get_record() const { return record_; }
    void set_record(std::shared_ptr<Database_record> record) { record_ = std::move(record); }
    std::shared_ptr<Database_record> get_original_record() const { return original_record_; }
    void set_original_record(std::shared_ptr<Database_record> record) {
        original_record_ = std::move(record);
    }
    void set_virtual_row(std::shared_ptr<Virtual_row> row) { row_ = std::move(row); }

    // When set, the record is read without binding the row.
    void use_original_values(bool use) { use_original_values_ = use; }

    // A new clone on each call. The record is asked once, unless a geometry was set.
    std::shared_ptr<Geometry::Geometry> get_geometry();
    bool has_geometry();
    void set_geometry(std::shared_ptr<Geometry::Geometry> geometry) {
        geometry_ = std::move(geometry);
    }

    // Forgets the geometry and the stored properties, before a reuse for another record.
    void clear_values();

    // The sources are the candidates that this one was derived from, such as the two streets of an
    // intersection. An index beyond them throws std::out_of_range.
    void add_source_candidate(std::shared_ptr<Candidate> source) {
        sources_.push_back(std::move(source));
    }
    std::size_t get_source_candidates_count() const { return sources_.size(); }
    std::shared_ptr<Candidate> get_source_candidate(std::size_t index) const;

    // These bind the row, if there is one, to this candidate's properties and to its own or the
    // other's original record, and unbind it.
    void set_data() { set_data(*this); }
    void set_data(const Candidate& other);
    void reset_data();

    // As a Value_buffer, a candidate gives the texts of its record's columns, but counts none.
    std::size_t size() const override { return 0; }
    void get_value(std::size_t index, Variant& out) override;
    const Variant& get_value_ex(std::size_t) override { return Variant::null(); }

    // Behind the stored properties stand "Match_addr", "Score" (from 0 to 100), "X", "Y", "Z" and
    // "component_score.<name>", in any case. Only "Shape" gives false: any other unknown name gives
    // true and leaves `out` as it is.
    bool get_property(const std::string& name, Variant& out) override;

    // "Match_addr" sets the text and "Score" the score, from 0 to 1. Other names are stored.
    void set_property(const std::string& name, Variant value) override;

    // Lists the stored properties only.
    void get_property_keys(std::vector<std::string>& out) const override {
        properties_.get_property_keys(out);
    }

private:
    class Record_access;
    enum class Coordinate { x, y, z };

    const Geometry::Geometry& cached_geometry_();
    double coordinate_(Coordinate coordinate);
    Variant component_score_(std::string_view name) const;

    Property_set_impl properties_;
    std::shared_ptr<Database_record> original_record_;
    std::shared_ptr<Database_record> record_;
    std::shared_ptr<Virtual_row> row_;
    std::vector<Component_score_info> component_scores_;
    std::wstring text_;
    double score_ = 0;
    double rank_ = 0;
    bool use_original_values_ = false;
    int open_accesses_ = 0;
    std::shared_ptr<Geometry::Geometry> geometry_;
    std::vector<std::shared_ptr<Candidate>> sources_;
};

} // namespace Vorl_runtimecore::Geocoding
