// The part of another geometry that comes close to this one.
#include "basalt/diagnostics/Reports.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "topology/copying/EdgeCopies.h"
#include "topology/copying/RoomForCopies.h"
#include "topology/geometry/FaceIter.h"
#include "topology/loops/EdgeLoopIter.h"

static char const A_SOURCE[] = "Geometry";

namespace {

template <class Node>
using Boxes = crs::Map<Node const*, Outline>;

struct AllBoxes {
  Outline m_total;
  Boxes<Face> m_faces;
  Boxes<Edge> m_edges;
  Boxes<EdgeLoop> m_loops;

  Err compute(Geometry const& geom) { return geom.computeBBoxes(&m_total, &m_faces, &m_edges, &m_loops); }
};

// An empty one for a node without a box.
template <class Node>
Outline findBox(Boxes<Node> const& boxes, Node const* node) {
  auto const found = boxes.find(node);
  return found == boxes.end() ? Outline() : found->second;
}

Outline findEdgeBox(AllBoxes const& boxes, Edge const* edge) {
  Outline const box = findBox(boxes.m_edges, edge);
  if (box.isEmpty()) A_WARN(5, "Empty bbox for Edge.");
  return box;
}

// Whether the box of the node meets that of the other geometry. An empty one is reported.
template <class Node>
bool isNear(Boxes<Node> const& boxes, Node const* node, Outline const& other, double tol, char const* warning) {
  Outline const box = findBox(boxes, node);
  if (box.isEmpty()) return A_FAIL(false, 5, "%s", warning);
  return box.intersects(other, tol);
}

constexpr char EMPTY_FACE_BOX[] = "Empty bbox for face.";
constexpr char EMPTY_LOOP_BOX[] = "Empty bbox for EdgeLoop.";

template <class... Outputs>
void clearAll(Outputs*... outputs) {
  (..., (outputs ? outputs->clear() : void()));
}

template <class... Outlines>
void emptyAll(Outlines*... outlines) {
  (..., (outlines ? outlines->makeEmpty() : void()));
}

void recordLoopBoxes(Face const* face, AllBoxes const& boxes, Boxes<Edge>* edgeOutlines,
                     Boxes<EdgeLoop>* loopOutlines) {
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    Outline const box = findBox(boxes.m_loops, loop);
    if (box.isEmpty()) {
      A_WARN(5, EMPTY_LOOP_BOX);
      continue;
    }
    if (loopOutlines) (*loopOutlines)[loop] = box;
    if (!edgeOutlines) continue;
    for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment())
      (*edgeOutlines)[it.data()] = findEdgeBox(boxes, it.data());
  }
}

}

Err Geometry::getNearbyFaces(Geometry const* other, Arr<Face const*>& nearbyFaces, Boxes<Face>* faceOutlines,
                             Boxes<Edge>* edgeOutlines, Boxes<EdgeLoop>* loopOutlines, Outline* thisOutline,
                             Outline* otherOutline, Outline* nearbyOutline) const {
  nearbyFaces.clear();
  clearAll(faceOutlines, edgeOutlines, loopOutlines);
  emptyAll(thisOutline, otherOutline, nearbyOutline);

  Outline own;
  AllBoxes boxes;
  if (computeBBoxes(&own, faceOutlines) || boxes.compute(*other)) return ERR_FAILURE;
  if (thisOutline) *thisOutline = own;
  if (otherOutline) *otherOutline = boxes.m_total;
  double const tol = getVertexTol();
  if (!own.intersects(boxes.m_total, tol)) return ERR_SUCCESS;

  for (ConstActiveFaceIter it(other); !it.isDone(); it.increment()) {
    Face const* const face = it.data();
    if (!isNear(boxes.m_faces, face, own, tol, EMPTY_FACE_BOX)) continue;
    nearbyFaces.append(face);
    Outline const& box = boxes.m_faces[face];
    if (nearbyOutline) nearbyOutline->add(box);
    if (faceOutlines) (*faceOutlines)[face] = box;
    if (edgeOutlines || loopOutlines) recordLoopBoxes(face, boxes, edgeOutlines, loopOutlines);
  }
  return ERR_SUCCESS;
}

struct NearbyCopyRules {
  bool m_onlyNearby, m_skipFarInnerLoops;
  int m_faceHistKey0, m_extraKey;
};

// Each may be null.
struct NearbyCopyOutputs {
  Boxes<Face>* m_faceOutlines;
  Boxes<Edge>* m_edgeOutlines;
  Boxes<EdgeLoop>* m_loopOutlines;
  Outline* m_copiedOutline;
  crs::Map<Face const*, Face*>* m_faces;
  crs::Map<GEdgeBase const*, GEdgeBase*>* m_edges;
};

