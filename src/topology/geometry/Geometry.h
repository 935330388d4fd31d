// Bodies: solids, voids and open shells.
#pragma once

#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/GBRep.h"

class CurveHist;
class CurveLoop;
class CutWithPlaneOptions;
class DebugGeomValidationOptions;
class Edge;
class EdgeIntersectionCheckOptions;
class EdgeLoop;
class Face;
class FaceHist;
class FacesRemovalEdgeCleaner;
class GEdgeBase;
class GeomCopyData;
class GeomGenerator;
class GeomTable;
class GeomValidationInfo;
class GeomValidationOptions;
class GeometryTopology;
class GRepRegenData;
class LocalGeomGenerator;
class NormalizeGeometryPredicate;
class Plane;
class SharedSurface;
class SharedSurfInfo;
class Surface;
struct MergeFacesOptions;
struct NearbyCopyOutputs;
struct NearbyCopyRules;
enum GeomValidationType : int;

// Bits of a geometry's flag word, by number.
enum GeometryFlagBits : int {
  NewIntersectors = 0,        // clear: operations choose the older intersection algorithms
  SurfaceSharingAllowed = 1,  // faces may share master surfaces
  DestructorCalled = 2,       // shared surfaces that go away leave the table alone
  IgnoreForMassingCalculations = 3,
};

// How the tags of a geometry agree with a table of tags.
enum GeometryGeneratedStatus : int {
  GeneratedConsistent = 0,    // all active faces and edges are recorded under their tags, or none is
  GeneratedDuplicateTag = 1,  // a tag occurs twice
  GeneratedMixed = 2,         // some are recorded and some are not
};

// A body with its faces and edges.
//
// It owns both, and the table of master surfaces that several faces may share. Face regions belong to their face, the edges
// of face regions stand in the geometry's edge list like all others. The current generator, which gives the tags of what is
// made now, is borrowed.
//
// Not locked: one thread at a time changes a geometry.
class Geometry : public GBRep {
  A_RUNTIME(Geometry, GBRep)

  explicit Geometry(TessEpsCntrl const& tolerances);
  // Flags, tag, tolerances and node data alone: no faces, edges or shared surfaces. See copy.
  Geometry(Geometry const& other);
  ~Geometry() override;

  void dump(ADumpContext& context) const override;
  void unsetGeometryTag() override { m_geometryTag = -1; }
  int allEdgeCount() const override { return m_pEdges.size(); }  // whatever their state
  // The lowest and the highest (p - origin) * direction on the body; the direction is made a unit vector.
  Err findExtremaInDirection(double const* direction, double* range, double const* origin = nullptr) const override;
  GBRep* copyAllWithoutGeomGenerator() const override;

  // --- State

  int getGeometryTag() const { return m_geometryTag; }  // -1: none
  void setGeometryTag(GeomGenerator& generator, CurveHist const& hist);
  TessEpsCntrl const& getTessEpsCntrl() const { return m_tessEpsCntrl; }
  double getVertexTol() const { return m_tessEpsCntrl.getVertexEps(); }
  double getTessTol() const { return m_tessEpsCntrl.getTessTol(); }
  GeomGenerator* getCurGeomGenerator() const { return m_pCurGeomGenerator; }  // null: none
  void setCurGeomGenerator(GeomGenerator* generator) { m_pCurGeomGenerator = generator; }

  bool isBitFlagSet(GeometryFlagBits bit) const;
  bool useOldIntersectors() const { return !isBitFlagSet(NewIntersectors); }
  bool surfaceSharingIsAllowed() const { return isBitFlagSet(SurfaceSharingAllowed); }
  void allowSurfaceSharing(bool allow) { setBitFlag(SurfaceSharingAllowed, allow); }
  bool ignoreForMassingCalculations() const { return isBitFlagSet(IgnoreForMassingCalculations); }
  void setToIgnoreForMassingCalculations() { setBitFlag(IgnoreForMassingCalculations, true); }

  // --- Faces, edges and loops

  // The geometry owns the node from now on. The same node for the same slot again throws DualOwnership.
  void acquireFace(Face* face);
  void acquireEdge(Edge* edge);
  void releaseEdge(Edge* edge);  // hands it over to the caller; its links stay

