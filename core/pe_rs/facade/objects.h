#pragma once

// A class for each type of engine object. What they have in common, and who owns what: object.h.
//
// Arrays of parameters have PE_PARM_MAX slots, by PeParameter::getIndex; empty slots are null.

#include "core/pe_rs/facade/object.h"

namespace VORL_Kartix_PE {

class PeGCSExtent; // laid out like pe_gcs_extent_t
class PeHorizon;   // laid out like pe_horizon_t

class PeAuthority : public PeMembers<PeAuthority, PeObject, PE_TYPE_AUTHORITY> {
public:
    static PeAuthority* fromArgs(const char* name, int code, const char* version);

    // The code that the authority issued.
    int getCode() const;
    // `buffer` holds PE_VERSION_MAX bytes.
    char* getVersion(char* buffer) const;
};

class PeMetadata : public PeMembers<PeMetadata, PeObject, PE_TYPE_METADATA> {
public:
    // Copies `extent`.
    static PeMetadata* fromArgs(const char* name, const PeGCSExtent* extent, double accuracy,
                                int areacode);

    PeGCSExtent* getGCSExtent() const;
    double getAccuracy() const;
    int getAreacode() const;
};

// The members of all units. The texts come as UTF-8 or UTF-16, into PE_NAME_MAX elements, or 16 for
// the abbreviation.
template <class Self, class Base, int Type>
class PeUnitMembers : public PeMembers<Self, Base, Type> {
public:
    // `factor` is in radians, metres or square metres per unit. The texts are UTF-8.
    static Self* fromArgs(const char* name, double factor);
    static Self* fromArgs(const char* name, const char* display, const char* plural,
                          const char* abbr, double factor);

    double getUnitFactor() const;
    char* getDisplay(char* buffer) const;
    char* getPlural(char* buffer) const;
    char* getAbbr(char* buffer) const;
    unsigned short* getDisplay(unsigned short* buffer) const;
    unsigned short* getPlural(unsigned short* buffer) const;
    unsigned short* getAbbr(unsigned short* buffer) const;
};

// Linear or angular.
class PeUnit : public PeUnitMembers<PeUnit, PeObject, PE_TYPE_UNIT> {};

// A conversion factor turns a value in `from` into one in `to`. All factors are NaN for an unknown
// code or an invalid unit.
class PeAngunit : public PeUnitMembers<PeAngunit, PeUnit, PE_TYPE_ANGUNIT> {
public:
    static double getAngunitFactorFromCode(int code);
    static double getAngunitConversionFactorFromCodes(int from, int to);
    static double getAngunitConversionFactor(const PeAngunit* from, const PeAngunit* to);
};

class PeLinunit : public PeUnitMembers<PeLinunit, PeUnit, PE_TYPE_LINUNIT> {
public:
    static double getLinunitFactorFromCode(int code);
    static double getLinunitConversionFactorFromCodes(int from, int to);
    static double getLinunitConversionFactor(const PeLinunit* from, const PeLinunit* to);

    // The code of the matching area unit, or 0.
    int getRefcode() const;
};

class PeAreaunit : public PeUnitMembers<PeAreaunit, PeObject, PE_TYPE_AREAUNIT> {
public:
    static double getAreaunitFactorFromCode(int code);
    static double getAreaunitConversionFactorFromCodes(int from, int to);
    static double getAreaunitConversionFactor(const PeAreaunit* from, const PeAreaunit* to);

    // The code of the matching linear unit, or 0.
    int getRefcode() const;
};

class PeSpheroid : public PeMembers<PeSpheroid, PeObject, PE_TYPE_SPHEROID> {
public:
    static PeSpheroid* fromArgs(const char* name, double axis, double flattening);

    double getAxis() const;
    double getFlattening() const;
    double getESquared() const;
    double getSemiminorAxis() const;
};

class PePrimem : public PeMembers<PePrimem, PeObject, PE_TYPE_PRIMEM> {
public:
    // In degrees, whatever the unit of the system.
    static PePrimem* fromArgs(const char* name, double longitude);
    double getLongitude() const;
};

class PeDatum : public PeMembers<PeDatum, PeObject, PE_TYPE_DATUM> {
public:
    static PeDatum* fromArgs(const char* name, PeSpheroid* spheroid);
    PeSpheroid* getSpheroid() const;
};

// A geodetic or a vertical datum.
class PeHVDatum : public PeMembers<PeHVDatum, PeObject, PE_TYPE_HVDATUM> {};

class PeParameter : public PeMembers<PeParameter, PeObject, PE_TYPE_PARAMETER> {
public:
    static PeParameter* fromArgs(const char* name, double value);

