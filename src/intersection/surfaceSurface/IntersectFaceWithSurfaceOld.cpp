/*
 * Cuts a face with a surface by finding where the face's boundary crosses the surface and joining
 * those crossings in pairs. CrossingFinder collects the crossings, corrects them at poles, drops
 * repeats, and then gives each a direction and marks it as entering or leaving, which the later
 * steps rely on. A quick matching of ends is tried first, and only if it fails is the curve traced
 * from crossing to crossing. Edges lying in the surface give no crossing, but are remembered to
 * explain a result without pieces.
 */
#include "intersection/surfaceSurface/IntersectFaceWithSurfaceOld.h"

#include <algorithm>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "intersection/edgeCrossings/IntersectEdgeWithSurface.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/surfaceSurface/IntersectSurfacesGivenStartPnt.h"
#include "intersection/surfaceSurface/QuickMatchSegmentEndsOld.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "pictor/curves/Tolerances.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "IntersectFaceWithSurface_Old";

namespace {

// The crossings of the face's boundary with the surface, each entering the face or leaving it.
class CrossingFinder {
 public:
  CrossingFinder(Face const& face, Surface const& surface, TessEpsCntrl const& tols)
      : m_face(face), m_surface(surface), m_tols(tols) {}

  // The order matters: adjusting at poles may change the number of crossings, which decides
  // whether m_positions can still be used to drop repeats.
  Err find() {
    for (EdgeLoopIter it(&m_face); !it.isDone(); it.increment())
      if (addCrossingsOfEdge(it.data())) return ERR_FAILURE;
    adjustSingularCrossings();
    removeRepeatedCrossings();
    return ERR_SUCCESS;
  }

  Err findDirections(bool flipSurfaceNormal) {
    for (BoundaryCrossing& crossing : m_crossings)
      if (findDirection(flipSurfaceNormal, &crossing)) return ERR_FAILURE;
    return ERR_SUCCESS;
  }

  Arr<BoundaryCrossing>& getCrossings() { return m_crossings; }
  crs::Set<Edge const*> const& getCoincEdges() const { return m_coincEdges; }

 private:
  Err addCrossingsOfEdge(Edge* edge) {
    Arr<double> params;
    Arr<EdgePnt> edgePnts;
    Arr<double[2]> surfUVs;
    CompareSetResult const result = intersectEdgeWithSurface(edge, &m_surface, &m_tols, &params, &edgePnts, &surfUVs,
                                                             /*append=*/true, /*dropTouching=*/true);
    if (result == CSR_WHOLE_A) m_coincEdges.insert(edge);
    if (result != CSR_POINTS) return ERR_SUCCESS;
    if (params.empty())
      return A_FAIL(ERR_FAILURE, 5, "intersectEdgeWithSurface returned CS_OVERLAP but no points were added to output.");
    int const side = getSideOfFace(edge, &m_face);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency: edge is not on input face.");

    for (int i = 0; i < params.size(); ++i) {
      BoundaryCrossing& crossing = m_crossings.extend();
      crossing.m_pntOnEdge = PntOnEdge(edge, params[i], edgePnts[i]);
      // The edge point holds parameters for both sides of the edge, and the side of this face
      // picks the right pair. In m_along, index 0 is the face and index 1 the surface.
      crossing.m_along.m_pnt = EdgePnt(edgePnts[i][side], surfUVs[i]);
      if (m_havePositions && edge->evalxyz(params[i], m_positions.extend(), nullptr, nullptr)) {
        A_WARN(5, "Edge::evalxyz failed; duplicate intersection check will be omitted.");
        m_havePositions = false;
      }
    }
    return ERR_SUCCESS;
  }

  // At a pole the parameters on the face depend on the direction from which the curve comes.
  void adjustSingularCrossings() {
    // Equal array sizes wouldn't prove that the entries still match, as one crossing dropped and
    // another doubled leave the count unchanged. So each replacement is checked on its own.
    bool areInStep = true;
    for (int i = 0; i < m_crossings.size(); ++i) {
      if (!m_face.getSurface()->isSingularPoint(m_crossings[i].m_along.m_pnt[0])) continue;
      Arr<UV> faceUVs;
      if (!findUVsOfDirections(m_crossings[i], &faceUVs)) continue;
      if (faceUVs.size() != 1) areInStep = false;
      BoundaryCrossing const original = m_crossings[i];
      // With i = 3 and two directions, the removal steps i back to 2 and the insertions fill
      // places 3 and 4, so the loop goes on at 5. With no directions the crossing is gone and the
      // loop goes on at 3.
      m_crossings.remove(i--);
      for (UV const& uv : faceUVs) m_crossings.insert(++i, original).m_along.m_pnt.set(0, uv);
    }
    if (areInStep || !m_havePositions) return;
    A_WARN(5, "Inconsistent array sizes; duplicate intersection check will be omitted.");
    m_havePositions = false;
  }

