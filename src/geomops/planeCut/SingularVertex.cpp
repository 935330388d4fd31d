#include "geomops/planeCut/SingularVertex.h"

#include "basalt/Vectors.h"
#include "basalt/planar/Lines2d.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

SingularVertex::SingularVertex(Face const* face, Edge const* edgeOut, PlaneCutContext const& ctx)
    : m_face(face), m_ctx(&ctx), m_in{edgeOut->prev(face), 0.9}, m_out{edgeOut, 0.1} {
  edgeOut->getEndUV(edgeOut->getSide(face), /*end=*/0, m_uvOut);
  m_uvIn = m_uvOut;
  if (m_in.edge) m_in.edge->getEndUV(m_in.edge->getSide(face), /*end=*/1, m_uvIn);
}

bool SingularVertex::isSingular() const { return m_in.edge && m_face->getSurface()->isSingularPoint(m_uvOut); }

Err SingularVertex::isOnPlane(bool* onPlane) const {
  XYZ pnt;
  UV uvOnPlane;
  double dist = 0;
  m_face->getSurface()->evaluate(m_uvOut, pnt);
  if (m_ctx->m_plane->projectPntToSurf(pnt, uvOnPlane, &dist)) return ERR_FAILURE;
  *onPlane = dist < m_ctx->m_newGeom->getVertexTol();
  return ERR_SUCCESS;
}

bool SingularVertex::isBetweenEdgesInPlane() const {
  return m_ctx->m_edgesInCutPlane.count(m_in.edge) && m_ctx->m_edgesInCutPlane.count(m_out.edge);
}

void SingularVertex::appendCutPoints(Arr<UVCutPoint>* points) const {
  XYZ pnt;
  UV uvOnPlane;
  m_face->getSurface()->evaluate(m_uvOut, pnt);
  if (m_ctx->m_plane->projectPntToSurf(pnt, uvOnPlane, /*dist=*/nullptr)) return;
  Arr<EdgePntVec> lines;
  // None leave the vertex where the surface only touches the plane.
  if (findSurfIntDirs(m_face->getSurface(), m_uvOut, m_ctx->m_plane.get(), uvOnPlane, &lines)) return;
  int const side = m_face->isPlanar() ? 1 : 0;
  for (EdgePntVec const& line : lines)
    if (isInFace(line)) points->append({UV(line.m_pnt[side]), UV(line.m_dir[side]), findSegEnd(line)});
}

bool SingularVertex::isInFace(EdgePntVec const& line) const {
  // The surface object of the face itself, for its envelope.
  Surface const* const surface = m_face->getOwnSurface();
  UV centre, uv;
  if (surface->getCenterOfEnvelope(centre)) return false;
  surface->adjustUVForPeriodicities(line.m_pnt[0], uv);
  // Counter-clockwise in the parameter plane.
  bool const isReversed = isFaceAgainstParameters(m_face);
  CornerEdge const &first = isReversed ? m_out : m_in, &second = isReversed ? m_in : m_out;
  UV const firstUV = isReversed ? m_uvOut : m_uvIn, secondUV = isReversed ? m_uvIn : m_uvOut;
  switch (vecBetween2d(firstUV - centre, secondUV - centre, uv - centre, TENTH_DEGREE)) {
    case VBT_INSIDE:
      return true;
    case VBT_OUTSIDE:
      return false;
    case VBT_ALONG_FIRST:
      return liesInsideOf(first);
    case VBT_ALONG_SECOND:
      return liesInsideOf(second);
  }
  return false;
}

// Of a line that leaves the vertex in the direction of the edge.
bool SingularVertex::liesInsideOf(CornerEdge const& bound) const {
  if (m_ctx->m_edgesInCutPlane.count(bound.edge)) return runsAlong(bound.edge);
  XYZ pnt, dir, normal, intoFace;
  UV uv;
  if (bound.edge->evalxyz(bound.nearVertex, m_face, pnt, dir, /*d2=*/nullptr) ||
      bound.edge->evalUVAlongFaceLoop(bound.nearVertex, bound.edge->getSide(m_face), uv)) {
    return false;
  }
  m_face->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  vecCross(normal, dir, intoFace);
  // From the edge the face has to lead back to the plane.
  return (m_ctx->height(pnt) > 0) != (vecDot(intoFace, m_ctx->m_normal) > 0);
}

// Of an edge in the plane: the face goes down from it, and no other does.
bool SingularVertex::runsAlong(Edge const* edge) const {
  XYZ intoFaces[2];
  if (edge->computeEdgeNormalsInFaces(0.5, /*usePnt=*/false, /*pnt=*/nullptr, &intoFaces[0], &intoFaces[1],
                                      /*refined=*/nullptr)) {
    return false;
  }
  int const side = edge->getSide(m_face);
  auto const goesDown = [&](int i) { return vecDot(intoFaces[i], m_ctx->m_normal) <= -TENTH_DEGREE; };
  return goesDown(side) && !(edge->getFace(1 - side) && goesDown(1 - side));
}

// The section starts here with the lines that leave along N x n.
int SingularVertex::findSegEnd(EdgePntVec const& line) const {
  XYZ dir, sectionDir, normal;
  UV const uvDir(line.m_dir[0]);
  (void)m_ctx->m_plane->evaluateVec(line.m_pnt[1], line.m_dir[1], dir);
  // An apex has no normal of its own.
  double const step = 1e-3 / std::max(vecLength2d(uvDir), DOUBLE_EPS);
  m_face->evaluate(UV(line.m_pnt[0]) + uvDir * step, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  vecCross(m_ctx->m_normal, normal, sectionDir);
  return vecDot(dir, sectionDir) > 0 ? 0 : 1;
}

void SingularVertex::removeCutPointsOfEdges(Arr<CutPoint>* cutPoints) const {
  for (int const segEnd : {0, 1}) {
    CutPoint const ofEdges[] = {{const_cast<Edge*>(m_in.edge), /*end=*/1, m_face, segEnd},
                                {const_cast<Edge*>(m_out.edge), /*end=*/0, m_face, segEnd}};
    for (CutPoint const& point : ofEdges)
      for (int i = cutPoints->find(point); i >= 0; i = cutPoints->find(point)) cutPoints->remove(i);
  }
}
