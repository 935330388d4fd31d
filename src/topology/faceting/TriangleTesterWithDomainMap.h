// Lets a caller's tester judge triangles in the parameters of the face, though they are made in another plane.
#pragma once

#include "pictor/curves/FacetCntrl.h"

class DomainMap;

// Refers to the tester and the map, which must outlive it. Serves one thread at a time.
class TriangleTesterWithDomainMap : public FaceFacetingTriangleTester {
 public:
  // The corners are those of the envelope with which the triangulation moved its points, if it did.
  TriangleTesterWithDomainMap(FaceFacetingTriangleTester const* inner, DomainMap const* map, bool nonLinear,
                              double const corners[4]);

  bool isValid() const { return m_pInner && m_pMap; }
  Owner<FaceFacetingTriangleTester> copy() const override;
  bool triangleIsAcceptable(UV const corners[3]) const override;

 private:
  FaceFacetingTriangleTester const* m_pInner;
  DomainMap const* m_pMap;
  bool m_isIdentity = false;
  bool m_nonLinear;
  double m_corners[2][2];
  mutable Arr<double[2]> m_scratch;
};
