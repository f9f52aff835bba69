#include "core/pe_rs/facade/objects.h"

#include "core/pe_rs/horizons/horizon.h"
#include "core/pe_rs/objects/objects.h"
#include "core/pe_rs/support/strings.h"

#include <algorithm>

namespace VORL_Kartix_PE {

namespace {

struct_t* record_of(const PeObject* object) {
    return reinterpret_cast<struct_t*>(const_cast<PeObject*>(object));
}

const pe_gcs_extent_t* record_of(const PeGCSExtent* extent) {
    return reinterpret_cast<const pe_gcs_extent_t*>(extent);
}

pe_object_t* const* slots_of(PeParameter* const* parameters) {
    return reinterpret_cast<pe_object_t* const*>(parameters);
}

PeParameter** facade_slots(pe_object_t* const* parameters) {
    return reinterpret_cast<PeParameter**>(const_cast<pe_object_t**>(parameters));
}

unsigned short* wide_unit_text(const struct_t* unit, pe_unit_text_t which, unsigned short* buffer) {
    char16_t text[PE_NAME_MAX];
    pe_anyunit_text(unit, which, text);
    if (buffer)
        std::copy_n(text, pe_strlen_u(text) + 1, buffer);
    return buffer;
}

} // namespace

template <class Self, class Base, int Type>
Self* PeUnitMembers<Self, Base, Type>::fromArgs(const char* name, double factor) {
    return fromArgs(name, "", "", "", factor);
}

template <class Self, class Base, int Type>
Self* PeUnitMembers<Self, Base, Type>::fromArgs(const char* name, const char* display,
                                                const char* plural, const char* abbr,
                                                double factor) {
    return Self::fromObjptr(
        pe_unit_new_of_type(Type, name, display, plural, abbr, factor, nullptr));
}

template <class Self, class Base, int Type>
double PeUnitMembers<Self, Base, Type>::getUnitFactor() const {
    return pe_anyunit_factor(this->typed());
}

template <class Self, class Base, int Type>
char* PeUnitMembers<Self, Base, Type>::getDisplay(char* buffer) const {
    return pe_anyunit_text(this->typed(), pe_unit_text_t::display, buffer);
}

template <class Self, class Base, int Type>
unsigned short* PeUnitMembers<Self, Base, Type>::getDisplay(unsigned short* buffer) const {
    return wide_unit_text(this->typed(), pe_unit_text_t::display, buffer);
}

template <class Self, class Base, int Type>
char* PeUnitMembers<Self, Base, Type>::getPlural(char* buffer) const {
    return pe_anyunit_text(this->typed(), pe_unit_text_t::plural, buffer);
}

template <class Self, class Base, int Type>
unsigned short* PeUnitMembers<Self, Base, Type>::getPlural(unsigned short* buffer) const {
    return wide_unit_text(this->typed(), pe_unit_text_t::plural, buffer);
}

template <class Self, class Base, int Type>
char* PeUnitMembers<Self, Base, Type>::getAbbr(char* buffer) const {
    return pe_anyunit_text(this->typed(), pe_unit_text_t::abbr, buffer);
}

template <class Self, class Base, int Type>
unsigned short* PeUnitMembers<Self, Base, Type>::getAbbr(unsigned short* buffer) const {
    return wide_unit_text(this->typed(), pe_unit_text_t::abbr, buffer);
}

template class PeUnitMembers<PeUnit, PeObject, PE_TYPE_UNIT>;
template class PeUnitMembers<PeAngunit, PeUnit, PE_TYPE_ANGUNIT>;
template class PeUnitMembers<PeLinunit, PeUnit, PE_TYPE_LINUNIT>;
template class PeUnitMembers<PeAreaunit, PeObject, PE_TYPE_AREAUNIT>;

double PeAngunit::getAngunitFactorFromCode(int code) {
    return pe_angunit_factor_from_code(code);
}

double PeAngunit::getAngunitConversionFactorFromCodes(int from, int to) {
    return pe_angunit_conversion_factor_from_codes(from, to);
}

double PeAngunit::getAngunitConversionFactor(const PeAngunit* from, const PeAngunit* to) {
    return pe_angunit_conversion_factor(record_of(from), record_of(to));
}

double PeLinunit::getLinunitFactorFromCode(int code) {
    return pe_linunit_factor_from_code(code);
}

double PeLinunit::getLinunitConversionFactorFromCodes(int from, int to) {
    return pe_linunit_conversion_factor_from_codes(from, to);
}

double PeLinunit::getLinunitConversionFactor(const PeLinunit* from, const PeLinunit* to) {
    return pe_linunit_conversion_factor(record_of(from), record_of(to));
}

int PeLinunit::getRefcode() const {
    return pe_linunit_refcode(getObj());
}

double PeAreaunit::getAreaunitFactorFromCode(int code) {
    return pe_areaunit_factor_from_code(code);
}

double PeAreaunit::getAreaunitConversionFactorFromCodes(int from, int to) {
    return pe_areaunit_conversion_factor_from_codes(from, to);
}

double PeAreaunit::getAreaunitConversionFactor(const PeAreaunit* from, const PeAreaunit* to) {
    return pe_areaunit_conversion_factor(record_of(from), record_of(to));
}

int PeAreaunit::getRefcode() const {
    return pe_areaunit_refcode(getObj());
}

PeAuthority* PeAuthority::fromArgs(const char* name, int code, const char* version) {
    return fromObjptr(pe_authority_new(name, code, version));
}

int PeAuthority::getCode() const {
    return pe_authority_authcode(getObj());
}

char* PeAuthority::getVersion(char* buffer) const {
    return pe_authority_version(getObj(), buffer);
}

PeMetadata* PeMetadata::fromArgs(const char* name, const PeGCSExtent* extent, double accuracy,
                                 int areacode) {
    return fromObjptr(pe_metadata_new(name, record_of(extent), accuracy, areacode));
}

PeGCSExtent* PeMetadata::getGCSExtent() const {
    return reinterpret_cast<PeGCSExtent*>(pe_metadata_gcs_extent_ptr(getObj()));
}

double PeMetadata::getAccuracy() const {
    return pe_metadata_accuracy(getObj());
}

int PeMetadata::getAreacode() const {
    return pe_metadata_areacode(getObj());
}

PeSpheroid* PeSpheroid::fromArgs(const char* name, double axis, double flattening) {
    return fromObjptr(pe_spheroid_new(name, axis, flattening));
}

double PeSpheroid::getAxis() const {
    return pe_spheroid_axis(getObj());
}

double PeSpheroid::getFlattening() const {
    return pe_spheroid_flattening(getObj());
}

double PeSpheroid::getESquared() const {
    return pe_spheroid_esquared(getObj());
}

double PeSpheroid::getSemiminorAxis() const {
    return pe_spheroid_semiminor_axis(getObj());
}

PePrimem* PePrimem::fromArgs(const char* name, double longitude) {
    return fromObjptr(pe_primem_new(name, longitude));
}

double PePrimem::getLongitude() const {
    return pe_primem_longitude(getObj());
}

PeDatum* PeDatum::fromArgs(const char* name, PeSpheroid* spheroid) {
    return fromObjptr(pe_datum_new(name, record_of(spheroid)));
}

PeSpheroid* PeDatum::getSpheroid() const {
    return PeSpheroid::fromObjptr(pe_datum_spheroid(getObj()));
}

PeParameter* PeParameter::fromArgs(const char* name, double value) {
    return fromObjptr(pe_parameter_new(name, value));
}

double PeParameter::getValue() const {
    return pe_parameter_value(getObj());
}

void PeParameter::setValue(double value) {
    pe_parameter_value_set(getObj(), value);
}

void PeParameter::setName(const char* name) {
    pe_parameter_name_set(getObj(), name);
}

int PeParameter::getIndex() const {
    return pe_parameter_index(getObj());
}

PeProjection* PeProjection::fromArgs(const char* name) {
    return fromObjptr(pe_projection_new(name, nullptr, nullptr, nullptr));
}

int PeProjection::getDefaults(PeParameter** parameters) const {
    return pe_projection_defaults(getObj(), reinterpret_cast<pe_object_t**>(parameters));
}

PeMethod* PeMethod::fromArgs(const char* name) {
    return fromObjptr(pe_method_ext_new(name, nullptr, nullptr));
}

int PeMethod::getDefaults(PeParameter** parameters) const {
    return pe_method_defaults(getObj(), reinterpret_cast<pe_object_t**>(parameters));
}

PeGeogcs* PeGeogcs::fromArgs(const char* name, PeDatum* datum, PePrimem* primem, PeAngunit* unit) {
    return fromObjptr(pe_geogcs_new(name, record_of(datum), record_of(primem), record_of(unit)));
}

PeDatum* PeGeogcs::getDatum() const {
    return PeDatum::fromObjptr(pe_geogcs_datum(getObj()));
}

PePrimem* PeGeogcs::getPrimem() const {
    return PePrimem::fromObjptr(pe_geogcs_primem(getObj()));
}

PeAngunit* PeGeogcs::getUnit() const {
    return PeAngunit::fromObjptr(pe_geogcs_unit(getObj()));
}

PeGeogcs* PeGeogcs::cloneAlterUnits(const PeAngunit* unit) const {
    return fromObjptr(pe_geogcs_clone_alterunits(getObj(), record_of(unit)));
}

PeProjcs* PeProjcs::fromArgs(const char* name, PeGeogcs* geogcs, PeProjection* projection,
                             PeParameter* const* parameters, PeLinunit* unit) {
    return fromObjptr(pe_projcs_new(name, record_of(geogcs), record_of(projection),
                                    slots_of(parameters), record_of(unit)));
}

PeGeogcs* PeProjcs::getGeogcs() const {
    return PeGeogcs::fromObjptr(pe_projcs_geogcs(getObj()));
}

PeProjection* PeProjcs::getProjection() const {
    return PeProjection::fromObjptr(pe_projcs_projection(getObj()));
}

PeParameter** PeProjcs::getParameters() const {
    return facade_slots(pe_projcs_parameters_ptr(getObj()));
}

PeLinunit* PeProjcs::getUnit() const {
    return PeLinunit::fromObjptr(pe_projcs_unit(getObj()));
}

bool PeProjcs::isEqualNoName(const PeProjcs* other) const {
    return pe_projcs_eqnn(getObj(), record_of(other));
}

PeProjcs* PeProjcs::cloneAlterUnits(const PeLinunit* linunit, const PeAngunit* angunit) const {
    return fromObjptr(pe_projcs_clone_alterunits(getObj(), record_of(linunit), record_of(angunit)));
}

PeHorizon* PeProjcs::horizonGcsGenerate() const {
    return reinterpret_cast<PeHorizon*>(pe_horizon_gcs_generate(getObj()));
}

PeHorizon* PeProjcs::horizonPcsGenerate() const {
    return reinterpret_cast<PeHorizon*>(pe_horizon_pcs_generate(getObj()));
}

PeHorizon* PeProjcs::horizonGcsRasterGenerate() const {
    return reinterpret_cast<PeHorizon*>(pe_horizon_gcs_raster_generate(getObj()));
}

PeHorizon* PeProjcs::horizonPcsRasterGenerate() const {
    return reinterpret_cast<PeHorizon*>(pe_horizon_pcs_raster_generate(getObj()));
}

bool PeProjcs::loadConstants() const {
    return pe_projcs_load_constants(getObj());
}

void PeProjcs::unloadConstants() {
    pe_projcs_unload_constants(getObj());
}

int PeProjcs::getConstStatus() const {
    return pe_projcs_constants_status(getObj());
}

PeVertcs* PeVertcs::fromArgs(const char* name, PeHVDatum* datum, PeParameter* const* parameters,
                             PeLinunit* unit) {
    return fromObjptr(pe_vertcs_new(name, record_of(datum), slots_of(parameters), record_of(unit)));
}

PeHVDatum* PeVertcs::getHVDatum() const {
    return PeHVDatum::fromObjptr(pe_vertcs_hvdatum(getObj()));
}

PeParameter** PeVertcs::getParameters() const {
    return facade_slots(pe_vertcs_parameters_ptr(getObj()));
}

PeLinunit* PeVertcs::getUnit() const {
    return PeLinunit::fromObjptr(pe_vertcs_unit(getObj()));
}

PeVertcs* PeVertcs::cloneAlterUnit(const PeLinunit* unit) const {
    return fromObjptr(pe_vertcs_clone_alterunits(getObj(), record_of(unit)));
}

PeHVCoordsys* PeHVCoordsys::fromArgs(const char* name, PeCoordsys* horizontal, PeVertcs* vertical) {
    return fromObjptr(pe_hvcoordsys_new_extended(name, record_of(horizontal), record_of(vertical)));
}

PeCoordsys* PeHVCoordsys::getCoordsys() const {
    return PeCoordsys::fromObjptr(pe_hvcoordsys_coordsys(getObj()));
}

PeVertcs* PeHVCoordsys::getVertcs() const {
    return PeVertcs::fromObjptr(pe_hvcoordsys_vertcs(getObj()));
}

PeGeogtran* PeGeogtran::fromArgs(const char* name, PeGeogcs* from, PeGeogcs* to, PeMethod* method,
                                 PeParameter* const* parameters) {
    return fromObjptr(pe_geogtran_new(name, record_of(from), record_of(to), record_of(method),
                                      slots_of(parameters)));
}

PeGeogcs* PeGeogtran::getGeogcs1() const {
    return PeGeogcs::fromObjptr(pe_geogtran_geogcs1(getObj()));
}

PeGeogcs* PeGeogtran::getGeogcs2() const {
    return PeGeogcs::fromObjptr(pe_geogtran_geogcs2(getObj()));
}

PeMethod* PeGeogtran::getMethod() const {
    return PeMethod::fromObjptr(pe_geogtran_method(getObj()));
}

PeParameter** PeGeogtran::getParameters() const {
    return facade_slots(pe_geogtran_parameters_ptr(getObj()));
}

bool PeGeogtran::loadConstants(bool inMemory, const PeGCSExtent* extent) const {
    return pe_geogtran_load_constants_with_extent(getObj(), inMemory, record_of(extent));
}

bool PeGeogtran::loadConstants() const {
    return pe_geogtran_load_constants(getObj());
}

void PeGeogtran::unloadConstants() {
    pe_geogtran_unload_constants(getObj());
}

int PeGeogtran::getConstStatus() const {
    return pe_geogtran_constants_status(getObj());
}

} // namespace VORL_Kartix_PE
