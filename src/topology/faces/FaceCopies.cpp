#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/GeomGenerator.h"
#include "history/HistTypes.h"
#include "surfaces/SharedSurface.h"
#include "surfaces/SurfaceCast.h"
#include "topology/edges/Edge.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Face";

// The face and its surface

Face* Face::copy(FaceHist const* hist, Geometry* geom, bool copyEnvelope, bool geomTakesFace) const {
  return copyInternal(hist, geom, copyEnvelope, geomTakesFace, /*sharedSurface=*/nullptr);
}

Face* Face::copyWithSharedSurface(Owner<SharedSurface>& sharedSurface, Geometry* geom, FaceHist const* hist,
                                  bool copyEnvelope, bool geomTakesFace) const {
  if (!sharedSurface || !geom) return A_FAIL(nullptr, 5, "Invalid input for Face::copyWithSharedSurface.");
  return copyInternal(hist, geom, copyEnvelope, geomTakesFace, &sharedSurface);
}

Face* Face::copyInternal(FaceHist const* hist, Geometry* geom, bool copyEnvelope, bool geomTakesFace,
                         Owner<SharedSurface>* sharedSurface) const {
  if (!m_pSurf) return A_FAIL(nullptr, 5, "Invalid input for Face::copyInternal.");

  // Within one geometry that allows it, the copy shares the master surface of this face.
  Owner<SharedSurface> ownWrapper;
  if (!sharedSurface && usesSharedSurface()) {
    auto const* const wrapper = surfaceCast<SharedSurface>(m_pSurf.get());
    if (!wrapper) return A_FAIL(nullptr, 5, "Inconsistency between surfaceType() and downcast().");
    if (geom && wrapper->getGeometry() == geom && geom->surfaceSharingIsAllowed()) {
      if (wrapper->getSharedSurfInfoIdx() < 0) return A_FAIL(nullptr, 5, "sharedSurfInfoIdx is invalid.");
      ownWrapper.reset(new SharedSurface(geom, wrapper->getSharedSurfInfoIdx()));
      if (ownWrapper->surfaceType() != SURF_TYPE_SHAREDSURFACE)
        return A_FAIL(nullptr, 5, "Cannot create a SharedSurface.");
      sharedSurface = &ownWrapper;
    }
  } else if (sharedSurface && (*sharedSurface)->getSharedSurfInfoIdx() < 0) {
    return A_FAIL(nullptr, 5, "sharedSurfInfoIdx is invalid.");
  }

  Owner<Face> copy(sharedSurface ? new Face(*this, *sharedSurface) : new Face(*this));
  if (!copy->m_pSurf) return A_FAIL(nullptr, 5, "Cannot create a new face.");
  if (!copyEnvelope) {
    copy->obsoleteEnvelope();
    copy->getSurfaceForWrite()->unsetEnvelope();
  }
  if (hist && !geom) return A_FAIL(nullptr, 5, "Face::copy needs Geometry for face history.");

  Face* const face = copy.release();
  if (geom && geomTakesFace) geom->acquireFace(face);
  GeomGenerator* const generator = geom ? geom->getCurGeomGenerator() : nullptr;
  face->setTag(hist && generator ? generator->updateForFace(face, *hist) : -1);
  return face;
}

// The face with loops and edges of its own

namespace {

// Copies the loops of one face to another, and takes the new edges back when it can't be finished.
class LoopCopier {
 public:
  struct EdgeRules {
    bool m_withoutHistory, m_markByNeighbor, m_hide;
    int m_keyValue, m_keyLastValue;
  };

  LoopCopier(Face const* source, Face* target, Geometry* geom, EdgeRules const& rules)
      : m_source(source), m_target(target), m_geom(geom), m_rules(rules) {}

  bool copyLoops() {
    EdgeLoop* copy = nullptr;
    for (EdgeLoop const* loop = m_source->getFirstLoop(); loop; loop = loop->nextLoop()) {
      EdgeLoop* const last = std::exchange(copy, new EdgeLoop(*loop, m_target));
      m_target->appendLoop(copy, last);
      m_oldToNew[loop] = copy;
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
        if (!copyEdge(it.data(), copy)) return false;
    }
    return true;
  }

