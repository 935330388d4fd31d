/*
 * Draws a quilt for inspection: its faces, the borders of its patches, single lines across the UV
 * grid, belts and an evenly spaced globe-like net. The generate methods check their arguments,
 * pick patches by comparing against the divider arrays and ask those patches for curves, handing
 * them the seed surface. Requests are cut at the dividers, so a long line comes out as one piece
 * per patch. Missing patches and pieces without a curve are passed over, and the rest is still
 * drawn. Iso-curves run along varIdx and are held at a value on the other axis, where 0 is U and 1
 * is V.
 */
#include "basalt/Vectors.h"
#include "basalt/diagnostics/Reports.h"
#include "basalt/planar/Lines2d.h"
#include "pictor/draw/GText.h"
#include "quilts/QuiltDebugModes.h"
#include "quilts/SurfaceQuilt.h"

static char const A_SOURCE[] = "SurfaceQuilt";

// The iso-line of a patch; empty where there is none.
static Owner<GCurve> makeIsoCurve(QuiltPatch const& patch, Surface const* seed, int varIdx, double t0, double t1,
                                  double value) {
  Owner<GCurve> curve;
  (void)patch.createIsoParametricCurve(curve, seed, varIdx, t0, t1, value, nullptr);
  return curve;
}

static void appendIsoCurve(QuiltPatch const& patch, Surface const* seed, int varIdx, double t0, double t1, double value,
                           OwnerArr<GNode>& nodes) {
  if (Owner<GCurve> curve = makeIsoCurve(patch, seed, varIdx, t0, t1, value)) nodes.append(std::move(curve));
}

Err SurfaceQuilt::generateDebugGraphicsForFaces(Geometry* geometry, OwnerArr<GNode>* nodes) const {
  // One output is enough. Both pointers are handed on to the patches as they came, so either may
  // be null there.
  if (!geometry && !nodes) return ERR_BAD_ARGUMENTS;
  double request[2][2];
  (void)m_envRequest.getCorners(request);
  // Counts just the patches that are handed on, so a missing patch leaves no hole in the face
  // numbers.
  int faceNumber = 0;
  // The walk goes from the top down and ends at the first column wholly below the request, which
  // relies on ascending dividers. Columns beyond the upper bound are skipped instead, since lower
  // ones may still overlap. With dividers 0, 1, 2, 3 and a request of 1 to 2, column 2 is skipped,
  // column 1 is drawn and column 0 ends the loop.
  for (int iu = getNumPatches(0) - 1; iu >= 0 && m_dividersU[iu + 1] > request[0][0]; --iu) {
    if (m_dividersU[iu] >= request[1][0]) continue;
    for (int iv = getNumPatches(1) - 1; iv >= 0 && m_dividersV[iv + 1] > request[0][1]; --iv) {
      if (m_dividersV[iv] >= request[1][1]) continue;
      QuiltPatch const* const patch = getPatchByIndices(iu, iv);
      if (!patch) {
        A_WARN(8, "Strange - a patch is missing");
        continue;
      }
      // The part of the request inside this patch, low corner first. The strict tests above have
      // already dropped patches that merely touch the request.
      double const box[2][2] = {
          {std::max(request[0][0], m_dividersU[iu]), std::max(request[0][1], m_dividersV[iv])},
          {std::min(request[1][0], m_dividersU[iu + 1]), std::min(request[1][1], m_dividersV[iv + 1])}};
      (void)patch->generateDebugGraphicsForFaces(m_oSeedSurf.get(), box, faceNumber++, geometry, nodes);
    }
  }
  return ERR_SUCCESS;
}

// Null has two meanings: a base patch left out on request, which is silent, or a missing patch,
// which is reported. Callers skip both alike.
QuiltPatch const* SurfaceQuilt::getPatchToDraw(int iu, int iv, bool skipBase) const {
  if (skipBase && isBasePatchByIdx(iu, iv)) return nullptr;
  QuiltPatch const* const patch = getPatchByIndices(iu, iv);
  return patch ? patch : A_FAIL(nullptr, 8, "Is patch missing?");
}

