#include "geomops/sewing/JoinedFacesOverlapCutOut.h"

#include "basalt/diagnostics/Reports.h"
#include "basalt/geometry/Periods.h"
#include "intersection/edgeCrossings/EdgesIntersect.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "JoinedFacesOverlapCutOut";

JoinedFacesOverlapCutOut::JoinedFacesOverlapCutOut(Arr<Face const*> const& joinedFaces, Face const* cutOutFace,
                                                   Err* err)
    : m_cutOutFace(cutOutFace) {
  *err = ERR_SUCCESS;
  for (Face const* face : joinedFaces) {
    bool hasTrf = false;
    JoinedFace joined;
    joined.m_face = face;
    if (!surfacesAreCoincident(cutOutFace->getSurface(), face->getSurface(), /*pTrf=*/nullptr, &hasTrf,
                               &joined.m_toCutOut)) {
      continue;
    }
    if (!hasTrf) {
      *err = ERR_BAD_ARGUMENTS;
      return;
    }
    Envelope envelope;
    A_REQUIRE(!face->getEnvelope(&envelope));
    for (int i = 0; i < 4; ++i) {
      UV corner;
      envelope.getCorner(i, corner);
      (void)joined.m_toCutOut.transformPoint(corner);
      joined.m_box.updateEnvelopeForPnt(corner);
    }
    m_joinedFaces.append(joined);
  }
}

static Envelope getBoxOnFace(Arr<Edge const*> const& edges, Face const* face) {
  Envelope box;
  for (Edge const* edge : edges) {
    int const side = getSideOfFace(edge, face);
    if (side < 0) continue;
    for (int i = 0; i < edge->numPnts(); ++i) box.updateEnvelopeForPnt(edge->getPnt(i)[side]);
  }
  return box;
}

// The whole periods that bring the first box next to the second.
static UV findShift(Envelope const& box, Envelope const& other, Face const* face) {
  UV shift, centre, otherCentre;
  if (box.getCenter(centre) || other.getCenter(otherCentre)) return shift;
  for (int i : {0, 1}) {
    double period;
    if (face->isParamCyclic(i, &period)) shift[i] = putInRange(centre[i], otherCentre[i], period) - centre[i];
  }
  return shift;
}

bool JoinedFacesOverlapCutOut::overlaps(Arr<Edge const*> const& edges, bool ignoreEnds) const {
  Envelope const box = getBoxOnFace(edges, m_cutOutFace);
  if (!box.isSet()) return false;
  for (JoinedFace const& joined : m_joinedFaces) {
    UV const shift = findShift(joined.m_box, box, joined.m_face);
    UV const low = UV(joined.m_box[0]) + shift, high = UV(joined.m_box[1]) + shift;
    // Boxes that only touch don't overlap.
    bool const areApart = low.u + DOUBLE_EPS > box[1][0] || box[0][0] > high.u - DOUBLE_EPS ||
                          low.v + DOUBLE_EPS > box[1][1] || box[0][1] > high.v - DOUBLE_EPS;
    if (!areApart && overlaps(edges, joined, shift, ignoreEnds)) return true;
  }
  return false;
}

bool JoinedFacesOverlapCutOut::overlaps(Arr<Edge const*> const& edges, JoinedFace const& joined, UV const& shift,
                                        bool ignoreEnds) const {
  Face* const face = const_cast<Face*>(m_cutOutFace);  // stays as it is
  for (ConstEdgeLoopIter it(joined.m_face); !it.isDone(); it.increment()) {
    int const side = getSideOfFace(it.data(), joined.m_face);
    Arr<EdgePnt> pnts;
    for (int i = 0; i < it.data()->numPnts(); ++i) {
      UV uv(it.data()->getPnt(i)[side]);
      (void)joined.m_toCutOut.transformPoint(uv);
      uv = uv + shift;
      pnts.append(EdgePnt(uv, uv));
    }
    Edge carried(/*geom=*/nullptr, /*hist=*/nullptr, face, face, /*flip=*/false, /*is3DArc=*/false);
    carried.setEdgePnts(pnts, /*updateEnvelopes=*/false);
    for (Edge const* edge : edges) {
      if (getSideOfFace(edge, m_cutOutFace) < 0) continue;
      if (edgesIntersect(&carried, edge, m_cutOutFace, /*paramA=*/nullptr, /*paramB=*/nullptr, ignoreEnds,
                         /*simpleTest=*/false, /*ignoreSharedVertices=*/false, /*crossesInsideA=*/nullptr,
                         /*crossesInsideB=*/nullptr, /*whereOnA=*/nullptr, /*whereOnB=*/nullptr, /*version=*/nullptr)) {
        return true;
      }
    }
  }
  return false;
}
