/*
 * Builds patches beside and beyond a seed whose two opposite sides shrink to poles. A fin is a
 * ruled surface between an isoline of the seed and a copy of it turned about one pole, put into a
 * patch that the caller supplies. A wing is a row of point-mirrored copies, each made from the one
 * before, which go into a grid of patches stored row by row. Both set coefficients that map the
 * grid's parameters to those of the surface.
 */
#include "quilts/quilters/FinsAndWings.h"

#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "pictor/curves/analytic/GLine.h"
#include "quilts/quilters/PointReflection.h"
#include "quilts/quilters/ShiftedBoundingCurve.h"
#include "surfaces/ruled/RuledSurf.h"

static char const A_SOURCE[] = "SurfaceQuilt";

Err createFinFromCurve(Surface const* seed, int a, double t0, double t1, double alongValue, int poleEnd, double step,
                       QuiltPatch* patch, QuiltPatchSingularity const* singularity, OwnerArr<GNode>* debugGraphics,
                       bool debugFlag) {
  if (!seed || !patch || (a != 0 && a != 1) || !(t1 - t0 >= DOUBLE_EPS) || (poleEnd != 0 && poleEnd != 1) ||
      !(std::abs(step) >= DOUBLE_EPS))
    return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments");
  if (!debugFlag) debugGraphics = nullptr;
  int const b = 1 - a;
  Owner<GCurve> curve;
  if (seed->createIsoparametricCurve(a, t0, t1, alongValue, &curve) || !curve)
    return A_FAIL(ERR_FAILURE, 8, "Did not manage to generate a fin-defining ccurve. Failing");
  UV freeUV;
  // The free end is the one opposite the pole: with the pole at t0 it lies at t1.
  freeUV[a] = poleEnd == 0 ? t1 : t0;
  freeUV[b] = alongValue;
  XYZ pnt;
  double derivs[2][3];
  seed->evaluate(freeUV, pnt, derivs);
  XYZ pole, freeEnd;
  curve->getEnd(poleEnd, pole);
  curve->getEnd(1 - poleEnd, freeEnd);
  // When both ends coincide, turning the curve about one cannot move the other.
  if (vecDist(pole, freeEnd) < DOUBLE_EPS)
    return A_FAIL(ERR_FAILURE, 8,
                  "The original curve forms a closed loop - this case is not (and should not be) handeled by this "
                  "utility");

  XYZ const target = freeEnd + XYZ(derivs[b]) * step;
  Owner<GCurve> outerCurve;  // none: the pole itself
  // Here the free end would land on the pole itself, so there is no direction to turn towards, and
  // the pole takes the place of the outer profile.
  if (vecDist(pole, target) < DOUBLE_EPS) {
    A_WARN(
        8,
        "createFinFromCurve() is trying to create a rule-point ruled surface whith point coincideing with one of the "
        "curve ends. This case is handled, but we should buiuld a reg test for this divided surface. Please save the "
        "journal and the model or the family file");
  } else {
    if (debugGraphics) debugGraphics->append(new GLine(/*bounded=*/true, freeEnd, target));
    if (Err const err = turnAboutEnd(*curve, poleEnd, target, outerCurve)) return err;
    XYZ end;
    outerCurve->getEnd(1 - poleEnd, end);
    if (!(vecDist(end, target) <= DOUBLE_EPS))
      return A_FAIL(ERR_FAILURE, 8, "Did not manage to rotate the curve correctly");
    if (debugGraphics) debugGraphics->append(outerCurve->copy());
  }
  // The profiles are put in rising order of the parameter across them. For step = -2 at alongValue
  // 3 the fin covers 1 to 3, so the turned curve, at 1, is the low one.
  GCurve const* const low = step > 0 ? curve.get() : outerCurve.get();
  GCurve const* const high = step > 0 ? outerCurve.get() : curve.get();
  RuledSurf fin(low, low ? nullptr : &pole.x, high, high ? nullptr : &pole.x);
  // Its profiles run from pole to pole: where that is along v, its normal would be on the other side than the seed's.
  fin.setOrientFlag(seed->getOrientFlag() == (a == 0));

  double coefAcross, shiftAcross, coefAlong, shiftAlong;
  QuiltPatch::findCoefs(t0, t1, coefAcross, shiftAcross, 0, 1);
  QuiltPatch::findCoefs(alongValue + std::min(0.0, step), alongValue + std::max(0.0, step), coefAlong, shiftAlong, 0,
                        1);
  patch->setAsConstructed(&fin, nullptr, coefAcross, coefAlong, shiftAcross, shiftAlong, /*uvFlipped=*/a == 1);
  if (singularity) patch->addSingularity(*singularity);
  return ERR_SUCCESS;
}

