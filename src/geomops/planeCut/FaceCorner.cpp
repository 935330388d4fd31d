#include "geomops/planeCut/FaceCorner.h"

#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/planar/Lines2d.h"
#include "geomops/planeCut/EdgesOnCutPlane.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "surfaces/analytic/AxialSurface.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

FaceCorner::FaceCorner(Face const* face, Edge const* edgeOut, PlaneCutContext const& ctx)
    : m_face(face), m_ctx(&ctx), m_in{edgeOut->prev(face), 0.9}, m_out{edgeOut, 0.1} {
  edgeOut->getEndUV(edgeOut->getSide(face), /*end=*/0, m_uvOut);
  m_uvIn = m_uvOut;
  if (m_in.edge) m_in.edge->getEndUV(m_in.edge->getSide(face), /*end=*/1, m_uvIn);
}

bool FaceCorner::isSingular() const { return m_in.edge && m_face->getSurface()->isSingularPoint(m_uvOut); }

bool FaceCorner::isOnPlane() const {
  XYZ pnt;
  m_face->getSurface()->evaluate(m_uvOut, pnt);
  return std::abs(m_ctx->height(pnt)) < m_ctx->m_newGeom->getVertexTol();
}

bool FaceCorner::isBetweenEdgesInPlane() const {
  return m_ctx->m_edgesInCutPlane.count(m_in.edge) && m_ctx->m_edgesInCutPlane.count(m_out.edge);
}

EdgeRec const& FaceCorner::getRec(CornerEdge const& edge) const {
  // In a damaged ring the edge before the first one may lie behind a gap, to which no walk comes.
  static EdgeRec const notCut;
  auto const found = m_ctx->m_edgeRecs.find(edge.edge);
  return found == m_ctx->m_edgeRecs.end() ? notCut : found->second;
}

bool FaceCorner::isInKept() const { return prevEdgeEndOnCutPlane(&getRec(m_in), m_in.edge, m_face); }

bool FaceCorner::isOutKept() const { return nextEdgeStartOnCutPlane(&getRec(m_out), m_out.edge, m_face); }

void FaceCorner::appendCutPoints(Arr<UVCutPoint>* points) const {
  XYZ pnt;
  UV uvOnPlane;
  m_face->getSurface()->evaluate(m_uvOut, pnt);
  if (m_ctx->m_plane->projectPntToSurf(pnt, uvOnPlane, /*dist=*/nullptr)) return;
  Arr<EdgePntVec> lines;
  // None leave the vertex where the surface only touches the plane.
  if (findSurfIntDirs(m_face->getSurface(), m_uvOut, m_ctx->m_plane.get(), uvOnPlane, &lines)) return;
  if (lines.empty()) appendTouchedRuling(pnt, uvOnPlane, &lines);
  // The surface object of the face itself, for its envelope.
  Surface const* const surface = m_face->getOwnSurface();
  UV centre;
  if (surface->getCenterOfEnvelope(centre)) return;
  int const side = m_face->isPlanar() ? 1 : 0;
  Arr<UVCutPoint> found;
  for (EdgePntVec const& line : lines) {
    UV uv;
    surface->adjustUVForPeriodicities(line.m_pnt[0], uv);
    if (isInFace(uv - centre, m_uvIn - centre, m_uvOut - centre))
      found.append({UV(line.m_pnt[side]), UV(line.m_dir[side]), findSegEnd(line)});
  }
  // Between edges that go to different sides of the plane their number is odd, else even.
  bool const isOdd = found.size() % 2 != 0;
  if (isOdd != (isInKept() != isOutKept())) {
    if (found.empty() || lines.size() > 1) return;  // the plane touches the pole, within the tolerance
    // It touches a cone, where two lines have become one.
    UVCutPoint second = found[0];
    second.m_segEnd = 1 - second.m_segEnd;
    found.append(second);
  }
  points->appendAll(found);
}

