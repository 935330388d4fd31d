// Copies of chosen faces of another geometry.
#include <unordered_set>

#include "basalt/diagnostics/Reports.h"
#include "booleans/solid/FindEdgesAtPnt.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/PntOnEdge.h"
#include "topology/copying/EdgeCopies.h"
#include "topology/copying/RoomForCopies.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Geometry";

namespace {

// The faces to copy, and how many nodes they have at most.
class ChosenFaces {
 public:
  // tags null: every active face.
  ChosenFaces(crs::Set<int> const* tags, bool withNeighbours, bool withRegions)
      : m_tags(tags), m_withNeighbours(withNeighbours && tags), m_withRegions(withRegions) {}

  Err collect(Geometry const& source, double tol) {
    for (ConstActiveFaceIter it(&source); !it.isDone(); it.increment()) {
      m_activeFaces.append(it.data());
      if (!isChosenByTag(it.data())) continue;
      count(it.data());
      if (m_withNeighbours && addNeighbours(it.data(), tol)) return ERR_FAILURE;
    }
    return ERR_SUCCESS;
  }

  int getNumFaces() const { return m_numFaces; }
  int getNumEdges() const { return m_numEdges; }
  // In the order of the source. The list stays as it is while copies join the source itself.
  template <class Visit>
  Err visit(Visit copy) const {
    for (Face const* face : m_activeFaces)
      if (isChosenByTag(face) || m_neighbours.count(face))
        if (Err const err = copy(face)) return err;
    return ERR_SUCCESS;
  }
  // Whether a copied edge keeps the face until that is copied too.
  bool mayBeCopied(Face const* face) const {
    return m_tags ? m_regions.count(face) || isChosenByTag(face) || m_neighbours.count(face) : face->isActive();
  }

 private:
  bool isChosenByTag(Face const* face) const { return !m_tags || m_tags->count(face->getTag()); }

  void count(Face const* face) {
    ++m_numFaces;
    m_numEdges += countEdges(*face);
    if (!m_withRegions) return;
    for (GFaceRegionIter it(face); !it.isDone(); it.increment()) {
      if (!it.current()) continue;
      m_regions.insert(it.current());
      m_numEdges += countEdges(*it.current());
    }
  }

  // The faces that touch this one at a vertex.
  Err addNeighbours(Face const* face, double tol) {
    for (ConstEdgeLoopIter it(face); !it.isDone(); it.increment()) {
      Edge const* const edge = it.data();
      if (edge->numPnts() < 2) return A_FAIL(ERR_FAILURE, 5, "Too few EdgePnts.");
      for (PntOnConstEdge const& end : {PntOnConstEdge(edge, 0, edge->m_first), {edge, 1, edge->m_last}}) {
        if (findEdgesAtPnt(end, tol, /*twoSided=*/true, &m_edgesAtPnt)) return ERR_FAILURE;
        for (PntOnEdge const& found : m_edgesAtPnt)
          for (int side : {0, 1}) {
            Face const* const neighbour = found.m_pEdge->getFace(side);
            if (neighbour && !isChosenByTag(neighbour) && m_neighbours.insert(neighbour).second) count(neighbour);
          }
      }
    }
    return ERR_SUCCESS;
  }

  crs::Set<int> const* const m_tags;
  bool const m_withNeighbours, m_withRegions;
  Arr<Face const*> m_activeFaces;
  std::unordered_set<GFace const*> m_neighbours, m_regions;
  int m_numFaces = 0, m_numEdges = 0;
  Arr<PntOnEdge> m_edgesAtPnt;
};

struct CopyRules {
  bool m_copyTags, m_withRegions;
  int m_faceHistKey0, m_extraKey;
};

// Each may be null.
struct Outputs {
  crs::Map<Face const*, Face*>* m_faces;
  crs::Map<GEdgeBase const*, GEdgeBase*>* m_edges;
  int* m_numFaces;
};

class FacesCopier {
 public:
  FacesCopier(Geometry& target, ChosenFaces const& chosen, CopyRules const& rules, Outputs const& outputs)
      : m_target(target), m_chosen(chosen), m_rules(rules), m_outputs(outputs) {}

  Err copy() {
    Err const err = m_chosen.visit([&](Face const* face) { return copyWithRegions(*face); });
    if (!err) m_edgeCopies.dropMissingFaces();
    return err;
  }

