#include "frame/c_math.h"

#include <cmath>
#include <cstdint>

namespace vek::c_math {

namespace {

void setControlWord(uint16_t word) { __asm__ volatile("fldcw %0" : : "m"(word) : "memory"); }

template <class... X>
double inFullPrecision(double (*f)(X...), X... x) {
  // The compiler must not know what it calls: it would move a sine past the changes of the control word.
  __asm__("" : "+r"(f));
  uint16_t callers;
  __asm__ volatile("fnstcw %0" : "=m"(callers));
  constexpr uint16_t fullPrecision = 0x0300;
  if ((callers & fullPrecision) == fullPrecision) return f(x...);
  setControlWord(callers | fullPrecision);
  const double y = f(x...);
  setControlWord(callers);
  return y;
}

}  // namespace

double exp(double x) { return inFullPrecision<double>(std::exp, x); }
double log(double x) { return inFullPrecision<double>(std::log, x); }
double sin(double x) { return inFullPrecision<double>(std::sin, x); }
double cos(double x) { return inFullPrecision<double>(std::cos, x); }
double atan2(double y, double x) { return inFullPrecision<double, double>(std::atan2, y, x); }
double pow(double base, double exponent) { return inFullPrecision<double, double>(std::pow, base, exponent); }

}  // namespace vek::c_math
