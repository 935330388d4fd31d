// The split of a face along a surface. Its steps are told in docs/how-it-works.md.
#include "intersection/faceSplitting/SplitFaceWithXSegs.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/PointSets.h"
#include "faceops/repair/RebuildEdgeLoops.h"
#include "faceops/repair/RelinkEdgesOnFace.h"
#include "history/FaceHist.h"
#include "history/HistTypes.h"
#include "intersection/edgeCrossings/EdgeEnds.h"
#include "intersection/edgeCrossings/NeighbourAtEnd.h"
#include "intersection/edgeEditing/VertexInfo2d.h"
#include "intersection/faceSplitting/ClassifyEdgesForSplit.h"
#include "intersection/faceSplitting/FindCutsAlongSurface.h"
#include "intersection/faceSplitting/HistForSplittingEdgeGenerator.h"
#include "intersection/faceSplitting/SplitFaceCallback.h"
#include "intersection/faceSurface/FaceSurfXSeg.h"
#include "intersection/faceSurface/IntersectFaceWithSurfaceOptions.h"
#include "intersection/faceSurface/XSegIsCoincWithEdges.h"
#include "surfaces/Surface.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"
#include "topology/loops/EdgeLoopIter.h"
#include "topology/validation/IsSound.h"

static char const A_SOURCE[] = "FaceInt";

// By a surface

namespace {

// The pieces of the intersection run the other way with a flipped normal, and the order of edges around their ends follows
// them. What they don't reach must change sides as well.
class SplitFaceWithFlippedSurfaceCallback : public SplitFaceWithSurfaceCallback {
 public:
  // The base is told that nothing is flipped, because the cuts already run the other way. Turning
  // the new edges in attachNewEdges as well would undo that.
  SplitFaceWithFlippedSurfaceCallback(Face const* face, Surface const* surface)
      : SplitFaceWithSurfaceCallback(face, surface, /*flipSides=*/false) {}

  Err getPointPositionWithRespectToSplit(double const* uv, PntWithinState* state) const override {
    PntWithinState position;
    // The base writes to a local, so the caller's state may be null and stays untouched on
    // failure.
    if (SplitFaceWithSurfaceCallback::getPointPositionWithRespectToSplit(uv, &position)) return ERR_FAILURE;
    if (state) *state = getOtherSide(position);
    return ERR_SUCCESS;
  }
};

}

Err splitFaceWithSurface(Geometry* geom, Face* face, Surface const& surface, bool keepInputFace, Face** newFaces,
                         FaceHist const* const* faceHists, int edgeHistId,
                         HistForSplittingEdgeGenerator* splittingEdgeHistGen,
                         HistForSplitEdgeGenerator* splitEdgeHistGen, bool addToGeometry, bool flipSurfaceNormal,
                         bool copyTagOnEdgeSplit, bool splitDisjointComponents) {
  if (!geom || !face || !newFaces) return ERR_BAD_ARGUMENTS;
  // The same flag turns the cuts here and picks the callback below. The two must agree, or the
  // boundary edges would go to the wrong pieces.
  auto const options = IntersectFaceWithSurfaceOptions().setFlipSurfaceNormal(flipSurfaceNormal);
  Arr<FaceSurfXSeg> xSegs;
  if (Err const err = findCutsAlongSurface(*face, surface, geom->getTessEpsCntrl(), options, &xSegs)) return err;
  SplitFaceWithSurfaceCallback const callback(face, &surface, /*flipSides=*/false);
  SplitFaceWithFlippedSurfaceCallback const flippedCallback(face, &surface);
  return splitFaceWithXSegs(geom, face, flipSurfaceNormal ? flippedCallback : callback, xSegs, keepInputFace, newFaces,
                            faceHists, edgeHistId, splittingEdgeHistGen, splitEdgeHistGen, copyTagOnEdgeSplit,
                            addToGeometry, splitDisjointComponents);
}

// Along pieces of an intersection

namespace {

// Performs one split and can take it back. Each step of divide leaves its results in the members,
// and undo reads from them how far the split got: without links no boundary edge has moved. The
// cuts are held by reference and the vertices point into them, so they must outlive the splitter.
// The first piece may be the input face itself.
class FaceSplitter {
  // How an edge stood in its loop.
  struct Link {
    Edge* edge;
    Edge *next, *prev;
    int side;
    bool isFlipped;
  };