 private:
  Err copyWithRegions(Face const& face) {
    if (!m_rules.m_copyTags && face.getTag() == -1)
      return A_FAIL(ERR_FAILURE, 8, "Encountered face with unset tag - such input geometries are not handled");
    Face* copy = nullptr;
    if (Err const err = copyFace(face, /*parentCopy=*/nullptr, &copy)) return err;
    if (!m_rules.m_withRegions) return ERR_SUCCESS;
    for (GFaceRegionIter it(&face); !it.isDone(); it.increment()) {
      auto const* const region = static_cast<Face const*>(it.current());
      if (!region) continue;
      if (!m_rules.m_copyTags && region->getTag() == -1) return ERR_FAILURE;
      if (Err const err = copyFace(*region, copy, nullptr)) return err;
    }
    return ERR_SUCCESS;
  }

  Err copyFace(Face const& face, Face* parentCopy, Face** made) {
    FaceHist const hist(m_rules.m_faceHistKey0, face.getTag(), m_rules.m_extraKey);
    Face* const copy = face.copy(m_rules.m_copyTags ? nullptr : &hist, &m_target, /*copyEnvelope=*/true,
                                 /*geomTakesFace=*/!parentCopy);
    if (!copy) return ERR_FAILURE;
    if (parentCopy) parentCopy->acquireOneFaceRegion(copy);
    if (m_rules.m_copyTags) copy->setTag(face.getTag());
    if (m_outputs.m_faces) (*m_outputs.m_faces)[&face] = copy;
    if (m_outputs.m_numFaces) ++*m_outputs.m_numFaces;
    if (made) *made = copy;
    EdgeLoop* loopCopy = nullptr;
    for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
      loopCopy = copy->addLoop(/*atFront=*/false, /*withChainEnvelopes=*/false, loopCopy);
      if (Err const err = fillLoop(loopCopy, *loop, face)) return err;
    }
    return ERR_SUCCESS;
  }

  Err fillLoop(EdgeLoop* copy, EdgeLoop const& loop, Face const& face) {
    if (m_outputs.m_edges) (*m_outputs.m_edges)[&loop] = copy;
    if (loop.isEnvelopeSet()) copy->setEnvelope(*loop.GEdgeLoop::getEnvelope());
    for (ConstEdgeLoopIter it(&loop); !it.isDone(); it.increment()) {
      EdgeCopy* const edgeCopy = findOrCopyEdge(*it.data());
      if (!edgeCopy || !edgeCopy->replaceFace(&face, copy->getFace())) return ERR_FAILURE;
      copy->append(edgeCopy->get(), /*updateEnvelopes=*/true);
    }
    return ERR_SUCCESS;
  }

  EdgeCopy* findOrCopyEdge(Edge const& edge) {
    if (EdgeCopy* const found = m_edgeCopies.find(&edge)) return found;
    if (!m_rules.m_copyTags && edge.getTag() == -1)
      return A_FAIL(nullptr, 5, "Geometry::copyNearbyGeom with an argument copyTag false: the tag of pEdge is -1.");
    EdgeHist const hist(CopiedEdge, edge.getTag(), m_rules.m_extraKey, -1);
    Edge* const made =
        edge.copy(&m_target, m_rules.m_copyTags ? nullptr : &hist, /*copyLinks=*/false, /*keepTag=*/m_rules.m_copyTags);
    if (!made) return nullptr;
    if (m_outputs.m_edges) (*m_outputs.m_edges)[&edge] = made;
    EdgeCopy* const copy = m_edgeCopies.add(&edge, made);
    copy->keepFaces([&](Face const* face) { return m_chosen.mayBeCopied(face); });
    return copy;
  }

  Geometry& m_target;
  ChosenFaces const& m_chosen;
  CopyRules const m_rules;
  Outputs const m_outputs;
  EdgeCopies m_edgeCopies;
};

}

Err Geometry::copyFacesFromGeom(Geometry const* source, crs::Set<int> const* faceTags, int extraKey, bool copyTags,
                                crs::Map<Face const*, Face*>* faceMap, crs::Map<GEdgeBase const*, GEdgeBase*>* edgeMap,
                                int* numCopiedFaces, int faceHistKey0, bool withNeighbours, bool withRegions) {
  if (faceMap) faceMap->clear();
  if (edgeMap) edgeMap->clear();
  ChosenFaces chosen(faceTags, withNeighbours, withRegions);
  if (Err const err = chosen.collect(*source, getVertexTol())) return err;
  RoomForCopies const room(*this, chosen.getNumFaces(), chosen.getNumEdges());
  CopyRules const rules{copyTags, withRegions, faceHistKey0 == -1 ? int{CopiedFace} : faceHistKey0, extraKey};
  return FacesCopier(*this, chosen, rules, {faceMap, edgeMap, numCopiedFaces}).copy();
}
