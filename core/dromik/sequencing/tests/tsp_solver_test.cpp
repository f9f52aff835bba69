/*
 * Checks the solver on routes whose answer is known: by trying all orders and sides, from the
 * layout of the costs, or by hand from time windows. A Problem keeps its own indexes beside the
 * matrix and settings, so it sums costs apart from the solver. The costs are whole numbers, whose
 * sums are exact in a double, hence the comparisons with EXPECT_EQ. The two low bits of a seed
 * choose the preserved ends.
 */
#include "core/dromik/sequencing/tsp_solver.h"

#include <gmock/gmock.h>

#include <numeric>

namespace Vorl_runtimecore::Dromik {
namespace {

// A Problem has random costs between its stops, of which the first `split` allow no U-turn.
struct Problem {
    // A `no_uturn` stop takes two rows, which shifts later entries. With 4 stops and a split of 1,
    // stop 0 owns entries 0 and 1, and stops 1 to 3 own 2 to 4.
    Problem(int count, int split, unsigned seed)
        : matrix(count + split, count + split, 0), random(seed) {
        for (int i = 0; i < count; ++i) {
            settings.stops.emplace_back("", Geometry::Point());
            settings.stops.back().curb_approach =
                i < split ? Curb_approach::no_uturn : Curb_approach::either_side;
            indexes.emplace_back(i + std::min(i, split), settings.stops.back().curb_approach);
        }
        settings.preserve_first_stop = seed & 1;
        settings.preserve_last_stop = seed & 2;
        set_costs([&](int, int) { return 1 + random() % 100; });
    }

    void set_costs(auto get_cost) {
        for (int from = 0; from < matrix.rows; ++from) {
            for (int to = 0; to < matrix.rows; ++to)
                matrix.set_value(from, to, from == to ? 0 : get_cost(from, to));
        }
    }

    Stop_sequence get_own_order() const {
        Stop_sequence sequence(indexes.size());
        std::iota(sequence.begin(), sequence.end(), 0);
        return sequence;
    }

    double get_cost(const Stop_sequence& sequence) const {
        return Tsp_cost_evaluator(matrix, indexes).get_sequence_cost(sequence);
    }

    // Bit n of `sides` is the side of stop n. next_permutation ends after the highest order, so
    // the search has to begin with the ascending one. The indexes are left with the last sides
    // tried.
    double try_everything() {
        const int split = matrix.rows - int(indexes.size());
        double least = unbounded;
        Stop_sequence sequence = get_own_order();
        do {
            for (int sides = 0; sides < 1 << split; ++sides) {
                for (int stop = 0; stop < split; ++stop)
                    indexes[stop].on_first_side = sides >> stop & 1;
                least = std::min(least, get_cost(sequence));
            }
        } while (std::next_permutation(sequence.begin() + settings.preserve_first_stop,
                                       sequence.end() - settings.preserve_last_stop));
        return least;
    }

    // The cost of the solver's order and sides, summed up here.
    double solve() {
        Tsp_solver solver(matrix, cancel, settings);
        const Stop_sequence sequence = solver.sequence_stops();
        EXPECT_THAT(sequence, testing::UnorderedElementsAreArray(get_own_order()));
        EXPECT_TRUE(!settings.preserve_first_stop || sequence.front() == 0);
        EXPECT_TRUE(!settings.preserve_last_stop || sequence.back() == std::ssize(sequence) - 1);
        // get_cost reads the sides from this object's indexes, so the solver's choice must be
        // copied before the costs are compared.
        for (std::size_t stop = 0; stop < indexes.size(); ++stop)
            indexes[stop].on_first_side =
                solver.get_best_curb_approaches()[stop] != Curb_approach::right_side;
        EXPECT_EQ(solver.get_best_cost(), get_cost(sequence));
        return get_cost(sequence);
    }

