/*
 * Measures, checks and draws triangulations for developers. One part turns each triangle into an
 * aspect ratio and sums these up as an average, a maximum and a histogram; another compares flat
 * triangles with the face at a few sample points. A third compares the counts in a finished
 * topology. The drawer takes points from the domain of the triangulation back to surface
 * parameters and evaluates them there before it draws. The printed reports share one debug output,
 * and the switches defined here are read by the code that does the faceting, not by these
 * functions.
 */
#include "topology/faceting/FacetingChecks.h"

#include <algorithm>
#include <cmath>

#include "Triangulation/faces/DomainMap.h"
#include "basalt/Debug.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/Surface.h"
#include "surfaces/SurfaceTypeName.h"
#include "topology/DebugDraw.h"
#include "topology/faces/Face.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/faceting/FacetingInfo.h"

static char const A_SOURCE[] = "Face";

// Makes Face::facet return false with an emptied topology, before it looks at the face.
bool dbgSkipFaceting = false;
bool dbgValidateFaceBeforeFaceting = false;
// In Face::facet this matters only while dbgValidateFaceBeforeFaceting is on, because checkFace
// reads it.
bool dbgDisallowBorderlineIntersections = false;
bool dbgPrintUnfaceted = false;
bool dbgGatherTriangulationStatistics = false;
bool dbgCheckFacetTolerance = false;
bool dbgDrawTriangulation = false;
bool dbgDrawRemovedTriangles = false;
bool dbgValidateFacetingResult = false;

// Shapes of triangles

namespace {

// Entry i counts ratios from i + 1 up to, but not including, i + 2. The last, entry 19, takes 20
// and above.
constexpr int NUM_RATIO_COUNTS = 20;
// Serves both as a bound on doubled area over squared side and as an absolute length.
constexpr double DEGENERATE = 3e-5f;

ADumpContext& getDebugOutput() { return dbgOut(true, true, false, false, false); }

// On 64-bit platforms only the low 32 bits remain, which is what %x expects. The result serves to
// tell faces apart in a report, not to find them in memory.
unsigned getShortAddress(void const* pointer) { return static_cast<unsigned>(reinterpret_cast<uintptr_t>(pointer)); }

// The square of the longest side over twice the area, at least 1. Not a number when all corners coincide.
double computeAspectRatio(XYZ const& a, XYZ const& b, XYZ const& c) {
  XYZ cross;
  vecCross(b - a, c - a, cross);
  double const doubleArea = cross.length();
  double const longestSqr = std::max({vecDistSqr(a, b), vecDistSqr(b, c), vecDistSqr(c, a)});
  // Catches slivers before the division, so a computed ratio stays below about 33,333. A sliver
  // whose longest side is at most DEGENERATE counts as well shaped, with ratio 1; a longer one
  // gets UNSET_DOUBLE.
  if (longestSqr * DEGENERATE > doubleArea) return std::sqrt(longestSqr) <= DEGENERATE ? 1 : UNSET_DOUBLE;
  // Sides 3, 4 and 5 give 25 / 12, about 2.08. Equal sides give the least value, about 1.155, so
  // the bound of 1 below only guards the histogram index.
  double const ratio = longestSqr / doubleArea;
  return ratio < 1 ? 1 : ratio;
}

char const* getAlgorithmName(int code) {
  switch (code) {
    case FA_TRAPEZOIDS:
      return "Seidel";
    case FA_DELAUNAY:
      return "Delaunay (no refinement)";
    case FA_REFINED_DELAUNAY:
      return "Delaunay (with refinement)";
    default:
      return "Unknown";
  }
}

}

Err gatherTriangulationStatistics(FacetedTopology const* topology, int code, Face const* face, bool print,
                                  int* numTriangles, double* averageAspect, double* maximumAspect,
                                  Arr<int>* histogram) {
  if (!topology) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for gatherTriangulationStatistics.");
  Arr<int> ownHistogram;
  // Counting needs an array even when the caller wants none. A caller's own array is emptied
  // first, so counts do not add up over several calls.
  if (!histogram) histogram = &ownHistogram;
  histogram->clear();
  histogram->resize(NUM_RATIO_COUNTS);
  int const numFacets = topology->numFacets();
  if (numTriangles) *numTriangles = numFacets;

  double sum = 0, maximum = 1;
  for (int i = 0; i < numFacets; ++i) {
    double pnts[3][3];
    topology->getFacetPnts(i, pnts);
    double const ratio = computeAspectRatio(pnts[0], pnts[1], pnts[2]);
    // Written as a negation so that a ratio that is not a number fails too; ratio < 1 would let it
    // through. The average and maximum are then left unwritten.
    if (!(ratio >= 1)) return A_FAIL(ERR_FAILURE, 5, "Invalid aspect ratio.");
    // A ratio of 2.08 goes to entry 1. The comparison comes before the cast, so a huge ratio is
    // never converted to int.
    ++(*histogram)[ratio < NUM_RATIO_COUNTS ? static_cast<int>(ratio) - 1 : NUM_RATIO_COUNTS - 1];
    sum += ratio;
    maximum = std::max(maximum, ratio);
  }
  // Without facets the average is 0, while the maximum keeps its starting value of 1.
  double const average = numFacets ? sum / numFacets : 0;
  if (averageAspect) *averageAspect = average;
  if (maximumAspect) *maximumAspect = maximum;
  if (print) printTriangulationStatistics(code, numFacets, topology->numPoints(), average, maximum, *histogram, face);
  return ERR_SUCCESS;
}

