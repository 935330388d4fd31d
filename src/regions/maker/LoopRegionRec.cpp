/*
 * Keeps what is known about one region while it is resolved against others: the crossings on each
 * of its curves, the stretches shared with other regions' curves, and the seeds it was built
 * around. The crossing table has the shape of the region's loops and must be reset when these
 * change. Covered stretches are noted per curve and direction, and later queries by range,
 * parameter or point read those notes. classifyPoint goes from cheap tests to costly ones: the
 * envelope, the inner box, the tubes around the seeds and, where these don't make up the whole
 * region, the region itself.
 */
#include "regions/maker/LoopRegionRec.h"

#include "basalt/Containers.h"
#include "basalt/Debug.h"
#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/containers/Sort.h"
#include "basalt/diagnostics/Reports.h"
#include "regions/maker/LoopCurveXSec.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

// Takes ownership of the region, which must not be null because the crossing table is shaped after
// it at once. An empty seed array still sets the flag, so classifyPoint checks the array as well.
LoopRegionRec::LoopRegionRec(LoopRegion* region, int idx, Arr<GCurve const*>* seedCurves)
    : m_idx(idx), m_loopRegion(region), m_allCurvesWereMadeOfSeeds(seedCurves != nullptr) {
  if (seedCurves) m_seedCurves.swap(*seedCurves);
  resetCurveXSecs();
}

LoopRegionRec::~LoopRegionRec() = default;

void LoopRegionRec::resetCurveXSecs() {
  A_REQUIRE(m_loopRegion);
  // Clearing first keeps old lists from surviving in rows that the resize would retain. The
  // crossings themselves are not deleted here.
  m_curveXSecs.clear();
  m_curveXSecs.resize(m_loopRegion->numLoops());
  for (int i = 0; i < m_curveXSecs.size(); ++i) {
    if (CurveLoop const* loop = m_loopRegion->getLoop(i))
      m_curveXSecs[i].resize(loop->numCurves());
    else
      A_WARN(8, "Corrupt LoopRegionCIter.");
  }
}

// Indices outside the table stop the program's current operation.
Arr<LoopCurveXSec*>& LoopRegionRec::curveXSecs(int loopIdx, int curveIdx) { return m_curveXSecs[loopIdx][curveIdx]; }

// Row i holds the crossings of loop i, so that loop tells the comparison which side's parameter to
// read. The insertion sort copes with an order that is not strict.
void LoopRegionRec::sortCurveXSecs() {
  for (int i = 0; i < m_curveXSecs.size(); ++i)
    for (Arr<LoopCurveXSec*>& xsecs : m_curveXSecs[i])
      stableInsertionSort(xsecs.begin(), xsecs.end(), LoopCurveXSecLess(m_loopRegion->getLoop(i)));
}

double getCurveParEps(GCurve const& curve, double tol) {
  double const length = curve.approxLength();
  // A length of 10 with a tolerance of 0.01 gives 0.001. The share stays below one half, so the
  // zones at the two ends of a curve never meet.
  return length > 2 * tol ? tol / length : DOUBLE_EPS;
}

bool LoopRegionRec::addCoveredInterval(RegionMaker const& maker, GCurve const* curve, Interval const& range,
                                       bool opposite) {
  if (!curve) return false;
  double const eps = maker.getShortCurveParEps(*curve);
  // With an eps of 0.001 the range 0.2 to 0.5 is noted as 0.201 to 0.499, so a crossing right
  // where the overlap begins or ends does not count as covered.
  Interval const covered(range.m_lo + eps, range.m_hi - eps);
  if (!(covered.m_hi + DOUBLE_EPS > covered.m_lo)) return false;
  // The key is the curve's address: a copy of the curve has no notes.
  Arr<Interval>& intervals = (opposite ? m_oppositeDirOverlaps : m_sameDirOverlaps)[curve];
  intervals.append(covered);
  mergeIvls(&intervals, DOUBLE_EPS);
  return true;
}

static bool isStrictlyInside(double t, Interval const& interval) {
  return interval.m_lo + DOUBLE_EPS < t && t < interval.m_hi - DOUBLE_EPS;
}

template <class Predicate>
static bool isAnyInterval(LoopRegionRec::CoveredIntervals const& overlaps, GCurve const* curve, Predicate holds) {
  // A plain lookup adds no entry, and a curve without notes counts as uncovered.
  auto const found = overlaps.find(curve);
  return found != overlaps.end() && std::any_of(found->second.begin(), found->second.end(), holds);
}

