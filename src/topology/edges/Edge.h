// The edges of bodies, and the rings that they form around faces and holes.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "pictor/nodes/brep/GEdge.h"
#include "pictor/nodes/brep/GEdgeLoop.h"

class AdvancedGeomValidationOptions;
class ConstEdgeLoopIter;
class DebugGeomValidationOptions;
class EdgeHist;
class EdgeIntersectionCheckOptions;
class EdgeLoop;
class EdgeLoop_intersectsSelfVersion;
class EdgeLoopIter;
class Face;
class GeomValidationInfo;
class GeomValidationOptions;
class Geometry;
class SurfParamSpaceCurve;

// All faces of the module are of this class, which is complete only above the edges. An object and its base have one
// address; the class registration checks that.
inline Face* asFace(GFace* face) { return reinterpret_cast<Face*>(face); }

// The curve where two faces meet, or the free border of one, as a run of points in the parameters of both faces.
//
// t runs from 0 at the first stored point to 1 at the last. In the loop of a face the edge runs that way or the other;
// see GEdge and topology/Orientation.h. Where both sides hold the same face, side 0 counts.
class Edge : public GEdge {
  A_RUNTIME(Edge, GEdge)

  Edge() = default;
  // Without points and outside of all rings. With a geometry it belongs to that, else to the caller. A history gives it
  // its tag, through the geometry's current generator; without one the tag is -1.
  Edge(Geometry* geom, EdgeHist const* hist, Face* face0, Face* face1, bool flip, bool is3DArc);
  ~Edge() override;
  // Same faces, points and direction. With copyLinks the copy points into the rings of this edge, which don't know it.
  // Null when both a history and keepTag are given.
  Edge* copy(Geometry* geom, EdgeHist const* hist, bool copyLinks, bool keepTag) const;

  void dump(ADumpContext& context) const override;
  // With a face, the points stand in the order of its loop and with their coordinates.
  void dumpEdge(ADumpContext& context, Face const* face) const;

  // --- Faces

  Face* getFace(int side) const;
  Face* getOtherFace(GFace const* face) const;   // null for a face that isn't the edge's
  int getOtherFaceTag(GFace const* face) const;  // -1: none
  bool isSingleSided(Face** face) const;         // exactly one side has a face, which *face receives
  Face* commonFace(Edge const* other) const;     // the first of this edge's faces that the other has too
  bool is3DArc() const { return (m_edgeFlags & EF_ARC) != 0; }
  void set3DArc(bool isArc) { m_edgeFlags = isArc ? m_edgeFlags | EF_ARC : m_edgeFlags & ~EF_ARC; }
  bool isFlipped() const { return (m_edgeFlags & EF_FLIPPED) != 0; }

  // --- Rings

  using GEdge::setNext;
  using GEdge::setPrev;
  void setNext(GEdgeBase* node, int side);
  void setPrev(GEdgeBase* node, int side);

  // The neighbour in the face's ring. A closed loop goes round without end, an open one ends with null.
  Edge* next(GFace const* face) { return const_cast<Edge*>(std::as_const(*this).next(face)); }
  Edge* prev(GFace const* face) { return const_cast<Edge*>(std::as_const(*this).prev(face)); }
  Edge const* next(GFace const* face) const;
  Edge const* prev(GFace const* face) const;
  // The loop of the face that holds this edge; null for a ring without a loop node.
  EdgeLoop* getLoop(GFace const* face) { return const_cast<EdgeLoop*>(std::as_const(*this).getLoop(face)); }
  EdgeLoop const* getLoop(GFace const* face) const;

  // Link this edge into the face's ring, beside one that is there. On bad input they warn and change nothing.
  void insertAfter(Edge* before, Face* face, bool updateEnvelopes);
  void insertBefore(Edge* after, Face* face, bool updateEnvelopes);
  // Makes the loop the head of the ring that holds this edge, which becomes its first.
  Err insertLoop(EdgeLoop* loop);
  // Joins the neighbours in the face's ring. The edge keeps its faces.
  void removeFromLoop(Face* face, bool updateFaceEnvelope);

  // --- Points. New points clear the arc bit.

