// Closes the offsets of a chain of curves to both sides into the loop of a bubble.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/crossings/IntersectCurves.h"
#include "pictor/curves/CurveFunctions.h"
#include "pictor/curves/analytic/GArc.h"
#include "pictor/curves/analytic/GLine.h"
#include "pictor/curves/splines/GHermiteSpline.h"
#include "pictor/curves/splines/SplineApproximatorHelper.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

// An arc that the offset would turn inside out shrinks to its centre instead. Null: no such arc.
static Owner<GCurve> offsetArc(GCurve const& curve, double distance, double const* normal) {
  if (curve.curveType() != GCT_ARC) return nullptr;
  XYZ const up = normal ? XYZ(normal) : XYZ(vecGetBasis(2));
  if (vecIsNull(up)) return nullptr;
  Owner<GArc> arc = static_cast<GArc const&>(curve).copy();
  XYZ axis;
  arc->getVecs(nullptr, nullptr, axis, nullptr);
  int const sense = vecsAreParallel(axis, up);
  if (!sense) return nullptr;
  double const radius = arc->getRadius() + sense * distance;
  arc->setRadius(radius < DOUBLE_EPS ? 0 : radius);
  return arc;
}

// From the first to the last parameter at which the offset stays short of the centre of curvature. False: nowhere, or not
// known.
static bool findOffsetParams(GCurve const& curve, double distance, double const* normal, Arr<double>* params) {
  int count = 5;
  if (curve.getNumTessPnts(TessellationTols(TessEpsCntrl()), &count)) count = 20;
  double ends[2];
  curve.getEndParams(ends);
  int first = -1, last = -1;
  Arr<double> all;
  for (int i = 0; i < count; ++i) {
    double const share = double(i) / (count - 1);
    all.append((1 - share) * ends[0] + share * ends[1]);
    double curvature;
    if (curve.curvature(/*normalized=*/false, all[i], normal, &curvature)) return false;
    double const radius = std::abs(curvature) > DOUBLE_EPS ? 1 / curvature : 1e30;
    if ((radius > 0) != (distance > 0) && !(std::abs(radius) > std::abs(distance) - DOUBLE_EPS)) continue;
    if (first < 0) first = i;
    last = i;
  }
  if (first < 0) return false;
  for (int i = first; i <= last; ++i) params->append(all[i]);
  return true;
}

// For curves whose own offset fails.
static Owner<GCurve> offsetSeedCurve(GCurve const& curve, double distance, double const* normal) {
  if (Owner<GCurve> arc = offsetArc(curve, distance, normal)) return arc;
  OffsetCurveApproximator approximator(distance, normal, &curve);
  if (!findOffsetParams(curve, distance, normal, &approximator.m_InitParamSet)) return nullptr;
  Arr<XYZ> tangents;
  Arr<double> curvatures;
  for (double t : approximator.m_InitParamSet) {
    XYZ pnt;
    curve.evaluate(/*normalized=*/false, t, pnt, nullptr, nullptr, tangents.extend());
    if (curve.curvature(/*normalized=*/false, t, /*normal=*/nullptr, &curvatures.extend())) return nullptr;
  }
  if (approximator.reduceInitParamSet(tangents, curvatures)) return nullptr;
  Owner<GHermiteSpline> spline(new GHermiteSpline(curve.getTag()));
  if (spline->approximateFcn(approximator)) return nullptr;
  return spline;
}

namespace {

// Builds the loop counter-clockwise about the normal: side 0 backwards, the start cap, side 1, the end cap. Both sides grow
// away from the start cap.
class BubbleLoop {
 public:
  BubbleLoop(RegionGGen& ggen, XYZ const& normal, double offset) : m_ggen(ggen), m_normal(normal), m_offset(offset) {}

  Err addSeed(GCurve const& seed) {
    m_seedTag = seed.getTag();
    if (Err const err = makeSides(seed)) return err;
    if (!m_anchors[0]) {
      if (Err const err = makeStartCap()) return err;
    } else {
      for (int side = 0; side < 2; ++side)
        if (Err const err = joinSide(seed, side)) return err;
    }
    for (int side = 0; side < 2; ++side)
      if (!m_sides[side]->isDegenerate(DOUBLE_EPS)) insert(std::move(m_sides[side]), side);
    return ERR_SUCCESS;
  }

  Err close() {
    XYZ from, to;
    m_anchors[1]->getEnd(1, from);
    m_anchors[0]->getEnd(0, to);
    Owner<GCurve> cap;
    if (Err const err = makeLine(from, to, RCT_END_CAP, &cap)) return err;
    insert(std::move(cap), 1);
    m_loop->flip();
    return ERR_SUCCESS;
  }

  Owner<CurveLoop> take() { return std::move(m_loop); }

