/*
 * Fills the grid cells outside the seed surface's area: the strips along its sides and the pieces
 * at its corners. For most of them it finds the cell by its outer index, builds a ruled surface or
 * a plane, maps the cell's dividers linearly onto that surface's parameters and turns its normal
 * to the seed's side. The states of the sides choose the shape: regular sides are pushed outwards,
 * an apex draws the surface into a point, and beyond a singular side there is only its point.
 * Dividers, patches and sides must be ready beforehand, as cells are only looked up here.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/patches/TriangularCrossSurfAdapter.h"
#include "quilts/quilters/GenericQuilter.h"
#include "quilts/quilters/ShiftedBoundingCurve.h"
#include "surfaces/analytic/Plane.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// A dot product of unit normals.
static void checkTurnOfNormal(double dot) {
  // Near zero the two normals are almost perpendicular, and the sign by which the callers decide
  // on a flip says little. The building goes on after the warning.
  if (std::abs(dot) < DOUBLE_EPS)
    A_WARN(8, "A very big change in normal orientation between patches. Non-critical but still interesting");
}

// The patch beyond the half of a side. Where the seed isn't split along the side, one half stands for all of it.
Err GenericQuilter::extendSide(int c, int s, int half) {
  // c is the axis along the side and s the bound of the other axis at which it lies: m_sides[0][1]
  // runs along u at the upper bound of v.
  int const across = 1 - c;
  Side const& side = m_sides[c][s];
  if (m_extensions[across][s] == 0 || side.state == SINGULAR) return ERR_SUCCESS;
  // Both halves of an unsplit side share one cell, so just one call may fill it: half 1 if
  // m_beltSides is 0, otherwise half 0.
  if (!isSplit(c) && half != (m_beltSides[c] == 0 ? 1 : 0)) return ERR_SUCCESS;
  int idxs[2];
  idxs[c] = m_quilt.getBaseRange(c, 0) + (isSplit(c) ? half : 0);
  idxs[across] = getOuterIdx(across, s);
  if (side.continuesSeed) {
    continueSeed(c, half, idxs);
    return ERR_SUCCESS;
  }

  Owner<GCurve> farCurve;
  double farValue = m_outer[across][s];
  XYZ apex;
  if (side.hasApex()) {
    apex = side.singularity.getSingulPoint();
    // The surface ends at the apex, which may come before the outer bound, so the apex's own
    // parameter has to be mapped to 1.
    farValue = side.singularity.getConstQuiltParam();
    if (m_debugGraphics) {
      m_debugGraphics->append(new GLine(/*bounded=*/true, side.cornerPoints[half], apex));
      m_debugGraphics->append(new GLine(/*bounded=*/true, side.beltPoint, apex));
    }
  } else if (Err const err = makeFarCurve(c, s, half, farCurve)) {
    return err;
  }
  // The near curve lies at 0 of the second parameter and the far curve or the apex at 1. Just one
  // of the last two arguments is non-null.
  RuledSurf surface(side.halfCurves[half].get(), nullptr, farCurve.get(), farCurve ? nullptr : &apex.x);
  // This has to come before the patch is set up, as it may change the orientation flag of the
  // surface that is handed over.
  if (Err const err = matchSeed(c, s, half, surface)) return err;

  double coefAlong, shiftAlong, coefAcross, shiftAcross;
  QuiltPatch::findCoefs(half == 0 ? m_area[0][c] : m_belts[c], half == 0 ? m_belts[c] : m_area[1][c], coefAlong,
                        shiftAlong, 0, 1);
  // The seed's bound goes to 0 and the far value to 1. With the bound at 2 and the far value at 5,
  // the factor is 1/3 and the shift -2/3. At a lower bound the far value is the smaller one and
  // the factor becomes negative.
  QuiltPatch::findCoefs(m_area[s][across], farValue, coefAcross, shiftAcross, 0, 1);
  QuiltPatch& patch = getPatch(idxs[0], idxs[1]);
  // The ruled surface's first parameter follows the side's curve. For c == 1 that is the quilt's
  // v, hence the swap.
  patch.setAsConstructed(&surface, nullptr, coefAlong, coefAcross, shiftAlong, shiftAcross, /*uvFlipped=*/c == 1);
  if (side.hasApex()) patch.addSingularity(side.singularity);
  addNeighbourSingularities(c, half, patch);
  return ERR_SUCCESS;
}