  // Appends a point. Without the check nobody looks whether the flag suits an edge in a ring.
  Err addEdgePnt(EdgePnt const& pnt, bool updateEnvelopes, bool skipConsistencyCheck);
  // Appends a point given on one face. Its place on the other comes from a projection that goes on from the last point,
  // across seams and poles, unless startFresh is set. ERR_SINGULAR: it was added, but another (u, v) names the same point.
  Err addEdgePnt(int side, double const* uv, bool updateEnvelopes, bool ignored, bool startFresh);
  // Appends a point given in space; ERR_SINGULAR as above.
  Err addEdgePnt(double const* xyz, bool updateEnvelopes, bool ignored);
  Err add2EdgePnts(int side, double const* uv1, double const* uv2, bool updateEnvelopes);
  Err add2EdgePnts(double const* xyz1, double const* xyz2, bool updateEnvelopes);
  // Replaces all points by two or more others.
  void setEdgePnts(Arr<EdgePnt> const& pnts, bool updateEnvelopes);
  // Replaces all points by those given on one face. A failure leaves the points that came before it.
  Err computeEdgePoints(int side, Arr<double[2]>& uvs, bool updateEnvelopes);

  // Traces the intersection of the two faces' surfaces from start to end; the arc bit tells what was found. The hints are
  // two directions in (u, v), or null.
  Err setEdgePntsByIntersectingFaces(TessEpsCntrl const& tol, EdgePnt const& start, EdgePnt const& end, UV* hints,
                                     bool updateEnvelopes);
  // Maps the (u, v) of one side. A failing transform leaves the points that came before it mapped.
  Err recomputePntsForTrf(int side, TrfUV const& trf);
  // Projects the points onto the face of that side anew. The curve, if any, gives the ends there.
  Err recomputePntsForFace(int side, bool reverseParam, SurfParamSpaceCurve const* curve);
  // Adds points where the edge would get too coarse when the body grows by that factor.
  Err refineTessellationForScaling(double scale);

  // Where the edge starts (end 0) or ends (end 1) in the loop of that side's face.
  void getEndUV(int side, int end, double* uv) const;

  // --- Evaluation. Outputs may be null.

  // t along the loop of the face.
  Err evalxyz(double t, Face const* face, double* xyz, double* d1, double* d2) const;
  // t in stored order.
  Err evalxyz(double t, double* xyz, double* d1, double* d2) const override;
  // The direction of the true intersection curve, where the other evaluations follow the stored points.
  Err evalRefinedUVDirs(double t, EdgePnt const& pnt, EdgePntVec* out, bool keepChordDir) const override;
  Err computeRefinedUVDirs(double t, EdgePnt const& pnt, EdgePntVec* out, bool keepChordDir,
                           bool requireAlignment) const;
  Err evalRefinedDir(double t, EdgePnt const* pnt, int side, double* dir, EdgePntVec* vec,
                     bool* refined) const override;

  // The nearest point of the edge: t in stored order, the distance in space.
  Err projectPnt(double const* pnt, double* t, EdgePnt* edgePnt, double* dist) const override;
  // The same for many points. The cache serves one edge; clear it before using it for another.
  Err projectPntWithCachedCurve(double const* pnt, double* t, EdgePnt* edgePnt, double* dist,
                                EdgeProjectPntCurveCacheInfo* cache) const;
  // For a point of a face.
  Err projectUVPnt(GFace const* face, double const* uv, double* t, double* dist,
                   EdgeProjectPntCurveCacheInfo* cache) const override;

  // Positive where the edge, in stored order, turns to the left on the face.
  Err computeGeodesicCurvature(int side, double t, double* curvature) const;
  Err computeRefinedGeodesicCurvature(int side, double t, EdgePnt const& pnt, TessEpsCntrl const& tol,
                                      double* curvature, bool* usedFallback) const;
  // Unit vectors square to the edge that point into its faces. The point is needed with usePnt.
  Err computeEdgeNormalsInFaces(double t, bool usePnt, EdgePnt const* pnt, XYZ* normal0, XYZ* normal1,
                                bool* refined) const;
  // The least and the greatest height along dir, measured from the origin given.
  Err findExtremaInDirection(double const* dir, TessEpsCntrl const& tol, double* range,
                             double const* origin) const override;

