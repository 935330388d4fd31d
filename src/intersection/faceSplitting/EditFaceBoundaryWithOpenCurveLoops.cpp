#include <climits>
#include <optional>

#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "faceops/queries/FaceComponents.h"
#include "faceops/queries/LoopTreeNode.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/BoundaryEditSteps.h"
#include "intersection/faceSplitting/EdgeChainEnds.h"
#include "intersection/faceSplitting/EditFaceBoundaryWithCurveLoops.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "intersection/faceSplitting/SortedEdgesAtVertex.h"
#include "intersection/faceSplitting/TraceOneBoundaryLoop.h"
#include "intersection/faceSplitting/TracedLoop.h"
#include "intersection/faceSplitting/TrimEdgeChainToFace.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "FaceInt";

namespace {

struct BoundaryEditOptions {
  bool alongOrientedCurve;
  bool copyTagOnEdgeSplit;
  ElementId gStyleId;
  bool useGStyleForAll;
  bool strictChecks;
};

// The regions on both sides of the curves become faces of their own for the time of the edit. Those that stay give their
// loops back to the face.
class BoundaryEdit {
 public:
  BoundaryEdit(Face* face, Geometry* geom, FaceComponents const& components, BoundaryEditOptions const& options,
               crs::Set<std::pair<Edge*, int>>* newEdgeTags, crs::Set<Edge*>* removedEdges)
      : m_face(face),
        m_geom(geom),
        m_components(components),
        m_options(options),
        m_eps(geom->getVertexTol()),
        m_newEdgeTags(newEdgeTags),
        m_removedEdges(removedEdges) {}

  Err run(Arr<CurveLoop*> const& openLoops, CurveLoop const* orientedLoop) {
    crs::Map<Edge const*, EdgeDataCache> edgeCache;
    for (CurveLoop const* loop : openLoops) {
      if (Err const err = makeChains(loop, /*isOriented=*/loop == orientedLoop, &edgeCache)) return err;
    }
    if (m_chains.empty()) return ERR_SUCCESS;
    if (orientedLoop && m_orientedChainIdx < 0) {
      return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Failed to identify oriented edge chain");
    }
    EdgeLoop const* outerLoop = nullptr;
    if (findComponentToModify(&m_chains, m_face, &m_components, &outerLoop)) return ERR_NOT_APPLICABLE;
    if (!outerLoop) return A_FAIL(ERR_FAILURE, 5, "pCompToModify is null.");
    m_outerLoop = const_cast<EdgeLoop*>(outerLoop);  // the components only read the face, which is ours

    if (isolateComponent() || divideBoundary() || makeNewEdges() || traceRegions() || checkRegions() ||
        collectOldLoops()) {
      return ERR_FAILURE;
    }
    chooseGStyles();
    if (makeHoles() || makeFaces() || placeNewHoles()) return ERR_FAILURE;
    removeOldLoops(m_workFace, &m_oldLoops);
    if (placeOldHoles() || retainFaces() || checkNewEdges()) return ERR_FAILURE;
    return cleanUp();
  }

  void findNewBoundaryEdges(crs::Set<Edge*>* edges) const {
    for (EdgeLoopIter it(m_face); !it.isDone(); it.increment())
      if (getAssociatedChain(&m_maps, it.data())) edges->insert(it.data());
  }

 private:
  // --- The curves

  Err makeChains(CurveLoop const* loop, bool isOriented, crs::Map<Edge const*, EdgeDataCache>* edgeCache) {
    TessEpsCntrl const& tols = m_geom->getTessEpsCntrl();
    Owner<PreEdgeChain> whole;
    if (makePreEdgeChainFromCurveLoop(loop, m_face, tols, &whole, /*freeEndEdges=*/nullptr)) return ERR_BAD_ARGUMENTS;
    OwnerArr<PreEdgeChain> inside, outside;
    if (trimEdgeChainToFaceBndy(whole.get(), m_face, tols, &inside, &outside, /*boundaryChains=*/nullptr,
                                /*append=*/false, /*insideEdges=*/nullptr, /*outsideEdges=*/nullptr,
                                /*boundaryEdges=*/nullptr, /*geom=*/nullptr, /*histType=*/-1, /*histThird=*/-1,
                                /*intersectFlag=*/false, edgeCache)) {
      return ERR_FAILURE;
    }
    for (OwnerArr<PreEdgeChain>* pieces : {&inside, &outside}) {
      for (int i = 0; i < pieces->size(); ++i) {
        m_chains.append(std::move(pieces->slot(i)));
        m_isInside.append(pieces == &inside);
        if (isOriented) m_orientedChainIdx = m_chains.size() - 1;
      }
    }
    return ERR_SUCCESS;
  }

