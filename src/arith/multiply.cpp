#include "arith/combine.h"
#include "arith/product.h"

using namespace vek;

VEK_COMBINE(Mul, Product)
