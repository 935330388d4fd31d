/*
 * Offers three ways into creasing: with heights, without them for dividing a flat face, and with
 * curved contour sides. Each checks its input, builds an AutoCreasing, and validates before it
 * runs. For curved sides, the curves are first broken into points that are appended to the
 * caller's arrays and threaded into a copy of the contours, so that the shared steps see straight
 * sides alone. The caller's arrays keep these points even if a later step fails.
 */
#include "Triangulation/creasing/ComputeAutoCreasing.h"

#include "Triangulation/creasing/AutoCreasing.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/GCurve.h"
#include "pictor/curves/Tolerances.h"

static char const A_SOURCE[] = "AutoCreasing";

Err computeAutoCreasing(Arr<double[2]>& uvs, Arr<double> const& heights, Arr<Arr<int>> const& contours,
                        Arr<int[2]> const& segments, Arr<Arr<Arr<int>>>& subRegions, Arr<int[2]>& innerSegments,
                        bool mergeFixedQuads, ACDiagonalSwapCriteria swapCriteria, bool useExactArithmetic,
                        AutoCreasingVersion const* version) {
  if (uvs.size() < 3 || heights.size() != uvs.size()) {
    return A_FAIL(ERR_FAILURE, 5, "Invalid input for auto-creasing");
  }
  AutoCreasing creasing({uvs, heights}, contours, segments, swapCriteria, version);
  if (!creasing.validateInput()) return ERR_FAILURE;
  return creasing.makeAutoCreasing(subRegions, innerSegments, mergeFixedQuads, /*curvedEdgeVertices=*/nullptr,
                                   useExactArithmetic, /*segmentRegionsOnly=*/false);
}

Err computeAutoCreasingForFaceRegionCreation(Arr<double[2]>& uvs, Arr<Arr<int>> const& contours,
                                             Arr<int[2]> const& segments, Arr<Arr<Arr<int>>>& subRegions,
                                             bool segmentRegionsOnly, AutoCreasingVersion const* version) {
  if (uvs.size() < 3) return A_FAIL(ERR_FAILURE, 5, "Invalid input for auto-creasing");
  // The caller gives no heights, so these are equal for all points and creases come from the
  // contours and segments rather than from slopes.
  Arr<double> const heights(uvs.size());
  AutoCreasing creasing({uvs, heights}, contours, segments, ACDiagonalSwapNone, version);
  if (!creasing.validateInput()) return ERR_FAILURE;
  Arr<int[2]> innerSegments;
  return creasing.makeAutoCreasing(subRegions, innerSegments, /*mergeFixedQuads=*/false,
                                   /*curvedEdgeVertices=*/nullptr, /*useExactArithmetic=*/true, segmentRegionsOnly);
}

// Curved sides

static bool haveCurveSlots(Arr<Arr<int>> const& contours, int count) {
  // Contour points index both the coordinates and the curves before validateInput gets to see
  // them, so they are checked up front.
  for (Arr<int> const& contour : contours) {
    for (int const id : contour) {
      if (id < 0 || id >= count) return false;
    }
  }
  return true;
}

// Appends the inner points of the curve from one given point to the next, also to the contour.
static Err insertCurvePoints(GCurve const* curve, TessellationTols const& tols, int start, int end, Arr<double[2]>& uvs,
                             Arr<double>& heights, Arr<int>& contour, OwnerArr<ACCurvedEdgeVertex>& vertices) {
  Arr<double> params;
  Arr<double[3]> pnts;
  if (tessellateCurve(curve, tols, &params, &pnts, nullptr, false)) {
    return A_FAIL(ERR_FAILURE, 5, "Failure in tessellateCurve()");
  }
  // The first and last points of the curve are contour points already, so just those between are
  // added. Five points with 10 coordinates present give ids 10, 11 and 12, where 10 links back to
  // start and 12 links on to end. A curve of two points adds nothing.
  int const last = pnts.size() - 2;
  for (int k = 1; k <= last; ++k) {
    int const id = uvs.size();
    uvs.append(pnts[k]);
    heights.append(pnts[k][2]);
    contour.append(id);
    // One record goes in for each appended point, in the same order, which is what ties the
    // records to the last points of the array.
    vertices.append(new ACCurvedEdgeVertex{.m_curveIndex = start,
                                           .m_param = params[k],
                                           .m_point = pnts[k],
                                           .m_prevVertex = k == 1 ? start : id - 1,
                                           .m_nextVertex = k == last ? end : id + 1});
  }
  return ERR_SUCCESS;
}

Err computeAutoCreasingCurvedEdges(Arr<double[2]>& uvs, Arr<double>& heights, OwnerArr<GCurve> const& curves,
                                   Arr<Arr<int>> const& contours, Arr<int[2]> const& segments,
                                   OwnerArr<ACCurvedEdgeVertex>& curvedEdgeVertices, Arr<Arr<Arr<int>>>& subRegions,
                                   Arr<int[2]>& innerSegments, TessEpsCntrl const& tols, bool mergeFixedQuads,
                                   ACDiagonalSwapCriteria swapCriteria, bool useExactArithmetic,
                                   AutoCreasingVersion const* version) {
  int curveCount = 0;
  for (int i = 0; i < curves.size(); ++i) curveCount += curves[i] != nullptr;
  bool const hasCurves = curveCount > 0;
  // Curves can add points, so few given ones may do: two points and one curve pass here with 2 + 1
  // = 3. validateInput counts again once the real points are in.
  if (uvs.size() + curveCount < 3 || heights.size() != uvs.size() ||
      (hasCurves && !haveCurveSlots(contours, std::min(uvs.size(), curves.size())))) {
    return A_FAIL(ERR_FAILURE, 5, "Invalid input for auto-creasing");
  }

  Arr<Arr<int>> extended;
  if (hasCurves) {
    // Records left from an earlier call would no longer match the last points one to one.
    curvedEdgeVertices.clear();
    TessellationTols const tessTols(tols, tols.getTessAngleTol());
    for (Arr<int> const& contour : contours) {
      Arr<int>& result = extended.extend();
      for (int j = 0; j < contour.size(); ++j) {
        // The last side leads back to the start: in the contour {4, 5, 6} the curve at 6 ends at
        // 4.
        int const start = contour[j], end = contour[(j + 1) % contour.size()];
        result.append(start);
        // A null curve means a straight side, which needs no points between its ends.
        if (!curves[start]) continue;
        if (insertCurvePoints(curves[start], tessTols, start, end, uvs, heights, result, curvedEdgeVertices)) {
          return ERR_FAILURE;
        }
      }
    }
  }

  // AutoCreasing keeps a reference to the contours, so the extended ones must live until
  // makeAutoCreasing returns. Inside the branch above they would be gone too early.
  AutoCreasing creasing({uvs, heights}, hasCurves ? extended : contours, segments, swapCriteria, version);
  if (!creasing.validateInput()) return ERR_FAILURE;
  return creasing.makeAutoCreasing(subRegions, innerSegments, mergeFixedQuads,
                                   hasCurves ? &curvedEdgeVertices : nullptr, useExactArithmetic,
                                   /*segmentRegionsOnly=*/false);
}
