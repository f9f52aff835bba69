/*
 * Turns descriptions into the files of a locator and returns the path of the ".loc" file, by which
 * it is opened. A single locator keeps its substance in encoded files beside a ".loc" that holds
 * just a remark, while a composite is spelt out as lines of text that refer to its members by
 * name. Both functions build all content before they call write_files, so a description that is
 * rejected leaves no file behind.
 */
#include "sample_data/locator/locator_writer.h"

#include "sample_data/tiles/tile_cache_writer.h"

namespace Sample_data::Locator {

namespace {

// A Locator_text is the content of a ".loc" file.
struct Locator_text : std::string {
    // The quotes keep a value's own quotes from being taken off.
    void add(const std::string& key, const std::string& value) {
        // An "=" in the key would blur where the value begins, and a line feed in either would
        // begin another property.
        if (key.find_first_of("=\n") != npos || value.find('\n') != npos)
            throw std::invalid_argument("The property \"" + key + "\" does not fit into a line.");
        append(key).append(" = \"").append(value).append("\"\n");
    }
};

} // namespace

std::string write_locator(const std::string& folder, const std::string& name,
                          const Description& description, const Encoding& encoding) {
    Files files{{name + ".loc", "; A property that is set here holds over the locator's own.\n"},
                {name + ".locb", encode_configuration(description)}};
    if (!description.fields.empty())
        files.emplace(name + ".lox", encode_data(description, encoding));
    write_files(folder, files);
    return std::filesystem::path(folder) / (name + ".loc");
}

std::string write_composite(const std::string& folder, const std::string& name,
                            const Composite& composite) {
    Locator_text text;
    for (const Property& property : composite.properties)
        for (const std::string& value : property.values)
            text.add(property.name, value);
    text.add("CL.SR.Descr", composite.spatial_reference);
    if (composite.single_line) {
        text.add("SingleLineField", composite.single_line->name);
        if (!composite.single_line->alias.empty())
            text.add("SingleLineFieldAlias", composite.single_line->alias);
    }
    // Each input adds one line to each of these four lists, so the lines of one input share a
    // place in all of them. That is why an empty alias is replaced by the name and not left out.
    for (const Input& input : composite.inputs) {
        text.add("Fields", input.name);
        text.add("FieldAliases", input.alias.empty() ? input.name : input.alias);
        text.add("FieldsRequired", input.required ? "true" : "false");
        text.add("FieldSizes", "0");
    }
    // A member's name becomes part of keys here, so one with an "=" throws. The members' own files
    // are not written.
    for (const Composite::Member& member : composite.members) {
        text.add("CL.Locator", member.name);
        text.add("CL." + member.name + ".Name", member.name);
        for (const std::string& input : member.inputs)
            text.add("CL." + member.name + ".Input", input);
    }
    write_files(folder, {{name + ".loc", text}});
    return std::filesystem::path(folder) / (name + ".loc");
}

} // namespace Sample_data::Locator
