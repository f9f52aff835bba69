#pragma once

#include "core/dromik/evaluators/recognition_result.h"
#include "core/dromik/text/structure_generators.h"

// The tokens that word the names, turns, stops and signposts of a maneuver. One whose key the data
// lacks has no text.
namespace Vorl_runtimecore::Dromik {

// An Attribute_token is a text attribute of the road that a maneuver leads onto, or of the junction
// where that road begins.
class Attribute_token final : public Text_token {
public:
    Attribute_token(std::string_view key, Element_type element) : key_(key), element_(element) {}

private:
    std::string get_text_(const Context& context) const override;

    std::string key_;
    Element_type element_;
};

// A Sector_token chooses a text by an angle. Its sector also sets the result's maneuver type; a
// turn that follows a turn makes a double turn, and a ramp stays a ramp.
class Sector_token : public Text_token {
public:
    struct Sector_description {
        double from = 0; // degrees
        double to = 0;   // the first angle beyond
        Route_result::Direction_maneuver_type maneuver_type{};
        Shared_generator generator;
    };

    // `other`, which may be null, words the angles outside all ranges.
    Sector_token(std::vector<Sector_description> ranges, Shared_generator other);

private:
    std::string get_text_(const Context& context) const final;
    virtual double get_feed_value_(const Context& context) const = 0;

    std::vector<Sector_description> ranges_;
    Shared_generator other_;
};

// A Turn_angle_token goes by the result's turn angle. There is no turn out of an elevator.
class Turn_angle_token final : public Sector_token {
public:
    using Sector_token::Sector_token;

private:
    double get_feed_value_(const Context& context) const override;
};

// An Azimuth_token goes by the maneuver's bearing, unless the road's name has a direction itself.
class Azimuth_token final : public Sector_token {
public:
    using Sector_token::Sector_token;

private:
    double get_feed_value_(const Context& context) const override;
};

// A Switch_token chooses a text by an enumeration's value. Its case may set the maneuver type.
class Switch_token : public Text_token {
public:
    struct Case_description {
        std::int32_t value = 0;
        Route_result::Direction_maneuver_type maneuver_type{};
        Shared_generator generator;
    };

    explicit Switch_token(std::vector<Case_description> cases) : cases_(std::move(cases)) {}

private:
    std::string get_text_(const Context& context) const final;
    virtual std::int32_t get_feed_value_(const Context& context) const = 0;

    std::vector<Case_description> cases_;
};

class Fork_side_token final : public Switch_token {
public:
    using Switch_token::Switch_token;

private:
    std::int32_t get_feed_value_(const Context& context) const override;
};

class Road_class_token final : public Switch_token {
public:
    using Switch_token::Switch_token;

private:
    std::int32_t get_feed_value_(const Context& context) const override;
};

// A Recorded_value_token goes by a value that a recognizer has noted in the result.
template <Extra_data_type type>
class Recorded_value_token final : public Switch_token {
public:
    using Switch_token::Switch_token;

private:
    std::int32_t get_feed_value_(const Context& context) const override {
        return context.result.get_extra(type).value_or(0);
    }
};

using Elevation_course_token = Recorded_value_token<Extra_data_type::elevation_course>;
using Door_transition_token = Recorded_value_token<Extra_data_type::door_transition>;
using Landmark_position_token = Recorded_value_token<Extra_data_type::landmark_position>;

// A Recorded_text_token is a text that a recognizer has noted in the result.
template <Extra_data_type type>
class Recorded_text_token final : public Text_token {
    std::string get_text_(const Context& context) const override {
        return context.result.get_extra<std::string>(type).value_or("");
    }
};

using Restriction_token = Recorded_text_token<Extra_data_type::restriction_name>;
using Landmark_name = Recorded_text_token<Extra_data_type::landmark_name>;

class Stop_name final : public Text_token {
    std::string get_text_(const Context& context) const override;
};

// A Stop_side words on which side of the road a stop lies. On neither, it succeeds without text.
class Stop_side final : public Token_generator<Allow_empty> {
public:
    Stop_side(Shared_generator left, Shared_generator right)
        : left_(std::move(left)), right_(std::move(right)) {}

private:
    std::string get_text_(const Context& context) const override;

    Shared_generator left_;
    Shared_generator right_;
};

// A Stop_arrival marks where a rule would call an arrival early or late. Directions do not judge
// that, so it always fails.
class Stop_arrival final : public Text_token {
    std::string get_text_(const Context&) const override { return {}; }
};

// An Exit_number counts a roundabout's exits up to the one that the route takes.
class Exit_number final : public Text_token {
    std::string get_text_(const Context& context) const override;
};

// A String_paramater is one of the texts that another token hands to its rule.
class String_paramater final : public Text_token {
public:
    explicit String_paramater(std::int32_t index) : index_(index) {}

private:
    std::string get_text_(const Context& context) const override;

    std::size_t index_;
};

// Cross_names hands a rule the names of the other streets at a maneuver's junction.
class Cross_names final : public Text_token {
public:
    explicit Cross_names(Shared_generator wording) : wording_(std::move(wording)) {}

private:
    std::string get_text_(const Context& context) const override;

    Shared_generator wording_;
};

class Signpost_exit_token final : public Text_token {
    std::string get_text_(const Context& context) const override;
};

// A Signpost_list_token hands a rule the branches or the destinations of a signpost.
class Signpost_list_token : public Text_token {
protected:
    Signpost_list_token(const char* key, Shared_generator wording)
        : key_(key), wording_(std::move(wording)) {}

private:
    std::string get_text_(const Context& context) const final;

    const char* key_;
    Shared_generator wording_;
};

class Branch_token final : public Signpost_list_token {
public:
    explicit Branch_token(Shared_generator wording);
};

class Destination_token final : public Signpost_list_token {
public:
    explicit Destination_token(Shared_generator wording);
};

// A Position_token words one part of a maneuver, such as the second of two turns, as if it were the
// whole. The maneuver type that this settles goes to the whole.
class Position_token final : public Text_token {
public:
    // A Place is a part, given by where it lies in the maneuver.
    struct Place {
        Directions_configuration::Origin_type origin{};
        Directions_configuration::Position_type position{};
    };
    using Part = std::variant<Place, Directions_configuration::System_key>;

    Position_token(Part part, Shared_generator inner) : part_(part), inner_(std::move(inner)) {}

private:
    std::string get_text_(const Context& context) const override;

    Part part_;
    Shared_generator inner_;
};

} // namespace Vorl_runtimecore::Dromik
