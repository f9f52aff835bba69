#pragma once

#include "core/common/json_iterator.h"
#include "core/common/json_object.h"

#include <variant>
#include <vector>

namespace Vorl_runtimecore::Geometry {

// Walks a JSON tree as the tokens that its text would give. Unlike the parser it converts nothing:
// a string is never a number, nor a number a string.
class JSON_document_sequential final : public Common::JSON_iterator {
public:
    // The tree must outlive the walk and stay unchanged. For a root that is no container the first
    // `next_token` throws JSON_parser_invalid_json_start_exception.
    explicit JSON_document_sequential(const Common::JSON_value& root) : value_(&root) {}

    JSON_token next_token() override;
    JSON_token current_token() const override { return token_; }
    void skip_children() override;
    std::string_view current_string_view() const override;
    double current_double_value() const override;
    std::int32_t current_int32_value() const override;
    std::int64_t current_int64_value() const override;
    bool current_bool_value() const override;

private:
    using Members = Common::JSON_object::Iterator;
    using Elements = Common::JSON_array::Iterator;

    JSON_token advance_();
    JSON_token enter_(const Common::JSON_value& value);
    JSON_token leave_();

    template <class Node>
    const Node& current_(bool token_fits) const;

    const Common::JSON_value* value_; // the one entered last
    bool started_ = false;
    JSON_token token_ = JSON_token::none;
    std::vector<std::variant<Members, Elements>> open_containers_;
};

} // namespace Vorl_runtimecore::Geometry
