/*
 * Chooses the datum shift between two geographic systems and builds it from at most two engine
 * transformations. One shared instance parses the deployment's file into sorted records, which
 * look_up searches in both directions. A second table, under its own mutex, answers Lookup and
 * learns through Register; it asks the first instance whether a file was loaded before it fills in
 * the fixed choices. Both keep signed codes, not engine objects, and shift_of turns a record into
 * a composite for each request.
 */
#include "core/geometry/references/default_transformations.h"

#include "core/common/ascii.h"
#include "core/geometry/model/geometry_exception.h"
#include "core/geometry/references/geographic_transformation_impl.h"
#include "core/geometry/references/object_cache_table.h"
#include "core/geometry/references/spatial_reference.h"
#include "core/pe_rs/facade/factory.h"

#include <charconv>
#include <filesystem>
#include <fstream>
#include <mutex>

namespace Vorl_runtimecore::Geometry {
namespace {

using Shift_record = Geog_tran_defaults::Geog_tran_record;

// Key for both the sort in load_ and the binary search in look_up, which works only while the two
// agree.
std::pair<int, int> systems_of(const Shift_record& record) {
    return {record.from, record.to};
}

// The record's shift, starting at either of its systems.
std::shared_ptr<Composite_geographic_transformation> shift_of(const Shift_record& record,
                                                              int input_wkid) {
    // The composition stops at the first step that is 0, so a lone second step has to move to the
    // front: 0 and -1149 are passed on as 1149 inverted, then 0.
    const int first = record.first_step != 0 ? record.first_step : record.second_step;
    const int second = record.first_step != 0 ? record.second_step : 0;
    return Geog_tran_defaults::create_composition_geo_transform(
        std::abs(first), first < 0, std::abs(second), second < 0, input_wkid != record.from);
}

// Picks the records out of the file, and of all else checks only that the brackets nest.
class Defaults_scanner {
public:
    std::vector<Shift_record> scan(std::string_view text) && {
        char previous = ' ';
        for (const char c : text) {
            // The previous character counts even if take_ skipped it, so that a space between two
            // digits is noticed.
            take_(c, Common::Ascii::is_digit(previous));
            previous = c;
        }
        // Brackets need no check here: take_ refuses open ones outside the braces, so they are
        // closed once braces_ is back at 0.
        require_(braces_ == 0);
        return std::move(records_);
    }

private:
    static void require_(bool condition) {
        if (!condition)
            throw_io_exception("Error parsing gtdefaults.json.");
    }

    void take_(char c, bool after_digit) {
        const bool is_digit = Common::Ascii::is_digit(c);
        // The range from A to z includes the square brackets, which ASCII has between the upper
        // and the lower case. Quotes, colons and white space are dropped here.
        if (!is_digit && !(c >= 'A' && c <= 'z') && c != ',' && c != '.' && c != '{' && c != '}')
            return;
        braces_ += (c == '{') - (c == '}');
        brackets_ += (c == '[') - (c == ']');
        // A nested object would make braces_ 2 and a surplus closing brace -1; both are refused.
        require_(brackets_ >= 0 && (braces_ == 1 || (braces_ == 0 && brackets_ == 0)));

        if (c == '[') {
            number_.clear();
        } else if (c == ']') {
            // The depth falls from 2 to 1 at the end of a record, and from 1 to 0 at the end of
            // the array around the records.
            if (brackets_ == 1)
                end_record_();
        } else if (brackets_ == 2 && c == ',') {
            end_number_();
        } else if (brackets_ == 2) {
            // In "1 2" the 2 comes after a space while number_ already holds the 1, so the file is
            // refused, as it is for a letter or a decimal point within a record.
            require_(is_digit && (number_.empty() || after_digit));
            number_ += c;
        }
    }

    void end_number_() {
        int value = 0;
        const char* text = number_.data();
        // An empty number, as between two commas, and one too large for an int both give an error
        // here. The size test stops a seventh number.
        require_(std::from_chars(text, text + number_.size(), value).ec == std::errc() &&
                 values_.size() < 6);
        values_.push_back(value);
        number_.clear();
    }

