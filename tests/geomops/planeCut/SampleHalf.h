// Bodies cut in two by planes.
#pragma once

#include "geomops/planeCut/CutWithPlaneOptions.h"
#include "history/LocalGeomGenerator.h"
#include "topology/faces/Face.h"
#include "topology/geometry/Geometry.h"

// A copy of a body whose tags come from a generator, as those of a host's bodies do.
struct TaggedBody {
  explicit TaggedBody(Geometry const& body);

  LocalGeomGenerator m_generator;
  Owner<Geometry> m_geom;
};

// What a cut keeps on the side to which the normal points.
struct SampleHalf {
  SampleHalf(Geometry const& body, XYZ const& normal, XYZ const& origin, CutWithPlaneOptions const& options = {});
  SampleHalf(SampleHalf const&) = delete;
  ~SampleHalf();  // the generator forgets the half

  bool isValidSolid() const;  // loops may touch
  double getVolume() const;   // -1: none
  double getCutArea() const;  // 0 without a cut face

  bool m_isFullyInside = false;
  Face* m_cutFace = nullptr;
  crs::Map<Face const*, Face const*> m_faceMap;
  Err m_err = ERR_SUCCESS;
  Owner<Geometry> m_geom;
};
