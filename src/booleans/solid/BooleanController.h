// One Boolean of two bodies, or one question whether they meet, from its operands to its result.
#pragma once

#include <map>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/geometry/Outline.h"
#include "booleans/solid/BooleanOptions.h"
#include "booleans/solid/BooleanType.h"
#include "booleans/solid/EdgeCluster.h"
#include "booleans/solid/EdgeEnd.h"
#include "booleans/solid/FaceXSecForCyclicSort.h"
#include "booleans/solid/IntersectEdgeWithFace.h"
#include "booleans/solid/VertexInfo.h"
#include "intersection/edgeCrossings/EdgeOverlap.h"
#include "pictor/curves/Tolerances.h"
#include "topology/PntWithinState.h"
#include "topology/faces/PntOnFace.h"

class AbsorbedTags;
class BooleanFaceIter;
class EdgeLoop;
class GEdgeBase;
class Geometry;
struct ConstEdgeFaceIntPnt;
struct EdgeXSec;

// What happens to the second operand.
enum BooleanCopyOption : int {
  BcoAbsorb = 0,      // its content is moved into the first operand
  BcoNearbyCopy = 1,  // its faces near the first operand are copied into it
  BcoFullCopy = 2,    // all its faces are
  BcoQuery = 3,       // nothing; its faces near the first operand are listed
};

enum EdgeClass : int { EdgeClassUnset = 0, EdgeClassKept = 1, EdgeClassDiscarded = 2 };

// The stages share everything here, so all of it is public; nothing else holds a controller. They run in the order of the
// functions below. Each returns at its first failure and leaves what it has done; run cleans up.
//
// The operands are borrowed. In a difference the second operand's faces are turned inside out before the edges are classified.
//
// Maps by edge or face are ordered by address: look things up in them, but let no order of work, and so no new tag, depend
// on theirs.
class BooleanController {
 public:
  Geometry* m_pGeom0 = nullptr;             // the result is built in it
  bool m_bGeom0Inverted = false;            // it stands for its complement
  Geometry* m_pNonConstGeom1 = nullptr;     // absorbing only; null once its content was moved
  Geometry const* m_pConstGeom1 = nullptr;  // null when absorbing
  bool m_bGeom1Inverted = false;
  BooleanCopyOption m_mode = BcoAbsorb;
  BooleanType m_opType = BtUnion;
  bool m_handleNonManifoldConditions = false;
  bool m_mergeCoincidentFaces = false;
  int m_faceKey0 = 5;
  int m_copyHistoryIndex = -1;
  TessEpsCntrl const* m_pTessEpsCntrl = nullptr;  // the first operand's; every stage measures with them

  TessEpsCntrl m_fineTols;  // those of further tries

  Arr<VertexInfo> m_vertices;
  Arr<Face*> m_geom0Faces;  // the active ones at the start
  Arr<Face*> m_geom1Faces;  // as they stand in the first operand, at first by ascending tag
  // The faces that meet the other operand's outline, once they are ready.
  Arr<Face*> m_geom0FacesNearGeom1;
  Arr<Face*> m_geom1FacesNearGeom0;
  bool m_nearFacesReady[2] = {false, false};
  Arr<Face const*> m_nearbyGeom1Faces;  // queries only: the second operand's faces near the first, by ascending tag
  std::unordered_map<Edge*, EdgeClass> m_edgeClass;
  bool m_faceTopologyChanged = false;  // loops are being rebuilt: no point can be located any more

  // Filled when the second operand is brought in or, for a query, when its nearby faces are found.
  crs::Map<Face const*, Outline> m_faceOutlines;
  crs::Map<Edge const*, Outline> m_edgeOutlines;
  Outline m_outlines[2];  // of the operands; everything for an open second one

  // Loops of the first operand that are apart from the second. They stay as they are, and the maps above leave out the faces
  // and edges that have no other loops.
  std::unordered_set<EdgeLoop const*> m_farLoops;
  bool isFaceFar(Face const* face) const;

  // See BestTry.cpp.
  GrazingCorners m_corners;
  bool m_joinsFlushFaces = false;  // planar faces that are nearly flush count as lying in one plane
  bool m_refinesEdges = true;      // where new loops seem to cross

