/*
 * Frames a seed area whose four sides have length with one strip per side and patches in the
 * corners. The analysis comes first and gives each side its bounding curve, end points, outward
 * derivatives and, where these run together, a crossing value and perhaps an apex. The dividers
 * are laid out from those results and the patches from the dividers, so the sides must be settled
 * by then. Strips enter their end points in the grid, corners start from these points, and the
 * patches beyond an apex come last. An error stops the work at once and leaves the quilt as far as
 * it got.
 */
#include "quilts/quilters/GenericQuilter2010.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// Accepts only ruled and Hermite seeds. The graphics list reaches the quilter only if debugFlag is
// set; the flag without a list merely warns, and nothing is drawn.
Err SurfaceQuilt::quiltForGenericSurf2010(OwnerArr<GNode>* debugGraphics, bool debugFlag) {
  if (debugFlag && !debugGraphics) A_WARN(8, "this combination of parameters does not make a lot of sense");
  if (!m_oSeedSurf) return A_FAIL(ERR_FAILURE, 8, "Should not be the case");
  SurfaceType const type = m_oSeedSurf->surfaceType();
  if (type != SURF_TYPE_RULEDSURF && type != SURF_TYPE_HERMITESURF)
    return A_FAIL(ERR_FAILURE, 8, "has encountered a surface of an unexpected type. Failing.");
  GenericQuilter2010 quilter(*this, debugFlag ? debugGraphics : nullptr);
  if (Err const err = quilter.quilt()) return err;
  turnPatchesToSeedSide();
  return ERR_SUCCESS;
}

Err GenericQuilter2010::quilt() {
  if (m_seed.getWorkingCorners(m_area)) return A_FAIL(ERR_FAILURE, 8, "This utility should not fail");
  // A request within the area needs no bounding curves, so it succeeds even for a seed that the
  // checks below would refuse.
  if (!measureExtensions()) {
    m_quilt.quiltSeedAlone(m_area);
    return ERR_SUCCESS;
  }
  for (int c = 1; c >= 0; --c)
    for (int s = 1; s >= 0; --s)
      if (Err const err = makeBoundingCurve(c, s)) return err;
  evaluateCorners();
  if (Err const err = checkChords()) return err;
  for (int c = 1; c >= 0; --c)
    for (int s = 1; s >= 0; --s) analyseSide(c, s);

  layOutDividers(0);
  layOutDividers(1);
  makePatches();
  for (int c = 1; c >= 0; --c)
    for (int s = 1; s >= 0; --s)
      if (Err const err = extendSide(c, s)) return err;
  for (int v = 1; v >= 0; --v)
    for (int u = 1; u >= 0; --u)
      if (Err const err = fillCorner(u, v)) return err;
  for (int c = 0; c < 2; ++c)
    for (int s = 1; s >= 0; --s) closeBeyondApex(c, s);
  return ERR_SUCCESS;
}

// The parameter across side (c, s) is 1 - c, hence that index. With the area from 0 to 10 in u and
// a request from -5 to 12, side (1, 0) gets extension 5 and side (1, 1) gets 2. Anything below
// DOUBLE_EPS, negative values included, becomes 0.
bool GenericQuilter2010::measureExtensions() {
  bool isBeyond = false;
  for (int c = 0; c < 2; ++c) {
    for (int s = 0; s < 2; ++s) {
      Side& side = m_sides[c][s];
      side.value = m_area[s][1 - c];
      side.outerValue = m_quilt.m_envRequest[s][1 - c];
      double const extension = (side.outerValue - side.value) * (s == 1 ? 1 : -1);
      side.extension = extension < DOUBLE_EPS ? 0 : extension;
      isBeyond = isBeyond || side.extension > 0;
    }
  }
  return isBeyond;
}