 public:
  // Open loops are looked for now, while the loops of the face are still whole.
  FaceSplitter(Geometry& geom, Face* face, Arr<FaceSurfXSeg> const& xSegs, Face** pieces)
      : m_geom(geom), m_face(face), m_xSegs(xSegs), m_pieces(pieces), m_hasOpenLoop(faceHasOpenEdgeLoop(face)) {}

  // After a failure the face is as it was, and the new faces are inactive, without edges.
  Err split(SplitFaceCallback const& callback, int edgeHistId, HistForSplittingEdgeGenerator* splittingEdgeHistGen,
            HistForSplitEdgeGenerator* splitEdgeHistGen, bool copyTagOnEdgeSplit) {
    // An Err of zero is success. Whatever code a step fails with, the caller gets ERR_FAILURE
    // after the undo.
    if (!divide(callback, edgeHistId, splittingEdgeHistGen, splitEdgeHistGen, copyTagOnEdgeSplit)) return ERR_SUCCESS;
    undo();
    return ERR_FAILURE;
  }

 private:
  Err divide(SplitFaceCallback const& callback, int edgeHistId, HistForSplittingEdgeGenerator* splittingEdgeHistGen,
             HistForSplitEdgeGenerator* splitEdgeHistGen, bool copyTagOnEdgeSplit) {
    if (findVertices()) return ERR_FAILURE;
    // Must come after the vertices, which name the neighbours, and before the boundary is divided,
    // so that soundness is judged on the untouched faces.
    findFacesToKeepValid();
    // The divisions are recorded because undo needs them to join the edges again.
    if (splitEdgesAtVertices(m_vertices, m_geom.getTessEpsCntrl(), &m_geom, splitEdgeHistGen, copyTagOnEdgeSplit,
                             /*newEdges=*/nullptr, /*progress=*/nullptr, &m_divisions)) {
      return ERR_FAILURE;
    }
    // So far only the division of the boundary can have harmed a neighbour. The input face is left
    // out here, as its pieces are checked once they are linked.
    for (Face const* face : m_facesToKeepValid)
      if (face != m_face && !isValid(face))
        return A_FAIL(ERR_FAILURE, 5, "Cannot divide the boundary without spoiling a neighbour.");
    // The new edges have to be at the vertices before the boundary is classified, because the
    // vertices are what the classification gets to see of them.
    if (makeNewEdges(edgeHistId, splittingEdgeHistGen)) return ERR_FAILURE;
    EdgeToType types;
    if (classifyAllEdges(m_face, callback, m_vertices, m_geom.getVertexTol(), &m_edges[0], &m_edges[1], &types)) {
      return A_FAIL(ERR_FAILURE, 5, "splitFaceWithXSegs: Could not classify edges");
    }
    if (moveBoundaryEdges()) return ERR_FAILURE;
    attachNewEdges(callback.flipSides());
    if (relinkPieces()) return ERR_FAILURE;
    // Asked only if the input face was sound to begin with. A face that was already faulty can
    // still be split.
    if (m_facesToKeepValid.find(m_face) >= 0 && !(isValid(m_pieces[0]) && isValid(m_pieces[1])))
      return A_FAIL(ERR_FAILURE, 5, "Cannot split the face into valid pieces.");
    if (m_pieces[0] != m_face) {
      // An edge still on the face was given to neither piece. Removing the face would lose it, so
      // the split fails and is undone.
      if (!ConstEdgeLoopIter(m_face).isDone()) return ERR_FAILURE;
      m_geom.removeFace(m_face, /*makeInactive=*/true);
    }
    // The moves leave the envelopes alone, so they are brought up to date once, at the end.
    for (int i : {0, 1}) m_pieces[i]->updateEnvelopeOptimizeLoopChains(/*loopsToUpdate=*/nullptr);
    return ERR_SUCCESS;
  }

