// The patches between the strips that continue the seed, and those beyond an apex.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/patches/TriangularCrossSurfAdapter.h"
#include "quilts/quilters/GenericQuilter2010.h"
#include "surfaces/analytic/Plane.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// Between the strips beyond the ends u and v of the seed area. Beyond an apex there is no corner.
Err GenericQuilter2010::fillCorner(int u, int v) {
  Side const &acrossU = m_sides[1][u], &acrossV = m_sides[0][v];
  // Beyond an apex a strip enters no grid points to start a corner from; closeBeyondApex deals
  // with the patches there.
  int const numLayersU = acrossU.hasApex ? 1 : acrossU.numLayers, numLayersV = acrossV.hasApex ? 1 : acrossV.numLayers;
  for (int layerV = 0; layerV < numLayersV; ++layerV) {
    for (int layerU = 0; layerU < numLayersU; ++layerU) {
      int const farU = getFarDivider(0, u, layerU), farV = getFarDivider(1, v, layerV);
      // The near divider is one step back towards the seed. With the seed in column 1, layer 0 on
      // the high side lies between dividers 2 and 3, and on the low side between 1 and 0.
      Corner const corner = {
          {u, v}, {farU + (u == 1 ? -1 : 1), farV + (v == 1 ? -1 : 1)}, {farU, farV}, {&acrossU, &acrossV}};
      if (Err const err = extendCorner(corner)) return err;
    }
  }
  return ERR_SUCCESS;
}

// Three points of the corner must be known and the fourth still open. Strips supply those along
// the seed's sides, and makeParallelogram supplies the one from which a corner further out starts,
// so inner layers have to come first.
Err GenericQuilter2010::extendCorner(Corner const& corner) {
  auto const& [nearU, nearV] = corner.near;
  auto const& [farU, farV] = corner.far;
  if (!getGridPnt(nearU, nearV) || !getGridPnt(farU, nearV) || !getGridPnt(nearU, farV) || getGridPnt(farU, farV))
    return A_FAIL(ERR_FAILURE, 8, "Error in logic. Failing");
  if (corner.sides[0]->hasApex && corner.sides[1]->hasApex) return makeTriangle(corner);
  if (corner.sides[0]->hasApex || corner.sides[1]->hasApex)
    makeCornerToApex(corner, corner.sides[0]->hasApex ? 0 : 1);
  else
    makeParallelogram(corner);
  return ERR_SUCCESS;
}

void GenericQuilter2010::makeParallelogram(Corner const& corner) {
  auto const& [nearU, nearV] = corner.near;
  auto const& [farU, farV] = corner.far;
  XYZ const pnt = *getGridPnt(nearU, nearV), beyondU = *getGridPnt(farU, nearV), beyondV = *getGridPnt(nearU, farV);
  // Completes the parallelogram: from pnt (0, 0), beyondU (3, 1) and beyondV (1, 2), the far point
  // is (4, 3).
  XYZ const farPnt = beyondU + beyondV - pnt;
  getGridPnt(farU, farV) = farPnt;
  // Both lines must run towards rising u, as makeMap does, so their ends are exchanged on the low
  // side.
  bool const isAscending = farU > nearU;
  GLine const nearLine(/*bounded=*/true, isAscending ? pnt : beyondU, isAscending ? beyondU : pnt);
  GLine const farLine(/*bounded=*/true, isAscending ? beyondV : farPnt, isAscending ? farPnt : beyondV);
  setConstructed(0, std::min(nearU, farU), std::min(nearV, farV),
                 makeSurface(0, corner.ends[1], {&farLine, nullptr}, {&nearLine, nullptr}));
  if (!m_debugGraphics) return;
  for (GLine const* const line : {&farLine, &nearLine}) m_debugGraphics->append(line->copy());
  drawLine(beyondU, farPnt);
}

// A triangle: the border with the strip that has no apex runs into the apex of the other one.
void GenericQuilter2010::makeCornerToApex(Corner const& corner, int apexAxis) {
  // The line runs along lineAxis from the near point to the end of the strip without an apex. It
  // is the inner profile, and the apex takes the place of the outer curve.
  int const lineAxis = 1 - apexAxis;
  int idxs[2] = {corner.near[0], corner.near[1]};
  XYZ const pnt = *getGridPnt(idxs[0], idxs[1]);
  idxs[lineAxis] = corner.far[lineAxis];
  XYZ const beyond = *getGridPnt(idxs[0], idxs[1]);
  bool const isAscending = corner.ends[lineAxis] == 1;
  GLine const line(/*bounded=*/true, isAscending ? pnt : beyond, isAscending ? beyond : pnt);
  QuiltPatchSingularity const& apex = corner.sides[apexAxis]->apex;
  int const column = std::min(corner.near[0], corner.far[0]), row = std::min(corner.near[1], corner.far[1]);
  setConstructed(lineAxis, column, row,
                 makeSurface(lineAxis, corner.ends[apexAxis], {nullptr, apex.getSingulPoint()}, {&line, nullptr}));
  // The whole border at the apex's parameter value is one point, which the surface alone does not
  // tell the patch.
  getPatch(column, row).addSingularity(apex);
  drawLine(apex.getSingulPoint(), beyond);
}