Err GenericQuilter2010::makeBoundingCurve(int c, int s) {
  Side& side = m_sides[c][s];
  Err const err = m_seed.createIsoparametricCurve(c, m_area[0][c], m_area[1][c], side.value, &side.curve);
  if (err == ERR_SINGULAR)
    return A_FAIL(
        ERR_FAILURE, 8,
        "has finally encountered a surface which has a singularity as one of the working corners bounding curves. It "
        "should not be too difficult to handle such a case (in a way similar to hanling of point-to-curve ruled "
        "surface) "
        "but this branch has not been implemented yet.");
  // The negated comparison refuses a NaN length as well.
  if (err || !side.curve || !(side.curve->approxLength() > DOUBLE_EPS))
    return A_FAIL(
        ERR_FAILURE, 8,
        "either Surface::create Isoparametric Curve() failed to create  working corners bounding isoparametric curves "
        "or it has created a zero-length curve and did not report is as a singularity.");
  // A closed curve has length but no chord, and the strips scale and turn the curve by its chord.
  XYZ ends[2];
  side.curve->getEnds(ends[0], ends[1]);
  if (vecDist(ends[0], ends[1]) < DOUBLE_EPS)
    return A_FAIL(
        ERR_FAILURE, 8,
        "has finally encountered a surface which has a working corners bounding curve with non-zero length but with "
        "coinciding ends. It should not be too difficult to handle such a case but this barnch has not been "
        "implemented "
        "yet.");
  return ERR_SUCCESS;
}

// Corner (a, b) is end a of side (0, b) and end b of side (1, a), so one evaluation serves both.
// Low sides negate the derivative to make it point away from the area. Its length is kept, because
// later steps multiply it by a parameter depth to get a distance.
void GenericQuilter2010::evaluateCorners() {
  for (int a = 0; a < 2; ++a) {
    for (int b = 0; b < 2; ++b) {
      XYZ pnt;
      double derivs[2][3];
      m_seed.evaluate(UV(m_area[a][0], m_area[b][1]), pnt, derivs);
      m_sides[0][b].pnts[a] = m_sides[1][a].pnts[b] = pnt;
      m_sides[0][b].outwardDirs[a] = XYZ(derivs[1]) * (b == 1 ? 1 : -1);
      m_sides[1][a].outwardDirs[b] = XYZ(derivs[0]) * (a == 1 ? 1 : -1);
    }
  }
}

Err GenericQuilter2010::checkChords() {
  for (int c = 1; c >= 0; --c) {
    for (int s = 1; s >= 0; --s) {
      Side& side = m_sides[c][s];
      side.chord = side.pnts[1] - side.pnts[0];
      if (side.chord.length() < DOUBLE_EPS)
        A_WARN(8, "Strange - the fact that this curve is a singularity should be picked earlier");
    }
  }
  // If the outward line at one end ran through the other end, it would coincide with the chord,
  // and nothing across the chord would remain to orient a shifted curve by.
  for (int c = 1; c >= 0; --c)
    for (int s = 1; s >= 0; --s)
      for (int e = 1; e >= 0; --e)
        if (!(linePntDist(m_sides[c][s].pnts[1 - e], m_sides[c][s].pnts[e], m_sides[c][s].outwardDirs[e]) >=
              DOUBLE_EPS))
          return A_FAIL(
              ERR_FAILURE, 8,
              "encountered a case where an extension of one profile curve hits the end of another profile curve. Time "
              "to add handling");
  return ERR_SUCCESS;
}

// Finds how far out the ends of the side draw level along the chord. With a chord of 10 and
// outward components along it of 0.5 and -0.5, the gap closes by 1 per unit of parameter, so reach
// is 10. An extension of 4 ignores this, as 10 exceeds twice 4; 6 moves the strip's end out to 10;
// 25 gives two layers, the inner one 10 wide.
void GenericQuilter2010::analyseSide(int c, int s) {
  constexpr double SAME_POINT_DIST = 0.01, SAME_POINT_PART = 0.1;  // absolute, and of the chord
  Side& side = m_sides[c][s];
  double alongChord[2];
  for (int e = 0; e < 2; ++e)
    vecDecompose(side.outwardDirs[e], side.chord, nullptr, side.dirsAcrossChord[e], &alongChord[e]);
  double const convergence = alongChord[0] - alongChord[1];
  if (convergence < DOUBLE_EPS) return;
  double const chordLength = side.chord.length(), reach = chordLength / convergence;
  if (reach > 2 * side.extension) return;

  XYZ const ends[2] = {side.pnts[0] + side.outwardDirs[0] * reach, side.pnts[1] + side.outwardDirs[1] * reach};
  double const gap = vecDist(ends[0], ends[1]);
  double const crossingValue = side.value + (s == 1 ? reach : -reach);
  if (reach > side.extension - DOUBLE_EPS) {
    side.outerValue = crossingValue;
  } else {
    side.numLayers = 2;
    side.innerWidth = reach;
  }
  // The lines may still miss each other sideways. For a chord of 10, a gap below 1 passes as an
  // apex; the absolute limit matters only for chords shorter than 0.1.
  side.hasApex = gap < SAME_POINT_DIST || gap < SAME_POINT_PART * chordLength;
  if (!side.hasApex) return;
  double const speeds[2] = {side.outwardDirs[0].length(), side.outwardDirs[1].length()};
  // The weights are crossed, so the apex lies nearer to the end with the shorter derivative:
  // speeds 1 and 3 give three quarters of ends[0] and one quarter of ends[1].
  XYZ const apex =
      gap < DOUBLE_EPS ? ends[1] : (ends[0] * speeds[1] + ends[1] * speeds[0]) * (1 / (speeds[0] + speeds[1]));
  side.apex.set(c, m_quilt.makeNewUvEvaluPntId(), crossingValue, apex);
}

