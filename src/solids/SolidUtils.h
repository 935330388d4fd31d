// Services on whole solids and open shells.
#pragma once

#include "basalt/Containers.h"

class BoundedSpace;
class FunctionId;
class GBRep;
class GCurve;
class Geometry;
class SolidCurveIntersection;
class SolidCurveIntersectionOptions;
class SolidOrShellTessellationControls;
class Trf;
class TriangulatedSolidOrShell;

class SolidUtils : public ReferenceableClass {
 public:
  // A body of this module with at least one face.
  static bool isValidForTessellation(GBRep const& solidOrShell);
  // One watertight mesh for each connected piece. Throws where the body has singular points: the apex of a cone, a pole.
  static Owner<TriangulatedSolidOrShell> tessellateSolidOrShell(GBRep const& solidOrShell,
                                                                SolidOrShellTessellationControls const& controls);

  static Owner<Geometry> clone(Geometry const* solid);
  // The transform must be conformal; it may mirror.
  static Owner<Geometry> createTransformed(Geometry const* solid, Trf const& transform);
  static Owner<BoundedSpace> getBoundingBox(Geometry const& solid);  // null when it can't be computed
  static OwnerArr<Geometry> splitVolumes(Geometry const& solid);     // one for each piece, with its cavities

  // The pieces of a bound curve in a closed solid, or those outside it. Null options: inside.
  static Owner<SolidCurveIntersection> intersectSolidWithCurve(Geometry const* solid, GCurve const* curve,
                                                               SolidCurveIntersectionOptions const* options);

 private:
  static bool isValidForTessellation_(GBRep const& solidOrShell);
  static Owner<TriangulatedSolidOrShell> tessellateSolidOrShell_(GBRep const& solidOrShell,
                                                                 SolidOrShellTessellationControls const& controls);

  static Owner<Geometry> clone_(Geometry const* solid);
  static Owner<Geometry> createTransformed_(Geometry const* solid, Trf const& transform);
  // Throws under the id of the caller.
  static Owner<Geometry> createTransformedInternal(FunctionId const& callerId, Geometry const* solid,
                                                   Trf const& transform);
  static Owner<BoundedSpace> getBoundingBox_(Geometry const& solid);
  static OwnerArr<Geometry> splitVolumes_(Geometry const& solid);
  static Owner<SolidCurveIntersection> intersectSolidWithCurve_(Geometry const* solid, GCurve const* curve,
                                                                SolidCurveIntersectionOptions const* options);
};