void GenericQuilter::continueSeed(int c, int half, int const (&idxs)[2]) {
  QuiltPatch& patch = getPatch(idxs[0], idxs[1]);
  // The seed itself goes on into this cell, so there is no new surface whose position or normal
  // would have to be matched.
  patch.setAsSeed();
  addNeighbourSingularities(c, half, patch);
  if (!m_borderGraphics) return;
  Arr<double> const &u = getDividers(0), &v = getDividers(1);
  (void)patch.generatePatchBoundaries(&m_seed, u[idxs[0]], v[idxs[1]], u[idxs[0] + 1], v[idxs[1] + 1],
                                      m_borderGraphics);
}

// Of the singular sides that end where this half does, or at both ends of a side that isn't split.
void GenericQuilter::addNeighbourSingularities(int c, int half, QuiltPatch& patch) const {
  // These sides cross the ends of this one: index 0 at the lower bound of axis c, index 1 at the
  // upper one. That is why the number of the half also picks its neighbour.
  Side const(&neighbours)[2] = m_sides[1 - c];
  if (neighbours[half].state == SINGULAR) patch.addSingularity(neighbours[half].singularity);
  if (!isSplit(c) && neighbours[1 - half].state == SINGULAR) patch.addSingularity(neighbours[1 - half].singularity);
}

// The half of a side, pushed out to the bound of the grid.
Err GenericQuilter::makeFarCurve(int c, int s, int half, Owner<GCurve>& farCurve) {
  Side const& side = m_sides[c][s];
  GCurve const* const nearCurve = side.halfCurves[half].get();
  double const excess = m_excess[1 - c][s], tipDist = side.tipDists[half];
  // Written as a negation so that a NaN distance also takes the branch without a tip.
  if (!(tipDist > 0)) {
    XYZ const& cornerDir = side.cornerDirs[half];
    // The directions are given in the order of the curve's ends: half 0 runs from the corner to
    // the belt, half 1 from the belt to the corner.
    if (createShiftedBoundingCurve(nearCurve, half == 0 ? cornerDir : side.beltDir,
                                   half == 0 ? side.beltDir : cornerDir, excess, &farCurve, m_debugGraphics))
      return A_FAIL(ERR_FAILURE, 8, "Did not mange to offset a bounding curve (complete or partial). Failing");
    return ERR_SUCCESS;
  }
  XYZ const tip = side.beltPoint + side.beltDir * tipDist;
  RuledSurf const towardsTip(nearCurve, nullptr, nullptr, tip);
  // On the cone from the near curve (0) to the tip (1), the curve at excess / tipDist is the
  // offset one. With an excess of 2 and a tip 8 away this is 0.25, so the curve shrinks to three
  // quarters of its size.
  if (towardsTip.createIsoparametricCurve(0, 0, 1, excess / tipDist, &farCurve) || !farCurve)
    return A_FAIL(ERR_FAILURE, 8,
                  "Did not manage to create an offsetted bounding curve via temporal surface. Interesting");
  if (m_debugGraphics) {
    m_debugGraphics->append(new GLine(/*bounded=*/true, side.beltPoint, tip));
    m_debugGraphics->append(new GLine(/*bounded=*/true, side.cornerPoints[half], tip));
    m_debugGraphics->append(farCurve->copy());
  }
  return ERR_SUCCESS;
}

