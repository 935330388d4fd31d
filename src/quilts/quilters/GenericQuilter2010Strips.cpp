// The strips that continue the seed across its sides.
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "quilts/quilters/GenericQuilter2010.h"
#include "quilts/quilters/PointReflection.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// Builds the strip from the seed outwards and enters its new end points in the grid for
// fillCorner. A side with an apex gets a surface that shrinks to that point and, with a second
// layer, one that opens again behind it.
Err GenericQuilter2010::extendSide(int c, int s) {
  Side const& side = m_sides[c][s];
  int const across = 1 - c;
  XYZ const apex = side.apex.getSingulPoint();
  double depths[2] = {0, 0};
  Owner<GCurve> layerCurves[2];
  for (int layer = 0; layer < side.numLayers; ++layer) {
    int const far = getFarDivider(across, s, layer);
    // Depth counts from the seed's side, not from the previous layer: with a reach of 10 and an
    // extension of 25, the depths are 10 and 25.
    double const depth = depths[layer] = std::abs(getDividers(across)[far] - side.value);
    if (depth < DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "Error in the logic");
    int patchIdxs[2];
    patchIdxs[across] = getPatchIdx(across, s, layer);
    patchIdxs[c] = m_base[c];

    Owner<GCurve>& outer = layerCurves[layer];
    if (side.hasApex && layer == 1) {
      // Behind the apex the outward lines spread again in proportion to the distance from it.
      // Depths 10 and 25 give 25 / 10 - 1 = 1.5 times the size of the seed's side.
      if (Err const err = makeCurveBeyondApex(side, depths[1] / depths[0] - 1, outer)) return err;
      Owner<Surface> surface(new RuledSurf(makeSurface(c, s, {outer.get(), nullptr}, {nullptr, apex})));
      ParamMap const alongMap = makeMap(c, patchIdxs[c]);
      ParamMap const acrossMap = makeMap(across, patchIdxs[across], /*isReversed=*/c == 1);
      getPatch(patchIdxs[0], patchIdxs[1])
          .setAsPointWithBeltAndSurface(surface, apex, side.apex.getUvEvaluPntId(), alongMap.coef, acrossMap.coef,
                                        alongMap.shift, acrossMap.shift, /*uvFlipped=*/c == 1);
      continue;
    }

    XYZ newEnds[2];
    for (int e = 1; e >= 0; --e) {
      // The two lines may miss each other by a small gap, so both ends take the common apex
      // instead of their own computed points; otherwise the neighbouring corners would not meet
      // there.
      newEnds[e] = side.hasApex ? apex : side.pnts[e] + side.outwardDirs[e] * depth;
      drawLine(side.pnts[e], newEnds[e]);
      getGridPnt(c == 1 ? far : m_base[0] + e, c == 1 ? m_base[1] + e : far) = newEnds[e];
    }
    if (side.hasApex) {
      setConstructed(c, patchIdxs[0], patchIdxs[1], makeSurface(c, s, {nullptr, apex}, {side.curve.get(), nullptr}));
      getPatch(patchIdxs[0], patchIdxs[1]).addSingularity(side.apex);
      continue;
    }
    if (Err const err = makeShiftedCurve(side, newEnds, outer)) return err;
    if (m_debugGraphics) m_debugGraphics->append(outer->copy());
    // The second layer starts on the very curve that ends the first, so the two share their
    // border.
    GCurve const* const inner = layer == 0 ? side.curve.get() : layerCurves[0].get();
    setConstructed(c, patchIdxs[0], patchIdxs[1], makeSurface(c, s, {outer.get(), nullptr}, {inner, nullptr}));
  }
  return ERR_SUCCESS;
}

// A similar copy of the bounding curve between the new ends, turned about its chord as the outward derivatives are.
Err GenericQuilter2010::makeShiftedCurve(Side const& side, XYZ const (&newEnds)[2], Owner<GCurve>& shifted) const {
  // The size comes from the chords alone: when a chord of 4 becomes one of 6, the curve grows by
  // 1.5. Each chord and its second direction then fix the turn, and the curve is placed with its
  // start at newEnds[0]. The target chord must be set before findSecondDirs, which measures
  // against it.
  CurveDirs source, target;
  double oldLength, newLength;
  if (vecUnit(side.chord, source.chord, &oldLength) || vecUnit(newEnds[1] - newEnds[0], target.chord, &newLength))
    return A_FAIL(ERR_FAILURE, 8, "Original or shifted bounding curve is a singularity. New code branch is necessary");
  if (Err const err = copyAndScale(*side.curve, newLength / oldLength, shifted)) return err;
  if (Err const err = findSecondDirs(side, source, target)) return err;
  return moveToDirs(*shifted, source, newEnds[0], target);
}

