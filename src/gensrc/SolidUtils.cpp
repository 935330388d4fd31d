#include "solids/SolidUtils.h"

#include "gensrc/PublicCall.h"
#include "solids/tessellation/TriangulatedSolidOrShell.h"

bool SolidUtils::isValidForTessellation(GBRep const& solidOrShell) {
  return PublicCall().translate([&] { return isValidForTessellation_(solidOrShell); });
}

Owner<TriangulatedSolidOrShell> SolidUtils::tessellateSolidOrShell(GBRep const& solidOrShell,
                                                                   SolidOrShellTessellationControls const& controls) {
  PublicCall const call;
  call.checkArgument(isValidForTessellation(solidOrShell), "solidOrShell",
                     "solidOrShell is not valid for triangulation (for example, it contains no faces).");
  return call.translate([&] { return tessellateSolidOrShell_(solidOrShell, controls); });
}
