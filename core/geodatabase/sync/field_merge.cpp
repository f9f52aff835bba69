/*
 * Merges a row from the service into the stored versions of the same row here, field by field.
 * Each field is compared in the service's row, in the version from which the edits started and in
 * the versions that an unanswered upload may have sent. Fields that only others have changed are
 * written into the old and the present version alike, so that they do not look like edits made
 * here. Fields changed on both sides keep their values here, and the row is held if the disputed
 * value may have been sent already.
 */
#include "core/geodatabase/sync/field_merge.h"

#include "core/geodatabase/database/database.h"
#include "core/geodatabase/sync/change_history.h"
#include "core/geodatabase/sync/entered_fields.h"
#include "core/geodatabase/sync/undone_edits.h"

namespace Vorl_runtimecore::Geodatabase {

void Field_merge::take_other_fields(const Cursor& theirs, std::int64_t row, std::int64_t former) {
    const auto present = find_version(local_, definition_, row, latest_moment);
    // A row that is deleted here, or has no newer version than `former`, has no edits to merge.
    if (!present || *present == former)
        return;
    Cursor own = query_version(table_, *present), before = query_version(table_, former);
    if (!own.next() || !before.next())
        return;
    const std::vector<std::int64_t> sent = versions_without_answer_(row);
    const Row_copier::Names changed = fields_of_(sent, before, false),
                            from_here = fields_of_(sent, theirs, true);
    Row_copier::Names taken, unsent, disputed;
    for (const std::string& name : entered_fields(definition_, theirs.describe())) {
        const Row_value former_value(before[name], {});
        // A value that one of the sent versions had has come from here, and one that equals the
        // former value was not changed by others.
        if (from_here.contains(name) || Row_value(theirs[name], {}) == former_value)
            continue;
        const bool is_theirs = Row_value(own[name], {}) == former_value ||
                               takes_back_sent_value(local_, definition_, former, *present, name);
        (is_theirs ? taken : disputed).insert(name);
    }
    remember_disputed_values(local_, definition_, former, disputed);
    const Row_copier::Names unchanged = fields_of_(sent, own, true);
    if (std::ranges::any_of(disputed, [&](const auto& name) { return unchanged.contains(name); }))
        held_.hold_disputed_row(definition_, row, false); // they may have seen it
    // Disputed fields have been dealt with by now; what follows only copies values.
    if (taken.empty())
        return;
    replaced_.note(theirs, row, &taken);
    std::ranges::set_difference(taken, changed, std::inserter(unsent, unsent.end()), iless());
    std::set<std::int64_t> versions(sent.begin(), sent.end());
    versions.insert({former, *present});
    // Say A and B were 1, A became 2 here and B became 5 at the service. The present version then
    // has A 2 and B 5 and the former one A 1 and B 5, so only A still differs. A sent version gets
    // just the fields that it and the other sent ones had left alone.
    for (const std::int64_t version : versions) {
        const Row_copier::Names& fields = version == former || version == *present ? taken : unsent;
        if (!fields.empty())
            copy_(theirs, version, fields);
    }
    remember_former_values(local_, definition_, former);
}

void Field_merge::take_fields_of_new_row(const Cursor& theirs, std::int64_t row,
                                         std::int64_t first) {
    const auto present = find_version(local_, definition_, row, latest_moment);
    Cursor entered = query_version(table_, first);
    if (!present || !entered.next())
        return;
    std::vector<std::int64_t> versions =
        versions_between(local_, definition_, row, moment_.to_julian_date(), latest_moment);
    // A field counts as changed if any later version differs from `first`, even if the present one
    // has the first value again.
    const Row_copier::Names changed = fields_of_(versions, entered, false);
    Row_copier::Names taken;
    for (const std::string& name : entered_fields(definition_, theirs.describe())) {
        if (!changed.contains(name) && Row_value(theirs[name], {}) != Row_value(entered[name], {}))
            taken.insert(name);
    }
    Cursor own = query_version(table_, *present);
    if (own.next()) {
        const Row_copier::Names from_here = fields_of_(versions, theirs, true),
                                sent = fields_of_(versions_without_answer_(row), own, true);
        // The present value was sent, yet the service has one that no version here had, so
        // somebody else's has replaced it.
        if (std::ranges::any_of(changed, [&](const std::string& name) {
                return sent.contains(name) && !from_here.contains(name);
            }))
            held_.hold_disputed_row(definition_, row, false);
    }
    if (taken.empty())
        return;
    replaced_.note(theirs, row, &taken);
    versions.push_back(first);
    for (const std::int64_t version : versions)
        copy_(theirs, version, taken);
}

void Field_merge::copy_(const Cursor& theirs, std::int64_t version,
                        const Row_copier::Names& fields) {
    Row_copier copier(table_, theirs, Row_copier::Mode::update_version,
                      Row_copier::Pace::row_by_row, fields);
    copier.copy_row(version);
    copier.finish();
}

// Those of the row that uploads may have brought to the service since the last answer.
std::vector<std::int64_t> Field_merge::versions_without_answer_(std::int64_t row) const {
    // Without versions fields_of_ finds no fields, so no value passes for a sent one and no row is
    // held.
    if (!is_unanswered_)
        return {};
    const Common::Date_time upload =
        local_.get_last_upload_time_(definition_.get_name(), Difference_from::last_upload);
    return versions_between(local_, definition_, row, moment_.to_julian_date(),
                            upload.to_julian_date());
}

// Those that have the same value as the row in any of these versions, or another one.
Row_copier::Names Field_merge::fields_of_(const std::vector<std::int64_t>& versions,
                                          const Cursor& row, bool is_same) const {
    Row_copier::Names fields;
    const std::vector<std::string> names = entered_fields(definition_, row.describe());
    for (const std::int64_t version : versions) {
        Cursor own = query_version(table_, version);
        if (!own.next())
            continue;
        for (const std::string& name : names) {
            // One matching version is enough. With versions that have 1 and 2 and a row that has
            // 1, the field is in the result for either value of `is_same`.
            if ((Row_value(own[name], {}) == Row_value(row[name], {})) == is_same)
                fields.insert(name);
        }
    }
    return fields;
}

} // namespace Vorl_runtimecore::Geodatabase
