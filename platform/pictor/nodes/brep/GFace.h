// Faces, with the bodies they form.
#pragma once

#include "basalt/Codes.h"
#include "pictor/nodes/brep/GBRep.h"
#include "pictor/nodes/brep/GEdge.h"

// The face's own flag word, apart from the node's.
enum : uint32_t {
  FF_FLIP_ORIENT = 2,  // the face's normal is opposite to its surface's
  FF_ENVELOPE_CURRENT = 4,
  FF_ENVELOPE_FACE = 0x80,  // the boundary is exactly the envelope
  FF_NO_SILHOUETTES = 0x100,
  FF_LOOPS_HAVE_CHAINS = 0x200
};

// A patch of a surface, bounded by loops of edges. Abstract: the derived face supplies the surface.
class GFace : public GNode {
  A_RUNTIME(GFace, GNode)

  enum CutType : int32_t {
    CT_Model = 0,
    CT_FrontCut = 1,
    CT_BackCut = 2,
    CT_SideCut = 3,
    CT_Layer = 4,
    CT_ModelTagless = 5
  };
  GEdgeLoop* m_pFirstLoop = nullptr;  // owned, with the chain behind it
  OwnerArr<GFace> m_regions;          // entries may be null
  CutType m_cutType = CT_Model;
  uint32_t m_faceFlags = 0;
  ElementId m_renderStyleId;  // the material
  int32_t m_attributes = 0;
  VisibleType m_edgesVisibleType = VT_VISIBLE;

  GFace();
  GFace(GFace const& o);  // info, flags, ids and filling; neither loops nor regions nor cached facets
  ~GFace() override;
  GNodeType getGNodeType() const override;
  // Facets for drawing, made when they are first asked for. A face builds them on one thread at a time.
  void internalAllocViewSpecificData() const override;
  void internalFreeViewSpecificData() const override;
  void* getViewSpecificData() const override;
  // Each edge whose preferred face this is, loop after loop in ring order; then the regions.
  void traverseSubnodes(GVisitor const& visitor) const override;

