#pragma once

// Maps of the plane. An inverse returns 0, and moves no point, when the coefficients have none.

#include "core/pe_rs/objects/functions.h"

#include <type_traits>

// x' = c0·x + c1·y + c2 and y' = c3·x + c4·y + c5.
std::remove_pointer_t<pe_htm_func> pe_htm_affine_parametric_fwd, pe_htm_affine_parametric_inv;

// The same, both divided by c6·x + c7·y + 1.
std::remove_pointer_t<pe_htm_func> pe_htm_2d_projective_parametric_fwd,
    pe_htm_2d_projective_parametric_inv;
