// The faces of bodies.
#pragma once

#include "pictor/nodes/brep/GFace.h"
#include "surfaces/SurfaceType.h"
#include "topology/PntWithinState.h"
#include "topology/edges/Edge.h"

class CurveLoop;
class DebugGeomValidationOptions;
class EdgeIntersectionCheckOptions;
class FaceHist;
class Face_findInvalidEdgesVersion;
class GeomGenerator;
class GeomHistComputer;
class GeomValidationInfo;
class GeomValidationOptions;
class Geometry;
class NormalizeGeometryPredicate;
class SharedSurface;
class SurfaceOffsetOptions;

// A patch of a surface, bounded by loops of edges, with a persistent tag.
//
// The face owns its loops and its surface. Faces of one geometry may share a surface: each then owns a SharedSurface, which
// refers to the master in the geometry's table. The envelope, the (u, v) box of the loops, is kept in the surface object
// that the face owns.
//
// Points of the parameter plane are (u, v), points and vectors in space three doubles. Output pointers may be null unless
// said otherwise.
class Face : public GFace {
  A_RUNTIME(Face, GFace)

  // The tag is the one that the current generator of the geometry gives to the history key; -1 without a key. The face
  // takes the surface over; a geometry takes the face over.
  Face(FaceHist const* hist, Surface* surface, Geometry* geom, bool normalFlipped);
  // A face of its caller, tagged by a generator. Its surface can't be a shared one.
  Face(FaceHist const& hist, GeomGenerator* generator, Surface* surface, bool normalFlipped);
  ~Face() override;
  Face& operator=(Face const&) = delete;

  void dump(ADumpContext& context) const override;

  // --- Surface

  Surface const* getSurface() const override;                     // the master of a shared surface; null: none
  SurfaceType surfaceType() const override;                       // of the same
  bool usesSharedSurface() const;                                 // the face must have a surface
  Surface const* getOwnSurface() const { return m_pSurf.get(); }  // as the face holds it, which may be a SharedSurface

  // Exchanges the surface for one that covers the same points; loops, edges and the side to which the face looks stay. On
  // success the face has taken the new surface. ERR_BAD_ARGUMENTS: the surfaces don't coincide.
  Err replaceSurface(Owner<Surface>* newSurface, bool updateEnvelopes);
  // Gives a planar face the plane handed in, or its own one with each axis turned by an angle. Other faces stay as they
  // are, which is a success.
  Err reparamPlaneUV(double angle1, double angle2, Owner<Plane>* newPlane);

  // The normal is opposite to that of the surface.
  bool isNormalFlipped() const { return (m_faceFlags & FF_FLIP_ORIENT) != 0; }
  void setNormalFlipped(bool flipped);
  void flipNormal() { setNormalFlipped(!isNormalFlipped()); }

  // --- Loops. Only the functions that say so keep the envelope current.

  EdgeLoop* getFirstLoop() { return static_cast<EdgeLoop*>(m_pFirstLoop); }
  EdgeLoop const* getFirstLoop() const { return static_cast<EdgeLoop const*>(m_pFirstLoop); }

  // Near the end of a long chain, a loop of the face from which the end is sought saves the way from the front.
  EdgeLoop* addLoop(bool atFront, bool withChainEnvelopes, EdgeLoop* nearEnd = nullptr);  // new, closed and empty
  void appendLoop(EdgeLoop* loop, EdgeLoop* nearEnd = nullptr);  // takes over a loop that stands in no chain
  void removeLoop(EdgeLoop* loop);                               // hands the loop over to the caller
  void deleteLoop(EdgeLoop* loop);                               // its edges stay
  void removeAllLoops();
  // Moves every loop with its edges to the target, which may be this face. Unless the edge points are kept, they are
  // computed anew for the target's surface. After a failure the loops moved so far stay there.
  Err remapAllLoops(Face* target, bool updateEnvelopes, bool keepEdgePnts);
  Err swapEdgeLoops(Face* other);  // both envelopes are current afterwards
  // Moves the loops that start on the target to it. The target's envelope is left to the caller.
  Err moveLoopsOnDegenFace(Face* target, TessEpsCntrl const& eps);
  // The edges behind which the other face lies, in the order of the loops.
  void findCommonEdges(Face const* other, Arr<Edge const*>* edges) const;
  void findCommonEdges(Face const* other, Arr<Edge*>* edges);

  // The closed loops that should run counter-clockwise in the parameter plane, and the others. From 32 loops on the work
  // may run on several threads.
  void getOuterLoops(Arr<EdgeLoop const*>* outer, Arr<EdgeLoop const*>* inner) const;
  void getOuterLoops(Arr<EdgeLoop*>* outer, Arr<EdgeLoop*>* inner);
  // Whether outer loops run counter-clockwise and inner ones clockwise.
  bool loopsOrientOk(Arr<EdgeLoop const*>* wrongLoops = nullptr, bool* allWrong = nullptr) const;
  void normalize(NormalizeGeometryPredicate const& predicate);  // puts the loops into the order of the predicate

  // --- Envelope. The face must have a surface.

