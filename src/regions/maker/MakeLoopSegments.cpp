// Cuts the loops into segments at their crossings.
#include "basalt/diagnostics/Reports.h"
#include "regions/maker/RegionMaker.h"

static char const A_SOURCE[] = "RegionMaker";

void RegionMaker::updateShortestSegmentLength(double length) {
  if (length > m_tolerance && length < m_shortestSegmentLength) m_shortestSegmentLength = length;
}

// Where this curve gave a stretch up to one in the same sense, the crossings within are of no use.
static bool isOnLostOverlap(LoopCurveXSec const& xsec) {
  for (int side = 0; side < 2; ++side) {
    LoopRegionRecIter const& pos = xsec.m_sides[side];
    if (pos.m_rec->paramIsCovered(pos.getCurve(), xsec.m_params[side], /*checkOpposite=*/false, /*checkSame=*/true))
      return true;
  }
  return false;
}

Err RegionMaker::makeLoopSegments(OwnerArr<LoopSegment>& segs) {
  for (int i = m_xsecs.size() - 1; i >= 0; --i)
    if (isOnLostOverlap(*m_xsecs[i])) m_xsecs[i]->ignore();
  for (int i = numRegions() - 1; i >= 0; --i) {
    if (!m_regions[i]) continue;
    for (int loopIdx = 0; loopIdx < m_regions[i]->m_loopRegion->numLoops(); ++loopIdx)
      if (Err const err = makeLoopSegments(*m_regions[i], loopIdx, segs)) return err;
  }
  return ERR_SUCCESS;
}

namespace {

// A crossing on a loop: the curve, and the place in the curve's list.
struct Cut {
  int curveIdx, xsecIdx;
};

// Walks along a loop and cuts it at the first crossing of each group. Crossings within the tolerance of each other, measured
// along the loop, are a group.
class LoopCutter {
 public:
  LoopCutter(RegionMaker const& maker, CurveLoop const& loop, Arr<Arr<LoopCurveXSec*>> const& xsecs)
      : m_maker(maker), m_loop(loop), m_xsecs(xsecs) {}

  // The lengths run since the crossing before each cut.
  void findCuts(Arr<Cut>* cuts, Arr<double>* lengths) {
    bool hasLead = false;  // crossings at the loop's start, without a cut so far
    Cut lead{};
    double leadLength = 0;
    for (int i = 0; i < m_loop.numCurves(); ++i) {
      GCurve const& curve = *m_loop.getCurves()[i];
      if (curve.isDegenerate(DOUBLE_EPS)) {
        m_maker.addFailedBoundaryElemFromCurve(&curve, "Degenerate loop curve");
        continue;
      }
      double const curveLength = curve.approxLength();
      double previous = 0;
      for (int j = 0; j < m_xsecs[i].size(); ++j) {
        double t;
        if (!findParam(m_xsecs[i][j], previous, &t)) continue;
        double const length = (t - previous) * curveLength + m_run;
        previous = t;
        m_run = 0;
        if (length > m_maker.getTolerance()) {
          cuts->append({i, j});
          lengths->append(length);
        } else if (!hasLead && cuts->empty()) {
          hasLead = true;
          lead = {i, j};
          leadLength = length;
        }
      }
      m_run += (1 - previous) * curveLength;
    }
    if (!hasLead || !(m_run + leadLength > m_maker.getTolerance())) return;
    cuts->append(lead);
    lengths->append(m_run + leadLength);
  }

  // The crossings from one cut up to the next one, which may be the same.
  template <class Visitor>
  void visitGroup(Cut const& cut, Cut const& next, Visitor visit) const {
    int const count = m_loop.numCurves();
    bool const wraps = next.curveIdx < cut.curveIdx || (next.curveIdx == cut.curveIdx && next.xsecIdx <= cut.xsecIdx);
    int const last = next.curveIdx + (wraps ? count : 0);
    for (int i = cut.curveIdx; i <= last; ++i) {
      Arr<LoopCurveXSec*> const& xsecs = m_xsecs[i % count];
      int const end = i == last ? next.xsecIdx : xsecs.size();
      for (int j = i == cut.curveIdx ? cut.xsecIdx : 0; j < end; ++j)
        if (xsecs[j] && !xsecs[j]->isIgnored()) visit(xsecs[j]);
    }
  }

 private:
  bool findParam(LoopCurveXSec const* xsec, double previous, double* t) const {
    if (!xsec || xsec->isIgnored()) return false;
    int const side = xsec->findSide(&m_loop);
    if (side < 0) return A_FAIL(false, 8, "Corrupt LoopCurveXSec.");
    *t = xsec->m_params[side];
    if (*t < previous - DOUBLE_EPS || *t > 1) return A_FAIL(false, 8, "Out of bounds param found");
    return true;
  }

  RegionMaker const& m_maker;
  CurveLoop const& m_loop;
  Arr<Arr<LoopCurveXSec*>> const& m_xsecs;
  double m_run = 0;  // length since the last crossing
};

}

Err RegionMaker::makeLoopSegments(LoopRegionRec& rec, int loopIdx, OwnerArr<LoopSegment>& segs) {
  CurveLoop const* const loop = rec.m_loopRegion->getLoop(loopIdx);
  if (!loop) return ERR_SUCCESS;
  if (loop->numCurves() == 0) return A_FAIL(ERR_SUCCESS, 8, "Empty CurveLoop??");

  LoopCutter cutter(*this, *loop, rec.m_curveXSecs[loopIdx]);
  Arr<Cut> cuts;
  Arr<double> lengths;
  cutter.findCuts(&cuts, &lengths);
  for (double length : lengths) updateShortestSegmentLength(length);

  auto const addSegment = [&]() -> LoopSegment& {
    segs.append(new LoopSegment(&rec, loop, segs.size()));
    return *segs[segs.size() - 1];
  };
  if (cuts.empty()) {
    addSegment();
    return ERR_SUCCESS;
  }
  LoopSegment *first = nullptr, *previous = nullptr;
  for (int i = 0; i < cuts.size(); ++i) {
    LoopSegment& seg = addSegment();
    cutter.visitGroup(cuts[i], cuts[i + 1 < cuts.size() ? i + 1 : 0],
                      [&](LoopCurveXSec* xsec) { seg.setEnd(0, xsec); });
    if (previous)
      if (Err const err = closeSegment(*previous, seg)) return err;
    if (!first) first = &seg;
    previous = &seg;
  }
  return closeSegment(*previous, *first);
}

// The segment ends where the next one starts.
Err RegionMaker::closeSegment(LoopSegment& seg, LoopSegment const& next) {
  Arr<LoopCurveXSec*> const& group = next.m_endXSecs[0];
  for (int i = group.size() - 1; i >= 0; --i) group[i]->setSegment(&seg, 1);
  seg.m_endXSecs[1] = group;
  Err const err = seg.validate(m_tolerance);
  if (err) reportSegment(seg, "LoopSegment end is too fuzzy.");
  return err;
}