  // Cuts become edges, and divided edges get other points. These can be too few to keep clear of other edges, or to follow a
  // surface with a pole, which the faces on both sides feel.
  void findFacesToKeepValid() {
    crs::Set<Face const*> faces;
    faces.insert(m_face);
    for (VertexInfo2d const& vertex : m_vertices) {
      for (PntOnEdge const& pnt : vertex.m_pntsOnEdges) {
        Face const* const neighbour = pnt.m_pEdge->getOtherFace(m_face);
        // A neighbour joins if it or the split face has a pole. An edge without a second face puts
        // null into the set, which the loop below passes over.
        if (hasPole(m_face) || hasPole(neighbour)) faces.insert(neighbour);
      }
    }
    // Only faces that are sound now are kept, so one with an older defect doesn't block the split.
    for (Face const* face : faces)
      if (face && isValid(face)) m_facesToKeepValid.append(face);
  }

  static bool hasPole(Face const* face) {
    bool found = false;
    // A null face, or a surface whose singularities can't be found, counts as having no pole.
    return face && !face->getSurface()->findSingularities(&found) && found;
  }

  bool isValid(Face const* face) const { return isSoundFace(*face, m_geom.getTessEpsCntrl()); }

  // The places where the cuts start and end, with the boundary edges that meet there.
  Err findVertices() {
    m_vertexOfEnd.resize(m_xSegs.size());
    for (int i = 0; i < m_xSegs.size(); ++i) {
      for (int end : {0, 1}) {
        if (addVertex(i, end)) return ERR_FAILURE;
      }
    }
    return ERR_SUCCESS;
  }

  // Adds one end of a cut to the vertex at its place, or makes that vertex. Cuts that end within
  // the vertex tolerance of each other share one.
  Err addVertex(int xSegIdx, int end) {
    PntOnEdge const& pntOnEdge = m_xSegs[xSegIdx].m_pntsOnEdge[end];
    Edge* const edge = pntOnEdge.m_pEdge;
    if (!edge) return A_FAIL(ERR_FAILURE, 5, "Null edge field.");
    int const side = edge->getSide(m_face);
    // A negative side means that the edge named by the cut isn't on this face.
    if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in splitFaceWithXSegs.");
    double const eps = m_geom.getVertexTol();
    XYZ pnt;
    m_face->evaluate(pntOnEdge.m_edgePnt[side], pnt);
    // The reference points into the array, which a later call may enlarge, so it is used in this
    // call only. What is kept for makeNewEdges is the index.
    VertexInfo2d& vertex = *findOrAddVertexInfo2d(pnt, m_vertices, eps, &m_vertexOfEnd[xSegIdx][end]);
    // At a shared vertex the cut that was added last is the one remembered.
    vertex.m_aux1 = const_cast<FaceSurfXSeg*>(&m_xSegs[xSegIdx]);
    vertex.m_aux2 = end;
    if (vertex.addPntOnEdge(pntOnEdge, eps)) return ERR_FAILURE;
    // At a corner of the boundary the other edge that meets there belongs to the vertex too.
    WhichEnd const edgeEnd = isEndpointOfEdge(pnt, edge, eps);
    // Inside an edge the vertex needs that edge alone, which will be divided there.
    if (edgeEnd == NOT_AN_ENDPOINT) return ERR_SUCCESS;
    PntOnConstEdge const neighbour = getNeighbourAtEnd(edge, edgeEnd, m_face);
    if (!neighbour.m_pEdge) return A_FAIL(ERR_FAILURE, 5, "Null edge field.");  // the end of an open loop
    return vertex.addPntOnEdge(neighbour, eps);
  }

  Err makeNewEdges(int edgeHistId, HistForSplittingEdgeGenerator* histGen) {
    for (int i = 0; i < m_xSegs.size(); ++i) {
      EdgeHist hist;
      if (histGen) {
        histGen->getHist(i, &hist);
      } else {
        // The number is the place among the cuts that are used. Of three segments with the second
        // one along an edge, the third is given 1 and not 2.
        hist = EdgeHist(GridEdge, i, edgeHistId, -1);
      }
      Edge* const edge = makeEdgeFromXSeg(m_xSegs[i], m_face, /*flip=*/false, &m_geom, &hist);
      if (!edge) return ERR_FAILURE;
      // Noted at once, so that undo also finds the edges made before a later one failed.
      m_newEdges.append(edge);
      // Parameter 0 is the start of the new edge and 1 its end, matching the two ends of the cut.
      m_vertices[m_vertexOfEnd[i][0]].m_pntsOnNewEdges.append(PntOnEdge(edge, 0, edge->m_first));
      m_vertices[m_vertexOfEnd[i][1]].m_pntsOnNewEdges.append(PntOnEdge(edge, 1, edge->m_last));
    }
    return ERR_SUCCESS;
  }