  // Deletes an edge that stands in no loop; a linked one is refused. Its entry goes from the table of the generator, by
  // default the current one.
  void removeEdge(Edge* edge, GeomGenerator* generator = nullptr);
  // Takes a face away with its regions, its loops and the edges that only it uses. An edge that keeps another face has it on
  // side 0 afterwards; those that changed sides for that are put into swappedEdges, which is emptied first.
  //
  // makeInactive: the face object stays in the list, inactive and without loops; else it is deleted. A face region needs its
  // owner face. With a cleaner the edges left behind are settled when the cleaner goes, for many faces at once, and the face
  // lives until then.
  void removeFace(Face* pFace, bool makeInactive, crs::Set<Edge*>* swappedEdges = nullptr, Face* pOwnerFace = nullptr,
                  FacesRemovalEdgeCleaner* cleaner = nullptr);
  // Deletes the loop and every loop that is joined to it across edges, together with these. Faces left without loops become
  // inactive. Deleted loops become null in loopsToClear, and *loop too.
  void removeLoopAndAssocLoops(EdgeLoop** loop, Arr<EdgeLoop*>* loopsToClear);
  // Deletes all regions, faces and edges. The current generator's table forgets them.
  void removeAll();

  bool ownsFace(Face const* face) const;  // regions included
  bool ownsEdge(Edge const* edge) const;
  // In list order, without null entries. Edges of face regions go to regionEdges, or nowhere when that is null.
  void getEdges(Arr<Edge*>& edges, bool activeOnly, Arr<Edge*>* regionEdges = nullptr);
  void getEdges(Arr<Edge const*>& edges, bool activeOnly, Arr<Edge const*>* regionEdges = nullptr) const;
  // The whole list: inactive edges, edges of face regions and, with a warning, null entries.
  void getAllEdges(Arr<Edge*>* edges);
  void getAllEdges(Arr<Edge const*>* edges) const;
  // The same without a copy. Entries may be null.
  OwnerArr<Edge> const& getEdgeList() const { return m_pEdges; }
  int getNumActiveFaces() const;
  void getFaceRegions(crs::Set<GFace const*>* regions) const;
  bool isFaceRegionEdge(Edge const* edge, crs::Set<GFace const*> const& regions) const;
  // Searches the regions of all faces.
  bool isAFaceRegionThisIsASlowFunction(Face const* face, Face const** ownerFace = nullptr) const;
  void freeViewSpecificData(FriendOf<GRepRegenData>) const;

  // --- Tags

  void putGeomInTable(GeomTable* table);
  // Forgets, in the table, the nodes under the tags of the faces, their regions and the edges.
  void clearGeomTableOfMembers(GeomTable* table) const;
  // Faces, regions and edges by tag. Of nodes with one tag the first stays, and a warning tells.
  void collectAllNodes(crs::Map<int, GNode*>& nodes);
  Face* getFaceWithTag(int tag);  // regions don't count; null: none
  Face const* getFaceWithTag(int tag) const;
  // The highest tag of faces and edges, and the highest tag of a first edge of a loop; -1 without any.
  void getMaxTag(int& maxTag, int& maxLoopTag) const;
  // The place in the face or edge list for each tag, and the place in its face for each loop, by the tag of its first edge.
  // The caller sizes both arrays; tags beyond them are passed over.
  void fillInFaceAndEdgeTagIndices(Arr<int>& tagToIndex, Arr<int>& loopTagToIndex) const;
  // One set of tags may serve several geometries.
  GeometryGeneratedStatus checkGeneratedStatus(GeomTable const& table, int* duplicateTag = nullptr,
                                               crs::Set<int>* tags = nullptr) const;
  // Deletes the inactive faces and edges that the generator made.
  void deleteInactiveGNodes(GeomGenerator* pGeomGen);
  // Notes which edges are active, then adds the tags of those that no longer are. Each edge is reported once.
  void markEdgesBasedOnActiveStatus() const;
  void getTagsOfInactivedEdgesSinceMark(crs::Set<int>& tags) const;

  // --- Shared surfaces