  // The edge as a curve in space; empty when there is none.
  //
  // It runs along the loop of the face given, else with orientAlongEdge in stored order, else along the loop of the side
  // that it was made for, which *side receives. simpleCurvesOnly: a line, an arc or an ellipse or nothing.
  Owner<GCurve> convertToCrv(Face const* faceForDir, bool simpleCurvesOnly, bool tightFitTol, bool orientAlongEdge,
                             bool noLineOrArcFit, int* side = nullptr) const;

  // Splits the edge at t, where pnt lies, in the rings of its active faces. The old edge becomes the first piece or leaves
  // them; then it stays with its geometry, for the caller to delete. ERR_TOO_SHORT: t is an end, and nothing has changed.
  // Without histories the pieces get keys of their own, with copyTag the old tag. Envelopes are not updated.
  Err split(double t, EdgePnt const& pnt, Geometry* geom, Edge** edge1, Edge** edge2, bool copyTag,
            bool reuseThisAsEdge1, EdgeHist const* hist1, EdgeHist const* hist2);

  // --- Validation. True: nothing wrong. The record, if any, receives the first problem.

  bool validate(TessEpsCntrl const& tol, AdvancedGeomValidationOptions const& options, GeomValidationInfo* info) const;
  bool validate(TessEpsCntrl const& tol, GeomValidationOptions const& options, GeomValidationInfo* info) const;
  bool validate(TessEpsCntrl const& tol, GeomValidationInfo* info) const;
  bool debugValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                     GeomValidationInfo* info) const;
  bool debugValidate(TessEpsCntrl const& tol, GeomValidationInfo* info) const;
  // For the validation of faces and bodies.
  bool internalValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                        GeomValidationInfo* info) const;

  // --- Envelopes

  // Grows the envelopes of the active faces and their loops by the whole edge, or by what the last point added to it.
  void updateLoopAndFaceEnvelopes(bool wholeEdge);

 private:
  friend class EdgeLoop;

  Err evalRefinedEdgePointForGraphics(double* uv0, double* uv1, double* duv0, double* duv1) const override;
  void linkBetween(GEdgeBase* before, GEdgeBase* after, Face* face, bool updateEnvelopes);
  void updateEnvelopes(int side);
  bool isLinked() const;
  void removePnts();
  // Maps the points of a side from the face that it had onto that which it has now.
  Err movePntsToFace(int side, Face const* oldFace);
};

// A run of consecutive edges of a loop: from its start edge up to that of the next chain, or to the end of the ring.
struct EdgeChainWithEnvelope {
  A_RUNTIME_PLAIN(EdgeChainWithEnvelope)

  GEdge* m_pStartEdge = nullptr;  // not owned
  Envelope m_envelope;            // of the chain's points on the face
};

// Heads the ring of edges around a face or around a hole in it.
class EdgeLoop : public GEdgeLoop {
  A_RUNTIME(EdgeLoop, GEdgeLoop)

  // An empty ring. The loops of a face are made by Face::addLoop.
  explicit EdgeLoop(GFace* face = nullptr, bool isOpen = false) : GEdgeLoop(face, isOpen) {}
  // Envelope and open flag of the other loop, for another face; an empty ring.
  EdgeLoop(EdgeLoop const& other, GFace* face) : GEdgeLoop(other, face) {}
  // The same, of the kind of this loop.
  EdgeLoop* createProperCopy(EdgeLoop const& source, GFace* face) const;
  // Clears the links of the neighbours in the ring, then deletes the loop. It must have left its face's chain of loops.
  static void deleteThis(EdgeLoop* loop);

  void dump(ADumpContext& context) const override;

  Face* getFace() const;
  Edge* first() { return const_cast<Edge*>(std::as_const(*this).first()); }
  Edge* last() { return const_cast<Edge*>(std::as_const(*this).last()); }
  Edge const* first() const { return asEdge(m_pNext); }
  Edge const* last() const { return asEdge(m_pPrev); }
  EdgeLoop* nextLoop() { return static_cast<EdgeLoop*>(m_pNextLoop); }
  EdgeLoop const* nextLoop() const { return static_cast<EdgeLoop const*>(m_pNextLoop); }
  bool isOpen() const { return m_isOpen; }
  // Start a walk over the edges of this loop; see topology/loops/EdgeLoopIter.h.
  void initIter(ConstEdgeLoopIter* iter) const;
  void initIter(EdgeLoopIter* iter);

