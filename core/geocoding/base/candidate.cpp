#include "core/geocoding/base/candidate.h"

#include "core/common/ascii.h"
#include "core/common/exception.h"
#include "core/geometry/model/point.h"

#include <cmath>
#include <stdexcept>

namespace Vorl_runtimecore::Geocoding {

namespace {

[[noreturn]] void throw_incomplete_candidate() {
    throw Common::Internal_error_exception("", Common::Library::geocoding);
}

} // namespace

// A Record_access keeps the row bound while the candidate's record is read. Accesses nest when a
// computed value asks for a coordinate, and without end when the geometry itself does.
class Candidate::Record_access {
public:
    explicit Record_access(Candidate& candidate)
        : candidate_(candidate), binds_(!candidate.use_original_values_) {
        constexpr int max_nesting = 16;
        if (!candidate.record_ || (binds_ && !candidate.row_) ||
            candidate.open_accesses_ == max_nesting)
            throw_incomplete_candidate();
        if (binds_)
            candidate.set_data();
        ++candidate.open_accesses_;
    }
    Record_access(const Record_access&) = delete;
    Record_access& operator=(const Record_access&) = delete;

    ~Record_access() {
        if (--candidate_.open_accesses_ == 0 && binds_)
            candidate_.reset_data();
    }

    Database_record* operator->() const { return candidate_.record_.get(); }

private:
    Candidate& candidate_;
    bool binds_;
};

std::shared_ptr<Geometry::Geometry> Candidate::get_geometry() {
    return cached_geometry_().clone();
}

bool Candidate::has_geometry() {
    if (!geometry_ && record_) {
        const Record_access record(*this);
        record->get_geometry(geometry_);
    }
    return geometry_ != nullptr;
}

void Candidate::clear_values() {
    geometry_.reset();
    properties_.clear();
}

std::shared_ptr<Candidate> Candidate::get_source_candidate(std::size_t index) const {
    if (index >= sources_.size())
        throw std::out_of_range("Candidate index is out of range");
    return sources_[index];
}

void Candidate::set_data(const Candidate& other) {
    if (row_)
        row_->set_data(other.original_record_, this);
}

void Candidate::reset_data() {
    if (row_)
        row_->set_data(nullptr, nullptr);
}

void Candidate::get_value(std::size_t index, Variant& out) {
    const Record_access record(*this);
    if (index == geometry_index) {
        std::shared_ptr<Geometry::Geometry> geometry;
        record->get_geometry(geometry);
        out = Variant(std::move(geometry));
    } else {
        std::wstring text;
        record->get_value(index, text);
        out = Variant(std::move(text));
    }
}

bool Candidate::get_property(const std::string& name, Variant& out) {
    if (properties_.get_property(name, out))
        return true;

    constexpr std::string_view component_prefix = "component_score.";
    const auto is = [&](std::string_view other) {
        return Common::Ascii::equals_ignoring_case(name, other);
    };
    if (Common::Ascii::starts_with_ignoring_case(name, component_prefix))
        out = component_score_(std::string_view(name).substr(component_prefix.size()));
    else if (is("Match_addr"))
        out = Variant(text_);
    else if (is("Score"))
        out = Variant(score_ * 100);
    else if (is("X"))
        out = Variant(coordinate_(Coordinate::x));
    else if (is("Y"))
        out = Variant(coordinate_(Coordinate::y));
    else if (is("Z"))
        out = Variant(coordinate_(Coordinate::z));
    return !is("Shape");
}

void Candidate::set_property(const std::string& name, Variant value) {
    if (Common::Ascii::equals_ignoring_case(name, "Match_addr"))
        text_ = value.to_wstring();
    else if (Common::Ascii::equals_ignoring_case(name, "Score"))
        score_ = value.to_double();
    else
        properties_.set_property(name, std::move(value));
}

const Geometry::Geometry& Candidate::cached_geometry_() {
    if (!has_geometry())
        throw_incomplete_candidate();
    return *geometry_;
}

double Candidate::coordinate_(Coordinate coordinate) {
    const auto* point = dynamic_cast<const Geometry::Point*>(&cached_geometry_());
    if (!point)
        return 0;
    return coordinate == Coordinate::x   ? point->get_x()
           : coordinate == Coordinate::y ? point->get_y()
                                         : point->get_z();
}

Variant Candidate::component_score_(std::string_view name) const {
    for (const Component_score_info& component : component_scores_) {
        if (Common::Ascii::equals_ignoring_case(component.name, name))
            return Variant(std::floor(component.score * 10000 + 0.5) / 100);
    }
    return {};
}

} // namespace Vorl_runtimecore::Geocoding
