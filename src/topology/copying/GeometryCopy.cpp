// Copies of whole geometries.
#include <optional>
#include <unordered_map>
#include <unordered_set>

#include "basalt/diagnostics/DebugMode.h"
#include "basalt/diagnostics/Reports.h"
#include "history/GeomGenerator.h"
#include "topology/copying/EdgeCopies.h"
#include "topology/copying/GeomCopyData.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/geometry/GeometryPointers.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Geometry";

static DebugModes::DebugMode const s_validatePointers("ValidateGeometryPointersOnCopy", 5,
                                                      "does face and active edges validation before copying geometry");

namespace {

// Copies single faces and edges as the request wants them, and records them in its maps.
class NodeCopier {
 public:
  NodeCopier(Geometry const& source, Geometry& target, GeomCopyData const& request)
      : m_source(source), m_request(request), m_target(target) {
    if (request.m_pFaceMap) request.m_pFaceMap->clear();
    if (request.m_pEdgeMap) request.m_pEdgeMap->clear();
  }
  // A geometry that is copied into itself gets its new faces at the end, after a failure too: new edges name them.
  ~NodeCopier() {
    for (int i = 0; i < m_facesToAcquire.size(); ++i) m_target.acquireFace(m_facesToAcquire.release(i));
  }

 protected:
  // With a copied parent the copy becomes a region of that. Null: the copy failed.
  Face* copyFace(Face const* face, Face* parentCopy);
  Edge* copyEdge(Edge const& edge);
  // The copy stands behind the last one of the face, if there is one.
  EdgeLoop* copyLoop(EdgeLoop const& loop, Face* faceCopy, EdgeLoop* last);

  Geometry const& m_source;
  GeomCopyData const& m_request;

 private:
  template <class Hist>
  Err makeHist(GeomHistType type, GNode const& source, std::optional<Hist>* hist);
  void record(GEdgeBase const* source, GEdgeBase* copy) {
    if (m_request.m_pEdgeMap) (*m_request.m_pEdgeMap)[source] = copy;
  }

  Geometry& m_target;
  crs::Map<int, int> m_sharedSurfIdxMap;
  OwnerArr<Face> m_facesToAcquire;
  Arr<int> m_keys;
};

// Leaves the history unset when the copy keeps the tag.
template <class Hist>
Err NodeCopier::makeHist(GeomHistType type, GNode const& source, std::optional<Hist>* hist) {
  int const tag = source.getTag();
  if (m_request.getDuplicateTags() || (m_request.m_dontTagTaglessGNodes && tag == -1)) return ERR_SUCCESS;
  if (Err const err = m_request.computeKeys(type, tag, &m_keys)) return err;
  std::copy(m_keys.begin(), m_keys.end(), hist->emplace().getKeys());
  return ERR_SUCCESS;
}

Face* NodeCopier::copyFace(Face const* face, Face* parentCopy) {
  std::optional<FaceHist> hist;
  if (!face || makeHist(GHT_FACE, *face, &hist)) return A_FAIL(nullptr, 5, "Cannot copy face.");
  FaceHist const* const pHist = hist ? &*hist : nullptr;
  bool const intoItself = &m_target == &m_source;
  bool const acquire = !parentCopy && !intoItself;
  bool const isShared = face->getOwnSurface() && face->usesSharedSurface();
  Face* const copy = isShared ? m_source.copyFaceWithSharedSurface(face, &m_target, m_sharedSurfIdxMap, pHist,
                                                                   /*copyEnvelope=*/true, acquire)
                              : face->copy(pHist, &m_target, /*copyEnvelope=*/true, acquire);
  if (!copy) return A_FAIL(nullptr, 5, "Cannot copy face.");
  if (parentCopy) {
    parentCopy->m_regions.append(copy);
  } else if (intoItself) {
    m_facesToAcquire.append(copy);
  }

  if (!hist) copy->setTag(face->getTag());
  if (m_request.m_ignoreStyles) {
    copy->setRenderStyleId(ElementId());
    copy->clearHatching();
    copy->setGStyleId(ElementId());
  }
  if (m_request.m_pFaceMap) (*m_request.m_pFaceMap)[face] = copy;
  return copy;
}

Edge* NodeCopier::copyEdge(Edge const& edge) {
  std::optional<EdgeHist> hist;
  if (makeHist(GHT_EDGE, edge, &hist)) return nullptr;
  Edge* const copy = edge.copy(&m_target, hist ? &*hist : nullptr, /*copyLinks=*/false, /*keepTag=*/!hist);
  if (!copy) return nullptr;
  if (m_request.m_ignoreStyles) copy->setGStyleId(ElementId());
  record(&edge, copy);
  return copy;
}

EdgeLoop* NodeCopier::copyLoop(EdgeLoop const& loop, Face* faceCopy, EdgeLoop* last) {
  auto* const copy = new EdgeLoop(loop, faceCopy);
  faceCopy->appendLoop(copy, last);
  record(&loop, copy);
  return copy;
}

// Copies the active faces with the edges of their loops.
class ActiveNodesCopier : NodeCopier {
 public:
  using NodeCopier::NodeCopier;

