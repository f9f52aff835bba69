#include "core/geodatabase/definitions/workspace_definition.h"

#include "core/geodatabase/base/exceptions.h"
#include "core/geodatabase/base/text.h"
#include "core/geodatabase/xml/xml_vocabulary.h"

#include <tuple>

namespace Vorl_runtimecore::Geodatabase {

void Workspace_definition::get_version(std::int32_t& major, std::int32_t& minor,
                                       std::int32_t& bugfix) const {
    major = version_[0];
    minor = version_[1];
    bugfix = version_[2];
}

void Workspace_definition::lock_for_sync(std::string path, std::vector<std::uint8_t> device_id,
                                         bool force) {
    if (is_locked_() && !force)
        throw Cannot_sync_copy_exception("", this_library);
    path_ = std::move(path);
    device_id_ = std::move(device_id);
}

bool Workspace_definition::can_sync(const std::string& path,
                                    const std::vector<std::uint8_t>& device_id) const {
    return !is_locked_() || (path == path_ && !device_id.empty() && device_id == device_id_);
}

void Workspace_definition::write_(Xml_writer& writer, bool is_root) const {
    writer.start_item(Xml_types::WORKSPACE, is_root);
    writer.add_element("CatalogPath", "\\");
    writer.add_element("Name", "");
    writer.add_element("ChildrenExpanded", false);
    writer.add_element("WorkspaceType", "vorlLocalDatabaseWorkspace");
    writer.add_empty_element("WorkspaceFactoryProgID");
    writer.add_empty_element("ConnectionString");
    writer.add_nil_element("ConnectionInfo");
    writer.add_empty_element("Domains", "typens:ArrayOfDomain");
    writer.add_element("MajorVersion", version_[0]);
    writer.add_element("MinorVersion", version_[1]);
    writer.add_element("BugfixVersion", version_[2]);
    if (realm_.empty())
        writer.add_empty_element("Realm");
    else
        writer.add_element("Realm", realm_);
    if (!user_.empty())
        writer.add_element("User", user_);
    if (!path_.empty())
        writer.add_element("Path", path_);
    if (!device_id_.empty())
        writer.add_element("DeviceID", to_string(device_id_));
    writer.add_end_element(Xml_types::WORKSPACE);
}

void Workspace_definition::read_(Xml_reader& reader) {
    const auto read_optional = [&](std::string_view name) {
        if (!reader.is_element_name_equals(name))
            return std::string();
        std::string text = reader.get_content_as_string();
        reader.move_next();
        return text;
    };

    reader.move_into_item(Xml_types::WORKSPACE);
    for (const char* name :
         {"CatalogPath", "Name", "ChildrenExpanded", "WorkspaceType", "WorkspaceFactoryProgID",
          "ConnectionString", "ConnectionInfo", "Domains"})
        reader.skip_element(name);
    version_ = {reader.read_int32("MajorVersion"), reader.read_int32("MinorVersion"),
                reader.read_int32("BugfixVersion", false)};
    reader.move_next();
    realm_ = read_optional("Realm");
    user_ = read_optional("User");
    path_ = read_optional("Path");
    device_id_ = blob_from_string(read_optional("DeviceID"));
    reader.move_out_of_inner();
}

bool Workspace_definition::operator==(const Workspace_definition& other) const {
    return std::tie(version_, realm_, user_, path_, device_id_) ==
           std::tie(other.version_, other.realm_, other.user_, other.path_, other.device_id_);
}

} // namespace Vorl_runtimecore::Geodatabase