// Goes round the four sides of each drawn patch, so a divider between two patches is requested
// twice, once from either side. With skipBase the outline of the base range still shows where
// outer patches adjoin it, because they draw the shared sides.
Err SurfaceQuilt::generateDebugGraphicsForPatchBoundaries(OwnerArr<GNode>* nodes, bool skipBase) const {
  if (!nodes) return ERR_BAD_ARGUMENTS;
  if (!m_isSet) return A_FAIL(ERR_FAILURE, 8, "Should not be called for an unset quilt");
  Surface const* const seed = getSeedSurface();
  for (int iu = 0; iu < getNumPatches(0); ++iu) {
    for (int iv = 0; iv < getNumPatches(1); ++iv) {
      QuiltPatch const* const patch = getPatchToDraw(iu, iv, skipBase);
      if (!patch) continue;
      double const u0 = m_dividersU[iu], u1 = m_dividersU[iu + 1], v0 = m_dividersV[iv], v1 = m_dividersV[iv + 1];
      appendIsoCurve(*patch, seed, 1, v0, v1, u1, *nodes);
      appendIsoCurve(*patch, seed, 0, u0, u1, v1, *nodes);
      appendIsoCurve(*patch, seed, 1, v0, v1, u0, *nodes);
      appendIsoCurve(*patch, seed, 0, u0, u1, v0, *nodes);
      (void)patch->generateAdditionalDebugGraphicsForBoundaries(nodes);
    }
  }
  return ERR_SUCCESS;
}

