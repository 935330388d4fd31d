// Where the curves of different regions cross, and where they run along each other.
#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/compare/CurveOverlaps.h"
#include "curves/crossings/IntersectCurves.h"
#include "regions/maker/EnvelopeMgr.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

Err RegionMaker::intersectAllCurves() {
  int const count = numRegions();
  if (m_interferingRegions.size() != count)
    return A_FAIL(ERR_FAILURE, 8, "m_interferingRegions was not set up properly");
  Arr<EnvelopeMgr> envelopes;
  envelopes.reserve(count);
  for (int i = 0; i < count; ++i) envelopes.append(EnvelopeMgr(&m_plane));

  for (int i = count - 1; i >= 0; --i) {
    if (!m_regions[i]) continue;
    Arr<int> const& others = m_interferingRegions[i];
    for (int k = others.size() - 1; k >= 0; --k) {
      int const j = others[k];
      if (!isRegionIdx(j)) {
        A_WARN(8, "Invalid index");
        continue;
      }
      if (j <= i || !m_regions[j]) continue;
      if (Err const err = intersectTwoRegions(*m_regions[i], *m_regions[j], envelopes[i], envelopes[j])) return err;
    }
  }
  for (int i = count - 1; i >= 0; --i)
    if (m_regions[i]) m_regions[i]->sortCurveXSecs();
  return ERR_SUCCESS;
}

Err RegionMaker::intersectTwoRegions(LoopRegionRec& a, LoopRegionRec& b, EnvelopeMgr& envelopesA,
                                     EnvelopeMgr& envelopesB) {
  for (LoopRegionCIter loopA(a.m_loopRegion.get()); !loopA.isRegionDone(); loopA.nextLoop()) {
    for (LoopRegionCIter loopB(b.m_loopRegion.get()); !loopB.isRegionDone(); loopB.nextLoop()) {
      if (!envelopesA.loopsMayInterfere(loopA.getLoop(), loopB.getLoop(), &envelopesB)) continue;
      if (Err const err = intersectTwoLoops({loopA, &a}, {loopB, &b}, envelopesA, envelopesB)) return err;
    }
  }
  return ERR_SUCCESS;
}

Err RegionMaker::intersectTwoLoops(LoopRegionRecIter a, LoopRegionRecIter const& startB, EnvelopeMgr& envelopesA,
                                   EnvelopeMgr& envelopesB) {
  auto const isUsable = [&](GCurve const* curve) {
    if (!curve || !curve->isDegenerate(DOUBLE_EPS)) return true;
    addFailedBoundaryElemFromCurve(curve, "Degenerate loop curve");
    return false;
  };
  Envelope boxB;
  bool const isBoxKnown = !envelopesB.getLoopEnvelope(startB.getLoop(), &boxB);
  auto const reachesB = [&](GCurve const* curve) {
    Envelope box;
    return !isBoxKnown || envelopesA.getCurveEnvelope(curve, &box) || box.intersect(boxB, m_tolerance);
  };
  for (; !a.isLoopDone(); a.nextCurveInLoop()) {
    if (!isUsable(a.getCurve()) || !reachesB(a.getCurve())) continue;
    for (LoopRegionRecIter b = startB; !b.isLoopDone(); b.nextCurveInLoop()) {
      if (!isUsable(b.getCurve()) || !envelopesA.curvesMayInterfere(a.getCurve(), b.getCurve(), &envelopesB)) continue;
      Err const err = intersectTwoCurves(a, b);
      if (!err) continue;
      addFailedBoundaryElemFromCurve(a.getCurve(), "IntersectCurves failed.");
      addFailedBoundaryElemFromCurve(b.getCurve(), "IntersectCurves failed.");
      return err;
    }
  }
  return ERR_SUCCESS;
}

namespace {

// What two curves have in common, by normalised parameters. Entry i of both lists belongs together.
struct CurveContacts {
  Arr<Interval> overlapsA, overlapsB;
  Arr<double> paramsA, paramsB;

  bool empty() const { return paramsA.empty() && overlapsA.empty(); }
  void addPoint(double ta, double tb) {
    paramsA.append(ta);
    paramsB.append(tb);
  }
  void removeOverlap(int i) {
    overlapsA.remove(i);
    overlapsB.remove(i);
  }
  void removePoint(int i) {
    paramsA.remove(i);
    paramsB.remove(i);
  }
};

}