    void end_record_() {
        // No comma follows the last number, so the bracket must end it. Values 1188, 0, 1172, 1
        // after the two systems become the steps 1188 and -1172.
        end_number_();
        require_(values_.size() == 6);
        records_.push_back({values_[0], values_[1], values_[3] ? -values_[2] : values_[2],
                            values_[5] ? -values_[4] : values_[4]});
        values_.clear();
    }

    std::int64_t braces_ = 0;
    std::int64_t brackets_ = 0;
    std::string number_;
    std::vector<int> values_;
    std::vector<Shift_record> records_;
};

void check_codes_of(const Shift_record& record) {
    for (const int wkid : {record.from, record.to}) {
        if (!Engine_ptr<PE::PeGeogcs>(PE::PeFactory::geogcs(wkid)))
            throw_io_exception("Bad GCS code in gtdefaults.json.");
    }
    if (!shift_of(record, record.from))
        throw_io_exception("Bad GEOGTRAN codes in gtdefaults.json.");
}

// Between WGS 84, NAD83, NAD27, AGD84, ED50, ETRS89, DHDN, Pulkovo 1942 and CGCS2000. Most of these
// datums share no ground, and so have no shift. RT90 leads to WGS 84 and ETRS89 as it does to
// SWEREF 99, with which they agree. Its older shifts lie 0.3 m off in the north. SAD69 leads to
// SIRGAS 2000 as Brazil has it, not by the mean of all South America.
constexpr Shift_record common_shifts[] = {
    {4326, 4269, 108190, 0},    {4326, 4267, -1172, 0},    {4326, 4230, -1133, 0},
    {4326, 4258, -1149, 0},     {4326, 4284, -15865, 0},   {4326, 4490, 0, 0},
    {4269, 4267, 1188, -1172},  {4269, 4203, 0, 0},        {4269, 4230, 0, 0},
    {4269, 4258, 0, 0},         {4269, 4314, 0, 0},        {4269, 4284, -108190, -15865},
    {4269, 4490, 0, 0},         {4267, 4203, 0, 0},        {4267, 4230, 0, 0},
    {4267, 4258, 0, 0},         {4267, 4314, 0, 0},        {4267, 4490, 0, 0},
    {4203, 4230, 0, 0},         {4203, 4258, 0, 0},        {4203, 4314, 0, 0},
    {4203, 4284, 0, 0},         {4203, 4490, 0, 0},        {4230, 4258, 1133, -1149},
    {4230, 4284, 1133, -15865}, {4230, 4490, 0, 0},        {4258, 4284, 1149, -15865},
    {4258, 4490, 0, 0},         {4314, 4284, 1778, -1310}, {4314, 4490, 0, 0},
    {4124, 4326, 1896, 0},      {4124, 4258, 1895, 1878},  {4618, 4674, 15485, 0},
};

// Two systems in either order.
struct Geog_transform_key {
    int a;
    int b;

    // Equal keys need equal hashes, and the sum doesn't depend on the order. It is taken in 64
    // bits so that it can't overflow.
    std::int64_t get_hash_code() const { return std::int64_t{a} + b; }
    bool equals(const Geog_transform_key& other) const {
        return std::minmax(a, b) == std::minmax(other.a, other.b);
    }
};

struct Quick_ID_table {
    static Quick_ID_table& get_instance() {
        static auto* const instance = new Quick_ID_table; // threads may outlive static objects
        return *instance;
    }

    Quick_ID_table() {
        // For a malformed file this may throw, which leaves the static pointer unset. The next
        // call constructs the table anew, finds no file loaded and takes the fixed choices.
        if (Geog_tran_defaults::has_gt_defaults())
            return;
        for (const Shift_record& record : common_shifts)
            records.add({record.from, record.to}, record);
    }

