/*
 * Cuts a face along chains of edges that run through it, all in one pass. Curves and surface
 * intersections are first converted to chains and then take the same way. The chains are trimmed
 * to the face and checked against each other, the boundary is divided at their ends, and new loops
 * are traced through old and new edges. Counter-clockwise loops become the outlines of the pieces;
 * clockwise ones are holes, which wait on a face of their own until all outlines are in place. The
 * steps share their results through the members of one splitter object, so their order matters.
 */
#include "intersection/faceSplitting/SplitFaceWithEdgeChains.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "curves/loops/CurveLoop.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeDataCache.h"
#include "intersection/edgeCrossings/EdgeOverlaps.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/EdgeChainEnds.h"
#include "intersection/faceSplitting/PreEdgeChain.h"
#include "intersection/faceSplitting/SplitFacePieces.h"
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"
#include "intersection/faceSplitting/TraceNewLoops.h"
#include "intersection/faceSplitting/TracedLoop.h"
#include "intersection/faceSplitting/TrimEdgeChainToFace.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/faceSurface/XSegIsCoincWithEdges.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

static char const A_SOURCE[] = "FaceInt";

// Along chains

namespace {

// Serves a single split. Each step of run reads what earlier ones left in the members, and the
// destructor clears up by the state they are in when run returns.
class EdgeChainSplitter {
 public:
  EdgeChainSplitter(Geometry* geom, Face* face, Arr<Face*>* newFaces, bool keepInputFace, bool addToGeometry)
      : m_geom(geom),
        m_face(face),
        m_newFaces(*newFaces),
        m_keepInputFace(keepInputFace),
        m_addToGeometry(addToGeometry),
        m_tol(geom->getVertexTol()) {}

  ~EdgeChainSplitter() {
    // Whatever a failed split has left there must not refer to it any longer.
    if (m_holesFace && m_holesFace->getFirstLoop()) m_geom->removeFace(m_holesFace.get(), /*makeInactive=*/true);
    if (m_isDone) return;
    removeUnusedChainEdges();
    for (Arr<EdgeLoop*>* loops : {&m_oldOuterLoops, &m_oldHoles})
      for (EdgeLoop* loop : *loops) (void)deleteIfEmpty(loop);
  }

  Err run(OwnerArr<PreEdgeChain> const& chains, int histThird, bool splitFlag, bool useNewTagRule, bool negateTag) {
    // Up to the test for coincident edges only new edges have been made and the boundary is still
    // whole, so the checks that turn chains down belong here, before divideBoundary.
    if (makeChainEdges(chains, histThird)) return ERR_FAILURE;
    bool intersect = false;
    if (edgeChainsIntersect(m_edges, m_geom->useOldIntersectors(), &intersect)) return ERR_FAILURE;
    if (intersect) return ERR_BAD_ARGUMENTS;
    if (doAnyEdgesCoincide()) return ERR_NOT_APPLICABLE;

    // The old loops have to be listed before any edges move to new ones. Afterwards an empty loop
    // in these lists is one that a chain has touched, and a loop with edges is one to be carried
    // over whole.
    m_face->getOuterLoops(&m_oldOuterLoops, &m_oldHoles);
    if (divideBoundary(splitFlag) || associateChains()) return ERR_FAILURE;
    if (traceNewLoops(m_face, m_vertices, m_chainVertices, &m_maps, m_tol, &m_ccwLoops, &m_cwLoops)) {
      return ERR_NOT_APPLICABLE;
    }
    if (makeHoles()) return ERR_FAILURE;
    // Has to come before makeFaces, because the tags go into the keys of the new faces and may
    // change which loop comes last.
    findTags(useNewTagRule, negateTag);
    if (makeFaces() || moveUntouchedLoops()) return ERR_FAILURE;
    // Every outline brings one face, so the counts differ if newFaces was not empty at the start:
    // one old entry and two pieces make 3 faces against 2 loops.
    if (m_newFaces.size() != m_outerLoops.size()) {
      return A_FAIL(ERR_FAILURE, 5, "Inconsistency in splitFaceWithEdgeChains.");
    }
    if (placeHoles() || checkThatChainsSeparate()) return ERR_FAILURE;

    for (Face* face : m_newFaces) face->updateEnvelopeOptimizeLoopChains(/*loopsToUpdate=*/nullptr);
    // The input face goes last, since the new faces are copied from it and untouched loops stay on
    // it until they are moved.
    if (!m_keepInputFace) m_geom->removeFace(m_face, /*makeInactive=*/true);
    m_isDone = true;
    return ERR_SUCCESS;
  }

