#include "core/pe_rs/facade/datum_shifts.h"
#include "core/pe_rs/facade/factory.h"
#include "core/pe_rs/facade/notations.h"

#include <gtest/gtest.h>

namespace VORL_Kartix_PE {

TEST(Service_classes, an_extent_takes_the_prime_meridian_before_the_factor) {
    const PeGCSExtent extent(-10, 40, 5, 50);
    EXPECT_EQ(extent.gcs_extent_relation(0, 45, 0, PeDefs::PE_PI180), PE_EXTENT_INSIDE);
    EXPECT_EQ(extent.gcs_extent_relation(-10, 40, 0, PeDefs::PE_PI180), PE_EXTENT_ON_CORNER);
    EXPECT_FALSE(extent.gcs_extent_inside(0, 45, 20, PeDefs::PE_PI180));

    PeGCSExtent pieces[2];
    EXPECT_EQ(PeGCSExtent::gcs_extent_intersect(&extent, &extent, pieces), PE_EXTENTS_FIRST_WITHIN);
    EXPECT_TRUE(pieces[0].isEqual(&extent));
    EXPECT_TRUE(pieces[1].isEmpty());
}

TEST(Service_classes, ways_between_datums_are_listed_and_built) {
    PeGeogcs *from = PeFactory::geogcs(4326), *to = PeFactory::geogcs(4267);
    PeInteger count{3};
    PeGTlistExtendedEntry* list =
        PeGTlistExtended::getGTlist(from, to, 1, PE_GTLIST_PARTIAL, nullptr, &count);
    ASSERT_EQ(count.val, 3);
    EXPECT_EQ(list[3].getSteps(), 0);

    const PeGeogtran* step = list[2].getEntries()[0].getGeogtran();
    PeGTlistExtendedEntry* way = PeGTlistExtended::construct(from, to, &step, 1);
    ASSERT_TRUE(way);
    EXPECT_EQ(way->getEntries()[0].getDirection(), 1);
    way->Delete();
    PeGTlistExtendedEntry::Delete(list);
    from->Delete();
    to->Delete();
}

TEST(Service_classes, notations_take_a_system_as_an_object) {
    PeGeogcs* paris = PeFactory::geogcs(4807); // in grads from Paris
    const double points[1][2] = {{0, 50}};
    char text[PE_UTM_BUFFER_SIZE], *texts[] = {text};
    ASSERT_EQ(PeNotationUtm::geog_to_utm(paris, 1, points, 0, texts), 1);
    double back[1][2];
    ASSERT_EQ(PeNotationUtm::utm_to_geog(paris, 1, texts, 0, back), 1);
    EXPECT_NEAR(back[0][0], 0, 2e-5);
    EXPECT_NEAR(back[0][1], 50, 2e-5);
    paris->Delete();
}

} // namespace VORL_Kartix_PE
