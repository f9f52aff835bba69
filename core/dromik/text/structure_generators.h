#pragma once

#include "core/dromik/text/text_generator.h"

#include <map>

// The generators that a rule's syntax stands for, and those that only arrange other texts.
namespace Vorl_runtimecore::Dromik {

// These say whether a generator without text succeeds.
struct Allow_empty {
    static constexpr bool succeeds_without_text = true;
};
struct Restrict_empty {
    static constexpr bool succeeds_without_text = false;
};

// What a generator writes, whether it succeeds or not: one that fails writes nothing.
std::string text_of(const Text_generator& generator, const Text_generator::Context& context);

// A Token_generator is a generator whose text depends on what is being worded.
template <class Policy>
class Token_generator : public Text_generator {
public:
    bool generate(const Context& context, std::string& text) const override {
        text = get_text_(context);
        return Policy::succeeds_without_text || !text.empty();
    }
    Result_type get_result_type() const final { return Result_type::token; }

private:
    virtual std::string get_text_(const Context& context) const = 0;
};

using Text_token = Token_generator<Restrict_empty>;

class Constant_generator final : public Text_generator {
public:
    explicit Constant_generator(std::string_view text) : text_(text) {}

    bool generate(const Context&, std::string& text) const override {
        text = text_;
        return true;
    }
    Result_type get_result_type() const override { return Result_type::constant; }

private:
    std::string text_;
};

// A Sequence_generator joins the texts of its children. It has none if a child fails, or if there
// are tokens among them and all of these are empty.
template <class Policy>
class Sequence_generator final : public Text_generator {
public:
    explicit Sequence_generator(std::vector<Shared_generator> children)
        : children_(std::move(children)) {}

    bool generate(const Context& context, std::string& text) const override;
    Result_type get_result_type() const override { return Result_type::sequence; }

private:
    std::vector<Shared_generator> children_;
};

// A Lookup_generator words a key by a table. A key without an entry stands for itself.
class Lookup_generator final : public Text_token {
public:
    using Table = std::map<std::string, Shared_generator>;

    Lookup_generator(Shared_generator key, Table values)
        : key_(std::move(key)), values_(std::move(values)) {}

private:
    std::string get_text_(const Context& context) const override;

    Shared_generator key_;
    Table values_;
};

// A Select_token is its first alternative if that has text, and else its second.
class Select_token final : public Text_generator {
public:
    Select_token(Shared_generator first, Shared_generator second)
        : first_(std::move(first)), second_(std::move(second)) {}

    bool generate(const Context& context, std::string& text) const override;
    Result_type get_result_type() const override { return Result_type::token; }

private:
    Shared_generator first_;
    Shared_generator second_;
};

// A First_upper_token capitalises a text, in any script and whatever the process locale.
class First_upper_token final : public Text_token {
public:
    explicit First_upper_token(Shared_generator inner) : inner_(std::move(inner)) {}

private:
    std::string get_text_(const Context& context) const override;

    Shared_generator inner_;
};

} // namespace Vorl_runtimecore::Dromik