  struct Split {
    Edge* edge;
    Edge* pieces[2];
    bool wasInLoop;  // as those of the operands are
  };
  Arr<Split> m_splits;  // in their order

  bool m_geomEmpty[2] = {false, false};
  bool m_geomOpen[2] = {false, false};
  int m_numVertices = 0;         // found where edges meet faces; those behind them are tangency vertices
  bool m_shrinkBoxTest = false;  // boxes that only touch are apart
  bool m_coincidentFacesMet = false;
  crs::Set<Edge*> m_nonManifoldEdges;  // edges that are in a cluster already, or were added for non-manifold conditions
  Arr<Edge*> m_addedEdges;             // those added for non-manifold conditions, in the order of their making
  crs::Map<EdgeEnd, int> m_edgeEndVertex;
  bool m_edgeEndVertexBuilt = false;
  int m_numNonManifoldEdges = 0;  // the last number of their history keys
  bool m_geom0Changed = false;
  bool m_mergeNonPlanarFaces = false;
  bool m_keepSecondOperandAttributes = true;
  EdgeEndSet m_intersectionEdgeEnds;  // ends of operand edges that lie at vertices

  // Of the vertex and the cluster being classified.
  Arr<EdgeCluster> m_edgeClusters;
  Arr<EdgeOverlap> m_edgeOverlaps;
  crs::Set<std::pair<Face*, bool>> m_cyclicSortFaces;
  Arr<FaceXSecForCyclicSort> m_faceXSecs;
  Arr<bool> m_insideFlags[2];
  Arr<bool> m_keptFlags;
  Arr<int> m_keptTransitions;
  Arr<bool> m_pairMatched;
  Arr<int> m_sortedIdx;
  crs::Map<std::pair<Edge const*, int>, XYZ> m_specialEdgePnts;  // see getSpecialEdgePnt

  // With shrinkBoxTest, operands whose boxes only touch are taken as apart.
  BooleanController(Geometry* geom0, Geometry* geom1, BooleanType opType, bool geom0Inverted, bool geom1Inverted,
                    BooleanOptionsAbsorb const& options, bool shrinkBoxTest);
  // The nearby copy is refused, with a warning, where far faces could belong to the result. For a face key other than 5 call
  // setFaceKey0.
  BooleanController(Geometry* geom0, Geometry const* geom1, BooleanType opType, bool geom0Inverted, bool geom1Inverted,
                    BooleanOptionsCopy const& options, bool shrinkBoxTest);
  // For queries, which change neither geometry.
  BooleanController(Geometry const* geom0, Geometry const* geom1, bool geom0Inverted, bool geom1Inverted,
                    bool handleNonManifoldConditions);
  BooleanController& operator=(BooleanController const&) = delete;

  // The first number of the history keys of copied faces. Another one than 5 needs a GeomGenerator in the first operand.
  Err setFaceKey0(int key);
  EdgeClass getEdgeClass(Edge* edge) { return m_edgeClass[edge]; }
  // With isGeom1Edge given, notes when the class means that the result isn't the first operand as it was.
  void setEdgeClass(Edge* edge, EdgeClass edgeClass, bool const* isGeom1Edge = nullptr);
  bool isEdgeDiscarded(Edge* edge) const {
    auto const entry = m_edgeClass.find(edge);
    return entry != m_edgeClass.end() && entry->second == EdgeClassDiscarded;
  }
  bool isResultInverted() const;
  bool isGeomInverted(int operand) const;

  // --- The whole run

  // All stages. The results may be null. ERR_TOPOLOGY: the first operand is left in an intermediate state; after any other
  // failure the second operand's faces are out of it again.
  Err run(crs::Map<int, AbsorbedTags>* absorbedTags, bool* geom0Changed, bool* resultInverted);
  // Whether the operands have faces that are nearly but not quite in one plane.
  Err checkInputAccuracy(bool* isInaccurate);

  // --- The second operand's way into the first

  Err bringInGeom1();
  Err resetGeom1FaceAttributes(Arr<Face*>& faces);
  Err flipGeom1Faces();
  // Takes the second operand's faces out of the first again.
  Err removeGeom1(bool removeIntersectionEdges);