 private:
  // --- New edges

  Err makeChainEdges(OwnerArr<PreEdgeChain> const& chains, int histThird) {
    // Shared by all chains, as they are trimmed against the same boundary.
    crs::Map<Edge const*, EdgeDataCache> edgeCache;
    for (int i = 0; i < chains.size(); ++i) {
      if (trimEdgeChainToFaceBndy(chains[i], m_face, m_geom->getTessEpsCntrl(), &m_chains, /*outsideChains=*/nullptr,
                                  /*boundaryChains=*/nullptr, /*append=*/true, &m_edges, /*outsideEdges=*/nullptr,
                                  /*boundaryEdges=*/nullptr, m_geom, SplitFaceProjEdge, histThird,
                                  m_geom->useOldIntersectors(), &edgeCache)) {
        return ERR_FAILURE;
      }
    }
    // Everything later pairs a chain with its edges by index, so the two lists must be equally
    // long. They need not match the number of chains handed in, as trimming keeps only the parts
    // inside the face.
    return m_chains.size() == m_edges.size() ? ERR_SUCCESS : ERR_FAILURE;
  }

  // They don't cross, but nothing lies between them that could be traced.
  bool doAnyEdgesCoincide() const {
    std::vector<std::pair<XYZ, Edge const*>> edges;  // by the middle between their ends
    for (Arr<Edge*> const& chain : m_edges) {
      for (Edge const* edge : chain) {
        XYZ start, end;
        if (!edge->evalxyz(0, start, nullptr, nullptr) && !edge->evalxyz(1, end, nullptr, nullptr))
          edges.emplace_back((start + end) * 0.5, edge);
      }
    }
    std::sort(edges.begin(), edges.end(), [](auto const& a, auto const& b) { return a.first.x < b.first.x; });
    for (auto edge = edges.begin(); edge != edges.end(); ++edge) {
      // Points can't be closer than their distance in x, so in the sorted list the search may stop
      // at the first x that is too far off. With a tolerance of 0.01 and middles at x = 1.000,
      // 1.005 and 1.300, the first is compared with the second only.
      for (auto other = edge + 1; other != edges.end() && other->first.x - edge->first.x <= m_tol; ++other) {
        if (vecDist(edge->first, other->first) <= m_tol && areEdgesCoincident(edge->second, other->second, m_tol))
          return true;
      }
    }
    return false;
  }

  // Collects the vertices of all chains before it splits any edge, so that the boundary is divided
  // in a single call with the complete list.
  Err divideBoundary(bool splitFlag) {
    for (int i = 0; i < m_chains.size(); ++i) {
      if (createVerticesFromEdgeChainEnds(m_chains[i], m_tol, m_face, &m_vertices, &m_chainVertices[0],
                                          &m_chainVertices[1])) {
        return ERR_FAILURE;
      }
    }
    return splitEdgesAtVertices(m_vertices, m_geom->getTessEpsCntrl(), m_geom, /*histGen=*/nullptr, splitFlag,
                                /*newEdges=*/nullptr, /*progress=*/nullptr);
  }

  // Needs the vertices from divideBoundary: the two maps give the index in m_vertices for each end
  // of a chain. The array must not grow here, since pointers to its elements are handed on.
  Err associateChains() {
    for (int i = 0; i < m_chains.size(); ++i) {
      PreEdgeChain const* const chain = m_chains[i];
      if (associateChainWithEdges(&m_maps, chain, &m_edges[i])) {
        return A_FAIL(ERR_FAILURE, 5,
                      "splitFaceWithEdgeChains: Failure to associate edge chain with corresponding edges.");
      }
      if (addPntOnEdgeForEdgeChainEnds(m_edges[i], m_tol, &m_vertices[m_chainVertices[0][chain]],
                                       &m_vertices[m_chainVertices[1][chain]])) {
        return A_FAIL(ERR_FAILURE, 5, "splitFaceWithEdgeChains: Failed to add PntOnEdge for ends of chain.");
      }
    }
    return ERR_SUCCESS;
  }