  // Turns the face's own surface into a master surface that other faces may share, and back into a copy of its own.
  Err shareSurface(Face* face);
  Err unShareSurface(Face* face);
  SharedSurfInfo const* getSharedSurfaceInfo(int sharedSurfInfoIdx) const;
  int getNumSharedSurfaces() const { return m_sharedSurfInfo.size(); }
  // Called by each wrapper that goes.
  Err registerSharedSurfaceDeletion(int sharedSurfInfoIdx);
  // Moves all faces, edges and shared surfaces of the source into this geometry.
  void transferContent(Geometry* source);

  // --- Orientation, order and place

  void flipOrientation();
  static void flipFaceAndEdgeLoops(Face* face);
  // Puts faces, regions, edges and loops into the order of their tags.
  void normalize(NormalizeGeometryPredicate const& predicate, bool keepFaceOrder);
  // ERR_BAD_ARGUMENTS: the transform isn't conformal, and nothing changed. After another failure part of it has moved.
  Err transform(Trf const& trf);

  // --- Validation. Stops at the first problem, describes it in the record, if there is one, and answers false.

  bool validate(GeomValidationOptions const& options, GeomValidationInfo* info = nullptr) const;
  bool validate(GeomValidationType type, GeomValidationInfo* info = nullptr) const;
  bool debugValidate(DebugGeomValidationOptions const& options, GeomValidationInfo* info = nullptr) const;
  bool debugValidate(GeomValidationType type, GeomValidationInfo* info = nullptr) const;
  // Some active edge lacks an active face on either side.
  bool isGeometryOpen() const;

  // --- Copying

  // A new geometry, which is the caller's, or the result geometry of the request. Null on failure.
  Geometry* copy(GeomCopyData const& request) const;
  // duplicateTags must be true exactly when there is no generator.
  Geometry* copy(GeomGenerator* generator, bool duplicateTags, bool onlyActive, int extraKey) const;
  Err addCopyOfGeometry(Geometry const* source, int extraKey, int faceHistKey0);
  // faceTags null: every active face. The maps are emptied first; the count isn't.
  Err copyFacesFromGeom(Geometry const* source, crs::Set<int> const* faceTags, int extraKey, bool copyTags,
                        crs::Map<Face const*, Face*>* faceMap, crs::Map<GEdgeBase const*, GEdgeBase*>* edgeMap,
                        int* numCopiedFaces, int faceHistKey0, bool withNeighbours, bool withRegions);
  // A face of this geometry, for a target whose copies share one master surface wherever the sources do. One index map, from
  // the shared surfaces here to those there, serves all faces of an operation.
  Face* copyFaceWithSharedSurface(Face const* face, Geometry* target, crs::Map<int, int>& sharedSurfIdxMap,
                                  FaceHist const* hist, bool copyEnvelope, bool acquire) const;
  // The faces of the other geometry whose boxes meet this one. All maps and outlines may be null.
  Err getNearbyFaces(Geometry const* other, Arr<Face const*>& nearbyFaces, crs::Map<Face const*, Outline>* faceOutlines,
                     crs::Map<Edge const*, Outline>* edgeOutlines, crs::Map<EdgeLoop const*, Outline>* loopOutlines,
                     Outline* thisOutline, Outline* otherOutline, Outline* nearbyOutline) const;
  // skipFarInnerLoops only counts with onlyNearby.
  Err copyNearbyGeom(Geometry const* source, bool onlyNearby, bool skipFarInnerLoops, int extraKey,
                     crs::Map<Face const*, Outline>* faceOutlines, crs::Map<Edge const*, Outline>* edgeOutlines,
                     crs::Map<EdgeLoop const*, Outline>* loopOutlines, Outline* thisOutline, Outline* sourceOutline,
                     Outline* copiedOutline, crs::Map<Face const*, Face*>* faceMap,
                     crs::Map<GEdgeBase const*, GEdgeBase*>* edgeMap, int faceHistKey0);
  // The same for a caller that has measured this geometry. Its box counts as near, and the maps are added to.
  Err copyNearbyGeom(Geometry const* source, Outline const& nearBox, bool onlyNearby, bool skipFarInnerLoops,
                     int extraKey, crs::Map<Face const*, Outline>* faceOutlines,
                     crs::Map<Edge const*, Outline>* edgeOutlines, Outline* sourceOutline,
                     crs::Map<Face const*, Face*>* faceMap, int faceHistKey0);

  // --- New faces

