#include "VHLR/silhouettes/ComputeSilhouettes.h"

#include "VHLR/silhouettes/GenericSilhouetteGenerator.h"
#include "VHLR/silhouettes/SilhouetteLineSolution.h"
#include "VHLR/silhouettes/SimpleSilhouetteGen.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/GPolyLine.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/draw/SilhouetteViewInfo.h"
#include "surfaces/SurfaceCast.h"
#include "surfaces/ruled/RuledSurf.h"
#include "topology/faces/Face.h"

static char const A_SOURCE[] = "SilhouetteGenerator";

Err computeSilhouettes(Face const* face, SilhouetteViewInfo const& view, OwnerArr<GPolyLine>* polylines,
                       Arr<GEdge*>* edges, Arr<double>* params, Arr<Arr<double[2]>>* uvLoops,
                       Arr<Edge*> const* extraEdges) {
  if (!face) return A_FAIL(ERR_BAD_ARGUMENTS, 5, "Invalid input for computeSilhouettes.");
  TessEpsCntrl const tols;
  auto const run = [&](SilhouetteGenerator&& generator) {
    return generator.getSilhouetteEdges(polylines, edges, params, uvLoops, extraEdges);
  };
  if (view.projectionMethod == ProjectionPerspective) return run(PerspectiveSilGen(face, &view, &tols));
  if (face->surfaceType() != SURF_TYPE_RULEDSURF) return run(OrthogonalSilGen(face, &view, &tols));
  return run(RuledSurfaceSilhouetteGen(face, &view, &tols, surfaceCast<RuledSurf>(face->getSurface())));
}

void computePerspectiveLineSilhouettes(Face const* face, SilhouetteViewInfo const& view, bool convexOnly,
                                       OwnerArr<GPolyLine>* polylines, Arr<GEdge*>* edges, Arr<double>* params,
                                       Arr<Arr<double[2]>>* uvLoops) {
  TessEpsCntrl const tols;
  PerspectiveSilGen const generator(face, &view, &tols);
  silhouetteLineSolution(SilFuncOnFaceForSilhouetteGenerator(&generator), face, /*viewDir=*/nullptr, view.eyePoint,
                         convexOnly, polylines, edges, params, uvLoops);
}