  // What the surface decides, in the order in which the derived face keeps its operations.
  virtual void computeSilhouetteEdges(SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines,
                                      Arr<GEdge*>* edges, Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                                      OwnerArr<GPolyLine>* pushed) const = 0;
  virtual Err faceHasStraightSilhouettes(bool* straight) const = 0;
  // The normal is a unit vector and that of the face: turned when the face is flipped.
  virtual void evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal) const = 0;
  virtual Err evaluateAtCenterOfEnvelope(double* pnt, double (*d1)[3], double (*d2)[2][3], double* normal,
                                         double (*firstForm)[2]) const = 0;
  virtual bool facet(FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, bool* usedSeidel,
                     FacetingInfo* info) const = 0;  // true: done
  virtual Err getEnvelope(Envelope* out) const = 0;
  virtual Err getEnvelopeCorners(double (*corners)[2]) const = 0;
  virtual bool isParamCyclic(int param, double* period) const = 0;
  virtual Err projectPntToSurf(double const* pnt, double* uv, double* dist) const = 0;
  virtual void getEnvelopeGNodes(OwnerArr<GNode>* nodes, double const* viewDir, bool asLines, double const* boxMin,
                                 double const* boxMax, bool overrideStyle, VisibleType visibleType, ElementId elementId,
                                 bool shown, bool useStyle, Plane const* projPlane, bool flagA, bool flagB) const = 0;
  virtual Surface const* getSurface() const = 0;
  virtual SurfaceType surfaceType() const = 0;
  virtual bool isPlanar() const = 0;
  virtual bool isParallelToVec(double const* vec) const = 0;
  virtual bool isBackFacingPlane(double const* viewDir, bool allowFlagged, bool wideFlags) const = 0;
  virtual bool isRevolved(int* kind, double* axis, double* origin, double* xVec, double* yVec) const = 0;
  virtual Err mayHaveConvexities(bool* may) const = 0;
  virtual Err mayHaveConcavities(bool* may) const = 0;
  virtual Err isIsoparametricCurveLinear(int param, double value, bool* linear) const = 0;
  virtual Err findInteriorExtremaInDirections(Arr<double[3]> const& dirs, Arr<Arr<UV>>* minPnts,
                                              Arr<Arr<UV>>* maxPnts) const = 0;
  virtual Err projectVec(double const* uv, double const* vec, double* out, double (*d1)[3]) const = 0;
  virtual Err computeFaceNormalCurvature(double const* uv, double const* dir, double* curvature) const = 0;

 private:
  virtual bool lineIntersectsFace(GLine const* line, Arr<double[2]>* uvs, double tol, bool checkContainment,
                                  Arr<GEdge*>* bndEdges, Arr<double>* bndParams, Arr<double>* lineParams,
                                  bool* nonUnique) const = 0;
  friend bool intersectFaceWithLine(GFace const*, GLine const*, Arr<double[2]>*, double, bool, Arr<GEdge*>*,
                                    Arr<double>*, Arr<double>*, bool*);

 public:
  // An inactive face counts as absent. Its edges don't follow: whoever retires a face takes its loops away.
  bool isActive() const { return isFlagSet(GF_ACTIVE); }
  void setInactive(bool inactive = true) { setFlag(GF_ACTIVE, !inactive); }

  int numLoops() const;
  GEdgeLoop* getFirstGLoop() const { return m_pFirstLoop; }

  void setRenderStyleId(ElementId id) { m_renderStyleId = id; }
  ElementId getRenderStyleId() const { return m_renderStyleId; }
  void setEdgesVisibleType(VisibleType v);  // kept, and written to the edges that the loops have now
  VisibleType getEdgesVisibleType() const { return m_edgesVisibleType; }

  int numFaceRegions() const { return m_regions.size(); }
  bool acquireOneFaceRegion(GFace* region);          // false: not taken (null, the face itself, already there)
  void relinquishFaceRegions(OwnerArr<GFace>* out);  // all, in order

  // True when there are facets. Without a level those at hand will do, with one they are made to its tolerance.
  bool updateCachedFacets(GLod const* lod = nullptr) const;
  FacetedTopology const* getFacetedTopology() const { return m_facets.get(); }

  GFilling const* getFilling() const { return m_filling.get(); }
  GFilling* getFillingForWrite();
  void clearHatching();
  RefPtr<GFillingHolder> getFillingHolder(DBView const* view, ElementId id, GDrawProvider* provider) const;

  // Silhouettes are moved a little towards the viewer, so that their own face does not hide them.
  static double calculatePushPointEps(GLod const& lod);
  static double calculateMaxPushDist(double const* dir);
  static void pushPointTowardViewSrc(double const* dir, double eps, double maxDist, double const* pnt, double const* uv,
                                     double* out);

 private:
  Owner<GFilling> m_filling;
  mutable Owner<FacetedTopology> m_facets;
};

class GFaceRegionIter {
 public:
  explicit GFaceRegionIter(GFace const* face) : m_pFace(face) {}
  bool isDone() const { return !m_pFace || m_idx >= m_pFace->numFaceRegions(); }
  void increment() { ++m_idx; }
  GFace* current() const { return m_pFace->m_regions[m_idx]; }  // may be null

 private:
  GFace const* m_pFace;
  int m_idx = 0;
};

// Where an unbounded line meets the face; false when nowhere, also for a line that lies in the surface.
//
// All lists are emptied first and stay parallel. lineParams are parameters of the line. With checkContainment only hits
// on the face count; then bndEdges and bndParams name the edge of a hit on the boundary, null inside. nonUnique: some
// (u, v) stands for more than itself, as at a pole.
bool intersectFaceWithLine(GFace const* face, GLine const* line, Arr<double[2]>* uvs, double tol = 1e-9,
                           bool checkContainment = false, Arr<GEdge*>* bndEdges = nullptr,
                           Arr<double>* bndParams = nullptr, Arr<double>* lineParams = nullptr,
                           bool* nonUnique = nullptr);
bool intersectFaceWithLine(GFace const* face, GLine const* line, Arr<double[2]>* uvs, TessEpsCntrl const& eps,
                           bool checkContainment = false, Arr<GEdge*>* bndEdges = nullptr,
                           Arr<double>* bndParams = nullptr, Arr<double>* lineParams = nullptr,
                           bool* nonUnique = nullptr);
