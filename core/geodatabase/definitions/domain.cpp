/*
 * Tests values against a list of codes or a span between two bounds, and carries such rules to and
 * from XML. Validity tests and the setters of bounds check the value's type first, so what they
 * compare is of one type. The base class writes and reads the elements that both kinds share, and
 * each kind puts its own after them; reading relies on the order of writing. Copying from another
 * domain also starts in the base class, which refuses the other kind before a derived class casts.
 */
#include "core/geodatabase/definitions/domain.h"

#include "core/common/ascii.h"
#include "core/common/sqlite_exceptions.h"
#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/names.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <algorithm>
#include <limits>

#include <set>

namespace Vorl_runtimecore::Geodatabase {

namespace {

// By the policies' numbers; the last stands for any unknown text too.
constexpr std::string_view merge_policy_texts[] = {"vorlMPTSumValues", "vorlMPTAreaWeighted",
                                                   "vorlMPTDefaultValue"};
constexpr std::string_view split_policy_texts[] = {"vorlSPTGeometryRatio", "vorlSPTDuplicate",
                                                   "vorlSPTDefaultValue"};

// Searches the first two texts only, so a miss ends at index 2, the default value policy:
// "vorlSPTDuplicate" gives 1, an unknown text gives 2.
int policy_number(const std::string_view (&texts)[3], const std::string& text) {
    return int(std::find(texts, texts + 2, text) - texts);
}

template <class T>
std::pair<Row_value, Row_value> limits_of() {
    // Uses lowest() and not min(), which for float and double is the smallest positive normal
    // number and would shut out zero and the negatives.
    return {Row_value(std::numeric_limits<T>::lowest()), Row_value(std::numeric_limits<T>::max())};
}

std::pair<Row_value, Row_value> whole_range(Value_type type) {
    switch (type) {
    case Value_type::int16:
        return limits_of<std::int16_t>();
    case Value_type::int32:
        return limits_of<std::int32_t>();
    case Value_type::int64:
        return limits_of<std::int64_t>();
    case Value_type::float32:
        return limits_of<float>();
    case Value_type::float64:
        return limits_of<double>();
    case Value_type::date:
        return {Row_value(Common::Date_time::from_julian_date(0)),
                Row_value(Common::Date_time::from_string("9999-12-31T23:59:59"))};
    // The Range_domain constructor and check_bound_ both rely on this throw to refuse types that
    // have no span.
    default:
        throw Invalid_type_for_domain_exception("", this_library);
    }
}

// False for a NaN.
bool at_most(const Row_value& a, const Row_value& b) {
    // A test written as !(b < a) would let a NaN through, since it is neither less than nor equal
    // to anything.
    return a < b || a == b;
}

} // namespace

void Domain::assign_(const Domain& other) {
    // Comes before any change, so a refused call leaves this domain as it was, and the overrides
    // can cast the other to their own class.
    if (other.get_item_type() != get_item_type())
        throw Wrong_item_type_exception("", this_library);
    description_ = other.description_;
    field_type_ = other.field_type_;
}

void Domain::check_type_(const Row_value& value) const {
    // The match is exact: an int32 domain refuses an int16 value instead of widening it.
    if (value.get_type() != field_type_)
        throw Common::Sqlite_mismatch_exception("", this_library);
}

bool Domain::has_same_head_(const Domain& other) const {
    return equal_dsid(get_dataset_id(), other.get_dataset_id()) &&
           field_type_ == other.field_type_ && description_ == other.description_ &&
           merge_policy_ == other.merge_policy_ && split_policy_ == other.split_policy_;
}

void Domain::write_head_(Xml_writer& writer) const {
    // Reading takes what follows the last dot, unless the name is quoted.
    const bool survives = unqualify(get_name()) == get_name();
    // A name such as a.b would come back as b, so it is written quoted.
    writer.add_element("DomainName", survives ? get_name() : quote_name(get_name()));
    writer.start_element("FieldType");
    write_fieldtype_text(writer, field_type_);
    writer.add_end_element("FieldType");
    writer.add_element("MergePolicy", merge_policy_texts[int(merge_policy_)]);
    writer.add_element("SplitPolicy", split_policy_texts[int(split_policy_)]);
    writer.add_element("Description", description_);
    writer.add_empty_element("Owner");
}

void Domain::read_head_(Xml_reader& reader) {
    // These calls follow the order in which write_head_ puts out the elements, so the two must
    // change together.
    set_name(unqualify(reader.read_string("DomainName")));
    field_type_ = read_fieldtype_from_text(reader.read_string("FieldType"));
    merge_policy_ =
        Merge_policy(policy_number(merge_policy_texts, reader.read_string("MergePolicy")));
    split_policy_ =
        Split_policy(policy_number(split_policy_texts, reader.read_string("SplitPolicy")));
    description_ = reader.read_string("Description");
    reader.skip_element("Owner");
}

void Coded_value_domain::add_code(const Row_value& code, std::string name) {
    // Checks the type as well as looking for the code, so a code of another type throws before any
    // search.
    if (is_valid(code))
        throw Duplicate_code_exception("", this_library);
    codes_.emplace_back(code, std::move(name));
}

void Coded_value_domain::delete_code(const Row_value& code) {
    // The result is the number of entries removed, so zero means that the code was not listed.
    if (std::erase_if(codes_, [&](const auto& entry) { return entry.first == code; }) == 0)
        throw Missing_code_exception("", this_library);
}

void Coded_value_domain::add_new_codes(Codes codes) {
    // Unlike Row_value's own order, this tells texts apart by their letter case.
    const auto comes_before = [](const Row_value& a, const Row_value& b) {
        return a.get_type() == Value_type::string ? a.as<std::string>() < b.as<std::string>()
                                                  : a < b;
    };
    // With this set, a new code needs no search through the whole list, as it would in add_code.
    std::set<Row_value, decltype(comes_before)> known(comes_before);
    for (const auto& entry : codes_)
        known.insert(entry.first);
    for (auto& entry : codes) {
        // Must precede the insert: comes_before looks only at the type of its left value and reads
        // the right one as the same.
        check_type_(entry.first);
        // The set takes a copy of the code, so the entry can still be moved. The first name wins
        // for a repeated code: with 1 and 2 listed, adding 2, 3 "x" and 3 "y" appends only 3 "x".
        if (known.insert(entry.first).second)
            codes_.push_back(std::move(entry));
    }
}

bool Coded_value_domain::is_valid(const Row_value& value) const {
    check_type_(value);
    // With no codes listed, no value is valid.
    return std::ranges::any_of(codes_, [&](const auto& entry) { return entry.first == value; });
}

void Coded_value_domain::assign_(const Domain& other) {
    Domain::assign_(other);
    codes_ = static_cast<const Coded_value_domain&>(other).codes_;
}

void Coded_value_domain::write_(Xml_writer& writer, bool is_root) const {
    writer.start_item(Xml_types::CODED_VALUE_DOMAIN, is_root);
    write_head_(writer);
    writer.start_element("CodedValues", "typens:ArrayOfCodedValue");
    for (const auto& [code, name] : codes_) {
        writer.start_element("CodedValue", "typens:CodedValue");
        writer.add_element("Name", name);
        write_value_with_type(writer, "Code", code);
        writer.add_end_element("CodedValue");
    }
    writer.add_end_element("CodedValues");
    writer.add_end_element(Xml_types::CODED_VALUE_DOMAIN);
}

void Coded_value_domain::read_(Xml_reader& reader) {
    reader.move_into_item(Xml_types::CODED_VALUE_DOMAIN);
    read_head_(reader);
    require_xml(reader.is_element_name_equals("CodedValues"));
    reader.for_each_child("CodedValue", [&] {
        require_xml(reader.move_to_inner());
        std::string name = reader.read_string("Name");
        require_xml(reader.is_element_name_equals("Code"));
        // Appends, so codes held before the call stay in the list.
        codes_.emplace_back(read_value_with_type(reader), std::move(name));
        // Undoes move_to_inner, so that the loop goes on from the level of the CodedValue
        // elements.
        reader.move_out_of_inner();
    });
    reader.move_out_of_inner();
}

bool Coded_value_domain::operator==(const Coded_value_domain& other) const {
    // The lists compare entry by entry, so the same codes in another order, or with another shown
    // name, make the domains unequal.
    return get_name() == other.get_name() && has_same_head_(other) && codes_ == other.codes_;
}

Range_domain::Range_domain(std::string name, Value_type type) : Domain(std::move(name), type) {
    std::tie(min_, max_) = whole_range(type);
}

// The constructor refuses types without order too, but read_ takes the type from the XML, so it is
// tested again here.
void Range_domain::check_bound_(const Row_value& value) const {
    check_type_(value);
    whole_range(get_field_type()); // throws for a type without order
}

void Range_domain::set_min_value(const Row_value& value) {
    check_bound_(value);
    // Equal bounds are allowed. The new minimum is held against the present maximum, so moving
    // 0..10 to 20..30 takes set_max_value(30) first; set_min_value(20) would throw.
    if (max_ < value)
        throw Min_max_reversed_exception("", this_library);
    min_ = value;
}

void Range_domain::set_max_value(const Row_value& value) {
    check_bound_(value);
    // The mirror case: moving 20..30 down to 0..10 takes the minimum first.
    if (value < min_)
        throw Min_max_reversed_exception("", this_library);
    max_ = value;
}

bool Range_domain::is_valid(const Row_value& value) const {
    check_bound_(value);
    return at_most(min_, value) && at_most(value, max_);
}

void Range_domain::assign_(const Domain& other) {
    Domain::assign_(other);
    // The bounds are set directly, since the setters would test them against the old ones and
    // could throw for a range that lies beyond.
    min_ = static_cast<const Range_domain&>(other).min_;
    max_ = static_cast<const Range_domain&>(other).max_;
}

void Range_domain::write_(Xml_writer& writer, bool is_root) const {
    writer.start_item(Xml_types::RANGE_DOMAIN, is_root);
    write_head_(writer);
    // The maximum goes first, and read_ takes the two values in this order.
    write_value_with_type(writer, "MaxValue", max_);
    write_value_with_type(writer, "MinValue", min_);
    writer.add_end_element(Xml_types::RANGE_DOMAIN);
}

void Range_domain::read_(Xml_reader& reader) {
    reader.move_into_item(Xml_types::RANGE_DOMAIN);
    read_head_(reader);
    max_ = read_value_with_type(reader);
    // Reading the value leaves the reader on its element, so this step is needed to get on to the
    // minimum.
    reader.skip_element("MaxValue");
    min_ = read_value_with_type(reader);
    reader.skip_element("MinValue", false);
    reader.move_out_of_inner();
}

bool Range_domain::operator==(const Range_domain& other) const {
    return Common::Ascii::equals_ignoring_case(get_name(), other.get_name()) &&
           has_same_head_(other) && min_ == other.min_ && max_ == other.max_;
}

} // namespace Vorl_runtimecore::Geodatabase