// Turns the surface's normal to the seed's side, and makes sure that it begins on the seed.
Err GenericQuilter::matchSeed(int c, int s, int half, Surface& surface) const {
  constexpr double TOL = 0.0001;
  UV middle;
  // The middle of the half corresponds to 0.5 on the surface: with the belt at 1 and the upper
  // bound at 4, half 1 is tested at 2.5. This relies on the half curve keeping the seed's
  // parametrization, up to a linear map.
  middle[c] = (m_belts[c] + m_area[half][c]) / 2;
  middle[1 - c] = m_area[s][1 - c];
  XYZ seedPnt, seedNormal, pnt, normal;
  m_seed.evaluate(middle, seedPnt, nullptr, nullptr, seedNormal);
  surface.evaluate(UV(0.5, 0), pnt, nullptr, nullptr, normal);
  // The negated comparison also rejects a distance that is NaN.
  if (!(vecDist(seedPnt, pnt) <= TOL))
    return A_FAIL(
        ERR_FAILURE, 8,
        "Points on the original surface and on the immediate patch do not match. Either geomerical inaccuracies have "
        "accumulated or error in logic. Failing");
  double const dot = vecDot(seedNormal, normal);
  checkTurnOfNormal(dot);
  if (dot < 0) surface.setOrientFlag(!surface.getOrientFlag());
  return ERR_SUCCESS;
}

// Where the sides at the bound `a` of u and at the bound `b` of v meet. By axis, 0 is what lies beyond the u side.
struct GenericQuilter::Corner {
  int ends[2];
  // sides[axis] is the side that is crossed when going outwards along the axis, so it runs along
  // the other axis.
  Side const* sides[2];
  int idxs[2];
  UV uv;
  XYZ pnt, normal;
  XYZ farPnts[2];  // the corner moved outwards, or the apex

  // From the corner to its far point, along the growing parameter.
  GLine makeLine(int axis) const { return makeLine(axis, pnt, farPnts[axis]); }
  GLine makeLine(int axis, XYZ const& nearPnt, XYZ const& farPnt) const {
    // At a lower bound, outwards means towards smaller parameters, so the ends are exchanged to
    // let the line run with the parameter.
    return ends[axis] == 1 ? GLine(/*bounded=*/true, nearPnt, farPnt) : GLine(/*bounded=*/true, farPnt, nearPnt);
  }
};

Err GenericQuilter::extendCorner(int a, int b) {
  // A corner cell exists only where the grid reaches past the seed on both axes.
  if (m_extensions[0][a] == 0 || m_extensions[1][b] == 0) return ERR_SUCCESS;
  Corner corner;
  corner.ends[0] = a;
  corner.ends[1] = b;
  corner.uv = UV(m_area[a][0], m_area[b][1]);
  m_seed.evaluate(corner.uv, corner.pnt, nullptr, nullptr, corner.normal);
  for (int axis = 0; axis < 2; ++axis) {
    int const end = corner.ends[axis];
    Side const& side = m_sides[1 - axis][end];
    corner.sides[axis] = &side;
    corner.idxs[axis] = getOuterIdx(axis, end);
    // The side runs along the other axis, so the corner's end on that axis selects the direction,
    // while the excess belongs to this axis.
    corner.farPnts[axis] = side.hasApex() ? XYZ(side.singularity.getSingulPoint())
                                          : corner.pnt + side.cornerDirs[corner.ends[1 - axis]] * m_excess[axis][end];
  }

  SideState const states[2] = {corner.sides[0]->state, corner.sides[1]->state};
  // Singular sides are tested first, because beyond them no surface can be spanned, whatever the
  // other side is like.
  if (states[0] == SINGULAR || states[1] == SINGULAR) {
    collapseCorner(corner);
    return ERR_SUCCESS;
  }
  if (states[0] == REGULAR && states[1] == REGULAR) return makeParallelogram(corner);
  if (states[0] == REGULAR) return makeCornerToApex(corner, 1);
  if (states[1] == REGULAR) return makeCornerToApex(corner, 0);
  return makeTriangle(corner);
}

// Next to a singular side.
void GenericQuilter::collapseCorner(Corner const& corner) {
  // If both sides are singular, the one crossed along u gives the point.
  int const singularAxis = corner.sides[0]->state == SINGULAR ? 0 : 1, other = 1 - singularAxis;
  QuiltPatchSingularity const& singularity = corner.sides[singularAxis]->singularity;
  QuiltPatch& patch = getPatch(corner.idxs[0], corner.idxs[1]);
  patch.setAsPointSingularity(singularity.getUvEvaluPntId(), singularity.getSingulPoint());
  if (corner.sides[other]->hasApex()) patch.addSingularity(corner.sides[other]->singularity);
  // An apex inside the grid leaves a second cell further out, which would otherwise stay
  // undefined.
  if (corner.sides[other]->state == APEX_INSIDE) getPatchBeyond(corner, other).setAsNonPointSingularity();
}

