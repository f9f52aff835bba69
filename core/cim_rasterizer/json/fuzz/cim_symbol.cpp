// Reads a symbol, draws it on every kind of geometry, and checks that it can be saved and loaded.

#include "core/cim_rasterizer/drawing/symbol_draw_helper.h"
#include "core/cim_rasterizer/effects/drawing_limit.h"
#include "core/cim_rasterizer/effects/paths.h"
#include "core/cim_rasterizer/json/json_cim_exporter.h"
#include "core/cim_rasterizer/json/json_cim_importer.h"
#include "core/common/exception.h"
#include "core/geometry/model/point.h"

#include <cstdlib>

using namespace Vorl_runtimecore;
using namespace Cim_rasterizer;

namespace {

// Accepts each drawing call and does nothing, so a run exercises only the work that leads up to
// these calls.
class Idle_back_end final : public Symbol_draw_helper {
public:
    explicit Idle_back_end(bool textures) : textures_(textures) {}

    void draw_solid_fill(const Multi_path&, Color_RGBA) override {}
    void draw_stroke(const Multi_path&, double, Cap_type, Join_type, Color_RGBA) override {}
    void draw_text(const std::string&, const Font_info&, const Text_info&,
                   const Placement&) override {}
    void draw_image(const std::shared_ptr<Image>&, const Placement&) override {}
    // Both answers follow the one flag, so two runs cover drawing with and without textures.
    bool supports_fill_textures() const override { return textures_; }
    bool supports_stroke_textures() const override { return textures_; }

private:
    bool textures_;
};

void draw_everywhere(const std::shared_ptr<Symbol>& symbol) {
    // The first point is there twice, which gives a segment of zero length at the start of both
    // the line and the area.
    constexpr Point_2D points[] = {{0, 0}, {0, 0}, {0, 40}, {30, 45}, {60, 0}};
    const auto line = std::make_shared<Polyline>();
    const auto area = std::make_shared<Polygon>();
    line->add_path(points);
    area->add_path(points);
    for (const Geometry_ptr& geometry : {Geometry_ptr(std::make_shared<Geometry::Point>(1, 2)),
                                         Geometry_ptr(line), Geometry_ptr(area)}) {
        for (const bool textures : {false, true}) {
            // Each of the six runs gets a fresh limit, so a costly one takes nothing from the
            // next. It is made before the drawing and lives until the end of the loop body.
            const Drawing_limit limit(20'000);
            Idle_back_end back_end(textures);
            back_end.set_visible_area({-10, -10, 30, 30});
            back_end.draw(symbol, geometry);
        }
    }
    // The envelope is computed apart from drawing and gets its own limit.
    const Drawing_limit limit(20'000);
    symbol->get_inflate_envelope();
}

} // namespace

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const std::string_view text(reinterpret_cast<const char*>(data), size);
    // This stands outside the `try`, so an exception from it ends the run as a failure.
    import_trelin_text_placement_from_JSON(text);

    std::shared_ptr<Symbol> symbol;
    // Malformed input is expected, and these two types are how it may be refused. Others pass
    // through and count as failures.
    try {
        symbol = import_symbol_from_JSON(text);
    } catch (const Common::Exception&) {
    } catch (const std::invalid_argument&) {
    }
    if (!symbol)
        return 0;
    // Draws a copy, so that what is saved below is the symbol as it was read and not one that
    // drawing has changed.
    draw_everywhere(clone_of(symbol));

    std::string saved;
    export_symbol_to_JSON(symbol, saved);
    // Whatever was accepted once must be accepted again after saving. A null result aborts, and an
    // exception here isn't caught either.
    if (!import_symbol_from_JSON(saved))
        std::abort();
    return 0;
}