void printTriangulationStatistics(int code, int numTriangles, int numPoints, double averageAspect, double maximumAspect,
                                  Arr<int> const& histogram, Face const* face) {
  ADumpContext& out = getDebugOutput();
  // A null face is allowed and shows up as tag -1 with surface type 0.
  out.printf("Triangulation statistics for face 0x%x (tag = %d, surface type = %s).\n", getShortAddress(face),
             face ? face->getTag() : -1, getSurfTypeStr(face ? face->surfaceType() : SurfaceType(0)));
  out.printf("Triangulation type = %s\n", getAlgorithmName(code));
  out.printf("Number of triangles = %d\n", numTriangles);
  out.printf("Number of points = %d\n", numPoints);
  out.printf("Average aspect ratio = %lf\n", averageAspect);
  out.printf("Maximum aspect ratio = %lf\n", maximumAspect);
  if (!histogram.empty()) {
    out.printf("Aspect ratio histogram:\n");
    out.printf("Range\t\t\t\t\tCount\n");
    for (int i = 0; i < histogram.size(); ++i) {
      bool const isLast = i + 1 == histogram.size();
      // The first row reads from 1 to 2. The last row is open, whatever the length of the
      // histogram.
      AString const upper = isLast ? AString("Infinity") : AString::format("%lf", i + 2.0);
      out.printf("[%lf, %s)\t%d\n", i + 1.0, upper.c_str(), histogram[i]);
    }
  }
  out.printf("\n");
}

// Distances from the face

namespace {

// At the middle of the triangle and those of its sides, between the face and the flat triangle.
double computeDeviation(Face const& face, UV const uvs[3]) {
  XYZ pnts[3], onFace;
  for (int k = 0; k < 3; ++k) face.evaluate(uvs[k], pnts[k]);
  // The same weights are applied to the parameters and to the corners, so this is the distance
  // between matching points, not to the nearest point of the face. Uneven parameters can thus give
  // a deviation even on a flat face.
  face.evaluate((uvs[0] + uvs[1] + uvs[2]) * (1.0 / 3), onFace);
  double deviation = vecDist(onFace, (pnts[0] + pnts[1] + pnts[2]) * (1.0 / 3));
  for (int k = 0; k < 3; ++k) {
    int const next = (k + 1) % 3;
    // For a side that spans 60 degrees of a unit circle, with the angle as parameter, the chord's
    // middle lies at radius 0.866 and the deviation is 0.134.
    face.evaluate((uvs[k] + uvs[next]) * 0.5, onFace);
    deviation = std::max(deviation, vecDist(onFace, (pnts[k] + pnts[next]) * 0.5));
  }
  return deviation;
}

}

Err facetToleranceCheck(Face const* face, Arr<double[2]> const& uvs, Arr<int[3]> const& triangles,
                        FacetCntrl const& cntrl, bool print, bool oneBased) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for facetToleranceCheck.");
  double sum = 0, maximum = -UNSET_DOUBLE;
  for (int const(&row)[3] : triangles) {
    UV corners[3];
    for (int k = 0; k < 3; ++k) {
      // With one-based rows, index 1 becomes 0, and a stray 0 becomes -1 and is refused below.
      int const idx = oneBased ? row[k] - 1 : row[k];
      if (idx < 0 || idx >= uvs.size()) return A_FAIL(ERR_FAILURE, 5, "Invalid uvIdx in facetToleranceCheck.");
      corners[k] = UV(uvs[idx]);
    }
    double const deviation = computeDeviation(*face, corners);
    sum += deviation;
    maximum = std::max(maximum, deviation);
  }
  // Without printing, all that is left is whether the indices were in range. A deviation above the
  // tolerance is not a failure in either case; it only appears in the report.
  if (!print) return ERR_SUCCESS;

  ADumpContext& out = getDebugOutput();
  out.printf("Facet tolerance report for face 0x%x (tag = %d)\n", getShortAddress(face), face->getTag());
  out.printf("Surface type = %s\n", getSurfTypeStr(face->surfaceType()));
  out.printf("# vertices = %d, # triangles = %d\n", uvs.size(), triangles.size());
  out.printf("Maximum allowed deviation from face = %lf\n", cntrl.m_tolerance);
  out.printf("Average achieved deviation = %lf\n", sum / triangles.size());
  out.printf("Maximum achieved deviation = %lf\n", maximum);
  out.printf("------------------------------\n");
  return ERR_SUCCESS;
}