  // All links are recorded before the first edge moves, because removing one edge changes the
  // links of its neighbours. A failure halfway can then still be undone.
  Err moveBoundaryEdges() {
    for (EdgeLoopIter it(m_face); !it.isDone(); it.increment()) {
      Edge* const edge = it.data();
      m_links.append({edge, edge->next(m_face), edge->prev(m_face), edge->getSide(m_face), edge->isFlipped()});
    }
    for (int i : {0, 1}) {
      // If the input face is kept as this piece, its edges are already in place.
      if (m_pieces[i] == m_face) continue;
      for (Edge* edge : m_edges[i]) {
        // The side is looked up while the edge is still on the face, and the piece then takes that
        // same side.
        int const side = edge->getSide(m_face);
        if (side < 0) return A_FAIL(ERR_FAILURE, 5, "Inconsistency in splitFaceWithXSegs.");
        edge->removeFromLoop(m_face, /*updateFaceEnvelope=*/false);
        edge->setFace(side, m_pieces[i]);
      }
    }
    return ERR_SUCCESS;
  }

  // Puts the new edges between the pieces. The first piece lies on their left, or on their right when sides are flipped: so
  // the boundary was classified.
  void attachNewEdges(bool flipSides) {
    // Each new edge borders both pieces: its first side goes to the first piece and its second
    // side to the second, and it joins both lists for the linking.
    for (Edge* edge : m_newEdges) {
      for (int side : {0, 1}) edge->setFace(side, m_pieces[side]);
      if (flipSides) {
        // The flag is changed directly, so the watcher has to be told beforehand.
        edge->notifyWatcherBeforeChange();
        edge->m_edgeFlags ^= EF_FLIPPED;
      }
      for (int side : {0, 1}) m_edges[side].append(edge);
    }
  }

  Err relinkPieces() {
    // If corners of a piece are closer than the vertex tolerance, the edges are first linked by
    // nearly exact matches. This isn't tried with open loops, since it allows no unlinked ends.
    for (int i : {0, 1}) {
      // The vertex tolerance would join corners on both sides of a narrow place.
      bool const isLinked = !m_hasOpenLoop && hasCloseCorners(i) &&
                            !relinkEdgesOnFaceWithTol(m_pieces[i], m_edges[i], DOUBLE_EPS, /*allowUnlinked=*/false);
      // Reached when the tight linking was left out or failed. Only a failure here fails the
      // split.
      if (!isLinked && relinkEdgesOnFaceGeometrically(m_pieces[i], m_edges[i], m_geom.getTessEpsCntrl(), m_hasOpenLoop))
        return A_FAIL(ERR_FAILURE, 5, "splitFaceWithSurface: relinkEdgesOnFaceGeometrically failed.");
    }
    return ERR_SUCCESS;
  }

  // Each edge contributes its start only. In a closed loop each corner is the start of one edge,
  // so a group means different corners close together and not two edges that meet.
  bool hasCloseCorners(int piece) const {
    Arr<XYZ> corners;
    for (Edge const* edge : m_edges[piece])
      (void)edge->evalxyz(0, m_pieces[piece], corners.extend(), /*d1=*/nullptr, /*d2=*/nullptr);
    Arr<Arr<int>> groups;
    return !findDuplicate3DPoints(corners, &groups, m_geom.getVertexTol()) && !groups.empty();
  }

  // The order matters: the recorded links name the divided edges, so these go back into their
  // loops before the divisions are undone.
  void undo() {
    takeBackEdges();
    undoEdgeDivisions(m_divisions, &m_geom);
    // Without links no edge has left the face, and its envelope can stay.
    if (!m_links.empty()) m_face->updateEnvelope(/*updateLoops=*/true);
  }

