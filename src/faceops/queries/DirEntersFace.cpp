#include "basalt/Planar.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/EntersFaceType.h"
#include "faceops/queries/PlanarFaces.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/PntOnEdge.h"
#include "intersection/SurfaceRefinement.h"
#include "pictor/curves/AngleTol.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/curves/analytic/GLine.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceUtil";

namespace {

constexpr int NUM_STORED_ENDS = 2;

// The boundary point as a point of one of the edges that meet there.
struct BoundaryPnt {
  Edge const* edge;
  int side;      // of the face
  double param;  // of the edge, in stored order
  EdgePnt pnt;

  bool runsWithLoop() const { return edge->runsWithLoop(side); }
};

BoundaryPnt getEndInLoop(Edge const* edge, int side, bool atLoopEnd) {
  bool const isLastPnt = edge->runsWithLoop(side) == atLoopEnd;
  return {edge, side, isLastPnt ? 1.0 : 0.0, isLastPnt ? edge->m_last : edge->m_first};
}

// Where the boundary comes to the point and where it leaves. Within an edge both are the same.
class BoundaryCorner {
 public:
  BoundaryCorner(Face const* face, BoundaryPnt const& pnt) : m_face(face), m_incoming(pnt), m_outgoing(pnt) {}

  // Finds the neighbour of an edge that starts or ends at the place in space.
  Err findNeighbour(double const* xyz, double tol) {
    BoundaryPnt const given = m_incoming;
    bool const startsThere = isLoopEndAt(given, /*loopEnd=*/0, xyz, tol);
    if (!startsThere && !isLoopEndAt(given, /*loopEnd=*/1, xyz, tol)) return ERR_SUCCESS;
    Edge const* const neighbour = startsThere ? given.edge->prev(m_face) : given.edge->next(m_face);
    if (!neighbour) return A_FAIL(ERR_FAILURE, 5, "Open EdgeLoop in dirEntersFace.");
    int const side = neighbour->getSide(m_face);
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Corrupt topology in dirEntersFace.");
    BoundaryPnt const known = getEndInLoop(given.edge, given.side, /*atLoopEnd=*/!startsThere);
    BoundaryPnt const found = getEndInLoop(neighbour, side, /*atLoopEnd=*/startsThere);
    m_incoming = startsThere ? found : known;
    m_outgoing = startsThere ? known : found;
    return ERR_SUCCESS;
  }

  // The directions in which the two edges leave the point, of unit length in the metric.
  Err findDirections(double const (*metric)[2]) {
    if (evalDir(m_incoming, /*alongLoop=*/false, &m_back) || evalDir(m_outgoing, /*alongLoop=*/true, &m_ahead)) {
      return ERR_FAILURE;
    }
    if (vecUnit2d(m_back, m_back, metric) || vecUnit2d(m_ahead, m_ahead, metric)) {
      return A_FAIL(ERR_FAILURE, 5, "inTanOppUV or outTanUV is degenerate.");
    }
    return ERR_SUCCESS;
  }

  BoundaryPnt const& incoming() const { return m_incoming; }
  BoundaryPnt const& outgoing() const { return m_outgoing; }
  UV const& back() const { return m_back; }    // along the incoming edge
  UV const& ahead() const { return m_ahead; }  // along the outgoing edge

 private:
  bool isLoopEndAt(BoundaryPnt const& pnt, int loopEnd, double const* xyz, double tol) const {
    UV uv;
    XYZ end;
    pnt.edge->getEndUV(pnt.side, loopEnd, uv);
    m_face->evaluate(uv, end);
    return vecDist(end, xyz) <= tol;
  }

  // A coarse direction will do where the surfaces give no better one.
  static Err evalDir(BoundaryPnt const& pnt, bool alongLoop, UV* dir) {
    EdgePntVec pntVec;
    if (pnt.edge->evalRefinedUVDirs(pnt.param, pnt.pnt, &pntVec, /*keepChordDir=*/true) == ERR_BAD_ARGUMENTS) {
      return ERR_FAILURE;
    }
    *dir = UV(pntVec.m_dir[pnt.side]);
    if (pnt.runsWithLoop() != alongLoop) *dir = *dir * -1;
    return ERR_SUCCESS;
  }