  // --- Vertices

  // Finds them all. With transverseTest it stops as soon as an edge of one operand crosses the inside of a face of the other.
  Err findVertices(bool transverseTest, bool* foundTransverse);
  // The vertex within the vertex tolerance of the point, else a new one. Good until the next vertex is made.
  VertexInfo* getOrCreateVertex(XYZ const& pnt, bool isTangencyVertex, bool* created = nullptr);
  // Edges between two listed faces come once.
  void collectGeomEdges(int operand, Arr<Edge*>& edges, bool skipFarLoops = false) const;
  // Lists, at the vertex, all edges of the operand that pass through a point on one of them. idx: the place of that edge in
  // the vertex's list.
  Err addEdgesAtPnt(VertexInfo* vertex, int operand, PntOnEdge const& pnt, int* idx = nullptr);

  // --- Edges that end at the vertices

  // Splits the operands' edges, and intersection edges, that pass through a vertex. The pieces take the places of the old edge
  // at all vertices; the old edge stays, unlinked from them and discarded.
  Err splitEdgesAtVertex();
  Err splitEdgesAtVertex(int vertexIdx);
  // Traces the curves in which faces of the two operands meet, from vertex to vertex.
  Err createIntEdges();
  // A tangency that a trace between two faces has run into becomes a vertex, and the directions in which the faces go on
  // meeting there become new candidates. traceEnd: the one at which the trace arrives.
  Err addTangencyPoint(Face* face0, Face* face1, EdgePnt const& pnt, XYZ const& xyz, Arr<EdgePnt> const* tracedPnts,
                       bool is3DArc, int* numNewCandidates, Arr<EdgePntVec>* candidates, Arr<int>* vertexIdxs,
                       int* traceEnd);
  // For tangency vertices that lie on intersection edges traced before.
  Err addAndSplitIntEdgesAtTangencyVertices();

  // --- Which edges belong to the result

  Err classifyEdges();
  Err clearEdgeClasses();

  // By the cyclic order of the faces around each curve that leaves a vertex.
  Err classifyEdgesByClusters(bool* isAmbiguous);
  Err classifyEdgesInCluster(VertexInfo* vertex, EdgeCluster* cluster, bool* isAmbiguous);
  Err classifyCyclicallySortedFaceXSecs(Arr<FaceXSecForCyclicSort>& xsecs, Arr<int> const& sortedIdx,
                                        Arr<int>* keptTransitions);
  Err shouldSuppressNonManifoldHandling(bool* suppress);
  Err undoClusterClassification();
  // Edges that are in a cluster already are left out with skipClustered.
  Err gatherEdgeClustersAtVertex(VertexInfo* vertex, Arr<EdgeCluster>* clusters, bool skipClustered);
  // containingFace: the face of the other operand inside which the cluster's curve runs, if any.
  Err collectFacesForCyclicSort(VertexInfo* vertex, EdgeCluster* cluster, PntOnFace const* containingFace,
                                Arr<FaceXSecForCyclicSort>* xsecs);
  // Joins two faces of one operand along the cluster's curve.
  Err addEdgeForNonManifoldCondition(VertexInfo* vertex, EdgeCluster* cluster,
                                     std::pair<FaceXSecForCyclicSort*, FaceXSecForCyclicSort*> faces);
  // Takes the edges that were added last out of the vertices and the geometry, all but the first few.
  void removeAddedEdges(int numLeft);