    std::mutex mutex;
    Object_cache_table<Geog_transform_key, Shift_record> records{64};
};

} // namespace

std::shared_ptr<const Geog_tran_defaults> Geog_tran_defaults::get_instance() {
    static std::mutex mutex;
    static auto& instance = *new std::shared_ptr<Geog_tran_defaults>;
    const std::lock_guard lock(mutex);
    if (!instance) {
        // Stored before loading, so that after an exception later calls find an instance without
        // records instead of reading the file again.
        instance = std::make_shared<Geog_tran_defaults>();
        instance->load_();
    }
    return instance;
}

void Geog_tran_defaults::load_() {
    std::string path = Spatial_reference::get_pedata_folder();
    if (path.empty())
        return;
    if (!path.ends_with('/') && !path.ends_with('\\'))
        path += '/';
    path += "gtdefaults.json";
    std::error_code error;
    if (!std::filesystem::is_regular_file(path, error)) // opening a named pipe would wait
        return;
    std::ifstream file(path, std::ios::binary);
    if (!file)
        return;

    // Parsing, checks and sorting work on a local list; if one of them throws, records_ stays
    // empty and loaded_ false.
    std::vector<Geog_tran_record> records =
        parse(std::string(std::istreambuf_iterator<char>(file), {}));
    if (g_check_gtdefaults_on_load)
        std::ranges::for_each(records, check_codes_of);
    // Stable, so that of several records for the same pair the first in the file wins: lower_bound
    // finds that one.
    std::ranges::stable_sort(records, {}, systems_of);
    records_ = std::move(records);
    loaded_ = true;
}

std::vector<Geog_tran_defaults::Geog_tran_record> Geog_tran_defaults::parse(std::string_view text) {
    return Defaults_scanner().scan(text);
}

std::shared_ptr<Composite_geographic_transformation> Geog_tran_defaults::look_up(int input_wkid,
                                                                                 int output_wkid) {
    if (input_wkid == output_wkid)
        return nullptr;
    const auto instance = get_instance();
    // The direction asked for is tried first, so a file may give each direction its own shift. A
    // match in the second round starts at the output system, and shift_of reverses it.
    for (const std::pair<int, int>& systems :
         {std::pair(input_wkid, output_wkid), std::pair(output_wkid, input_wkid)}) {
        const auto found = std::ranges::lower_bound(instance->records_, systems, {}, systems_of);
        if (found != instance->records_.end() && systems_of(*found) == systems)
            return shift_of(*found, input_wkid);
    }
    return nullptr;
}

std::shared_ptr<Composite_geographic_transformation>
Geog_tran_defaults::create_composition_geo_transform(int first_wkid, bool first_inverse,
                                                     int second_wkid, bool second_inverse,
                                                     bool reverse) {
    const auto composite = Composite_geographic_transformation::create();
    for (const auto& [wkid, inverse] :
         {std::pair(first_wkid, first_inverse), std::pair(second_wkid, second_inverse)}) {
        if (wkid <= 0)
            break;
        Engine_ptr<PE::PeGeogtran> geogtran = engine_geogtran(wkid);
        if (!geogtran)
            return nullptr;
        composite->add(
            std::make_shared<Geographic_transformation_impl>(std::move(geogtran), inverse));
    }
    return reverse ? composite->get_inverse() : composite;
}

std::shared_ptr<Composite_geographic_transformation>
Geog_tran_quick_ID_cache::Lookup(int input_wkid, int output_wkid) {
    Quick_ID_table& table = Quick_ID_table::get_instance();
    std::unique_lock lock(table.mutex);
    const Shift_record* found = table.records.get(Geog_transform_key{input_wkid, output_wkid});
    if (!found)
        return nullptr;
    // Copied because the pointer leads into the table, which another thread may change after the
    // unlock. The engine is then asked without holding up others.
    const Shift_record record = *found;
    lock.unlock();
    return shift_of(record, input_wkid);
}

void Geog_tran_quick_ID_cache::Register(int input_wkid, int output_wkid,
                                        const Composite_geographic_transformation& choice) {
    if (choice.count() > 2)
        return;
    // An empty choice leaves both steps 0, which Lookup later answers with an empty composite, not
    // null.
    int steps[2] = {};
    for (int i = 0; i < choice.count(); ++i) {
        const auto step = choice.get_geog_tran(i);
        if (step->get_ID() == 0) // would be remembered as no shift at all
            return;
        steps[i] = step->is_inverted() ? -step->get_ID() : step->get_ID();
    }

    Quick_ID_table& table = Quick_ID_table::get_instance();
    const Geog_transform_key key{input_wkid, output_wkid};
    const std::lock_guard lock(table.mutex);
    // The key matches in either order, but the record keeps its own direction, from which shift_of
    // tells whether to reverse.
    if (!table.records.get(key))
        table.records.add(key, {input_wkid, output_wkid, steps[0], steps[1]});
}

} // namespace Vorl_runtimecore::Geometry