// A partial overlap is enough: with 0.201 to 0.499 noted, the range 0.4 to 0.9 counts as covered.
bool LoopRegionRec::intervalIsCovered(GCurve const* curve, Interval const& range, bool checkOpposite,
                                      bool checkSame) const {
  auto const meets = [&](Interval const& interval) { return intersectTwoIntervals(interval, range, DOUBLE_EPS); };
  return (checkOpposite && isAnyInterval(m_oppositeDirOverlaps, curve, meets)) ||
         (checkSame && isAnyInterval(m_sameDirOverlaps, curve, meets));
}

bool LoopRegionRec::paramIsCovered(GCurve const* curve, double t, bool checkOpposite, bool checkSame) const {
  auto const contains = [&](Interval const& interval) { return isStrictlyInside(t, interval); };
  return (checkOpposite && isAnyInterval(m_oppositeDirOverlaps, curve, contains)) ||
         (checkSame && isAnyInterval(m_sameDirOverlaps, curve, contains));
}

// Searches the noted curves one by one, since the caller has only a point and no curve. A curve
// that fails to project is passed over rather than reported, so false can also mean that no
// projection worked.
bool LoopRegionRec::pointIsOnOppositeOverlap(XYZ const& pnt, double maxDist) const {
  for (auto const& [curve, intervals] : m_oppositeDirOverlaps) {
    XYZ foot;
    double t, dist;
    bool isOnCurve = false;
    Err const err = curve->projectPoint(pnt, foot, &t, /*normalized=*/true, &dist, &isOnCurve, /*extended=*/true);
    if ((err && err != ERR_SINGULAR) || !isOnCurve || dist > maxDist) continue;
    for (Interval const& interval : intervals)
      if (isStrictlyInside(t, interval)) return true;
  }
  return false;
}

// For a seed from (0, 0) to (10, 0), an offset of 2 and a tolerance of 0.01, the box runs from
// (0.01, -1.99) to (9.99, 1.99). The old box is dropped first, so each early return leaves none.
void LoopRegionRec::computeInnerEnvelope(double offset, double tol) {
  m_innerEnvelope.reset();
  if (!m_loopRegion || m_seedCurves.size() != 1 || !m_seedCurves[0]) return;
  GCurve const& seed = *m_seedCurves[0];
  if (seed.curveType() != GCT_LINE) return;

  XYZ start, tangent;
  seed.evaluate(/*normalized=*/true, 0, start, nullptr, nullptr, tangent);
  Plane const& plane = m_loopRegion->getPlane();
  int across;  // the coordinate that stays along the line
  if (std::abs(vecDot(tangent, plane.getXDir())) < DOUBLE_EPS)
    across = 0;
  else if (std::abs(vecDot(tangent, plane.getYDir())) < DOUBLE_EPS)
    across = 1;
  else
    return;
  double const reach = offset - tol;
  if (!(reach > DOUBLE_EPS)) return;

  UV ends[2];
  for (int i = 0; i < 2; ++i) {
    XYZ end;
    seed.getEnd(i, end);
    m_loopRegion->projectPointToUV(end, ends[i]);
  }
  int const along = 1 - across;
  UV low, high;
  low[across] = std::min(ends[0][across], ends[1][across]) - reach;
  high[across] = std::max(ends[0][across], ends[1][across]) + reach;
  low[along] = std::min(ends[0][along], ends[1][along]) + tol;
  high[along] = std::max(ends[0][along], ends[1][along]) - tol;
  // A seed within the tolerance has no inside; the envelope would put its corners in order.
  if (low[along] <= high[along]) m_innerEnvelope.reset(new Envelope(low, high));
}