  // By the position of each edge between the faces of the other operand.
  Err classifyIntersectionEdges();
  Err classifyEdgesAtVertices();
  Err classifyEdgesByContainment();
  // To the unclassified edges that hang together with the edge, up to the given ends.
  Err propagateEdgeClass(Edge* edge, bool discard, EdgeEndSet const* edgeEnds);
  Err initializeEdgeEnds(EdgeEndSet* edgeEnds);
  Err buildEdgeEndVertexMap();
  // reverse: for intersection edges only, which must run the other way to bound the result.
  Err shouldDiscardEdge(Edge* edge, EdgeXSec const* xsec, POEType type, bool* discard, bool* reverse = nullptr);
  Err classifyIsolatedEdge(VertexInfo* vertex, int operand, PntOnEdge* pnt, bool* discard, bool* isClassified);
  // found: false when the edge lies on no face or edge of the other operand at this vertex.
  Err getEdgeXSec(VertexInfo* vertex, PntOnEdge* pnt, POEType type, bool* found, EdgeXSec* xsec);
  // Looks among the faces of the operand. project: the parameters are those of the given point, else those of the vertex.
  Err edgeLieInsideFaceOfOtherGeom(VertexInfo* vertex, Edge* edge, XYZ const* pnt, bool project, int operand,
                                   bool* found, PntOnFace* face);

  // selector 0: the edge's start, 1: its middle, any other: its end. Kept from call to call: ask only when no edge changes
  // its shape any more.
  Err getSpecialEdgePnt(Edge const* edge, int selector, XYZ* pnt);
  Err checkEdgeCoincidence(Edge const* edge0, Edge const* edge1, bool* areCoincident);

  // --- Points and edges against a whole operand

  // Whether an edge of the operand that meets nothing of the other one is discarded.
  Err discardContainmentCheck(Edge* edge, int operand, bool* discard);
  Err isPntWithinGeom(XYZ const* pnt, int operand, PntWithinState* state);
  // Whether one of its faces is no farther away. With a normal only active ones that look the other way count.
  bool isPntNearGeom(XYZ const& pnt, int operand, double maxDist, XYZ const* normal = nullptr) const;
  // Signed counts, of which one may be null. 2: the ray grazes a face, 6: it passes through an edge, 15: the point lies on the
  // boundary.
  Err intersectRayWithGeom(XYZ const* origin, XYZ const* dir, int operand, int* numCrossings, int* nearestSign);
  Err initBooleanFaceIter(int operand, BooleanFaceIter* iter);

  // --- The result

  // A vertex knows one place of each operand. Where an operand touches itself, edges of its other places may run through the
  // vertex too. They are split where other edges of the result end.
  Err splitEdgesWhereResultTouchesItself();
  // Fails when nothing is left of an operand that the result needs. Where faces are all but flush, the edges around may count
  // as inside of the other operand, though they reach beyond it.
  Err checkOperandsAreLeft();
  Err rebuildFaceLoops();
  Err removeDiscardedEdgesAndEmptyFaces();
  Err updateFaceEnvelopes();
  // Fails when a new loop doesn't close, or when one with an intersection edge crosses or touches itself or another, and one of
  // them is curved. So it is where a curved edge touches a face of the other operand, or another edge of its own, at a point
  // that was not found.
  Err checkNewLoops();
  // Pairs of them: where the result touches itself along a line, and on both sides of a strip that is narrower than the tolerance.
  Err findEdgesThatRunTogether(Arr<Face const*> const& faces, Arr<std::pair<Edge const*, Edge const*>>* pairs);
  // Checks the new loops in between: some touch only once their faces are one. The tags may be null.
  Err mergeCoincidentFacesAndEdges(crs::Map<int, AbsorbedTags>* absorbedTags);
  Err validateResult(bool* isPlausible);

  // --- Queries

  Err areGeomsDisjoint(bool touchingIsNotDisjoint, bool* areDisjoint);
  Err findNearbyGeom1Faces();
  // isDecided: false when the operands meet but may only touch.
  Err findIntersectionOrContainment(bool* areIntersecting, bool* isDecided, bool checkTransverse);
  // isTransverse may be null.
  Err findEdgeFaceIntersection(bool* found, bool* isTransverse);
  static bool findTransverseInteriorIntersection(Arr<ConstEdgeFaceIntPnt> const* pnts, TessEpsCntrl const& tols);

 private:
  BooleanController(BooleanController const&) = default;  // rehearseOnCopy gives it a geometry of its own
  void start(Geometry const* geom1);
  Geometry const* getGeom1() const { return m_pNonConstGeom1 ? m_pNonConstGeom1 : m_pConstGeom1; }

  Err undo(bool removeIntersectionEdges);  // after a failure; answers with the code of the whole run

  // --- Several tries. See BestTry.cpp.

