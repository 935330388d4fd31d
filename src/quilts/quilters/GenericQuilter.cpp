/*
 * Extends a ruled or Hermite seed to a requested area by a grid of patches. The quilter compares
 * the request with the seed's area, places the belts and analyses the four sides for points,
 * outward directions, half curves and singularities. Next it looks for outward lines that
 * converge, since these change the directions of extension, and only then lays out dividers, makes
 * patches and extends sides and corners. The steps share the records in m_sides, where the first
 * index is the axis along the side and the second its low or high position.
 */
#include "quilts/quilters/GenericQuilter.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "gnodeutil/LinesAndPlanes.h"
#include "quilts/quilters/AdjustedDerivatives.h"
#include "quilts/quilters/ShiftedBoundingCurve.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err SurfaceQuilt::quiltForGenericSurf(double beltU, double beltV, bool olderAlgorithms, OwnerArr<GNode>* debugGraphics,
                                      bool debugFlag, bool debugFlag2) {
  if (debugFlag && !debugGraphics) A_WARN(8, "this combination of parameters does not make a lot of sense");
  if (!olderAlgorithms) return quiltForGenericSurf2010(debugGraphics, debugFlag);
  if (!m_oSeedSurf) return A_FAIL(ERR_FAILURE, 8, "Surface is missing - should not be the case");
  SurfaceType const type = m_oSeedSurf->surfaceType();
  if (type != SURF_TYPE_RULEDSURF && type != SURF_TYPE_HERMITESURF)
    return A_FAIL(ERR_FAILURE, 8, "Encountered a surface of an unexpected type. Failing.");
  GenericQuilter quilter(*this, debugFlag ? debugGraphics : nullptr, debugFlag2 ? debugGraphics : nullptr);
  return quilter.quilt(beltU, beltV);
}

GenericQuilter::GenericQuilter(SurfaceQuilt& quilt, OwnerArr<GNode>* debugGraphics, OwnerArr<GNode>* borderGraphics)
    : m_quilt(quilt), m_seed(*quilt.m_oSeedSurf), m_debugGraphics(debugGraphics), m_borderGraphics(borderGraphics) {}

Err GenericQuilter::quilt(double beltU, double beltV) {
  if (m_seed.getWorkingCorners(m_area)) return A_FAIL(ERR_FAILURE, 8, "This utility should not fail");
  if (!measureExcess()) {
    m_quilt.quiltSeedAlone(m_area);
    return ERR_SUCCESS;
  }
  // Belts come first because the analysis of the sides must know whether a belt lies on a side; if
  // so, it takes the belt's point and direction from a corner.
  if (Err const err = placeBelt(1, beltV)) return err;
  if (Err const err = placeBelt(0, beltU)) return err;
  if (Err const err = evaluateCorners()) return err;
  // The order of these loops also decides which singular side draws which id from the quilt.
  for (int c = 1; c >= 0; --c)
    for (int s = 1; s >= 0; --s)
      if (Err const err = analyseSide(c, s)) return err;
  if (Err const err = checkSingularSides()) return err;
  for (int c = 1; c >= 0; --c)
    for (int s = 0; s < 2; ++s)
      if (Err const err = examineOutwardLines(c, s)) return err;
  // Must follow the search for converging lines, which sets isRedirected.
  for (Side& side : m_sides[0]) side.continuesSeed = m_seed.surfaceType() == SURF_TYPE_RULEDSURF && !side.isRedirected;

  layOutDividers(0);
  layOutDividers(1);
  makePatches();
  for (int c = 1; c >= 0; --c)
    for (int s = 0; s < 2; ++s) makePatchBeyondPoint(c, s);

  for (int c = 0; c < 2; ++c)
    for (int s = 0; s < 2; ++s)
      for (int half = 0; half < 2; ++half)
        if (Err const err = extendSide(c, s, half)) return err;
  for (int a = 1; a >= 0; --a)
    for (int b = 1; b >= 0; --b)
      if (Err const err = extendCorner(a, b)) return err;
  return ERR_SUCCESS;
}

// For an area from 0 to 10 and a request from -3 to 8, the excess is 3 at the low end and -2,
// stored as 0, at the high end. The outer bounds become -3 and 10: a request that ends inside the
// area does not shrink it.
bool GenericQuilter::measureExcess() {
  Envelope const& request = m_quilt.m_envRequest;
  bool isBeyond = false;
  for (int axis = 0; axis < 2; ++axis) {
    for (int end = 0; end < 2; ++end) {
      double const excess = (request[end][axis] - m_area[end][axis]) * (end == 1 ? 1 : -1);
      bool const counts = !(excess < DOUBLE_EPS);
      m_excess[axis][end] = counts ? excess : 0;
      m_outer[axis][end] = counts ? request[end][axis] : m_area[end][axis];
      isBeyond = isBeyond || counts;
    }
  }
  return isBeyond;
}

