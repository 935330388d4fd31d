// Builds solids, voids and open shells face by face.
//
//   BRepBuilder builder(BRepType::Solid);
//   for each face:  faceId = builder.addFace(surface, isNormalFlipped);
//     for each of its loops:  loopId = builder.addLoop(faceId);
//       for each edge along it:  edgeId = builder.addEdge(curve), once;  builder.addCoEdge(loopId, edgeId, runsAgainstIt);
//       builder.finishLoop(loopId);
//     builder.finishFace(faceId);
//   if (builder.finish() == BRepBuilderOutcome::Success) geometry = builder.getResult();
#pragma once

#include "builders/ShapeBuilder.h"
#include "builders/brep/BRepBuilderGNodeIdCorrespondence.h"
#include "gensrc/PublicEnums.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/GNode.h"

class BRepBuilderEdgeGeometry;
class BRepBuilderSurfaceGeometry;
class Edge;
class EdgeLoop;
class Face;
class FunctionId;
class GBRep;
class GCurve;
class GeomValidationInfo;
class Geometry;
class LocalGeomGenerator;
class SurfParamSpaceCurve;
class SurfParamTrf;
class Surface;
class TempImportNurbsSurf;

// The first co-edge of an edge takes its face slot 0, the second slot 1. Points of edges are stored in the direction of the
// edge's curve.
//
// Functions with a trailing underscore do the work; the public ones check state and arguments before they call them.
class BRepBuilder : public ShapeBuilder {
  A_RUNTIME(BRepBuilder, ShapeBuilder)

  explicit BRepBuilder(BRepType::Enum geomType);
  BRepBuilder(BRepBuilder const&) = delete;
  BRepBuilder& operator=(BRepBuilder const&) = delete;
  ~BRepBuilder() override;

  // --- Adding. Faces, loops, edges and co-edges are numbered from 0 in the order in which they come.

  BRepBuilderGeometryId addFace(BRepBuilderSurfaceGeometry const& surfaceGeom, bool bFaceIsReversed);
  BRepBuilderGeometryId addLoop(BRepBuilderGeometryId faceId);  // once the face's previous loop is finished
  BRepBuilderGeometryId addEdge(BRepBuilderEdgeGeometry const& edgeGeom);
  // Each starts where the loop's previous one ends. The curve lies in the parameters in which the face was described.
  BRepBuilderGeometryId addCoEdge(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId, bool bEdgeFlipped);
  BRepBuilderGeometryId addCoEdge(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId, bool bEdgeFlipped,
                                  SurfParamSpaceCurve const& coEdgeCurve);
  void finishLoop(BRepBuilderGeometryId loopId);
  void finishFace(BRepBuilderGeometryId faceId);
  void setFaceMaterialId(BRepBuilderGeometryId faceId, ElementId materialId);

  // --- The result

  BRepBuilderOutcome::Enum finish();
  Owner<GBRep> getResult();  // once, after a successful finish

  // --- Options. The last three only before the first face.

  void allowRemovalOfProblematicFaces();  // the shape may then come out as an open shell
  void setAllowShortEdges();
  void setAllowDegenerateEdges() { setAllowDegenerateEdges_(); }
  void setAllowBorderlineEdgeLoopIntersections(bool allow) { setAllowBorderlineEdgeLoopIntersections_(allow); }

  // --- State

  BRepBuilderState::Enum getState() const { return m_state; }
  BRepType::Enum getGeomType() const { return m_geomType; }
  bool canAddGeometry() const;
  bool isResultAvailable() const;
  bool removedSomeFaces();
  // Ids keep their kind when the geometry has gone.
  bool isValidFaceId(BRepBuilderGeometryId faceId) const;
  bool isValidLoopId(BRepBuilderGeometryId loopId) const;
  bool isValidEdgeId(BRepBuilderGeometryId edgeId) const;