  // Those that no face has taken up are rings of their own. Others may have gone with a face.
  void removeUnusedChainEdges() {
    crs::Set<Edge const*> chainEdges;
    for (Arr<Edge*> const& edges : m_edges) chainEdges.insert(edges.begin(), edges.end());
    for (int i = m_geom->allEdgeCount() - 1; i >= 0 && !chainEdges.empty(); --i) {
      Edge* const edge = m_geom->getEdgeList()[i];
      if (!chainEdges.erase(edge) || edge->m_next[0] != edge) continue;
      setAllLinks(edge, nullptr);
      m_geom->removeEdge(edge);
    }
  }

  // --- New faces

  Err moveToFace(TracedLoop const* traced, Face* face, Arr<EdgeLoop*>* loops) {
    EdgeLoop* loop = nullptr;
    if (tracedLoopToLoopOnFace(traced, m_face, face, &loop, /*detachEmptyLoops=*/true)) {
      return A_FAIL(ERR_FAILURE, 5, "splitFaceWithEdgeChains: Cannot create loop on new face.");
    }
    loops->append(loop);
    return ERR_SUCCESS;
  }

  // They wait on a face of their own until those that they belong to are there.
  Err makeHoles() {
    m_holesFace.reset(m_face->copy(/*hist=*/nullptr, /*geom=*/nullptr, /*copyEnvelope=*/false, /*geomTakesFace=*/true));
    if (!m_holesFace) return ERR_FAILURE;
    for (int i = 0; i < m_cwLoops.size(); ++i) {
      if (moveToFace(m_cwLoops[i], m_holesFace.get(), &m_holes)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // By the new rule, the loop with the smallest tag comes last, where the input face is reused.
  void findTags(bool useNewTagRule, bool negateTag) {
    int const last = m_ccwLoops.size() - 1;
    m_tags.resize(last + 1);
    int smallest = -1;
    for (int i = last; i >= 0; --i) {
      m_tags[i] = useNewTagRule ? getTagForSplitFaceNew(m_ccwLoops[i], negateTag) : getTagForSplitFace(m_ccwLoops[i]);
      if (m_tags[i] < (smallest < 0 ? NO_EDGE_TAG : m_tags[smallest])) smallest = i;
    }
    if (!useNewTagRule || smallest < 0 || smallest == last) return;
    m_ccwLoops.slot(smallest).swap(m_ccwLoops.slot(last));
    // The tags have to move with their loops, as makeFaces reads both by the same index.
    std::swap(m_tags[smallest], m_tags[last]);
  }

  Face* addFace(int tag) {
    // The key is made of the tag of the input face and the number for this piece.
    FaceHist const hist(SplitFaceByCurveLoops, m_face->getTag(), tag);
    Face* const face = makeCopyOfFace(m_face, &hist, m_geom, m_addToGeometry);
    if (!face) return A_FAIL(nullptr, 5, "pNewFace is null.");
    m_newFaces.append(face);
    return face;
  }
  Face* reuseInputFace() {
    m_newFaces.append(m_face);
    return m_face;
  }

  // With three loops and keepInputFace, the first two get new faces and the third goes to the
  // input face. Being last, it takes up its new loop only after the copies have been made from it.
  Err makeFaces() {
    for (int i = 0; i < m_ccwLoops.size(); ++i) {
      bool const isLast = i == m_ccwLoops.size() - 1;
      Face* const face = m_keepInputFace && isLast ? reuseInputFace() : addFace(m_tags[i]);
      if (!face || moveToFace(m_ccwLoops[i], face, &m_outerLoops)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // A loop that has lost its edges to others has left the face, which doesn't own it any longer.
  bool deleteIfEmpty(EdgeLoop* loop) const {
    if (!loop || loop->first()) return false;
    EdgeLoop const* kept = m_face->getFirstLoop();
    while (kept && kept != loop) kept = kept->nextLoop();
    if (!kept) EdgeLoop::deleteThis(loop);
    return true;
  }

  // An outer loop that no chain has touched gets a face of its own.
  Err moveUntouchedLoops() {
    for (int i = 0; i < m_oldOuterLoops.size(); ++i) {
      // The slot is cleared, so that the destructor doesn't look at this loop again if a later
      // step fails; by then it may have been deleted.
      EdgeLoop* const loop = std::exchange(m_oldOuterLoops[i], nullptr);
      if (deleteIfEmpty(loop)) continue;
      m_outerLoops.append(loop);
      bool const isLast = i == m_oldOuterLoops.size() - 1;
      // If makeFaces had any loop, the last one has taken the input face. It is free here only if
      // no counter-clockwise loop was traced, and must not be listed twice.
      bool const reuses = m_keepInputFace && isLast && m_newFaces.find(m_face) < 0;
      Face* const face = reuses ? reuseInputFace() : addFace(getMinEdgeTag(loop));
      if (!face || loop->remapTo(face, /*keepPoints=*/true)) return ERR_FAILURE;
    }
    // Untouched holes join the clockwise loops that were traced, since the face they lie in may
    // have been cut and they need a new home just the same.
    for (EdgeLoop* loop : m_oldHoles)
      if (!deleteIfEmpty(loop)) m_holes.append(loop);
    m_oldHoles.clear();
    return ERR_SUCCESS;
  }

  // Needs all outlines on their final faces, those of makeFaces as well as the untouched ones. The
  // innermost one counts: a hole in an island belongs to the island and not to the piece around
  // it.
  Err placeHoles() {
    for (EdgeLoop* hole : m_holes) {
      int const i = getContainingLoop(hole, m_outerLoops, m_tol);
      if (i < 0) {
        removeFacesFromGeometry(m_newFaces, m_geom);
        return A_FAIL(ERR_FAILURE, 8, "splitFaceWithEdgeChains: Could not assign inner loop to a face.");
      }
      if (hole->remapTo(m_outerLoops[i]->getFace(), /*keepPoints=*/true)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  // Some chain may cut nothing off.
  Err checkThatChainsSeparate() {
    for (Arr<Edge*> const& edges : m_edges) {
      for (Edge const* edge : edges) {
        if (edge->getFace(0) != edge->getFace(1)) continue;
        removeFacesFromGeometry(m_newFaces, m_geom);
        return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  Geometry* const m_geom;
  Face* const m_face;
  // The caller's own array, filled as the pieces are made. After a failure it may still list faces
  // that were removed.
  Arr<Face*>& m_newFaces;
  bool const m_keepInputFace, m_addToGeometry;
  double const m_tol;
  bool m_isDone = false;

  OwnerArr<PreEdgeChain> m_chains;  // the parts inside the face
  Arr<Arr<Edge*>> m_edges;          // of each chain
  Arr<VertexInfo2d> m_vertices;
  // One map for each end of a chain, to the index in m_vertices.
  crs::Map<PreEdgeChain const*, int> m_chainVertices[2];
  ChainEdgeMaps m_maps;

  Arr<EdgeLoop*> m_oldOuterLoops, m_oldHoles;
  OwnerArr<TracedLoop> m_ccwLoops, m_cwLoops;
  Arr<int> m_tags;  // of the counter-clockwise loops
  Owner<Face> m_holesFace;
  Arr<EdgeLoop*> m_holes;
  Arr<EdgeLoop*> m_outerLoops;  // in step with the new faces
};

}

Err splitFaceWithEdgeChains(Geometry* geom, Face* face, OwnerArr<PreEdgeChain> const& chains, Arr<Face*>* newFaces,
                            bool keepInputFace, bool addToGeometry, int histThird, bool splitFlag, bool useNewTagRule,
                            bool negateTag) {
  if (!geom || !face || !newFaces) return ERR_BAD_ARGUMENTS;
  // The splitter is a temporary, so its destructor has cleared up before the caller goes on with
  // the result.
  return EdgeChainSplitter(geom, face, newFaces, keepInputFace, addToGeometry)
      .run(chains, histThird, splitFlag, useNewTagRule, negateTag);
}

// Along curves

// Every chain has to stay inside the face or, unless that is required, the first ones must have a part there.
static Err checkWhereChainsRun(OwnerArr<PreEdgeChain> const& chains, Face* face, Geometry const& geom,
                               bool requireAllInside) {
  OwnerArr<PreEdgeChain> inside, outside;
  crs::Map<Edge const*, EdgeDataCache> edgeCache;
  for (int i = 0; i < chains.size(); ++i) {
    if (trimEdgeChainToFaceBndy(chains[i], face, geom.getTessEpsCntrl(), &inside, &outside, /*boundaryChains=*/nullptr,
                                /*append=*/true, /*insideEdges=*/nullptr, /*outsideEdges=*/nullptr,
                                /*boundaryEdges=*/nullptr, /*geom=*/nullptr, /*histType=*/-1, /*histThird=*/-1,
                                geom.useOldIntersectors(), &edgeCache)) {
      return ERR_FAILURE;
    }
    if (requireAllInside ? !outside.empty() : inside.empty()) return ERR_NOT_APPLICABLE;
  }
  return ERR_SUCCESS;
}

Err splitFaceWithCurves(Face* face, OwnerArr<CurveLoop> const& loops, Geometry* geom, Arr<Face*>* newFaces,
                        bool keepInputFace, bool addToGeometry, bool requireAllInside, bool useNewTagRule,
                        bool negateTag, Arr<Edge const*> const* freeEndEdges, bool swapInputFaceLoops) {
  if (!face || !geom || !newFaces) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Bad input to splitFaceWithCurves.");
  OwnerArr<PreEdgeChain> chains;
  for (int i = 0; i < loops.size(); ++i) {
    Owner<PreEdgeChain> chain;
    if (makePreEdgeChainFromCurveLoop(loops[i], face, geom->getTessEpsCntrl(), &chain, freeEndEdges)) {
      return ERR_BAD_ARGUMENTS;
    }
    chains.append(std::move(chain));
  }
  if (Err const err = checkWhereChainsRun(chains, face, *geom, requireAllInside)) return err;
  if (Err const err = splitFaceWithEdgeChains(geom, face, chains, newFaces, keepInputFace, addToGeometry,
                                              /*histThird=*/-1, /*splitFlag=*/false, useNewTagRule, negateTag)) {
    return err;
  }
  if (!swapInputFaceLoops || !keepInputFace) return ERR_SUCCESS;
  // Goes from the back and passes over the face itself and pieces that share its tag. For tags 12,
  // 15 and 9, where the face has 9 and is last, the loops are exchanged with the piece tagged 15.
  for (int i = newFaces->size() - 1; i >= 0; --i) {
    Face* const other = (*newFaces)[i];
    if (other->getTag() != face->getTag()) return face->swapEdgeLoops(other) ? ERR_FAILURE : ERR_SUCCESS;
  }
  return ERR_SUCCESS;
}

// Along intersections

Err splitFaceWithArbitraryXSegs(Geometry* geom, Face* face, Arr<FaceSurfXSeg> const& xSegs, Arr<Face*>* newFaces,
                                bool keepInputFace, bool addToGeometry, int histThird, bool splitFlag) {
  if (!geom || !face || !newFaces) return ERR_BAD_ARGUMENTS;
  Arr<FaceSurfXSeg> cuts;
  // Segments along the boundary are taken out first, since they would cut nothing off.
  findXSegsNotCoincWithEdges(xSegs, face, geom->getVertexTol(), &cuts);
  OwnerArr<PreEdgeChain> chains;
  for (FaceSurfXSeg const& cut : cuts) {
    Owner<PreEdgeChain> chain;
    convertXSegToPreEdgeChain(cut, &chain);
    chains.append(std::move(chain));
  }
  return splitFaceWithEdgeChains(geom, face, chains, newFaces, keepInputFace, addToGeometry, histThird, splitFlag,
                                 /*useNewTagRule=*/false, /*negateTag=*/false);
}