QuiltPatch& GenericQuilter::getPatchBeyond(Corner const& corner, int axis) const {
  int idxs[2] = {corner.idxs[0], corner.idxs[1]};
  // This second outer cell is there only if the side's state is APEX_INSIDE, which the callers
  // check first.
  idxs[axis] = getOuterIdx(axis, corner.ends[axis], /*further=*/1);
  return getPatch(idxs[0], idxs[1]);
}

Err GenericQuilter::makeParallelogram(Corner const& corner) {
  // For a corner at (0, 0, 0) with far points (2, 0, 0) and (0, 3, 0) this gives (2, 3, 0).
  XYZ const farCorner = corner.farPnts[0] + corner.farPnts[1] - corner.pnt;
  GLine const nearLine = corner.makeLine(0), farLine = corner.makeLine(0, corner.farPnts[1], farCorner);
  // At the upper bound of v the line through the corner has the lower v, at the lower bound the
  // higher one. Ordering the lines this way lets both parameters grow with the quilt's, so neither
  // map needs reversing.
  bool const isNearLow = corner.ends[1] == 1;
  RuledSurf const surface(isNearLow ? &nearLine : &farLine, nullptr, isNearLow ? &farLine : &nearLine, nullptr);
  double coefs[2], shifts[2];
  for (int axis = 0; axis < 2; ++axis) {
    Arr<double> const& dividers = getDividers(axis);
    int const idx = corner.idxs[axis];
    QuiltPatch::findCoefs(dividers[idx], dividers[idx + 1], coefs[axis], shifts[axis], 0, 1);
  }
  QuiltPatch& patch = getPatch(corner.idxs[0], corner.idxs[1]);
  patch.setAsConstructed(&surface, nullptr, coefs[0], coefs[1], shifts[0], shifts[1], /*uvFlipped=*/false);
  if (m_debugGraphics) {
    m_debugGraphics->append(farLine.copy());
    m_debugGraphics->append(new GLine(/*bounded=*/true, farCorner, corner.farPnts[0]));
    m_debugGraphics->append(corner.makeLine(1).copy());
  }
  return orientCornerPatch(corner, patch);
}

// From the outward line of the one side to the apex beyond the other.
Err GenericQuilter::makeCornerToApex(Corner const& corner, int apexAxis) {
  int const lineAxis = 1 - apexAxis;
  QuiltPatchSingularity const& apex = corner.sides[apexAxis]->singularity;
  GLine const line = corner.makeLine(lineAxis);
  RuledSurf const surface(&line, nullptr, nullptr, apex.getSingulPoint());
  double coefAlong, shiftAlong, coefAcross, shiftAcross;
  int const along = corner.idxs[lineAxis], across = corner.idxs[apexAxis];
  bool const growsOutwards = corner.ends[apexAxis] == 1;
  QuiltPatch::findCoefs(getDividers(lineAxis)[along], getDividers(lineAxis)[along + 1], coefAlong, shiftAlong, 0, 1);
  // The line is at 0 and the apex at 1, but the dividers are taken in growing order. At a lower
  // bound the smaller divider is the apex's, so the targets are exchanged.
  QuiltPatch::findCoefs(getDividers(apexAxis)[across], getDividers(apexAxis)[across + 1], coefAcross, shiftAcross,
                        growsOutwards ? 0 : 1, growsOutwards ? 1 : 0);
  QuiltPatch& patch = getPatch(corner.idxs[0], corner.idxs[1]);
  patch.setAsConstructed(&surface, nullptr, coefAlong, coefAcross, shiftAlong, shiftAcross,
                         /*uvFlipped=*/lineAxis == 1);
  patch.addSingularity(apex);
  if (corner.sides[apexAxis]->state == APEX_INSIDE)
    getPatchBeyond(corner, apexAxis).setAsPointSingularity(apex.getUvEvaluPntId(), apex.getSingulPoint());
  return orientCornerPatch(corner, patch);
}

