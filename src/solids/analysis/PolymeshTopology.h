// A mesh as the public interface shows it.
#pragma once

#include "basalt/Containers.h"
#include "basalt/Geometry.h"
#include "gensrc/PublicEnums.h"
#include "pictor/nodes/brep/FacetedTopology.h"

// The points at the corners of a triangle, by index.
class PolymeshFacet {
 public:
  PolymeshFacet() = default;
  explicit PolymeshFacet(int const indices[3]) { std::copy_n(indices, 3, m_indices); }
  // Throws where the mesh has no such facet.
  PolymeshFacet(GFacetedTopology const* pGFacetedTopology, int idx);

  int getV1() const { return m_indices[0]; }
  int getV2() const { return m_indices[1]; }
  int getV3() const { return m_indices[2]; }
  void set(int v1, int v2, int v3);  // negative ones are reported and kept

 private:
  int m_indices[3] = {0, 0, 0};
};

// Doesn't own the mesh, which may be taken away or exchanged. Without one every question throws an
// InvalidOperationException, and so does a bad index an ArgumentException.
class PolymeshTopology : public ReferenceableClass {
 public:
  explicit PolymeshTopology(GFacetedTopology const* topology) : m_pTopology(topology) {}
  GFacetedTopology const* getTopology() const { return m_pTopology; }
  void setTopology(GFacetedTopology const* topology) { m_pTopology = topology; }

  int getNumberOfPoints() const { return asGFacetedTopology().numPoints(); }
  int getNumberOfFacets() const { return asGFacetedTopology().numFacets(); }
  int getNumberOfNormals() const;
  int getNumberOfUVs() const { return asGFacetedTopology().getInternalUVsDouble().size(); }  // 0 or one a point

  XYZ getPoint(int idx) const;
  PolymeshFacet getFacet(int idx) const;
  XYZ getNormal(int idx) const;  // zero for a mesh whose normals are missing
  UV getUV(int idx) const;

  Arr<XYZ> getPoints() const;
  Arr<PolymeshFacet> getFacets() const;
  Arr<XYZ> getNormals() const;
  Arr<UV> getUVs() const;
  DistributionOfNormals::Enum getDistributionOfNormals() const;

 protected:
  bool isValidPointIndex(int i) const { return i >= 0 && i < getNumberOfPoints(); }
  bool isValidFacetIndex(int i) const { return i >= 0 && i < getNumberOfFacets(); }
  bool isValidNormalIndex(int i) const { return i >= 0 && i < getNumberOfNormals(); }
  bool isValidUVIndex(int i) const { return i >= 0 && i < getNumberOfUVs(); }
  GFacetedTopology const& asGFacetedTopology() const { return asGFacetedTopology_(); }

 private:
  GFacetedTopology const& asGFacetedTopology_() const;
  XYZ getNormal_(int idx) const;

  GFacetedTopology const* m_pTopology;
};
