#pragma once

#include "sample_data/osm/extract.h"

#include <string>
#include <vector>

namespace Sample_data::Town {

enum class Shape_kind { point, line, area };

// A Kind is one entry of a layer's legend. An element belongs to it if it has one of the tags,
// which are written "key=value" with spaces between them; "key=*" takes any value.
struct Kind {
    bool matches(const Osm::Tags& element) const;

    std::string name;
    std::string symbol; // JSON
    std::string tags;
};

// A Tag_field is a text field that holds the value of a tag.
struct Tag_field {
    std::string name;
    std::string key;
};

// A Theme is a layer that is filled from the extract. It has the fields OBJECTID, Kind, Name, and
// its tag fields.
struct Theme {
    // The layer's description, as a feature service would give it, without the opening brace and
    // the members that all layers share.
    std::string description() const;

    // Whether it also has the field Room, by which its label classes leave out names that would not
    // fit.
    bool has_room() const { return shape != Shape_kind::point && !label_classes.empty(); }

    std::string name;
    Shape_kind shape = Shape_kind::area;
    int minimum_scale = 0;
    std::vector<Kind> kinds{}; // the first that matches holds; of lines, it is also the topmost
    std::vector<Tag_field> tag_fields{};
    std::string label_classes{}; // JSON objects with commas between them
};

// In drawing order, from the bottom up.
std::vector<Theme> themes();

// The theme lies above the layer that people edit.
Theme settlements();

// The kind of land that lies under everything else.
inline constexpr char ground_kind[] = "Open land";

// Like `Theme::description`, for the layer that people edit.
std::string observations_description();

} // namespace Sample_data::Town