  // A face on a copy of the surface, bounded by the loops, which stay the caller's; null on failure.
  //
  // edgeCurves: receives each edge of the face with its curve. projectionDir: null for the surface's own rule. edgesById:
  // edges that take part instead of new ones, by the id of their curve. useCurveIdsAsTags: new edges get the id of their
  // curve as tag instead of a history. Not attached, the face belongs to the caller.
  Face* addFace(OwnerArr<CurveLoop> const& loops, Surface const& surface, FaceHist const* pNewFaceHist,
                int edgeKey2 = -1, int edgeKey3 = -1, bool twoSided = false,
                crs::Map<Edge*, GCurve*, CompareGNodesByTags>* edgeCurves = nullptr,
                double const* projectionDir = nullptr, crs::Map<int, Edge*> const* edgesById = nullptr,
                bool normalFlipped = false, bool useCurveIdsAsTags = false, bool bAttachFaceToGeom = true,
                int auxEdgeKey0 = 1);
  Face* addFace(CurveLoop* loop, Surface const& surface, FaceHist const* pNewFaceHist, int edgeKey2 = -1,
                int edgeKey3 = -1, bool twoSided = false,
                crs::Map<Edge*, GCurve*, CompareGNodesByTags>* edgeCurves = nullptr,
                double const* projectionDir = nullptr, crs::Map<int, Edge*> const* edgesById = nullptr,
                bool normalFlipped = false, bool useCurveIdsAsTags = false, bool bAttachFaceToGeom = true,
                int auxEdgeKey0 = 1);
  // The face that the profile sweeps along the vector; null on failure.
  Face* addExtrudedFace(GCurve const* profile, double const* extrusionVec, FaceHist const* hist, int edgeKey,
                        bool twoSided);

  // --- Extrusions. An element id of -1 leaves the style or the material unset, a type or key of -1 takes its default.
  //
  // The keys and the tags of the curves name the new faces and edges for the generator, which gives each name a tag: bodies
  // under one generator need different keys.

  Err arcExtrudeFromFaceToFace(Face* first, Face* second, double const* direction, CurveLoop const* loop,
                               Arr<EdgeLoop*>* newLoops, int faceKey, int edgeKey, ElementId gStyleId,
                               ElementId materialId);
  Err extrudeCurveLoopsBetweenFaces(Face* first, Face* second, double const* direction,
                                    OwnerArr<CurveLoop> const& loops, int faceKey, int edgeKey,
                                    Arr<EdgeLoop*>* firstLoops, Arr<EdgeLoop*>* secondLoops, ElementId gStyleId,
                                    ElementId materialId);
  Err extrudeFacesByVariousDistances(Arr<Face*>& faces, Arr<double> const& distances, XYZ const& direction);
  // Prisms over closed loops. An outline runs counter-clockwise about the direction, holes in it clockwise, and the distance
  // is positive; otherwise the body is inside out. A distance of 0 isn't refused. Each curve has a tag of its own, and a
  // circle is two arcs.
  //
  // The caps stand square to the direction, the bottom at the first curve: a loop that leans is flattened. With a reference
  // curve they follow its tangent instead, and the distance is measured across them. Gaps and crossings in a loop pass
  // unseen: only `validate` finds them.
  Err extrudeCurveLoops(OwnerArr<CurveLoop> const& loops, double const* direction, double distance, int bottomType,
                        int topType, int capKey, int edgeKey, ElementId gStyleId, ElementId materialId,
                        GCurve* referenceCurve = nullptr);
  Err extrudeCurveLoop(CurveLoop* loop, double const* direction, double distance, int bottomType, int topType,
                       int capKey, int edgeKey, ElementId gStyleId, ElementId materialId);
  // The same between caps that lean: both stand square to the normal, the bottom at the base point, and the distance is
  // measured along the normal. Outlines run counter-clockwise about that. It and the direction are unit vectors.
  Err extrudeProjCurveLoops(OwnerArr<CurveLoop> const& loops, double const* joinDirection, double distance,
                            double const* normal, double const* basePoint, int bottomType, int topType, int capKey,
                            int edgeKey, ElementId gStyleId, ElementId materialId, double* xAxis, bool flip);
  Err extrudeShellFromCurveLoop(CurveLoop* loop, double const* direction, double distance, ElementId elementId);
  Err thickenAndExtrudeOpenCurves(CurveLoop* curves, double const* direction, double distance, double const* normal,
                                  double thickness, bool flag0, bool flag1, double* point);
  Err thickenAndExtrudeCurve(GCurve* curve, double const* direction, double distance, double const* normal,
                             double thickness, bool flag0, bool flag1, double* point);