  // From the brought-in operands to the loops of the result. ERR_TOPOLOGY: these can't be undone any more.
  Err buildResultOfBestTry();
  Err findVerticesAnew();
  Err joinFlushFaces();
  Err lookCloser();
  Err lookClosest();
  Err tellVerticesApart();
  Err takeCornersWith(int fineness);
  Err joinTouchingFaces();
  Err joinColumns();
  Err bringTogether(Err (BooleanController::*moveFirst)());
  Err takeFlushFacesAsOne();
  Err refineCrossingEdges();
  Err crossPassingEdges();
  Err joinWhatAllButMeets();
  Err takeCorners();
  Err buildFromVertices();
  Err buildResult();  // from the split edges on
  Err undoTry();
  void undoSplits();
  void removeIntEdges();

  // Whether the Boolean succeeds that begins with this function.
  Err rehearseOnCopy(Err (BooleanController::*start)());
  void moveToCopy(Geometry* copy, crs::Map<Face const*, Face*> const& faces,
                  crs::Map<GEdgeBase const*, GEdgeBase*> const& edges);
  Err rehearse();
  bool areNewFacesSound() const;
  bool hasFacesBackToBack() const;  // one of each operand, within the tolerance of the first

  double getMaxTrace() const;  // up to which things count as meant to meet
  Err moveFlushFaces();        // ERR_NOT_APPLICABLE: there are none
  Err moveGeom1();             // ERR_NOT_APPLICABLE: nothing all but meets
  // The way of the second operand.
  bool findGapOfPipes(XYZ* way) const;
  bool findNearMiss(XYZ* way) const;
  bool hasNearlyTouchingFaces(double maxGap, bool orThroughAxis) const;
  Err moveTouchingFaces();  // ERR_NOT_APPLICABLE: there are none
  Err moveColumns();        // ERR_NOT_APPLICABLE: there are none
  Err bringInAllOfGeom1();
  Err measureAgain();

  // From these loops to the result.
  Err finishResult(crs::Map<int, AbsorbedTags>* absorbedTags);

  bool areOperandsApart() const;
  // Results that are known when they are.
  bool isFirstOperandWithoutSecond() const;
  bool isEmptyWithoutSecond() const;

  Err copyGeom1();
  Err measureGeom0();
  Err measureGeom0NearGeom1();
  Err absorbGeom1();
  static Outline getEverywhere();  // the outline of an open second operand

  // By vertex and face: the ends of kept edges.
  using EndsOnFaces = crs::Map<Face*, Arr<PntOnEdge*>>;
  Arr<Face const*> getQueriedFaces(int operand) const;

  Err collectKeptEdges(VertexInfo* vertex, EndsOnFaces* ends);
  bool hasDiscardedFarEdge() const;
  using EdgeSet = std::unordered_set<Edge const*>;
  void removeLoops(EdgeSet* edgesWithoutLoop);
  Err buildLoops(EdgeSet* edgesWithoutLoop);
  using LoopsOfFaces = std::unordered_map<Face*, Arr<EdgeLoop*>>;
  Err restartFarLoops(Arr<Edge*> const& edges, LoopsOfFaces* unsorted);
  void sortLoops(LoopsOfFaces const& loopsOfFaces);

  // Those within tolerance of the box, in no order.
  Arr<int> findVerticesInBox(Outline const& box);
  Arr<int> findVerticesNearEdge(Edge const* edge);  // some may come twice

  std::multimap<double, int> m_vertexPlaces;       // along a line, of the vertices that findVerticesInBox has seen
  Arr<Outline> m_geom0RoughBoxes;                  // by the place of the face; empty for those that have none
  std::unordered_set<Face const*> m_rebuiltFaces;  // those that lost or got loops

  Err isPntBehindOpenGeom(XYZ const& pnt, int operand, PntWithinState* state);
  Err classifyEdgeAndNeighbors(Edge* edge, int operand, bool discard);
  bool isWhollyDiscarded(int operand) const;
  bool boundsResult(int operand);
  Err addToVertices(Edge* edge, int operand, VertexInfo* vertex, int endAtVertex, Edge* model);
};
