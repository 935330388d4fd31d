// An imported NURBS surface.
#pragma once

#include "surfaces/Surface.h"

class SurfParamTrf;
class TempImportNurbsSurf : public Surface {
 public:
  A_RUNTIME(TempImportNurbsSurf, Surface)

  // The surface of another kind that this one really is; empty when none is known.
  Owner<Surface> getSimplifiedSurface(bool setEnvelope, Owner<SurfParamTrf>* trf = nullptr) const;
};