  void removeEdges() {
    for (Edge* edge : m_edges) {
      if (edge->m_next[0]) edge->removeFromLoop(m_target, /*updateFaceEnvelope=*/false);
      m_geom->removeEdge(edge, nullptr);
    }
  }

  crs::Map<GEdgeBase const*, GEdgeBase*> const& getOldToNew() const { return m_oldToNew; }

 private:
  bool copyEdge(Edge const* edge, EdgeLoop* loop) {
    EdgeHist const hist = makeHistory(edge);
    Edge* const copy = edge->copy(m_geom, m_rules.m_withoutHistory ? nullptr : &hist, /*copyLinks=*/false,
                                  /*keepTag=*/m_rules.m_withoutHistory);
    if (!copy) return false;
    m_edges.append(copy);
    m_oldToNew[edge] = copy;

    int const side = copy->getSide(m_source);
    if (side < 0) return false;
    copy->setFace(side, m_target);
    copy->setFace(1 - side, nullptr);
    if (side == 1) copy->swapSides();
    if (m_rules.m_hide) copy->setVisibleType(VT_HIDDEN);
    loop->append(copy, /*updateEnvelopes=*/true);
    return true;
  }

  EdgeHist makeHistory(Edge const* edge) const {
    int value = m_rules.m_keyValue;
    if (m_rules.m_markByNeighbor) {
      Face const* const neighbor = edge->getOtherFace(m_source);
      value = neighbor && neighbor->getTag() < m_source->getTag() ? -2 : -1;
    }
    return EdgeHist(StandAloneCopiedEdge, edge->getTag(), value, m_rules.m_keyLastValue);
  }

  Face const* const m_source;
  Face* const m_target;
  Geometry* const m_geom;
  EdgeRules const m_rules;
  Arr<Edge*> m_edges;
  crs::Map<GEdgeBase const*, GEdgeBase*> m_oldToNew;
};

}

Face* Face::standAloneCopy(Geometry* geom, FaceHist const* hist, crs::Map<GEdgeBase const*, GEdgeBase*>* oldToNew,
                           bool edgesWithoutHistory, bool markEdgesByNeighbor, bool hideEdges, bool clearHatch,
                           int edgeKeyValue, int edgeKeyLastValue, int faceKeyLastValue) const {
  if (!m_pSurf || !geom) return A_FAIL(nullptr, 5, "Invalid input to Face::standAloneCopy.");
  if (markEdgesByNeighbor && edgeKeyValue != -1) return A_FAIL(nullptr, 5, "Invalid input for Face::standAloneCopy.");

  Owner<Face> copy(new Face(*this));
  if (clearHatch) {
    copy->clearHatching();
    copy->setRenderStyleId(ElementId(-1));
  }
  GeomGenerator* const generator = geom->getCurGeomGenerator();
  if (generator) {
    copy->setTag(generator->updateForFace(copy.get(),
                                          hist ? *hist : FaceHist(StandAloneCopiedFace, getTag(), faceKeyLastValue)));
  } else if (hist) {
    return A_FAIL(nullptr, 5, "Invalid input for Face::standAloneCopy (face history without GeomGenerator)");
  }
  if (!isActive()) return copy.release();

  LoopCopier copier(this, copy.get(), geom,
                    {edgesWithoutHistory, markEdgesByNeighbor, hideEdges, edgeKeyValue, edgeKeyLastValue});
  if (!copier.copyLoops()) {
    copier.removeEdges();
    if (generator) generator->clearGeomTableEntry(copy->getTag());
    return A_FAIL(nullptr, 5, "Trouble in Face::standAloneCopy.");
  }
  if (oldToNew)
    for (auto const& [old, made] : copier.getOldToNew()) (*oldToNew)[old] = made;
  return copy.release();
}
