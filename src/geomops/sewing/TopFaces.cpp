// Faces made from the target faces, inside the projected border.

#include <algorithm>
#include <cmath>

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "geomops/sewing/EdgeSegEdgeMap.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "SewShell";

static constexpr double MIN_STRETCH = 3e-6;  // in the parameter of a target edge

static void attachToTopFace(BSeg const& bseg, Face* topFace) {
  Edge* const edge = bseg.m_pEdge;
  int const side = edge->getFace(0) ? 1 : 0;
  edge->setFace(side, topFace);
  edge->setEdgePnts(bseg.m_pnts, /*updateEnvelopes=*/false);
  edge->set3DArc(bseg.m_b3DArc);
  // The points run as the border does, and so does the loop of the top face.
  edge->notifyWatcherBeforeChange();
  edge->m_edgeFlags = side == 1 ? edge->m_edgeFlags | EF_FLIPPED : edge->m_edgeFlags & ~EF_FLIPPED;
}

Face* ShellSewer::getTopFace(BSeg const& bseg, FaceMap& topFaces) {
  Face* const target = bseg.m_pTargetFace;
  Face*& topFace = topFaces[target];
  if (!topFace) {
    FaceHist const hist(SewnFace, target->getTag(), bseg.m_pEdge->getTag());
    topFace = new Face(&hist, target->getSurface()->copy(/*copyEnvelope=*/false).release(), m_pGeom,
                       target->isNormalFlipped() == bseg.m_bAlongTargetNormal);
    m_newFaces.append(topFace);
  }
  return topFace;
}

Err ShellSewer::createTopFaces(Arr<BSeg*>& boundaries) {
  FaceMap topFaces;
  EdgesByTag edgesByTag;
  for (BSeg* ring : boundaries) {
    for (BSeg const* bseg : getRingMembers(ring)) {
      Face* const topFace = getTopFace(*bseg, topFaces);
      if (topFace->getTag() == -1) return A_FAIL(ERR_FAILURE, 5, "Top face's tag is unset.");
      edgesByTag[topFace->getTag()].append(bseg->m_pEdge);
      attachToTopFace(*bseg, topFace);
    }
  }
  if (m_targetFaces.size() >= 2) {
    if (Err const err = addInteriorEdges(boundaries, topFaces, edgesByTag)) return err;
  }

  // Pieces that are split off get their tags in this order.
  crs::Set<Face*, CompareGNodesByTags> const newFaces(m_newFaces.begin(), m_newFaces.end());
  for (Face* face : newFaces) {
    if (Err const err = relinkEdgesOnFaceGeometrically(face, edgesByTag[face->getTag()], getTessEpsCntrl(),
                                                       /*allowUnlinked=*/false)) {
      return err;
    }
    if (!m_splitDisjointTopFaces) continue;
    if (Err const err = splitDisjointContoursIntoSeparateFaces(face, m_pGeom, /*keepFirstOnFace=*/true,
                                                               /*addToGeometry=*/true)) {
      return err;
    }
  }
  return ERR_SUCCESS;
}

// Edges between top faces

