#include "core/pe_rs/facade/objects.h"
#include "core/pe_rs/text/tests/wkt_samples.h"

#include <gtest/gtest.h>

namespace VORL_Kartix_PE {
namespace {

TEST(ObjectClasses, BuildASystemFromItsParts) {
    PeGeogcs* geogcs = PeGeogcs::fromArgs(
        "GCS_WGS_1984",
        PeDatum::fromArgs("D_WGS_1984",
                          PeSpheroid::fromArgs("WGS_1984", 6378137, 1 / 298.257223563)),
        PePrimem::fromArgs("Greenwich", 0), PeAngunit::fromArgs("Degree", 0.017453292519943295));
    PeParameter* parameters[PE_PARM_MAX] = {};
    PeParameter* meridian = PeParameter::fromArgs("Central_Meridian", 15);
    parameters[meridian->getIndex()] = meridian;
    PeProjcs* projcs =
        PeProjcs::fromArgs("Test", geogcs, PeProjection::fromArgs("robinson"), parameters,
                           PeLinunit::fromArgs("Meter", "Mètre", "Mètres", "m", 1));
    const pe_object_ptr owner(projcs->getObj());

    char text[PE_WKT_DEFAULT_SIZE];
    const PeCoordsys* coordsys = projcs;
    EXPECT_EQ(
        coordsys->toString(text),
        Wkt_samples::projected("Robinson", Wkt_samples::parameter("Central_Meridian", "15.0")));
    EXPECT_EQ(projcs->getParameters()[2], meridian);
    EXPECT_EQ(projcs->getGeogcs(), geogcs);
    EXPECT_FALSE(geogcs->isEqual(coordsys));
    unsigned short plural[PE_NAME_MAX];
    EXPECT_EQ(projcs->getUnit()->getPlural(plural)[1], 0xE8);

    PeObject* read = PeObject::fromString(text);
    EXPECT_TRUE(read->isEqual(projcs));
    read->Delete();
    EXPECT_FALSE(PeObject::fromStringByType(0x5, text));

    projcs->setAuth(PeAuthority::fromArgs("EPSG", 1234, nullptr));
    EXPECT_EQ(projcs->getAuth()->getCode(), 1234);
    EXPECT_FALSE(projcs->getAuth()->getAuth());
}

TEST(ObjectClasses, MethodComesFromTheRegistryWithItsDefaults) {
    PeMethod* method = PeMethod::fromArgs("geocentric translation");
    PeParameter* parameters[PE_PARM_MAX];
    EXPECT_EQ(method->getDefaults(parameters), 3);
    PeGeogcs* from = PeGeogcs::fromString(Wkt_samples::wgs84.c_str());
    PeGeogtran* shift = PeGeogtran::fromArgs("T", from, from->clone(), method, parameters);
    EXPECT_EQ(shift->getMethod()->getCode(), 9603);
    EXPECT_TRUE(shift->loadConstants());
    shift->Delete();
}

#ifndef __SANITIZE_ADDRESS__ // that build also checks for calls on null
TEST(ObjectClasses, NullGivesNeutralResultsAndIsStillNullAfterwards) {
    PeProjcs* none = PeProjcs::fromString("nothing");
    char text[PE_WKT_DEFAULT_SIZE] = "old";
    EXPECT_STREQ(none->toString(text), "");
    EXPECT_EQ(none->getGeogcs()->getDatum()->getCode(), -1);
    EXPECT_FALSE(none->isEqual(none));
    none->Delete();
    EXPECT_FALSE(none);
}
#endif

} // namespace
} // namespace VORL_Kartix_PE
