// Services on whole solids and open shells.
#pragma once

#include "basalt/Containers.h"

class GBRep;
class SolidOrShellTessellationControls;
class TriangulatedSolidOrShell;

class SolidUtils : public ReferenceableClass {
 public:
  // A body of this module with at least one face.
  static bool isValidForTessellation(GBRep const& solidOrShell);
  // One watertight mesh for each connected piece. Throws where the body has singular points: the apex of a cone, a pole.
  static Owner<TriangulatedSolidOrShell> tessellateSolidOrShell(GBRep const& solidOrShell,
                                                                SolidOrShellTessellationControls const& controls);

 private:
  static bool isValidForTessellation_(GBRep const& solidOrShell);
  static Owner<TriangulatedSolidOrShell> tessellateSolidOrShell_(GBRep const& solidOrShell,
                                                                 SolidOrShellTessellationControls const& controls);
};
