/*
 * Checks that a network definition survives the trip through XML and that damaged or
 * hostile-looking values are refused. Text made by xml_of goes through definition_of, which
 * changes at most one place in it before reading, so a failure can be traced to that change. The
 * last test leaves XML aside and opens a network with a changed definition.
 */
#include "core/geodatabase/network/tests/small_network.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <gmock/gmock.h>

namespace Vorl_runtimecore::Geodatabase {
namespace {

using Definition = Transportation_network_definition;

std::string xml_of(const Definition& definition) {
    Xml_writer writer;
    definition.write_(writer, true);
    return writer.get_text();
}

// Reads the XML after replacing the first `from` by `to`.
Definition definition_of(std::string xml, const std::string& from = {},
                         const std::string& to = {}) {
    // With the default arguments an empty string is found at 0 and replaced by nothing, so the
    // text stays as it is. A `from` that does not occur makes replace throw std::out_of_range, so
    // a test whose pattern has gone stale fails instead of passing on undamaged XML.
    xml.replace(xml.find(from), from.size(), to);
    Xml_reader reader(xml);
    Definition definition;
    definition.read_(reader);
    return definition;
}

Definition make_full_definition() {
    Definition definition = Small_network().definition;
    Definition::Directions directions = definition.get_directions();
    directions.attribute_mappings = {{"Level", "Zone"}, {"Nothing", ""}};
    directions.source_directions[0] = {"Streets",
                                       "County",
                                       {{"a", "b", "c", "d", "e", 1, "f", "g", "h"}},
                                       {{"Key", "", "Along", "Against"}},
                                       {{"Pubs", "Name", "Floor", 12.5, true}},
                                       {{"Lights", "Kind"}}};
    definition.set_directions(directions);
    // The ampersand has to be escaped in XML, and 0.1f has no exact binary value, so the text must
    // keep enough digits to give the same float again.
    definition.add_attribute({"R&D",
                              Attribute_type::hierarchy,
                              Attribute_value_type::integer,
                              {},
                              false,
                              {{"a", {}, Attribute_value(true)},
                               {"b", {}, Attribute_value(-3)},
                               {"c", {}, Attribute_value(0.1f)}}});
    definition.add_assignment({"Meters", Element_type::turn, "Turns", {}, "{1}", {}});
    return definition;
}

TEST(Network_definition, ReadsWhatItWrites) {
    const Definition written = make_full_definition();
    const Definition read = definition_of(xml_of(written));
    EXPECT_EQ(read.get_spatial_reference_code(), 32633);
    EXPECT_EQ(read.get_sources(), written.get_sources());
    EXPECT_EQ(read.get_attributes(), written.get_attributes());
    EXPECT_EQ(read.get_assignments(), written.get_assignments());
    EXPECT_EQ(read.get_directions(), written.get_directions());
    EXPECT_EQ(read.get_traffic_data(), written.get_traffic_data());
    // Comparing the texts also covers written parts that have no comparison above, such as the
    // name.
    EXPECT_EQ(xml_of(read), xml_of(written));
}

TEST(Network_definition, SourcesAreStoredGroupByGroup) {
    Definition bare;
    bare.set_name("N");
    bare.add_source({"N_Junctions", Element_type::junction, false});
    bare.add_source({"Gates", Element_type::junction});
    bare.add_source({"Paths", Element_type::edge});
    bare.add_attribute({"Width", Attribute_type::descriptor, Attribute_value_type::float32});
    const Definition read = definition_of(xml_of(bare));
    const auto& sources = bare.get_sources();
    // The edge source comes first although it was added last, then the junction source with the
    // default flag, then the one added with false. Code that keeps indexes of sources must not
    // expect them to outlast writing and reading.
    EXPECT_THAT(read.get_sources(), testing::ElementsAre(sources[2], sources[1], sources[0]));
    EXPECT_EQ(read.get_directions().source_directions.size(), 3u);
    // The data type is not kept exactly: a float32 attribute comes back as float64.
    EXPECT_EQ(read.get_attributes()[0].data_type, Attribute_value_type::float64);
    EXPECT_EQ(read.get_spatial_reference_code(), 0);
}

TEST(Network_definition, ReadsOtherSpellingsAndRefusesDamage) {
    const std::string xml = xml_of(make_full_definition());
    // The start time counts minutes: 7 * 60 + 30 = 450.
    EXPECT_EQ(definition_of(xml, "T07::00::00", "T07:30:00")
                  .get_traffic_data()
                  .first_time_slice_start_time,
              450);
    EXPECT_EQ(
        definition_of(xml, "vorlDKUTCost", "vorlNAUTDescriptor").get_attributes()[0].usage_type,
        Attribute_type::descriptor);
    // The qualifier before the dot is dropped, so the source is found by its bare name.
    EXPECT_EQ(definition_of(xml, ">Streets<", ">main.Streets<").find_source("Streets"), 0);

    EXPECT_THROW(definition_of(xml, "T07::00::00", "T7"), Bad_xml_exception);
    EXPECT_THROW(definition_of(xml, "<ClassID>-1</ClassID>", ""), Bad_xml_exception);
    EXPECT_THROW(definition_of(xml, "xs:double", "xs:date"), Bad_xml_exception);
    // Here and below the XML itself stays well formed, hence the other exception. Only the first
    // match changes, so later mentions keep the old name.
    EXPECT_THROW(definition_of(xml, "<Name>Height<", "<Name>height<"),
                 Transportation_network_corrupt_exception);
    EXPECT_THROW(definition_of(xml, "<Name>Turns<", "<Name>Bends<"),
                 Transportation_network_corrupt_exception);
}

TEST(Network_definition, ItsNameCannotLeadToOtherFiles) {
    const Small_network town;
    Definition definition = town.definition;
    // Only the name differs from the town's own definition, so the exception must come from it.
    definition.set_name("../town.tn/Town");
    EXPECT_THROW(Transportation_network(town.open()->get_database(), definition),
                 Transportation_network_corrupt_exception);
}

} // namespace
} // namespace Vorl_runtimecore::Geodatabase
