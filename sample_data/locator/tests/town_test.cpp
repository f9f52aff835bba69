/*
 * Asks locators for addresses, streets, places and coordinates in the ways people type them, and
 * checks the texts, places, scores or attributes that come back. Most of the questions go to the
 * locators of one town, which `town()` builds when it is first called and the tests then share.
 * Some tests measure the share of hits over a sample of the town's addresses, others go through
 * tables of typed texts and the answers they must get. Where a test needs houses or streets that
 * the town lacks, or lacks some that it has, it writes a locator of its own into a temporary
 * folder.
 */
#include "core/geocoding/base/wide_text.h"
#include "sample_data/locator/locator_writer.h"
#include "sample_data/locator/osm/ground.h"
#include "sample_data/locator/osm/house_ranges.h"
#include "sample_data/locator/osm/osm_locators.h"
#include "sample_data/locator/tests/asking.h"
#include "testing/temporary_folder.h"

#include <gtest/gtest.h>

#include <future>

namespace Sample_data::Locator {
namespace {

// The tests take every so-manieth address. With 1 they go through the whole town.
constexpr std::size_t c_stride = 37;

// The order of the members matters. The locators are written into `folder` from `gazetteer`, so
// both must be there before `all` is made, and as members go in reverse order, `all` is closed
// before its folder goes.
struct Town {
    // Opens one locator of the folder by itself, such as "streets" or "addresses", so that a test
    // sees its answers without those of the others. Each call makes a new geocoder, which belongs
    // to the caller.
    std::unique_ptr<Geocoder> open(const std::string& name) const {
        return Geocoder::create(folder.file(name + ".loc"));
    }