  // False: the crossing stays as it is.
  bool findUVsOfDirections(BoundaryCrossing const& crossing, Arr<UV>* faceUVs) const {
    EdgePnt const& pnt = crossing.m_along.m_pnt;
    Arr<EdgePntVec> dirs;
    if (findSurfIntDirs(m_face.getSurface(), pnt[0], &m_surface, pnt[1], &dirs))
      return A_FAIL(false, 5, "Cannot adjust face coordinates at singular point; proceeding without adjustment.");
    if (dirs.empty()) return A_FAIL(false, 5, "Inconsistent intersection results.");
    for (EdgePntVec const& dir : dirs) {
      EntersFaceType type;
      if (dirEntersFace(&m_face, dir.m_pnt[0], dir.m_dir[0], crossing.m_pntOnEdge, m_tols, &type)) {
        A_WARN(5, "dirEntersFace failed; accepting EdgePntVec.");
        type = EFT_ENTERS;
      }
      // A direction along the boundary is kept too. The parameters come from the direction, not
      // from the crossing, whose own are arbitrary at a pole.
      if (type != EFT_DOES_NOT_ENTER) faceUVs->append(dir.m_pnt[0]);
    }
    return true;
  }

  // A vertex is found on both of its edges. The first one stays.
  void removeRepeatedCrossings() {
    if (!m_havePositions) return;
    // Each crossing is compared only with those kept before it. With positions at 0, 0.8 and 1.6
    // times the tolerance along a line, the second goes and the third stays, being 1.6 from the
    // first.
    for (int i = 1; i < m_crossings.size(); ++i) {
      auto const isHere = [&](XYZ const& other) { return vecDist(other, m_positions[i]) <= m_tols.getVertexEps(); };
      if (std::none_of(m_positions.begin(), m_positions.begin() + i, isHere)) continue;
      m_crossings.remove(i);
      m_positions.remove(i--);
    }
  }

  // The intersection curve runs along the cross product of the normals of face and surface.
  Err findDirection(bool flipSurfaceNormal, BoundaryCrossing* crossing) const {
    EdgePnt const& pnt = crossing->m_along.m_pnt;
    XYZ faceNormal, surfaceNormal, dir;
    m_face.evaluate(pnt[0], nullptr, nullptr, nullptr, faceNormal);
    m_surface.evaluate(pnt[1], nullptr, nullptr, nullptr, surfaceNormal);
    // Reversing one normal reverses the cross product, so the curve runs the other way and
    // entering and leaving change places.
    if (flipSurfaceNormal) surfaceNormal = -surfaceNormal;
    vecCross(faceNormal, surfaceNormal, dir);
    EdgePnt& uvDirs = crossing->m_along.m_dir;
    if (m_face.getSurface()->projectVec(pnt[0], dir, uvDirs[0]) || m_surface.projectVec(pnt[1], dir, uvDirs[1]))
      return A_FAIL(ERR_FAILURE, 5, "Cannot split face; singular point?");

    // The face lies to the left of its boundary, about its own normal.
    PntOnEdge const& onEdge = crossing->m_pntOnEdge;
    int const side = getSideOfFace(onEdge.m_pEdge, &m_face);
    UV uv, boundaryDir;
    if (onEdge.m_pEdge->evalUVAlongFaceLoop(toLoopParam(onEdge.m_pEdge, side, onEdge.m_edgeParam), side, uv,
                                            boundaryDir)) {
      return ERR_FAILURE;
    }
    // Positive when the curve turns to the left of the boundary. A boundary along (1, 0) and a
    // curve along (0, 1) give 1, so the curve enters, unless the face lies against its parameters,
    // where the sign is read the other way.
    double const turn = vecCross2d(boundaryDir, uvDirs[0]);
    crossing->m_isEntering = isFaceAgainstParameters(&m_face) ? turn < 0 : turn > 0;
    return ERR_SUCCESS;
  }

