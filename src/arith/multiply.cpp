/*
 * Passes Product to VEK_COMBINE as the operation of the Mul functions.
 */
#include "arith/combine.h"
#include "arith/product.h"
#include "vek/multiply.h"

using namespace vek;

VEK_COMBINE(Mul, Product)