  // --- Holes and cuts

  // The outline may run either way; the direction isn't changed. range: along the direction, from the start of the outline's
  // first curve; null: right through the body. Let it reach beyond the wall on both sides: an opening exactly as deep leaves
  // a film of the wall where corners are rounded.
  //
  // The tags of the new faces and edges come from those of the prism that is cut out. Openings made one after the other get
  // the same tags if their keys are the same, or without a generator for the prism.
  Err cutExtrudedHole(CurveLoop* outline, double* direction, double* range, LocalGeomGenerator* generator, int capKey,
                      int edgeKey, bool handleNonManifoldConditions);
  Err removeCut(CurveLoop* outline, double* direction, Face* faceA, Face* faceB, Arr<EdgeLoop*>* newLoops,
                bool fullCheck, int faceKey, int edgeKey);
  Err removeCutCheckOnly(CurveLoop const* outline, double* direction, Face const* faceA, Face const* faceB,
                         bool fullCheck, int* firstIndex) const;
  // The part on the side to which the plane's normal points, as a new geometry of the caller's, closed by a face on the
  // plane. Null with fullyInside: nothing had to be cut. Null without it: nothing is left, or the cut has failed. err isn't 0
  // in any of these cases.
  //
  // If the new geometry has this one's generator, the tags lead to it from then on, and nowhere if nothing had to be cut:
  // `putGeomInTable` leads them back.
  Geometry* cutWithPlane(Plane const& plane, CutWithPlaneOptions const& options, bool* fullyInside = nullptr,
                         Face** cutFace = nullptr, crs::Map<Face const*, Face const*>* faceMap = nullptr,
                         Err* err = nullptr) const;
  // Afterwards faceMap holds deleted faces: compare, don't follow.
  void cutWithPlaneInPlace(Plane const& plane, CutWithPlaneOptions const& options, bool* fullyInside = nullptr,
                           Face** cutFace = nullptr, crs::Map<Face const*, Face const*>* faceMap = nullptr);

  // --- Repair

  // True when no open edge is left among the active faces. The geometry changes in any case.
  bool keepSolidShell();
  Err removeDegenBetweenEdgesOnShell();
  Err removeDegenFacesMadeByCurGenerator(EdgeIntersectionCheckOptions const& options, Arr<int> const* faceTags);
  // candidates: both faces of an edge must be among them. targets: one of them must be; it absorbs the other.
  Err mergeCoincFaces(bool mergeEdges, crs::Set<Face*> const* candidates = nullptr, crs::Set<Face*>* targets = nullptr,
                      MergeFacesOptions const* options = nullptr);

  // --- Measures. An open body is refused unless allowed. The volume of one that is inside out is negative.

  Err computeVolume(double* volume, bool allowOpen) const;
  Err computeCentroid(double (&centroid)[3], bool allowOpen) const;
  double computeTotalArea() const;
  // keepEntries: boxes that are already in the maps are used as they are.
  Err computeBBoxes(Outline* total, crs::Map<Face const*, Outline>* faceBoxes = nullptr,
                    crs::Map<Edge const*, Outline>* edgeBoxes = nullptr,
                    crs::Map<EdgeLoop const*, Outline>* loopBoxes = nullptr, bool keepEntries = false) const;
  Err isPntWithin(double const* point, PntWithinState* state) const;

  void dumpActiveFaceEdgeHistories(ADumpContext& context, bool withEdges, GeomGenerator const* generator) const;

 private:
  friend FacesRemovalEdgeCleaner;
  friend GeometryTopology;
  friend SharedSurface;

  Geometry();  // for the archive
  static void clearDanglingEdgeLinks(void* geometry);

  GNode* getEdgeForIdx_DO_NOT_USE(int i) const override;
  void setBitFlag(GeometryFlagBits bit, bool on);
  void toggleBitFlag(GeometryFlagBits bit);
  bool destructorCalled() const { return isBitFlagSet(DestructorCalled); }

  bool internalValidate(DebugGeomValidationOptions const& options, GeomValidationInfo* info) const;