namespace {

class NearbyCopier {
 public:
  NearbyCopier(Geometry const& source, AllBoxes const& sourceBoxes, Geometry& target, Outline const& targetBox,
               NearbyCopyRules const& rules, NearbyCopyOutputs const& outputs)
      : m_source(source),
        m_boxes(sourceBoxes),
        m_target(target),
        m_targetBox(targetBox),
        m_rules(rules),
        m_outputs(outputs) {}

  Err copy(Arr<Face const*> const& faces) {
    for (Face const* face : faces) {
      if (m_rules.m_onlyNearby && !isNearTarget(m_boxes.m_faces, face, EMPTY_FACE_BOX)) continue;
      Face* const copy = copyFace(*face);
      if (!copy) return A_FAIL(ERR_FAILURE, 5, "Cannot copy face.");
      if (Err const err = copyLoops(*face, copy)) return err;
    }
    m_edgeCopies.dropMissingFaces();
    return ERR_SUCCESS;
  }

 private:
  template <class Node>
  bool isNearTarget(Boxes<Node> const& boxes, Node const* node, char const* warning) const {
    return isNear(boxes, node, m_targetBox, m_target.getVertexTol(), warning);
  }

  Face* copyFace(Face const& face) {
    FaceHist const hist(m_rules.m_faceHistKey0, face.getTag(), m_rules.m_extraKey);
    bool const isShared = face.getOwnSurface() && face.usesSharedSurface();
    Face* const copy = isShared ? m_source.copyFaceWithSharedSurface(&face, &m_target, m_sharedSurfIdxMap, &hist,
                                                                     /*copyEnvelope=*/true, /*acquire=*/true)
                                : face.copy(&hist, &m_target, /*copyEnvelope=*/true, /*geomTakesFace=*/true);
    if (!copy) return nullptr;
    Outline const box = findBox(m_boxes.m_faces, &face);
    if (m_outputs.m_faceOutlines) (*m_outputs.m_faceOutlines)[copy] = box;
    if (m_outputs.m_copiedOutline) m_outputs.m_copiedOutline->add(box);
    if (m_outputs.m_faces) (*m_outputs.m_faces)[&face] = copy;
    return copy;
  }

  Err copyLoops(Face const& face, Face* faceCopy) {
    Arr<std::pair<EdgeLoop const*, EdgeLoop*>> loopsWithChains;
    EdgeLoop* copy = nullptr;
    for (EdgeLoop const* loop = face.getFirstLoop(); loop; loop = loop->nextLoop()) {
      if (isFarInnerLoop(loop)) continue;
      copy = faceCopy->addLoop(/*atFront=*/false, loop->hasChainsWithEnvelopes(), copy);
      if (m_outputs.m_loopOutlines) (*m_outputs.m_loopOutlines)[copy] = findBox(m_boxes.m_loops, loop);
      record(loop, copy);
      if (loop->isEnvelopeSet()) copy->setEnvelope(*loop->GEdgeLoop::getEnvelope());
      for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
        EdgeCopy* const edgeCopy = findOrCopyEdge(*it.data());
        if (!edgeCopy || !edgeCopy->replaceFace(&face, faceCopy)) return ERR_FAILURE;
        copy->append(edgeCopy->get(), /*updateEnvelopes=*/true);
      }
      if (copy->hasChainsWithEnvelopes()) loopsWithChains.append({loop, copy});
    }
    // Each edge that joined a loop has dropped the chains of all loops of its face.
    for (auto const& [loop, loopCopy] : loopsWithChains) copyChains(*loop, loopCopy);
    return ERR_SUCCESS;
  }

  bool isFarInnerLoop(EdgeLoop const* loop) const {
    return m_rules.m_onlyNearby && m_rules.m_skipFarInnerLoops && !loop->isCCW() &&
           !isNearTarget(m_boxes.m_loops, loop, EMPTY_LOOP_BOX);
  }

  EdgeCopy* findOrCopyEdge(Edge const& edge) {
    if (EdgeCopy* const found = m_edgeCopies.find(&edge)) return found;
    EdgeHist const hist(CopiedEdge, edge.getTag(), m_rules.m_extraKey, -1);
    Edge* const made = edge.copy(&m_target, &hist, /*copyLinks=*/false, /*keepTag=*/false);
    if (!made) return nullptr;
    Outline const box = findEdgeBox(m_boxes, &edge);
    if (m_outputs.m_edgeOutlines) (*m_outputs.m_edgeOutlines)[made] = box;
    record(&edge, made);
    EdgeCopy* const copy = m_edgeCopies.add(&edge, made);
    copy->keepFaces([](Face const* face) { return face->isActive(); });
    return copy;
  }

