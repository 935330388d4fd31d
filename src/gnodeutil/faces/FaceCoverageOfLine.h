// Which stretches of a line in a face's parameter plane lie in the face.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
struct FaceContainmentCurveCacheInfo;

// The places are where the line meets the boundary: stretches along it as (start, end), single points as (t, UNSET_DOUBLE).
// They are sorted and merged. Coverage receives them and the gaps between them that lie in the face, joined; the line before
// the first place and after the last one counts as outside.
//
// With the fixed index 0 or 1 the line runs where u or v has the value, and t is the other parameter. With any other index it
// is v = slope * u + value, and t is u.
Err findFaceCoverageOfLineIntervals(Face const* face, int fixedIndex, double slope, double value,
                                    Arr<std::pair<double, double>>* places, Arr<std::pair<double, double>>* coverage,
                                    FaceContainmentCurveCacheInfo* cache = nullptr);