  void takeBackEdges() {
    for (Face* face : {m_face, m_pieces[0], m_pieces[1]}) {
      // The new faces are set inactive, while the input face must stay in use, also when it serves
      // as the first piece.
      if (face != m_face) face->setInactive();
      if (m_links.empty()) continue;  // no edge has moved
      // The loops are emptied before they are dropped, so that no edge stays tied to one that is
      // gone.
      for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) loop->removeFromLoop();
      face->removeAllLoops();
    }
    for (Edge* edge : m_newEdges) {
      for (int side : {0, 1}) {
        // The new edge is cut off from its faces and neighbours before the geometry removes it, so
        // that nothing of it remains in their links.
        edge->setFace(side, nullptr);
        edge->setNext(nullptr, side);
        edge->setPrev(nullptr, side);
      }
      m_geom.removeEdge(edge);
    }
    if (m_links.empty()) return;
    Arr<Edge*> edges;
    for (Link const& link : m_links) {
      if (link.edge->isFlipped() != link.isFlipped) link.edge->swapSides();  // once it had lost its face
      link.edge->setFace(link.side, m_face);
      // The old neighbours are put back as they were recorded. The loops are then rebuilt from
      // these links and not from the geometry, which could join close corners.
      link.edge->setNext(link.next, link.side);
      link.edge->setPrev(link.prev, link.side);
      edges.append(link.edge);
    }
    (void)rebuildEdgeLoops(m_face, edges, /*keepDegenerateLoops=*/true);
  }

  Geometry& m_geom;
  Face* m_face;
  Arr<FaceSurfXSeg> const& m_xSegs;
  Face** m_pieces;
  bool m_hasOpenLoop;
  Arr<VertexInfo2d> m_vertices;
  Arr<Face const*> m_facesToKeepValid;
  Arr<EdgeDivision> m_divisions;  // of the boundary, at the vertices
  Arr<int[2]> m_vertexOfEnd;      // where each cut starts and ends
  Arr<Edge*> m_newEdges;          // one for each cut
  Arr<Edge*> m_edges[2];          // of each piece
  Arr<Link> m_links;              // of the boundary, before its edges went to the pieces
};

}

// Cuts that run along existing edges are dropped first, as they divide nothing. The rest decide
// whether the face is cut, sorted loop by loop or left as it is.
Err splitFaceWithXSegs(Geometry* geom, Face* face, SplitFaceCallback const& callback, Arr<FaceSurfXSeg> const& xSegs,
                       bool keepInputFace, Face** newFaces, FaceHist const* const* faceHists, int edgeHistId,
                       HistForSplittingEdgeGenerator* splittingEdgeHistGen, HistForSplitEdgeGenerator* splitEdgeHistGen,
                       bool copyTagOnEdgeSplit, bool addToGeometry, bool splitDisjointComponents) {
  if (!geom || !face || !newFaces) return ERR_BAD_ARGUMENTS;
  Arr<FaceSurfXSeg> cuts;
  findXSegsNotCoincWithEdges(xSegs, face, geom->getVertexTol(), &cuts);
  // This is the result when nothing is split: the face itself and no second one, even if
  // keepInputFace is false.
  newFaces[0] = face;
  newFaces[1] = nullptr;
  FaceHist const* const hists[2] = {faceHists ? faceHists[0] : nullptr, faceHists ? faceHists[1] : nullptr};
  if (cuts.empty()) {
    if (!splitDisjointComponents) return ERR_SUCCESS;
    // Without cuts the loops may still lie on different sides, so whole loops are moved instead.
    return splitDisjointFaceComponentsWithPlane(face, geom, callback, hists[1], addToGeometry, newFaces);
  }
  // The copies are made before the split, which fills them with the edges of the pieces. The input
  // face serves as the first piece if it is kept.
  if (!keepInputFace) newFaces[0] = makeCopyOfFace(face, hists[0], geom, addToGeometry);
  newFaces[1] = makeCopyOfFace(face, hists[1], geom, addToGeometry);
  if (!newFaces[0] || !newFaces[1]) return ERR_FAILURE;
  return FaceSplitter(*geom, face, cuts, newFaces)
      .split(callback, edgeHistId, splittingEdgeHistGen, splitEdgeHistGen, copyTagOnEdgeSplit);
}

Face* makeCopyOfFace(Face const* face, FaceHist const* hist, Geometry* geom, bool geomTakesFace) {
  if (!face || !geom) return A_FAIL(nullptr, 5, "Bad input to makeCopyOfFace.");
  // The envelope tells at which end of the surface a pole lies, where the loops are linked.
  return face->copy(hist, geom, /*copyEnvelope=*/true, geomTakesFace);
}