  Face const* m_face;
  BoundaryPnt m_incoming, m_outgoing;
  UV m_back, m_ahead;
};

// The face lies to the left of its loop, in the parameter plane to the right when it looks against its parameters.
Err classifyInSector(double const* first, double const* second, double const* dir, double const (*metric)[2],
                     bool isReversed, double angleTol, EntersFaceType* type) {
  switch (vecBetween2d(first, second, dir, angleTol, metric)) {
    case VBT_INSIDE:
      *type = isReversed ? EFT_DOES_NOT_ENTER : EFT_ENTERS;
      return ERR_SUCCESS;
    case VBT_OUTSIDE:
      *type = isReversed ? EFT_ENTERS : EFT_DOES_NOT_ENTER;
      return ERR_SUCCESS;
    case VBT_ALONG_FIRST:
      *type = EFT_ALONG_OUT_EDGE;
      return ERR_SUCCESS;
    case VBT_ALONG_SECOND:
      *type = EFT_ALONG_IN_EDGE;
      return ERR_SUCCESS;
  }
  return A_FAIL(ERR_FAILURE, 5, "Unexpected return value from vecBetween2d.");
}

// At a pole the boundary crosses the parameter plane from the end of one edge to the start of the next, along a line that
// is one point in space.
Err classifyAtPole(Surface const* surface, BoundaryCorner const& corner, double const* uv, double const* uvVec,
                   double const (*metric)[2], bool isReversed, TessEpsCntrl const& tols, EntersFaceType* type) {
  double const tol = tols.getVertexEps();
  UV from, to;
  corner.incoming().edge->getEndUV(corner.incoming().side, 1, from);
  corner.outgoing().edge->getEndUV(corner.outgoing().side, 0, to);
  if (!sameSingularPoint(surface, from, to, tol)) {
    return A_FAIL(ERR_FAILURE, 5, "Adjacent edges do not share singular point.");
  }
  if (!sameSingularPoint(surface, from, uv, tol)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input base point not on singular locus.");
  }
  GLine const line(XYZ(from.u, from.v, 0), XYZ(to.u, to.v, 0));
  if (line.isDegenerate(DOUBLE_EPS)) return A_FAIL(ERR_SINGULAR, 5, "I'm up to my tuchis in singularities!");
  double t, dist;
  if (line.projectPoint(XYZ(uv[0], uv[1], 0), /*foot=*/nullptr, &t, /*normalized=*/false, &dist)) {
    return A_FAIL(ERR_FAILURE, 5, "projectPoint failed for a non-degenerate line - what's the world coming to?");
  }
  if (dist > tol) return A_FAIL(ERR_FAILURE, 5, "Assumption violated: base point not on singular line.");
  UV dir;
  if (vecUnit2d(uvVec, dir, metric)) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Assumption violated: uvVec failed normalization.");
  }

  UV const alongLine = to - from;
  double const start = line.getEndParam(0), end = line.getEndParam(1);
  bool const isAtStart = std::abs(t - start) <= DOUBLE_EPS, isAtEnd = !isAtStart && std::abs(t - end) <= DOUBLE_EPS;
  if (Err const err =
          classifyInSector(isAtEnd ? corner.ahead() : alongLine, isAtStart ? corner.back() : alongLine * -1, dir,
                           /*metric=*/nullptr, isReversed, getAngleTol(tols), type)) {
    return err;
  }
  if (t < start - DOUBLE_EPS || t > end + DOUBLE_EPS) *type = EFT_DOES_NOT_ENTER;
  return ERR_SUCCESS;
}