Err GenericQuilter::placeBelt(int axis, double value) {
  for (int end = 0; end < 2; ++end) {
    // A belt within DOUBLE_EPS of a side is snapped onto it, even from just outside. One half of
    // the crossing sides is then empty, and analyseSide() and findConvergence() skip it by
    // m_beltSides.
    if (!(std::abs(m_area[end][axis] - value) < DOUBLE_EPS)) continue;
    m_beltSides[axis] = end;
    m_belts[axis] = m_area[end][axis];
    return ERR_SUCCESS;
  }
  if (!(value >= m_area[0][axis] && value <= m_area[1][axis]))
    return A_FAIL(ERR_FAILURE, 8, "Belt value(s) lies outside the seed area");
  m_beltSides[axis] = -1;
  m_belts[axis] = value;
  return ERR_SUCCESS;
}

static XYZ getOutwardDir(double const (&derivs)[2][3], int across, int s) {
  // The derivative points to rising parameters, which is inwards on the low side.
  return s == 0 ? -XYZ(derivs[across]) : XYZ(derivs[across]);
}

Err GenericQuilter::evaluateCorners() {
  for (int a = 1; a >= 0; --a) {
    for (int b = 1; b >= 0; --b) {
      UV const uv(m_area[a][0], m_area[b][1]);
      XYZ pnt;
      double derivs[2][3];
      if (m_seed.surfaceType() == SURF_TYPE_RULEDSURF)
        m_seed.evaluate(uv, pnt, derivs);
      else if (evaluateUvOnSurfAdjsutingDerivScale(&m_seed, uv, pnt, derivs, m_area, /*fakeIdx=*/-1))
        return A_FAIL(ERR_FAILURE, 8, "Should not be the case. Failing");
      // A corner belongs to two sides. That at high u and low v is end 1 of m_sides[0][0] and end
      // 0 of m_sides[1][1].
      m_sides[0][b].cornerPoints[a] = m_sides[1][a].cornerPoints[b] = pnt;
      m_sides[0][b].cornerDirs[a] = getOutwardDir(derivs, 1, b);
      m_sides[1][a].cornerDirs[b] = getOutwardDir(derivs, 0, a);
      if (m_debugGraphics) appendDebugPoint(*m_debugGraphics, pnt);
    }
  }
  return ERR_SUCCESS;
}

Err GenericQuilter::analyseSide(int c, int s) {
  Side& side = m_sides[c][s];
  if (m_beltSides[c] >= 0) {
    side.beltPoint = side.cornerPoints[m_beltSides[c]];
    side.beltDir = side.cornerDirs[m_beltSides[c]];
  } else {
    int const across = 1 - c;
    UV uv;
    uv[c] = m_belts[c];
    uv[across] = m_area[s][across];
    double derivs[2][3];
    // Unlike at the corners, a vanishing derivative across the side is made up here if an isoline
    // allows it, to give the belt line a direction.
    if (evaluateUvOnSurfAdjsutingDerivScale(&m_seed, uv, side.beltPoint, derivs, m_area, /*fakeIdx=*/across))
      return A_FAIL(ERR_FAILURE, 8, "Should not be the case. Failing");
    side.beltDir = getOutwardDir(derivs, across, s);
    if (m_debugGraphics) appendDebugPoint(*m_debugGraphics, side.beltPoint);
  }
  for (int e = 1; e >= 0; --e) {
    if (e == m_beltSides[c]) continue;
    if (Err const err = makeHalfCurve(c, s, e)) return err;
  }
  return ERR_SUCCESS;
}

Err GenericQuilter::makeHalfCurve(int c, int s, int e) {
  Side& side = m_sides[c][s];
  double const start = e == 0 ? m_area[0][c] : m_belts[c], end = e == 0 ? m_belts[c] : m_area[1][c];
  double const value = m_area[s][1 - c];
  Owner<GCurve> curve;
  Err const err = m_seed.createIsoparametricCurve(c, start, end, value, &curve);
  if (err == ERR_SINGULAR) {
    // The other half may have found the singularity already; it is recorded once, so no second id
    // is used up.
    if (side.state == REGULAR) {
      side.state = SINGULAR;
      side.singularity = makeSingularity(c, value, side.beltPoint);
    }
    return ERR_SUCCESS;
  }
  if (err || !curve || !(curve->approxLength() > DOUBLE_EPS))
    return A_FAIL(
        ERR_FAILURE, 8,
        "Either creation of isoparametric curve failed or a zero-length curve was created but NOT reported is as a "
        "singularity. Failing");
  if (m_debugGraphics) m_debugGraphics->append(curve->copy());
  XYZ ends[2];
  curve->getEnds(ends[0], ends[1]);
  side.chords[e] = vecDist(ends[0], ends[1]);
  if (side.chords[e] < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8, "a zero-length curve was created but NOT reported is as a singularity. Failing.");
  side.halfCurves[e] = std::move(curve);
  return ERR_SUCCESS;
}

QuiltPatchSingularity GenericQuilter::makeSingularity(int varyingIdx, double constValue, double const* pnt) {
  return QuiltPatchSingularity(varyingIdx, m_quilt.makeNewUvEvaluPntId(), constValue, pnt);
}

