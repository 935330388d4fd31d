// Whether two bodies meet, told without a Boolean where that is possible.
#include "basalt/Geometry.h"
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/AreSolidsDisjoint.h"
#include "booleans/solid/BooleanController.h"
#include "booleans/solid/BooleanSwitches.h"
#include "booleans/solid/EdgeFaceIntPnt.h"
#include "booleans/solid/IntersectEdgeWithFace.h"
#include "booleans/solid/PiercesFace.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "surfaces/Surface.h"
#include "topology/SortByTag.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "BooleanController";

static bool isValid(Geometry const& geom, bool isOpen, bool isInverted) {
  return geom.debugValidate(isOpen ? GVT_OPEN_SHELL : isInverted ? GVT_VOID : GVT_SOLID);
}

Err BooleanController::areGeomsDisjoint(bool touchingIsNotDisjoint, bool* areDisjoint) {
  if (!areDisjoint) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for BooleanController::areGeomsDisjoint.");
  *areDisjoint = true;
  if (m_geomOpen[0] && m_geomOpen[1])
    return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Intersection check of two open geometries is not supported.");
  if (DebugModes::ValidateBooleans.isSet()) {
    if (!m_geomEmpty[0] && !isValid(*m_pGeom0, m_geomOpen[0], m_bGeom0Inverted))
      return A_FAIL(ERR_FAILURE, 8, "First input operand for Boolean operation has invalid geometry/topology.");
    if (!m_pConstGeom1) return A_FAIL(ERR_FAILURE, 5, "pGeom1 is null");
    if (!m_geomEmpty[1] && !isValid(*m_pConstGeom1, m_geomOpen[1], m_bGeom1Inverted))
      return A_FAIL(ERR_FAILURE, 8, "Second input operand for Boolean operation has invalid geometry/topology.");
  }
  if (m_geomEmpty[0] || m_geomEmpty[1]) return ERR_SUCCESS;

  bool areCrossing;
  if (findNearbyGeom1Faces() || findVertices(/*transverseTest=*/true, &areCrossing)) return ERR_FAILURE;
  if (areCrossing) {
    *areDisjoint = false;
    return ERR_SUCCESS;
  }
  return areSolidsDisjointSlow(m_pGeom0, m_pConstGeom1, m_bGeom0Inverted, m_bGeom1Inverted, touchingIsNotDisjoint,
                               areDisjoint, m_handleNonManifoldConditions)
             ? ERR_FAILURE
             : ERR_SUCCESS;
}

Err BooleanController::findNearbyGeom1Faces() {
  if (!m_pConstGeom1) return A_FAIL(ERR_FAILURE, 5, "m_pConstGeom1 is null");
  if (m_pGeom0->getNearbyFaces(m_pConstGeom1, m_nearbyGeom1Faces, &m_faceOutlines, &m_edgeOutlines,
                               /*loopOutlines=*/nullptr, &m_outlines[0], &m_outlines[1], /*nearbyOutline=*/nullptr))
    return ERR_FAILURE;
  if (m_geomOpen[1]) m_outlines[1] = getEverywhere();
  sortByTag(m_nearbyGeom1Faces.begin(), m_nearbyGeom1Faces.end());
  return m_pGeom0->computeBBoxes(nullptr, nullptr, &m_edgeOutlines, nullptr, /*keepEntries=*/true);
}

Err BooleanController::findIntersectionOrContainment(bool* areIntersecting, bool* isDecided, bool checkTransverse) {
  *areIntersecting = false;
  *isDecided = true;
  if (findNearbyGeom1Faces()) return ERR_FAILURE;
  if (m_outlines[0].isEmpty() || m_outlines[1].isEmpty() ||
      !m_outlines[0].intersects(m_outlines[1], m_pTessEpsCntrl->getVertexEps()))
    return ERR_SUCCESS;

  bool isTransverse = false;
  if (findEdgeFaceIntersection(areIntersecting, checkTransverse ? &isTransverse : nullptr)) return ERR_FAILURE;
  if (*areIntersecting) {
    // Solids whose edges and faces only touch may have nothing in common.
    *isDecided = isTransverse || !checkTransverse || m_geomOpen[0] || m_geomOpen[1];
    return ERR_SUCCESS;
  }

  // No boundary meets the other: a piece lies wholly inside or outside.
  for (int operand : {0, 1}) {
    if (m_geomOpen[1 - operand]) continue;
    for (Face const* face : getQueriedFaces(operand)) {
      // The walk starts at the first edge of the first loop that has one. Nothing is changed.
      Edge* const edge = const_cast<Edge*>(ConstEdgeLoopIter(face).data());
      if (!edge) continue;
      bool isOutside;
      if (discardContainmentCheck(edge, operand, &isOutside)) {
        A_WARN(8, "discardContainmentCheck failed");
      } else if (!isOutside) {
        *areIntersecting = true;
        return ERR_SUCCESS;
      }
    }
  }
  return ERR_SUCCESS;
}

