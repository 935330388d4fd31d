/*
 * Works out where the curves of two region loops meet and whether each curve runs into the other
 * region or out of it, before and after the meeting point. classifySides first collects the two
 * pieces that join at the crossing on each side, then judges each side's directions against the
 * other side's pieces. Types, parameters and linked segments are all indexed by side, and findSide
 * turns a loop into that index. LoopCurveXSecLess uses the same lookup to order crossings along a
 * loop.
 */
#include "regions/maker/LoopCurveXSec.h"

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/maker/LoopSegment.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

int LoopCurveXSec::findSide(CurveLoop const* loop) const {
  if (!loop) return 0;
  for (int side = 0; side < 2; ++side)
    if (m_sides[side].getLoop() == loop) return side;
  return -1;
}

// A segment that starts here (end 0) goes into slot 1 and one that ends here (end 1) into slot 0,
// matching the before and after order of m_types. Another segment already in the slot is replaced
// with a warning; a bad end or a foreign loop changes nothing.
void LoopCurveXSec::setSegment(LoopSegment* seg, int end) {
  if (!seg || end < 0 || end > 1) return;
  int const side = findSide(seg->m_loop);
  if (side < 0) return;
  LoopSegment*& slot = m_segments[side][1 - end];
  if (slot && slot != seg) A_WARN(8, "Unexpected case for LoopCurveXSec::setSegment");
  slot = seg;
}

bool LoopCurveXSecLess::operator()(LoopCurveXSec const* x, LoopCurveXSec const* y) const {
  if (!x) return true;
  if (!y) return false;
  int const sideX = x->findSide(m_loop), sideY = y->findSide(m_loop);
  if (sideX < 0 || sideY < 0) return A_FAIL(true, 8, "Invalid LoopCurveXsec compared.");
  double const px = x->m_params[sideX], py = y->m_params[sideY];
  // Equality within 1e-9 does not carry over: parameters 0, 0.8e-9 and 1.6e-9 with orders 3, 2 and
  // 1 put the first before the third by parameter, yet the third before the second and the second
  // before the first by order.
  if (py - DOUBLE_EPS > px) return true;
  if (px - DOUBLE_EPS > py) return false;
  return x->m_order < y->m_order;
}

namespace {

// A crossing seen along one of its curves: the piece before it [0] and the piece after it [1].
struct SidePieces {
  XYZ pnt[2];
  XYZ dir[2];  // unit tangents, away from the crossing
  int chosen;  // the piece that gives the crossing's point
};

}

static Err evaluatePieces(RegionMaker const& maker, LoopRegionRecIter const& pos, double t, LoopCurveXSecType types[2],
                          SidePieces& pieces) {
  GCurve const* const curve = pos.getCurve();
  if (!curve) return ERR_FAILURE;
  double const eps = getCurveParEps(*curve, maker.getTolerance());
  GCurve const* curves[2] = {curve, curve};
  double params[2] = {t, t};
  pieces.chosen = 0;
  // Across a gap in the loop the corner may be too far away: then the crossing is on this curve alone.
  auto const reachesCorner = [&](GCurve const* neighbour, int end) {
    if (!neighbour) return true;
    XYZ pnt, corner;
    curve->evaluate(/*normalized=*/true, t, pnt);
    neighbour->getEnd(end, corner);
    return vecDist(pnt, corner) <= maker.getTolerance();
  };
  // For a length of 10 and a tolerance of 0.01, eps is 0.001, so at t = 0.9995 the piece after the
  // crossing is the start of the next curve. As eps stays below 0.5, t can't be near both ends.
  if (t > 1 - eps && reachesCorner(pos.getNextCurve(), 0)) {
    curves[1] = pos.getNextCurve();
    params[0] = std::min(t, 1.0);
    params[1] = 0;
  } else if (t < eps && reachesCorner(pos.getPrevCurve(), 1)) {
    curves[0] = pos.getPrevCurve();
    params[0] = 1;
    params[1] = std::max(t, 0.0);
    pieces.chosen = 1;
  }
  // A piece that is given up yields the point only if the other one is given up too.
  if (types[pieces.chosen] == LCX_INTO_REGION && types[1 - pieces.chosen] != LCX_INTO_REGION)
    pieces.chosen = 1 - pieces.chosen;

  for (int i = 1; i >= 0; --i) {
    if (!curves[i]) return ERR_FAILURE;
    if (types[i] == LCX_NONE && pos.m_rec->paramIsCovered(curves[i], params[i], /*opposite=*/true, /*same=*/true))
      types[i] = LCX_INTO_REGION;
    curves[i]->evaluate(/*normalized=*/true, params[i], pieces.pnt[i], nullptr, nullptr, pieces.dir[i]);
  }
  // The tangent before the crossing points towards it; reversed, both lead away, as
  // classifyAgainst expects.
  pieces.dir[0] = -pieces.dir[0];
  return ERR_SUCCESS;
}