// The sides of a wing and two lines near the first of them.
static void drawWing(Surface const& surface, int a, double const (*corners)[2], OwnerArr<GNode>& debugGraphics) {
  int const b = 1 - a;
  double const low = corners[0][b], high = corners[1][b];
  // The last line lies a tenth of the way in, at 1 for a range from 0 to 10. A line that cannot be
  // made is left out without an error.
  for (double const value : {low, high, 0.9 * low + 0.1 * high}) {
    Owner<GCurve> curve;
    if (!surface.createIsoparametricCurve(a, corners[0][a], corners[1][a], value, &curve) && curve)
      debugGraphics.append(std::move(curve));
  }
}

Err createMirroredWing(Surface const* seed, double const* nearPole, double const* farPole, int baseColumn, int baseRow,
                       OwnerArr<QuiltPatch>* patches, int numColumns, int b, int count, bool after,
                       double const (*corners)[2], int singulId, OwnerArr<GNode>* debugGraphics, bool debugFlag) {
  if (!seed || !nearPole || baseColumn < 0 || baseRow < 0 || !patches || numColumns < 1 || (b != 0 && b != 1) ||
      count < 1 || !corners || singulId < 0)
    return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments - 1st cut");
  int const a = 1 - b;
  int const counts[2] = {numColumns, patches->size() / numColumns};
  int idxs[2] = {baseColumn, baseRow};
  // With five columns and the seed in column 2, count may be at most 2 in either direction.
  bool const hasRoom = after ? count < counts[a] - idxs[a] : count <= idxs[a];
  if ((!farPole && count > 1) || counts[0] * counts[1] != patches->size() || baseColumn >= counts[0] ||
      baseRow >= counts[1] || !hasRoom)
    return A_FAIL(ERR_FAILURE, 8, "Abused by bad arguments - 2nd cut");

  XYZ poles[2] = {nearPole, farPole ? farPole : nearPole};  // the one to mirror at, and that of the next patch, in turn
  double const width = corners[1][a] - corners[0][a];
  double cell[2][2] = {{corners[0][0], corners[0][1]}, {corners[1][0], corners[1][1]}};
  Surface const* previous = seed;
  // With the near pole at 0 and the far pole at 10, the first copy is mirrored at 0 and fills 0 to
  // -10, and the far pole moves to -10. The second is mirrored there and fills -10 to -20, and the
  // near pole moves to -20 for the third.
  for (int i = 0; i < count; ++i) {
    int const pole = i % 2;
    Trf const reflection = makePointReflection(poles[pole]);
    Owner<Surface> mirrored = previous->copy(/*copyEnvelope=*/false);
    if (!mirrored || mirrored->transform(reflection))
      return A_FAIL(ERR_FAILURE, 8, "Strange - was not able to copy or to transform a hermite");

    idxs[a] += after ? 1 : -1;
    for (double(&corner)[2] : cell) corner[a] += after ? width : -width;
    double coefs[2], shifts[2];
    // The first patch and every second one after it are read backwards in both parameters. For a
    // seed from 0 to 10, the patch over 10 to 20 maps to 10 to 0 and the next, over 20 to 30, to 0
    // to 10 again, so neighbours along the row join at equal parameters.
    bool const isReversed = pole == 0;
    for (int axis = 0; axis < 2; ++axis)
      QuiltPatch::findCoefs(cell[0][axis], cell[1][axis], coefs[axis], shifts[axis], corners[isReversed ? 1 : 0][axis],
                            corners[isReversed ? 0 : 1][axis]);
    int const slot = idxs[1] * numColumns + idxs[0];
    if (!(*patches)[slot]) patches->set(slot, new QuiltPatch);
    QuiltPatch& patch = *(*patches)[slot];
    patch.setAsPointWithBeltAndSurface(mirrored, nearPole, singulId, coefs[0], coefs[1], shifts[0], shifts[1],
                                       /*uvFlipped=*/false);
    previous = patch.getSurface();
    reflection.transformPoint(poles[1 - pole]);
    if (debugFlag && debugGraphics) drawWing(*previous, a, corners, *debugGraphics);
  }
  return ERR_SUCCESS;
}