Err GenericQuilter::checkSingularSides() {
  bool isSingular[2] = {false, false};
  for (int c = 1; c >= 0; --c) {
    for (int s = 1; s >= 0; --s) {
      if (m_sides[c][s].state != SINGULAR) continue;
      isSingular[c] = true;
      // What lies beyond the neighbouring sides keeps its end on the point.
      for (Side& neighbour : m_sides[1 - c]) neighbour.cornerDirs[s] = XYZ();
      if (m_beltSides[1 - c] == s)
        return A_FAIL(ERR_FAILURE, 8, "A belt going through the singularity? Should not be the case. Failing");
    }
  }
  // Two opposite singular sides share one axis and pass; one on each axis would meet in a corner.
  if (isSingular[0] && isSingular[1])
    return A_FAIL(ERR_FAILURE, 8, "Case with adjacent side singularities is not handled yet. Save .tav and journal");
  return ERR_SUCCESS;
}

// Finds where the outward lines from the belt and from corner e come closest; they may miss each
// other by a gap below 5% of the half's chord. The directions are derivatives, so positions on the
// lines count in the seed's parameters and can be compared with the excess. For an area 10 wide
// with smaller excesses, a meeting at 50 or beyond is ignored. Nothing meets where the belt lies
// on that end or the neighbouring side is a point.
GenericQuilter::Convergence GenericQuilter::findConvergence(int c, int s, int e) const {
  constexpr double FAR = 5;          // times the widest of the area and its extensions
  constexpr double LINE_GAP = 0.05;  // of the half side's chord
  Side const& side = m_sides[c][s];
  int const across = 1 - c;
  Convergence result;
  if (e == m_beltSides[c] || m_sides[across][e].state == SINGULAR) return result;

  double const widest = std::max({m_area[1][across] - m_area[0][across], m_excess[across][0], m_excess[across][1]});
  bool areParallel = false;
  double cornerParam = 0;
  double const dist = lineLineMinDist(side.beltPoint, side.beltDir, side.cornerPoints[e], side.cornerDirs[e],
                                      &areParallel, &result.beltParam, &cornerParam);
  result.meets = !areParallel && result.beltParam > 0 && result.beltParam < FAR * widest && cornerParam > 0 &&
                 (dist < DOUBLE_EPS || dist < LINE_GAP * side.chords[e]);
  result.meetsInGrid = result.meets && result.beltParam < m_excess[across][s] + DOUBLE_EPS;
  return result;
}

// Outward lines that meet within the extension make an apex, or, where only one half converges, a tip at twice its depth.
Err GenericQuilter::examineOutwardLines(int c, int s) {
  Side& side = m_sides[c][s];
  double const excess = m_excess[1 - c][s];
  if (side.state == SINGULAR || excess == 0) return ERR_SUCCESS;
  Convergence const ends[2] = {findConvergence(c, s, 0), findConvergence(c, s, 1)};
  bool isMarked[2] = {false, false};
  bool hasApex = false;
  double dist = 0;
  if (m_beltSides[c] < 0) {
    if (!ends[0].meetsInGrid && !ends[1].meetsInGrid) return ERR_SUCCESS;
    // An apex needs both halves to converge. If they meet at 3 and 5 with an excess of 6, it lies
    // at 4; if one of them meets beyond the excess, it is put on the bound, at 6.
    if (ends[0].meets && ends[1].meets) {
      bool const areBothInGrid = ends[0].meetsInGrid && ends[1].meetsInGrid;
      isMarked[0] = isMarked[1] = hasApex = true;
      dist = areBothInGrid ? (ends[0].beltParam + ends[1].beltParam) / 2 : excess;
    } else {
      int const e = ends[0].meetsInGrid ? 0 : 1;
      isMarked[e] = true;
      dist = side.tipDists[e] = 2 * excess;
    }
  } else {
    int const e = 1 - m_beltSides[c];
    if (!ends[e].meets) return ERR_SUCCESS;
    isMarked[e] = true;
    hasApex = ends[e].meetsInGrid;
    dist = hasApex ? ends[e].beltParam : side.tipDists[e] = 2 * excess;
  }

  if (std::abs(dist) < DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Something is very wrong the the logic here");
  XYZ const target = side.beltPoint + side.beltDir * dist;
  if (hasApex) {
    side.state = std::abs(dist - excess) < DOUBLE_EPS ? APEX_AT_BOUND : APEX_INSIDE;
    // dist is a distance in parameters, so the apex of a low side at 0 with dist 4 lies at -4.
    side.singularity = makeSingularity(c, m_area[s][1 - c] + (s == 1 ? dist : -dist), target);
  }
  side.isRedirected = true;
  // Scaled so that the corner's line reaches the target at the same parameter as the belt's: a
  // corner 8 away with dist 4 gets a direction of length 2.
  for (int e = 0; e < 2; ++e)
    if (isMarked[e]) side.cornerDirs[e] = (target - side.cornerPoints[e]) * (1 / dist);
  return ERR_SUCCESS;
}
