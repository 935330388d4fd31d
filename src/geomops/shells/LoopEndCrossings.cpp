/*
 * Cuts free ends of open loops back to where they cross the boundary of a face set or each other.
 * For this the curve at an end is projected onto a face and kept in CurveEdges as an edge, which
 * is intersected with other edges on that face. Of all crossings the one nearest to the end wins;
 * the end then records its boundary place or its partner, and the curve is trimmed. Both passes
 * skip ends that are already tied, so whichever runs first has the first claim.
 */
#include "geomops/shells/LoopEndCrossings.h"

#include <cmath>

#include "geomops/shells/EdgeOnFace.h"
#include "geomops/shells/OpenLoop.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

// Curves on faces

bool CurveEdges::isRunningAlongFace(Face const* face, double const* end, double const* tangent,
                                    bool mustBeOutside) const {
  Surface const* const surface = face->getSurface();
  UV uv;
  double dist;
  if (!surface || surface->projectPntToSurf(end, uv, &dist) || dist > m_vertexTol) return false;
  XYZ normal;
  face->evaluate(uv, nullptr, nullptr, nullptr, normal);
  if (std::fabs(vecDot(normal, tangent)) > TENTH_DEGREE) return false;
  if (!mustBeOutside) return true;
  PntWithinState state;
  // A failed containment test counts as not outside, so no edge is used then.
  return face->isPntWithinFace(uv, m_vertexTol, &state) == ERR_SUCCESS && state == PNT_OUTSIDE;
}

bool CurveEdges::findOrMakeCurveEdgeOnFace(Face* face, double const* end, double const* tangent, bool mustBeOutside,
                                           GCurve const* curve) {
  if (!isRunningAlongFace(face, end, tangent, mustBeOutside)) return false;
  // Edges are stored by curve and face, not by end, so this one may stem from the curve's other
  // end. That is why the test for this end comes before the lookup.
  if (find(curve, face)) return true;

  Arr<double[2]> uvs;
  if (face->getSurface()->projectCurve(curve, /*range=*/nullptr, /*dir=*/nullptr, TessEpsCntrl(), &uvs)) return false;
  if (uvs.size() < 2) return false;
  Arr<EdgePnt> pnts;
  pnts.reserve(uvs.size());
  for (double const* uv : uvs) pnts.append(EdgePnt(uv, nullptr));
  Owner<Edge> edge(new Edge(/*geom=*/nullptr, /*hist=*/nullptr, face, nullptr, /*flip=*/false, /*is3DArc=*/false));
  edge->setTag(curve->getTag());
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  m_edges[curve][face] = std::move(edge);
  return true;
}

Edge const* CurveEdges::find(GCurve const* curve, Face const* face) const {
  auto const ofCurve = m_edges.find(curve);
  if (ofCurve == m_edges.end()) return nullptr;
  auto const onFace = ofCurve->second.find(face);
  return onFace == ofCurve->second.end() ? nullptr : onFace->second.get();
}

// The two rules

namespace {

// The curve at an end of a loop, and how it ends.
struct EndCurve {
  GCurve* m_curve;
  XYZ m_pnt, m_tangent;

  EndCurve(OpenLoop const& loop, int end) : m_curve(loop.getCurve(end)) {
    // The end number, 0 or 1, serves as the normalized parameter too.
    m_curve->evaluate(/*normalized=*/true, end, m_pnt, m_tangent);
  }

  Edge const* findEdgeOn(Face* face, bool mustBeOutside, CurveEdges& edges) const {
    if (!edges.findOrMakeCurveEdgeOnFace(face, m_pnt, m_tangent, mustBeOutside, m_curve)) return nullptr;
    return edges.find(m_curve, face);
  }
};

// The crossing that is nearest to an end of a curve.
struct Crossing {
  double m_param = 0;
  bool m_isSet = false;

