#pragma once

// Coordinates as text and back. Spatial_reference has functions by name for the notations that the
// core asks for; these two need nothing but a pair of functions of
// core/pe_rs/notations/notations.h:
//
//     write_notation(wgs84, {PE_GEOREF_BUFFER_SIZE, pe_geog_to_georef, digits, rounding}, points);
//     read_notation(wgs84, {pe_gars_to_geog, PE_GARS_CENTER}, texts);

#include "core/geometry/references/spatial_reference.h"
#include "core/pe_rs/notations/notations.h"

#include <functional>

namespace Vorl_runtimecore::Geometry {

// A writer of the projection engine with its options, which are its arguments between the points
// and the texts.
class Notation_writer {
public:
    template <class Write, class... Options>
    Notation_writer(int buffer_size, Write write, Options... options)
        : buffer_size(buffer_size),
          write([=](const pe_object_t* gcs, int n, const double (*points)[2], char* const* texts) {
              return write(gcs, n, points, options..., texts);
          }) {}

    std::size_t buffer_size; // of each text, with the terminator
    std::function<int(const pe_object_t*, int, const double (*)[2], char* const*)> write;
};

// A reader of the projection engine with its options, between the texts and the points.
class Notation_reader {
public:
    template <class Read, class... Options>
    Notation_reader(Read read, Options... options)
        : read([=](const pe_object_t* gcs, int n, const char* const* texts, double (*points)[2]) {
              return read(gcs, n, texts, options..., points);
          }) {}

    std::function<int(const pe_object_t*, int, const char* const*, double (*)[2])> read;
};

// These convert and throw as the functions of Spatial_reference do.
Spatial_reference::Texts write_notation(const Spatial_reference& reference,
                                        const Notation_writer& writer,
                                        const Spatial_reference::Points& points);
Spatial_reference::Points read_notation(const Spatial_reference& reference,
                                        const Notation_reader& reader,
                                        const Spatial_reference::Texts& texts);

// Two functions like the engine's, which refuse more.

// Negative `digits` throw the invalid-argument error.
int write_military_grid(const pe_object_t* gcs, int n, const double (*points)[2], int digits,
                        bool rounding, int mode, char* const* texts);

// All degree forms, with the degree signs, primes and typographic quotes of UTF-8. Malformed UTF-8
// throws the invalid-argument error.
int read_degrees(const pe_object_t* gcs, int n, const char* const* texts, double (*points)[2]);

} // namespace Vorl_runtimecore::Geometry