static Err findOverlaps(GCurve const& a, GCurve const& b, double tol, CurveContacts& contacts) {
  Err const err = findCurveOverlaps(&a, &b, tol, /*normalized=*/true, &contacts.overlapsA, &contacts.overlapsB);
  return err == ERR_SINGULAR ? ERR_SUCCESS : err;
}

// Two lines in a level plane.
static Err findLineContacts(GCurve const& a, GCurve const& b, double tol, CurveContacts& contacts) {
  XYZ endsA[2], endsB[2];
  a.getEnds(endsA[0], endsA[1]);
  b.getEnds(endsB[0], endsB[1]);
  double ta, tb, overlap[4];
  switch (boundLinesIntersect2d(endsA[0], endsA[1], endsB[0], endsB[1], tol, nullptr, &ta, &tb, overlap)) {
    case CIT_NONE:
      return ERR_SUCCESS;
    case CIT_FAILURE:
      return ERR_FAILURE;
    case CIT_OVERLAP:
      contacts.overlapsA.append(Interval(std::min(overlap[0], overlap[1]), std::max(overlap[0], overlap[1])));
      contacts.overlapsB.append(Interval(std::min(overlap[2], overlap[3]), std::max(overlap[2], overlap[3])));
      return ERR_SUCCESS;
    case CIT_POINT:
      break;
  }
  // Lines at a small angle run along each other within the tolerance, about the point where they cross.
  if (Err const err = findOverlaps(a, b, tol, contacts)) return err;
  if (boundLinesIntersect2d(endsA[0], endsA[1], endsB[0], endsB[1], DOUBLE_EPS, nullptr, &ta, &tb) == CIT_POINT)
    contacts.addPoint(ta, tb);
  return ERR_SUCCESS;
}

static CompareSetResult findCrossings(GCurve const& a, GCurve const& b, Arr<double>* paramsA, Arr<double>* paramsB) {
  return intersectCurves(&a, &b, /*withinBounds1=*/true, /*withinBounds2=*/true, /*normalized1=*/true,
                         /*normalized2=*/true, paramsA, paramsB, /*points=*/nullptr, /*findLineOverlaps=*/true);
}

// Curves that share a stretch are not asked for their crossings elsewhere: b is taken piece by piece.
static Err addCrossingsBesideOverlaps(GCurve const& a, GCurve const& b, CurveContacts& contacts) {
  Arr<Interval> overlaps = contacts.overlapsB;
  std::sort(overlaps.begin(), overlaps.end(), [](Interval const& x, Interval const& y) { return x.m_lo < y.m_lo; });
  overlaps.append(Interval(1, 1));
  double start = 0;
  for (Interval const& overlap : overlaps) {
    double const range[2] = {start, overlap.m_lo};
    start = std::max(start, overlap.m_hi);
    if (range[1] - range[0] < DOUBLE_EPS) continue;
    Owner<GCurve> piece = b.copy();
    if (!piece || piece->trim(/*normalized=*/true, range)) return ERR_FAILURE;
    Arr<double> paramsA, paramsB;
    CompareSetResult const result = findCrossings(a, *piece, &paramsA, &paramsB);
    if (result == CSR_FAILURE) return ERR_FAILURE;
    if (result != CSR_POINTS) continue;
    for (int i = 0; i < paramsA.size(); ++i)
      contacts.addPoint(paramsA[i], range[0] + paramsB[i] * (range[1] - range[0]));
  }
  return ERR_SUCCESS;
}

// Two conics or helices that share a stretch are the same and cross nowhere else.
static bool mayCrossBesideOverlaps(GCurve const& a, GCurve const& b) {
  auto const isFreeform = [](GCurve const& curve) {
    int const type = curve.curveType();
    return type == GCT_HERMITE || type == GCT_NURBS || type == GCT_OTHER;
  };
  return isFreeform(a) || isFreeform(b);
}

