// Whether what an offset made of a loop may stand in its place.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class CurveLoop;
class Surface;

// The answers of validateOffsetLoops.
enum OffsetLoopsStatus : int {
  OLS_UNKNOWN = 0,
  OLS_VALID = 1,
  OLS_INVALID = 2,
  OLS_REPAIRED = 3,  // valid once loops were removed or reversed
};

// Compares the offsets of a loop in a plane with the loop itself and takes out those that cross something, lie on the wrong
// side or inside each other. Those that run the wrong way are reversed.
//
// sourceIsCCW: seen against the plane's normal; null: to be found. Repairs that were made before a failure stay.
Err validateOffsetLoops(CurveLoop const* sourceLoop, bool enlarged, Surface const* plane, OwnerArr<CurveLoop>& offsets,
                        int* status, bool const* sourceIsCCW);
