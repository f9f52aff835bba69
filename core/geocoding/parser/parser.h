#pragma once

#include "core/geocoding/parser/parse_request.h"

namespace Vorl_runtimecore::Geocoding {

// A Parser is the engine of a single locator: it reads addresses with the locator's grammar and
// scores the records that they may mean, and it finds the address of a place.
//
// It serves one request at a time, and its candidates may be used only while it serves no other.
// Geometries are in the locator's spatial reference.
class Parser {
public:
    using Address = std::unordered_map<std::string, std::string>;

    // A longer text is taken for no address, and finds nothing.
    static constexpr std::size_t max_input_length = 1000;

    // Binds the grammar to the data, which may be null, and gives the configuration the data's
    // spatial reference. No other parser may use the configuration.
    Parser(std::shared_ptr<Vurido_configuration> configuration,
           std::shared_ptr<Data_manager> data_manager);

    // Returns the best candidates first. The single-line field wins over the others; without it, a
    // required field that is absent throws Required_field_missing_exception.
    //
    // With `best_only`, lesser candidates are dropped as early as possible. With `exact`, no
    // synonyms and no single words are looked up. `search_extent` may be null.
    std::vector<std::shared_ptr<Candidate>>
    find_address(const Address& address, bool best_only, bool exact,
                 std::shared_ptr<Geometry::Envelope> search_extent);

    // Looks at the records within `radius` of the point, by the reverse-geocoding method of this
    // name, and returns the nearest address within `tolerance`, or null. Throws
    // Reverse_geocoding_not_supported_exception when the locator has no such method.
    std::shared_ptr<Candidate> find_location(const Geometry::Point& point, double radius,
                                             double tolerance, const std::string& method_name);

private:
    void read_properties_();
    void calculate_dictionary_indeces_();
    void set_dictionaries_();
    void disable_inputs_for_unused_dictionaries_();

    // Fills the request's inputs, and returns the symbol that reads them, which may be null.
    Symbol* set_address_(const Address& address, Parse_request& request) const;

    Parser_setup setup_;
};

} // namespace Vorl_runtimecore::Geocoding