    Route_settings settings;
    Tsp_indexes indexes;
    Dense_matrix<double> matrix;
    Route_cancel cancel;
    std::mt19937 random;
};

TEST(Sequencing, FewStopsAreOrderedExactly) {
    for (unsigned seed = 0; seed < 56; ++seed) {
        Problem problem(2 + seed % 7, seed % 3, seed);
        problem.set_costs([&](int, int) {
            return problem.random() % 8 == 0 ? unbounded : problem.random() % 100;
        });
        if (const double least = problem.try_everything(); least < unbounded)
            EXPECT_EQ(problem.solve(), least) << seed;
        else
            EXPECT_THROW(problem.solve(), Dromik_exception) << seed;
    }
}

template <class Move>
void expect_true_prices() {
    for (unsigned seed = 0; seed < 4; ++seed) {
        Problem problem(6, 6, seed);
        const bool first = problem.settings.preserve_first_stop,
                   last = problem.settings.preserve_last_stop;
        const Tsp_cost_evaluator evaluator(problem.matrix, problem.indexes);
        const Move move(evaluator, first, last);
        // With windows open from 0 without end and no added costs, a schedule costs the plain sum
        // of its links, so both prices must agree.
        const Time_window_info no_limits{
            {}, std::vector(6, 0.0), std::vector(6, unbounded), std::vector(6, 0.0)};
        Stop_sequence sequence = problem.get_own_order();
        // Preserved positions are never drawn. The sequence and sides are not reset between moves,
        // so later pairs start from an already changed state.
        for (int i = first; i < 6; ++i) {
            for (int j = i + 1; j < 6 - last; ++j) {
                const double promised = move.test_move(sequence, problem.get_cost(sequence), i, j);
                EXPECT_EQ(Time_window_move(move, evaluator, no_limits).test_move(sequence, 0, i, j),
                          promised);
                move.make_move(sequence, problem.indexes, i, j);
                EXPECT_EQ(problem.get_cost(sequence), promised) << i << ' ' << j;
            }
        }
    }
}

TEST(Sequencing, MovesCostWhatTheyPromise) {
    expect_true_prices<Swap_move>();
    expect_true_prices<Invert_move>();
    expect_true_prices<Transpose_move>();
    expect_true_prices<Nouturn_swap_move>();
    expect_true_prices<Nouturn_invert_move>();
    expect_true_prices<Nouturn_transpose_move>();
    expect_true_prices<Nouturn_swap_static_move>();
    expect_true_prices<Nouturn_invert_static_move>();
}

TEST(Sequencing, AnnealingFindsTheWayAlongALine) {
    // 7 and 23 share no factor, so the stops fall on the points 0 to 22, one on each, and the
    // shortest way from end to end costs 22.
    Problem problem(23, 0, 0);
    problem.set_costs([](int from, int to) { return std::abs(from * 7 % 23 - to * 7 % 23); });
    EXPECT_EQ(problem.solve(), 22);
    problem.cancel.cancel();
    EXPECT_THROW(problem.solve(), Dromik_exception);
}

// A stop can be reached only from those of its own or a lower rank.
TEST(Sequencing, AreasThatCannotBeEnteredAgainComeFirst) {
    const std::vector<std::map<int, int>> cases = {
        {{0, -1}, {9, -1}}, {{0, -1}}, {{15, 1}}, {{0, -2}, {4, -1}, {7, 1}, {15, 2}}};
    for (unsigned seed = 0; seed < 16; ++seed) {
        Problem problem(16, 0, seed);
        std::map<int, int> ranks = cases[seed / 4];
        // Stops without a listed rank get 0. The 500 between low ranks draws a greedy tour from
        // stop 0 to a stop costing at most 9, after which the other low rank is closed.
        problem.set_costs([&](int from, int to) {
            return ranks[from] > ranks[to]            ? unbounded
                   : ranks[from] < 0 && ranks[to] < 0 ? 500
                                                      : 1 + problem.random() % 9;
        });
        EXPECT_LT(problem.solve(), unbounded) << seed;
    }
}

TEST(Sequencing, TimeWindowsDecideOrderStartAndSides) {
    Problem problem(4, 1, 0);
    problem.set_costs([](int from, int to) { return from == 0 || to == 0 ? unbounded : 10; });
    const Time_window_info windows{
        {}, {1030, 0, 1045, 1000}, {1035, 1020, unbounded, 1010}, {0, 5, 0, 0}};

    Tsp_solver solver(problem.matrix, problem.cancel, problem.settings);
    solver.setup_time_windows(windows, false);
    // Leaving stop 3 at 1000 would reach stop 0 at 1025, 5 too early, and then stop 2 at 1040,
    // again 5 too early. Starting at 1010 removes both waits and still fits stop 3's window.
    EXPECT_EQ(solver.sequence_stops(), (Stop_sequence{3, 1, 0, 2}));
    EXPECT_EQ(solver.get_violation(), 0);
    EXPECT_EQ(solver.get_output_start_time(), 1010);

    Tsp_solver fixed(problem.matrix, problem.cancel, problem.settings);
    fixed.setup_time_windows(windows, true);
    fixed.find_best_curb_approaches();
    EXPECT_EQ(fixed.get_best_curb_approaches()[0], Curb_approach::right_side);
    // In the order 0, 1, 2, 3 the route starts at 1030, reaches stop 1 at 1040, 20 late, and stop
    // 3 at 1065, 55 late.
    EXPECT_EQ(fixed.get_violation(), 20 + 55);
}

} // namespace
} // namespace Vorl_runtimecore::Dromik
