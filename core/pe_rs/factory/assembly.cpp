// From a database record to an object.

#include "core/pe_rs/factory/factory.h"
#include "core/pe_rs/factory/record.h"
#include "core/pe_rs/geodesy/gcs_extent.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/projections/parameter_list.h"
#include "core/pe_rs/projections/projection_list.h"
#include "core/pe_rs/text/wkt.h"
#include "core/pe_rs/transformations/method_lists.h"

#include <bit>

namespace {

// Owns the components of an object until a constructor has taken them.
class Assembly {
public:
    Assembly(int type, const pe_db_record_t& record, pe_err_t* err)
        : type_(type), name_(record.name), data_(record.data), err_(err) {}
    Assembly(const Assembly&) = delete;

    ~Assembly() {
        if (taken_)
            return;
        for (pe_object_t* part : parts_)
            pe_object_del(part);
        for (pe_object_t* parameter : parameters_)
            pe_object_del(parameter);
    }

    pe_object_t* build() {
        pe_object_t* object = make_parameters() ? construct() : nullptr;
        taken_ = object != nullptr;
        return object;
    }

private:
    // Makes the components, whose codes the record has in the order of `types`. One whose bit is in
    // `optional` may have the code 0.
    bool make(std::initializer_list<int> types, unsigned optional = 0) {
        int i = 0;
        for (int type : types) {
            const int code = data_.head.parts[i];
            if ((code != 0 || !(optional >> i & 1)) &&
                !(parts_[i] = pe_factory_create_by_type(type, code, err_)))
                return false;
            ++i;
        }
        return true;
    }

    bool make_parameters() {
        const pe_db_slot_t* slots = pe_db_data_slots(type_, data_);
        for (int i = 0; slots && i < PE_PARM_MAX; ++i) {
            if (slots[i].code != 0 && !(parameters_[i] = pe_parmlist_parameter_from_code_value(
                                            slots[i].code, err_, slots[i].value)))
                return false;
        }
        const char* dataset = pe_db_data_dataset(type_, data_);
        if (!dataset || !*dataset)
            return true;
        pe_object_t*& parameter = parameters_[PE_SLOT_DATASET];
        if (!parameter)
            parameter = pe_parmlist_parameter_from_code(PE_PAR_DATASET, err_);
        return pe_parameter_name_set(parameter, dataset);
    }

    pe_object_t* construct() {
        pe_object_t* const* part = parts_;
        switch (type_) {
        case PE_TYPE_GEOGCS:
            return make({PE_TYPE_DATUM, PE_TYPE_PRIMEM, PE_TYPE_ANGUNIT})
                       ? pe_geogcs_new_errext(name_, part[0], part[1], part[2], err_)
                       : nullptr;
        case PE_TYPE_PROJCS:
            return make({PE_TYPE_GEOGCS, PE_TYPE_PROJECTION, PE_TYPE_LINUNIT})
                       ? pe_projcs_new_errext(name_, part[0], part[1], parameters_, part[2], err_)
                       : nullptr;
        case PE_TYPE_GEOXYZCS:
            return make({PE_TYPE_GEOGCS, PE_TYPE_LINUNIT})
                       ? pe_geoxyzcs_new_errext(name_, part[0], part[1], err_)
                       : nullptr;
        case PE_TYPE_VERTCS:
            return make({PE_TYPE_HVDATUM, PE_TYPE_LINUNIT})
                       ? pe_vertcs_new_errext(name_, part[0], parameters_, part[1], err_)
                       : nullptr;
        case PE_TYPE_HVCOORDSYS:
            return make({PE_TYPE_COORDSYS, PE_TYPE_VERTCS}, 0b11)
                       ? pe_hvcoordsys_new_extended_errext(name_, part[0], part[1], err_)
                       : nullptr;
        case PE_TYPE_DATUM:
            return make({PE_TYPE_SPHEROID}) ? pe_datum_new_errext(name_, part[0], err_) : nullptr;
        case PE_TYPE_GEOGTRAN:
            return make({PE_TYPE_GEOGCS, PE_TYPE_GEOGCS, PE_TYPE_METHOD})
                       ? pe_geogtran_new_errext(name_, part[0], part[1], part[2], parameters_, err_)
                       : nullptr;
        case PE_TYPE_VERTTRAN:
            return make({PE_TYPE_COORDSYS, PE_TYPE_VERTCS, PE_TYPE_VERTCS, PE_TYPE_VTMETHOD}, 0b1)
                       ? pe_verttran_new_errext(name_, part[0], part[1], part[2], part[3],
                                                parameters_, err_)
                       : nullptr;
        default:
            return construct_from_values();
        }
    }

    pe_object_t* construct_from_values() const {
        const int code = data_.head.code;
        switch (type_) {
        case PE_TYPE_VDATUM:
            return pe_vdatum_new_errext(name_, err_);
        case PE_TYPE_LINUNIT:
        case PE_TYPE_ANGUNIT:
        case PE_TYPE_AREAUNIT:
            return construct_unit();
        case PE_TYPE_PRIMEM:
            return pe_primem_new_errext(name_, data_.primem.longitude, err_);
        case PE_TYPE_SPHEROID:
            return pe_spheroid_new_errext(name_, data_.spheroid.axis, data_.spheroid.flattening,
                                          err_);
        case PE_TYPE_METHOD:
            return pe_methlist_method_from_code(code, err_);
        case PE_TYPE_HTMETHOD:
            return pe_htmethlist_htmethod_from_code(code, err_);
        case PE_TYPE_VTMETHOD:
            return pe_vtmethlist_vtmethod_from_code(code, err_);
        case PE_TYPE_PROJECTION:
            return pe_projlist_projection_from_code(code, err_);
        case PE_TYPE_PARAMETER:
            return pe_parmlist_parameter_from_code(code, err_);
        case PE_TYPE_METADATA: {
            const auto extent = std::bit_cast<pe_gcs_extent_t>(data_.metadata.extent);
            return pe_metadata_new_errext(name_, &extent, data_.metadata.accuracy,
                                          data_.metadata.area, err_);
        }
        default:
            return nullptr;
        }
    }

    pe_object_t* construct_unit() const {
        const auto& unit = data_.unit;
        pe_object_t* object = pe_unit_new_of_type(type_, name_, unit.display, unit.plural,
                                                  unit.abbreviation, unit.factor, err_);
        if (type_ != PE_TYPE_ANGUNIT) {
            const auto set_refcode =
                type_ == PE_TYPE_LINUNIT ? pe_linunit_set_refcode : pe_areaunit_set_refcode;
            set_refcode(object, unit.refcode, nullptr, nullptr, nullptr);
        }
        return object;
    }

    int type_;
    const char* name_;
    const pe_db_data_t& data_;
    pe_err_t* err_;
    pe_object_t* parts_[4] = {};
    pe_object_t* parameters_[PE_PARM_MAX] = {};
    bool taken_ = false;
};

} // namespace

pe_object_t* pe_factory_create_obj_by_type(int type, const pe_db_record_t* record, pe_err_t* err) {
    if (!record)
        return nullptr;
    pe_object_t* object = *record->text
                              ? pe_object_from_string_by_type_errext(type, record->text, err)
                              : Assembly(type, *record, err).build();
    pe_object_code_set(object, record->data.head.code, record->dbid, record->auth_name,
                       record->auth_version);
    pe_object_status_set(object, record->status);
    return object;
}