// Whole results

Err dbgValidateFaceting(FacetedTopology const* topology, FacetingInfo const* info, bool* isValid) {
  // Set first, so that each early return below leaves the verdict at false.
  if (isValid) *isValid = false;
  if (!topology || !isValid) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for dbgValidateFaceting.");
  // ERR_SUCCESS here means that the check itself worked; the bad verdict is in isValid. Only
  // counts are compared, not the shape or position of facets.
  if (topology->numPoints() < 3) return A_FAIL(ERR_SUCCESS, 8, "Invalid faceting - fewer than three vertices.");
  if (info && info->m_hasVertexInfos && info->m_vertexInfos.size() != topology->numPoints()) {
    return A_FAIL(ERR_SUCCESS, 8, "Invalid faceting - array of FacetingVertexInfos has the wrong number of vertices.");
  }
  *isValid = true;
  return ERR_SUCCESS;
}

void printFaceCannotBeFaceted(bool enabled, Face const* face) {
  if (!enabled || !face) return;
  ADumpContext& out = getDebugOutput();
  out.printf("Face cannot be faceted.\n");
  face->dump(out);
}

// Drawing

FacetDebugDrawer::FacetDebugDrawer(Surface const* surface, DomainMap const* map, Err* err)
    : m_pSurface(surface), m_pMap(map), m_isValid(surface && err) {
  // The drawer is valid only with both a surface and a place for the error. An invalid one can
  // still be called, but refuses to draw. The map may be null.
  if (err) *err = m_isValid ? ERR_SUCCESS : ERR_FAILURE;
  if (!m_isValid) A_WARN(5, "Invalid input for FacetDebugDrawer constructor.");
}

// The caller's pnts must have room for as many points as the list holds.
Err FacetDebugDrawer::findOnSurface(std::initializer_list<double const*> domainPnts, XYZ* pnts) const {
  Arr<double[2]> uvs;
  for (double const* const pnt : domainPnts) uvs.append(UV(pnt));
  // The copies in uvs are mapped back in place. Without a map they already are surface parameters.
  if (m_pMap)
    if (Err err = m_pMap->reverseMapPoints(uvs)) return err;
  for (int i = 0; i < uvs.size(); ++i) m_pSurface->evaluate(uvs[i], pnts[i]);
  return ERR_SUCCESS;
}

Err FacetDebugDrawer::debugDrawTriPoint(double const point[2]) const {
  if (!m_isValid || !point)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FacetDebugDrawer::debugDrawTriPoint.");
  XYZ pnt;
  if (Err err = findOnSurface({point}, &pnt)) return err;
  dbgDrawPoint(pnt);
  return ERR_SUCCESS;
}

Err FacetDebugDrawer::debugDrawTriEdge(double const first[2], double const second[2]) const {
  if (!m_isValid || !first || !second)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FacetDebugDrawer::debugDrawTriEdge.");
  XYZ pnts[2];
  if (Err err = findOnSurface({first, second}, pnts)) return err;
  GLine const line(pnts[0], pnts[1]);
  dbgDrawGNode(&line);
  return ERR_SUCCESS;
}

Err FacetDebugDrawer::debugDrawTriangle(double const a[2], double const b[2], double const c[2]) const {
  if (!m_isValid || !a || !b || !c)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for FacetDebugDrawer::debugDrawTriangle.");
  XYZ pnts[3];
  if (Err err = findOnSurface({a, b, c}, pnts)) return err;
  // The remainder closes the outline, from corner 2 back to corner 0. The sides are straight lines
  // between surface points, so they can leave a curved surface.
  for (int k = 0; k < 3; ++k) {
    GLine const line(pnts[k], pnts[(k + 1) % 3]);
    dbgDrawGNode(&line);
  }
  return ERR_SUCCESS;
}
