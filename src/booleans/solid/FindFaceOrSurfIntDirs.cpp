#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/FaceIntersectionDirections.h"
#include "intersection/DifferentialGeometry.h"
#include "intersection/PntOnEdge.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/EdgePredicates.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "intersection/surfaceSurface/TangencyPoint.h"
#include "intersection/surfaceSurface/TangentContactDirections.h"
#include "pictor/curves/AngleTol.h"
#include "pictor/curves/Tolerances.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/analytic/CylSurf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "findFaceOrSurfIntDirs";

namespace {

// How a direction meets the boundary of one face.
struct DirAtBoundary {
  EntersFaceType type = EFT_ENTERS;
  Edge const* edge = nullptr;  // the one along which the direction runs
  double param = 0;            // of the point on it
};

// A boundary edge that leaves the point in the same direction as the intersection curve.
struct EdgeAlongCurve {
  Edge const* edge;
  double param;
  EntersFaceType type;  // EFT_ALONG_OUT_EDGE or EFT_ALONG_IN_EDGE
};

// Two surfaces and the point that they share; on one side or both it may lie on the boundary of a face.
class FaceIntDirFinder {
 public:
  FaceIntDirFinder(FaceOrSurfPnt const (&sides)[2], TessEpsCntrl const& tols) : m_sides(sides), m_tols(tols) {}