// Between two apexes.
Err GenericQuilter2010::makeTriangle(Corner const& corner) {
  auto const& [nearU, nearV] = corner.near;
  auto const& [farU, farV] = corner.far;
  XYZ const pnt = *getGridPnt(nearU, nearV);
  XYZ const farPnts[2] = {*getGridPnt(farU, nearV), *getGridPnt(nearU, farV)};
  XYZ normal;
  // Keeps the normal on the same side for all four corners. With both ends high or both low, the
  // signs of the two directions cancel in the cross product; with mixed ends one sign remains, and
  // exchanging the factors makes up for it.
  bool const isPositive = corner.ends[0] == corner.ends[1];
  if (vecCrossUnit(pnt - farPnts[isPositive ? 0 : 1], pnt - farPnts[isPositive ? 1 : 0], normal))
    return A_FAIL(ERR_FAILURE, 8,
                  "Aga! a case when even a triangular adapter will be degenerate - it will represent not a triangular "
                  "area, but a "
                  "straight segment. This branch has not been implemented yet. Failing.");
  Plane const plane(normal, pnt);
  UV farUVs[2];
  for (int axis = 0; axis < 2; ++axis) {
    double dist = UNSET_DOUBLE;
    // The plane is spanned by these very points, so a distance above DOUBLE_EPS, or NaN, means
    // that something went wrong before.
    if (plane.projectPntToSurf(farPnts[axis], farUVs[axis], &dist) || !(dist <= DOUBLE_EPS))
      return A_FAIL(
          ERR_FAILURE, 8,
          "Error in logic - the plane of the triangular adapter does not go through the grid points it should "
          "accomodate. Failing");
  }
  // Both maps run from 0 at the seed's side to 1 at the apex, also on low sides, where the
  // parameter falls. The near corner thus gets (0, 0), and the apexes get (1, 0) and (0, 1),
  // matching the order of the adapter's points.
  ParamMap const mapU(getDividers(0)[nearU], getDividers(0)[farU], 0, 1);
  ParamMap const mapV(getDividers(1)[nearV], getDividers(1)[farV], 0, 1);
  QuiltPatch& patch = getPatch(std::min(nearU, farU), std::min(nearV, farV));
  patch.setAsConstructed(&plane, new TriangularCrossSurfAdapter(UV(), farUVs[0], farUVs[1]), mapU.coef, mapV.coef,
                         mapU.shift, mapV.shift, /*uvFlipped=*/false);
  for (int const axis : {1, 0}) patch.addSingularity(corner.sides[axis]->apex);
  drawLine(farPnts[0], farPnts[1]);
  return ERR_SUCCESS;
}

// The outermost patches beside the strip's second layer. Those that lie beyond two apexes are no single point.
void GenericQuilter2010::closeBeyondApex(int c, int s) {
  Side const& side = m_sides[c][s];
  // With a single layer the grid ends at the apex, so nothing lies beyond it.
  if (!side.hasApex || side.numLayers < 2) return;
  int idxs[2];
  // Patches number one fewer than dividers: six dividers leave 4 as the last index.
  idxs[1 - c] = s == 0 ? 0 : getDividers(1 - c).size() - 2;
  for (int e = 1; e >= 0; --e) {
    Side const& neighbour = m_sides[1 - c][e];
    for (int layer = 0; layer < neighbour.numLayers; ++layer) {
      idxs[c] = getPatchIdx(c, e, layer);
      QuiltPatch& patch = getPatch(idxs[0], idxs[1]);
      // A patch beyond two apexes is reached once from each side. The first visit makes it a
      // point; the second finds it so and withdraws that, since the two sides name different
      // points. This test therefore relies on no earlier step having made these patches points.
      if (patch.getPatchType() == QuiltPatch::PointSingularity) {
        patch.setAsNonPointSingularity();
        continue;
      }
      patch.setAsPointSingularity(side.apex.getUvEvaluPntId(), side.apex.getSingulPoint());
      // The corner that it shares with the triangle between the two apexes is no single point either.
      if (neighbour.hasApex && layer == 0) patch.addSingularity(neighbour.apex);
    }
  }
}