  int findEdge(Edge const* edge) const;  // its place in the list, -1 for none
  template <class EdgePtr>
  void listEdges(Arr<EdgePtr>& edges, bool activeOnly, Arr<EdgePtr>* regionEdges) const;

  void clearTableEntry(GNode const& node);
  void removeLoopsWithEdges(Face& face, bool faceStays);
  void removeFaceRegions(Face& face, FacesRemovalEdgeCleaner* cleaner, char const* warningForOthers);

  template <class Visit>
  static void visitSharedSurfaces(GFace const* face, Visit visit);  // of the face and its regions
  void releaseSharedSurface(int sharedSurfInfoIdx);

  // While a copy fills lists of a known size, new nodes go into the next slot.
  void allocFacesEdgesArrForCopy(int numFaces, int numEdges);
  void resizeFacesEdgesArrAfterCopy();
  class RoomForCopies;
  Err copyNearbyFaces(Geometry const* source, Outline const& nearBox, NearbyCopyRules const& rules,
                      Outline* sourceOutline, NearbyCopyOutputs const& outputs);

  // moreLoopsFollow: the envelopes of the two faces can wait for the last one.
  Err extrudeFromFaceToFace(Face* first, Face* second, double const* direction, CurveLoop const* loop,
                            Arr<EdgeLoop*>* newLoops, int faceKey, int edgeKey, ElementId gStyleId,
                            ElementId materialId, bool moreLoopsFollow = false);
  Err getExtrudedHoleGeometry(CurveLoop* outline, double* direction, Geometry* result, double* range,
                              LocalGeomGenerator* generator, int capKey, int edgeKey);

  Err findAndRemoveDegenEdges(Face* face, EdgeIntersectionCheckOptions const& options);
  Err removeDegenEdges(EdgeLoop* loops[2], Edge* edges[2]);
  void removeCoincidentEdges(EdgeLoop* loops[2], Edge* edges[2]);
  Err removeOneDegen(Face** face1, Face** face2, EdgeIntersectionCheckOptions const& options, bool keepLoopsOnOwnFace);
  void cleanFacesOfEdges(FacesRemovalEdgeCleaner& cleaner);

  uint32_t m_flags = 0;
  int32_t m_geometryTag = -1;
  TessEpsCntrl m_tessEpsCntrl;
  OwnerArr<Edge> m_pEdges;
  GeomGenerator* m_pCurGeomGenerator = nullptr;
  int32_t m_faceRefillIdx = -1, m_edgeRefillIdx = -1;  // -1: nodes are appended
  OwnerArr<SharedSurfInfo> m_sharedSurfInfo;           // by the index that the wrappers hold
};

// For the debugger: debugValidate with the number as the type. False for null and for another number than 0, 1 or 2.
bool dbgValidateGeom(Geometry const* geometry, int type);

// Owns a geometry whose members are entered in the table of a generator; they leave it before the geometry is deleted. So
// the generator must live longer: declare it first.
class GeometryOwner {
 public:
  // The generator becomes the geometry's current one. Null: the geometry's own, if it has one.
  GeometryOwner(Geometry* geometry, GeomGenerator* generator);
  GeometryOwner(GeometryOwner const&) = delete;
  GeometryOwner& operator=(GeometryOwner const&) = delete;
  ~GeometryOwner();

  Geometry* ptr() const { return m_pGeometry; }
  operator Geometry*() const { return m_pGeometry; }
  Geometry* operator->() const { return m_pGeometry; }
  // The caller owns the geometry now, and its members stay in the table.
  Geometry* relinquish() { return std::exchange(m_pGeometry, nullptr); }

 private:
  Geometry* m_pGeometry;
  GeomTable* m_pGeomTable = nullptr;
};

// Gives a geometry another current generator until the end of a scope.
class GeneratorSwitcher {
 public:
  GeneratorSwitcher() = default;
  GeneratorSwitcher(GeneratorSwitcher const&) = delete;
  GeneratorSwitcher& operator=(GeneratorSwitcher const&) = default;
  ~GeneratorSwitcher();

  void setAndSwitch(Geometry* geometry, GeomGenerator* generator);

 private:
  Geometry* m_pGeometry = nullptr;
  GeomGenerator* m_pSavedGenerator = nullptr;
};
