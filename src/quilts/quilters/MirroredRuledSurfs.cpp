/*
 * Reflects the two profiles of a ruled surface at a point and spans new ruled surfaces between the
 * copies, either once or as a chain. In the chain each step mirrors the copies of the step before,
 * so steps that yield no patch still have to be computed.
 */
#include "quilts/quilters/MirroredRuledSurfs.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/quilters/PointReflection.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// The profiles may be the copies of the last call, which are replaced.
static Err mirrorProfiles(GCurve const* const (&profiles)[2], XYZ const& centre, Owner<GCurve> (&copies)[2]) {
  Trf const reflection = makePointReflection(centre);
  for (int k = 1; k >= 0; --k) {
    // The copy is made before the assignment releases the old curve, and each profile is read only
    // for its own slot, so the input may be the curves held here.
    copies[k] = profiles[k]->copy();
    if (!copies[k] || copies[k]->transform(reflection))
      return A_FAIL(ERR_FAILURE, 8, "Could not copy or transform curve.");
  }
  return ERR_SUCCESS;
}

static void drawRuling(Owner<GCurve> const (&profiles)[2], int end, OwnerArr<GNode>& debugGraphics) {
  XYZ ends[2];
  for (int k = 0; k < 2; ++k) profiles[k]->getEnd(end, ends[k]);
  // Where the profiles meet there is no ruling to draw.
  if (vecDist(ends[0], ends[1]) > DOUBLE_EPS) debugGraphics.append(new GLine(/*bounded=*/true, ends[0], ends[1]));
}

Err createMirroredRuledSurf(GCurve const* const (&profiles)[2], XYZ const& centre, Owner<Surface>& mirrored,
                            OwnerArr<GNode>* debugGraphics) {
  mirrored.reset();
  Owner<GCurve> copies[2];
  if (Err const err = mirrorProfiles(profiles, centre, copies)) return err;
  mirrored.reset(new RuledSurf(copies[0].get(), nullptr, copies[1].get(), nullptr));
  if (debugGraphics) {
    for (int const end : {1, 0}) drawRuling(copies, end, *debugGraphics);
    // This has to be the last step, as it moves the curves out of the local copies.
    for (Owner<GCurve>& copy : copies) debugGraphics->append(std::move(copy));
  }
  return ERR_SUCCESS;
}

Err createMirroredRuledSurfPatches(GCurve const* const (&profiles)[2], int end, int innerEdge, int count,
                                   int evaluPntId, OwnerArr<QuiltPatch>& patches, int firstSlot,
                                   OwnerArr<GNode>* debugGraphics) {
  // For end 1 and innerEdge 3, the copies over [1, 2] and [2, 3] are skipped; for end 0 and
  // innerEdge -2, those over [-1, 0] and [-2, -1].
  int const skipped = end == 1 ? innerEdge - 1 : -innerEdge;  // copies between the seed and the inner edge
  if ((end != 0 && end != 1) || skipped < 0 || count < 1)
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Call with meaningless arguments");
  XYZ meetingPnt;
  profiles[0]->evaluate(/*normalized=*/true, end, meetingPnt);

  GCurve const* previous[2] = {profiles[0], profiles[1]};
  Owner<GCurve> copies[2];
  for (int i = 0; i < skipped + count; ++i) {
    XYZ centre;
    // Reflection keeps the parameters, so the outer end alternates: the first copy hangs on the
    // seed at `end`, the next one on that copy's opposite end.
    previous[0]->evaluate(/*normalized=*/true, (end + i) % 2, centre);
    if (Err const err = mirrorProfiles(previous, centre, copies)) return err;
    // The old curves have just been released, so the pointers must move on before the next round.
    for (int k = 0; k < 2; ++k) previous[k] = copies[k].get();
    if (i < skipped) continue;
    if (debugGraphics) {
      for (Owner<GCurve> const& copy : copies) debugGraphics->append(copy->copy());
      drawRuling(copies, 1 - end, *debugGraphics);
    }

    bool const isReversed = i % 2 == 0;
    // Maps the cell to [0, 1]. For end 1, i = 2 covers [3, 4] with 4 - u and i = 3 covers [4, 5]
    // with u - 4, so neighbours agree at their common edge.
    double const shift = end == 0 ? (isReversed ? -i : i + 1) : (isReversed ? i + 2 : -i - 1);
    Owner<Surface> surface(new RuledSurf(copies[0].get(), nullptr, copies[1].get(), nullptr));
    // Beyond end 0 the copies are made towards smaller u, so the slots are filled from the last to
    // the first.
    int const slot = firstSlot + (end == 1 ? i - skipped : skipped + count - 1 - i);
    patches[slot]->setAsPointWithBeltAndSurface(surface, meetingPnt, evaluPntId, isReversed ? -1 : 1, 1, shift, 0,
                                                /*uvFlipped=*/false);
  }
  return ERR_SUCCESS;
}
