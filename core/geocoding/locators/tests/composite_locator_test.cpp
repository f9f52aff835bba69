/*
 * Checks a composite locator through files written to a folder. The fixture's constructor writes
 * two member locators, open_both adds a composite file that names them as A and B, and the tests
 * compare the ids in "Loc_name" to see which members answered and in what order. Text passed to
 * open_both stands first in that file, so one line is enough to change or break an entry.
 */
#include "core/geocoding/locators/tests/written_locator.h"

namespace Locator_tests {

namespace {

// A composite of "near", whose street is spelled a little differently, and "far", in a folder.
class CompositeLocator : public Written_locator {
protected:
    CompositeLocator() {
        write("near", streets_in_cities({{{"Mean Street", "Avon"}, point(1, 1)}}));
        // "Mein Street" lies 0.0001° east of "Mean Street", about 11 m, so a search within 50 m
        // can reach both members.
        write_locator(folder_.path() / "sub" / "far", "far",
                      streets_in_cities({{{"Mein Street", "Avon"}, point(1.0001, 1)},
                                         {{"Mill", "Bath"}, point(2, 2)}}));
    }

    std::string write_text(const std::string& name, const std::string& text) {
        return folder_.write(name + ".loc", text);
    }

    // The first occurrence of a key counts, so `before` can override what follows.
    std::unique_ptr<Geocoder> open_both(const std::string& before = "") {
        // A has an input for its street only, B for street and city. The path of B sits inside
        // nested brackets, behind a note with a semicolon of its own.
        return Geocoder::create(write_text("both", before + R"(
            SingleLineField = Line
            SingleLineFieldAlias = All
            CL.Locator = A
            CL.A.Name = near
            CL.A.Input = Road
            CL.Locator = B
            CL.B.Name = far
            CL.B.LocWks = kind=folder; wks=(note=(a;b); PATH = "sub\far")
            CL.B.Input = Lane
            CL.B.Input = Town)"));
    }

    static std::string finders_of(const Results& results) {
        std::string ids;
        for (const Geocoding::Address_candidate& result : results)
            ids += result.attributes.at("Loc_name");
        return ids;
    }
};

} // namespace

TEST_F(CompositeLocator, GathersTheResultsOfItsMembers) {
    // Unsorted, the results keep the order of the members. Sorted, B comes first, since the line
    // is its exact spelling and only close to A's.
    EXPECT_EQ(finders_of(search_line(*open_both(), "Mein Street")), "AB");
    const auto sorting = open_both("SortCandidates = true");
    EXPECT_EQ(finders_of(search_for(*sorting, {{"All", "Mein Street"}})), "BA");

    std::vector<std::string> names;
    for (const Geocoding::Field& field : sorting->get_candidate_fields())
        names.push_back(field.name);
    EXPECT_THAT(names, ElementsAre("City", "Addr_type", "Loc_name"));
}

TEST_F(CompositeLocator, AsksOnlyMembersThatHaveTheirRequiredInputs) {
    const auto locator = open_both();
    // The street is required, so B is not asked without "Lane". A has no input for "Town" and
    // finds its street in spite of "Bath".
    EXPECT_EQ(finders_of(search_for(*locator, {{"Road", "Mein Street"}, {"Town", "Bath"}})), "A");
    // A blank value counts as missing, which rules out A.
    EXPECT_EQ(finders_of(search_for(*locator, {{"Road", " "}, {"Lane", "Mein Street"}})), "B");
    // B is asked here, but has "Mein Street" only in Avon.
    EXPECT_EQ(finders_of(search_for(*locator, {{"Lane", "Mein Street"}, {"Town", "Bath"}})), "");
}

TEST_F(CompositeLocator, GivesPlacesInItsOwnSpatialReference) {
    const auto locator = open_both(R"(CL.SR.Descr = GEOGCS["Paris",DATUM["D_WGS_1984",
        CL.SR.Descr = SPHEROID["WGS_1984",6378137.0,298.257223563]],PRIMEM["Greenwich",0.0],
        CL.SR.Descr = UNIT["Grad",0.01570796326794897]])");
    // A grad is 0.9°, so the latitude of 2° becomes 2 / 0.9 = 2.22.
    EXPECT_NEAR(place_of(search_line(*locator, "Mill").at(0)).y, 2 / 0.9, 1e-6);
}