// Where the plane passes by a cone from its apex on, but no farther from a ruling than the vertex tolerance.
void FaceCorner::appendTouchedRuling(XYZ const& apex, UV const& apexOnPlane, Arr<EdgePntVec>* lines) const {
  Surface const* const surface = m_face->getSurface();
  auto const* const axial = dynamic_cast<AxialSurface const*>(surface);
  XYZ alongEdge, aside;
  if (!axial || m_out.edge->numPnts() != 2 || m_out.edge->evalxyz(1, m_face, alongEdge, nullptr, nullptr)) return;
  alongEdge = alongEdge - apex;
  double const height = vecDot(alongEdge, axial->getAxis());
  vecDecompose(m_ctx->m_normal, axial->getAxis(), nullptr, aside);
  if (aside.unit()) return;
  double const radius = (alongEdge - axial->getAxis() * height).length();
  for (int const sense : {1, -1}) {
    XYZ const ruling = axial->getAxis() * height + aside * (sense * radius);
    UV uv, dirs[2];
    if (std::abs(vecDot(ruling, m_ctx->m_normal)) >= m_ctx->m_newGeom->getVertexTol() ||
        surface->projectPntToSurf(apex + ruling * 0.5, uv) || surface->projectVec(uv, ruling, dirs[0]) ||
        m_ctx->m_plane->projectVec(apexOnPlane, ruling, dirs[1])) {
      continue;
    }
    lines->extend().set(EdgePnt(UV(uv.u, m_uvOut.v), apexOnPlane), dirs[0], dirs[1]);
  }
}

bool FaceCorner::isInFace(UV const& line, UV const& in, UV const& out) const {
  // The collapsed side is walked on from the end of one edge to the start of the next; directions turn the other way.
  bool const isReversed = isFaceAgainstParameters(m_face) == isSingular();
  CornerEdge const &first = isReversed ? m_out : m_in, &second = isReversed ? m_in : m_out;
  switch (vecBetween2d(isReversed ? out : in, isReversed ? in : out, line, TENTH_DEGREE)) {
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
bool FaceCorner::liesInsideOf(CornerEdge const& bound) const {
  if (m_ctx->m_edgesInCutPlane.count(bound.edge)) {
    EdgeInPlane kind = EdgeInPlane::NotOfFace;
    return !classifyEdgeInPlane(bound.edge, m_face, m_ctx->m_normal, &kind) && kind == EdgeInPlane::Section;
  }
  XYZ pnt, dir, normal, intoFace;
  UV uv;
  if (bound.edge->evalxyz(bound.nearVertex, m_face, pnt, dir, /*d2=*/nullptr) ||
      bound.edge->evalUVAlongFaceLoop(bound.nearVertex, bound.edge->getSide(m_face), uv)) {
    return false;
  }
  m_face->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  vecCross(normal, dir, intoFace);
  // Between the vertex and that place the edge may cross the plane. What is kept up to the vertex tells its side there.
  bool isKept = m_ctx->height(pnt) <= 0;
  if (isInKept() || isOutKept()) isKept = &bound == &m_in ? isInKept() : isOutKept();
  // From the edge the face has to lead back to the plane.
  return isKept == (vecDot(intoFace, m_ctx->m_normal) > 0);
}

// The section starts here with the lines that leave along N x n.
int FaceCorner::findSegEnd(EdgePntVec const& line) const {
  XYZ dir, sectionDir, normal;
  UV const uvDir(line.m_dir[0]);
  (void)m_ctx->m_plane->evaluateVec(line.m_pnt[1], line.m_dir[1], dir);
  // An apex has no normal of its own.
  double const step = 1e-3 / std::max(vecLength2d(uvDir), DOUBLE_EPS);
  m_face->evaluate(UV(line.m_pnt[0]) + uvDir * step, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  vecCross(m_ctx->m_normal, normal, sectionDir);
  return vecDot(dir, sectionDir) > 0 ? 0 : 1;
}

void FaceCorner::removeCutPointsIfTouched(Arr<CutPoint>* cutPoints) const {
  if (!m_in.edge) return;  // an open loop starts here
  if (!isInKept() || !isOutKept()) return;
  UV uv, dirIn, dirOut, line;
  XYZ normal, section;
  if (m_in.edge->evalUVAlongFaceLoop(1, m_in.edge->getSide(m_face), uv, dirIn) ||
      m_out.edge->evalUVAlongFaceLoop(0, m_out.edge->getSide(m_face), uv, dirOut)) {
    return;
  }
  m_face->evaluate(uv, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, normal);
  vecCross(m_ctx->m_normal, normal, section);
  bool const isTangent = vecUnit(section) != ERR_SUCCESS;
  if (isTangent ? isSaddlePoint(*m_face->getSurface(), uv)
                : m_face->getSurface()->projectVec(uv, section, line) || isInFace(line, dirIn * -1, dirOut)) {
    return;
  }
  removePrevEdgeCutPoint(&getRec(m_in), m_in.edge, m_face, cutPoints);
  removeNextEdgeCutPoint(&getRec(m_out), m_out.edge, m_face, cutPoints);
}
