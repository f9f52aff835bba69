/*
 * Keeps a fixed table that links types of places to the English and German words people use for
 * them. Callers get the whole table or look up one row by its type; from a row they take all its
 * words for searching, or a single one to call a nameless place by. Rows are handed out as views
 * or pointers into the table, not as copies.
 */
#include "sample_data/locator/osm/kinds.h"

#include <algorithm>

namespace Sample_data::Locator {

namespace {

// Each row gives the type, the English words, the German words and, if there are any, the special
// ones. The first English and German word serves as the name, so neither list may be empty. A word
// may stand in several rows: "Friedhof" belongs to both "cemetery" and "grave_yard". The strings
// are built at startup, so initializers of static objects elsewhere must not rely on the table.
const Kind c_kinds[] = {
    {"atm", {"Cash machine", "ATM"}, {"Geldautomat", "Bankautomat"}},
    {"bakery", {"Bakery", "Baker"}, {"Bäckerei", "Bäcker"}},
    {"bank", {"Bank"}, {"Bank"}},
    {"beach", {"Beach"}, {"Strand", "Badestrand"}},
    {"bus_station", {"Bus station", "Coach station"}, {"Busbahnhof", "ZOB"}},
    {"butcher", {"Butcher"}, {"Fleischerei", "Metzgerei", "Fleischer"}},
    {"cafe", {"Café", "Coffee shop"}, {"Café"}},
    {"camp_site", {"Campsite", "Camping site"}, {"Campingplatz", "Zeltplatz"}},
    {"car_rental", {"Car rental", "Car hire"}, {"Autovermietung", "Mietwagen"}},
    {"car_repair", {"Garage", "Car repair"}, {"Autowerkstatt", "Werkstatt"}},
    {"castle", {"Castle"}, {"Burg"}, {"Schloss"}},
    {"cemetery", {"Cemetery"}, {"Friedhof"}},
    {"chemist", {"Drugstore"}, {"Drogerie"}},
    {"cinema", {"Cinema"}, {"Kino"}},
    {"clinic", {"Clinic"}, {"Klinik"}},
    {"college", {"College"}, {"Hochschule"}, {"University", "Universität"}},
    {"courthouse", {"Court", "Courthouse"}, {"Gericht"}},
    {"dentist", {"Dentist"}, {"Zahnarzt", "Zahnärztin"}},
    {"doctors", {"Doctor"}, {"Arzt", "Ärztin", "Hausarzt", "Arztpraxis"}},
    {"doityourself", {"Hardware store", "DIY store"}, {"Baumarkt"}},
    {"fast_food", {"Snack bar", "Fast food"}, {"Imbiss"}},
    {"fire_station", {"Fire station", "Fire brigade"}, {"Feuerwehr", "Feuerwache"}},
    {"florist", {"Florist", "Flower shop"}, {"Blumenladen", "Florist"}},
    {"fuel", {"Petrol station", "Gas station"}, {"Tankstelle"}},
    {"grave_yard", {"Graveyard", "Cemetery"}, {"Friedhof"}},
    {"guest_house", {"Guest house"}, {"Pension"}},
    {"hairdresser", {"Hairdresser"}, {"Friseur", "Frisör"}},
    {"halt", {"Station", "Train station", "Railway station"}, {"Bahnhof", "Haltepunkt"}},
    {"hospital", {"Hospital", "Clinic"}, {"Krankenhaus", "Klinik"}, {"Klinikum"}},
    {"hostel", {"Hostel"}, {"Hostel"}, {"Youth hostel", "Jugendherberge"}},
    {"hotel", {"Hotel"}, {"Hotel"}, {"Pension"}},
    {"information", {"Tourist information"}, {"Touristinformation", "Touristinfo"}},
    {"kindergarten", {"Kindergarten", "Nursery"}, {"Kindergarten", "Kita"}},
    {"library", {"Library"}, {"Bibliothek", "Bücherei"}},
    {"mall", {"Shopping centre", "Mall"}, {"Einkaufszentrum"}},
    {"museum", {"Museum"}, {"Museum"}},
    {"nursing_home", {"Nursing home"}, {"Pflegeheim", "Altenheim", "Altersheim", "Seniorenheim"}},
    {"optician", {"Optician"}, {"Optiker"}},
    {"parking", {"Car park", "Parking lot"}, {"Parkplatz"}, {"Parkhaus"}},
    {"pharmacy", {"Pharmacy"}, {"Apotheke"}},
    {"place_of_worship", {"Place of worship", "Church"}, {"Gotteshaus", "Kirche"}},
    {"playground", {"Playground"}, {"Spielplatz"}},
    {"police", {"Police", "Police station"}, {"Polizei", "Polizeirevier"}},
    {"post_office", {"Post office"}, {"Post", "Postamt", "Postfiliale"}},
    {"pub", {"Pub"}, {"Kneipe"}},
    {"restaurant", {"Restaurant"}, {"Restaurant", "Gasthaus", "Gaststätte", "Gasthof"}},
    {"school", {"School"}, {"Schule"}},
    {"station",
     {"Station", "Train station", "Railway station"},
     {"Bahnhof"},
     {"Hauptbahnhof", "Hbf"}},
    {"supermarket", {"Supermarket"}, {"Supermarkt"}},
    {"taxi", {"Taxi", "Taxi rank"}, {"Taxi", "Taxistand"}},
    {"theatre", {"Theatre", "Theater"}, {"Theater"}},
    {"toilets", {"Toilets", "Restroom"}, {"Toilette", "WC"}},
    {"townhall", {"Town hall", "City hall"}, {"Rathaus"}},
    {"university", {"University"}, {"Universität", "Hochschule"}},
    {"veterinary", {"Vet", "Veterinary"}, {"Tierarzt", "Tierärztin"}},
    {"zoo", {"Zoo"}, {"Zoo", "Tierpark"}},
};

} // namespace

// Puts English before German and special words last. Repeats stay in: "hotel" gives "Hotel",
// "Hotel" and "Pension".
std::vector<std::string> Kind::words() const {
    std::vector<std::string> all = english;
    all.insert(all.end(), german.begin(), german.end());
    all.insert(all.end(), special.begin(), special.end());
    return all;
}

// Only the exact code "de" selects German; any other text, even "DE", gives English. For "fuel"
// that is "Tankstelle" or "Petrol station". The reference lasts as long as the Kind.
const std::string& Kind::name_in(std::string_view language) const {
    return (language == "de" ? german : english).front();
}

std::span<const Kind> all_kinds() {
    return c_kinds;
}

// Compares whole types, with case, row by row, so the order of the table does not matter to it. A
// pointer returned stays valid while the program runs and must not be freed.
const Kind* find_kind(std::string_view type) {
    const auto* kind = std::ranges::find(c_kinds, type, &Kind::type);
    return kind == std::end(c_kinds) ? nullptr : kind;
}

} // namespace Sample_data::Locator
