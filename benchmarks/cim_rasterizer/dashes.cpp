// Dashes of 6 and 3 points along a border of 20,000 vertices. The peer also outlines each dash,
// which we leave to the back end, and knows no window.

#include "core/cim_rasterizer/effects/paths.h"
#include "core/cim_rasterizer/model/property_indexes.h"
#include "core/cim_rasterizer/model/property_set.h"

#include <QPainterPath>
#include <QVector>
#include <benchmark/benchmark.h>

using namespace Vorl_runtimecore::Cim_rasterizer;

namespace {

// Each vertex lies 40 further right while the sine swings y within 30 of zero, so the line turns
// all along its length and ends at x = 19,999 × 40 = 799,960.
std::shared_ptr<Polyline> make_border() {
    auto border = std::make_shared<Polyline>();
    border->start_path(0, 0);
    for (int i = 1; i < 20'000; ++i)
        border->line_to(i * 40.0, 30 * std::sin(i * 1.3));
    return border;
}

void dash_ours(benchmark::State& state, Envelope_2D window) {
    const Geometry_ptr border = make_border();
    Geometric_effect dashes(Property_set_type::dashes);
    dashes.set_as_double_array(Properties::Dashes::dash_template, {6, 3});
    for (auto _ : state)
        for (const auto cursor = dashes.execute(border, 1, window); cursor->next();)
            benchmark::ClobberMemory();
}

void dash_with_stroker(benchmark::State& state) {
    const auto border = make_border();
    QPainterPath path;
    // An empty QPainterPath starts at (0, 0), which is also the border's first point, so no moveTo
    // is needed.
    for (const Point_2D point : border->get_points())
        path.lineTo(point.x, point.y);
    QPainterPathStroker stroker;
    stroker.setCapStyle(Qt::FlatCap);
    // Qt counts a dash pattern in pen widths. The stroker keeps its default width of 1, so 6 and 3
    // are the same lengths as in dash_ours.
    stroker.setDashPattern(QVector<qreal>{6, 3});
    for (auto _ : state)
        benchmark::DoNotOptimize(stroker.createStroke(path));
}

} // namespace

BENCHMARK_CAPTURE(dash_ours, whole, Envelope_2D{})->Name("whole_border/ours");
BENCHMARK(dash_with_stroker)->Name("whole_border/QPainterPathStroker");
// The window is 1,000 wide, or about 25 of the border's 19,999 segments, and higher than its
// swing.
BENCHMARK_CAPTURE(dash_ours, seen, (Envelope_2D{4e5, -500, 4.01e5, 500}))
    ->Name("border_in_window/ours");
BENCHMARK(dash_with_stroker)->Name("border_in_window/QPainterPathStroker");