  bool isEnvelopeCurrent() const { return (m_faceFlags & FF_ENVELOPE_CURRENT) != 0; }
  void obsoleteEnvelope() { m_faceFlags &= ~uint32_t{FF_ENVELOPE_CURRENT}; }
  Err getEnvelope(Envelope* out) const override;  // ERR_FAILURE, and unset: not current, or nothing in it
  Err getEnvelopeCorners(double (*corners)[2]) const override;
  void updateEnvelope(bool updateLoops);  // anew from the loops; with the flag, theirs first
  // Also groups the edges of each loop into chains with envelopes, where that pays. For this a loop may be replaced by a
  // new one: then the array, if there is one, gets the new one in its place.
  void updateEnvelopeOptimizeLoopChains(Arr<EdgeLoop*>* loopsToUpdate);
  // These grow the envelope. Unless forced, they refuse one that is not current.
  void updateEnvelopeForEnv(Envelope env, bool force);
  void updateEnvelopeForPnt(double const* uv);

  // --- Local geometry

  void evaluate(double const* uv, double* pnt, double (*d1)[3] = nullptr, double (*d2)[2][3] = nullptr,
                double* normal = nullptr) const override;
  Err evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3] = nullptr, double (*d2)[2][3] = nullptr,
                                 double* normal = nullptr, double (*firstForm)[2] = nullptr) const override;
  Err projectPntToSurf(double const* pnt, double* uv, double* dist = nullptr) const override;
  Err projectVec(double const* uv, double const* vec, double* out, double (*d1)[3] = nullptr) const override;
  Err computeFaceNormalCurvature(double const* uv, double const* dir, double* curvature) const override;
  bool isPlanar() const override;
  bool isParallelToVec(double const* vec) const override;
  bool isParamCyclic(int param, double* period = nullptr) const override;
  bool isRevolved(int* kind, double* axis, double* origin, double* xVec, double* yVec) const override;
  bool isBackFacingPlane(double const* viewDir, bool allowFlagged, bool wideFlags) const override;
  Err mayHaveConvexities(bool* may) const override;
  Err mayHaveConcavities(bool* may) const override;
  Err isIsoparametricCurveLinear(int param, double value, bool* linear) const override;
  // Points inside the face, away from its boundary, at which the height along a direction is smallest or largest. Each list
  // gets one entry a direction. One of the lists is needed.
  Err findInteriorExtremaInDirections(Arr<double[3]> const& dirs, Arr<Arr<UV>>* minPnts,
                                      Arr<Arr<UV>>* maxPnts) const override;

  // --- Containment

  // Where the point lies. tol is a distance in space. The edge and the parameter on it, both or neither, are those of a
  // point on the boundary. A box that is given receives, around a point inside, a region that lies inside as well.
  Err isPntWithinFace(double const* uv, double tol, PntWithinState* state, Edge const** pBndEdge = nullptr,
                      double* bndParam = nullptr, bool outerLoopsOnly = false, double (*insideBox)[2] = nullptr,
                      bool usePolygon = false, FaceContainmentCurveCacheInfo* cache = nullptr) const;
  Err isPntWithinEnvelope(double const* uv, double tol, bool* inside, double const (*metric)[2] = nullptr) const;
  // The same for the projection of a point in space. onFace: the point itself lies on the face. A caller that hands one
  // box, at first empty, through many calls is spared the tests of near points.
  Err pntxyzWithinFace(double const* xyz, TessEpsCntrl const& tol, PntWithinState* state,
                       Edge const** pBndEdge = nullptr, double* bndParam = nullptr, double* uvOut = nullptr,
                       bool* onFace = nullptr, bool outerLoopsOnly = false, double (*insideBox)[2] = nullptr) const;
  // Some point inside, at least dist from the boundary.
  Err getTestPntInsideFace(double dist, double* xyzOut, double* uvOut) const;

  // --- Boxes, area and volume

  // A box around the face, and one around each edge and each loop; at least one of the outputs is needed. Kept maps are
  // added to, and an edge that has a box already is not measured again.
  Err computeBBox(TessEpsCntrl const& tols, Outline* faceBox, crs::Map<Edge const*, Outline>* edgeBoxes = nullptr,
                  crs::Map<EdgeLoop const*, Outline>* loopBoxes = nullptr, bool keepMaps = false) const;
  double computeArea(bool allowNegative) const;  // 0 when it fails
  // The share of the face in the volume that its shell encloses, seen from a point; null: the origin.
  Err integrateVolume2Form(double const* point, double* volume) const;

  // --- Copies. They have the surface, but no loops, unless said otherwise. Null after a failure.

  // A history key needs a geometry. The copy belongs to the geometry if that takes it over, else to the caller.
  Face* copy(FaceHist const* hist, Geometry* geom, bool copyEnvelope, bool geomTakesFace) const;
  // With loops and edges of its own, which no other face uses. The face belongs to the caller, its edges to the geometry.
  // The map, if given, leads from the old loops and edges to the new ones. The last three numbers go into the history keys.
  Face* standAloneCopy(Geometry* geom, FaceHist const* hist, crs::Map<GEdgeBase const*, GEdgeBase*>* oldToNew,
                       bool edgesWithoutHistory, bool markEdgesByNeighbor, bool hideEdges, bool clearHatch,
                       int edgeKeyValue, int edgeKeyLastValue, int faceKeyLastValue) const;

  // --- Regions

  // Gives a face in several pieces a region for each piece, made in the geometry. ERR_BAD_ARGUMENTS for a face that has
  // regions or is one. After another failure the regions made so far stay.
  Err makeFaceRegionsFromComponents(Geometry* geom);
  // Hands all regions over to the geometry, as inactive faces.
  void moveRegionsToInactiveGeom(Geometry* geom);

  // --- Changes of the whole face

  // For a face without neighbours on its own surface; the transform must be conformal.
  Err transformIsolatedFace(Trf const& trf);
  Err transformIsolatedFace(Trf const& trf, bool conformal, bool mirror, double scale);
  Err offsetIsolatedFace(double distance, SurfaceOffsetOptions const* options);  // along the normal of the face
  // Cuts off the corner at a singular point of the surface, at a distance in space.
  Err exciseSingularity(Geometry* geometry, UV const& point, double neighborhood);

  // --- Curves

  // Makes edges on the face from a curve, projected along a direction. Trimmed ones are cut at the boundary, and only what
  // lies inside is left. The geometry owns the edges.
  Err projectCurveOnto(GCurve const* curve, double const* dir, Geometry* geom, Arr<Edge*>* edges, bool trimToFace,
                       bool reversed, GeomHistComputer const* histComputer);
  Err projectCurveLoopOnto(CurveLoop const* loop, double const* dir, Geometry* geom, EdgeLoop** newLoop, bool copyTags,
                           bool reversed);
  OwnerArr<CurveLoop> getEdgeLoopsAsCurveLoops() const;  // empty: there are no loops, or an edge gave no curve

  // --- Facets. See FaceFaceting.h for the steps.

  // The topology must hold an object. After a failure that is empty.
  bool facet(FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, bool* usedSeidel = nullptr,
             FacetingInfo* info = nullptr) const override;

  // --- Validation. The first problem is reported and recorded.

  bool validate(TessEpsCntrl const& tols, GeomValidationOptions const& options, GeomValidationInfo* info) const;
  bool validate(TessEpsCntrl const& tols, GeomValidationInfo* info) const;
  bool debugValidate(TessEpsCntrl const& tols, DebugGeomValidationOptions const& options,
                     GeomValidationInfo* info) const;
  bool debugValidate(TessEpsCntrl const& tols, GeomValidationInfo* info) const;
  // Loops that cross themselves or an earlier loop.
  void findInvalidLoops(EdgeIntersectionCheckOptions const& options, TessEpsCntrl const& tols,
                        Arr<EdgeLoop const*>* loops) const;
  // The numbers of the edges that cross, in pairs.
  void findInvalidEdges(EdgeIntersectionCheckOptions const& options, TessEpsCntrl const& tols, Arr<int>* edges,
                        Face_findInvalidEdgesVersion const* version = nullptr) const;

  // --- Drawing

  void getEnvelopeGNodes(OwnerArr<GNode>* nodes, double const* viewDir, bool asLines, double const* boxMin,
                         double const* boxMax, bool overrideStyle, VisibleType visibleType, ElementId elementId,
                         bool shown, bool useStyle, Plane const* projPlane, bool flagA, bool flagB) const override;
  void computeSilhouetteEdges(SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges,
                              Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                              OwnerArr<GPolyLine>* pushed) const override;
  Err faceHasStraightSilhouettes(bool* straight) const override;

 protected:
  Face();  // without surface, for the archive
  // These take neither loops nor a share in the surface: a shared one is copied, or the new wrapper taken.
  Face(Face const& other);
  Face(Face const& other, Owner<SharedSurface>& sharedSurface);

  Face* copyWithSharedSurface(Owner<SharedSurface>& sharedSurface, Geometry* geom, FaceHist const* hist,
                              bool copyEnvelope, bool geomTakesFace) const;
  Face* copyInternal(FaceHist const* hist, Geometry* geom, bool copyEnvelope, bool geomTakesFace,
                     Owner<SharedSurface>* sharedSurface) const;
  Err transform(Trf const& trf, bool conformal, bool mirror, double scale, bool edgesHandledByCaller);
  Err integrateArea2Form(double* area) const;
  bool getBoundingBoxDirectly(Outline* box) const override;

 private:
  friend class FaceGeometry;
  friend class Geometry;

  bool lineIntersectsFace(GLine const* line, Arr<double[2]>* uvs, double tol, bool checkContainment,
                          Arr<GEdge*>* bndEdges, Arr<double>* bndParams, Arr<double>* lineParams,
                          bool* nonUnique) const override;
  Surface* getSurfaceForWrite();  // as the face holds it; the watcher is told
  static void repairPlaneBasis(void* face);
  bool internalValidate(TessEpsCntrl const& tols, DebugGeomValidationOptions const& options,
                        GeomValidationInfo* info) const;

  Owner<Surface> m_pSurf;
};
