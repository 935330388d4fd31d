// One Boolean of faces, from its operands to its result.
#pragma once

#include <utility>

#include "basalt/geometry/Outline.h"
#include "basalt/geometry/TrfUV.h"
#include "booleans/faceBooleans/FaceBoolean.h"
#include "booleans/faceBooleans/FbEdgeSegment.h"
#include "booleans/faceBooleans/TagsInUse.h"

class Edge;
class GeomGenerator;
class TessEpsCntrl;
struct EdgeOverlap;

// By tag, so that the order of work doesn't depend on where nodes lie in memory; nodes with one tag stay apart. A container
// in this order must lose a node before the node is deleted.
struct CompareByTagThenAddress {
  bool operator()(GNode const* a, GNode const* b) const;
};
using FbFaceSet = crs::Set<Face*, CompareByTagThenAddress>;
using FbEdgeSet = crs::Set<Edge*, CompareByTagThenAddress>;
template <class V>
using FbFaceMap = crs::Map<Face*, V, CompareByTagThenAddress>;

// Both operands are worked on in geometry 0: the second one's faces are copied into it. The boundaries of faces on one
// surface are cut where they meet, each piece is kept or deleted, and the faces' loops are built anew from what is kept.
//
// The stages share everything here, so all of it is public; nothing else holds a controller. They run in the order of the
// functions below, once. bool: whether to go on.
class FaceBooleanController {
 public:
  // --- The task. The geometries, the options and the caller's maps are borrowed.

  FaceBooleanType m_nFaceBooleanType;
  Geometry* m_pGeom0 = nullptr;        // also receives the result
  Geometry const* m_pGeom1 = nullptr;  // only read
  // Whole geometries are split and kept; else each holds one face.
  bool m_bKeepGeomWhole;
  int m_nCopyHistAux;                    // in the history keys of what is copied from geometry 1
  bool m_bOpposingCoSurfaceOnly;         // with whole geometries: faces that look the same way don't count
  FaceBooleanOptions const* m_pOptions;  // null: the defaults
  TessEpsCntrl const* m_pTessEpsCntrl = nullptr;
  FaceToFaceMap* m_pGeom1FaceMap;   // faces of geometry 1 and their copies; may be null
  FaceToFaceMap* m_pGeom1FaceMap2;  // copies and the last face of geometry 0 on their surface; may be null
  EdgeOriginMap* m_pEdgeOriginMap;  // edges of geometry 0 and those that they stem from; may be null

  // --- Faces and edges, all of geometry 0. [2]: by operand

  FbFaceSet m_faces[2];
  Outline m_outlines[2];
  crs::Map<Face const*, Outline> m_faceOutlines;
  crs::Map<Edge const*, Outline> m_edgeOutlines[2];
  FbFaceMap<FbEdgeSet> m_faceEdges;                         // of operand 0's faces, as they were at the start
  crs::Map<GEdgeBase const*, GEdgeBase*> m_pGeom1EdgesMap;  // edges and loops of geometry 1 and their copies
  FbEdgeSet m_geom1CopiedEdges;
  FbEdgeSet m_spEdgeMaybeUnused;             // may end up in no loop
  FbFaceMap<FbFaceSet> m_coSurfaceFaces[2];  // for each face those of the other operand on its surface; none is empty
  crs::Map<std::pair<Face const*, Face const*>, TrfUV> m_coSurfaceTrfUVs;  // (of 0, of 1): from the second's (u, v)
  FbFaceMap<bool> m_bFlipGeomFacesFlags;  // of operand 1's faces: turn it round before its edges are used
  // Of operand 1: a face that is needed both ways, and the copy that is turned the other way.
  FbFaceMap<Face*> m_turnedCopies;
  // Of operand 1: edges that have doubles because faces around them are turned differently. All lead to the first of them.
  crs::Map<Edge const*, Edge const*> m_doubledEdges;
  TagsInUse m_tagsInUse;              // until the graph stands
  FbFaceMap<Face*> m_congruentFaces;  // splitting only: faces of operand 0 and those of operand 1 just like them
  FbFaceSet m_facesToManage;          // get new loops
  FbFaceSet m_facesToRemove;

  // --- The graph

  OwnerArr<FbGraphPoint> m_graphPoints;
  OwnerArr<FbGraphEdge> m_graphEdges;
  OwnerArr<FbEdgeSegment> m_edgeSegments;
  crs::Map<Edge*, FbGraphEdge*> m_graphEdgeOfEdge[2];
  FbFaceMap<FbEdgeSegmentSet> m_faceOwnSegments;       // those of the face's own edges
  FbFaceMap<FbEdgeSegmentSet> m_faceInsideSegments;    // the other operand's inside the face
  FbFaceMap<FbEdgeSegmentSet> m_faceBoundarySegments;  // the other operand's on its boundary

  // --- Diagnosis

  AString m_dbgGraphStructure;
  double m_suspiciousDistSq = 0;   // the largest gap reported so far, squared
  double m_suspiciousEquivSq = 0;  // the smallest distance between merged points reported so far, squared

  // Bad input is reported, and the geometries stay null or unchecked. One face each, unless whole geometries are kept, which
  // only splitting can do.
  FaceBooleanController(Geometry* geom0, Geometry const* geom1, FaceBooleanType type, int copyHistAux,
                        bool keepGeomWhole, bool opposingCoSurfaceOnly, FaceToFaceMap* geom1FaceMap,
                        FaceToFaceMap* geom1FaceMap2, EdgeOriginMap* edgeOriginMap, FaceBooleanOptions const* options);
  FaceBooleanController(FaceBooleanController const&) = delete;
  FaceBooleanController& operator=(FaceBooleanController const&) = delete;

