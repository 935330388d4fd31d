/*
 * Copies both geometries and runs an intersection, a difference and a union on each pair of active
 * faces whose surfaces coincide. The resulting faces are thrown away, since the run is made for
 * what the Booleans write to the journal. Null or invalid geometries end it early with a line of
 * their own.
 */
#include "booleans/faceBooleans/FaceBooleanTestHarness.h"

#include "booleans/faceBooleans/FaceBoolean.h"
#include "booleans/faceBooleans/FaceBooleanTraces.h"
#include "history/LocalGeomGenerator.h"
#include "intersection/surfaceSurface/SurfaceCoincidence.h"
#include "topology/geometry/FaceIter.h"
#include "topology/geometry/Geometry.h"
#include "topology/validation/GeomValidationOptions.h"

static void combineCoSurfaceFaces(Geometry const& geomA, Geometry const& geomB, FaceBooleanType type) {
  LocalGeomGenerator generator;
  auto const copy = [&generator](Geometry const& geom) {
    return geom.copy(&generator, /*duplicateTags=*/false, /*onlyActive=*/true, /*extraKey=*/-1);
  };
  // The owners hold the generator's address, so it must be declared before them: locals are
  // destroyed in reverse order.
  GeometryOwner const copyA(copy(geomA), &generator), copyB(copy(geomB), &generator);
  if (!copyA.ptr() || !copyB.ptr()) return;
  for (ConstActiveFaceIter a(copyA); !a.isDone(); a.increment()) {
    for (ConstActiveFaceIter b(copyB); !b.isDone(); b.increment()) {
      // The quick comparison of types comes first, so surfacesAreCoincident() is given surfaces of
      // one type.
      if (a.data()->surfaceType() != b.data()->surfaceType()) continue;
      if (!surfacesAreCoincident(a.data()->getSurface(), b.data()->getSurface())) continue;
      Geometry result(geomA.getTessEpsCntrl());
      Face* resultFace;
      // What counts is the journal.
      (void)faceBoolean(a.data(), b.data(), type, &result, &resultFace);
    }
  }
}

FaceBooleanTestHarness::FaceBooleanTestHarness(Geometry const* geomA, Geometry const* geomB) {
  journalFaceBoolean(">>FBTH");
  if (!geomA || !geomB) {
    journalFaceBoolean("FBTH;0;NULL Geometry");
    return;
  }
  if (!geomA->debugValidate(GVT_OPEN_SHELL) || !geomB->debugValidate(GVT_OPEN_SHELL)) {
    journalFaceBoolean("FBTH;0;Invalid Geometry");
    return;
  }
  for (FaceBooleanType const type : {FbtIntersect, FbtDifference, FbtUnion})
    combineCoSurfaceFaces(*geomA, *geomB, type);
  journalFaceBoolean("<<FBTH");
}
