// Triangle meshes and the node that shows one.
#pragma once

#include "pictor/nodes/GNode.h"

class FacetedTopology : public AObject {  // one class under both names
 public:
  enum DistributionOfNormals : int32_t {
    AtEachPoint = 0,
    OnePerFace = 1,
    OnEachFacet = 2
  };  // also "normal mode", "data mode"
  enum : int32_t { FT_WIDE = 1, FT_REFERENCE_POINT = 2, FT_DOUBLE = 4, FT_EDGE_FLAGS = 8, FT_UVS = 0x30 };  // names
  static Owner<FacetedTopology> createFacetedTopology(int flags = 0);
  static Err upgradeFacetedTopology(Owner<FacetedTopology>& t, int flags);  // adds the flags, keeps the content
  FacetedTopology();
  FacetedTopology(FacetedTopology const& o);
  FacetedTopology& operator=(FacetedTopology const& o);
  void dump(ADumpContext& context) const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  void clear();  // points, normals, uvs, facets, edge bytes; flags stay, distribution back to AtEachPoint
  int getFlags() const;
  int getMaxNumPoints() const;  // ArrImpl::max_size(24), whatever the flags
  // points; all names from here on
  int numPoints() const;
  void getPoint(int i, double p[3]) const;
  Arr<double[3]> const& getPoints() const;
  void reservePoints(int more);  // room only, the count stays
  Err setPoint(int i, double const* p, double const* normal, bool,
               double const* uv);  // i at or beyond the end: the list grows to hold it; above the limit: ERR_FAILURE
  int addPoint(double const* p, double const* normal = nullptr, double const* uv = nullptr);  // its index
  void setPoints(Arr<double[3]> const& p, Arr<double[3]> const* normals, void*,
                 Arr<double[2]> const* uvs);  // all at once; third argument not read
  bool hasUVs() const;
  void getUV(int i, double uv[2]) const;
  void setUV(int i, double const* uv);
  Arr<double[2]> const& getInternalUVsDouble() const;  // one a point, or empty
  void getReferencePoint(double p[3]) const;
  void setReferencePoint(double const* p);  // kept, not used; points are doubles
  // normals
  DistributionOfNormals getDistributionOfNormals() const;
  void setDistributionOfNormals(DistributionOfNormals d, double const* single = nullptr);
  bool hasNormals() const;
  Arr<double[3]> const& getNormals() const;
  void getSingleNormal(float n[3]) const;
  void getSingleNormal(double n[3]) const;
  void setSingleNormal(double const* n);  // also sets OnePerFace
  // facets: three 0-based point indices
  int numFacets() const;
  void getFacet(int i, int idx[3]) const;
  Arr<int[3]> const& getFacets() const;
  void reserveFacets(int more, int = 2);
  void getFacetPnts(int i, double p[3][3]) const;
  bool getFacetNormals(int i, double n[3][3]) const;
  bool getFacetUVs(int i, double uv[3][2]) const;  // false: none
  void setFacet(int i, int const* idx);            // grows like setPoint
  int addFacet(int const* idx, double const* normal = nullptr, int edgeFlags = 7);
  void setFacets(Arr<int[3]> const& f);
  void removeFacet(int i);  // the LAST facet takes its place: look at index i again
  // edge-visibility byte a facet: bit k = edge from corner k to k + 1 (mod 3), set = drawn; bit k + 3 its companion; 7 = all
  bool hasEdgeFlags() const;
  void createEdgeFlags(int value = 7);
  void dropEdgeFlags();
  int getEdgeFlags(int i) const;
  void setEdgeFlags(int i, int flags);  // without flags: 7; nothing
  // whole mesh
  bool getOutline(Outline* out) const;  // false without points
  void compact();                       // drops points that no facet uses; order kept
  void append(FacetedTopology const& o,
              crs::Map<int, int> const* samePoints = nullptr);  // map: o's point -> point already here
  void transform(Trf const& trf);
  int validate(int = 1) const;  // transform: normals too, a mirror turns the facets round; validate: 0 = sound
  Err getTriangleNormal(int a, int b, int c, double n[3]) const;  // computeNormalToTriangle
  bool admitsBackFacets() const;
  void setAdmitsBackFacets(bool on);  // false
 private:
  int32_t m_flags = 0;
  Arr<double[3]> m_pnts, m_normals;
  Arr<double[2]> m_uvs;
  Arr<int[3]> m_facets;
  Arr<uint8_t> m_edgeFlags;
  DistributionOfNormals m_distribution = AtEachPoint;
  double m_single[3] = {0, 0, 0}, m_refPnt[3] = {0, 0, 0};
  bool m_backFacets = false;
};
using GFacetedTopology = FacetedTopology;

class GPolyMesh : public GNode {
 public:
  GPolyMesh();
  Owner<GPolyMesh> copy() const;  // with its own copy of the topology
  GNodeType getGNodeType() const override;
  bool getBoundingBoxDirectly(Outline* out) const override;
  ARuntimeClass const* getRuntimeClass_() const override;
  static ARuntimeClass const* s_GetARunTimeClass();
  FacetedTopology const* getTopology() const;  // null until one was asked for writing
  FacetedTopology* getFacetedTopologyForWrite(
      int flags = FacetedTopology::FT_EDGE_FLAGS);     // makes it when missing, adds the flags
  static FacetedTopology const s_defaultFacetedTopol;  // empty; stands in wherever a mesh has none
  ElementId m_styleId2, m_materialId;

 private:
  Owner<FacetedTopology> m_topology;
};