  // --- Building

  using GEdgeLoop::setNext;
  using GEdgeLoop::setPrev;
  void setNext(GEdgeBase* node) { m_pNext = node; }
  void setPrev(GEdgeBase* node) { m_pPrev = node; }
  void append(Edge* edge, bool updateEnvelopes);
  // Takes the loop node out of its ring of edges, whose ends are joined. It stays in the face's chain of loops.
  void removeFromLoop();
  // Reverses the loop. Pairwise: an edge with two faces turns with the loop on its side 0 alone, so that it turns once when
  // the loops on both sides are reversed.
  void flipDir(bool pairwise);
  // Hands the loop and its edges over to another face; an edge between the two faces exchanges them, once, if the second
  // of the two calls says alreadySwapped.
  Err swapFaces(Face* newFace, bool alreadySwapped);
  // Moves the loop to another face and, unless keepPoints is set, its points onto that face's surface. A failure deletes
  // the loop.
  Err remapTo(Face* newFace, bool keepPoints);

  // --- Envelopes. Each change drops the chains.

  void setEnvelope(Envelope env);
  bool addEnvToEnvelope(Envelope const& env);  // true when it grew
  bool addPntToEnvelope(double const* uv);     // true when it grew
  void updateEnvelope();
  // The same, and cuts a long loop into chains. The caller gives them to a loop that can hold them.
  Err updateEnvelopeOptimizeChains(Arr<EdgeChainWithEnvelope>& chains);
  void updateOpenStatus(TessEpsCntrl const& tol);

  // --- Points and orientation

  int appendPnts(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int bndPntIncr,
                 bool useMinNumUVsForShortEdges) const override;
  // Appends the boundary in (u, v) and answers how many points that are. Every bndPntIncr-th point of an edge is taken, and
  // with skipLastPnt not its last. Virtual edges bridge the jumps at poles. The record, if any, gets an entry a point.
  int appendPntsWithVirtualEdge(Arr<double[2]>* uvs, bool reverse, bool skipLastPnt, int bndPntIncr,
                                bool useMinNumUVsForShortEdges, bool useVirtualEdges, TriInputBndInfo* info) const;

  // Where (u, v) lies; tol is a length in space. A box is narrowed around the point as far as all of it shares the answer.
  PntWithinState pntWithin(double const* uv, double tol, GEdge const** edge, double (*box)[2], double (*metric)[2],
                           FaceContainmentCurveCacheInfo* cache) const override;
  // Counter-clockwise about the normal of the face.
  bool isCCW() const;
  // True for an outer loop. The loops of another face, if given, count too.
  bool shouldBeCCW(Face const* face) const;
  bool loopsWithinOrientOk(Face const* face) const;

  // --- Crossings. The tags name a pair of edges that cross, -1 without one, and may be null.

  bool intersectsLoop(EdgeLoop const* other, TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options,
                      int* tag1, int* tag2) const;
  bool intersectsLoopOLD(EdgeLoop const* other, TessEpsCntrl const& tol, bool strict, bool vertexContactIsCrossing,
                         bool allowOpenLoopEnds, int* tag1, int* tag2) const;
  // The other loops of the face given, or of the own one.
  bool intersectsOtherLoops(TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options, Face const* face,
                            int* tag1, int* tag2) const;
  // Without a version the present rules hold.
  bool intersectsSelf(EdgeIntersectionCheckOptions const& options, TessEpsCntrl const& tol, int* tag1, int* tag2,
                      EdgeLoop_intersectsSelfVersion const* version) const;
  bool isLoopOk(TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options, bool checkOrientation,
                Face const* face) const;
  // Two edges that lie on each other: of this loop, or one of this and one of the other.
  bool foundDegenEdges(TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options, Edge** edge1,
                       Edge** edge2);
  bool foundDegenEdges(EdgeLoop* other, TessEpsCntrl const& tol, EdgeIntersectionCheckOptions const& options,
                       Edge** edge1, Edge** edge2);

