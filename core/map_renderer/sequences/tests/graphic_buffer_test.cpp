/*
 * Tests a vertex buffer by the pixels that come out of it. A test fills a scene through
 * Sequence_maker, changes the sequences, draws, and compares the picture with what its own records
 * predict; a few also read the buffer's counters. Changes wait in the buffer until a draw takes
 * them in, so the update interval is set to a huge value or to 0, which keeps real time out of the
 * results. The random tests use fixed seeds, and the last tests turn to the atlases behind the
 * glyphs and to sequences that are replaced as a group.
 */
#include "core/common/exception.h"
#include "core/map_renderer/sequences/multi_sequence.h"
#include "core/map_renderer/sequences/tests/test_sequences.h"

#include <gmock/gmock.h>

#include <random>
#include <thread>

namespace Vorl_runtimecore::Map_renderer {
namespace {

// Passed to draw() where the update interval should count. A plain draw() takes in waiting changes
// whatever the interval, unless an exchange is held.
constexpr auto throttled = Graphic_buffer::Allow_throttling::yes;

// One cell of a grid of 16 by 16 pixels for each graphic; its colour is what the frame must show.
TEST(Graphic_buffer, shows_the_last_state_after_any_series_of_changes) {
    for (const auto type : {HAL::Buffer_type::vertices_only, HAL::Buffer_type::indices_32})
        for (const auto mode :
             {Graphic_buffer_update_mode::deferred, Graphic_buffer_update_mode::immediate}) {
            Vector_scene scene(128, 128, Programs::glsl, type, mode);
            // So long an interval that no throttled draw in the loop becomes due by itself;
            // additions and removals pile up until a plain draw.
            scene.buffer->set_update_interval_ms(1e9);
            const Sequence_maker make{scene.buffer};
            std::mt19937 random(3);
            std::vector<Sequence_ptr> cells(64);
            const auto middle = [](std::size_t cell) {
                // Cell 10 is in column 2 and row 1, so its middle is (40, 24). The division by 8
                // is done in integers before 16.0 turns the result into a double.
                return Point_2D{cell % 8 * 16.0 + 8, cell / 8 * 16.0 + 8};
            };
            const auto fresh = [&](std::size_t cell) { // sometimes the buffer has to grow
                // The places are one to four copies of the same point, or 900 of them about once
                // in thirty times. Red starts at 1, so a visible cell can't be mistaken for the
                // black background.
                return make.squares({random() % 30 ? 1 + random() % 4 : 900, middle(cell)}, 2,
                                    {std::uint8_t(1 + random() % 255), 0, 0, 255});
            };
            for (int step = 0; step < 1500; ++step) {
                const std::size_t cell = random() % cells.size();
                Sequence_ptr& sequence = cells[cell];
                // An empty cell can only be filled, so the other cases may use the sequence
                // without a null check.
                switch (sequence ? random() % 7 : 0) {
                case 0:
                    // The new sequence enters the buffer before the old one leaves it, so for a
                    // moment both are in the same cell.
                    if (const auto old = std::exchange(sequence, fresh(cell)))
                        old->remove_from_buffer();
                    break;
                case 1:
                    std::exchange(sequence, nullptr)->remove_from_buffer();
                    break;
                case 2:
                    // Leaves the cell looking the same, but gives the buffer a removal and an
                    // addition of one sequence with no draw between them.
                    sequence->remove_from_buffer();
                    sequence->add_to_buffer(scene.buffer);
                    break;
                case 3:
                    sequence->set_visible(random() % 2);
                    break;
                case 4:
                    sequence->apply_alpha(random() % 2 ? 255 : 0);
                    break;
                case 5:
                    sequence->change_z_order({int(random() % 5)});
                    break;
                default:
                    const auto other = fresh(cell);
                    // The donor leaves the buffer first; otherwise it would be drawn in the cell
                    // as well, though no record in cells points to it.
                    other->remove_from_buffer();
                    sequence->transfer_vertices(*other);
                }
                // Holds start at steps 0, 11, 22 and so on but end only at multiples of 25, so a
                // hold is often repeated while another is open, and throttled draws fall inside
                // it.
                if (step % 11 == 0)
                    scene.buffer->hold_exchange();
                if (step % 7 == 0)
                    scene.draw(throttled);
                // Happens after steps 399, 799 and 1199. The records are emptied along with the
                // buffer, or the next changes would go to sequences it has dropped.
                if (step % 400 == 399) {
                    scene.buffer->clear_buffer();
                    std::ranges::fill(cells, nullptr);
                }
                if (step % 25 != 0)
                    continue;
                // Without this, a hold from an earlier step would keep the frame behind the
                // records.
                scene.buffer->show_exchange();
                const auto picture = scene.draw();
                EXPECT_FALSE(scene.buffer->has_pending_updates());
                for (std::size_t i = 0; i < cells.size(); ++i) {
                    // The expected colour comes from the sequence's own vertices, so it follows
                    // apply_alpha and transfer_vertices without separate bookkeeping. The first
                    // vertex is enough, as a sequence here has one colour throughout.
                    const auto color = cells[i] && cells[i]->visible()
                                           ? cells[i]->vertex_list().vertices()[0].color
                                           : Raster::Color{};
                    const Point_2D at = scene.to_screen(middle(i));
                    // The OR puts the colour on the opaque black background: with alpha 0 the
                    // premultiplied value is 0, which becomes 0xFF000000.
                    ASSERT_EQ(picture->pixel(int(at.x), int(at.y)),
                              color.premultiplied() | 0xFF000000)
                        << "step " << step << ", cell " << i;
                }
            }
        }
}

TEST(Graphic_buffer, puts_off_additions_and_removals_but_not_moves) {
    Vector_scene scene(60, 20);
    const Sequence_maker make{scene.buffer};
    const auto leaving = make.squares({{10, 10}}, 4, red);
    const auto moving = make.squares({{20, 10}}, 4, red);
    // Brings both red squares into the picture before throttling begins, so that the later removal
    // and move start from something shown.
    scene.draw();
    scene.buffer->set_update_interval_ms(1e9);
    leaving->remove_from_buffer();
    moving->move_map_coordinates({10, 0});
    // The returned pointer is dropped on purpose; the buffer keeps the sequence alive.
    make.squares({{40, 10}}, 4, green);
    const auto shown = [&] {
        const auto picture = scene.draw(throttled);
        std::vector<int> places;
        for (const int x : {10, 20, 30, 40})
            if (picture->pixel(x, 10) != 0xFF000000)
                places.push_back(x);
        return places;
    };

    // The removed square still shows at 10 and the new one is missing at 40, while the moved one
    // has already gone from 20 to 30.
    EXPECT_THAT(shown(), testing::ElementsAre(10, 30));
    // Changes are waiting, but the interval has not passed, so none is due. With the interval at 0
    // the same changes become due at once.
    EXPECT_FALSE(scene.buffer->vbo_update_required());
    scene.buffer->set_update_interval_ms(0);
    EXPECT_TRUE(scene.buffer->vbo_update_required());
    EXPECT_THAT(shown(), testing::ElementsAre(30, 40));
    EXPECT_FALSE(scene.buffer->vbo_update_required());
}

TEST(Graphic_buffer, shows_an_exchange_in_one_frame) {
    Vector_scene scene(20, 20);
    const Sequence_maker make{scene.buffer};
    const auto former = make.squares({{10, 10}}, 4, red);
    const auto shown = [&] { return scene.draw()->pixel(10, 10); };
    // The red square has to be on the screen before the hold, since the hold keeps what was shown.
    shown();
    scene.buffer->hold_exchange();
    former->remove_from_buffer();
    // These draws are not throttled, so it is the hold alone that keeps the removal, and then the
    // addition, out of the frame.
    EXPECT_EQ(shown(), red.premultiplied());
    make.squares({{10, 10}}, 4, green);
    EXPECT_EQ(shown(), red.premultiplied());
    scene.buffer->show_exchange();
    EXPECT_EQ(shown(), green.premultiplied());
    // Only the green square is left: the held removal was carried out and not merely hidden.
    EXPECT_EQ(scene.buffer->sequence_count(), 1u);
}

TEST(Graphic_buffer, uploads_only_what_has_moved_and_shrinks_when_emptied) {
    Vector_scene scene(20, 20);
    const Sequence_maker make{scene.buffer};
    std::vector<Sequence_ptr> all;
    // The whole row lies at y = 100, outside the view of 20 by 20, until one square is moved into
    // it.
    for (int i = 0; i < 10000; ++i)
        all.push_back(make.squares({{i * 10.0, 100}}, 4, red));
    scene.draw();
    const auto before = scene.buffer->uploaded_bytes();
    // Square 5000 stands at (50000, 100), so this shift takes it to (10, 10).
    all[5000]->move_map_coordinates({-49990, -90});
    EXPECT_EQ(scene.draw()->pixel(10, 10), red.premultiplied());
    // The upload grows by 128 bytes for the one square that moved, not by the size of the ten
    // thousand.
    EXPECT_EQ(scene.buffer->uploaded_bytes() - before, 4 * 32);

    // Keeps 100 squares, those with an index divisible by 100. Number 5000 is among them, so the
    // pixel at (10, 10) must stay red.
    for (std::size_t i = 0; i < all.size(); ++i)
        if (i % 100 != 0)
            all[i]->remove_from_buffer();
    EXPECT_EQ(scene.draw()->pixel(10, 10), red.premultiplied());
    EXPECT_EQ(scene.buffer->vbo_size(), 196608);
}

// Thousands of squares in a row lie in several sections, which split and merge as they change.
TEST(Graphic_buffer, shows_any_part_of_a_long_track_that_changes) {
    Vector_scene scene(400, 20);
    const Sequence_maker make{scene.buffer};
    std::mt19937 random(5);
    std::vector<Sequence_ptr> track(6000);
    for (int round = 0; round < 60; ++round) {
        // The range may be empty, when the second number is a multiple of 3000, and is cut off at
        // the end of the track.
        const std::size_t first = random() % track.size();
        const std::size_t end = std::min(track.size(), first + random() % 3000);
        // Rounds go in threes: the first fills gaps, the second fills gaps and gives existing
        // squares a new z order from -2 to 2, the third removes. Squares are 6 wide and 10 apart,
        // so z order changes how they are stored but not the picture.
        for (std::size_t i = first; i < end; ++i)
            if (!track[i] && round % 3 != 2)
                track[i] = make.squares({{i * 10.0, 10}}, 6, red);
            else if (track[i] && round % 3 == 1)
                track[i]->change_z_order({round % 5 - 2});
            else if (track[i] && round % 3 == 2)
                std::exchange(track[i], nullptr)->remove_from_buffer();

        // Looks at both ends of the changed range and at one random spot. The end can be 6000,
        // just past the last square.
        for (const std::size_t middle : {first, end, std::size_t(random() % track.size())}) {
            // The view is 400 wide, so square i has its centre at (i + 20 - middle) * 10 - 1 on
            // the screen. For the first one compared that is -1, yet half its width of 6 still
            // reaches pixel 0 and must be drawn.
            scene.show({middle * 10.0 + 1, 10}, 1);    // the first square's place is out of view
            scene.buffer->on_world_origin_changed({}); // or all would be built anew
            const auto picture = scene.draw();
            // The maximum keeps the unsigned subtraction from wrapping near the start: a middle of
            // 5 begins at square 0.
            for (std::size_t i = std::max<std::size_t>(middle, 20) - 20; i < middle + 20; ++i)
                ASSERT_EQ(picture->pixel(int(i + 20 - middle) * 10, 10) == red.premultiplied(),
                          i < track.size() && track[i])
                    << "round " << round << ", square " << i;
        }
    }
}

TEST(Graphic_buffer, draws_by_z_order_and_then_by_age) {
    Vector_scene scene(20, 20);
    const Sequence_maker make{scene.buffer};
    const auto older = make.squares({{10, 10}}, 4, red);
    make.area(Geometry::Envelope(0, 0, 20, 20), green);
    // Adding the square again doesn't make it younger: the area made after it still covers it.
    older->remove_from_buffer();
    older->add_to_buffer(scene.buffer);
    EXPECT_EQ(scene.draw()->pixel(10, 10), green.premultiplied());
    // A higher z order outweighs age, so the older square now lies above the area.
    Multi_sequence::create(older)->set_z_order(0, Multi_sequence::keep_graphic_z, 1);
    EXPECT_EQ(scene.draw()->pixel(10, 10), red.premultiplied());

    const auto other = Graphic_buffer::create(scene.pipeline, HAL::Buffer_type::vertices_only, {});
    // A sequence belongs to one buffer at a time. The refused call leaves the square where it was,
    // so the count stays at 2.
    EXPECT_THROW(older->add_to_buffer(other), Common::Invalid_argument_exception);
    EXPECT_EQ(scene.buffer->sequence_count(), 2u);
}

// Areas and squares of one size on the screen take turns, so the buffer sorts them.
void check_what_lies_on_top(double middle, double world_width) {
    struct Item {
        Sequence_ptr sequence;
        Point_2D place;
        bool is_area;
        Raster::Color color;
    };
    constexpr int side = 8;
    Vector_scene scene(500, 500);
    const Sequence_maker make{scene.buffer, world_width};
    std::mt19937 random(11);
    std::vector<Item> items;
    for (int i = 0; i < 250; ++i) {
        const Point_2D place{middle + random() % 500 - 250.0, random() % 500 - 250.0};
        // Blue is fixed at 99, so no item has the colour of the background.
        const Raster::Color color{std::uint8_t(random()), std::uint8_t(random()), 99, 255};
        items.push_back({i % 2 ? make.area(Geometry::Envelope(place.x - 9, place.y - 9, place.x + 9,
                                                              place.y + 9),
                                           color)
                               : make.squares({place}, side, color),
                         place, i % 2 != 0, color});
    }
    for (int step = 0; step < 8; ++step) {
        // Each resolution of 1 comes twice in a row: items move after steps 0 and 4, and the next
        // step checks them with the view unchanged. At 3 an area is 6 pixels wide and at 0.3 it is
        // 60, while a square stays at 8.
        const double resolution = std::vector{1.0, 1.0, 3.0, 0.3}[step % 4];
        scene.show({middle, 0}, resolution, 0, world_width);
        const auto picture = scene.draw();
        int compared = 0;
        for (int y = 0; y < 500; ++y)
            for (int x = 0; x < 500; ++x) {
                // Takes the centre of the pixel. Display y runs against the picture's rows, so row
                // 0 is at 499.5.
                const Point_2D here = scene.display->display_to_map({x + 0.5, 499.5 - y});
                // Distance in pixels to the nearest edge. At resolution 3, a point 6 units from
                // the middle is 9 / 3 - 6 / 3 = 1 inside an area and 4 - 2 = 2 inside a square.
                const auto pixels_inside = [&](const Item& item) { // less than 0 beyond its edge
                    const double dx = std::abs(here.x - item.place.x);
                    const double dy = std::abs(here.y - item.place.y);
                    return (item.is_area ? 9 / resolution : side / 2) -
                           std::max(dx, dy) / resolution;
                };
                // Searches from the last item made, and accepts one that misses the pixel by less
                // than a pixel, since its edge might still touch it.
                const auto top = std::find_if(items.rbegin(), items.rend(), [&](const Item& item) {
                    return pixels_inside(item) > -1;
                });
                // If the topmost candidate has its edge within a pixel of here, either result
                // could be right, so the pixel is left out.
                if (top == items.rend() || pixels_inside(*top) < 1)
                    continue;
                ++compared;
                ASSERT_EQ(picture->pixel(x, y), top->color.premultiplied())
                    << x << ", " << y << ", step " << step;
            }
        // Guards against a pass in which nearly every pixel was skipped.
        EXPECT_GT(compared, 200);
        // Moves change places but not the order of items, which must remain the order of creation.
        for (int i = 0; i < 125 && step % 4 == 0; ++i) {
            Item& item = items[random() % items.size()];
            const Point_2D shift{random() % 60 - 30.0, random() % 60 - 30.0};
            item.sequence->move_map_coordinates(shift);
            item.place += shift;
        }
    }
}

TEST(Graphic_buffer, what_lies_on_top_stays_there_when_kinds_are_drawn_together) {
    check_what_lies_on_top(0, -1);
}

TEST(Graphic_buffer, what_lies_on_top_stays_there_across_the_antimeridian) {
    // The places run from 4750 to 5249, on both sides of half the world's width.
    check_what_lies_on_top(5000, 10000);
}

TEST(Graphic_buffer, an_absurd_offset_leaves_the_other_symbols_alone) {
    Vector_scene scene(40, 40);
    const Sequence_maker make{scene.buffer};
    for (int i = 0; i < 10; ++i) {
        make.area(Geometry::Envelope(0, 0, 40, 40), red);
        // Only the sixth square is thrown far away. The last pair is whole, so its square must
        // still cover all the areas at the centre.
        make.squares({{20, 20}}, 8, green)->move_screen_coordinates({i == 5 ? 1e30 : 0, 0});
    }
    EXPECT_EQ(scene.draw()->pixel(20, 20), green.premultiplied());
}

TEST(Graphic_buffer, symbols_that_meet_only_in_a_coarser_view_lie_in_their_order_there) {
    Vector_scene scene(300, 40);
    const Sequence_maker make{scene.buffer};
    make.squares({{0, 500}}, 8, green); // so that squares come first if they can
    // At resolution 1 a square begins 61 units beyond its area's edge, so the order of the two
    // doesn't matter. At 30 the square's centre is 3 pixels from the area's, and with a half width
    // of 4 it covers that centre.
    for (double x = -1200; x <= 1200; x += 400) {
        make.area(Geometry::Envelope(x - 25, -25, x + 25, 25), red);
        make.squares({{x + 90, 0}}, 8, green);
    }
    scene.show({0, 0}, 1);
    // Lets the buffer settle on an order for the fine view first; the next frame must not reuse it
    // where symbols now meet.
    scene.draw();
    scene.show({0, 0}, 30);
    const auto picture = scene.draw();
    for (double x = -1200; x <= 1200; x += 400) {
        const Point_2D place = scene.to_screen({x, 0});
        EXPECT_EQ(picture->pixel(int(place.x), int(place.y)), green.premultiplied()) << x;
    }
}

TEST(Graphic_buffer, takes_changes_from_other_threads_while_it_is_drawn) {
    Vector_scene scene(80, 20);
    std::atomic<int> working = 4;
    // Declared after the scene and the counter, so the threads are joined before either is
    // destroyed.
    std::vector<std::jthread> threads;
    for (int index = 0; index < 4; ++index)
        threads.emplace_back([&, index] {
            Sequence_ptr last;
            for (int side = 140; side > 4; --side) { // each a new glyph, some with their own atlas
                const auto next = Sequence_maker{scene.buffer}.squares({{0, 10}}, side, green);
                // Each thread has its own column, at 10, 30, 50 or 70, so the final picture
                // doesn't depend on how the threads interleave.
                next->move_map_coordinates({index * 20.0 + 10, 0});
                if (const auto old = std::exchange(last, next))
                    old->remove_from_buffer();
            }
            // Comes after the thread's last change, so once the counter is 0 the next plain draw
            // must show everything.
            --working;
        });
    while (working > 0)
        scene.draw();
    const auto picture = scene.draw();
    // What remains is a square of side 5 in each column: green at 10, 30, 50 and 70, background at
    // the multiples of 20.
    for (int x = 0; x < 80; x += 10)
        EXPECT_EQ(picture->pixel(x, 10), x % 20 ? green.premultiplied() : 0xFF000000) << x;
}

TEST(Textures_manager, drops_the_atlases_that_no_sequence_uses) {
    Vector_scene scene(20, 20);
    const Sequence_maker make{scene.buffer};
    make.squares({{10, 10}}, 5, green);
    // Makes 140 sizes in 4 variants, 560 glyphs that no sequence refers to. Variant 0 is left out
    // because Sequence_maker uses it for its squares.
    for (int side = 20; side < 160; ++side) // more than one shared atlas holds
        for (const std::uint64_t variant : {1, 2, 3, 4}) {
            const auto image = [=](int) { return Glyph_image{Raster::Bitmap::create(side, 130)}; };
            ASSERT_TRUE(make.textures().get_marker_glyph({variant, std::uint64_t(side)}, false,
                                                         image,
                                                         Textures_manager::Storage_hint::shared));
        }
    ASSERT_GT(make.textures().atlas_count(), 80u);
    // The draw is what drops the unused atlases, and the square's own must survive it.
    EXPECT_EQ(scene.draw()->pixel(10, 10), green.premultiplied());
    EXPECT_EQ(make.textures().atlas_count(), 2u); // the one in use, and the one being filled

    make.squares({{10, 10}}, 7, red); // goes into a texture that exists
    EXPECT_EQ(scene.draw()->pixel(10, 10), red.premultiplied());
}

TEST(Multi_sequence, replaces_only_what_depends_on_the_scale) {
    Vector_scene scene(20, 20);
    const Sequence_maker make{scene.buffer};
    for (const bool transfer : {true, false}) {
        const auto point = make.squares({{0, 0}}, 4, red);
        const auto line = make.line({{0, 0}, {9, 0}}, 1);
        line->set_scale_dependent(true);
        const auto all = Multi_sequence::create(point);
        all->add(line);
        const auto new_line = make.line({{0, 0}, {9, 0}, {9, 9}}, 3);
        // Read before the replacement, so the check doesn't depend on what a transfer leaves in
        // new_line.
        const std::size_t new_size = new_line->vertex_list().indices().size();
        const auto fresh = Multi_sequence::create(new_line);
        // Takes new_line out of the buffer, so that it is not drawn beside the line it is to
        // replace.
        fresh->remove_from_buffer();

        const auto replaced = all->replace_scale_dependent(*fresh, transfer);
        // With a transfer the old line object stays and takes over the new content, so pointers to
        // it remain good. Without one, new_line takes its place. The point is untouched in both
        // cases.
        EXPECT_THAT(all->sequences(), testing::ElementsAre(point, transfer ? line : new_line));
        EXPECT_EQ(all->sequences()[1]->mosaic(), new_line->mosaic());
        EXPECT_EQ(all->sequences()[1]->vertex_list().indices().size(), new_size);
        // After a transfer no sequence is left over on either side; otherwise the replaced line is
        // handed back and fresh keeps its own.
        EXPECT_EQ(replaced->is_empty(), transfer);
        EXPECT_EQ(fresh->is_empty(), transfer);
    }
}

} // namespace
} // namespace Vorl_runtimecore::Map_renderer
