/*
 * Checks that a path's derived values follow its vertices, how feature data takes empty parts, and
 * that the adapter from three to two dimensions passes features on whole. For the last, a small
 * source delivers two features of different shape into one reused object, so that leftovers of the
 * first would show in the second.
 */
#include "core/labeling/model/label_data_source.h"

#include <gtest/gtest.h>

namespace Vorl_runtimecore::Labeling {
namespace {

TEST(Points, KeepDerivedValuesUntilAVertexChanges) {
    Points path({{0, 0}, {3, 4}, {3, 6}});
    EXPECT_EQ(path.calc_cum_lengths(), (std::vector<double>{0, 5, 7}));
    path.cache().seen_area = 1;
    // The copy takes the cached value with it and has its own from then on, so the edit below must
    // not reach it.
    const Points copy = path;

    path.edit_points()[2].y = 14;
    // The last segment now runs from y = 4 to y = 14, so the total is 5 + 10.
    EXPECT_EQ(path.calc_cum_lengths(), (std::vector<double>{0, 5, 15}));
    EXPECT_FALSE(path.cache().seen_area);
    EXPECT_EQ(copy.cache().seen_area, 1);
}

TEST(Feature_data, TakesEmptyPartsOnlyWhereItSaysSo) {
    Feature_data_2D_ flat;
    EXPECT_FALSE(flat.add_geometry({}));
    EXPECT_EQ(flat.get_new_begin(0), nullptr);
    flat.get_new_begin(2)[1] = {3, 4};
    // Two parts are expected, so just one of the two empty requests above has left a part.
    ASSERT_EQ(flat.parts().size(), 2u);
    EXPECT_EQ(flat.parts()[1].calc_cum_lengths().back(), 5);
    EXPECT_TRUE(Feature_data_3D_().add_geometry({}));
}

// Delivers a feature of two parts and then one of a single part.
class Two_features_with_heights final : public Label_data_source<three_dimensions> {
public:
    void set_query(const Label_class&, const Extent&, const std::vector<Feature_id>&,
                   const std::shared_ptr<Feature_recognizer>&) override {}

    bool get_next_feature(Feature_data_3D_& feature) override {
        feature.clear();
        if (++count_ > 2)
            return false;
        feature.set_id({7, count_});
        feature.set_text("Peak");
        feature.set_width_pixel(12);
        feature.set_offset_angle(0.5);
        // On the plane this part is as long as count_, 1 and then 2; a height kept by mistake
        // would lengthen it.
        feature.add_geometry({{0, 0, 9}, {0, double(count_), 5}});
        if (count_ == 1)
            feature.add_point({1, 2, 3});
        return true;
    }

private:
    int count_ = 0;
};

TEST(Label_data_source_adapter, DropsHeightsAndLeavesNothingOfTheFeatureBefore) {
    Label_data_source_adapter_3d_2d adapter(std::make_shared<Two_features_with_heights>());
    Feature_data_2D_ feature;
    ASSERT_TRUE(adapter.get_next_feature(feature));
    ASSERT_EQ(feature.parts().size(), 2u);
    EXPECT_EQ(feature.parts()[1].points(), (std::vector<Geometry::Point_2D>{{1, 2}}));
    EXPECT_EQ(feature.parts()[0].calc_cum_lengths().back(), 1);

    ASSERT_TRUE(adapter.get_next_feature(feature));
    ASSERT_EQ(feature.parts().size(), 1u);
    EXPECT_EQ(feature.parts()[0].calc_cum_lengths().back(), 2);
    EXPECT_EQ(feature.get_id(), (Feature_id{7, 2}));
    EXPECT_EQ(feature.get_text(), "Peak");
    EXPECT_EQ(feature.get_width_pixel(), 12);
    EXPECT_EQ(feature.get_offset_angle(), 0.5);
    EXPECT_FALSE(adapter.get_next_feature(feature));
}

} // namespace
} // namespace Vorl_runtimecore::Labeling