  // Runs all stages. 1: one of them failed unexpectedly. Geometry 0 is emptied when the run stops early, unless it is kept
  // whole.
  int execute();
  // Called after each stage with its outcome, which it answers. cleanUp: what a stop does to geometries that are kept whole.
  bool runFbcStage(bool outcome, AString const& label, bool cleanUp, bool isUnexpected);

  // --- Operands and graph

  // strict: edges with two faces are refused, unless geometries are kept whole, and edges with a face on side 1 alone.
  bool validateGeometry(bool strict);
  Err copyGeom1AndComputeFaceBoundingBoxes();
  bool continueWithDisjointGeometry();  // false: the operands are too far apart to have anything in common
  bool identifyCosurfaceFaces();        // false: no two faces lie on one surface
  Err initializeGraphEdges();
  bool validateInitialEdgeOverlaps();
  Err addIntersectionsToGraph();
  bool createEdgeSegments();
  Err categorizeEdgeSegments();

  // --- Which segments stay

  bool identifyRedundantEdgeSegments();
  bool markUnusedEdgeSegments();
  bool identifyOverlappedSegments();
  bool resolveIndeterminateEdgeSegments();

  // --- Edges for them

  Err splitEdges();
  bool removeDisjointGeom1CoSurfaceFaces();

  // --- Faces for these

  bool identifyCongruentFaces();
  bool updateEdgesFaces();
  bool removeSpuriousEdgeSegments();
  bool identifyEdgesAndFacesToBeManaged();
  bool geometryWillChange() const;

  // --- The result

  Err identifyAndUpdateLoops();
  bool cleanUpGeometry();  // also after some failures
  Err updateEnvelopes();

  // --- What the stages share

  FbGraphEdge* getOrCreateGraphEdge(int operand, Edge* edge);
  // The first point within the vertex tolerance of that place, else a new one, or null with findOnly. Null also when the edge
  // can't be evaluated.
  FbGraphPoint* findOrCreateGraphPoint(Edge const* edge, double t, bool findOnly);
  Err addPointToGraphEdge(FbGraphPoint* pnt, FbGraphEdge* graphEdge, double t);

  // What is known of an edge of an operand holds for a new one made from it.
  void followSourceEdge(Edge* edge, Edge* source, int operand);

  bool graphEdgesShareCoSurfaceFaces(FbGraphEdge const* a, FbGraphEdge const* b) const;
  Err intersectEdgesAndUpdateGraph(FbGraphEdge* a, FbGraphEdge* b);
  // Adds the faces of the other operand on the surfaces of the edge's faces; side -1: both.
  void getCoSurfaceFacesOfEdge(FbGraphEdge const* graphEdge, FbFaceSet* faces, int side) const;
  int countEdgeFacesCoSurfaceWithFace(FbEdgeSegment const* segment, Face* otherFace) const;
  // Points whose distance is close to the vertex tolerance. Only tells those that are worse than all before.
  bool reportSuspiciousPoints(bool check, AString* report);

  // Cuts the segment's edge down to the segment.
  static Err resizeEdge(FbEdgeSegment* segment, TessEpsCntrl const& tols);
  // Deletes the edge.
  void eliminateEdgeFromGeometryFacesAndTable(Edge* edge, GeomGenerator* generator);
  // Take the edge out of the loop and the face from the edge. True when it stood in a loop.
  static bool releaseEdgeFromFace(Edge* edge, int side);
  bool releaseEdgeFromFaces(Edge* edge);
  // Take the edge out of the loop alone.
  static void unlinkEdgeFromFaceLoop(Edge* edge, Face* face);
  static void unlinkEdgeFromFaceLoops(Edge* edge);
  // The edge's points follow it to the new face.
  Err substituteFaceInEdge(Edge* edge, int side, Face* face);

 private:
  struct Stage;
  struct CoSurfacePair;

  bool comparePair(CoSurfacePair* pair) const;  // false: not on one surface, or they don't count
  bool recordPair(CoSurfacePair const& pair);
  Face* getFaceTurned(Face* face1, bool flip);
  void joinTurnedNeighbors(Face* face1, Face* copy, crs::Map<GEdgeBase const*, GEdgeBase*> const& edges);
  Err addOverlapToGraph(FbGraphEdge* a, FbGraphEdge* b, EdgeOverlap const& overlap);
  Err addCrossingsToGraph(FbGraphEdge* a, FbGraphEdge* b);
  Err addCrossingToGraph(FbGraphEdge* a, FbGraphEdge* b, double tA, double tB);
  void pairNarrowSegments();
  Err categorizeOnSide(FbEdgeSegment* segment, int side, XYZ const& middle, bool* isOnOther);
  Err findPlace(FbEdgeSegment const& segment, XYZ const& middle, Face const* face, PntWithinState* state) const;
  void recordInside(FbEdgeSegment* segment, int side, Face* otherFace);
};

// Numbers of the graph's parts, for traces, and what the last run on this thread found.
struct ThreadLocalDataForFaceBooleanOps {
  int m_nextSegmentId = 0;
  int m_nextGraphEdgeId = 0;
  int m_nextGraphPointId = 0;
  int m_nCallNumber = 0;
  bool m_bSuspiciousInput = false;
  bool m_bSuspiciousOutput = false;
};
ThreadLocalDataForFaceBooleanOps* getThreadLocalDataForFaceBooleanOps();
