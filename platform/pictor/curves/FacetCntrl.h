// How a face is cut into facets.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"

class FaceFacetingTriangleTester {  // slots: 0 destructor, 1, 2
 public:
  virtual ~FaceFacetingTriangleTester();
  virtual Owner<FaceFacetingTriangleTester> copy() const = 0;
  virtual bool triangleIsAcceptable(UV const corners[3]) const = 0;  // counter-clockwise; true = the triangle may stay
  void setNotHonoured(bool) const;
  bool isNotHonoured() const;  // mutable byte, false at first; set by faceters, read by nobody
};

class FacetCntrl {                                  // copyable; a copy owns tester->copy()
 public:                                            // except m_bndPntIncr, m_pSilEdges, m_pAdditionalPoints
  double m_tolerance = 0.041666666666666664;        // 1: largest distance between facet and surface
  double m_maxAngle = 0.34906585039886556;          // 2: largest angle between neighbouring facets (20 degrees)
  double m_minTriangleAngle = 0.13962634015954623;  // 3: smallest angle inside a facet (8 degrees); below 0 counts as 0
  double m_triangleSize = 0;  // 4: longest side in model units, area bound sqrt(3)/4 size²; 0 or less: none
  int m_bndPntIncr = 1;       // 5: take each n-th boundary point, at least 1
  Arr<Arr<UV>> const* m_pSilEdges = nullptr;            // 6: silhouettes to keep as edges; borrowed
  Arr<double[2]> const* m_pAdditionalPoints = nullptr;  // inner points to keep; borrowed
  int m_maxVertexNumber = -1;                           // -1: no limit
  int m_triangulationType = 2;                          // 0 trapezoids, 1 Delaunay, else refined Delaunay
  bool m_useLod = false;
  int m_lod = 0;  // level 0 to 15
  bool m_usePixelScale = false;
  bool m_minAngleOnPlanes = false;           // setting 3 also on planar faces
  bool m_convexMap = false;                  // the domain map must be convex
  bool m_useMinNumUVsForShortEdges = false;  // edges shorter than 6t give their ends only
  bool m_avoidSpanningTriangles = false;     // no triangle across a singular range
  bool m_interpolateBoundary = false;        // last but one: points added on the boundary are evaluated on the surface
  bool m_noRefinement = false;               // last
  int getTriangulationType() const;
  FaceFacetingTriangleTester const* getTriangleTester() const;  // null at first
  Err setTriangleTester(Owner<FaceFacetingTriangleTester>&);    // takes it; a former one is deleted; empty owner: 5
  void unsetTriangleTester();
  FacetCntrl();
  FacetCntrl(FacetCntrl const&);
  FacetCntrl& operator=(FacetCntrl const&);
  ~FacetCntrl();

 private:
  Owner<FaceFacetingTriangleTester> m_oTester;
};