// Stretches that begin or end within both curves, which findCurveOverlaps doesn't look for.
static void findInnerOverlaps(GCurve const& a, GCurve const& b, double tol, CurveContacts& contacts) {
  static constexpr int NUM_STEPS = 200, NUM_HALVINGS = 40;
  double onB = 0;
  auto const isShared = [&](double t) {
    XYZ pnt, foot;
    double dist;
    bool isInside = false;
    a.evaluate(/*normalized=*/true, t, pnt);
    Err const err = b.projectPoint(pnt, foot, &onB, /*normalized=*/true, &dist, &isInside);
    return (!err || err == ERR_SINGULAR) && isInside && dist < tol / 2;
  };
  // The last shared place on the way from a shared one to another.
  auto const findEnd = [&](double shared, double apart) {
    for (int i = 0; i < NUM_HALVINGS; ++i) {
      double const middle = (shared + apart) / 2;
      (isShared(middle) ? shared : apart) = middle;
    }
    return shared;
  };
  double const step = 1.0 / NUM_STEPS;
  for (int i = 0; i <= NUM_STEPS; ++i) {
    int const first = i;
    while (i <= NUM_STEPS && isShared(i * step)) ++i;
    if (i - first < 2) continue;  // a crossing
    Interval onA, overlapB;
    onA.add(first == 0 ? 0 : findEnd(first * step, (first - 1) * step));
    onA.add(i > NUM_STEPS ? 1 : findEnd((i - 1) * step, i * step));
    for (double end : {onA.m_lo, onA.m_hi}) {
      (void)isShared(end);
      overlapB.add(onB);
    }
    contacts.overlapsA.append(onA);
    contacts.overlapsB.append(overlapB);
  }
}

static Err findContacts(GCurve const& a, GCurve const& b, double tol, bool isLevel, CurveContacts& contacts) {
  if (isLevel && a.curveType() == GCT_LINE && b.curveType() == GCT_LINE) return findLineContacts(a, b, tol, contacts);
  CompareSetResult const result = findCrossings(a, b, &contacts.paramsA, &contacts.paramsB);
  if (result == CSR_FAILURE) return ERR_FAILURE;
  if (Err const err = findOverlaps(a, b, tol, contacts)) return err;
  if (result != CSR_OVERLAP || !mayCrossBesideOverlaps(a, b)) return ERR_SUCCESS;
  if (contacts.overlapsA.empty()) findInnerOverlaps(a, b, tol, contacts);
  return addCrossingsBesideOverlaps(a, b, contacts);
}

// Whether the loop crosses the other curve with the next side of the corner at that parameter, if there is one.
static bool doesCornerCross(LoopRegionCIter const& pos, double t, GCurve const& other, double tol, bool isLevel) {
  double const eps = getCurveParEps(*pos.getCurve(), tol);
  GCurve const* const side = t < eps ? pos.getPrevCurve() : t > 1 - eps ? pos.getNextCurve() : nullptr;
  CurveContacts contacts;
  return side && !findContacts(*side, other, tol, isLevel, contacts) && contacts.overlapsA.empty() && !contacts.empty();
}

// Lines that don't cross meet all the same where one ends within the tolerance of the other. Where the corner there crosses
// anyway, that is the one crossing.
static void addTouchOfLines(LoopRegionCIter const& a, LoopRegionCIter const& b, double tol, Plane const& plane,
                            bool isLevel, CurveContacts& contacts) {
  GCurve const &curveA = *a.getCurve(), &curveB = *b.getCurve();
  if (curveA.curveType() != GCT_LINE || curveB.curveType() != GCT_LINE) return;
  UV ends[2][2];
  for (int i = 0; i < 4; ++i) {
    XYZ end;
    (i < 2 ? curveA : curveB).getEnd(i % 2, end);
    (void)plane.projectPntToSurf(end, ends[i / 2][i % 2]);
  }
  double ta, tb;
  if (boundLinesIntersect2d(ends[0][0], ends[0][1], ends[1][0], ends[1][1], tol, nullptr, &ta, &tb) == CIT_POINT &&
      !doesCornerCross(a, ta, curveB, tol, isLevel) && !doesCornerCross(b, tb, curveA, tol, isLevel))
    contacts.addPoint(ta, tb);
}

// On which side of the region's boundary a curve goes on from one of its ends. It may run along the boundary before, at most
// up to the parameter `left`, counted from that end.
static PntWithinState findSideAfterEnd(RegionMaker const& maker, GCurve const& curve, int end,
                                       LoopRegionRec const& region, double* left) {
  for (*left = 2 * getCurveParEps(curve, maker.getTolerance()); *left < 1; *left *= 2) {
    XYZ pnt;
    PntWithinState state;
    curve.evaluate(/*normalized=*/true, end ? 1 - *left : *left, pnt);
    if (!region.classifyPoint(maker, pnt, &state) && state != PNT_ON_BOUNDARY) return state;
  }
  return PNT_ON_BOUNDARY;
}

