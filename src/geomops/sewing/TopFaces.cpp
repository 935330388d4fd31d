// Faces made from the target faces, inside the projected border.

#include <cmath>
#include <utility>
#include <vector>

#include "basalt/diagnostics/Reports.h"
#include "faceops/regions/SplitDisjointContours.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "geomops/sewing/EdgeSegEdgeMap.h"
#include "geomops/sewing/ShellSewer.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeEditing/SplitEdges.h"
#include "pictor/nodes/TagOf.h"
#include "topology/Orientation.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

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

// bseg: through which the border first leads to the target face.
static Face* makeTopFace(Face const* target, BSeg const& bseg, Geometry* geom) {
  FaceHist const hist(SewnFace, target->getTag(), bseg.m_pEdge->getTag());
  return new Face(&hist, target->getSurface()->copy(/*copyEnvelope=*/false).release(), geom,
                  target->isNormalFlipped() == bseg.m_bAlongTargetNormal);
}

Face* ShellSewer::getTopFace(BSeg const& bseg, FaceMap& topFaces) {
  Face*& topFace = topFaces[bseg.m_pTargetFace];
  if (!topFace) {
    topFace = makeTopFace(bseg.m_pTargetFace, bseg, m_pGeom);
    m_newFaces.append(topFace);
  }
  return topFace;
}

Err ShellSewer::attachToTopFaces(Arr<BSeg*>& boundaries, bool areStretchesExact, EdgesByTag& edgesByTag) {
  FaceMap topFaces;
  for (BSeg* ring : boundaries) {
    for (BSeg const* bseg : getRingMembers(ring)) {
      Face* const topFace = getTopFace(*bseg, topFaces);
      if (topFace->getTag() == -1) return A_FAIL(ERR_FAILURE, 5, "Top face's tag is unset.");
      edgesByTag[topFace->getTag()].append(bseg->m_pEdge);
      attachToTopFace(*bseg, topFace);
    }
  }
  if (m_targetFaces.size() < 2) return ERR_SUCCESS;
  return addInteriorEdges(boundaries, topFaces, areStretchesExact, edgesByTag);
}

