/* The definition of exported functions. A family's names come from a list of types and layouts:

     #define ADD(type, layout)                                                                        \
       VEK_EXPORT vekiAdd_##type##_##layout##R(const Pixel##type* src1, int32_t src1Stride, ...) {    \
         return add<layout>(...);                                                                     \
       }
     VEK_LAYOUTS(ADD, 8u)

   The compiler refuses a definition for which the public header has no prototype with the same arguments. */
#pragma once

#include "frame/checks.h"
#include "frame/image.h"
#include "vek.h"

#define VEK_EXPORT extern "C" VekStatus VEK_CALL

#define VEK_LAYOUTS(define, type) define(type, C1) define(type, C3) define(type, C4) define(type, AC4)
// The layouts whose constants come as an array.
#define VEK_COLOUR_LAYOUTS(define, type) define(type, C3) define(type, C4) define(type, AC4)