  void copyChains(EdgeLoop const& loop, EdgeLoop* copy) {
    EdgeLoopWithChainEnvelopes const& source = *getEdgeLoopWithChainEnvelopes(&loop);
    crs::Map<GEdgeBase const*, GEdgeBase*> startEdges;
    for (int i = 0; i < source.numChains(); ++i) {
      auto const* const start = static_cast<Edge const*>(source.getByIndex(i).m_pStartEdge);
      if (EdgeCopy const* const found = m_edgeCopies.find(start)) startEdges[start] = found->get();
    }
    getEdgeLoopWithChainEnvelopes(copy)->updateChainsWithEnvelopeForCopy(source, startEdges);
  }

  void record(GEdgeBase const* source, GEdgeBase* copy) {
    if (m_outputs.m_edges) (*m_outputs.m_edges)[source] = copy;
  }

  Geometry const& m_source;
  AllBoxes const& m_boxes;
  Geometry& m_target;
  Outline const& m_targetBox;
  NearbyCopyRules const m_rules;
  NearbyCopyOutputs const m_outputs;
  crs::Map<int, int> m_sharedSurfIdxMap;
  EdgeCopies m_edgeCopies;
};

}

static Err checkFaceHistKey(GeomGenerator const* generator, int faceHistKey0) {
  if (faceHistKey0 == CopiedFace || generator) return ERR_SUCCESS;
  return A_FAIL(ERR_FAILURE, 5, "'faceKey0' value is not compatible with the geom generator of 'this' geometry");
}

Err Geometry::copyNearbyGeom(Geometry const* source, bool onlyNearby, bool skipFarInnerLoops, int extraKey,
                             Boxes<Face>* faceOutlines, Boxes<Edge>* edgeOutlines, Boxes<EdgeLoop>* loopOutlines,
                             Outline* thisOutline, Outline* sourceOutline, Outline* copiedOutline,
                             crs::Map<Face const*, Face*>* faceMap, crs::Map<GEdgeBase const*, GEdgeBase*>* edgeMap,
                             int faceHistKey0) {
  if (Err const err = checkFaceHistKey(m_pCurGeomGenerator, faceHistKey0)) return err;
  clearAll(faceOutlines, edgeOutlines, loopOutlines, faceMap, edgeMap);
  emptyAll(thisOutline, sourceOutline, copiedOutline);
  Outline own;
  if (computeBBoxes(&own, faceOutlines)) return ERR_FAILURE;
  if (thisOutline) *thisOutline = own;
  return copyNearbyFaces(source, own, {onlyNearby, skipFarInnerLoops, faceHistKey0, extraKey}, sourceOutline,
                         {faceOutlines, edgeOutlines, loopOutlines, copiedOutline, faceMap, edgeMap});
}

Err Geometry::copyNearbyGeom(Geometry const* source, Outline const& nearBox, bool onlyNearby, bool skipFarInnerLoops,
                             int extraKey, Boxes<Face>* faceOutlines, Boxes<Edge>* edgeOutlines, Outline* sourceOutline,
                             crs::Map<Face const*, Face*>* faceMap, int faceHistKey0) {
  if (Err const err = checkFaceHistKey(m_pCurGeomGenerator, faceHistKey0)) return err;
  return copyNearbyFaces(source, nearBox, {onlyNearby, skipFarInnerLoops, faceHistKey0, extraKey}, sourceOutline,
                         {faceOutlines, edgeOutlines, nullptr, nullptr, faceMap, nullptr});
}

Err Geometry::copyNearbyFaces(Geometry const* source, Outline const& nearBox, NearbyCopyRules const& rules,
                              Outline* sourceOutline, NearbyCopyOutputs const& outputs) {
  AllBoxes boxes;
  if (boxes.compute(*source)) return ERR_FAILURE;
  if (sourceOutline) *sourceOutline = boxes.m_total;
  if (rules.m_onlyNearby && !nearBox.intersects(boxes.m_total, getVertexTol())) return ERR_SUCCESS;

  Arr<Face const*> faces;
  int numEdges = 0;
  for (ConstActiveFaceIter it(source); !it.isDone(); it.increment()) {
    faces.append(it.data());
    numEdges += countEdges(*it.data());
  }
  RoomForCopies const room(*this, faces.size(), numEdges);
  return NearbyCopier(*source, boxes, *this, nearBox, rules, outputs).copy(faces);
}