Err LoopRegionRec::classifyPoint(RegionMaker const& maker, XYZ const& pnt, PntWithinState* state) const {
  *state = PNT_OUTSIDE;
  if (!m_loopRegion) return ERR_FAILURE;
  double const tol = maker.getTolerance();
  UV uv;
  m_loopRegion->projectPointToUV(pnt, uv);
  if (!m_loopRegion->getEnvelope().pntInside(uv, tol)) return ERR_SUCCESS;
  if (m_innerEnvelope && m_innerEnvelope->pntInside(uv, DOUBLE_EPS)) {
    *state = PNT_INSIDE;
    return ERR_SUCCESS;
  }

  bool isOnBoundary = false;
  for (int i = m_seedCurves.size() - 1; i >= 0; --i) {
    if (!m_seedCurves[i]) continue;
    PntWithinState againstSeed;
    if (Err const err = classifyAgainstSeed(maker, pnt, *m_seedCurves[i], &againstSeed)) return err;
    // Inside one tube is inside the whole, but on the boundary of one may still be inside another,
    // so that result is only remembered until all seeds are done.
    if (againstSeed == PNT_INSIDE) {
      *state = PNT_INSIDE;
      return ERR_SUCCESS;
    }
    isOnBoundary |= againstSeed == PNT_ON_BOUNDARY;
  }
  // A bubble made wholly of seeds is the union of their tubes, so the region test is needed only
  // for other regions or when there are no seeds.
  if (!(m_allCurvesWereMadeOfSeeds && !m_seedCurves.empty()))
    if (Err const err = m_loopRegion->pntxyzWithinRegion(pnt, tol, *state)) return err;
  if (*state == PNT_OUTSIDE && isOnBoundary) *state = PNT_ON_BOUNDARY;
  return ERR_SUCCESS;
}

// Against the tube of the bubble's width around the seed.
Err LoopRegionRec::classifyAgainstSeed(RegionMaker const& maker, XYZ const& pnt, GCurve const& seed,
                                       PntWithinState* state) const {
  *state = PNT_OUTSIDE;
  double width;
  // A seed without data adds nothing to the region and is not an error.
  if (maker.getSeedCurveData(seed.getTag(), nullptr, &width, nullptr, nullptr, nullptr)) return ERR_SUCCESS;
  if (width < DOUBLE_EPS) width = 0;
  // For a width of 2 and a tolerance of 0.01, a distance below 1.99 is within, from 1.99 to below
  // 2.01 is on the boundary. With width 0 inner is negative, so such a seed can give a boundary
  // but no inside.
  double const tol = maker.getTolerance(), inner = width - tol, outer = width + tol;
  XYZ foot;
  double t, dist;
  bool isOnCurve = false;
  Err const err = seed.projectPoint(pnt, foot, &t, /*normalized=*/true, &dist, &isOnCurve);
  if (err && err != ERR_SINGULAR) return err;  // the centre of an arc is equally far from all of it

  bool const isWithinWidth = inner > DOUBLE_EPS && dist < inner;
  if (isWithinWidth) {
    XYZ end, tangent, along;
    // The nearer end is chosen by the foot's parameter. The offset along the tangent there
    // measures the distance to the flat cap, so a point slightly past the end is still caught.
    seed.evaluate(/*normalized=*/true, t >= 0.5 ? 1 : 0, end, nullptr, nullptr, tangent);
    vecDecompose(pnt - end, tangent, along);
    if (along.length() < tol) {  // on the cap
      *state = PNT_ON_BOUNDARY;
      return ERR_SUCCESS;
    }
  }
  // A foot at the very end means that the point lies at or past the cap, so the tube has no round
  // ends.
  if (isOnCurve && t >= DOUBLE_EPS && t <= 0.999999999) {
    if (isWithinWidth)
      *state = PNT_INSIDE;
    else if (dist < outer)
      *state = PNT_ON_BOUNDARY;
  }
  return ERR_SUCCESS;
}

void LoopRegionRec::dump(ADumpContext& context) const {
  context.printf("LoopRegionRec : new=%d, idx=%d, allCurvesWereMadeOfSeeds=%d\n", m_isNew, m_idx,
                 m_allCurvesWereMadeOfSeeds);
  if (m_loopRegion) {
    context.printf("   loop region is :\n");
    // The indent is kept in the context, so it must be taken back by the same amount.
    context.changeIndent(12);
    m_loopRegion->dumpLoopRegion(context, /*withCurves=*/false);
    context.changeIndent(-12);
  } else {
    context.printf("   loop region is missing\n");
  }
  context.printf("   %d seed curvs\n", m_seedCurves.size());
  if (m_innerEnvelope) {
    context.printf("   inner envelope is ");
    m_innerEnvelope->dump(context);
  } else {
    context.printf("   inner envelope is missing\n");
  }
}
