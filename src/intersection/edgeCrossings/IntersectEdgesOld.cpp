/*
 * Finds where two edges of one face cross by testing the chords between their stored points
 * against each other in the face's parameters. intersectEdgesOld looks for overlaps first, and
 * only edges without any go on to OldCrossingFinder. There a chord hit becomes a pair of edge
 * parameters, is refined, and is then kept or dropped. The tolerances are fixed in the
 * constructor, while the last place kept passes from hit to hit to catch repeats.
 */
#include "intersection/edgeCrossings/IntersectEdgesOld.h"

#include <algorithm>

#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "pictor/curves/Tolerances.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "EdgeUtils";

namespace {

class OldCrossingFinder {
 public:
  OldCrossingFinder(Edge const* edge1, Edge const* edge2, Face const* face, TessEpsCntrl const& tols,
                    Arr<ConstEdgeIntPnt>* crossings)
      : m_edges{edge1, edge2},
        m_sides{edge1->getSide(face), edge2->getSide(face)},
        m_numPnts{edge1->numPnts(), edge2->numPnts()},
        m_tols(tols),
        m_crossings(crossings) {
    setTolerances(face);
  }

  Err find() {
    for (int i = 1; i < m_numPnts[0]; ++i) {
      for (int j = 1; j < m_numPnts[1]; ++j) {
        double t1 = 0, t2 = 0;
        if (!boundLinesIntersect2dOLD(getPnt(0, i - 1), getPnt(0, i), getPnt(1, j - 1), getPnt(1, j), m_chordTol, &t1,
                                      &t2) ||
            isFiltered(t1, t2)) {
          continue;
        }
        // Stored points count as evenly spaced in the edge parameter: with 5 points, i = 3 and t1
        // = 0.5 give (2 + 0.5) / 4 = 0.625. The divisor is at least 1, as the loops run only from
        // two points up.
        if (addCrossing((i - 1 + t1) / (m_numPnts[0] - 1), (j - 1 + t2) / (m_numPnts[1] - 1))) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

 private:
  void setTolerances(Face const* face) {
    double const tessTol = m_tols.getTessTol();
    m_filtersEnds = (m_numPnts[0] > 2 || m_numPnts[1] > 2) && tessTol > 0;
    m_chordTol = m_filtersEnds ? tessTol + DOUBLE_EPS : DOUBLE_EPS;
    double speeds[2];
    for (int i : {0, 1}) {
      XYZ tangent;
      (void)m_edges[i]->evalxyz(0.5, face, nullptr, tangent, nullptr);
      speeds[i] = tangent.length();
      // A speed of 0.5 doubles the tolerance, which keeps its length in space. Speeds up to
      // tessTol are left out, since the quotient would grow without bound near zero.
      m_paramTols[i] = speeds[i] < 1 && speeds[i] > tessTol ? DOUBLE_EPS / speeds[i] : DOUBLE_EPS;
    }
    double const slowest = std::min(speeds[0], speeds[1]);
    if (m_numPnts[0] == 2 && m_numPnts[1] == 2 && tessTol > 0 && slowest > tessTol && slowest < 1)
      m_chordTol = DOUBLE_EPS / slowest;
  }

  double const* getPnt(int edge, int i) const { return m_edges[edge]->getPnt(i)[m_sides[edge]]; }

  bool isWithin(double t, int edge) const { return t >= -m_paramTols[edge] && t <= 1 + m_paramTols[edge]; }
  bool isWellWithin(double t, int edge) const { return t >= m_paramTols[edge] && t <= 1 - m_paramTols[edge]; }

  // A chord may be missed by a little only where the other one is hit well inside.
  bool isFiltered(double t1, double t2) const {
    // If t1 lies beyond its tolerance, the hit stays with t2 = 0.5 but goes with t2 = 1, where the
    // second chord is met only at its end.
    if (!m_filtersEnds) return false;
    return (!isWithin(t1, 0) && !isWellWithin(t2, 1)) || (!isWithin(t2, 1) && !isWellWithin(t1, 0));
  }

  // Known places are told by the point on the stored run of edge 1, and only the last one is looked at.
  Err addCrossing(double param1, double param2) {
    // The entry joins the list before it is judged, so a rejected one has to be taken out again
    // below.
    ConstEdgeIntPnt& crossing = m_crossings->extend();
    double params[2] = {param1, param2};
    for (int i : {0, 1}) {
      crossing.m_pnts[i] = {m_edges[i], params[i], EdgePnt()};
      (void)m_edges[i]->evalUV(params[i], &crossing.m_pnts[i].m_edgePnt);
    }
    // Where it fails, the parameters and points that it leaves stand.
    (void)refineEdgeIntersectionOld(m_edges[0], m_edges[1], m_sides[0], m_sides[1], &params[0], &params[1],
                                    &crossing.m_pnts[0].m_edgePnt, &crossing.m_pnts[1].m_edgePnt, m_tols);
    XYZ place;
    if (m_edges[0]->evalxyz(param1, place, nullptr, nullptr)) return ERR_FAILURE;
    // The new entry is already counted: a size of 1 means that m_lastPlace is not set yet.
    bool const isKnown = m_crossings->size() > 1 && vecDist(place, m_lastPlace) <= m_tols.getVertexEps();
    // Refinement can push a parameter past an end, so the refined values are tested again, now
    // against the whole edge.
    bool const isBeyondEnd = m_filtersEnds && (!isWithin(params[0], 0) || !isWithin(params[1], 1));
    if (isKnown || isBeyondEnd) {
      m_crossings->remove(m_crossings->size() - 1);
      return ERR_SUCCESS;
    }
    for (int i : {0, 1}) crossing.m_pnts[i].m_edgeParam = params[i];
    m_lastPlace = place;
    return ERR_SUCCESS;
  }

  Edge const* m_edges[2];
  int m_sides[2];
  int m_numPnts[2];
  TessEpsCntrl const& m_tols;
  Arr<ConstEdgeIntPnt>* m_crossings;
  bool m_filtersEnds = false;
  double m_chordTol = 0;
  double m_paramTols[2] = {0, 0};
  XYZ m_lastPlace;  // of the last crossing in the list
};

}

Err intersectEdgesOld(Edge const* edge1, Edge const* edge2, TessEpsCntrl const& tols, Arr<ConstEdgeIntPnt>* crossings,
                      Arr<EdgeOverlap>* overlaps) {
  if (!edge1 || !edge2 || !crossings) return ERR_BAD_ARGUMENTS;
  crossings->clear();
  Arr<EdgeOverlap> ownOverlaps;
  // Overlaps decide whether crossings are sought at all, so they are collected even if the caller
  // wants none.
  if (!overlaps) overlaps = &ownOverlaps;
  if (findEdgeOverlaps(edge1, edge2, tols.getVertexEps(), overlaps)) return ERR_FAILURE;
  if (!overlaps->empty()) return ERR_SUCCESS;
  // A missing common face is an error only for edges without overlaps.
  Face const* const face = edge1->commonFace(edge2);
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to intersectEdgesOld.");
  return OldCrossingFinder(edge1, edge2, face, tols, crossings).find();
}
