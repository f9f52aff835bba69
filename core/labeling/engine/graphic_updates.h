#pragma once

#include "core/labeling/layout/families.h"
#include "core/labeling/model/label_layer_interface.h"

namespace Vorl_runtimecore::Labeling {

// These are the labels that a pass has placed and hidden. The layer learns only where they are in
// the end, or else some would move to and fro.
class Graphic_updates {
public:
    explicit Graphic_updates(Label_layer_interface& layer) : layer_(layer) {}

    // After a failure, what the layer has not been told yet has to be placed again.
    ~Graphic_updates();

    void add_placed(Label_2D& label) { placed_.push_back(&label); }
    void hide(Label_2D& label);

    // Hides it until something changes.
    void dismiss(Label_2D& label);

    // After a cancelled pass, line labels wait for the next one: they might yet have given way to
    // connected ones.
    void tell_layer(bool is_done);

private:
    void show_(Label_2D& label);
    void update_graphic_(const Label_2D& label, unsigned dirty);

    Label_layer_interface& layer_;
    std::vector<Label_2D*> placed_;
    std::vector<Label_2D*> hidden_;
};

} // namespace Vorl_runtimecore::Labeling