// Both edges leave the point in one direction: the face is a sliver between them, or all around.
Err classifyAtCusp(Face const* face, BoundaryCorner const& corner, double const* uvVec, double const (*metric)[2],
                   bool isReversed, TessEpsCntrl const& tol, EntersFaceType* type) {
  if (vecsAreParallel2d(uvVec, corner.ahead(), metric) == 1) {
    *type = EFT_ALONG_CUSP;
    return ERR_SUCCESS;
  }
  bool isThin = true;
  Err const err = cuspIsThin(face, corner.incoming().edge, tol, &isThin);
  if (err == ERR_SINGULAR) {
    for (BoundaryPnt const* pnt : {&corner.incoming(), &corner.outgoing()}) {
      if (pnt->edge->numPnts() <= NUM_STORED_ENDS) continue;
      A_WARN(5, "Questionable decision in dirEntersFace; proceeding anyway.");
      break;
    }
    double const cross = vecCross2d(corner.back(), corner.ahead(), metric) * (isReversed ? -1 : 1);
    isThin = !(cross > DOUBLE_EPS);
    if (std::abs(cross) <= DOUBLE_EPS) A_WARN(5, "Singular point for dirEntersFace; treating as a thin cusp.");
  } else if (err) {
    return ERR_FAILURE;
  }
  *type = isThin ? EFT_DOES_NOT_ENTER : EFT_ENTERS;
  return ERR_SUCCESS;
}

Err classifyAtCorner(BoundaryCorner const& corner, double const* uvVec, double const (*metric)[2], bool isReversed,
                     TessEpsCntrl const& tol, EntersFaceType* type) {
  UV dir;
  if (vecUnit2d(uvVec, dir, metric)) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "uvVec is degenerate.");
  return classifyInSector(corner.ahead(), corner.back(), dir, metric, isReversed, getAngleTol(tol), type);
}

}

Err dirEntersFace(Face const* face, double const uv[2], double const uvVec[2], PntOnEdge const& pnt,
                  TessEpsCntrl const& tol, EntersFaceType* type, Edge const** pBndEdge, double* param) {
  if (type) *type = EFT_DOES_NOT_ENTER;
  if (pBndEdge) *pBndEdge = nullptr;
  if (param) *param = 0;
  if (!face || !uv || !uvVec || !type) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for dirEntersFace.");
  if (std::abs(uvVec[0]) < DOUBLE_EPS && std::abs(uvVec[1]) < DOUBLE_EPS) {
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input uvVec is degenerate.");
  }
  if (!pnt.m_pEdge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null edge in dirEntersFace.");
  int const side = pnt.m_pEdge->getSide(face);
  if (side < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input for dirEntersFace.");
  Surface const* const surface = face->getSurface();
  if (!surface) return A_FAIL(ERR_FAILURE, 5, "Missing surface.");

  double const vertexTol = tol.getVertexEps();
  double const* const edgeUV = pnt.m_edgePnt[side];
  bool const isOldStyleSingular = isOldStyleSingularEdge(pnt.m_pEdge, side);
  bool const isAtPole = surface->isSingularPoint(edgeUV) && !isOldStyleSingular;
  XYZ edgeXYZ;
  face->evaluate(edgeUV, edgeXYZ);
  if (!isAtPole) {
    XYZ xyz;
    face->evaluate(uv, xyz);
    if (vecDist(xyz, edgeXYZ) > vertexTol) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input for dirEntersFace.");
    }
  }

  BoundaryCorner corner(face, {pnt.m_pEdge, side, pnt.m_edgeParam, pnt.m_edgePnt});
  if (!isOldStyleSingular) {
    if (Err const err = corner.findNeighbour(edgeXYZ, vertexTol)) return err;
  }
  double metric[2][2];
  if (computeFundamentalForms(surface, uv, metric, /*second=*/nullptr) || corner.findDirections(metric)) {
    return ERR_FAILURE;
  }

  bool const isReversed = isFaceAgainstParameters(face);
  Err const err = isAtPole ? classifyAtPole(surface, corner, uv, uvVec, metric, isReversed, tol, type)
                  : vecsAreParallel2d(corner.ahead(), corner.back(), metric) == 1
                      ? classifyAtCusp(face, corner, uvVec, metric, isReversed, tol, type)
                      : classifyAtCorner(corner, uvVec, metric, isReversed, tol, type);
  if (err) return err;

  if (*type == EFT_ENTERS || *type == EFT_DOES_NOT_ENTER) return ERR_SUCCESS;
  BoundaryPnt const& followed = *type == EFT_ALONG_IN_EDGE ? corner.incoming() : corner.outgoing();
  if (pBndEdge) *pBndEdge = followed.edge;
  if (param) *param = followed.param;
  return ERR_SUCCESS;
}
