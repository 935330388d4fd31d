// Tangencies inside boundary edges that lie in the surface.
#include <algorithm>
#include <initializer_list>

#include "basalt/Solvers.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/faceSurface/BoundaryPntArrays.h"
#include "intersection/faceSurface/IntersectFaceBoundaryWithSurface.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

// Vanishes where the normals of face and surface are parallel, and changes its sign where the surface passes through the
// tangent plane of the face.
class IsolatedTangencyFinder : public BracketedRoot {
 public:
  IsolatedTangencyFinder(Edge const& edge, Face const& face, int side, Surface const& surface, double vertexEps)
      : m_edge(edge), m_face(face), m_side(side), m_surface(surface), m_vertexEps(vertexEps) {}

  // The edge lies in both surfaces, so both normals are perpendicular to its tangent, and the
  // volume measures how far one is turned against the other about it. With tangent (1, 0, 0) and
  // face normal (0, 0, 1), the surface normals (0, 0.6, 0.8) and (0, -0.6, 0.8) give values of
  // size 0.6 with opposite signs; a root lies between them.
  Err f(double t, double* value) override {
    *value = UNSET_DOUBLE;
    EdgePnt edgePnt;
    EdgePntVec dirs;
    if (m_edge.evalUV(t, &edgePnt) || evalUVDirsOfBoundaryEdge(m_edge, t, edgePnt, &dirs)) return ERR_FAILURE;
    XYZ pnt, faceNormal, tangent, surfaceNormal;
    m_face.evaluate(edgePnt[m_side], pnt, nullptr, nullptr, faceNormal);
    // Takes the direction of the edge from the parameters of the face into space. At unit length,
    // the speed of the parametrization has no influence on the value.
    if (m_face.getSurface()->evaluateVec(edgePnt[m_side], dirs.m_dir[m_side], tangent) || tangent.unit())
      return ERR_FAILURE;

    UV uv;
    double dist;
    if (m_surface.projectPntToSurf(pnt, uv, &dist)) return ERR_FAILURE;
    // Farther away, the normal would belong to a place that has nothing to do with the edge.
    if (dist >= m_vertexEps) return A_FAIL(ERR_FAILURE, 5, "Expected point to lie on surface.");
    m_surface.evaluate(uv, nullptr, nullptr, nullptr, surfaceNormal);
    *value = vecVolume(faceNormal, surfaceNormal, tangent);
    return ERR_SUCCESS;
  }

 private:
  Edge const& m_edge;
  Face const& m_face;
  int m_side;
  Surface const& m_surface;
  double m_vertexEps;
};

bool isAnyOf(SurfaceType type, std::initializer_list<SurfaceType> types) {
  return std::find(types.begin(), types.end(), type) != types.end();
}

// Where the surfaces can't be tangent at one point of a common curve only.
Err mayHaveIsolatedTangencies(Surface const& faceSurface, Surface const& surface, TessEpsCntrl const& tols, bool* may) {
  *may = false;
  SurfaceType const faceType = faceSurface.surfaceType(), type = surface.surfaceType();
  // Two planes have the same normals everywhere, and a plane that touches a cylinder or cone does
  // so along a whole straight line. Neither leaves a single point of tangency.
  if (faceType == SURF_TYPE_PLANE && isAnyOf(type, {SURF_TYPE_PLANE, SURF_TYPE_CYLSURF, SURF_TYPE_CONESURF}))
    return ERR_SUCCESS;
  if (isAnyOf(faceType, {SURF_TYPE_CYLSURF, SURF_TYPE_CONESURF}) && type == SURF_TYPE_PLANE) return ERR_SUCCESS;
  // Coincident surfaces are tangent everywhere, so no point stands out. The test follows the
  // cheaper ones by type.
  if (surfacesAreCoincident(&faceSurface, &surface, /*pTrf=*/nullptr, /*pFoundTransform=*/nullptr,
                            /*pTrfUV2ToUV1=*/nullptr, /*pOrientationsAgree=*/nullptr, &tols)) {
    return ERR_SUCCESS;
  }

  bool const isFaceRuled = faceType == SURF_TYPE_RULEDSURF;
  if ((isFaceRuled && type == SURF_TYPE_PLANE) || (faceType == SURF_TYPE_PLANE && type == SURF_TYPE_RULEDSURF)) {
    // Either of the two may be the ruled one.
    auto const* const ruled = surfaceCast<RuledSurf>(isFaceRuled ? &faceSurface : &surface);
    if (!ruled) return A_FAIL(ERR_FAILURE, 5, "Inconsistency between surfaceType and downcast.");
    RuledSurf::RuledSurfGeomType const geomType = ruled->getGeomType();
    if (geomType == RuledSurf::RuledSurfBad || geomType == RuledSurf::RuledSurfSingular)
      return A_FAIL(ERR_FAILURE, 5, "Invalid RuledSurf.");
    // Only ruled surfaces of the general kind go on to the search against a plane. Pairs that no
    // test here rules out are searched too.
    if (geomType != RuledSurf::RuledSurfOther) return ERR_SUCCESS;
  }
  *may = true;
  return ERR_SUCCESS;
}

}

