#pragma once

// The shortest decimal that stands for the same float: 0.3, where the float itself is
// 0.300000012. A script that has written a number reads it again by this.
double shortDecimal(float value);
