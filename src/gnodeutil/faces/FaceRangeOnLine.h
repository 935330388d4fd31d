// Where a line of a face's parameter plane meets the face, by the polylines of its edges.
#pragma once

#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"

class Face;
class TessEpsCntrl;
struct FaceContainmentCurveCacheInfo;

// `lo` and `hi` receive the first and the last place on the boundary, `coverage` the stretches inside the face.
// ERR_NONE_FOUND: the line misses the face, and lo and hi stay. The tolerances are not used.

// The line on which parameter `fixedIndex` (0: u, 1: v) has the value; places are given by the other parameter.
Err getApproxRangeOfFaceIsoparametricIntersection(Face const* face, int fixedIndex, double value,
                                                  TessEpsCntrl const& tolerances, double& lo, double& hi,
                                                  Arr<std::pair<double, double>>* coverage = nullptr,
                                                  FaceContainmentCurveCacheInfo* cache = nullptr);
// The line a u + b v + c = 0. Places are given by u, or by v where isParamU is false: on lines of constant u.
Err getApproxRangeOfFaceLinearParametricIntersection(Face const* face, double a, double b, double c,
                                                     TessEpsCntrl const& tolerances, double& lo, double& hi,
                                                     bool& isParamU, Arr<std::pair<double, double>>* coverage = nullptr,
                                                     FaceContainmentCurveCacheInfo* cache = nullptr);
