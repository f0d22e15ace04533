// The C library's functions. On 32-bit processors it computes them in x87 registers, at the precision that the caller
// has set there; programs that draw often have it at 24 bits. Here they run at full precision, and the caller's is back
// when they return.
#pragma once

namespace vek::c_math {

double exp(double x);
double log(double x);
double sin(double x);
double cos(double x);
double atan2(double y, double x);
double pow(double base, double exponent);

}  // namespace vek::c_math
