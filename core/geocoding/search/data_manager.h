#pragma once

#include "core/geocoding/base/geocoder.h"
#include "core/geocoding/dictionaries/dictionary.h"
#include "core/geocoding/storage/geometry_storage.h"
#include "core/geocoding/storage/relationship.h"

namespace Vorl_runtimecore::Geocoding {

class Stream_factory;

// A Data_manager holds the reference data of one locator. Its lists never change, but what they
// hold serves one thread at a time. An index beyond a list gives null.
class Data_manager {
public:
    virtual ~Data_manager() = default;

    virtual void preload_dictionaries() = 0;

    // The type of a data-source field; unknown when the data does not list the field.
    virtual Value_type get_field_type(std::uint64_t field) const = 0;

    virtual std::size_t num_dictionaries() const = 0;
    virtual std::shared_ptr<Dictionary> get_dictionary(std::size_t index) const = 0;
    virtual std::size_t num_relationships() const = 0;
    virtual std::shared_ptr<Relationship> get_relationship(std::size_t index) const = 0;
    virtual std::size_t num_dictionaries_l2() const = 0;
    virtual std::shared_ptr<Dictionary_l2> get_dictionary_l2(std::size_t index) const = 0;
    virtual std::size_t num_geometry_storages() const = 0;
    virtual std::shared_ptr<Geometry_storage> get_geometry_storage(std::size_t index) const = 0;
    virtual std::size_t num_relationships_reverse() const = 0;
    virtual std::shared_ptr<Relationship_reverse>
    get_relationship_reverse(std::size_t index) const = 0;

    // The bounds of the first geometries, or else the stored boundary, or null.
    virtual std::shared_ptr<Geometry::Envelope> get_envelope() const = 0;
};

// This data manager reads a ".lox" file, which it keeps open.
class Data_manager_impl final : public Data_manager {
public:
    struct Parameters {
        enum class Search_mode : std::uint8_t {
            plain = 0,
            numeric_prefix_only = 1,
            leading_zeros_optional = 2
        };

        std::shared_ptr<Memory_manager> memory_manager; // gets every storage as a consumer
        std::string path;
        std::unordered_map<std::string, std::uint64_t> field_indexes; // of the data-source fields
        std::vector<std::wstring> word_separators;                    // by field; may be short
        std::vector<Search_mode> search_modes;                        // likewise
        bool lazy_dictionaries = false;
        bool cache_relations = false;
        bool exclude_redundant_relations = false;
    };

    // Called once; after a failure the object is of no use. Throws File_not_found_exception,
    // Unsupported_file_format_exception, Invalid_locator_properties_exception for a field that the
    // parameters do not name, and std::runtime_error for items that do not belong together.
    void initialize(const Parameters& parameters);

    // Reads an open file in place of the one at `parameters.path`.
    void initialize(const Parameters& parameters, std::shared_ptr<Stream_factory> storage);

    void preload_dictionaries() override;
    Value_type get_field_type(std::uint64_t field) const override;

    std::size_t num_dictionaries() const override { return dictionaries_.size(); }
    std::shared_ptr<Dictionary> get_dictionary(std::size_t index) const override {
        return at_(dictionaries_, index);
    }
    std::size_t num_relationships() const override { return relationships_.size(); }
    std::shared_ptr<Relationship> get_relationship(std::size_t index) const override {
        return at_(relationships_, index);
    }
    std::size_t num_dictionaries_l2() const override { return dictionaries_l2_.size(); }
    std::shared_ptr<Dictionary_l2> get_dictionary_l2(std::size_t index) const override {
        return at_(dictionaries_l2_, index);
    }
    std::size_t num_geometry_storages() const override { return geometry_storages_.size(); }
    std::shared_ptr<Geometry_storage> get_geometry_storage(std::size_t index) const override {
        return at_(geometry_storages_, index);
    }
    std::size_t num_relationships_reverse() const override { return tables_.size(); }
    std::shared_ptr<Relationship_reverse>
    get_relationship_reverse(std::size_t index) const override {
        return at_(tables_, index);
    }
    std::shared_ptr<Geometry::Envelope> get_envelope() const override;

private:
    // Besides the main ones, there are dictionaries and relationships that serve a main dictionary.
    enum class Role { main, words, standard_forms };

    template <class Item>
    struct Internal {
        std::shared_ptr<Item> item;
        Role role;
    };

    template <class Item>
    static std::shared_ptr<Item> at_(const std::vector<std::shared_ptr<Item>>& list,
                                     std::size_t index) {
        return index < list.size() ? list[index] : nullptr;
    }

    void require_fresh_(const Parameters& parameters) const;
    std::vector<std::string> list_streams_() const;
    std::shared_ptr<Bit_stream> open_(const std::string& name) const;
    void load_fields_info_(Bit_stream& stream);
    void drop_redundant_(std::vector<std::string>& names) const;
    std::shared_ptr<Memory_consumer> load_item_(const std::string& name);
    std::shared_ptr<Memory_consumer> load_dictionary_(const std::string& name, Role role);
    std::shared_ptr<Memory_consumer> load_relationship_(const std::string& name, Role role);
    void load_boundary_info_(Bit_stream& stream);
    void link_internal_dictionaries_();

    bool initialized_ = false;
    Parameters parameters_;
    std::shared_ptr<Stream_factory> storage_;
    std::vector<std::uint32_t> fields_info_; // the data-source field for each field of the file
    std::unordered_map<std::uint64_t, Value_type> field_types_;
    std::vector<std::shared_ptr<Dictionary>> dictionaries_;
    std::vector<std::shared_ptr<Dictionary_l2>> dictionaries_l2_;
    std::vector<std::shared_ptr<Relationship>> relationships_;
    std::vector<std::shared_ptr<Geometry_storage>> geometry_storages_;
    std::vector<std::shared_ptr<Relationship_reverse>> tables_;
    std::vector<Internal<Dictionary>> internal_dictionaries_;
    std::vector<Internal<Relationship>> internal_relationships_;
    std::shared_ptr<Geometry::Envelope> boundary_;
};

} // namespace Vorl_runtimecore::Geocoding