  // --- Validation. True: nothing wrong. The record, if any, receives the first problem.

  bool validate(TessEpsCntrl const& tol, GeomValidationOptions const& options, GeomValidationInfo* info) const;
  bool validate(TessEpsCntrl const& tol, GeomValidationInfo* info) const;
  bool debugValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                     GeomValidationInfo* info) const;
  bool debugValidate(TessEpsCntrl const& tol, GeomValidationInfo* info) const;
  // For the validation of faces and bodies.
  bool internalValidate(TessEpsCntrl const& tol, DebugGeomValidationOptions const& options,
                        GeomValidationInfo* info) const;

 private:
  static Edge const* asEdge(GEdgeBase const* node) {
    return node && !node->isLoop() ? static_cast<Edge const*>(node) : nullptr;
  }
};

// A loop that also keeps the boxes of its chains, so that a test near one part of a long loop leaves out the others.
class EdgeLoopWithChainEnvelopes : public EdgeLoop {
  A_RUNTIME(EdgeLoopWithChainEnvelopes, EdgeLoop)

  explicit EdgeLoopWithChainEnvelopes(GFace* face = nullptr, bool isOpen = false) : EdgeLoop(face, isOpen) {}
  EdgeLoopWithChainEnvelopes(EdgeLoop const& other, GFace* face) : EdgeLoop(other, face) {}
  // For the other loop's face and with its envelope; the ring follows by resetPrevNextFromEdgeLoop.
  EdgeLoopWithChainEnvelopes(EdgeLoop const& loop, Arr<EdgeChainWithEnvelope> const& chains);

  bool hasChainsWithEnvelopes() const override { return true; }  // also while there are none
  void unsetChainsWithEnvelopes() override { m_chainsWithEnvelopes.clear(); }
  void setChainsWithEnvelopes(Arr<EdgeChainWithEnvelope> const& chains);
  int numChains() const { return m_chainsWithEnvelopes.size(); }
  EdgeChainWithEnvelope const& getByIndex(int i) const;  // an empty chain, with a warning, for a bad index

  // Becomes the head of the old loop's ring.
  void resetPrevNextFromEdgeLoop(EdgeLoop* old);
  // Takes over the chains of a loop whose edges were copied.
  void updateChainsWithEnvelopeForCopy(EdgeLoopWithChainEnvelopes const& source,
                                       crs::Map<GEdgeBase const*, GEdgeBase*> const& copies);

 private:
  friend class EdgeLoop;
  void reverseChains();

  Arr<EdgeChainWithEnvelope> m_chainsWithEnvelopes;
};

// Drops the chains of all loops of a face. Whoever changes one of its rings calls this.
void unsetChainsOfFace(GFace* face);

// The loop itself when it can hold chains, else null.
EdgeLoopWithChainEnvelopes* getEdgeLoopWithChainEnvelopes(EdgeLoop* loop);
EdgeLoopWithChainEnvelopes const* getEdgeLoopWithChainEnvelopes(EdgeLoop const* loop);

inline Face* Edge::getFace(int side) const {
  return asFace(side == 0 || side == 1 ? m_face[side] : GEdge::getFace(side));
}

inline Edge const* Edge::next(GFace const* face) const {
  int const side = getSide(face);
  GEdgeBase const* const node = side < 0 ? nullptr : m_next[side];
  if (!node || !node->isLoop()) return static_cast<Edge const*>(node);
  auto const* const loop = static_cast<EdgeLoop const*>(node);
  return loop->isOpen() ? nullptr : loop->first();
}

inline Edge const* Edge::prev(GFace const* face) const {
  int const side = getSide(face);
  GEdgeBase const* const node = side < 0 ? nullptr : m_prev[side];
  if (!node || !node->isLoop()) return static_cast<Edge const*>(node);
  auto const* const loop = static_cast<EdgeLoop const*>(node);
  return loop->isOpen() ? nullptr : loop->last();
}

inline Face* EdgeLoop::getFace() const { return asFace(m_pFace); }