// Regions lie to the right of their loops.
static LoopCurveXSecType classifyAgainst(RegionMaker const& maker, SidePieces const& reference, XYZ const& dir) {
  XYZ const &back = reference.dir[0], &ahead = reference.dir[1];
  if (vecsAreParallelExact(back, ahead)) {
    // With the normal along z and ahead along x, a direction along minus y gives -1: to the right,
    // so into the region.
    double const turn = vecVolume(ahead, dir, maker.getPlaneNorm());
    if (std::abs(turn) <= TENTH_DEGREE) return LCX_UNKNOWN;
    return turn < 0 ? LCX_INTO_REGION : LCX_OUT_OF_REGION;
  }
  // The plane's own y axis would turn the sense round where its normal points against x cross y.
  XYZ const x = maker.getPlane().getXDir();
  XYZ y;
  vecCross(maker.getPlaneNorm(), x, y);
  auto const toPlane = [&](XYZ const& v) { return UV(vecDot(v, x), vecDot(v, y)); };
  switch (vecBetween2d(toPlane(back), toPlane(ahead), toPlane(dir), TENTH_DEGREE)) {
    case VBT_INSIDE:
      return LCX_INTO_REGION;
    case VBT_OUTSIDE:
      return LCX_OUT_OF_REGION;
    default:
      return LCX_UNKNOWN;
  }
}

Err LoopCurveXSec::classifySides(RegionMaker const& maker, LoopCurveXSecType const* typesA,
                                 LoopCurveXSecType const* typesB) {
  double const tolSqr = maker.getTolerance() * maker.getTolerance();
  LoopCurveXSecType const* const given[2] = {typesA, typesB};
  SidePieces pieces[2];
  for (int side = 0; side < 2; ++side) {
    for (int i = 0; i < 2; ++i) m_types[side][i] = given[side] ? given[side][i] : LCX_NONE;
    SidePieces& here = pieces[side];
    if (Err const err = evaluatePieces(maker, m_sides[side], m_params[side], m_types[side], here)) return err;
    XYZ const& pnt = here.pnt[here.chosen];
    m_point = side == 0 ? pnt : (m_point + pnt) * 0.5;
    // The midpoint is compared, so the two points may lie up to twice the tolerance apart: at
    // 0.01, a distance of 0.018 passes and 0.022 fails.
    if (side == 1 && vecDistSqr(m_point, pnt) > tolSqr) return ERR_FAR_POINT;
  }
  // Each side is judged by the other's pieces, so this has to wait until both are evaluated.
  for (int reference = 0; reference < 2; ++reference) {
    int const side = 1 - reference;
    for (int i = 0; i < 2; ++i)
      if (m_types[side][i] == LCX_NONE)
        m_types[side][i] = classifyAgainst(maker, pieces[reference], pieces[side].dir[i]);
  }
  return ERR_SUCCESS;
}