Err evalUVDirsOfBoundaryEdge(Edge const& edge, double t, EdgePnt const& pnt, EdgePntVec* dirs) {
  // If the refined directions can't be had, the plain ones of evalUV take their place. It is an
  // error only when both fail.
  return edge.evalRefinedUVDirs(t, pnt, dirs, /*keepChordDir=*/false) ? edge.evalUV(t, /*pnt=*/nullptr, &dirs->m_dir)
                                                                      : ERR_SUCCESS;
}

Err findIsolatedTangenciesInsideCoincEdge(Edge const* edge, Face const* face, Surface const* surface,
                                          TessEpsCntrl const& tols, Arr<double>* edgeParams, Arr<EdgePnt>* edgePnts,
                                          Arr<double[2]>* surfUVs, bool append) {
  // Done before the arguments are checked, so without `append` even a refused call empties the
  // arrays it was given.
  if (!append) {
    if (edgeParams) edgeParams->clear();
    if (edgePnts) edgePnts->clear();
    if (surfUVs) surfUVs->clear();
  }
  if (!edge || !face || !surface || !edgeParams || !edgePnts || !surfUVs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findIsolatedTangenciesInsideCoincEdge.");
  if (!face->getSurface()) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null surface.");
  bool may;
  if (Err const err = mayHaveIsolatedTangencies(*face->getSurface(), *surface, tols, &may)) return err;
  if (!may) return ERR_SUCCESS;

  int const side = getSideOfFace(edge, face);
  if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Invalid input for IsolatedTangencyFinder constructor.");
  double const vertexEps = tols.getVertexEps();
  // 0 is an end of the edge. If solve returns ERR_BAD_ARGUMENTS and leaves the root alone, the
  // endpoint test below ends the search without a point and without an error.
  double root = 0;
  Err const err = IsolatedTangencyFinder(*edge, *face, side, *surface, vertexEps).solve(0, 1, &root);
  if (err && err != ERR_BAD_ARGUMENTS) return ERR_FAILURE;
  if (isEndpointOfEdge(root, edge, vertexEps) != NOT_AN_ENDPOINT) return ERR_SUCCESS;

  EdgePnt edgePnt;
  XYZ xyz;
  UV uv;
  double dist;
  if (edge->evalUV(root, &edgePnt) || edge->evalxyz(root, xyz, nullptr, nullptr) ||
      surface->projectPntToSurf(xyz, uv, &dist)) {
    return ERR_FAILURE;
  }
  // The finder tested points evaluated on the face; this one comes from the curve of the edge and
  // is tested itself.
  if (dist >= vertexEps) return A_FAIL(ERR_FAILURE, 5, "Expected point to lie on surface.");
  // Appended only when nothing can fail any more, so the three arrays grow together.
  // intersectBoundaryEdge relies on this when it adds edge and point in space for each new
  // parameter.
  edgeParams->append(root);
  edgePnts->append(edgePnt);
  surfUVs->append(uv);
  return ERR_SUCCESS;
}
