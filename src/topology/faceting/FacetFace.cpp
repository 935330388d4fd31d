// The choice of the algorithm that cuts a face into facets, and what happens when it fails. See docs/how-it-works.md.

#include "topology/faces/Face.h"
#include "basalt/diagnostics/Reports.h"
#include "faceops/queries/FaceComponents.h"
#include "pictor/curves/FacetCntrl.h"
#include "pictor/curves/Tolerances.h"
#include "pictor/nodes/brep/FacetedTopology.h"
#include "surfaces/revolved/SurfRev.h"
#include "topology/faceting/FaceFaceting.h"
#include "topology/faceting/FacetingAlgorithm.h"
#include "topology/faceting/FacetingChecks.h"
#include "topology/faceting/FacetingInfo.h"
#include "topology/validation/GeomValidationOptions.h"

static char const A_SOURCE[] = "Face";

namespace {

// True stops Face::facet before any algorithm runs. A missing loop or surface and a failed cast
// are reported through A_FAIL, which hands back its first argument; a face without area or a
// degenerate surface of revolution is turned down here without a report.
bool isUnfacetable(Face const& face) {
  if (!face.getFirstLoop()) return A_FAIL(true, 5, "Empty face passed to Face::facet.");
  Surface const* const surface = face.getSurface();
  if (!surface) return A_FAIL(true, 5, "Face has no surface.");
  if (spansNoArea(face)) return true;
  if (surface->surfaceType() != SURF_TYPE_SURFREV) return false;
  auto const* const revolved = dynamic_cast<SurfRev const*>(surface);
  if (!revolved) return A_FAIL(true, 5, "surfaceType() may be mistaken.");
  return revolved->getGeomType() == SurfRev::SurfRevDegen;
}

// Only the first two types are taken as asked. Every other value, FA_REFINED_DELAUNAY included,
// gives way to m_noRefinement: type 2 with that flag set becomes 1.
int chooseAlgorithm(FacetCntrl const& cntrl) {
  int const type = cntrl.getTriangulationType();
  if (type == FA_TRAPEZOIDS || type == FA_DELAUNAY) return type;
  return cntrl.m_noRefinement ? FA_DELAUNAY : FA_REFINED_DELAUNAY;
}

// An exception counts as an ordinary failure, so the fallback still gets its turn.
bool attempt(Face const& face, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, int code, bool* usedSeidel,
             FacetingInfo* info) {
  bool isDone = false;
  try {
    isDone = facetFaceWithSpecifiedAlgorithm(&face, cntrl, topology, code, usedSeidel, info);
  } catch (...) {
    // Callers get no facets, and go on with other faces.
  }
  // A failed run may leave some facets behind, and the second attempt is given the same topology.
  if (!isDone) topology->clear();
  return isDone;
}

// Refined triangulations are the only ones that have something simpler to fall back on.
bool facetWithFallback(Face const& face, FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, bool* usedSeidel,
                       FacetingInfo* info) {
  int const code = chooseAlgorithm(cntrl);
  FaceFacetingTriangleTester const* const tester = cntrl.getTriangleTester();
  // Only the refined algorithm can leave the tester unmarked; the mark is set before the run.
  if (tester && code != FA_REFINED_DELAUNAY) tester->setNotHonoured(true);
  if (attempt(face, cntrl, topology, code, usedSeidel, info)) return true;

  // From here on the result is either nothing or trapezoids, so the tester was not honoured in
  // either case.
  if (tester) tester->setNotHonoured(true);
  // The components are counted only after a refined run has failed; a face with none gets no
  // second attempt.
  if (code != FA_REFINED_DELAUNAY || FaceComponents(&face).numComponents() == 0) return false;
  A_WARN(5, "Voralt triangulation failed, trying Seidel as a backup.");
  return attempt(face, cntrl, topology, FA_TRAPEZOIDS, usedSeidel, info);
}

// The outcome is only a warning, and faceting goes ahead with an invalid face.
void checkFace(Face const& face) {
  DebugGeomValidationOptions options;
  options.setGeomValidationType(GVT_OPEN_SHELL);
  options.setToValidateStrictly();
  options.setAllowBorderlineIntersections(!dbgDisallowBorderlineIntersections);
  if (!face.debugValidate(TessEpsCntrl(), options, nullptr)) A_WARN(8, "An invalid face is being faceted.");
}

void checkFaceting(FacetedTopology const& topology, FacetingInfo const* info) {
  bool isValid;
  // The returned code says whether the check could run, and isValid holds the verdict. It needs no
  // initial value because the call sets it first.
  if (dbgValidateFaceting(&topology, info, &isValid)) {
    A_WARN(8, "dbgValidateFaceting failed; cannot determine if faceting is valid.");
  } else if (!isValid) {
    A_WARN(8, "Faceting is invalid.");
  }
}

}

bool Face::facet(FacetCntrl const& cntrl, Owner<FacetedTopology>& topology, bool* usedSeidel,
                 FacetingInfo* info) const {
  // The outputs are reset before the first return, so a caller never reads values from an earlier
  // face. Both pointers may be null, but the topology must already exist.
  if (usedSeidel) *usedSeidel = false;
  if (info) info->clear();
  if (!topology) return A_FAIL(false, 5, "Null argument for Face::facet.");
  topology->clear();
  if (dbgSkipFaceting) return false;
  // A face without loops skips validation, since isUnfacetable reports it below.
  if (dbgValidateFaceBeforeFaceting && getFirstLoop()) checkFace(*this);

  bool isDone = false;
  if (!isUnfacetable(*this)) {
    double centre[3];
    // A nonzero result means that no centre was found; faceting then goes on without a reference
    // point.
    if ((topology->getFlags() & FacetedTopology::FT_REFERENCE_POINT) && !evaluateAtCenterOfEnvelope(centre))
      topology->setReferencePoint(centre);
    isDone = facetWithFallback(*this, cntrl, topology, usedSeidel, info);
    if (dbgValidateFacetingResult) checkFaceting(*topology, info);
  }
  if (!isDone && dbgPrintUnfaceted) printFaceCannotBeFaceted(/*enabled=*/true, this);
  return isDone;
}