  // Near the start smaller parameters win, near the end larger ones: for end 1, 0.95 replaces 0.8
  // but 0.6 doesn't. A crossing within DOUBLE_EPS of the one held is refused, so among equals the
  // first found stays.
  bool accept(int end, double t) {
    if (m_isSet && (end == 0 ? t > m_param - DOUBLE_EPS : t < m_param + DOUBLE_EPS)) return false;
    m_param = t;
    m_isSet = true;
    return true;
  }
};

// Checks the range of t1 alone; tieEndToCrossingEnd tests the second parameter itself.
bool edgesCross(Edge const* first, Edge const* second, Face const* face, double* t1, double* t2) {
  return edgesIntersect(first, second, face, t1, t2, /*ignoreEnds=*/true, /*simpleTest=*/false,
                        /*ignoreSharedVertices=*/false, nullptr, nullptr, nullptr, nullptr, /*version=*/nullptr) &&
         isWithinEdge(*t1);
}

Err trimEnd(OpenLoop& loop, int end, double t, CurveEdges& curveEdges) {
  // Trimming changes what the normalized parameters mean: on a straight line cut at 0.2 from the
  // start, the old 0.6 becomes 0.5. Edges stored for the uncut curve would give wrong places for
  // later searches.
  curveEdges.forget(loop.getCurve(end));
  return loop.trimEnd(end, t);
}

Err tieEndToBoundaryFace(OpenLoop& loop, int end, Arr<Arr<EdgeOnFace>> const& boundary, CurveEdges& curveEdges) {
  EndCurve const curve(loop, end);
  Crossing nearest;
  BoundaryPlace place;
  // Runs backwards, and equal crossings keep the first found, so the later chain and record win a
  // tie.
  for (int chain = boundary.size(); chain-- > 0;) {
    for (int record = boundary[chain].size(); record-- > 0;) {
      auto const [edge, face] = boundary[chain][record];
      Edge const* const curveEdge = curve.findEdgeOn(face, /*mustBeOutside=*/true, curveEdges);
      double t1, t2;
      // The call to accept records the crossing, so it must come last, after the other tests have
      // passed.
      if (!curveEdge || !edgesCross(curveEdge, edge, face, &t1, &t2) || !nearest.accept(end, t1)) continue;
      place = {chain, record, toLoopParam(edge, edge->getSide(face), t2)};
    }
  }
  // No crossing isn't an error; the end stays free, and tieCrossingEnds can still tie it.
  if (!nearest.m_isSet) return ERR_SUCCESS;
  loop.m_ends[end].m_place = place;
  return trimEnd(loop, end, nearest.m_param, curveEdges);
}

Err tieEndToCrossingEnd(Arr<OpenLoop>& loops, LoopEndId id, Arr<Face*> const& faces, CurveEdges& curveEdges) {
  EndCurve const curve(loops[id.m_loop], id.m_end);
  Crossing nearest;
  LoopEndId partner;
  double partnerParam = 0;
  for (Face* const face : faces) {
    Edge const* const edge = curve.findEdgeOn(face, /*mustBeOutside=*/false, curveEdges);
    if (!edge) continue;
    // Loops are handled in ascending order, so earlier ones have had their turn against this one.
    // Starting one further also keeps a loop from being tied to itself.
    for (int other = id.m_loop + 1; other < loops.size(); ++other) {
      if (!loops[other].m_isActive) continue;
      for (int end : {0, 1}) {
        if (!loops[other].m_ends[end].isFree()) continue;
        Edge const* const otherEdge = EndCurve(loops[other], end).findEdgeOn(face, /*mustBeOutside=*/false, curveEdges);
        double t, otherT;
        if (!otherEdge || !edgesCross(edge, otherEdge, face, &t, &otherT) || !isWithinEdge(otherT)) continue;
        if (!nearest.accept(id.m_end, t)) continue;
        partner = {other, end};
        partnerParam = otherT;
      }
    }
  }
  if (!nearest.m_isSet) return ERR_SUCCESS;
  // Tying both ways makes the partner no longer free, so tieCrossingEnds passes over it when it
  // gets there.
  tieLoopEnds(loops, id, partner);
  if (Err const err = trimEnd(loops[id.m_loop], id.m_end, nearest.m_param, curveEdges)) return err;
  // The partner is in another loop, so the trim before this one leaves partnerParam valid.
  return trimEnd(loops[partner.m_loop], partner.m_end, partnerParam, curveEdges);
}

}

Err tieEndsToBoundaryFaces(Arr<OpenLoop>& loops, Arr<Arr<EdgeOnFace>> const& boundary, CurveEdges& curveEdges) {
  for (OpenLoop& loop : loops) {
    for (int end : {0, 1}) {
      if (!loop.m_isActive || !loop.m_ends[end].isFree()) continue;
      // In a loop with a single curve both ends share it, so end 1 is sought on the curve as end 0
      // has left it.
      if (Err const err = tieEndToBoundaryFace(loop, end, boundary, curveEdges)) return err;
    }
  }
  return ERR_SUCCESS;
}

Err tieCrossingEnds(Arr<OpenLoop>& loops, Arr<Face*> const& faces, CurveEdges& curveEdges) {
  for (int i = 0; i < loops.size(); ++i) {
    for (int end : {0, 1}) {
      if (!loops[i].m_isActive || !loops[i].m_ends[end].isFree()) continue;
      if (Err const err = tieEndToCrossingEnd(loops, {i, end}, faces, curveEdges)) return err;
    }
  }
  return ERR_SUCCESS;
}