  Face const& m_face;
  Surface const& m_surface;
  TessEpsCntrl const& m_tols;
  Arr<BoundaryCrossing> m_crossings;
  Arr<XYZ> m_positions;         // of the crossings in space
  bool m_havePositions = true;  // one for each
  crs::Set<Edge const*> m_coincEdges;
};

bool isAtEdgeEnd(PntOnEdge const& pnt) { return pnt.m_edgeParam < DOUBLE_EPS || pnt.m_edgeParam > 1 - DOUBLE_EPS; }

// Edge parameters run from 0 to 1 along the edge, which may be against the loop. At parameter 1 of
// an edge that runs against it, both sides of the comparison are false, so this is where the loop
// comes onto the edge.
bool isAtLoopwiseStart(PntOnEdge const& pnt, Face const& face) {
  return (pnt.m_edgeParam < 0.5) == edgeRunsWithLoop(pnt.m_pEdge, getSideOfFace(pnt.m_pEdge, &face));
}

// Whether two points, known by different edges, are one vertex of the face's loop.
bool meetAtVertex(PntOnEdge const& p, PntOnEdge const& q, Face const& face) {
  if (!isAtEdgeEnd(p) || !isAtEdgeEnd(q)) return false;
  return isAtLoopwiseStart(p, face) ? q.m_pEdge->next(&face) == p.m_pEdge && !isAtLoopwiseStart(q, face)
                                    : p.m_pEdge->next(&face) == q.m_pEdge && isAtLoopwiseStart(q, face);
}

// Turns each direction into the face. Where the curve runs along the boundary it may go on either way.
void orientIntoFace(Face const& face, TessEpsCntrl const& tols, Arr<BoundaryCrossing>& crossings) {
  for (int i = 0; i < crossings.size(); ++i) {
    BoundaryCrossing& crossing = crossings[i];
    EntersFaceType type = EFT_ENTERS;
    (void)dirEntersFace(&face, crossing.m_along.m_pnt[0], crossing.m_along.m_dir[0], crossing.m_pntOnEdge, tols, &type);
    if (type == EFT_ENTERS) {
      crossing.m_isEntering = true;
    } else if (type == EFT_DOES_NOT_ENTER) {
      // The stored direction now points into the face, as the tracing starts inwards, while
      // m_isEntering keeps whether the curve itself leads in.
      crossing.m_along.reverseDir();
      crossing.m_isEntering = false;
    } else {
      // Both ways are offered as separate crossings with opposite marks, so either can pair with a
      // crossing of the other kind. The extra step of i keeps the new one from being examined
      // again.
      BoundaryCrossing opposite = crossing;
      opposite.m_along.reverseDir();
      opposite.m_isEntering = !crossing.m_isEntering;
      crossings.insert(++i, std::move(opposite));
    }
  }
}

// The place, among the crossings left, that the curve reaches from the start; -1: none.
int traceFromStart(BoundaryCrossing const& start, Arr<BoundaryCrossing> const& left, Face const& face,
                   Surface const& surface, TessEpsCntrl const& tols, FaceSurfXSeg* xSeg) {
  Arr<int> places;
  Arr<EdgePntVec> ends;
  for (int j = left.size() - 1; j >= 0; --j) {
    PntOnEdge const &pnt = left[j].m_pntOnEdge, &startPnt = start.m_pntOnEdge;
    // Leaves out the twin that orientIntoFace makes for a curve along the boundary, which has the
    // opposite mark but is the same point.
    bool const isSamePlace = pnt.m_pEdge == startPnt.m_pEdge && almostEqual(pnt.m_edgeParam, startPnt.m_edgeParam);
    if (left[j].m_isEntering == start.m_isEntering || isSamePlace) continue;
    places.append(j);
    ends.append(left[j].m_along);
  }
  int reached = -1;
  if (ends.empty() ||
      intersectSurfacesGivenStartPnt(face.getSurface(), &surface, start.m_along, ends, /*pActiveEndPnts=*/nullptr,
                                     /*bIgnoreEndPntDirs=*/false, /*bCheckEnvelope1=*/false, /*bCheckEnvelope2=*/false,
                                     tols, &xSeg->m_edgePnts, &reached, &xSeg->m_is3DArc) ||
      reached < 0) {
    return -1;
  }
  return places[reached];
}

// Every crossing starts or ends one piece at most. Those that name the vertex of a used one again go with it.
void traceSegments(Face const& face, Surface const& surface, TessEpsCntrl const& tols, Arr<BoundaryCrossing> left,
                   Arr<FaceSurfXSeg>* xSegs) {
  while (!left.empty()) {
    BoundaryCrossing const start = left.back();
    left.remove(left.size() - 1);
    FaceSurfXSeg xSeg;
    int const reached = traceFromStart(start, left, face, surface, tols, &xSeg);
    if (reached < 0) continue;
    BoundaryCrossing const end = left[reached];
    // Going downwards, a removal shifts only entries already examined, so reached stays valid
    // until its own turn. An entry marked like start is compared with start, the others with end.
    for (int j = left.size() - 1; j >= 0; --j) {
      BoundaryCrossing const& usedEnd = left[j].m_isEntering == start.m_isEntering ? start : end;
      if (j == reached || meetAtVertex(usedEnd.m_pntOnEdge, left[j].m_pntOnEdge, face)) left.remove(j);
    }
    xSeg.m_pntsOnEdge[0] = start.m_pntOnEdge;
    xSeg.m_pntsOnEdge[1] = end.m_pntOnEdge;
    // A piece traced from a leaving crossing runs against the cross product of the normals, so it
    // is turned to go from entering to leaving.
    if (!start.m_isEntering) xSeg.flip();
    xSegs->append(std::move(xSeg));
  }
}

// Whether the point lies at an end of its edge where an edge in the surface goes on.
bool isNextToCoincEdge(PntOnEdge const& pnt, Face const& face, crs::Set<Edge const*> const& coincEdges, double tol) {
  Edge const* const edge = pnt.m_pEdge;
  XYZ xyz, deriv;
  if (edge->evalxyz(pnt.m_edgeParam, xyz, deriv, nullptr)) return false;
  // The speed of the edge times the parameter estimates the distance to its start. With a speed of
  // 10 and a tolerance of 0.01, a parameter of 0.0005 is 0.005 away and counts as the start.
  bool const isAtStart = deriv.length() * pnt.m_edgeParam < tol;
  if (!isAtStart && deriv.length() * (1 - pnt.m_edgeParam) >= tol) return false;
  // True at the loopwise end, where next() gives the neighbour. At the loopwise start the
  // neighbour comes before, so the edges in the surface are searched for one whose next is this
  // edge.
  if (isAtStart != edgeRunsWithLoop(edge, getSideOfFace(edge, &face))) return coincEdges.contains(edge->next(&face));
  return std::any_of(coincEdges.begin(), coincEdges.end(),
                     [&](Edge const* coincEdge) { return coincEdge->next(&face) == edge; });
}

}

