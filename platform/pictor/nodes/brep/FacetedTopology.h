// Triangle meshes, with the node that shows one.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Geometry.h"
#include "basalt/Objects.h"

// Points and triangles between them, with (u, v), normals and the visibility of triangle edges where they are known.
//
// The first point put in decides whether the mesh has (u, v) and point normals: later points without one get zeros,
// surplus ones are ignored. Normals are kept as the distribution says: one a point or none, one for all, one a facet.
//
// The edge-visibility byte of a facet: bit k stands for the edge from corner k to the next, set when it is drawn; bit
// k + 3 is its companion.
class FacetedTopology : public AObject {
  A_RUNTIME(FacetedTopology, AObject)

  enum DistributionOfNormals : int32_t { AtEachPoint = 0, OnePerFace = 1, OnEachFacet = 2 };
  // Capabilities that callers ask for and look up. They don't change how the mesh is kept: points are always doubles,
  // indices 32 bits wide.
  enum : int32_t { FT_WIDE = 1, FT_REFERENCE_POINT = 2, FT_DOUBLE = 4, FT_EDGE_FLAGS = 8, FT_UVS = 0x30 };
  enum : int { ALL_EDGES_DRAWN = 7 };

  static Owner<FacetedTopology> createFacetedTopology(int flags = 0);
  // Adds the flags and keeps the content. FT_UVS gives points without (u, v) zeros.
  static Err upgradeFacetedTopology(Owner<FacetedTopology>& t, int flags);

  FacetedTopology();
  FacetedTopology(FacetedTopology const& o);
  FacetedTopology& operator=(FacetedTopology const& o);
  void dump(ADumpContext& context) const override;
  void clear();          // the flags stay
  int getFlags() const;  // FT_UVS exactly when hasUVs()
  int getMaxNumPoints() const;

  // Points.
  int numPoints() const { return m_pnts.size(); }
  void getPoint(int i, double p[3]) const;
  Arr<double[3]> const& getPoints() const { return m_pnts; }
  void reservePoints(int more);
  // The list grows to hold point i. Fails above the greatest number of points.
  Err setPoint(int i, double const* p, double const* normal, bool, double const* uv);
  int addPoint(double const* p, double const* normal = nullptr, double const* uv = nullptr);  // its index
  void setPoints(Arr<double[3]> const& p, Arr<double[3]> const* normals, void*, Arr<double[2]> const* uvs);
  bool hasUVs() const { return !m_uvs.empty(); }
  void getUV(int i, double uv[2]) const;
  void setUV(int i, double const* uv);
  Arr<double[2]> const& getInternalUVsDouble() const { return m_uvs; }
  void getReferencePoint(double p[3]) const;
  void setReferencePoint(double const* p);

  // Normals. Another distribution drops those at hand.
  DistributionOfNormals getDistributionOfNormals() const { return m_distribution; }
  void setDistributionOfNormals(DistributionOfNormals d, double const* single = nullptr);
  bool hasNormals() const { return m_distribution == OnePerFace || !m_normals.empty(); }
  Arr<double[3]> const& getNormals() const { return m_normals; }
  void getSingleNormal(float n[3]) const;
  void getSingleNormal(double n[3]) const;
  void setSingleNormal(double const* n);  // OnePerFace from now on

  // Facets: three indices of points.
  int numFacets() const { return m_facets.size(); }
  void getFacet(int i, int idx[3]) const;
  Arr<int[3]> const& getFacets() const { return m_facets; }
  void reserveFacets(int more, int = 2);
  void getFacetPnts(int i, double p[3][3]) const;
  bool getFacetNormals(int i, double n[3][3]) const;  // false: none, here and below
  bool getFacetUVs(int i, double uv[3][2]) const;
  void setFacet(int i, int const* idx);  // the list grows to hold facet i
  int addFacet(int const* idx, double const* normal = nullptr, int edgeFlags = ALL_EDGES_DRAWN);
  void setFacets(Arr<int[3]> const& f);
  void removeFacet(int i);  // the last facet takes its place: look at index i again

  // Visibility of edges. Without bytes all are drawn, and nothing can be hidden one by one.
  bool hasEdgeFlags() const { return !m_edgeFlags.empty(); }
  void createEdgeFlags(int value = ALL_EDGES_DRAWN);
  void dropEdgeFlags() { m_edgeFlags.clear(); }
  int getEdgeFlags(int i) const;
  void setEdgeFlags(int i, int flags);

  // The whole mesh.
  bool getOutline(Outline* out) const;  // false without points
  void compact();                       // drops points that no facet uses; the order stays
  // With the points of the other mesh that are already here, under the index that they have here. A single normal
  // gives way to one a facet or a point when the other mesh has others.
  void append(FacetedTopology const& o, crs::Map<int, int> const* samePoints = nullptr);
  void transform(Trf const& trf);  // a mirror turns the facets round
  int validate(int = 1) const;     // 0: sound
  Err getTriangleNormal(int a, int b, int c, double n[3]) const;
  bool admitsBackFacets() const { return m_backFacets; }
  void setAdmitsBackFacets(bool on) { m_backFacets = on; }

 private:
  Arr<double[3]> getNormalsAtPoints() const;  // whatever the distribution; empty: none
  void makeRoomForNormalsOf(FacetedTopology const& o);
  void resizeFacets(int count);
  void computeNormalOfFacet(int i);
  void computeNormalsOfFacets();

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

#include "pictor/nodes/GPolyMesh.h"