Arr<Face const*> BooleanController::getQueriedFaces(int operand) const {
  if (operand == 1 && m_mode == BcoQuery) return m_nearbyGeom1Faces;
  Arr<Face const*> faces;
  for (Face const* face : operand == 0 ? m_geom0Faces : m_geom1Faces) faces.append(face);
  return faces;
}

Err BooleanController::findEdgeFaceIntersection(bool* found, bool* isTransverse) {
  if (!found) return ERR_BAD_ARGUMENTS;
  *found = false;
  if (isTransverse) *isTransverse = false;
  for (int operand : {0, 1}) {
    Arr<Edge*> edges;
    collectGeomEdges(operand, edges);
    Arr<Face const*> const faces = getQueriedFaces(1 - operand);
    for (Edge const* edge : edges) {
      Outline const edgeBox = m_edgeOutlines[edge];
      if (edgeBox.isEmpty()) {
        A_WARN(8, "Edge has uncomputed Bbox");
        continue;
      }
      for (Face const* face : faces) {
        Outline const& faceBox = m_faceOutlines[face];
        if (faceBox.isEmpty()) {
          A_WARN(8, "Face has uncomputed Bbox");
          continue;
        }
        if (!edgeBox.intersects(faceBox, DOUBLE_EPS)) continue;
        Arr<ConstEdgeFaceIntPnt> pnts;
        CompareSetResult result;
        if (intersectEdgeWithFace(edge, face, *m_pTessEpsCntrl, &result, &pnts) || pnts.empty()) continue;
        *found = true;
        if (!isTransverse) return ERR_SUCCESS;
        if (findTransverseInteriorIntersection(&pnts, *m_pTessEpsCntrl)) {
          *isTransverse = true;
          return ERR_SUCCESS;
        }
      }
    }
  }
  return ERR_SUCCESS;
}

// The direction of the edge, of any length, as seen from one of its faces.
static Err getTangent(PntOnConstEdge const& pnt, XYZ* tangent) {
  EdgePntVec dirs;
  if (Err const err = pnt.m_pEdge->evalRefinedUVDirs(pnt.m_edgeParam, pnt.m_edgePnt, &dirs, /*keepChordDir=*/false))
    return err;
  int const side = pnt.m_pEdge->getFace(0) ? 0 : 1;
  Face const* const face = pnt.m_pEdge->getFace(side);
  if (!face || !face->getSurface()) return A_FAIL(ERR_FAILURE, 8, "Edge has no faces or null surface");
  return face->getSurface()->evaluateVec(dirs.m_pnt[side], dirs.m_dir[side], *tangent);
}

bool BooleanController::findTransverseInteriorIntersection(Arr<ConstEdgeFaceIntPnt> const* pnts,
                                                           TessEpsCntrl const& tols) {
  if (!pnts) return A_FAIL(false, 8, "Invalid input for findTransverseInteriorIntersection.");
  for (ConstEdgeFaceIntPnt const& pnt : *pnts) {
    Edge const* const edge = pnt.m_pntOnEdge.m_pEdge;
    if (!pnt.m_pFace || !edge) {
      A_WARN(8, "Null face or edge.");
      continue;
    }
    Surface const* const surface = pnt.m_pFace->getSurface();
    if (!surface) {
      A_WARN(8, "Null surface.");
      continue;
    }
    XYZ tangent, xyz, normal;
    if (getTangent(pnt.m_pntOnEdge, &tangent)) continue;
    surface->evaluate(pnt.m_uv, xyz, nullptr, nullptr, normal);
    if (!pnt.m_pntOnBndEdge.m_pEdge &&
        isEndpointOfEdge(pnt.m_pntOnEdge.m_edgeParam, edge, tols.getVertexEps()) == NOT_AN_ENDPOINT &&
        piercesFace(pnt, tangent, normal, tols.getVertexEps()))
      return true;
  }
  return false;
}
