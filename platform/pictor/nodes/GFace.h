// Faces and bodies.
#pragma once

#include "pictor/nodes/GEdge.h"
#include "pictor/nodes/GNode.h"

enum : uint32_t {
  FF_FLIP_ORIENT = 2,
  FF_ENVELOPE_CURRENT = 4,
  FF_ENVELOPE_FACE = 0x80,
  FF_NO_SILHOUETTES = 0x100,
  FF_LOOPS_HAVE_CHAINS = 0x200
};  //; bits 4, 5 carried

class GFace : public GNode {  // abstract: the module's Face supplies the geometry
 public:
  enum CutType : int32_t {
    CT_Model = 0,
    CT_FrontCut = 1,
    CT_BackCut = 2,
    CT_SideCut = 3,
    CT_Layer = 4,
    CT_ModelTagless = 5
  };
  GEdgeLoop* m_pFirstLoop = nullptr;  // owned, with the whole chain behind it
  OwnerArr<GFace> m_regions;          // sub-faces; entries may be null
  CutType m_cutType = CT_Model;
  uint32_t m_faceFlags = 0;   // names
  ElementId m_renderStyleId;  // the material, -1 none
  int32_t m_attributes = 0;   // further attribute word, 0 = none
  VisibleType m_edgesVisibleType = VT_VISIBLE;

  GFace();
  GFace(GFace const&
            o);       // copies m_info, cut type, both flag words, ids, filling; NO loops, NO regions, no cached facets
  ~GFace() override;  // deletes loops that are left, iteratively
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  void internalAllocViewSpecificData() const override;
  void internalFreeViewSpecificData() const override;
  void* getViewSpecificData() const override;
  void traverseSubnodes(GVisitor const& visitor) const override;
  // slots 12 to 34
  virtual void computeSilhouetteEdges(SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines,
                                      Arr<GEdge*>* edges, Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                                      OwnerArr<GPolyLine>* pushed) const = 0;
  virtual Err faceHasStraightSilhouettes(bool* straight) const = 0;
  virtual void evaluate(double const* uv, double* pnt, double (*d1)[3], double (*d2)[2][3],
                        double* normal) const = 0;  // normal: unit, face flip counted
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
  bool isActive() const;
  void setInactive(bool inactive = true);  // node flag bit 19 alone; loops and edges untouched
  int numLoops() const;
  GEdgeLoop* getFirstGLoop() const;  // second
  void setRenderStyleId(ElementId id);
  ElementId getRenderStyleId() const;
  void setEdgesVisibleType(VisibleType v);
  VisibleType getEdgesVisibleType() const;  // stored, and written into every edge of the present loops
  int numFaceRegions() const;
  bool acquireOneFaceRegion(GFace* region);  // appended and owned; false (null, itself, already there): not taken
  void relinquishFaceRegions(OwnerArr<GFace>* out);  // all regions in order, now the caller's
  bool updateCachedFacets(GLod const* lod = nullptr)
      const;  // facets with a default FacetCntrl; with a level: its tolerance. True when facets are there
  FacetedTopology const* getFacetedTopology() const;  // the cached facets, or null
  GFilling const* getFilling() const;
  GFilling* getFillingForWrite();
  void clearHatching();
  RefPtr<GFillingHolder> getFillingHolder(DBView const* view, ElementId id, GDrawProvider* provider) const;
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
  explicit GFaceRegionIter(GFace const* face);
  bool isDone() const;
  void increment();
  GFace* current() const;

 private:
  GFace const* m_pFace;
  int m_idx;
};  // current may be null

bool intersectFaceWithLine(GFace const* face, GLine const* line, Arr<double[2]>* uvs, double tol = 1e-9,
                           bool checkContainment = false, Arr<GEdge*>* bndEdges = nullptr,
                           Arr<double>* bndParams = nullptr, Arr<double>* lineParams = nullptr,
                           bool* nonUnique = nullptr);
bool intersectFaceWithLine(GFace const* face, GLine const* line, Arr<double[2]>* uvs, TessEpsCntrl const& eps,
                           bool checkContainment = false, Arr<GEdge*>* bndEdges = nullptr,
                           Arr<double>* bndParams = nullptr, Arr<double>* lineParams = nullptr,
                           bool* nonUnique = nullptr);  // the vertex tolerance of eps

class GFaceIter {  // faces of a body in storage order
 public:
  explicit GFaceIter(GBRep const* brep = nullptr, bool activeOnly = false, bool withRegions = false);
  bool isDone() const;
  void increment();
  GFace* current() const;  // without a body: done
  bool operator==(GFaceIter const& o) const;
  bool operator!=(GFaceIter const& o) const;  // all finished iterators are equal
  void rebind(GBRep const* brep, int first);  // keeps the two switches
 private:
  GBRep const* m_pBRep;
  int m_idx, m_region;
  bool m_activeOnly, m_withRegions;
};
using ConstGFaceIter = GFaceIter;
class GBRep : public GNode {
 public:
  GBRep();
  GBRep(GBRep const& o);  // m_info alone, NO faces
  ~GBRep() override;
  GNodeType getGNodeType() const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  int numSubNodes() const override;
  GNode* getSubNode(int i) override;
  GNode const* getSubNode(int i) const override;  // the faces
  // slots 12 to 16
  virtual void unsetGeometryTag() = 0;
  virtual int allEdgeCount() const = 0;
  virtual Err findExtremaInDirection(double const* dir, double* range, double const* origin) const = 0;
  virtual GBRep* copyAllWithoutGeomGenerator() const = 0;

 private:
  virtual GNode* getEdgeForIdx_DO_NOT_USE(int i) const = 0;

 public:
  void initIter(GFaceIter* iter, int first = 0,
                bool = false) const;  // starts iter on this body; its switches stay. Last argument not read
  Err getPntNearGeom(XYZ* out)
      const;  // a point ON the body: middle of the first active edge found on an active face, else a point of the face; none: ERR_FAILURE
  OwnerArr<GFace> m_faces;  // null entries while a copy refills the list
};
