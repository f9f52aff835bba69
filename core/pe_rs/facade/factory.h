#pragma once

#include "core/pe_rs/facade/objects.h"
#include "core/pe_rs/factory/factory.h"

namespace VORL_Kartix_PE {

// Types that the runtime gets only from the factory.
class PeGeoxyzcs : public PeMembersWithMetadata<PeGeoxyzcs, PeObject, PE_TYPE_GEOXYZCS> {};
class PeVerttran : public PeMembersWithMetadata<PeVerttran, PeObject, PE_TYPE_VERTTRAN> {};
class PeVDatum : public PeMembers<PeVDatum, PeObject, PE_TYPE_VDATUM> {};
class PeHTMethod : public PeMembers<PeHTMethod, PeObject, PE_TYPE_HTMETHOD> {};
class PeVTMethod : public PeMembers<PeVTMethod, PeObject, PE_TYPE_VTMETHOD> {};

// Objects by well-known code, and the codes of objects; see core/pe_rs/factory/factory.h. What it
// creates the caller must `Delete`; an unknown code gives null. Arguments may be null.
class PeFactory {
public:
    PeFactory() = delete;

    // Optional: the first use opens the databases of the environment.
    static void initialize(const char* databases = nullptr) { pe_factory_init(databases, 1); }
    static void uninitialize() { pe_factory_uninit(); }

    static PeGeogcs* geogcs(int code) { return PeGeogcs::fromObjptr(pe_factory_geogcs(code)); }
    static PeProjcs* projcs(int code) { return PeProjcs::fromObjptr(pe_factory_projcs(code)); }
    static PeCoordsys* coordsys(int code) {
        return PeCoordsys::fromObjptr(pe_factory_coordsys(code));
    }
    static PeVertcs* vertcs(int code) { return PeVertcs::fromObjptr(pe_factory_vertcs(code)); }
    static PeGeoxyzcs* geoxyzcs(int code) {
        return PeGeoxyzcs::fromObjptr(pe_factory_geoxyzcs(code));
    }
    static PeHVCoordsys* hvcoordsys(int code) {
        return PeHVCoordsys::fromObjptr(pe_factory_hvcoordsys(code));
    }
    static PeDatum* datum(int code) { return PeDatum::fromObjptr(pe_factory_datum(code)); }
    static PeVDatum* vdatum(int code) { return PeVDatum::fromObjptr(pe_factory_vdatum(code)); }
    static PeHVDatum* hvdatum(int code) { return PeHVDatum::fromObjptr(pe_factory_hvdatum(code)); }
    static PeGeogtran* geogtran(int code) {
        return PeGeogtran::fromObjptr(pe_factory_geogtran(code));
    }
    static PeVerttran* verttran(int code) {
        return PeVerttran::fromObjptr(pe_factory_verttran(code));
    }
    static PeSpheroid* spheroid(int code) {
        return PeSpheroid::fromObjptr(pe_factory_spheroid(code));
    }
    static PePrimem* primem(int code) { return PePrimem::fromObjptr(pe_factory_primem(code)); }
    static PeUnit* unit(int code) { return PeUnit::fromObjptr(pe_factory_unit(code)); }
    static PeAngunit* angunit(int code) { return PeAngunit::fromObjptr(pe_factory_angunit(code)); }
    static PeLinunit* linunit(int code) { return PeLinunit::fromObjptr(pe_factory_linunit(code)); }
    static PeAreaunit* areaunit(int code) {
        return PeAreaunit::fromObjptr(pe_factory_areaunit(code));
    }
    static PeProjection* projection(int code) {
        return PeProjection::fromObjptr(pe_factory_projection(code));
    }
    static PeParameter* parameter(int code) {
        return PeParameter::fromObjptr(pe_factory_parameter(code));
    }
    static PeMethod* method(int code) { return PeMethod::fromObjptr(pe_factory_method(code)); }
    static PeHTMethod* htmethod(int code) {
        return PeHTMethod::fromObjptr(pe_factory_htmethod(code));
    }
    static PeVTMethod* vtmethod(int code) {
        return PeVTMethod::fromObjptr(pe_factory_vtmethod(code));
    }

    // Type 0 stands for the only type whose ranges hold the code.
    static PeObject* factoryByType(int type, int code) {
        return PeObject::fromObjptr(pe_factory_by_type(type, code));
    }
    static PeMetadata* metadata(int type, int code) {
        return PeMetadata::fromObjptr(pe_factory_metadata(type, code));
    }
    // From a code, a macro, a name, WKT or XML.
    static PeObject* fromName(int type, const char* text) {
        return PeObject::fromObjptr(pe_factory_object_from_string_by_type(type, text));
    }
    static int count(int type) { return pe_factory_count(type); }

    // The rest write into an object without a code that of the equal definition, or 0.
    static int getCode(PeObject* object) { return pe_factory_code(object->getObj()); }
    // A generic unit is narrowed down to a linear or an angular one.
    static int getType(PeObject* object) { return pe_factory_type(object->getObj()); }
    // Lent.
    static PeAuthority* getAuthority(PeObject* object) {
        return PeAuthority::fromObjptr(pe_factory_authority(object->getObj()));
    }
    // How many of the object and its components have no code.
    static int validateCodes(PeObject* object) {
        return pe_factory_code_validate(object->getObj());
    }
    static PeAreaunit* linunitToAreaunit(PeLinunit* unit) {
        return PeAreaunit::fromObjptr(pe_factory_linunit_to_areaunit(unit->getObj()));
    }
    static PeLinunit* areaunitToLinunit(PeAreaunit* unit) {
        return PeLinunit::fromObjptr(pe_factory_areaunit_to_linunit(unit->getObj()));
    }
};

// One side of a renumbering: the replaced code or the one that replaces it.
class PeFactoryCodechange {
public:
    // Fill both sides of the renumbering in which `code` is either code, the new one (asking for
    // the old) or the old one (asking for the new). 0, or -1 when there is none.
    static int queryChange(int type, int code, PeFactoryCodechange& old_side,
                           PeFactoryCodechange& new_side) {
        return pe_factory_codechange_lookup(type, code, &old_side.record_, &new_side.record_);
    }
    static int queryChangeForOld(int type, int code, PeFactoryCodechange& old_side,
                                 PeFactoryCodechange& new_side) {
        return pe_factory_codechange_lookup_old(type, code, &old_side.record_, &new_side.record_);
    }
    static int queryChangeForNew(int type, int code, PeFactoryCodechange& old_side,
                                 PeFactoryCodechange& new_side) {
        return pe_factory_codechange_lookup_new(type, code, &old_side.record_, &new_side.record_);
    }

    int getType() const { return record_.type; }
    int getCode() const { return record_.code; }
    const char* getAuthName() const { return record_.authname; }
    const char* getAuthVer() const { return record_.authver; }

private:
    pe_factory_codechange_t record_{};
};

} // namespace VORL_Kartix_PE