Err ShellSewer::createTopFaces(Arr<BSeg*>& boundaries) {
  EdgesByTag edgesByTag;
  if (Err const err = attachToTopFaces(boundaries, /*areStretchesExact=*/false, edgesByTag)) return err;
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

class InteriorEdgeMaker {
 public:
  // topFaces: of all target faces, null for those that have no part of the border.
  InteriorEdgeMaker(Geometry* geom, crs::Map<Face*, Face*>& topFaces, Arr<Face*>& newFaces, Arr<BSeg*> const& border,
                    bool areStretchesExact, crs::Map<int, Arr<Edge*>>& edgesByTag)
      : m_geom(geom),
        m_topFaces(topFaces),
        m_newFaces(newFaces),
        m_border(border),
        m_edgesOfStretches(areStretchesExact),
        m_edgesByTag(edgesByTag) {}

  // Adds the edges from the start of the piece to the next exit from its target face.
  Err follow(BSeg const& entry) {
    Face* const target = entry.m_pTargetFace;
    bool const isAlong = entry.m_bAlongTargetNormal;
    Edge* edge = entry.m_pTargetEdge;
    m_followedLoops.insert(edge->getLoop(target));
    do {
      bool const runsForwards = edgeRunsWithLoop(edge, getSideOfFace(edge, target)) != isAlong;
      bool const isFirst = edge == entry.m_pTargetEdge;
      TargetPlace const start =
          isFirst ? TargetPlace{entry.m_targetParam, entry.m_targetPnt} : getEnd(edge, /*atLast=*/!runsForwards);
      TargetPlace end = getEnd(edge, /*atLast=*/runsForwards);
      if (std::abs(end.m_param - start.m_param) > MIN_STRETCH) {
        bool foundExit;
        if (findExit(target, edge, runsForwards, start, &end, &foundExit)) return ERR_FAILURE;
        TargetPlace const &low = runsForwards ? start : end, &high = runsForwards ? end : start;
        addEdge(target, edge, entry, /*isWhole=*/!isFirst && !foundExit, low, high);
        if (foundExit) return ERR_SUCCESS;
      }
      edge = isAlong ? edge->prev(target) : edge->next(target);
      if (!edge) return A_FAIL(ERR_FAILURE, 5, "Unexpected open EdgeLoop in target face.");
    } while (edge != entry.m_pTargetEdge);
    return A_FAIL(ERR_FAILURE, 5, "SewShell failed to add an interior edge.");
  }

  // Then adds the loops that lie inside the border as a whole: it doesn't cross them, but interior edges lead to them.
  void followLoopsInside() {
    for (size_t i = 0; i < m_edgesToCross.size(); ++i) {
      auto const [edge, entry] = m_edgesToCross[i];
      for (int side : {0, 1}) {
        Face* const target = edge->getFace(side);
        if (m_topFaces.contains(target) && !getTopFace(target)) addFacesInside(target, *entry);
        if (!getTopFace(target)) continue;
        EdgeLoop* const loop = edge->getLoop(target);
        if (!m_followedLoops.insert(loop).second) continue;
        for (EdgeLoopIter it(loop); !it.isDone(); it.increment()) {
          addEdge(target, it.data(), *entry, /*isWhole=*/true, getEnd(it.data(), /*atLast=*/false),
                  getEnd(it.data(), /*atLast=*/true));
        }
      }
    }
  }

 private:
  // The nearest place ahead of the start at which the border leaves the target face through the edge.
  Err findExit(Face const* target, Edge const* edge, bool runsForwards, TargetPlace const& start, TargetPlace* exit,
               bool* found) const {
    *found = false;
    double const sign = runsForwards ? 1 : -1;
    for (BSeg const* bseg : m_border) {
      double param = 0;
      EdgePnt const* pnt = nullptr;
      bool exits;
      if (bseg->exitsFaceThroughEdge(target, edge, m_geom->getVertexTol(), &param, &pnt, &exits)) return ERR_FAILURE;
      if (!exits || sign * (param - start.m_param) <= 0) continue;
      if (*found && sign * (param - exit->m_param) >= 0) continue;
      *exit = {param, *pnt};
      *found = true;
    }
    return ERR_SUCCESS;
  }

  // Makes the top faces of this target face and of all that are connected with it, up to those with a part of the border. If
  // they reach outside the border, as the upper side of a roof does from a shaft, they are treated as if they weren't targets.
  void addFacesInside(Face* first, BSeg const& entry) {
    std::vector<Face*> faces = {first};
    std::vector<Edge*> edges;  // to target faces: holes that lead to none are covered, like those of the faces around
    crs::Set<Face*> visited = {first};
    bool areInside = true;
    for (size_t i = 0; i < faces.size(); ++i) {
      for (EdgeLoopIter it(faces[i]); !it.isDone(); it.increment()) {
        Edge* const edge = it.data();
        Face* const other = edge->getOtherFace(faces[i]);
        if (!m_topFaces.contains(other)) continue;
        edges.push_back(edge);
        if (!getTopFace(other)) {
          if (visited.insert(other).second) faces.push_back(other);
        } else if (m_followedLoops.contains(edge->getLoop(other)) && !m_edgesOfStretches.contains(edge)) {
          areInside = false;
        }
      }
    }
    for (Face* face : faces) {
      if (areInside) {
        m_newFaces.append(m_topFaces[face] = makeTopFace(face, entry, m_geom));
      } else {
        m_topFaces.erase(face);
      }
    }
    if (!areInside) return;
    for (Edge* edge : edges) m_edgesToCross.push_back({edge, &entry});
  }

  void addEdge(Face* target, Edge* targetEdge, BSeg const& entry, bool isWhole, TargetPlace const& low,
               TargetPlace const& high) {
    Face* const topFace = m_topFaces.at(target);
    Edge*& edge = m_edgesOfStretches[{targetEdge, low.m_param, high.m_param}];
    if (!edge) edge = makeEdge(targetEdge, entry.m_bAlongTargetNormal, isWhole, low, high);
    edge->setFace(getSideOfFace(targetEdge, target), topFace);  // it may be younger than the edge
    m_edgesByTag[topFace->getTag()].append(edge);
    m_edgesToCross.push_back({targetEdge, &entry});
  }

  Edge* makeEdge(Edge const* targetEdge, bool isAlongTargetNormal, bool isWhole, TargetPlace const& low,
                 TargetPlace const& high) {
    Face* const topFaces[2] = {getTopFace(targetEdge->getFace(0)), getTopFace(targetEdge->getFace(1))};
    EdgeHist const hist(SewnShellInnerEdge, tagOf(topFaces[0]), tagOf(topFaces[1]), m_numEdges++);
    // It keeps the direction of the target edge, whose loops turn round with faces that look the other way.
    auto* const edge = new Edge(m_geom, &hist, topFaces[0], topFaces[1],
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

  Face* getTopFace(Face* target) const {
    auto const found = m_topFaces.find(target);
    return found == m_topFaces.end() ? nullptr : found->second;
  }

  Geometry* m_geom;
  crs::Map<Face*, Face*>& m_topFaces;
  Arr<Face*>& m_newFaces;
  Arr<BSeg*> const& m_border;
  EdgeSegEdgeMap m_edgesOfStretches;
  crs::Map<int, Arr<Edge*>>& m_edgesByTag;
  std::vector<std::pair<Edge*, BSeg const*>> m_edgesToCross;  // of target faces, inside the border
  crs::Set<EdgeLoop const*> m_followedLoops;
  int m_numEdges = 0;
};

}

// A corner at which the border comes from one face into the next may lie beside their common edge, within the tolerance. On
// each of the two this edge then ends where the border does.
static void endAtCorner(BSeg* bseg) {
  BSeg const& before = *bseg->m_pPrev;
  Edge const* const edge = bseg->m_pTargetEdge;
  if (!edge || bseg->m_param > 0 || bseg->m_pTargetFace == before.m_pTargetFace) return;
  int const side = getSideOfFace(edge, bseg->m_pTargetFace);
  if (side < 0 || edge->getFace(1 - side) != before.m_pTargetFace) return;
  bseg->m_targetPnt.set(side, bseg->m_pnts[0][bseg->m_side]);
  bseg->m_targetPnt.set(1 - side, before.m_pnts.back()[before.m_side]);
}

// Where the border comes into a target face from another one, the boundary of the target face is followed from there, against
// the loop of the top face, to where the border leaves it again. That may be at another ring, such as that of a hole.
Err ShellSewer::addInteriorEdges(Arr<BSeg*>& boundaries, FaceMap& topFaces, bool areStretchesExact,
                                 EdgesByTag& edgesByTag) {
  Arr<BSeg*> border;
  for (BSeg* ring : boundaries) border.appendAll(getRingMembers(ring));
  for (BSeg* bseg : border) endAtCorner(bseg);
  for (Face const* target : m_targetFaces) topFaces[const_cast<Face*>(target)];
  InteriorEdgeMaker maker(m_pGeom, topFaces, m_newFaces, border, areStretchesExact, edgesByTag);
  for (BSeg const* entry : border) {
    Face* const target = entry->m_pTargetFace;
    if (entry->m_pPrev->m_pTargetFace == target) continue;
    if (!entry->m_pTargetEdge) {
      return A_FAIL(ERR_FAILURE, 5, "Corrupt boundary information encountered while sewing shell.");
    }
    if (maker.follow(*entry)) return ERR_FAILURE;
  }
  maker.followLoopsInside();
  return ERR_SUCCESS;
}