    double getValue() const;
    void setValue(double value);
    void setName(const char* name);
    // Negative for a parameter that has no slot.
    int getIndex() const;
};

class PeProjection : public PeMembers<PeProjection, PeObject, PE_TYPE_PROJECTION> {
public:
    // One of the built-in projections.
    static PeProjection* fromArgs(const char* name);
    // Overwrites all slots, with new parameters for the caller or null. Returns how many it made.
    int getDefaults(PeParameter** parameters) const;
};

class PeMethod : public PeMembers<PeMethod, PeObject, PE_TYPE_METHOD> {
public:
    // As for PeProjection.
    static PeMethod* fromArgs(const char* name);
    int getDefaults(PeParameter** parameters) const;
};

// Geographic or projected.
class PeCoordsys : public PeMembersWithMetadata<PeCoordsys, PeObject, PE_TYPE_COORDSYS> {};

class PeGeogcs : public PeMembersWithMetadata<PeGeogcs, PeCoordsys, PE_TYPE_GEOGCS> {
public:
    static PeGeogcs* fromArgs(const char* name, PeDatum* datum, PePrimem* primem, PeAngunit* unit);

    PeDatum* getDatum() const;
    PePrimem* getPrimem() const;
    PeAngunit* getUnit() const;
    // Here and below, a new unit stays with the caller, and null keeps the old one.
    PeGeogcs* cloneAlterUnits(const PeAngunit* unit) const;
};

class PeProjcs : public PeMembersWithMetadata<PeProjcs, PeCoordsys, PE_TYPE_PROJCS> {
public:
    static PeProjcs* fromArgs(const char* name, PeGeogcs* geogcs, PeProjection* projection,
                              PeParameter* const* parameters, PeLinunit* unit);

    PeGeogcs* getGeogcs() const;
    PeProjection* getProjection() const;
    PeParameter** getParameters() const;
    PeLinunit* getUnit() const;
    bool isEqualNoName(const PeProjcs* other) const;
    PeProjcs* cloneAlterUnits(const PeLinunit* linunit, const PeAngunit* angunit) const;

    // New arrays for PeHorizon::Delete, or null.
    PeHorizon* horizonGcsGenerate() const;
    PeHorizon* horizonPcsGenerate() const;
    PeHorizon* horizonGcsRasterGenerate() const;
    PeHorizon* horizonPcsRasterGenerate() const;

    // A changed parameter takes effect only after unloading.
    bool loadConstants() const;
    void unloadConstants();
    int getConstStatus() const;
};

class PeVertcs : public PeMembersWithMetadata<PeVertcs, PeObject, PE_TYPE_VERTCS> {
public:
    static PeVertcs* fromArgs(const char* name, PeHVDatum* datum, PeParameter* const* parameters,
                              PeLinunit* unit);

    PeHVDatum* getHVDatum() const;
    PeParameter** getParameters() const;
    PeLinunit* getUnit() const;
    PeVertcs* cloneAlterUnit(const PeLinunit* unit) const;
};

class PeHVCoordsys : public PeMembersWithMetadata<PeHVCoordsys, PeObject, PE_TYPE_HVCOORDSYS> {
public:
    // One of the two systems may be null.
    static PeHVCoordsys* fromArgs(const char* name, PeCoordsys* horizontal, PeVertcs* vertical);

    PeCoordsys* getCoordsys() const;
    PeVertcs* getVertcs() const;
};

class PeGeogtran : public PeMembersWithMetadata<PeGeogtran, PeObject, PE_TYPE_GEOGTRAN> {
public:
    static PeGeogtran* fromArgs(const char* name, PeGeogcs* from, PeGeogcs* to, PeMethod* method,
                                PeParameter* const* parameters);

    PeGeogcs* getGeogcs1() const;
    PeGeogcs* getGeogcs2() const;
    PeMethod* getMethod() const;
    PeParameter** getParameters() const;

    // True when the method's grid is loaded or it needs none. `extent` may be null.
    bool loadConstants() const;
    bool loadConstants(bool inMemory, const PeGCSExtent* extent) const;
    void unloadConstants();
    int getConstStatus() const;
};

} // namespace VORL_Kartix_PE