  // --- The old boundary

  Face* makeFace() const {
    return m_workFace->copy(/*hist=*/nullptr, m_geom, /*copyEnvelope=*/false, /*geomTakesFace=*/true);
  }

  // Where the face has other components, the one to edit moves to a face of its own.
  Err isolateComponent() {
    m_componentLoop = TracedLoop(m_outerLoop);
    m_workFace = m_face;
    bool const isAlone = m_components.numComponents() == 1;
    if (!isAlone) {
      m_workFace = makeFace();
      if (!m_workFace) return A_FAIL(ERR_FAILURE, 5, "pFace is null.");
      if (m_outerLoop->remapTo(m_workFace, /*keepPoints=*/true)) return ERR_FAILURE;
    }
    for (int i = 0; i < m_components.getCWLoops().size(); ++i) {
      auto* const hole = const_cast<EdgeLoop*>(m_components.getCWLoops()[i]);
      if (!isAlone) {
        EdgeLoop const* around = nullptr;
        if (m_components.getContainingCCWLoop(i, &around)) return ERR_FAILURE;
        if (around != m_outerLoop) continue;
        if (hole->remapTo(m_workFace, /*keepPoints=*/true)) return ERR_FAILURE;
      }
      m_innerLoops.append(hole);
    }
    return ERR_SUCCESS;
  }

  Err divideBoundary() {
    for (int i = 0; i < m_chains.size(); ++i) {
      if (createVerticesFromEdgeChainEnds(m_chains[i], m_eps, m_workFace, &m_vertices, &m_chainVertices[0],
                                          &m_chainVertices[1])) {
        return ERR_FAILURE;
      }
    }
    if (splitEdgesAtVertices(m_vertices, m_geom->getTessEpsCntrl(), m_geom, /*histGen=*/nullptr,
                             m_options.copyTagOnEdgeSplit, /*newEdges=*/nullptr, /*progress=*/nullptr)) {
      return ERR_FAILURE;
    }
    addEdgesToSet(m_workFace, m_removedEdges);  // until they are found to stay
    return ERR_SUCCESS;
  }

  // --- The new edges

