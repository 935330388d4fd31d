#include "Triangulation/faces/StripQuads.h"

#include <algorithm>
#include <cmath>

#include "Triangulation/faces/StripChecks.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"

static char const A_SOURCE[] = "FaceTriangulation";

namespace {

// Finds a crossing of the loop from position i on and brings it there.
void bringForward(Arr<IsolineCrossing>* crossings, int i, int loop) {
  auto const isOfLoop = [=](IsolineCrossing const& crossing) { return crossing.loop == loop; };
  IsolineCrossing* const found = std::find_if(crossings->begin() + i, crossings->end(), isOfLoop);
  if (found != crossings->end()) std::swap((*crossings)[i], *found);
}

// Crossings at one place stand in no certain order: gives them that in which the loops of both isolines agree.
bool matchCrossingLoops(Arr<IsolineCrossing>* low, Arr<IsolineCrossing>* high) {
  for (int i = 0; i + 1 < low->size(); ++i) {
    if ((*low)[i].loop == (*high)[i].loop) continue;
    if (almostEqual((*low)[i].coordinate, (*low)[i + 1].coordinate)) {
      bringForward(low, i, (*high)[i].loop);
    } else if (almostEqual((*high)[i].coordinate, (*high)[i + 1].coordinate) && (*high)[i + 1].loop == (*low)[i].loop) {
      std::swap((*high)[i], (*high)[i + 1]);
    }
    if ((*low)[i].loop != (*high)[i].loop) return false;
  }
  return true;
}

// The isoline points at two crossings, the first of which has the smaller coordinate.
bool findIsolinePoints(Arr<IsolinePoint> const& pnts, IsolineCrossing const& a, IsolineCrossing const& b, int* idxA,
                       int* idxB) {
  auto const find = [&](double coordinate) {
    auto const isThere = [=](IsolinePoint const& pnt) {
      return pnt.isCrossing && std::fabs(pnt.coordinate - coordinate) < STRIP_TOL;
    };
    return static_cast<int>(std::find_if(pnts.begin(), pnts.end(), isThere) - pnts.begin());
  };
  *idxA = find(a.coordinate);
  *idxB = find(b.coordinate);
  return *idxB < pnts.size() && *idxA <= *idxB;
}

class QuadMaker {
 public:
  QuadMaker(int d, Isoline const& low, Isoline const& high, Arr<LoopPolygon> const& polygons, bool polygonsRunCCW)
      : m_step(polygonsRunCCW ? 1 : -1), m_d(d), m_low(low), m_high(high), m_polygons(polygons) {}

  bool make(IsolineCrossing const low[2], IsolineCrossing const high[2], StripQuad* quad) const {
    if (!findIsolinePoints(m_high.points, high[0], high[1], &quad->highFrom, &quad->highTo)) return false;
    if (!findIsolinePoints(m_low.points, low[0], low[1], &quad->lowTo, &quad->lowFrom)) return false;
    // Seen along the isolines, greater values lie to the right of those of constant u, but to the left of those of
    // constant v.
    int const start = m_d == 1 ? 1 : 0, end = 1 - start;
    if (m_d == 1) {
      std::swap(quad->highFrom, quad->highTo);
      std::swap(quad->lowFrom, quad->lowTo);
    }
    quad->sideLoopA = high[end].loop;
    quad->sideLoopB = high[start].loop;
    if (!collectSideChain(high[end], low[end], &quad->sideChainA) ||
        !collectSideChain(low[start], high[start], &quad->sideChainB)) {
      return false;
    }
    bool const isSound = !dbgCheckStrips || (isMonotone(m_polygons[quad->sideLoopA], quad->sideChainA, -1) &&
                                             isMonotone(m_polygons[quad->sideLoopB], quad->sideChainB, 1));
    return isSound || A_FAIL(false, 5, "Quad failed sanity check.");
  }

 private:
  // The points strictly between two crossings, with the face to the left. False when these don't belong together: then the
  // boundary leaves the strip on its way.
  bool collectSideChain(IsolineCrossing const& from, IsolineCrossing const& to, Arr<int>* chain) const {
    if (from.loop != to.loop) {
      A_WARN(5, "Encountered error while triangulaing face.");
      return true;
    }
    // In a thin strip one point may lie on both isolines, and the crossings in any order.
    bool const isThin = m_high.value - m_low.value <= 2 * STRIP_TOL;
    if (from.before == to.before && from.after == to.after) return true;
    LoopPolygon const& polygon = m_polygons[from.loop];
    int const numPnts = polygon.size();
    int const first = m_step > 0 ? from.after : from.before;
    int const end = ((m_step > 0 ? to.before : to.after) + m_step + numPnts) % numPnts;
    for (int i = first; i != end; i = (i + m_step + numPnts) % numPnts) {
      double const value = polygon[i].uv[m_d];
      if (!isThin && (value < m_low.value - STRIP_TOL || value > m_high.value + STRIP_TOL)) return false;
      if (value > m_low.value - DOUBLE_EPS && value < m_high.value + DOUBLE_EPS) chain->append(i);
    }
    return true;
  }

  // With sign 1 the values must rise.
  bool isMonotone(LoopPolygon const& polygon, Arr<int> const& chain, int sign) const {
    for (int i = 1; i < chain.size(); ++i)
      if (sign * (polygon[chain[i]].uv[m_d] - polygon[chain[i - 1]].uv[m_d]) < -DOUBLE_EPS) return false;
    return true;
  }

  int const m_step;  // from a point of a polygon to the next
  int const m_d;
  Isoline const &m_low, &m_high;
  Arr<LoopPolygon> const& m_polygons;
};

}

bool makeStripQuads(int d, Isoline const& low, Isoline const& high, Arr<LoopPolygon> const& polygons,
                    bool polygonsRunCCW, Arr<StripQuad>* quads) {
  quads->clear();
  Arr<IsolineCrossing> lowCrossings = low.fromAbove, highCrossings = high.fromBelow;
  int const numCrossings = lowCrossings.size();
  if (numCrossings == 0 || numCrossings % 2 || highCrossings.size() != numCrossings) return false;
  if (!matchCrossingLoops(&lowCrossings, &highCrossings)) return false;

  QuadMaker const maker(d, low, high, polygons, polygonsRunCCW);
  quads->resize(numCrossings / 2);
  for (int i = 0; i < quads->size(); ++i)
    if (!maker.make(&lowCrossings[2 * i], &highCrossings[2 * i], &(*quads)[i])) return false;
  return true;
}