TEST_F(CompositeLocator, TakesThePlaceOfTheFirstMemberThatHasOne) {
    // B has a record at this very point, but A is asked first and has one 11 m away.
    EXPECT_EQ(finders_of(search_near(*open_both(), 1.0001, 1, 50)), "A");
    EXPECT_EQ(finders_of(search_near(*open_both(), 2, 2, 50)), "B");
    EXPECT_EQ(finders_of(search_near(*open_both(), 2, 2, 50, true)), "");

    Description forward_only = streets_in_cities({{{"Elm", "Avon"}, point(1, 1)}});
    // A member that cannot geocode in reverse is passed over, even with a record at the very
    // point.
    forward_only.reverse_geocodings.clear();
    write("near", forward_only);
    EXPECT_EQ(finders_of(search_near(*open_both(), 1, 1, 50)), "B");
}

TEST_F(CompositeLocator, RefusesOrSkipsBadMembers) {
    // "sub/.." leads back to the same folder by another spelling, so the loop shows only when
    // paths are compared in canonical form.
    write_text("loop", "CL.Locator = L\nCL.L.Name = both\nCL.L.LocWks = path=sub/..");
    for (const std::string bad : {"CL.A.Name =", "CL.A.Name = absent", "CL.A.LocWks = path=absent",
                                  "CL.A.Name = both", "CL.A.Name = loop"}) {
        EXPECT_THROW(open_both(bad), Geocoding::Invalid_locator_properties_exception) << bad;
        for (const char* remedy : {"\nCL.SkipBadLocators = 1", "\nCL.A.Enabled = false"})
            EXPECT_EQ(finders_of(search_line(*open_both(bad + remedy), "Mein Street")), "B") << bad;
    }
    EXPECT_THROW(open_both("Fields = Road"), Geocoding::Invalid_locator_properties_exception);
}

TEST_F(CompositeLocator, NamesTheFileThatKeepsItFromOpening) {
    std::filesystem::remove(folder_.path() / "sub" / "far" / "far.lox");
    try {
        open_both();
        FAIL() << "It opened without the data of a member.";
    } catch (const Geocoding::Geocode_exception& error) {
        EXPECT_THAT(error.message(),
                    testing::AllOf(testing::HasSubstr("\"B\""), testing::HasSubstr("far.lox")));
    }
}

TEST_F(CompositeLocator, MayHoldAnotherTwice) {
    // Called for the file it writes, which "outer" names twice. That is no loop, since the first
    // copy is no longer being opened when the second one is.
    open_both();
    const auto locator = Geocoder::create(write_text("outer", R"(
        SingleLineField = Line
        CL.Locator = X
        CL.X.Name = both
        CL.Locator = Y
        CL.Y.Name = both)"));
    // The outer ids X and Y take the place of the inner "B".
    EXPECT_EQ(finders_of(search_line(*locator, "Mill")), "XY");
}

// Else a few small files fill the memory.
TEST_F(CompositeLocator, RefusesTooManyMembersInAll) {
    write_text("0", "CL.Locator = A\nCL.A.Name = near");
    // Level 0 has 1 member, and each higher level n has 3 * (1 + members of level n - 1): 6, 21,
    // then 66 at level 3, which is below the limit of 256. Level 30 is far above it, and skipping
    // bad locators must not hide that.
    for (int level = 1; level <= 30; ++level) {
        std::string text = "CL.SkipBadLocators = true\n";
        for (const std::string id : {"A", "B", "C"})
            text +=
                "CL.Locator = " + id + "\nCL." + id + ".Name = " + std::to_string(level - 1) + '\n';
        write_text(std::to_string(level), text);
    }
    const auto open = [&](const char* name) {
        return Geocoder::create((folder_.path() / name).string());
    };
    open("3.loc");
    EXPECT_THROW(open("30.loc"), Geocoding::Invalid_locator_properties_exception);
}

} // namespace Locator_tests