  Err init() {
    for (int s = 0; s < 2; ++s) {
      FaceOrSurfPnt const& side = m_sides[s];
      if (!side.m_pFace == !side.m_pSurface || !side.m_uv == !side.m_pntOnBndEdge) return failForInput();
      m_surfs[s] = side.m_pFace ? side.m_pFace->getSurface() : side.m_pSurface;
      if (!m_surfs[s]) return failForInput();
      m_uvs[s] = side.m_uv;
      if (!side.m_pntOnBndEdge) continue;

      if (!side.m_pFace) return failForInput();
      if (!side.m_pntOnBndEdge->m_pEdge) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Null edge.");
      int const sideOfFace = getSideOfFace(side.m_pntOnBndEdge->m_pEdge, side.m_pFace);
      if (sideOfFace < 0) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Inconsistent input for findFaceOrSurfIntDirs.");
      m_uvs[s] = side.m_pntOnBndEdge->m_edgePnt[sideOfFace];
    }
    return ERR_SUCCESS;
  }
  static Err failForInput() { return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findFaceOrSurfIntDirs."); }

  // Of the surfaces, whatever the faces.
  Err findSurfaceDirs(bool allowDegenerate, Arr<EdgePntVec>* dirs, Arr<double[3]>* spaceDirs) const {
    EdgePnt const pnt = findCrossingOfCylinders();
    Err const err = findSurfIntDirs(m_surfs[0], pnt[0], m_surfs[1], pnt[1], dirs, spaceDirs);
    if (err != ERR_SINGULAR) return err ? ERR_FAILURE : ERR_SUCCESS;
    if (!allowDegenerate) return ERR_SINGULAR;
    return findDegenSurfIntDirs(m_surfs[0], m_uvs[0], m_surfs[1], m_uvs[1], m_tols, dirs, spaceDirs) ? ERR_SINGULAR
                                                                                                     : ERR_SUCCESS;
  }

  // Whether the direction stays on both faces.
  Err staysOnFaces(EdgePntVec const& dir, bool* stays, EntersFacePair& types) const {
    *stays = false;
    DirAtBoundary contacts[2];
    for (int s = 0; s < 2; ++s) {
      if (!m_sides[s].m_pntOnBndEdge) continue;
      DirAtBoundary& contact = contacts[s];
      if (dirEntersFace(m_sides[s].m_pFace, dir.m_pnt[s], dir.m_dir[s], *m_sides[s].m_pntOnBndEdge, m_tols,
                        &contact.type, &contact.edge, &contact.param)) {
        return ERR_FAILURE;
      }
      if (contact.type == EFT_DOES_NOT_ENTER) return ERR_SUCCESS;
    }
    for (int s = 0; s < 2; ++s) {
      bool bendsOut = false;
      if (needsCurvatures(s, contacts[s]) && bendsOutOfFace(dir, s, contacts[s], &bendsOut)) return ERR_FAILURE;
      if (bendsOut) return ERR_SUCCESS;
      types[s] = contacts[s].type;
    }
    *stays = true;
    return ERR_SUCCESS;
  }

 private:
  // Where two branches cross beside the point, as those of a sloped rail and a post of its radius, or the point itself. A trace
  // away from there they seem to run past each other.
  EdgePnt findCrossingOfCylinders() const {
    EdgePnt const pnt(m_uvs[0], m_uvs[1]);
    if (m_tols.getType() < FINE_ANGLES || !surfaceCast<CylSurf>(m_surfs[0]) || !surfaceCast<CylSurf>(m_surfs[1]))
      return pnt;
    bool isFound, isClinging;
    EdgePnt crossing;
    double dist;
    Err const err = locateNearbyTangencyPoint(m_surfs[0], m_surfs[1], pnt[0], pnt[1], m_tols, &isFound, &isClinging,
                                              &crossing, /*pTangencyPnt=*/nullptr, &dist, /*pGap=*/nullptr);
    return !err && isFound && !isClinging && dist < m_tols.getVertexEps() / 10 ? crossing : pnt;
  }

  // Only along the boundary, and not for straight lines.
  bool needsCurvatures(int s, DirAtBoundary const& contact) const {
    if (contact.type == EFT_ENTERS || m_surfs[s]->isSingularPoint(m_uvs[s])) return false;
    if (contact.type == EFT_ALONG_CUSP) return true;
    bool const arePlanes = m_surfs[0]->surfaceType() == SURF_TYPE_PLANE && m_surfs[1]->surfaceType() == SURF_TYPE_PLANE;
    return !(arePlanes && contact.edge && contact.edge->numPnts() == 2);
  }

  // Whether the intersection curve, which starts along the boundary of the face of a side, bends away from the face there.
  // What can't be compared doesn't bend.
  Err bendsOutOfFace(EdgePntVec const& dir, int s, DirAtBoundary const& contact, bool* bendsOut) const {
    *bendsOut = false;
    if (!contact.edge) return A_FAIL(ERR_SUCCESS, 8, "pBndEdge is unset.");
    Face const* const face = m_sides[s].m_pFace;
    Arr<EdgeAlongCurve> edges;
    bool isWideCusp = false;
    if (contact.type == EFT_ALONG_CUSP) {
      if (Err const err = findCuspEdges(face, contact, &edges, &isWideCusp)) return err;
    } else {
      edges.append({contact.edge, contact.param, contact.type});
    }

    bool hasCurveCurvature = false;
    double curveCurvature = 0;
    int numPassed = 0;
    for (EdgeAlongCurve const& along : edges) {
      int const side = getSideOfFace(along.edge, face);
      if (side < 0) return A_FAIL(ERR_SUCCESS, 8, "dirEntersFace returned an invalid pBndEdge.");
      if (Face const* const beyond = along.edge->getFace(1 - side)) {
        if (!beyond->getSurface()) return A_FAIL(ERR_FAILURE, 5, "Face has no surface.");
        if (liesOnOtherSurface(beyond, s)) continue;
      }
      if (!hasCurveCurvature) {
        if (computeCurvatureOfSurfInt(m_surfs[0], m_surfs[1], dir, m_tols, /*curvature=*/nullptr,
                                      s == 0 ? &curveCurvature : nullptr, s == 1 ? &curveCurvature : nullptr)) {
          return A_FAIL(ERR_SUCCESS, 5, "2nd-order analysis of intersection direction failed, using 1st-order result.");
        }
        if (face->isNormalFlipped()) curveCurvature = -curveCurvature;
        hasCurveCurvature = true;
      }
      double edgeCurvature;
      if (computeEdgeCurvature(along, face, side, dir.m_pnt[s], &edgeCurvature)) {
        return A_FAIL(ERR_SUCCESS, 8,
                      "Cannot compute geodesic curvature of edge; using 1st-order intersection direction.");
      }

      // The face lies to the left of its loop, so to the right when the edge is followed backwards.
      double const towardsFace = (curveCurvature - edgeCurvature) * (along.type == EFT_ALONG_IN_EDGE ? -1 : 1);
      if (!(towardsFace < -TENTH_DEGREE)) continue;
      if (isWideCusp) {
        ++numPassed;
      } else if (!followsIntersection(along.edge, s)) {
        *bendsOut = true;
        return ERR_SUCCESS;
      }
    }
    // A wide cusp lies all around the two edges, except between them.
    *bendsOut = isWideCusp && numPassed == 2;
    return ERR_SUCCESS;
  }

  // The two edges that leave a corner in one direction. None when they can't be compared.
  Err findCuspEdges(Face const* face, DirAtBoundary const& contact, Arr<EdgeAlongCurve>* edges, bool* isWide) const {
    Edge const* const edge = contact.edge;
    WhichEnd const end = isEndpointOfEdge(contact.param, edge, m_tols.getVertexEps());
    if (end == NOT_AN_ENDPOINT) return A_FAIL(ERR_SUCCESS, 8, "Expected to be at end of edge.");
    int const side = getSideOfFace(edge, face);
    if (side < 0) return A_FAIL(ERR_SUCCESS, 8, "Inconsistency in findFaceOrSurfIntDirs.");
    bool const arrives = edgeRunsWithLoop(edge, side) == (end == END_OF_EDGE);
    Edge const* const neighbour = arrives ? edge->next(face) : edge->prev(face);

    Edge const* const arriving = arrives ? edge : neighbour;
    if (!arriving)
      return A_FAIL(ERR_SUCCESS, 5, "pInEdge was not set for cusp analysis; 1st-order intersection direction");
    bool isThin;
    if (cuspIsThin(face, arriving, m_tols, &isThin))
      return A_FAIL(ERR_SUCCESS, 5, "Cannot analyze intersection direction at cusp; 1st-order intersection direction");
    if (!neighbour) return A_FAIL(ERR_FAILURE, 5, "pBndEdgeForFace was not set correctly.");
    *isWide = !isThin;

    bool const neighbourRunsWithLoop = edgeRunsWithLoop(neighbour, getSideOfFace(neighbour, face));
    double const neighbourParam = neighbourRunsWithLoop == arrives ? 0 : 1;
    edges->append({edge, contact.param, arrives ? EFT_ALONG_IN_EDGE : EFT_ALONG_OUT_EDGE});
    edges->append({neighbour, neighbourParam, arrives ? EFT_ALONG_OUT_EDGE : EFT_ALONG_IN_EDGE});
    return ERR_SUCCESS;
  }

  bool liesOnOtherSurface(Face const* face, int s) const {
    return surfacesAreCoincident(face->getSurface(), m_surfs[1 - s], /*pTrf=*/nullptr, /*pFoundTransform=*/nullptr,
                                 /*pTrfUV2ToUV1=*/nullptr, /*pOrientationsAgree=*/nullptr, &m_tols);
  }

  // On the face, in the direction in which the edge leaves the point.
  Err computeEdgeCurvature(EdgeAlongCurve const& along, Face const* face, int side, double const* uv,
                           double* curvature) const {
    if (computeRefinedEdgeCurvature(along, face, side, uv, curvature) &&
        along.edge->computeGeodesicCurvature(side, along.param, curvature)) {
      return ERR_FAILURE;
    }
    if (edgeRunsWithLoop(along.edge, side) == (along.type == EFT_ALONG_IN_EDGE)) *curvature = -*curvature;
    return ERR_SUCCESS;
  }

  Err computeRefinedEdgeCurvature(EdgeAlongCurve const& along, Face const* face, int side, double const* uv,
                                  double* curvature) const {
    Face const* const beyond = along.edge->getFace(1 - side);
    if (!beyond) return ERR_FAILURE;
    XYZ xyz;
    face->evaluate(uv, xyz);
    EdgePnt pnt;
    pnt.set(side, uv);
    if (Err const err = beyond->projectPntToSurf(xyz, pnt[1 - side])) return err;
    return along.edge->computeRefinedGeodesicCurvature(side, along.param, pnt, m_tols, curvature,
                                                       /*usedFallback=*/nullptr);
  }

  bool followsIntersection(Edge const* edge, int s) const {
    bool lies;
    if (edgeLiesAtIntCurve(edge, m_surfs[1 - s], m_surfs[s], &m_tols, &lies)) {
      return A_FAIL(false, 5,
                    "Cannot determine if boundary edge is coincident with intersection curve; assuming it isn't and "
                    "proceeding.");
    }
    return lies;
  }

  FaceOrSurfPnt const (&m_sides)[2];
  TessEpsCntrl const& m_tols;
  Surface const* m_surfs[2] = {nullptr, nullptr};
  double const* m_uvs[2] = {nullptr, nullptr};
};

}

Err findFaceOrSurfIntDirs(FaceOrSurfPnt const (&sides)[2], bool append, TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs,
                          Arr<double[3]>* spaceDirs, Arr<EntersFacePair>* entries, bool allowDegenerate) {
  if (!append) {
    if (dirs) dirs->clear();
    if (spaceDirs) spaceDirs->clear();
    if (entries) entries->clear();
  }
  if (!dirs && !spaceDirs) return FaceIntDirFinder::failForInput();
  FaceIntDirFinder finder(sides, tols);
  if (Err const err = finder.init()) return err;
  Arr<EdgePntVec> surfaceDirs;
  Arr<double[3]> surfaceSpaceDirs;
  if (Err const err = finder.findSurfaceDirs(allowDegenerate, &surfaceDirs, spaceDirs ? &surfaceSpaceDirs : nullptr))
    return err;
  for (int i = 0; i < surfaceDirs.size(); ++i) {
    bool stays;
    EntersFacePair types = {EFT_ENTERS, EFT_ENTERS};
    if (finder.staysOnFaces(surfaceDirs[i], &stays, types)) return ERR_FAILURE;
    if (!stays) continue;
    if (dirs) dirs->append(surfaceDirs[i]);
    if (spaceDirs) spaceDirs->append(surfaceSpaceDirs[i]);
    if (entries) entries->append(types);
  }
  return ERR_SUCCESS;
}

Err findDegenSurfIntDirs(Surface const* surf0, double const* uv0, Surface const* surf1, double const* uv1,
                         TessEpsCntrl const& tols, Arr<EdgePntVec>* dirs, Arr<double[3]>* spaceDirs) {
  if (dirs) dirs->clear();
  if (spaceDirs) spaceDirs->clear();
  if (!surf0 || !uv0 || !surf1 || !uv1 || !dirs)
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for findDegenSurfIntDirs.");
  XYZ pnts[2], normals[2];
  surf0->evaluate(uv0, pnts[0], nullptr, nullptr, normals[0]);
  surf1->evaluate(uv1, pnts[1], nullptr, nullptr, normals[1]);
  if (vecDist(pnts[0], pnts[1]) > tols.getVertexEps())
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Input points do not coincide.");
  if (!areSurfacesTangent({{surf0, uv0}, {surf1, uv1}}, normals[0], normals[1]))
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Surfaces are not sufficiently tangential.");

  double curvatures[2];
  UV principalDirs[2];
  if (computePrincipalCurvatures(surf0, uv0, curvatures, principalDirs)) return ERR_FAILURE;
  for (UV const& principalDir : principalDirs) {
    for (double sign : {1.0, -1.0}) {
      UV const dir0 = principalDir * sign;
      XYZ spaceDir;
      UV dir1;
      if (surf0->evaluateVec(uv0, dir0, spaceDir)) return ERR_FAILURE;
      if (surf1->projectVec(uv1, spaceDir, dir1))
        return A_FAIL(ERR_FAILURE, 5, "findDegenSurfIntDirs cannot project vector.");
      dirs->extend().set(EdgePnt(uv0, uv1), dir0, dir1);
      if (!spaceDirs) continue;
      if (spaceDir.unit()) return A_FAIL(ERR_FAILURE, 5, "Zero intersection direction vector at a degenerate point.");
      spaceDirs->append(spaceDir);
    }
  }
  return ERR_SUCCESS;
}