  static bool isPermittedSurfaceType(Surface const& surface);
  static bool envelopeCoversAFullPeriod(Surface const* surf, Envelope const& envelope);
  // Imported NURBS surfaces only; for others nothing is found.
  static Err findC2DiscontinuitiesInSurf(BRepBuilderSurfaceGeometry const& surfaceGeom, Arr<ContinuityInfo> (&infos)[2],
                                         int* minContinuity, bool checkG2,
                                         SplineContinuityToleranceInfo const* tols = nullptr);

 private:
  friend struct BRepBuilderInternals;  // opens single steps to the tests

  using EdgeIdToEdgeGeomMap = crs::Map<BRepBuilderGeometryId, Owner<BRepBuilderEdgeGeometry>>;
  using EdgeSide = std::pair<Edge const*, int>;

  void constructor_(BRepType::Enum geomType);
  void setState(BRepBuilderState::Enum state);
  void setGeomType(BRepType::Enum geomType);

  // --- State and ids

  bool canAddGeometry_() const;
  bool isResultAvailable_() const;
  bool isValidFaceId_(BRepBuilderGeometryId faceId) const;
  bool isValidLoopId_(BRepBuilderGeometryId loopId) const;
  bool isValidEdgeId_(BRepBuilderGeometryId edgeId) const;
  bool isFaceActive_(BRepBuilderGeometryId faceId) const;  // it isn't finished yet
  bool isFaceAcceptingNewLoops_(BRepBuilderGeometryId faceId) const;
  bool areAllLoopsFinished_(BRepBuilderGeometryId faceId) const;
  bool areAllFacesFinished_() const;
  bool isLoopActive_(BRepBuilderGeometryId loopId) const;
  bool hasEnoughLoops_(BRepBuilderGeometryId faceId) const;
  bool hasEnoughCoEdges_(BRepBuilderGeometryId loopId) const;
  bool hasEnoughFaces_() const;
  BRepBuilderGeometryId getParentFaceId(BRepBuilderGeometryId loopId) const;
  BRepBuilderGeometryId getParentFaceId_(BRepBuilderGeometryId loopId) const;
  BRepBuilderGeometryId getNextId_() { return BRepBuilderGeometryId(m_nextId++); }
  // Null: the id stands for something else, or the node is gone.
  Face* findFace(BRepBuilderGeometryId faceId) const;
  EdgeLoop* findLoop(BRepBuilderGeometryId loopId) const;
  Edge* findEdge(BRepBuilderGeometryId edgeId) const;

  // To be called before an edge is deleted: no record of it stays.
  void forgetEdge(Edge* edge);
  void forgetEdgeGeometry(Edge* edge);  // the edge stays, but without co-edges
  // To be called before the nodes are deleted or get another owner: ids keep their kind alone.
  void forgetAllNodes();
  // Deletes the geometry after a failure; the builder accepts nothing more.
  void discardGeometry();
  // The way out when the builder has lost track of its elements: no face, loop or edge survives.
  void emptyGeometry();

  Owner<GBRep> getResult_();
  bool removedSomeFaces_() const { return m_removedSomeFaces; }
  void allowRemovalOfProblematicFaces_() { m_allowRemovalOfProblematicFaces = true; }
  void setAllowShortEdges_();
  void setAllowDegenerateEdges_();
  void setAllowBorderlineEdgeLoopIntersections_(bool allow);
  static bool isPermittedSurfaceType_(Surface const& surface);
  static bool envelopeCoversAFullPeriod_(Surface const* surf, Envelope const& envelope);

  // --- Adding and finishing

  BRepBuilderGeometryId addFace_(BRepBuilderSurfaceGeometry const& surfaceGeom, bool bFaceIsReversed);
  BRepBuilderGeometryId addLoop_(BRepBuilderGeometryId faceId);
  BRepBuilderGeometryId addEdge_(BRepBuilderEdgeGeometry const& edgeGeom);
  BRepBuilderGeometryId addCoEdge_(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId, bool bEdgeFlipped);
  BRepBuilderGeometryId addCoEdge_(BRepBuilderGeometryId loopId, BRepBuilderGeometryId edgeId, bool bEdgeFlipped,
                                   SurfParamSpaceCurve const& coEdgeCurve);
  BRepBuilderGeometryId addCoEdgeInternal_(FunctionId const& caller, BRepBuilderGeometryId loopId,
                                           BRepBuilderGeometryId edgeId, bool bEdgeFlipped,
                                           SurfParamSpaceCurve const* coEdgeCurve);
  void finishLoop_(BRepBuilderGeometryId loopId);
  void finishFace_(BRepBuilderGeometryId faceId);
  void setFaceMaterialId_(BRepBuilderGeometryId faceId, ElementId materialId);
  BRepBuilderOutcome::Enum finish_();