// Makes one edge from the points of a cut, with the face on both sides for now; attachNewEdges
// later puts a piece on each. Returns null if a point can't be added.
Edge* makeEdgeFromXSeg(FaceSurfXSeg const& xSeg, Face* face, bool flip, Geometry* geom, EdgeHist const* hist) {
  if (!face) return A_FAIL(nullptr, 5, "Bad input to makeEdgeFromXSeg.");
  auto* const edge = new Edge(geom, hist, face, face, flip, xSeg.is3DArc());
  for (EdgePnt const& pnt : xSeg.m_edgePnts) {
    // Both sides take the first side of the cut's point, which holds the parameters on the face.
    // The edge lies within this one face, so they fit both.
    if (edge->addEdgePnt(EdgePnt(pnt[0], pnt[0]), /*updateEnvelopes=*/false, /*skipConsistencyCheck=*/true)) {
      return nullptr;
    }
  }
  edge->set3DArc(xSeg.is3DArc());
  return edge;
}

// A single open loop is enough. A null face is reported and counts as having none.
bool faceHasOpenEdgeLoop(Face const* face) {
  if (!face) return A_FAIL(false, 5, "Bad input to faceHasOpenEdgeLoop.");
  for (EdgeLoop const* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    if (loop->isOpen()) return true;
  }
  return false;
}

// Loop by loop

Err splitDisjointFaceComponentsWithPlane(Face* face, Geometry* geom, SplitFaceCallback const& callback,
                                         FaceHist const* hist, bool addToGeometry, Face** newFaces) {
  // Set before the checks, so that an early return leaves the face as the only result.
  newFaces[0] = face;
  newFaces[1] = nullptr;
  if (!face || !geom) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input in splitDisjointFaceComponentsWithPlane");
  Arr<EdgeLoop*> loopsToMove;
  // The loops are only noted here. Moving them at once would disturb the chain being walked, and a
  // failing callback would leave the face half divided.
  for (EdgeLoop* loop = face->getFirstLoop(); loop; loop = loop->nextLoop()) {
    bool onSecondSide;
    if (Err const err = loopIsOnSecondSide(loop, callback, &onSecondSide)) return err;
    if (onSecondSide) loopsToMove.append(loop);
  }
  // With all loops on the first side no copy is made and newFaces[1] stays null.
  if (loopsToMove.empty()) return ERR_SUCCESS;

  newFaces[1] = makeCopyOfFace(face, hist, geom, addToGeometry);
  if (!newFaces[1]) return A_FAIL(ERR_FAILURE, 5, "Invalid copy face");
  for (EdgeLoop* loop : loopsToMove) {
    if (loop->remapTo(newFaces[1], /*keepPoints=*/true)) return ERR_FAILURE;
  }
  // The loops keep their points, so only the envelope of the face has to be renewed.
  newFaces[1]->updateEnvelope(/*updateLoops=*/false);
  if (face->getFirstLoop()) {
    face->updateEnvelope(/*updateLoops=*/false);
  } else {
    // All loops have moved, so the input face is empty and goes. The caller then finds null in the
    // first slot and the whole face in the second.
    geom->removeFace(face, /*makeInactive=*/true);
    newFaces[0] = nullptr;
  }
  return ERR_SUCCESS;
}

// The first point clearly off the split decides for the whole loop. This holds because it is asked
// only when no cut divides the face. A loop that lies entirely on the split stays on the first
// side.
Err loopIsOnSecondSide(EdgeLoop const* loop, SplitFaceCallback const& callback, bool* onSecondSide) {
  *onSecondSide = false;
  Face const* const face = loop->getFace();
  if (!face) return A_FAIL(ERR_FAILURE, 5, "Invalid face for edge loop.");
  for (ConstEdgeLoopIter it(loop); !it.isDone(); it.increment()) {
    Edge const* const edge = it.data();
    int const side = edge->getSide(face);
    for (int i = 0; i < edge->numPnts(); ++i) {
      // The preset value makes a callback that writes no position count as undecided, and the next
      // point is tried.
      PntWithinState position = PNT_ON_BOUNDARY;
      if (Err const err = callback.getPointPositionWithRespectToSplit(edge->getPnt(i)[side], &position)) return err;
      if (position == PNT_ON_BOUNDARY) continue;
      *onSecondSide = position == PNT_OUTSIDE;
      return ERR_SUCCESS;
    }
  }
  return ERR_SUCCESS;
}