Err GenericQuilter2010::findSecondDirs(Side const& side, CurveDirs& source, CurveDirs& target) {
  char const* const noTieBreak =
      "Does not know how to orient the scaled bounding curve. Time to invent a new tie break";
  XYZ const(&oldDirs)[2] = side.dirsAcrossChord;
  XYZ newDirs[2];
  // The old directions were taken across the old chord. The new chord may point elsewhere, so the
  // outward derivatives are decomposed anew.
  for (int e = 0; e < 2; ++e) vecDecompose(side.outwardDirs[e], target.chord, nullptr, newDirs[e]);
  // The sum balances the turn at both ends and is tried first; single ends serve when the sums
  // cancel out.
  XYZ const candidates[3][2] = {
      {oldDirs[0] + oldDirs[1], newDirs[0] + newDirs[1]}, {oldDirs[0], newDirs[0]}, {oldDirs[1], newDirs[1]}};
  bool isFound = false;
  for (int i = 0; i < 3 && !isFound; ++i) {
    source.second = candidates[i][0];
    target.second = candidates[i][1];
    // One direction of the pair is enough to stop the search, so the other may still be zero
    // below.
    isFound = !source.second.isZero() || !target.second.isZero();
  }
  if (!isFound) return A_FAIL(ERR_FAILURE, 8, "%s", noTieBreak);

  bool const isOldNull = source.second.isZero();
  if (isOldNull || target.second.isZero()) {
    A_WARN(8, "This case is handled, but I still would like to take a look - please, save design and journal");
    XYZ const(&compared)[2] = isOldNull ? oldDirs : side.outwardDirs;
    double const excess = compared[1].length() - compared[0].length();
    // With equally long directions there is no ground for preferring either end.
    if (std::abs(excess) < DOUBLE_EPS) return A_FAIL(ERR_FAILURE, 8, "%s", noTieBreak);
    int const longer = excess > 0 ? 1 : 0;
    (isOldNull ? source : target).second = isOldNull ? side.outwardDirs[longer] : newDirs[longer];
  }
  if (source.second.unit() || target.second.unit()) return A_FAIL(ERR_FAILURE, 8, "%s", noTieBreak);
  return ERR_SUCCESS;
}

// The bounding curve turned inside out: reflected at the apex and scaled about it.
Err GenericQuilter2010::makeCurveBeyondApex(Side const& side, double scale, Owner<GCurve>& mirrored) const {
  XYZ const apex = side.apex.getSingulPoint();
  // Reflection carries each point through the apex to its opposite side, as the outward lines do.
  // A copy is transformed, because the seed's own curve is still the inner profile of the first
  // layer.
  mirrored = side.curve->copy();
  if (!mirrored || mirrored->transform(makePointReflection(apex)))
    return A_FAIL(ERR_FAILURE, 8, "Could not transform curve.");
  XYZ ends[2], newEnds[2];
  mirrored->getEnds(ends[0], ends[1]);
  // Scaling about the apex: an end 10 away from it goes to 15 with a scale of 1.5.
  for (int e = 0; e < 2; ++e) newEnds[e] = apex + (ends[e] - apex) * scale;
  double oldLength, newLength;
  if (vecUnit(ends[1] - ends[0], nullptr, &oldLength) || vecUnit(newEnds[1] - newEnds[0], nullptr, &newLength))
    return A_FAIL(ERR_FAILURE, 8, "Something is wrong with the logic");
  Trf scaling;
  // The transformation holds only the factor and not the apex as its centre, so the curve is moved
  // afterwards to bring its start to the wanted place.
  scaling.scaleLeft(newLength / oldLength);
  if (mirrored->transform(scaling)) return A_FAIL(ERR_FAILURE, 8, "Strange - cannot scale a mirrored bounding curve");
  mirrored->getEnd(0, ends[0]);
  (void)mirrored->move(newEnds[0] - ends[0]);
  mirrored->getEnds(ends[0], ends[1]);
  // The move has set only the start, and its result is ignored. Comparing both ends shows whether
  // it worked and whether the size and direction of the curve are right too.
  for (int e = 0; e < 2; ++e)
    if (!(vecDist(ends[e], newEnds[e]) <= DOUBLE_EPS))
      return A_FAIL(ERR_FAILURE, 8, "Strange - mirrored bounding curve was not transformed into desirable position");
  if (m_debugGraphics) {
    for (int e = 0; e < 2; ++e) drawLine(ends[e], apex);
    m_debugGraphics->append(mirrored->copy());
  }
  return ERR_SUCCESS;
}