namespace {

// A place on an edge of a target face.
struct TargetPlace {
  double m_param;
  EdgePnt m_pnt;
};

TargetPlace getEnd(Edge const* edge, bool atLast) {
  return atLast ? TargetPlace{1, edge->m_last} : TargetPlace{0, edge->m_first};
}

// The nearest place ahead of the start at which the border leaves the target face through the edge.
Err findExit(Arr<BSeg*> const& ring, Face const* target, Edge const* edge, double tol, bool runsForwards,
             TargetPlace const& start, TargetPlace* exit, bool* found) {
  *found = false;
  double const sign = runsForwards ? 1 : -1;
  for (BSeg const* bseg : ring) {
    double param = 0;
    EdgePnt const* pnt = nullptr;
    bool exits;
    if (bseg->exitsFaceThroughEdge(target, edge, tol, &param, &pnt, &exits)) return ERR_FAILURE;
    if (!exits || sign * (param - start.m_param) <= 0) continue;
    if (*found && sign * (param - exit->m_param) >= 0) continue;
    *exit = {param, *pnt};
    *found = true;
  }
  return ERR_SUCCESS;
}

Edge* makeInteriorEdge(Geometry* geom, Edge const* targetEdge, Face* const (&topFaces)[2], int index,
                       bool isAlongTargetNormal, bool isWhole, TargetPlace const& low, TargetPlace const& high) {
  auto const tagOf = [](Face const* face) { return face ? face->getTag() : -1; };
  EdgeHist const hist(SewnShellInnerEdge, tagOf(topFaces[0]), tagOf(topFaces[1]), index);
  // It keeps the direction of the target edge, whose loops turn round with faces that look the other way.
  auto* const edge = new Edge(geom, &hist, topFaces[0], topFaces[1],
                              /*flip=*/targetEdge->isFlipped() == isAlongTargetNormal, /*is3DArc=*/false);
  Arr<EdgePnt> pnts;
  if (isWhole) {
    targetEdge->getEdgePnts(&pnts);
  } else {
    (void)tessellateEdgeParamRange(targetEdge, low.m_param, low.m_pnt, high.m_param, high.m_pnt, &pnts);
  }
  edge->setEdgePnts(pnts, /*updateEnvelopes=*/false);
  if (!isWhole) edge->set3DArc(targetEdge->is3DArc());
  return edge;
}

}

// Where the border comes into a target face from another one, the boundary of the target face is followed from there, against
// the loop of the top face, to where the border leaves it again.
Err ShellSewer::addInteriorEdges(Arr<BSeg*>& boundaries, FaceMap const& topFaces, EdgesByTag& edgesByTag) {
  auto const findTopFace = [&](Face* target) {
    auto const found = topFaces.find(target);
    return found == topFaces.end() ? nullptr : found->second;
  };
  EdgeSegEdgeMap edgesOfStretches;
  int numInteriorEdges = 0;
  for (BSeg* ring : boundaries) {
    Arr<BSeg*> const members = getRingMembers(ring);
    for (BSeg const* entry : members) {
      Face* const target = entry->m_pTargetFace;
      if (entry->m_pPrev->m_pTargetFace == target) continue;
      Edge* const firstEdge = entry->m_pTargetEdge;
      if (!firstEdge) {
        return A_FAIL(ERR_FAILURE, 5, "Corrupt boundary information encountered while sewing shell.");
      }
      bool const isAlong = entry->m_bAlongTargetNormal;
      Arr<Edge*>& edgesOfTopFace = edgesByTag[findTopFace(target)->getTag()];

      bool foundExit = false;
      for (Edge* edge = firstEdge; !foundExit;) {
        bool const runsForwards = edgeRunsWithLoop(edge, getSideOfFace(edge, target)) != isAlong;
        TargetPlace const start = edge == firstEdge ? TargetPlace{entry->m_targetParam, entry->m_targetPnt}
                                                    : getEnd(edge, /*atLast=*/!runsForwards);
        TargetPlace end = getEnd(edge, /*atLast=*/runsForwards);
        if (std::abs(end.m_param - start.m_param) > MIN_STRETCH) {
          if (findExit(members, target, edge, getVertexEps(), runsForwards, start, &end, &foundExit)) {
            return ERR_FAILURE;
          }
          TargetPlace const &low = runsForwards ? start : end, &high = runsForwards ? end : start;
          Edge*& interiorEdge = edgesOfStretches[{edge, low.m_param, high.m_param}];
          if (!interiorEdge) {
            Face* const facesBeside[2] = {findTopFace(edge->getFace(0)), findTopFace(edge->getFace(1))};
            interiorEdge = makeInteriorEdge(m_pGeom, edge, facesBeside, numInteriorEdges++, isAlong,
                                            /*isWhole=*/edge != firstEdge && !foundExit, low, high);
          }
          edgesOfTopFace.append(interiorEdge);
        }
        edge = isAlong ? edge->prev(target) : edge->next(target);
        if (!edge) return A_FAIL(ERR_FAILURE, 5, "Unexpected open EdgeLoop in target face.");
        if (edge == firstEdge && !foundExit) {
          return A_FAIL(ERR_FAILURE, 5, "SewShell failed to add an interior edge.");
        }
      }
    }
  }
  return ERR_SUCCESS;
}