  bool copy() {
    for (ConstActiveFaceIter it(&m_source); !it.isDone(); it.increment()) {
      Face* const faceCopy = copyFaceWithLoops(*it.data(), /*parentCopy=*/nullptr);
      if (!faceCopy || !copyRegions(*it.data(), faceCopy)) return false;
    }
    for (auto& [source, edgeCopy] : m_edges)
      if (edgeCopy.clearWaitingSides() > 0)
        A_WARN(8, "A new edge points to an old face: input geometry for Geometry::copy was probably corrupt");
    return true;
  }

 private:
  bool copyRegions(Face const& face, Face* faceCopy) {
    if (m_request.m_ignoreRegions) return true;
    for (GFaceRegionIter it(&face); !it.isDone(); it.increment()) {
      auto const* const region = static_cast<Face const*>(it.current());
      if (region && region->isActive() && !copyFaceWithLoops(*region, faceCopy)) return false;
    }
    return true;
  }

  Face* copyFaceWithLoops(Face const& face, Face* parentCopy) {
    Face* const copy = copyFace(&face, parentCopy);
    if (!copy) return nullptr;
    EdgeLoop* loopCopy = nullptr;
    for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
      loopCopy = copyLoop(*loop, copy, loopCopy);
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
        if (!appendEdgeCopy(*it.data(), face, loopCopy)) return nullptr;
    }
    return copy;
  }

  bool appendEdgeCopy(Edge const& edge, Face const& face, EdgeLoop* loopCopy) {
    EdgeCopy* copy = m_edges.find(&edge);
    if (!copy) {
      Edge* const made = copyEdge(edge);
      if (!made) return false;
      copy = m_edges.add(&edge, made);
      copy->keepFaces([](Face const* neighbour) { return neighbour->isActive(); });
    }
    if (!copy->replaceFace(&face, loopCopy->getFace())) {
      if (m_request.m_pResultGeometry)
        A_WARN(8,
               "Topological corruption in Geometry::copy; if pResultGeometry was provided on input, it has been "
               "corrupted.");
      return false;
    }
    loopCopy->append(copy->get(), /*updateEnvelopes=*/false);
    return true;
  }

  EdgeCopies m_edges;
};

// Copies all faces and edges, whatever their states, with the links between them.
class AllNodesCopier : NodeCopier {
 public:
  using NodeCopier::NodeCopier;

  bool copy() {
    for (ConstFaceIter it(&m_source); !it.isDone(); it.increment()) {
      Face* const faceCopy = copyFaceWithEmptyLoops(it.data(), /*parentCopy=*/nullptr);
      if (!faceCopy || !copyRegions(*it.data(), faceCopy)) return false;
    }
    if (!copyEdges()) return false;
    relink();
    return true;
  }

 private:
  bool copyRegions(Face const& face, Face* faceCopy) {
    for (GFaceRegionIter it(&face); !it.isDone(); it.increment()) {
      auto const* const region = static_cast<Face const*>(it.current());
      if (m_request.m_ignoreRegions) {
        if (region) m_skippedRegions.insert(region);
      } else if (!copyFaceWithEmptyLoops(region, faceCopy)) {
        return false;
      }
    }
    return true;
  }