// The line is a * u + b * v + c = 0, so a and b must not both vanish. With a = 0, b = 2 and c = -6
// it is the iso-line v = 3 and goes to drawIsoLine(). The row-by-row walk is needed just when
// neither factor is near zero, and it can then divide by a.
Err SurfaceQuilt::generateDebugGraphicsForGrid(OwnerArr<GNode>* nodes, double a, double b, double c,
                                               bool skipBase) const {
  if (!nodes || (std::abs(a) < DOUBLE_EPS && std::abs(b) < DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "Bad arguments");
  if (!m_isSet) return A_FAIL(ERR_FAILURE, 8, "Should not be called for an unset quilt");
  if (std::abs(a) < DOUBLE_EPS)
    drawIsoLine(1, -c / b, skipBase, *nodes);
  else if (std::abs(b) < DOUBLE_EPS)
    drawIsoLine(0, -c / a, skipBase, *nodes);
  else
    drawSlantedLine(a, b, c, skipBase, *nodes);
  return ERR_SUCCESS;
}

void SurfaceQuilt::drawIsoLine(int constIdx, double value, bool skipBase, OwnerArr<GNode>& nodes) const {
  int const varIdx = 1 - constIdx;
  int idxs[2];
  // A value on an inner divider resolves to a single row or column, so the line is drawn once.
  // Negative results stand for a value outside the grid or for no usable grid, and nothing is
  // drawn.
  idxs[constIdx] = getRowColumnIdxForParam(constIdx, value);
  if (idxs[constIdx] < 0) return;
  Arr<double> const& dividers = getDividers(varIdx);
  for (int i = 0; i < getNumPatches(varIdx); ++i) {
    idxs[varIdx] = i;
    if (QuiltPatch const* const patch = getPatchToDraw(idxs[0], idxs[1], skipBase))
      appendIsoCurve(*patch, getSeedSurface(), varIdx, dividers[i], dividers[i + 1], value, nodes);
  }
}

// Row by row, from the column in which the line enters a row to that in which it leaves it.
void SurfaceQuilt::drawSlantedLine(double a, double b, double c, bool skipBase, OwnerArr<GNode>& nodes) const {
  // The start value has no effect, since the pass for m = 0 merely records where the line crosses
  // the lowest V-divider.
  int previous = 0;
  for (int m = 0; m < m_dividersV.size(); ++m) {
    int column = getRowColumnIdxForParam(0, (-c - b * m_dividersV[m]) / a);
    if (column == -3) return A_WARN(8, "Something is wrong");
    // Turns the outside codes into columns just off the grid, -1 on the low side and the patch
    // count on the high side, so that they order properly against real columns. With 4 columns,
    // going from -1 to 2 gives columns 0 to 2, while staying at 4 gives first = 4 and last = 3, an
    // empty loop.
    if (column < 0) column = column == -2 ? -1 : getNumPatches(0);
    int const first = std::max(std::min(previous, column), 0);
    int const last = std::min(std::max(previous, column), getNumPatches(0) - 1);
    previous = column;
    if (m == 0) continue;
    for (int iu = first; iu <= last; ++iu) {
      QuiltPatch const* const patch = getPatchToDraw(iu, m - 1, skipBase);
      if (!patch) continue;
      double const cell[2][2] = {{m_dividersU[iu], m_dividersV[m - 1]}, {m_dividersU[iu + 1], m_dividersV[m]}};
      constexpr int RUNS_INSIDE = 2;
      int idx;
      double t0, t1;
      // The column range is only a coarse choice, so the line is clipped against each cell.
      // Overlaps shorter than DOUBLE_EPS, such as a touch at a corner, draw nothing.
      if (lineOverlapsBoxIn2D(a, b, c, cell, idx, t0, t1) != RUNS_INSIDE || t0 + DOUBLE_EPS > t1) continue;
      Owner<GCurve> curve;
      if (patch->createLinearParametricCurve(curve, getSeedSurface(), idx, t0, t1, a, b, c))
        A_WARN(8, "Interesting - no linear parametric curve");
      else if (curve)
        nodes.append(std::move(curve));
    }
  }
}

// Collects the pieces of one iso-line between t0 and t1 as bare curves rather than nodes. Both
// ends have to lie in the requested envelope, and curves already in the array are kept.
Err SurfaceQuilt::generateDebugGraphicsForBelt(OwnerArr<GCurve>* curves, int varIdx, double t0, double t1,
                                               double constValue) const {
  if (!m_isSet) return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::generateDebugGraphicsForBelt() is caled for unset quilt");
  // Written as a negated comparison, the range test also turns away NaN.
  if (!curves || (varIdx != 0 && varIdx != 1) || !(t1 >= t0 + DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "SurfaceQuilt::generateDebugGraphicsForBelt() is called with bad parameters");
  int const constIdx = 1 - varIdx;
  UV ends[2];
  for (int end = 0; end < 2; ++end) {
    ends[end][varIdx] = end == 0 ? t0 : t1;
    ends[end][constIdx] = constValue;
  }
  if (!m_envRequest.pntInside(ends[0], DOUBLE_EPS) || !m_envRequest.pntInside(ends[1], DOUBLE_EPS))
    return A_FAIL(ERR_BAD_ARGUMENTS, 8, "SurfaceQuilt::generateDebugGraphicsForBelt() is for misplaced belt");

  int idxs[2];
  // The search stops at the first patch whose upper divider reaches the value, so a value on an
  // inner divider goes to the patch below it: with dividers 0, 1, 2 and value 1, line stays 0.
  // Being a reference, line writes straight into idxs.
  int& line = idxs[constIdx] = 0;
  while (line < getNumPatches(constIdx) && !(getDividers(constIdx)[line + 1] > constValue - DOUBLE_EPS)) ++line;
  if (line >= getNumPatches(constIdx))
    return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::generateDebugGraphicsForBelt() a problem with logic?");
  Arr<double> const& dividers = getDividers(varIdx);
  // Patches that share less than DOUBLE_EPS with the range are left out. For dividers 0, 1, 2, 3
  // and a range of 1 to 2.5, patch 0 is skipped and the pieces are 1 to 2 and 2 to 2.5.
  for (int i = 0; i < getNumPatches(varIdx) && dividers[i] <= t1 - DOUBLE_EPS; ++i) {
    if (dividers[i + 1] < t0 + DOUBLE_EPS) continue;
    idxs[varIdx] = i;
    QuiltPatch const* const patch = getPatchByIndices(idxs[0], idxs[1]);
    if (!patch) {
      A_WARN(8, "Strange - a patch is missing");
      continue;
    }
    if (Owner<GCurve> curve = makeIsoCurve(*patch, m_oSeedSurf.get(), varIdx, std::max(t0, dividers[i]),
                                           std::min(t1, dividers[i + 1]), constValue))
      curves->append(std::move(curve));
  }
  return ERR_SUCCESS;
}

// Puts the text at the middle of the curve by normalized parameter, which need not be half of its
// length.
static void appendLabel(GCurve const& curve, AString const& text, OwnerArr<GNode>& nodes) {
  constexpr int ALIGN = 56, JUSTIFY = 64;
  Owner<GText> label(new GText(1.0, 1.0, 3, XYZ(1, 0, 0), XYZ(0, 1, 0), 0.0, false, false, false, 0, 1.0));
  XYZ middle;
  curve.evaluate(/*normalized=*/true, 0.5, middle);
  label->setText(text);
  label->setTextFixedScreenSize(1);
  label->setCoord(middle);
  label->setTextAlign(ALIGN);
  label->setTextJustify(JUSTIFY);
  nodes.append(std::move(label));
}

Err SurfaceQuilt::generateGlobeLikeDebugGraphics(Envelope const& env, int linesPerDirection,
                                                 OwnerArr<GNode>* nodes) const {
  // Two lines are the least that work, since drawGlobeLines() divides by the count minus one.
  if (!nodes || linesPerDirection < 2) return ERR_BAD_ARGUMENTS;
  if (!m_isSet)
    return A_FAIL(ERR_FAILURE, 8, "SurfaceQuilt::generateGlobeLikeDebugGraphics() is caled for unset quilt");
  double box[2][2];
  (void)env.getCorners(box);
  // Clips the wanted envelope to the grid, so that no line is asked for beyond the outer dividers.
  for (int axis = 0; axis < 2; ++axis) {
    double first, last;
    if (getAxisRange(axis, first, last)) return ERR_FAILURE;
    box[0][axis] = std::max(box[0][axis], first);
    box[1][axis] = std::min(box[1][axis], last);
  }
  drawGlobeLines(1, box, linesPerDirection, *nodes);
  drawGlobeLines(0, box, linesPerDirection, *nodes);
  return ERR_SUCCESS;
}

void SurfaceQuilt::drawGlobeLines(int constIdx, double const (&box)[2][2], int count, OwnerArr<GNode>& nodes) const {
  int const varIdx = 1 - constIdx;
  // The first and the last line fall on the edges of the box: 5 lines over 0 to 2 lie at 0, 0.5,
  // 1, 1.5 and 2.
  double const step = (box[1][constIdx] - box[0][constIdx]) / (count - 1);
  Arr<double> const &rows = getDividers(constIdx), &dividers = getDividers(varIdx);
  bool const hasLabels = DebugModes::DividedSurface_SurfaceQuilt_ShowAsLabeledGrid.isSet();
  int idxs[2] = {0, 0};
  // Lives outside the loop over k, since the values ascend and the search can go on from the row
  // found last. A value on a divider stays with the lower row.
  int& row = idxs[constIdx];
  for (int k = 0; k < count; ++k) {
    double const value = box[0][constIdx] + k * step;
    while (rows[row + 1] + DOUBLE_EPS < value && row < rows.size() - 2) ++row;
    for (int i = 0; i < getNumPatches(varIdx); ++i) {
      if (dividers[i] + DOUBLE_EPS > box[1][varIdx] || box[0][varIdx] > dividers[i + 1] - DOUBLE_EPS) continue;
      idxs[varIdx] = i;
      QuiltPatch const* const patch = getPatchByIndices(idxs[0], idxs[1]);
      if (!patch) {
        A_WARN(8, "Strange - a patch is missing");
        continue;
      }
      Owner<GCurve> curve = makeIsoCurve(*patch, m_oSeedSurf.get(), varIdx, std::max(box[0][varIdx], dividers[i]),
                                         std::min(box[1][varIdx], dividers[i + 1]), value);
      if (!curve) continue;
      // Has to come before the move below, which empties curve. The pieces of one line all carry
      // the same number k.
      if (hasLabels) appendLabel(*curve, AString(constIdx == 1 ? "__X_" : "__Y_").append(k), nodes);
      nodes.append(std::move(curve));
    }
  }
}