    Testing::Temporary_folder folder;
    Gazetteer gazetteer = gather(Osm::read_extract(Osm::town_extract_path()));
    std::unique_ptr<Geocoder> all = Geocoder::create(write_locators(folder.path(), gazetteer));
};

// The first call reads the extract and writes the locators, which later calls in the same process
// reuse. Though the town is const, `*town().all` is not, since a `unique_ptr` does not pass its
// constness on to what it points to.
const Town& town() {
    static const Town town;
    return town;
}

// Some thirty addresses stand in two places of the town, of which only one can come first.
bool has_place_at(const Address& address, Osm::Position position) {
    // The address itself is in the gazetteer too, so this holds for its own place as well as for
    // that of a twin with the same house, street and zone. The tenth of a metre only makes up for
    // rounding on the way through a locator.
    return std::ranges::any_of(town().gazetteer.addresses, [&](const Address& twin) {
        return twin.house == address.house && twin.street == address.street &&
               twin.zone == address.zone && meters_between(twin.position, position) < 0.1;
    });
}

// Returns the share of the addresses whose first candidate lies at their place.
template <class Ask>
double hit_rate(const char* manner, Ask ask) {
    // `ask` gets an address and its index, which serves as the seed for slips. As the stride of 37
    // leaves a remainder of 1 when divided by 3, a choice among three spellings changes from one
    // address to the next.
    const std::vector<Address>& addresses = town().gazetteer.addresses;
    // Both are floating-point numbers so that the quotient is a share. Without addresses it would
    // be 0/0, which is no number and fails every comparison with a limit, so an empty gazetteer
    // cannot pass for a full score.
    double hits = 0, count = 0;
    for (std::size_t index = 0; index < addresses.size(); index += c_stride, ++count) {
        const Candidates found = ask(addresses[index], index);
        // Only the place decides, not the text of the candidate. It is compared with the address
        // as the gazetteer has it, whatever `ask` made of it. Misses are printed, since a rate
        // alone would not tell which addresses to look at.
        if (!found.empty() && has_place_at(addresses[index], position_of(found[0])))
            ++hits;
        else
            std::cout << manner << ": " << line_of(addresses[index]) << " gives "
                      << (found.empty() ? "nothing" : found[0].address) << '\n';
    }
    std::cout << manner << ": " << hits << " of " << count << '\n';
    return hits / count;
}

// Asks in a single line, which `type_in` makes of an address and a seed.
template <class Type_in>
double line_hit_rate(const char* manner, Type_in type_in) {
    // The address is taken by value, so `type_in` may spoil it at will. `hit_rate` still measures
    // against the original in the gazetteer.
    return hit_rate(manner, [&](Address address, std::size_t seed) {
        return find(*town().all, type_in(address, seed));
    });
}

std::string lowered(const std::string& text) {
    namespace Geocoding = Vorl_runtimecore::Geocoding;
    // Goes through wide characters because a letter such as "Ä" takes two bytes in UTF-8, and
    // changing these one by one would not give "ä".
    std::wstring wide = Geocoding::to_wide(text);
    std::ranges::transform(wide, wide.begin(), Geocoding::to_lower);
    return Geocoding::to_utf8(wide);
}

// Makes "Turmstr.", "Turmstr" or "Turmstrasse" of "Turmstraße" for the seeds 0, 1 and 2. A street
// without that ending, such as "Ponyweg", stays as it is.
std::string shortened(std::string street, std::size_t seed) {
    const char* const endings[] = {"tr.", "tr", "trasse"};
    // Looking for the word without its first letter finds both "Straße" and "straße" and keeps the
    // case of that letter. The length to replace is counted in bytes, of which "ß" has two.
    if (const std::size_t place = street.find("traße"); place != street.npos)
        street.replace(place, std::string_view("traße").size(), endings[seed % 3]);
    return street;
}

TEST(Town, addresses_come_first_at_their_own_place) {
    // One address in a hundred may miss, as long as the rest come first at their own place.
    EXPECT_GE(line_hit_rate("number last", [](auto& address, auto) { return line_of(address); }),
              0.99);
    EXPECT_GE(line_hit_rate("number first",
                            [](const Address& address, auto) {
                                return address.house + ' ' + address.street + ' ' +
                                       address.zone.city + ' ' + address.zone.postcode;
                            }),
              0.99);
    EXPECT_GE(hit_rate("in fields",
                       [](const Address& address, auto) {
                           // The same parts as in a line, but each in the field where it belongs,
                           // so that the locator need not find out which is which.
                           return geocode(*town().all,
                                          {{"Address", address.street + ' ' + address.house},
                                           {"Postcode", address.zone.postcode},
                                           {"City", address.zone.city}});
                       }),
              0.99);
    // Here no miss is allowed, because the question is the very position of the address. Another
    // address at the same spot counts as a hit, since only places are compared.
    EXPECT_GE(hit_rate("in reverse",
                       [](const Address& address, auto) {
                           return reverse_geocode(*town().all, address.position, 50);
                       }),
              1);
}

TEST(Town, careless_typing_is_forgiven) {
    using Change = void (*)(Address&, std::size_t);
    // Each manner changes a copy of the address before it becomes a line. "lower case" changes
    // nothing here, as its work is done on the whole line later, and it must stay the first entry
    // to be recognised there.
    const std::pair<const char*, Change> manners[] = {
        {"lower case", [](Address&, std::size_t) {}},
        {"abbreviated", [](Address& a, std::size_t seed) { a.street = shortened(a.street, seed); }},
        {"without postcode", [](Address& a, std::size_t) { a.zone.postcode.clear(); }},
        {"swapped letters",
         [](Address& a, std::size_t seed) { a.street = with_swapped_letters(a.street, seed); }},
        {"wrong letter",
         [](Address& a, std::size_t seed) { a.street = with_wrong_letter(a.street, seed); }},
    };
    // The loop has to go by reference: the lambda recognises the first manner by its address in
    // the array, which a copy would not have.
    for (const auto& manner : manners) {
        const auto type_in = [&](Address& address, std::size_t seed) {
            manner.second(address, seed);
            // The line is put into lower case as a whole, so that the city is changed along with
            // the street.
            return &manner == manners ? lowered(line_of(address)) : line_of(address);
        };
        // The limit is lower than for careful typing, since a slip can turn one name into
        // something nearer to another.
        EXPECT_GE(line_hit_rate(manner.first, type_in), 0.95) << manner.first;
    }
}

TEST(Town, each_kind_of_text_is_found) {
    // The positions are the extract's, as GDAL reads it; those of references are GeoConvert's.
    const Osm::Position house{13.2611288, 53.5544838};
    const std::string address = "Stargarder Straße 18, 17033 Neubrandenburg";
    // A case without a position has only its text checked. Texts give the latitude first, but
    // positions the longitude: "53°33'18"N 13°15'36"E" is 53 + 33/60 + 18/3600 = 53.555 and 13 +
    // 15/60 + 36/3600 = 13.26, and so expects {13.26, 53.555}. West and south are negative, so "W
    // 0 30, s 12.5°" gives -12.5 and -0.5, although the longitude is typed first there.
    const struct {
        const char* typed;
        std::string text;
        std::optional<Osm::Position> position = {};
    } cases[] = {
        {"STARGARDER STRASSE 18 NEUBRANDENBURG", address, house},
        {"Neubrandenburg, Stargarderstr.18", address, house},
        {"Stargader Str. 18, 17034 Neubrandenburg", address, house},
        {"Stargarder Straße18", address, house},
        {"Stargarder   Straße Nr. 18, D-17033 Neubr", address, house},
        {"Stargadrer Str. 18, DE-17033 Neubrandenburg", address, house},
        {"Stargarder\u00a0Straße\u00a018-20, Neubrandenburg, Germany", address, house},
        {"Stargarder Str. 18, 17033, Mecklenburg-Vorpommern, Deutschland", address, house},
        {"Kra\u0308merstr. 1", "Krämerstraße 1, 17033 Neubrandenburg"},
        {"Gr. Wollweberstr. 24", "Große Wollweberstraße 24, 17033 Neubrandenburg"},
        {"Stargarder Straße", "Stargarder Straße, Neubrandenburg"}, // the largest of four cities
        {"Poststr. 977a", "Poststraße, Neubrandenburg"},            // as there is no such house
        {"17034", "17034, Neubrandenburg"},
        {"Neubrandenburg, Ecke Poststr./Stargarder Str.",
         "Poststraße & Stargarder Straße, Neubrandenburg"},
        {"(53,5544838°; +13,2611288°)", "53.554484, 13.261129", house},
        {"53°33’18”N 13°15,6’O", "53.555000, 13.260000", {{13.26, 53.555}}},
        {"Stargarder Straße 10 a, Bargensdorf",
         "Stargarder Straße 10a, 17094 Bargensdorf",
         {{13.2897165, 53.509546}}},
        {"Poststr. & Stargarder Straße", "Poststraße & Stargarder Straße, Neubrandenburg"},
        {"Turmstraße Ecke Stargarder Str, 17033", "Turmstraße & Stargarder Straße, Neubrandenburg"},
        {"wilhelm kuelz strasse", "Wilhelm-Külz-Straße, Neubrandenburg"},
        {"Neubrandenburg", "Neubrandenburg"},
        {"Penzlin", "Penzlin"},
        {"53.5544838, 13.2611288", "53.554484, 13.261129", house},
        {"-33.5 -70.25", "-33.500000, -70.250000", {{-70.25, -33.5}}},
        {"53°33'18\"N 13°15'36\"E", "53.555000, 13.260000", {{13.26, 53.555}}},
        {"-53°33'18\" / 13°15'36\"", "-53.555000, 13.260000", {{13.26, -53.555}}},
        {"W 0 30, s 12.5°", "-12.500000, -0.500000", {{-0.5, -12.5}}},
        {"33U UV 84793 35300", "33UUV8479335300", {{13.2609110, 53.5539327}}},
        {"zgh1234512345", "ZGH1234512345", {{91.7149061, 86.2855572}}},
    };
    for (const auto& [typed, text, position] : cases) {
        const Candidates found = find(*town().all, typed);
        // Ends the test where nothing is found, because the next lines read the first candidate. A
        // wrong text, by contrast, lets the remaining cases go on.
        ASSERT_FALSE(found.empty()) << typed;
        EXPECT_EQ(found[0].address, text) << typed;
        if (position) {
            // A metre leaves room for the rounding of typed coordinates and references, but not
            // for the house next door.
            EXPECT_LT(meters_between(position_of(found[0]), *position), 1) << typed;
        }
    }
    // A whole address may also stand in the field for street and house. `at` throws if nothing is
    // found, which fails the test instead of reading past the end.
    EXPECT_EQ(geocode(*town().all, {{"Address", address}}).at(0).address, address);
    // The point lies by that of the reference "33U UV 84793 35300" above. Only the zone, the
    // square and the first four digits of the easting are compared, so the last metre may be
    // rounded either way. In reverse the reference has blanks, whereas a typed one comes back
    // without them.
    EXPECT_EQ(
        reverse_geocode(*town().open("grid"), {13.26091, 53.55393}, 1).at(0).address.substr(0, 11),
        "33U UV 8479");
}

// People look at what is found while they type.
TEST(Town, half_typed_names_and_loose_addresses_are_found) {
    // Only the text of the first candidate is compared. Where a house is not known, the street is
    // expected in its place, without a postcode, as in "Turmstraße, Neubrandenburg".
    const std::pair<const char*, const char*> cases[] = {
        {"Turms", "Turmstraße, Neubrandenburg"},
        {"Marktpl", "Marktplatz, Neubrandenburg"},
        {"Turms Neubr", "Turmstraße, Neubrandenburg"},
        {"Hochstr. HH", "An der Hochstraße, Neubrandenburg"},
        {"Turms 5", "Turmstraße 5, 17033 Neubrandenburg"},
        {"stargarder 18", "Stargarder Straße 18, 17033 Neubrandenburg"},
        {"Wollweberstr 12", "Große Wollweberstraße 12, 17033 Neubrandenburg"},
        {"Stargrader Tor 3", "Stargarder Tor 3, 17033 Neubrandenburg"},
        {"Gr Wollweberstr 12", "Große Wollweberstraße 12, 17033 Neubrandenburg"},
        {"Kl Wollweberstr", "Kleine Wollweberstraße, Neubrandenburg"},
        {"An d. Marienkirche 1A", "An der Marienkirche 1A, 17033 Neubrandenburg"},
        {"in d sasse 12", "In der Sasse 12, 17036 Neubrandenburg"},
        {"a.d. Landwehr 4", "An der Landwehr 4, 17033 Neubrandenburg"},
        {"i. d. Sasse 12", "In der Sasse 12, 17036 Neubrandenburg"},
        {"Geschw.-Scholl-Str. 5", "Geschwister-Scholl-Straße 5, 17033 Neubrandenburg"},
        {"Engels-Ring 5", "Friedrich-Engels-Ring 5, 17033 Neubrandenburg"},
        {"Fr.-Engels-Ring 29", "Friedrich-Engels-Ring 29, 17033 Neubrandenburg"},
        {"Friedr.-Engels-Ring 52", "Friedrich-Engels-Ring 52, 17033 Neubrandenburg"},
        {"bert brecht 4", "Bertolt-Brecht-Straße 4, 17034 Neubrandenburg"},
        {"fr. engels", "Friedrich-Engels-Ring, Neubrandenburg"},
        {"Engelsring 29", "Friedrich-Engels-Ring 29, 17033 Neubrandenburg"},
        {"j gagarin ring 28", "Juri-Gagarin-Ring 28, 17036 Neubrandenburg"},
        {"Carl-v.-Linne-Str 79", "Carl-von-Linné-Straße 79, 17033 Neubrandenburg"},
        {"C. v. Linné Str. 79", "Carl-von-Linné-Straße 79, 17033 Neubrandenburg"},
        {"Kl. Nemerow", "Klein Nemerow, Groß Nemerow"},
        {"Am Damm 10, Kl. Nemerow", "Am Damm 10, 17094 Groß Nemerow"},
        {"Seestr. 11, Gr Nemerow", "Seestraße 11, 17094 Groß Nemerow"},
        // Without the first words, the next may be half typed or have a slip, too.
        {"wollweber 7", "Große Wollweberstraße 7, 17033 Neubrandenburg"},
        {"wolweberstr 7", "Große Wollweberstraße 7, 17033 Neubrandenburg"},
        {"beethov 20", "Ludwig-van-Beethoven-Ring 20, 17033 Neubrandenburg"},
        {"beethovenri", "Ludwig-van-Beethoven-Ring, Neubrandenburg"},
        {"zetkn 11", "Clara-Zetkin-Straße 11, 17033 Neubrandenburg"},
        {"Lindesntraße 19",
         "Lindenstraße 19, 17033 Neubrandenburg"}, // and not in Carl-von-Linné-Straße
        {"Caspar-David-Friedrich-Ring 12", "Caspar-D.-Friedrich-Ring 12, 17033 Neubrandenburg"},
        {"caspar davi", "Caspar-D.-Friedrich-Ring, Neubrandenburg"},
        {"Treptower / Stargard", "Treptower Straße & Stargarder Straße, Neubrandenburg"},
        {"Bäcker Burg Stargard", "Bäckerei, Burg Stargard"},   // and not the town
        {"Rathaus", "Rathaus, Neubrandenburg"},                // and no other office of the town
        {"marx", "Karl-Marx-Statue, Neubrandenburg"},          // and not "Markt"
        {"rost", "Rostocker Straße, Neubrandenburg"},          // and not "Alte Post"
        {"grün", "Grüne Straße, Neubrandenburg"},              // and not "Gr. ..."
        {"kinderarzt", "Kinderarzt U. Kragl, Neubrandenburg"}, // and no "Kindergarten"
        {"kita morgenstern", "Kita \"Morgenstern\", Neubrandenburg"},
        {"Kita „Morgenstern“", "Kita \"Morgenstern\", Neubrandenburg"},
        {"awo seniorenpark", "AWO Seniorenpark, Neubrandenburg"}, // which is only a building
        {"roter mond", "Hebammenhaus \"Roter Mond\", Neubrandenburg"},
        {"Ihlenfelder Str 112", "Ihlenfelder Straße 112-114, 17034 Neubrandenburg"},
        {"Ponyweg 41", "Ponyweg 41, 17034 Neubrandenburg"}, // and not "37-43"
        {"Malzstraße 110", "Malzstraße 108/110, 17034 Neubrandenburg"},
        {"„Turmstraße 5“", "Turmstraße 5, 17033 Neubrandenburg"},
        {"Turmstraße Hausnr. 5", "Turmstraße 5, 17033 Neubrandenburg"},
        {"Turmstraße H-Nr. 5+7", "Turmstraße 5, 17033 Neubrandenburg"},
        {"Turmstraße H.-Nr. 5", "Turmstraße 5, 17033 Neubrandenburg"},
        {"Lindenstr. 5/3/12", "Lindenstraße 5, 17033 Neubrandenburg"},
        {"Ihlenfelder Str 112/3/12", "Ihlenfelder Straße 112-114, 17034 Neubrandenburg"},
        {"beim Fürstenkeller", "Fürstenkeller, Neubrandenburg"},
        {"Gasthaus Fürstenkeller", "Fürstenkeller, Neubrandenburg"},
        {"Sparkasse Marktplatz", "Sparkasse, Neubrandenburg"}, // and not the square
        {"Ecke Ziegelbergstr. Wilhelm-Külz-Str.",
         "Ziegelbergstraße & Wilhelm-Külz-Straße, Neubrandenburg"},
        {"an der Ecke Rosenstr/Ziegelbergstr", "Rosenstraße & Ziegelbergstraße, Neubrandenburg"},
        {"Rosenstr., an der Ecke Ziegelbergstr.", "Rosenstraße & Ziegelbergstraße, Neubrandenburg"},
        {"Rosenstr./Ecke Ziegelbergstr.", "Rosenstraße & Ziegelbergstraße, Neubrandenburg"},
        {"Kreuzung Rosenstr./Ziegelbergstr.", "Rosenstraße & Ziegelbergstraße, Neubrandenburg"},
        {"An der Kreuzung 5", "An der Kreuzung 5, 17094 Holldorf"},
        {"Kreuzung Stargarder Poststr", "Stargarder Straße & Poststraße, Neubrandenburg"},
        // These don't meet, and there is no "Hamburger Straße".
        {"Kreuzung Rosenstr./Turmstr.", "Rosenstraße, Neubrandenburg"},
        {"Rostocker Ecke Schimmelweg", "Rostocker Straße, Neubrandenburg"},
        {"Rostocker Str / Schimmelweg", "Rostocker Straße, Neubrandenburg"},
        {"Kreuzung Rostocker Schimmelweg",
         "Rostocker Straße, Neubrandenburg"}, // and not "Kreuzgang"
        {"Hamburger Ecke Schimmelweg", "Schimmelweg, Neubrandenburg"},
        {"Rostocker Ecke", "Rostocker Straße, Neubrandenburg"}, // while more is typed
        {"B 96", "B 96, Neubrandenburg"},
        {"b104", "B 104, Neubrandenburg"},
        // There are also houses with the numbers 24 and 13.
        {"Gladiolenweg 2-4", "Gladiolenweg 2, 17033 Neubrandenburg"},
        // Of these only a part is known.
        {"Turmstr. 9a", "Turmstraße 9, 17033 Neubrandenburg"},
        {"Lindenstr 62-63", "Lindenstraße 63, 17033 Neubrandenburg"},
        {"Rosenstr. 4 NB", "Rosenstraße 4, 17094 Burg Stargard"}, // which the other town lacks
        {"Eichhörnchenweg 1 3. Stock", "Eichhörnchenweg 1, 17036 Neubrandenburg"},
        {"Behmenstr 912-914", "Behmenstraße, Neubrandenburg"},
        {"Dorfstr 12, Weitin", "Dorfstraße, Neubrandenburg"}, // and not the house in Neuendorf
        // These houses do not exist, though "Am Trockenen Weg 3" and "Am Pferdemarkt 1" do.
        {"Trockener Weg 3", "Trockener Weg, Neubrandenburg"},
        {"Pferdemarkt 1", "Pferdemarkt, Neubrandenburg"},
        {"stargarder 999", "Stargarder Straße, Neubrandenburg"},
        {"august milarch 1", "August-Milarch-Straße, Neubrandenburg"},
        {"Stargarder Str.999", "Stargarder Straße, Neubrandenburg"},
        {"Demminer Str 1 b", "Demminer Straße, Neubrandenburg"},
        {"№999 Stargarder Straße", "Stargarder Straße, Neubrandenburg"},
        {"999a-999c, Stargarder Straße", "Stargarder Straße, Neubrandenburg"},
        {"Stargarder Straße n° 999 bis", "Stargarder Straße, Neubrandenburg"},
    };
    for (const auto& [typed, text] : cases) {
        const Candidates found = find(*town().all, typed);
        // What was typed goes into the message, as many cases expect the same answer and the text
        // alone would not tell them apart.
        ASSERT_FALSE(found.empty()) << typed;
        EXPECT_EQ(found[0].address, text) << typed;
    }
}

TEST(Town, a_number_in_front_of_a_whole_address_is_no_house_number) {
    // Each beginning brings its own blank and is put before both addresses, which makes twelve
    // texts such as "8:30 Gartenstr. 12 Burg Stargard". The number behind the street must win over
    // the one in front.
    for (const char* number : {"7. ", "7 ", "7) ", "8-9 ", "8:30 ", "8 Uhr, "}) {
        for (const auto& [typed, text] :
             {std::pair("Gartenstr. 12 Burg Stargard", "Gartenstraße 12, 17094 Burg Stargard"),
              std::pair("Friedländer Tor 3, Neubrandenburg",
                        "Friedländer Tor 3, 17033 Neubrandenburg")}) {
            const Candidates found = find(*town().all, std::string(number) + typed);
            ASSERT_FALSE(found.empty()) << number << typed;
            EXPECT_EQ(found[0].address, text) << number << typed;
        }
    }
    // The same must hold where the city has a field of its own and the number stands at the start
    // of the other field.
    EXPECT_EQ(geocode(*town().all, {{"Address", "7. Gartenstr. 12"}, {"City", "Burg Stargard"}})
                  .at(0)
                  .address,
              "Gartenstraße 12, 17094 Burg Stargard");
}

// What people add to an address costs it some of its score, but neither its place nor its lead.
TEST(Town, words_that_are_no_part_of_an_address_are_passed_over) {
    const std::string house = "Woldegker Straße 27, 17033 Neubrandenburg";
    // The expected texts are strings, not pointers as in the table above, so that `house` can be
    // used for the many cases that mean the same house.
    const std::pair<const char*, std::string> cases[] = {
        {"Woldegker Str 27 hinterhof", house},
        {"27 Woldegker Str, 2. Stock", house},
        {"Woldeker Str 27 bei Müller", house},
        {"Woldegker Str 27, Fritscheshof, 17033 Neubrandenburg", house},
        {"Woldegker Str 27, 17033 Neubrandenburg, Tel. 0395/123456", house},
        {"17033 Neubrandenburg, Woldegker Str 27, кв. 5", house},
        {"Bachstr. 12 c, Krause", "Bachstraße 12c, 17033 Neubrandenburg"}, // and not 12
        {"flat 3, 27 Woldegker Str", house},
        {"Wohnung 4 Woldegker Str 27", house},
        // There are also "Platanenstraße 4", "Hans-Marchwitza-Straße 3" and "Woldegker Straße 2".
        {"flat 4, 27 Woldegker Str, Neubrandenburg", house},
        {"Haus 3, Woldegker Str 27, Neubrandenburg", house},
        {"2. Stock, 27 Woldegker Str, Neubrandenburg", house},
        {"27 Apt 2b, Woldegker Str", house},
        {"flat 4, Hufeisenstr 999, Neubrandenburg", "Hufeisenstraße, Neubrandenburg"},
        {"Familie Krause, Woldegker Str 27, Hinterhaus, 17033 Neubrandenburg", house},
        {"Stargarder Straße 10 a Hinterhaus, Bargensdorf",
         "Stargarder Straße 10a, 17094 Bargensdorf"},
        {"7. Gartenstr. 12 Hinterhaus, Burg Stargard", "Gartenstraße 12, 17094 Burg Stargard"},
        {"27 Woldegker Str 2. Stock, Neubrandenburg", house},
        // These houses do not exist.
        {"7. Gartenstr. 999, Burg Stargard", "Gartenstraße, Burg Stargard"},
        {"Krause, Schulstr. 3, Wulkenzin, 10 Uhr", "Schulstraße, Wulkenzin"},
        {"Krause, Schulstr. 3, Hinterhaus, Wulkenzin", "Schulstraße, Wulkenzin"},
        {"Stargarder Str 999, Wohnung 12", "Stargarder Straße, Neubrandenburg"},
        {"bei Müller, Stargarder Str 999", "Stargarder Straße, Neubrandenburg"},
        {"Lindenstr 1b Hinterhaus, Burg Stargard", "Lindenstraße, Burg Stargard"},
        {"Turmstraße Seiteneingang", "Turmstraße, Neubrandenburg"},
    };
    for (const auto& [typed, text] : cases) {
        const Candidates found = find(*town().all, typed);
        ASSERT_FALSE(found.empty()) << typed;
        EXPECT_EQ(found[0].address, text) << typed;
        // The first candidate must be right and yet score below 80, the limit under which
        // `what_is_not_there_gets_no_high_score` keeps its answers too. A caller can thus tell an
        // address with unexplained words from one that fits as a whole.
        EXPECT_LT(found[0].score, 80) << typed;
    }
    // With fields the added word stands beside street and house, while the city is given apart.
    // Only the text is checked here.
    EXPECT_EQ(geocode(*town().all,
                      {{"Address", "Woldegker Str 27 hinterhof"}, {"City", "Neubrandenburg"}})
                  .at(0)
                  .address,
              house);
    // A part of a street's name finds it behind a house in a street with a name that is like it.
    for (const char* typed : {"Hochstr. 7", "Hochstr. 7 HH", "Hochstr. 7 HH, Neubrandenburg"}) {
        // The street may stand anywhere among the candidates, since a house of another street is
        // expected before it.
        EXPECT_TRUE(std::ranges::any_of(find(*town().all, typed),
                                        [](const Address_candidate& candidate) {
                                            return candidate.address ==
                                                   "An der Hochstraße, Neubrandenburg";
                                        }))
            << typed;
    }
}

TEST(Town, places_are_found_by_what_they_are) {
    // The first pair is written out because the type of the list is deduced from it, which lets
    // the others do with braces. The second text is a name that has to be among the candidates,
    // not the first of them.
    for (const auto& [typed, name] : {std::pair("bakery", "Hatscher"),
                                      {"Bäcker", "Hatscher"},
                                      {"petrol station", "Aral"},
                                      {"school", "Albert-Einstein-Gymnasium"},
                                      {"museum", "Treptower-Tor-Turm"},
                                      {"museu", "Treptower-Tor-Turm"},
                                      {"cemetery", "Neuer Friedhof"},
                                      {"Klinik", "Dr.-Bonhoeffer-Klinikum"},
                                      {"Polizei", "Bundespolizei"},
                                      {"police", "Polizei"}, // which has no name
                                      {"train station", "Bahnhof Neubrandenburg"},
                                      {"Bahnhof NB", "Bahnhof Neubrandenburg"},
                                      {"hosptial", "Dr.-Bonhoeffer-Klinikum"},
                                      {"Parkhaus", "Parkdeck"}}) {
        const Candidates found = find(*town().all, typed);
        std::set<std::string> names;
        // `at` throws for a candidate without a "Name", so the test also requires that each of
        // them has this attribute.
        for (const Address_candidate& candidate : found)
            names.insert(candidate.attributes.at("Name"));
        // This also guards the next line: if nothing was found, the set is empty and the test ends
        // before the first candidate is read.
        ASSERT_TRUE(names.contains(name)) << typed;
        // A street whose name resembles the kind, as a "Schulstraße" does "school" in German, must
        // not come before the places.
        EXPECT_NE(found[0].attributes.at("Type"), "street") << typed;
    }
}

// Two houses stand 77 m apart at Jahnstraße 3. Shops share the door of Marktplatz 1.
TEST(Town, two_houses_with_one_address_are_both_found) {
    // The number is that of the candidates with the full score. Two houses far apart must both be
    // offered, while several entries at one door must not repeat the same answer.
    for (const auto& [typed, count] : {std::pair("Jahnstr 3", 2), {"Marktplatz 1", 1}}) {
        // Asks the addresses alone, so that no place or street can add to the count. The locator
        // is opened for this one statement, and the candidates outlast it.
        const Candidates found = find(*town().open("addresses"), typed);
        EXPECT_EQ(std::ranges::count(found, 100, &Address_candidate::score), count) << typed;
    }
}

TEST(Town, a_misspelt_kind_finds_as_many_places) {
    // A set leaves out order and repetition, so that two searches are equal if they find the same
    // places, whatever the scores and ranks.
    const auto names_of = [](const char* typed) {
        std::set<std::string> names;
        for (const Address_candidate& candidate : find(*town().all, typed))
            names.insert(candidate.address);
        return names;
    };
    // The whole sets must match. It is not enough that the misspelt word finds some pharmacy, as
    // it would if it only matched a few names by chance.
    for (const auto& [typed, meant] :
         {std::pair("apoteke", "apotheke"), {"apotehke", "apotheke"}, {"restarant", "restaurant"}})
        EXPECT_EQ(names_of(typed), names_of(meant)) << typed;
}

TEST(Town, what_is_not_there_gets_no_high_score) {
    // Among these are houses and crossings that do not exist, a right street in a wrong town or
    // country, words that fit far too much, and coordinates out of range: a latitude of 95.5 lies
    // beyond the pole, and the grid has 60 zones, not 99.
    for (const char* typed :
         {"Stargarder Straße 918, Neubrandenburg", "Stargarder Straße 18, Hamburg",
          "Kurfürstendamm 1, 17033 Neubrandenburg", "Goethestraße 1, 17094 Burg Stargard",
          "Poststraße & Rostocker Straße", "Straße", "Weg 1", "12", "100 200", "95.5, 13.2",
          "99U UV 84793 35300", ",", "Main Street 5", "Stargarder Straße 18x", "53,557",
          "Stargarder Straße 18, Neubrandenburg, France"}) {
        // Each candidate is checked, not just the first. Finding nothing is fine as well, since
        // the loop then has nothing to do.
        for (const Address_candidate& candidate : find(*town().all, typed))
            EXPECT_LT(candidate.score, 80) << typed << " gives " << candidate.address;
    }
}

// "Querstraße" begins almost like the third, and "Treptower Straße" like the last.
TEST(Town, short_nonsense_is_no_half_typed_name) {
    // Here a low score is not enough: the list must be empty, or each key pressed at the beginning
    // would bring up names that have nothing to do with it.
    for (const char* typed : {"ab", "ab cd", "qwer", "qwer tz", "trew qu", "wert zu"})
        EXPECT_TRUE(find(*town().all, typed).empty()) << typed;
    // The counterpart: being strict with nonsense must not cost real slips. "mrkt" lacks a letter
    // and "woxde" has a wrong one, yet both must lead to a name that begins as meant.
    for (const auto& [typed, name] : {std::pair{"mrkt", "Markt"}, {"woxde", "Woldegker"}}) {
        const Candidates found = find(*town().all, typed);
        ASSERT_FALSE(found.empty()) << typed;
        EXPECT_TRUE(found[0].address.starts_with(name)) << found[0].address;
    }
}

TEST(Town, a_letter_may_be_missing_in_a_short_word_before_a_number) {
    // The comma belongs to the expected beginning. Without it "Lindenstraße 6" would also accept a
    // house 60 or 6a.
    for (const auto& [typed, street] : {std::pair{"lide 6", "Lindenstraße 6,"},
                                        {"utkek 1", "Am Utkiek 1,"},
                                        {"hürdee 8", "An der Hürde 8,"},    // one too many
                                        {"bahnd 4", "Bahnhofstraße 4,"}}) { // and not "Bahn"
        const Candidates found = find(*town().all, typed);
        ASSERT_FALSE(found.empty()) << typed;
        EXPECT_TRUE(found[0].address.starts_with(street)) << typed << ": " << found[0].address;
    }
}

// Each word fits hundreds of places and can be spelt in five ways. Unbounded, this takes minutes.
TEST(Town, a_pasted_text_of_common_words_comes_to_an_end) {
    std::string text;
    // "Straße " has eight bytes, as "ß" takes two, so the loop stops after 113 words at 904 bytes.
    while (text.size() < 900)
        text += "Straße ";
    // The search has to return at all for the test to end. What it finds then must not look like a
    // good answer, though every word of the text is a real one.
    for (const Address_candidate& candidate : find(*town().all, text))
        EXPECT_LT(candidate.score, 80) << candidate.address;
}

TEST(Town, an_intersection_is_found_both_ways) {
    // Asks the streets alone, as both the crossing and the way back to it are to come from them.
    const auto streets = town().open("streets");
    const Address_candidate crossing = find(*streets, "Poststraße/Stargarder Straße").at(0);
    // The streets keep the order in which they were typed, so the second one is found under
    // "Street2".
    EXPECT_EQ(crossing.attributes.at("Street2"), "Stargarder Straße");
    const Osm::Position place = position_of(crossing);
    // Moves the point by 0.00005 degrees to the east, about 3.3 m at this latitude and well within
    // the 30 m. The last argument asks for crossings instead of addresses.
    const Address_candidate found =
        reverse_geocode(*streets, {place.lon + 5e-5, place.lat}, 30, true).at(0);
    // The positions must be equal to the last digit, so that the answer is the crossing itself and
    // not a point on a street near the one asked for. The text is only searched for one name,
    // which leaves the order of the two open.
    EXPECT_EQ(position_of(found), place);
    EXPECT_NE(found.address.find("Stargarder Straße"), std::string::npos) << found.address;
}

// Of three houses in a row the middle one is taken off the map, and must be found between the
// others.
TEST(Town, a_missing_number_lies_between_its_neighbours_on_their_side) {
    Osm::Extract extract = Osm::read_extract(Osm::town_extract_path());
    // The houses go before `gather` sees the extract, so that the ranges of the sections are
    // derived without them. Taking them out of a finished gazetteer would leave their traces in
    // the ranges.
    std::erase_if(extract.nodes, [](const Osm::Node& node) {
        return node.tags.get("addr:street") == "Stargarder Straße" &&
               (node.tags.get("addr:housenumber") == "18" ||
                node.tags.get("addr:housenumber") == "39");
    });
    // Declared before the locator and thus removed after it, so the files stay as long as the
    // locator is in use.
    const Testing::Temporary_folder folder;
    const auto streets = Geocoder::create(
        write_locator(folder.path(), "streets", describe_streets(gather(extract).sections)));

    // The street runs north at about 13.2613° E.
    const Osm::Position even = position_of(find(*streets, "Stargarder Straße 18, 17033").at(0));
    // As the street runs north, the latitude tells whether the house lies between its neighbours,
    // and the longitude on which side it is. Even numbers are to the west of the middle, by at
    // least 0.00005 degrees or some 3 m.
    EXPECT_TRUE(even.lat < 53.5546458 && even.lat > 53.5543335 && even.lon < 13.26125);
    // Odd numbers stand on the other side, so here the longitude must be greater than that of the
    // middle.
    const Osm::Position odd = position_of(find(*streets, "Stargarder Straße 39, 17033").at(0));
    EXPECT_TRUE(odd.lat < 53.5548117 && odd.lat > 53.5544001 && odd.lon > 13.26135);
    // The way back from the estimated place must give the same number again, although no house of
    // the extract has it.
    EXPECT_EQ(reverse_geocode(*streets, odd, 20).at(0).address,
              "Stargarder Straße 39, 17033 Neubrandenburg");
}

// House 1 faces the road, and house 5 a lane of the same name.
TEST(Town, a_missing_number_is_found_round_a_corner) {
    // The road runs east along the equator, and the lane leaves it to the north halfway, at 0.001
    // degrees. There 0.0001 degrees are about 11 m in both directions, which keeps the numbers
    // simple.
    const std::vector<Street_section> roads{{"Elm Road", {}, {{0, 0}, {0.002, 0}}},
                                            {"Elm Road", {}, {{0.001, 0}, {0.001, 0.001}}}};
    // House 1 lies 11 m north of the road and house 5 as far west of the lane, so no single
    // section has both of them beside it.
    const std::vector<Address> houses{{"Elm Road", "1", {}, {0.0005, 0.0001}},
                                      {"Elm Road", "5", {}, {0.0009, 0.0005}}};
    const Testing::Temporary_folder folder;
    const auto streets = Geocoder::create(
        write_locator(folder.path(), "streets", describe_streets(derive_ranges(roads, houses))));
    // Number 3 is halfway from 1 to 5, and so is this point: (0.0005 + 0.0009) / 2 = 0.0007 and
    // (0.0001 + 0.0005) / 2 = 0.0003. It lies across the corner rather than along either street.
    const Osm::Position middle{0.0007, 0.0003};
    EXPECT_LT(meters_between(position_of(find(*streets, "3 Elm Road").at(0)), middle), 1);
    EXPECT_EQ(reverse_geocode(*streets, middle, 5).at(0).attributes.at("House"), "3");
}

TEST(Town, a_house_with_a_letter_may_stand_at_either_end_of_a_range) {
    // One section of about 111 m with the numbers 10 to 20 and no houses, so that a place can only
    // come from the range.
    const std::vector<Street_section> row{{"Elm Road", {}, {{0, 0}, {0.001, 0}}, 10, 20}};
    const Testing::Temporary_folder folder;
    const auto streets =
        Geocoder::create(write_locator(folder.path(), "streets", describe_streets(row)));
    // A letter does not push a number out of the range: "10a" is expected where 10 is, at the
    // start, and "20a" where 20 is, at the very end.
    for (const auto& [typed, lon] : {std::pair("10a Elm Road", 0.0), {"20a Elm Road", 0.001}}) {
        const auto found = find(*streets, typed);
        // Exactly one candidate may come, so the house must not be offered a second time, say
        // without its letter.
        ASSERT_EQ(found.size(), 1U) << typed;
        // The tolerance of 0.00002 degrees is about 2 m, little enough to tell the ends from the
        // numbers next to them.
        EXPECT_NEAR(position_of(found[0]).lon, lon, 2e-5) << typed;
    }
}

TEST(Town, a_region_may_lie_on_both_sides_of_the_date_line) {
    // The houses are some 64 m apart, though their longitudes differ by almost 360. Whoever merely
    // subtracts these takes them for houses at opposite ends of the map.
    const std::vector<Address> houses{{"Coast Road", "1", {}, {179.9995, -16.8}},
                                      {"Coast Road", "2", {}, {-179.9999, -16.8}}};
    const Testing::Temporary_folder folder;
    const auto locator =
        Geocoder::create(write_locator(folder.path(), "addresses", describe_addresses(houses)));
    // The longitude must come back as it was given, not shifted by a full turn to bring both
    // houses together.
    EXPECT_NEAR(position_of(find(*locator, "1 Coast Rd").at(0)).lon, 179.9995, 1e-6);
    // Asks from the eastern side of the map. House 1 is about 43 m away on the same side, and
    // house 2 about 21 m away beyond the line, so the nearer one comes first only if the distance
    // is measured across it.
    EXPECT_EQ(reverse_geocode(*locator, {179.9999, -16.8}, 50).at(0).address, "Coast Road 2");
}

// So little memory makes each member take blocks away from the others.
TEST(Town, requests_to_one_composite_run_side_by_side) {
    // Opens the shared files a second time, with its own small memory, so that the answers of
    // `town().all` can serve as the measure.
    const auto all = Geocoder::create(town().folder.file("all.loc"), {.memory_limit = 300'000});
    const std::vector<Address>& addresses = town().gazetteer.addresses;
    const auto ask = [&](Geocoder* locator, std::size_t first) {
        std::vector<std::string> answers;
        // Four runs that start at 0, 100, 200 and 300 and go on in steps of 400 never ask for the
        // same address, so each wants other blocks than its neighbours do.
        for (std::size_t index = first; index < addresses.size(); index += 400) {
            answers.push_back(find(*locator, line_of(addresses[index])).at(0).address);
            answers.push_back(
                reverse_geocode(*locator, addresses[index].position, 9).at(0).address);
        }
        return answers;
    };
    // Declared after the locator on purpose. The future of a `std::async` waits for its thread
    // when it is destroyed, so even if the test ends early, no run is left with a pointer to a
    // locator that is gone.
    std::vector<std::future<std::vector<std::string>>> runs;
    for (std::size_t run = 0; run < 4; ++run)
        runs.push_back(std::async(std::launch::async, ask, all.get(), 100 * run));
    // The answers must be those of the shared locator, asked from this thread alone, while later
    // runs may still be at work. `get` may be called once for each future, and it rethrows here
    // what a run has thrown, such as by `at(0)` on an empty list.
    for (std::size_t run = 0; run < runs.size(); ++run)
        EXPECT_EQ(runs[run].get(), ask(town().all.get(), 100 * run));
}

} // namespace
} // namespace Sample_data::Locator
