// Planar loops made ready to bound a face.
#pragma once

#include "basalt/Codes.h"
#include "curves/loops/CheckAndFlipCurveLoopsOptions.h"

class CurveLoop;

// Checks that the loops neither cross themselves nor each other, and turns outer ones counter-clockwise about the normal and
// holes clockwise. The last three may be null; refData must be empty. `flipped` gets an entry for each loop.
//
// What is wrong stands in refData. ERR_INVALID_RESULT: two curves cross; ERR_ON_BOUNDARY: they do and are parallel at their
// ends; ERR_GAP: open loops, by their free ends; ERR_NESTED_LOOP: a loop in another one, by its curves.
Err checkAndFlipCurveLoops(OwnerArr<CurveLoop> const& loops, double const* normal,
                           CheckAndFlipCurveLoopsOptions const& options, Arr<GeomRefData>* refData = nullptr,
                           int* numOuterLoops = nullptr, Arr<bool>* flipped = nullptr);
