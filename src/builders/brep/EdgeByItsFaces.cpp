#include "builders/brep/EdgeByItsFaces.h"

#include "basalt/diagnostics/Reports.h"
#include "intersection/SurfaceRefinement.h"
#include "intersection/edgeCrossings/RefinedEdgePoints.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "BRepBuilder";

Err refineEdgeByIntersectingFaces(Geometry* geom, Edge* edge, BRepType::Enum geomType) {
  if (!geom || !edge) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid geometry or edge");
  TessEpsCntrl const& tols = geom->getTessEpsCntrl();
  EdgePnt start, end;
  if (computeRefinedStartOrEndPntOfAnEdge(edge, /*atStart=*/true, geomType, &tols, &start) ||
      computeRefinedStartOrEndPntOfAnEdge(edge, /*atStart=*/false, geomType, &tols, &end))
    return ERR_FAILURE;

  EdgePntVec startDir;
  if (Err const err =
          edge->computeRefinedUVDirs(0, start, &startDir, /*keepChordDir=*/false, /*requireAlignment=*/false)) {
    if (err == ERR_BAD_ARGUMENTS)
      return A_FAIL(ERR_FAILURE, 8,
                    "computeRefinedUVDirs failed with ERR_BAD_ARGUMENTS in refineEdgeByIntersectingFaces; fix this "
                    "function call.");
    A_WARN(5, "computeRefinedUVDirs failed in refineEdgeByIntersectingFaces; using the unrefined edge direction.");
  }
  EdgePnt const& dir = startDir.m_dir;
  UV hints[2] = {UV(dir[0][0], dir[0][1]), UV(dir[1][0], dir[1][1])};
  if (edge->setEdgePntsByIntersectingFaces(tols, start, end, hints, /*updateEnvelopes=*/true))
    return A_FAIL(ERR_FAILURE, 5,
                  "refineEdgeByIntersectingFaces: setEdgePntsByIntersectingFaces failed; cannot refine the edge's "
                  "tessellation.");
  return ERR_SUCCESS;
}

// The face across the neighbour of the edge at one of its ends, with the parameters of the common vertex there.
static Err findThirdSurface(Edge const* edge, bool atStart, BRepType::Enum geomType, Surface const** surface, UV* uv) {
  Face const* const face = edge->getFace(0);
  bool const isBefore = edge->isFlipped() != atStart;
  Edge const* const adjacent = isBefore ? edge->prev(face) : edge->next(face);
  if (!adjacent) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid adjacent edge.");

  Face const* const third = adjacent->getOtherFace(face);
  if (!third) {
    if (geomType == BRepType::OpenShell)
      return A_FAIL(ERR_FAILURE, 5,
                    "computeRefinedStartOrEndPntOfAnEdge: cannot refine edge's tessellation - no third face.");
    return A_FAIL(ERR_FAILURE, 8, "computeRefinedStartOrEndPntOfAnEdge: null third face for a solid or void.");
  }
  if (edge->getSide(third) >= 0)
    return A_FAIL(
        ERR_FAILURE, 5,
        "computeRefinedStartOrEndPntOfAnEdge: cannot refine when two consecutive edges share the same faces.");
  *surface = third->getSurface();
  if (!*surface) return A_FAIL(ERR_FAILURE, 8, "Invalid third surface.");
  int const n = adjacent->numPnts();
  if (n < 2) return A_FAIL(ERR_FAILURE, 8, "Invalid number of edge points.");

  // An edge that comes to the vertex on this face leaves it on the third.
  int const side = adjacent->getSide(third);
  bool const isAgainstEdge = !adjacent->runsWithLoop(side);
  double const* const pnt = adjacent->getPnt(isAgainstEdge == isBefore ? n - 1 : 0)[side];
  *uv = UV(pnt[0], pnt[1]);
  return ERR_SUCCESS;
}

Err computeRefinedStartOrEndPntOfAnEdge(Edge const* edge, bool atStart, BRepType::Enum geomType,
                                        TessEpsCntrl const* tols, EdgePnt* refined) {
  if (refined) *refined = EdgePnt();
  if (!edge || !tols || !refined || edge->numPnts() < 2)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for computeRefinedStartOrEndPntOfAnEdge.");
  if (!edge->getFace(0) || !edge->getFace(1)) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Edge is not two sided.");
  Surface const* const surface0 = edge->getFace(0)->getSurface();
  Surface const* const surface1 = edge->getFace(1)->getSurface();
  if (!surface0 || !surface1) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid surface.");

  EdgePnt pnt = edge->getPnt(atStart ? 0 : edge->numPnts() - 1);
  XYZ pnt0, pnt1;
  surface0->evaluate(pnt[0], pnt0);
  surface1->evaluate(pnt[1], pnt1);
  if ((pnt0 - pnt1).length() < tols->getVertexEps()) {
    *refined = pnt;
    return ERR_SUCCESS;
  }

  Surface const* surface2 = nullptr;
  UV uv2;
  if (Err const err = findThirdSurface(edge, atStart, geomType, &surface2, &uv2)) return err;
  bool isRankDeficient = false;
  if (intersectThreeSurfsLoc(surface0, surface1, surface2, pnt[0], pnt[1], uv2, &isRankDeficient))
    return A_FAIL(ERR_FAILURE, 5, "intersectThreeSurfsLoc failed.");
  if (isRankDeficient) {
    XYZ pnt2;
    surface0->evaluate(pnt[0], pnt0);
    surface1->evaluate(pnt[1], pnt1);
    surface2->evaluate(uv2, pnt2);
    if (!almostEqual(pnt0, pnt1) || !almostEqual(pnt0, pnt2))
      return A_FAIL(ERR_FAILURE, 5, "Refined uvs don't result in almost equal points, possibly due to singularity.");
  }
  *refined = pnt;
  return ERR_SUCCESS;
}

Err refineEdgePnts(Edge* edge) {
  if (!edge || edge->isSingleSided(/*face=*/nullptr))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for refineEdgePnts.");
  int const n = edge->numPnts();
  if (n < 2) return A_FAIL(ERR_FAILURE, 8, "refineEdgePnts: too few EdgePnts.");
  Arr<EdgePnt> pnts;
  edge->getEdgePnts(&pnts);
  for (int i = 0; i < n; ++i)  // edges between two faces have no refinement curve
    if (evalRefinedEdgePoint(edge, static_cast<double>(i) / (n - 1), &pnts[i], /*refinementCurve=*/nullptr,
                             /*refineParam=*/false))
      return ERR_FAILURE;
  bool const is3DArc = edge->is3DArc();
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(is3DArc);
  return ERR_SUCCESS;
}