static bool isNear(GCurve const& curve, XYZ const& pnt, double tol, double* param) {
  XYZ foot;
  double dist;
  bool isOnCurve = false;
  Err const err = curve.projectPoint(pnt, foot, param, /*normalized=*/true, &dist, &isOnCurve);
  return (!err || err == ERR_SINGULAR) && isOnCurve && dist < tol;
}

// A curve that passes the corner at a's end within the tolerance may part its two sides without crossing either there: an arc
// that is tangent to one of them, or a line through a gap. Takes where the two curves cross on a.
static bool isCornerParted(RegionMaker const& maker, LoopRegionRecIter const& a, LoopRegionRecIter const& b,
                           Arr<double> const& paramsA, bool isLevel, double* paramB) {
  double const tol = maker.getTolerance();
  LoopRegionCIter ahead = a;
  do ahead.nextCurveInCurveLoopInf();
  while (ahead.getCurve() != a.getCurve() && ahead.getCurve()->approxLength() < 2 * tol);
  GCurve const &side = *a.getCurve(), &next = *ahead.getCurve(), &other = *b.getCurve();
  auto const isLine = [](GCurve const& curve) { return curve.curveType() == GCT_LINE; };
  if (isLine(side) && isLine(next) && isLine(other)) return false;  // see addTouchOfLines

  XYZ corner, otherEnd;
  side.getEnd(1, corner);
  other.getEnd(1, otherEnd);
  double left, onNext;
  if (!isNear(other, corner, tol, paramB)) {
    // Two corners may meet, this one in the gap of the other, where no curve of theirs meets another.
    GCurve const& otherNext = *b.getNextCurve();
    auto const meetsNext = [&](GCurve const& curve) {
      CurveContacts contacts;
      return findContacts(curve, otherNext, tol, isLevel, contacts) || !contacts.empty();
    };
    if (!(vecDist(corner, otherEnd) < tol) || otherNext.approxLength() < 2 * tol ||
        isNear(otherNext, corner, tol, &onNext) || meetsNext(side) || meetsNext(next))
      return false;
    *paramB = 1;
  }
  PntWithinState const before = findSideAfterEnd(maker, side, 1, *b.m_rec, &left);
  if (std::any_of(paramsA.begin(), paramsA.end(), [&](double t) { return 1 - t < left; })) return false;
  PntWithinState const after = findSideAfterEnd(maker, next, 0, *b.m_rec, &left);
  if (before == PNT_ON_BOUNDARY || after == PNT_ON_BOUNDARY || before == after) return false;
  CurveContacts contacts;
  return !findContacts(next, other, tol, isLevel, contacts) && contacts.overlapsA.empty() &&
         std::none_of(contacts.paramsA.begin(), contacts.paramsA.end(), [&](double t) { return t < left; });
}

static bool isWithin(double t, Interval const& range, double eps) {
  return range.m_lo - eps < t && t < range.m_hi + eps;
}

