/*
 * Hands out room for classes in steps of 500, each paid for with one part of a pool of 400 that
 * all renderers share.
 */
#include "core/map_renderer/renderers/kept_classes.h"

#include "core/common/report.h"

namespace Vorl_runtimecore::Map_renderer {

namespace {

constexpr std::size_t step = 500;
constinit Common::Shared_room room_for_steps(200'000 / step); // of all renderers together

} // namespace

bool Kept_classes::fits_beside(std::size_t count) {
    // Counts below 500 need no part. At 500, 500 / 500 = 1 exceeds the 0 parts held, so one is
    // taken.
    if (is_full_ || count / step <= parts_.size())
        return !is_full_;
    Common::Shared_room::Part part;
    if (count < most)
        part = room_for_steps.take(1);
    // A part left empty, at the limit or by a drained pool, closes this for good.
    is_full_ = !part;
    if (part)
        parts_.push_back(std::make_shared<Common::Shared_room::Part>(std::move(part)));
    return !is_full_;
}

void Kept_classes::report_lack(const std::string& field, std::size_t kept) const {
    if (is_full_)
        Common::report(
            "A renderer has more classes by \"%s\" than there is room for. The first %zu "
            "are shown.",
            field.c_str(), kept);
}

} // namespace Vorl_runtimecore::Map_renderer