  Face* copyFaceWithEmptyLoops(Face const* face, Face* parentCopy) {
    Face* const copy = copyFace(face, parentCopy);
    if (!copy) return nullptr;
    m_faces[face] = copy;
    EdgeLoop* loopCopy = nullptr;
    for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
      loopCopy = copyLoop(*loop, copy, loopCopy);
      m_nodes[loop] = loopCopy;
      m_loops.append({loop, loopCopy});
    }
    return copy;
  }

  bool copyEdges() {
    OwnerArr<Edge> const& list = m_source.getEdgeList();
    int const numEdges = list.size();  // the copies may join this very list
    m_edges.reserve(numEdges);
    m_nodes.reserve(numEdges + m_loops.size());
    for (int i = 0; i < numEdges; ++i) {
      Edge const* const edge = list[i];
      if (!edge) {
        A_WARN(5, "Null edge.");
        continue;
      }
      if (m_skippedRegions.count(edge->m_face[0]) || m_skippedRegions.count(edge->m_face[1])) continue;
      Edge* const copy = copyEdge(*edge);
      if (!copy) return false;
      for (int side : {0, 1}) copy->setFace(side, find(m_faces, edge->m_face[side]));
      m_nodes[edge] = copy;
      m_edges.append({edge, copy});
    }
    return true;
  }

  void relink() {
    for (auto const& [loop, copy] : m_loops) {
      copy->setNext(find(m_nodes, loop->m_pNext));
      copy->setPrev(find(m_nodes, loop->m_pPrev));
    }
    for (auto const& [edge, copy] : m_edges)
      for (int side : {0, 1}) {
        copy->setNext(find(m_nodes, edge->m_next[side]), side);
        copy->setPrev(find(m_nodes, edge->m_prev[side]), side);
      }
  }

  // Null for a node without a copy.
  template <class Node>
  static Node* find(std::unordered_map<Node const*, Node*> const& copies, Node const* source) {
    auto const found = copies.find(source);
    return found == copies.end() ? nullptr : found->second;
  }

  std::unordered_set<GFace const*> m_skippedRegions;
  std::unordered_map<GFace const*, GFace*> m_faces;
  std::unordered_map<GEdgeBase const*, GEdgeBase*> m_nodes;  // loops and edges
  Arr<std::pair<EdgeLoop const*, EdgeLoop*>> m_loops;
  Arr<std::pair<Edge const*, Edge*>> m_edges;
};

}

Geometry* Geometry::copy(GeomCopyData const& request) const {
  request.validateAndWarn();
  if (s_validatePointers.isSet() && !validateGeometryPointers(*this)) A_WARN(8, "bad pointers in Geometry");

  // After a failure the table forgets the nodes of a geometry that goes again.
  GeomGenerator* const generator = request.m_pGenerator;
  GeometryOwner made(request.m_pResultGeometry ? nullptr : new Geometry(*this), generator);
  Geometry* const target = made ? made.ptr() : request.m_pResultGeometry;
  if (generator) target->setCurGeomGenerator(generator);
  if (made) {
    if (request.m_ignoreStyles) made->setGStyleId(ElementId());
    if (!request.m_onlyActive) made->allocFacesEdgesArrForCopy(m_faces.size(), m_pEdges.size());
    if (generator && m_geometryTag != -1) {
      Arr<int> keys;
      if (request.computeKeys(GHT_GEOMETRY, m_geometryTag, &keys)) return nullptr;
      made->setGeometryTag(*generator, CurveHist(keys[0], keys[1], keys[2], -1, -1));
    }
  }

  bool const isCopied = request.m_onlyActive ? ActiveNodesCopier(*this, *target, request).copy()
                                             : AllNodesCopier(*this, *target, request).copy();
  if (!isCopied) return nullptr;
  target->resizeFacesEdgesArrAfterCopy();
  return made ? made.relinquish() : target;
}

Geometry* Geometry::copy(GeomGenerator* generator, bool duplicateTags, bool onlyActive, int extraKey) const {
  if (duplicateTags != !generator) return A_FAIL(nullptr, 5, "Invalid input for Geometry::copy.");
  return copy(GeomCopyData(generator).setOnlyActive(onlyActive).setExtraKey(extraKey));
}

GBRep* Geometry::copyAllWithoutGeomGenerator() const {
  return copy(/*generator=*/nullptr, /*duplicateTags=*/true, /*onlyActive=*/false, /*extraKey=*/-1);
}

Err Geometry::addCopyOfGeometry(Geometry const* source, int extraKey, int faceHistKey0) {
  if (!source || source == this) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Invalid input for Geometry::addCopyOfGeometry.");
  Owner<Geometry> const copied(
      source->copy(GeomCopyData(m_pCurGeomGenerator).setExtraKey(extraKey).setFaceHistKey0(faceHistKey0)));
  if (!copied) return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Cannot copy Geometry.");
  transferContent(copied.get());
  return ERR_SUCCESS;
}

// The lists of a copy

void Geometry::allocFacesEdgesArrForCopy(int numFaces, int numEdges) {
  A_REQUIRE(m_faces.empty() && m_pEdges.empty());
  m_faces.resize(numFaces);
  m_pEdges.resize(numEdges);
  m_faceRefillIdx = m_edgeRefillIdx = 0;
}

void Geometry::resizeFacesEdgesArrAfterCopy() {
  if (m_faceRefillIdx >= 0) m_faces.resize(m_faceRefillIdx);
  if (m_edgeRefillIdx >= 0) m_pEdges.resize(m_edgeRefillIdx);
  m_faceRefillIdx = m_edgeRefillIdx = -1;
}
