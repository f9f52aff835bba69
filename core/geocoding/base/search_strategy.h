#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace Vorl_runtimecore::Geocoding {

// A Search_strategy tells a dictionary how far its keys may differ from a typed text, which is
// called the key here, and what each difference costs.
class Search_strategy {
public:
    // This text may stand in the dictionary for `length` characters of the key.
    struct Substitution {
        std::wstring text;
        std::uint32_t length = 0;
        bool operator==(const Substitution&) const = default;
    };

    // A Vector says what is allowed at one position of the key.
    struct Vector {
        std::wstring chars;      // what the dictionary may hold here, without repeats
        bool can_skip = false;   // the key's character may be dropped
        bool can_insert = false; // the dictionary may hold one more character before `chars`
        std::vector<Substitution> substitutions;
    };

    virtual ~Search_strategy() = default;

    // `chars` ascends whenever `can_insert` is set. A position beyond the key throws
    // std::out_of_range.
    virtual void get_search_vector(std::wstring_view key, std::size_t position, Vector& out) = 0;

    // How many errors are allowed once this many characters of the key are matched.
    virtual std::uint32_t get_max_penalty(std::size_t /*count*/) const { return 0; }

    // The characters that may be dropped at the end of a word.
    virtual std::wstring_view get_last_skip_chars() const { return {}; }

    // These are the costs of an extra character, of a wrong one and of a doubled one.
    virtual double get_cost(wchar_t) const { return 1; }
    virtual double get_cost(wchar_t /*typed*/, wchar_t /*stored*/) const { return 1; }
    virtual double get_double_cost(wchar_t) const { return 1; }

    // While this is off, no vector allows skipping or inserting.
    virtual void set_skip_stay(bool) {}

    virtual void set_spelling_sensitivity(double /*sensitivity*/, bool* changed) {
        if (changed)
            *changed = false;
    }

    // Caches keep results under this number. It differs between strategies, and changes whenever
    // the answers may.
    virtual std::uint64_t get_revision() const { return revision_; }

protected:
    void renew_revision_() { revision_ = new_revision_(); }

private:
    // Revisions are even, so a strategy can tell two of its states apart by the lowest bit.
    static std::uint64_t new_revision_();

    std::uint64_t revision_ = new_revision_();
};

// This strategy accepts only the key's own character: its upper case, and then its lower case.
class Exact_search_strategy final : public Search_strategy {
public:
    void get_search_vector(std::wstring_view key, std::size_t position, Vector& out) override;
};

} // namespace Vorl_runtimecore::Geocoding