 private:
  Err makeSides(GCurve const& seed) {
    for (int side = 0; side < 2; ++side) {
      double const distance = side ? m_offset : -m_offset;
      m_sides[side] = seed.offset(distance, m_normal);
      if (!m_sides[side]) m_sides[side] = offsetSeedCurve(seed, distance, m_normal);
      if (!m_sides[side]) return ERR_FAILURE;
    }
    m_sides[0]->flip();
    if (Err const err = m_ggen.updateForRegionCurve(m_sides[0].get(), m_seedTag, RCT_LEFT_SIDE)) return err;
    return m_ggen.updateForRegionCurve(m_sides[1].get(), m_seedTag, RCT_RIGHT_SIDE);
  }

  Err makeLine(XYZ const& from, XYZ const& to, RegionCurveType type, Owner<GCurve>* out) {
    out->reset(new GLine(from, to));
    double range[2];
    (*out)->getEndParams(range);
    if (range[1] - range[0] <= DOUBLE_EPS) return ERR_FAILURE;
    return m_ggen.updateForRegionCurve(out->get(), m_seedTag, type);
  }

  Err makeStartCap() {
    XYZ from, to;
    m_sides[0]->getEnd(1, from);
    m_sides[1]->getEnd(0, to);
    Owner<GCurve> cap;
    if (Err const err = makeLine(from, to, RCT_START_CAP, &cap)) return err;
    m_anchors[0] = m_anchors[1] = cap.get();
    m_loop->appendOwned(std::move(cap));
    return ERR_SUCCESS;
  }

  void insert(Owner<GCurve> curve, int side) {
    GCurve* const inserted = curve.get();
    if (side == 0)
      m_loop->insertOwnedBefore(std::move(curve), m_anchors[0]);
    else
      m_loop->insertOwnedAfter(std::move(curve), m_anchors[1]);
    m_anchors[side] = inserted;
  }

  // Trims the side and the one before it to where they cross, or fills the gap between them.
  Err joinSide(GCurve const& seed, int side) {
    GCurve &current = *m_sides[side], &previous = *m_anchors[side];
    int const end = 1 - side;  // of the current curve; the previous one's is the other
    XYZ ends[2];
    current.getEnd(end, ends[side]);
    previous.getEnd(side, ends[end]);
    if (vecDist(ends[0], ends[1]) < DOUBLE_EPS) return ERR_SUCCESS;

    XYZ crossing;
    double t, tPrevious;
    if (!intersectCurvesNearPnt(&current, &previous, ends[side], crossing, &t, &tPrevious, /*withinBounds1=*/true,
                                /*withinBounds2=*/true))
      return bridgeGap(seed, side, ends);
    current.adjustParamForPeriodicities(&t);
    previous.adjustParamForPeriodicities(&tPrevious);
    if (!current.isParamWithin(t) || !previous.isParamWithin(tPrevious)) return ERR_FAILURE;
    current.setEndParam(end, t);
    previous.setEndParam(side, tPrevious);
    current.getEnd(end, ends[side]);
    previous.getEnd(side, ends[end]);
    if (vecDist(ends[0], ends[1]) > DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Failed to trim two curves");
    return ERR_SUCCESS;
  }

  // By way of the joint of the seeds.
  Err bridgeGap(GCurve const& seed, int side, XYZ const ends[2]) {
    XYZ joint;
    seed.getEnd(0, joint);
    Owner<GCurve> lines[2];
    if (Err const err = makeLine(ends[0], joint, RCT_BRIDGE, &lines[0])) return err;
    if (Err const err = makeLine(joint, ends[1], RCT_BRIDGE, &lines[1])) return err;
    insert(std::move(lines[1 - side]), side);
    insert(std::move(lines[side]), side);
    return ERR_SUCCESS;
  }

  RegionGGen& m_ggen;
  XYZ const m_normal;
  double const m_offset;
  int m_seedTag = -1;
  Owner<CurveLoop> m_loop{new CurveLoop(/*open=*/false)};
  Owner<GCurve> m_sides[2];                   // of the current seed
  GCurve* m_anchors[2] = {nullptr, nullptr};  // the last curve inserted on each side
};

}

Err RegionMaker::inflateSeedCurves(Arr<GCurve const*> const& seeds, double offset, LoopRegion& region) {
  if (seeds.empty()) return ERR_SUCCESS;
  if (!(offset > DOUBLE_EPS)) return ERR_FAILURE;  // there is no bubble without a width
  BubbleLoop bubble(m_ggen, m_plane.getNorm(), offset);
  bool hasSeed = false;
  for (GCurve const* seed : seeds) {
    if (!seed) continue;
    if (Err const err = bubble.addSeed(*seed)) return err;
    hasSeed = true;
  }
  if (!hasSeed) return ERR_FAILURE;
  if (Err const err = bubble.close()) return err;
  if (region.addLoop(bubble.take())) return ERR_FAILURE;
  return region.isValid() ? ERR_SUCCESS : ERR_FAILURE;
}