  // ERR_ON_BOUNDARY: together the loops cover a full period.
  Err shiftEdgeLoopsForPeriodicCoordinates(BRepBuilderGeometryId faceId, bool updateEnvelopes, bool* changed);
  Err shiftEdgeLoopsForPeriodicCoordinates_(BRepBuilderGeometryId faceId, bool updateEnvelopes, bool* changed);

  // --- Edges and their points on faces. The previous edge is the loop's last one so far, null in an empty loop.

  BRepBuilderEdgeGeometry const* getBRepBuilderEdgeGeom_(BRepBuilderGeometryId edgeId) const;
  Err setBRepBuilderEdgeGeom_(BRepBuilderGeometryId edgeId, BRepBuilderEdgeGeometry const& edgeGeom);

  // Which slot the next co-edge of the edge takes, and the edge's flipped flag that it asks for.
  Err getCoEdgeFaceIdxAndFlippedFlag(Edge const* edge, bool bCoEdgeIsReversed, bool* firstCoEdgeForEdge, int* faceIdx,
                                     bool* edgeShouldBeFlipped) const;
  Err getCoEdgeFaceIdxAndFlippedFlag_(Edge const* edge, bool bCoEdgeIsReversed, bool* firstCoEdgeForEdge, int* faceIdx,
                                      bool* edgeShouldBeFlipped) const;
  // ERR_GAP: the edge doesn't start where the previous one ends. ERR_OFF_CURVE: its points aren't on its curve.
  Err assignOrUpdateEdgeGeometry(Edge* edge, BRepBuilderEdgeGeometry const& edgeGeom, bool firstCoEdgeForEdge,
                                 int faceIdx, SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge);
  Err assignOrUpdateEdgeGeometry_(Edge* edge, BRepBuilderEdgeGeometry const& edgeGeom, bool firstCoEdgeForEdge,
                                  int faceIdx, SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge);
  // The caller's curve in the parameters of the face's surface; null when it can't serve.
  SurfParamSpaceCurve const* adoptCoEdgeCurve(Edge const* edge, GCurve const& edgeCurve, bool firstCoEdgeForEdge,
                                              int faceIdx, SurfParamSpaceCurve const* coEdgeCurve,
                                              Edge const* prevEdge);
  Err setEdgePntsForFirstFace(Edge* edge, GCurve const& edgeCurve, int faceIdx, SurfParamSpaceCurve const* coEdgeCurve);
  Err joinToPreviousCoEdge(Edge const* prevEdge, Edge* edge, Face const* face, bool hasPredefinedEnvelope) const;
  Err setEdgePntsForSecondFace(Edge* edge, int faceIdx, SurfParamSpaceCurve const* coEdgeCurve) const;
  Err setEdgePntsForSecondFace_(Edge* edge, int faceIdx, SurfParamSpaceCurve const* coEdgeCurve) const;