  Err makeNewEdges() {
    m_newEdges.resize(m_chains.size());
    for (int i = 0; i < m_chains.size(); ++i) {
      if (makeNewEdges(*m_chains[i], /*isInside=*/m_isInside[i], &m_newEdges[i])) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err makeNewEdges(PreEdgeChain const& chain, bool isInside, Arr<Edge*>* edges) {
    if (makeEdgesFromPreEdgeChain(&chain, EditFaceBndyNewEdge, -1, m_workFace, m_geom, edges,
                                  /*oneSided=*/!isInside)) {
      return A_FAIL(ERR_FAILURE, 5, "Failed to create edges from PreEdgeChain.");
    }
    if (m_options.strictChecks) {
      bool overlaps = false;
      if (edgesOverlapBoundary(edges, m_workFace, m_eps, &overlaps) || overlaps) return ERR_FAILURE;
    }
    if (m_newEdgeTags) {
      if (edges->size() != chain.m_preEdges.size()) return ERR_FAILURE;
      for (int k = 0; k < edges->size(); ++k) m_newEdgeTags->insert({(*edges)[k], chain.getPreEdge(k).m_tag});
    }
    if (associateChainWithEdges(&m_maps, &chain, edges)) {
      return A_FAIL(ERR_FAILURE, 5, "Failure to associate edge chain with corresponding edges.");
    }
    if (addPntOnEdgeForEdgeChainEnds(*edges, m_eps, &m_vertices[m_chainVertices[0][&chain]],
                                     &m_vertices[m_chainVertices[1][&chain]])) {
      return A_FAIL(ERR_FAILURE, 5, "Failed to add PntOnEdge for ends of chain.");
    }
    return ERR_SUCCESS;
  }

  // --- The regions

  Err traceRegions() {
    OwnerArr<SortedEdgesAtVertex> sorted;
    for (VertexInfo2d const& vertex : m_vertices) sorted.append(new SortedEdgesAtVertex(vertex, m_workFace));
    m_loopsOfChains.emplace(&m_chains);
    crs::Map<Edge const*, int> useCounts;
    for (int i = 0; i < m_chains.size(); ++i) {
      for (int side : {0, 1}) {
        if (isTraceFlagSet(&m_maps, side, m_chains[i])) continue;
        if (traceRegion(m_chains[i], side, &sorted, &useCounts)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Err traceRegion(PreEdgeChain const* chain, int side, OwnerArr<SortedEdgesAtVertex>* sorted,
                  crs::Map<Edge const*, int>* useCounts) {
    Arr<Edge*> const* const edges = getAssociatedEdgeArr(&m_maps, chain);
    int const startVertex = m_chainVertices[side][chain];
    if (!edges || edges->empty() || startVertex < 0 || startVertex >= m_vertices.size()) return ERR_FAILURE;
    Edge* const startEdge = side == 0 ? edges->front() : edges->back();
    if (!startEdge) return ERR_FAILURE;

    PreEdgeChain const* const orientedChain = m_orientedChainIdx < 0 ? nullptr : m_chains[m_orientedChainIdx];
    Owner<TracedLoop> loop;
    Arr<PreEdgeChain const*> walkedChains;
    bool isOriented = false;
    if (traceOneBoundaryLoop(startVertex, startEdge, m_workFace, &m_vertices, sorted, m_chainVertices, useCounts,
                             &m_maps, m_eps, &loop, &walkedChains, orientedChain, m_options.alongOrientedCurve ? 0 : 1,
                             &isOriented)) {
      return ERR_FAILURE;
    }
    for (PreEdgeChain const* walked : walkedChains) {
      if (associateTracedLoop(&*m_loopsOfChains, walked, loop.get())) {
        return A_FAIL(ERR_FAILURE, 5, "associateTracedLoop failed");
      }
    }
    if (isOriented) m_orientedTracedLoop = loop.get();
    (loop->isCcwOnFace(m_workFace) ? m_ccwLoops : m_cwLoops).append(std::move(loop));
    return ERR_SUCCESS;
  }

  Err checkRegions() const {
    for (int i = 0; i < m_chains.size(); ++i) {
      if (!canBoundFaces(*m_loopsOfChains->m_firstLoop[i], *m_loopsOfChains->m_secondLoop[i], m_isInside[i])) {
        return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // A chain within one region cuts nothing off, and no loop can hold its edges twice. Outside the face there is room for a
  // region on one side only.
  bool canBoundFaces(TracedLoop const& loop1, TracedLoop const& loop2, bool isInside) const {
    if (&loop1 == &loop2) return false;
    return isInside || !loop1.isCcwOnFace(m_workFace) || !loop2.isCcwOnFace(m_workFace);
  }

  Err collectOldLoops() {
    return collectOldLoopsToRemove(m_workFace, &m_ccwLoops, &m_oldLoops) ||
                   collectOldLoopsToRemove(m_workFace, &m_cwLoops, &m_oldLoops)
               ? ERR_FAILURE
               : ERR_SUCCESS;
  }

  void chooseGStyles() {
    if (determineGStyles(&m_ccwLoops, m_options.gStyleId, m_options.useGStyleForAll, &m_maps) ||
        determineGStyles(&m_cwLoops, m_options.gStyleId, m_options.useGStyleForAll, &m_maps)) {
      A_WARN(5, "Failed to properly determine gstyles of new edges");
    }
  }

  // --- Their faces

  // The new holes wait on the template face.
  Err makeHoles() {
    m_templateFace = makeFace();
    if (!m_templateFace) return ERR_FAILURE;
    if (filterCwTracedLoops(m_workFace, &m_cwLoops, &*m_loopsOfChains, m_orientedTracedLoop, m_options.strictChecks)) {
      return ERR_FAILURE;
    }
    for (int i = m_cwLoops.size() - 1; i >= 0; --i) {
      bool isInComponent = false;
      if (m_componentLoop.containsTracedLoop(m_cwLoops[i], m_workFace, &isInComponent)) {
        if (m_workFace != m_face) removeFace(m_workFace);
        return ERR_FAILURE;
      }
      if (isInComponent) continue;
      setOneSideOfSplittingEdgesToNull(m_cwLoops[i]);
      m_cwLoops.remove(i);
    }
    for (int i = 0; i < m_cwLoops.size(); ++i) {
      if (tracedLoopToLoopOnFace(m_cwLoops[i], m_workFace, m_templateFace, &m_newHoles.extend(),
                                 /*detachEmptyLoops=*/false)) {
        return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Err makeFaces() {
    for (int i = 0; i < m_ccwLoops.size(); ++i) {
      Face* const face = makeFace();
      if (!face) return A_FAIL(ERR_FAILURE, 5, "pNewFace is null.");
      m_newFaces.append(face);
      if (tracedLoopToLoopOnFace(m_ccwLoops[i], m_workFace, face, &m_outerLoops.extend(),
                                 /*detachEmptyLoops=*/false)) {
        return ERR_FAILURE;
      }
      if (m_ccwLoops[i] == m_orientedTracedLoop) m_orientedFaceIdx = i;
    }
    if (m_oldLoops.count(m_outerLoop)) return ERR_SUCCESS;
    Face* const face = makeFace();
    if (!face) return A_FAIL(ERR_FAILURE, 5, "pCopyFace is null.");
    m_newFaces.append(face);
    m_outerLoops.append(m_outerLoop);
    return m_outerLoop->remapTo(face, /*keepPoints=*/true) ? ERR_FAILURE : ERR_SUCCESS;
  }

  Err placeNewHoles() {
    buildLoopTree(m_outerLoops, &m_loopTree);
    for (int i = 0; i < m_newHoles.size(); ++i) {
      int const faceIdx = findInsideIdxInLoopTree(m_loopTree, m_newHoles[i]);
      if (faceIdx < 0) continue;
      if (m_newHoles[i]->remapTo(m_newFaces[faceIdx], /*keepPoints=*/true)) return ERR_FAILURE;
      if (m_cwLoops[i] == m_orientedTracedLoop) m_orientedFaceIdx = faceIdx;
    }
    return ERR_SUCCESS;
  }

  Err placeOldHoles() {
    for (EdgeLoop* hole : m_innerLoops) {
      if (m_oldLoops.count(hole)) continue;
      int const faceIdx = findInsideIdxInLoopTree(m_loopTree, hole);
      if (faceIdx < 0) return A_FAIL(ERR_FAILURE, 5, "Could not assign inner loop");
      if (hole->remapTo(m_newFaces[faceIdx], /*keepPoints=*/true)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // --- What stays and what goes

  Err retainFaces() {
    crs::Map<Face*, int> marks;
    if (m_orientedFaceIdx < 0 || decideWhichFacesToRetain(m_orientedFaceIdx, m_newFaces, &marks)) return ERR_FAILURE;
    for (Face* face : m_newFaces) {
      if (marks[face] != 1) continue;
      removeEdgesFromSet(face, m_removedEdges, /*onlyFree=*/false);
      (void)setGStylesForNewEdges(face, &m_maps);
      if (face->remapAllLoops(m_face, /*updateEnvelopes=*/false, /*keepEdgePnts=*/true)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  Err checkNewEdges() const {
    for (Arr<Edge*> const& edges : m_newEdges) {
      for (Edge* edge : edges) {
        if (edge->getFace(0) != m_face && edge->getFace(0) == edge->getFace(1)) return ERR_FAILURE;
        if (edge->getFace(1)) continue;
        edge->setNext(nullptr, 1);
        edge->setPrev(nullptr, 1);
      }
    }
    return ERR_SUCCESS;
  }

  Err cleanUp() {
    removeLooseEdges();
    m_face->updateEnvelope(/*updateLoops=*/true);
    for (Face* face : m_newFaces) removeFace(face);
    removeFace(m_templateFace);
    for (Edge* edge : *m_removedEdges) hideEdge(edge);
    if (m_workFace != m_face) removeFace(m_workFace);
    return ERR_SUCCESS;
  }

  // Where the regions on both sides of a curve were holes that don't stay.
  void removeLooseEdges() {
    for (Arr<Edge*> const& edges : m_newEdges) {
      for (Edge* edge : edges) {
        if (edge->m_next[0] != edge) continue;
        forgetNewEdge(edge);
        setAllLinks(edge, nullptr);
        m_geom->removeEdge(edge);
      }
    }
  }

  void forgetNewEdge(Edge* edge) {
    if (!m_newEdgeTags) return;
    auto const first = m_newEdgeTags->lower_bound({edge, INT_MIN});
    if (first != m_newEdgeTags->end() && first->first == edge) m_newEdgeTags->erase(first);
  }

  // Edges that go with the face must not be reported.
  void removeFace(Face* face) {
    for (EdgeLoopIter it(face); !it.isDone(); it.increment())
      if (it.data()->isSingleSided(/*face=*/nullptr)) forgetNewEdge(it.data());
    removeEdgesFromSet(face, m_removedEdges, /*onlyFree=*/true);
    m_geom->removeFace(face, /*makeInactive=*/false);
  }

  void hideEdge(Edge* edge) const {
    edge->setVisibleType(VT_HIDDEN);
    int const side = edge->getSide(m_workFace);
    if (side < 0) return;
    edge->setFace(side, nullptr);
    edge->setNext(nullptr, side);
    edge->setPrev(nullptr, side);
  }

  Face* const m_face;
  Geometry* const m_geom;
  FaceComponents const& m_components;
  BoundaryEditOptions const m_options;
  double const m_eps;
  crs::Set<std::pair<Edge*, int>>* const m_newEdgeTags;  // may be null
  crs::Set<Edge*>* const m_removedEdges;

  OwnerArr<PreEdgeChain> m_chains;  // what follows by chain goes by the same index
  Arr<bool> m_isInside;
  Arr<Arr<Edge*>> m_newEdges;
  int m_orientedChainIdx = -1;
  ChainEditMaps m_maps;
  Arr<VertexInfo2d> m_vertices;
  crs::Map<PreEdgeChain const*, int> m_chainVertices[2];

  Face* m_workFace = nullptr;  // has the component; the face itself if that is its only one
  EdgeLoop* m_outerLoop = nullptr;
  Arr<EdgeLoop*> m_innerLoops;
  TracedLoop m_componentLoop;  // the outer loop as it was

  std::optional<ChainTracedLoops> m_loopsOfChains;
  OwnerArr<TracedLoop> m_ccwLoops, m_cwLoops;
  TracedLoop const* m_orientedTracedLoop = nullptr;  // may be gone once the holes are made: compare, don't follow
  crs::Set<EdgeLoop*> m_oldLoops;

  Face* m_templateFace = nullptr;
  Arr<EdgeLoop*> m_newHoles;  // in step with the clockwise loops
  Arr<Face*> m_newFaces;
  Arr<EdgeLoop*> m_outerLoops;  // of the new faces
  LoopTreeNode m_loopTree;
  int m_orientedFaceIdx = -1;
};

// Half-way through, a failure leaves the face in pieces: a copy takes them.
Err tryOnCopy(Face const& face, TessEpsCntrl const& tols, BoundaryEditOptions const& options, bool listsNewEdges,
              Arr<CurveLoop*> const& openLoops, CurveLoop const* orientedLoop) {
  Geometry geom(tols);
  Face* const copy = face.standAloneCopy(&geom, /*hist=*/nullptr, /*oldToNew=*/nullptr, /*edgesWithoutHistory=*/true,
                                         /*markEdgesByNeighbor=*/false, /*hideEdges=*/false, /*clearHatch=*/false,
                                         /*edgeKeyValue=*/-1, /*edgeKeyLastValue=*/-1, /*faceKeyLastValue=*/-1);
  if (!copy) return ERR_FAILURE;
  geom.acquireFace(copy);
  FaceComponents const components(copy);
  crs::Set<std::pair<Edge*, int>> newEdgeTags;
  crs::Set<Edge*> removedEdges;
  BoundaryEdit edit(copy, &geom, components, options, listsNewEdges ? &newEdgeTags : nullptr, &removedEdges);
  return edit.run(openLoops, orientedLoop);
}

}

Err editFaceBoundaryWithOpenCurveLoops(Face* pFace, Geometry* pGeom, Arr<CurveLoop*> const* openLoops,
                                       CurveLoop const* orientedLoop, bool alongOrientedCurve,
                                       FaceComponents* components, crs::Set<std::pair<Edge*, int>>* pNewEdgeTags,
                                       crs::Set<Edge*>* pRemovedEdges, bool copyTagOnEdgeSplit, ElementId gStyleId,
                                       bool useGStyleForAll, crs::Set<Edge*>* pNewBoundaryEdges, bool strictChecks) {
  if (!pFace || !pGeom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to editFaceBoundaryWithOpenCurveLoops.");
  if (!openLoops || openLoops->empty()) return ERR_SUCCESS;
  BoundaryEditOptions const options = {alongOrientedCurve, copyTagOnEdgeSplit, gStyleId, useGStyleForAll, strictChecks};
  if (Err const err = tryOnCopy(*pFace, pGeom->getTessEpsCntrl(), options, /*listsNewEdges=*/pNewEdgeTags != nullptr,
                                *openLoops, orientedLoop)) {
    return err;
  }
  crs::Set<Edge*> removedEdges;
  BoundaryEdit edit(pFace, pGeom, *components, options, pNewEdgeTags, pRemovedEdges ? pRemovedEdges : &removedEdges);
  if (Err const err = edit.run(*openLoops, orientedLoop)) return err;
  if (pNewBoundaryEdges) edit.findNewBoundaryEdges(pNewBoundaryEdges);
  return ERR_SUCCESS;
}