// An axis is divided by the sides across it. A low side at 0 with inner width 3 and outer value
// -8, and a high side at 10 with one layer up to 14, give -8, -3, 0, 10, 14. The seed then has
// index 2, the number of layers below it.
void GenericQuilter2010::layOutDividers(int axis) {
  Side const &low = m_sides[1 - axis][0], &high = m_sides[1 - axis][1];
  Arr<double>& dividers = axis == 0 ? m_quilt.m_dividersU : m_quilt.m_dividersV;
  dividers.clear();
  dividers.append(low.outerValue);
  if (low.numLayers == 2) dividers.append(low.value - low.innerWidth);
  dividers.append(low.value);
  dividers.append(high.value);
  if (high.numLayers == 2) dividers.append(high.value + high.innerWidth);
  dividers.append(high.outerValue);
  m_base[axis] = m_quilt.m_basePatchUv0[axis] = m_quilt.m_basePatchUv1[axis] = low.numLayers;
}

// Patches are stored row by row, as getPatch expects. Only the seed's corners are entered in the
// grid here; the other points stay empty until a strip or corner sets them.
void GenericQuilter2010::makePatches() {
  m_quilt.m_patches.clear();
  for (int i = (getDividers(0).size() - 1) * (getDividers(1).size() - 1); i > 0; --i)
    m_quilt.m_patches.append(new QuiltPatch);
  getPatch(m_base[0], m_base[1]).setAsSeed();
  for (int a = 0; a < 2; ++a)
    for (int b = 0; b < 2; ++b) getGridPnt(m_base[0] + a, m_base[1] + b) = m_sides[0][b].pnts[a];
}

// Orders the profiles to suit setConstructed, which reverses the across map for c = 1. For side
// (1, 1) the outer profile comes first: the high divider maps to 0 and the low one to 1, where the
// inner profile lies.
RuledSurf GenericQuilter2010::makeSurface(int c, int s, Profile const& outer, Profile const& inner) {
  Profile const& first = c == s ? outer : inner;
  Profile const& second = c == s ? inner : outer;
  return RuledSurf(first.curve, first.pnt, second.curve, second.pnt);
}

ParamMap GenericQuilter2010::makeMap(int axis, int idx, bool isReversed) const {
  return {getDividers(axis)[idx], getDividers(axis)[idx + 1], isReversed ? 1.0 : 0.0, isReversed ? 0.0 : 1.0};
}

// For c = 1 the surface's u follows the quilt's v. That exchange alone would turn the normal
// round; reversing the across direction turns it back.
void GenericQuilter2010::setConstructed(int c, int column, int row, RuledSurf const& surface) {
  int const idxs[2] = {column, row};
  ParamMap const along = makeMap(c, idxs[c]), across = makeMap(1 - c, idxs[1 - c], /*isReversed=*/c == 1);
  getPatch(column, row)
      .setAsConstructed(&surface, nullptr, along.coef, across.coef, along.shift, across.shift,
                        /*uvFlipped=*/c == 1);
}

void GenericQuilter2010::drawLine(XYZ const& from, XYZ const& to) const {
  if (m_debugGraphics) m_debugGraphics->append(new GLine(/*bounded=*/true, from, to));
}
