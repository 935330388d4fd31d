// How a face is cut into facets.
#pragma once

#include "basalt/Codes.h"
#include "basalt/Containers.h"
#include "basalt/Geometry.h"

// Refuses triangles that a caller can't use.
class FaceFacetingTriangleTester {
 public:
  virtual ~FaceFacetingTriangleTester();
  virtual Owner<FaceFacetingTriangleTester> copy() const = 0;
  virtual bool triangleIsAcceptable(UV const corners[3]) const = 0;  // counter-clockwise; true: it may stay

  // Faceters say here that they couldn't heed the tester. Several may do so at once.
  void setNotHonoured(bool notHonoured) const;
  bool isNotHonoured() const;

 private:
  mutable bool m_notHonoured = false;
};

// The order of the first six fields and of the last two is fixed: callers fill them by position.
class FacetCntrl {
 public:
  double m_tolerance = 0.041666666666666664;            // largest distance between facet and surface
  double m_maxAngle = 0.34906585039886556;              // largest angle between neighbouring facets: 20 degrees
  double m_minTriangleAngle = 0.13962634015954623;      // smallest angle in a facet: 8 degrees; below 0 counts as 0
  double m_triangleSize = 0;                            // longest side in model units; 0 or less: no limit
  int m_bndPntIncr = 1;                                 // takes each n-th boundary point, at least 1
  Arr<Arr<UV>> const* m_pSilEdges = nullptr;            // silhouettes to keep as edges; borrowed
  Arr<double[2]> const* m_pAdditionalPoints = nullptr;  // inner points to keep; borrowed
  int m_maxVertexNumber = -1;                           // -1: no limit
  int m_triangulationType = 2;                          // 0 trapezoids, 1 Delaunay, else refined Delaunay
  bool m_useLod = false;
  int m_lod = 0;  // 0 to 15
  bool m_usePixelScale = false;
  bool m_minAngleOnPlanes = false;           // the smallest angle counts on planar faces too
  bool m_convexMap = false;                  // the domain map must be convex
  bool m_useMinNumUVsForShortEdges = false;  // edges shorter than six chord tolerances give their ends only
  bool m_avoidSpanningTriangles = false;     // no triangle across a singular range
  bool m_interpolateBoundary = false;        // points added on the boundary are evaluated on the surface
  bool m_noRefinement = false;

  FacetCntrl();
  FacetCntrl(FacetCntrl const& other);  // owns a copy of the tester
  FacetCntrl& operator=(FacetCntrl const& other);
  ~FacetCntrl();

  int getTriangulationType() const { return m_triangulationType; }
  FaceFacetingTriangleTester const* getTriangleTester() const { return m_oTester.get(); }
  Err setTriangleTester(Owner<FaceFacetingTriangleTester>& tester);  // takes it; an empty owner is refused
  void unsetTriangleTester();

 private:
  struct Tester : Owner<FaceFacetingTriangleTester> {
    Tester() = default;
    Tester(Tester const& other);
    Tester& operator=(Tester const& other);
  };
  Tester m_oTester;
};