Err intersectFaceWithSurface_V0(Face const& face, Surface const& surface, TessEpsCntrl const& tols,
                                Arr<FaceSurfXSeg>* xSegs, bool flipSurfaceNormal) {
  if (!xSegs) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for intersectFaceWithSurface_V0.");
  xSegs->clear();
  if (!face.getSurface()) return A_FAIL(ERR_FAILURE, 5, "Input face has no surface.");
  CrossingFinder finder(face, surface, tols);
  if (finder.find()) return ERR_FAILURE;
  Arr<BoundaryCrossing>& crossings = finder.getCrossings();
  // A piece needs two ends, so a single crossing gives success and no pieces.
  if (crossings.size() < 2) return ERR_SUCCESS;
  if (finder.findDirections(flipSurfaceNormal)) return ERR_FAILURE;

  Arr<int> matches;
  // Sees the directions as findDirections left them, along the cross product; orientIntoFace turns
  // some of them round, so it has to wait. Zero means that the ends were matched.
  if (!quickMatchSegmentEndsOLD(face, surface, crossings, tols.getVertexEps(), &matches)) {
    bool const bothPlanes = face.surfaceType() == SURF_TYPE_PLANE && surface.surfaceType() == SURF_TYPE_PLANE;
    buildMatchedSegmentsOLD(face, surface, tols, matches, crossings, bothPlanes, xSegs);
    return ERR_SUCCESS;
  }
  orientIntoFace(face, tols, crossings);
  // traceSegments uses up its own copy, so the check below still sees every crossing.
  traceSegments(face, surface, tols, crossings, xSegs);
  if (!xSegs->empty()) return ERR_SUCCESS;
  // Without a piece, edges in the surface have to account for every crossing.
  return std::all_of(crossings.begin(), crossings.end(),
                     [&](BoundaryCrossing const& crossing) {
                       return isNextToCoincEdge(crossing.m_pntOnEdge, face, finder.getCoincEdges(),
                                                tols.getVertexEps());
                     })
             ? ERR_SUCCESS
             : ERR_FAILURE;
}

Err IntersectFaceWithSurface_OLD_CALLER::execute(int version, Face const& face, Surface const& surface,
                                                 TessEpsCntrl const& tols, Arr<FaceSurfXSeg>* xSegs,
                                                 bool flipSurfaceNormal) const {
  if (version != 0)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for IntersectFaceWithSurface_OLD_CALLER::execute.");
  return intersectFaceWithSurface_V0(face, surface, tols, xSegs, flipSurfaceNormal);
}
