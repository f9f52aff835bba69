/*
 * Builds a small offline geodatabase from the kind of JSON that a feature service sends: layer
 * descriptions define the tables, and query replies fill them. write_survey() makes the Trees
 * layer, then the Visits table, and last the relationship between them. The tree rows are
 * generated for any number of trees or supplied by the caller; the visits are always the same
 * three.
 */
#include "testing/gdb/survey.h"

#include "core/common/json_object.h"
#include "core/common/json_parser.h"
#include "core/geodatabase/database/database.h"
#include "core/geodatabase/definitions/relationship_class_definition.h"
#include "core/map_renderer/feature_cache/feature_source.h"

#include <sstream>

namespace Testing {

namespace {

using namespace Vorl_runtimecore;

// Field names here must match the attributes that reply_with_trees() writes. "Order", "Sketch" and
// the two editor fields get no value there.
constexpr char trees_layer[] = R"({
  "id": 0, "name": "Trees", "type": "Feature Layer", "geometryType": "vorlGeometryPoint",
  "capabilities": "Query,Create,Update,Delete,Editing", "copyrightText": "The foresters",
  "objectIdField": "OBJECTID", "displayField": "Name", "typeIdField": "Kind",
  "hasAttachments": true, "extent": {"spatialReference": {"wkid": 25833}},
  "drawingInfo": {"renderer": {"type": "simple", "symbol":
      {"type": "vorlSMS", "style": "vorlSMSCircle", "size": 9, "color": [0, 128, 0, 255]}}},
  "editFieldsInfo": {"editorField": "Editor", "editDateField": "Edited"},
  "timeInfo": {"startTimeField": "Planted"},
  "relationships": [{"id": 0, "name": "TreeVisits", "relatedTableId": 1, "keyField": "OBJECTID",
                     "role": "vorlRelRoleOrigin", "cardinality": "vorlRelCardinalityOneToMany"}],
  "fields": [
    {"name": "OBJECTID", "alias": "Id", "type": "vorlFieldTypeOID", "editable": false},
    {"name": "GlobalID", "alias": "", "type": "vorlFieldTypeGlobalID", "editable": false},
    {"name": "Name", "alias": "", "type": "vorlFieldTypeString", "length": 40, "editable": true},
    {"name": "Kind", "alias": "", "type": "vorlFieldTypeSmallInteger", "editable": true},
    {"name": "Height", "alias": "", "type": "vorlFieldTypeDouble", "editable": true},
    {"name": "Planted", "alias": "", "type": "vorlFieldTypeDate", "editable": true},
    {"name": "Order", "alias": "", "type": "vorlFieldTypeInteger", "editable": true},
    {"name": "Sketch", "alias": "", "type": "vorlFieldTypeBlob", "editable": true},
    {"name": "Editor", "alias": "", "type": "vorlFieldTypeString", "editable": false},
    {"name": "Edited", "alias": "", "type": "vorlFieldTypeDate", "editable": false}],
  "types": [
    {"id": 1, "name": "Oak",
     "templates": [{"name": "Oak", "prototype": {"attributes": {"Kind": 1, "Height": 30}}}]},
    {"id": 2, "name": "Lime",
     "templates": [{"name": "Lime", "prototype": {"attributes": {"Kind": 2}}}]}]})";

// The other end of relationship 0: its id and name equal those in the Trees layer, with the roles
// and keys swapped.
constexpr char visits_table[] = R"({
  "id": 1, "name": "Visits", "type": "Table", "capabilities": "Query,Editing",
  "objectIdField": "OBJECTID",
  "relationships": [{"id": 0, "name": "TreeVisits", "relatedTableId": 0,
                     "keyField": "PARENT_OBJECTID", "role": "vorlRelRoleDestination"}],
  "fields": [
    {"name": "OBJECTID", "alias": "", "type": "vorlFieldTypeOID"},
    {"name": "PARENT_OBJECTID", "alias": "", "type": "vorlFieldTypeInteger", "editable": true},
    {"name": "Note", "alias": "", "type": "vorlFieldTypeString", "editable": true}]})";

// The visits refer to trees 1 and 2, so a survey needs at least two trees for each visit to have
// one.
constexpr char visits_reply[] = R"({"features": [
    {"attributes": {"OBJECTID": 1, "PARENT_OBJECTID": 2, "Note": "first"}},
    {"attributes": {"OBJECTID": 2, "PARENT_OBJECTID": 2, "Note": "second"}},
    {"attributes": {"OBJECTID": 3, "PARENT_OBJECTID": 1, "Note": "third"}}]})";

// Takes the reply by value so that a large one can be moved into the parser instead of copied.
// Change tracking is on before the rows are imported.
void fill(Map_renderer::Feature_cache::Data_source& source, std::string reply) {
    source.enable_change_tracking(true, "", Geodatabase::Sync_model::per_layer);
    Common::JSON_parser parser(std::move(reply));
    source.import_rows(parser, false);
}

} // namespace

std::string reply_with_trees(int trees) {
    std::ostringstream reply;
    // A global locale with digit grouping would otherwise write 380010 as "380,010" and break the
    // JSON.
    reply.imbue(std::locale::classic());
    reply << R"({"features": [)";
    // The counter has 64 bits because the date is i times the milliseconds of a day, which exceeds
    // 32 bits from tree 25 on. Tree 3 gets x = 380030, kind 2 - 1 = 1, height 6 and the date
    // 259200000. With no trees the list is empty but still valid JSON.
    for (std::int64_t i = 1; i <= trees; ++i)
        reply << (i > 1 ? "," : "") << R"({"geometry": {"y": 5935000, "x": )" << 380000 + 10 * i
              << R"(}, "attributes": {"OBJECTID": )" << i << R"(, "Name": "tree )" << i
              << R"(", "Kind": )" << 2 - i % 2 << R"(, "Height": )" << 2 * i << R"(, "Planted": )"
              << i * 86'400'000 << "}}";
    return reply.str() + "]}";
}

void write_survey(const std::string& path, int trees) {
    write_survey(path, reply_with_trees(trees));
}

void write_survey(const std::string& path, std::string trees_reply) {
    using Common::JSON_object;
    const auto cache = Map_renderer::Feature_cache::create(path, false);
    fill(*cache->insert_feature_source(std::make_shared<JSON_object>(trees_layer), 0, nullptr),
         std::move(trees_reply));
    fill(*cache->insert_data_source(std::make_shared<JSON_object>(visits_table), 0), visits_reply);

    // Created after both tables exist, with the same name and keys as in the two layer
    // descriptions. OBJECTID of a tree is what PARENT_OBJECTID of its visits holds.
    Geodatabase::Relationship_class_definition relationship;
    relationship.set_name("TreeVisits");
    relationship.set_origin_table("Trees");
    relationship.set_origin_primary_key("OBJECTID");
    relationship.set_destination_table("Visits");
    relationship.set_origin_foreign_key("PARENT_OBJECTID");
    cache->get_database()->create(relationship);
}

} // namespace Testing