  // Whether the curve, which lies in the parameters of the face's surface, agrees with the edge's own.
  bool shouldUseCoEdgeUVCurve(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D, bool firstCoEdgeForEdge,
                              SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge) const;
  bool shouldUseCoEdgeUVCurve_(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D, bool firstCoEdgeForEdge,
                               SurfParamSpaceCurve const* coEdgeCurve, Edge const* prevEdge) const;
  // The edge's points on that face in the order of its own curve. A count below 2: as many as the curve needs.
  Err computeCoEdgeUVsFromUVCurve(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D,
                                  SurfParamSpaceCurve const* coEdgeCurve, int numPnts, Arr<UV>* uvs) const;
  Err computeCoEdgeUVsFromUVCurve_(Edge const* edge, int faceIdx, GCurve const* edgeCurve3D,
                                   SurfParamSpaceCurve const* coEdgeCurve, int numPnts, Arr<UV>* uvs) const;
  // The first and the last are there already.
  Err projectBetweenEnds(Surface const& surface, GCurve const& edgeCurve, Arr<UV>* uvs) const;
  // An error: the test couldn't be made. faceIdx -1: the edge's first face.
  Err checkEdgeCurveAccuracy(GCurve const* edgeCurve3D, Edge const* edge, int faceIdx, bool* accurate) const;
  Err checkEdgeCurveAccuracy_(GCurve const* edgeCurve3D, Edge const* edge, int faceIdx, bool* accurate) const;
  // Tells in warnings where a gap between two co-edges comes from.
  void dbgCheckEdgeGap(Edge const* prevEdge, Edge const* edge, Face const* face) const;

  // --- Completed geometry

  Err refineEdges_();
  Err retessellateEdge(Edge* edge, GeomValidationInfo const& validationInfo) const;
  Err retessellateEdge_(Edge* edge, GeomValidationInfo const& validationInfo) const;
  bool followsItsCurve(Edge const* edge) const;
  // A new run of that many points.
  Err setEdgePntsFromCurves(Edge* edge, int numPnts, bool is3DArc) const;
  bool validateEdge(Edge const* edge, GeomValidationInfo* validationInfo) const;
  bool validateEdge_(Edge const* edge, GeomValidationInfo* validationInfo) const;
  Err removeFaceFromCompletedGeometry(Face* face);
  Err removeFaceFromCompletedGeometry_(Face* face);
  Err removeEdgeFromCompletedGeometry(Edge* edge);
  Err removeEdgeFromCompletedGeometry_(Edge* edge);
  Err compute3DArcFlag(Edge const* edge, BRepBuilderEdgeGeometry const& edgeGeom, bool* is3DArc) const;
  Err compute3DArcFlag_(Edge const* edge, BRepBuilderEdgeGeometry const& edgeGeom, bool* is3DArc) const;
  Err setEdge3DArcFlags_();

  BRepType::Enum m_geomType = BRepType::OpenShell;
  BRepBuilderState::Enum m_state = BRepBuilderState::AcceptingData;
  Owner<Geometry> m_pGeom;                     // null once it has been handed out or a finish has failed
  Owner<LocalGeomGenerator> m_pGeomGenerator;  // gives faces and edges their tags
  int m_edgeHistCounter = 0, m_faceHistCounter = 0;
  BRepBuilderGNodeIdCorrespondence m_idCorrespondence;
  int m_nextId = 0;
  crs::Map<BRepBuilderGeometryId, BRepBuilderGeometryId>
      m_faceIdToActiveLoopIdMap;  // unfinished faces; invalid: no loop
  TessEpsCntrl m_tessEpsCntrl;
  EdgeIdToEdgeGeomMap m_edgeIdToEdgeGeomMap;
  crs::Map<EdgeSide, Owner<SurfParamSpaceCurve>> m_coEdgeUVCurveMap;  // in the parameters of the face's surface
  crs::Set<Edge*, CompareGNodesByTags> m_edgesWithGeometry;           // those that finish may refine
  crs::Map<BRepBuilderGeometryId, bool> m_faceIdToPredefinedEnvelopeMap;
  crs::Map<BRepBuilderGeometryId, Owner<SurfParamTrf>> m_faceIdToSurfParamTrfMap;  // for the curves of co-edges
  bool m_allowRemovalOfProblematicFaces = false;
  bool m_removedSomeFaces = false;
  bool m_allowShortEdges = false;
  bool m_allowDegenerateEdges = false;
  bool m_allowBorderlineEdgeLoopIntersections = true;
  crs::Map<BRepBuilderGeometryId, Owner<TempImportNurbsSurf>> m_faceIdToNurbsSurfMap;  // to look at while debugging
};
