// From the cut points of a face to its section edges.
#include <cmath>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "geomops/planeCut/CrossSectionEdges.h"
#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "intersection/surfaceSurface/SurfaceIntersectionDirections.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "GeomXSec";

namespace {

// Expresses cut points in the parameters in which the sections of the face are built.
class CutPointConverter {
 public:
  CutPointConverter(Face const* face, PlaneCutContext const& ctx)
      : m_face(face),
        m_cutFace(ctx.m_cutFace),
        m_normal(ctx.m_normal),
        m_isPlanar(face->isPlanar()),
        m_paramFace(m_isPlanar ? ctx.m_cutFace : face) {}

  Err appendTo(Arr<UVCutPoint>& points, CutPoint const& cutPoint) const {
    UVCutPoint point;
    point.m_segEnd = cutPoint.getSegEnd(m_face);
    if (cutPoint.isOfEdgeInCutPlane()) {
      if (cutPoint.getUVForEdgeInCutPlane(m_isPlanar, m_paramFace, point.m_uv, point.m_uvDir)) {
        return A_FAIL(ERR_FAILURE, 5,
                      "Failed to compute uv and uvDir of the cut point which is for the edge in the cut plane.");
      }
      if (point.m_segEnd == 0) point.m_uvDir = point.m_uvDir * -1;
    } else {
      UV uvOnFace;
      cutPoint.getUVOnFace(m_face, uvOnFace);
      if (m_face->getSurface()->isSingularPoint(uvOnFace)) return ERR_SUCCESS;
      cutPoint.getUVOnFace(m_paramFace, point.m_uv);
      if (m_isPlanar) point.m_vertexOnFace = uvOnFace;
      if (findSectionDir(cutPoint, uvOnFace, point)) return ERR_FAILURE;
    }
    points.append(point);
    return ERR_SUCCESS;
  }

 private:
  Err findSectionDir(CutPoint const& cutPoint, UV const& uvOnFace, UVCutPoint& point) const {
    XYZ faceNormal, dir;
    m_face->evaluate(uvOnFace, /*pnt=*/nullptr, /*d1=*/nullptr, /*d2=*/nullptr, faceNormal);
    vecCross(m_normal, faceNormal, dir);
    if (vecUnit(dir) == ERR_SUCCESS) return m_paramFace->getSurface()->projectVec(point.m_uv, dir, point.m_uvDir);

    if (m_isPlanar) {
      return A_FAIL(ERR_FAILURE, 5, "Bad incoming geometry: cut plane intersected an edge of a parallel face");
    }
    UV uvOnCutFace;
    cutPoint.getUVOnFace(m_cutFace, uvOnCutFace);
    Arr<EdgePntVec> lines;
    if (findSurfIntDirs(m_face->getSurface(), point.m_uv, m_cutFace->getSurface(), uvOnCutFace, &lines) ||
        lines.empty())
      return ERR_FAILURE;
    point.m_uvDir = UV(findFirstBesideEdge(lines, cutPoint, faceNormal).m_dir[0]);
    return ERR_SUCCESS;
  }

  // Where the plane touches a saddle, several lines leave the vertex. The section is the first that comes after the kept edge
  // when one turns into the face.
  EdgePntVec const& findFirstBesideEdge(Arr<EdgePntVec> const& lines, CutPoint const& cutPoint,
                                        XYZ const& faceNormal) const {
    Edge const* const edge = cutPoint.getEdge();
    bool const endsHere = edge->runsWithLoop(edge->getSide(m_face)) == (cutPoint.getEnd() == 1);
    XYZ alongEdge, intoFace, dir;
    (void)edge->evalxyz(endsHere ? 1 : 0, m_face, /*xyz=*/nullptr, alongEdge, /*d2=*/nullptr);
    vecCross(faceNormal, alongEdge, intoFace);
    if (endsHere) alongEdge = -alongEdge;
    EdgePntVec const* first = &lines[0];
    double least = TWO_PI;
    for (EdgePntVec const& line : lines) {
      (void)m_cutFace->getSurface()->evaluateVec(line.m_pnt[1], line.m_dir[1], dir);
      double turn = std::atan2(vecDot(dir, intoFace), vecDot(dir, alongEdge));
      if (turn < -TENTH_DEGREE) turn += TWO_PI;
      if (turn >= least) continue;
      first = &line;
      least = turn;
    }
    return *first;
  }

  Face const *m_face, *m_cutFace;
  XYZ m_normal;
  bool m_isPlanar;
  Face const* m_paramFace;
};

bool isOnSomeEdge(UV const& uv, Face const* face, Arr<Edge*> const& edges) {
  double const vertexTol = TessEpsCntrl().getVertexEps();
  for (int i = edges.size() - 1; i >= 0; --i) {
    double t = 0.5, dist = 0.1;
    if (edges[i]->projectUVPnt(face, uv, &t, &dist, /*cache=*/nullptr) == ERR_SUCCESS && t >= DOUBLE_EPS &&
        t <= 0.999999999 && dist < vertexTol) {
      return true;
    }
  }
  return false;
}

}

Err makeCrossSectionEdgesForFace(Face* face, Arr<CutPoint>* cutPoints, PlaneCutContext* ctx,
                                 Arr<UVCutPoint>* sectionPoints, Arr<Edge*>* newEdges, Arr<double[2]>* innerUVs,
                                 Arr<double[2]>* innerDirs, CutWithPlaneOptions const* options) {
  Arr<UVCutPoint> points;
  CutPointConverter const converter(face, *ctx);
  for (CutPoint const& cutPoint : *cutPoints)
    if (converter.appendTo(points, cutPoint)) return ERR_FAILURE;
  points.appendAll(*sectionPoints);
  if (Err const err = makeCrossSectionEdges(face, &points, ctx, newEdges, options)) return err;

  if (innerUVs->empty() || innerDirs->size() != innerUVs->size()) return ERR_SUCCESS;
  points.clear();
  for (int i = 0; i < innerUVs->size(); ++i) {
    UV const uv((*innerUVs)[i]), dir((*innerDirs)[i]);
    if (isOnSomeEdge(uv, face, *newEdges)) continue;
    points.append({uv, dir, /*m_segEnd=*/0});
    points.append({uv, dir * -1, /*m_segEnd=*/1});
  }
  // These may always shrink to a point.
  CutWithPlaneOptions closedOptions;
  closedOptions.setCutPlaneEdgesForTwoSidedFace(options->getCutPlaneEdgesForTwoSidedFace());
  return makeCrossSectionEdges(face, &points, ctx, newEdges, &closedOptions);
}