Err RegionMaker::intersectTwoCurves(LoopRegionRecIter const& a, LoopRegionRecIter const& b) {
  GCurve const *const curveA = a.getCurve(), *const curveB = b.getCurve();
  if (!curveA || !curveB || curveA == curveB) return ERR_SUCCESS;
  CurveContacts contacts;
  bool const isLevel = vecsAreParallelExact(m_planeNorm, vecGetBasis(2));
  if (Err const err = findContacts(*curveA, *curveB, m_tolerance, isLevel, contacts)) return err;
  if (contacts.empty()) addTouchOfLines(a, b, m_tolerance, m_plane, isLevel, contacts);
  if (contacts.overlapsA.empty()) {
    double t;
    if (isCornerParted(*this, a, b, contacts.paramsA, isLevel, &t))
      contacts.addPoint(1, t);
    else if (isCornerParted(*this, b, a, contacts.paramsB, isLevel, &t))
      contacts.addPoint(t, 1);
  }
  if (contacts.empty()) return ERR_SUCCESS;

  double const epsA = getShortCurveParEps(*curveA), epsB = getShortCurveParEps(*curveB);
  for (int k = 0; k < contacts.overlapsA.size();) {
    Interval const rangeA = contacts.overlapsA[k], rangeB = contacts.overlapsB[k];
    if (rangeA.m_hi - rangeA.m_lo < epsA && rangeB.m_hi - rangeB.m_lo < epsB) {
      contacts.removeOverlap(k);
      continue;
    }
    XYZ pnt, tangentA, tangentB;
    curveA->evaluate(/*normalized=*/true, (rangeA.m_lo + rangeA.m_hi) * 0.5, pnt, nullptr, nullptr, tangentA);
    curveB->evaluate(/*normalized=*/true, (rangeB.m_lo + rangeB.m_hi) * 0.5, pnt, nullptr, nullptr, tangentB);
    double const cosine = vecDot(tangentA, tangentB);
    if (std::abs(cosine) < 0.3) {
      A_WARN(8, "Overlapping segments should be close to parallel.");
      contacts.removeOverlap(k);
      continue;
    }
    bool isRecorded = false;
    if (Err const err = addOverlapXSecs(a, b, rangeA, rangeB, /*opposite=*/cosine < 0, &isRecorded)) return err;
    for (int m = contacts.paramsA.size() - 1; isRecorded && m >= 0; --m) {
      bool const isInA = isWithin(contacts.paramsA[m], rangeA, epsA);
      bool const isInB = isWithin(contacts.paramsB[m], rangeB, epsB);
      if (!isInA && !isInB) continue;
      if (isInA != isInB) {
        addFailedBoundaryElemFromCurve(curveA, "Strange. Found xsec in one overlap only.");
        addFailedBoundaryElemFromCurve(curveB, "Strange. Found xsec in one overlap only.");
      }
      contacts.removePoint(m);
    }
    ++k;
  }
  for (int m = contacts.paramsA.size() - 1; m >= 0; --m)
    if (Err const err = addNewXSec(a, b, contacts.paramsA[m], contacts.paramsB[m], nullptr, nullptr)) return err;
  return ERR_SUCCESS;
}

// A crossing at each end. Curves in opposite senses both give the stretch up, else the one that isn't preferred does.
Err RegionMaker::addOverlapXSecs(LoopRegionRecIter const& a, LoopRegionRecIter const& b, Interval const& rangeA,
                                 Interval const& rangeB, bool opposite, bool* isRecorded) {
  bool const doesAGiveUp = opposite || preferOtherCurve(a.getCurve(), b.getCurve());
  bool const doesBGiveUp = opposite || !doesAGiveUp;
  if (doesAGiveUp) *isRecorded = a.m_rec->addCoveredInterval(*this, a.getCurve(), rangeA, opposite);
  if (doesBGiveUp) *isRecorded = b.m_rec->addCoveredInterval(*this, b.getCurve(), rangeB, opposite);

  double const paramsA[2] = {rangeA.m_lo, rangeA.m_hi}, paramsB[2] = {rangeB.m_lo, rangeB.m_hi};
  for (int end = 0; end < 2; ++end) {
    // The stretch lies after the first crossing and before the second one, seen along a.
    int const endB = opposite ? 1 - end : end;
    LoopCurveXSecType typesA[2] = {LCX_NONE, LCX_NONE}, typesB[2] = {LCX_NONE, LCX_NONE};
    typesA[1 - end] = doesAGiveUp ? LCX_INTO_REGION : LCX_KEEPS_OVERLAP;
    typesB[1 - endB] = doesBGiveUp ? LCX_INTO_REGION : LCX_KEEPS_OVERLAP;
    if (Err const err = addNewXSec(a, b, paramsA[end], paramsB[endB], typesA, typesB)) return err;
  }
  return ERR_SUCCESS;
}

Err RegionMaker::addNewXSec(LoopRegionRecIter const& a, LoopRegionRecIter const& b, double paramA, double paramB,
                            LoopCurveXSecType const* typesA, LoopCurveXSecType const* typesB) {
  Owner<LoopCurveXSec> xsec(new LoopCurveXSec(a, b, std::clamp(paramA, 0.0, 1.0), std::clamp(paramB, 0.0, 1.0)));
  Err const err = xsec->classifySides(*this, typesA, typesB);
  if (err) return err == ERR_FAR_POINT ? ERR_SUCCESS : err;
  xsec->m_order = m_xsecs.size();
  a.m_rec->curveXSecs(a).append(xsec.get());
  b.m_rec->curveXSecs(b).append(xsec.get());
  m_xsecs.append(std::move(xsec));
  return ERR_SUCCESS;
}