Err GenericQuilter::orientCornerPatch(Corner const& corner, QuiltPatch& patch) const {
  XYZ pnt, normal;
  int singulId;
  // The patch must already be constructed. It is evaluated where it touches the seed, and a
  // singular result there would leave no normal to compare.
  if (patch.evaluateUVp(&m_seed, corner.uv, pnt, singulId, normal) || singulId != NO_SINGULARITY)
    return A_FAIL(ERR_FAILURE, 8, "Something is very wrong with my logic. Failing");
  double const dot = vecDot(corner.normal, normal);
  checkTurnOfNormal(dot);
  if (dot < 0) patch.flipMySurface();
  return ERR_SUCCESS;
}

// Between two apexes: a triangle with the seed's corner.
Err GenericQuilter::makeTriangle(Corner const& corner) {
  XYZ normal;
  // The corner and the two apexes span the plane; if the edges are parallel there is no normal.
  if (vecCrossUnit(corner.farPnts[0] - corner.pnt, corner.farPnts[1] - corner.pnt, normal))
    return A_FAIL(ERR_FAILURE, 8,
                  "Either error in logic or a surface where in some point derivatives are parallel. Failing");
  double const dot = vecDot(normal, corner.normal);
  checkTurnOfNormal(dot);
  if (dot < 0) normal = -normal;
  Plane const plane(normal, corner.pnt);
  UV apexUVs[2];
  for (int axis = 1; axis >= 0; --axis) {
    double dist = UNSET_DOUBLE;
    // Both apexes must lie in the plane, since only their plane coordinates are passed on to the
    // adapter.
    if (plane.projectPntToSurf(corner.farPnts[axis], apexUVs[axis], &dist) || !(dist <= DOUBLE_EPS))
      return A_FAIL(
          ERR_FAILURE, 8,
          "Error in logic - the plane of the triangular adapter does not go through the singularity points it should "
          "accomodate. Failing");
  }

  double coefs[2], shifts[2];
  for (int axis = 0; axis < 2; ++axis) {
    Arr<double> const& dividers = getDividers(axis);
    int const idx = corner.idxs[axis];
    bool const growsOutwards = corner.ends[axis] == 1;
    // On both axes 0 is the seed's corner and 1 the apex. With dividers -3 and 1 at a lower bound,
    // 1 goes to 0 and -3 to 1: factor -0.25, shift 0.25.
    QuiltPatch::findCoefs(dividers[growsOutwards ? idx : idx + 1], dividers[growsOutwards ? idx + 1 : idx], coefs[axis],
                          shifts[axis], 0, 1);
  }
  QuiltPatch& patch = getPatch(corner.idxs[0], corner.idxs[1]);
  // UV (0, 0) stands for the seed's corner, the point from which the plane was built.
  patch.setAsConstructed(&plane, new TriangularCrossSurfAdapter(UV(0, 0), apexUVs[0], apexUVs[1]), coefs[0], coefs[1],
                         shifts[0], shifts[1], /*uvFlipped=*/false);
  for (int axis = 1; axis >= 0; --axis) patch.addSingularity(corner.sides[axis]->singularity);
  if (m_debugGraphics) (void)patch.generateAdditionalDebugGraphicsForBoundaries(m_debugGraphics);

  bool areBothInside = true;
  for (int axis = 0; axis < 2; ++axis) {
    if (corner.sides[axis]->state != APEX_INSIDE) {
      areBothInside = false;
      continue;
    }
    QuiltPatchSingularity const& apex = corner.sides[axis]->singularity;
    QuiltPatch& beyond = getPatchBeyond(corner, axis);
    beyond.setAsPointSingularity(apex.getUvEvaluPntId(), apex.getSingulPoint());
    // This cell also borders on the other side's apex, so it carries that singularity besides its
    // own point.
    beyond.addSingularity(corner.sides[1 - axis]->singularity);
  }
  // The outermost cell lies beyond both apexes and can't be assigned to either point alone.
  if (areBothInside)
    getPatch(getOuterIdx(0, corner.ends[0], 1), getOuterIdx(1, corner.ends[1], 1)).setAsNonPointSingularity();
  return ERR_SUCCESS;
}
