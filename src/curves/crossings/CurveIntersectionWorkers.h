// The intersections of single pairs of curve kinds, behind intersectCurves. All of them add to empty output arrays.
#pragma once

#include "curves/CompareSetResult.h"

struct CurvePair;

// For two curves that run along each other as long as both last. Unless touching ends count, curves that only follow each
// other are apart.
CompareSetResult compareOnOneCarrier(CurvePair const& pair, bool touchingEndsCount);

// Collinear segments that touch end to end answer CSR_WHOLE_A with the point where they do.
CompareSetResult intersectTwoLines(CurvePair const& pair, bool findLineOverlaps);
CompareSetResult intersectLineWithConic(CurvePair const& pair);  // the line first

CompareSetResult intersectTwoArcs(CurvePair const& pair);
CompareSetResult intersectArcsOrEllipses(CurvePair const& pair);

CompareSetResult intersectCylindricalHelixWithCurve(CurvePair const& pair);  // the helix first

CompareSetResult intersectLineOrArcWithSpline(CurvePair const& pair);    // the line or arc first
CompareSetResult intersectComplexCurveWithCurve(CurvePair const& pair);  // of any kinds
